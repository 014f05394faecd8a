// Makes a result of a record that a scan has found: checks that the house number was found as one,
// scores the items of the scan's text, and keeps the record unless a better one is there.
#include <algorithm>

#include "engine/auxiliary/sagora/engine/instance.h"
#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

using namespace datafiles;

constexpr int kScoreOfPart = 80, kPenalty = 20;
// An average of 3 may fall to 2 but no lower, even when both reasons to lower it in TQEAddResult
// apply.
constexpr uint16_t kLeastAverageToLower = 3;

bool IsUsed(const LL2MatchItem& found) {
  constexpr uint32_t kFound = kMatchWhole | kMatchWords | kMatchNumber;
  return found.position != kNoPosition && (found.flags & kFound) != 0;
}

bool IsFirstFind(const LL2MatchItem& found) {
  return IsUsed(found) && (found.flags & kMatchRepeated) == 0;
}

// Only the start must lie in the item; the found text may run past its end.
bool StartsIn(const LL2MatchItem& found, const ScanItem& item) {
  return found.start >= item.start && found.start < item.end;
}

// --- Whether the house number was found as one.

// Whether the number of a house may be a unit's in the data, and the other way round.
bool MayStandAnywhere(const Search& search) {
  constexpr uint32_t kLenientModes[] = {2, 3, 4, 6};
  return std::ranges::count(kLenientModes, search.request.mode) > 0;
}

// first_term and offset belong together: the earliest term with a visited find, and how far into
// its item that find starts.
struct PositionsCheck {
  bool passed = false;
  bool premise_exact = false;  // the house has the number too, though a unit took it
  bool saw_name = false;
  uint16_t first_term = TQEMatch::kNone, offset = TQEMatch::kNone;
};

// The nodes on which texts were found.
size_t CountGroups(std::span<const LL2MatchItem> found, const LL2Data& data) {
  // Counts changes of position between neighbours, so finds of one node must stand together.
  // Positions 5, 5, 9, all with text, give 2; a change adds nothing if no text was seen since the
  // one before. No finds at all still give 1.
  size_t groups = 1;
  bool has_text = false;
  for (size_t i = 1; i < found.size(); ++i) {
    has_text |= !ElementName(data, {found[i].object, found[i].level, found[i].tag}).empty();
    if (found[i].position != found[i - 1].position) groups += std::exchange(has_text, false);
  }
  return groups;
}

// Decides whether the typed house number went to a house or to a unit. The flags gathered at one
// item steer the next, and finds may be altered on the way, which the scoring afterwards relies
// on. An object serves for one Run().
class PositionsWalk {
 public:
  PositionsWalk(const Scan& scan, std::span<LL2MatchItem> found, const LL2Data& data)
      : scan_(scan), found_(found), has_few_groups_(CountGroups(found, data) < scan.number_items) {}

  PositionsCheck Run() {
    // Goes from the last item to the first, so the house number is settled before what stands in
    // front of it. Once a unit has taken the number the walk ends, but only after the remaining
    // finds of that item, since one of them may still give the number back to the house.
    for (size_t item = scan_.items.size(); item-- > 0 && !unit_has_number_;) {
      previous_ = nullptr;
      for (LL2MatchItem& found : found_) {
        if (IsUsed(found) && StartsIn(found, scan_.items[item])) Visit(found, item);
      }
    }
    // A number split in two needs more than a house: a unit must also have been found outside the
    // house number's item, after the house got its number.
    check_.passed = house_has_number_ && (!scan_.split_made || split_confirmed_);
    return check_;
  }

