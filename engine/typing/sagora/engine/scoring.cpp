// Makes a result of a record that a scan has found: checks that it has the typed numbers, scores
// the items of the scan's text, and keeps the record unless a better one is there.
#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/framework/base/address_questions.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "engine/typing/sagora/engine/instance.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

using namespace datafiles;

constexpr int kScoreOfPart = 80, kPenalty = 20;
// Keeps the unsigned average from wrapping. Both deductions in TQEAddResult test it anew: 4 can
// fall to 2, but 3 only to 2.
constexpr uint16_t kLeastAverageToLower = 3;

// A find without a position, or with none of these three flags, neither scores nor moves the
// resolved position.
bool IsUsed(const LL2MatchItem& found) {
  constexpr uint32_t kFound = kMatchWhole | kMatchWords | kMatchNumber;
  return found.position != kNoPosition && (found.flags & kFound) != 0;
}

bool IsFirstFind(const LL2MatchItem& found) {
  return IsUsed(found) && (found.flags & kMatchRepeated) == 0;
}

// The end is exclusive, so a find that starts where one item ends belongs to the next.
bool StartsIn(const LL2MatchItem& found, const ScanItem& item) {
  return found.start >= item.start && found.start < item.end;
}

// Whether the number of a house may be a unit's in the data, and the other way round.
bool MayStandAnywhere(const Search& search) {
  constexpr uint32_t kLenientModes[] = {2, 3, 4, 6};
  return std::ranges::count(kLenientModes, search.request.mode) > 0;
}

// --- Scores.

// A house may have several numbers, as 5-7, of which people type one.
bool IsEndOfSpan(const LL2MatchItem& found, const LL2Data& data) {
  const std::string_view number = ElementName(data, {found.object, found.level, found.tag});
  return (found.flags & kMatchNumberOnly) != 0 && number.find('-') != number.npos;
}

// Goes through the items in typed order, because a flaw in a number also costs the items behind
// it. If 5 is found in 5-7 as a bare number with no other fault, it gives 80 - 20 = 60, and a
// whole item behind it loses 20 again.
void TQEScanScore(const Scan& scan, std::span<const LL2MatchItem> found, const LL2Data& data,
                  TQEMatch& match) {
  int sum = 0;
  bool left_letters = false, as_number = false;
  for (const ScanItem& item : scan.items) {
    const auto at = std::ranges::find_if(
        found, [&](const LL2MatchItem& one) { return IsFirstFind(one) && StartsIn(one, item); });
    // An item that was not found adds nothing, but it also escapes the penalties carried over from
    // earlier ones.
    if (at == found.end()) continue;
    ++match.matched_items;
    // Only a find that covers the item from end to end, and is not itself a part, earns the full
    // score.
    if (at->start == item.start && at->length == item.end - item.start &&
        (at->flags & kMatchPart) == 0) {
      sum += kFullScore;
    } else if (!item.digits_only || sum > 0 || Has(scan.Terms()[item.term], kSubPremise) ||
               IsEndOfSpan(*at, data)) {
      // A bare number that is found in part, with no score before it, gets nothing here unless it
      // is a unit or the end of a span. It has still been counted as matched.
      sum += kScoreOfPart;
    }
    // A number that is only part of the data's, as 5 of 5-7, costs the items behind it too.
    if ((at->flags & kMatchNumber) != 0) {
      ((at->flags & kMatchNumberOnly) != 0 ? left_letters : as_number) = true;
    }
    // Inexact and suffix together count as one fault, so an item loses 60 at most.
    const int faults = ((at->flags & (kMatchInexact | kMatchSuffix)) != 0) + left_letters +
                       (as_number && scan.has_dash);
    // Held at zero after each item, so that a debt does not eat into later items and the cast
    // below cannot wrap.
    sum = std::max(0, sum - faults * kPenalty);
  }
  match.scan_score = static_cast<uint16_t>(sum);
}

