#include "kernel/ini/merging.h"

#include <gtest/gtest.h>

#include <ctime>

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

constexpr char kOffice[] =
    "[KXDefault]\nDataMappings=GBR,UK,GBR\n+LUX,Luxembourg,LUX\n+NLD,Netherlands,NLD\nMappingNames="
    "GBR,"
    "GB\n+NLD,Nederland\nLanguage=44\nAddressLineCount=1\nAddressLine1=U\n"
    "\n# For the post room.\n[Orders]\nGBRAddressLineCount=1\nGBRAddressLine1=S\nGBRPasteLine=x\n"
    "\n[Letter]\nAddressLineCount=1\nAddressLine1=T\n";

std::string With(std::string text, const std::string& old_part, const std::string& new_part) {
  const size_t place = text.find(old_part);
  EXPECT_NE(place, text.npos) << old_part;
  return text.replace(place, old_part.size(), new_part);
}

// Whoever saves first, the file is the same in the end.
TEST(Merging, WhatTwoPeopleWriteComesTogetherLineByLine) {
  const struct {
    std::string old_part, new_part;  // what somebody else does
    std::string merged = {};         // what has come of it in the end, if not the new part
  } kCases[] = {
      {"[KXDefault]", "; Ann looks after this file.\n\n[KXDefault]"},
      {"\n[Letter]", "\n; Letters: ask Ann\n[Letter]"},
      {"[Letter]\n", "[Letter]\n; From Ann\n\n"},
      {"GBRAddressLine1", "# First = top\nGBRAddressLine1"},
      {"GBRPasteLine=x\n", "GBRPasteLine=x\n\n; The end\n"},
      {"AddressLine1=T\n", "AddressLine1=T\n; The very end\n"},
      {"GBRPasteLine=x", ";GBRPasteLine=x"},
      {"+LUX", ";+LUX"},
      {"MappingNames", ";MappingNames"},
      {"# For the post room.\n", ""},
      {"# For the post room.", "# For all."},
      {"\n[Letter]", "\n; Ours\n[Imported]\nKey=1\n; more\n\n[Letter]"},
      {"\n[Letter]\nAddressLineCount=1\nAddressLine1=T\n", ""},
      {"[Letter]", "[Envelope]"},
      {"+LUX,Luxembourg,LUX\n", ""},
  };
  const std::string origin = kOffice;
  const std::string edit = "GBRAddressLine1=S\n", edited = "GBRAddressLine1=S,X\n";
  for (const auto& [old_part, new_part, merged] : kCases) {
    const std::string other = With(origin, old_part, new_part);
    const std::string both = With(other, edit, edited);
    KXIni first = IniFromText(other), second = IniFromText(With(origin, edit, edited));
    ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(With(origin, edit, edited)), first),
              0);
    EXPECT_EQ(IniToText(first), both);
    ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(other), second), 0);
    EXPECT_EQ(IniToText(second), both);
    // An edit that has arrived already changes nothing.
    ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(other), second), 0);
    EXPECT_EQ(IniToText(second), both);
  }
}

TEST(Merging, AKeyThatIsSwitchedOffCutsNobodysListInTwo) {
  KXIni current = IniFromText("[A]\nL=a\n; b's\n+b\nM=1\n");
  ASSERT_EQ(ApplyIniEdits(IniFromText("[A]\nL=a\nM=1\n"), IniFromText("[A]\nL=a\n;M=1\n"), current),
            0);
  EXPECT_EQ(IniToText(current), "[A]\nL=a\n; b's\n+b\n;M=1\n");
}

TEST(Merging, TheFirstEntryOfAListCanBeSwitchedOffAndOnByOthers) {
  const std::string on = With(kOffice, "DataMappings", "Dialect=1\nDataMappings");
  const std::string off = With(on, "DataMappings", ";DataMappings");
  for (const auto& [origin, other] : {std::pair(on, off), std::pair(off, on)}) {
    KXIni current = IniFromText(With(origin, "AddressLine1=S\n", "AddressLine1=S,X\n"));
    for (int saves = 0; saves < 2; ++saves) {
      ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(other), current), 0);
      for (const char* key : {"Dialect", "DataMappings", "Language"}) {
        KXIni wanted = IniFromText(other);
        EXPECT_EQ(IniLines(current, "KXDefault", key), IniLines(wanted, "KXDefault", key))
            << IniToText(current);
      }
    }
  }
}

