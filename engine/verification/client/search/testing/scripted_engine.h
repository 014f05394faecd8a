// A matching engine that keeps what it is sent and answers what a test tells it to. Only tests
// include this.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "engine/tokeniser/country_table.h"
#include "engine/transport/transport.h"
#include "engine/verification/client/protocol/create_message.h"
#include "engine/verification/client/protocol/lookup_message.h"
#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/client/protocol/search_message.h"

namespace search_client {

class ScriptedEngine : public transport::Handler {
 public:
  // One empty match, so that a test that sets no answer still gets a result with something in it.
  ScriptedEngine() { result.matches.resize(1); }

  KXStatus HandleMessage(COMConnection& client, const COMMessage& message) override {
    ByteReader bytes(message.bytes);
    ByteWriter reply;
    if (message.code == protocol::kCreate) {
      RETURN_IF_ERROR(created.Read(bytes));
      // The agreement follows from the create message, and both reading a search and writing its
      // result depend on it, so the create message has to come first.
      agreement_ = created.AgreementFor(TOKLookupCountry(created.data_set_code).kind);
      return 0;
    }
    if (message.code == protocol::kLookup) {
      RETURN_IF_ERROR(lookup.Read(bytes));
      // The client reads positions up to the first 0, so it keeps 3 and 8.
      protocol::LookupReply{{3, 8, 0}}.Write(reply);
      return Reply(client, protocol::kLookupReply, reply.View());
    }

    ++searches;
    protocol::SearchMessage sent;
    RETURN_IF_ERROR(sent.Read(bytes, agreement_));
    // Only the first message after is_asked was cleared is kept. When the client searches the same
    // text again in another way, the later ones add to the count alone.
    if (!std::exchange(is_asked, true)) request = std::move(sent);
    RETURN_IF_ERROR(Reply(client, protocol::kStart, {}));
    // The start has been reported by now, so a replacement answers in the middle of a running
    // search.
    if (instead) return instead(client);
    result.Write(reply, agreement_);
    std::span<const uint8_t> rest = reply.View();
    // A result of 130000 bytes goes as two parts of 60000 and a last one of 10000. One of exactly
    // 60000 goes as the last part alone, since the client needs that code to take the block as
    // complete.
    for (; rest.size() > kPartSize; rest = rest.subspan(kPartSize)) {
      RETURN_IF_ERROR(Reply(client, protocol::kResultPart, rest.first(kPartSize)));
    }
    return Reply(client, protocol::kLastResultPart, rest);
  }

  static KXStatus Reply(COMConnection& client, uint32_t code, std::span<const uint8_t> bytes) {
    return COMDispatch(COMReply{.connection = &client, .code = code, .bytes = bytes});
  }

  protocol::CreateMessage created;
  protocol::SearchMessage request;  // the first of a search
  bool is_asked = false;
  protocol::LookupMessage lookup;
  int searches = 0;

  protocol::ResultMessage result;
  std::function<KXStatus(COMConnection&)> instead;  // of sending the result

 private:
  static constexpr size_t kPartSize = 60000;
  protocol::Agreement agreement_;
};

}  // namespace search_client
