// How much it is worth to keep each part of a data set's files in memory.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace settings {

// One step of a weight expression; values are pushed and operators work on the topmost two.
struct CacheStep {
  enum Kind : int8_t {
    kLiteral = 0,
    kSize = -1,    // megabytes of the part
    kIndex1 = -2,  // the part's own two numbers
    kIndex2 = -3,
    kAdd = -4,
    kSubtract = -5,  // top minus the value below it
    kMultiply = -6,
    kPower = -7,  // top raised to the value below it
  };
  Kind kind = kLiteral;
  int64_t literal = 0;

  friend bool operator==(const CacheStep&, const CacheStep&) = default;
};
inline constexpr size_t kCacheStackSize = 16;

// Empty: weight 0. The steps never ask for more values than there are, nor push more than fit.
using CacheWeight = std::vector<CacheStep>;

// False when the text does not parse.
bool ParseCacheWeight(std::string_view text, CacheWeight& weight);

// The value pushed last, held within 32 bits without a sign: nothing wraps around.
uint32_t EvaluateCacheWeight(const CacheWeight& weight, uint32_t size, uint32_t index1,
                             uint32_t index2);

struct CacheWeights {
  struct AdditionalSet {
    std::string name;
    CacheWeight index, bitmaps, deltaDelta, data;
  };
  CacheWeight tpxDictionary, tpxBitmaps, dtsLevels, brenvikDictionary, kfxIndex;
  std::vector<AdditionalSet> additionalSets;
};

}  // namespace settings
