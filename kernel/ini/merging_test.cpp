#include "kernel/ini/merging.h"

#include <gtest/gtest.h>

#include "kernel/ini/section_keys.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

// "S11 L21:Enter /GRD.E" is a layout of three lines. Enter is pressed after the second, and the
// third holds extra data.
KXIni LayoutOf(const std::string& lines) {
  KXIni text = IniFromText("[Orders]\n");
  SectionKeys keys(text, "Orders", "GBR");
  int count = 0, extra = 0;
  for (std::string_view line : Split(lines, ' ')) {
    const std::string number = std::to_string(++count);
    if (line.starts_with('/')) ++extra;
    line.remove_prefix(line.starts_with('/'));
    const size_t colon = std::min(line.find(':'), line.size());
    EXPECT_EQ(keys.Set("AddressLine" + number, {std::string(line.substr(0, colon))}), 0);
    if (colon == line.size()) continue;
    EXPECT_EQ(keys.Set("PasteLine" + number, {std::string(line.substr(colon + 1))}), 0);
  }
  EXPECT_EQ(keys.Set("AddressLineCount", {std::to_string(count)}), 0);
  EXPECT_EQ(keys.Set("AddenzaLines", {std::to_string(extra)}), 0);
  return text;
}

std::string LinesOf(const KXIni& text) {
  SectionKeys keys(text, "Orders", "GBR");
  const int count = keys.Number("AddressLineCount", 0), extra = keys.Number("AddenzaLines", 0);
  std::vector<std::string> lines;
  for (int line = 1; line <= count; ++line) {
    const std::string number = std::to_string(line), pasted = keys.Text("PasteLine" + number);
    lines.push_back((line > count - extra ? "/" : "") + keys.Text("AddressLine" + number) +
                    (pasted.empty() ? "" : ":" + pasted));
  }
  return Join(lines, " ");
}

TEST(Merging, EachLineOfALayoutIsMergedWhateverItsNumberIs) {
  constexpr struct {
    const char *origin, *edited, *others, *merged;
  } kCases[] = {
      {"S L C", "N S L C", "S L C X", "N S L C X"},
      {"S L C", "S L:Enter C", "S:F2 C", "S:F2 C"},
      {"S L C", "S L:Enter C", "N S T,L C", "N S T,L:Enter C"},
      {"S L C", "S L:Enter C", "N S X C", "N S X:Enter C"},
      {"S L C", "S L:Enter C", "C S X", "C S X:Enter"},
      {"S L C", "S L:Enter C", "W9 S C", "W9 S C"},
      {"S L C", "S C", "S L:Enter C", "S C"},
      {"S L C", "S L,X C", "S C", "S L,X C"},
      {"S L C", "L S C", "S L:Enter C:F2 X", "L:Enter S C:F2 X"},
      {"S L", "S L C", "S L C:F2", "S L C:F2"},
      {"S L /A", "S L C /A", "S:F2 L /A /B", "S:F2 L C /A /B"},
      {"S L C", "S L /A", "S:F2 L C", "S:F2 L /A"},
      {"S L C", "S L:Enter C", "", "S L:Enter C"},
      {"S L", "S:Enter", "L:F2", "S:Enter"},
  };
  for (const auto& [origin, edited, others, merged] : kCases) {
    KXIni current = *others != 0 ? LayoutOf(others) : IniFromText("[Other]\nKey=1\n");
    ASSERT_EQ(ApplyIniEdits(LayoutOf(origin), LayoutOf(edited), current), 0);
    EXPECT_EQ(LinesOf(current), merged) << origin << " | " << edited << " | " << others;
  }
}

// Only the layout of GBR has been edited.
TEST(Merging, ALayoutThatSomebodyElseHasRemovedComesBackWholeOrNotAtAll) {
  constexpr char kOther[] = "[Orders]\nNote=1\n";
  const std::string removed = "GBRConfigured=1\nGBRAddressLineCount=2\nGBRAddressLine1=S\n";
  const std::string unedited = "GBRAConfigured=1\nGBRAAddressLineCount=1\nGBRAAddressLine1=S\n";
  const std::string origin = kOther + removed + unedited;
  KXIni current = IniFromText(kOther);
  ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(origin + "GBRPasteLine2=x\n"), current),
            0);
  EXPECT_EQ(IniToText(current), IniToText(IniFromText(kOther + removed + "GBRPasteLine2=x\n")));
}

TEST(Merging, ANewLayoutTakesNothingBackThatItsSectionSaysOfTheData) {
  const std::string layout = "GBRConfigured=1\nGBRAddressLineCount=1\nGBRAddressLine1=S\n";
  const std::string origin = "[KXDefault]\nGBRCacheMemory=4\n";
  const std::string others = "[KXDefault]\nGBRCacheMemory=9\n";
  KXIni current = IniFromText(others);
  ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(origin + layout), current), 0);
  EXPECT_EQ(IniToText(current), IniToText(IniFromText(others + layout)));
}

}  // namespace
}  // namespace kernel
