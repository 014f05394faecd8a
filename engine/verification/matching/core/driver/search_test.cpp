// Whole searches in the samples, from the tokens to the best match.
#include "engine/verification/matching/core/driver/search.h"

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/stages/dictionary_terms.h"
#include "engine/verification/matching/scoring/descent/steps.h"
#include "engine/verification/matching/testing/searcher.h"

namespace matching {
namespace {

// What is expected begins with the confidence, 9 or 5, then "partial" if the match is no whole
// address, then its elements with bars between them. "none" stands for no record. So 99 High
// Street, where only the street is found, gives "5 partial High Street|AB1 2CD".
constexpr std::pair<const char*, const char*> kBritishCases[] = {
    {"12 High Street, Anytown, C:AB1 2CD", "9 12|High Street|AB1 2CD"},
    {"12 Hihg Street, Anytown, C:AB1 2CD", "9 12|High Street|AB1 2CD"},
    {"12 High Street, Anytwon", "9 12|High Street|AB1 2CD"},
    {"12 High Street Anytown, C:AB1 2CD", "9 12|High Street|AB1 2CD"},
    {"12 High Street, C:AB1 2CD", "9 12|High Street|AB1 2CD"},
    {"12 High Street, Samplebury", "9 12|High Street|AB2 4JA"},
    {"99 High Street, Anytown, C:AB1 2CD", "5 partial High Street|AB1 2CD"},
    {"Mill Farm, Sample Green, C:AB2 5LX", "9 Mill Farm|AB2 5LX"},
    {"1 Cloister Mews, Samplebury", "9 1|Cloister Mews|Church Street|AB2 4JD"},
    {"Holly Cottage, Green Lane, C:AB2 5LW", "5 partial Green Lane|AB2 5LW"},
    {"Flat 2, 25 High Street, Anytown", "9 Flat 2|Rose House|25|High Street|AB1 2CD"},
    {"27 High Street, Anytown, C:AB1 2CE", "9 27|High Street|AB1 2CD"},
    {"12, C:AB1 2CD", "5 12|High Street|AB1 2CD"},
    {"12 Quarry Road, Anytown, C:AB1 2CD", "5 partial AB1 2CD"},
    {"12 Station Road, Anytown", "9 12|Station Road|AB1 3EF"},
    {"25 High Street, Anytown", "9 Rose House|25|High Street|AB1 2CD"},
    {"B:77, Anytown", "9 77|AB1 9AA"},
    {"Nowhere Road, Anytown", "5 partial"},
    {"12 High Street Anytown", "none"},
    {"", "none"},
};

// Changes the given searcher for all its later searches and returns the same one. Several tests
// whose inputs leave out the town, as "12 High Street, C:AB1 2CD" does, call it before they
// search.
Searcher& WithoutCostOfTown(Searcher& searcher) {
  searcher.search_options.masks.whole_address = MatchFlags::kNoPlace;
  return searcher;
}

TEST(Search, FindsBritishAddressesInAnyOrderAndWhileTracing) {
  Searcher searcher;
  WithoutCostOfTown(searcher);
  for (const auto& [input, expected] : kBritishCases)
    EXPECT_EQ(searcher.Find(input), expected) << input;
  // The second pass goes backwards, so that an input follows another neighbour than before. What
  // one search leaves in the shared instance must not show in the next, and tracing must not
  // change the result.
  for (size_t i = std::size(kBritishCases); i-- > 0;) {
    const auto& [input, expected] = kBritishCases[i];
    EXPECT_TRUE(searcher.TraceOf(input).ends_with(expected)) << input;
  }
}

TEST(Search, StopsAfterThePostcodeOnlyWhenTheStreetIsExactToo) {
  Searcher searcher;
  searcher.Find("12 High Street, Anytown, C:AB1 2CD");
  // The stage is counted on once more when the search ends, so 1 means that the first stage alone
  // has run.
  EXPECT_EQ(searcher.instance.search.stage, 1);

  // Street and postcode are each one letter off, so Mill Lane is no better than Hill Lane.
  EXPECT_NE(searcher.Find("5 Hill Lane, Anytown, C:AB1 3HJ"), "9 5|Mill Lane|AB1 3HJ");
  // More than one stage has run, so the first did not leave a match that was sure enough.
  EXPECT_GT(searcher.instance.search.stage, 1);
}

TEST(Search, IsNotSureWhenTheSlipIsTheNameOfAnother) {
  Searcher searcher;
  // The cases come in pairs. Hill Lane and 3HL are one letter off and exist as well, which
  // SLGBestHasOtherName reports, and the confidence falls from 9 to 5. Jill Lane and 3HZ are as
  // far off but name nothing else, and 9 stays. At number 5 two streets fit equally well, so not
  // even the street is printed.
  constexpr std::pair<const char*, const char*> kCases[] = {
      {"2 Hill Lane, Anytown, C:AB1 3HJ", "5 Mill House|2|Mill Lane|AB1 3HJ"},
      {"2 Jill Lane, Anytown, C:AB1 3HJ", "9 Mill House|2|Mill Lane|AB1 3HJ"},
      {"2 Mill Lane, Anytown, C:AB1 3HL", "5 Mill House|2|Mill Lane|AB1 3HJ"},
      {"2 Mill Lane, Anytown, C:AB1 3HZ", "9 Mill House|2|Mill Lane|AB1 3HJ"},
      {"5 Hill Lane, Anytown, C:AB1 3HJ", "5 partial"},
      {"5 Pill Lane, Anytown", "5 partial"},
      {"42 High Street, Anytown, C:AB1 2CE", "9 Market House|42|High Street|AB1 2CE"}};
  for (const auto& [input, expected] : kCases) EXPECT_EQ(searcher.Find(input), expected) << input;
}

TEST(Search, TellsOfAddressesThatAreEquallyGood) {
  const char* two_firms = "42 High Street, Anytown, C:AB1 2CE";
  const char* two_streets = "5 Pill Lane, Anytown";
  Searcher batch;
  // Without verification the flag tells of the equals, and the best match keeps what they share.
  // Hence no firm may be left in it, though two of them fit.
  for (const char* input : {two_firms, two_streets}) {
    batch.Find(input);
    EXPECT_NE(batch.instance.search.best.result_flags & ResultFlags::kAmbiguous, 0u) << input;
    EXPECT_EQ(batch.instance.search.best.data.FindObject(datafiles::kOrganisation), nullptr);
  }

  Searcher interactive("GBR", {}, [](auto& config) { config.verification = true; });
  // Refers to the state inside the searcher, so that each check below sees the search that ran
  // last.
  const SearchState& search = interactive.instance.search;
  interactive.Find(two_firms);
  EXPECT_EQ(search.result_status, 3);
  interactive.Find(two_streets);
  // The best match is not among the alternatives, so one entry means two addresses.
  EXPECT_EQ(search.alternatives.size(), 1u);
}

TEST(Search, SeesTheTwinOfAnAddressWhoseNumberWasNotTyped) {
  Searcher searcher("GBR", "[Override.Velmora]\nCheckUnmatchedNumerics=P22\n");
  // Both flats lie in number 9, so the answer ends at the house that they share and is partial.
  EXPECT_EQ(WithoutCostOfTown(searcher).Find("1F, 9 Castle Terrace, C:EH97 1SA"),
            "5 partial 9|Castle Terrace|EH97 1SA");  // neither 1F1 nor 1F2
}

TEST(Search, IsNotSureOfAnAddressThatIsOnlyLikeTheTypedOne) {
  // The first three rows go further and further from Station Road. Two swapped letters keep 9,
  // another word that is still similar gives 5, and with Southampton even the typed number 7 is
  // given up and just the street is left. Of "3-5" only the 3 is found, which is not all that was
  // typed, hence 5.
  const std::pair<const char*, const char*> cases[] = {
      {"7 Statoin Road, Anytown, C:AB1 3EF", "9 7|Station Road|AB1 3EF"},
      {"7 Stetson Road, Anytown, C:AB1 3EF", "5 7|Station Road|AB1 3EF"},
      {"7 Southampton Road, Anytown, C:AB1 3EF", "5 partial Station Road|AB1 3EF"},
      {"12 Highfield Street, Anytown, C:AB1 2CD", "5 12|High Street|AB1 2CD"},
      {"21 High Street, Simplesbury", "5 21|High Street|AB2 4JA"},
      {"3-5 High Street, Anytown, C:AB1 2CD", "5 3|High Street|AB1 2CD"},
      // Another locality may have such a street, and the firm another branch.
      {"3 Green Lane, Samplebury", "5 3|Green Lane|AB2 5LW"},
      {"3 Green Lane, Sample Green, Samplebury", "9 3|Green Lane|AB2 5LW"},
      {"Sample Bakery, High Street, Anytown", "5 40|High Street|AB1 2CE"},
      {"Sample Bakery, High Street, C:AB1 2CE", "9 40|High Street|AB1 2CE"},
      {"12 High Street, Sandytown", "5 12|High Street|AB1 2CD"},
      {"3 Green Lane, Example Green, Samplebury", "5 3|Green Lane|AB2 5LW"},
      {"1 Cloisterfield Mews, C:AB2 4JD", "5 1|Cloister Mews|Church Street|AB2 4JD"},
  };
  Searcher searcher;
  WithoutCostOfTown(searcher);
  for (const auto& [input, expected] : cases) EXPECT_EQ(searcher.Find(input), expected) << input;
}

TEST(Search, IsSureOnlyOfTheHouseFlatOrFirmThatWasTyped) {
  // Only the confidence is compared here. Some rows are pairs: "Unit 1" says that the number is a
  // unit's and gets 9, while a bare 1 in Long Drive might be a house's and gets 5. "2/25" reads as
  // flat 2 of number 25, but "1-3" is not one flat.
  const std::pair<const char*, char> cases[] = {
      {"Rose Cottage, Green Lane, C:AB2 5LW", '9'},
      {"Primrose Cottage, Green Lane, C:AB2 5LW", '5'},
      {"Example Bakery, High Street, C:AB1 2CE", '5'},
      {"Red Lion, 21 High Street, C:AB2 4JA", '9'},
      {"Housing Department, Town Hall, 44 High Street, C:AB1 2CE", '9'},
      {"Caretakers Flat, 14 Station Road, C:AB2 4JE", '9'},
      {"Undertakers Flat, 14 Station Road, C:AB2 4JE", '5'},
      {"2/25 High Street, C:AB1 2CD", '9'},
      {"Flat 1-3, 25 High Street, C:AB1 2CD", '5'},
      {"Unit 1, Long Drive, C:AB1 4RP", '9'},
      {"1 Long Drive, C:AB1 4RP", '5'},
  };
  Searcher searcher;
  WithoutCostOfTown(searcher);
  for (const auto& [input, confidence] : cases) {
    const std::string found = searcher.Find(input);
    EXPECT_EQ(found.front(), confidence) << input;
    // A partial match may have a 5 as well and would pass the check above, so it is ruled out
    // separately.
    EXPECT_EQ(found.find("partial"), found.npos) << input;
  }
}

TEST(Search, DoesNotTakeTheNumberOfAFlatForThatOfTheHouse) {
  // Number 12 exists in High Street, but here it was typed as a flat, so with 99 unknown the match
  // ends at the street. In number 27 the house is found and the flat is not, which makes it
  // partial. Number 6 is a whole address without the flat, and gets 5.
  const std::pair<const char*, const char*> cases[] = {
      {"Flat 12, 99 High Street, Anytown, C:AB1 2CD", "5 partial High Street|AB1 2CD"},
      {"Flat 2, 27 High Street, Anytown, C:AB1 2CD", "5 partial 27|High Street|AB1 2CD"},
      {"Flat 4, 6 High Street, Anytown, C:AB1 2CD", "5 6|High Street|AB1 2CD"},
      {"Flat 2, 99 Cloister Mews, C:AB2 4JD", "5 partial Cloister Mews|Church Street|AB2 4JD"},
  };
  Searcher searcher;
  for (const auto& [input, expected] : cases) EXPECT_EQ(searcher.Find(input), expected) << input;
}

TEST(Search, FindsAMisspeltHouseThatIsNamedAfterItsStreet) {
  // The word Station belongs to the house and to the street, and the slip is in the other word.
  // The name must still find its house, whose number 14 nobody typed.
  EXPECT_EQ(Searcher().Find("Station Hottel, Station Road, Anytown, C:AB1 3EF"),
            "5 Station Hotel|14|Station Road|AB1 3EF");
}

TEST(Search, ByEachFinderAlone) {
  // Each row has an instance with that single stage, so no other finder can make up for what this
  // one misses. The same input with "Anytwn" shows the difference: TDa finds nothing, while BKSi
  // forgives the slip in the town and gets 9.
  const struct {
    const char *engine, *input, *expected;
  } cases[] = {
      {"TDa", "2 Jubilea Crescent, Samplebury", "5 2|Jubilee Crescent|AB2 4NP"},
      {"TDa", "7 Station Road, Near Anytown", "5 7|Station Road|AB1 3EF"},
      {"TDa", "B:78, Anytown", "9 78|AB1 9AA"},
      {"TDa", "7 Station Road, Anytwn", "none"},
      {"BKSi", "7 Station Road, Anytwn", "9 7|Station Road|AB1 3EF"},
      {"BKSi", "The Vicarge, Church Street, Samplebury", "5 The Vicarage|Church Street|AB2 4JB"},
      {"TDSi", "C:AB1 3EF, 7 Station Road, Anytown", "9 7|Station Road|AB1 3EF"},
  };
  for (const auto& [engine, input, expected] : cases) {
    EXPECT_EQ(Searcher("GBR", OneStage(engine, "A")).Find(input), expected)
        << engine << ": " << input;
  }
}

TEST(Search, FindsAddressesOfAdditionalSetsAndThoseWithNamesBelow) {
  Searcher searcher("GBS");
  EXPECT_EQ(searcher.Find("The Vicarage, Church Street, Samplebury"),
            "9 The Vicarage|Church Street|AB2 4JB");

  EXPECT_EQ(searcher.Find("The Pavilion, Jubilee Crescent, Samplebury"),
            "9 The Pavilion|Jubilee Crescent|AB2 4NP");

  // Where a set is the only one, its addresses compete with those of the base data at once.
  const auto alone = std::make_shared<HKDataMap_t>(HKDataMap_t{
      .base = searcher.map->base,
      .additional = {HKHFindDataSet("GBRNYB", HKHDataSet::kAdditional, *searcher.map)}});
  // The first round opens the map that the searcher has already, so this also checks that an
  // instance can be opened again. With a single additional set MergesSets asks for an input
  // without names, with more it does not, and the address must be found either way.
  for (const auto& map : {searcher.map, std::shared_ptr<const HKDataMap_t>(alone)}) {
    // Ends the test on failure, because a search in data that are only partly open would tell
    // nothing.
    ASSERT_EQ(SLGOpenInstanceData(searcher.instance, map), 0);
    EXPECT_EQ(searcher.Find("70 Meadow Way, Anytown"), "9 70|Meadow Way|AB1 3HP");
    // The same address text could come from the base data, so the set is checked as well.
    EXPECT_EQ(searcher.instance.search.best.data.data_set, "GBRNYB");
  }
}

TEST(Search, ForPlacesChoosesThoseThatLieWithinEachOther) {
  Searcher searcher;
  // Reads the tokens of the latest search, so it has to be called after Find. Tokens count from 0,
  // which is the road in these inputs.
  const auto is_chosen = [&](size_t token) {
    return (searcher.Token(token).place_status & PlaceStatus::kPlaceChosen) != 0;
  };
  searcher.Find("Nowhere Road, Nr Sample Gren, Samplebury");
  // Sample Green lies in Samplebury, so both are chosen, in spite of the slip and of the "Nr"
  // before it.
  EXPECT_TRUE(!is_chosen(0) && is_chosen(1) && is_chosen(2));
  searcher.Find("Nowhere Road, Sample Green, Anytown");
  // Sample Green does not lie in Anytown. Neither is then preferred to the other.
  EXPECT_TRUE(!is_chosen(1) && !is_chosen(2));

  Searcher by_positions("GBR", OneStage("BKSa", "OR(PL_DATAL2e,A)"));
  const std::string trace = by_positions.TraceOf("7 Station Road, Anytown");
  // Checks that the places were really narrowed down by position. The address alone would be found
  // in other ways too.
  EXPECT_NE(trace.find("<Place positions: "), trace.npos);
  EXPECT_TRUE(trace.ends_with("9 7|Station Road|AB1 3EF"));
}

TEST(Search, ThatRunsOutOfTimeHasNoMatch) {
  Searcher searcher;
  searcher.search_options.time_limit = 1;
  searcher.Type("12 High Street, Anytown, C:AB1 2CD");
  // Set after the input is taken and one tick back, so that the limit of 1 is reached before the
  // first stage, however fast the machine is.
  searcher.instance.search.start_tick = KXTickCount() - 1;
  // Running out of time is an outcome and not an error, so the status is 0 and only the flag and
  // the empty match tell.
  EXPECT_EQ(SLGFindMatches(searcher.instance), 0);
  EXPECT_TRUE(searcher.instance.search.timed_out);
  EXPECT_FALSE(searcher.instance.search.best.HasRecord());
}

TEST(Search, KeepsALetterThatTheDataLackWhereTheSettingsSaySo) {
  Searcher searcher("GBR", "[Override.Velmora]\nRetainUnused=B:P11,S11,10,1,P12,0\n");
  // The data have 12 but no 12B. The letter is printed as an element of its own, and the
  // confidence is 5 because of it.
  EXPECT_EQ(searcher.Find("12B High Street, Anytown"), "5 B|12|High Street|AB1 2CD");
  // The letter stands in the address now and must not be listed a second time.
  EXPECT_TRUE(searcher.instance.search.best.letters.empty());
}

TEST(Search, ByPostcodeAloneListsIt) {
  Searcher searcher;
  searcher.search_options.search_mode = SearchMode::kFromPostcode;
  // Stays valid from one search to the next and shows the match of the latest.
  const SLGMatch& best = searcher.instance.search.best;
  // The typed postcode is replaced by another one, AB2 4NP, and the flag tells the client so.
  EXPECT_EQ(searcher.Find("C:AB2 9NP"), "9 Jubilee Crescent|AB2 4NP");
  EXPECT_EQ(best.element_flags, ElementFlags::Gbr::kPostcodeRecoded);
  EXPECT_EQ(searcher.Find("C:AB2 4"), "none");
  // Both this input and the next give "none", and only the flags tell them apart: an incomplete
  // postcode fits several, an unknown one fits nothing.
  EXPECT_EQ(best.result_flags, ResultFlags::kAmbiguous);
  EXPECT_EQ(searcher.Find("C:ZZ9 9ZZ"), "none");
  EXPECT_EQ(best.result_flags, 0u);
}

TEST(Search, KeepsAZipForTheNextAddressWithoutMixingThemUp) {
  const auto interactive = [](protocol::CreateMessage& config) {
    config.verification = true;
    config.Certification = false;
  };
  // With retention rules an interactive search always cleans whole addresses.
  const std::string settings = OneStage("TDSi,sp", "POSTCODE", "ExtendedRetentionRules=");
  // Two searchers with equal settings: one keeps its cache from input to input, the other loses it
  // before each. Their answers must not differ.
  Searcher caching("USA", settings, interactive);
  Searcher fresh("USA", settings, interactive);
  caching.search_options.search_mode = fresh.search_options.search_mode = SearchMode::kDataOnly;

  // The order matters, since each row meets the cache that the row before has left. The same input
  // again uses the cached scan, and another add-on uses the cached street. After 12396 the first
  // input is scanned anew, so the cache does not keep the earlier ZIP beside the later one.
  const std::pair<const char*, const char*> cases[] = {
      {"123 Main St, Anytown, C:12395-1021", "Typedown returned"},
      {"123 Main St, Anytown, C:12395-1021", "Used cached ZIP+4 scan"},
      {"123 Main St, Anytown, C:12395-2005", "Scanning beneath cached street"},
      {"123 Main St, Anytown, C:12396-1021", "Typedown searching with 12396"},
      {"123 Main St, Anytown, C:12395-1021", "Typedown returned"},
      {"200 Main St Apt 5, Anytown, C:12395-2000", "Typedown returned"},
      {"200 Main St Apt 5, Anytown, C:12395-2000", "Used cached ZIP+4 scan"},
      // The house 100 Main St has no say in the add-on 0100.
      {"B:100, Anytown, C:12395-1021", "Typedown returned"},
      {"B:100, Anytown, C:12395-0100", "Cached street didn't return matches"},
  };
  for (const auto& [input, traced] : cases) {
    // Without this the second searcher would go through the same cache, and a fault in it would
    // show on both sides and stay unseen.
    fresh.instance.data.finders->zip_cache = {};
    const std::string trace = caching.TraceOf(input);
    EXPECT_NE(trace.find(traced), trace.npos) << traced;
    EXPECT_TRUE(trace.ends_with(fresh.Find(input))) << input;
  }
  // Two answers of "none" would be equal as well, so a real match is asked for once.
  EXPECT_TRUE(caching.instance.search.best.HasRecord());
  // A searcher without verification gets no stages for this country, and so no match.
  EXPECT_EQ(Searcher("USA").Find("123 Main St, Anytown, C:12395-1021"), "none");
}

TEST(Steps, OfOneStreetAreMarkedAmbiguous) {
  TestEngine engine("GBR", "[Override.Velmora]\nStreetTypeCheck=S11M:S111\n");
  ASSERT_EQ(engine.status, 0);
  SearchState& search = engine.instance.search;
  // The number at the end of each permutation below is the index of a step, so all seven steps
  // have to exist before the call marks them.
  for (int step = 0; step < 7; ++step) search.steps.Add();
  search.permutations = {"A<1<X<>0", "a<1<Y<>1", "B<0<>2", "B<1<>3", "C<0<>4", "C<0<>5", "CD<0<>6"};
  SLGReduceStreetPermutations(engine.instance, false);

  std::string marks;
  for (const Step& step : search.steps) marks += step.ambiguous ? '1' : '0';
  // A and a count as one name, and so do the two of C, so steps 0, 1, 4 and 5 are marked. B<1 is
  // dropped without a mark, since B<0 is there. CD merely begins like C and is a name of its own.
  EXPECT_EQ(marks, "1100110");
  EXPECT_EQ(search.permutations, (std::vector<std::string>{"B<0<>2", "CD<0<>6"}));
}

// The conditions add up from check to check, so their order matters. A step 200 points behind the
// best is left out, a box type in the request lets it in again, and a failed street keeps it out
// even then.
TEST(Steps, FarBehindTheBestAreNotLookedBelow) {
  TestEngine france("FRX");
  SLGInstance& instance = france.instance;
  instance.search.steps.Add().score = 700;
  instance.search.interim.figures.score = 900;
  EXPECT_FALSE(SLGIsCandidateEligible(instance, 0));
  instance.request.box_types = 1;
  EXPECT_TRUE(SLGIsCandidateEligible(instance, 0));
  instance.search.steps[0].street_fail = true;
  EXPECT_FALSE(SLGIsCandidateEligible(instance, 0));
}

TEST(DictionaryTerms, MayBeMissingByTheirNumber) {
  const TestEngine engine("GBR", OneStage("BKSi", "A")),
      one_term("GBR", OneStage("BKSi,bksoneterm", "A"));
  // The first count is that of all terms: of 2 none may be missing, of 3 or 4 one, of 5 two. The
  // further counts can change this, as with 4 terms, where a third count of 1 allows two and one
  // of 3 allows one.
  const std::pair<TermCounts, int> cases[] = {{{2}, 0},    {{3}, 1},       {{4}, 1},      {{5}, 2},
                                              {{3, 1}, 1}, {{4, 0, 1}, 2}, {{4, 0, 3}, 1}};
  for (const auto& [counts, missing] : cases) {
    EXPECT_EQ(AllowedMissingTerms(engine.instance, counts), missing) << counts.all;
  }
  // With this option a single one of three terms is enough, where the other engine asks for two.
  EXPECT_EQ(AllowedMissingTerms(one_term.instance, {3}), 2);
}

TEST(DictionaryTerms, HaveAmericanDirectionsAbbreviated) {
  // Only whole words are shortened, so Northfield and Easton stay. Two directions in a row become
  // one, NE, and a direction may also stand at the end.
  const std::pair<std::string, const char*> cases[] = {{"123 North Main", "123 N Main"},
                                                       {"north east Main", "NE Main"},
                                                       {"North Easton Rd", "N Easton Rd"},
                                                       {"Northfield South", "Northfield S"}};
  // Copies each pair, because the function changes the text in place and the cases are constant.
  for (auto [text, expected] : cases) {
    SLGUsaAbbreviateDirection(house_numbers::HabitsOf("USA"), text);
    EXPECT_EQ(text, expected);
  }
}

}  // namespace
}  // namespace matching
