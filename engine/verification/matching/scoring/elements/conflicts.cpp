/*
 * Settles which element of an address keeps characters of a typed token that several elements have
 * matched. RecordConflict collects the claims, and ResolveConflicts lets them duel, marks the
 * winner and pushes each fresh loser on a stack to be scored again without the lost units. A duel
 * that is decided by little more than address order may also note a pair, a promise that the loser
 * can still take the characters from the winner. SLGScoreForcedPairs and
 * SLGScoreRescoreDuplicatePairs act on those pairs, so they need the duels to have run first. The
 * lists live in `scoring.work` and point at cells of the matrix, which must therefore stay in
 * place while the lists are in use.
 */
#include "engine/verification/matching/scoring/elements/conflicts.h"

#include <algorithm>
#include <tuple>

#include "engine/verification/matching/scoring/elements/value_score.h"
#include "kernel/error.h"

namespace matching {
namespace {

constexpr size_t kMostConflicts = 256;  // on one token; further matches claim nothing
constexpr size_t kMostPairs = 16;
// Slightly below a full score, so that a neighbouring sub-item or a forename with a tiny flaw
// still counts as found.
constexpr int kNearPerfect = 99;

// The first unit that the cell has matched.
const InputUnit& FirstTypedUnit(const MatrixScoring& scoring, const SLGWordMatch& cell) {
  // Static because the function returns a reference: a token without units gets this default unit
  // instead of an index into an empty vector.
  static constexpr InputUnit kNoUnit;
  const std::vector<InputUnit>& units = scoring.tokens[cell.token].units.units;
  return units.empty() ? kNoUnit : units[cell.input_span.first];
}

// Notes that `taking` may later get the characters that `giving` holds now. The span that the
// giver avoids is copied at this moment, since the entry's own `avoid` can change before the pair
// is used.
void SLGNoteConflictPair(const MatrixScoring& scoring, SLGWordMatch& taking, SLGWordMatch& giving,
                         std::vector<ConflictPair>& pairs) {
  // An entry can wait for characters on one token at a time, so a pair that it had on another
  // token is dropped.
  std::erase_if(pairs, [&](const ConflictPair& older) {
    return older.taking->entry == taking.entry && older.taking->token != taking.token;
  });
  if (pairs.size() < kMostPairs) pairs.push_back({&taking, &giving, scoring.EntryOf(giving).avoid});
  // The flag keeps MarkConflictWinner from setting `inherited` for a cell whose match may still be
  // undone.
  taking.in_pair = giving.in_pair = true;
}

// Two claims to the same characters. The rules are asked in turn, and the first that tells the two
// apart decides.
class Duel {
 public:
  // ExtendedLength already reads `scoring_` while the sides are being built, so `scoring_` has to
  // stay declared before `a_` and `b_`.
  Duel(const MatrixScoring& scoring, const SLGConflictRecord& a, const SLGConflictRecord& b)
      : scoring_(scoring),
        options_(scoring.instance.options),
        settings_(scoring.instance.Settings()),
        a_{a, *a.cell, ExtendedLength(*a.cell)},
        b_{b, *b.cell, ExtendedLength(*b.cell)} {}

  // Whether the first claim wins.
  bool SLGCompareConflicts() const {
    // Order matters: these rules weigh the quality of the two matches, and a claim that won
    // earlier is protected only when none of them tells the two apart.
    for (Rule rule :
         {&Duel::HoldsOwnItem, &Duel::WordsInOrder, &Duel::CleanCoverage, &Duel::NoMadeUpSuffix,
          &Duel::HouseNumber, &Duel::Surname, &Duel::WeightedScore, &Duel::HigherScore}) {
      if (const Side* winner = WinnerBy(rule)) return winner == &a_;
    }
    // The earlier winner keeps its characters here, but the loser may be noted in a pair, so this
    // comparison can change `work.pairs` although the method is const.
    if (const Side* winner = WinnerBy(&Duel::WonBefore)) {
      FollowPredecessor(Other(*winner), *winner);
      return winner == &a_;
    }
    for (Rule rule :
         {&Duel::NotYetMatched, &Duel::LongerMatch, &Duel::FollowsOwnItem, &Duel::OwnForm,
          &Duel::TypedInFull, &Duel::StreetBehindNumber, &Duel::SLGConflictPairRule}) {
      if (const Side* winner = WinnerBy(rule)) return winner == &a_;
    }
    return &WinnerByRank() == &a_;
  }

