// The client with the real matching engine, on the sample data.
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/search/testing/test_client.h"
#include "engine/verification/client/support/messages.h"
#include "kernel/logs/engine_log.h"
#include "samples/testing/settings_line.h"

namespace search_client {
namespace {

using Scenarios = ClientTest;

// Small letters, a missing blank in the postcode and the country behind it cost no confidence, and
// the lines come back as the data write them.
TEST_F(Scenarios, AnAddressGetsItsLinesAndExtraData) {
  const TestClient client({.scripted = false});
  EXPECT_EQ(client.Search("12 high st,anytown ab12cd,UK"), "R9");
  EXPECT_EQ(client.Lines(), "12 High Street|Anytown|AB1 2CD");

  const auto form = client.LoadLayout(
      "AddressLineCount=2\nAddressLine1=W60,...\nAddressLine2=W10,GBRGRD.EASTING");
  // The layout changes without a new search, and the lines read next show the same match in the
  // new form. The searches below still run with this form.
  client.Ask(UFEngineSetLayout{form.get()});
  EXPECT_THAT(client.Lines(), testing::EndsWith("532100"));

  EXPECT_EQ(client.Search("P.O. Box 77,Anytown"), "R9");
  EXPECT_THAT(client.Lines(), testing::StartsWith("Sample Post Shop|PO Box 77"));
  // The street has no 99, so the answer stops at the street and hands the number back as unused. A
  // flat in front of such a number does not help either.
  EXPECT_EQ(client.Search("99 High Street,Anytown,AB1 2CD"), "P5");
  EXPECT_EQ(client.Unused(), "99");
  EXPECT_EQ(client.Search("Flat 3,99 High Street,Anytown,AB1 2CD"), "P5");
}

// The three rows take different ways through the trace. A sure answer has no reasons. "Rear" gives
// two, one from a flag of the match and one from the list of leftovers. "Hill Lane" gets the
// search's own words on the doubt instead of the general one about FlagClose.
TEST_F(Scenarios, TheTraceEndsWithWhatHoldsTheAnswerBack) {
  const TestClient client(
      {.settings = "BatchTrace=3\n[KXDefault]\nEngineLogFile=\n", .scripted = false});
  for (const Row& row : std::initializer_list<Row>{
           {"12 High Street,Anytown", "R 9, 12 High Street, Anytown, AB1 2CD\n"},
           {"Rear,12 High Street,Anytown",
            "R 5, 12 High Street, Anytown, AB1 2CD\nWhat holds it back:\n"
            "  words stand in front of the house number\n  left over: Rear\n"},
           {"2 Hill Lane,Anytown,AB1 3HJ",
            "R 5, Mill House, 2 Mill Lane, Anytown, AB1 3HJ\nWhat holds it back:\n"
            "  another street, place or postcode is called as it was typed\n"}}) {
    client.Search(row.input);
    const std::string log = kernel.Log();
    constexpr std::string_view kBegin = "The answer: ";
    // Takes the last answer in the log, so that those of earlier rows do not count.
    EXPECT_THAT(log.substr(log.rfind(kBegin) + kBegin.size()), testing::StartsWith(row.expected));
  }
  client.Search("12 Hihg Street,Anytown");
  // A misspelt street shows that the trace names the condition that held, wherever in the log it
  // stands.
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("\n  It holds: (!C11E.!S11Y.!S21E)\n"));
  // The flags are global and would keep the trace on for the tests that follow.
  KXTraceFlags = 0;
}

// The two towns of the first pair differ in one letter, and so do those of the second. "Smpleford"
// is no town's name and passes as a slip with R9. "Samplefold" is a town of its own, so finding
// the street in Sampleford is doubtful, even with Sampleford's postcode. In the last row the
// postcode belongs to Great Harlow and the name to Great Harrow, and both have the house.
TEST_F(Scenarios, ATownIsNotTakenForAnotherWithAlmostItsName) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:Station^Road; C11:AB1 1AA; P11:{1..9}\n"
                     "L21:Samplefold; S11:Hill^Road; C11:AB2 2AA; P11:{1..9}\n"
                     "L21:Great Harlow; S11:Park^Road; C11:AB3 3AA; P11:5\n"
                     "L21:Great Harrow; S11:Park^Road; C11:AB4 4AA; P11:5\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{{"5 Station Road,Sampleford", "R9"},
                                                   {"5 Station Road,Smpleford", "R9"},
                                                   {"5 Station Road,Samplefold", "R5"},
                                                   {"5 Station Road,Samplefold,AB1 1AA", "R5"},
                                                   {"5 Park Road,Gt Harrow,AB3 3AA", "R5"}}) {
    EXPECT_EQ(client.Search(row.input), row.expected) << row.input;
  }
}

