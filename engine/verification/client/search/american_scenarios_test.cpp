// The client with the real matching engine, on the samples of the United States and Canada, and on
// those of Singapore, whose floors and units are kept much as American flats are.
#include "engine/verification/client/protocol/check_flags.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/search/testing/test_client.h"

namespace search_client {
namespace {

// Each test makes a client for one map with Client and gives Expect rows of input and answer.
// Expect has Answer run the search and put codes, address and unused input into one string, so a
// row checks all three at once.
class AmericanScenarios : public testing::Test {
 protected:
  // The views must outlast the call of Expect; the literals and constant arrays of the tests do.
  struct Row {
    std::string_view input, expected;
  };

  // One line of 200 characters takes the whole address, so an answer can be compared as a single
  // string. Further layout keys go behind it, each on its own line and with \n between two of
  // them.
  static TestClient Client(const std::string& map, const std::string& layout_keys = "",
                           uint32_t engine = framework::kVerificationEngine) {
    return TestClient({.map = map,
                       .engine = engine,
                       .layout = "AddressLineCount=1\nAddressLine1=W200,...\n" + layout_keys,
                       .scripted = false});
  }

  // "R9 123 Main St ... + what is unused"; of a list to choose from only the codes.
  static std::string Answer(const TestClient& client, std::string_view input) {
    // The codes have a letter and a digit for each answer: "R9" is one answer, "R5R5" two, and an
    // empty string none.
    const std::string codes = client.Search(input);
    // With no answer, with several, or with one that brings no address, there are no lines to
    // compare, and the codes are the whole result. That is why many rows expect just "P5".
    if (codes.size() != 2 || !client.Ask<UFEngineFormatEntry>().address) return codes;
    const std::string unused = client.Unused();
    // Unlike the table in account_test.cpp, this leaves out the + when nothing is unused, so an
    // expected text without it also states that the whole input was taken.
    return codes + " " + client.Lines() + (unused.empty() ? "" : " + " + unused);
  }

  // The commas between the parts of an address do not count.
  static std::string WithoutCommas(std::string text) {
    // Applied to both sides of the comparison, so a row may have the commas or not. Spaces still
    // count.
    std::erase(text, ',');
    return text;
  }

  // The rows share one client and are searched one after the other, so a row also shows that
  // nothing of the search before it is left behind.
  static void Expect(const TestClient& client, std::initializer_list<Row> rows) {
    for (const Row& row : rows) {
      EXPECT_EQ(WithoutCommas(Answer(client, row.input)), WithoutCommas(std::string(row.expected)))
          << row.input;
    }
  }