 private:
  // The cell is mutable because a pair stores a pointer through which ForcePair later empties it.
  struct Side {
    const SLGConflictRecord& record;
    SLGWordMatch& cell;
    int length;  // in units, with the neighbouring sub-items of a street

    bool Is(uint16_t object) const { return cell.element.object == object; }
    bool IsClean() const { return cell.coverage_class == kCoverageClean; }
  };
  // Whether the first side beats the second.
  using Rule = bool (Duel::*)(const Side&, const Side&) const;

  // Sides are told apart by address, so the argument must be `a_` or `b_` itself and not a copy.
  const Side& Other(const Side& side) const { return &side == &a_ ? b_ : a_; }
  const Side* WinnerBy(Rule rule) const {
    // The rule is asked in both directions, `a_` first. Should it hold both ways, `a_` wins; null
    // means that it does not decide.
    return (this->*rule)(a_, b_) ? &a_ : (this->*rule)(b_, a_) ? &b_ : nullptr;
  }

  // The cell of another sub-item of the same street, on the same token.
  SLGWordMatch* LinkedCell(const SLGWordMatch& cell, int distance) const {
    // Sub-items of a street occupy consecutive rows of the matrix, so a distance in items is also
    // a distance in rows. Null for other objects and past either end is what stops the loops in
    // ExtendedLength.
    const SLGScoreEntry& entry = scoring_.EntryOf(cell);
    const int item = entry.item + distance;
    if (cell.element.object != datafiles::kStreet || item < 0 || item >= entry.item_count) {
      return nullptr;
    }
    return &scoring_.matrix.At(cell.entry + distance, cell.token);
  }

  // "Church" as the name of Church Lane is as long as all of "Church Lane", when that was typed.
  int ExtendedLength(const SLGWordMatch& cell) const {
    // With one unit for each letter, "Church" covers units 0 to 5 and "Lane" 6 to 9. Lane starts
    // at 5 + 1, so the length of Church becomes 6 + 4 = 10, and Lane reaches the same 10 from its
    // side.
    int length = cell.input_span.Length();
    for (int d = 1; const SLGWordMatch* next = LinkedCell(cell, d); ++d) {
      if (next->score >= kNearPerfect && next->input_span.first == cell.input_span.last + 1) {
        length += next->input_span.Length();
      }
    }
    // An item two places back is normally parted from this cell by the item between them, so a gap
    // is accepted once there are at least two items in front. A negative gap means overlap or
    // reversed order and adds nothing.
    const bool has_several_before = LinkedCell(cell, -2) != nullptr;
    for (int d = -1; const SLGWordMatch* before = LinkedCell(cell, d); --d) {
      const int gap = cell.input_span.first - before->input_span.last - 1;
      if (before->score >= kNearPerfect && (gap == 0 || (gap > 0 && has_several_before))) {
        length += before->input_span.Length();
      }
    }
    return length;
  }

  // --- Rules about the quality of the matches.

  // The "de" of "Place Hotel de Ville" belongs to the name, though one stands before that too.
  bool HoldsOwnItem(const Side& one, const Side& other) const {
    // Both ends must lie strictly outside the other match; with a shared edge the decision passes
    // to the later rules.
    const Span &outer = one.cell.input_span, &inner = other.cell.input_span;
    return SameElement(one.cell.element, other.cell.element) && outer.first < inner.first &&
           outer.last > inner.last;
  }

  bool WordsInOrder(const Side& one, const Side& other) const {
    return !one.cell.word_set && other.cell.word_set;
  }

