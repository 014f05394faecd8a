#include "engine/matching/core/types/state_table.h"

#include <algorithm>
#include <bit>

using matching::ElementState;
using matching::OpenNumbers;

SLGElementStateTable::Row& SLGElementStateTable::Touch(const DDFElementCode& code) {
  const uint16_t number = matching::ElementNumber(code);
  if (!rows_[number].touched) touched_.push_back(number);
  rows_[number].touched = true;
  return rows_[number];
}

void SLGElementStateTable::Clear() {
  for (uint16_t number : touched_) rows_[number] = {};
  touched_.clear();
}

// The best state that one sub-item has in the tags of one level.
uint8_t SLGElementStateTable::ItemOfLevel(const DDFElementCode& code) const {
  uint8_t best = 0;
  const OpenNumbers tags(code.tag, matching::kScoredTags);
  for (uint16_t tag = tags.first; tag < tags.end; ++tag) {
    const uint8_t state = Item({code.object, code.level, tag, code.item});
    if (ElementState::Grade(state) > ElementState::Grade(best)) best = state;
  }
  return best;
}

uint8_t SLGElementStateTable::FoldLevel(const DDFElementCode& code) const {
  // By grade. A name that is only close makes the street close, however exact its type is.
  constexpr uint8_t kPriority[] = {0, 1, 3, 2};

  std::array<uint8_t, matching::kScoredItems> best = {};
  const OpenNumbers tags(code.tag, matching::kScoredTags);
  for (uint16_t tag = tags.first; tag < tags.end; ++tag) {
    const Row& row = rows_[matching::ElementNumber({code.object, code.level, tag})];
    for (size_t item = 0; row.touched && item < best.size(); ++item) {
      const uint8_t state = row.items[item];
      if (ElementState::Grade(state) > ElementState::Grade(best[item])) best[item] = state;
    }
  }

  uint8_t grade = 0, flags = 0;
  for (const uint8_t state : best) {
    if (kPriority[ElementState::Grade(state)] > kPriority[grade]) {
      grade = ElementState::Grade(state);
    }
    flags |= state & (ElementState::kAlias | ElementState::kPrivateAlias);
  }
  return grade | flags;
}

uint8_t SLGElementStateTable::State(const DDFElementCode& code, bool use_summary) const {
  if (code.object >= matching::kScoredObjects) return ElementState::kNotInRecord;
  const bool has_item = code.item <= matching::kScoredItems;
  if (use_summary && !has_item && Summary(code) != ElementState::kUnset) return Summary(code);

  // Rules ask for "any premise" at every step, and of most levels the record has nothing.
  uint32_t levels = 0;
  if (code.level < matching::kScoredLevels) {
    levels = 1u << code.level;
  } else {
    for (const uint16_t number : touched_) {
      const unsigned within = number - matching::ElementNumber({code.object, 0, 0});
      if (within < matching::kScoredLevels * matching::kScoredTags) {
        levels |= 1u << within / matching::kScoredTags;
      }
    }
  }

  uint8_t best = 0;
  for (; levels != 0; levels &= levels - 1) {
    const auto level = static_cast<uint16_t>(std::countr_zero(levels));
    const DDFElementCode at_level = {code.object, level, code.tag, code.item};
    if (has_item) {
      best = std::max(best, ItemOfLevel(at_level));
    } else if (const uint8_t state = FoldLevel(at_level);
               ElementState::Grade(state) > ElementState::Grade(best)) {
      best = state;
    }
  }
  return best;
}
