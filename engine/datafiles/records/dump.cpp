#include "engine/datafiles/records/dump.h"

#include "engine/datafiles/records/range.h"
#include "kernel/logs/dump.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace datafiles {

namespace {

std::string DescribeLevel(uint16_t object, const LL2Level& level) {
  std::string text = kernel::Format("%s%X %u %04x", DDFElementToText({object}).c_str(),
                                    level.number + 1U, level.dwPos, level.wAdsFlags);
  for (const LL2Tag& tag : level.tags) {
    text += kernel::Format(" %u:", tag.number + 1U) + DisplayText(tag.sTagData);
  }
  for (const LL2RangeItem& item : level.range.items) text += " " + DescribeRun(level.range, item);
  return text;
}

}  // namespace

std::string DescribeRun(const LL2Range& range, const LL2RangeItem& item) {
  std::string members = "{";
  members += MemberText(item, 0).View();
  members += "..";
  if (range.dwCount > 0) members += MemberText(item, range.dwCount - 1).View();
  if (item.dwStep != 1) members += "/" + std::to_string(item.dwStep);
  if (item.wStartDenominator != 0) {
    members += kernel::Format(" first=%u//%u", item.wStartNumerator, item.wStartDenominator);
  }
  if (item.wEndDenominator != 0) {
    members += kernel::Format(" last=%u//%u", item.wEndNumerator, item.wEndDenominator);
  }
  if (!item.psEndSuffix.empty()) members += " suffix=" + item.psEndSuffix;
  members += "}";
  if (!item.psMatch.empty()) members += "=" + item.psMatch;

  std::string_view around;
  if (!item.ptTag.empty()) around = item.ptTag.front().sTagData;
  size_t place = std::min(around.find(kMemberNumber), around.size());
  std::string text = DDFElementToText({item.wObjType, item.wLevelNum, item.wTagNumber}) + ":";
  text += DisplayText(around.substr(0, place)) + members;
  if (place < around.size()) text += DisplayText(around.substr(place + 1));
  return text;
}

std::string DisplayText(std::string_view text) {
  constexpr char kSeparators[] = {kNextGroup, kNextName, kNextItem, kMemberNumber, 0};
  constexpr std::string_view kWritten = "\\/^#", kDoubled = "\\/^;{}";
  std::string shown;
  for (char c : text) {
    const size_t separator = std::string_view(kSeparators).find(c);
    shown += separator != std::string_view::npos ? kWritten[separator] : c;
    if (kDoubled.find(c) != std::string_view::npos) shown += c;
  }
  return shown;
}

std::vector<std::string> DescribeData(const LL2Data& data) {
  std::vector<std::string> lines;
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) lines.push_back(DescribeLevel(object.type, level));
  }
  return lines;
}

}  // namespace datafiles

void LL2TraceData(const LL2Data& data) {
  if (AppTraceLevel() == 0) return;
  for (const std::string& line : datafiles::DescribeData(data)) KXLogTrace(line.c_str());
}

void LL2DumpDataHtml(KXFileHandle page, const LL2Data& data) {
  if (page == -1) return;
  for (const std::string& line : datafiles::DescribeData(data)) {
    KXDumpStr(page, "%s<br>\n", line.c_str());
  }
}

void LL2DumpElementListHtml(KXFileHandle page, std::span<const DDFElementCode> elements) {
  if (page == -1) return;
  for (const DDFElementCode& code : elements) {
    KXDumpStr(page, "%s ", DDFElementToText(code).c_str());
  }
  KXDumpText(page, "<br>\n");
}

void LL2DumpMatchItemsHtml(KXFileHandle page, std::span<const LL2MatchItem> items,
                           const LL2Data& data) {
  if (page == -1) return;
  LL2DumpDataHtml(page, data);
  KXDumpTableBegin(page);
  for (const LL2MatchItem& item : items) {
    KXDumpRowBegin(page);
    DDFElementCode code{item.object, item.level, item.tag};
    KXDumpStr(page, "<td>%s</td>", DDFElementToText(code).c_str());
    for (uint32_t value : {item.position, item.start, item.length}) {
      KXDumpLong(page, "<td>%lu</td>", static_cast<int32_t>(value));
    }
    KXDumpLong(page, "<td>%05lx</td>", static_cast<int32_t>(item.flags));
    KXDumpRowEnd(page);
  }
  KXDumpTableEnd(page);
}
