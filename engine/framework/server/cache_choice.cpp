/*
 * Decides which parts of the data files to hold in memory within a budget of megabytes. The
 * listing functions clear earlier choices and offer each part as a candidate with a size, a weight
 * and a callback. Candidates in one chain exclude each other, as the larger one already includes
 * the smaller or stands for a further level. ChooseWithin then finds the heaviest selection that
 * fits and runs its callbacks, which write into the description, so the description must outlive
 * the candidates. Results are read from it only after that.
 */
#include "engine/framework/server/cache_choice.h"

#include <algorithm>
#include <functional>

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr unsigned kMegabyteShift = 20;
constexpr uint32_t kCacheWords = 1, kCacheWordsAndPostings = 2;

struct UFCacheCandidate {
  uint64_t megabytes;
  uint32_t weight;
  size_t chain_start;  // the candidates from there to this one are alternatives
  std::function<void()> choose;
};

class CacheCandidates {
 public:
  // The candidates that follow hold each other, so that at most one of them is chosen.
  void BeginChain() { chain_start_ = all_.size(); }
  void Add(uint64_t bytes, const settings::CacheWeight& weight, std::function<void()> choose,
           size_t index1 = 0, size_t index2 = 0) {
    const uint64_t megabytes = bytes >> kMegabyteShift;
    // Sizes are rounded down, and what comes to 0 is no candidate. Each candidate therefore costs
    // at least 1 of the budget.
    if (megabytes == 0) return;
    const uint32_t value =
        settings::EvaluateCacheWeight(weight, static_cast<uint32_t>(megabytes),
                                      static_cast<uint32_t>(index1), static_cast<uint32_t>(index2));
    all_.push_back({megabytes, value, chain_start_, std::move(choose)});
  }
  void ChooseWithin(uint64_t budget) const;

 private:
  std::vector<UFCacheCandidate> all_;
  size_t chain_start_ = 0;
};

// A knapsack: best[n][room] is the greatest weight that the first n candidates reach in that room.
// Whoever takes a candidate goes on with those before its chain. A candidate is taken only when it
// improves on the ones before it, so among equal totals the earlier ones stand.
void CacheCandidates::ChooseWithin(uint64_t budget) const {
  uint64_t everything = 0;
  for (const UFCacheCandidate& candidate : all_) everything += candidate.megabytes;
  // More room than all candidates need changes nothing, but would widen every row of the table.
  budget = std::min(budget, everything);

  std::vector<std::vector<uint64_t>> best(all_.size() + 1, std::vector<uint64_t>(budget + 1));
  // Take A of 2 megabytes and weight 5 and B of 3 and 9 in one chain, then C of 2 and 5 in its
  // own, with a budget of 4. A or B alone reaches 9 at most; C adds 5 to the 5 that fit in the
  // remaining 2, so the last row ends at 10.
  for (size_t n = 0; n < all_.size(); ++n) {
    const UFCacheCandidate& candidate = all_[n];
    best[n + 1] = best[n];
    for (uint64_t room = candidate.megabytes; room <= budget; ++room) {
      // The row of chain_start knows nothing of this candidate's alternatives, so their weights
      // cannot be added together.
      const uint64_t with =
          best[candidate.chain_start][room - candidate.megabytes] + candidate.weight;
      best[n + 1][room] = std::max(best[n][room], with);
    }
  }

  // Walks back from the full budget. In the example C made the difference and is chosen, leaving
  // 2; there B changes nothing, so A is chosen.
  for (size_t n = all_.size(); n > 0;) {
    const UFCacheCandidate& candidate = all_[n - 1];
    if (best[n][budget] == best[n - 1][budget]) {
      --n;
      continue;
    }
    candidate.choose();
    budget -= candidate.megabytes;
    n = candidate.chain_start;
  }
}

void ListAdditionalSet(CacheDescription::AdditionalSet& set, const settings::CacheWeights& weights,
                       CacheCandidates& candidates) {
  set.chosen_parts = 0;
  const auto own = std::ranges::find_if(weights.additionalSets, [&](const auto& weighted) {
    return kernel::EqualNoCase(weighted.name, set.name);
  });
  // A set without weights of its own offers nothing and keeps chosen_parts at 0.
  if (own == weights.additionalSets.end()) return;

  auto add = [&](uint64_t bytes, const settings::CacheWeight& weight, uint32_t part) {
    candidates.Add(bytes, weight, [&set, part] { set.chosen_parts |= part; });
  };
  candidates.BeginChain();
  add(set.sizes.index, own->index, datafiles::kCacheIndex);
  // The size covers index and postings together, though the callback sets just the flag for
  // postings. The same holds for links and data below.
  add(set.sizes.index + set.sizes.postings, own->bitmaps, datafiles::kCachePostings);
  candidates.BeginChain();
  add(set.sizes.links, own->deltaDelta, datafiles::kCacheLinks);
  add(set.sizes.links + set.sizes.data, own->data, datafiles::kCacheData);
}

