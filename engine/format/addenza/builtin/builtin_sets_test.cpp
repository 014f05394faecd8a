// Which built-in sets there are, and those that grade an address or pass on findings of the
// engines.
#include "engine/format/addenza/builtin/builtin_sets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/datafiles/testing/test_record.h"
#include "engine/format/addenza/testing/test_builtin_set.h"
#include "engine/format/testing/test_address.h"

namespace {

using format::TestAddress;
using testing::ElementsAre;

// Puts commas between the values, so two empty values give "," and five give ",,,,". One empty
// value and no value at all both give an empty string; tests that must tell them apart compare the
// values themselves.
std::string Joined(const BuiltinAnswer& answer) {
  std::string text;
  for (const std::string& value : answer.values) text += value + ",";
  if (!text.empty()) text.pop_back();
  return text;
}

TEST(BuiltinSets, ComeWithTheirDataInAFixedOrder) {
  HKHDataSets installed;
  HKDataMap_t map;
  // The lists hold pointers into installed, which must therefore outlive the map and keep its
  // elements in place as more are added.
  const auto add = [&](HKHSetList& list, HKHSetKind kind, std::string_view names) {
    for (std::string_view name : kernel::Split(names, ',')) {
      HKHDataSet& set = installed.emplace_back();
      set.kind = kind;
      set.name = name;
      list.push_back(&set);
    }
  };
  // Takes the list by value, so each call starts from just the sets passed to it and nothing
  // carries over from an earlier call.
  const auto offered = [&](std::vector<AddenzaSetDef> sets = {}) {
    addenza::DC2AddBuiltinSets(map, sets);
    return Codes(sets);
  };
  add(map.subsidiary, HKHDataSet::kBase, "USA");
  map.base = map.subsidiary[0];
  add(map.additional, HKHDataSet::kAdditional, "USANAM,GBRTPS");  // the second of the wrong kind
  // USADPV is in the list beforehand: it stays in front and isn't added again in its usual place
  // behind USANCA. GBRTPS is missing because the table asks for a key finder of that name.
  EXPECT_THAT(offered({{.code = "USADPV"}}), ElementsAre("USADPV", "USABAR", "USAIMB", "USAVMA",
                                                         "USALAC", "USASTE", "USANCA", "USAQAL"));

  add(map.subsidiary, HKHDataSet::kBase, "AUS,CAN,FRX,GBR,NLD,SGF");
  add(map.additional, HKHDataSet::kAdditional,
      "AUSMOR,GBRABC,GBRABS,GBRGSF,GBRMOR,GBRMPS,GBRMSS,GBRNCA,GBRNYB,GBRTBR,GBRUSS");
  add(map.key_finders, HKHDataSet::kKeyFinder, "GBRFPS,GBRTPS");
  // All 28 rows of the table in their order, although the American data were installed first. A
  // set that is added to the table or moved there must be added or moved here too.
  EXPECT_THAT(offered(),
              testing::ElementsAreArray({"AUSBAR", "GBRBAR", "GBRQAL", "NLDBAR", "USABAR", "USAIMB",
                                         "USAVMA", "USALAC", "USASTE", "USANCA", "USADPV", "CANVMA",
                                         "FRXVMA", "SGFBAR", "USAQAL", "GBRNYB", "GBRABS", "GBRGSF",
                                         "GBRMPS", "GBRMSS", "GBRMOR", "GBRABC", "GBRNCA", "GBRUSS",
                                         "GBRTPS", "GBRFPS", "GBRTBR", "AUSMOR"}));
}

TEST(SetsOfSettings, AnswerOnlyForAddressesOfTheirDataSet) {
  // The key is in small letters to show that case doesn't matter. The field asks for level 2 and
  // tag 1, which is D21, so "first" in D11 must not turn up.
  const AddenzaSetDef set{.fields = {{.level = 2, .tag = 1}}, .data_key = "gbrnam"};
  UFElementData data = TestAddress("D11=first; D21=second");
  AddenzaSetResult result{.set = &set};
  addenza::DC2SettingsSetResult(data, result);
  EXPECT_TRUE(result.lines.empty());
  data.data_set = "GBRNAM";
  addenza::DC2SettingsSetResult(data, result);
  EXPECT_THAT(result.lines.at(0).values,
              ElementsAre(testing::Field(&AddenzaFieldValue::text, "second")));
}

struct Case {
  const char *address, *grades;
};

// The +4 code in C21 affects both grades. With it the second is 0 in these cases; an address that
// is graded without it gets 2 there. An address without C21 in which no flagged element counts
// gets two empty values, as the last two cases show.
TEST(MatchQuality, TellsWhichAmericanElementsOnlyNamesDataKnow) {
  // Flags: 100 from the names' data, 8100 known to the post too.
  for (const Case& entry : {
           Case{"P11=12 flags=100; C21=1234", "4,0"},
           Case{"P11=12 flags=8100; C21=1234", "3,0"},
           Case{"N11=Sample flags=100; P11=12; C21=1234", "3,0"},
           Case{"P11=12; S11=Main; C21=1234", "0,0"},
           Case{"P21=Apt flags=100; S11=Main; C11=12345", "5,2"},
           Case{"P11=12 flags=100; S11=Main flags=100; C11=12345", "6,2"},
           Case{"P11=12 flags=100; S11=Main flags=8100", "5,2"},
           Case{"P13=12 flags=100; S11=Main", ","},
           Case{"L11=Anytown; C11=12345", ","},
       }) {
    EXPECT_EQ(Joined(AnswerOf(addenza::kUSAQAL, TestAddress(entry.address))), entry.grades)
        << entry.address;
  }

  UFElementData run = TestAddress("S11=Main");
  // An unchosen run is graded by the flags of its level. A postcode item in its range counts like
  // a +4 code: adding one turns "5,2" into "4,0".
  LL2Level& level = datafiles::AddTestRange(run, {datafiles::kPremise, 0, 0}, 2, 2, 10);
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSAQAL, run)), ",");
  level.wAdsFlags = datafiles::kLevelAdditional;
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSAQAL, run)), "5,2");
  level.range.items.Add().wObjType = datafiles::kPostcode;
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSAQAL, run)), "4,0");
}

