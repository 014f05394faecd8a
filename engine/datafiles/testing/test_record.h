// Records for tests, written the way people write element codes:
//   TestRecord("P11:12; S11:High^Street; L21:Anytown\\Newtown")
// has the premise at position 3, below the street at 2, below the town at 1. "^" separates the
// items of a name, "/" its forms, "\" alternatives.
#pragma once

#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "kernel/text/text.h"

namespace datafiles {

// A text with the separators that people write in place of the real ones.
inline std::string TestText(std::string_view written) {
  std::string text(written);
  for (char& c : text) {
    if (c == '^') c = kNextItem;
    if (c == '/') c = kNextName;
    if (c == '\\') c = kNextGroup;
  }
  return text;
}

inline LL2Data TestRecord(std::string_view elements, uint32_t position_limit = 1000) {
  LL2Data data;
  data.position_limit = position_limit;
  for (std::string_view element : kernel::Split(elements, ';')) {
    size_t colon = std::min(element.find(':'), element.size());
    DDFElementCode code;
    DDFParseElement(element.substr(0, colon), code);
    if (code.level == kAnyElement) code.level = 0;
    UFAddElement(data, code, TestText(element.substr(std::min(colon + 1, element.size()))));
  }
  uint32_t position = 0;
  for (size_t object = data.objects.size(); object-- > 0;) {
    auto& levels = data.objects[object].levels;
    for (size_t level = levels.size(); level-- > 0;) levels[level].dwPos = ++position;
  }
  return data;
}

// Adds a run of premises below everything else, for the element of the code.
inline LL2Level& AddTestRange(LL2Data& data, const DDFElementCode& code, uint32_t first,
                              int32_t step, uint32_t count, std::string_view around = {}) {
  uint32_t position = 1;
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) position = std::max(position, level.dwPos + 1);
  }
  LL2Level range;
  range.dwPos = position;
  range.range.dwCount = count;
  LL2RangeItem& item = range.range.items.Add();
  item.dwNum = first;
  item.dwStep = step;
  item.wObjType = code.object;
  item.wLevelNum = code.level;
  item.wTagNumber = code.tag;
  if (!around.empty()) item.ptTag.Add().sTagData = around;
  UFAppendLevelCopy(data, range, kRange);
  SortByDepth(data);
  return data.FindObject(kRange)->levels.front();
}

}  // namespace datafiles
