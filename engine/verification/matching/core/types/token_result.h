// How well a person's name, or a key, fits the tokens that were typed for it. Those tokens are
// scored apart from the address, and their points are no part of its score.
#pragma once

#include <array>

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/matching/core/types/match_map.h"
#include "engine/verification/matching/core/types/objects.h"

namespace matching {

enum class GenderCheck : uint8_t { kAgrees = 0, kConflict = 1, kUnknown = 2 };

// What a state table holds for one object type.
using ObjectStates = std::array<uint8_t, size_t{kScoredLevels} * kScoredTags * kScoredItems>;

struct TokenFigures {
  uint16_t score = 0;  // 0: nothing has matched
  uint16_t input_coverage = 0, data_coverage = 0;
  uint16_t out_of_order = 0;
  GenderCheck gender = GenderCheck::kUnknown;
};

struct TokenResult : TokenFigures {
  LL2Data record;  // of the name or key alone
  Map map;
  ObjectStates states = {};

  void Clear() {
    static_cast<TokenFigures&>(*this) = {};
    record.Clear();
    map.clear();
    states = {};
  }
};

}  // namespace matching

using SLGNameResult = matching::TokenResult;
using SLGKeyResult = matching::TokenResult;
