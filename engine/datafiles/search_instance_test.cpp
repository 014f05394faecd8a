/*
 * Checks LL2Search, which joins a base address tree with additional sets and is moved through them
 * node by node, against the small sets that sample::Sets writes to a folder. A test opens the sets
 * it needs, moves by position or by steps, and compares positions, record texts or status codes
 * with fixed values. Base nodes have the positions 0 to 17; additional sets are numbered from 18
 * on in the order in which they are added. The expected numbers therefore depend on the order of
 * names given to Open and on the shape of the sample tree.
 */
#include "engine/datafiles/search_instance.h"

#include <gmock/gmock.h>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/testing/sample_set.h"

namespace datafiles {
namespace {

using testing::ElementsAre;

class SearchInstance : public testing::Test {
 protected:
  // The node and everything below it, by steps to children, siblings and back to parents.
  static void Walk(LL2Search& search, std::vector<uint32_t>* met) {
    met->push_back(search.Position());
    KXStatus status = search.FirstChild();
    // At a leaf the failed step has left the search where it was, so there is nothing to climb
    // back from.
    if (status == kNoSuchPosition) return;
    ASSERT_EQ(0, status);
    do {
      // The inner call ends on the child it began with; NextSibling relies on that to find the
      // following one.
      Walk(search, met);
    } while (search.NextSibling() == 0);
    // The last NextSibling failed and stayed on the last child, so one step up restores the node
    // this call began with.
    ASSERT_EQ(0, search.Parent());
  }
  // ASSERT_EQ returns without a value and fits only void functions such as Walk, hence EXPECT_EQ
  // here.
  static std::vector<uint32_t> WalkFrom(LL2Search& search, uint32_t position) {
    std::vector<uint32_t> met;
    EXPECT_EQ(0, search.SetPosition(position));
    Walk(search, &met);
    return met;
  }
  // Element codes and texts in the record's order.
  static std::string Texts(const LL2Data& data) {
    std::string texts;
    for (const LL2Object& object : data.objects) {
      for (const LL2Level& level : object.levels) {
        for (const LL2Tag& tag : level.tags) {
          texts +=
              DDFElementToText({object.type, level.number, tag.number}) + ":" + tag.sTagData + ";";
        }
        // A range keeps its numbers and texts in items, not in tags, so the bare word only shows
        // that one is there.
        if (!level.range.empty()) texts += "range;";
      }
    }
    return texts;
  }

