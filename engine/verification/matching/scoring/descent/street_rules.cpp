/*
 * Applies the street rules to a step whose elements have been scored. SLGStreetFailTest comes
 * first: it decides `street_fail` and hands positions to the partial matches, at most a place or
 * postcode when the street failed, otherwise the step and levels above it as the country's options
 * say. SLGStreetExactStore may then declare the street exact for the whole search, and while none
 * is exact it can store a text per step for the later comparison of twins. Both read the step's
 * map, which must be filled in before.
 */
#include "engine/verification/matching/scoring/descent/street_rules.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "engine/verification/matching/scoring/position/sibling_streets.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// An unset rule does not hold, so without StreetFail no street is failed by it.
bool StepRuleHolds(const SLGInstance& instance, std::string_view name, const SLGRuleScript& rule,
                   const SLGScriptContext& context) {
  if (rule.empty()) return false;
  const bool holds = RuleHolds(instance, name, rule, context);
  instance.trace.Tell("\n");
  return holds;
}

// --- Positions for partial matches.

KXStatus NotePartialLevel(SLGInstance& instance, uint16_t object, const LL2Level& level) {
  return SLGPartialAddPosition(instance, ObjectBit(object), level.dwPos);
}

// Only the level with the greatest position counts. If it has no text, nothing is noted, and no
// other level takes its place.
KXStatus SLGStreetPartialPlace(SLGInstance& instance, const LL2Object& places) {
  if (places.levels.empty()) return 0;
  const LL2Level& deepest = *std::ranges::max_element(places.levels, {}, &LL2Level::dwPos);
  return datafiles::HasText(deepest) ? NotePartialLevel(instance, datafiles::kPlace, deepest) : 0;
}

// A town alone is of no use to an operator, and the Australian stages note their own places.
KXStatus NotePlacesAbove(SLGInstance& instance, const LL2Data& record) {
  const LL2Object* places = record.FindObject(datafiles::kPlace);
  const bool may_be_answer = !instance.Settings().PartStopAtPlace.empty() &&
                             !instance.options.verification &&
                             !instance.options.Country().ranks_stages_itself;
  return places != nullptr && may_be_answer ? SLGStreetPartialPlace(instance, *places) : 0;
}

// For each premise and street object the first listed level that lies above the step and has text
// is taken, so the order of the levels decides. The step's own position is left out here, as
// SLGStreetFailTest deals with it.
KXStatus NotePartialsAbove(SLGInstance& instance, uint32_t position, const LL2Data& record) {
  RETURN_IF_ERROR(NotePlacesAbove(instance, record));
  for (const LL2Object& object : record.objects) {
    if (object.type != datafiles::kPremise && object.type != datafiles::kStreet) continue;
    const auto nearest = std::ranges::find_if(object.levels, [&](const LL2Level& level) {
      return level.dwPos < position && datafiles::HasText(level);
    });
    if (nearest != object.levels.end()) {
      RETURN_IF_ERROR(NotePartialLevel(instance, object.type, *nearest));
    }
  }
  return 0;
}

// Every street and house above the step may serve, and the +4 code below them.
KXStatus SLGPartialAddFromRecord(SLGInstance& instance, const LL2Data& record, uint32_t limit) {
  constexpr uint16_t kPlusFourLevel = 1;
  uint32_t premise = 0, street = 0, plus_four = 0;
  for (const LL2Object& object : record.objects) {
    for (const LL2Level& level : object.levels) {
      if (level.dwPos >= limit) continue;
      if (object.type == datafiles::kPostcode && level.number == kPlusFourLevel) {
        plus_four = level.dwPos;
      }
      if (object.type != datafiles::kPremise && object.type != datafiles::kStreet) continue;
      RETURN_IF_ERROR(NotePartialLevel(instance, object.type, level));
      uint32_t& deepest = object.type == datafiles::kPremise ? premise : street;
      deepest = std::max(deepest, level.dwPos);
    }
  }

  // The +4 position is noted for the object it refines; 0 means that none was found. With a street
  // at 10, a premise at 20 and the code at 30 it is noted as a premise, with the code at 15 as a
  // street, and with the code at 5 not at all.
  const bool refines_premise = premise != 0 && plus_four > premise;
  if (!refines_premise && (street == 0 || plus_four <= street)) return 0;
  return SLGPartialAddPosition(
      instance, ObjectBit(refines_premise ? datafiles::kPremise : datafiles::kStreet), plus_four);
}

bool StreetFails(const SLGInstance& instance, const SLGScriptContext& context,
                 SiblingStreets* siblings) {
  if (siblings != nullptr) {
    if (const std::optional<bool> known = siblings->Fails()) return *known;
  }
  const bool fails = StepRuleHolds(instance, "StreetFail", instance.Settings().StreetFail, context);
  const bool is_matched =
      ElementState::Matched(context.states.State({datafiles::kStreet, kAnyElement, kAnyElement}));
  // A verdict is kept for the sibling streets only if it did not rest on a match of this street.
  // Once an element of the street matched, the next sibling has to be judged by its own name.
  if (siblings != nullptr && !is_matched) siblings->KeepFails(fails);
  return fails;
}