// The second grade is about the postcode: 0 if the position of C11 is below the limit, 1 if it
// isn't, and empty without a postcode. C21 doesn't change it, but its position of 100 still shows
// in the first grade, which is 6.
TEST(MatchQuality, TellsHowMuchOfAnAddressTheBritishPostKnows) {
  // The post's data end before position 100. Flags: 2000 and 2 for premises and organisations that
  // the post knows, 1 for confirmed names.
  for (const Case& entry : {
           // The same premise and street get 5 instead of 9 once a town with a known position is
           // added, four cases below the next one.
           Case{"P11=12 pos=100; S11=High pos=2", "9,"},
           Case{"P11=12 pos=3; S11=High pos=2; C11=AB1 2CD pos=2; L21=Anytown pos=1", "0,0"},
           Case{"P11=12 pos=3; S11=High pos=2; C11=AB1 pos=100; L21=Anytown pos=1", "0,1"},
           Case{"C11=AB1 pos=1; C21=AB2 pos=100; L21=Anytown pos=1", "6,0"},
           Case{"P11=12 pos=3; S11=New pos=100; L21=Anytown pos=1", "6,"},
           Case{"S11=High pos=2; L21=Anytown pos=1", "5,"},
           Case{"P11=12 pos=100; S11=High pos=2; L21=Anytown pos=1", "5,"},
           Case{"P11=12 pos=100 flags=2000; S11=High pos=2; L21=Anytown pos=1", "4,"},
           Case{"P21=Flat pos=100; P11=12 pos=3; L21=Anytown pos=1", "4,"},
           Case{"O11=New pos=100; P11=12 pos=3; L21=Anytown pos=1", "4,"},
           Case{"N11=Sample pos=100 flags=1; P11=12 pos=3; L21=Anytown pos=1", "3,"},
           Case{"O11=Shop; O12=Shop pos=100 flags=2; P11=12 pos=100; L21=Anytown pos=1", "1,"},
           Case{"O11=Shop/Store; O12=Shop pos=100 flags=2; B11=7 pos=3; L21=Anytown pos=1", "1,"},
           Case{"O11=Shop; O12=Store pos=100 flags=2; L21=Anytown pos=1", "2,"},
           Case{"O12=Store pos=100 flags=2; B11=7 pos=3; L21=Anytown pos=1", "3,"},
       }) {
    UFElementData data = TestAddress(entry.address);
    // The limit isn't part of the text form, so it is set on each address. A position of 100 is
    // already outside.
    data.position_limit = 100;
    EXPECT_EQ(Joined(AnswerOf(addenza::kGBRQAL, data)), entry.grades) << entry.address;
  }

  UFElementData run = TestAddress("S11=High pos=2; L21=Anytown pos=1");
  LL2Level& level = datafiles::AddTestRange(run, {datafiles::kPremise, 0, 0}, 2, 2, 10);
  // The postcode in the run's range shares the position of the run. Moving the level to 100
  // therefore changes both grades, from "0,0" to "5,1".
  level.range.items.Add().wObjType = datafiles::kPostcode;
  run.position_limit = 100;
  EXPECT_EQ(Joined(AnswerOf(addenza::kGBRQAL, run)), "0,0");
  level.dwPos = 100;
  EXPECT_EQ(Joined(AnswerOf(addenza::kGBRQAL, run)), "5,1");
}

