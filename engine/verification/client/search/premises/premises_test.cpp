/*
 * Checks the patterns on their own and then whole searches with a test client. Where the engine's
 * answer matters, it is set before the search that uses it. Compared are the tokens sent, the
 * input left unused, the flags and the texts of single elements. Several tests are tables of input
 * and expected result, in which a bar parts the tokens or the output parts.
 */
#include "engine/datafiles/records/code_text.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/search/premises/premise_patterns.h"
#include "engine/verification/client/search/testing/test_client.h"

namespace search_client {
namespace {

using Premises = ClientTest;

constexpr uint16_t kOpenToken = UnusedFlags::kOpen | UnusedFlags::kWholeToken;

TEST(PremisePatterns, MatchAndRewrite) {
  // Of the rows without a match, "D" takes the 12 of 12A but no blank follows, "D~A*A" stops at
  // the letter it forbids, and "*D" takes nothing. The others leave a capture or a set open, or
  // close a capture that never began.
  const struct {
    const char *pattern, *output, *text, *expected;
  } rows[] = {{"\\#<D>\\-<D>", "#2,#1,#3", "#05-12 Road", "12|05||"},
              {"/f/l*\\.?D*A", "\\F\\l\\ DA", "FL. 123b", "Fl 123b|"},
              {"[ab]!N", "AAN", "ab  1", "ab1|"},
              {"D~A", "D", "12", "12|"},
              {"D~A*A", "D", "12A", "no match"},
              {"D", "D", "12A", "no match"},
              {"<D", "D", "12", "no match"},
              {"D>", "D", "12", "no match"},
              {"[12", "D", "12", "no match"},
              {"*D", "D", " ", "no match"}};
  for (const auto& row : rows) {
    const auto match = SLCMatchRetentionPattern(row.text, row.pattern, true);
    std::string text = match ? "" : "no match";
    if (match) {
      // The bar after each part makes empty ones visible: "#3" has no capture, so the first row
      // ends in two bars.
      for (const std::string& part : SLCFormatRetainedText(row.text, *match, row.output, true))
        text += part + "|";
    }
    EXPECT_EQ(text, row.expected) << row.pattern;
  }
}

// The argument continues the entry of the one pattern, so its lines start with a plus sign. The
// pattern itself is fixed and fits texts such as "#05-12".
std::string Retention(const std::string& pattern) {
  return "[Override.VelmoraClient]\nPremiseRetentionCount=1\nPremiseRetention1=PAT:\\#<D>\\-<D>\n" +
         pattern;
}

std::string TextOf(const TestClient& client, const DDFElementCode& element) {
  std::string text(datafiles::ElementName(*client.Ask<UFEngineResult>().data, element));
  // Shows the separator between the items of an element as a caret, which makes a unit read
  // "Unit^9A".
  std::ranges::replace(text, datafiles::kNextItem, '^');
  return text;
}

// The answer has P21 as 5 and lacks P22. So 05 is not put in place of the 5, while 12 is added,
// and the two element texts together read 512.
TEST_F(Premises, SplitByAPatternComeBackUnlessMatched) {
  const TestClient client({.map = "SGP", .settings = Retention("+SPL:#1,#2\n+CAP:P21,P22")});
  // Token 2 is the 12, as the tokens 9 Sample Road, 05, 12 and Tower count from 0.
  client.Answer("P11:9; P21:5; S11:Sample Road").unused = {{2, kOpenToken, 0, ""}};
  EXPECT_EQ(client.Sent("9 Sample Road #05-12 Tower"), "9 Sample Road|P21=05|P22=12|Tower");
  // The token with the street must not be able to take P22, which belongs to the 12 alone.
  EXPECT_FALSE(client.engine->request.tokens[0].determined.Holds({datafiles::kPremise, 1, 1}));
  EXPECT_EQ(
      TextOf(client, {datafiles::kPremise, 1, 0}) + TextOf(client, {datafiles::kPremise, 1, 1}),
      "512");
  EXPECT_EQ(client.Unused(), "12");  // the layout has no line for it
  EXPECT_EQ(client.Number(Information::kElementFlags), ElementFlags::Sgp::kPremiseRetained);
}

// The output builds 05/12 from two captures and a literal slash. The token it came from is not
// sent, and ADD:Left puts the text before the 9 of P11 with a blank between them.
TEST_F(Premises, KeptAsideAreAddedToTheirElement) {
  const TestClient client(
      {.map = "SGF", .settings = Retention("+OUT:#1\\/#2\n+OLT:P11\n+ADD:Left")});
  client.Answer("P11:9; S11:Sample Road");
  EXPECT_EQ(client.Sent("#05-12,9 Sample Road"), "9 Sample Road");
  EXPECT_EQ(TextOf(client, {datafiles::kPremise, 0, 0}), "05/12 9");
}

// Runs the same search with two values of RetainPremise. With A the unused 99 goes into the
// address before the street and the flag for a leading number is cleared; with N the number stays
// unused and the flag stays set.
TEST_F(Premises, ThatTheDataLacksAreTakenFromUnusedInput) {
  for (const char* retain : {"A", "N"}) {
    const TestClient client({.settings = std::string("RetainPremise=") + retain +
                                         "\n[Override.Common]\nHighlightUnknownPremise=P11,P12"});
    protocol::Match& match = client.Answer("S11:High^Street; L21:Anytown");
    match.match_flags = MatchFlags::kLeadingNumber;
    // Item 0 is the whole token Rear, which stays unused in both runs. Item 1 covers just the 99
    // of its token, whose street was matched.
    match.unused = {{0, kOpenToken | UnusedFlags::kTokenBeforeStreet, 0, ""},
                    {1, UnusedFlags::kBesideStreet | UnusedFlags::kBeforeMatch, 0, "99"}};
    client.Search("Rear,99 High Street,Anytown");
    const bool taken = *retain == 'A';
    EXPECT_EQ(client.Unused(), taken ? "Rear" : "Rear|99");
    EXPECT_EQ(client.Lines(), taken ? "99 High Street|Anytown" : "High Street|Anytown");
    EXPECT_EQ((client.Number(Information::kMatchFlags) & MatchFlags::kLeadingNumber) == 0, taken);
  }
}

// The tokens' texts alone.
std::string Split(const TestClient& client, std::string_view text) {
  // The tokens are read from the engine's last request, so the search has to come first.
  client.Search(text);
  std::string texts;
  for (const protocol::Token& token : client.engine->request.tokens) {
    texts += (texts.empty() ? "" : "|") + token.text;
  }
  return texts;
}

// Some rows show where a split must not happen: NSW is taken off the place but NSWX is not, and
// 800 becomes 0800 in a field of its own but stays as it is behind Sampleton. The A of "12 A Smith
// St" joins the number, while that of "12 A Street" does not.
TEST_F(Premises, OfAustraliaAreSplit) {
  const TestClient client(
      {.map = "AUS", .settings = "[Override.Brenvik]\nRetainPunctuation=-\nFilters=\n"});
  for (const Row& row : std::initializer_list<Row>{
           {"2 / 14 High St,Sampleton NSW 2998", "2|14 High St|Sampleton|NSW|2998"},
           {"14 High St,Sampleton NSWX", "14 High St|Sampleton NSWX"},
           {"14 High St,Sampleton,800", "14 High St|Sampleton|0800"},
           {"14 High St,Sampleton 800", "14 High St|Sampleton 800"},
           {"Unit 2 14 High St,Sampleton", "Unit 2|14 High St|Sampleton"},
           {"Unit 2 High St,Sampleton", "Unit 2|High St|Sampleton"},
           {"Rose House Level 3,High St,Sampleton", "Rose House|Level 3|High St|Sampleton"},
           {"L3 14 High St,Sampleton", "L 3|14 High St|Sampleton"},
           {"3 14 - 16 High St,Sampleton", "3|14-16 High St|Sampleton"},
           {"12 A Smith St,Sampleton", "12A Smith St|Sampleton"},
           {"12 A Street,Sampleton", "12 A Street|Sampleton"},
           {"Lot 7 High St,Sampleton", "Lot 7|High St|Sampleton"},
           {"14 High St,Kews via Sampleton VIC", "14 High St|Kews via|VIC"},
           {"14 High St,Kew via Sampleton VIC", "14 High St|Kew via Sampleton|VIC"}}) {
    EXPECT_EQ(Split(client, row.input), row.expected);
  }

  client.Search("2/14 High St,Sampleton NSW");
  // A reference into the engine's request, so these checks must come before the next search.
  const std::vector<protocol::Token>& tokens = client.engine->request.tokens;
  // The 2 can be nothing but a premise, yet not the house number, and the token with the 14 cannot
  // be the unit. The state is down to one element.
  EXPECT_TRUE(tokens[0].determined.IsOnly(datafiles::kPremise));
  EXPECT_FALSE(tokens[0].determined.Holds({datafiles::kPremise, 0, 0}));
  EXPECT_FALSE(tokens[1].determined.Holds({datafiles::kPremise, 3, 0}));
  EXPECT_EQ(tokens[3].determined.items.size(), 1u);

  // With a house number after it the lot is not sent and comes back as unused, unlike in the row
  // "Lot 7 High St" above, where it is a token.
  client.Answer(kHighStreet);
  EXPECT_EQ(Split(client, "Lot 7,14 High St,Sampleton"), "14 High St|Sampleton");
  EXPECT_EQ(client.Unused(), "Lot 7");
}

TEST_F(Premises, OfGeocodedAustraliaAreNoBoxes) {
  const TestClient geocoded({.map = "AUG"});
  EXPECT_EQ(geocoded.Search("PO Box 7,Sampleton"), "K0");
  EXPECT_EQ(geocoded.Number(Information::kElementFlags), ElementFlags::Aug::kBoxRefused);
}

TEST_F(Premises, OfAustraliaKeepTheirUnusedUnit) {
  const TestClient client({.map = "AUS", .settings = "RetainBorderingLocality=Yes"});
  // Sets a new answer for each search, with the identifier as the one difference. Unused items and
  // letters are added to the returned match before the search runs.
  auto answer = [&](const char* identifier) -> protocol::Match& {
    protocol::Match& match = client.Answer(
        "P11:3; S11:High^St; C11:2998; C12:2996\\2997; L21:Sampleton; L23:Uphill\\Nextdoor");
    EXPECT_EQ(datafiles::AncillaryFromCode(match.data.objects[0].levels[0], identifier,
                                           datafiles::CodeScheme::kIdentifier, 0),
              0);
    return match;
  };

  protocol::Match& match = answer("R31000001");
  match.unused = {{0, kOpenToken, 0, ""}, {1, kOpenToken, 0, ""}};
  // The letter B belongs to the number 3, so the address is expected to read 3b.
  match.letters = {{3, 'B', 0, 0, 2}};
  // Number 1 picks the second of two members, here Nextdoor after Uphill. With
  // RetainBorderingLocality that name then takes the place of Sampleton in L21.
  LL2FindTag(match.data, {datafiles::kPlace, 1, 2})->wMatchNum = 1;
  LL2FindTag(match.data, {datafiles::kPostcode, 0, 1})->wMatchNum = 1;
  EXPECT_EQ(client.Search("Level 2,U 9a,3B High St,Sampleton"), "R9");
  EXPECT_EQ(TextOf(client, {datafiles::kPremise, 3, 0}), "Unit^9A");
  EXPECT_EQ(TextOf(client, {datafiles::kPremise, 2, 0}), "Level^2");
  EXPECT_EQ(TextOf(client, {datafiles::kPremise, 0, 0}), "3b");
  EXPECT_EQ(TextOf(client, {datafiles::kPlace, 1, 0}), "Nextdoor");
  EXPECT_EQ(client.Unused(), "");

  // Shop 1 and Unit 9 both name a flat, and an address has one. The unused items are taken from
  // the last, so Unit 9 gets the place and Shop 1 stays unused.
  answer("R31000001").unused = {{0, kOpenToken, 0, ""}, {1, kOpenToken, 0, ""}};
  EXPECT_EQ(client.Search("Shop 1,Unit 9,3 High St,Sampleton"), "R5");
  EXPECT_EQ(client.Unused(), "Shop 1");

  answer("P31000001");
  EXPECT_EQ(client.Search("3 High St,Sampleton"), "R5");
  EXPECT_EQ(client.Number(Information::kElementFlags),
            ElementFlags::Aus::kPrimaryPoint | ElementFlags::Aus::kNoSecondary);
}

TEST_F(Premises, OfAustraliaCheckTheBarcodeText) {
  using Flags = ElementFlags::Aus;
  const TestClient client({.map = "AUS", .settings = "InputLineCount=2\nInputLine1=AUSBAR.Ext67"});
  client.Answer("S11:High");
  // Length alone does not drop a text: seven digits are flagged and kept. Eleven digits, or a text
  // with a hyphen, leave the element empty.
  const struct {
    const char *text, *kept;
    uint32_t flags;
  } rows[] = {{"AB#1", "AB#1", 0},
              {"", "", Flags::kBarcodeEmpty},
              {"1-2", "", Flags::kBarcodeInvalid},
              {"1234567", "1234567", Flags::kBarcodeLong},
              {"12345678901", "", Flags::kBarcodeLong | Flags::kBarcodeTooLong}};
  for (const auto& row : rows) {
    // The text goes in as the first input line, which the settings reserve for the barcode. The
    // comma keeps that line in place when the text is empty.
    client.Search(row.text + std::string(",High St"));
    EXPECT_EQ(client.Number(Information::kElementFlags), row.flags) << row.text;
    EXPECT_EQ(TextOf(client, {datafiles::kFinding, 0, 0}), row.kept);
  }
}

// The side on which the letter stands decides: "B-14" is flat B at number 14, while "14-B" becomes
// the number 14B.
TEST_F(Premises, OfNewZealandAreSplit) {
  const TestClient client(
      {.map = "NZL", .settings = "[Override.Brenvik]\nFilters=\nNonCertFilters=\n"});
  for (const Row& row : std::initializer_list<Row>{
           {"2/14 Queen Street Sampleton 5998 NZ", "2|14 Queen Street|Sampleton|5998"},
           {"B-14 Queen Street,Sampleton", "FLAT B|14 Queen Street|Sampleton"},
           {"14-B Queen Street,Sampleton", "14B Queen Street|Sampleton"},
           {"1234 Mill Road RD 1 Sampleton", "1234|Mill Road|RD 1|Sampleton"},
           {"112 Mill Rd,2 R.D.,Sampleton", "112 Mill Rd|RD 2|Sampleton"},
           {"Unit 2 Level 3 14 Queen Street,Sampleton", "Unit 2 Level 3|14 Queen Street|Sampleton"},
           {"Rose House Level 3 14 Queen Street,Sampleton",
            "Rose House|Level 3|14 Queen Street|Sampleton"},
           {"LEVEL 3,14 Queen Street,Sampleton", "LEVEL 3|14 Queen Street|Sampleton"}}) {
    EXPECT_EQ(Split(client, row.input), row.expected);
  }
  // Looks at the tokens of the last row, so the one with LEVEL 3 must stay at the end of the
  // table.
  EXPECT_TRUE(client.engine->request.tokens[0].determined.IsOnly(datafiles::kPremise));

  client.Search("B/14 Queen Street,Sampleton");
  EXPECT_TRUE(client.engine->request.slash_seen &&
              client.engine->request.tokens[0].flat_prefix_added);
  EXPECT_FALSE(client.engine->request.hyphen_seen);
}

// Dublin is taken off the place with a district such as 6W but stays when it stands alone. In the
// last row "co" ends a longer word and must not pass for the Co of a county.
TEST_F(Premises, OfIrelandLoseTheirCounty) {
  const TestClient client({.map = "IRL"});
  for (const Row& row : std::initializer_list<Row>{
           {"Hillview,Ballysample Co. Sample", "Hillview|Ballysample|Co Sample"},
           {"Hillview,Exampleford Dublin 6W", "Hillview|Exampleford|Dublin 6W"},
           {"Hillview,Exampleford Dublin", "Hillview|Exampleford Dublin"},
           {"Hillview,Tesco Corner", "Hillview|Tesco Corner"}}) {
    EXPECT_EQ(Split(client, row.input), row.expected);
  }
}

}  // namespace
}  // namespace search_client