 private:
  // The item is passed by value because a find may be moved to the house number's item below; the
  // first term is then noted for that item.
  void Visit(LL2MatchItem& found, size_t item) {
    const uint16_t mark = scan_.search.profile.RoleOf({found.object, found.level, found.tag}).mark;
    if ((found.flags & kMatchRepeated) != 0) {
      VisitRepeated(found, item, mark);
    } else {
      check_.saw_name |= mark == kBuildingName;
      if (item == scan_.premise_item) {
        VisitHouseNumber(found, mark);
      } else if (mark == kHouseNumber && RepeatsHouseNumber(found, item)) {
        item = *scan_.premise_item;
        // The walk has already passed the house number's item, so the moved find is not visited
        // again, while TQEScanScore now credits it to the house number.
        found.start = static_cast<uint32_t>(scan_.items[item].start);
        house_has_number_ = true;
      } else {
        split_confirmed_ |= house_has_number_ && mark == kSubPremise;
      }
      // This unit's find shares its level with the find before it in the same item. It can be
      // given up if a repeated find covers the same text.
      if (previous_ != nullptr && previous_->level == found.level && !house_has_number_ &&
          unit_has_number_) {
        swap_partner_ = &found;
      }
      previous_ = &found;
    }
    // As the walk runs backwards, an earlier term replaces a later one. Within one term the find
    // visited last sets the offset.
    if (scan_.items[item].term <= check_.first_term) {
      check_.first_term = scan_.items[item].term;
      check_.offset = static_cast<uint16_t>(found.start - scan_.items[item].start);
    }
  }

  void VisitHouseNumber(const LL2MatchItem& found, uint16_t mark) {
    // Any role but a unit's counts as the house's, and the last first find in the item decides.
    house_has_number_ = mark != kSubPremise;
    if (house_has_number_) return;
    unit_has_number_ = true;
    if ((found.flags & kMatchMember) != 0) unit_ = &found;
  }

  // A repeated find does not count by itself. It either takes over from the swap partner, or shows
  // that the house also has the number a unit took.
  void VisitRepeated(LL2MatchItem& found, size_t item, uint16_t mark) {
    auto covers_same = [&](const LL2MatchItem* other) {
      return other != nullptr && other->start == found.start && other->length == found.length;
    };
    if (covers_same(swap_partner_)) {
      // Now it is a first find, which the scoring accepts in place of the partner.
      found.flags &= ~kMatchRepeated;
      swap_partner_->flags &= kMatchRepeated;  // loses its other flags, and so is no longer used
      house_has_number_ = true;
      unit_has_number_ = false;
    } else if (covers_same(unit_) && item == scan_.premise_item && mark == kHouseNumber) {
      // The check still fails, but TQEScoreCandidate no longer scores the record as doubtful.
      check_.premise_exact = true;
    }
  }

  // In "unit 2 2" the house may have been found at the unit's number.
  bool RepeatsHouseNumber(const LL2MatchItem& found, size_t item) const {
    // Only an item before the house number can repeat it, and only when the finds lie on fewer
    // nodes than there are number items.
    if (!scan_.premise_item || item > *scan_.premise_item || !has_few_groups_) return false;
    const std::string_view text = scan_.text;
    const ScanItem& house = scan_.items[*scan_.premise_item];
    // In "unit 2 2" the text from the find to the end of its item is "2", the same as the house
    // number.
    return text.substr(found.start, scan_.items[item].end - found.start) ==
           text.substr(house.start, house.end - house.start);
  }

  const Scan& scan_;
  const std::span<LL2MatchItem> found_;
  const bool has_few_groups_;
  PositionsCheck check_;
  bool house_has_number_ = false, unit_has_number_ = false, split_confirmed_ = false;
  const LL2MatchItem* previous_ = nullptr;
  const LL2MatchItem* unit_ = nullptr;
  LL2MatchItem* swap_partner_ = nullptr;
};

PositionsCheck TQECheckScanPositions(const Scan& scan, std::span<LL2MatchItem> found,
                                     const LL2Data& data) {
  PositionsCheck check = PositionsWalk(scan, found, data).Run();
  // In the lenient modes the check passes anyway, but the walk must still run for its other
  // results and its changes to the finds.
  check.passed |= MayStandAnywhere(scan.search);
  return check;
}

// --- Scores.

// A house may have several numbers, as 5-7, of which people type one.
bool IsEndOfSpan(const LL2MatchItem& found, const LL2Data& data) {
  const std::string_view number = ElementName(data, {found.object, found.level, found.tag});
  return (found.flags & kMatchNumberOnly) != 0 && number.find('-') != number.npos;
}

