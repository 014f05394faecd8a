/*
 * Runs the typedown index from end to end, through the same TIXDispatch calls that its users make.
 * Some tests open sample data sets and compare names and positions with known ones; others compile
 * a small or a large set first, where the right answer follows from the lines written. A test
 * opens a set, then searches, then steps into the first result, because a step refers to the
 * instance's last search. The last test changes the index bytes and accepts only success or a read
 * error.
 */
#include "engine/indexes/typedown/typedown_index.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "engine/indexes/typedown/instance.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/build.h"

namespace typedown {
namespace {

// Keeps the last requests as members, so that a test can look at totals, flags and matches after
// comparing the names.
class TypedownIndexTest : public testing::Test {
 protected:
  void Open(const char* name, std::initializer_list<const char*> additional = {},
            const char* directory = ZEL_SAMPLE_DATA) {
    // The index uses the LL2Search, which must outlive it, so it is closed before data_ is
    // replaced.
    index_.reset();
    ASSERT_EQ(0, LL2Search::Open(name, directory, nullptr, &data_));
    // Additional sets are added before the index is opened, as it takes up only those that the
    // search has by then.
    for (const char* set : additional) ASSERT_EQ(0, data_->AddSet(set, directory));
    TIXOpenRequest open{directory, name, data_.get()};
    ASSERT_EQ(0, TIXDispatch(open));
    index_ = std::move(open.instance);
    features_ = open.features;
  }

  // Builds the set TST from data lines in a folder of the test and opens it. An additional set may
  // be defined within the same lines.
  void Compile(const std::string& lines, std::initializer_list<const char*> additional = {}) {
    const std::string head = "@set TST date=15/03/2026\n@order\nL1 S1 B1 P1 O1\n@data\n";
    ASSERT_EQ("",
              lldbuild::BuildDataSet(folder_.Write("t.set", head + lines), folder_.Path()).error);
    Open("TST", additional, folder_.Path().c_str());
  }

  std::string Search(std::string_view text, uint32_t limit = 25, TIXConstraint constraint = {}) {
    search_ = {index_.get(), text, limit, constraint};
    EXPECT_EQ(0, TIXDispatch(search_));
    std::string names;
    for (const TIXStageResult& result : *search_.results) {
      names += (names.empty() ? "" : ", ") + result.text;
    }
    return names;
  }

  // "High Street 52, Hill Lane 71" for the first result.
  std::string Step(std::string_view text, uint32_t flags = kStreets, uint32_t limit = 25,
                   uint32_t options = 0, TIXConstraint constraint = {}) {
    // Steps into result 0 with a listing threshold of 750, so a step into streets and
    // organisations can go beyond its limit and still list the streets.
    step_ = {index_.get(), 0, text, limit, 750, flags, options, constraint};
    EXPECT_EQ(0, TIXDispatch(step_));
    std::string names;
    for (const TIXReturnMatch& match : *step_.matches) {
      names += (names.empty() ? "" : ", ") + match.text + " " + std::to_string(match.position);
    }
    return kernel::ToUtf8(names);
  }

