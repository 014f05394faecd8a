// Addenza requests with any bytes, from a client that has a handle with an open set. Whatever the
// server made of them, another handle gives the right values afterwards. The first byte chooses the
// request, the second is its parameter.
#include <cstdlib>

#include "engine/format/addenza/addenza_wire.h"
#include "engine/format/addenza/testing/test_addenza_server.h"
#include "engine/transport/testing/transport_fixture.h"

namespace {

// The reply. The server has no reason to refuse these.
std::string Ask(COMConnection& server, uint32_t code, const ByteWriter& request) {
  std::string answer;
  const KXStatus status = COMDispatch(COMTransact{.connection = &server,
                                                  .code = code,
                                                  .parameter = DC2Transaction::kLookupParameter,
                                                  .bytes = request.View(),
                                                  .reply = [&](auto&, const COMMessage& reply) {
                                                    answer = transport::Text(reply);
                                                    return 0;
                                                  }});
  if (status != 0) std::abort();
  return answer;
}

uint32_t OpenSet(COMConnection& server) {
  ByteWriter create, open;
  addenza::WriteMapRequest({.map = "GBN", .language = "044"}, create);
  const std::string created = Ask(server, DC2Transaction::kCreate, create);
  const uint32_t handle = ByteReader(transport::Bytes(created)).U32();
  open.U32(handle);
  open.Text("GBRDEM");
  Ask(server, DC2Transaction::kOpen, open);
  return handle;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static const TestAddenzaServer server;
  if (size < 2) return 0;
  const transport::OwnedConnection connection = server.Connect();
  Ask(*connection, DC2Transaction::kInitialise, {});
  ByteWriter list;
  list.U32(OpenSet(*connection));
  Ask(*connection, DC2Transaction::kList, list);  // makes the suppression set known

  COMDispatch(COMTransact{.connection = connection.get(),
                          .code = DC2Transaction::kInitialise + bytes[0] % 9U,
                          .parameter = bytes[1],
                          .bytes = {bytes + 2, size - 2}});

  ByteWriter lookup;
  addenza::WriteLookup({.handle = OpenSet(*connection), .address = {.positions = {100}}}, lookup);
  if (Ask(*connection, DC2Transaction::kLookup, lookup).find("Rural") == std::string::npos) {
    std::abort();
  }
  return 0;
}
