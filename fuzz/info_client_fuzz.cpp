// Any bytes as a server's reply to questions about itself. The first byte chooses the reply's code,
// the second is its parameter. A reply that is refused leaves no result behind.
#include "engine/transport/info_client.h"

#include <cstdlib>

#include "engine/transport/testing/transport_fixture.h"
#include "kernel/error.h"

namespace {

struct Server : transport::TransportTest {
  Server() {
    Open({.in_callers_thread = true});
    Register(1701, 1800, [this](COMConnection& client, const COMMessage&) {
      reply.connection = &client;
      return COMDispatch(reply);
    });
    connection = Connect();
  }
  void TestBody() override {}

  COMReply reply;
  transport::OwnedConnection connection;
};

void Check(KXStatus status, bool has_result) {
  if (status != 0 && (status != transport::kMalformedMessage || has_result)) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static Server server;
  if (size < 2) return 0;
  server.reply = {
      .code = 1752U + bytes[0] % 6, .parameter = bytes[1], .bytes = {bytes + 2, size - 2}};
  const KXErrorSuppression quiet;
  ACGSession session{.connection = server.connection.get()};

  ACGListApis apis{.session = &session};
  KXStatus status = ACGDispatch(apis);
  Check(status, !apis.apis.empty());
  ACGReportFields fields{.session = &session};
  status = ACGDispatch(fields);
  Check(status, !fields.fields.empty());
  ACGQueries queries{.session = &session};
  status = ACGDispatch(queries);
  Check(status, !queries.lists.empty());
  ACGSetInfo set{.session = &session};
  status = ACGDispatch(set);
  Check(status, set.answer.words[0] != 0);
  return 0;
}