  // As a member it is set up before the body of a test and taken down after it, and so outlives
  // the clients made there. The path is a literal that the preprocessor puts in, joined to its
  // neighbours when compiling.
  const TestKernel kernel{"LogErrors=Yes\nEwsDirectory=" ZEL_SAMPLE_DATA "\n"};
};

// It has no number 9, as Oak Avenue has, and both have the ZIP Code.
TEST_F(AmericanScenarios, AStreetIsNoOtherOfItsZipCode) {
  // The ZIP Code alone must not lead over to the avenue, where the 9 would fit. The street typed
  // is kept as a partial match, and the number is reported as unused.
  const TestClient client = Client("USA");
  EXPECT_EQ(client.Search("9 Oak Ct,Anytown,NY 12395"), "P5");
  EXPECT_EQ(client.Unused(), "9");
}

// 200 Main St is divided into apartments, so a floor typed there must not be turned into the
// apartment of the same number and is left over, at the cost of confidence. 60 Broadway is known
// by floors: there "3rd Floor" is found as Fl 3 and the answer has a 9.
TEST_F(AmericanScenarios, AFloorIsNoApartment) {
  Expect(
      Client("USA"),
      {{"200 Main St Floor 3, Anytown, NY 12395", "R5 200 Main St Anytown NY 12395-2000 + Floor 3"},
       {"200 Main St 3rd Floor, Anytown, NY 12395",
        "R5 200 Main St Anytown NY 12395-2000 + 3rd Floor"},
       {"20 Elm St 2nd Floor, Anytown NY", "R5 20 Elm St Anytown NY 12395-1501 + 2nd Floor"},
       {"60 Broadway 3rd Floor, New Sample, NY 12393",
        "R9 60 Broadway Fl 3 New Sample NY 12393-4103"}});
}

// The letter must not be dropped to make the number fit. 200 Main St has an apartment 4, yet "Apt
// 4B" ends in a partial match, and "#4-B" in front of the address gives the building with the
// whole "#4-B" unused.
TEST_F(AmericanScenarios, AnApartment4BIsNotNumber4) {
  // A partial match leaves the apartment to be chosen.
  Expect(Client("USA"),
         {{"200 Main St Apt 4B Anytown NY", "P5"},
          {"60 Broadway Fl 3 A New Sample NY", "P5"},
          {"#4-B 200 Main St Anytown NY", "R5 200 Main St Anytown NY 12395-2000 + #4-B"}});
  // The unit stands before the house number here. The building does have a unit 5, which "5B" must
  // not become: the answer is 400 without a unit, and 5B is left over whole.
  Expect(Client("CAN"), {{"5B-400 King St W Sampleville ON",
                          "R5 Maple Tower 400 King St W Sampleville ON K9Z 4B7 + 5B"}});
}

// When the data know the street only without the direction or with another one, it is still found,
// but with a 5 and the typed direction unused.
TEST_F(AmericanScenarios, AnotherDirectionIsLeftOver) {
  Expect(Client("USA"),
         {{"20 Elm St North, Anytown NY", "R5 20 Elm St Anytown NY 12395-1501 + North"},
          // There is such a street, which has no 118.
          {"118 S Main St, Anytown, NY 12395", "P5"}});
  // King St is known as W. The E is neither taken for it nor silently replaced, whether it stands
  // behind the name or in full before it.
  Expect(Client("CAN"),
         {{"402 King St E Sampleville ON", "R5 402 King St W Sampleville ON K9Z 4B8 + E"},
          {"402 East King St Sampleville ON", "R5 402 King St W Sampleville ON K9Z 4B8 + East"}});
}

// Short forms with stops, such as "Calif.", "P.Q." or "N.-B.", count as the state or province
// itself and cost no confidence. A part of a name does not: "York" is left over and the answer has
// a 5.
TEST_F(AmericanScenarios, AStateMayBeShortened) {
  Expect(Client("USA"),
         {{"1050 Ocean Blvd Exampleville Calif.", "R9 1050 Ocean Blvd Exampleville CA 93999-5006"},
          // As Virginia is not West Virginia.
          {"104 Main St, Anytown, York", "R5 104 Main St Anytown NY 12395-1003 + York"}});
  // \xE9 is é in the one-byte text that the client takes. The stop behind it ends the escape,
  // since it is no hexadecimal digit.
  Expect(
      Client("CAN"),
      {{"4 rue Principale Saint-Exemple P.Q.", "R9 4 Rue Principale Saint-Exemple QC J9Z 2E4"},
       {"4 rue Principale Saint-Exemple Qu\xE9.", "R9 4 Rue Principale Saint-Exemple QC J9Z 2E4"},
       {"12 Church St, Sample Bay, N. Bruns.", "R9 12 Church St Sample Bay NB E9Z 1B2"},
       {"12 rue de l'Eglise Sample Bay N.-B.", "R9 12 Church St Sample Bay NB E9Z 1B2"}});
}

// Other spellings, a missing ZIP Code or a missing state still give a 9 if they contradict
// nothing. A wrong ZIP Code or a misspelt name is corrected, but with a 5.
TEST_F(AmericanScenarios, AnAddressGetsItsPlusFour) {
  constexpr char kMain[] = "R9 123 Main St Anytown NY 12395-1021";
  // Some rows are pairs that differ in one thing. With 12394 for 12395 the answer falls to R5, but
  // with only the last four digits wrong, 1009 for 1003, it stays R9. "RR 1 Box 7" gives R9, and
  // the same with the box in front R5. A house number that the street lacks, such as 999, gives
  // "P5", while a street that is not in the town at all, such as Pine St, gives no answer.
  Expect(Client("USA"),
         {{"123 Main St, Anytown, NY, 12395", kMain},
          {"123 main street anytown ny 12395", kMain},
          {"123 Main St, Anytown NY 12395-1021", kMain},
          {"123 Main St Anytown NY", kMain},
          {"1200 State Route 66 Sample Falls NY",
           "R9 Sixty-Six Diner 1200 State Route 66 Sample Falls NY 12394-1301"},
          {"510 5th Ave W Anytown NY", "R9 510 5th Ave W Anytown NY 12395-1412"},
          {"1200 State Rt 66, Sample Falls, NY 12394",
           "R9 Sixty-Six Diner 1200 State Route 66 Sample Falls NY 12394-1301"},
          {"123 Main St, Anytown, New York", kMain},
          {"123 Main St, 12395", kMain},
          {"123 Main St, Anytown, NY 12394", "R5 123 Main St Anytown NY 12395-1021"},
          {"123 Main St, Anytown, NY 12394-1021", "R5 123 Main St Anytown NY 12395-1021"},
          {"123 Main St Anytown NY 12394", "R5 123 Main St Anytown NY 12395-1021"},
          {"100 Main St, Port Example, NY", "R5 100 Main St Port Example CA 93998-6101 + NY"},
          {"102 Main St Sample Falls NY 12395", "R5 102 Main St Sample Falls NY 12394-1002"},
          {"123 Mian St, Anytwon, NY", "R5 123 Main St Anytown NY 12395-1021"},
          {"104 Main St, Anytown, NY 12395", "R9 104 Main St Anytown NY 12395-1003"},
          {"104 N Main Street, Anytown, NY 12395", "R9 104 N Main St Anytown NY 12395-1103"},
          {"104 South Main St, Anytown, NY 12395", "R9 104 S Main St Anytown NY 12395-1203"},
          {"104 Main St S, Anytown, NY 12395", "R9 104 S Main St Anytown NY 12395-1203"},
          {"510 5th Avenue West, Anytown, NY 12395", "R9 510 5th Ave W Anytown NY 12395-1412"},
          {"510 5 Ave W Anytown NY", "R9 510 5th Ave W Anytown NY 12395-1412"},
          {"20 42 St, New Sample, NY", "R5R5"},
          {"RR 2 Box 15 Anytown", "R9 RR 2 Box 15 Anytown NY 12396-3315"},
          {"RR 2 Box 15 Anytown NY 12395", "R5 RR 2 Box 15 Anytown NY 12396-3315"},
          {"4 Mills Lane, Anytown, NY 12396", "R9 4 Mills Ln Anytown NY 12396-3112"},
          {"RR 1 Box 7, Anytown, NY, 12396", "R9 RR 1 Box 7 Anytown NY 12396-3207"},
          {"Urb Las Muestras, 5 Calle 1, San Ejemplo, PR 00999",
           "R9 Urb Las Muestras 5 Calle 1 San Ejemplo PR 00999-7005"},
          {"Calle 1, San Ejemplo, PR 00999", "P9P9"},
          {"PO Box 7, Anytown, NY 12395", "R9 PO Box 7 Anytown NY 12395-0007"},
          {"PO Box 7, Sample Falls, NY", "R9 PO Box 7 Sample Falls NY 12394-0007"},
          {"Anytown NY, PO Box 7", "R9 PO Box 7 Anytown NY 12395-0007"},
          {"Box 7, Anytown, NY 12395", "R9 PO Box 7 Anytown NY 12395-0007"},
          {"Box 7, RR 1, Anytown, NY 12396", "R5 RR 1 Box 7 Anytown NY 12396-3207"},
          {"1200 State Route 66, Sample Falls, NY 12394",
           "R9 Sixty-Six Diner 1200 State Route 66 Sample Falls NY 12394-1301"},
          {"125 Main St, Anytown, NY 12395",
           "R9 Sample Savings Bank 125 Main St Anytown NY 12395-1022"},
          {"40 Hilltop Rd, Anytown, NY 12396", "R5 40 Hilltop Rd Anytown NY 12396-12ND"},
          {"10104 Main St Anytown NY 12395", "P5"},
          {"4 Oak Grove Ave, Anytown, NY 12395", "P5"},
          {"4 Main St, Anytown, NY 12395", "P5"},
          {"104 Main St, Anytown, NY 12395-1009", "R9 104 Main St Anytown NY 12395-1003"},
          {"999 Main St, Anytown, NY 12395", "P5"},
          {"540 Fifth Avenue West, Anytown, NY", "P5"},
          {"100 Main Rear St, Anytown, NY 12395-1001", "P5"},
          {"123 Pine St, Anytown, NY 12395", ""}});
}

// The names in the loop all stand for the same state road, and with the ZIP Code each has to give
// the full 9. The number alone is not enough, as the rows behind the loop show.
TEST_F(AmericanScenarios, ANumberedRoadGoesByManyNames) {
  constexpr char kDiner[] = "R9 Sixty-Six Diner 1200 State Route 66 Sample Falls NY 12394-1301";
  const TestClient client = Client("USA");
  for (const char* road : {"State Route 66", "State Hwy 66", "NY 66", "NY-66", "NY Route 66",
                           "NY Highway 66", "SR 66", "Route 66", "Hwy 66"}) {
    // Only the name of the road changes; house number, town and ZIP Code are the same each time.
    const std::string typed = std::string("1200 ") + road;
    EXPECT_EQ(WithoutCommas(Answer(client, typed + ", Sample Falls, NY 12394")), kDiner) << road;
  }
  // A US road is not the state road of the same number, and 67 is not 66. "Route 66" does not say
  // whose road it is: with the ZIP Code it had a 9 above, without it only a 5. In the last row "4"
  // is found as the apartment, so "FL 3" is left over.
  Expect(client, {{"1200 US 66, Sample Falls, NY 12394", "P5"},
                  {"1200 NY 67, Sample Falls, NY 12394", ""},
                  {"1200 Route 66 Sample Falls NY",
                   "R5 Sixty-Six Diner 1200 State Route 66 Sample Falls NY 12394-1301"},
                  {"200 Main St, 4 FL 3, Anytown, NY 12395",
                   "R5 200 Main St Apt 4 Anytown NY 12395-2004 + FL 3"}});
}

// "Road" is the same as Rd and "Court" the same as Ct, with no loss of confidence. Where the data
// have the name with another type, as Elm St for "Elm Road", the street is found with a 5 and the
// typed type is unused.
TEST_F(AmericanScenarios, ATypeInFullIsItsShortFormAndNoOther) {
  Expect(Client("USA"),
         {{"7 Vineyard Road, Exampleville, CA",
           "R9 Example Cellars 7 Vineyard Rd Exampleville CA 93999-5301"},
          {"5 Oak Court, Anytown, NY", "R9 5 Oak Ct Anytown NY 12395-1325"},
          {"20 Elm Road, Anytown, NY", "R5 20 Elm St Anytown NY 12395-1501 + Road"},
          {"20 Elm St 2nd Floor, Anytown NY", "R5 20 Elm St Anytown NY 12395-1501 + 2nd Floor"}});
  // "R" before the name is read as Rue. Main St without a direction fits two streets equally well
  // and brings both. With S typed, the street counts for more than the postcode, which is
  // corrected from 4A1 to 4A2.
  Expect(Client("CAN"),
         {{"4 R Principale, Saint-Exemple QC", "R9 4 Rue Principale Saint-Exemple QC J9Z 2E4"},
          {"104 Main St, Sampleville ON", "R5R5"},  // N or S
          {"104 North Main St, Sampleville", "R9 104 Main St N Sampleville ON K9Z 4A1"},
          {"104 Main St S Sampleville ON K9Z 4A1", "R5 104 Main St S Sampleville ON K9Z 4A2"}});
}

// A direction may be misspelt when it is clear which one is meant: "Nroth" and "Norht" are North.
// "Sorth" is one letter away from South and one from North, so neither is chosen. In "10120 e st"
// the letter is the name of the street, East St, and not a direction before it.
TEST_F(AmericanScenarios, ADirectionIsNotMistakenForAName) {
  Expect(
      Client("USA"),
      {{"120 North Cliff Drive, Port Example, CA", "R9 120 N Cliff Dr Port Example CA 93998-6301"},
       {"120 Nroth Cliff Drive, Port Example, CA 93998",
        "R9 120 N Cliff Dr Port Example CA 93998-6301"},
       {"104 Norht Main Street, Anytown, NY 12395", "R9 104 N Main St Anytown NY 12395-1103"},
       {"104 Sorth Main Street, Anytown, NY 12395", "P5"},
       {"10120 e st port example ca 93998", "R9 10120 East St Port Example CA 93998-6401"},
       {"120 Main St, Port Example, CA 93998", "P5"}});
}

// A flat in the data is found however it is introduced, before or behind the street. One that is
// not there leads to its building, with the flat as unused input, and not to a flat with a similar
// number: 55 does not become 5.
TEST_F(AmericanScenarios, AFlatIsFoundOrItsBuilding) {
  constexpr char kFlat[] = "R9 200 Main St Apt 5 Anytown NY 12395-2005";
  // "Unit 5" finds apartment 5, but the other word for it is left over and costs confidence.
  // Without any flat, 200 Main St is an answer of its own when the ZIP Code is given and a partial
  // match when it is not; 30 Elm St stays partial even with the ZIP Code.
  Expect(
      Client("USA"),
      {{"200 Main St Apt 5, Anytown, NY, 12395", kFlat},
       {"200 Main Street, Apartment 5, Anytown, NY 12395", kFlat},
       {"Apt 5, 200 Main St, Anytown, NY 12395", kFlat},
       {"200 Main St Apt#5, Anytown, NY 12395", kFlat},
       {"200 Main St # 5, Anytown, NY 12395", kFlat},
       {"200 Main St 5, Anytown, NY 12395", kFlat},
       {"200 Main St #104, Anytown, NY 12395", "R9 200 Main St Apt 104 Anytown NY 12395-2012"},
       {"200 Main St Apt 104, Anytown", "R9 200 Main St Apt 104 Anytown NY 12395-2012"},
       {"200 Main St, Anytown, NY 12395", "R9 200 Main St Anytown NY 12395-2000"},
       {"200 Main St, Anytown, NY", "P9"},
       {"200 Main St Apt 55, Anytown, NY 12395", "R5 200 Main St Anytown NY 12395-2000 + Apt 55"},
       {"200 Main St Ste 900, Anytown, NY 12395",
        "R9 Example Insurance 200 Main St Ste 900 Anytown NY 12395-2099"},
       {"200 Main St Unit 5, Anytown, NY 12395",
        "R5 200 Main St Apt 5 Anytown NY 12395-2005 + Unit"},
       {"30 Elm St, Anytown, NY 12395", "P9"},
       {"30 Elm St Apt B, Anytown, NY 12395", "R9 30 Elm St Apt B Anytown NY 12395-1507"}});
}

// Covers addresses that the data do not have in full but that are returned all the same, once the
// layout keys allow it.
TEST_F(AmericanScenarios, SomeAddressesAreAcceptedAsTheyWereTyped) {
  // This key alone is enough for the ZIP Code 12399: the line in front of the town is kept as it
  // was typed, and the code is completed with 0001.
  EXPECT_EQ(Answer(Client("USA", "UniqueZipFormatOnly=Yes"), "Physics, Anytown, NY 12399"),
            "R9 Physics, Anytown NY 12399-0001");
  const TestClient client = Client("USA", "UniqueZipFormatOnly=Yes\nUseExtendedRetention=Yes");
  // The street is kept with its type shortened, Lane to Ln. The ZIP Code gets no four digits, and
  // the confidence is 5.
  EXPECT_EQ(Answer(client, "5 Orchard View Lane, Anytown, NY, 12395"),
            "R5 5 Orchard View Ln, Anytown NY 12395");
  // Has to come before the next search, because the client is asked about the last one. The flags
  // must equal this single one, so any further flag fails too.
  EXPECT_EQ(client.Number(Information::kElementFlags), ElementFlags::Usa::kEarlyWarning);
  // The exceptions are narrow. The same street with 12396 finds nothing, nor does 12399 with a
  // state that is not its own. Four digits that were typed are kept and not replaced by 0001.
  Expect(client,
         {{"5 Orchard View Lane, Anytown, NY, 12396", ""},
          {"Physics, Hall 7, Anytown, NY 12399", "R9 Physics, Hall 7 Anytown NY 12399-0001"},
          {"Physics, Anytown, NY 12399-4321", "R9 Physics Anytown NY 12399-4321"},
          {"Physics, Anytown, CA 12399", ""}});
}

// Each row lists just the flags that its own input adds. Other ways of writing the same thing,
// such as "North", "N." or "New York", add none, while a changed, added or missing part is flagged
// by its kind.
TEST_F(AmericanScenarios, WhatWasCorrectedIsFlagged) {
  // Expected for every row, whatever was typed, and so kept out of the table.
  constexpr uint32_t kAlways = CheckFlags::kHasCity | CheckFlags::kPlusFour;
  const std::pair<const char*, uint32_t> kRows[] = {
      {"104 North Main Street, Anytown, NY 12395", 0},
      {"104 N. Main St., Anytown, New York 12395", 0},
      {"530 5th Ave, Anytown, NY 12395", CheckFlags::kStreet},
      {"1100 Ocean Blvd Apt 1, Exampleville, CA 93999", 0},
      {"123 Main St W, Anytown, NY 12395", CheckFlags::kStreet},
      {"3 Maple Rd, Anytown, NY 12395", CheckFlags::kStreet},
      {"123 Main St, Anytwon, NY 12395", CheckFlags::kCity},
      {"123 Main St, Anytown, CA 12395", CheckFlags::kState},
      {"123 Main St, Anytown, NY", CheckFlags::kZip},
      {"123 Main St, Falls Village, NY 12394", CheckFlags::kCity | CheckFlags::kOtherCityMatched},
      {"RR 1 Box 7, Anytown, NY 12396", CheckFlags::kRouteNumberEqual},
  };
  const TestClient client = Client("USA");
  for (const auto& [input, flags] : kRows) {
    // An assertion that ends the test, since the flags asked for next describe one answer and
    // would mean little with none or several.
    ASSERT_EQ(client.Search(input).size(), 2u) << input;
    // The whole value is compared, so a flag too many fails as well as one too few.
    EXPECT_EQ(client.Ask<UFEngineResult>().value, kAlways | flags) << input;
  }
}

// The same input is searched with and without the key. Without it "Rear Apt 9" is unused and the
// confidence 5; with it both parts stay in the address, in the order Apt 9 Rear, and the
// confidence is 9.
TEST_F(AmericanScenarios, ALayoutWithRetentionKeepsWhatTheDataLack) {
  constexpr char kInput[] = "123 Main St Rear Apt 9, Anytown, NY";
  Expect(Client("USA"), {{kInput, "R5 123 Main St Anytown NY 12395-1021 + Rear Apt 9"}});
  // What the data do know still comes first: at 200 Main St the 5 of "Lot 5" is found as Apt 5,
  // and just the word "Lot" is left over. At 123 Main St, which has no flats, building, apartment
  // and a name in front of the address are all kept.
  Expect(Client("USA", "UseExtendedRetention=Yes"),
         {{kInput, "R9 123 Main St Apt 9 Rear Anytown NY 12395-1021"},
          {"200 Main St, Lot 5, Anytown, NY", "R5 200 Main St Apt 5 Anytown NY 12395-2005 + Lot"},
          {"123 Main St, Bldg 4 Apt 2, Anytown, NY",
           "R9 123 Main St Bldg 4 Apt 2 Anytown NY 12395-1021"},
          {"Jo Sample, 123 Main St #4, Anytown, NY",
           "R9 Jo Sample 123 Main St #4 Anytown NY 12395-1021"}});
  // The unit is kept in front with its word, "Apt 2 104", where a unit found in the data is joined
  // to the house number, as in "3-400".
  Expect(
      Client("CAN", "UseExtendedRetention=Yes"),
      {{"apt 2, 104 Main St N, Sampleville, ON", "R9 Apt 2 104 Main St N Sampleville ON K9Z 4A1"}});
}

// A unit may be typed before or behind the street, with or without a word for it, and comes back
// before the house number: "#5" behind 400 King St W gives 5-400. Streets typed in French are
// found under the name that the data have, so "rue Water" is Water St. A unit at a house that has
// none is left over, as "Suite 77" is.
TEST_F(AmericanScenarios, Canada) {
  // Two literals are cut in two behind an escape. \x takes as many hexadecimal digits as follow,
  // and the b of "bec" and the c of "chantillon" are such digits, so joined up they would become
  // part of the character.
  Expect(
      Client("CAN"),
      {{"Unit 3, 400 King St W, Sampleville, Ontario",
        "R9 Maple Tower, 3-400 King St W Sampleville ON K9Z 4B7"},
       {"Unit 3, Maple Tower, 400 King St W, Sampleville ON",
        "R9 Maple Tower, 3-400 King St W Sampleville ON K9Z 4B7"},
       {"3-400 King Street West, Sampleville ON K9Z 4B7",
        "R9 Maple Tower, 3-400 King St W Sampleville ON K9Z 4B7"},
       {"apt 9, 400 King St W, Sampleville ON K9Z 4B7",
        "R9 Maple Tower, 9-400 King St W Sampleville ON K9Z 4B7"},
       {"400 King St W, Sampleville ON K9Z 4B7",
        "R9 Maple Tower, 400 King St W Sampleville ON K9Z 4B7"},
       {"400 King St W #5, Sampleville ON",
        "R9 Maple Tower 5-400 King St W Sampleville ON K9Z 4B7"},
       {"104 Main Street South, Sampleville ON K9Z4A2", "R9 104 Main St S Sampleville ON K9Z 4A2"},
       {"104 Main St S Sampleville ON K9Z 4A2", "R9 104 Main St S Sampleville ON K9Z 4A2"},
       {"Rear, 104 Main St S Sampleville", "R5 104 Main St S Sampleville ON K9Z 4A2 + Rear"},
       {"104 Main St S, Sampleville ON K9Z 4A1", "R5 104 Main St S Sampleville ON K9Z 4A2"},
       {"125 Man St, Sampleville ON",
        "R5 Sampleville Hardware 125 Main St N Sampleville ON K9Z 4A1"},
       {"4 rue Principale, Saint-Exemple, Qu\xE9"
        "bec",
        "R9 4 Rue Principale Saint-Exemple QC J9Z 2E4"},
       {"10 rue de l'Eglise app 3, St-Exemple QC J9Z 2E5",
        "R9 3-10 Rue de l'\xC9glise Saint-Exemple QC J9Z 2E5"},
       {"3 rue Water, Baie-Exemple NB", "R9 3 Water St Sample Bay NB E9Z 1B1"},
       {"506 5e Avenue, Saint-Exemple QC", "R9 506 5e Avenue Saint-Exemple QC J9Z 2E6"},
       {"7 rue des Pins Ouest, Saint-Exemple QC", "R9 7 Rue des Pins O Saint-Exemple QC J9Z 2E9"},
       {"9 rue des Pins Est, Saint-Exemple QC", "O5"},
       {"1520 RR 2, Sampleville ON K0Z 1S0", "R9 1520 RR 2 Sampleville ON K0Z 1S0"},
       {"1520 RR 2 Sampleville ON K0Z 1S0", "R9 1520 RR 2 Sampleville ON K0Z 1S0"},
       {"1520 RR 2 Sampleville ON", "R9 1520 RR 2 Sampleville ON K0Z 1S0"},
       {"CP 12, Saint-Exemple QC J9Z 3A1", "R9 PO Box 12 Saint-Exemple QC J9Z 3A1"},
       {"104 Main Street North Sampleville ON K9Z 4A1", "R9 104 Main St N Sampleville ON K9Z 4A1"},
       {"104 Main St N, Suite 77, Sampleville ON",
        "R5 104 Main St N Sampleville ON K9Z 4A1 + Suite 77"},
       {"1000 boulevard Echantillon, Saint-Exemple QC J9Z 2E7",
        "R5 Assurances Exemple Centre Mod\xE8le 300-1000 Boulevard \xC9"
        "chantillon Saint-Exemple QC J9Z 2E7"},
       {"Apt 3, 15A Church St, Saint-Exemple, NB E9Z 1B2",
        "R5 3-15A Church St Sample Bay NB E9Z 1B2 + Saint-Exemple"},
       {"999 Main St N, Sampleville ON K9Z 4A1", "P5"}});
}

// Number and postcode can look alike at the start of a line, and the rest of the address has to
// decide which it is.
TEST_F(AmericanScenarios, APostcodeInFrontIsNoHouseNumberNorTheOtherWayRound) {
  // The postcode comes first and the building between it and the house number, and still nothing
  // is left over.
  Expect(Client("CAN"), {{"K9Z 4B7, Maple Tower, 400 King St W, Sampleville ON",
                          "R9 Maple Tower 400 King St W Sampleville ON K9Z 4B7"}});
  // Both numbers have five digits and a comma behind them. 12395 is the ZIP Code, because 200
  // follows as the house number; 10120 is the house number, because the street follows directly.
  // With a firm before it that the data lack, the number is still found and only the firm is left
  // over.
  Expect(Client("USA"),
         {{"12395, 200 Main St, Apt 5, Anytown NY", "R9 200 Main St Apt 5 Anytown NY 12395-2005"},
          {"10120, East St, Port Example CA", "R9 10120 East St Port Example CA 93998-6401"},
          {"Acme Inc, 10120 East St, Port Example, CA",
           "R5 10120 East St Port Example CA 93998-6401 + Acme Inc"}});
}

// Floor and unit are written as one piece, #05-12, and have to come back whole, not split into a
// flat and a house number.
TEST_F(AmericanScenarios, SingaporeKeepsFloorAndUnit) {
  // Street and number are enough to find the postcode, and so are number, street and unit to find
  // the building, whose name is added. A number that does not fit the postcode gives a partial
  // match.
  Expect(Client("SGF"), {{"35 Contoh Avenue 3 #05-12, Singapore 990035",
                          "R9 35 Contoh Avenue 3 #05-12 Singapore 990035"},
                         {"10 Sample Quay, #20-02, 991010",
                          "R9 10 Sample Quay #20-02 Quay Tower Singapore 991010"},
                         {"36 Contoh Ave 3", "R9 36 Contoh Avenue 3 Singapore 990036"},
                         {"99 Contoh Avenue 3, Singapore 990035", "P5"}});
  // The batch engine returns an address with a partial match too, so the second row has lines
  // behind its "P5". There the unit 07-12 is kept as typed. "02/01" is brought into the form
  // #02-01, with a 5, while the same house without a unit has a 9.
  Expect(Client("SGP", "", framework::kBatchEngine),
         {{"35 Contoh Avenue 3 #05-12, Singapore 990035",
           "R9 35 Contoh Avenue 3 #05-12 Singapore 990035"},
          {"35 Contoh Avenue 3 #07-12, Singapore 990035",
           "P5 35 Contoh Avenue 3 #07-12 Singapore 990035"},
          {"3 Jalan Contoh 02/01, Singapore 990103", "R5 3 Jalan Contoh #02-01 Singapore 990103"},
          {"3 Jalan Contoh, Singapore 990103", "R9 3 Jalan Contoh Singapore 990103"}});
}

}  // namespace
}  // namespace search_client
