// What one item of a layout shows: names, parts, conditions, abbreviations, and the ways of single
// countries.
#include <gtest/gtest.h>

#include "engine/format/testing/test_address.h"
#include "engine/format/testing/test_formatter.h"

namespace format {
namespace {

// Of the box words, the one with P stands in front of the number and the one with S behind it:
// B11=7 gives "PO Box 7" and B12=8 gives "8 Bag".
constexpr char kRules[] = R"(VariationCount=2
POBoxTypes=PO Box,P
+Bag,S
Abbreviations=S11,E,Street,St
+S11,E,Avenue,Ave
+L11,M,Upon Tyne,u-t
[Variation1]
LocalCountryName=Testland
CountryISO3=TST
CountryISO2=TT
ElementSeparator={, }
ConditionalFormats=L21;;L21=L11;;0
+L21;TOWN;L21!&L11?;L11;0
+O11;;P12?|P11#=C11;P12;4
+P21;;P22?;P22;0
[Variation2]
UpdateAbbreviations=S,Avenue,Av
)";

// The line lists the items of one layout line, after a W with its width where that matters; the
// keys are further settings. The struct owns none of its text.
struct Case {
  const char* line;
  const char* address;
  const char* shown;
  const char* keys = "";
};

void Check(std::initializer_list<Case> cases, const std::string& data_set = "TST",
           const std::string& common = "", FMTPurpose purpose = FMTPurpose::kAddress) {
  // The common text goes in ahead of the rules, because these end inside [Variation2] and a key
  // put behind them would belong to that section. One formatter serves the whole call, so what is
  // left over from one address can spoil the next case.
  TestFormatter formatter(TestElements(data_set) + common + kRules);
  for (const Case& test : cases) {
    EXPECT_EQ(formatter.Show(test.line, TestAddress(test.address), test.keys, purpose), test.shown)
        << data_set << " " << test.line << " " << test.address << " " << test.keys;
  }
}

// Names count from 0 across both "/" and "\", so match=2 is "Inbhir", and match=7, which is past
// the end, falls back to "Ayr". "^" divides a name into parts: S112 is the second, and empty parts
// leave no double blank.
TEST(ElementValue, IsOneNameWithItsPartsJoined) {
  Check({
      {"L11", "L11=Ayr/Air\\Inbhir match=2", "Ayr"},
      {"L11#", "L11=Ayr/Air\\Inbhir match=2", "Inbhir"},
      {"L11#", "L11=Ayr/Air\\Inbhir match=7", "Ayr"},
      {"P1", "P12=Mill; P11=12", "Mill"},
      {"S112,S111", "S11=High^Street\\Main^Road", "Street, High"},
      {"S112", "S11=Broadway", ""},
      {"S11", "S11=^The^^Green^", "The Green"},
      {"P11", "P11=14^A^16^B", "14A-16B"},
      {"P11", "P11=^A^16", "A-16"},
      {"B11,B12,B14", "B11=7; B12=8; B14=9", "PO Box 7, 8 Bag, 9"},
      {"B11", "S11=Way", ""},
      {"X11,X12,X13", "S11=Way", "Here, TST, TT", "LocalCountryName=Here\n"},
  });
}

// Angle brackets mark a typed name that stood behind "\"; one behind "/" is shown bare. "Broadway"
// has no second part, so S112# falls back to the "St" of the first name.
TEST(ElementValue, ShowsInPickListsWhichOtherNameWasTyped) {
  Check(
      {
          {"S11#", "S11=High^St/Hi^St\\Main^Rd match=2", "High St <Main Rd>"},
          {"S11#", "S11=High^St/Hi^St\\Main^Rd match=1", "Hi St"},
          {"S11#", "S11=\\Main^Rd match=1", "<Main Rd>"},
          {"S112#", "S11=High^St\\Broadway match=1", "St"},
      },
      "TST", "", FMTPurpose::kPicklist);
}

// "12 Kings Highway North" fills exactly 22 places and "12 Kings Hwy N" exactly 14, so one place
// less needs the next name. "12 Kings N" still has 10, so width 8 cuts it; "KH", behind a slash,
// is not tried although it would fit.
TEST(ElementValue, TakesAShorterStreetToFit) {
  const char* address = "P11=12; P12=Mill; S11=Kings Highway^North\\Kings Hwy^N/KH\\Kings^N";
  const char* keys = "AbbreviateAddr=Yes\nSeparateElements=No\n";
  Check({
      {"W22,P11,S11", address, "12 Kings Highway North", keys},
      {"W14,P11,S11", address, "12 Kings Hwy N", keys},
      {"W13,P11,S11", address, "12 Kings N", keys},
      {"W8,P11,S11", address, "12 Kings<cut>", keys},
      {"W14,P11,S11", address, "12, Kings High<cut>"},
  });
}

// The first rule empties L21 where it equals L11, whatever the case of the letters. The rule named
// TOWN puts L11 in place of a missing L21, but only when the layout asks for it. For O11 the
// matched name counts: P11 is "1" until match=1 makes it "2", equal to C11; then P12 is shown,
// even if that is empty.
TEST(ElementValue, FollowsConditions) {
  Check({
      {"L21", "L21=AYR; L11=Ayr", ""},
      {"L21", "L21=Lea; L11=Ayr", "Lea", "ConditionalFormat=town\n"},
      {"L21", "L11=Ayr", ""},
      {"L21", "L11=Ayr", "Ayr", "ConditionalFormat=town\n"},
      {"L2", "L21=Ayr; L11=Ayr", "Ayr"},  // entries are for exactly one code
      {"O11", "O11=Acme; P11=1\\2; C11=2", "Acme"},
      {"O11", "O11=Acme; P11=1\\2 match=1; C11=2", ""},
      {"O11", "O11=Acme; P12=Mill\\Barn match=1", "Barn"},
  });

  TestFormatter formatter(TestElements() + kRules);
  // The calls below read formatter.layout, so a layout with P21 is set up first.
  formatter.Show("P21", {});
  auto resolved = [&](const char* address) {
    return FMTResolveItemTag(*formatter.layout, TestAddress(address).objects[0].levels[0],
                             datafiles::kPremise);
  };
  // The rule for P21 applies only if P22 is there; otherwise the answer is kAnyElement.
  EXPECT_EQ(resolved("P22=Attic"), 1);
  EXPECT_EQ(resolved("P21=3"), kAnyElement);
  EXPECT_EQ(resolved("P12=Mill"), kAnyElement);
}

// E takes the last word only, S the first, M any whole word, T the start of a word and D its end.
// Case and accents do not count. "St,Saint" still shortens although the short form comes first, an
// empty short form drops the word, and the result of one row may be shortened by another: Passage,
// Pxg, P. "Ring Road" goes before "Road" although it is listed later.
TEST(ElementValue, IsAbbreviatedWhereTheListSays) {
  const struct {
    const char* list;
    const char* street;
    const char* shown;
  } kCases[] = {
      {"S,E,Street,St", "Street Farm^STREET", "Street Farm St"},
      {"S,S,St,Saint", "Saint Saint^Saints", "St Saint Saints"},
      {"S,M,Rue,R", "Ru\xE9 rue^Ruelle", "R R Ruelle"},
      {"S,T,North,N", "Northgate Upnorth", "Ngate Upnorth"},
      {"S,D,strasse,str.", "Hauptstrasse Strassen", "Hauptstr. Strassen"},
      {"S,M,the,", "The the Old the^Way the", "Old Way"},
      {"S,D,weg,", "Feldweg Nord", "Feld Nord"},
      {"S,M,Passage,Pxg\n+S,M,Pxg,P", "Passage", "P"},
      {"S,X,Length,6", "High^Street", "High S"},
      {"S112,M,Green,Gn", "Green^Green", "Green Gn"},
      {"S2,M,Green,Gn\n+L,M,Green,Gn", "Green", "Green"},
      {"S,M,Road,Rd\n+S,M,Ring Road,RR", "Ring Road^Road", "RR Rd"},
  };
  for (const auto& test : kCases) {
    const std::string keys = std::string("AbbreviateItem=S\nAbbreviations=") + test.list + "\n";
    // A Case holds bare pointers. The joined street text lives until the end of this whole
    // expression, which covers the call; a Case stored in a variable first would be left dangling.
    Check({{"S11", (std::string("S11=") + test.street).c_str(), test.shown, keys.c_str()}});
  }
  // Nothing is shortened until AbbreviateItem names the object. Variation 2 changes the form for
  // Avenue alone, so Street still gives "St".
  Check({
      {"S11", "S11=Elm^Avenue", "Elm Avenue"},
      {"S11", "S11=Elm^Avenue", "Elm Ave", "AbbreviateItem=S\n"},
      {"S11", "S11=Elm^Avenue", "Elm Av", "AbbreviateItem=S\nCDFVariation=2\n"},
      {"S112", "S11=Elm^Street", "St", "AbbreviateItem=S\nCDFVariation=2\n"},
  });
  // With DataAbbreviated the rows work the other way round. The row for Street is for the last
  // word, so the "St" in front stays.
  Check({{"S11", "S11=St Mary^St", "St Mary Street", "AbbreviateItem=S\n"}}, "TST",
        "DataAbbreviated=Yes\n");
}

TEST(ElementValue, AbbreviatesATextInItsOwnCase) {
  TestFormatter formatter(TestElements() + kRules);
  // The lambda below uses the instance, so the test must stop here if there is none.
  ASSERT_EQ(formatter.Create(), 0);
  auto abbreviated = [&](uint16_t object, const char* text) {
    FMTAbbreviate request{
        .instance = formatter.instance.get(), .element = {object, 0, 0}, .text = text};
    EXPECT_EQ(FMTDispatch(request), 0);
    // The text is replaced in place, and the flag must be set exactly when it has changed.
    EXPECT_EQ(request.abbreviated, request.text != text);
    return request.text;
  };
  // The short form takes its case from the text: "upon Tyne" turns "u-t" into "u-T". The last text
  // stays because the row for Street is not for places.
  EXPECT_EQ(abbreviated(datafiles::kStreet, "STREET"), "ST");
  EXPECT_EQ(abbreviated(datafiles::kStreet, "avenue"), "ave");
  EXPECT_EQ(abbreviated(datafiles::kPlace, "upon Tyne"), "u-T");
  EXPECT_EQ(abbreviated(datafiles::kPlace, "Street"), "Street");
}

// P11 joins number and letter pairs with a hyphen, and a part of one blank counts as empty. P13
// and P24 use columns: "12345" is cut to four digits, "16" is set right in four places, and a
// missing letter leaves a blank.
TEST(Countries, WriteLocalPremisesAsRunsOrInColumns) {
  Check(
      {
          {"P11", "P11=14^A^16^B", "14A-16B"},
          {"P11", "P11=14^^16", "14-16"},
          {"P11", "P11=14^ ^16^B", "14-16B"},
          {"P11", "P11=14^A", "14A"},
          {"P13", "P11=12345^A^16; P12=Mill\\Barn", "1234A  16 Mill"},
          {"P24", "P21=2^B; P22=Attic", "2B     Attic"},
          {"P24", "P11=2", ""},
      },
      "LP1");
  // In another data set P13 is an ordinary element with its own value.
  Check({{"P13", "P11=14; P13=Own", "Own"}});
}

// Here the parts are found within one text: "3-15" gives 3 and 15, "12B" gives 12 and B. A missing
// part brings no separator either.
TEST(Countries, SplitAustralianPremises) {
  Check({{"P112,P111", "P11=3-15", "15, 3"},
         {"P112,P111", "P11=3", "3"},
         {"P422,P421", "P42=12B", "B, 12"}},
        "AUS");
  Check({{"P422,P421", "P42=12B", "12B"}}, "AUG");
}

// A number behind the street type moves to the front only when the whole name is asked for; S111
// still gives "Avenue". With the P format a unit keeps just what follows its word, but "Rear",
// which has no number, stays whole.
TEST(Countries, TurnCanadianStreetsAndCutUnits) {
  const char* prepend = "SubPremiseFormat=P\n";
  Check(
      {
          {"S11", "S11=Avenue^10^Nord", "10 Avenue Nord"},
          {"S11", "S11=Main^Street", "Main Street"},
          {"S111", "S11=Avenue^10", "Avenue"},
          {"P22,U11", "P22=Suite 1204; U11=Apt 5B", "1204, 5B", prepend},
          {"P22", "P22=Rear", "Rear", prepend},
          {"P22", "P22=Suite 1204", "Suite 1204"},
      },
      "CAN");
  Check({{"S11,P22", "S11=Avenue^10; P22=Suite 4", "Avenue 10, Suite 4", prepend}});
}

// The last four bytes, 00BC614E, read with the high byte first, are 12345678. In the same way 0100
// is 256, but only where the data set has a CodeScheme.
TEST(Countries, HaveTheirOwnCodesForAnAddress) {
  Check({{"A11", "S11=Way pos=1 anc=5200BC614E", "12345678"}}, "AUS");
  Check({{"A11", "S11=Way pos=1 anc=0100", "256"}}, "TST", "CodeScheme=Numeric,2\n");
  Check({{"A11", "S11=Way pos=1 anc=0100", ""}});
}

}  // namespace
}  // namespace format
