/*
 * Tests the elements of a record against the input mapped to them and turns the answers into flag
 * bits, driven by tables of rules. SetCountryFlags runs the table of the instance's country over a
 * match and adds the bits to those already there. SLGResultClearElementFlags withdraws bits
 * through the same table, so a rule that names an element both sets and clears its bits.
 */
#include "engine/verification/matching/rules/results/element_flags.h"

#include <algorithm>

#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/spans.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/scoring/position/element_match.h"

namespace matching {

uint32_t Inspection::Flags(std::span<const FlagRule> rules) const {
  using enum FlagTest;
  uint32_t flags = 0;
  for (const FlagRule& rule : rules) {
    const auto any = [&](FlagTest test) {
      return std::ranges::any_of(rule.elements, [&](const DDFElementCode& element) {
        return Holds(test, element, rule.tolerance);
      });
    };
    // Most tests need one element that passes, but kNoneMatched judges the group: of two held
    // elements with one matched, kUnmatched sets its bits and kNoneMatched does not.
    if (rule.test == kNoneMatched ? any(kHeld) && !any(kMatched) : any(rule.test))
      flags |= rule.bits;
  }
  return flags;
}

bool Inspection::Holds(FlagTest test, const DDFElementCode& element, uint16_t tolerance) const {
  using enum FlagTest;
  constexpr uint16_t kAbbreviationPass = 1;
  // These two tests read the map alone, so they can hold for an element of which the record has no
  // text. They must stay ahead of the check for a held text.
  if (test == kSupplied) return SLGMapHasElement(map_, element);
  if (test == kAbbreviated) return SLGMapFindSecondWord(map_, element) == kAbbreviationPass;
  if (!SLGHasElement(record_, element, {.ranges = true, .non_empty = true})) return false;
  if (test == kHeld) return true;

  const ElementAnswer answer =
      SLGMatchDataElement(instance_, record_, map_, tokens_,
                          {.element = element,
                           .tolerance = tolerance,
                           .any_token = test == kTyped || test == kNotTyped});
  if (test == kMatched || test == kTyped) return answer.matched;
  // An answer that is neither matched nor Unmatched() passes none of the remaining tests.
  if (!answer.Unmatched()) return false;
  if (test == kOtherLetters) return !SLGTextElementEqualsInput(instance_, record_, map_, element);
  return test != kUnmatchedAlone || !HasWordsBeside(element);
}

bool Inspection::HasWordsBeside(const DDFElementCode& element) const {
  const SLGMapEntry* entry = FindEntry(map_, element);
  if (entry == nullptr) return false;
  const auto number = static_cast<size_t>(entry - map_.data());
  const Gaps& gaps = ListGaps(tokens_, map_, instance_.scratch.gaps);
  return std::ranges::any_of(gaps, [&](const Gap& gap) {
    // A gap carries the number of the entry to its right. For entry 2, the gap before it has right
    // 2 and the one behind it right 3.
    const bool adjoins =
        gap.token == entry->token && (gap.right == number || gap.right == number + 1);
    return adjoins && SLGSpanHasSignificantText(instance_, tokens_[gap.token], gap.from, gap.to);
  });
}

uint32_t BitsAbout(std::span<const FlagRule> rules, const DDFElementCode& element) {
  uint32_t bits = 0;
  for (const FlagRule& rule : rules) {
    const auto is_meant = [&](const DDFElementCode& own) {
      // kAnyElement on either side stands for every sub-item, so a rule for a whole element also
      // answers for one of its items.
      return SameElement(own, element) &&
             (element.item == kAnyElement || own.item == kAnyElement || own.item == element.item);
    };
    if (std::ranges::any_of(rule.elements, is_meant)) bits |= rule.bits;
  }
  return bits;
}

void SetCountryFlags(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  const CountryRules& rules = RulesOfCountry(instance.options.kind);
  match.element_flags |= Inspection(instance, record, match).Flags(rules.ElementFlagRules());
  rules.CheckMatch(instance, record, match);
}

}  // namespace matching

void SLGResultClearElementFlags(const SLGInstance& instance, SLGMatch& match,
                                const DDFElementCode& element) {
  using namespace matching;
  for (const DDFCommonRecord::ElementRule& rule : instance.tables.common->elementRules) {
    if (kernel::ElementsAgree(rule.element, element)) match.match_flags &= ~rule.flags;
  }
  const CountryRules& rules = RulesOfCountry(instance.options.kind);
  match.element_flags &= ~BitsAbout(rules.ElementFlagRules(), element);
  rules.ForgetElement(match, element);
}