// Number 35 stands only in Eden Street. "Eden Road" does not exist and leads there with R5. "Eden
// Walk" does exist, so the answer stays in it without a house, unless the postcode or a firm's
// name points to Eden Street. Tower Hill and the Chapel streets repeat this with names that
// contain one another: 10 is found in Tower Hill Terrace only because AB1 1AF says so.
TEST_F(Scenarios, AStreetIsNotTakenForAnotherThatHasTheNumber) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1 O1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:Eden^Walk; C11:AB1 1AA; P11:12\n"
                     "L21:Sampleford; S11:Eden^Street; C11:AB1 1AB; P11:35\n"
                     "; P11:37; O11:Sample Bakery\n"
                     "L21:Sampleford; S11:Chapel Mount^Road; C11:AB1 1AC; P11:{1..9}\n"
                     "L21:Sampleford; S11:Chapel^Road; C11:AB1 1AD; P11:50\n"
                     "L21:Sampleford; S11:Tower^Hill; C11:AB1 1AE; P11:3\n"
                     "L21:Sampleford; S11:Tower Hill^Terrace; C11:AB1 1AF; P11:10\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{
           {"35 Eden Street,Sampleford", "R9 35 Eden Street"},
           {"35 Eden Road,Sampleford", "R5 35 Eden Street"},
           {"35 Eden Walk,Sampleford", "P5 Eden Walk"},
           {"35 Eden Walk,Sampleford,AB1 1AB", "R5 35 Eden Street"},
           {"10 Tower Hill,Sampleford,AB1 1AF", "R5 10 Tower Hill Terrace"},
           {"Sample Bakery,37 Eden Walk,Sampleford", "R5 Sample Bakery|37 Eden Street"},
           {"5 Chapel Mont Road,Sampleford", "R5 5 Chapel Mount Road"},
           {"5 Chapel Orchard Road,Sampleford", "P5 Chapel Road"},
           {"5 Chapel Orchard Road,Sampleford,AB1 1AC", "R5 5 Chapel Mount Road"}}) {
    const std::string code = client.Search(row.input);
    // Code and lines are compared as one text. Comparing just its beginning leaves out the town
    // and postcode behind the street.
    EXPECT_THAT(code + " " + client.Lines(), testing::StartsWith(std::string(row.expected)))
        << row.input;
  }
}

// Number 67 or 69 alone finds 67-69, but with R5, as it names just one end. Number 40 is an end of
// 38-40 and also a house of its own, and the house wins with R9. In the last row 8 is both the
// unit and an end of the range, and neither use may disturb the other.
TEST_F(Scenarios, EitherEndFindsARangeUnlessThereIsSuchAHouse) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1 P2 O1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:Station^Road; C11:AB1 1AA; P11:67-69\n"
                     "; P11:38-40\n; P11:40; O11:Sample Bakery\n"
                     "; P11:7-8; P21:Unit^8\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row :
       std::initializer_list<Row>{{"67 Station Road", "R5 67-69 Station Road"},
                                  {"69 Station Road", "R5 67-69 Station Road"},
                                  {"67-69 Station Road", "R9 67-69 Station Road"},
                                  {"40 Station Road", "R9 Sample Bakery|40 Station Road"},
                                  {"Unit 8,7-8 Station Road", "R9 Unit 8|7-8 Station Road"}}) {
    const std::string code = client.Search(std::string(row.input) + ",Sampleford");
    EXPECT_THAT(code + " " + client.Lines(), testing::StartsWith(std::string(row.expected)));
  }
}

// The text stands on a line of its own above the house, and the three lines of the address move
// down by one. The match must leave a line free for that.
TEST_F(Scenarios, UnusedInputGoesOnAFreeLine) {
  const TestClient client({.settings = "CleaningAction=E", .scripted = false});
  client.Search("Rear Gate,12 High Street,Anytown,AB1 2CD");
  EXPECT_EQ(client.Lines(), "Rear Gate|12 High Street|Anytown|AB1 2CD");
}

// In the rows with leftovers the house is found and the rest of the premise is handed back,
// separated by "|" if it stood in several places. Flat 2 exists at number 25, so only "top floor"
// is left of "Flat 2 top floor", while Flat 9 comes back whole. "12 B" finds 12 and lists the B.
TEST_F(Scenarios, PremisesThatTheDataLackAreNotLost) {
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{
           {"Sample Bakery,rear,40 High Street,Anytown", "rear"},
           {"Rose House,Flat 9,25 High Street,Anytown", "Flat 9"},
           {"12 B,High Street,Anytown", "B"},
           {"Hill Farm,Sample Green,AB2 5LX", ""},  // a slip for Mill Farm leaves no H over
           {"Flat 2 top floor,the old Rose House,25 High Street,Anytown", "top floor|the old"},
           {"25 High Street,Flat 2 top floor,Anytown", "top floor"},
           {"12 High Street,Shop 4,Anytown", "Shop 4"},
           {"Sample Post Shop,Counter 5,PO Box 77,Anytown", "Counter 5"}}) {
    EXPECT_EQ(client.Search(row.input), "R5");
    EXPECT_EQ(client.Unused(), row.expected);
  }
}

