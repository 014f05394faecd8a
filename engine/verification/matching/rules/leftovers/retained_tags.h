// Writes input that matched nothing into the record of a match, and into its map, so that it is no
// longer reported as unused.
#pragma once

#include <string>
#include <string_view>

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// The most entries that a map may have.
inline size_t MapLimit(const SLGInstance& instance) {
  return instance.tables.tag_count + size_t{1};
}

// The entry for the characters of a token from `start` up to, but without, `end`.
SLGMapEntry RetainedEntry(size_t token, size_t start, size_t end, const DDFElementCode& element);

// Finds or adds the element. The member of a run becomes an ordinary element first.
LL2Tag& OwnTagOf(LL2Data& record, const DDFElementCode& element);

}  // namespace matching

// Replaces one sub-item of one of the names in a text, or with kAnyElement that whole name.
void SLGTagSetItemText(uint16_t name, std::string& names, std::string_view text, uint16_t item);

// Writes the text into the element's first name, and `matched` into the one that was typed.
void SLGTextMoveElementToTag(LL2Data& record, std::string_view text, const DDFElementCode& element,
                             std::string_view matched);
