// What the scoring of one position overwrites. It is kept so that scoring allocates nothing once it
// has grown; whoever reads it must do so before the next position is scored.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/verification/matching/core/types/gaps.h"
#include "engine/verification/matching/core/types/match.h"
#include "engine/verification/matching/core/types/state_table.h"
#include "engine/verification/matching/core/types/token_result.h"
#include "engine/verification/matching/core/types/word_match.h"

// A row of cells for each text of the record, a column for each token.
struct SLGMatchMatrix {
  size_t columns = 0;
  std::vector<SLGWordMatch> cells;
  std::vector<SLGWordMatch*> order;  // the scored cells; best first once they are sorted

  SLGWordMatch& At(size_t entry, size_t token) { return cells[entry * columns + token]; }
  std::span<SLGWordMatch> Row(size_t entry) { return {cells.data() + entry * columns, columns}; }
};

namespace matching {

struct ElementWork;  // scoring/elements/element_work.h

// The shares that the sub-items of one element of ScoreWeighting have earned.
struct WeightRow {
  std::array<int, kScoredItems> shares = {};
  bool alias = false;
};

// For each character of a token the ElementNumber that has taken it, plus 1; 0 is free.
using CharacterCells = std::array<uint16_t, kLongestTokenText + 1>;

struct Scratch {
  Scratch();
  ~Scratch();
  Scratch(Scratch&&) noexcept;
  Scratch& operator=(Scratch&&) noexcept;

  SLGMatchMatrix matrix;

  // The members of runs that the cells refer to.
  std::string member_texts;
  std::string_view Text(MemberTextRef member) const {
    return std::string_view(member_texts).substr(member.offset, member.length);
  }
  MemberTextRef Keep(std::string_view member) {
    const auto offset = static_cast<uint32_t>(member_texts.size());
    member_texts += member;
    return {offset, static_cast<uint32_t>(member.size())};
  }

  std::vector<WeightRow> weights;     // by row of ScoreWeighting
  std::vector<CharacterCells> taken;  // by token

  // What a step is scored into.
  SLGMatch step_match;
  SLGElementStateTable step_states;
  // And a candidate or a partial match.
  SLGMatch candidate_match;
  SLGElementStateTable candidate_states;
  SLGElementStateTable best_states;       // of the stored partial, with StoreBestPartialMatchBlock
  SLGMatch no_match;                      // the best of an additional set that has none yet
  LL2Data node;                           // what a country's rules read beside the record at hand
  SLGNameResult best_name, name_at_hand;  // of the candidate
  SLGKeyResult keys;

  // For texts that rules compare; tests of a const instance write them too.
  mutable std::string data_text, input_text;
  mutable Gaps gaps;  // of the position at hand
  Map step_map;       // a step's, without the entries that the premise stack passes over

  uint64_t tokens_indexed = 0;  // gives UnitIndex::serial
  std::unique_ptr<ElementWork> work;
};

}  // namespace matching