// It may be a county as well as a remark, so it is listed, and no line of the address takes it.
TEST_F(Scenarios, WhatIsTypedBelowTheStreetIsNotLost) {
  struct Line {
    const char *map, *typed, *lines, *unused;
  };
  // The lines must be the same under both actions. E is the one that puts "Rear Gate" on a free
  // line in another test, so it is here that a remark from below the street could slip in.
  for (const char* action : {"A", "E"}) {
    for (const Line& row : std::initializer_list<Line>{
             {"GBR", "12 High Street,Rear of shop,Anytown", "12 High Street|Anytown|AB1 2CD",
              "Rear of shop"},
             {"GBR", "12 High Street,Rear of shop,Anytown,Kent,AB1 2CD,ring twice",
              "12 High Street|Anytown|AB1 2CD", "Rear of shop|Kent|ring twice"},
             {"AUS", "12 High Street,Rear of shop,Sampleton NSW 2998",
              "12 High Street|Sampleton NSW 2998", "Rear of shop"},
             {"NZL", "14 Queen Street,Rear of shop,Sampleton 5998",
              "14 Queen Street|Sampleton 5998", "Rear of shop"}}) {
      // Map and settings are fixed when the client is made, so a row needs a client of its own.
      const TestClient client(
          {.map = row.map, .settings = std::string("CleaningAction=") + action, .scripted = false});
      EXPECT_EQ(client.Search(row.typed), "R5") << row.typed;
      EXPECT_EQ(client.Lines(), row.lines);
      // The leftovers keep the order in which they were typed, and a county that the address does
      // not show is among them.
      EXPECT_EQ(client.Unused(), row.unused) << row.typed;
    }
  }
}

// The lines are compared whole and not just by their beginning, because a village would show as an
// additional line in front of the town.
TEST_F(Scenarios, AnUnknownHouseLeavesTheTownAndNoneOfItsVillages) {
  const TestClient client({.scripted = false});
  EXPECT_EQ(client.Search("The Rectory,Samplebury"), "O5");
  EXPECT_EQ(client.Lines(), "Samplebury");
}

// The name of the park is used for the answer, but its unit is not, so only "Unit 3" may come back
// and not the whole first part.
TEST_F(Scenarios, APremiseBeforeALocalityIsNotLost) {
  const TestClient client({.scripted = false});
  EXPECT_EQ(client.Search("Unit 3 Sample Retail Park,Long Drive,Anytown"), "P5");
  EXPECT_EQ(client.Unused(), "Unit 3");
}

// A number is not cut down to the part that fits. The byte BD is a half in Latin-1: "9\xBD" is a
// house in Chapel Row, but 12 and a half must not become 12, nor "1?" become 1. The blank behind
// the escape matters, since a hex escape goes on for as long as hex digits follow.
TEST_F(Scenarios, AllOfANumberMustFit) {
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{{"9\xBD Chapel Row,Anytown", "R9"},
                                                   {"12\xBD High Street,Anytown", "O5"},
                                                   {"Flat 1-2,25 High Street,Anytown", "R5"},
                                                   {"1? High Street,Anytown", "O5"},
                                                   {"2/25 High Street,Anytown,AB1 2CD", "R9"}}) {
    EXPECT_EQ(client.Search(row.input), row.expected) << row.input;
  }
}

// One number becomes the house and the other is listed, whichever of them stood first: "7/12"
// gives 12 and leaves 7, "7/3" gives 7 and leaves 3. With "25/2" both are used, as flat 2 of 25,
// yet the order keeps it at R5. If neither fits, as in "7/45", the pair is listed unsplit. In
// "7/7" the second 7 is listed although it equals the house.
TEST_F(Scenarios, AHouseIsFoundAmongSeveralNumbers) {
  const TestClient client({.scripted = false});
  struct Numbers {
    const char *typed, *code, *house, *unused;
  };
  for (const Numbers& row : std::initializer_list<Numbers>{
           {"12 & 14 High Street", "R5", "12 High Street", "14"},
           {"12 to 14 High Street", "R5", "12 High Street", "14"},
           {"7 and 9 Station Road", "R5", "7 Station Road", "9"},
           {"10-12 Station Road", "R5", "12 Station Road", "10"},
           {"Flat 4 6 High Street", "R5", "6 High Street", "Flat 4"},
           {"4/6 High Street", "R5", "6 High Street", "4"},
           {"7/12 Station Road", "R5", "12 Station Road", "7"},
           {"25/2 High Street", "R5", "Flat 2, Rose House|25 High Street", ""},
           {"7/3 Station Road", "R5", "7 Station Road", "3"},
           {"7/45 Station Road", "O5", "Station Road", "7/45"},
           {"7/7 Station Road", "R5", "7 Station Road", "7"},
           {"14A Station Road", "P5", "Station Hotel|14 Station Road", "A"}}) {
    EXPECT_EQ(client.Search(std::string(row.typed) + ",Anytown"), row.code) << row.typed;
    // The town is part of the comparison, so no other line can stand between the house and the
    // town.
    EXPECT_THAT(client.Lines(), testing::StartsWith(std::string(row.house) + "|Anytown"));
    EXPECT_EQ(client.Unused(), row.unused) << row.typed;
  }
}

