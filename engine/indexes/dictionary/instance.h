// An open dictionary, and the state of one search in it. Internal to the module.
#pragma once

#include <algorithm>
#include <deque>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/dictionary/data_record.h"
#include "engine/indexes/dictionary/pace.h"
#include "engine/indexes/dictionary/terms.h"
#include "engine/indexes/dictionary/word_search.h"
#include "engine/indexes/shared_file.h"

struct BKSIndex {
  BKSIndex(BKSIndexFlags index_flags, indexes::SharedFile mapped,
           std::shared_ptr<const BKSIndexFile> read)
      : flags(index_flags),
        mapping(std::move(mapped)),
        file(std::move(read)),
        records(*file, (flags & dictionary::kRunningValues) != 0) {}
  BKSIndex(const BKSIndex&) = delete;
  BKSIndex& operator=(const BKSIndex&) = delete;

  BKSIndexFlags flags;
  indexes::SharedFile mapping;
  std::shared_ptr<const BKSIndexFile> file;  // points into the mapping
  dictionary::RecordReader records;
};

struct BKInstance_t {
  std::deque<BKSIndex> indexes;
  const settings::Habits* habits = nullptr;
  std::function<KXStatus()> progress;
  std::function<KXStatus(BKSMatchReport&)> match;
  dictionary::RecentWords recent_words;
};

// A word that a term has found.
struct BKSDictMatch {
  uint32_t record;
  uint16_t index;
  uint16_t differences;
  std::string_view non_indexed_word;  // or none
  bool has_further_qualifiers = false;
  bool type_leads = false;  // the term has types of streets in front of the name
  bool goes_on = false;     // the word does, behind what is still being typed

  bool IsReserve() const { return differences == BKSTermMatch::kReserve; }
  // Whether the text is a whole name, apart from what was set aside.
  bool IsName() const { return differences == 0 && !has_further_qualifiers && !goes_on; }
  // Whether the typed text is all that such an element is called. "12 Anytown" is no town.
  bool IsNameOf(uint8_t object) const {
    return IsName() && (non_indexed_word.empty() || object == datafiles::kStreet);
  }
};

namespace dictionary {

// A term as the search has it by now.
struct Term {
  // The readings that were last looked up in one index.
  struct LookUp {
    const Dictionary* dictionary = nullptr;
    std::vector<BKSDictTerm> readings = {};

    friend bool operator==(const LookUp&, const LookUp&) = default;
  };

  bool HasOwnPositions() const { return (input->flags & kOwnPositions) != 0; }
  bool IsFound() const { return HasOwnPositions() || !matches.empty(); }
  bool CanRelax() const { return is_searched && differences < max_differences; }
  bool Names(uint8_t object) const { return (named_objects >> object & 1) != 0; }
  bool MayBe(const BKSDictMatch& match, uint8_t object) const {
    if (is_other_street && object != datafiles::kStreet) return false;
    // "Mill Lane Anytown" is neither Anytown nor Anytown Station, as another street's type is left
    // out only for a street.
    if (match.IsReserve()) return !match.type_leads || object == datafiles::kStreet;
    // Where there is a Mill Lane, it is no misspelt Mill Farm, but may be a mistyped Hill Lane.
    constexpr uint16_t kMostSlips = 1;
    const bool is_slip = object != datafiles::kStreet || match.differences <= kMostSlips;
    return match.differences == 0 || named_objects == 0 || (Names(object) && is_slip);
  }

  const BKSSearchTerm* input = nullptr;
  bool is_searched = false;
  bool is_expected = false;      // in the index, unlike a house number
  bool is_due = false;           // it has not been looked up with its present differences
  bool is_other_street = false;  // than one that is called like it, and lacks the house
  unsigned differences = 0, max_differences = 0;
  uint32_t named_objects = 0;  // a bit for each that has an element of exactly that name
  unsigned differences_of_place = BKSTermMatch::kNone;  // of the place that is called most like it
  std::vector<LookUp> look_ups;                         // by index
  std::vector<BKSDictMatch> matches;
};

struct Search {
  uint32_t FirstTermFlags() const { return terms.front().input->flags; }
  // Whether too many terms can never be found: "lnd*" begins no town, however misspelt the street.
  bool IsInVain() const {
    const auto lost = std::ranges::count_if(terms, [](const Term& term) {
      return term.is_expected && !term.IsFound() && !term.CanRelax();
    });
    return expected - lost < threshold;
  }

  BKInstance_t& instance;
  const KXBKSSearch_t& request;
  Pace pace;
  std::vector<Term> terms = {};
  int expected = 0;
  int threshold = 0;     // of the expected terms so many must meet
  bool is_exact = true;  // no term allows a difference
  int64_t accepted = 0;
  bool has_house = false;    // one of these
  bool needs_house = false;  // only that is still looked for
};

// An error that says only that a file is damaged is reported again with the names of those that the
// instance has open.
[[nodiscard]] KXStatus NamingFiles(const BKInstance_t& instance, KXStatus status);

// Runs the whole search.
[[nodiscard]] KXStatus BKSSearch(BKInstance_t& instance, KXBKSSearch_t& request);

// Reports the positions where the words found so far meet. *relaxed tells that there were none, and
// that terms are due again.
[[nodiscard]] KXStatus BKSMatchCompare(Search& search, bool* relaxed);

void TraceSearch(const Search& search, const char* heading);
void TraceReading(const BKSDictTerm& reading);

}  // namespace dictionary
