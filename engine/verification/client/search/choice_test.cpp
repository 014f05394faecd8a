// Which of several addresses is the answer, and what the answer is when there is none. The order in
// which the data have them must not matter.
#include <algorithm>

#include "engine/verification/client/search/testing/test_client.h"
#include "kernel/text/characters.h"
#include "samples/testing/settings_line.h"

namespace search_client {
namespace {

// ExpectInBothOrders writes one list of addresses into two towns, the second time reversed. A
// choice that depended on which address comes first would then be right in one town and wrong in
// the other.
class Choice : public ClientTest {
 protected:
  // The expected text is a prefix that begins with the code. It has to stop before the town, since
  // the same text must hold for Sampleford and for Testbury.
  struct Search {
    const char *typed, *first_lines;
  };
  // Searches in Sampleford, and in Testbury, which has the same addresses in the opposite order.
  void ExpectInBothOrders(const std::string& map, const std::string& head,
                          std::vector<std::string> addresses,
                          std::initializer_list<Search> searches) {
    std::string set = "@set " + map + " date=15/03/2026\n@order\n" + head + "@data\n";
    for (const std::string& address : addresses) set += "L21:Sampleford; " + address + '\n';
    std::ranges::reverse(addresses);
    for (const std::string& address : addresses)
      set += InTestbury("L21:Sampleford; " + address) + '\n';
    Install(map, set + "@dictionary\nbuiltin=yes\n");

    const TestClient client({.map = map, .scripted = false});
    for (const auto& [typed, first_lines] : searches) {
      for (const std::string& input : {std::string(typed), InTestbury(typed)}) {
        const std::string code = client.Search(input);
        EXPECT_THAT(code + " " + client.Lines(), testing::StartsWith(first_lines)) << input;
      }
    }
  }