// The second number in "6 2nd Avenue" and "6 3 Mile Road" belongs to the street and must not
// compete with the house. "St" is no street type in "Ford St Sample", nor in "St Examples", which
// also lacks its apostrophe.
TEST_F(Scenarios, ANumberMayBeginAStreetAndSaintANameWithoutANumber) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1 P2 O1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:2nd^Avenue; C11:AB1 1AA; P11:{1..9}\n"
                     "L21:Sampleford; S11:3 Mile^Road; C11:AB1 1AB; P11:{1..9}\n"
                     "L21:Sampleford; S11:St Example's^Road; C11:AB1 1AC; O11:Mill School\n"
                     "L21:Ford St Sample; S11:Mill^Road; C11:AB2 1AA; P12:Mill House\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row :
       std::initializer_list<Row>{{"6 2nd Avenue,Sampleford", "R9"},
                                  {"6 3 Mile Road,Sampleford,AB1 1AB", "R9"},
                                  {"5 -2147483648 3 Mile Road,Sampleford", "R5"},
                                  {"Mill School St Examples Road Sampleford", "R9"},
                                  {"Mill House,Mill Road,Ford St Sample", "R9"}}) {
    EXPECT_EQ(client.Search(row.input), row.expected) << row.input;
  }
}

// Without commas, "st", "Street" or "Lane" shows where the street ends and the town begins. That
// still works with a flat in front, as in "Flat 2 25 High Street", or with two places behind. A
// street without a town gives K0, however well its name fits.
TEST_F(Scenarios, TheTypeOfAStreetPartsItFromItsTown) {
  struct Line {
    const char *map, *typed, *answer;
  };
  for (const Line& row : std::initializer_list<Line>{
           {"GBR", "12 high st anytown", "R9"},
           {"GBR", "Flat 2 25 High Street Anytown", "R9"},
           {"GBR", "3 Green Lane Sample Green Samplebury", "R9"},
           {"GBR", "Flat B Carlton Court Station Road Samplebury", "R9"},
           {"GBR", "4 St Example's Close Newport Sample", "R5"},  // which has an Old Town
           {"GBR", "12 High Street", "K0"},
           {"LUX", "3 Um Bierg Exemplerange", "R9"},
           {"NZL", "14 Queen Street Sampleton", "R9"}}) {
    const TestClient client({.map = row.map, .scripted = false});
    EXPECT_EQ(client.Search(row.typed), row.answer) << row.typed;
  }
}

// Broadway has no street type that could mark its end, so the name itself has to part it from the
// town. House 55 lies in the series from 51 to 59 in steps of 2. The last two rows have no town
// and give K0, although either street occurs just once in the data.
TEST_F(Scenarios, AStreetOfOneWordNeedsNoComma) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1 P2\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:Broadway; C11:AB1 1AA; P11:{51..59/2}\n"
                     "; P11:61; P21:Flat^2\n"
                     "L21:Sampleford; S11:Market Hill; C11:AB1 1AB; P11:55\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{{"55 Broadway Sampleford", "R9"},
                                                   {"flat 2 61 broadway sampleford", "R9"},
                                                   {"55 Market Hill Sampleford", "R9"},
                                                   {"55 Broadway", "K0"},
                                                   {"55 Market Hill", "K0"}}) {
    EXPECT_EQ(client.Search(row.input), row.expected) << row.input;
  }
}

// The same house number stands in both towns, so the place in front has to be understood for the
// right one to be found.
TEST_F(Scenarios, PlacesMayStandInFrontOfTheHouse) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 L3 S1 C1 P1 P2\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; L31:Upper Sample; S11:The Precinct; C11:AB1 1AA; P11:13\n"
                     "; P11:15; P21:Flat^2\n"
                     "L21:Exampleton; S11:The Strand; C11:AB2 1AA; P11:13\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  // The expected text is the code, a blank and the leftovers, so "R9 " means that nothing is left.
  // Kent is not in the data and costs confidence. The Precinct is not in Exampleton, so only the
  // town holds and the whole street part comes back. "Jewel Box" is no place and is listed.
  for (const auto& [typed, answer] :
       std::initializer_list<Row>{{"UK, Exampleton, 13 The Strand", "R9 "},
                                  {"Upper Sample, Sampleford, Flat 2, 15 The Precinct", "R9 "},
                                  {"Sampleford Upper Sample 13 The Precinct", "R9 "},
                                  {"Exampleton, Kent, 13 The Strand", "R5 Kent"},
                                  {"Exampleton, 13 The Precinct", "O5 13 The Precinct"},
                                  {"Jewel Box 13 The Strand AB2 1AA", "R5 Jewel Box"}}) {
    const std::string code = client.Search(typed);
    EXPECT_EQ(code + " " + client.Unused(), answer) << typed;
  }
}

// Without a comma, its first word may be taken for the end of the street.
TEST_F(Scenarios, ATownMayBeginWithADirection) {
  // House 3 and High Street exist in both towns, so "East" alone tells them apart. Behind "Station
  // Road" the same word belongs to the street, because the data have a Station Road East in
  // Sampleford.
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL1 L2 S1 C1 P1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L11:Kent; L21:Sampleford; S11:High^Street; C11:AB1 1AA; P11:3\n"
                     "; S11:Station^Road^East; C11:AB1 1AB; P11:3\n"
                     "L11:Kent; L21:East Sampleford; S11:High^Street; C11:AB2 1AA; P11:3\n"
                     "; S11:Esplanade; C11:AB2 1AB; P11:3\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const auto& [typed, answer] : std::initializer_list<Row>{
           {"3 High Street East Sampleford", "R9 3 High Street|East Sampleford|AB2 1AA"},
           {"3 High Street E Sampleford, Kent", "R9 3 High Street|East Sampleford|AB2 1AA"},
           {"3 Station Road East Sampleford", "R9 3 Station Road East|Sampleford|AB1 1AB"},
           {"3 Esplanade East Sampleford", "R9 3 Esplanade|East Sampleford|AB2 1AB"}}) {
    const std::string code = client.Search(typed);
    // The lines are compared down to the postcode, since the street line reads alike for both High
    // Streets.
    EXPECT_EQ(code + " " + client.Lines(), answer) << typed;
  }
}

