// The real engines behind the framework's door: how searches pass between the two.
#include <random>

#include "engine/catalogue/everything.h"
#include "engine/framework/testing/test_search.h"
#include "engine/typing/typedown/client.h"

namespace framework {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;
using testing::StartsWith;
using testing::UnorderedElementsAre;

// Opens a typedown search over the whole catalogue before the body of a test runs, so a test may
// call Refine or StepIn at once.
class TypedownSearch : public testing::Test, public TestSearch {
 protected:
  TypedownSearch()
      : TestSearch({.engine = kTypedownEngine, .catalogue = &catalogue::Everything()}) {
    Search("");
  }
  // Expects to stand at the top level, where "anyt" must leave a single entry. Returns the list
  // below the town, which the callers keep to compare with after they step back out.
  Lines EnterAnytown() {
    EXPECT_THAT(Refine("anyt"), ElementsAre("Anytown >"));
    return StepIn("Anytown");
  }
};

TEST_F(TypedownSearch, PassesToTheFrameworkAndBack) {
  const Lines streets = EnterAnytown();
  // kSteppedFrom stands in place of an entry and yields the text of the one that was stepped into
  // to reach this list, here the town.
  EXPECT_EQ(Ask(UFResultText{instance, kSteppedFrom}).text, "Anytown");
  const Lines refined = Refine("high");
  EXPECT_EQ(refined.at(0), "High Street >");
  EXPECT_THAT(StepIn("High Street"), SizeIs(7));
  Refine("12");
  EXPECT_EQ(Address(), "12 High Street|Anytown|AB1 2CD");

  // Stepping out restores the list as "high" had narrowed it, not the full list of the town. Only
  // the empty text on the next line brings all the streets back.
  EXPECT_EQ(StepOut(), refined);
  EXPECT_EQ(Refine(""), streets);
  // The closing # forces the text to be accepted as typed. It is not part of the address, and the
  // result has no postcode, unlike the house that is found below.
  Refine("New Road#");
  EXPECT_EQ(Address(), "New Road|Anytown");
  Refine("12");
  // Refine takes the whole text, so this replaces "12" and does not add to it. A number with the
  // start of a street reaches the house from the town's list, without a step into the street.
  Refine("12 high");
  EXPECT_EQ(Address(), "12 High Street|Anytown|AB1 2CD");
  EXPECT_EQ(Refine(""), streets);
  EXPECT_THAT(StepOut(), ElementsAre("Anytown >"));
  // The second argument of Ask is the status that is expected. The step out above led to the top
  // level, so another one must be refused.
  Ask(UFStepOut{instance}, kCannotStepOut);
}

TEST_F(TypedownSearch, APostcodeLeadsStraightToItsStreet) {
  Refine("ab12cd");
  EXPECT_THAT(StepIn("AB1 2CD"), ElementsAre("High Street >", "Anytown Library"));
  // Compared as a whole, so a further hint would fail here just as a missing one would.
  EXPECT_EQ(count.hints, hint::kTakeFirst | hint::kCanStepOut);
}

TEST_F(TypedownSearch, AFormerPostcodeIsMentionedOnce) {
  // Looks at the current items at each call, because Refine and StepIn put another list in their
  // place. The list must not be empty, or at() throws.
  auto is_mentioned = [&] { return (items.at(0).flags & entry::kPostcodeRecode) != 0; };
  Refine("ab2 9np");
  EXPECT_TRUE(is_mentioned());
  Ask(UFGetResultCount{instance});
  StepIn("AB2 9NP");
  EXPECT_FALSE(is_mentioned());
  StepIn("Jubilee");
  EXPECT_FALSE(is_mentioned());
}

TEST_F(TypedownSearch, PoBoxesHaveAListOfTheirOwn) {
  EnterAnytown();
  // Both passes run in the same search, so the step out at the end of the first must return to the
  // town for the second to work.
  for (const char* text : {"", "po"}) {
    const Lines before = Refine(text);
    EXPECT_THAT(StepIn("PO Box"), UnorderedElementsAre(testing::HasSubstr("PO Box 77"),
                                                       testing::HasSubstr("PO Box 78")));
    Refine("77");
    EXPECT_EQ(Address(), "Sample Post Shop|PO Box 77|Anytown|AB1 9AA");
    EXPECT_EQ(StepOut(), before);
  }
  // A single step now leaves the town, which shows that the list of boxes took up one level and
  // gave it back in both passes.
  EXPECT_THAT(StepOut(), ElementsAre("Anytown >"));
}

TEST_F(TypedownSearch, ALongListIsAskedOfTheEngineForEachText) {
  // The threshold must be low before the town is entered: its streets are then too many to list,
  // and an offer to type or to show all comes instead.
  SetThreshold(5);
  const Lines offer = EnterAnytown();
  EXPECT_EQ(count.status, kTypeOrShowAll);
  EXPECT_THAT(StepIn("show all"), Contains("Mill Lane >"));
  EXPECT_THAT(Refine("mi"), ElementsAre("Mill Lane >"));
  // Showing all counts as a step of its own, so stepping out of it leads to the offer and not out
  // of the town.
  EXPECT_EQ(StepOut(), offer);

  Refine("high");
  StepIn("High Street");
  Refine("27");
  StepOut();
  // "hi" is shorter than the "high" that was typed before the visit to the street. Hill Lane
  // matches "hi" but not "high", so a list kept from the earlier text would lack it.
  EXPECT_THAT(Refine("hi"), Contains("Hill Lane >"));
}

TEST_F(TypedownSearch, AnotherModeGivesTheStepsBack) {
  std::vector<uint32_t> steps;
  // Before :: only namespaces and types are looked up, so progress::kStepsGivenBack is found
  // although progress by itself is the callback that is set here. Other codes are ignored.
  progress = [&](uint32_t code, uint32_t value) {
    if (code == progress::kStepsGivenBack) steps.push_back(value);
    return true;
  };
  EnterAnytown();
  StepIn("High Street");
  StepIn("Rose House");
  Ask(UFSetOption{instance, kModeOption, kOrganisationMode});
  // Three steps were taken: town, street and house. Two are given back, which leaves the search in
  // the town, so the list that follows is of the town's organisations.
  EXPECT_THAT(steps, ElementsAre(2));
  const Lines organisations = List();
  EXPECT_THAT(organisations, Contains("Sample Bakery"));
  EXPECT_THAT(organisations, Not(Contains("High Street >")));
  EXPECT_THAT(StepOut(), ElementsAre("Anytown >"));
  // With the town left as well there is no level above, so even the hint that one can step out
  // must be gone.
  EXPECT_EQ(count.hints, 0U);
}

TEST_F(TypedownSearch, AnUnknownStreetIsAcceptedInItsPlace) {
  // Starts the search again with other flags. With kAcceptAsTyped an unknown street becomes an
  // entry without a closing #.
  Search("", search_flag::kInformationEntries | search_flag::kAcceptAsTyped);
  EnterAnytown();
  Refine("Zinc Road");
  EXPECT_EQ(Address(), "Zinc Road|Anytown");
}

TEST_F(TypedownSearch, WhatIsToBeAcceptedAsTypedIsNotReplacedByWhatIsFound) {
  Search("");
  Refine("samplebury");
  StepIn("Samplebury");
  // The lower case shows that the entry is the typed text itself and not a name taken from the
  // data.
  EXPECT_THAT(Refine("rose cottage#"), ElementsAre("rose cottage"));
}

// A caller that keeps no search between its requests gets everywhere by monikers.
TEST_F(TypedownSearch, MonikersLeadToTheBoxesAndToAllMatchesOfARestoredPlace) {
  constexpr uint32_t kFlags = search_flag::kInformationEntries | typedown::kWantsStates;
  // Looks the entry up in the current list, so a moniker has to be taken before a step or a search
  // replaces that list.
  auto moniker_of = [&](std::string_view part) {
    return Ask(UFEntryMoniker{instance, IndexOf(part), 1024}).moniker;
  };
  // Starts a new search with the moniker as its text. An argument such as moniker_of("PO Box") is
  // evaluated first, while the former list still stands.
  auto restore = [&](const std::string& moniker) {
    return Search(moniker, kFlags | search_flag::kFromMoniker);
  };
  Search("", kFlags);
  Refine("anyt");
  const std::string place = moniker_of("Anytown");
  const Lines streets = StepIn("Anytown");

  EXPECT_EQ(restore(place), streets);
  EXPECT_THAT(restore(moniker_of("PO Box")), UnorderedElementsAre(testing::HasSubstr("PO Box 77"),
                                                                  testing::HasSubstr("PO Box 78")));
  // The place is restored again under the low threshold, because only then does its list offer
  // "show all".
  SetThreshold(5);
  restore(place);
  // A superset is enough: the streets must all be there, but the full list may hold other entries
  // too.
  EXPECT_THAT(restore(moniker_of("show all")), testing::IsSupersetOf(streets));
}

class SingleLineSearch : public testing::Test, public TestSearch {
 protected:
  // Names no engine and starts no search; the tests begin their own.
  SingleLineSearch() : TestSearch({.map = "GBN", .catalogue = &catalogue::Everything()}) {}
};

TEST_F(SingleLineSearch, AStreetWithResidentsIsNoAddress) {
  Search("mill lane, anytown");
  EXPECT_THAT(StepIn("Mill Lane"), ElementsAre(StartsWith("1 ... 9"), StartsWith("Mill House")));
}

TEST_F(SingleLineSearch, AHouseIsOfferedOnceWhetherItsResidentsAreKnownOrNot) {
  // Contains alone would be content with two such entries. Times(1) fails if the house is listed
  // once for itself and again for its resident.
  EXPECT_THAT(Search("5, sampleshire"), Contains(StartsWith("5 Mill Lane")).Times(1));
  // A house with a known resident opens into the house itself and then the resident. Number 9
  // below has no resident and opens into the house alone.
  EXPECT_THAT(StepIn("5 Mill Lane"), ElementsAre("5", "Jo Testwood"));

  Search("9 mill lane");
  EXPECT_THAT(StepIn("9 Mill Lane"), ElementsAre("9"));
  EXPECT_EQ(Address(), "9 Mill Lane|Anytown|AB1 3HJ");
}

TEST_F(SingleLineSearch, AResidentStaysAtOneHouseOfARange) {
  Search("AB1 2CD", search_flag::kFlattened);
  EXPECT_THAT(Refine("alex"), ElementsAre(StartsWith("Mr Alex Sample, 12 High Street")));
  // The postcode covers a range of houses, yet the resident's address must name the one house,
  // number 12.
  EXPECT_EQ(Address(), "Mr Alex Sample|12 High Street|Anytown|AB1 2CD");

  Select("USN");
  Search("river dr, 12394");
  StepIn("River Dr");
  EXPECT_THAT(Refine("taylor"), ElementsAre(testing::EndsWith("12394-1104")));
}

TEST_F(SingleLineSearch, TypingKeyByKeyLosesNothing) {
  const struct {
    const char *map, *search;
    std::string text, address;
  } cases[] = {
      // "A" is a member of the range by itself.
      {"CAN", "9 lakeshore dr", "Apt C", "C-9 Lakeshore Dr|Sampleville ON K9Z 4C3"},
      // All that the server finds for "1" are the ZIP Codes of the town.
      {"USA", "anytown", "16", "PO Box 16|Anytown NY 12395-0016"},
  };
  for (const auto& [map, search, text, address] : cases) {
    Select(map);
    SetThreshold(5);
    Search(search);
    StepIn("");
    // Sends the growing text as a user would type it, "A", "Ap", "Apt" and so on. The bound
    // includes the full length, so the last text is the complete one.
    for (size_t typed = 1; typed <= text.size(); ++typed) Refine(text.substr(0, typed));
    EXPECT_EQ(Address(), address);
  }
}

TEST_F(TypedownSearch, AHouseIsFoundByItsNumberWithinItsOwnPostcode) {
  Select("IRL", kTypedownEngine);
  Search("");
  Refine("z45 a1d3");
  StepIn("Z45 A1D3");
  // The postcode belongs to number 12, so another number on the same street finds nothing here,
  // while "12 main" finds just one entry.
  EXPECT_THAT(Refine("13 main"), ElementsAre("No matches"));
  EXPECT_THAT(Refine("12 main"), SizeIs(1));
  EXPECT_THAT(Address(), StartsWith("12 Main Street|Ballysample"));
}

TEST_F(TypedownSearch, TypingKeyByKeyFindsWhatTheWholeTextFinds) {
  // An empty street means that the text is typed in the list of the place. Otherwise it is typed
  // one level deeper, below that street.
  const struct {
    const char *map, *place, *street;
    std::string text;
    const char* found;
  } cases[] = {
      // The client holds all the streets, but none of them begins so.
      {"LUX", "modelange", "", "rue eglise", "Rue de l'"},
      {"IRL", "Ballysample", "", "3 church", "3 Church Street"},
      // Of the houses it knows nothing below them.
      {"USA", "anytown", "Main St", "apt 2", "200 Apt 2"},
      {"GBR", "anytown", "Station Road", "12a station road", "12A"},
      {"AUS", "sampleton", "High Street", "3/14", "Unit 3, 14"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.text);
    Select(one.map, kTypedownEngine);
    Search("");
    Refine(one.place);
    StepIn("");
    if (*one.street != '\0') StepIn(one.street);
    for (size_t typed = 1; typed <= one.text.size(); ++typed) Refine(one.text.substr(0, typed));
    // The loop has already sent the full text. Sending it once more must still give the entry, so
    // a list built up key by key does not spoil the answer to the whole text.
    EXPECT_THAT(Refine(one.text), Contains(StartsWith(one.found)));
  }
}

TEST_F(TypedownSearch, ItsOwnEntriesHaveMonikersThatLeadWhereTheyDo) {
  constexpr uint32_t kFlags = search_flag::kInformationEntries | typedown::kWantsStates;
  // The first element names std::tuple because the type of the list is deduced from it; the plain
  // braces after it are then converted to that type.
  for (const auto& [threshold, text, entry] :
       {std::tuple(25u, "", "PO Box"), {5u, "", "show all"}, {5u, "s", "show all"}}) {
    SetThreshold(threshold);
    Search("", kFlags);
    Refine("sampleshire");
    StepIn("Sampleshire");
    Refine(text);
    const std::string moniker = Ask(UFEntryMoniker{instance, IndexOf(entry), 1000}).moniker;
    const Lines below = StepIn(entry);
    Lines restored = Search(moniker, kFlags | search_flag::kFromMoniker);
    // A restored list may hold this entry as well, which the list reached by stepping does not
    // have, so it is taken out before the two are compared.
    std::erase(restored, "Continue typing");
    EXPECT_EQ(restored, below) << entry << ", " << text;
  }
}

TEST_F(TypedownSearch, ShowingAllHousesOfAStreetDoesNotLeadBackToItsPlace) {
  constexpr uint32_t kFlags = search_flag::kInformationEntries | typedown::kWantsStates;
  SetThreshold(5);
  Search("", kFlags);
  Refine("anyt");
  // Enters the town by its moniker and not by a step, so the later "show all" is taken in a search
  // that began at a restored place.
  Search(Ask(UFEntryMoniker{instance, 0, 1000}).moniker, kFlags | search_flag::kFromMoniker);
  Refine("high");
  StepIn("High Street");
  const std::string moniker = Ask(UFEntryMoniker{instance, IndexOf("show all"), 1000}).moniker;
  const Lines houses = StepIn("show all");

  Select("GBR", kSingleLineEngine);
  // The moniker was made by typedown and is read here by the single line engine, which must open
  // the same street.
  Search(moniker, kFlags | search_flag::kFromMoniker);
  // Only the number of entries is compared. Had the moniker led back to the town, the step would
  // have opened something other than the houses of High Street.
  EXPECT_THAT(StepIn(""), SizeIs(houses.size()));
}

TEST(SingleLine, AListFromAnAddressBookComesBackByItsMoniker) {
  TestSearch search({.catalogue = &catalogue::Everything()});
  const Lines entries = search.Search("CU,S*");
  ASSERT_THAT(entries, SizeIs(3));
  // Asked for with the count, the moniker stands for the whole list and not for one entry, so a
  // search from it must return the same entries in the same order.
  const std::string moniker = search.Ask(UFGetResultCount{search.instance, 1000}).moniker;
  EXPECT_EQ(search.Search(moniker, search_flag::kFromMoniker), entries);
}

TEST(SingleLine, AnAdditionMayBeJoinedToTheNumberThatTheDataKeepItApartFrom) {
  TestSearch search({.map = "NLD", .catalogue = &catalogue::Everything()});
  // The addition is written joined, after a space or after a hyphen. In all these forms the line
  // must give one entry, at the plain number, with the full score of 100.
  for (const auto& [line, house] : {std::pair("hoofdstraat 17a, voorbeeldstad", "17"),
                                    {"hoofdstraat 17 b, voorbeeldstad", "17"},
                                    {"hoofdstraat 19-hs, voorbeeldstad", "19"},
                                    {"hoofdstraat 19 hs, voorbeeldstad", "19"},
                                    {"9999xa, 17a", "17"}}) {
    EXPECT_THAT(search.Search(line), ElementsAre(StartsWith(std::string("Hoofdstraat ") + house)));
    EXPECT_EQ(search.items.at(0).score, 100) << line;
  }
}

TEST(SingleLine, AStreetMayBeShortenedAtItsEnd) {
  TestSearch search({.catalogue = &catalogue::Everything()});
  // "Hauptstra" and "Bahnhofstra" stop before the end of the word, so the check holds whether the
  // data write ß or ss.
  for (const auto& [map, line, street] :
       {std::tuple("DEU", "hauptstr. 7, musterstadt", "Hauptstra"),
        {"DEU", "8 Bahnhofstr", "Bahnhofstra"},
        {"NLD", "hoofdstr 12, voorbeeldstad", "Hoofdstraat"},
        {"DNK", "havneg. 7, 1099", "Havnegade"}}) {
    search.Select(map);
    EXPECT_THAT(search.Search(line), Contains(StartsWith(street))) << line;
    EXPECT_EQ(search.items.at(0).score, 100) << line;
  }
}

TEST(SingleLine, APostcodeNeedsNoCommaAndMakesTheOthersUnnecessary) {
  TestSearch search({.catalogue = &catalogue::Everything()});
  for (const char* line :
       {"12 high street, anytown ab1 2cd", "12 High Street Anytown AB12CD", "ab1 2cd 12 high st"}) {
    EXPECT_THAT(search.Search(line), ElementsAre(StartsWith("12 High Street"))) << line;
    EXPECT_EQ(search.items.at(0).score, 100) << line;
  }
}

TEST(SingleLine, ARuralRouteNeedsNoCommaBeforeItsBox) {
  TestSearch search({.map = "USA", .catalogue = &catalogue::Everything()});
  for (const auto& [line, box] : {std::pair("rr 1 box 7, 12396", "RR 1 Box 7"),
                                  {"RR2 Box 16, anytown", "RR 2 Box 16"},
                                  {"hc 61 box 102, anytown", "HC 61 Box 102"}}) {
    EXPECT_THAT(search.Search(line), ElementsAre(StartsWith(box))) << line;
  }
}

// The expected texts show where the forced flat goes: on a line above the house in GBR, behind the
// number in DNK and at the end of the street line in USA. Where only "Flat 9" is given, its place
// is left open.
TEST(SingleLine, AFlatThatIsForcedOnAHouseStandsInItsAddress) {
  const struct {
    const char *map, *line, *house, *address;
  } cases[] = {
      {"GBR", "high street, ab1 2cd", "Rose House", "Flat 9|Rose House|25 High Street|"},
      {"DNK", "havnegade, 1099", "7", "Havnegade 7, Flat 9|"},
      {"ESP", "calle mayor, 53001", "2", "Flat 9"},
      {"NZL", "queen street, 5998", "14", "Flat 9"},
      {"AUS", "high street, sampleton, nsw", "16", "Sample House|Flat 9|16 High Street|"},
      {"CAN", "king st w, sampleville", "400", "Flat 9"},
      {"USA", "main st, anytown", "200", "200 Main St Flat 9|"},
  };
  TestSearch search({.catalogue = &catalogue::Everything()});
  for (const auto& [map, line, house, address] : cases) {
    SCOPED_TRACE(map);
    search.Select(map);
    search.Search(line);
    search.StepIn("");
    search.StepIn(house);
    search.Refine("flat 9#");
    EXPECT_THAT(search.Address(), HasSubstr(address));
  }
}

TEST(SingleLine, AListThatWasReadTooEarlyLeavesNothingInTheNextOne) {
  TestSearch search({.catalogue = &catalogue::Everything()});
  // Reads the list before any search was made. That must give an ordinary empty answer, and the
  // search after it must show its own result alone.
  EXPECT_THAT(search.List(), ElementsAre("No matches"));
  EXPECT_THAT(search.Search("12 high st, anytown"), ElementsAre(StartsWith("12 High Street")));
}

TEST(SingleLine, AFlatOfAnotherHouseDoesNotHideTheHouseThatWasTyped) {
  TestSearch search({.catalogue = &catalogue::Everything()});
  EXPECT_THAT(search.Search("flat 2, 12 high street, anytown"),
              ElementsAre(StartsWith("12 High Street")));
  // With number 99 the street is the best that can be offered; a flat 2 in some other house must
  // not take its place.
  EXPECT_THAT(search.Search("flat 2, 99 high street, anytown"),
              ElementsAre(StartsWith("High Street, Anytown")));
}

TEST(SingleLine, AFlatWithALetterIsNotTheOneWithout) {
  TestSearch search({.catalogue = &catalogue::Everything()});
  // The last text is the flat without the letter, which must not be offered for the one with it.
  // "#48" guards against the same mistake with a digit: it begins with 4 but is not flat 4.
  for (const auto& [map, line, house, other] :
       {std::tuple("USA", "200 main st apt 4b anytown", "200 Main St,", "Apt 4,"),
        {"USA", "200 main st #4b anytown", "200 Main St,", "Apt 4,"},
        {"USA", "200 main st #48 anytown", "200 Main St,", "Apt 4,"},
        {"USA", "60 broadway fl 3a", "60 Broadway,", "Fl 3,"},
        {"CAN", "5b-400 king st w", "Maple Tower, 400 King St W", "5-400"},
        {"NZL", "3b/14 queen st sampleton", "14 Queen Street", "Unit 3,"},
        {"AUS", "unit 2b 14 high st sampleton nsw", "14 High Street", "Unit 2,"}}) {
    SCOPED_TRACE(line);
    search.Select(map);
    EXPECT_THAT(search.Search(line),
                AllOf(Contains(StartsWith(house)), Not(Contains(HasSubstr(other)))));
  }
}

TEST(KeyFinderSearch, FindsAnAddressByItsTelephoneNumber) {
  // The default area code completes a number typed without one: "960040" is searched as 01632
  // 960040. The override gives GBT a telephone file beside its addresses and DEU none.
  TestSearch search({.map = "GBT",
                     .engine = kKeyFinderEngine,
                     .settings = "[KXDefault]\nDefaultTelephoneAreaCode=01632\n",
                     .catalogue = &catalogue::Everything(),
                     .server_override = "[KXDefault]\nDataMappings=GBT,,GBR+GBRTEL\n+DEU,,DEU\n"});
  EXPECT_EQ(search.Ask(UFPrompt{search.instance}).lines.at(0).text, "Enter Telephone Number");
  // Words, brackets, the country code and an extension must not disturb the number. If two numbers
  // are typed, one that finds nothing is passed over, and the same one written twice gives a
  // single entry.
  for (const char* number : {"(01632) 960040", "+44 (0)1632 960040", "960040", "1632 960040",
                             "Tel. 01632 960040 (shop)", "Phone: +44 1632 960040 ext. 7",
                             "07700 900123 or 1632 960040", "01632 960040, +44 1632 960040"}) {
    EXPECT_THAT(search.Search(number), ElementsAre(StartsWith("Sample Bakery"))) << number;
  }
  EXPECT_EQ(search.Address(), "Sample Bakery|40 High Street|Anytown|AB1 2CE");
  EXPECT_THAT(search.Search("01632960044"), SizeIs(2));
  // Two different numbers in one line bring the results of both.
  EXPECT_THAT(search.Search("01632 960040 / 01632 960012"), SizeIs(2));
  EXPECT_THAT(search.Search("+44 114 496 0110"), ElementsAre(StartsWith("Grand Hotel")))
      << "no pattern has this area";
  search.Search("01632960012");
  EXPECT_TRUE(search.items.at(0).flags & entry::kBottom) << "there is nothing to step into";
  EXPECT_EQ(search.Address(), "12 High Street|Anytown|AB1 2CD") << "a house of a range";
  // Too few digits, or none that form a telephone number, find nothing; "AB 01632 96004" is one
  // digit short.
  for (const char* text : {"0163", "AB 01632 96004", "12 high street, anytown", "Tel."}) {
    EXPECT_THAT(search.Search(text), ElementsAre("No matches")) << text;
  }

  search.Ask(UFSelectCountry{search.instance, "DEU"});
  // DEU is mapped without a telephone file, so this engine must be refused for it.
  search.Ask(UFSetEngine{search.instance, kKeyFinderEngine}, kEngineNotUsable);
}

// Types, steps and reads at random, and counts how deep it has stepped.
class Wanderer {
 public:
  // Keeps a reference, so the search must outlive the wanderer.
  explicit Wanderer(TestSearch& search) : search_(search) {}