// --- StreetTypeCheck: a condition, a colon, and then elements and rules that make up a text.

void SLGStreetPermutationAdd(SLGInstance& instance, size_t step_number, SLGScriptContext context) {
  constexpr size_t kElementSize = 4, kLongestPiece = 96;
  context.trace = false;
  // Take "!S112M:S111,%L21M,L21" as an example. The part before the colon must hold; then S111 may
  // give "High", the rule %L21M "<1<" and L21 "Anytown", which makes "High<1<Anytown>0" for step
  // 0. A script without a colon leaves nothing behind the condition and adds no text.
  std::span<const uint8_t> script = instance.Settings().StreetTypeCheck;
  auto take_until = [&](uint8_t mark) {
    // When the mark is missing, all that is left is taken. Otherwise the mark stays at the front
    // of `script`, and the loop drops it.
    const auto taken = script.first(std::ranges::find(script, mark) - script.begin());
    script = script.subspan(taken.size());
    return taken;
  };
  const std::span<const uint8_t> condition = take_until(settings::kRuleColon);
  if (script.empty() || !SLGEvaluateScript(instance, condition, context)) return;

  KXAllocating what("Extending street permutation storage");
  std::string text, piece;
  while (!script.empty()) {
    script = script.subspan(1);  // the colon or a separator
    const std::span<const uint8_t> item = take_until(settings::kRuleSeparator);
    if (!item.empty() && item.front() == settings::kRuleRule) {
      text += SLGEvaluateScript(instance, item.subspan(1), context) ? "<1<" : "<0<";
    } else if (item.size() == kElementSize) {
      SLHGetElementText(context.record, ElementOfRuleBytes(item), piece, TextChoice::kKeepItems);
      text += kernel::Trim(std::string_view(piece).substr(0, kLongestPiece));
    }
  }
  text += '>' + std::to_string(step_number);

  std::vector<std::string>& texts = instance.search.permutations;
  // Inserting here keeps the list sorted without regard to case, which SLGReduceStreetPermutations
  // needs: it looks for twins only among neighbours.
  const auto place = std::ranges::partition_point(
      texts, [&](const std::string& other) { return kernel::CompareNoCase(other, text) < 0; });
  texts.insert(place, std::move(text));
}

}  // namespace
}  // namespace matching

KXStatus SLGStreetFailTest(SLGInstance& instance, matching::Step& step, LL2Data& record,
                           const SLGElementStateTable& states, matching::SiblingStreets* siblings) {
  using namespace matching;
  const Options& options = instance.options;
  step.street_fail = StreetFails(instance, {states, record, step.map}, siblings);
  if (step.street_fail) {
    // Another street of a town that was typed leaves the town, or its postcode in the town's place.
    if (!options.Country().knows_only_postcodes) return NotePlacesAbove(instance, record);
    const LL2Object* postcode = record.FindObject(datafiles::kPostcode);
    const bool serves = postcode != nullptr && !postcode->levels.empty();
    return serves ? NotePartialLevel(instance, datafiles::kPlace, postcode->levels.front()) : 0;
  }

  // A leaf step itself is noted only under `marks_place_only`; the levels above it may still be
  // added further down.
  if (options.marks_place_only || (!step.leaf && !SLGIsPositionFlag4000(record, step.position))) {
    RETURN_IF_ERROR(SLGPartialAddPosition(instance, SLGElementObjectBits(record), step.position));
  }
  if (options.Country().ranks_stages_itself) return 0;
  if (options.Country().buildings_are_addresses)
    return SLGPartialAddFromRecord(instance, record, step.position);
  return NotePartialsAbove(instance, step.position, record);
}

void SLGStreetExactStore(SLGInstance& instance, size_t step_number, LL2Data& record,
                         const SLGElementStateTable& states, bool best_so_far) {
  using namespace matching;
  SearchState& search = instance.search;
  const SLGRuleScript& rule = instance.Settings().StreetExact;
  const SLGScriptContext context = {states, record, search.steps[step_number].map};
  // The country's own check runs even when StreetExact is unset, and `no_result` is looked at only
  // after it.
  RulesOfCountry(instance.options.kind).CheckStreet(instance, context);
  if (search.aus.no_result || search.street_exact || rule.empty()) return;
  // Only the best step so far can become exact here, and once one is, the return above keeps later
  // steps from changing that. Texts stored by earlier steps stay in the list, but
  // ReducesPermutations no longer lets them be compared.
  if (best_so_far) search.street_exact = StepRuleHolds(instance, "StreetExact", rule, context);

  const bool stage_checks_types =
      !instance.options.Country().ranks_stages_itself || AusStage::ChecksStreetTypes(search.stage);
  if (instance.options.Certification && stage_checks_types && !search.street_exact) {
    SLGStreetPermutationAdd(instance, step_number, context);
  }
}