// Number 12 stands on both roads, so only the words in front of the 7 can decide. "US Route 7" is
// the US Highway, though it shares the word "Route" with the other one, and "NY 7" is the State
// Route, by the code of the state.
TEST_F(Scenarios, AStateRouteIsNoUSRoute) {
  Install("USA",
          "@set USA date=15/03/2026\n@order\nX1 L1 L3 C1 S1 P1\n"
          "@settings file=\"" SAMPLE_SETTINGS "/common.ini\" \"" SAMPLE_SETTINGS
          "/usa.ini\"\n"
          "@data\n"
          "X11:United States; X12:USA; L11:NY; L12:New York; L31:Sampleford; C11:12345; "
          "S11:^US Highway 7; P11:12\n"
          "; S11:^State Route 7; P11:12\n"
          "@dictionary\nbuiltin=yes\n");
  const TestClient client(
      {.map = "USA", .engine = framework::kVerificationEngine, .scripted = false});
  for (const Row& row : std::initializer_list<Row>{{"12 US 7", "12 US Highway 7"},
                                                   {"12 US Route 7", "12 US Highway 7"},
                                                   {"12 NY 7", "12 State Route 7"}}) {
    EXPECT_EQ(client.Search(std::string(row.input) + ",Sampleford,NY 12345"), "R9") << row.input;
    EXPECT_THAT(client.Lines(), testing::StartsWith(std::string(row.expected)));
  }
  // A bare "Route 7" may be either road. The test asks only that the answer is not sure, not which
  // one is given.
  EXPECT_NE(client.Search("12 Route 7,Sampleford,NY 12345"), "R9");
  // Nor is it lost without its ZIP Code and state.
  client.Search("12 NY-7 Sampleford");
  EXPECT_THAT(client.Lines(), testing::StartsWith("12 State Route 7"));
}

// The data have the short form with figures, and "Fifth" and the hyphenated "Forty-Second" must
// both reach it without loss of confidence. The lines then show the form of the data, such as "5th
// Ave E".
TEST_F(Scenarios, AnOrdinalMayBeAWordOrANumber) {
  const TestClient client(
      {.map = "USA", .engine = framework::kVerificationEngine, .scripted = false});
  for (const Row& row :
       std::initializer_list<Row>{{"500 Fifth Avenue East,Anytown,NY", "500 5th Ave E"},
                                  {"20 East Forty-Second Street,New Sample,NY", "20 E 42nd St"}}) {
    EXPECT_EQ(client.Search(row.input), "R9") << row.input;
    EXPECT_THAT(client.Lines(), testing::StartsWith(std::string(row.expected)));
  }
}

// Canada has both in its data, and people write either. They also put a hyphen before a number.
TEST_F(Scenarios, TheNumberOfAStreetMayLackItsEnding) {
  Install("CAN",
          "@set CAN date=15/03/2026\n@order\nX1 L1 L3 S1 C1 P1\n"
          "@settings file=\"" SAMPLE_SETTINGS "/common.ini\" \"" SAMPLE_SETTINGS
          "/can.ini\"\n"
          "@data\n"
          "X11:Canada; X12:CAN; L11:AB; L12:Alberta; L31:Sampleton; S11:^102^St^NW; C11:T9Z 1A1; "
          "P11:5\n; P11:1010\n; S11:^3rd^Ave; C11:T9Z 1A2; P11:5\n"
          "@dictionary\nbuiltin=yes\n");
  const TestClient client(
      {.map = "CAN", .engine = framework::kVerificationEngine, .scripted = false});
  // The hyphen parts the house from the number of the street. "5-3 Avenue" is house 5 in 3rd Ave
  // and no range, although 102 St has a 5 as well.
  for (const Row& row : std::initializer_list<Row>{{"1010 102nd St NW", "1010 102 St NW"},
                                                   {"1010 - 102 St NW", "1010 102 St NW"},
                                                   {"1010-102nd Street NW", "1010 102 St NW"},
                                                   {"5 3 Ave", "5 3rd Ave"},
                                                   {"5-3 Avenue", "5 3rd Ave"}}) {
    EXPECT_EQ(client.Search(std::string(row.input) + ",Sampleton AB"), "R9") << row.input;
    EXPECT_THAT(client.Lines(), testing::StartsWith(std::string(row.expected)));
  }
}

