/*
 * Runs the typedown client against sample data of several countries and checks its lists, flags,
 * prompts, statuses and notifications. Most tests open a map, type a place, step into it and type
 * again, so each expectation depends on the calls before it. Tables of cases cover the many ways
 * in which people write places, streets and numbers. Other tests follow the levels in and out,
 * change options midway, carry a state to a second connection and cancel a search. The helper td_
 * gives the list as one string with "|" between entries, and logs notifications in calls.
 */
#include "engine/typing/typedown/client.h"

#include <gmock/gmock.h>

#include "engine/transport/testing/test_port.h"
#include "engine/typing/typedown/testing/test_typedown.h"
#include "engine/typing/typedown/typedown_wire.h"
#include "kernel/error.h"
#include "kernel/program/language.h"
#include "kernel/testing/test_kernel.h"

namespace typedown {
namespace {

using namespace framework;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

constexpr char kShowAll[] = "Continue typing (or select to show all matches)";

class TypedownClient : public testing::Test {
 protected:
  // The place is entered through the first entry of its list, so the text must put the wanted
  // place first.
  void Enter(const char* map, const char* place) {
    td_.Open(map);
    td_.Type(place);
    td_.StepIn();
  }
  void SetOptions(uint32_t threshold, uint32_t mode = kCombinedMode) {
    UFEngineOptions options{.dwThreshold = threshold, .dwTDMode = mode};
    EXPECT_EQ(0, td_.Ask(UFEngineSetOptions{options}));
  }
  // An empty string means that the client gave no prompt line, as it does before a search has
  // begun.
  std::string Prompt() {
    UFEnginePrompt prompt;
    EXPECT_EQ(0, td_.Ask(prompt));
    return prompt.lines.empty() ? "" : kernel::ToUtf8(prompt.lines.front());
  }

