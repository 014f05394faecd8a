// Where the values of an address go: lines, separators, terminators, and what does not fit.
#include <gtest/gtest.h>

#include "engine/format/testing/test_address.h"
#include "engine/format/testing/test_formatter.h"
#include "kernel/logs/log.h"
#include "kernel/testing/test_kernel.h"

namespace format {
namespace {

constexpr char kRules[] = R"(VariationCount=5
SpecialAbbrevs=[STREETS]
+E,Street,St
+S,Saint,St
+M,Upper,Upr
+ME,the,
+M,Hill,Hillside
+[PLACES]
+SE,Northampton,Npton
SpecialAbbrevs2=[SHORT]
+SEM,Street,S
SpecialAbbreviationRules=3
SpecialAbbreviationRule1=S11.!P11;1;STREETS;SHORT
SpecialAbbreviationRule2=S11;2;STREETS PLACES
SpecialAbbreviationRule3=O11;0;STREETS
)";

// Forms of address: the usual one, one that fills lines from below, one with a break, and one that
// keeps everything together.
std::string Variations() {
  const std::string shared = R"(DefaultItemOrder=O11,P12,P11&S11&P21,L21,L11,C11
RetentionItemOrder=U11,S11,L11
ElementSeparator={, }P11{, ^ }
)";
  const std::string with_region = R"([Variation5]
DefaultItemOrder=O11,P11&S11,L21&L11&C11
ElementSeparator={, }P11{, ^ }L21{, ^ }L11{ ^ }
)";
  return "[Variation4]\nDefaultItemOrder=L21&C11&C21\n[Variation1]\n" + shared +
         "[Variation2]\nEvenFill=Yes\n" + shared + "[Variation3]\nBreakElements=O11,P12\n" +
         shared + with_region;
}

constexpr char kFive[] = "O11=Acme; P12=Mill; S11=High^St; L21=Lea; L11=Ayr";
constexpr char kHouse[] = "P12=Mill; P11=12; S11=High^Street; L11=Ayr";

struct Case {
  const char* lines;
  const char* address;
  const char* shown;
  const char* keys = "";
};

class LineBuilderTest : public testing::Test {
 protected:
  void Check(std::initializer_list<Case> cases, const std::string& keys = "") {
    for (const Case& test : cases) {
      SCOPED_TRACE(std::string(test.lines) + " " + test.keys);
      const std::string shown =
          formatter_.Show(test.lines, TestAddress(test.address), keys + test.keys);
      EXPECT_EQ(shown, test.shown);
      const bool lost = shown.find("<lost>") != std::string::npos;
      const bool cut = shown.find("<cut>") != std::string::npos;
      EXPECT_EQ(formatter_.address.warning, lost ? kOverflowed : cut ? kTruncated : 0);
    }
  }

  TestFormatter formatter_{TestElements() + kRules + Variations()};
};

TEST_F(LineBuilderTest, SharesFlowingElementsOutByTheirNumber) {
  Check({
      {"||C11", kFive, "Acme, Mill, High St|Lea, Ayr|"},
      {"||C11", kFive, "Acme, Mill|High St, Lea, Ayr|", "CDFVariation=2\n"},
      {"||||C11", "S11=High^St; L11=Ayr", "High St|Ayr|||"},
      {"||||C11", "S11=High^St; L11=Ayr", "High St|Ayr|||", "CDFVariation=2\n"},
      {"||C11", kFive, "Acme|Mill, High St, Lea, Ayr|", "CDFVariation=3\n"},
      {"...", kFive, "Acme, Mill, High St, Lea, Ayr", "CDFVariation=3\n"},
      // A number stays with its street, also with one that is fixed to a line.
      {"|||", kHouse, "Mill|12 High Street|Ayr|"},
      {"||...,S11", kHouse, "Mill||12 High Street"},
      {"||", "P11=12; S11=High^Street; P21=Flat 3; L11=Ayr", "12 High Street, Flat 3|Ayr|"},
      // Without its street a number goes with the place, but a street without its flat does not.
      {"||", "P11=12; L21=Lea; L11=Ayr", "12 Lea|Ayr|"},
      {"W14|W14|W14", "P11=12; S11=High^St; L21=Lea; L11=Ayr", "12 High St|Lea|Ayr"},
      {"|||", "O11=Acme; L11=Ayr", "||Acme|Ayr", "ElementExtras=O11{@@^}\n"},
      {"||", "O11=Acme; L11=Ayr", "Acme||Ayr", "ElementExtras=L11{@^}\n"},
      {"||", kFive, "Acme, Mill||High St, Lea, Ayr", "ElementExtras=S11{@@@@@^}\n"},
      {"\"The Occupier\"|||||", kFive, "The Occupier|Acme|Mill|High St|Lea|Ayr"},
      // Only where something would be cut do the lines take all they have room for.
      {"W10|W17", kFive, "Acme, Mill|High St, Lea, Ayr", "CDFVariation=3\n"},
      {"W10|W14", kFive, "Acme, Mill|High St, Lea<lost>", "CDFVariation=3\n"},
      {"W4|W4|W17", kFive, "Acme|Mill|High St, Lea, Ayr", "CDFVariation=3\n"},
      // A number leaves its street only if the town would be cut otherwise.
      {"W8|W16", kHouse, "Mill, 12|High Street, Ayr"},
      // First the parts of the town leave each other.
      {"W6|W15|W9", "O11=Ac; P11=12; S11=High^St; L21=Lea; L11=Ayr; C11=12395",
       "Ac|12 High St, Lea|Ayr 12395", "CDFVariation=5\n"},
      // Commas go before a letter of the town does, but not the one that parts two numbers.
      {"W10|W16", kFive, "Acme Mill|High St Lea Ayr", "CDFVariation=3\n"},
      {"W17|W3", "P12=Flat B; P11=12; S11=High^St; L11=Ayr", "Flat B 12 High St|Ayr"},
      {"W17|W3", "P12=Flat 2; P11=12; S11=High^St; L11=Ayr", "Flat 2, 12|Hig<cut><lost>"},
  });
}

