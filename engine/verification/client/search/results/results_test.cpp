// From the engine's matches to what the framework reads.
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/search/results/comparison.h"
#include "engine/verification/client/search/results/us_names.h"
#include "engine/verification/client/search/testing/test_client.h"
#include "engine/verification/client/support/messages.h"

namespace search_client {
namespace {

using framework::kVerificationEngine;
using testing::ElementsAre;

using Results = ClientTest;

// The tests send this with an empty text, and the expected lists then hold what was typed for that
// token. As it lacks kAfterMatch, MayBePlace does not hold the item back and it may go into the
// address lines.
constexpr uint16_t kWholeUnused = UnusedFlags::kOpen | UnusedFlags::kWholeToken;

// Lines count from 1 and each key ends with a line break, so callers can append further keys.
// {"W7,P11,S11", "W10,C11"} becomes AddressLineCount=2, AddressLine1=W7,P11,S11 and
// AddressLine2=W10,C11.
std::string LayoutOf(std::initializer_list<const char*> lines) {
  std::string keys = kernel::Format("AddressLineCount=%zu\n", lines.size());
  int number = 0;
  for (const char* line : lines) keys += kernel::Format("AddressLine%d=%s\n", ++number, line);
  return keys;
}

// The digit is the confidence handed to Answer, the letter follows from record and flags: a street
// alone gives Q instead of R, and kAmbiguous on top of kPartial turns P into N.
TEST_F(Results, HaveTheLetterOfTheirFlags) {
  const TestClient client;
  const struct {
    const char* record;
    uint32_t flags;
    const char* code;
  } rows[] = {{"", 0, "K5"},
              {kHighStreet, 0, "R5"},
              {"S11:High", 0, "Q5"},
              {kHighStreet, ResultFlags::kPartial, "P5"},
              {kHighStreet, ResultFlags::kPartial | ResultFlags::kPostcodeRemoved, "O5"},
              {kHighStreet, ResultFlags::kPartial | ResultFlags::kAmbiguous, "N5"},
              {"S11:High", ResultFlags::kAmbiguous, "M5"}};
  for (const auto& row : rows) {
    // Answer returns the engine's own match by reference, so flags set here reach the search that
    // follows.
    client.Answer(row.record, 5).result_flags = row.flags;
    EXPECT_EQ(client.Search("High"), row.code);
    EXPECT_EQ(client.Ask<UFEngineResult>().score, 50);
  }
}

TEST_F(Results, SayHowTheyRelateToTheInput) {
  const TestClient client;
  client.Answer(kHighStreet);
  // The first row is the output itself. The second has no postcode, so one is added; the third
  // ends in E instead of D, so it is corrected.
  const struct {
    const char* input;
    uint32_t flags;
    PostcodeAction postcode;
  } rows[] = {
      {"12 High Street,Anytown,AB1 2CD", MatchFlags::kInputWasRight, PostcodeAction::kKept},
      {"12  High Street", 0, PostcodeAction::kAdded},
      {"12 HIGH STREET,Anytown,AB1 2CE", MatchFlags::kOutputDiffers, PostcodeAction::kCorrected}};
  for (const auto& row : rows) {
    client.Search(row.input);
    EXPECT_EQ(client.Number(Information::kMatchFlags), row.flags) << row.input;
    EXPECT_EQ(client.Number(Information::kPostcodeAction), static_cast<uint32_t>(row.postcode));
  }
  // These read the result of the last row's search. The default confidence of 9 scores 100, while
  // 5 scores 50 in the test above.
  EXPECT_EQ(client.Ask<UFEngineResult>().text, "Match type 'R', confidence '9'");
  EXPECT_EQ(client.Ask<UFEngineResult>().score, 100);
}

TEST(PostcodeStatus, AllowsForTheGapOfPostcodesInTwoParts) {
  auto is_kept = [](DataSetKind kind, const char* found, const char* typed) {
    SLCMatch match;
    match.code = MatchCode::kFullWithPostcode;
    match.postcode = found;
    return SLCPostcodeStatus(kind, match, typed) == PostcodeAction::kKept;
  };
  // For Dutch and American postcodes it does not matter whether a blank, a hyphen or nothing parts
  // the halves, but both halves must be there: 12395 alone is not 12395-1021. In a British one a
  // missing blank already counts as a change.
  EXPECT_TRUE(is_kept(DataSetKind::kNld, "1234 AB", "1234AB"));
  EXPECT_FALSE(is_kept(DataSetKind::kNld, "1234 AB", "1234 AC"));
  EXPECT_TRUE(is_kept(DataSetKind::kUsa, "12395-1021", "12395 1021"));
  EXPECT_FALSE(is_kept(DataSetKind::kUsa, "12395-1021", "12395"));
  EXPECT_FALSE(is_kept(DataSetKind::kGbr, "AB1 2CD", "AB12CD"));
}

TEST_F(Results, CorrectOnlyThePostcodeWhenThatIsAsked) {
  const TestClient client({.settings = "CleaningAction=P"});
  client.Answer(kHighStreet);
  EXPECT_EQ(client.Search("12 high st,,anytown AB1 2CE"), "R9");
  // The lines are the typed ones, with lower case, "st" and the empty line between the two commas;
  // only 2CE has become 2CD.
  EXPECT_EQ(client.Lines(), "12 high st||anytown AB1 2CD");
}

TEST_F(Results, AreMadeAgainForAnotherLayout) {
  const TestClient client;
  client.Answer(kHighStreet);
  client.Search("12 High Street");
  // Seven columns cut "12 High Street" to "12 High", which sets kTruncated.
  const auto narrow = client.LoadLayout(LayoutOf({"W7,P11,S11", "W10,C11"}));
  client.Ask(UFEngineSetLayout{narrow.get()});
  EXPECT_EQ(client.Lines(), "12 High|AB1 2CD");
  EXPECT_NE(client.Number(Information::kMatchFlags) & MatchFlags::kTruncated, 0u);
  // A new layout formats the match already found, without another search. The flags are worked out
  // afresh too, so kTruncated is gone once the first layout is back.
  EXPECT_EQ(client.engine->searches, 1);
  client.Ask(UFEngineSetLayout{client.layout.get()});
  EXPECT_EQ(client.Number(Information::kMatchFlags), 0u);
}

TEST_F(Results, ListTheUnusedInput) {
  const TestClient client({.settings = "CapitaliseUnused=Yes"});
  protocol::Match& match = client.Answer(kHighStreet);
  // Tokens 0 and 1 stand in one part of the input and are joined by the blank typed between them.
  // The comma keeps token 2 apart, the consumed "high" is dropped, and a partly spent item is
  // listed but not joined.
  match.unused = {{0, kWholeUnused, 0, ""},
                  {1, kWholeUnused, 0, ""},
                  {2, UnusedFlags::kPartOfToken | UnusedFlags::kBeforeMatch, 0, "rear"},
                  {2, UnusedFlags::kConsumed, 0, "high"},
                  {3, UnusedFlags::kPartlySpent, 0, "spent"}};
  // The B belongs to token 2, like "rear". InsertUnused puts a new item before those of the same
  // token, so B comes first.
  match.letters = {{12, 'B', 0, 0, 2}};
  // Unused address text caps the confidence, hence R5 although the engine answered with 9.
  EXPECT_EQ(client.Search("Sales P.O. Box 7,rear 12B High Street,Anytown"), "R5");
  EXPECT_EQ(client.Unused(), "SALES P.O. BOX 7|B|REAR|SPENT");
  EXPECT_THAT(client.Ask<UFEngineResult>().unused_input[1].numbers, ElementsAre(2, 1, 0, 0, 1));
  EXPECT_THAT(client.Ask<UFEngineResult>().unused_input[2].numbers, ElementsAre(2, 1, 1, 0, 0));
}

TEST_F(Results, ListWhatHasJoinedTheAddressButHasNoLine) {
  const TestClient client;
  protocol::Match& match =
      client.Answer("P11:12; P21:Flat 3; S11:High^Street Rear Gate; C11:AB1 2CD");
  // The engine calls both consumed because they are in the record. They stay off the list only as
  // long as the lines show them.
  match.unused = {{0, UnusedFlags::kConsumed, 0, "Flat 3"},
                  {1, UnusedFlags::kConsumed, 0, "Rear Gate"}};
  EXPECT_EQ(client.Search("Flat 3,12 High Street Rear Gate"), "R9");
  EXPECT_EQ(client.Unused(), "");
  // No line takes P21, so "Flat 3" is not shown. Nineteen columns end after "Rear", and in a cut
  // address a text counts as shown only if all its words are there, so "Rear Gate" is listed
  // whole.
  const auto narrow = client.LoadLayout(LayoutOf({"W19,P11,S11", "W10,C11"}));
  client.Ask(UFEngineSetLayout{narrow.get()});
  EXPECT_EQ(client.Lines() + " + " + client.Unused(),
            "12 High Street Rear|AB1 2CD + Flat 3|Rear Gate");
  EXPECT_EQ(client.Number(Information::kConfidence), kDoubtfulConfidence);
}

TEST_F(Results, PlaceUnusedInputWhollyOrNotAtAll) {
  // A joined text needs 9 + 14 + 2 = 25 columns for "Rear Gate, 12 High Street", and must stay
  // below the width. W30 takes it; W20 does not, so the street moves down to "12 High Street,
  // Anytown", 23 columns. With W20 there as well the town is pushed on to W10, where it does not
  // fit beside the postcode, and the address stays untouched. An empty line is used first, by
  // moving the lines above it down, but not past a barcode or constant text.
  const struct {
    std::string layout;
    const char *settings, *lines;
  } rows[] = {
      {LayoutOf({"W30", "W30", "W30", "W30"}), "", "Rear Gate|12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"W30", "W30", "W30"}), "", "Rear Gate, 12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"W20", "W30", "W30"}), "", "Rear Gate|12 High Street, Anytown|AB1 2CD"},
      {LayoutOf({"W20", "W20", "W10"}), "", "12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"W20", "W30", "W30"}) + "TerminateLines=Yes\nLineTerminator={,}\n", "",
       "Rear Gate,|12 High Street, Anytown,|AB1 2CD"},
      {LayoutOf({"W30", "W30", "W30", "W30"}), "EnhancedShunt=No",
       "12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"W30,N11", "W30", "W30", "W30", "W30"}), "",
       "|Rear Gate|12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"GBRBAR.CustBar", "W30", "W30", "W30", "W30"}), "",
       "|Rear Gate|12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"W30", "W30", "W30", "W30", "GBRBAR.CustBar"}), "",
       "Rear Gate|12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"W30", "W30", "W30", "GBRBAR.CustBar"}), "",
       "Rear Gate, 12 High Street|Anytown|AB1 2CD"},
      {LayoutOf({"\"To you\"", "W30", "W30", "W30", "\"UK\""}), "",
       "To you|Rear Gate, 12 High Street|Anytown|AB1 2CD|UK"}};
  for (const auto& row : rows) {
    // Placement joins texts with the first character of this separator and a blank. Where a line
    // terminator is set, it is taken off a text that moves down, so no double comma arises.
    const TestClient client({.map = "GBN",
                             .settings = std::string("CleaningAction=E\n") + row.settings,
                             .layout = row.layout + "ElementSeparator={, }P11{, ^ }\n"});
    client.Answer(kHighStreet).unused = {{0, kWholeUnused, 0, ""}};
    client.Search("Rear Gate,12 High Street,Anytown");
    EXPECT_EQ(client.Lines(), row.lines);

    // What was placed is consumed and leaves the list; what did not fit must remain there, or the
    // caller would lose it.
    const bool placed = client.Lines().find("Rear") != std::string::npos;
    EXPECT_EQ(client.Unused(), placed ? "" : "Rear Gate");
    // Each placement here makes a text of the address give way, which is what kUnusedPlaced
    // reports. The masked flags vary with the rows and are not at issue.
    EXPECT_EQ(client.Number(Information::kMatchFlags) & ~MatchFlags::kOutputDiffers &
                  ~MatchFlags::kInputWasRight & ~MatchFlags::kUnusedText,
              placed ? MatchFlags::kUnusedPlaced : MatchFlags::kUnusedDidNotFit);
  }
}

