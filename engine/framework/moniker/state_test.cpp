/*
 * Carries monikers from one instance to another and checks that the second shows what the first
 * did. In the usual round trip one TestSearch searches and steps to an entry or a list, its
 * moniker is asked for, and the other instance gets that text as its search together with
 * kRestoring. The two share only their setup and the moniker, so what the second shows must come
 * from the text or from the data. The last test turns to monikers that must be refused.
 */
#include "engine/framework/moniker/moniker.h"
#include "engine/framework/testing/test_search.h"

namespace framework {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

constexpr size_t kMonikerRoom = 1024;
constexpr uint32_t kRestoring = search_flag::kFromMoniker | search_flag::kInformationEntries;

std::string MonikerOf(TestSearch& search, int32_t index, size_t room = kMonikerRoom) {
  return search.Ask(UFEntryMoniker{.instance = search.instance, .entry = index, .room = room})
      .moniker;
}

// Goes through everything below the current list. Each entry must come back in the other instance
// with its text, and with its address or the list below it. Returns the number of addresses.
int CompareAllBelow(TestSearch& walking, TestSearch& restoring, const Lines& lines) {
  int addresses = 0;
  for (int32_t index = 0; index < std::ssize(lines); ++index) {
    const std::string& line = lines[static_cast<size_t>(index)];
    SCOPED_TRACE(line);
    EXPECT_THAT(restoring.Search(MonikerOf(walking, index), kRestoring), ElementsAre(line));
    // A line that ends in an arrow can be stepped into; any other is taken for a final address,
    // which ends the descent.
    if (!line.ends_with(" >")) {
      EXPECT_EQ(restoring.Address(), walking.Address(index));
      ++addresses;
      continue;
    }
    walking.Ask(UFStepIn{walking.instance, index});
    // The restored list holds the one entry alone, so it is at 0 here whatever its index in the
    // walking instance.
    restoring.Ask(UFStepIn{restoring.instance, 0});
    const Lines below = walking.List();
    EXPECT_EQ(restoring.List(), below);
    addresses += CompareAllBelow(walking, restoring, below);
    // Only the walking instance has to return, because the loop goes on with its list. The
    // restoring one starts anew with the next moniker.
    walking.StepOut();
  }
  return addresses;
}

TEST(Monikers, BringEveryEntryBackInAnotherInstance) {
  TestSearch walking, restoring;
  for (const char* map :
       {"GBR", "GBN", "GBS", "GBA", "LPG", "USA", "USN", "AUS", "AUG", "AUE", "NZL", "NZG",
        "CAN", "FRX", "IRL", "SGP", "SGF", "DEU", "NLD", "DNK", "ESP", "LUX", "WLS"}) {
    SCOPED_TRACE(map);
    for (TestSearch* search : {&walking, &restoring}) {
      search->Select(map);
      // With a low threshold an information entry can take the place of a long list, and the walk
      // would then miss the entries behind it.
      search->SetThreshold(500);
    }
    // Without a text the test engine lists the country.
    EXPECT_GT(CompareAllBelow(walking, restoring, walking.Search("")), 3);
  }
}

TEST(Monikers, OfAFlatListLeadToTheAddressBesideItsResidents) {
  constexpr uint32_t kFlat = search_flag::kFlattened;
  TestSearch first({.map = "GBN"}), second({.map = "GBN"});
  first.Search("station road anytown 7", kFlat);
  const std::string moniker = MonikerOf(first, first.IndexOf("7 Station Road"));
  const Lines residents = first.StepIn("7 Station Road");
  EXPECT_EQ(residents.at(0), "7");
  second.Search(moniker, kRestoring | kFlat);
  // The house is found under the text 7 now, not as 7 Station Road, and must still lead to the
  // same list.
  EXPECT_EQ(second.StepIn("7"), residents);
}

TEST(Monikers, OfAHouseOfARunLeadToItsOwnResidentsInHierarchicalListsToo) {
  const TestSetup hierarchical{.map = "GBN", .settings = "[Override.PickList]\nPicklistConfig=1\n"};
  TestSearch first(hierarchical), second(hierarchical);
  first.Search("high street anytown");
  first.StepIn("High Street");
  first.StepIn("2 ... 20");
  // The entry is one house out of the run 2 ... 20, so the moniker has to say which number was
  // meant. The run alone would not lead to the residents of 12.
  second.Search(MonikerOf(first, first.IndexOf("12")), kRestoring);
  EXPECT_THAT(second.StepIn("12"), ElementsAre("12", "Mr Alex Sample"));
}

TEST(Monikers, ARunThatIsNotExpandedStillNeedsItsNumber) {
  const TestSetup closed{.settings = "[Override.Common]\nExpandableRanges=No\n"};
  TestSearch first(closed), second(closed);
  first.Search("mill lane");
  first.StepIn("Mill Lane");
  EXPECT_THAT(second.Search(MonikerOf(first, first.IndexOf("1 ... 9")), kRestoring),
              ElementsAre(StartsWith("1 ... 9")));
  // The restored run is still no address. It cannot be selected until a number is typed, and 5
  // then gives 5 Mill Lane.
  EXPECT_NE(second.items[0].flags & entry::kCantSelect, 0U);
  second.Refine("5");
  EXPECT_EQ(second.Address(), "5 Mill Lane|Anytown|AB1 3HJ");
}

TEST(Monikers, KeepWhatWasTyped) {
  TestSearch first, second;
  first.Search("ab2 9np");
  second.Search(MonikerOf(first, 0), kRestoring);
  EXPECT_NE(second.items.at(0).flags & entry::kPostcodeRecode, 0U);

  first.Search("mill lane");
  first.StepIn("Mill Lane");
  // This gives a forced entry, and the second instance must mark it as forced although it gets no
  // more than the moniker.
  first.Refine("11#");
  EXPECT_THAT(second.Search(MonikerOf(first, 0), kRestoring), ElementsAre("11"));
  EXPECT_NE(second.items[0].flags & entry::kForced, 0U);
  EXPECT_THAT(second.Address(), HasSubstr("11 Mill Lane"));
}

TEST(Monikers, KeepATypedTextThatIsNotTheTextOfTheirEntry) {
  TestSearch first, second;
  // Tries both monikers that lead to the entry, its own and that of the list around it. The entry
  // must therefore be at index 0 in the first instance.
  auto expect_back = [&](const std::string& address) {
    EXPECT_EQ(first.Address(), address);
    second.Search(MonikerOf(first, 0), kRestoring);
    EXPECT_EQ(second.Address(), address);
    second.Search(first.Ask(UFGetResultCount{first.instance, kMonikerRoom}).moniker, kRestoring);
    EXPECT_EQ(second.Address(), address);
  };
  first.Search("mill lane", search_flag::kInformationEntries | search_flag::kAcceptAsTyped);
  first.StepIn("Mill Lane");
  EXPECT_THAT(first.Refine("the barn"), ElementsAre(StartsWith("Address not recognised")));
  expect_back("The barn|Mill Lane|Anytown");

  // The house is an address by itself, which is not what was accepted.
  for (TestSearch* search : {&first, &second}) search->Select("GBN");
  first.Search("anytown station road");
  first.StepIn("Station Road");
  first.StepIn("7");
  first.Refine("The Annex#");
  expect_back("The Annex|7 Station Road|Anytown|AB1 3EF");

  const UFUnusedInput unused[] = {{.kind = "P", .text = "99"}};
  // The hook changes what the engine returns to the first instance only, so 99 can reach the
  // second through nothing but the moniker. The result refers to the array above, which has to
  // outlive the search.
  first.script.result = [&](UFEngineResult& result) {
    result.flags = entry::kBottom;
    result.unused_input = unused;
  };
  first.Search("mill lane", search_flag::kKeepUnusedInput);
  second.Search(MonikerOf(first, first.IndexOf("99")), kRestoring);
  EXPECT_EQ(second.Address(), "99 Mill Lane|Anytown");
}

TEST(Monikers, OfAListNameItsEntriesItsSearchOrTheStepToIt) {
  TestSearch first, second;
  auto restored = [&](size_t room, char type) {
    const std::string moniker = first.Ask(UFGetResultCount{first.instance, room}).moniker;
    // The type stands at index 1, behind the check character.
    EXPECT_EQ(moniker.at(1), type);
    return second.Search(moniker, kRestoring);
  };
  const Lines streets = first.Search("station road");
  EXPECT_EQ(restored(kMonikerRoom, 'M'), streets);
  // 40 characters are too few for the entries, so the moniker falls back to the search text, which
  // still gives the same streets.
  EXPECT_EQ(restored(40, 'S'), streets);

  first.Search("chapel row");
  first.StepIn("Chapel Row");
  const Lines members = first.StepIn("A ... C");
  // After a step the moniker is that of the entry stepped into. The second instance first shows
  // this entry and has to step in by itself.
  restored(kMonikerRoom, 'O');
  EXPECT_EQ(second.StepIn("A ... C"), members);

  // A list may have several members of one range.
  UFMoniker list, member;
  for (int32_t index = 0; index < std::ssize(members); ++index) {
    // The list moniker is put together from the members' own monikers, taking the first address of
    // each. The header of the last one serves for all once its type is M.
    ASSERT_EQ(MonikerDecodeFull(MonikerOf(first, index), &member), 0);
    list.addresses.push_back(member.addresses.at(0));
  }
  list.header = member.header;
  list.header.type = 'M';
  std::string moniker;
  ASSERT_EQ(MonikerEncode(list, kMonikerRoom, &moniker), 0);
  EXPECT_THAT(second.Search(moniker, kRestoring),
              ElementsAre(StartsWith("A "), StartsWith("B "), StartsWith("C ")));

  TestSearch strict({.settings = "RestrictInitialPicklist=Yes\n"});
  strict.Search("station road");
  // Under this setting a room that is too small for the entries gives kCancelledTooMany instead of
  // the moniker of the search.
  strict.Ask(UFGetResultCount{strict.instance, 40}, kCancelledTooMany);
}

TEST(Monikers, OfAnInformationEntryLeadToAllMatches) {
  TestSearch first, second;
  first.Search("anytown high street");
  const Lines all = first.StepIn("High Street");
  // The street has too many entries for a threshold of 5, so the same steps now end at a single
  // entry that offers all of them.
  first.SetThreshold(5);
  first.Search("anytown high street");
  ASSERT_THAT(first.StepIn("High Street"), ElementsAre(HasSubstr("show all")));

  second.Search(MonikerOf(first, 0), kRestoring);
  second.Ask(UFStepIn{second.instance, 0});
  EXPECT_EQ(second.List(), first.StepIn("show all"));
  // No fewer may be held than were listed before the threshold was lowered.
  EXPECT_GE(second.count.held, all.size());
}

TEST(Monikers, AreRefusedForOtherDataOrAnotherEngine) {
  TestSearch search;
  search.Search("high street");
  const std::string text = MonikerOf(search, 0);
  UFMoniker moniker;
  ASSERT_EQ(MonikerDecodeFull(text, &moniker), 0);
  auto apply = [&](auto change) {
    UFMoniker changed = moniker;
    change(changed.header);
    // Encoding the changed header again gives it a fitting check character. A refusal then comes
    // from comparing the header with the instance and not from the check.
    std::string encoded;
    EXPECT_EQ(MonikerEncode(changed, kMonikerRoom, &encoded), 0);
    return UFDispatch(UFSearch{search.instance, kRestoring, encoded});
  };
  EXPECT_EQ(apply([](auto& header) { header.country = "GBN"; }), kMonikerOfOtherCountry);
  EXPECT_EQ(apply([](auto& header) { ++header.day; }), kMonikerOfOtherRelease);
  EXPECT_EQ(apply([](auto& header) { header.engine = kTypedownEngine; }), kMonikerOfOtherEngine);
  // A year and an engine of zero do not lead to a refusal, unlike wrong values.
  EXPECT_EQ(apply([](auto& header) { header.year = header.engine = 0; }), 0);
  search.Ask(UFSearch{search.instance, kRestoring, "3GBR"});

  // Six bits catch most changes. Whatever the others come to mean, the instance goes on.
  size_t caught = 0;
  for (size_t place = 0; place < text.size(); ++place) {
    std::string changed = text;
    changed[place] = changed[place] == 'A' ? 'B' : 'A';
    caught += UFDispatch(UFSearch{search.instance, kRestoring, changed}) == kMonikerCheckFailed;
  }
  // By chance about one wrong text in 64 keeps the same six bits, so a bound of nine tenths leaves
  // room for some that pass.
  EXPECT_GT(caught, text.size() * 9 / 10);
  EXPECT_THAT(search.Search(text, kRestoring), ElementsAre(StartsWith("High Street")));
}

}  // namespace
}  // namespace framework
