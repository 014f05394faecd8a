// A typed line through the library and a real engine, down to the formatted address. The first byte
// chooses the data map and the second the engine.
#include <array>
#include <cstdlib>
#include <string>

#include "api/zelcore.h"

namespace {

constexpr std::array kMaps = {"GBR", "GBN", "GBS", "USA", "USN", "AUS", "NZL", "CAN",
                              "FRX", "IRL", "SGP", "AUG", "AUE", "NZG", "SGF", "DEU",
                              "NLD", "DNK", "ESP", "LUX", "WLS", "GBA", "LPG", "LPN"};
constexpr std::array kEngines = {KX_ENGINE_BATCH, KX_ENGINE_VERIFICATION, KX_ENGINE_SINGLE_LINE};

// Zero where the map does not allow the engine.
int32_t Open(const char* map, int32_t engine) {
  int32_t handle = 0;
  if (KX_Open(ZEL_SAMPLE_DATA "/zelcore.ini", "Sample", &handle) != 0) std::abort();
  if (KX_SetEngine(handle, engine) == 0 && KX_SetActiveData(handle, map) == 0) return handle;
  KX_Close(handle);
  return 0;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  constexpr size_t kLongestLine = 300;
  if (size < 2 || size > kLongestLine) return 0;
  const int32_t handle = Open(kMaps[bytes[0] % kMaps.size()], kEngines[bytes[1] % kEngines.size()]);
  if (handle == 0) return 0;
  if (KX_Search(handle, std::string(bytes + 2, bytes + size).c_str()) == 0) {
    KX_FormatResult(handle, 0, "", nullptr, nullptr);
  }
  if (KX_Close(handle) != 0) std::abort();
  return 0;
}