// Each item is scored by the first find that starts in it; items without one add nothing. The sum
// depends on the order of items, as the conditions below look at what was scored before.
void TQEScanScore(const Scan& scan, std::span<const LL2MatchItem> found, const LL2Data& data,
                  bool is_doubtful, TQEMatch& match) {
  int sum = 0;
  bool left_letters = false, as_number = false;
  for (const ScanItem& item : scan.items) {
    const auto at = std::ranges::find_if(
        found, [&](const LL2MatchItem& one) { return IsFirstFind(one) && StartsIn(one, item); });
    if (at == found.end()) continue;
    ++match.matched_items;
    if (at->start == item.start && at->length == item.end - item.start &&
        (at->flags & kMatchPart) == 0) {
      // The whole item was found, from start to end.
      sum += is_doubtful ? kScoreOfPart : kFullScore;
    } else if (!item.digits_only || sum > 0 || Has(scan.Terms()[item.term], kSubPremise) ||
               IsEndOfSpan(*at, data)) {
      // Digits found only in part earn nothing as long as nothing else has scored, unless they are
      // a unit's or one end of a span, as 5 for a house 5-7.
      sum += kScoreOfPart;
    }
    if ((at->flags & kMatchNumber) != 0) {
      ((at->flags & kMatchNumberOnly) != 0 ? left_letters : as_number) = true;
    }
    // Both flags stay set once raised, so later items pay again. A part score of 80 with an
    // inexact find and letters left over has two faults and adds 40.
    const int faults = ((at->flags & (kMatchInexact | kMatchSuffix)) != 0) + left_letters +
                       (as_number && scan.has_dash);
    // Never below zero, or the cast at the end would wrap round to a high score.
    sum = std::max(0, sum - faults * kPenalty);
  }
  match.scan_score = static_cast<uint16_t>(sum);
}

// False when nothing of the scan's text was found.
bool ScoreItems(const Scan& scan, std::span<const LL2MatchItem> found, const LL2Data& data,
                bool is_doubtful, TQEMatch& match) {
  const Search& search = scan.search;
  // Beneath a match that is already scored its figures are taken over as they are, without further
  // deductions.
  if (scan.above != nullptr) {
    match.matched_items = scan.above->matched_items;
    match.scan_score = scan.above->scan_score;
    return true;
  }
  if (!scan.text.empty()) {
    // Counts as one item without a score, and so is not rejected for scoring zero.
    if (search.profile.unmatched_info && search.has_premise_terms && scan.hit.is_address) {
      match.matched_items = 1;
    } else {
      TQEScanScore(scan, found, data, is_doubtful, match);
      if (match.scan_score == 0) return false;
    }
  }
  // The deduction comes before the halving: 80 becomes 60, then 30. A score of 20 or less is left
  // alone, so it cannot reach zero here.
  if (scan.bare_unit && match.scan_score > kPenalty) match.scan_score -= kPenalty;
  if (scan.split_made) match.scan_score /= 2;
  // Items found in the record itself are added last, at full score, untouched by the deductions.
  match.matched_items += scan.hit.found_in_record;
  match.scan_score += static_cast<uint16_t>(scan.hit.found_in_record * kFullScore);
  return true;
}

// --- The record.

// The member that the last number of the text names.
uint32_t MemberOfLastNumber(const LL2Range& range, const LL2RangeItem& run, std::string_view text) {
  // "Unit 12 B" gives "12": first the tail without digits is skipped, then the digits themselves.
  const size_t end =
      kernel::SkipBackWhile(text, text.size(), [](char c) { return !kernel::IsDigit(c); });
  const size_t start = kernel::SkipBackWhile(text, end, kernel::IsDigit);
  return MemberOfText(range, run, text.substr(start, end - start));
}

const TQETerm* TermForRun(const TQETermList& terms, const LL2RangeItem& run) {
  auto names_run = [&](const DDFElementCode& code) {
    return kernel::ElementsAgree({code.object, code.level}, ElementOf(run));
  };
  const auto term = std::ranges::find_if(terms, [&](const TQETerm& one) {
    return std::ranges::any_of(one.classifications, names_run);
  });
  return term != terms.end() ? &*term : nullptr;
}

// The names are joined without a gap, which is enough for the comparison in IsInNamedBuilding.
std::string BuildingNames(const TQESearchProfile& profile, const LL2Data& data) {
  std::string names;
  ForEachText(data, [&](const DDFElementCode& element, std::string_view text) {
    if (profile.RoleOf(element).mark == kBuildingName) names += text;
  });
  return names;
}

