/*
 * Writes text into single sub-items of a record's elements and builds the map entries that go with
 * it. SLGTextMoveElementToTag first gets an element of its own from OwnTagOf, then lets
 * SLGTagSetItemText edit the string in which the element's names stand one behind the other.
 */
#include "engine/verification/matching/rules/leftovers/retained_tags.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/support/element_texts.h"
#include "kernel/error.h"

namespace matching {

// `end` must be greater than `start`, because the entry stores its last character inclusively: 3
// and 5 become 3 and 4. Token and positions must fit into 8 bits.
SLGMapEntry RetainedEntry(size_t token, size_t start, size_t end, const DDFElementCode& element) {
  constexpr uint16_t kRetainedScore = 100;
  return {.token = static_cast<uint8_t>(token),
          .score = kRetainedScore,
          .characters = {static_cast<uint8_t>(start), static_cast<uint8_t>(end - 1)},
          .element = element};
}

LL2Tag& OwnTagOf(LL2Data& record, const DDFElementCode& element) {
  if (const LL2Range* range = LL2GetRangeOfData(record)) {
    const auto run = std::ranges::find_if(range->items, [&](const LL2RangeItem& each) {
      return SameElement(datafiles::ElementOf(each), element);
    });
    // The item is copied because it lies in the record that ExpandRange changes.
    if (run != range->items.end()) datafiles::ExpandRange(record, LL2RangeItem(*run));
  }
  return SLHAddTag(record, false, WholeElement(element));
}

}  // namespace matching

void SLGTagSetItemText(uint16_t name, std::string& names, std::string_view text, uint16_t item) {
  constexpr uint16_t kHighestItem = 5;
  KXAllocating what("Couldn't realloc new tag");
  size_t start = 0, length = datafiles::FirstName(names).size();
  for (; name > 0; --name) {
    // There are fewer names than asked for, so the text stays unchanged.
    if (start + length == names.size()) return;
    start += length + 1;
    length = datafiles::FirstName(std::string_view(names).substr(start)).size();
  }

  std::string own = names.substr(start, length);
  size_t from = 0;
  // Adds the separators that are missing before the sub-item: for item 3, "Old^Road" becomes
  // "Old^Road^^" and the text goes behind it. With kAnyElement the loop does not run, and the
  // whole name is replaced.
  for (uint16_t passed = 0; item <= kHighestItem && passed < item; ++passed) {
    if (own.find(datafiles::kNextItem, from) == std::string::npos) own += datafiles::kNextItem;
    from = own.find(datafiles::kNextItem, from) + 1;
  }
  const size_t to = item <= kHighestItem ? own.find(datafiles::kNextItem, from) : std::string::npos;
  own.replace(from, std::min(to, own.size()) - from, text);
  names.replace(start, length, own);
}

void SLGTextMoveElementToTag(LL2Data& record, std::string_view text, const DDFElementCode& element,
                             std::string_view matched) {
  KXAllocating what("Couldn't alloc new tag");
  LL2Tag& tag = matching::OwnTagOf(record, element);
  if (tag.wMatchNum != 0 && tag.wMatchNum != datafiles::kUnmatched) {
    SLGTagSetItemText(tag.wMatchNum, tag.sTagData, matched, element.item);
  }
  SLGTagSetItemText(0, tag.sTagData, text, element.item);
}