// False when nothing of the scan's text was found.
bool ScoreItems(const Scan& scan, std::span<const LL2MatchItem> found, const LL2Data& data,
                TQEMatch& match) {
  const Search& search = scan.search;
  // The record above has already been scored, with its terms found in the record, so these must
  // not be added again.
  if (scan.above != nullptr) {
    match.matched_items = scan.above->matched_items;
    match.scan_score = scan.above->scan_score;
    return true;
  }
  if (!scan.text.empty()) {
    // Lets an address through even if the typed house is not in it; NotePremise then flags that
    // the premise is missing.
    if (search.profile.unmatched_info && search.has_premise_terms && scan.hit.is_address) {
      match.matched_items = 1;
    } else {
      TQEScanScore(scan, found, data, match);
      // The score is also zero when something was found but its points were refused or lost to
      // penalties.
      if (match.scan_score == 0) return false;
    }
  }
  // Halved before the terms found in the record are added, so those keep their full score.
  if (scan.split_made) match.scan_score /= 2;
  match.matched_items += scan.hit.found_in_record;
  match.scan_score += static_cast<uint16_t>(scan.hit.found_in_record * kFullScore);
  return true;
}

// --- The record.

// The member that the last number of the text names.
uint32_t MemberOfLastNumber(const LL2Range& range, const LL2RangeItem& run, std::string_view text) {
  // Steps back over what follows the last digit, then over the digits: "Unit 3, 14b" gives 14. A
  // text without digits gives an empty number.
  const size_t end =
      kernel::SkipBackWhile(text, text.size(), [](char c) { return !kernel::IsDigit(c); });
  const size_t start = kernel::SkipBackWhile(text, end, kernel::IsDigit);
  return MemberOfText(range, run, text.substr(start, end - start));
}

// Compares object and level only, since the tag is left out, and takes the first term that agrees.
// Null if there is none.
const TQETerm* TermForRun(const TQETermList& terms, const LL2RangeItem& run) {
  auto names_run = [&](const DDFElementCode& code) {
    return kernel::ElementsAgree({code.object, code.level}, ElementOf(run));
  };
  const auto term = std::ranges::find_if(terms, [&](const TQETerm& one) {
    return std::ranges::any_of(one.classifications, names_run);
  });
  return term != terms.end() ? &*term : nullptr;
}

// Copies as much of the record as the input accounts for.
void TakeRecord(const Scan& scan, std::span<const LL2MatchItem> found, const LL2Data& data,
                TQEMatch& match) {
  // Measured on the uncut record, because it is what the resolved position is compared with below.
  const uint32_t deepest = match.resolved_position = framework::GreatestPosition(data);
  // Without a scanned text or finds there is nothing to cut by, and the record stays whole.
  if (!scan.text.empty() && !found.empty()) {
    // The scan's own position is the least that is kept; finds can only take it deeper.
    match.resolved_position = scan.position;
    for (const LL2MatchItem& one : found) {
      if (IsFirstFind(one))
        match.resolved_position = std::max(match.resolved_position, one.position);
    }
  }
  match.data = data;
  match.partial = scan.has_more_below || match.resolved_position < deepest;
  // Only the copy is cut; the caller's record stays as it is.
  if (match.resolved_position < deepest) CutData(match.data, match.resolved_position);
  LL2MergeRangeLevels(match.data);
  if (scan.above != nullptr && LL2GetRangeOfData(scan.above->data) != nullptr) {
    MergeData(match.data, scan.above->data);
    // The merge may have brought in a second range, so the levels have to be merged once more.
    LL2MergeRangeLevels(match.data);
  }
  // Has to follow the merging, so that members are chosen in the ranges the result will keep. A
  // run left open makes TQEFinishResults drop the result.
  match.unresolved_range = !ChooseTypedMembers(scan.Terms(), match.data);
  // TQEDropSamePosition compares this position to tell repeats, along with the resolved one and
  // the chosen member.
  const uint32_t base = DeepestWithFlag(match.data, kLevelBaseEnd);
  match.range_position = base != 0 ? base : match.resolved_position;
}

