// What the files of Tarquesh share: an instance, its running search, and the steps of that search.
//
//   passes        hands each cut to the dictionary and records its hits
//   hit_checks    refuses hits, and scores the terms that the dictionary matched
//   premise_scan  looks below a hit for the terms that are left
//   scoring       makes a result of each record that such a scan finds
//   results       takes up the hits that gave nothing, then orders and cuts the results
#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <utility>

#include "engine/datafiles/records/walks.h"
#include "engine/datafiles/scans/match.h"
#include "engine/datafiles/search_instance.h"
#include "engine/typing/sagora/engine/profiles.h"
#include "kernel/patient_clock.h"

namespace tarquesh {

inline constexpr KXStatus kEnough = -8906;  // ends the dictionary's search; never leaves the door
inline constexpr uint16_t kFullScore = 100;

// One cut in one pass.
struct Block {
  TQETermList terms;
  std::optional<TQETerm> partial_term = {};  // a last term that is too short for the dictionary
};

// A scan that was made already.
struct MadeScan {
  std::string text;
  uint16_t terms = 0;  // that the dictionary had found
};

struct Search;

}  // namespace tarquesh

// A place in the data where enough of a cut's terms meet.
struct TQEDictHit {
  uint32_t position = 0;
  int32_t member = -1;
  size_t block = 0;
  // One for each term of the dictionary. The words in them are views of the block's terms.
  std::vector<BKSTermMatch> matches = {};
  uint16_t terms_found = 0;
  LL2Data data = {};
  bool is_address = false;
  bool deferred = false;  // is taken up when the pass has ended
  bool to_check = true;
  bool partial_missed = false;
  bool has_begun_name = false;
  bool has_other_street = false;
  bool needs_number = false;     // a house or unit was typed that its record does not have
  uint16_t found_in_record = 0;  // those that it has
  std::vector<std::string_view> lacking = {};  // the N of "n main st", where Main St was found
  uint32_t variant_count = 0;
  uint16_t term_score = 0;
  uint16_t first_matched_term = TQEMatch::kNone;
};

struct TQEInstance {
  std::string code;
  const TQESearchProfile* profile = nullptr;
  std::shared_ptr<const settings::Habits> habits;
  std::unique_ptr<LL2Search> data;
  dictionary::OwnedInstance dictionary;
  std::vector<uint32_t> shifts;        // from each index's own positions to those of `data`
  tarquesh::Search* search = nullptr;  // while one runs
  std::vector<TQEMatch> results;
};

namespace tarquesh {

// What each pass begins anew.
struct PassState {
  // kElsewhere: the town or postcode may be wrong
  enum class Kind { kExact, kOrdinary, kFinal, kElsewhere };

  Kind kind = Kind::kOrdinary;
  bool goes_on = true;
  bool timed_out = false;
  bool enough = false;
  bool in_results_phase = false;
  size_t partial_length = 0;  // of the last term that was held back
  uint32_t accepted_hits = 0, partial_matches = 0;
  std::vector<TQEDictHit> hits = {};
  // Of the cut that is being searched.
  std::map<std::pair<uint32_t, int32_t>, uint16_t> recorded = {};  // the terms of each hit
  std::unordered_map<uint32_t, std::vector<MadeScan>> scans = {};  // by position
};

struct Search {
  TQEInstance& instance;
  const TQESearchProfile& profile;
  TQESearchRequest& request;
  std::vector<TQEMatch>& results;
  kernel::PatientClock<dictionary::Clock> clock = {};
  dictionary::Clock::time_point start = clock.Now(), next_progress = {};
  std::vector<TQETermList> lists = {};  // the request's, with their flags set
  std::vector<Block> blocks = {};       // the last one is being searched
  PassState pass = {};
  indexes::SearchWork work = {};
  bool has_premise_terms = false;
  bool has_perfect_result = false;
  bool has_known_place = false;  // a cut ends with the name of one, wherever it is
  uint16_t most_matched_items = 0;
};

// One term in the text of a scan.
struct ScanItem {
  size_t start = 0, end = 0;
  uint16_t term = 0;
  bool digits_only = false;
};

// A search below one hit.
struct Scan {
  Search& search;
  TQEDictHit& hit;
  uint32_t position = 0;
  LL2Data data = {};  // of that position
  std::string text = {};
  std::vector<ScanItem> items = {};
  std::vector<DDFElementCode> elements = {};
  bool has_dash = false;
  bool may_split = false, split_made = false;
  uint16_t left_out = 0;  // flags of terms that are not looked for
  bool letter_apart = false;
  bool bare_unit = false;           // of "Flat 2" only the number is looked for
  bool accepted = false;            // a record was taken
  bool has_more_below = false;      // of the record that is being scored
  const TQEMatch* above = nullptr;  // the partial result whose addresses are being listed