  // Applies to equal scores only. It is not enough for the other side to lack clean coverage: its
  // class must be the loose one.
  bool CleanCoverage(const Side& one, const Side& other) const {
    return one.cell.score == other.cell.score && one.IsClean() &&
           other.cell.coverage_class == kCoverageLoose;
  }

  // The E of "12 E Street" is the street's name, not the letter of a house 12E.
  bool NoMadeUpSuffix(const Side& one, const Side& other) const {
    return one.IsClean() && !one.cell.range_form && other.Is(datafiles::kPremise) &&
           other.cell.range_form && other.cell.coverage_class == kCoverageLoose;
  }

  // In countries with this option a cleanly matched number holds its characters against elements
  // such as names, but not against a street or another premise.
  bool HouseNumber(const Side& one, const Side& other) const {
    return options_.Country().ranges_hold_firms && one.Is(datafiles::kPremise) && one.IsClean() &&
           one.cell.range_form && other.IsClean() && !other.cell.range_form &&
           !other.Is(datafiles::kPremise) && !other.Is(datafiles::kStreet);
  }

  bool Surname(const Side& one, const Side& other) const {
    constexpr DDFElementCode kSurname = {datafiles::kName, 0, 0};
    constexpr DDFElementCode kForename = {datafiles::kName, 1, 0};
    // A forename whose name score is 99 or more is not beaten here and goes on to the comparison
    // by score and length.
    return SameElement(one.cell.element, kSurname) && one.cell.score == kFullScore &&
           SameElement(other.cell.element, kForename) && other.cell.name_score < kNearPerfect;
  }

  // Of two long matches the longer may win though it has a typing error.
  bool WeightedScore(const Side& one, const Side& other) const {
    // Both lengths must exceed the setting. Then a score of 90 over 10 units, 900, beats 100 over
    // 8 units, 800, though the plain score is lower.
    if (settings_.WeightConflictsMinLen >= std::min(one.length, other.length)) return false;

    auto is_perfect_number = [](const Side& side) {
      return side.cell.range_form && side.cell.score == kFullScore && side.length >= 2;
    };
    const bool has_initials =
        one.Is(datafiles::kName) && other.Is(datafiles::kName) &&
        (one.cell.pass == kInputAbbreviationPass || other.cell.pass == kInputAbbreviationPass);
    // Length must not outweigh the score when just one side is a perfect number of two or more
    // units, or when two names meet and one was matched by the input abbreviation pass. Unequal
    // scores are then left to HigherScore, which is asked next.
    const bool plain_scores_first =
        is_perfect_number(one) != is_perfect_number(other) || has_initials;
    if (plain_scores_first && one.cell.score != other.cell.score) return false;
    return one.cell.score * one.length > other.cell.score * other.length;
  }

  bool HigherScore(const Side& one, const Side& other) const {
    return one.cell.score > other.cell.score;
  }

  // --- Rules for equal scores.

  bool WonBefore(const Side& one, const Side& other) const {
    return one.record.done && !other.record.done;
  }

  // When a street's name may still get its characters back, so may its type.
  void FollowPredecessor(const Side& loser, const Side& winner) const {
    // `before` is null for the first sub-item or for anything but a street. No pair has a null
    // `taking`, so the search then finds nothing.
    const SLGWordMatch* before = LinkedCell(loser.cell, -1);
    std::vector<ConflictPair>& pairs = scoring_.work.pairs;
    if (std::ranges::find(pairs, before, &ConflictPair::taking) != pairs.end()) {
      SLGNoteConflictPair(scoring_, loser.cell, winner.cell, pairs);
    }
  }

  bool NotYetMatched(const Side& one, const Side& other) const {
    // The flag was copied when the claim was recorded, so a win during the current round does not
    // count against an entry here.
    return !one.record.already_matched && other.record.already_matched;
  }

  bool LongerMatch(const Side& one, const Side& other) const { return one.length > other.length; }

