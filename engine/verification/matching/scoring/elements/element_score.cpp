// The tokens are taken one by one, as a rule from the right, where the town and the postcode stand.
// Every text of the record that the token may be is scored against it. Texts that claim the same
// characters fight for them (conflicts.h), and a text that has won a token outright is not tried on
// the remaining ones.
#include "engine/verification/matching/scoring/elements/element_score.h"

#include <algorithm>

#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/scoring/elements/conflicts.h"
#include "engine/verification/matching/scoring/elements/score_entries.h"
#include "engine/verification/matching/scoring/elements/value_score.h"
#include "kernel/error.h"

namespace matching {
namespace {

constexpr uint16_t kMostRescores = 10;

// --- One token.

// A street's type is tried again as long as its name has not found its token.
void ReviveLaterItem(const MatrixScoring& scoring, size_t number) {
  std::vector<SLGScoreEntry>& entries = scoring.work.entries;
  SLGScoreEntry& entry = entries[number];
  if (!entry.traits->CheckSubItemOrder) return;
  for (size_t earlier = number - entry.item; earlier < number; ++earlier) {
    if (!entries[earlier].inherited) entry.inherited = false;
  }
}

KXStatus StackEntriesFor(const MatrixScoring& scoring, const SLGToken& token) {
  std::vector<uint16_t>& stack = scoring.work.stack;
  stack.clear();
  for (size_t number = 0; number < scoring.work.entries.size(); ++number) {
    SLGScoreEntry& entry = scoring.work.entries[number];
    if (entry.inherited) ReviveLaterItem(scoring, number);
    if (entry.inherited || entry.skipped || !TokenMayBe(token, entry.element)) continue;

    if (stack.size() >= kMostStackedEntries) {
      return KXReportError(kOutOfMemory, "SLG: Unable to score element, stack overflow");
    }
    const bool leads_street =
        entry.element.object == datafiles::kStreet && entry.item + 1 < entry.item_count;
    stack.insert(leads_street ? stack.begin() : stack.end(), static_cast<uint16_t>(number));
    entry.avoid = {};
    entry.rescores = 0;
  }
  return 0;
}

// Moves a cell to another place that would do as well, unless it scores less there.
void SLGScoreRetryWithLimits(const MatrixScoring& scoring, SLGWordMatch& cell, Span place) {
  const SLGWordMatch before = cell;
  SLGScoreEntry& entry = scoring.EntryOf(cell);
  const auto units = static_cast<uint8_t>(scoring.tokens[cell.token].units.units.size());
  const bool to_the_right = place.first > cell.input_span.last;
  const UnitRange avoided = std::exchange(
      entry.avoid, to_the_right ? UnitRange{0, place.first}
                                : UnitRange{static_cast<uint8_t>(place.last + 1), units});

  SLGRetainedScore(scoring, cell.entry, cell.token);
  if (cell.score < before.score) {
    cell = before;
    entry.avoid = avoided;
  }
}

// In "St Mary St" the type of "Mary^Street" is first found before the name, and is moved behind it.
// So is that of "St Mary's^Street", which lies within the name.
void SLGScoreRescoreSameElement(const MatrixScoring& scoring, size_t token) {
  for (uint16_t number : scoring.work.stack) {
    const SLGScoreEntry& entry = scoring.work.entries[number];
    SLGWordMatch& first = scoring.matrix.At(number, token);
    if (!entry.traits->CheckSubItemOrder || !scoring.IsClose(first)) continue;

    for (int distance = 1; entry.item + distance < entry.item_count; ++distance) {
      SLGWordMatch& second = scoring.matrix.At(number + distance, token);
      auto is_misplaced = [&] {
        return scoring.IsClose(second) && second.input_span.first <= first.input_span.last;
      };
      const SLGWordMatch old_second = second, old_first = first;
      for (Span place : std::span(old_second.alternatives).first(old_second.alternative_count)) {
        if (is_misplaced() && place.first > first.input_span.last) {
          SLGScoreRetryWithLimits(scoring, second, place);
        }
      }
      for (Span place : std::span(old_first.alternatives).first(old_first.alternative_count)) {
        if (is_misplaced() && place.last < second.input_span.first) {
          SLGScoreRetryWithLimits(scoring, first, place);
        }
      }
    }
  }
}

void ScoreStackedEntries(const MatrixScoring& scoring, size_t token) {
  for (uint16_t number : scoring.work.stack) {
    const SLGScoreEntry& entry = scoring.work.entries[number];
    SLGWordMatch& cell = scoring.matrix.At(number, token);
    if (entry.rescores < kMostRescores) {
      RecordConflict(scoring, SLGRetainedScore(scoring, number, token));
    } else if (!entry.inherited && cell.score == kFullScore) {
      --cell.score;  // it has lost every time, so the winners come first
    }
  }
  SLGScoreRescoreSameElement(scoring, token);
  scoring.work.stack.clear();
}

KXStatus ScoreAgainstToken(const MatrixScoring& scoring, size_t token) {
  scoring.work.conflicts.clear();
  RETURN_IF_ERROR(StackEntriesFor(scoring, scoring.tokens[token]));
  while (!scoring.work.stack.empty()) {
    ScoreStackedEntries(scoring, token);
    RETURN_IF_ERROR(ResolveConflicts(scoring));
  }
  return 0;
}

// --- After the last token.

// The row of CumulateScore for an entry; a text whose sub-items are scored apart has none.
const settings::CumulateRule* SLGScoreConfigElementIndex(const DDFVelmoraSettings& settings,
                                                         const SLGScoreEntry& entry) {
  for (size_t row = settings.cumulate.size(); row-- > 0 && !entry.IsMultiWord();) {
    if (SameElement(settings.cumulate[row].element, entry.element)) return &settings.cumulate[row];
  }
  return nullptr;
}

// A firm such as "Smith, Jones and Co" is cut into two tokens at its comma. Each holds a part of
// it, and the better one gets the sum of their scores.
void CumulateRow(const MatrixScoring& scoring, size_t number, const settings::CumulateRule& rule) {
  SLGWordMatch* best = nullptr;
  int sum = 0;
  for (size_t turn = 0; turn < scoring.tokens.size(); ++turn) {
    SLGWordMatch& cell = scoring.matrix.At(number, scoring.TokenAt(turn));
    if (!cell.scored) continue;
    if (!cell.comma) break;
    sum += cell.score;
    if (cell.score <= (best != nullptr ? best->score : 0)) continue;
    if (best != nullptr && cell.data_span.Overlaps(best->data_span)) return;
    best = &cell;
  }

  const ElementTraits& traits = *scoring.work.entries[number].traits;
  int threshold = rule.exact ? traits.exact : traits.close;
  if (rule.reduction <= threshold) threshold -= rule.reduction;
  if (best == nullptr || sum > kFullScore + rule.limit || best->score >= threshold) return;
  for (SLGWordMatch& cell : scoring.matrix.Row(number)) cell.score = 0;
  best->score = static_cast<int16_t>(std::min(sum, kFullScore));
}

void SLGScoreCumulateRules(const MatrixScoring& scoring) {
  for (size_t number = 0; number < scoring.work.entries.size(); ++number) {
    const SLGScoreEntry& entry = scoring.work.entries[number];
    if (auto* rule = SLGScoreConfigElementIndex(scoring.instance.Settings(), entry)) {
      CumulateRow(scoring, number, *rule);
    }
  }
}

bool IsAllOfToken(const SLGWordMatch& cell, const SLGToken& token) {
  return cell.score == kFullScore && cell.input_span.first == 0 &&
         cell.input_span.Length() == static_cast<int>(token.units.units.size());
}

// Puts the scored cells of an entry into the order. The result is whether the entry needs no more.
bool CollectRow(const MatrixScoring& scoring, size_t number, SLGElementStateTable& states) {
  const SLGScoreEntry& entry = scoring.work.entries[number];
  bool is_scored = false, is_close = false, has_text = false;
  for (SLGWordMatch& cell : scoring.matrix.Row(number)) {
    if (!cell.scored) continue;
    scoring.matrix.order.push_back(&cell);
    is_scored = true;
    is_close |= scoring.IsClose(cell);
    has_text |= !cell.nothing_to_score;

    SLGToken& token = scoring.tokens[cell.token];
    if (IsAllOfToken(cell, token) && !entry.IsMultiWord() && !entry.traits->ScoreDontMask) {
      token.mask_override = ObjectBit(entry.element.object);
    }
  }
  const bool is_empty = is_scored && !has_text && !is_close;
  if (is_empty) states.SetItem(entry.element, ElementState::kNotInRecord);
  return is_close || is_empty;
}

// PremMismatchDontHitScore may name a single sub-item, such as the "Unit" of Unit 2.
bool MayStayUnmatched(const MatrixScoring& scoring, const SLGScoreEntry& entry) {
  const auto names_entry = [&](const DDFElementCode& listed) {
    return kernel::ElementsAgree(listed, entry.element) &&
           (listed.item == kAnyElement || listed.item == ItemNumber(entry.element));
  };
  return entry.traits->PremMismatchDontHitScore &&
         std::ranges::any_of(scoring.instance.Settings().PremMismatchDontHitScore, names_entry);
}

void CollectCells(const MatrixScoring& scoring, SLGElementStateTable& states) {
  bool has_premise = false, organisation_matched = false, organisation_unmatched = false;
  uint16_t flats = 0;
  for (size_t number = 0; number < scoring.work.entries.size(); ++number) {
    const SLGScoreEntry& entry = scoring.work.entries[number];
    const bool matched = CollectRow(scoring, number, states);
    const bool costs = !matched && !MayStayUnmatched(scoring, entry);
    if (entry.element.object == datafiles::kPremise) {
      has_premise |= !entry.skipped;
      (entry.element.level == 0 ? scoring.request.unmatched : flats) += costs;
    } else if (entry.element.object == datafiles::kOrganisation) {
      organisation_matched |= matched;
      organisation_unmatched |= costs;
    }
  }
  // Whoever names the firm need not know in which suite it is.
  if (!organisation_matched) scoring.request.unmatched += flats;
  scoring.request.unmatched += organisation_unmatched && !organisation_matched && !has_premise;
}

// --- The trace.

void TraceMatrixCell(const MatrixScoring& scoring, const SLGWordMatch& stored) {
  const Trace& trace = scoring.instance.trace;
  if (!stored.scored) return trace.Write(" 0(  0)[ 0-0 / 0-0 ]~  ");
  const SLGWordMatch cell = stored.hopeless && stored.score == 0
                                ? ScoreInFull(scoring, stored.entry, stored.token)
                                : stored;
  trace.Print("%2d(%3d)[%2d-%-2d/%2d-%-2d]%c%c%c", static_cast<int>(cell.grade), cell.score,
              cell.data_span.first, cell.data_span.last, cell.characters.first,
              cell.characters.last,
              cell.range_form ? '*'
              : cell.word_set ? '$'
                              : ' ',
              stored.retained ? '!' : ' ', stored.forced ? '+' : ' ');
}

void TraceMatrix(const MatrixScoring& scoring) {
  constexpr int kRangeWidth = 18;
  const Trace& trace = scoring.instance.trace;
  for (size_t number = 0; number < scoring.work.entries.size(); ++number) {
    const SLGScoreEntry& entry = scoring.work.entries[number];
    const DDFElementCode& code = entry.element;
    if (entry.holds_member) {
      trace.Print("\n%2d %1d %1d   ", code.object, code.level, code.tag);
      SLGTraceRange(trace, *entry.run, entry.range->dwCount, kRangeWidth);
    } else {
      trace.Print("\n%2d %1d %1d %1d %-20.20s", code.object, code.level, code.tag, entry.item,
                  ReadableText(entry.text).c_str());
    }
    for (size_t turn = 0; turn < scoring.tokens.size(); ++turn) {
      TraceMatrixCell(scoring, scoring.matrix.At(number, scoring.TokenAt(turn)));
    }
  }
}

bool AnyTokenHasCareOf(const SLGInstance& instance) {
  return !instance.Settings().ScoreSkipCareOf.empty() &&
         std::ranges::any_of(instance.request.tokens, [&](const SLGToken& token) {
           return SLGCareOfSkip(instance, token.text).size() != token.text.size();
         });
}

}  // namespace
}  // namespace matching