TEST(Merging, ALayoutThatSomebodyElseHasChangedIsNotDeleted) {
  const std::string orders = "[Orders]\nGBRAddressLineCount=1\nGBRAddressLine1=S\nGBRPasteLine=x\n";
  const std::string changed =
      With(kOffice, "GBRPasteLine=x\n", "GBRPasteLine=x\nGBRComment=Ann's\n");
  for (const char* left : {"", "[Orders]\nCountryBase=GBR\n"}) {
    KXIni current = IniFromText(changed);
    ASSERT_EQ(
        ApplyIniEdits(IniFromText(kOffice), IniFromText(With(kOffice, orders, left)), current), 0);
    EXPECT_NE(IniToText(current).find("GBRAddressLine1=S\nGBRPasteLine=x\nGBRComment=Ann's"),
              std::string::npos);
  }
  const std::string noted = With(kOffice, "GBRPasteLine=x\n", "GBRPasteLine=x\n; Ann's\n");
  KXIni current = IniFromText(noted);
  ASSERT_EQ(ApplyIniEdits(IniFromText(kOffice), IniFromText(With(kOffice, orders, "")), current),
            0);
  EXPECT_EQ(IniToText(current).find("Orders"), std::string::npos);
  EXPECT_NE(IniToText(current).find("; Ann's\n"), std::string::npos);
}

TEST(Merging, ALayoutForAllMappingsStaysWholeToo) {
  const std::string without = "[KXDefault]\nLanguage=44\n";
  const std::string origin = without + "AddressLineCount=1\nAddressLine1=T\n";
  const std::string changed = origin + "PasteLine1=x\n";
  for (const auto& [edited, others] : {std::pair(changed, without), std::pair(without, changed)}) {
    KXIni current = IniFromText(others);
    ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(edited), current), 0);
    EXPECT_EQ(IniToText(current), changed);
  }
}

TEST(Merging, ALayoutThatStaysKeepsItsHotKeyUnlessAnotherHasItNow) {
  const std::string layout = "[Orders]\nGBRAddressLineCount=1\nGBRAddressLine1=S\n";
  const std::string origin = "[KXDefault]\nHotKey=ALT+Q\n+ALT+P [Orders,GBR]\n" + layout;
  const std::string changed = origin + "GBRComment=Ann's\n";
  const struct {
    const char *removed, *merged;
  } kCases[] = {
      {"[KXDefault]\nHotKey=ALT+Q\n", "HotKey=ALT+Q\n+ALT+P [Orders,GBR]\n"},
      {"[KXDefault]\nHotKey=ALT+Q\n+Alt+P [Bills,GBR]\n", "HotKey=ALT+Q\n+Alt+P [Bills,GBR]\n"}};
  for (const auto& [removed, merged] : kCases) {
    for (const auto& [edited, others] :
         {std::pair(changed, std::string(removed)), std::pair(std::string(removed), changed)}) {
      KXIni current = IniFromText(others);
      ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(edited), current), 0);
      EXPECT_EQ(IniToText(current),
                std::string("[KXDefault]\n") + merged + layout + "GBRComment=Ann's\n");
    }
  }
}

TEST(Merging, ALayoutThatGoesTakesItsNewHotKeyAlong) {
  const std::string left = "[KXDefault]\nHotKey=ALT+Q\n";
  for (const std::string id : {"GBR", ""}) {
    const std::string layout = "[Orders]\n" + id + "AddressLineCount=1\n";
    const std::string origin = left + "+ALT+P [Orders,GBR]\n" + layout;
    const std::string changed = left + "+ALT+W [Orders,GBR]\n" + layout;
    for (const auto& [edited, others] : {std::pair(changed, left), std::pair(left, changed)}) {
      KXIni current = IniFromText(others);
      ASSERT_EQ(ApplyIniEdits(IniFromText(origin), IniFromText(edited), current), 0);
      EXPECT_EQ(IniToText(current), left);
    }
  }
}

