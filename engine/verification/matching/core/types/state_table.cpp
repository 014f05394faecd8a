/*
 * Keeps a state for each element of the record that has been set, and answers rules from it. An
 * element gets a row on its first write; places_ leads from its number to that row, and 0 stands
 * for the shared row of defaults. AddRow keeps rows_, places_ and tags_ in step, and Clear undoes
 * all three. State goes through the levels that a code stands for, and the tag bits spare it the
 * empty ones.
 */
#include "engine/verification/matching/core/types/state_table.h"

#include <algorithm>
#include <bit>

using matching::ElementState;
using matching::OpenNumbers;

// The reference holds only until the next row is added, since rows_ may then move.
SLGElementStateTable::Row& SLGElementStateTable::Touch(const DDFElementCode& code) {
  const uint16_t element = matching::ElementNumber(code);
  return places_[element] != 0 ? rows_[places_[element]] : AddRow(element);
}

SLGElementStateTable::Row& SLGElementStateTable::AddRow(uint16_t element) {
  places_[element] = static_cast<uint16_t>(rows_.size());
  // The quotient is object * kScoredLevels + level, the index that TagsOfLevel reads; the
  // remainder is the tag.
  tags_[element / matching::kScoredTags] |= 1u << element % matching::kScoredTags;
  Row& row = rows_.emplace_back();
  row.element = element;
  return row;
}

void SLGElementStateTable::Clear() {
  for (const Row& row : rows_) {
    places_[row.element] = 0;
    tags_[row.element / matching::kScoredTags] = 0;
  }
  rows_.resize(1);
}

void SLGElementStateTable::SaveTo(Saved& saved) const {
  saved.assign(rows_.begin() + 1, rows_.end());
}

void SLGElementStateTable::Restore(const Saved& saved) {
  Clear();
  for (const Row& row : saved) AddRow(row.element) = row;
}

// A bit for each tag that the record has of the level, as far as the code names them.
uint32_t SLGElementStateTable::TagsOfLevel(const DDFElementCode& code) const {
  const uint32_t tags = tags_[code.object * matching::kScoredLevels + code.level];
  return code.tag < matching::kScoredTags ? tags & 1u << code.tag : tags;
}

// The best state that one sub-item has in the tags of one level.
uint8_t SLGElementStateTable::ItemOfLevel(const DDFElementCode& code) const {
  uint8_t best = 0;
  for (uint32_t tags = TagsOfLevel(code); tags != 0; tags &= tags - 1) {
    const auto tag = static_cast<uint16_t>(std::countr_zero(tags));
    const uint8_t state = Item({code.object, code.level, tag, code.item});
    if (ElementState::Grade(state) > ElementState::Grade(best)) best = state;
  }
  return best;
}

// Merges the tags sub-item by sub-item, then the sub-items into one state. At least one tag bit
// must be set, because the first tag is taken without a test; State skips levels that have none.
uint8_t SLGElementStateTable::FoldLevel(const DDFElementCode& code) const {
  uint32_t tags = TagsOfLevel(code);
  const auto items_of_next = [&]() -> const std::array<uint8_t, matching::kScoredItems>& {
    const auto tag = static_cast<uint16_t>(std::countr_zero(tags));
    tags &= tags - 1;
    return RowOf({code.object, code.level, tag}).items;
  };
  std::array<uint8_t, matching::kScoredItems> best = items_of_next();
  while (tags != 0) {
    const auto& items = items_of_next();
    for (size_t item = 0; item < best.size(); ++item) {
      if (ElementState::Grade(items[item]) > ElementState::Grade(best[item])) {
        best[item] = items[item];
      }
    }
  }

  // With one sub-item exact (3) and another close by an alias (2 | 4), grades has bits 3 and 2 and
  // flags is 4. Close is asked for first, so the result is 6.
  uint8_t grades = 0, flags = 0;  // a bit for each grade that an item has
  for (const uint8_t state : best) {
    grades |= 1 << ElementState::Grade(state);
    flags |= state & (ElementState::kAlias | ElementState::kPrivateAlias);
  }
  // A name that is only close makes the street close, however exact its type is.
  for (const uint8_t grade : {ElementState::kClose, ElementState::kExact, ElementState::kNoMatch}) {
    if ((grades >> grade & 1) != 0) return grade | flags;
  }
  return flags;
}

uint8_t SLGElementStateTable::State(const DDFElementCode& code) const {
  if (code.object >= matching::kScoredObjects) return ElementState::kNotInRecord;
  const bool has_item = code.item <= matching::kScoredItems;
  // A summary goes before the sub-items. A code with an open level or tag has none and falls
  // through to the fold.
  if (!has_item && Summary(code) != ElementState::kUnset) return Summary(code);

  uint8_t best = 0;
  const OpenNumbers levels(code.level, matching::kScoredLevels);
  for (uint16_t level = levels.first; level < levels.end; ++level) {
    const DDFElementCode at_level = {code.object, level, code.tag, code.item};
    if (TagsOfLevel(at_level) == 0) continue;
    if (has_item) {
      best = std::max(best, ItemOfLevel(at_level));
    } else if (const uint8_t state = FoldLevel(at_level);
               ElementState::Grade(state) > ElementState::Grade(best)) {
      best = state;
    }
  }
  return best;
}