bool HasLevelAt(const LL2Data& data, uint32_t position) {
  return DeepestPosition(data, [position](uint16_t, const LL2Level& level) {
           return level.dwPos == position;
         }) != 0;
}

// When the dictionary has found a building by its name, the record must be one of that building.
bool IsInNamedBuilding(const Scan& scan, const LL2Data& data) {
  if (scan.matched_unit || !scan.matched_name || HasLevelAt(data, scan.hit.position)) return true;
  const std::string names = BuildingNames(scan.search.profile, data);
  // Two records without names would compare as equal, hence the test for empty.
  return !names.empty() && names == BuildingNames(scan.search.profile, scan.hit.data);
}

// Copies as much of the record as the input accounts for. False for another member of a run.
bool TakeRecord(const Scan& scan, std::span<const LL2MatchItem> found, const LL2Data& data,
                TQEMatch& match) {
  // The record is resolved to its deepest level unless the finds say less. With the scan at 10, a
  // first find at 20 and the deepest level at 30, it is cut at 20 and marked partial.
  match.highest_position = match.resolved_position = DeepestPosition(data);
  if (!scan.text.empty() && !found.empty()) {
    match.resolved_position = scan.position;
    for (const LL2MatchItem& one : found) {
      if (IsFirstFind(one))
        match.resolved_position = std::max(match.resolved_position, one.position);
    }
  }
  match.data = data;
  // Must be worked out before highest_position is lowered to the cut.
  match.partial = scan.has_more_below || match.resolved_position < match.highest_position;
  if (match.resolved_position < match.highest_position) {
    CutData(match.data, match.resolved_position);
    match.highest_position = match.resolved_position;
  }
  LL2MergeRangeLevels(match.data);
  if (const LL2Range* run = scan.above ? LL2GetRangeOfData(scan.above->data) : nullptr) {
    const LL2Range* own = LL2GetRangeOfData(match.data);
    const uint32_t member = own != nullptr ? ChosenMember(*own) : kNoMember;
    // If the match above chose member 5 and this record is member 7, it is not the one wanted.
    if (member != kNoMember && member != ChosenMember(*run)) return false;
    MergeData(match.data, scan.above->data);
    LL2MergeRangeLevels(match.data);
  }
  match.unresolved_range = !ChooseTypedMembers(scan.Terms(), match.data);
  const uint32_t base = DeepestWithFlag(match.data, kLevelBaseEnd);
  match.range_position = base != 0 ? base : match.highest_position;
  return true;
}

// Reads match.data, so TakeRecord must have run. The dictionary's own first term stands when it is
// earlier, unless it belongs to a unit this record lacks.
void NoteFirstTerm(const Scan& scan, const PositionsCheck& check, TQEMatch& match) {
  if (scan.above != nullptr) {
    match.first_matched_term = scan.above->first_matched_term;
    match.offset = scan.above->offset;
    return;
  }
  if (check.first_term == TQEMatch::kNone) return;
  const bool is_other_unit = scan.matched_unit && !HasLevelAt(match.data, scan.hit.position);
  if (!is_other_unit && scan.hit.first_matched_term < check.first_term) return;
  match.first_matched_term = check.first_term;
  match.offset = check.offset;
}

void NotePremiseWords(const Search& search, const PositionsCheck& check, TQEMatch& match) {
  const TQESearchProfile& profile = search.profile;
  match.premise_difference = match.premise_text_present = true;
  if (!profile.unmatched_info) return;
  // The record has a house number that the input did not ask for; this costs a point in
  // TQEAddResult.
  match.premise_difference = profile.premise_difference && !search.has_premise_terms &&
                             HoldsRole(profile, match.data, kHouseNumber);
  match.premise_text_present = !check.saw_name && HoldsRole(profile, match.data, kBuildingName);
  if (search.has_premise_terms && !check.passed) match.extra_flags |= kPremiseNotFound;
}

// While the dictionary searches, records that account for fewer items than another are not kept.
// A number that was also tried as two is exempt: the two would always outdo it.
bool IsOutdone(Scan& scan, const TQEMatch& match) {
  Search& search = scan.search;
  if (search.pass.in_results_phase || scan.above != nullptr) return false;
  const bool is_exempt = scan.may_split && !scan.split_made;
  // A tie is kept. After a record with 3 items one with 2 is dropped, but those already in the
  // results stay.
  const bool has_fewer = match.matched_items < search.most_matched_items;
  search.most_matched_items = std::max(search.most_matched_items, match.matched_items);
  return has_fewer && !is_exempt;
}

