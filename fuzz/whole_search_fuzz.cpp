// A typed line through the search client and the real matching engine, down to the formatted
// address. The first byte chooses the data map, the second the engine and the caller's settings,
// and together they say where a word is put that no address has: no answer may lose it. It enters
// below the library, which would refuse the data of some countries.
#include <cstdlib>

#include "engine/verification/client/search/testing/typed_words.h"

namespace {

constexpr const char* kMaps[] = {"GBR", "GBN", "GBS", "USA", "AUS", "NZL", "CAN", "FRX",
                                 "IRL", "SGP", "AUG", "AUE", "NZG", "SGF", "DEU", "NLD",
                                 "DNK", "ESP", "LUX", "WLS", "GBA", "LPG"};
constexpr uint32_t kEngines[] = {framework::kBatchEngine, framework::kVerificationEngine};
constexpr const char* kSettings[] = {
    "", "Certification=Yes", "Certification=No",
    "CleaningAction=E\nSearchLevel=E\nDIDMatchesFull=Yes\nRetainBorderingLocality=Yes",
    "RetainInputSuburb=Yes\nConvertUnitFormat=Yes\nSplitCareOf=Yes"};

// Narrow lines would cut off text that is kept in them.
constexpr const char* kWideLines =
    "AddressLineCount=5\nAddressLine1=W200\nAddressLine2=W200\nAddressLine3=W200\n"
    "AddressLine4=W200\nAddressLine5=W200\n";

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  constexpr size_t kLongestLine = 300;
  static const TestKernel kernel;
  if (size < 2 || size > kLongestLine) return 0;
  const search_client::TestClient client(
      {.map = kMaps[bytes[0] % std::size(kMaps)],
       .engine = kEngines[bytes[1] % std::size(kEngines)],
       .settings = kSettings[bytes[1] / std::size(kEngines) % std::size(kSettings)],
       .layout = kWideLines,
       .scripted = false});
  // The map does not allow the engine.
  if (client.status != 0) return 0;

  const auto answers = [&](const std::string& text) {
    UFEngineSearch search = {.text = text, .layout = client.layout.get()};
    UFEngineFormatEntry format = {0, false};
    return client.client->Dispatch(search) == 0 && client.client->Dispatch(format) == 0 &&
           format.address != nullptr;
  };
  const std::string line(bytes + 2, bytes + size);
  (void)answers(line);

  // Longer parts of the input are cut off.
  constexpr size_t kLongestAddress = 60;
  constexpr std::string_view kWord = "Zorble";
  const std::string marked = search_client::WithWordAt(line, (bytes[0] + bytes[1]) % 8, kWord);
  const bool is_lost = line.size() <= kLongestAddress && answers(marked) &&
                       search_client::HasLostWord(client, kWord);
  if (is_lost) std::abort();
  return 0;
}