  // Of 16 draws, 0 to 5 step in, 6 to 8 step out, 9 to 13 type, 14 reads an entry and 15 begins
  // anew. A 14 with an empty list falls through to Begin as well.
  void Move() {
    const uint32_t move = Draw(16);
    if (move < 6) return StepIn();
    if (move < 9) return StepOut();
    if (move < 14) return Type();
    if (move < 15 && !search_.items.empty()) return ReadAnEntry();
    Begin();
  }

  void Begin() {
    constexpr const char* kStarts[] = {"st", "high", "main", "sample", "12", "road", "box"};
    search_.SetThreshold(Draw(2) == 0 ? 5 : 25);
    way = kStarts[Draw(std::size(kStarts))];
    search_.Search(way);
    depth_ = 0;
  }

  std::string way;  // since the search began

 private:
  // The number of choices must not be zero, or the remainder is undefined; callers that draw from
  // the items make sure first that there are some.
  uint32_t Draw(size_t choices) { return static_cast<uint32_t>(random_() % choices); }

  void Type() {
    constexpr const char* kTexts[] = {"",   "",  "a",    "any", "s",  "sam",  "m",    "h",
                                      "po", "1", "12 h", "2",   "7#", "flat", "main", "zz"};
    const std::string text = kTexts[Draw(std::size(kTexts))];
    // Noted before the call, so that the trail already holds this move if the call fails.
    way += " '" + text + "'";
    search_.Refine(text);
  }