// Repeated finds count here, unlike in the score. The earliest term wins, starting from the one
// the hit brought along.
void NoteFirstTerm(const Scan& scan, std::span<const LL2MatchItem> found, TQEMatch& match) {
  for (const ScanItem& item : scan.items) {
    const bool is_found = std::ranges::any_of(
        found, [&](const LL2MatchItem& one) { return IsUsed(one) && StartsIn(one, item); });
    if (is_found) match.first_matched_term = std::min(match.first_matched_term, item.term);
  }
  // For a record below another, what the upper one matched holds, whatever was found here.
  if (scan.above != nullptr) match.first_matched_term = scan.above->first_matched_term;
}

void NotePremise(const Search& search, TQEMatch& match) {
  const bool has_house = HoldsRole(search.profile, match.data, kHouseNumber);
  const bool is_noted = search.profile.unmatched_info;
  // Costs a point in TQEAddResult. Profiles without unmatched_info pay it for every result, which
  // leaves their order alone; the others only for a house nobody typed.
  match.premise_difference = !is_noted || (has_house && !search.has_premise_terms);
  if (is_noted && search.has_premise_terms && !has_house) match.extra_flags |= kPremiseNotFound;
}

// While the dictionary searches, records that account for fewer items than another are not kept.
// A number that was also tried as two is exempt: the two would always outdo it.
bool IsOutdone(Scan& scan, const TQEMatch& match) {
  Search& search = scan.search;
  // Such records neither drop out nor raise the mark for others.
  if (search.pass.in_results_phase || scan.above != nullptr) return false;
  const bool is_exempt = scan.may_split && !scan.split_made;
  const bool has_fewer = match.matched_items < search.most_matched_items;
  // An exempt record raises the mark too, so later ones are measured against it. After one with 3
  // items, a record with 2 is dropped unless it is exempt itself.
  search.most_matched_items = std::max(search.most_matched_items, match.matched_items);
  return has_fewer && !is_exempt;
}

void TQEAddResult(Search& search, TQEMatch match) {
  KXAllocating what("TQE: Unable to allocate new match results");
  // With 60 from the scan and 80 from the terms, two terms average 70, or 69 if the premise
  // differs. The divisor is at least 1, for hits whose terms were all carried over.
  match.total_score = static_cast<uint16_t>(match.scan_score + match.term_score);
  const int average = match.total_score / std::max<int>(match.term_count, 1);
  match.average_score = static_cast<uint16_t>(std::min<int>(average, kFullScore));
  if (match.premise_difference && match.average_score >= kLeastAverageToLower) {
    --match.average_score;
  }
  // Decided between the two deductions: a differing premise rules out a perfect result, a name
  // that is only begun does not.
  search.has_perfect_result |= match.average_score == kFullScore && match.variant_matches == 0;
  // For "rue duc" Rue Duc comes before Rue du Calvaire.
  if (match.has_begun_name && match.average_score >= kLeastAverageToLower) --match.average_score;
  search.results.push_back(std::move(match));
}

// Whether the house has the number that was typed, but not what stands behind it: 3 for "3-7a", and
// 11 for "11 ter", whose "ter" may be a term of its own.
bool IsNeighbour(const Scan& scan, const LL2Data& data) {
  const house_numbers::Habits& habits = *scan.search.instance.habits;
  const TQETermList& terms = scan.Terms();
  // Only the first term marked as a house number is looked at; without one, or without a house in
  // it, nothing is a neighbour.
  const auto number =
      std::ranges::find_if(terms, [](const TQETerm& term) { return Has(term, kHouseNumber); });
  if (number == terms.end()) return false;
  const house_numbers::TypedNumbers typed(habits, number->text);
  if (typed.House() == nullptr) return false;

  // A copy, because the addition from the next term is joined to it: "11" and "ter" are then
  // compared as one number.
  house_numbers::Number house = *typed.House();
  const auto next = std::next(number);
  if (next != terms.end() && house_numbers::IsAddition(habits, next->text))
    house.addition = next->text;
  // The line points to the local copy, so it must not outlive this function.
  const house_numbers::TypedLine line{habits, {&house, 1}, &house};
  // For what may be a range, having only a part of it is the sign of a neighbour.
  return house.MayBeRange()
             ? house_numbers::AnswerOfHouse(line, data).verdict == house_numbers::Verdict::kPart
             : house_numbers::IsNeighbour(line, data);
}