  const TQETermList& Terms() const { return search.blocks[hit.block].terms; }
};

inline bool Has(const TQETerm& term, uint16_t flags) { return (term.flags & flags) != 0; }

// --- passes.cpp
[[nodiscard]] KXStatus TQERunPasses(Search& search);
[[nodiscard]] KXStatus TQEProgressCallback(Search& search);
[[nodiscard]] KXStatus TQEOnDictMatch(Search& search, BKSMatchReport& report);
// -8905 once the time limit is reached, or with these steps the bound on a search's work.
[[nodiscard]] KXStatus CheckLimits(Search& search, uint64_t steps = 0);

// --- hit_checks.cpp
bool TQEAcceptCandidate(const Search& search, const TQEDictHit& hit);
bool TQECheckPartialTerm(const Search& search, const TQETerm& partial_term, TQEDictHit& hit);
// Clears to_check when the name is too far from the term.
uint16_t TQETermScore(const TQETerm& term, const BKSTermMatch& match, TQEDictHit& hit);
// Whether an address ends at the position with nothing below it.
bool IsAddressAt(const TQEInstance& instance, const LL2Data& data, uint32_t position);

// --- premise_scan.cpp
[[nodiscard]] KXStatus TQEScanCandidate(Search& search, TQEDictHit& hit);
[[nodiscard]] KXStatus TQESearchAtPosition(Search& search, TQEDictHit& hit);

// --- scoring.cpp
// Without found positions the record is that of the hit itself.
void TQEScoreCandidate(Scan& scan, std::optional<std::span<const LL2MatchItem>> found,
                       const LL2Data& data);
// Whether the record has the unit or floor that a term names; nothing when it names none. "Flat 3"
// may be Unit 3 of the data, but neither the third floor nor Flat 3b.
std::optional<bool> TQEHasUnit(const Search& search, const TQETerm& term, const LL2Data& data);
// A result that so far only knows its hit.
TQEMatch MatchOfHit(const Search& search, const TQEDictHit& hit);
// Chooses in each run without a choice the member that a term names; false when one stays open.
bool ChooseTypedMembers(const TQETermList& terms, LL2Data& data);

// --- results.cpp
[[nodiscard]] KXStatus TQECollectResults(Search& search);
// Of results for one address the best stays, and of equals the last.
void TQEDropSamePosition(std::vector<TQEMatch>& results);

// --- Walks over a record.

using datafiles::ForEachLevel;
using datafiles::ForEachText;

// The deepest position among the levels that pass test(object, level); 0 when none does.
template <typename Test>
uint32_t DeepestPosition(const LL2Data& data, Test test) {
  uint32_t deepest = 0;
  ForEachLevel(data, [&](uint16_t object, const LL2Level& level) {
    if (test(object, level)) deepest = std::max(deepest, level.dwPos);
  });
  return deepest;
}

inline uint32_t DeepestWithFlag(const LL2Data& data, uint16_t flags) {
  return DeepestPosition(
      data, [flags](uint16_t, const LL2Level& level) { return (level.wAdsFlags & flags) != 0; });
}

// Whether the record has an element, or a run, of that role.
bool HoldsRole(const TQESearchProfile& profile, const LL2Data& data, uint16_t mark);

}  // namespace tarquesh
