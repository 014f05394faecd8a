// The entry of a pick list that stands for the PO Box types which a typed text may begin, such as
// "<Private Bag and other PO Box types>".
#pragma once

#include <cstdint>
#include <span>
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

// What is compared of the name of a box: "PO Box" is "p.o. box".
std::string UFBoxKey(std::string_view text);
// Whether the text begins what people call a PO Box, or one of these types of it.
bool UFBeginsPOBox(std::string_view text, std::span<const std::string> types = {});

// With `exact` the text must be a type's whole name. Blanks, case and accents do not count.
UFPOBoxEntry UFFormatPOBoxEntry(const DDFElementTable& elements, const DDFCommonRecord& common,
                                std::string_view text, bool exact);