  bool FollowsOwnItem(const Side& one, const Side& other) const {
    auto follows = [&](const SLGWordMatch& cell) {
      const SLGWordMatch* before = LinkedCell(cell, -1);
      return before != nullptr && scoring_.IsClose(*before) &&
             before->input_span.last + 1 == cell.input_span.first;
    };
    return follows(one.cell) && !follows(other.cell);
  }

  bool OwnForm(const Side& one, const Side& other) const {
    return !one.cell.equivalent_form && other.cell.equivalent_form;
  }

  bool TypedInFull(const Side& one, const Side& other) const {
    // A count of zero on either side silences the rule, as there would be nothing to compare.
    return one.cell.value_characters != 0 && other.cell.value_characters != 0 &&
           one.cell.value_characters == one.cell.input_characters &&
           other.cell.value_characters != other.cell.input_characters;
  }

  // "113 Wallasey Village" is a house in the street of that name, though its village has it too,
  // and "19 Porth Steeet" one of Porth.
  bool StreetBehindNumber(const Side& one, const Side& other) const {
    if (!one.Is(datafiles::kStreet) || !other.Is(datafiles::kPlace)) return false;
    const SLGScoreEntry& entry = scoring_.EntryOf(one.cell);
    // Stepping back by the item number gives the row of the street's first sub-item. Each sub-item
    // has to be close on this token, and the number is then looked for in front of the first, not
    // in front of the one in conflict.
    const size_t first_row = one.cell.entry - entry.item;
    for (size_t item = 0; item < entry.item_count; ++item) {
      if (!scoring_.IsClose(scoring_.matrix.At(first_row + item, one.cell.token))) return false;
    }
    const uint8_t start = scoring_.matrix.At(first_row, one.cell.token).input_span.first;
    return FollowsNumber(one.cell.token, start);
  }

  // Whether the word before the unit begins with a number: "133A", also on a line of its own.
  bool FollowsNumber(size_t token, size_t unit) const {
    // At the start of a token the search moves to the end of the token before it. If that is
    // "133A" with units 0 to 3, `unit` becomes 4, its word ends at 3, and unit 0 is numeric, so
    // the answer is yes.
    if (unit == 0) {
      if (token == 0) return false;
      unit = scoring_.tokens[--token].units.units.size();
    }
    const UnitIndex& index = scoring_.tokens[token].units;
    return std::ranges::any_of(index.words, [&](const Span& word) {
      return word.last + size_t{1} == unit && index.units[word.first].place.numeric;
    });
  }

  bool SLGConflictPairRule(const Side& one, const Side& other) const {
    // The pairs are directed: the first element of a configured pair beats the second.
    return std::ranges::any_of(settings_.conflictOverrides, [&](const settings::ElementPair& pair) {
      return kernel::ElementsAgree(pair.first, one.cell.element) &&
             kernel::ElementsAgree(pair.second, other.cell.element);
    });
  }

  // --- The matches are equally good: the order of an address decides.

  // The side whose element is written first; null when neither is.
  const Side* Earlier() const {
    auto ranks = [&](const Side& side) {
      return std::pair(scoring_.EntryOf(side.cell).traits->rank,
                       ObjectPrecedence(side.cell.element.object));
    };
    auto of_a = ranks(a_), of_b = ranks(b_);
    // If the smaller rank is kNotListed, the listed order cannot be used and both ranks are
    // levelled, which leaves the precedence of the objects to decide. Equal results give null, and
    // WinnerWithinObject takes over.
    if (std::min(of_a.first, of_b.first) == ElementTraits::kNotListed) of_a.first = of_b.first = 0;
    return of_a < of_b ? &a_ : of_b < of_a ? &b_ : nullptr;
  }

