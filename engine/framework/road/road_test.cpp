// From a typed text to a formatted address on the sample data: refining, stepping, final addresses.
#include "engine/framework/testing/test_search.h"
#include "engine/transport/testing/test_port.h"
#include "kernel/text/accents.h"

namespace framework {
namespace {

using namespace kernel::literals;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;
using testing::StartsWith;

// Stands as the only entry of a list that is longer than the threshold. The tests step into it by
// the words "show all", so the text here and those calls have to agree.
constexpr char kShowAllOffer[] = "Continue typing (or select to show all matches) >";

// Shared by the local test and the one over TCP, so that both are held to the same results. It
// needs a threshold that lets all seven entries of the street be shown, and it ends on the first
// list again, from which the TCP test goes on.
void FindTwelveHighStreet(TestSearch& search) {
  const Lines streets = search.Search("high street");
  EXPECT_THAT(streets, ElementsAre("High Street, Anytown >", "High Street, Samplebury >"));
  EXPECT_THAT(search.StepIn("Anytown"), SizeIs(7));
  EXPECT_EQ(search.count.hints, hint::kCanStepOut);
  // kSteppedFrom stands for no entry of the list but for the address that the list lies below,
  // here the street.
  EXPECT_EQ(search.Ask(UFResultText{search.instance, kSteppedFrom}).text, "High Street, Anytown");
  EXPECT_THAT(search.Refine("12"), ElementsAre(StartsWith("12")));
  // The street holds "12" only within its range "2 ... 20". The refinement must have picked out
  // the single house, so the bottom flag is expected and the range flag is not. Other flags are
  // left out of the comparison.
  EXPECT_EQ(search.items[0].flags & (entry::kBottom | entry::kRange), entry::kBottom);

  const UFAddress* address = search.Final();
  search.Ask(UFSetLayout{search.instance, "Letter"});
  const Lines letter = {"", "", "12 High St,", "", "ANYTOWN,", "AB1 2CD"};
  EXPECT_EQ(search.Format(address), letter);
  // Formatting a second time shows that the first call left the address unchanged. The same
  // address is then used under another layout, so it may not depend on the layout that was set
  // when it was fetched.
  EXPECT_EQ(search.Format(address), letter);
  search.Ask(UFSetLayout{search.instance, "Customer form"});
  EXPECT_THAT(search.Format(address),
              ElementsAre("", "12 High Street", "Anytown", "AB1 2CD", "0532100", "0181200"));
  // A single step out is enough although the list was refined to "12" in between, because a
  // refinement takes up no step level.
  EXPECT_EQ(search.StepOut(), streets);
  EXPECT_EQ(search.count.hints, 0U);
}

TEST(Road, LeadsToAnAddressAndBack) {
  TestSearch search;
  FindTwelveHighStreet(search);
}

TEST(RoadThreads, IsTheSameOverTcp) {
  const TestKernel kernel;
  const TestPort port;
  // Declared before the search because the catalogue keeps a pointer to it: locals are destroyed
  // in reverse order, so the script outlives its users.
  const TestEngine::Script script;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  COMOpenEndPoint open{.address = port.Address(), .worker_threads = 2};
  ASSERT_EQ(COMDispatch(open), 0);
  ASSERT_EQ(UFRegisterServers(TestCatalogue(&script), *open.end_point), 0);
  // The end point must be open and have its servers registered by now, since this search is given
  // the port's address and asks for its lists there.
  TestSearch search({.server = port.Address()});
  FindTwelveHighStreet(search);

  // A step that fails leaves the list and the step levels as they were.
  const Lines streets = search.List();
  open.end_point.reset();
  // Dispatched directly because the status is judged by a predicate here, not compared with one
  // expected code. The search stands on the two streets, so index 1 is a valid entry and the
  // failure can only come from the closed end point.
  EXPECT_TRUE(transport::IsConnectionLost(UFDispatch(UFStepIn{search.instance, 1})));
  EXPECT_EQ(search.List(), streets);
  EXPECT_EQ(search.count.hints & hint::kCanStepOut, 0U);
}

TEST(Road, StepsThroughBuildingsAndRanges) {
  TestSearch search;
  search.Search("high street");
  const Lines street = search.StepIn("Anytown");
  EXPECT_THAT(search.StepIn("Rose House"), ElementsAre("25", "Flat 1 ... 4 >"));
  // The list has two entries. Index 0 is the plain "25", which has nothing below it, while 2 and
  // -1 lie just outside the list and get a different status. Asking for the item at 2 is refused
  // in the same way.
  search.Ask(UFStepIn{search.instance, 0}, kCannotStepIn);
  search.Ask(UFStepIn{search.instance, 2}, kItemOutOfRange);
  search.Ask(UFStepIn{search.instance, -1}, kItemOutOfRange);
  search.Ask(UFGetItem{search.instance, 2}, kItemOutOfRange);
  EXPECT_THAT(search.StepIn("Flat"), ElementsAre("Flat 1", "Flat 2", "Flat 3", "Flat 4"));
  // Indexes count from 0, so 1 is "Flat 2". The address also names the house and the street, which
  // the entry itself does not show.
  EXPECT_EQ(search.Address(1), "Flat 2|Rose House|25 High Street|Anytown|AB1 2CD");
  search.StepOut();
  EXPECT_EQ(search.StepOut(), street);

  // The range holds even numbers only: 2, 4 and so on up to 20 make ten. Refining by "1" therefore
  // finds 10 to 18, and no house 1.
  EXPECT_THAT(search.StepIn("2 ... 20"), SizeIs(10));
  EXPECT_THAT(search.Refine("1"), ElementsAre("10", "12", "14", "16", "18"));
  EXPECT_EQ(search.StepOut(), street);
  EXPECT_THAT(search.Refine("12"), SizeIs(1));
  // A text of nothing but separators counts as empty, so it undoes the refinement and brings the
  // whole list back.
  EXPECT_EQ(search.Refine(" ,"), street);
}

TEST(Road, AFarmWithoutAStreetStandsAmongTheStreets) {
  TestSearch search;
  search.Search("sample green");
  EXPECT_THAT(search.StepIn("Sample Green"),
              ElementsAre("Nether End >", "Mill Farm|AB2 5LX", "Green Lane >"));

  // With a threshold of 1 the three entries are no longer shown, yet each must still be found by
  // typing. The last text, "3", fits none of them and finds a house below Green Lane, so the
  // refinement also has to look beneath the entries.
  search.SetThreshold(1);
  search.Search("sample green");
  EXPECT_THAT(search.StepIn("Sample Green"), ElementsAre(kShowAllOffer));
  EXPECT_THAT(search.Refine("green l"), ElementsAre("Green Lane >"));
  EXPECT_THAT(search.Refine("nether"), ElementsAre("Nether End >"));
  EXPECT_THAT(search.Refine("mill f"), ElementsAre("Mill Farm|AB2 5LX"));
  EXPECT_THAT(search.Refine("3"), ElementsAre("3 Green Lane|AB2 5LW"));
}

TEST(Road, AnEntryIsFoundByTheLineThatItShows) {
  TestSearch search;
  search.Search("high street anytown");
  search.StepIn("High Street");
  search.StepIn("Rose House");
  EXPECT_THAT(search.Refine("25"), ElementsAre("25"));
  search.Select("LPG");
  search.Search("high street");
  EXPECT_THAT(search.Refine("14a-1"), ElementsAre(StartsWith("14A-16B")));
  search.Select("CAN");
  search.Search("sampleville");
  search.StepIn("Sampleville");
  EXPECT_THAT(search.Refine("po b"), ElementsAre(StartsWith("PO Box 1 ... 40")));
}

// Puts the same texts to three searches on the same street. The first, with its default
// thresholds, gives the answer that the other two are measured by.
TEST(Road, ALongListIsRefinedAsAShortOneIs) {
  for (const auto& [map, street, entry] : {std::array{"GBR", "high street", "Anytown"},
                                           {"USA", "main st", "Anytown"},
                                           {"AUS", "high street", "Sampleton"}}) {
    // The last list is too long to be held by the client, and searched by the server.
    TestSearch whole({.map = map}), shown_in_part({.map = map}),
        searched({.map = map, .settings = "ShowAllThreshold=5\n"});
    shown_in_part.SetThreshold(6);
    searched.SetThreshold(5);
    for (TestSearch* search : {&whole, &shown_in_part, &searched}) {
      search->Search(street);
      search->StepIn(entry);
    }
    // The order matters, as all texts are typed on the same searches. "20" and "200" narrow the
    // text before them, but "27" does not, so it must not be looked for among the matches of
    // "200". "xyz" is followed by texts that do match.
    for (const char* text :
         {"2", "20", "200", "27", "14", "5", "44", "sample", "flat 2", "xyz", "25 f", "1", "4"}) {
      const Lines expected = whole.Refine(text);
      EXPECT_EQ(shown_in_part.Refine(text), expected) << map << " " << text;
      // An answer of more than five entries would exceed both limits of `searched`, which would
      // then show a message in its place, so only shorter ones are compared.
      if (expected.size() > 5) continue;
      EXPECT_EQ(searched.Refine(text), expected) << map << " " << text;
    }
  }
}

TEST(Road, AHouseIsListedWithWhatLiesInIt) {
  for (const char* settings : {"", "ShowAllThreshold=5\n"}) {  // searched by the server
    TestSearch search({.settings = settings});
    if (*settings != '\0') search.SetThreshold(5);
    search.Search("high street");
    search.StepIn("Anytown");
    // Number 27 appears twice: as a house that can be stepped into and as the library that lies in
    // it.
    EXPECT_THAT(search.Refine("27"), ElementsAre("27|AB1 2CD >", "Anytown Library, 27|AB1 2CD"));
    EXPECT_THAT(search.Refine("42"),
                ElementsAre(StartsWith("Market House, 42"), StartsWith("Anytown Dental"),
                            StartsWith("Sample & Daughters")));
  }
}

TEST(Road, AListAboveTheThresholdOffersToShowAll) {
  TestSearch search;
  search.SetThreshold(5);
  search.Search("high street");
  EXPECT_THAT(search.StepIn("Anytown"), ElementsAre(kShowAllOffer));
  EXPECT_EQ(search.count.status, kTypeOrShowAll);
  // The offer is the only entry, but the total still tells how many matches it stands for. Nor is
  // the offer an address, so there is no final one.
  EXPECT_EQ(search.count.total, 7U);
  EXPECT_EQ(search.Final(), nullptr);
  search.Refine("12");
  EXPECT_EQ(search.Address(), "12 High Street|Anytown|AB1 2CD");

  EXPECT_THAT(search.Refine("ab1 2ce"), SizeIs(3));

  // Only the exact matches of "2" are shown, but "27" is looked for among all.
  search.SetThreshold(2);
  // "2" also begins other numbers, such as the 25 of Rose House, which makes more matches than the
  // threshold of 2 allows. The exact match is shown all the same, and a second entry leads to the
  // rest.
  EXPECT_THAT(search.Refine("2"), ElementsAre("2|AB1 2CD", StartsWith("Continue typing for more")));
  EXPECT_EQ(search.count.status, kTypeOrShowAllForMore);
  EXPECT_THAT(search.StepIn("Continue"), Contains(StartsWith("Rose House")));
  search.StepOut();
  EXPECT_THAT(search.Refine("27"), Contains(HasSubstr("Library")));
  search.SetThreshold(5);

  // An empty text undoes the refinement, so the offer comes back and can be stepped into.
  search.Refine("");
  const Lines all = search.StepIn("show all");
  EXPECT_THAT(all, testing::IsSupersetOf({StartsWith("1 ... 15"), StartsWith("27")}));
  EXPECT_EQ(search.Ask(UFResultText{search.instance, kSteppedFrom}).text, "High Street, Anytown");
  EXPECT_THAT(search.Refine("library"), ElementsAre(StartsWith("Anytown Library")));
  // Stepping into the offer took up a level of its own, so one step out leads back to the offer
  // and not to the streets.
  EXPECT_THAT(search.StepOut(), ElementsAre(kShowAllOffer));
  // Typing "*" shows the same list as selecting the offer, but as a refinement. The single step
  // out below therefore leads straight to the two streets, and the threshold that was set stays at
  // 5.
  EXPECT_EQ(search.Refine("*"), all);
  EXPECT_EQ(search.Ask(UFGetOptions{search.instance}).options.dwThreshold, 5U);
  EXPECT_THAT(search.StepOut(), SizeIs(2));
}

TEST(Road, WhatIsOfferedAsFewEnoughIsShown) {
  // The seven entries lie between the two limits: more than 5, so they are not shown at once, but
  // no more than 8, so they are offered. What is offered must not then be refused when it is
  // selected.
  TestSearch search({.settings = "ShowAllThreshold=8\n"});
  search.SetThreshold(5);
  search.Search("high street");
  EXPECT_THAT(search.StepIn("Anytown"), ElementsAre(kShowAllOffer));
  EXPECT_THAT(search.StepIn("show all"), SizeIs(7)) << "buildings, with more addresses than 8";
}

TEST(Road, WhatLiesBelowAnEnginesFirstListIsFoundToo) {
  TestSearch search;
  search.script.count = [](UFEngineResultCount& count) { count.found = 10; };
  // Must live outside the callback, because the result is given a span that points to it and reads
  // it after the callback has returned.
  uint32_t position = 0;  // below which the server would search
  search.script.result = [&](UFEngineResult& result) {
    position = GreatestPosition(*result.data);
    result.positions = {&position, 1};
  };
  search.Search("high street", 0);
  EXPECT_THAT(search.Refine("h"), SizeIs(2));
  // Neither this department nor house 12 is an entry of the engine's list. They are found below
  // the positions that the script gives with its entries.
  EXPECT_THAT(search.Refine("housing"), ElementsAre(StartsWith("Housing Department")));
  EXPECT_THAT(search.Refine("12 samplebury"), ElementsAre(StartsWith("12 High Street")));
}

TEST(Road, NamesakesInTypedownsListSayWhereTheyAre) {
  TestEngine::Script script;
  // Every entry gets the same text from the engine, but the expected lines are made from the
  // addresses. Without the town and postcode the two houses numbered 12 would look alike.
  script.result = [](UFEngineResult& result) { result.text = "Sample Bank"; };
  UFCatalogue catalogue = TestCatalogue(&script);
  catalogue.engines[0].number = kTypedownEngine;
  TestSearch search({.engine = kTypedownEngine, .catalogue = &catalogue});
  EXPECT_THAT(search.Search("station road 12"), ElementsAre("12 Station Road, Anytown, AB1 3EF",
                                                            "12 Station Road, Samplebury, AB2 4JE",
                                                            "12A Station Road, Anytown, AB1 3EF"));
}

TEST(Road, NeighboursAreSearchedBelowAllEntriesOfTheListAbove) {
  TestSearch search({.settings = "ShowAllThreshold=8\n"});
  search.SetThreshold(5);
  search.Search("high street");
  search.StepIn("Anytown");
  // The request takes an index and no text, so the offer is looked up first. The outcome shows in
  // the status of the count and in the one entry that explains it.
  search.Ask(UFStepIn{search.instance, search.IndexOf("show all"), 2});
  EXPECT_THAT(search.List(), ElementsAre(StartsWith("Neighbours cannot be determined")));
  EXPECT_EQ(search.count.status, kNeighboursUnknown);
}

TEST(Road, TooManyMatchesCannotBeShown) {
  // Seven entries exceed the second limit of 6 as well, so there is no offer but only a message.
  // It cannot be stepped into, and typing "*" does not get round it: the count still answers with
  // the same status.
  TestSearch search(
      {.settings = "ShowAllThreshold=6\n", .startup_flags = startup_flag::kLongStatusTexts});
  search.SetThreshold(5);
  search.Search("high street");
  EXPECT_THAT(search.StepIn("Anytown"), ElementsAre(StartsWith("Too many matches to display")));
  EXPECT_EQ(search.count.status, kTypeTooMany);
  search.Ask(UFStepIn{search.instance, 0}, kCannotStepIn);
  search.Ask(UFRefine{search.instance, "*"});
  search.Ask(UFGetResultCount{search.instance}, kTypeTooMany);

  search.Search("high street", 0);
  EXPECT_THAT(search.StepIn("Anytown"), SizeIs(0)) << "information entries were not asked for";
}

TEST(Road, AnUnknownPremiseIsAcceptedOnlyWhenAskedFor) {
  TestSearch search({.settings = "NoMatchesMessage=Not known\n"});
  search.Search("mill lane");
  search.StepIn("Mill Lane");
  EXPECT_THAT(search.Refine("99"), ElementsAre("Not known"));
  EXPECT_EQ(search.count.status, kNotRecognised);
  EXPECT_EQ(search.Final(), nullptr);

  // A closing "#" has the text accepted although the data lack it. The mark itself is dropped, and
  // the address has no postcode since none is known for number 11.
  EXPECT_THAT(search.Refine("11#"), ElementsAre("11"));
  EXPECT_EQ(search.items[0].flags, entry::kBottom | entry::kForced);
  EXPECT_EQ(search.Address(), "11 Mill Lane|Anytown");
  // Asked for twice because the typed text is put into the address each time, which must not
  // change the entry.
  EXPECT_EQ(search.Address(), "11 Mill Lane|Anytown");
  search.Refine(u"Café Noir #"_w);
  // A number joins the street's line, as in "11 Mill Lane", but a name gets a line of its own
  // above it. The space before the mark is dropped too.
  EXPECT_EQ(search.Address(), u"Café Noir|Mill Lane|Anytown"_w);

  search.Search("mill lane", search_flag::kInformationEntries | search_flag::kAcceptAsTyped);
  search.StepIn("Mill Lane");
  // With kAcceptAsTyped no mark is needed. The outer spaces are removed and the first letter is
  // made a capital.
  search.Refine(" the barn ");
  EXPECT_EQ(search.Address(), "The barn|Mill Lane|Anytown");
}

TEST(Road, AUnitsNumberMayHoldTheMarkOfAcceptedTexts) {
  TestSearch search({.map = "SGP"});
  search.Search("contoh avenue");
  search.StepIn("Contoh Avenue");
  EXPECT_THAT(search.Refine("35 #02-01"), ElementsAre(StartsWith("35, #02-01")));
  // Only the last "#" is the mark of acceptance. The one before 02 belongs to the unit's number
  // and has to stay in the address.
  search.Refine("35 #02-99#");
  EXPECT_THAT(search.Address(), StartsWith("35 #02-99"));
}

TEST(Road, AFlatOrHalfNumberIsFoundHoweverItIsTyped) {
  // Each case gives a typed text and the beginning of the first entry it should find. "#2" finds a
  // flat in the High Street, while "#3" finds house 3 in Mill Lane. "25 flat 9" falls back to the
  // house, whose flats end at 4. "Address not" begins the message for a text that fits nothing.
  const struct {
    const char *map, *street, *entry, *text, *found;
  } cases[] = {
      {"GBR", "high street", "Anytown", "apt 2", "Flat 2, Rose House, 25"},
      {"GBR", "high street", "Anytown", "#2", "Flat 2, Rose House, 25"},
      {"GBR", "mill lane", "Mill Lane", "#3", "3"},
      {"GBR", "chapel row", "Chapel Row", "9 1/2", "9 1/2"},
      {"GBR", "high street", "Anytown", "3 rose house, ab1 2cd", "Flat 3, Rose House, 25"},
      {"GBR", "high street", "Anytown", "25 flat 9", "Rose House, 25"},
      {"ESP", "calle mayor", "San Ejemplo", "5 e 53010", "Address not"},
      {"FRX", "rue de l'eglise", "Villexemple", "14 b rue de l'eglise", "Address not"},
      {"CAN", "rue de l", "Saint-Exemple", "#3", "3-10"},
      {"USA", "main st", "Anytown", "200 1/2", "Address not"},
      {"USA", "main st", "Anytown", "apt 2", "200 Apt 2"},  // and not those of +4 code 2009
      {"AUS", "market square", "Market", "suite 2", "Example Architects"}};
  for (const auto& [map, street, entry, text, found] : cases) {
    TestSearch search({.map = map});
    search.Search(street);
    search.StepIn(entry);
    EXPECT_THAT(search.Refine(text).at(0), StartsWith(found)) << text;
  }
}

TEST(Road, ATypedTextReplacesAnOpenRangeButKeepsAChosenHouse) {
  TestSearch search({.map = "GBN"});
  search.Search("high street", search_flag::kInformationEntries | search_flag::kAcceptAsTyped);
  search.StepIn("Anytown");
  search.StepIn("2 ... 20");
  search.Refine("the barn");
  // No house of the range had been chosen, so the typed name takes the range's place and the
  // street is left without a number. The postcode stays known.
  EXPECT_EQ(search.Address(), "The barn|High Street|Anytown|AB1 2CD");
  // Back to the houses of the range, so that one can be chosen. The name typed after that goes
  // above "12 High Street" and does not replace it.
  search.Refine("");
  search.StepIn("12");
  search.Refine("The Annex#");
  EXPECT_EQ(search.Address(), "The Annex|12 High Street|Anytown|AB1 2CD");
}

TEST(Road, ALayoutMayForbidPartialAddresses) {
  TestSearch search({.layouts = "[KXDefault]\nAddressLineCount=1\nAllowPartialAddress=No\n"});
  search.Search("mill lane", 0);
  search.StepIn("Mill Lane");
  // The same text is accepted under the default layouts. Here the layout rules out partial
  // addresses, so the mark has no effect.
  EXPECT_THAT(search.Refine("11#"), ElementsAre("No matches"));
  EXPECT_EQ(search.count.status, kNoMatches);
}

TEST(Road, IncompleteDataTakeAnyPremise) {
  TestSearch search(
      {.settings = "[Override.Common]\nDataIncomplete=Yes\nHighlightUnknownPremise=P11\n"});
  search.SetThreshold(1);
  search.Search("mill lane");
  search.StepIn("Mill Lane");
  // Data declared incomplete accept an unknown number without the closing "#". The entry is
  // flagged as a dummy, and its address has no postcode.
  EXPECT_THAT(search.Refine("77"), ElementsAre("77"));
  EXPECT_NE(search.items[0].flags & entry::kDummy, 0U);
  EXPECT_EQ(search.Address(), "77 Mill Lane|Anytown");
}

TEST(Road, ARangeThatIsNotExpandedNeedsItsNumberTyped) {
  TestSearch search({.settings = "[Override.Common]\nExpandableRanges=No\n"});
  search.Search("mill lane");
  search.StepIn("Mill Lane");
  search.Ask(UFStepIn{search.instance, search.IndexOf("1 ... 9")}, kCannotStepIn);
  // The range cannot be stepped into, but it still knows its members: typing 5 gives a full
  // address with its postcode, not one that is merely accepted as typed.
  search.Refine("5");
  EXPECT_EQ(search.Address(), "5 Mill Lane|Anytown|AB1 3HJ");
}

TEST(Road, AFormerPostcodeIsFlaggedOnce) {
  TestSearch search;
  search.Search("AB2 4NP jubilee");
  EXPECT_EQ(search.items.at(0).flags & entry::kPostcodeRecode, 0U);
  // The address found has the postcode AB2 4NP, not the one typed. The flag says so on the first
  // list only and must be gone from the entries below it.
  search.Search("AB2 9NP jubilee");
  EXPECT_NE(search.items.at(0).flags & entry::kPostcodeRecode, 0U);
  search.StepIn("Jubilee");
  search.Refine("7");
  EXPECT_EQ(search.items.at(0).flags & entry::kPostcodeRecode, 0U);
  EXPECT_EQ(search.Address(), "7 Jubilee Crescent|Samplebury|AB2 4NP");
}

TEST(Road, ABorderingLocalityIsFlagged) {
  TestSearch search({.map = "AUS"});
  search.Search("george street anytown");
  EXPECT_EQ(search.items.at(0).flags & entry::kBorderingLocality, 0U);
  search.Search("george street exampleton");
  EXPECT_NE(search.items.at(0).flags & entry::kBorderingLocality, 0U);
}

TEST(Road, PoBoxesAreFoundHoweverTheyAreTyped) {
  TestSearch search;
  search.Search("AB1 9AA");
  search.StepIn("AB1 9AA");
  // The box can be stepped into, and the shop that uses it is listed beside it. Each text replaces
  // the one before, so all three spellings start from the same list.
  for (const char* text : {"pob77", "p.o. box 77", "77"}) {
    EXPECT_THAT(search.Refine(text), ElementsAre("PO Box 77 >", "Sample Post Shop, PO Box 77"))
        << text;
  }
}

TEST(Road, ResidentsAreOfferedBesideTheirAddress) {
  TestSearch search({.map = "GBN"});
  search.Search("alex sample");
  EXPECT_NE(search.items.at(0).flags & entry::kPerson, 0U);
  search.Search("high street");
  search.StepIn("Anytown");
  search.Refine("alex");
  EXPECT_EQ(search.items.at(0).flags & (entry::kBottom | entry::kPerson),
            entry::kBottom | entry::kPerson);
  EXPECT_EQ(search.Address(), "Mr Alex Sample|12 High Street|Anytown|AB1 2CD");
  search.Refine("");
  EXPECT_THAT(search.StepIn("2 ... 20"), SizeIs(10)) << "also the houses without a known resident";
  // The first entry stands for the house without a name, and its residents follow.
  EXPECT_THAT(search.StepIn("12"), ElementsAre("12", "Mr Alex Sample"));
  search.StepOut();
  search.StepOut();
  search.StepIn("Rose House");
  EXPECT_THAT(search.Refine("flat 2"), ElementsAre("Flat 2 >")) << "the head of its household";

  search.Search("station road anytown");
  search.StepIn("Station Road");
  // The second visit opens an entry that has been opened before, and must find the same list in
  // the same order.
  for (int visit = 0; visit < 2; ++visit) {
    EXPECT_THAT(search.StepIn("7"), ElementsAre("7", "Ms Jane Mary Specimen", "Mr John Specimen"));
    EXPECT_EQ(search.Address(1), "Ms Jane Mary Specimen|7 Station Road|Anytown|AB1 3EF");
    search.StepOut();
  }
}

TEST(Road, RawElementsShowAllNamesAndTheExtraData) {
  TestSearch search;
  search.Search("newtown high street");
  search.StepIn("High Street");
  search.Refine("12");
  const auto raw = search.Ask(UFRawElements{search.instance, search.Final(), true}).elements;
  // Yields "none" for a code that is absent, which keeps it apart from an element that is present
  // but empty, such as the PO box below.
  auto element = [&](std::string_view code) {
    const auto found = std::ranges::find(raw, code, &UFRawElements::Element::code);
    return found == raw.end() ? "none"
                              : found->name + "=" + found->value + "|" + found->suffix + "|" +
                                    std::to_string(found->match_number);
  };
  // "12" was typed to refine a list, so it carries 65535, as the empty PO box does. The street and
  // town were matched by the search text itself and carry 0 and 1.
  EXPECT_EQ(element("P11"), "Building number=12||65535");
  EXPECT_EQ(element("S11"), "Street (Name, Type)=High_Street||0");
  EXPECT_EQ(element("L21"), "Town=Anytown(Newtown)|(Newtown)|1");
  EXPECT_EQ(element("B11"), "PO Box=||65535");
  EXPECT_EQ(element("X13"), "ISO code 2=GB||65535");
  EXPECT_THAT(element("GBRGRD.EASTING"), HasSubstr("532100"));
}

// Answers requests for entries in place of the real server, after a progress message.
class SlowServer : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage&) override {
    static constexpr uint8_t kNoText[] = {0};
    RETURN_IF_ERROR(
        COMDispatch(COMReply{.connection = &client, .code = wire::kProgress, .bytes = kNoText}));
    // The poll has to follow the progress message, because the client decides whether to stop when
    // it hears of progress. The reply is sent in either case, and consists of the head alone, with
    // no entries after it.
    was_stopped = COMDispatch(COMPoll{&client}) == 0;
    ByteWriter reply;
    wire::Write(head, false, reply);
    return COMDispatch(
        COMReply{.connection = &client, .code = wire::kDataReply, .bytes = reply.View()});
  }