KXStatus SLGScoreElement(SLGInstance& instance, LL2Data& record, std::span<SLGToken> tokens,
                         SLGElementStateTable& states, matching::ElementScoring& request) {
  using namespace matching;
  KXAllocating what("Failed to allocate match matrix");
  const DDFVelmoraSettings& settings = instance.Settings();
  SLGMatchMatrix& matrix = instance.scratch.matrix;
  ElementWork& work = *instance.scratch.work;
  const MatrixScoring scoring = {.instance = instance,
                                 .work = work,
                                 .matrix = matrix,
                                 .tokens = tokens,
                                 .request = request,
                                 .from_left = settings.tokenLeft,
                                 .input_has_care_of = AnyTokenHasCareOf(instance)};

  request.unmatched = 0;
  for (SLGToken& token : tokens) token.mask_override = 0;
  work.pairs.clear();
  work.duplicate_pairs.clear();
  BuildScoreEntries(scoring, record, states);
  matrix.order.clear();
  matrix.columns = tokens.size();
  static constexpr SLGWordMatch kEmptyCell;  // in memory once, not made anew for each cell
  matrix.cells.assign(work.entries.size() * tokens.size(), kEmptyCell);

  for (size_t turn = 0; turn < tokens.size(); ++turn) {
    RETURN_IF_ERROR(ScoreAgainstToken(scoring, scoring.TokenAt(turn)));
  }
  SLGScoreForcedPairs(scoring);
  SLGScoreRescoreDuplicatePairs(scoring);
  SLGScoreCumulateRules(scoring);

  if (instance.trace.Detail()) TraceMatrix(scoring);
  CollectCells(scoring, states);
  return 0;
}
