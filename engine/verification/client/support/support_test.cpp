/*
 * Checks the support helpers on small inputs: reading numbers, sifting separators, picking the
 * text of an element, cutting a premise into items and choosing a message. TextOr and ItemsOf turn
 * a result into one string, so that an expectation can be read at a glance.
 */
#include <gtest/gtest.h>

#include "engine/datafiles/testing/test_record.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/messages.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/client/support/premise_words.h"
#include "kernel/program/language.h"

namespace support {
namespace {

constexpr DDFElementCode kStreetElement = {datafiles::kStreet, 0, 0};

TEST(Numbers, AreReadInEveryForm) {
  // Letters may follow an ordinal without spoiling it: the end is 3, just behind "3rd".
  EXPECT_EQ(SLHParseOrdinal("3rdly")->end, 3u);
  EXPECT_FALSE(SLHParseOrdinal("3r"));
  EXPECT_TRUE(SLHParseNumberSuffix("12A-14")->single);
  EXPECT_FALSE(SLHParseLetterNumber("AB12")->single);
}

TEST(Blanks, AndSeparatorsAreSifted) {
  std::string text = "12 34  B", collected = "/";
  SLHSqueezeSpaces(text);
  // The blank between 12 and 34 has to stay, or they would become the number 1234.
  EXPECT_EQ(text, "12 34B");
  EXPECT_FALSE(SLHFilterSeparators(&collected, text, ""));
  text = "a/;-";
  EXPECT_TRUE(SLHFilterSeparators(&collected, text, "-"));
  // The slash was collected before the call and still stands there once. The letter and the hyphen
  // have left the text.
  EXPECT_EQ(text + " " + collected, "/; /;");
}

std::string TextOr(const LL2Data& data, const DDFElementCode& code, uint32_t choice = 0) {
  std::string text;
  // "none" sets a failed call apart from one that succeeds with an empty text, as kExists does
  // below.
  return SLHGetElementText(data, code, text, choice) ? text : "none";
}

TEST(ElementTexts, GiveTheNameThatIsAskedFor) {
  LL2Data data = datafiles::TestRecord("S11:High^Street/High^St\\Main^Road/Main^Rd");
  EXPECT_EQ(TextOr(data, kStreetElement), "High Street");
  EXPECT_EQ(TextOr(data, kStreetElement, TextChoice::kOnlyAlias), "none");
  // Counted from 0, name 3 is Main Rd. It stands in the second group, which starts with Main Road.
  LL2FindTag(data, kStreetElement)->wMatchNum = 3;
  EXPECT_EQ(TextOr(data, kStreetElement), "Main Rd");
  EXPECT_EQ(TextOr(data, kStreetElement, TextChoice::kGroupStart), "Main Road");
  // Name 3 is still chosen, but kSecondName and kOfficial do not follow it: they give High St and
  // the Street of High Street.
  EXPECT_EQ(TextOr(data, kStreetElement, TextChoice::kSecondName | TextChoice::kKeepItems),
            datafiles::TestText("High^St"));
  EXPECT_EQ(TextOr(data, {datafiles::kStreet, 0, 0, 1}, TextChoice::kOfficial), "Street");
  // The names have sub-items 0 and 1, so 2 has no text. With kExists the tag itself is enough, but
  // level 1 has none.
  EXPECT_EQ(TextOr(data, {datafiles::kStreet, 0, 0, 2}), "none");
  EXPECT_EQ(TextOr(data, {datafiles::kStreet, 0, 0, 2}, TextChoice::kExists), "");
  EXPECT_EQ(TextOr(data, {datafiles::kStreet, 1, 0}, TextChoice::kExists), "none");
}

TEST(ElementTexts, OfARangeAreItsChosenMember) {
  LL2Data data;
  LL2Object& object = data.objects.Add();
  object.type = datafiles::kRange;
  LL2Range& range = object.levels.Add().range;
  range.dwCount = 3;
  range.dwType = LL2Range::kHasSuffixes;
  LL2RangeItem& run = range.items.Add();
  // Three members from 2 in steps of 2 are 2, 4 and 6. The suffix A shows on the first, and member
  // 2 is plain 6.
  run.dwNum = run.dwStep = 2;
  run.psStartSuffix = "A";
  constexpr DDFElementCode kNumber = {datafiles::kPremise, 0, 0};

  SLHRangeMemberText(data, 0);
  EXPECT_EQ(TextOr(data, kNumber), "2A");
  SLHRangeMemberText(data, 2);
  SLHAddTag(data, true, kNumber).sTagData = datafiles::TestText("Flat^") + datafiles::kMemberNumber;
  EXPECT_EQ(TextOr(data, kNumber), "Flat 6");
  EXPECT_EQ(TextOr(data, {datafiles::kPremise, 0, 0, 1}), "6");
  // Without kMemberNumber in the tag, the number goes behind its text: directly for a premise,
  // after a blank for a street.
  run.ptTag[0].sTagData = "A";
  EXPECT_EQ(TextOr(data, kNumber), "A6");
  run.wObjType = datafiles::kStreet;
  EXPECT_EQ(TextOr(data, kStreetElement), "A 6");

  // With false as the last argument a missing tag is not added, so the record keeps its one
  // object.
  EXPECT_EQ(SLHFindOrAddTag(data, true, kNumber, false), nullptr);
  EXPECT_EQ(data.objects.size(), 1u);
}

// The kind and the text of each item.
std::string ItemsOf(std::string_view text) {
  // "Ground" and "Ground Floor" share a first word, "L" is both a spelling and a letter, and entry
  // 9 has no meaning among the four.
  SecondaryInfoLists lists = {
      {"FNUnit", "LNLevel", "LSGround Floor", "LOBasement"},
      {"0  Unit", "1  Level", "1  L", "2  Ground", "2  Ground Floor", "3  Basement", "9  Lost"}};
  // The spellings above are not in order, and the lookup searches by halves.
  lists.Sort();
  PremiseWords words;
  SLHParsePremiseText(lists, {"-", "/", ";"}, words, text);
  std::string shown;
  for (const SecondaryItem& item : SLHBuildAllSecondaryItems({&words, 1})) {
    // The letters stand in the order of SecondaryItem::Kind.
    shown += "FLNO"[static_cast<size_t>(item.kind)] +
             ("(" + std::string(text.substr(item.start, item.end - item.start)) + ")");
  }
  return shown;
}

TEST(PremiseWords, BecomeItems) {
  // Level takes one number, 2, so 14 is left as the house number.
  EXPECT_EQ(ItemsOf("unit 3A Level 2 14 High St"), "F(unit 3A)L(Level 2)N(14)O(High St)");
  // Behind Unit the L is its letter and not a level; an ordinal may stand before its level word.
  EXPECT_EQ(ItemsOf("Unit L 3rd Level"), "F(Unit L)L(3rd Level)");
  // Ground Floor has style S and leaves the 5 alone. Basement has style O and takes the 2.
  EXPECT_EQ(ItemsOf("Ground Floor 5 Basement 2"), "L(Ground Floor)N(5)L(Basement 2)");
  // Unit needs a number and finds none, so it falls back to kOther.
  EXPECT_EQ(ItemsOf("Lot 7 Unit Lost 123456"), "O(Lot 7)O(Unit)O(Lost 123456)");
  EXPECT_EQ(ItemsOf("12-14"), "N(12)O(-14)");
}

TEST(EngineMessages, FallBackOnEnglish) {
  EXPECT_STREQ(SLHGetMessageText(kNoServerInstance, dialling::kDutch),
               "Serverinstantie niet aangemaakt");
  EXPECT_STREQ(SLHGetMessageText(kInvalidAdditionalSet, dialling::kGerman),
               "Invalid ADS set not added");
  // Where English has no text either the result is null, which a caller must expect.
  EXPECT_EQ(SLHGetMessageText(kInvalidScript, dialling::kEnglish), nullptr);
}

}  // namespace
}  // namespace support