 private:
  // Replaces the first Sampleford and the first AB1, where present: "L21:Sampleford; C11:AB1 1AA"
  // becomes "L21:Testbury; C11:EX7 1AA". The postcodes must differ as well, or a typed one would
  // fit both towns. Data and input go through the same replacement.
  static std::string InTestbury(std::string text) {
    for (const auto& [here, there] : {std::pair("Sampleford", "Testbury"), {"AB1", "EX7"}}) {
      if (const size_t at = text.find(here); at != text.npos)
        text.replace(at, std::string_view(here).size(), there);
    }
    return text;
  }
};

// Within a pair the house number is the same and the input has no postcode, so the blank in the
// name is all that tells the two apart.
TEST_F(Choice, ABritishNameIsTheOneThatWasTypedBlanksIncluded) {
  ExpectInBothOrders(
      "GBR", "L2 S1 C1 P1\n" + samples::SettingsLine("british", "gbr"),
      {"S11:Bell Mount^Street; C11:AB1 1AA; P11:7", "S11:Bellmount^Street; C11:AB1 1AB; P11:7",
       "S11:Glen View^Road; C11:AB1 1AC; P11:1", "S11:Glenview^Road; C11:AB1 1AD; P11:1"},
      {{"7 Bell Mount Street,Sampleford", "R9 7 Bell Mount Street"},
       {"7 Bellmount Street,Sampleford", "R9 7 Bellmount Street"},
       {"1 Glen View Road,Sampleford", "R9 1 Glen View Road"},
       {"1 Glenview Road,Sampleford", "R9 1 Glenview Road"}});
}

// Two towns have one name.
TEST_F(Choice, AHouseIsNotSureWhenTheInputFitsAnotherToo) {
  // Kent's Newport has 5-7, 9 and a Flat 1 at 12. Devon's has 7, 12, a Flat 2 and a Unit 2 at 14,
  // and three named houses, which take over High Street from the address above them.
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL1 L2 S1 C1 P1 P2 O1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L11:Kent; L21:Newport; S11:High^Street; C11:AB1 2CD; P11:5-7\n"
                     "; P11:9\n"
                     "; P11:12; P21:Flat^1\n"
                     "L11:Devon; L21:Newport; S11:High^Street; C11:EX7 2CD; P11:7\n"
                     "; P11:12\n"
                     "; P11:14; P21:Flat^2\n"
                     "; P11:14; P21:Unit^2\n"
                     "; P12:Rose House; O11:Sample Cafe\n"
                     "; P12:Ivy House; P21:Unit^1; O11:Sample Cafe\n"
                     "; P12:Fern House; O11:Example Books\n"
                     "@dictionary\nbuiltin=yes\n");
  // The bare 2 fits both Flat 2 and Unit 2, so two addresses are listed, with a code for each.
  EXPECT_EQ(TestClient({.map = "GBR", .engine = framework::kVerificationEngine, .scripted = false})
                .Search("2/14 High Street, Newport, Devon"),
            "R5R5");
  const TestClient client({.map = "GBR", .scripted = false});
  // 7 is an address in Devon but also lies in 5-7 in Kent, so the exact fit is not enough. The
  // county or the postcode, typed further down, makes it sure.
  EXPECT_EQ(client.Search("7 High Street, Newport"), "R5");
  // In Kent 12 has just a flat, yet that is enough to make the house in Devon unsure.
  EXPECT_EQ(client.Search("12 High Street, Newport"), "R5");
  EXPECT_EQ(client.Search("9 High Street, Newport"), "R9");
  EXPECT_EQ(client.Search("7 High Street, Newport, Devon"), "R9");
  EXPECT_EQ(client.Search("7 High Street, Newport, EX7 2CD"), "R9");
  // Rose House and Ivy House both have a Sample Cafe, whereas Example Books is in Fern House
  // alone.
  EXPECT_EQ(client.Search("Sample Cafe, High Street, Newport, Devon"), "R5");
  EXPECT_EQ(client.Search("Example Books, High Street, Newport, Devon"), "R9");
}

// The samples have 12 High Street in the Sampleton of NSW and in that of VIC. Without a state both
// are listed with confidence 5; the state leaves one.
TEST_F(Choice, OfTwoTownsThatAreListedNeitherIsSure) {
  const TestClient client(
      {.map = "AUS", .engine = framework::kVerificationEngine, .scripted = false});
  EXPECT_EQ(client.Search("12 High Street,Sampleton"), "R5R5");
  EXPECT_EQ(client.Search("12 High Street,Sampleton VIC"), "R9");
}

// These addresses have no postcode, and apart from the blank the two are equal.
TEST_F(Choice, ANewZealandNameIsTheOneThatWasTypedBlanksIncluded) {
  ExpectInBothOrders("NZL", "L2 S2 P1\n" + samples::SettingsLine("newzealand", "nzl"),
                     {"S21:Glen View^Road; P11:1", "S21:Glenview^Road; P11:1"},
                     {{"1 Glen View Road,Sampleford", "Q9 1 Glen View Road"},
                      {"1 Glenview Road,Sampleford", "Q9 1 Glenview Road"}});
}

// The rivals share words with the input. "1 Manor Cottages" fits 1 Manor Road in its number and
// first word, but Cottages would be left over there. In the last two inputs the comma decides
// whether Rose belongs to the name of the house or is a part of Garden House.
TEST_F(Choice, WhatUsesAllThatWasTypedBeatsAStreetThatSharesAWord) {
  ExpectInBothOrders(
      "GBR", "L2 S1 C1 P1 P2 O1\n" + samples::SettingsLine("british", "gbr"),
      {"C11:AB1 1AA; P12:1 Manor Cottages", "C11:AB1 1AA; O11:Station Garage",
       "S11:Manor^Road; C11:AB1 1AA; P11:1", "S11:Station^Road; C11:AB1 1AA; P12:The Garage",
       "S11:High^Street; C11:AB1 1AB; P12:Rose Garden House",
       "S11:High^Street; C11:AB1 1AB; P12:Garden House; P22:Rose"},
      {{"1 Manor Cottages,Sampleford,AB1 1AA", "R9 1 Manor Cottages"},
       {"1 Manor Road,Sampleford,AB1 1AA", "R9 1 Manor Road"},
       {"Station Garage,Sampleford,AB1 1AA", "R9 Station Garage"},
       {"Rose Garden House,High Street,Sampleford", "R9 Rose Garden House"},
       {"Rose,Garden House,High Street,Sampleford", "R9 Rose|Garden House"}});
}

// The front and rear flats stand at opposite ends of the list, so taking the first one fails in
// one of the towns. "2nd Floor Right" is not in the data, so the house is given with R5; Floor
// Lane has a 21 too and would catch a search that takes Floor for the street.
TEST_F(Choice, AFlatIsKnownByItsFloorAndSideInAnyOrder) {
  ExpectInBothOrders(
      "GBR", "L2 S1 C1 P1 P2\n" + samples::SettingsLine("british", "gbr"),
      {"S11:Vine^Street; C11:AB1 1AA; P11:19; P22:Front Basement Flat",
       "S11:Vine^Street; C11:AB1 1AA; P11:21", "S11:Floor^Lane; C11:AB1 1AB; P11:21",
       "S11:Vine^Street; C11:AB1 1AA; P11:19; P22:Rear Basement Flat"},
      {{"Basement Flat Front,19 Vine Street,Sampleford", "R5 Front Basement Flat|19 Vine Street"},
       {"2nd Floor Right,21 Vine Street,Sampleford", "R5 21 Vine Street"},
       {"Basement Flat Rear,19 Vine Street,Sampleford", "R5 Rear Basement Flat|19 Vine Street"}});
}

// Both addresses carry both town names, with L21 and L22 exchanged, so either input fits either
// address. The one that has the typed town as L21 must win.
TEST_F(Choice, TwinsAreToldApartByTheRulesOfTheirCountry) {
  Install("LPG", "@set LPG date=15/03/2026\n@order\nL2 S1 C1 P1\n" +
                     samples::SettingsLine("british", "lpg") +
                     "@data\n"
                     "L21:Sampleford; L22:Newford; S11:High Street; C11:AB1 1AA; P11:12\n"
                     "L21:Newford; L22:Sampleford; S11:High Street; C11:AB1 1AB; P11:12\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.map = "LPG", .scripted = false});
  for (const char* town : {"Sampleford", "Newford"}) {
    EXPECT_EQ(client.Search(std::string("12 High Street,") + town), "R9") << town;
    // R9 would not show which twin was found; the town in the second line does.
    EXPECT_THAT(client.Lines(), testing::StartsWith(std::string("12 High Street|") + town));
  }
}

// Ballymoe is one letter short of both Ballymore and Ballymote, and Church Road settles it.
// Ballymore is a town itself, so it is not simply read as a misspelt Ballymote, and the answer
// gets R5. In the third input town and postcode disagree. Kildare is a town too, but behind
// Ballymore it stands for Co. Kildare.
TEST_F(Choice, ATownIsNoSlipForAnotherButMayStandForItsCounty) {
  Install("IRL", "@set IRL date=15/03/2026\n@order\nL1 L2 S1 P1 C1\n" +
                     samples::SettingsLine("irl", "irl") +
                     "@data\n"
                     "L11:Co. Kildare; L21:Ballymore; S11:Main Street; P11:5; C11:W91 B1D1\n"
                     "L11:Co. Kildare; L21:Kildare; S11:Mill Road; P11:5; C11:W91 B1D2\n"
                     "L11:Co. Sligo; L21:Ballymote; S11:Church Road; P11:5; C11:F56 A1D1\n"
                     "@dictionary\n");
  const TestClient client({.map = "IRL", .scripted = false});
  for (const auto& [typed, code] :
       std::initializer_list<Row>{{"5 Church Road,Ballymoe", "R9"},
                                  {"5 Church Road,Ballymore", "R5"},
                                  {"5 Main Street,Ballymote,W91 B1D1", "R5"},
                                  {"5 Main Street,Ballymore,Kildare", "R9"}}) {
    EXPECT_EQ(client.Search(typed), code) << typed;
  }
}

// Molnweg is not in the data, so it can pass as a slip for Molenweg. Molenweg with 9998 ZB is
// another matter: that postcode belongs to Monenweg, which also has a 5, so the typed parts
// contradict each other and the answer is not sure.
TEST_F(Choice, AStreetIsNoSlipForAnotherOfItsTown) {
  Install("NLD", "@set NLD date=15/03/2026\n@order\nL2 S1 C1 P1\n" +
                     samples::SettingsLine("nld", "nld") +
                     "@data\n"
                     "L21:Proefdam; S11:Molenweg; C11:9998 ZA; P11:5\n"
                     "L21:Proefdam; S11:Monenweg; C11:9998 ZB; P11:5\n"
                     "@dictionary\n");
  const TestClient client({.map = "NLD", .scripted = false});
  EXPECT_EQ(client.Search("Molenweg 5,9998 ZA Proefdam"), "R9");
  EXPECT_EQ(client.Search("Molnweg 5,9998 ZA Proefdam"), "R9");
  EXPECT_EQ(client.Search("Molenweg 5,9998 ZB Proefdam"), "R5");
}

// 4 exists in both streets, 1 in Bakkevej alone and 9 in Bækkevej alone. When the number belongs
// to the other street, the answer stops at the typed street with P5 and does not move to the one
// that has the house.
TEST_F(Choice, AnUmlautTellsStreetsApart) {
  Install("DNK", "@set DNK date=15/03/2026\n@order\nL2 C1 S1 P1\n" +
                     samples::SettingsLine("dnk", "dnk") +
                     "@data\n"
                     "L21:Eksempelsted; C11:1098; S11:Bakkevej; P11:{1..5}\n"
                     "L21:Eksempelsted; C11:1098; S11:Bækkevej; P11:{4..9}\n"
                     "@dictionary\n");
  const TestClient client({.map = "DNK", .scripted = false});
  for (const auto& [typed, answer] :
       std::initializer_list<Row>{{"Bakkevej 4,1098 Eksempelsted", "R9 Bakkevej 4"},
                                  {"Bækkevej 4,1098 Eksempelsted", "R9 Bækkevej 4"},
                                  {"Bækkevej 1,1098 Eksempelsted", "P5 Bækkevej"},
                                  {"Bakkevej 9,1098 Eksempelsted", "P5 Bakkevej"}}) {
    // The literals are UTF-8 and are converted for the client; the answer is converted back before
    // it is compared.
    const std::string code = client.Search(kernel::FromUtf8(typed));
    EXPECT_THAT(kernel::ToUtf8(code + " " + client.Lines()),
                testing::StartsWith(std::string(answer)))
        << typed;
  }
}

// Bay St has 2, 4, 6 and 8, while 42 is in May St, one letter away. The search must not move
// there, and hands the 42 back as unused.
TEST_F(Choice, AnAmericanHouseIsNotLookedForInAnotherStreetThanTheTypedOne) {
  Install("USA", "@set USA date=15/03/2026\n@order\nL1 L3 C1 S1 P1\n" +
                     samples::SettingsLine("usa", "usa") +
                     "@data\n"
                     "L11:NY; L31:Anytown; C11:12395; S11:^Bay^St; P11:{2..8/2}\n"
                     "L11:NY; L31:Anytown; C11:12395; S11:^May^St; P11:{42..48/2}\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client(
      {.map = "USA", .engine = framework::kVerificationEngine, .scripted = false});
  EXPECT_EQ(client.Search("42 Bay St,Anytown NY"), "P5");
  EXPECT_EQ(client.Unused(), "42");
}

// "Merry England" is the town of that name, but in "Merry,England" the comma makes England the
// country and Merry the town. Wales is a place in Sheffield in one input and the country behind
// Merry in another. England inside "Bank of England" is not taken for the country, so the whole
// name is left over and the confidence falls to 5.
TEST_F(Choice, ANameMayEndWithTheCountrysAndACountyMayBeShort) {
  Install("GBR",
          "@set GBR date=15/03/2026\n@order\nL1 L2 L3 S1 C1 P1\n" +
              samples::SettingsLine("british", "gbr") +
              "@data\n"
              "L21:Merry England; S11:Park^Road; C11:AB1 1AA; P11:5\n"
              "L21:Merry; S11:Park^Road; C11:AB1 2AA; P11:5\n"
              "L11:Cambridgeshire; L21:Ely; S11:Park^Road; C11:AB1 3AA; P11:5\n"
              "L11:South Yorkshire; L21:Sheffield; L31:Wales; S11:Park^Road; C11:AB1 4AA; P11:5\n"
              "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{
           {"5 Park Road,Merry England", "R9 5 Park Road|Merry England|AB1 1AA []"},
           {"5 Park Road Merry England", "R9 5 Park Road|Merry England|AB1 1AA []"},
           {"5 Park Road,Merry,England", "R9 5 Park Road|Merry|AB1 2AA []"},
           {"5 Park Road,Ely,Cambs", "R9 5 Park Road|Ely|AB1 3AA []"},
           {"5 Park Road,Wales,Sheffield,Yorkshire", "R9 5 Park Road|Wales|Sheffield|AB1 4AA []"},
           {"9 Park Road,Wales", "P5 Park Road|Wales|Sheffield|AB1 4AA [9]"},
           {"5 Park Road,Merry,Wales", "R9 5 Park Road|Merry|AB1 2AA []"},
           {"5 Park Road,Ely England", "R9 5 Park Road|Ely|AB1 3AA []"},
           {"5 Park Road,Ely,Bank of England", "R5 5 Park Road|Ely|AB1 3AA [Bank of England]"}}) {
    // The brackets hold what the client did not use, so an empty pair asserts that nothing was
    // left over.
    const std::string code = client.Search(row.input);
    EXPECT_EQ(code + " " + client.Lines() + " [" + client.Unused() + "]", row.expected);
  }
}

// In the first five rows the typed street is not found, so it comes back whole with its number as
// unused and the lines begin with the town. The last two show that P9 is possible with nothing
// unused: the house is found, but the sample has units in it.
TEST_F(Choice, WithoutTheStreetTheAnswerIsItsTown) {
  struct Case {
    const char *map, *typed, *answer;
  };
  for (const Case& row : std::initializer_list<Case>{
           {"GBR", "12 Quarry Street,Anytown,AB1 2CD", "P5 Anytown|AB1 2CD [12 Quarry Street]"},
           {"NZL", "5 Quarry Street,Exampleville 5999", "P5 Exampleville 5999 [5 Quarry Street]"},
           {"IRL", "3 Quarry Street,Examplestown", "O5 Examplestown|Co. Sample [3 Quarry Street]"},
           {"DEU", "Gartenweg 3,Musterstadt", "O5 Musterstadt [Gartenweg 3]"},
           {"GBR", "5 Pill Lane,Anytown", "M5 Anytown [5 Pill Lane]"},
           {"GBR", "GF3,9 Castle Terrace,Newport Sample",
            "P5 9 Castle Terrace|Newport Sample|EH97 1SA [GF3]"},
           {"GBR", "The Old Maltings,Goods Yard,Station Road,Anytown",
            "P9 The Old Maltings|Goods Yard|Station Road|Anytown|AB1 3EG []"},
           {"AUG", "14 High Street,Sampleton NSW 2998", "P9 14 High Street|Sampleton NSW 2998 []"},
           {"AUS", "14 High Street,Sampleton NSW 2998",
            "P9 14 High Street|Sampleton NSW 2998 []"}}) {
    const TestClient client({.map = row.map, .scripted = false});
    const std::string code = client.Search(row.typed);
    EXPECT_EQ(code + " " + client.Lines() + " [" + client.Unused() + "]", row.answer) << row.typed;
  }
}

// The repeated name must neither bring in another place nor remain as unused, whether it stands
// twice at the end or on both sides of the street.
TEST_F(Choice, ATownThatWasTypedTwiceIsOnePlace) {
  const TestClient client({.scripted = false});
  client.Search("Samplebury,Samplebury");  // and not its village Sample Green
  EXPECT_EQ(client.Lines(), "Samplebury");
  EXPECT_EQ(client.Search("12 High Street,Anytown,Anytown"), "R9");
  EXPECT_EQ(client.Unused(), "");
  EXPECT_EQ(client.Search("Anytown,12 High Street,Anytown"), "R9");
  // But a house without a number may be called like its town.
  EXPECT_EQ(client.Search("Samplebury,The Vicarage,Church Street,Samplebury"), "R5");
}

}  // namespace
}  // namespace search_client
