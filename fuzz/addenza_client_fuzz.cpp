// Any bytes as replies of an Addenza server. The first two say how many of the others are its list
// of sets; the rest is its answer to a lookup. Whatever the client makes of them must be readable.
#include "engine/format/addenza/addenza_client.h"
#include "engine/format/addenza/addenza_wire.h"
#include "engine/transport/testing/transport_fixture.h"

namespace {

// Server and client in one process. The end point and its handler must be there before the
// connection, and the connection before the client. The handler captures `this` and the data sets
// point at each other, so the object must stay where it was made.
struct Server {
  Server() {
    COMOpenEndPoint open{.address = "KXLOCAL:", .in_callers_thread = true};
    COMDispatch(open);
    end_point = std::move(open.end_point);
    COMDispatch(COMRegister{.end_point = end_point.get(),
                            .first_code = 1601,
                            .last_code = 1700,
                            .handler = std::make_shared<transport::TestHandler>(
                                [this](COMConnection& peer, const COMMessage& request) -> KXStatus {
                                  // The list request gets the first part of the input, and both
                                  // lookup and create get the second. Other requests get no reply.
                                  const bool lists = request.code == DC2Transaction::kList;
                                  if (!lists && request.code != DC2Transaction::kLookup &&
                                      request.code != DC2Transaction::kCreate) {
                                    return 0;
                                  }
                                  return COMDispatch(
                                      COMReply{.connection = &peer,
                                               .code = request.code + DC2Transaction::kReply,
                                               .bytes = lists ? set_list : results});
                                })});
    COMConnect connect{.address = "KXLOCAL:"};
    COMDispatch(connect);
    connection = std::move(connect.connection);
    DC2CreateClient create{.connection = connection.get()};
    DC2Dispatch(create);
    client = std::move(create.client);

    base.kind = HKHDataSet::kBase;
    base.name = "GBR";
    additional.kind = HKHDataSet::kAdditional;
    served.kind = HKHDataSet::kAddenza;
    additional.name = served.name = "GBRMPS";
    base.addenza = {&served};
    map = {.name = "GBR", .base = &base, .additional = {&additional}};
  }

  // Members are destroyed from the last to the first, so the client goes before its connection,
  // that before the end point, and the kernel last.
  const TestKernel kernel;
  transport::OwnedEndPoint end_point;
  transport::OwnedConnection connection;
  std::shared_ptr<AddenzaClient> client;
  HKHDataSet base, additional, served;
  HKDataMap_t map;
  // Views of the current input, set anew for each one and valid only during that call.
  std::span<const uint8_t> set_list, results;
};

// Texts are without their closing NUL, and have no other.
void Read(const std::string& text) {
  // The search for a NUL also reads each character of a good text, so memory that cannot be read
  // shows up here.
  if (text.find('\0') != std::string::npos) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static Server server;
  if (size < 2) return 0;
  // With 10 bytes that begin 3, 0 the list gets 3 bytes and the results 5. A larger number is cut
  // to the 8 that are there, which leaves the results empty. The size check above keeps the
  // subtraction from wrapping.
  const size_t split = std::min<size_t>(size - 2, bytes[0] + 256U * bytes[1]);
  server.set_list = {bytes + 2, split};
  server.results = {bytes + 2 + split, size - 2 - split};
  std::unique_ptr<AddenzaSets> sets;
  // Refusing the list is a proper outcome for arbitrary bytes, so the input just ends here.
  if (server.client->CreateSets(server.map, "044", &sets) != 0) return 0;
  for (const AddenzaSetDef& set : sets->Definitions()) sets->Open(set.code);

  const UFElementData data;
  const AddenzaLookupKey key{.data = &data};
  // The same answer is read both ways, and a refusal of one does not keep the other from being
  // tried.
  for (bool suppression : {false, true}) {
    std::span<const AddenzaSetResult> results;
    if (sets->Lookup({&key, 1}, suppression, &results) != 0) continue;
    for (const AddenzaSetResult& result : results) {
      Read(result.set->code);
      for (const AddenzaResultLine& line : result.lines) {
        for (const AddenzaFieldValue& value : line.values) {
          Read(value.text);
          // A value may come without a field, so the pointer is tested first.
          if (value.field != nullptr) Read(value.field->name);
        }
      }
    }
  }
  return 0;
}