void ListBaseSet(CacheDescription& files, const settings::CacheWeights& weights,
                 CacheCandidates& candidates) {
  LL2CacheChoice& chosen = files.chosen_base;
  chosen = {};
  candidates.BeginChain();
  candidates.Add(files.words, weights.tpxDictionary, [&] { chosen.main_index |= kCacheWords; });
  candidates.Add(files.words + files.postings, weights.tpxBitmaps,
                 [&] { chosen.main_index |= kCacheWordsAndPostings; });

  candidates.BeginChain();
  const size_t levels = files.description_levels.size();
  for (size_t level = 0; level < levels; ++level) {
    auto choose = [&chosen, level, levels] {
      // Of three levels, choosing the second gives description_levels 2; choosing the third sets
      // all_levels and leaves the number at 0.
      chosen.all_levels = level + 1 == levels;
      chosen.description_levels = chosen.all_levels ? 0 : static_cast<uint32_t>(level + 1);
    };
    candidates.Add(files.description_levels[level], weights.dtsLevels, choose, level);
  }
}

uint64_t AreaSize(const CacheDescription& files, size_t area) {
  const uint64_t start = area == 0 ? 0 : files.area_ends[area - 1];
  // Ends of 10 and 25 give the second area 15. An end that is not past its start gives 0, where
  // subtracting could wrap around.
  return files.area_ends[area] > start ? files.area_ends[area] - start : 0;
}

void ListDictionaries(CacheDescription& files, const settings::CacheWeight& weight,
                      CacheCandidates& candidates) {
  for (size_t number = 0; number < files.dictionaries.size(); ++number) {
    CacheDescription::Dictionary& dictionary = files.dictionaries[number];
    candidates.BeginChain();
    for (size_t level = 0; level < dictionary.levels.size(); ++level) {
      auto choose = [&, level] { dictionary.chosen_levels = static_cast<uint16_t>(level + 1); };
      candidates.Add(dictionary.levels[level], weight, choose, level, number);
    }
  }
  for (size_t area = 0; area < files.area_ends.size(); ++area) {
    // Each area has its own chain, so areas can be chosen together, unlike the levels of one
    // dictionary.
    candidates.BeginChain();
    auto choose = [&files, area] { files.chosen_areas |= static_cast<uint16_t>(1U << area); };
    candidates.Add(AreaSize(files, area), weight, choose, area);
  }
}

// Parts that are too small to be candidates do not count against it.
bool IsDictionaryChosenWhole(const CacheDescription& files) {
  for (const CacheDescription::Dictionary& dictionary : files.dictionaries) {
    const bool whole = dictionary.chosen_levels == dictionary.levels.size();
    // A dictionary without levels counts as whole above, so back() is not reached for an empty
    // list.
    if (!whole && dictionary.levels.back() >> kMegabyteShift != 0) return false;
  }
  for (size_t area = 0; area < files.area_ends.size(); ++area) {
    const bool chosen = (files.chosen_areas >> area & 1) != 0;
    if (!chosen && AreaSize(files, area) >> kMegabyteShift != 0) return false;
  }
  return true;
}

void ForgetDictionaryParts(CacheDescription& files) {
  files.chosen_areas = 0;
  for (auto& dictionary : files.dictionaries) dictionary.chosen_levels = 0;
}

}  // namespace
}  // namespace framework

KXStatus USGSelectCachedFiles(framework::CacheDescription& description,
                              const settings::CacheWeights& weights, int32_t megabytes,
                              bool with_dictionaries) {
  using namespace framework;
  return kernel::AtDoor([&] {
    CacheCandidates candidates;
    for (auto& set : description.additional_sets) ListAdditionalSet(set, weights, candidates);
    ListBaseSet(description, weights, candidates);
    ForgetDictionaryParts(description);
    if (with_dictionaries) ListDictionaries(description, weights.brenvikDictionary, candidates);
    for (auto& index : description.key_finders) {
      index.chosen_size = 0;
      candidates.BeginChain();
      candidates.Add(index.size, weights.kfxIndex, [&index] { index.chosen_size = index.size; });
    }

    // A negative number counts as 0, with which nothing is chosen and the cleared choices stand.
    candidates.ChooseWithin(static_cast<uint64_t>(std::max(megabytes, 0)));
    description.whole_dictionary = IsDictionaryChosenWhole(description);
    // The one flag now speaks for all the parts, so their separate choices are cleared.
    if (description.whole_dictionary) ForgetDictionaryParts(description);
    return 0;
  });
}
