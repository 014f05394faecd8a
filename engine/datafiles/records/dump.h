// Records and matched elements written out for developers, in the notation of element codes:
//   S1 3 4000 1:High^Street\Main^Street       level, position, flags, texts by tag
//   R1 5 1000 P11:{2..20/2}=12                a range and its chosen member
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/scans/match.h"
#include "kernel/types.h"

namespace datafiles {

// The text with the separators as people write them.
std::string DisplayText(std::string_view text);
// "P21:Flat^{2..20/2}", with "=12" behind the braces when a member is chosen.
std::string DescribeRun(const LL2Range& range, const LL2RangeItem& run);
// One line for each level.
std::vector<std::string> DescribeData(const LL2Data& data);

}  // namespace datafiles

// To the kernel log, while the application trace level is not 0.
void LL2TraceData(const LL2Data& data);

// To a page that KXDumpOpen gave; nothing when the level did not admit one.
void LL2DumpDataHtml(KXFileHandle page, const LL2Data& data);
void LL2DumpElementListHtml(KXFileHandle page, std::span<const DDFElementCode> elements);
void LL2DumpMatchItemsHtml(KXFileHandle page, std::span<const LL2MatchItem> items,
                           const LL2Data& data);
