/*
 * Checks both kinds of scan against a small sample tree made of base data and a further set, whose
 * nodes are known here by their positions. Most tests run tables of cases and compare the reported
 * positions in order, so a change to the sample data shifts the expected numbers. The others look
 * closely at one hit, at scans started from a callback, and at how a scan ends early.
 */
#include "engine/datafiles/scans/scan.h"

#include <gmock/gmock.h>

#include "engine/datafiles/testing/sample_set.h"

namespace datafiles {
namespace {

using testing::ElementsAre;

// Holds the sample data and one open instance, made anew for each test, so a position set in one
// test does not carry over to the next.
class ScanTest : public testing::Test {
 protected:
  // A template because single and multiple text scans have request types of their own; the
  // overload of LL2Dispatch follows from the type.
  template <typename Request, typename Callback>
  static KXStatus Run(Request& request, Callback callback) {
    request.callback = callback;
    return LL2Dispatch(request);
  }
  // Positions of the hits, in the order in which they are reported.
  std::vector<uint32_t> Scan(ScanKind kind, uint32_t start, std::string_view text,
                             std::span<const DDFElementCode> elements = {}) {
    LL2ScanRequest request{search_.get()};
    request.kind = kind;
    request.start = start;
    request.text = text;
    request.elements = elements;
    std::vector<uint32_t> hits;
    EXPECT_EQ(0, Run(request, [&](const LL2ScanHit& hit) {
                // The deepest level comes first among the items, so this is the position of the
                // node itself.
                hits.push_back(hit.items[0].position);
                return 0;
              }));
    return hits;
  }