void TQEAddResult(Search& search, TQEMatch match) {
  KXAllocating what("TQE: Unable to allocate new match results");
  match.total_score = static_cast<uint16_t>(match.scan_score + match.term_score);
  // A scan score of 60 and a term score of 180 over three terms average 80. The lower bound of one
  // avoids a division by zero.
  const int average = match.total_score / std::max<int>(match.term_count, 1);
  match.average_score = static_cast<uint16_t>(std::min<int>(average, kFullScore));
  if (match.premise_difference && match.average_score >= kLeastAverageToLower) {
    --match.average_score;
  }
  // Judged after the deduction for the premise but before the one for a begun name, so a begun
  // name alone does not prevent a perfect result.
  search.has_perfect_result |= match.average_score == kFullScore && match.variant_matches == 0;
  // For "rue duc" Rue Duc comes before Rue du Calvaire.
  if (match.has_begun_name && match.average_score >= kLeastAverageToLower) --match.average_score;
  search.results.push_back(std::move(match));
}

// Whether the house has the number that was typed, but not what stands behind it: 11 for "11 ter",
// whose "ter" may be a term of its own.
bool IsNeighbour(const Scan& scan, const LL2Data& data) {
  const house_numbers::Habits& habits = *scan.search.instance.country;
  const TQETermList& terms = scan.Terms();
  const auto number =
      std::ranges::find_if(terms, [](const TQETerm& term) { return Has(term, kHouseNumber); });
  if (number == terms.end()) return false;
  const house_numbers::TypedNumbers typed(habits, number->text);
  if (typed.House() == nullptr) return false;

  // A copy, since the addition from the next term is put into it.
  house_numbers::Number house = *typed.House();
  const auto next = std::next(number);
  if (next != terms.end() && house_numbers::IsAddition(habits, next->text))
    house.addition = next->text;
  return !house.MayBeRange() && house_numbers::IsNeighbour({habits, {&house, 1}, &house}, data);
}

bool HasTypedUnits(const Scan& scan, const LL2Data& data) {
  const bool is_any = MayStandAnywhere(scan.search) && !scan.bare_unit;
  if (is_any || (scan.left_out & kSubPremise) != 0) return true;
  return std::ranges::all_of(scan.Terms(), [&](const TQETerm& term) {
    // A term that names no unit has no say.
    return TQEHasUnit(scan.search, term, data).value_or(true);
  });
}

}  // namespace

// Nothing is returned when the term is no unit's or holds no number; otherwise whether the record
// may have that unit.
std::optional<bool> TQEHasUnit(const Search& search, const TQETerm& term, const LL2Data& data) {
  if (!Has(term, kSubPremise)) return std::nullopt;
  const house_numbers::Habits& habits = *search.instance.country;
  std::string unit = term.text + ' ';  // which is not still being typed
  // The 3 of "3/15" and the 10 of "Shed 10" are units', though nothing says so to others.
  if (const house_numbers::TypedNumbers read(habits, unit); read.House() != nullptr) {
    // "Shed 10 " becomes "Shed #10 ". The insertion may move the text that the first reading
    // points into, so the numbers are read anew below.
    unit.insert(static_cast<size_t>(read.House()->whole.data() - unit.data()), "#");
  }
  const house_numbers::TypedNumbers numbers(habits, unit);
  if (numbers.All().empty()) return std::nullopt;
  return house_numbers::MayName(numbers, data);
}

// Levels without a range, or with a member already chosen, count as settled, so a record without
// ranges gives true.
bool ChooseTypedMembers(const TQETermList& terms, LL2Data& data) {
  bool all_chosen = true;
  ForEachLevel(data, [&](uint16_t, LL2Level& level) {
    LL2Range& range = level.range;
    if (range.empty() || ChosenMember(range) != kNoMember) return;
    for (const LL2RangeItem& run : range.items) {
      const bool is_numbered = run.bIsNumeric && run.wObjType != kPostcode;
      const TQETerm* term = is_numbered ? TermForRun(terms, run) : nullptr;
      const uint32_t member = term ? MemberOfLastNumber(range, run, term->text) : kNoMember;
      // Leaves only this level's function; the next level still gets its turn.
      if (member != kNoMember) return ChooseMember(range, member);
    }
    all_chosen = false;
  });
  return all_chosen;
}

