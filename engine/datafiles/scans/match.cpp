/*
 * Fits a typed text to one address record and evaluates the items that come out.
 * LL2MatchDataWithOptions lets a SearchText add items level by level, has it choose among them,
 * and compares the covered words with all words of the text. The other functions work on finished
 * items alone, by their flags and their start in the text. Scoring and the order check pass over
 * items marked kMatchRepeated, so they belong after that choice.
 */
#include "engine/datafiles/scans/match.h"

#include <algorithm>

#include "engine/datafiles/scans/search_text.h"

using datafiles::kMatchKinds;
using datafiles::kMatchMember;
using datafiles::kMatchRepeated;

namespace {

// A repeated item keeps its kind bits, so the kinds alone do not tell whether it counts.
bool IsMatched(const LL2MatchItem& item) {
  return (item.flags & kMatchKinds) != 0 && (item.flags & kMatchRepeated) == 0;
}

// Deductions never lift a beginning over a whole name: a whole name with all three still has 8 - 3
// = 5, a plain beginning 4. An item that is both whole and beginning grades as whole.
uint32_t Grade(const LL2MatchItem& item) {
  uint32_t grade = (item.flags & datafiles::kMatchWhole) != 0       ? 8
                   : (item.flags & datafiles::kMatchBeginning) != 0 ? 4
                                                                    : 2;
  if ((item.flags & datafiles::kMatchOtherName) != 0) --grade;
  if ((item.flags & datafiles::kMatchInexact) != 0) --grade;
  // "36A" is the house of that name rather than the 36 of a run.
  if ((item.flags & datafiles::kMatchSuffix) != 0) --grade;
  return grade;
}

// Place of the item's element in the order, or its length.
size_t PlaceInOrder(const LL2MatchItem& item, std::span<const DDFElementCode> order) {
  auto place = std::ranges::find_if(order, [&](const DDFElementCode& code) {
    return kernel::ElementsAgree(code, {item.object, item.level, item.tag});
  });
  return static_cast<size_t>(place - order.begin());
}

}  // namespace

datafiles::MatchResult LL2MatchDataWithOptions(const LL2Data& data, std::string_view text,
                                               std::span<LL2MatchItem> items, size_t* count,
                                               const datafiles::MatchOptions& options) {
  datafiles::SearchText search(text, options);
  datafiles::MatchItems found(items);
  uint32_t covered = 0;
  if (search.Usable()) {
    for (const LL2Object& object : data.objects) {
      for (const LL2Level& level : object.levels)
        search.MatchLevel(data, object.type, level, found);
    }
    // Runs after all levels, since a later element may fit a word better than an earlier one.
    covered = search.Choose(found.All());
  }
  *count = found.count;
  if (found.count < items.size()) items[found.count].position = datafiles::kNoPosition;
  // Comes before the comparison of words, so a list that ran out of room is not reported as
  // matched.
  if (found.full) return datafiles::MatchResult::kTooManyItems;
  return search.Usable() && covered == search.AllWords() ? datafiles::MatchResult::kMatched
                                                         : datafiles::MatchResult::kNoMatch;
}

bool LL2ResolveDuplicateMatches(std::span<LL2MatchItem> items, bool* member) {
  bool cleared = false;
  *member = false;
  for (LL2MatchItem& item : items) {
    if ((item.flags & kMatchKinds) == 0) continue;
    for (LL2MatchItem& other : items) {
      if (&other == &item || other.start != item.start || (other.flags & kMatchKinds) == 0)
        continue;
      // A strict order: unrepeated before repeated, then the grade, then the earlier item. Without
      // the last step equal items would both stay.
      bool better = IsMatched(other) != IsMatched(item) ? IsMatched(other)
                    : Grade(other) != Grade(item)       ? Grade(other) > Grade(item)
                                                        : &other < &item;
      if (!better) continue;
      // The winner's flag counts too; the second best item can lose only to the winner, so a
      // winning member is noticed.
      if (((item.flags | other.flags) & kMatchMember) != 0) *member = true;
      item.flags &= ~kMatchKinds;
      cleared = true;
      break;
    }
  }
  return cleared;
}

size_t LL2FirstFullMatch(std::span<const LL2MatchItem> items) {
  constexpr uint32_t kFull = kMatchMember | datafiles::kMatchWhole | datafiles::kMatchBeginning;
  auto full = std::ranges::find_if(
      items, [](const LL2MatchItem& item) { return (item.flags & kFull) == kFull; });
  return static_cast<size_t>(full - items.begin());
}

uint16_t LL2ScoreMatchItems(std::span<const LL2MatchItem> items,
                            std::span<const DDFElementCode> order,
                            std::span<const uint16_t> weights) {
  // Without weights the places count 64, 63 and so on, down to 0 from index 64. An element outside
  // the order has 16, as much as index 48.
  constexpr uint32_t kFirstPlace = 64, kNoPlace = 16;
  uint64_t score = 0;
  for (const LL2MatchItem& item : items) {
    if (!IsMatched(item)) continue;
    size_t place = PlaceInOrder(item, order);
    uint32_t weight = kNoPlace;
    if (place < weights.size()) {
      weight = weights[place];
    } else if (place < order.size()) {
      weight = place < kFirstPlace ? kFirstPlace - static_cast<uint32_t>(place) : 0;
    }
    score += uint64_t{Grade(item)} * weight;
  }
  // The sum is kept in 64 bits and cut here; a plain conversion would wrap and rank a good entry
  // low.
  return static_cast<uint16_t>(std::min<uint64_t>(score, UINT16_MAX));
}

bool LL2MatchItemsInOrder(std::span<const LL2MatchItem> items,
                          std::span<const DDFElementCode> order) {
  uint32_t reached = 0;
  for (const DDFElementCode& code : order) {
    // Elements that one code stands for have no order among themselves.
    uint32_t furthest = reached;
    for (const LL2MatchItem& item : items) {
      if (!IsMatched(item) || !kernel::ElementsAgree(code, {item.object, item.level, item.tag})) {
        continue;
      }
      // Compared with the end of the earlier codes, not with `furthest`, which already includes
      // items of this same code.
      if (item.start < reached) return false;
      furthest = std::max(furthest, item.start);
    }
    reached = furthest;
  }
  return true;
}