TEST_F(LineBuilderTest, SaysWhatDoesNotFit) {
  Check({
      {"W7,S11", kHouse, "High St<cut>"},
      {"W14,P11,S11", kHouse, "12 High Street"},
      {"W13,P11,S11", kHouse, "12 High Stree<cut>"},
      {"W12,S11,L11|P11", kHouse, "High Street<lost>|12"},
      {"W4,P12,S11,L11|W1,P11", kHouse, "Mill<lost>|1<cut><lost>"},
      {"W0,S11|L11", kHouse, "<cut>|Ayr"},
      {"W0|W0", kHouse, "<cut>|<cut>"},
      {"W10|W10", kFive, "Acme, Mill|High St, L<cut><lost>"},
      {"S11", "S11=High ???^Street", "High <unknown>"},
      // What may flow moves on without a word, even if only its separator is too much.
      {"W9|W40", kFive, "Acme|Mill, High St, Lea, Ayr"},
      {"W12|W40", "P12=Mill; P11=12; S11=High^Street; L21=Lea; L11=Ayr; C11=KA7",
       "Mill|12 High Street, Lea, Ayr, KA7"},
      {"W2|W40", "P11=120; S11=High^Street", "|120 High Street"},
      {"W12|W12", "P11=120; S11=High^Street", "120|High Street"},
      // Where a group is too long for any line, its parts of one kind still stay together.
      {"W13|W13", "L21=Lea; C11=12395; C21=1022", "Lea|12395 1022", "CDFVariation=4\n"},
  });
}

TEST_F(LineBuilderTest, JoinsValuesAndEndsLines) {
  Check({
      {"P12,P11,S11", kHouse, "Mill 12 High Street", "SeparateElements=No\n"},
      {"P12,P11,S11,L11", kHouse, "Mill/12-High Street; Ayr", "ElementSeparator={; }P11{/^-}\n"},
      {"\"c/o \",P12,\"!\",L11", kHouse, "c/o Mill!Ayr"},
      {"P11||\"in \",L11", kHouse, "12|High Street|in Ayr"},
      {"\"To you\"||\"in\"||\"UK\"", kFive, "To you|Acme, Mill, High St|in|Lea, Ayr|UK"},
      {"...,\" - \",L11", kHouse, "Mill, 12 High Street - Ayr"},
      {"W8,\"at \",...,\"!\"|", kHouse, "at Mill!|12 High Street, Ayr"},
      {"S11,L11", kHouse, "High Street, (Ayr)", "ElementExtras=L11{(^)}\n"},
      {"S11,L11", "S11=Rue^d'\xC9t\xE9; L11=AYR", "RUE D\"ETE, ayr",
       "CapitaliseItem=S\nLowerCaseItem=L\nFlattenDiacritics=Y\nCharacterSubstitutions=',\"\n"},
  });
  Check(
      {
          {"S11|O11|L11|C11", kHouse, "High Street,||Ayr|", "LineTerminator={,}\n"},
          {"W11,S11|L11", kHouse, "High Street|Ayr", "LineTerminator={,}\n"},
          {"P12|O11|S11|L11", kHouse, "Mill;||High Street.|Ayr", "LineTerminator={,}S11{;^.}\n"},
          {"S11|L11", kHouse, "High Street.|Ayr", "LineTerminator={}S11{;^.}\n"},
      },
      "TerminateLines=Yes\n");
}

