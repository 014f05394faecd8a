// Which line of a layout is which, when several programs have the same layout open.
//
// A line has no name, only a number, and the numbers change when lines are added, moved or removed:
//
//   [Orders]
//   GBRAddressLineCount=3
//   GBRAddressLine2=W30,TTown,L21
//   GBRPasteLine2={Tab}             these hold for the line, and go where it goes
//   GBRPasteConvert2=Yes
//   GBRAddressLine3=W20,GBRGRD.Easting
//   GBRAddenzaLines=1               the last so many lines hold extra data items
#pragma once

#include "kernel/ini/section_keys.h"
#include "kernel/ini/section_values.h"

namespace kernel {

inline constexpr char kLineCountKey[] = "AddressLineCount";

// The keys of one data mapping.
struct LayoutValues {
  const SectionValues::Lines& All(const std::string& key) const { return section.All(id + key); }
  int32_t Number(const std::string& key) const;

  SectionValues& section;
  std::string id;
};

bool HasLayout(const LayoutValues& layout);
bool HasLayout(SectionKeys keys);  // with the mapping as prefix

// Numbers the lines of one layout alike in all three texts, so that its keys can be compared one by
// one: the text that two programs began with, one program's edits, and what the other has made of
// it. Afterwards each has the lines that the merged layout shall have; one that a text lacks has no
// keys there. A line that one of them has removed is gone, unless the edit has rewritten it.
void NumberLinesAlike(LayoutValues origin, LayoutValues edited, LayoutValues current);

// Whether a layout has all the lines of another in their order. Those that only it has are taken
// out then.
bool LeaveLinesOf(const LayoutValues& other, LayoutValues layout);

}  // namespace kernel
