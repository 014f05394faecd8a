// The entry of a pick list that stands for the PO Box types which a typed text may begin, such as
// "<Private Bag and other PO Box types>".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct DDFCommonRecord;
struct DDFElementTable;

struct UFPOBoxEntry {
  bool found = false;
  std::string text = {};             // only "<" when nothing was found
  std::vector<uint16_t> types = {};  // those that the text fits, ascending
};

// With `exact` the text must be a type's whole name. Blanks, case and accents do not count.
UFPOBoxEntry UFFormatPOBoxEntry(const DDFElementTable& elements, const DDFCommonRecord& common,
                                std::string_view text, bool exact);