  void StepIn() {
    if (search_.items.empty()) return;
    // A copy, because reading the list at the end replaces the items while the text and flags are
    // still needed.
    const UFGetItem item = search_.items[Draw(search_.items.size())];
    way += " [" + item.text + "]";
    // Dispatched directly because a refusal is a proper outcome here. The flags foretell it: an
    // entry at the bottom or one that cannot be selected must be refused, and any other must open.
    const KXStatus status = UFDispatch(UFStepIn{search_.instance, item.entry});
    const bool leads_on = (item.flags & (entry::kBottom | entry::kCantSelect)) == 0;
    ASSERT_EQ(KXStatusLevel(status) > 0, leads_on) << item.text << ": " << status;
    if (leads_on) ++depth_;
    search_.List();
  }

  void StepOut() {
    if (depth_ == 0) return;
    way += " back";
    search_.StepOut();
    --depth_;
    const bool can_step_out = (search_.count.hints & hint::kCanStepOut) != 0;
    // At depth 0 the engine must not offer a further step out. The reverse is allowed: at depth 3
    // one step may leave all the levels, and the count then drops from 2 to 0.
    ASSERT_TRUE(depth_ > 0 || !can_step_out);
    if (!can_step_out) depth_ = 0;  // typedown leaves several lists of all matches at once
  }

