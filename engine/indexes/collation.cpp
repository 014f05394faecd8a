#include "engine/indexes/collation.h"

#include "engine/datafiles/scans/charmap.h"

namespace {

// The weight of the next character that counts, which is passed; 0 at the end.
int NextWeight(std::string_view text, size_t& place) {
  while (place < text.size()) {
    const int weight = TIXCollationWeights[static_cast<uint8_t>(text[place++])];
    if (weight >= 0) return weight;
  }
  return 0;
}

}  // namespace

int TIXCollateCompare(std::string_view search, std::string_view key, bool* exact) {
  for (size_t in_search = 0, in_key = 0;;) {
    const int typed = NextWeight(search, in_search), stored = NextWeight(key, in_key);
    if (typed != 0 && typed == stored) continue;
    if (exact != nullptr) *exact = typed == stored;
    return typed == 0 ? 0 : typed - stored;
  }
}

namespace indexes {

std::string SortKey(std::string_view text) {
  std::string key;
  size_t place = 0;
  while (const int weight = NextWeight(text, place)) key += static_cast<char>(weight);
  return key;
}

int CompareKeys(std::string_view a, std::string_view b) {
  bool exact = false;
  const int difference = TIXCollateCompare(a, b, &exact);
  return difference == 0 && !exact ? -1 : difference;
}

}  // namespace indexes
