// Addresses before they are formatted: examples, texts that matched nothing, and runs of premises.
#include <gtest/gtest.h>

#include "engine/format/testing/test_address.h"
#include "engine/format/testing/test_formatter.h"
#include "kernel/error.h"

namespace format {
namespace {

using datafiles::AddTestRange;
using datafiles::kPremise;

// Two examples are declared, yet the test below counts three, because an empty one stands in
// front. S91 and the line without a colon are there to be skipped, and the second P11 line to
// replace the 9 of the first.
constexpr char kRules[] = R"(POBoxTypes=PO Box,P
+Bag,S
PushInvalidRule=lP22;"flat"
+P11;:N.!P1
+cP12;:A.S11:A
+S11;*
ExampleAddressCount=2
ExampleAddress1=A house
+S112:Street
+P11:9
+P11:12
+P113:14
+S91:Nowhere
+no colon
+A11:1B
ExampleAddress2=A town
+L11:Ayr
ExampleAddressDescription2=Only a town
[Variation1]
ElementSeparator={, }
)";

// These codes count from 0 where layout texts count from 1, so the two are P11 and P21.
constexpr DDFElementCode kNumber{kPremise, 0, 0}, kFlat{kPremise, 1, 0};

class Edits : public testing::Test {
 protected:
  // The common settings go in front of kRules because kRules ends inside [Variation1], where a key
  // added behind it would land.
  explicit Edits(const std::string& common = "ExpandableRanges=Yes\n")
      : formatter_(TestElements("GBR") + common + kRules) {
    // A constructor cannot hold an ASSERT, so a failed Create is noted here and the test body
    // still runs.
    EXPECT_EQ(formatter_.Create(), 0);
  }
  const FMTInstance* Instance() const { return formatter_.instance.get(); }

  // What a pick list calls the run, and what the address then holds, must be the same.
  std::string Text(const LL2Level& level) {
    FMTRangeText text{.instance = Instance(), .item = &level.range.items[0], .level = &level};
    EXPECT_EQ(FMTDispatch(text), 0);
    // The run goes into an address of its own as a copy, so expanding it leaves the caller's level
    // alone and a test can go on with another chosen member. P11 and kNumber are fixed here, so
    // only runs of that element fit.
    UFElementData data;
    UFAppendLevelCopy(data, level, datafiles::kRange);
    EXPECT_EQ(formatter_.Show("P11", data), text.text);
    EXPECT_EQ(FMTDispatch(FMTExpandRanges{.instance = Instance(), .data = &data}), 0);
    EXPECT_EQ(data.FindObject(datafiles::kRange), nullptr);
    EXPECT_EQ(datafiles::ElementName(data, kNumber), text.text);
    return text.text;
  }