  // Each test gets a fixture of its own, so files replaced or removed by one test are whole again
  // in the next.
  sample::Sets sets_;
};

TEST_F(SearchInstance, WalksTheBaseDataInTheOrderOfPositions) {
  auto search = sets_.Open();
  // 15 is missing because it is a sibling of 2: Walk steps on among children, not beside the node
  // it starts from.
  EXPECT_THAT(WalkFrom(*search, 2), ElementsAre(2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14));
  EXPECT_EQ(18u, search->PositionLimit());
}

TEST_F(SearchInstance, JoinsAdditionalSetsBelowTheirBaseNodes) {
  auto search = sets_.Open({"GBRNAM", "gbrmor"});
  // GBRNAM has 18 to 22 and GBRMOR 23 to 25. Below 5 come 18 with its child 19, then 23 with 24.
  EXPECT_THAT(WalkFrom(*search, 5), ElementsAre(5, 18, 19, 23, 24));
  EXPECT_THAT(WalkFrom(*search, 14), ElementsAre(14, 20, 21, 25));
  EXPECT_THAT(WalkFrom(*search, 16), ElementsAre(16, 17, 22));
  // 18 base nodes, 5 of GBRNAM and 3 of GBRMOR.
  EXPECT_EQ(26u, WalkFrom(*search, 0).size());

  // The other way round, the same nodes change their numbers.
  auto other = sets_.Open({"GBRMOR", "GBRNAM", "GBRNAM"});
  EXPECT_THAT(WalkFrom(*other, 14), ElementsAre(14, 20, 23, 24));
  // GBRNAM was named twice; the second AddSet succeeds too but adds no further entry.
  ASSERT_EQ(2u, other->AdditionalSets().size());
  const LL2SetInfo& names = other->AdditionalSets()[1];
  EXPECT_EQ("GBRNAM", names.name);
  EXPECT_EQ("GBN", names.key);
  EXPECT_EQ(21u, names.first_position);
  // The last position is inclusive: five nodes from 21 on end at 25.
  EXPECT_EQ(25u, names.last_position);
  EXPECT_FALSE(names.suppression);
  EXPECT_TRUE(other->AdditionalSets()[0].suppression);
}

TEST_F(SearchInstance, EndsOfWalksLeaveThePositionAlone) {
  auto search = sets_.Open();
  uint16_t object = 0;
  uint32_t position = 77;
  EXPECT_EQ(kNoSuchPosition, search->NextSibling());
  EXPECT_EQ(kNoSuchPosition, search->Parent());
  // The mark is accepted and stripped: Position gives a plain 1 further down.
  ASSERT_EQ(0, search->SetPosition(1 | kPositionMark, &object));
  EXPECT_EQ(kCountry, object);
  EXPECT_EQ(kNoSuchPosition, search->SetPosition(18));
  EXPECT_EQ(kNoSuchPosition, search->NextSibling());
  EXPECT_EQ(1u, search->Position());
  EXPECT_EQ(0, search->Parent(&position, &object));
  EXPECT_EQ(0u, position);
  EXPECT_EQ(0xFFFF, object);
}

TEST_F(SearchInstance, RecordsListTheNodeBeforeItsAncestors) {
  auto search = sets_.Open();
  LL2Data data;
  ASSERT_EQ(0, search->GetData(&data));
  EXPECT_TRUE(data.objects.empty());
  ASSERT_EQ(0, search->SetPosition(8));
  ASSERT_EQ(0, search->GetData(&data));
  // The record climbs by parents: 8, 6, 4, 3, 2, 1. The placeholder 7 is a sibling of 8 and so has
  // no part in it.
  EXPECT_EQ(
      "range;P11:25;P12:Rose House;C11:AB1 2CD;S11:High\x11Street;L21:Anytown\x05Newtown;"
      "X11:United Kingdom;X12:GBR;",
      Texts(data));
  EXPECT_EQ("", data.data_set);
  EXPECT_EQ(18u, data.position_limit);
  const LL2RangeItem& flats = LL2GetRangeOfData(data)->items[0];
  EXPECT_EQ("Flat\x11", flats.ptTag[0].sTagData);
  EXPECT_EQ(1, flats.wLevelNum);
  // With 3 the record stops short of the street at position 3, which leaves the nodes 8, 6 and 4.
  ASSERT_EQ(0, search->GetData(&data, 3));
  EXPECT_EQ("range;P11:25;P12:Rose House;C11:AB1 2CD;", Texts(data));
}

TEST_F(SearchInstance, RecordsOfAdditionalSetsSayWhoseTheyAre) {
  auto search = sets_.Open({"GBRNAM", "GBRMOR"});
  LL2Data data;
  ASSERT_EQ(0, search->GetDataAt(24, &data));
  // The closing X12:GBM is no stored element of a node but the key of the set, behind the
  // country's own X12:GBR.
  EXPECT_EQ(
      "N11:Specimen;N21:Kim;P11:14;range;C11:AB1 2CD;S11:High\x11Street;"
      "L21:Anytown\x05Newtown;X11:United Kingdom;X12:GBR;X12:GBM;",
      Texts(data));
  EXPECT_EQ("GBRMOR", data.data_set);
  EXPECT_EQ(23u, data.position_base);
  EXPECT_EQ(18u, data.position_limit);
  const LL2Level& premise = data.FindObject(kPremise)->levels[0];
  EXPECT_EQ(23u, premise.dwPos);
  EXPECT_EQ(5u, premise.dwMergedDplPos);
  // Members count from 0: the range at 5 starts at 2 in steps of 2, so member 6 is 2 + 6 x 2 = 14.
  EXPECT_EQ(6u, premise.dwMergedRangeOffset);
  EXPECT_EQ(kLevelMerged | kLevelDeliveryPoint | kLevelAdditional | kLevelSuppressed,
            premise.wAdsFlags);
  EXPECT_EQ(sample::kEnd | kLevelHasAdditional, data.FindObject(kRange)->levels[0].wAdsFlags);

  // Records that know only the lower part of an address are merged with what was known before.
  LL2Data known;
  LL2DataRef reference;
  ASSERT_EQ(0, search->GetDataAt(4, &known));
  ASSERT_EQ(0, search->GetDataAt(24, &data, 4));
  MergeData(known, data);
  LL2BuildDataRef(known, reference);
  // The key arrives with the lower part and has to survive the merge into a record of base data
  // alone.
  EXPECT_EQ("GBM", reference.key);

  // Only what has additional data below carries the mark.
  ASSERT_EQ(0, search->GetDataAt(11, &data));
  // Nothing is grafted at or below the premise 10, but the street 3 also has the range 5 below it,
  // which carries grafts.
  EXPECT_EQ(0, data.FindObject(kPremise)->levels[0].wAdsFlags & kLevelHasAdditional);
  EXPECT_NE(0, data.FindObject(kStreet)->levels[0].wAdsFlags & kLevelHasAdditional);
}

TEST_F(SearchInstance, AdditionalSetAloneHangsBelowTheRoot) {
  std::unique_ptr<LL2Search> search;
  ASSERT_EQ(0, LL2Search::Open("gbrnam", sets_.folder.Path().c_str(), nullptr, &search));
  // Without base data the set keeps its numbers from 18 on, and its grafted nodes become children
  // of the root.
  EXPECT_THAT(WalkFrom(*search, 0), ElementsAre(0, 18, 19, 20, 21, 22));
  EXPECT_EQ(kNoSuchPosition, search->SetPosition(5));
  LL2Data data;
  ASSERT_EQ(0, search->GetDataAt(19, &data));
  EXPECT_EQ("N11:Sample;N21:Alex;P11:12;X12:GBN;", Texts(data));
}

TEST_F(SearchInstance, ShowsTheUppermostOfThePositionsGiven) {
  auto search = sets_.Open({"GBRNAM"});
  std::span<const uint32_t> shown;
  const uint32_t positions[] = {19, 16 | kPositionMark, 5, 5, 22, 10, 20};
  ASSERT_EQ(0, search->PositionsToShow(positions, &shown));
  // 19 goes because it is below 5, and 22 because it is below 16; the second 5 is dropped. 20
  // stays, as its parent 14 was not given.
  EXPECT_THAT(shown, ElementsAre(5, 10, 16, 20));
  ASSERT_EQ(0, search->CollectItemPositions(0, &shown));
  EXPECT_THAT(shown, ElementsAre(1));
  ASSERT_EQ(0, search->SetPosition(19));
  ASSERT_EQ(0, search->Chain(&shown));
  EXPECT_THAT(shown, ElementsAre(1, 2, 3, 4, 5, 18, 19));
}

TEST_F(SearchInstance, FollowsLinksToAdditionalSets) {
  auto search = sets_.Open({"GBRNAM", "GBRMOR"});
  std::vector<LinkedSet> sets;
  ASSERT_EQ(0, search->GetLinkedSets(14, &sets));
  ASSERT_EQ(2u, sets.size());
  EXPECT_EQ("GBRMOR", sets[1].name);
  EXPECT_EQ(kName, sets[1].object);
  EXPECT_EQ(kLevelAdditionalEnd | kLevelAdditional | kLevelSuppressed, sets[1].flags);

  std::vector<uint32_t> positions = {14, 5}, members = {kNoMember, 6};
  ASSERT_EQ(0, search->ExpandResultPositions(&positions, &members));
  // Member 6 of the range is number 14, so of the nodes grafted at 5 only 23 is added; 18 stands
  // for member 5. The result is sorted, and 5 keeps its member in the parallel list.
  EXPECT_THAT(positions, ElementsAre(5, 14, 20, 21, 23, 25));
  EXPECT_THAT(members, ElementsAre(6, kNoMember, kNoMember, kNoMember, kNoMember, kNoMember));

  LL2Data data, related;
  bool found = false;
  ASSERT_EQ(0, search->GetDataAt(5, &data));
  ASSERT_EQ(0, search->GetRelatedData(data, kRelatedLinkedSets, &related, &found));
  EXPECT_FALSE(found);  // no member is chosen
  LL2GetRangeOfData(data)->items[0].psMatch = "12";
  ASSERT_EQ(0, search->GetRelatedData(data, kRelatedLinkedSets, &related, &found));
  EXPECT_TRUE(found);
  // 12 is member 5 of the range, for which node 18 of GBRNAM stands.
  EXPECT_EQ("P11:12;", Texts(related));
}

TEST_F(SearchInstance, KnowsWhereAddressesAreComplete) {
  auto search = sets_.Open({"GBRNAM"});
  std::string complete;
  for (uint32_t position = 0; position < 23; ++position) {
    bool is_complete = false;
    ASSERT_EQ(0, search->IsComplete(position, &is_complete));
    if (is_complete) complete += std::to_string(position) + " ";
  }
  // 6 ends the base data but is no delivery point and does not count, while its placeholder 7
  // does. 14 counts although residents hang below it.
  EXPECT_EQ("7 8 11 14 17 19 20 21 22 ", complete);
}

TEST_F(SearchInstance, RefusesFilesOfAnotherRelease) {
  lldbuild::OutputFiles files(sets_.folder.Path());
  lldbuild::StoreTree base;
  sample::AddBase(base);
  lldbuild::StoreTree residents(base);
  sample::AddResidents(residents);
  lldbuild::SetDescription other = sample::Description("GBRNAM");
  other.build = 2;
  // This instance has to be opened before the commit, while the builds of GBRNAM and GBR still
  // agree.
  auto open = sets_.Open({"GBRNAM"});
  ASSERT_EQ(0, WriteAdditionalSet(residents, other, files));
  ASSERT_EQ(0, files.Commit());
  EXPECT_EQ(kOtherRelease, sets_.Open()->AddSet("GBRNAM", sets_.folder.Path().c_str()));
  // Who has the old file open keeps it.
  EXPECT_EQ(0, open->SetPosition(22));
  EXPECT_EQ(0, open->Parent());
}

TEST_F(SearchInstance, ReportsMissingFiles) {
  std::unique_ptr<LL2Search> search;
  EXPECT_EQ(-1010, LL2Search::Open("USA", sets_.folder.Path().c_str(), nullptr, &search));
  // The word index is needed for opening too, not just the tree.
  std::filesystem::remove(sets_.folder.Path("GBR.tpx"));
  EXPECT_EQ(-1010, LL2Search::Open("GBR", sets_.folder.Path().c_str(), nullptr, &search));
}

}  // namespace
}  // namespace datafiles