// There is a flat 2 at number 25, which makes "2nd Floor" and "Floor 2" tempting: the answer must
// stay at the building and list the floor. With "Flat 2 Level 2" the flat is taken and the level
// listed, in spite of the equal numbers. In the Australian row the level is part of the address,
// so nothing is left over.
TEST_F(Scenarios, AFloorIsNoFlat) {
  struct Floor {
    const char *map, *typed, *lines, *unused;
  };
  for (const Floor& row : std::initializer_list<Floor>{
           {"GBR", "2nd Floor,25 High Street,Anytown", "Rose House|25 High Street", "2nd Floor"},
           {"GBR", "Floor 2 25 High Street,Anytown", "Rose House|25 High Street", "Floor 2"},
           {"GBR", "First Floor 25 High Street,Anytown", "Rose House|25 High Street",
            "First Floor"},
           {"GBR", "4th Floor 6 High Street,Anytown", "6 High Street", "4th Floor"},
           {"GBR", "12 High Street 3rd Floor,Anytown", "12 High Street", "3rd Floor"},
           {"GBR", "Flat 2,1st Floor,25 High Street,Anytown", "Flat 2, Rose House", "1st Floor"},
           {"GBR", "Flat 2 Level 3,25 High Street,Anytown", "Flat 2, Rose House", "Level 3"},
           {"GBR", "Flat 2 Level 2,25 High Street,Anytown", "Flat 2, Rose House", "Level 2"},
           {"AUS", "Level 2,16 High St,Sampleton NSW 2998", "Sample House|Level 2|16 High Street",
            ""}}) {
    const TestClient client({.map = row.map, .scripted = false});
    client.Search(row.typed);
    EXPECT_THAT(client.Lines(), testing::StartsWith(row.lines)) << row.typed;
    EXPECT_EQ(client.Unused(), row.unused) << row.typed;
  }
}

// Here 2 and 25 are both houses in the street. "Flat 25" must not lend its number to the house,
// whether it stands in front or behind, so the answer is number 2. With the numbers exchanged the
// flat exists and is found.
TEST_F(Scenarios, ANumberBelongsToTheTypeBeforeIt) {
  // With such a layout the order of the elements does not count.
  const TestClient client(
      {.settings = "InputLineCount=2\nInputLine1=P00,S00\nInputLine2=L00\n", .scripted = false});
  for (const Row& row : std::initializer_list<Row>{
           {"Flat 25 2 High Street,Anytown", "2 High Street|Anytown|AB1 2CD"},
           {"\"2 High Street,Flat 25\",Anytown", "2 High Street|Anytown|AB1 2CD"},
           {"\"25 High Street,Flat 2\",Anytown",
            "Flat 2, Rose House|25 High Street|Anytown|AB1 2CD"}}) {
    client.Search(row.input);
    EXPECT_EQ(client.Lines(), row.expected) << row.input;
  }
}

// A number that is marked as a unit, by "#", a slash, "etage" or "Flat", is not to be used as the
// house while another number can be. The final row has no other, so 12 becomes the house after
// all, but only with R5.
TEST_F(Scenarios, TheNumberOfAUnitIsNoHouse) {
  struct Unit {
    const char *map, *typed, *answer;
  };
  for (const Unit& unit : std::initializer_list<Unit>{
           {"AUS", "#3,12 High St,Sampleton NSW 2998", "R5 12 High Street"},
           {"AUS", "2-4/16 High St,Sampleton NSW 2998", "R5 Sample House|Flat 2|16 High Street"},
           {"NLD", "Dijkweg 98,etage 3,Proefdam", "P5 Dijkweg|"},
           {"LPG", "Flat 2a,Rose House,High Street,Anytown", "R9 2A|Rose House"},
           {"GBR", "Flat 12 Rose House,99 High Street,Anytown", "P5 Rose House"},
           {"GBR", "Flat 12 High Street,Anytown", "R5 12 High Street"}}) {
    const TestClient client({.map = unit.map, .scripted = false});
    const std::string code = client.Search(unit.typed);
    EXPECT_THAT(code + " " + client.Lines(), testing::StartsWith(std::string(unit.answer)))
        << unit.typed;
  }
}

// The flats repeat from house to house: 1 has them up to 12 and 3 up to 6. A flat must therefore
// be looked for in the house that was typed. In "Flat 3 3rd Floor 3 Station Road" one figure
// stands for flat, floor and house, and only the floor may be left over.
TEST_F(Scenarios, AFlatIsFoundWhateverNumbersStandAroundIt) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1 P2 O1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:Station^Road; C11:AB1 1AA; P11:1; P21:Flat^{1..12}\n"
                     "; P11:3; P21:Flat^{1..6}\n; P11:8; P21:Unit^2\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  struct Flat {
    const char *typed, *lines, *unused;
  };
  for (const Flat& row : std::initializer_list<Flat>{
           {"1 Station Road Flat 6", "Flat 6|1 Station Road", ""},
           {"3 Station Road,Apt 3", "Flat 3|3 Station Road", ""},
           {"Flat 5,1st Floor,3 Station Road", "Flat 5|3 Station Road", "1st Floor"},
           {"Flat 3 3rd Floor 3 Station Road", "Flat 3|3 Station Road", "3rd Floor"},
           {"Unit 2,2nd Floor,8 Station Road", "Unit 2|8 Station Road", "2nd Floor"}}) {
    client.Search(std::string(row.typed) + ",Sampleford");
    EXPECT_THAT(client.Lines(), testing::StartsWith(row.lines)) << row.typed;
    EXPECT_EQ(client.Unused(), row.unused) << row.typed;
  }
}

