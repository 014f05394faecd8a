// The door of the typedown index, which leads from the first letters of a place or postcode to its
// positions in the data, and from one of them to the streets, organisations or PO boxes there.
//
//   TIXSearchRequest search{.instance = index, .text = "anyt", .limit = 25};
//   RETURN_IF_ERROR(TIXDispatch(search));
//   TIXStepRequest step{.instance = index, .index = 0, .text = "hi", .limit = 25};
//   RETURN_IF_ERROR(TIXDispatch(step));
//   for (const TIXReturnMatch& street : *step.matches) ...
//
// An instance belongs to one thread at a time and remembers its last search and its last step.
// Damaged data give -1012. The index holds names only: addresses are read from the LL2Search.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/collation.h"
#include "kernel/types.h"

class LL2Search;
struct TIXInstance;

namespace typedown {

inline constexpr KXStatus kNoSuchResult = -8411;
inline constexpr uint32_t kHighestLimit = 1000;
inline constexpr size_t kLongestKey = 159;

// What can be chosen below a place or postcode; the lowest two bits of the step flags.
inline constexpr uint32_t kStreets = 0;
inline constexpr uint32_t kOrganisations = 1;
inline constexpr uint32_t kBoxes = 2;
inline constexpr uint32_t kStreetsAndOrganisations = 3;
inline constexpr uint32_t kKindMask = 3;
inline constexpr size_t kKinds = 3;

// The further step flags.
inline constexpr uint32_t kProbeOnly = 0x10;
inline constexpr uint32_t kCanStep = 0x20;  // the answer of a probe
inline constexpr uint32_t kRetryWithoutNumber = 0x80;
inline constexpr uint32_t kNumberSkipped = 0x40000;  // the answer of that retry

// Option flags of a step: questions in the high half, answers in the low one.
inline constexpr uint32_t kProbeStreets = 0x10000;
inline constexpr uint32_t kProbeOrganisations = 0x20000;
inline constexpr uint32_t kProbeBoxes = 0x40000;
inline constexpr uint32_t kReportManyOrganisations = 0x2000000;
inline constexpr uint32_t kHasStreets = 0x1;
inline constexpr uint32_t kHasOrganisations = 0x2;
inline constexpr uint32_t kHasBoxes = 0x4;
inline constexpr uint32_t kManyOrganisations = 0x200;  // only the streets are listed

// Flags of a first-stage result.
inline constexpr uint32_t kNoStreetsBelow = 0x10;
inline constexpr uint32_t kNoOrganisationsBelow = 0x20;
inline constexpr uint32_t kNoBoxesBelow = 0x40;
inline constexpr uint32_t kNothingBelow = 0x70;

// Flags of a match of a step.
inline constexpr uint32_t kIsStreet = 0x1;
inline constexpr uint32_t kIsOrganisation = 0x2;
inline constexpr uint32_t kIsBox = 0x4;
inline constexpr uint32_t kFoundByScan = 0x400;    // added by the typedown server
inline constexpr uint32_t kWithoutKey = 0x400000;  // stands for addresses without a street

// Bits of TIXFeatureBits: what holds for the base set and all additional ones together.
inline constexpr uint32_t kWithoutStreets = 0x1;
inline constexpr uint32_t kWithoutOrganisations = 0x2;
inline constexpr uint32_t kWithoutBoxes = 0x4;
inline constexpr uint32_t kBoxesAreScanned = 0x8;  // they are counted, but found in the data only

inline constexpr uint32_t kNoList = 0xFFFFFFFF;

struct IndexCloser {
  void operator()(TIXInstance* instance) const;
};
using OwnedIndex = std::unique_ptr<TIXInstance, IndexCloser>;  // letting it go closes the index

}  // namespace typedown

using TIXFeatureBits = uint32_t;