TQEMatch MatchOfHit(const Search& search, const TQEDictHit& hit) {
  const Block& block = search.blocks[hit.block];
  // Carried terms do not weigh on the average; a partial term counts as one more.
  const auto counted =
      std::ranges::count_if(block.terms, [](const TQETerm& term) { return !Has(term, kCarried); });
  TQEMatch match;
  match.block = hit.block;
  match.through_variant = hit.through_variant;
  match.variant_matches = hit.variant_count;
  match.has_begun_name = hit.has_begun_name;
  match.term_count = static_cast<uint16_t>(counted + block.partial_term.has_value());
  match.term_score = hit.term_score;
  match.has_other_street = hit.has_other_street;
  match.first_matched_term = hit.first_matched_term;
  match.lacking.assign(hit.lacking.begin(), hit.lacking.end());
  // Another postcode is no misspelt one, nor is a town that exists.
  auto is_there = [](const BKSTermMatch& found) {
    return found.TookPart() && !found.IsLikeOtherPlace() &&
           (found.object != kPostcode || found.differences == 0);
  };
  auto is_misspelt = [](const BKSTermMatch& found) {
    return found.TookPart() && found.object != kPostcode && found.differences > 0 &&
           found.differences != BKSTermMatch::kReserve;
  };
  auto found = hit.matches.begin();
  for (size_t index = 0; index < block.terms.size() && found != hit.matches.end(); ++index) {
    const TQETerm& term = block.terms[index];
    // The dictionary's matches have no entry for a scanned term, so skipping it without advancing
    // keeps the two lists in step.
    if (Has(term, kScanned)) continue;
    if (!is_there(*found)) match.missing_terms.Add(index);
    // The advance must happen for every term compared, which a short-circuiting "or" would
    // prevent.
    match.has_misspelt_name |= is_misspelt(*found++);
  }
  // The partial term has the index just behind the last full one.
  if (hit.partial_missed) match.missing_terms.Add(block.terms.size());
  return match;
}

// Without finds the number checks are skipped. Otherwise the order matters: the position check may
// alter the finds, scoring and TakeRecord read them, and the notes need the data that TakeRecord
// has cut and merged.
void TQEScoreCandidate(Scan& scan, std::optional<std::span<LL2MatchItem>> found,
                       const LL2Data& data) {
  Search& search = scan.search;
  const auto accepts = search.profile.accepts;
  if (accepts != nullptr && !accepts(data, scan.Terms(), scan.hit.matches)) return;
  if (DeepestWithFlag(data, kLevelSuppressed) != 0) return;
  if (found && (IsNeighbour(scan, data) || !HasTypedUnits(scan, data))) return;

  const std::span<LL2MatchItem> items = found.value_or(std::span<LL2MatchItem>());
  PositionsCheck check;
  if (found && !scan.text.empty()) {
    check = TQECheckScanPositions(scan, items, data);
    if (!check.passed && scan.rule == PremiseRule::kRefuse) return;
  }
  const bool is_doubtful =
      found && scan.rule == PremiseRule::kScoreLess && !check.passed && !check.premise_exact;

  TQEMatch match = MatchOfHit(search, scan.hit);
  if (!IsInNamedBuilding(scan, data) || !ScoreItems(scan, items, data, is_doubtful, match)) {
    return;
  }
  if (!TakeRecord(scan, items, data, match)) return;
  // Set before the comparison with other records, so a fitting record counts as accepted even if
  // it is then dropped.
  scan.accepted = true;
  if (IsOutdone(scan, match)) return;
  NoteFirstTerm(scan, check, match);
  NotePremiseWords(search, check, match);
  // Replaces whatever NotePremiseWords has set, so it must come after it.
  if (scan.above != nullptr) match.extra_flags = scan.above->extra_flags;
  TQEAddResult(search, std::move(match));
}

}  // namespace tarquesh
