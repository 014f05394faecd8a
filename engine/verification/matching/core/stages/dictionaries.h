// The two dictionaries of an instance: the main one (.bkx), which knows every name of the data and
// its additional sets, and a small one (.bkb) of places and postcodes alone.
#pragma once

#include <functional>
#include <vector>

#include "engine/datafiles/records/reused_list.h"
#include "engine/framework/server/cache_choice.h"
#include "engine/indexes/dictionary/dictionary.h"
#include "engine/settings/lists.h"

struct SLGInstance;

namespace matching {

// A hit handler's word that the search has what it wanted. It is no error.
inline constexpr KXStatus kSearchComplete = -4;

using HitHandler = std::function<KXStatus(BKSMatchReport&)>;

// What a term of the dictionary points to.
struct TermParts {
  std::string text;
  std::vector<dictionary::FilterElement> filter;
  std::vector<std::vector<dictionary::Interval>> lists;
  uint16_t distance = 0;
  uint32_t flags = 0;

  void AddToFilter(const DDFElementCode& element);
  BKSSearchTerm View() const;
  void Clear();
};

struct Dictionaries {
  dictionary::OwnedInstance main, places;  // null when no stage needs it, or there is none
  // From the positions of each file of the main one to those of the data.
  std::vector<uint32_t> shifts = {0};

  const HitHandler* on_hit = nullptr;  // of the running search
  dictionary::Clock::time_point deadline;
  bool has_deadline = false;

  datafiles::ReusedList<TermParts> term_parts;
  std::vector<BKSSearchTerm> terms;
};

// Searches one of the two. Hits come with their positions in the instance's tree. The time may end
// the search and so may the handler, with kSearchComplete; neither is an error.
[[nodiscard]] KXStatus SearchDictionary(SLGInstance& instance, BKInstance_t& dictionary,
                                        std::span<const BKSSearchTerm> terms,
                                        uint16_t missing_terms, const HitHandler& on_hit);

}  // namespace matching

// The instance must stay where it is from now on: the dictionaries call back into it.
// `chosen` and `sizes` are those of OpenDataAPI.
[[nodiscard]] KXStatus SLGOpenBrenvik(SLGInstance& instance, bool with_places,
                                      const framework::CacheDescription* chosen,
                                      framework::CacheDescription* sizes);

// What is left of the search's time; in batch mode no more than the data set's limit for one search
// of a dictionary.
void SLGSetBrenvikDeadline(SLGInstance& instance);
// 0, or dictionary::kTimedOut.
[[nodiscard]] KXStatus SLGBrenvikDeadlinePassed(const SLGInstance& instance);