// A node of the tree that carries a key's name.
struct TIXDataObject {
  uint32_t position = 0;
  bool is_target = false;  // it is an address itself, and is listed by a step without text
  uint32_t boxes = 0;      // below it, where boxes are scanned
  uint32_t first_box = 0, box_range = 0;

  // For the typedown server.
  uint32_t item_word = 0;
  std::string text = {};
};

// Where one index keeps what can be chosen below a key.
struct TIXLinkInfo {
  uint16_t index = 0;                                 // 0 the base set, n the n-th additional set
  std::array<uint32_t, typedown::kKinds> lists = {};  // kNoList: nothing of that kind
  uint32_t link = 0, link_number = 0;
};

// A place or postcode that was found. All places of one name are one result.
struct TIXStageResult {
  std::string text = {};
  std::vector<TIXDataObject> objects = {};  // by ascending position
  uint32_t flags = 0;
  bool exact = false;
  std::vector<TIXLinkInfo> links = {};
  uint32_t parent_position = 0;  // for the typedown server
  // Some places of the name were left out of the objects, but the links still lead to what lies
  // there.
  bool is_narrowed = false;
};

// A street, organisation or box that a step lists.
struct TIXReturnMatch {
  std::string text = {};
  uint32_t position = 0;
  uint32_t flags = 0;
};

// Opens the index of a base set, and those of the additional sets that `search` has by then.
struct TIXOpenRequest {
  const char* directory;
  const char* name;
  LL2Search* search;  // must outlive the index; its current position is left alone

  typedown::OwnedIndex instance = {};
  TIXFeatureBits features = 0;
};
[[nodiscard]] KXStatus TIXDispatch(TIXOpenRequest& request);

// A condition for LL2TestElementCondition, "USA,L11,CA", and the data set that is being searched.
struct TIXConstraint {
  std::string_view text = {};  // empty: none
  std::string_view data_set = {};
};

// The first stage: the places and postcodes that begin with a text.
struct TIXSearchRequest {
  TIXInstance* instance;
  std::string_view text;
  uint32_t limit;  // at most kHighestLimit
  TIXConstraint constraint = {};

  uint32_t total = 0;  // estimated when it is beyond the limit
  // In ascending order; only the exact ones when the total is beyond the limit. The list is the
  // instance's own until its next search. The caller may sort and merge it: steps count in it.
  std::vector<TIXStageResult>* results = nullptr;
};
[[nodiscard]] KXStatus TIXDispatch(TIXSearchRequest& request);

// The second stage: the names of one kind below a result of the last search that begin with a text.
// An index that names no result reports -8411, finds nothing and succeeds.
struct TIXStepRequest {
  static constexpr int32_t kAsBefore = -2;  // result 0, with the lists of the step before

  TIXInstance* instance;
  int32_t index;
  std::string_view text;
  uint32_t limit;  // at most kHighestLimit
  // Beyond the limit but within this, a step into streets and organisations lists the streets.
  uint32_t listing_threshold = 0;
  uint32_t step_flags = typedown::kStreets;  // in and out
  uint32_t option_flags = 0;                 // in and out
  TIXConstraint constraint = {};

  uint32_t total = 0;    // for scanned boxes their number, of which none is listed
  uint32_t skipped = 0;  // characters of a house number that the retry passed over
  // Only the exact ones when the total is beyond the limit. The instance's own until its next step;
  // the caller may add to it.
  std::vector<TIXReturnMatch>* matches = nullptr;
  TIXStageResult* result = nullptr;  // stepped into; none for a bad index
};
[[nodiscard]] KXStatus TIXDispatch(TIXStepRequest& request);

// Makes the results of an earlier search anew from their links, without texts, as if they had just
// been found. The links may come from outside: -8411 for one that the index does not have.
struct TIXListRequest {
  TIXInstance* instance;
  std::span<const TIXLinkInfo> items;  // their lists are not read

  std::vector<TIXStageResult>* results = nullptr;
};
[[nodiscard]] KXStatus TIXDispatch(TIXListRequest& request);
