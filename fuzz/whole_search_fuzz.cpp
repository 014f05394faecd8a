// A typed line through the search client and the real matching engine, down to the formatted
// address. The first byte chooses the data map, the second the engine and the caller's settings.
// It enters below the library, which would refuse the data of some countries.
#include "engine/client/search/testing/test_client.h"

namespace {

constexpr const char* kMaps[] = {"GBR", "GBN", "GBS", "USA", "AUS", "NZL", "CAN", "FRX",
                                 "IRL", "SGP", "AUG", "AUE", "NZG", "SGF", "DEU", "NLD",
                                 "DNK", "ESP", "LUX", "WLS", "GBA", "LPG"};
constexpr uint32_t kEngines[] = {framework::kBatchEngine, framework::kVerificationEngine};
constexpr const char* kSettings[] = {
    "", "Certification=Yes", "Certification=No",
    "CleaningAction=E\nSearchLevel=E\nDIDMatchesFull=Yes\nRetainBorderingLocality=Yes",
    "RetainInputSuburb=Yes\nConvertUnitFormat=Yes\nSplitCareOf=Yes"};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  constexpr size_t kLongestLine = 300;
  static const TestKernel kernel;
  if (size < 2 || size > kLongestLine) return 0;
  const search_client::TestClient client(
      {.map = kMaps[bytes[0] % std::size(kMaps)],
       .engine = kEngines[bytes[1] % std::size(kEngines)],
       .settings = kSettings[bytes[1] / std::size(kEngines) % std::size(kSettings)],
       .scripted = false});
  // The map does not allow the engine.
  if (client.status != 0) return 0;

  const std::string line(bytes + 2, bytes + size);
  UFEngineSearch search = {.text = line, .layout = client.layout.get()};
  UFEngineFormatEntry format = {0, false};
  if (client.client->Dispatch(search) == 0) (void)client.client->Dispatch(format);
  return 0;
}