  const Side& WinnerByRank() const {
    // Read from the right, the later of two equal words is met first: in "Flat 2, 2 High Street" it
    // belongs to the element that is written later.
    const InputUnit& typed = FirstTypedUnit(scoring_, a_.cell);
    const bool is_repeated = !settings_.tokenLeft && typed.repeated;
    const bool is_later_copy = is_repeated && !typed.first_of_repeated;

    const Side* earlier = Earlier();
    if (earlier == nullptr) return WinnerWithinObject(is_later_copy);
    const Side& later = Other(*earlier);
    if (is_later_copy) {
      // The earlier element loses this copy but is noted as the one that may take it back. The
      // second list lets SLGScoreRescoreDuplicatePairs check afterwards whether the two ended up
      // in the wrong order.
      SLGNoteConflictPair(scoring_, earlier->cell, later.cell, scoring_.work.pairs);
      SLGNoteConflictPair(scoring_, earlier->cell, later.cell, scoring_.work.duplicate_pairs);
      return later;
    }
    if (is_repeated) return *earlier;

    if (const Side* place = WinnerBy(&Duel::FrenchPlaceLevel)) return *place;
    // A place that the search has confirmed beats an element written before it, unless that is a
    // place too. The pair lets the earlier element reclaim the characters if it finds no exact
    // match.
    if (IsKnownPlace(later) && !earlier->Is(datafiles::kPlace)) {
      SLGNoteConflictPair(scoring_, earlier->cell, later.cell, scoring_.work.pairs);
      return later;
    }
    if (MayTakeNumberBack(later, *earlier)) {
      SLGNoteConflictPair(scoring_, later.cell, earlier->cell, scoring_.work.pairs);
    }
    return *earlier;
  }

  const Side& WinnerWithinObject(bool is_later_copy) const {
    const DDFElementCode &a = a_.cell.element, &b = b_.cell.element;
    // The lower level wins, or the higher one with `tokenLeft`. At the same level the lower item
    // wins, reversed for a later copy: of items 1 and 2, the later copy goes to item 2.
    if (a.level != b.level) return (a.level < b.level) != settings_.tokenLeft ? a_ : b_;
    const uint16_t item_a = scoring_.EntryOf(a_.cell).item, item_b = scoring_.EntryOf(b_.cell).item;
    return (item_a <= item_b) != is_later_copy ? a_ : b_;
  }

  // The search for places has found what the token names.
  bool IsKnownPlace(const Side& side) const {
    return side.Is(datafiles::kPlace) && !scoring_.tokens[side.cell.token].place_groups.empty();
  }

  bool FrenchPlaceLevel(const Side& one, const Side& other) const {
    auto is_named = [&](const Side& side) {
      return std::ranges::any_of(
          scoring_.tokens[side.cell.token].place_groups, [&](const PlaceGroup& group) {
            return group.object == datafiles::kPlace && group.level == side.cell.element.level;
          });
    };
    return options_.Country().places_decide && IsKnownPlace(one) && IsKnownPlace(other) &&
           is_named(one) && !is_named(other);
  }

  // The only 2 of "2 High Street" goes to the flat first, and to the house in the end.
  bool MayTakeNumberBack(const Side& loser, const Side& winner) const {
    if (!loser.cell.range_form || !winner.cell.range_form) {
      return false;
    }
    // Without `tokenLeft` two numbers always form a pair. With it the loser needs a better claim:
    // it has laid more ends of a typed range, say 2 against 1, or it matched its own form where
    // the winner used an equivalent one.
    return !settings_.tokenLeft || winner.cell.end_points < loser.cell.end_points ||
           (winner.cell.equivalent_form && !loser.cell.equivalent_form);
  }