TEST_F(LineBuilderTest, SplitsRetainedTextsWhileNothingIsLost) {
  const char* retained = "U11=Floor 3|West wing|Room 7; S11=High^St; L11=Ayr";
  Check(
      {
          {"||||L11", retained, "Floor 3|West wing|Room 7|High St|Ayr"},
          {"|||L11", retained, "Floor 3|West wing Room 7|High St|Ayr"},
          {"||L11", retained, "Floor 3 West wing Room 7|High St|Ayr"},
          {"U11|U11|S11", retained, "Floor 3|West wing Room 7|High St"},
          {"W20,U11|W10|S11", retained, "Floor 3 West wing,|Room 7,|High St",
           "TerminateLines=Y\nLineTerminator={,}\n"},
          {"W10,U11|W10|S11", retained, "Floor 3|West wing <cut>|High St"},
          {"W7,S11,U11", retained, "High St<lost>"},
          {"W4,L11,C11,U11|S11", "U11=a|b; L11=Ayr; C11=KA7", "Ayr<lost>|<lost>"},
      },
      "UseExtendedRetention=Yes\nSplitExtendedRetentionItems=U11\n");
  Check({{"U11|", retained, "Floor 3 West wing Room 7|High St, Ayr"}});
}

TEST_F(LineBuilderTest, ShortensLinesByTheRulesForWhatStandsOnThem) {
  const char* street = "S11=Saint the UPPER Hill street";
  Check(
      {
          {"W27,S11", street, "Saint the UPPER Hill street"},
          // From the end, until it fits; a short text that is longer is never taken.
          {"W26,S11", street, "Saint the UPPER Hill st<shortened>"},
          {"W20,S11", street, "Saint UPR Hill st<shortened>"},
          {"W12,S11", street, "St UPR Hill <cut><shortened>"},
          {"W26,S11", street, "Saint the UPPER Hill s<shortened>", "SpecialAbbreviations32=Y\n"},
          {"W9,S11", "S11=Saintly Streets", "Saintly S<cut>"},
          {"W8,S11", "S11=Upper Saint Upper", "Upper Sa<cut>"},
          {"W3,S11", "S11=Way the", "Way<shortened>"},
          // From the start, group by group.
          {"W20,P11,S11", street, "St UPPER Hill street<shortened>"},
          {"W6,P11,S11", "S11=Northampton", "Npton<shortened>"},
          // Places that the first replacement has moved are left alone.
          {"W10,O11", "O11=Saint Mary Upper Street", "St Mary Up<cut><shortened>"},
          {"W9,L11", "L11=Saint Street", "Saint Str<cut>"},
          // A house number stays beside its street even where that is cut.
          {"W14|W14", "P11=120; S11=Upper Saxon^Row", "120 Upper Saxo<cut>|"},
          {"W8,S11|L11", "S11=High^Street; L11=Ayr", "High St,<shortened>|Ayr",
           "TerminateLines=Y\nLineTerminator={,}\n"},
      },
      "SpecialAbbreviations=Yes\n");
}

TEST_F(LineBuilderTest, ShowsInPickListsWhatIsAskedFor) {
  const UFElementData data = TestAddress("P11=12; S11=High^Street; L11=Ayr; C11=KA7 1AA");
  const std::string keys = "TabSeparatePostcode=Yes\n";
  EXPECT_EQ(formatter_.Show("...", data, keys), "12 High Street, Ayr, KA7 1AA");
  EXPECT_EQ(formatter_.Show("W16,...", data, keys, FMTPurpose::kPicklist), "12 High Street<lost>");

  FMTLayoutSpec* layout = formatter_.layout.get();
  FMTDispatch(FMTUseInPicklist{.layout = layout, .object = datafiles::kStreet, .use = false});
  FMTDispatch(FMTHideLevels{.layout = layout, .object = datafiles::kPremise});
  ASSERT_EQ(formatter_.Format(data), 0);
  EXPECT_EQ(Shown(formatter_.address), "Ayr\tKA7 1AA");
  ASSERT_EQ(formatter_.address.values.size(), 2U);
  EXPECT_EQ(formatter_.address.values[1].element, (DDFElementCode{datafiles::kPostcode, 0, 0}));
  EXPECT_EQ(formatter_.address.values[1].text, "KA7 1AA");
}

TEST_F(LineBuilderTest, CopesWithTenThousandItems) {
  std::string lines = "W32767,S11";
  for (int i = 1; i < 10000; ++i) lines += i % 50 == 0 ? "|W32767,S11" : ",S11";
  formatter_.Show(lines, TestAddress("S11=Way"));
  EXPECT_EQ(formatter_.address.values.size(), 10000U);
  EXPECT_EQ(formatter_.address.warning, 0);
}

TEST_F(LineBuilderTest, TracesWhatItDoes) {
  const TestKernel kernel;
  KXComponentSetLevel(kComponentLineBuilder, 3);
  formatter_.Show("S11", TestAddress("S11=Caf\xE9"), "FlattenDiacritics=Y\nCapitaliseItem=S\n");
  for (const char* text : {"Element offset: 0", "Object: 3 Level: 0 Tag: 0", "Replaced diacritics",
                           "-> \"Cafe\"", "Capitalised"}) {
    EXPECT_NE(kernel.Log().find(text), std::string::npos) << text;
  }
}

}  // namespace
}  // namespace format