  void ReadAnEntry() {
    const UFGetItem item = search_.items[Draw(search_.items.size())];
    search_.Ask(UFResultText{search_.instance, item.entry});
    search_.Ask(UFEntryMoniker{search_.instance, item.entry, 4096});
    search_.Ask(UFPrompt{search_.instance});
    // An entry at the bottom is a finished address, so its text must not be empty.
    if ((item.flags & entry::kBottom) != 0) {
      EXPECT_NE(search_.Address(item.entry), "") << item.text;
    }
  }

  TestSearch& search_;
  // Not seeded, so it starts from the standard's fixed default and a failing walk can be repeated.
  std::mt19937 random_;
  int depth_ = 0;
};

// Lists point at each other in many ways; the address sanitizer watches what this test stirs up.
TEST(AnySearch, ListsAndStepLevelsStayTogetherWhateverIsPressed) {
  for (const bool typedown : {false, true}) {
    for (const char* map : {"GBN", "USN", "AUS", "IRL", "LPG"}) {
      SCOPED_TRACE(std::string(map) + (typedown ? " by typedown" : ""));
      TestSearch search({.map = map,
                         .engine = typedown ? kTypedownEngine : kSingleLineEngine,
                         .catalogue = typedown ? &catalogue::Everything() : nullptr});
      Wanderer wanderer(search);
      wanderer.Begin();
      for (int move = 0; move < 2000; ++move) {
        wanderer.Move();
        // An ASSERT inside the wanderer returns only from the method it stands in. This check ends
        // the walk at the first failure and prints the moves that led to it.
        ASSERT_FALSE(testing::Test::HasFailure()) << wanderer.way;
      }
    }
  }
}

// No classifier stands beside this program.
TEST(SagoraWithoutClassifier, FailsOnceToOpenAndThenAtEachSearch) {
  constexpr KXStatus kNoClassifier = -8951;
  TestSearch search({.map = "AUS", .catalogue = &catalogue::Everything()});
  // Only the first attempt reports the failure. The second selects the engine all the same, and
  // the missing classifier then shows as the status of the search.
  search.Ask(UFSetEngine{search.instance, kSagoraEngine}, kNoClassifier);
  search.Ask(UFSetEngine{search.instance, kSagoraEngine});
  search.Ask(UFSearch{search.instance, 0, "3 high st sampleton"}, kNoClassifier);
}

}  // namespace
}  // namespace framework