bool HasTypedUnits(const Scan& scan, const LL2Data& data) {
  const bool is_any = MayStandAnywhere(scan.search) && !scan.bare_unit;
  if (is_any || (scan.left_out & kSubPremise) != 0) return true;
  // A term that is no unit, or has no number that can be read, gives no answer and does not count
  // against the record.
  return std::ranges::all_of(scan.Terms(), [&](const TQETerm& term) {
    return TQEHasUnit(scan.search, term, data).value_or(true);
  });
}

// The 2 of "214" and "2-14" is the unit, if there are two numbers in them.
bool HasBothNumbers(const Scan& scan, const LL2Data& data) {
  if (MayStandAnywhere(scan.search)) return true;
  // The added blank also makes sure that find() below has a hit, so the index is always valid. "2
  // 14" becomes "2/14 ".
  std::string text = scan.text + ' ';  // the 14 is not still being typed
  text[text.find(' ')] = '/';
  const house_numbers::TypedNumbers numbers(*scan.search.instance.habits, text);
  // The house must answer to the line as more than one that lies around it, and the numbers must
  // also be possible for the address.
  return house_numbers::AnswerOfHouse(numbers, data).verdict != house_numbers::Verdict::kAround &&
         house_numbers::MayName(numbers, data);
}

}  // namespace

// Has three answers. None means that the term is no unit or holds no number, and the callers
// differ in what they make of it: HasTypedUnits lets the record pass, TQEAddUnmatchedTerms goes by
// the roles already taken.
std::optional<bool> TQEHasUnit(const Search& search, const TQETerm& term, const LL2Data& data) {
  if (!Has(term, kSubPremise)) return std::nullopt;
  const house_numbers::Habits& habits = *search.instance.habits;
  std::string unit = term.text + ' ';  // which is not still being typed
  // The 3 of "3/15" and the 10 of "Shed 10" are units', though nothing says so to others.
  if (const house_numbers::TypedNumbers read(habits, unit); read.House() != nullptr) {
    // The length of what stands before the number is where the sign goes. The text is then read
    // anew, since the first reading took the number for a house.
    unit.insert(read.Before(*read.House()).size(), "#");
  }
  const house_numbers::TypedNumbers numbers(habits, unit);
  if (numbers.All().empty()) return std::nullopt;
  return house_numbers::MayName(numbers, data);
}

// Gives false if even one level keeps a run without a member, though members chosen on other
// levels stay chosen.
bool ChooseTypedMembers(const TQETermList& terms, LL2Data& data) {
  bool all_chosen = true;
  ForEachLevel(data, [&](uint16_t, LL2Level& level) {
    LL2Range& range = level.range;
    // A member chosen earlier is never replaced.
    if (range.empty() || ChosenMember(range) != kNoMember) return;
    for (const LL2RangeItem& run : range.items) {
      // Postcode runs and those that are not numeric are not settled by a typed number.
      const bool is_numbered = run.bIsNumeric && run.wObjType != kPostcode;
      const TQETerm* term = is_numbered ? TermForRun(terms, run) : nullptr;
      const uint32_t member = term ? MemberOfLastNumber(range, run, term->text) : kNoMember;
      // The first run that has the typed number settles the level; this return only leaves the
      // lambda, and the next level follows.
      if (member != kNoMember) return ChooseMember(range, member);
    }
    all_chosen = false;
  });
  return all_chosen;
}

