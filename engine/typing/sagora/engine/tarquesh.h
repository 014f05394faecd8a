// The door of Tarquesh, the search behind Sagora. It takes terms of which the caller knows what
// they are ("12" a house number, "high st" a street), asks the dictionary where enough of them
// meet, looks for the numbers in the data below those places, and gives the addresses, best first.
//
// It opens the data itself and sends no messages. An instance serves one caller at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/settings/records/habits.h"
#include "kernel/element_code.h"
#include "kernel/types.h"

struct HKDataMap_t;
struct TQEInstance;

namespace tarquesh {

inline constexpr KXStatus kNotStarted = -8900;
inline constexpr KXStatus kNoProfile = -8902;
inline constexpr KXStatus kTooManyMatches = -8904;
inline constexpr KXStatus kTimedOut = -8905;

// Bits of TQETerm::flags that a caller sets.
inline constexpr uint16_t kScanned = 0x1000;   // is looked for in the data, not in the dictionary
inline constexpr uint16_t kPrefix = 0x2000;    // the name may go on
inline constexpr uint16_t kComplete = 0x4000;  // never a beginning, even as the last term
inline constexpr uint16_t kCarried = 0x8000;   // with kScanned: is not looked for at all

inline constexpr uint32_t kPremiseNotFound = 0x10000000;  // of TQEMatch::extra_flags

struct InstanceCloser {
  void operator()(TQEInstance* instance) const;
};
using OwnedInstance = std::unique_ptr<TQEInstance, InstanceCloser>;

}  // namespace tarquesh

struct TQETerm {
  std::string text;
  uint16_t flags = 0;
  uint16_t group = 0;  // the same for the words of one item of the input
  std::vector<DDFElementCode> classifications = {};  // the elements that it may be; none: any
};
using TQETermList = std::vector<TQETerm>;  // one cut of the input

struct TQEMatch {
  static constexpr uint16_t kNone = 255;

  // Of the first terms of a cut.
  class TermSet {
   public:
    void Add(size_t term) { bits_ |= term < kMost ? uint64_t{1} << term : 0; }
    bool Has(size_t term) const { return term < kMost && (bits_ >> term & 1) != 0; }

   private:
    static constexpr size_t kMost = 64;
    uint64_t bits_ = 0;
  };

  LL2Data data;
  size_t block = 0;  // the cut and pass that found it
  bool unresolved_range = false;
  uint32_t variant_matches = 0;    // texts that were found by another name than their official one
  bool has_begun_name = false;     // a name goes on behind what was typed
  bool has_misspelt_name = false;  // of a street, town or building
  bool has_other_street = false;   // one that is only similar
  uint32_t resolved_position = 0;  // the deepest node that the input accounts for
  uint32_t range_position = 0;     // the base address that it belongs to; results tie by it
  bool partial = false;            // addresses lie below it
  bool premise_difference = false;
  uint16_t term_count = 0, matched_items = 0;
  uint16_t scan_score = 0, term_score = 0, total_score = 0, average_score = 0;
  uint16_t first_matched_term = kNone;
  uint32_t extra_flags = 0;
  TermSet missing_terms = {};               // that the dictionary did not find there
  ptrdiff_t names_left_over = 0;            // of what stands before the first term that was matched
  std::vector<std::string> lacking = {};    // words that its street or town has not
  std::vector<std::string> unmatched = {};  // what was typed, but is not in the address
};

struct TQECreateRequest {
  const HKDataMap_t* data_map = nullptr;
  std::shared_ptr<const settings::Habits> habits = {};  // none: that of the sample data set

  tarquesh::OwnedInstance instance = {};  // none after a failure
};
[[nodiscard]] KXStatus TQEDispatch(TQECreateRequest& request);

// -8905, unreported, when the time, or the work that one search may make, ran out before anything
// was found.
struct TQESearchRequest {
  TQEInstance* instance = nullptr;
  uint32_t match_limit = 0;                      // 0 searches nothing
  uint32_t time_limit = 0;                       // milliseconds; 0: none
  std::span<const TQETermList> term_lists = {};  // the likeliest first
  uint32_t mode = 0;  // in 2, 3, 4 and 6 a number may stand in any element of the premise
  std::string_view constraint = {};  // as for LL2TestElementCondition
  std::string_view line = {};        // whole, by whose numbers equals are ordered

  std::span<const TQEMatch> results = {};  // the instance's, until it searches or frees them
  uint32_t total = 0;                      // before the limit
  bool may_be_more = false;                // time or work ran out
};
[[nodiscard]] KXStatus TQEDispatch(TQESearchRequest& request);

void TQEFreeResults(TQEInstance& instance);
