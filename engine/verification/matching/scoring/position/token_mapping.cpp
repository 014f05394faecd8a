/*
 * Matches the typed key tokens with a record's keys and adds up score and coverage. MapKeyTokens
 * clears the figures, the map and the key states, has the elements scored into the match matrix,
 * sorts its cells, and takes them greedily into the map. The state table keeps an element from
 * being taken twice, and the map itself shows which input is used. The functions for states work
 * on a flat array whose index encodes level, tag and item.
 */
#include "engine/verification/matching/scoring/position/token_mapping.h"

#include <algorithm>

#include "engine/verification/matching/scoring/elements/element_score.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "engine/verification/matching/scoring/position/assignment.h"

namespace matching {
namespace {

// The index counts items fastest, then tags, then levels. With 3 tags of 4 items, say, index 17
// gives 17 / 4 = 4, so level 4 / 3 = 1 and tag 4 % 3 = 1, and the item is 17 % 4 = 1.
DDFElementCode ElementOfState(uint16_t object, size_t index) {
  return {object, static_cast<uint16_t>(index / kScoredItems / kScoredTags),
          static_cast<uint16_t>(index / kScoredItems % kScoredTags),
          static_cast<uint16_t>(index % kScoredItems)};
}

void TraceOwnTokens(const Trace& trace, const Tokens& tokens, bool from_left) {
  trace.Print("%30s", "");
  for (size_t i = 0; i < tokens.size(); ++i) {
    trace.Print("%-23.23s", tokens[from_left ? i : tokens.size() - 1 - i].text.c_str());
  }
  trace.Write("\n");
}

// The sub-items of one element may share a single unit.
bool IsInputFree(MapView map, const SLGWordMatch& cell) {
  return std::ranges::all_of(map, [&](const SLGMapEntry& entry) {
    const bool overlaps = entry.token == cell.token && entry.input_span.Overlaps(cell.input_span);
    return !overlaps || (SameElement(entry.element, cell.element) &&
                         entry.input_span == cell.input_span && cell.input_span.Length() == 1);
  });
}

uint8_t StateOfCell(const SLGInstance& instance, const SLGWordMatch& cell) {
  // A cell that is not close comes here only because it always counts. It is booked as exact,
  // without the alias flags.
  if (!ScoresClose(instance, cell)) return ElementState::kExact;
  const uint8_t grade = ScoresExact(instance, cell) ? ElementState::kExact : ElementState::kClose;
  if (cell.name_number == 0) return grade;
  return grade | ElementState::kAlias | (cell.private_alias ? ElementState::kPrivateAlias : 0);
}

// The cells are taken best first, as long as their element and their input are free.
void SLGNameBuildMapping(const SLGInstance& instance, SLGElementStateTable& states,
                         TokenResult& result) {
  for (const SLGWordMatch* cell : instance.scratch.matrix.order) {
    // The order is sorted by now, so nothing behind this cell can score enough either.
    if (cell->score < 1) break;
    const bool counts = cell->always_counts || ScoresClose(instance, *cell);
    if (!counts || states.Item(cell->element) != ElementState::kNoMatch ||
        !IsInputFree(result.map, *cell)) {
      continue;
    }

    if (cell->name_number != 0) {
      LL2FindTag(result.record, cell->element)->wMatchNum = cell->name_number;
    }
    // From here on the element is no longer kNoMatch, which shuts out its weaker cells further
    // down.
    states.SetItem(cell->element, StateOfCell(instance, *cell));
    CountEntry(result.map.emplace_back(*cell), result);
  }
}

}  // namespace

KXStatus MapKeyTokens(SLGInstance& instance, SLGElementStateTable& states, TokenResult& result) {
  Tokens& tokens = instance.request.key_tokens;
  if (instance.trace.Detail())
    TraceOwnTokens(instance.trace, tokens, instance.Settings().tokenLeft);
  // The cast resets the figures alone; the record in the result is input and must stay.
  static_cast<TokenFigures&>(result) = {};
  result.map.clear();
  SetStatesOfObject(states, datafiles::kKey, {});

  ElementScoring scoring;
  RETURN_IF_ERROR(SLGScoreElement(instance, result.record, tokens, states, scoring));
  SLGScoreSortWordMatches(instance, tokens);
  SLGNameBuildMapping(instance, states, result);
  SLGSortMap(result.map);
  return 0;
}

void CountEntry(const SLGMapEntry& entry, TokenFigures& figures) {
  figures.score += entry.score;
  figures.input_coverage += static_cast<uint16_t>(entry.input_span.Length());
  figures.data_coverage += static_cast<uint16_t>(entry.data_span.Length());
}

ObjectStates StatesOfObject(const SLGElementStateTable& table, uint16_t object) {
  ObjectStates states;
  for (size_t i = 0; i < states.size(); ++i) states[i] = table.Item(ElementOfState(object, i));
  return states;
}

void SetStatesOfObject(SLGElementStateTable& table, uint16_t object, const ObjectStates& states) {
  for (size_t i = 0; i < states.size(); ++i) {
    const DDFElementCode element = ElementOfState(object, i);
    if (table.Item(element) != states[i]) table.SetItem(element, states[i]);
  }
}

void ForgetElement(ObjectStates& states, const DDFElementCode& element) {
  for (size_t i = 0; i < states.size(); ++i) {
    if (SameElement(ElementOfState(element.object, i), element))
      states[i] = ElementState::kNotInRecord;
  }
}

}  // namespace matching