// Whatever the address holds beyond the input makes it doubtful. 39A has a single flat, yet
// without "Flat 2B" it stays at R5, while 39 has none and is sure. A bare "2" for "Workshop 2" is
// not enough either.
TEST_F(Scenarios, AFlatOrFirmIsNotSureUnlessItWasTyped) {
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1 P2 O1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:Market^Street; C11:AB1 1AA; P11:39A; P21:Flat^2B\n"
                     "; P11:39\n; P11:41; P21:Unit^1; O11:Sample Bakery\n"
                     "; P11:43; O11:Sample Cafe\n; P11:43; P21:Unit^1; O11:Example Books\n"
                     "; P11:45; P21:Workshop^2\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{
           {"39A Market Street", "R5 Flat 2B|39A Market Street"},
           {"45 Market Street,Workshop 2", "R9 Workshop 2|45 Market Street"},
           {"45 Market Street,2", "R5 Workshop 2|45 Market Street"},
           {"Flat 2B,39A Market Street", "R9 Flat 2B|39A Market Street"},
           {"39 Market Street", "R9 39 Market Street"},
           {"43 Market Street", "P9 43 Market Street"},
           {"Sample Cafe,43 Market Street", "R9 Sample Cafe|43 Market Street"},
           {"Sample Bakery,41 Market Street", "R9 Sample Bakery|Unit 1|41 Market Street"}}) {
    const std::string code = client.Search(std::string(row.input) + ",Sampleford,AB1 1AA");
    EXPECT_THAT(code + " " + client.Lines(), testing::StartsWith(std::string(row.expected)));
  }
}

// Floor 1 has a door in the data, so the floor alone gives R5 and the floor with "th" R9. Floor 2
// has no door, and nothing is missing when only the floor is typed.
TEST_F(Scenarios, ADoorOfADanishFloorIsNotSureUnlessItWasTyped) {
  Install("DNK",
          "@set DNK date=15/03/2026\n@order\nL2 C1 S1 P1 P2 P3\n"
          "@settings file=\"" SAMPLE_SETTINGS "/common.ini\" \"" SAMPLE_SETTINGS
          "/dnk.ini\"\n"
          "@data\n"
          "L21:Sampleby; C11:1011; S11:Havnegade; P11:11; P21:1; P31:th\n; P11:11; P21:2\n"
          "@dictionary\n");
  const TestClient client({.map = "DNK", .scripted = false});
  EXPECT_EQ(client.Search("Havnegade 11,1.,1011 Sampleby"), "R5");
  EXPECT_EQ(client.Search("Havnegade 11,1. th,1011 Sampleby"), "R9");
  EXPECT_EQ(client.Search("Havnegade 11,2.,1011 Sampleby"), "R9");
  // Door 2 of the ground floor is not the second floor.
  EXPECT_EQ(client.Search("Havnegade 11,st. 2,1011 Sampleby"), "R5");
}

// Number 15 has a flat and number 17 a building name, stored in different elements. Leaving out
// the flat costs confidence; leaving out the name does not, because it adds nothing that the house
// number has not settled.
TEST_F(Scenarios, ANewZealandFlatIsToldFromItsBuilding) {
  Install("NZL", "@set NZL date=15/03/2026\n@order\nL2 S2 C1 P1 P2 P3\n" +
                     samples::SettingsLine("newzealand", "nzl") +
                     "@data\n"
                     "L21:Sampleford; S21:Hill^Road; C11:5996; P11:15; P32:Flat^2\n"
                     "; P11:17; P21:Rose House\n"
                     "@dictionary\n");
  const TestClient client({.map = "NZL", .scripted = false});
  EXPECT_EQ(client.Search("15 Hill Road,Sampleford"), "R5");
  EXPECT_EQ(client.Search("2/15 Hill Road,Sampleford"), "R9");
  EXPECT_EQ(client.Search("17 Hill Road,Sampleford"), "R9");
}