  TestFolder folder_;
  std::unique_ptr<LL2Search> data_;
  // Declared after data_ and therefore destroyed before it.
  OwnedIndex index_;
  TIXFeatureBits features_ = 0;
  TIXSearchRequest search_ = {};
  TIXStepRequest step_ = {};
};

TEST_F(TypedownIndexTest, LeadsFromPlacesAndPostcodesToWhatIsThere) {
  Open("GBR");
  EXPECT_EQ(0u, features_);
  EXPECT_EQ(Search("sample"),
            "Samplebury, Sample Green, Samplegreen, Sample Retail Park, Samples, Sampleshire");
  EXPECT_EQ("Sample Green, Samplegreen", Search("samplegreen", 1)) << "exact beyond the limit";

  EXPECT_EQ("AB1 2CD", Search("ab12cd"));
  EXPECT_EQ("High Street 53, Anytown Library 60", Step("", kStreetsAndOrganisations));
  EXPECT_EQ("Newtown", Search("newtown"));
  // kHasStreets is passed in as a leftover answer. The next check shows that it is cleared and
  // that only the question about boxes is answered.
  EXPECT_EQ("High Street 52, Hill Lane 71", Step("hi", kStreets, 25, kProbeBoxes | kHasStreets));
  EXPECT_EQ(kProbeBoxes | kHasBoxes, step_.option_flags);
  EXPECT_EQ("77 44", Step("77", kBoxes));

  EXPECT_EQ("", Step("12 high"));
  EXPECT_EQ("High Street 52", Step("12 high", kRetryWithoutNumber));
  EXPECT_EQ(3u, step_.skipped);
  EXPECT_EQ(kRetryWithoutNumber | kNumberSkipped, step_.step_flags);
  EXPECT_EQ("High Street 52", Step("flat 2, 25 high", kRetryWithoutNumber));
  // Only one character follows the number, which is too few for a retry.
  EXPECT_EQ("", Step("12 h", kRetryWithoutNumber));

  Search("glen example");
  EXPECT_EQ(kNoOrganisationsBelow | kNoBoxesBelow, search_.results->at(0).flags);
  // The place has addresses without a street. They appear as one match with an empty name, which a
  // step with a text does not find.
  EXPECT_EQ(" 4", Step(""));
  EXPECT_EQ(kIsStreet | kWithoutKey, step_.matches->at(0).flags);
  EXPECT_EQ("", Step("s"));

  // The search gave a single result, so index 1 names none. The step succeeds all the same,
  // without a result.
  step_ = {index_.get(), 1, "", 25};
  EXPECT_EQ(0, TIXDispatch(step_));
  EXPECT_EQ(nullptr, step_.result);
}

TEST_F(TypedownIndexTest, ListsTheStreetsAloneWhenOrganisationsCrowdThemOut) {
  Open("GBR");
  Search("anytown");
  EXPECT_EQ("Station Road 90", Step("s", kStreetsAndOrganisations, 2, kReportManyOrganisations));
  // The total still counts the organisations that were held back.
  EXPECT_EQ(6u, step_.total);
  EXPECT_EQ(kReportManyOrganisations | kManyOrganisations, step_.option_flags);
  // One street and one organisation are beyond the limit of 1, but a single organisation is listed
  // along with the streets.
  EXPECT_THAT(Step("st", kStreetsAndOrganisations, 1), testing::HasSubstr("90, Station Hotel"));
}

TEST_F(TypedownIndexTest, FollowsTheRulesOfTheDataSet) {
  Open("AUS");
  EXPECT_EQ(kBoxesAreScanned, features_);
  Search("exampleton");
  EXPECT_THAT(Step(""), testing::MatchesRegex("Creek Road [0-9]+, High Street [0-9]+"));
  // Scanned boxes are only counted: six in the total, none in the list.
  EXPECT_EQ("", Step("", kBoxes));
  EXPECT_EQ(6u, step_.total);

  Open("FRX");
  EXPECT_EQ("", Search("96123"));
  Search("96210");
  // The text is typed without the accent that the name carries.
  EXPECT_THAT(Step("eglise"), testing::StartsWith("Église "));

  Open("IRL");
  EXPECT_EQ(kWithoutBoxes, features_);
  Search("z45 a2f1");
  EXPECT_EQ(" " + std::to_string(search_.results->at(0).objects.at(0).position), Step(""));
}

TEST_F(TypedownIndexTest, KeepsOnlyWhatFulfilsAConstraint) {
  Open("AUS");
  EXPECT_EQ("2996, 2997, 2998, 2999", Search("2", 25, {"AUS,L11,NSW", "AUS"}));
  EXPECT_EQ("", Search("2", 25, {"AUS,L11,VIC", "AUS"}));
  EXPECT_EQ(0u, search_.total);
  Search("sampleton");
  Step("high");
  EXPECT_EQ(2u, step_.total);
  Step("high", kStreets, 25, 0, {"AUS,L11,VIC", "AUS"});
  // One of the two streets fails the constraint, and the total goes down with the list.
  EXPECT_EQ(std::pair(1u, size_t{1}), std::pair(step_.total, step_.matches->size()));
}

TEST_F(TypedownIndexTest, FindsWhatAdditionalSetsHoldAtTheirShiftedPositions) {
  Open("GBR", {"GBRNYB", "GBRNAM"});
  EXPECT_EQ("Samplebury", Search("samplebury"));
  const std::vector<TIXLinkInfo> links = search_.results->at(0).links;
  const std::string names = Step("", kOrganisations);
  EXPECT_THAT(names, testing::StartsWith("Red Lion 113, The Red Lion 113, Samplebury Brass Band"));
  LL2Data band;
  // The position of a match from an additional set must lead to that very organisation in the
  // joined data.
  ASSERT_EQ(0, data_->GetDataAt(step_.matches->back().position, &band));
  EXPECT_EQ("Samplebury Brass Band", datafiles::ElementName(band, {datafiles::kOrganisation}));

  // Another search replaces the results, so the list request has to rebuild them from the copied
  // links alone.
  Search("anytown");
  TIXListRequest list{index_.get(), links};
  ASSERT_EQ(0, TIXDispatch(list));
  EXPECT_EQ(names, Step("", kOrganisations));
  // Three links the index does not have: an index number of 3 when 0 to 2 are open, a link out of
  // range, and a link number that does not belong to its link.
  for (const TIXLinkInfo bad : {TIXLinkInfo{3, {}, links[0].link, 0}, TIXLinkInfo{0, {}, ~0u, 0},
                                TIXLinkInfo{0, {}, links[0].link, 1}}) {
    list.items = {&bad, 1};
    EXPECT_EQ(kNoSuchResult, TIXDispatch(list));
  }
}

// The base set has the 13 towns 10 to 22, and the additional set has them again along with Town
// 10a. That makes 14 names, which fit a limit of 14 only if equal keys count once.
TEST_F(TypedownIndexTest, TwinsInAdditionalSetsDoNotCountAgainstTheLimit) {
  std::string base, more = "@ads TSTNEW\n@order\nL1 S1 P1 O1\nL11:Town 10a; P11:1\n";
  for (int i = 10; i < 23; ++i) {
    base += kernel::Format("L11:Town %d; S11:High; P11:1\n", i);
    more += kernel::Format("L11:Town %d; S11:High; P11:1; O11:Shop\n", i);
  }
  Compile(base + more + "L11:Town 10; P11:Farm\n", {"TSTNEW"});
  EXPECT_THAT(Search("town", 14), testing::StartsWith("Town 10, Town 10a, Town 11"));
  EXPECT_EQ(14u, search_.total);
  // High is in both sets and must appear once, while Shop comes from the additional set alone. The
  // entry without a name comes from the line that has no street.
  EXPECT_THAT(Step("", kStreetsAndOrganisations), testing::MatchesRegex(" 1, High 2, Shop [0-9]+"));
}

// Three levels of nodes, where totals beyond the limit are estimated.
TEST_F(TypedownIndexTest, AgreesWithAPlainSearchInALargeTree) {
  std::set<std::string> names;
  std::string lines;
  // 100003 is prime, so the 6000 products leave different remainders, and the names are spread
  // over one to six digits.
  for (uint32_t i = 0; i < 6000; ++i) names.insert(std::to_string(i * 7919 % 100003));
  for (const std::string& name : names) lines += "L11:" + name + "; P11:1\n";
  Compile(lines);
  for (int number = 0; number < 1200; ++number) {
    const std::string text = std::to_string(number);
    // The colon follows 9 in ASCII, so for names made of digits this range holds just those that
    // begin with the text.
    const auto first = names.lower_bound(text), end = names.lower_bound(text + ":");
    const auto count = static_cast<uint32_t>(std::distance(first, end));
    for (const uint32_t limit : {25u, 750u}) {
      // Beyond the limit only the exact name is expected, if there is one; otherwise the loop
      // below collects all names in the range.
      std::string expected = names.contains(text) && count > limit ? text : "";
      for (auto name = first; count <= limit && name != end; ++name) {
        expected += (expected.empty() ? "" : ", ") + *name;
      }
      ASSERT_EQ(expected, Search(text, limit));
      ASSERT_EQ(count, search_.total) << text;
    }
  }
}

TEST_F(TypedownIndexTest, SurvivesAnyChangedByteAndNamesTheFile) {
  const TestKernel kernel;
  Open("GBR");
  const auto sound = index_->image->Entries<uint8_t>("TIXI");
  // Cutting the index off after 255 bytes must make opening fail with a read error.
  EXPECT_EQ(kReadFailed, OpenAreas(*index_, sound.first(255)));
  std::set<KXStatus> results;
  for (size_t place = 0; place < sound.size(); ++place) {
    // Each round starts from a fresh copy, so changes do not add up.
    std::vector<uint8_t> bytes(sound.begin(), sound.end());
    bytes[place] ^= static_cast<uint8_t>(0x81 + place);
    TIXInstance index;
    index.search = data_.get();
    index.image = index_->image;
    // Damage noticed on opening ends the round. Otherwise a search and a step have to cope with
    // the bytes.
    if (OpenAreas(index, bytes) != 0) continue;
    TIXSearchRequest search{&index, "an", 25};
    results.insert(TIXDispatch(search));
    TIXStepRequest step{&index, 0, "", 25, 750, kStreetsAndOrganisations};
    results.insert(TIXDispatch(step));
  }
  // Both outcomes must occur and no third one. The set is ordered, so the negative error comes
  // first.
  EXPECT_THAT(results, testing::ElementsAre(kReadFailed, 0));
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("/GBR.tpx"));
}

}  // namespace
}  // namespace typedown