TEST_F(Results, OfInteractiveSearchesHaveALevel) {
  const TestClient client({.engine = kVerificationEngine,
                           .settings = "[Override.PickList]\nVerMultiplePrompt=Choose one"});
  auto level = [&] { return client.Number(Information::kVerifyLevel); };
  auto prompt = [&] { return client.Ask<UFEnginePrompt>().lines.at(0); };
  EXPECT_EQ(prompt(), "Enter search");
  // Input without a letter or digit finds nothing.
  EXPECT_EQ(client.Search(" - "), "");

  client.Answer(kHighStreet);
  EXPECT_EQ(client.Search("High"), "R9");
  EXPECT_EQ(level(), 1u);
  client.Answer(kHighStreet, 5).word_score = 90;
  client.Search("High");
  EXPECT_EQ(level(), 2u);
  EXPECT_EQ(client.Ask<UFEngineResult>().score, 63);

  std::vector<protocol::Match>& matches = client.engine->result.matches;
  // The copy is needed because assign must not be given a reference to an element of the same
  // vector.
  matches.assign(3, protocol::Match(matches[0]));
  // A match with confidence 0 is left out, so three matches give the two results R5 and Q5.
  matches[0].confidence = 0;
  matches[2].data = datafiles::TestRecord("S11:High\\Main");
  // Names of one street are parted by a backslash and counted from 0, so the match was on "Main",
  // which yields kAliasMatch.
  LL2FindTag(matches[2].data, {datafiles::kStreet})->wMatchNum = 1;
  EXPECT_EQ(client.Search("High"), "R5Q5");
  EXPECT_EQ(level(), 5u);
  EXPECT_EQ(prompt(), "Choose one");
  EXPECT_EQ(client.Ask(UFEngineResult{0}).flags, framework::entry::kBottom);
  EXPECT_EQ(client.Ask(UFEngineResult{1}).flags,
            framework::entry::kBottom | framework::entry::kAliasMatch);

  // The matches are still there, but the search now ends in an error, without results and back at
  // the first prompt.
  client.engine->result.maximum_reached = true;
  EXPECT_EQ(client.Search("High", support::kTooManyMatches), "");
  EXPECT_EQ(prompt(), "Enter search");
}

