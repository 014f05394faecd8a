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

namespace kernel {

inline constexpr char kLineCountKey[] = "AddressLineCount";

// The keys are those of one section under the prefix of one data mapping.
bool HasLayout(SectionKeys keys);

// Numbers the lines of one layout alike in all three texts, so that its keys can be compared one by
// one: the text that two programs began with, one program's edits, and what the other has made of
// it. Afterwards each has the lines that the merged layout shall have; one that a text lacks has no
// keys there. A line that one of them has removed is gone, unless the edit has rewritten it.
[[nodiscard]] KXStatus NumberLinesAlike(SectionKeys origin, SectionKeys edited,
                                        SectionKeys current);

// Whether a layout has all the lines of another in their order. Those that only it has are taken
// out then.
[[nodiscard]] KXStatus LeaveLinesOf(SectionKeys other, SectionKeys layout, bool& has_all);

}  // namespace kernel