  TestKernel kernel_;
  TestTypedown td_;
};

// The same walk serves a local client and one over TCP, so the two must agree in every list, flag
// and element checked here.
void GoThroughAnytown(TestTypedown& td) {
  td.Open("GBR");
  EXPECT_EQ("AB1 2CD, Anytown, Sampleshire", td.Type("ab1 2cd"));
  EXPECT_EQ("Anytown", td.Type("anyt"));
  // A list of places is not for collecting; the list of streets after the step is.
  EXPECT_FALSE(td.Count().collect);
  EXPECT_THAT(td.StepIn(), testing::AllOf(StartsWith("Chapel Row|"), EndsWith("|<PO Box>")));
  EXPECT_TRUE(td.Count().collect);
  EXPECT_FALSE(td.Count().more_at_server) << "the list is whole";

  td.Type("12 hi");
  EXPECT_EQ(1u, td.Count().held);
  EXPECT_EQ("12 High Street AB1 2CD", td.Elements(0, "P11 S11 C11"));
  EXPECT_EQ(kIsStreet | kFoundByScan | entry::kBottom, td.Entry(0).flags);
  EXPECT_EQ("Sample Bakery", td.Type("sample b"));
  EXPECT_EQ(kIsOrganisation | entry::kBottom, td.Entry(0).flags);
  EXPECT_EQ("40", td.Elements(0, "P11"));
  td.Type("po box 77");
  EXPECT_EQ(1u, td.Count().held);
  EXPECT_THAT(td.Entry(0).positions, ElementsAre(44));
  // Three texts were typed since the step in, yet one step out reaches the place again, because
  // typing replaces the top level and adds none.
  EXPECT_EQ("Anytown", td.StepOut());
}

TEST_F(TypedownClient, LeadsFromATownToHousesFirmsAndBoxes) { GoThroughAnytown(td_); }

TEST_F(TypedownClient, DoesTheSameOverTcp) {
  // The port is declared before the client, so it is destroyed after it and outlives the
  // connection.
  const TestPort port;
  TestTypedown remote(port.Address());
  GoThroughAnytown(remote);
}

TEST_F(TypedownClient, ShowsPlacesUnderTheNamesThatWereTyped) {
  td_.Open("GBR");
  EXPECT_EQ("Sample Green", td_.Type("sample gr"));
  EXPECT_EQ(1u, td_.Count().found);
  // The entry is named in the form that fits the text: with the space it is "Sample Green",
  // without it "Samplegreen".
  EXPECT_EQ("Samplegreen", td_.Type("samplegr"));
  EXPECT_EQ("<Addresses with no street>|Ford Road|Green Lane", td_.StepIn());
  td_.StepOut();

  EXPECT_EQ("AB2 9NP, Samplebury, Sampleshire", td_.Type("ab2 9"));
  // kNothingBelow is masked out, so this compares just the flags for how the entry was matched.
  EXPECT_EQ(entry::kAliasMatch | entry::kPostcodeRecode, td_.Entry(0).flags & ~kNothingBelow);
  EXPECT_EQ("Newtown", td_.Type("newt"));
  EXPECT_EQ(entry::kAliasMatch, td_.Entry(0).flags);
  td_.StepIn();
  // The alias that was typed survives the step: the place element in the data of its streets still
  // has match number 1.
  EXPECT_EQ(1, LL2FindTag(*td_.Entry(0).data, {datafiles::kPlace, 1, 0})->wMatchNum);

  td_.Open("IRL");
  EXPECT_THAT(td_.Type("d6w"), testing::MatchesRegex("D6W Z1C1, .*[|]Dublin 6W"));
  td_.Open("DEU");
  EXPECT_EQ("Köln-Muster", td_.Type("ko"));
  // The umlaut is found both by the plain vowel, as in "ko", and by its two-letter spelling, as in
  // "koeln".
  EXPECT_EQ("Köln-Muster", td_.Type("koeln"));
  td_.StepIn();
  EXPECT_EQ("Hauptstraße", td_.Type("hauptstrasse"));
  Enter("FRX", "96210");
  EXPECT_EQ("Rue de l'Église", td_.Type("eglise"));
  td_.Open("AUS");
  EXPECT_EQ("Sampleton|Sampleton West", td_.Type("sampleton"));
  // One entry can stand for two positions, so the two High Streets listed after the step need not
  // lie in the same place.
  EXPECT_EQ(2u, td_.Entry(0).positions.size());
  td_.StepIn();
  EXPECT_EQ("High Street|High Street|High Street News", td_.Type("hi"));
  EXPECT_THAT(td_.Count().matched_elements, ElementsAre(DDFElementCode{datafiles::kPlace, 1, 0}));
}

TEST_F(TypedownClient, FindsPlacesAsPeopleWriteThem) {
  const struct {
    const char *map, *text, *list;
  } cases[] = {
      {"GBR", "anytown ab1 2cd", "AB1 2CD, Anytown, Sampleshire"},
      {"GBR", "AB1 2CD, Anytown", "AB1 2CD, Anytown, Sampleshire"},
      {"GBR", "anytown sampleshire", "Anytown"},
      {"GBR", "anytown ab2 9np", "No matches"},
      {"USA", "anytown ny 12395", "12395, Anytown, Sample, NY"},
      {"WLS", "saint ex", "St Example"},
      {"LUX", "L-9991 Modelange", "9991, Modelange"},
      {"CAN", "st exemple", "Saint-Exemple"},
      {"NZL", "mt sample", "Mount Sample"},
  };
  // Opening the map anew for each case keeps an earlier text or list from deciding the next
  // result.
  for (const auto& one : cases) {
    td_.Open(one.map);
    EXPECT_EQ(one.list, td_.Type(one.text)) << one.text;
  }
}

TEST_F(TypedownClient, FindsStreetsAsPeopleWriteThem) {
  const struct {
    const char *map, *place, *text, *list;
  } cases[] = {
      {"GBR", "anytown", "station rd", "Station Road"},
      {"GBR", "anytown", "chapel row, anytown", "Chapel Row"},
      {"GBR", "anytown", "chapel row, samplebury", "No matches"},
      // As addresses are printed, with all that says where the place lies.
      {"GBR", "anytown", "High Street, Anytown, AB1 2CD", "High Street"},
      {"GBR", "anytown", "high street anytown ab1 2cd", "High Street"},
      {"AUS", "sampleton", "Collins Parade, Sampleton VIC 3998", "Collins Parade"},
      {"USA", "anytown", "Elm St, Anytown NY 12395-1501", "Elm St"},
      {"DEU", "musterstadt", "bahnhofstr, 05999 Musterstadt", "Bahnhofstraße"},
      {"USA", "anytown", "main stre", "Main St|N Main St|S Main St"},
      {"USA", "anytown", "north main street", "N Main St"},
      {"CAN", "saint-exemple", "5e avenue", "Avenue 5e"},
      {"LUX", "modelange", "rue eglise", "Rue de l'Église"},
      {"ESP", "villaejemplo", "plaza esp", "Plaza de España"},
  };
  for (const auto& one : cases) {
    // Each case enters its place afresh, so the text is searched among streets and not among
    // places.
    Enter(one.map, one.place);
    EXPECT_EQ(one.list, td_.Type(one.text)) << one.text;
  }
}

TEST_F(TypedownClient, FindsNumbersOrAsksForMore) {
  const struct {
    const char *map, *place, *text;
    const char* found;  // premise, box, street and firm of each entry
    KXStatus status = 0;
  } cases[] = {
      {"GBR", "anytown", "12 s", "12 Station Road;12A Station Road;"},
      {"GBR", "anytown", "1 hi", "1 High Street;1 Hill Lane;"},
      {"GBR", "anytown", "8 1/2 chapel", "", kNoMatches},
      {"GBR", "anytown", "9 1/2 chapel", "9 1/2 Chapel Row;"},
      {"GBR", "anytown", "99 high", "", kNoMatches},
      {"GBR", "anytown", "12", "", kTypeTooMany},
      {"GBR", "anytown", "xyz", "", kTypeTooMany},
      {"GBR", "anytown", "p.o. b", "", kTypeTooMany},
      {"GBR", "anytown", "pob78", "78;"},
      {"GBR", "anytown", "box 7", "", kContinueTyping},
      {"FRX", "villexemple", "bp 77", "77;"},
      {"GBR", "anytown", "anytown t",
       "44 High Street Anytown Town Council;44 High Street Anytown Town Council;"},
      {"GBN", "anytown", "12 high", "12 High Street;"},
      {"USA", "12396", "RR 1 Box 7", "Box 7 RR 1;"},
      {"USA", "12396", "rr 2 box 16", "Box 16 RR 2;"},
      {"USA", "12396", "RR1 Box7", "Box 7 RR 1;"},
      {"USA", "12396", "RR 1 B", "", kTypeTooMany},
      {"USA", "12395", "530 5th", "530 5th Ave E;"},
      {"USA", "12395", "104 main", "104 Main St;104 N Main St;104 S Main St;"},
      {"USA", "12395", "po box 100", "100 Sample Seed Company;"},
      {"USA", "12395", "po box 99", "", kNoMatches},
      {"USA", "12395", "po", "", kTypeTooMany},
      {"LPG", "anytown", "12 a, high", "12 A High Street;"},
      {"DNK", "1099", "havnegade 17 b", "17B Havnegade;"},
      {"DNK", "1099", "havnegade 7, 1. sal th", "7 1 th Havnegade;"},
      {"GBR", "anytown", "2 rose house, high street", "25 Flat 2 High Street;"},
      {"GBR", "anytown", "sample bakery, 40 high street", "40 High Street Sample Bakery;"},
      {"NZL", "sampleton", "1 beach road, example bay", "1 Beach Road;"},
      {"AUS", "sampleton", "1 High Street, Sampleton VIC 3998", "1 High Street;"},
      {"CAN", "saint-exemple", "case postale 7", "7;"},
      {"DEU", "musterstadt", "beispielhausen, dorfstr 1", "1 Dorfstraße;"},
      // A short form is the long one also with something behind it.
      {"AUS", "sampleton", "wattle ct lot 9", "18 Wattle Court;"},
      {"AUS", "sampleton", "3 station rd s", "3 Station Road South;"},
      {"NZL", "sampleton", "queen st east 5", "5 Queen Street East;"},
      {"DEU", "musterstadt", "05998 dorfstr 3", "3 Dorfstraße;"},
      {"LUX", "modelange", "12 avenue de la gare, L-99", "12 Avenue de la Gare;"},
      // Without a street.
      {"GBR", "anytown", "flat 2, rose house", "25 Flat 2 High Street;"},
      {"GBR", "anytown", "rose house", "25 High Street;"},
      {"FRX", "villexemple", "1 le petit modele", "1;"},
      // Units, which people write before the house or behind the street.
      {"NZL", "sampleton", "3/14 queen", "14 Unit 3 Queen Street;"},
      {"NZL", "sampleton", "unit 3, 14 queen", "14 Unit 3 Queen Street;"},
      {"NZL", "sampleton", "3, 14 queen", "14 Unit 3 Queen Street;"},
      {"NZL", "sampleton", "99, 14 queen", "", kNoMatches},
      {"GBR", "anytown", "flat 3", "", kTypeTooMany},
      {"CAN", "sampleville", "3-400 king", "400 Unit 3 King St W;"},
      {"GBR", "anytown", "25/2 high street", "25 Flat 2 High Street;"},
      {"USA", "anytown", "200 main st apt 2", "200 Apt 2 Main St;"},
      {"USA", "anytown", "200 main street #2", "200 Apt 2 Main St;"},
      {"USA", "anytown", "#2, main st anytown", "200 Apt 2 Main St;"},
      {"USA", "anytown", "200 main st apt", "", kTypeTooMany},
      {"USA", "anytown", "200 main st apt 99", "", kNoMatches},
      {"USA", "anytown", "200 main st apt 4b", "", kNoMatches},
      {"USA", "anytown", "200 main st 4b", "", kNoMatches},
      {"NZL", "sampleton", "3b/14 queen", "", kNoMatches},
      {"ESP", "villaejemplo", "calle mayor 2 a", "2 2º A Calle Mayor;"},
      {"CAN", "sample bay", "3/15 a chu", "15A Apt 3 Church St;"},
      {"USA", "san ejemplo", "6 calle 1 urb villa p", "6 Calle 1;"},
      // A word that may be an ordinal is no reason for the neighbour's house.
      {"FRX", "villexemple", "3e rue de l'eglise", "", kNoMatches},
      {"CAN", "saint-exemple", "500 5e av", "500 Avenue 5e;"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.text);
    Enter(one.map, one.place);
    td_.Type(one.text);
    std::string found;
    // The client's own entries, for boxes or for information, have no data and end the loop. A
    // search that lists nothing therefore gives an empty string, whatever the client has added.
    for (uint32_t i = 0; i < td_.Count().held && td_.Entry(i).data != nullptr; ++i) {
      // The American cases are read by other element codes than the rest; USA is the one map in
      // the table that begins with U.
      found +=
          td_.Elements(i, one.map[0] == 'U' ? "P1 P2 B1 S1 O1" : "P11 P2 P3 B1 S11 S2 O11") + ";";
    }
    EXPECT_EQ(one.found, found);
    // The status tells apart the cases with an empty list: "99 high" matches nothing, "12" matches
    // too much and "box 7" waits for more text.
    EXPECT_EQ(one.status, td_.Count().status);
  }
}

TEST_F(TypedownClient, FindsZipPlusFourCodes) {
  td_.Open("USA");
  EXPECT_THAT(td_.Type("12395-1003"), StartsWith("12395-1003, Anytown"));
  // A full code already names addresses, so this first-stage list can be collected without a step.
  EXPECT_TRUE(td_.Count().collect);
  EXPECT_EQ("104 Main St", td_.Elements(0, "P11 S11"));
  EXPECT_EQ("1003", td_.Entry(0).short_text);
  // The hyphen may be left out: the first five digits are taken as the ZIP code and "12nd" as what
  // follows.
  EXPECT_THAT(td_.Type("1239612nd"), StartsWith("12396-12ND"));
  EXPECT_THAT(td_.Type("12393-"), StartsWith("12393-4001 ... 4016, New Sample"));
  // The entry on top is a run of codes, 4001 to 4016, and a run cannot be stepped into.
  EXPECT_EQ(kEngineCannotStepIn, td_.Ask(UFEngineStepIn{}));
  EXPECT_EQ("No matches", td_.Type("12395-9999"));
}

TEST_F(TypedownClient, StepsThroughTheEntryForPoBoxes) {
  Enter("USA", "12395");
  const std::string streets = td_.List();
  // The entry for boxes comes last, and held counts the client's own entries, so held - 1 is its
  // index.
  td_.StepIn(static_cast<int32_t>(td_.Count().held - 1));
  EXPECT_EQ("Enter a PO box number", Prompt());
  EXPECT_EQ(2u, td_.Count().found) << "a run, and a box with its holder";
  EXPECT_TRUE(td_.steps.levels.back().in_po_boxes);
  td_.Type("7");
  EXPECT_EQ("7 0007", td_.Elements(0, "B11 C21"));

  // The list must be the same as before, including the entry for boxes that is made anew on the
  // way back.
  EXPECT_EQ(streets, td_.StepOut());
  EXPECT_EQ("Enter a street, organisation or PO box", Prompt());
  td_.StepOut();
  // The first list has no step of its own, so none is left here and a further step out is refused.
  EXPECT_TRUE(td_.steps.levels.empty());
  EXPECT_EQ(kCannotStepOut, td_.Ask(UFEngineStepOut{}));

  Enter("GBR", "anytown");
  // The boxes can also be reached by naming the mode, without choosing their entry in the list.
  EXPECT_EQ(0, td_.Ask(UFEngineStepInWithMode{kPoBoxMode, UFStepLevel::Position::kPoBox}));
  td_.Type("77");
  EXPECT_EQ("Sample Post Shop", td_.Elements(0, "O11"));
}

TEST_F(TypedownClient, ShowsAllAndStillFindsThePlaceAfterwards) {
  td_.Open("GBR");
  SetOptions(5);
  EXPECT_EQ(kShowAll, td_.Type("ab"));
  EXPECT_EQ(kTypeOrShowAll, td_.Count().status);
  EXPECT_THAT(td_.StepIn(), StartsWith("AB1 2CD"));
  // "ab1" continues the text for which all was shown and keeps the large threshold. The plain "a"
  // on the next line does not, so it gets the offer again.
  EXPECT_THAT(td_.Type("ab1"), HasSubstr("AB1 9AA"));
  EXPECT_EQ(kShowAll, td_.Type("a"));
  EXPECT_EQ(kShowAll, td_.StepOut());

  // While all are shown the server's list changes; a step after the step out needs the old one.
  ASSERT_EQ(0, td_.Ask(UFEngineSetThreshold{1}));
  EXPECT_THAT(td_.Type("samples"), StartsWith("Samples|Continue typing for more"));
  td_.StepIn(1);
  td_.Type("glen");
  td_.StepOut();
  // Entry 0 must be the one of the list now on show. The search for "glen" has given the server
  // other places meanwhile, so the client has to repeat the older search first.
  td_.StepIn();
  EXPECT_EQ("Chapel Row", td_.Type("chapel"));
  td_.StepOut();
  td_.StepIn(1);
  // The larger list begins with Samplebury, so a client that used the server's latest list would
  // step into the wrong place below.
  ASSERT_EQ(0, td_.Ask(UFEngineRefine{"sample", true}));
  EXPECT_THAT(td_.List(), StartsWith("Samplebury|"));
  td_.StepOut();
  td_.StepIn();
  EXPECT_EQ("Chapel Row", td_.Type("chapel")) << "a street of Anytown, not of Samplebury";
}

TEST_F(TypedownClient, SaysWhenOnlyOrganisationsAreLeftOut) {
  td_.Open("GBR");
  SetOptions(8);
  td_.Type("anytown");
  // No informational entry follows the one for boxes, because a second-stage list with matches
  // leaves informing to the framework.
  EXPECT_THAT(td_.StepIn(), EndsWith("Station Road|<PO Box>"));
  EXPECT_EQ(kTypeOrShowAllForOrganisations, td_.Count().status);
  // All matches can be asked for directly even though the list has no entry that offers them.
  EXPECT_THAT(td_.StepIn(UFEngineStepIn::kShowAll), HasSubstr("Sample Bakery"));
  EXPECT_EQ(UFStepLevel::Position::kContinuation, td_.steps.levels.back().position);
  // held is one past the last index, the smallest that is out of range.
  EXPECT_EQ(kItemOutOfRange,
            td_.Ask(UFEngineStepIn{.index = static_cast<int32_t>(td_.Count().held)}));
}

TEST_F(TypedownClient, HandsOverWhereItHasNothingToList) {
  Enter("GBR", "glen example");
  EXPECT_EQ("<Addresses with no street>", td_.List());
  // The client has no list below this entry, so it hands over. That is a status of its own and not
  // a failure, and it is logged in calls as one notification.
  EXPECT_EQ(kFrameworkHandles, td_.Ask(UFEngineStepIn{}));
  EXPECT_EQ(" 16", td_.calls);
  EXPECT_THAT(td_.Entry(0).positions, ElementsAre(4));
  UFEngineFinalAddress place;
  ASSERT_EQ(0, td_.Ask(place));
  EXPECT_EQ("Glen Example", datafiles::ElementName(*place.data, {datafiles::kPlace, 1}));
  EXPECT_EQ("<Addresses with no street>", td_.StepOut());
  // Leaving the framework's level keeps the typedown step of the place, because two levels go with
  // one step.
  EXPECT_EQ(1u, td_.steps.levels.size());
}

TEST_F(TypedownClient, KeepsItsOptionsWithinWhatTheDataAllow) {
  td_.Open("IRL");
  UFEngineOptions options{.dwThreshold = 2, .dwTDMode = kPoBoxMode};
  EXPECT_EQ(kWrongOption, td_.Ask(UFEngineSetOptions{options}));
  // The refused request still comes back corrected: the threshold is raised from 2 to 5, the mode
  // is the one in force and the allowed modes are filled in.
  EXPECT_EQ((UFEngineOptions{.dwThreshold = 5, .allowed_modes = 0x1B}), options);
  EXPECT_EQ(0, td_.Ask(UFEngineSetOption{kThresholdOption, 2}));
  EXPECT_EQ(kWrongOption, td_.Ask(UFEngineSetOption{2, 0}));
  // The refused mode sends one notification, the threshold option sends its value and then a
  // notification, and the unknown option sends nothing.
  EXPECT_EQ(" 32 TCH2 32", std::exchange(td_.calls, ""));

  td_.Open("GBR");
  td_.Type("sample");
  td_.StepIn(1);
  SetOptions(25, kOrganisationMode);
  // The framework is told which place to enter again, here entry 1, before the notice that options
  // have changed.
  EXPECT_EQ(" RLQ1 32", td_.calls);
  td_.StepOut();
  // Entry 1 has no organisations and entry 0 has one, so the new mode outlasts the step out and
  // applies to both.
  EXPECT_EQ("No matches", td_.StepIn(1));
  td_.StepOut();
  EXPECT_EQ("The Red Lion", td_.StepIn(0));

  ASSERT_EQ(0, KXSetLanguage(dialling::kFrench));
  UFEngineOptionList list;
  ASSERT_EQ(0, td_.Ask(list));
  EXPECT_EQ("Rue uniquement", list.descriptors.at(1).texts.at(3));
  // Ending the search also takes the prompt away.
  ASSERT_EQ(0, td_.Ask(UFEngineEndSearch{}));
  EXPECT_EQ("", Prompt());
}

TEST_F(TypedownClient, ComesBackToAPlaceOnAnotherConnection) {
  // The bytes are copied out of the entry, because td_ is opened and typed into again for the next
  // state.
  auto state_of = [&](const char* map, const char* text) {
    td_.Open(map, kWantsStates | search_flag::kInformationEntries);
    // The low threshold makes "ab" too much to list, so entry 0 is the offer to show all and its
    // state is the one taken.
    SetOptions(5);
    td_.Type(text);
    return std::vector(td_.Entry(0).state.begin(), td_.Entry(0).state.end());
  };
  const TestPort port;
  TestTypedown other(port.Address());
  other.Open("GBN", kWantsStates);
  const std::vector<uint8_t> town = state_of("GBN", "newt");
  ASSERT_EQ(0, other.Ask(UFEngineRestore{town}));
  // This is the index that stands for the restored place.
  other.StepIn(-2);
  EXPECT_EQ("High Street|Hill Lane", other.Type("hi"));
  // The town was found as "newt", and that alias must still be marked after the state has crossed
  // to another connection.
  EXPECT_EQ(1, LL2FindTag(*other.Entry(0).data, {datafiles::kPlace, 1, 0})->wMatchNum);
  UFEngineInfoState all{"hi", UFEngineInfoState::kShowAll};
  ASSERT_EQ(0, other.Ask(all));
  // A state of text alone is a flag byte of 1, then the text, ended by a zero.
  EXPECT_THAT(std::span(all.state).first(4), ElementsAre(1, 'h', 'i', 0));
  EXPECT_EQ(0, other.Ask(UFEngineRestore{all.state}));

  ASSERT_EQ(0, other.Ask(UFEngineRestore{state_of("GBN", "ab")}));
  EXPECT_THAT(other.List(), StartsWith("AB1 2CD"));
  // Cut to 12 bytes, the state is refused, and the list from the restore before it must still be
  // there.
  EXPECT_EQ(transport::kMalformedMessage, other.Ask(UFEngineRestore{std::span(town).first(12)}));
  EXPECT_THAT(other.List(), StartsWith("AB1 2CD"));

  other.Open("USA");
  ASSERT_EQ(0, other.Ask(UFEngineRestore{state_of("USA", "12395-1003")}));
  EXPECT_EQ("1003", other.Entry(0).short_text);
}

TEST(TypedownProgress, ACancelledSearchHasAnEmptyListAndCanBeRepeated) {
  const TestKernel kernel;
  // With an interval of zero the search has an early chance to ask whether it should stop.
  TestTypedown td("KXLOCAL:", ZEL_SAMPLE_DATA, std::chrono::milliseconds(0));
  td.Open("GBR");
  td.cancels = true;
  EXPECT_EQ(kCancelled, td.Ask(UFEngineRefine{"any"}));
  EXPECT_EQ(1, KXStatusLevel(kCancelled));
  EXPECT_EQ(kSearchCancelled, td.Count().status);
  EXPECT_EQ("Search cancelled", td.List());
  td.cancels = false;
  // The text is the same as in the cancelled request, yet it is searched again, because a
  // cancelled level does not count as known.
  EXPECT_EQ("Anytown", td.Type("any"));

  td.calls.clear();
  td.Type("any");
  EXPECT_EQ("", td.calls) << "the same text is not sent again";
  td.cancels = true;
  EXPECT_EQ(kCancelled, td.Ask(UFEngineStepIn{}));
  EXPECT_EQ(kSearchCancelled, td.Count().status);
  // The cancelled step did add a level, so one step out is needed to come back to the town.
  EXPECT_EQ("Anytown", td.StepOut());
}

}  // namespace
}  // namespace typedown