// A finding names its set in tag 1 and has the values from tag 2 on. E43 is absent, so the second
// value of AUSMOR is empty and the third keeps its place. GBRMPS is named twice, and the Y of the
// first finding stands against the later N. A set that no finding names still answers, with empty
// values.
TEST(FlagSets, PassOnWhatSuppressionSetsSay) {
  const UFElementData data =
      TestAddress("E11=0; E31=GBRMPS; E32=Y; E41=AUSMOR; E42=20260201; E44=Y; E51=GBRMPS; E52=N");
  EXPECT_THAT(AnswerOf(addenza::kGBRMPS, data).values, ElementsAre("Y"));
  EXPECT_THAT(AnswerOf(addenza::kAUSMOR, data).values, ElementsAre("20260201", "", "Y"));
  EXPECT_THAT(AnswerOf(addenza::kGBRMSS, data).values, ElementsAre("", ""));
}

TEST(FlagSets, KnowPremisesThatAreNotBuiltYet) {
  const AddenzaSetDef set = addenza::DescribeBuiltinSet(addenza::kGBRNYB);
  const UFElementData data;
  const LL2DataRef built, planned{.data_set = "gbrnyb"};
  // The second key has no address, which is allowed because only that of the first is used. The
  // data references of all keys count, however: one from GBRNYB anywhere in the lookup is enough
  // for YES, and its name may be in small letters.
  const AddenzaLookupKey keys[] = {{.data = &data, .reference = &built}, {.reference = &planned}};
  std::shared_ptr<void> kept;
  for (size_t count : {1U, 2U}) {
    AddenzaSetResult result{.set = &set};
    addenza::AnswerBuiltinSet(addenza::kGBRNYB, std::span(keys, count), kept, result);
    EXPECT_EQ(result.lines.at(0).values.at(0).text, count == 1 ? "" : "YES");
  }
}

// The marks are read from the left as hex digits, the lowest bit first: 8 sets the fourth value,
// and 5 = 4 + 1 sets the first and third. Text that ends early leaves the remaining values at 0,
// and the x, which is no hex digit, doesn't spoil the digits around it. Without E11 the French
// value is empty, not 0.
TEST(FlagSets, ReadTheMarksOfVerifiedMatches) {
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSAVMA, TestAddress("E11=10000001"))),
            "1,0,0,0,0,0,0,0,0,0,0,0,0,0");
  EXPECT_EQ(Joined(AnswerOf(addenza::kCANVMA, TestAddress("E11=8"))), "0,0,0,1,0,0,0,0,0,0,0,0,0");
  EXPECT_EQ(Joined(AnswerOf(addenza::kCANVMA, TestAddress("E11=5x0000fF"))),
            "1,0,1,0,0,0,0,0,1,1,1,1,1");
  EXPECT_THAT(AnswerOf(addenza::kFRXVMA, TestAddress("E12=1")).values, ElementsAre(""));
}

// One address carries the findings for four sets, and each set picks out its own. Text that is too
// long for its item is cut: AABBCCDD to AABBCC and A1x to A1.
TEST(FlagSets, GiveCodedValuesToTheItemsThatTheyBelongTo) {
  const UFElementData data =
      TestAddress("E13=Y; E14=A1x; E17=00; E1A=AABBCCDD; E1C=N; E1D=12; E1E=Y; E1F=Y; E1G=P");
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSADPV, data)), "AABBCC,,N,Y,Y,");
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSALAC, data)), "Y,A1");
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSASTE, data)), ",00");
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSANCA, data)), ",,,,");

  // A second finding with the same tag changes the third value from N to Y, so the first one found
  // doesn't simply win.
  UFElementData twice = data;
  twice.objects.Add() = TestAddress("E1C=Y").objects.front();
  twice.objects.back().type = datafiles::kFinding;
  EXPECT_EQ(Joined(AnswerOf(addenza::kUSADPV, twice)), "AABBCC,,Y,Y,Y,");
}

}  // namespace