TEST_F(Results, CarrySuppressionAndForwarding) {
  const TestClient client({.map = "GBS",
                           .settings = "Suppression=GBRMPS,2\n+GBRMOR,1",
                           .layout = LayoutOf({"W30", "W30", "W30", "W30"})});
  protocol::ResultMessage& result = client.engine->result;
  client.Answer(kHighStreet);
  result.suppression.resize(2);
  for (uint16_t set = 0; set < 2; ++set) {
    result.suppression[set].rules = {1};
    result.suppression[set].passed = 1;
    // The number behind the comma of an item comes from here, not from the settings: GBRMOR is set
    // up with 1 and reported with 3.
    result.suppression[set].value = set + 2;
    UFAddElement(result.suppression[set].addenza, {datafiles::kFinding, uint16_t(set + 3), 0},
                 "Set");
  }
  result.redirected = true;
  result.forwarding_address = datafiles::TestRecord("P11:10; S11:Low^Road; L21:Samplebury");
  client.Search("12 High Street");

  std::vector<std::string> items;
  for (const UFMatchInformation& entry : client.Ask<UFEngineResult>().match_information) {
    // The type must be checked first, as std::get throws if the variant holds something other than
    // a string.
    if (entry.type == Information::kSuppressionItem)
      items.push_back(std::get<std::string>(entry.value));
  }
  EXPECT_THAT(items, ElementsAre("GBRMPS,2", "GBRMOR,3"));
  const LL2Object* findings = client.Ask<UFEngineResult>().data->FindObject(datafiles::kFinding);
  ASSERT_EQ(findings->levels.size(), 1u);
  EXPECT_EQ(findings->levels[0].number, 3);
  EXPECT_EQ(client.Lines(true), "10 Low Road|Samplebury");

  result.foreign = true;
  // UFAddElement adds to what is there, so the British address has to go first. A foreign address
  // arrives as finished lines, numbered from 0.
  result.forwarding_address = {};
  UFAddElement(result.forwarding_address, {datafiles::kFinding, 0, 0}, "1 Harbour Way");
  UFAddElement(result.forwarding_address, {datafiles::kFinding, 1, 0}, "Overseas");
  client.Search("12 High Street");
  EXPECT_EQ(client.Lines(true), "1 Harbour Way|Overseas");
  EXPECT_EQ(client.Lines(), "12 High Street|Anytown|AB1 2CD");
}