  // Tests change this between requests to announce entries that the reply does not contain.
  wire::ReplyHead head = {.with_entries = true};
  bool was_stopped = false;
};

TEST(Road, AStoppedOrDamagedAnswerIsNotTakenForTheWholeList) {
  // Shared with the handler's registration, so the test can read `was_stopped` and change `head`
  // while the server is in use.
  const auto server = std::make_shared<SlowServer>();
  const TestEngine::Script script;
  UFCatalogue catalogue = TestCatalogue(&script);
  catalogue.servers.push_back([&](transport::EndPoint& end_point) {
    return COMDispatch(COMRegister{&end_point, wire::kGetData, wire::kGetData, server});
  });
  TestSearch search({.catalogue = &catalogue});
  // Returning false stops the request. Only the scanning code does so, and other progress lets the
  // search go on.
  search.progress = [](uint32_t code, uint32_t) { return code != progress::kScanning; };
  search.Search("high street");
  EXPECT_THAT(search.StepIn("Anytown"), ElementsAre("Search cancelled"));
  EXPECT_TRUE(server->was_stopped);
  // The stopped step left no entries, but that must not be taken to mean that the street has none:
  // typing a number still finds the house.
  EXPECT_THAT(search.Refine("12"), ElementsAre(StartsWith("12")));

  const Lines streets = search.StepOut();
  // Progress must no longer stop the request, or the damaged reply would not be what is tested.
  search.progress = {};
  // The head promises three entries and none follow. The step has to fail as malformed and leave
  // the list of streets in place.
  server->head = {.total = 3, .returned = 3, .with_entries = true};
  search.Ask(UFStepIn{search.instance, 0}, transport::kMalformedMessage);
  EXPECT_EQ(search.List(), streets);
}

}  // namespace
}  // namespace framework