TQEMatch MatchOfHit(const Search& search, const TQEDictHit& hit) {
  const Block& block = search.blocks[hit.block];
  // Carried terms are left out of the divisor of the average.
  const auto counted =
      std::ranges::count_if(block.terms, [](const TQETerm& term) { return !Has(term, kCarried); });
  TQEMatch match;
  match.block = hit.block;
  match.variant_matches = hit.variant_count;
  match.has_begun_name = hit.has_begun_name;
  match.term_count = static_cast<uint16_t>(counted + block.partial_term.has_value());
  match.term_score = hit.term_score;
  match.has_other_street = hit.has_other_street;
  match.first_matched_term = hit.first_matched_term;
  match.lacking.assign(hit.lacking.begin(), hit.lacking.end());
  // Another postcode is no misspelt one, nor is a town that exists.
  auto is_there = [](const BKSTermMatch& found) {
    // A postcode with a difference counts as missing, but is_misspelt passes over it, so it does
    // not mark the result as having a misspelt name.
    return found.TookPart() && !found.IsLikeOtherPlace() &&
           (found.object != kPostcode || found.differences == 0);
  };
  auto is_misspelt = [](const BKSTermMatch& found) {
    return found.TookPart() && found.object != kPostcode && found.differences > 0 &&
           found.differences != BKSTermMatch::kReserve;
  };
  // The hit has no match for scanned terms, so two counters are needed. If term 0 was scanned, the
  // first match belongs to term 1, and a missing one is noted under 1.
  auto found = hit.matches.begin();
  for (size_t index = 0; index < block.terms.size() && found != hit.matches.end(); ++index) {
    const TQETerm& term = block.terms[index];
    if (Has(term, kScanned)) continue;
    if (!is_there(*found)) match.missing_terms.Add(index);
    // Moves on to the next match, so it must come after the test above and run once for each term
    // that was not scanned.
    match.has_misspelt_name |= is_misspelt(*found++);
  }
  // The partial term has the place behind the last whole one, where HasNamesAsTyped and
  // TQEAddUnmatchedTerms look for it.
  if (hit.partial_missed) match.missing_terms.Add(block.terms.size());
  return match;
}

// Without finds, as opposed to an empty list of them, the checks of typed numbers and units are
// skipped. Each check may drop the record, and only one that passes them all is added to the
// results.
void TQEScoreCandidate(Scan& scan, std::optional<std::span<const LL2MatchItem>> found,
                       const LL2Data& data) {
  Search& search = scan.search;
  const auto accepts = search.profile.accepts;
  if (accepts != nullptr && !accepts(data, scan.Terms(), scan.hit.matches)) return;
  if (DeepestWithFlag(data, kLevelSuppressed) != 0) return;
  if (found && (IsNeighbour(scan, data) || !HasTypedUnits(scan, data))) return;

  if (scan.split_made && !HasBothNumbers(scan, data)) return;

  // Both cases are alike from here on. A text with no finds scores zero and is dropped, unless
  // ScoreItems takes one of its ways around scoring.
  const std::span<const LL2MatchItem> items = found.value_or(std::span<const LL2MatchItem>());

  TQEMatch match = MatchOfHit(search, scan.hit);
  if (!ScoreItems(scan, items, data, match)) return;
  TakeRecord(scan, items, data, match);
  // Set before the comparison with other records, so a record that is outdone still counts as
  // accepted.
  scan.accepted = true;
  if (IsOutdone(scan, match)) return;
  NoteFirstTerm(scan, items, match);
  NotePremise(search, match);
  // Must follow NotePremise, whose flag it overwrites with those of the record above.
  if (scan.above != nullptr) match.extra_flags = scan.above->extra_flags;
  TQEAddResult(search, std::move(match));
}

}  // namespace tarquesh