TEST_F(Results, OfFranceAreReliableOnlyAsTyped) {
  using Flags = ElementFlags::Frx;
  const TestClient client({.map = "FRX", .layout = LayoutOf({"W30,S11", "W30,C11,L21"})});
  // Case, accents, spacing and commas do not count as changes, but a missing postcode and town do.
  // In the last row all was typed as found, yet without a street the first line is blank.
  const struct {
    const char *record, *input;
    uint32_t flags;
  } rows[] = {
      {"S11:Rue Haute; C11:96100; L21:Ville", "rue  h\xE2ute , 96100 ville", Flags::kReliable},
      {"S11:Rue Haute; C11:96100; L21:Ville", "rue haute", Flags::kReliableChanged},
      {"C11:96100; L21:Ville", "96100 Ville", Flags::kUnreliable}};
  for (const auto& row : rows) {
    client.Answer(row.record).element_flags = Flags::kReliable;
    client.Search(row.input);
    EXPECT_EQ(client.Number(Information::kElementFlags), row.flags) << row.input << client.Lines();
  }
}

TEST_F(Results, OfFranceNeedAFirstLineUnlessTheSettingsSayOtherwise) {
  using Flags = ElementFlags::Frx;
  const std::string blank_first = LayoutOf({"W30,O11", "W30,S11", "W30,C11,L21"});
  for (const auto& [settings, flags] :
       {std::pair("", Flags::kUnreliable),
        std::pair("DowngradeBlankLine1=No", Flags::kReliableChanged)}) {
    // No record here fills O11, so the first line stays blank. The setting spares the result from
    // kUnreliable, but does not make it kReliable.
    const TestClient other({.map = "FRX", .settings = settings, .layout = blank_first});
    other.Answer("S11:Rue Haute; C11:96100; L21:Ville").element_flags = Flags::kReliable;
    other.Search("rue haute, 96100 ville");
    EXPECT_EQ(other.Number(Information::kElementFlags), flags) << settings;
  }
}

