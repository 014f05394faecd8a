/*
 * Carries texts and result blocks to the client by way of COMDispatch. Each status text is
 * followed by a poll, so that telling the client of progress is also how a running search learns
 * that it must end.
 */
#include "engine/verification/matching/core/driver/replies.h"

#include <algorithm>

#include "engine/transport/transport.h"
#include "engine/verification/matching/core/types/instance.h"

void matching::SendStatus(SLGInstance& instance, uint32_t code, std::string_view text) {
  COMConnection* client = instance.connection;
  if (instance.search.stopped || client == nullptr) return;

  instance.status.Clear();
  instance.status.Text(text);
  KXStatus status =
      COMDispatch(COMReply{.connection = client, .code = code, .bytes = instance.status.View()});
  if (status == 0) status = COMDispatch(COMPoll{.connection = client});
  // The usual case: the client is there and has sent nothing. Whatever else comes back stops the
  // search.
  if (status == transport::kNoMessage) return;

  instance.search.stopped = true;
  COMReceive request{.connection = client};
  if (status == 0 && COMDispatch(request) == 0 && instance.trace.Any()) {
    instance.trace.Write("[Termination request received]\n");
  }
}

KXStatus SLGSendResults(COMConnection& client, std::span<const uint8_t> block) {
  const size_t longest = std::min<size_t>(protocol::kLongestResultPart, client.maxPayload());
  // 250 bytes with a longest part of 100 go out as 100, 100 and 50. A block that just fits, or an
  // empty one, goes out as the last part alone.
  for (; block.size() > longest; block = block.subspan(longest)) {
    RETURN_IF_ERROR(COMDispatch(COMReply{
        .connection = &client, .code = protocol::kResultPart, .bytes = block.first(longest)}));
  }
  return COMDispatch(
      COMReply{.connection = &client, .code = protocol::kLastResultPart, .bytes = block});
}
