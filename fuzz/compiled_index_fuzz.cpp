// What the data-set compiler's commands read besides stores: files of extra data and typedown
// indexes.
#include <algorithm>
#include <cstdint>

#include "tools/lldbuild/addenza/addenza_reader.h"
#include "tools/lldbuild/indexes/typedown_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  lldbuild::AddenzaReader extra_data({data, size});
  extra_data.ForEachRecord([](uint32_t, const std::string&) {});
  extra_data.FindRecord(5, [](uint32_t, const std::string&) {});

  lldbuild::TypedownReader typedown({data, size});
  std::vector<lldbuild::TypedownReader::Key> keys;
  typedown.ReadKeys(&keys);
  keys.resize(std::min<size_t>(keys.size(), 10));
  std::string choices;
  for (const auto& key : keys) typedown.Describe(key.link, &choices);
  typedown.FindLink(7);
  return 0;
}
