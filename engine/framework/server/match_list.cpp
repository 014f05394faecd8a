/*
 * Gathers matches in the order in which they are reported, then sorts and merges them when Settle
 * is called. Until then one match may stand in the list twice, and Count includes both. The items
 * of all matches lie in one shared vector, of which a match holds a start and a length; premise
 * positions are kept sorted and distinct from the outset.
 */
#include "engine/framework/server/match_list.h"

#include <algorithm>

#include "engine/framework/base/search_wire.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

bool StandsBefore(const UFGlueMatch_t& a, const UFGlueMatch_t& b) {
  if (a.dwDataPos != b.dwDataPos) return a.dwDataPos < b.dwDataPos;
  return KXStrCollate(a.psMatch.c_str(), b.psMatch.c_str()) < 0;
}

// What a second finding of the same match adds to the first.
void Absorb(UFGlueMatch_t& kept, const UFGlueMatch_t& again) {
  // A finding with kExact replaces the score, member type and flags of one without it; otherwise
  // the first finding keeps its own.
  if ((again.dwFlags & ~kept.dwFlags & wire::kExact) != 0) {
    kept.wScore = again.wScore;
    kept.wRangeMatchObjType = again.wRangeMatchObjType;
    kept.dwFlags = again.dwFlags;
  }
  kept.dwFlags |= again.dwFlags & (wire::kDeliveryPoint | wire::kMoreBelow);
}

}  // namespace

void MatchList::Clear() {
  matches_.clear();
  items_.clear();
  prim_points_.clear();
}

void MatchList::Add(UFGlueMatch_t match, std::span<const LL2MatchItem> items) {
  KXAllocating what("Couldn't allocate for UF glue match");
  // Leftover text would keep apart matches at one position that Settle is to merge.
  if ((match.dwFlags & wire::kMember) == 0) match.psMatch.clear();
  match.first_item = static_cast<uint32_t>(items_.size());
  for (const LL2MatchItem& item : items) {
    if ((item.flags & datafiles::kMatchKinds) != 0) items_.push_back(item);
  }
  match.item_count = static_cast<uint32_t>(items_.size()) - match.first_item;
  matches_.push_back(std::move(match));
}

// Taken by value, since the argument may be an element of matches_ itself, which push_back can
// move. The copy refers to the same items.
void MatchList::AddLike(UFGlueMatch_t match, uint32_t position, uint32_t flags) {
  match.dwDataPos = position;
  match.dwFlags |= flags;
  matches_.push_back(std::move(match));
}

void MatchList::Settle() {
  if (!std::ranges::is_sorted(matches_, StandsBefore)) {
    // Stable, so that of equal matches the one found first is the one kept.
    std::ranges::stable_sort(matches_, StandsBefore);
  }
  size_t kept = 0;
  for (UFGlueMatch_t& match : matches_) {
    // In sorted order, a match that its predecessor does not stand before is equal to it.
    if (kept > 0 && !StandsBefore(matches_[kept - 1], match)) {
      Absorb(matches_[kept - 1], match);
      continue;
    }
    // Moving a match onto itself could lose its text.
    if (&match != &matches_[kept]) matches_[kept] = std::move(match);
    ++kept;
  }
  matches_.resize(kept);
}

uint32_t MatchList::ExactCount() const {
  return static_cast<uint32_t>(std::ranges::count_if(
      matches_, [](const UFGlueMatch_t& match) { return (match.dwFlags & wire::kExact) != 0; }));
}

void MatchList::AddPrimPoint(uint32_t position) {
  KXAllocating what("allocating more prim point positions");
  const auto place = std::ranges::lower_bound(prim_points_, position);
  if (place == prim_points_.end() || *place != position) prim_points_.insert(place, position);
}

}  // namespace framework
