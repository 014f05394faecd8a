/*
 * Replaces partial matches and unexpanded runs by the single addresses below them.
 * SLGFlattenMatches hands the best match and then the alternatives to one Flattening, which scans
 * the tree below each partial match and collects copies in `flat`. The country's rules then merge
 * that list, duplicates from additional sets are dropped, and the list takes the place of the old
 * matches. The flags `flattened` and `most_matches_reached` in the search state tell the later
 * steps, and the reply, what has happened.
 */
#include "engine/verification/matching/rules/results/results.h"

#include <algorithm>
#include <iterator>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/address_place.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "kernel/error.h"

namespace matching {
namespace {

bool SLGFlattenRangeHasNoText(const LL2Data& record) {
  const LL2Range* range = LL2GetRangeOfData(record);
  // A record without a run gives false. A run without any items gives true, as all_of holds for an
  // empty list.
  return range != nullptr && std::ranges::all_of(range->items, [](const LL2RangeItem& run) {
           return run.psMatch.empty();
         });
}

class Flattening {
 public:
  explicit Flattening(SLGInstance& instance) : instance_(instance), search_(instance.search) {}

  [[nodiscard]] KXStatus SLGFlattenMatch(const SLGMatch& match) {
    const LL2Level* deepest = SLGFindLastLevel(match.data);
    const bool is_partial = deepest != nullptr && match.IsPartial();
    if (!is_partial && !SLGFlattenRangeHasNoText(match.data)) return 0;
    search_.flattened = true;
    // A delivery point has no addresses to scan for below it, and a whole match is here only for
    // its run. Both are added as they stand, with an empty child to merge.
    if (!is_partial || (deepest->wAdsFlags & datafiles::kLevelDeliveryPoint) != 0) {
      SLGFlattenAddChild(match, {});
      return 0;
    }
    LL2ScanRequest scan{.search = instance_.data.tree.get(),
                        .kind = datafiles::ScanKind::kAddresses,
                        .start = deepest->dwPos};
    scan.callback = [&](const LL2ScanHit& hit) {
      SLGFlattenAddChild(match, *hit.data);
      // kStopSearch ends the scan early once the maximum is reached. It is no failure, so it is
      // turned into 0 before the status is returned.
      return search_.most_matches_reached ? kStopSearch : 0;
    };
    const KXStatus status = LL2Dispatch(scan);
    return status == kStopSearch ? 0 : status;
  }

  std::vector<SLGMatch> flat;

 private:
  void SLGFlattenAddChild(const SLGMatch& match, const LL2Data& child) {
    // `address_` is reused for every child, so it must start again from the match's own data.
    // Otherwise the levels of the previous child would remain in it.
    address_ = match.data;
    datafiles::MergeData(address_, child);
    if (!child.data_set.empty()) {
      address_.data_set = child.data_set;
      LL2MergeRangeLevels(address_);  // the house that the set names within a run of the base data
    }
    // Of these objects the address has a placeholder and no premise, so there is no house to
    // offer. It is kept only in countries that deliver to streets.
    const uint32_t objects =
        SLGElementObjectBits(address_) & ObjectBits(datafiles::kPlaceholder, datafiles::kPremise);
    if (objects == ObjectBit(datafiles::kPlaceholder) &&
        !instance_.options.Country().delivers_to_streets)
      return;

    const bool expands = instance_.options.ranges_expanded && SLGFlattenRangeHasNoText(address_);
    const uint32_t members = expands ? LL2GetRangeOfData(address_)->dwCount : 0;
    // An address without a run to expand has 0 members and still passes once through the loop. A
    // run of 3 members makes three matches.
    for (uint32_t member = 0; member < std::max(members, 1U); ++member) {
      SLGMatch* added = SLGFlattenAddFlat(match);
      if (added == nullptr) return;
      if (members == 0) continue;
      // The member is chosen in the copy and not in `address_`, so that the next member starts
      // again from the whole run.
      SLHRangeMemberText(added->data, member);
      datafiles::ChooseMember(*LL2GetRangeOfData(added->data), member);
    }
  }

