// A typed address through the search client, and any reply to it. The first byte chooses the data
// map and the settings; behind the first line end stands the engine's result block.
#include "engine/verification/client/search/testing/test_client.h"

namespace {

const search_client::ClientSetup kSetups[] = {
    {.map = "GBS", .settings = "Suppression=GBRNCA,1\nCleaningAction=E"},
    {.map = "GBR", .settings = "CleaningAction=P"},
    {.map = "GBR", .engine = framework::kVerificationEngine},
    {.map = "AUS"},
    {.map = "AUG"},
    {.map = "NZL"},
    {.map = "IRL"},
    {.map = "FRX"},
    {.map = "ESP", .settings = "CleaningAction=E"},
    {.map = "USA", .engine = framework::kVerificationEngine, .settings = "USACertification=Yes"},
    {.map = "SGP",
     .settings = "[Override.VelmoraClient]\nPremiseRetentionCount=1\n"
                 "PremiseRetention1=PAT:\\#<D>\\-<*D>\n+SPL:#1,#2\n+CAP:P21,P22"},
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TestKernel kernel;
  if (size == 0) return 0;
  const search_client::TestClient client(kSetups[data[0] % std::size(kSetups)]);
  const std::string_view input(reinterpret_cast<const char*>(data) + 1, size - 1);
  const std::string_view text = input.substr(0, input.find('\n'));
  const std::span<const uint8_t> block =
      std::span(data, size).subspan(std::min(size, text.size() + 2));

  client.engine->instead = [&](COMConnection& peer) {
    return search_client::ScriptedEngine::Reply(peer, protocol::kLastResultPart, block);
  };
  UFEngineSearch search = {.text = text};
  (void)client.client->Dispatch(search);
  return 0;
}
