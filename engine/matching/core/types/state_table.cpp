/*
 * Keeps the states of a record's elements in a sparse table and sums them up for a whole level or
 * object. `rows_` holds the touched elements, `places_` leads from an element's number to its row,
 * and `tags_` has a bit for each touched tag of a level. Row 0 belongs to no element, so a place
 * of 0 means that there is no row. State answers queries by folding tags, sub-items and levels,
 * and visits only tags whose bit is set.
 */
#include "engine/matching/core/types/state_table.h"

#include <algorithm>
#include <bit>

using matching::ElementState;
using matching::OpenNumbers;

// The reference does not outlive Clear or Restore, which cut the rows back to the first.
SLGElementStateTable::Row& SLGElementStateTable::Touch(const DDFElementCode& code) {
  const uint16_t element = matching::ElementNumber(code);
  return places_[element] != 0 ? rows_[places_[element]] : AddRow({.element = element});
}

SLGElementStateTable::Row& SLGElementStateTable::AddRow(const Row& row) {
  // The size before the append is the index of the new row. The element must not have a row yet,
  // or the old one could no longer be found.
  places_[row.element] = static_cast<uint16_t>(rows_.size());
  tags_[row.element / matching::kScoredTags] |= 1u << row.element % matching::kScoredTags;
  return rows_.emplace_back(row);
}

// Undoes only what the rows name, so the cost grows with the touched elements and not with the
// size of the tables.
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
  // A saved table holds rows alone; AddRow rebuilds the places and tag bits that belong to them.
  for (const Row& row : saved) AddRow(row);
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

uint8_t SLGElementStateTable::FoldLevel(const DDFElementCode& code) const {
  // By grade. A name that is only close makes the street close, however exact its type is.
  constexpr uint8_t kPriority[] = {0, 1, 3, 2};

  std::array<uint8_t, matching::kScoredItems> best = {};
  for (uint32_t tags = TagsOfLevel(code); tags != 0; tags &= tags - 1) {
    const auto tag = static_cast<uint16_t>(std::countr_zero(tags));
    const Row& row = RowOf({code.object, code.level, tag});
    for (size_t item = 0; item < best.size(); ++item) {
      const uint8_t state = row.items[item];
      if (ElementState::Grade(state) > ElementState::Grade(best[item])) best[item] = state;
    }
  }

  uint8_t grade = 0, flags = 0;
  for (const uint8_t state : best) {
    // Tags of one sub-item were merged by plain grade, but sub-items are merged by priority:
    // grades 3 and 2 give 2, as priority 3 beats 2. The alias flags are gathered from all
    // sub-items, not just the deciding one.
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

  uint8_t best = 0;
  const OpenNumbers levels(code.level, matching::kScoredLevels);
  for (uint16_t level = levels.first; level < levels.end; ++level) {
    const DDFElementCode at_level = {code.object, level, code.tag, code.item};
    if (TagsOfLevel(at_level) == 0) continue;
    if (has_item) {
      best = std::max(best, ItemOfLevel(at_level));
    } else if (const uint8_t state = FoldLevel(at_level);
               ElementState::Grade(state) > ElementState::Grade(best)) {
      // Between levels the plain grade decides again: a level at 3 beats one at 2, and on a tie
      // the earlier level stays.
      best = state;
    }
  }
  return best;
}