  // Null once the maximum is reached.
  SLGMatch* SLGFlattenAddFlat(const SLGMatch& source) {
    // A maximum of 0 means no limit. With a maximum of 2 the third address is refused, and the
    // flag it sets makes SLGFlattenMatches give up all matches.
    const uint32_t most = instance_.request.most_matches;
    if (most != 0 && flat.size() >= most) {
      if (!search_.most_matches_reached)
        instance_.trace.Tell("\nMaximum number of matches reached\n");
      search_.most_matches_reached = true;
      return nullptr;
    }
    KXAllocating what("SLG: Unable to allocate more flat matches");
    // The copy takes over map, scores and flags of its source and loses the marks of a partial
    // match, since it now has a full address. The pointer returned holds only until the next call,
    // because a growing vector moves its matches.
    SLGMatch& match = flat.emplace_back(source);
    match.data = address_;
    match.position = SLGGetLastPosition(address_);
    match.match_flags &= ~kPartialLevels;
    match.result_flags &= ~ResultFlags::kPartial;
    match.letters.clear();
    return &match;
  }

  SLGInstance& instance_;
  SearchState& search_;
  LL2Data address_;
};

// An additional set may hold an address of the base data once more; only that one is offered.
void SLGFlattenDropCoveredMatches(std::vector<SLGMatch>& flat) {
  // The places are gathered before anything is erased, because the match that covers another may
  // stand behind it in the list.
  std::vector<AddressPlace> covered;
  for (const SLGMatch& match : flat) {
    if (!match.data.data_set.empty()) covered.push_back(PlaceOfAddress(match.data));
  }
  std::erase_if(flat, [&](const SLGMatch& match) {
    return match.data.data_set.empty() &&
           std::ranges::count(covered, PlaceOfAddress(match.data)) > 0;
  });
}

}  // namespace
}  // namespace matching

KXStatus SLGFlattenMatches(SLGInstance& instance) {
  matching::SearchState& search = instance.search;
  if (!search.best.HasRecord()) return 0;
  // Saved here because the flat copies lose their partial flags, while the best match needs them
  // again at the end.
  uint32_t match_flags = search.best.match_flags;

  matching::Flattening flattening(instance);
  // The score is computed while the match is still marked as partial, since SLGResultWordScore
  // then leaves out the input before the first mapped element. The copies inherit the result.
  SLGResultWordScore(instance, search.best);
  RETURN_IF_ERROR(flattening.SLGFlattenMatch(search.best));
  for (SLGMatch& match : search.alternatives) {
    SLGResultWordScore(instance, match);
    RETURN_IF_ERROR(flattening.SLGFlattenMatch(match));
  }
  if (!search.flattened) return 0;

  std::vector<SLGMatch>& flat = flattening.flat;
  // A street that led to exactly one house is treated like a match of that house, so the country's
  // flags are set for the record now found.
  const bool is_only_house = search.alternatives.empty() &&
                             (match_flags & MatchFlags::kStreetPartial) != 0 && flat.size() == 1;
  if (is_only_house && instance.options.Country().notes_corrections)
    matching::SetCountryFlags(instance, flat[0].data, flat[0]);
  matching::RulesOfCountry(instance.options.kind).MergeFlatMatches(flat, match_flags);
  if (instance.data.additional_sets > 0) matching::SLGFlattenDropCoveredMatches(flat);

  search.alternatives.clear();
  // Too many addresses, or none below the partial matches, leave no match at all. The check also
  // guarantees that `flat` has a front element for the lines below.
  if (search.most_matches_reached || flat.empty()) {
    SLGMatchClear(search.best);
    return 0;
  }
  KXAllocating what("SLG: Unable to allocate flat matches");
  search.best = std::move(flat.front());
  search.best.match_flags = match_flags;  // the status tells from which level the addresses come
  search.alternatives.assign(std::make_move_iterator(flat.begin() + 1),
                             std::make_move_iterator(flat.end()));
  return 0;
}