TEST_F(Results, OfCertifiedAmericaGetTheirNames) {
  const TestClient client({.map = "USA",
                           .engine = kVerificationEngine,
                           .settings = "USACertification=Yes",
                           .layout = LayoutOf({"W30,S11", "W30,L21", "W30,L12"})});
  // The place and state come as codes, and the lines show their names: 61 in NY is Sample, and
  // "ny" is New York.
  client.Answer("S11:MCDONALD^AVE; L21:61^NY; L12:ny");
  client.Search("Mcdonald Ave");
  EXPECT_EQ(client.Lines(), "McDonald Ave|Sample|New York");
}

TEST(UsNames, GetMixedCase) {
  settings::ClientRecord record;
  record.usCapitals = {{"OF"}, {"PO*"}, {"de*"}, {"Mc*"}, {"ST"}};
  // This holds for the street only: NE stays in capitals there and becomes "Ne" in a place.
  record.dependantCaps = {{{datafiles::kStreet, 0, 0}, "NE"}};
  auto mixed = [&](const char* language, const char* text, uint16_t object = datafiles::kStreet) {
    return SLCUSCaseProcessing(record, language, text, {object, 0, 0});
  };
  // A small word keeps its capital as the first or last word.
  EXPECT_EQ(mixed("001", "OF ISLE OF PALMS OF"), "Of Isle of Palms Of");
  // ST is in the list and ND is not, so 21ST becomes 21st while 22ND stays.
  EXPECT_EQ(mixed("001", "POBOX DELTA 21ST 22ND A1B ABC1 NE"), "POBOX delta 21st 22ND A1B Abc1 NE");
  EXPECT_EQ(mixed("001", "NE", datafiles::kPlace), "Ne");
  // The backquote becomes an apostrophe and the comma at the end is dropped.
  EXPECT_EQ(mixed("044", "Y CO-OP AB 1 AND 2 TY`R,"), "Y Co-op AB 1 and 2 Ty'r");
}

}  // namespace
}  // namespace search_client