  const MatrixScoring& scoring_;
  const Options& options_;
  const DDFVelmoraSettings& settings_;
  const Side a_, b_;
};

void MarkConflictWinner(const MatrixScoring& scoring, SLGConflictRecord& winner) {
  const SLGWordMatch& cell = *winner.cell;
  SLGScoreEntry& entry = scoring.EntryOf(cell);
  if (winner.done) return;
  // The two flags together encode the outcome: resolved and done is a win, resolved without done
  // is a loss.
  winner.resolved = winner.done = true;

  const bool may_match_again = entry.run != nullptr || entry.traits->ScoreContinue ||
                               (entry.IsMultiWord() && FirstTypedUnit(scoring, cell).repeated);
  // An entry that can match more than once is only marked, so that in a later conflict it yields
  // to one that has not matched yet. Otherwise a near perfect, clean match outside any pair
  // settles the entry.
  if (may_match_again) {
    entry.already_matched = true;
  } else if (cell.score >= kNearPerfect && cell.coverage_class == kCoverageClean && !cell.in_pair) {
    entry.inherited = true;
  }
}

// With SubItemIntoInput the two sub-items of "12^16" both lie in a typed "12-16".
bool SharesTypedRange(const MatrixScoring& scoring, const SLGWordMatch& loser,
                      const SLGWordMatch& winner) {
  return (scoring.instance.Settings().rangeMatching & DDFVelmoraSettings::kSubItemIntoInput) != 0 &&
         SameElement(loser.element, winner.element) && loser.input_span == winner.input_span &&
         FirstTypedUnit(scoring, loser).is_range;
}

KXStatus SendLoserBack(const MatrixScoring& scoring, SLGConflictRecord& loser,
                       const SLGWordMatch& winner) {
  SLGWordMatch& cell = *loser.cell;
  loser.resolved = true;
  // Both sub-items may keep the one typed range, so the loser is marked done as well and is not
  // scored again.
  if (SharesTypedRange(scoring, cell, winner)) {
    loser.done = true;
    return 0;
  }
  ElementWork& work = scoring.work;
  // The cell has just lost its characters and can no longer give them up, so pairs that count on
  // it are void.
  std::erase_if(work.pairs, [&](const ConflictPair& pair) { return pair.giving == &cell; });

  SLGScoreEntry& entry = scoring.EntryOf(cell);
  const Span won = winner.input_span;
  // The conflict was found by characters, which the units of a typed range share, so the unit
  // spans need not overlap. `avoid` is half open: a win on units 3 to 5 becomes 3 to 6.
  if (won.Overlaps(cell.input_span)) {
    entry.avoid = {won.first, static_cast<uint8_t>(won.last + 1)};
  }
  if (work.stack.size() >= kMostStackedEntries) {
    return KXReportError(kOutOfMemory, "SLG: Unable to rescore element, stack overflow");
  }
  work.stack.push_back(cell.entry);
  ++entry.rescores;
  return 0;
}

// Whether the entry of a pair's loser has found an exact match of its own elsewhere, and no other
// sub-item of its element keeps it at the contested token.
bool HasFoundAnotherPlace(const MatrixScoring& scoring, const SLGWordMatch& taking) {
  auto is_exact = [&](const SLGWordMatch& cell) { return scoring.IsExact(cell); };
  // The row spans the tokens of the entry, the contested one included, so an exact match there
  // also ends the need for force.
  if (std::ranges::none_of(scoring.matrix.Row(taking.entry), is_exact)) return false;

  const SLGScoreEntry& entry = scoring.EntryOf(taking);
  for (uint16_t item = 0; item < entry.item_count; ++item) {
    const SLGWordMatch& sibling = scoring.matrix.At(taking.entry - entry.item + item, taking.token);
    // A street type that is exact here, for example, holds its inexact name at this token, so the
    // exchange still goes ahead.
    if (item != entry.item && is_exact(sibling) && !is_exact(taking)) return false;
  }
  return true;
}

void ForcePair(const MatrixScoring& scoring, const ConflictPair& pair) {
  if (HasFoundAnotherPlace(scoring, *pair.taking)) return;
  // The taker is scored under the restriction the giver had when the pair was noted, replacing the
  // one that kept it away from these characters.
  scoring.EntryOf(*pair.taking).avoid = pair.avoid;
  SLGRetainedScore(scoring, pair.taking->entry, pair.taking->token).forced = true;

  SLGWordMatch& giving = *pair.giving;
  // The giver is reset to an empty match that keeps just its token, element and entry, so that two
  // elements do not both count the same characters.
  giving = {{.token = giving.token, .element = giving.element}, giving.entry};
  giving.scored = giving.forced = true;
}

}  // namespace

void RecordConflict(const MatrixScoring& scoring, SLGWordMatch& cell) {
  // Names claim characters with a close match already; other elements need an exact one.
  const bool claims =
      scoring.IsExact(cell) || (cell.element.object == datafiles::kName && scoring.IsClose(cell));
  if (claims && cell.score > 0 && scoring.work.conflicts.size() < kMostConflicts) {
    scoring.work.conflicts.push_back({&cell, scoring.EntryOf(cell).already_matched});
  }
}

KXStatus ResolveConflicts(const MatrixScoring& scoring) {
  std::vector<SLGConflictRecord*>& rivals = scoring.work.rivals;
  for (SLGConflictRecord& record : scoring.work.conflicts) {
    if (record.resolved) continue;

    // The record itself is among the rivals, so that it too is sent back if another claim beats
    // it.
    rivals.assign(1, &record);
    SLGConflictRecord* winner = &record;
    for (SLGConflictRecord& other : scoring.work.conflicts) {
      const bool has_lost = other.resolved && !other.done;
      // Claims that have lost are out, while earlier winners can be challenged again. Comparing
      // elements also keeps a record from meeting itself.
      if (has_lost || other.cell->element == record.cell->element ||
          !other.cell->characters.Overlaps(record.cell->characters)) {
        continue;
      }
      rivals.push_back(&other);
      // A knockout: the current winner meets the next rival. Overlap is tested against the record
      // that opened the round, not against the current winner.
      if (!Duel(scoring, *winner, other).SLGCompareConflicts()) winner = &other;
    }

    // The winner has to be marked before the loop, because it is in `rivals` too and would
    // otherwise be sent back with the losers. Claims resolved in an earlier round are passed over
    // in the same way.
    MarkConflictWinner(scoring, *winner);
    for (SLGConflictRecord* rival : rivals) {
      if (!rival->resolved) RETURN_IF_ERROR(SendLoserBack(scoring, *rival, *winner->cell));
    }
  }
  return 0;
}

void SLGScoreForcedPairs(const MatrixScoring& scoring) {
  const std::vector<ConflictPair>& pairs = scoring.work.pairs;
  const bool forwards = scoring.instance.Settings().tokenLeft;
  for (size_t i = 0; i < pairs.size(); ++i) {
    // Each step reads the matrix as the previous one left it, so the order matters. Without
    // `tokenLeft` three pairs are taken as 2, 1, 0.
    ForcePair(scoring, pairs[forwards ? i : pairs.size() - 1 - i]);
  }
}

void SLGScoreRescoreDuplicatePairs(const MatrixScoring& scoring) {
  for (const ConflictPair& pair : scoring.work.duplicate_pairs) {
    // The element that is written first is the one that lost.
    const SLGWordMatch &first = *pair.taking, &second = *pair.giving;
    SLGScoreEntry &first_entry = scoring.EntryOf(first), &second_entry = scoring.EntryOf(second);
    const bool are_ranked =
        std::min(first_entry.traits->rank, second_entry.traits->rank) != ElementTraits::kNotListed;
    // Only crossed matches are put right: both exact, with the later element wholly in front of
    // the earlier one. If `second` is on unit 4 and `first` on unit 5, `second` must avoid 4 to 5,
    // half open, and `first` is free to move there.
    if (!are_ranked || !scoring.IsExact(first) || !scoring.IsExact(second) ||
        second.input_span.last >= first.input_span.first) {
      continue;
    }
    // The span is copied before either cell is scored again, since scoring may change the cells
    // that these references point to.
    second_entry.avoid = {second.input_span.first,
                          static_cast<uint8_t>(second.input_span.last + 1)};
    first_entry.avoid = {};
    SLGRetainedScore(scoring, first.entry, first.token);
    SLGRetainedScore(scoring, second.entry, second.token);
  }
}

}  // namespace matching