  // Must stand before the instance, which is opened from it and has to be destroyed first.
  sample::Sets sets_;
  std::unique_ptr<LL2Search> search_ = sets_.Open({"GBRNAM", "GBRMOR"});
};

// The kind decides how far down hits go. For "12 high street", entries stop at house 5, while
// addresses below 2 include 5 and also 19, who lives there. With matches, "high street 25 rose"
// from street 3 gives 6 alone: the street is counted from the start, and 7 and 8 below add no
// further fit.
TEST_F(ScanTest, FindsWhatIsTyped) {
  struct Case {
    ScanKind kind;
    uint32_t start;
    const char* text;
    std::vector<uint32_t> hits;
  };
  const Case cases[] = {
      // The uppermost node at which all words are found.
      {ScanKind::kEntries, 0, "anytown", {2}},
      {ScanKind::kEntries, 0, "High Street", {3, 16}},
      {ScanKind::kEntries, 0, "high str newtown", {}},  // only the last word may be unfinished
      {ScanKind::kEntries, 0, "newtown high str", {3}},
      {ScanKind::kEntries, 0, "12 high street anytown", {5}},
      {ScanKind::kEntries, 0, "12 high street", {5, 17}},
      {ScanKind::kEntries, 3, "high street", {}},  // the start is not searched
      {ScanKind::kEntries, 0, "alex sample", {19}},
      {ScanKind::kEntries, 0, "example", {20, 21, 25}},
      {ScanKind::kEntries, 0, "flat 3 rose house", {8}},
      // Who lives in one house of a run does not live in the others.
      {ScanKind::kEntries, 0, "14 kim", {24}},
      {ScanKind::kEntries, 0, "12 kim", {}},
      {ScanKind::kAddresses, 2, "12 high street", {5, 19}},
      // Addresses at or below it. A house with flats is one through its placeholder.
      {ScanKind::kAddresses, 0, "rose house", {7, 8}},
      {ScanKind::kEntryAddresses, 0, "station road", {14, 20, 21, 25}},
      {ScanKind::kAddresses, 0, "bury", {}},
      // The start counts as typed, and further fits are reported too.
      {ScanKind::kMatches, 3, "high street 25 rose", {6}},
      {ScanKind::kMatches, 3, "12", {5, 18}},
      {ScanKind::kTermMatches, 14, "road 007 sam", {25}},
  };
  // The text is printed with a failure, since one loop runs all cases and goes on after a
  // mismatch.
  for (const Case& c : cases) EXPECT_EQ(c.hits, Scan(c.kind, c.start, c.text)) << c.text;
}

// Without a text, entries are the nearest listed elements, and a hit hides what lies below it.
// From 3, the postcodes 4 and 9 give way to 5, 6 and 10. From 2, the premises end at 6, and flat 8
// appears only when the scan starts at 6.
TEST_F(ScanTest, ListsWhatIsNextBelow) {
  const DDFElementCode streets[] = {{kStreet, kAnyElement, kAnyElement}};
  const DDFElementCode flats[] = {{kPremise, 1, 0}};
  const DDFElementCode placeholders[] = {{kPlaceholder, kAnyElement, kAnyElement}};
  const DDFElementCode premises[] = {{kPremise, 0, kAnyElement}};
  struct Case {
    uint32_t start;
    std::span<const DDFElementCode> elements;
    std::vector<uint32_t> hits;
  };
  const Case cases[] = {
      {0, {}, {1}},
      {0, streets, {3, 12, 16}},
      {2, {}, {3, 12}},
      {3, {}, {5, 6, 10}},  // houses, not their postcodes
      {5, {}, {19, 24}},    // in place of the members, who lives there
      {6, {}, {7, 8}},      // the house itself first
      {2, premises, {5, 6, 10, 14}},
      {6, flats, {8}},
      {6, placeholders, {7}},
      {16, {}, {17, 22}},
      {14, {}, {20, 21, 25}},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(c.hits, Scan(ScanKind::kEntries, c.start, "", c.elements)) << c.start;
  }
  // House 6 is missing because its placeholder 7 stands for it, while 5 is an address although 19
  // and 24 live there.
  EXPECT_THAT(Scan(ScanKind::kAddresses, 4, ""), ElementsAre(5, 7, 8, 19, 24));
}

// From start 1 the path to the hit is 5, 4, 3, 2, which makes four items with the deepest first.
// The start itself gets none.
TEST_F(ScanTest, ReportsThePathWithWhatFits) {
  LL2ScanRequest request{search_.get()};
  request.start = 1;
  request.text = "12 High Street, Newtown";
  int hits = 0;
  EXPECT_EQ(0, Run(request, [&](const LL2ScanHit& hit) {
              ++hits;
              EXPECT_EQ(4u, hit.items.size());
              EXPECT_EQ(5u, hit.items[0].position);
              EXPECT_EQ(kPremise, hit.items[0].object);
              EXPECT_EQ(kMatchMember | kMatchWhole | kMatchDeliveryPoint, hit.items[0].flags);
              EXPECT_EQ(5u, hit.items[0].member);
              EXPECT_EQ(4u, hit.items[1].position);  // the postcode was not typed
              EXPECT_EQ(0u, hit.items[1].flags);
              // "High Street" begins at offset 3 of the typed text, after "12 ", and is 11
              // characters long.
              EXPECT_EQ(3u, hit.items[2].start);
              EXPECT_EQ(11u, hit.items[2].length);
              // The place is found as "anytown" too, so "Newtown" fits it by another of its names.
              EXPECT_EQ(kMatchWhole | kMatchOtherName, hit.items[3].flags);
              EXPECT_EQ(1, hit.items[3].match_number);
              EXPECT_EQ("12", hit.text);
              // The range in the record has been narrowed to the member found, so it now begins
              // with 12.
              EXPECT_EQ("12", LL2GetRangeOfData(*hit.data)->items[0].psMatch);
              EXPECT_FALSE(hit.leaf);  // residents are known
              return 0;
            }));
  // Without this, a scan that reports nothing would pass, as the checks above run only inside the
  // callback.
  EXPECT_EQ(1, hits);
}

// In the case of "Rose", 6 fits in part and is followed by the addresses 7 and 8, which have no
// kind bits and no text because nothing fits them by themselves.
TEST_F(ScanTest, ReportsDeepestFitOfSeveralTextsWithItsAddresses) {
  struct Case {
    uint32_t start;
    std::vector<LL2ScanText> texts;
    std::string hits;  // position, "." for an address, kind bits and text of the first item
  };
  const DDFElementCode names[] = {{kName, kAnyElement, kAnyElement}};
  const DDFElementCode postcodes[] = {{kPostcode, kAnyElement, kAnyElement}};
  // The empty braces after a text leave its elements unset, so any may fit. The empty span in the
  // last case is a list with nothing in it, which admits postcodes only.
  const Case cases[] = {
      {3, {{"12", {}}}, "5.1:12 18.1:12 "},  // base data and residents are judged apart
      {3, {{"Flat 3", {}}, {"Rose House", {}}}, "8.1:3 "},
      {3, {{"Rose", {}}}, "6:4:Rose 7.0: 8.0: "},
      {3, {{"the", {}}, {"house", names}}, ""},
      {12, {{"Sam", names}, {"7", {}}}, "14.1:7 25:1:Sam "},
      {3, {{"AB1 2CE", {std::span<const DDFElementCode>()}}}, "9:1:AB1 2CE 11.0: "},
  };
  for (const Case& c : cases) {
    LL2MultiScanRequest request{search_.get()};
    request.start = c.start;
    request.texts = c.texts;
    // The request keeps just a view of the list, so the array has to outlive the run. Its spelling
    // differs in case from the typed "the", which must still be ignored.
    const std::string stop_words[] = {"The"};
    request.stop_words = stop_words;
    request.no_partial_elements = postcodes;
    std::string hits;
    EXPECT_EQ(0, Run(request, [&](const LL2ScanHit& hit) {
                const LL2MatchItem& item = hit.items[0];
                // For example, "5.1:12 " is position 5, a leaf, kind bits 1 and the found text 12.
                hits += std::to_string(item.position) + (hit.leaf ? "." : ":") +
                        std::to_string(item.flags & kMatchKinds) + ":" + std::string(hit.text) +
                        " ";
                // The starts 3 and 12 lie below the place, and records begin below the start.
                EXPECT_EQ(nullptr, hit.data->FindObject(kPlace));
                return 0;
              }));
    EXPECT_EQ(c.hits, hits);
  }
}

// The outer scan finds the streets 3 and 16, and each inner one finds the house numbered 12 below
// its street, 5 and 17. The outer scan must go on undisturbed although the inner ones use the same
// instance and thread.
TEST_F(ScanTest, CallbacksMayUseTheInstance) {
  ASSERT_EQ(0, search_->SetPosition(12));
  LL2ScanRequest request{search_.get()};
  request.text = "high street";
  std::vector<uint32_t> below;
  EXPECT_EQ(0, Run(request, [&](const LL2ScanHit& hit) {
              LL2ScanRequest inner{search_.get()};
              inner.start = hit.items[0].position;
              inner.text = "12";
              EXPECT_EQ(0, search_->SetPosition(inner.start));
              // The inner result is handed on as that of the outer callback, so a failure inside
              // would end both scans.
              return Run(inner, [&](const LL2ScanHit& premise) {
                below.push_back(premise.items[0].position);
                return 0;
              });
            }));
  EXPECT_THAT(below, ElementsAre(5, 17));
  // Each callback has moved the instance, to 3 and then to 16, yet the outer scan puts it back to
  // 12.
  EXPECT_EQ(12u, search_->Position());
}

TEST_F(ScanTest, EndsWhenACallbackSaysSo) {
  LL2ScanRequest request{search_.get()};
  request.kind = ScanKind::kAddresses;
  int hits = 0;
  // The sample has more than two addresses, so a count of 2 shows that the scan stopped at once
  // and passed the callback's value through.
  EXPECT_EQ(-4365, Run(request, [&](const LL2ScanHit&) { return ++hits == 2 ? -4365 : 0; }));
  EXPECT_EQ(2, hits);
  // No node has this position, so the scan returns before it reads any.
  request.start = 999;
  EXPECT_EQ(kNoSuchPosition, Run(request, [](const LL2ScanHit&) { return 0; }));
}

}  // namespace
}  // namespace datafiles
