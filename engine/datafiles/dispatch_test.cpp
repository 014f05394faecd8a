// The door of the module: what it reports, and what it keeps to itself.
#include "engine/datafiles/dispatch.h"

#include <gmock/gmock.h>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/testing/sample_set.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace datafiles {
namespace {

using testing::ElementsAre;
using testing::IsSupersetOf;

// Takes a copy so that a request can be written in place, since LL2Dispatch wants a reference to a
// named object. Results are lost with the copy; tests that need them call LL2Dispatch themselves.
template <typename Request>
KXStatus Ask(Request request) {
  return LL2Dispatch(request);
}

TEST(Dispatch, NeedsAnOpenedSet) {
  // The inner braces fill the LL2Step base from which the request for a step inherits its members.
  EXPECT_EQ(kNotStarted, Ask(LL2FirstChildRequest{{nullptr}}));
  EXPECT_STREQ("Data-file access not started", KXErrorText(kNotStarted));
  EXPECT_EQ(kNotStarted, Ask(LL2ScanRequest{nullptr}));
  EXPECT_EQ(kNotStarted, Ask(LL2MultiScanRequest{nullptr}));
  EXPECT_EQ(kNotStarted, Ask(LL2CodeTextRequest{nullptr, CodeScheme::kSuffix}));
  // Closing is the exception: there is nothing to close, so it succeeds.
  EXPECT_EQ(0, Ask(LL2CloseRequest{nullptr}));
}

class OpenedSet : public testing::Test {
 protected:
  void SetUp() override {
    // Small letters and an extension must still find the set. Tests begin at position 5 unless
    // they move.
    LL2OpenRequest open{.name = "gbr.tpx", .directory = Folder(), .start = 5};
    ASSERT_EQ(0, LL2Dispatch(open));
    search_ = std::move(open.search);
  }
  const char* Folder() const { return sets_.folder.Path().c_str(); }

  sample::Sets sets_;
  // Declared after the folder, so it is destroyed first and the data set is closed before its
  // files go.
  std::unique_ptr<LL2Search> search_;
};

TEST_F(OpenedSet, EndsOfWalksAreNoErrors) {
  TestKernel kernel;
  // Position 5, where SetUp left the instance, has nothing below it.
  EXPECT_EQ(kNoSuchPosition, Ask(LL2FirstChildRequest{{search_.get()}}));
  // The base set has positions 0 to 17, so 18 is the first that does not exist.
  EXPECT_EQ(kNoSuchPosition, Ask(LL2SetPositionRequest{search_.get(), 18}));
  EXPECT_EQ(kNoSuchPosition, Ask(LL2ScanRequest{.search = search_.get(), .start = 18}));
  // The root has neither a parent nor a sibling, so both steps from it must fail.
  EXPECT_EQ(0, Ask(LL2SetPositionRequest{search_.get(), 0}));
  EXPECT_EQ(kNoSuchPosition, Ask(LL2ParentRequest{{search_.get()}}));
  EXPECT_EQ(kNoSuchPosition, Ask(LL2NextSiblingRequest{{search_.get()}}));
  EXPECT_EQ(kNoCodeText,
            Ask(LL2CodeTextRequest{
                .data = nullptr, .scheme = CodeScheme::kSuffix, .search = search_.get()}));
  // None of the answers above may have been recorded as an error, whereas the missing file below
  // must be.
  EXPECT_EQ(0, KXLastError());

  EXPECT_EQ(kFileNotFound, Ask(LL2AddSetRequest{search_.get(), "GBRNYB", Folder()}));
  EXPECT_EQ(kFileNotFound, KXLastError());
}

TEST_F(OpenedSet, OtherCountriesMayHaveOtherDates) {
  TestKernel kernel;
  lldbuild::OutputFiles files(Folder());
  lldbuild::StoreTree tree;
  sample::AddBase(tree);
  for (const char* name : {"IRL", "USA"}) {
    lldbuild::SetDescription set = sample::Description(name);
    // Only one of the two sets gets another Date, and both must open side by side.
    if (set.name == "USA") set.settings = "[KXDefault]\r\nDate=01/07/2025\r\n";
    ASSERT_EQ(0, WriteBaseSet(tree, set, files));
  }
  ASSERT_EQ(0, files.Commit());
  LL2OpenRequest one{"IRL", Folder()}, other{"USA", Folder()};
  EXPECT_EQ(0, LL2Dispatch(one));
  EXPECT_EQ(0, LL2Dispatch(other));
}

TEST_F(OpenedSet, RefersToTheSecondSetByTheNumbersOfItsFile) {
  LL2AdditionalSetsRequest sets{search_.get()};
  ASSERT_EQ(0, LL2Dispatch(sets));
  EXPECT_TRUE(sets.sets.empty());
  EXPECT_EQ(18u, sets.position_limit);

  ASSERT_EQ(0, Ask(LL2AddSetRequest{search_.get(), "GBRNAM", Folder()}));
  LL2AddSetRequest add{search_.get(), "GBRMOR", Folder(), kCacheIndex | kCacheData};
  ASSERT_EQ(0, LL2Dispatch(add));
  // The set added by the request before counts as well, although that request's own results were
  // dropped.
  EXPECT_EQ(2u, add.info.additional_sets.size());
  EXPECT_EQ(18 * sizeof(NodeEntry), add.info.description_levels.at(0));

  ASSERT_EQ(0, Ask(LL2SetPositionRequest{search_.get(), 24}));
  LL2ChainRequest chain{search_.get()};
  ASSERT_EQ(0, LL2Dispatch(chain));
  // 23 and 24 count through all joined sets. In the numbers of GBRMOR's own file they are 18 and
  // 19, as the reference below shows: GBRNAM, added first, takes the five positions 18 to 22.
  // Positions of the base set are the same in both.
  EXPECT_THAT(std::span(chain.positions).first(chain.count), ElementsAre(1, 2, 3, 4, 5, 23, 24, 0));
  LL2DataRef reference;
  ASSERT_EQ(0, LL2CurrentDataRef(search_.get(), reference));
  EXPECT_THAT(std::span(reference.positions).first(8), ElementsAre(1, 2, 3, 4, 5, 18, 19, 0));
  EXPECT_EQ(6, reference.range_offset);
  EXPECT_EQ(19u, reference.alternative_limit);
}

TEST_F(OpenedSet, MakesOneAddressOfAMemberOfARange) {
  ASSERT_EQ(0, Ask(LL2AddSetRequest{search_.get(), "GBRNAM", Folder()}));
  ASSERT_EQ(0, Ask(LL2SetPositionRequest{search_.get(), 19}));
  LL2GetPositionDataRequest resident{.search = search_.get(), .merge_ranges = true};
  ASSERT_EQ(0, LL2Dispatch(resident));
  // Cuts the resident's data at 5 and puts the first item of its range in place of the range. The
  // result must be house 12 in the High Street, without the resident's name.
  LL2MergeRequest house{
      .source = &resident.data, .cut = 5, .expand = &LL2GetRangeOfData(resident.data)->items[0]};
  ASSERT_EQ(0, LL2Dispatch(house));
  EXPECT_THAT(DescribeData(house.data),
              IsSupersetOf({"P1 5 5400 1:12", "S1 3 0400 1:High^Street"}));
  EXPECT_EQ(nullptr, house.data.FindObject(kName));
  LL2CodeTextRequest code{&house.data, CodeScheme::kSuffix};
  ASSERT_EQ(0, LL2Dispatch(code));
  EXPECT_EQ("1F", code.text);
}

}  // namespace
}  // namespace datafiles