// Of two servers with one configuration, somebody has written on each.
TEST(Merging, WithoutAnOriginBothGetWhatOnlyOneHas) {
  const struct {
    std::string old_part, new_part;   // what the second server has otherwise
    std::string on_first, on_second;  // the new part afterwards, or what stands in its place
    std::string on_outdated_second = {};
  } kCases[] = {
      {"\n[Letter]", "\n[Imported]\nKey=1\n\n[Letter]", "=", "=", "="},
      {"+LUX", "+GBA,Other,GBA\n+LUX", "=", "=", "="},
      {"\n[Letter]", "\n; Letters\n[Letter]", "=", "=", "="},
      {"Line=x\n", "Line=x\nGBRPasteConvert1=Yes\n+Anytown = A\n", "=", "=", "="},
      {"Count=1\nGBRAddressLine1=S", "Count=2\nGBRAddressLine1=N\nGBRAddressLine2=S", "=", "=",
       "Count=1\nGBRAddressLine1=S"},
      {"Count=1\nGBRAddressLine1=S", "Count=2\nGBRAddressLine1=N\nGBRAddressLine2=T",
       "Count=1\nGBRAddressLine1=S", "=", "Count=1\nGBRAddressLine1=S"},
      {"Line=x", "Line=y", "Line=x", "=", "Line=x"},
      {"Language=44\nAddressLineCount=1\nAddressLine1=U",
       "Language=44\nAddressLineCount=1\nAddressLine1=V\nUIEngine=1",
       "Language=44\nAddressLineCount=1\nAddressLine1=U\nUIEngine=1", "=",
       "Language=44\nAddressLineCount=1\nAddressLine1=U\nUIEngine=1"},
      {"GBRPasteLine=x", ";GBRPasteLine=x", ";GBRPasteLine=x\nGBRPasteLine=x", "=",
       ";GBRPasteLine=x\nGBRPasteLine=x"},
  };
  for (const auto& [old_part, new_part, on_first, on_second, on_outdated_second] : kCases) {
    for (const bool is_outdated : {false, true}) {
      const KXIni first = IniFromText(kOffice),
                  second = IniFromText(With(kOffice, old_part, new_part));
      KXIni both = IniCopy(first), origin, reached = IniCopy(second);
      ASSERT_EQ(FindCommonOrigin(second, first, is_outdated, origin), 0);
      if (!is_outdated) {
        ASSERT_EQ(FindCommonOrigin(first, second, false, reached), 0);
      }
      ASSERT_EQ(ApplyIniEdits(origin, second, both), 0);
      KXIni on_other = IniCopy(second);
      ASSERT_EQ(ApplyIniEdits(reached, both, on_other), 0);
      const std::string& wanted = is_outdated ? on_outdated_second : on_second;
      EXPECT_EQ(IniToText(on_other), With(kOffice, old_part, wanted == "=" ? new_part : wanted))
          << is_outdated;
      if (is_outdated) continue;
      EXPECT_EQ(IniToText(both), With(kOffice, old_part, on_first == "=" ? new_part : on_first));
    }
  }
}

// Whoever reaches a server can save such texts, and all others wait until they are merged.
TEST(Merging, ThousandsOfAnythingTakeNoLongerThanTheyAreLong) {
  const char* const kLines[] = {"M#AddressLineCount=1\nM#AddressLine1=S\n",
                                "k#=1\n",
                                ";k#=1\n",
                                "; note #\n\n",
                                "HotKey=ALT+# [Letter,M#]\n",
                                "[S#]\nk=1\n"};
  for (const std::string line : kLines) {
    const auto text = [&](int left_out) {
      std::string all = "[KXDefault]\n";
      for (int i = 0; i < 5000; ++i) {
        const std::string number = std::to_string(i);
        for (const char c : i % left_out != 0 ? line : "")
          all += c == '#' ? number : std::string(1, c);
      }
      return IniFromText(all);
    };
    const KXIni few = IniFromText("[KXDefault]\n"), all = text(5000), some = text(3),
                other = text(5);
    const std::clock_t begin = std::clock();
    for (const auto& [origin, edited] : {std::pair(few, some), std::pair(all, some)}) {
      KXIni current = IniCopy(other), common;
      EXPECT_EQ(ApplyIniEdits(origin, edited, current), 0);
      EXPECT_EQ(FindCommonOrigin(edited, other, false, common), 0);
    }
    EXPECT_LT(std::clock() - begin, 10 * CLOCKS_PER_SEC) << line;
  }
}

}  // namespace
}  // namespace kernel