// The rows collect habits of writing: "No." and "Nr." before a number, country letters before a
// postcode, "Hauptstr.3" without a blank, and the country named in another language. Accents are
// single Latin-1 bytes. A number that is only near, such as 17 where 17A exists, does not pass for
// it, and a postcode with a number finds the house but only with R5.
TEST_F(Scenarios, EachCountryWritesItsOwnWay) {
  struct Country {
    const char* map;
    std::vector<Row> rows;
  };
  for (const Country& country : std::initializer_list<Country>{
           {"GBR", {{"No. 12 High Street,Anytown", "R9"}, {"AB1 2CD,12", "R5"}}},
           {"AUS",
            {{"U2/14 High St,Sampleton NSW 2998", "R9"},
             {"Unit No 3,14 High St,Sampleton NSW 2998", "R9"}}},
           {"NLD",
            {{"Hoofdstraat 17A,NL-9999XA Voorbeeldstad,Pa\xEDses Bajos", "R9"},
             {"Hoofdstr. 19-hs,9999 XA Voorbeeldstad", "R9"},
             {"Hoofdstraat 17,9999 XA Voorbeeldstad", "P5"},
             {"9999XA 17A", "R5"}}},
           {"DEU",
            {{"Hauptstr. 3,D 05999 Musterstadt,Deutschland", "R9"},
             {"Hauptstr. Nr. 3,05999 Musterstadt", "R9"},
             {"Hauptstr.3 Musterstadt", "R9"},
             {"Dorfstr. 3,05998 Beispielhausen", "R9"},
             {"Hauptstr. 1,05998 Musterstadt", "R5"}}},
           {"DNK", {{"Havnegade 7,1. sal th.,DK-1099 Pr\xF8veby", "R9"}}},
           {"LUX",
            {{"3,rue de l'\xC9glise,L-9991 Modelange,Luxembourg", "R9"},
             {"12 avenue Gare,Modelange", "R9"}}},
           {"SGP",
            {{"Blk 35 Contoh Avenue 3 #02-01,Singapore 990035", "R9"},
             {"3 Jalan Contoh,Singapore", "R9"},
             {"36 Contoh Avenue 3,Singapore 990036", "P9"}}}}) {
    // One client answers all rows of its country in turn, so the result of a row must not depend
    // on the one before.
    const TestClient client({.map = country.map, .scripted = false});
    for (const Row& row : country.rows)
      EXPECT_EQ(client.Search(row.input), row.expected) << row.input;
  }
}

// The lines keep the typed words: "High St" is not lengthened, and "Unit B2" and "1st Floor" stay.
// A wrong postcode is exchanged where it stood, even in front, and a missing one is added at the
// end.
TEST_F(Scenarios, OnlyThePostcodeIsReplacedByAnother) {
  const TestClient client({.settings = "CleaningAction=P", .scripted = false});
  for (const Row& row :
       std::initializer_list<Row>{{"AB1 2CE,12 High St,Anytown", "AB1 2CD|12 High St|Anytown"},
                                  {"Rose House,Unit B2,25 High St,Anytown,",
                                   "Rose House|Unit B2|25 High St|Anytown|AB1 2CD"},
                                  {"Rose House,Flat 2,1st Floor,25 High St,Anytown,",
                                   "Rose House|Flat 2|1st Floor|25 High St|Anytown|AB1 2CD"}}) {
    client.Search(row.input);
    EXPECT_EQ(client.Lines(), row.expected);
  }
}

// The street is searched for without a house, and the flattened list then holds its 12 addresses.
TEST_F(Scenarios, AFlattenedStreetListsItsHouses) {
  const TestClient client({.engine = framework::kVerificationEngine, .scripted = false});
  UFEngineSearch search = {framework::search_flag::kFlattened, "Jubilee Crescent,Samplebury", 0,
                           100};
  client.Ask(search);
  EXPECT_EQ(client.Ask<UFEngineResultCount>().held, 12u);
  // The limit is now below 12. The same search is expected to report kTooManyMatches, not to
  // return a list cut to five.
  search.most_matches = 5;
  client.Ask(search, support::kTooManyMatches);
}

// The address is typed in full in both rows and gives R9 either way, so the code says nothing
// about the meter. Only the detail flag does: the second number differs in its last digit and must
// not set it.
TEST_F(Scenarios, AMeterNumberIsConfirmedEvenWhereItHasNoRoom) {
  const TestClient client(
      {.settings = "InputLineCount=1\nInputLine1=K11",
       .layout = "AddressLineCount=2\nAddressLine1=W60,...\nAddressLine2=W4,GBRGMN.MNUM",
       .scripted = false});
  for (const Row& row :
       std::initializer_list<Row>{{"4217700301", "confirmed"}, {"4217700302", ""}}) {
    EXPECT_EQ(client.Search(std::string(row.input) + ",7 Station Road,Anytown,AB1 3EF"), "R9");
    const bool confirmed =
        (client.Number(Information::kDetailFlags) & DetailFlags::Gbr::kGasKey) != 0;
    // The flag is turned into a word so that a row can hold the expected value as text.
    EXPECT_EQ(confirmed ? "confirmed" : "", row.expected);
  }
}

// The inputs are a text of 700 characters with 50 repeated parts, a word of 10000 letters, a
// number with 200 question marks, and an open quote with odd bytes.
TEST_F(Scenarios, BadInputDoesNoHarm) {
  const TestClient client({.scripted = false});
  std::string many;
  for (int i = 0; i < 50; ++i) many += "High Street 1,";
  for (const std::string& text :
       {many, std::string(10000, 'x'), "1" + std::string(200, '?'), std::string("\"\xFF\0,a", 5)}) {
    // The answer itself does not matter here, only that it is still a letter and a digit.
    EXPECT_EQ(client.Search(text).size(), 2u);
  }
  // The same client must answer an ordinary search as usual afterwards, so nothing of the earlier
  // texts may linger in it.
  EXPECT_EQ(client.Search("12 High Street,Anytown,AB1 2CD"), "R9");
}

}  // namespace
}  // namespace search_client
