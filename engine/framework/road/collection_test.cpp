// What the framework makes of an engine's entries: statuses, hints, and input that the data lack.
#include "engine/framework/road/unused_input.h"
#include "engine/framework/testing/test_search.h"

namespace framework {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

// Each case scripts what the engine says and checks the status reported and the flags of the last
// item, which carries the message if there is one. "high street" has entries of its own and
// "nowhere" has none, so the same surplus leads to different statuses.
TEST(Collection, TheStatusFollowsFromWhatTheEngineSays) {
  const struct {
    const char* text;
    // Added to what the engine found without adding entries, so these matches count as left
    // behind.
    uint32_t more_found;
    bool more_at_server;
    // The first is what the search itself returns, the second what the count then reports; a
    // cancelled search shows that they can differ.
    KXStatus search_status, status;
    uint32_t last_flags;
  } cases[] = {
      {"high street", 0, false, 0, 0, 0},
      {"nowhere", 0, false, 0, kNoMatches, entry::kErrorMessage | entry::kCantSelect},
      {"high street", 2, false, 0, kTypeOrShowAllForMore, entry::kInformational},
      {"nowhere", 5, false, 0, kTypeOrShowAll, entry::kInformational},
      {"high street", 0, true, 0, kContinueTyping, entry::kInformational | entry::kCantSelect},
      {"high street", 0, false, kEngineCancelled, kSearchCancelled,
       entry::kErrorMessage | entry::kCantSelect},
      {"nowhere", 0, false, kEngineFoundTooMany, kCancelledTooMany,
       entry::kErrorMessage | entry::kCantSelect},
      {"nowhere", 0, false, kSingleLineTimedOut, kSingleLineTimedOut,
       entry::kErrorMessage | entry::kCantSelect},
  };
  TestSearch search;
  for (const auto& test : cases) {
    SCOPED_TRACE(test.status);
    search.script.search_status = test.search_status;
    // The callback refers to the current case and is replaced in the next round, before the next
    // search is made.
    search.script.count = [&](UFEngineResultCount& count) {
      count.found += test.more_found;
      count.more_at_server = test.more_at_server;
    };
    search.Ask(UFSearch{search.instance, search_flag::kInformationEntries, test.text},
               test.search_status);
    const Lines lines = search.List();
    EXPECT_EQ(search.count.status, test.status);
    EXPECT_EQ(search.items.back().flags, test.last_flags);
    // Listing a second time must give the same lines, so a message entry may not be added twice.
    EXPECT_EQ(search.List(), lines) << "counting again adds nothing";
  }
}

TEST(Collection, HintsSpareAChoiceUntilOneHadToBeMade) {
  TestSearch search;
  search.Search("mill lane");
  EXPECT_EQ(search.count.hints, hint::kTakeFirst);
  search.Refine("mill");
  EXPECT_EQ(search.count.hints, 0U) << "never while the person types";

  // Only the second entry is an exact match. It sorts to the front, and its score of 100 earns the
  // hint although there are two streets.
  search.script.result = [](UFEngineResult& result) {
    result.score = result.index == 1 ? 100 : 70;
  };
  EXPECT_THAT(search.Search("high street"),
              ElementsAre("High Street, Samplebury >", "High Street, Anytown >"));
  EXPECT_EQ(search.count.hints, hint::kOneExactMatch);
  // "mill lane" has one entry, index 0, which the script still scores 70. Being alone is not
  // enough for a hint here.
  search.Search("mill lane");
  EXPECT_EQ(search.count.hints, 0U) << "the only match is no good one";

  // Without the script the engine's own scores are back for the steps that follow.
  search.script.result = {};
  search.Search("high street");
  search.StepIn("Anytown");
  EXPECT_THAT(search.StepIn("27"), SizeIs(1));
  EXPECT_EQ(search.count.hints, hint::kCanStepOut);
}

TEST(Collection, OnlyAVerifiedAddressIsTakenUnasked) {
  constexpr uint32_t kVerified = 1, kToBeConfirmed = 2, kStreetPartial = 4;
  struct Case {
    uint32_t level, flags;
    bool is_taken;
  };
  // The partial street has no kBottom and is still taken, while the address to be confirmed has it
  // and is not: the level decides, not the flag.
  for (const Case& each : {Case{kVerified, entry::kBottom, true},
                           {kToBeConfirmed, entry::kBottom, false},
                           {kStreetPartial, 0, true}}) {
    // The result refers to this array without owning it, so it is declared before the search that
    // reads it.
    const UFMatchInformation information[] = {{kVerifyLevelInformation, each.level}};
    TestSearch search({.engine = kVerificationEngine});
    search.script.result = [&](UFEngineResult& result) {
      result.flags = each.flags;
      result.score = 70;
      result.match_information = information;
    };
    search.Search("mill lane");
    // Other hints may be set at the same time, so the comparison is limited to kTakeFirst.
    EXPECT_EQ(search.count.hints & hint::kTakeFirst, each.is_taken ? hint::kTakeFirst : 0)
        << each.level;
  }
}

TEST(Collection, VerifiedEntriesKeepWhatTheirEngineKnows) {
  const UFMatchInformation information[] = {{kKeyPositionInformation, 77U},
                                            {kVerifyLevelInformation, 3U}};
  TestSearch search({.engine = kVerificationEngine});
  search.script.result = [&](UFEngineResult& result) {
    // With kDontFormat the address lines come from the engine, which is asked by its own index.
    result.flags = entry::kBottom | entry::kDontFormat;
    // The later entry scores higher, 51 against 50, so sorting turns the two round and the place
    // in the list no longer equals the engine's index.
    result.score = static_cast<uint16_t>(50 + result.index);
    result.match_information = information;
  };
  search.Search("high street");
  // The level is shown as a shifted bit: level 3 lies two places above the first.
  EXPECT_EQ(search.count.hints, hint::kFirstVerifyLevel << 2);
  EXPECT_EQ(search.Ask(UFKeyPosition{search.instance, 0}).position, 77U);
  EXPECT_EQ(search.Address(0), "Entry 1") << "the engine counts its entries before they are sorted";
}

TEST(Collection, AnEntryThatKeepsTypedInputHasAPlainTwin) {
  // Of the two leftovers "99" is kept and "Elsewhere" is not.
  const UFUnusedInput unused[] = {{.kind = "L", .text = "Elsewhere"}, {.kind = "P", .text = "99"}};
  TestSearch search;
  search.script.result = [&](UFEngineResult& result) {
    result.flags = entry::kBottom;
    result.score = 20;
    result.unused_input = unused;
  };
  EXPECT_THAT(search.Search("mill lane", search_flag::kKeepUnusedInput),
              ElementsAre("99 Mill Lane, Anytown", "Mill Lane, Anytown"));
  // The twin has the engine's 20, not the score adjusted for the kept text.
  EXPECT_EQ(search.items[1].score, 20);
  EXPECT_EQ(search.Address(0), "99 Mill Lane|Anytown");
  EXPECT_EQ(search.Address(1), "Mill Lane|Anytown");
}

TEST(Collection, TheSameAddressTwiceIsListedOnce) {
  TestSearch search;
  const LL2Data* first = nullptr;
  search.script.result = [&](UFEngineResult& result) {
    // Every result is given the address of index 0, so the entries differ in nothing but their
    // scores. The one that remains has the higher, 61.
    if (result.index == 0) first = result.data;
    result.data = first;
    result.score = static_cast<uint16_t>(60 + result.index);
  };
  EXPECT_THAT(search.Search("high street"), SizeIs(1));
  EXPECT_EQ(search.items[0].score, 61);
  EXPECT_EQ(search.count.status, 0);
}

TEST(Collection, StreetsThatLookAlikeBecomeOneWithAllTheirAddresses) {
  TestSearch search;
  // Equal texts hide the two towns. The streets become one entry, and stepping into it must still
  // lead to the addresses of both.
  search.script.result = [](UFEngineResult& result) { result.text = "High Street"; };
  EXPECT_THAT(search.Search("high street"), ElementsAre("High Street >"));
  search.StepIn("High Street");
  search.Refine("12");
  EXPECT_THAT((Lines{search.Address(0), search.Address(1)}),
              ElementsAre("12 High Street|Anytown|AB1 2CD", "12 High Street|Samplebury|AB2 4JA"));

  search.script.result = [](UFEngineResult& result) {
    result.text = "High Street";
    result.flags = entry::kBottom;
  };
  // Final addresses may not be joined like streets: both stay, and their texts must differ so that
  // a person can tell them apart.
  const Lines finals = search.Search("high street");
  ASSERT_THAT(finals, SizeIs(2));
  EXPECT_NE(finals[0], finals[1]);
}

TEST(Collection, ATemplateSearchTakesThePlaceOfTheOneBefore) {
  TestSearch search;
  search.Search("high street");
  // The person is inside a street when the template search is asked; its result must come from a
  // fresh list and not from below that step.
  search.StepIn("Anytown");
  const std::unique_ptr<UFPromptView> view = UFPromptViewCreate();
  ASSERT_EQ(view->AddStoreField({.id = TestEngine::kFirstField, .tag = "Street"}), 0);
  ASSERT_EQ(view->AddViewField({.tag = "Street"}), 0);
  ASSERT_EQ(view->SetValue({.tag = "Street"}, "mill lane"), 0);
  search.Ask(UFTemplateSearch{{search.instance}, view.get()});
  EXPECT_THAT(search.List(), ElementsAre("Mill Lane, Anytown >"));
  EXPECT_EQ(search.count.hints, hint::kTakeFirst);
}

TEST(UnusedInput, TheLikeliestPremiseIsKept) {
  const UFUnusedInput unused[] = {{.kind = "S", .text = "Lane"}, {.text = "Barn"}, {.text = "7"}};
  // Both "Barn" and "7" were typed, and the number wins although it stands last among the
  // leftovers.
  const KeptInput kept = ChooseUnusedInput(unused, {.text = "7, barn", .terms = 2}, 80);
  EXPECT_EQ(kept.text, "7");
  EXPECT_EQ(kept.score, 50);
  EXPECT_EQ(ChooseUnusedInput(unused, {.terms = 2, .is_usa = true}, 80).score, 25);
  // The last term is judged by the typed text, where "barn" follows "7", and not by the order of
  // the leftovers.
  EXPECT_EQ(ChooseUnusedInput(unused, {.text = "7, barn", .prefers_last_term = true}, 80).text,
            "Barn");
  // A leftover of kind "S" alone gives an empty text, on which KeepUnusedInput leaves the entry
  // and its score untouched.
  EXPECT_EQ(ChooseUnusedInput(std::span(unused, 1), {.terms = 2}, 80).text, "");
  // The adjustment can also raise a score: 40 becomes 90 when "7" is the sole leftover, while 80
  // fell to 50 above.
  EXPECT_EQ(ChooseUnusedInput(std::span(unused).last(1), {.terms = 2}, 40).score, 90);
}

}  // namespace
}  // namespace framework