  TestFormatter formatter_;
  UFElementData data_ = TestAddress("S11=High^Street pos=1");
};

TEST_F(Edits, ExamplesAreAddressesLikeAnyOther) {
  FMTExampleCount count{.instance = Instance()};
  ASSERT_EQ(FMTDispatch(count), 0);
  ASSERT_EQ(count.count, 3);
  std::vector<std::string> shown;
  FMTGetExample get{.instance = Instance()};
  for (; get.index < count.count; ++get.index) {
    ASSERT_EQ(FMTDispatch(get), 0);
    shown.push_back(get.example->description + ": " +
                    formatter_.Show("P111,P113,S111,S112,L11,A11", get.example->data));
  }
  EXPECT_EQ(shown,
            (std::vector<std::string>{": ", "A house: 12, 14, Street, 1B", "Only a town: Ayr"}));
  // The loop has left the index at 3, one past the last example, while the request still holds the
  // example before it; the failed call has to reset that pointer.
  EXPECT_EQ(FMTDispatch(get), kNoSuchItem);
  EXPECT_EQ(get.example, nullptr);

  get.index = 1;
  ASSERT_EQ(FMTDispatch(get), 0);
  FMTCodeText code{.instance = Instance(), .data = &get.example->data};
  ASSERT_EQ(FMTDispatch(code), 0);
  EXPECT_EQ(code.text, "1B");
}

TEST_F(Edits, AnExampleWithAWrongCodeFailsTheDataSet) {
  // The L11 line gives the address a level. Without one the code would be ignored instead of
  // failing.
  TestFormatter formatter(
      TestElements("GBR") +
      "ExampleAddressCount=1\nExampleAddress1=x\n+L11:Ayr\n+A11:???\n[Variation1]\n");
  EXPECT_EQ(formatter.Create(), -2419);
}

TEST_F(Edits, AnUnmatchedTextTakesTheFirstFreePlace) {
  // The four parts of shown are P22, P11, P12 and S11, and an empty placed means that the text was
  // not taken: mill is turned away beside 5th Avenue but placed beside Way, and a P12 of "-"
  // counts as free. The literal with Flat is split because its F would be read as another hex
  // digit of the escape.
  const struct {
    const char* address;
    const char* text;
    const char* placed;
    const char* shown;
  } kCases[] = {
      {"S11=Way", "12a", "12a", "|12a||Way"},
      {"S11=Way", "the mill", "The mill", "||The mill|Way"},
      {"S11=Way; P12=-", "mill", "Mill", "||Mill|Way"},
      {"S11=Way",
       "TOP 2\x05"
       "Flat",
       "top 2", "top 2|||Way"},
      {"S11=Way; P12=Barn", "mill", "", "||Barn|Way"},
      {"S11=Way; P12=Barn", "12", "", "||Barn|Way"},
      {"S11=5th Avenue", "mill", "", "|||5th Avenue"},
      {"L11=Ayr", "...", "...", "|||..."},
  };
  for (const auto& test : kCases) {
    UFElementData data = TestAddress(test.address);
    FMTPushInvalidText push{.instance = Instance(), .data = &data, .text = test.text};
    ASSERT_EQ(FMTDispatch(push), 0);
    EXPECT_EQ(push.placed, test.placed) << test.address;
    EXPECT_EQ(formatter_.Show("P22|P11|P12|S11", data), test.shown) << test.address;
  }
}

TEST_F(Edits, AnAddedStreetIsShownWhereTheAddressHasNone) {
  // The request keeps the address of data_, so assigning a new address to data_ is enough to use
  // it again. Beside High Street, Way becomes a second object and the first is still the one
  // shown.
  const FMTAddElement add{
      .instance = Instance(), .data = &data_, .element = {datafiles::kStreet, 0, 0}, .text = "Way"};
  ASSERT_EQ(FMTDispatch(add), 0);
  EXPECT_EQ(data_.objects.size(), 2U);
  EXPECT_EQ(formatter_.Show("S11", data_), "High Street");
  data_ = TestAddress("S11=");
  ASSERT_EQ(FMTDispatch(add), 0);
  EXPECT_EQ(formatter_.Show("S11", data_), "Way");
}

TEST_F(Edits, RunsAreCalledByTheirEndsOrTheChosenMember) {
  // First 2, step 2, five members: 2, 4, 6, 8, 10. With a bySize of 3 they are padded to three
  // digits, and 4a still chooses 4, without its letter.
  LL2Level& level = AddTestRange(data_, kNumber, 2, 2, 5);
  LL2RangeItem& item = level.range.items[0];
  item.bySize = 3;
  EXPECT_EQ(Text(level), "002 ... 010");
  item.psMatch = "4a";
  EXPECT_EQ(Text(level), "004");
  item.psMatch = "5";  // is not the house next door
  EXPECT_EQ(Text(level), "002 ... 010");

  item.Clear();
  item.dwNum = 1;
  item.wEndNumerator = 1;
  item.wEndDenominator = 2;
  item.psStartSuffix = "A";
  level.range.dwType = 3;
  EXPECT_EQ(Text(level), "1A ... 5 1/2");
  // The suffix belongs to the first member and the fraction to the last, so 1 and 5 bring theirs
  // and 3 has neither.
  for (const auto& [chosen, text] : {std::pair{"1", "1A"}, {"3", "3"}, {"5", "5 1/2"}}) {
    item.psMatch = chosen;
    EXPECT_EQ(Text(level), text);
  }
  item.psMatch.clear();
  // With no count the run has no last member: its name ends in the word End, and a number as high
  // as 70 can be chosen.
  level.range.dwType = level.range.dwCount = 0;
  EXPECT_EQ(Text(level), "1 ... End");
  // Each \x07 gives way to the number, and \x05 ends the first text, so Shop is not used.
  item.ptTag.Add().sTagData = "Unit \x07 (bay \x07)\x05Shop \x07";
  item.psMatch = "70";
  EXPECT_EQ(Text(level), "Unit 70 (bay 70)");
}

TEST_F(Edits, LettersAreMembersToo) {
  LL2Level& level = AddTestRange(data_, kNumber, 'A', 1, 3);
  LL2RangeItem& item = level.range.items[0];
  item.bIsNumeric = false;
  EXPECT_EQ(Text(level), "A ... C");
  item.psMatch = "c";
  EXPECT_EQ(Text(level), "C");

  // Now 12 itself comes before 12A, 12B and 12C, so a typed 12 is a member of its own.
  level.range.bIsChildI = true;
  item.ptTag.Add().sTagData = "12\x07";
  for (auto [typed, text] : {std::pair{"", "12 ... 12C"}, {"12", "12"}, {"12b", "12B"}}) {
    item.psMatch = typed;
    EXPECT_EQ(Text(level), text);
  }
}

TEST_F(Edits, RunsOfBoxesHaveTheirWord) {
  const LL2Level& level = AddTestRange(data_, {datafiles::kPoBox, 0, 1}, 1, 1, 9);
  FMTRangeText text{.instance = Instance(), .item = &level.range.items[0], .level = &level};
  ASSERT_EQ(FMTDispatch(text), 0);
  EXPECT_EQ(text.text, "1 ... 9 Bag");
  EXPECT_EQ(formatter_.Show("B1", data_), "1 ... 9 Bag");
}

TEST_F(Edits, TheChosenMemberBringsItsPostcodeAndBytes) {
  LL2Level& level = AddTestRange(data_, kFlat, 1, 1, 3, "Flat \x07");
  // Six bytes for three members are two each, so member 2 takes the second pair, 20 and 21. In the
  // same way its postcode number is 1001 + 1.
  level.ancillary = {10, 11, 20, 21, 30, 31};
  level.wAdsFlags = datafiles::kLevelBaseEnd;
  LL2RangeItem& postcodes = level.range.items.Add();
  postcodes.wObjType = datafiles::kPostcode;
  postcodes.dwNum = 1001;

  UFElementData open = data_;
  LL2DataRef reference;
  FMTExpandRanges expand{
      .instance = Instance(), .data = &open, .without_numbers = true, .reference = &reference};
  ASSERT_EQ(FMTDispatch(expand), 0);
  EXPECT_EQ(formatter_.Show("P21,C11", open), "Flat");
  EXPECT_EQ(reference.range_offset, -1);

  level.range.items[0].psMatch = "2";
  // The request is used again with without_numbers still set. That left only the word Flat while
  // no member was chosen, but a chosen member keeps its number.
  expand.data = &data_;
  ASSERT_EQ(FMTDispatch(expand), 0);
  EXPECT_EQ(formatter_.Show("P21,C11", data_), "Flat 2, 1002");
  EXPECT_EQ(reference.range_offset, 1);
  const LL2Level& flat = data_.FindObject(kPremise)->levels[0];
  EXPECT_EQ(flat.ancillary, (std::vector<uint8_t>{20, 21}));
  EXPECT_EQ(flat.dwPos, 2U);
  EXPECT_EQ(flat.wAdsFlags, datafiles::kLevelBaseEnd);
}

TEST_F(Edits, EachRunOfAnAddressHasItsOwnMember) {
  // 12 is the sixth of 2, 4 ... 20, and 3 the third of 1 to 9. One call has to resolve both
  // without mixing up the choices.
  AddTestRange(data_, kNumber, 2, 2, 10).range.items[0].psMatch = "12";
  AddTestRange(data_, kFlat, 1, 1, 9).range.items[0].psMatch = "3";
  ASSERT_EQ(FMTDispatch(FMTExpandRanges{.instance = Instance(), .data = &data_}), 0);
  EXPECT_EQ(formatter_.Show("P21,P11", data_), "3, 12");
}

TEST_F(Edits, AMergedLevelNamesTheMemberOfTheBaseData) {
  // No run is expanded here; the offset comes from the level's dwMergedRangeOffset.
  UFAddElement(data_, {datafiles::kName, 0, 0}, "Lopez", datafiles::kUnmatched,
               {.wAdsFlags = datafiles::kLevelMerged, .dwMergedRangeOffset = 4});
  LL2DataRef reference;
  ASSERT_EQ(
      FMTDispatch(FMTExpandRanges{.instance = Instance(), .data = &data_, .reference = &reference}),
      0);
  EXPECT_EQ(reference.range_offset, 4);
}

class UnexpandableRuns : public Edits {
 protected:
  UnexpandableRuns() : Edits("ExpandableRanges=No\n") {}
};

TEST_F(UnexpandableRuns, KeepWhatWasTyped) {
  // The odd numbers from 1 to 99, as 1 + 2 * 49 is 99. When runs are not expandable, 7a keeps its
  // letter, 8 is no member and stays as typed without padding, and a blank counts as no choice.
  LL2Level& level = AddTestRange(data_, kNumber, 1, 2, 50);
  LL2RangeItem& item = level.range.items[0];
  item.bySize = 3;
  for (auto [typed, text] :
       {std::pair{"7a", "007a"}, {"07", "007"}, {"8", "8"}, {" ", "001 ... 099"}}) {
    item.psMatch = typed;
    EXPECT_EQ(Text(level), text);
  }
}

}  // namespace
}  // namespace format
