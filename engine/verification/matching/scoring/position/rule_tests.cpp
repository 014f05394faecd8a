#include "engine/verification/matching/scoring/position/rule_tests.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "engine/verification/matching/scoring/position/rule_texts.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// --- The input around the element.

bool IsAllOfItsToken(uint16_t object) {
  return object == datafiles::kPostcode || object == datafiles::kPoBox;
}

const Gaps& GapsOf(const RuleTerm& term) {
  const Gaps& gaps = ListGaps(term.tokens, term.map, term.instance.scratch.gaps);
  return gaps;
}

bool Holds(const RuleTerm& term, SpanTest test, const Gap* gap, size_t from) {
  if (gap == nullptr || from >= gap->to) return false;
  const SLGToken& token = term.tokens[gap->token];
  const auto is_part_of_street = [&] {
    const LeftOver rest = {term.instance, term.record, term.map, *gap, TextOf(term.tokens, *gap)};
    return IsTypeBesideName(rest) || IsLinkWithinStreet(rest) || IsArticleOfName(rest);
  };
  return token.objects != 0 && test(term.instance, token, from, gap->to) && !is_part_of_street();
}

bool SLGMapHasWordsBefore(const RuleTerm& term, SpanTest test) {
  const uint16_t object = term.element.object;
  if (IsAllOfItsToken(object) || object == datafiles::kPremise) return false;
  for (size_t i = 0; i < term.map.size(); ++i) {
    const SLGMapEntry& entry = term.map[i];
    if (!EntryIs(entry, term.element)) continue;
    const bool begins_token = i == 0 || term.map[i - 1].token != entry.token;
    if (begins_token && entry.characters.first == 0) return false;
    if (begins_token) {
      std::string& known = term.instance.scratch.data_text;
      SLHGetElementText(term.record, term.element, known);
      if (SLGCareOfElementTest(term.instance, term.tokens[entry.token], entry.characters.first,
                               term.element, known)) {
        continue;
      }
    }
    const Gap* gap = GapLeftOf(GapsOf(term), term.map, i);
    return gap != nullptr && Holds(term, test, gap, gap->from);
  }
  return false;
}

bool SLGMapHasWordsAfter(const RuleTerm& term, SpanTest test) {
  const uint16_t object = term.element.object;
  const SLGMapEntry* entry = FindEntry(term.map, term.element);
  if (entry == nullptr || object == datafiles::kPremise || IsAllOfItsToken(object)) return false;

  size_t from = entry->characters.last + size_t{1};
  const std::string_view text = term.tokens[entry->token].text;
  if (object != datafiles::kName) from = SkipWhile(text, from, IsAlnum);
  if (from >= text.size()) return false;
  return Holds(term, test,
               GapRightOf(GapsOf(term), term.map, static_cast<size_t>(entry - term.map.data())),
               from);
}

// Whether the word at that offset is "14/3" for the house 14. In "3/14" the flat stands first, and
// the 1 of "12 1/2" is no house either.
bool BeginsWithHouse(const RuleTerm& term, uint8_t token, size_t word) {
  const std::string_view text = term.tokens[token].text;
  const size_t before = kernel::SkipBackWhile(text, word, kernel::IsSpace);
  if (kernel::IsDigit(CharAt(text, before - 1))) return false;
  return std::ranges::any_of(term.map, [&](const SLGMapEntry& house) {
    const size_t stroke = house.characters.last + size_t{1};
    return house.element.object == datafiles::kPremise && house.token == token &&
           house.characters.first == word && CharAt(text, stroke) == '/' &&
           ValueOfDigits(LeadingDigits(text.substr(word))) >=
               ValueOfDigits(LeadingDigits(text.substr(stroke + 1)));
  });
}

bool SLGMapWordBeforeHasNoLetters(const RuleTerm& term) {
  bool holds = false;
  for (const SLGMapEntry& entry : term.map) {
    if (!EntryIs(entry, term.element) || entry.characters.first == 0) continue;
    const SLGToken& token = term.tokens[entry.token];
    const size_t to = kernel::SkipBackWhile(token.text, entry.characters.first, kernel::IsSpace);
    const size_t from = kernel::WordStart(token.text, to);
    holds = SLGTokenSpanHasNoLetters(term.instance, token, from, to) &&
            !BeginsWithHouse(term, entry.token, from);
  }
  return holds;
}

// The "Unit 2" of "Unit 2 Sample Retail Park".
bool LeavesFlat(const RuleTerm& term) {
  return std::ranges::any_of(GapsOf(term), [&](const Gap& gap) {
    const std::string_view text = TextOf(term.tokens, gap);
    return SLGTextHasPremiseToken(term.instance, text) && SLGTextIsPremiseOnly(term.instance, text);
  });
}

// Whether firms are all that is left over: the "Widget Ltd" of "Widget Ltd, Sample Retail Park".
bool LeavesOnlyFirms(const RuleTerm& term) {
  using settings::WordKind;
  const settings::Vocabulary& words = term.instance.options.habits->words;
  const Gaps& gaps = GapsOf(term);
  return !gaps.empty() && std::ranges::all_of(gaps, [&](const Gap& gap) {
    const std::string_view text = TextOf(term.tokens, gap);
    const std::string_view last = kernel::LastWord(text);
    return gap.size() == term.tokens[gap.token].text.size() &&
           (words.Has(WordKind::kFirm, last) || words.Has(WordKind::kCompany, last));
  });
}

bool SomeTokenIsOnly(const RuleTerm& term) {
  const DDFElementCode& element = term.element;
  if (element.object >= datafiles::kObjectTypes) return false;
  if (element.object == datafiles::kPremise) return LeavesFlat(term);
  if (element.object == datafiles::kOrganisation) return LeavesOnlyFirms(term);
  return std::ranges::any_of(term.instance.request.tokens, [&](const SLGToken& token) {
    const uint32_t bit = ObjectBit(element.object);
    const TokenItems& may_be = token.determined.mask == bit ? token.determined : token.user;
    if (may_be.mask != bit) return false;
    // Half of the address's own postcode asks for no other.
    if (bit == ObjectBit(datafiles::kPostcode) && BeginsPostcode(term.record, token.text))
      return false;
    // Nor does a part of its town's name.
    if (bit == ObjectBit(datafiles::kPlace) &&
        IsPartOfPlace(term.instance, term.record, token.text))
      return false;
    return element.level == kAnyElement ||
           std::ranges::all_of(may_be.items, [&](const DDFElementCode& item) {
             return item.level == element.level &&
                    (element.tag == kAnyElement || item.tag == element.tag);
           });
  });
}

// --- The record.

bool SLGScriptTermLevelFlags(const RuleTerm& term) {
  constexpr uint16_t kFlags = datafiles::kLevelSuppressed | datafiles::kLevelHasAdditional;
  for (const LL2Object& object : term.record.objects) {
    for (const LL2Level& level : object.levels) {
      if ((level.wAdsFlags & kFlags) != 0 && LevelHolds(object.type, level, term.element))
        return true;
    }
  }
  return false;
}

bool SLGScriptTermDeepestItem(const RuleTerm& term) {
  const auto is_part = [](uint16_t object, const LL2Level&) {
    return object != datafiles::kPlaceholder;
  };
  const auto is_own = [&](uint16_t object, const LL2Level& level) {
    return is_part(object, level) && LevelHolds(object, level, term.element);
  };
  const LL2Level* deepest = datafiles::DeepestLevel(term.record, is_part);
  if (deepest == nullptr || deepest != datafiles::DeepestLevel(term.record, is_own)) return false;

  constexpr uint16_t kGoesOn = datafiles::kLevelMerged | datafiles::kLevelHasAdditional;
  const uint16_t flags = deepest->wAdsFlags;
  return term.record.FindObject(datafiles::kPlaceholder) != nullptr ||
         (flags & datafiles::kLevelAdditionalEnd) != 0 ||
         ((flags & datafiles::kLevelBaseEnd) != 0 && (flags & kGoesOn) == 0);
}

bool SLGScriptTermObjectFlag(const RuleTerm& term) {
  const LL2Object* object = term.record.FindObject(term.element.object);
  return object != nullptr && std::ranges::any_of(object->levels, [](const LL2Level& level) {
           return (level.wAdsFlags & datafiles::kLevelAlternative) != 0;
         });
}

// The element is then shown by its first name, if it has one.
void SLGScriptClearValueAttribute(LL2Data& record, const DDFElementCode& element) {
  LL2Tag* tag = IsScoredElement(element) ? LL2FindTag(record, element) : nullptr;
  if (tag != nullptr && !datafiles::SubItem(datafiles::FirstName(tag->sTagData), 0).empty()) {
    tag->wMatchNum = 0;
  }
}

// --- The tests by what they look at.

bool HoldsWhateverTheGrade(const RuleTerm& term, const SLGScriptContext& context, RuleTest test) {
  const SearchState& search = term.instance.search;
  const DDFElementCode& element = term.element;
  switch (test) {
    case RuleTest::kTypedownStage:
      return search.phase == Phase::kTypedownStep || search.phase == Phase::kTypedown;
    case RuleTest::kNotSetAside:
      return !DDFElementInList(search.set_aside, WholeElement(element));
    case RuleTest::kUnmatchedNumber:
      return SLGMapFindAttribute(term.map, element);
    case RuleTest::kDeepest:
      return SLGScriptTermDeepestItem(term);
    case RuleTest::kPerfectSecondary:
      return SLGCountryAUSPerfectSecondary(term.instance, context);
    case RuleTest::kInUnmappedText:
      return DDFElementInList(search.unmapped_elements, element);
    case RuleTest::kAlternativeForm:
      return SLGScriptTermObjectFlag(term);
    default:
      return SomeTokenIsOnly(term);
  }
}

bool HoldsForMatchedElement(const RuleTerm& term, RuleTest test, bool is_exact) {
  const bool is_name = term.element.object == datafiles::kName;
  switch (test) {
    case RuleTest::kExact:
    case RuleTest::kExactOrAbsent:
      return is_exact && SLGScriptTermExactText(term);
    case RuleTest::kClose:
      return !is_exact && SLGScriptTermItemConstraints(term, false);
    case RuleTest::kFailed:
      return !SLGScriptTermItemConstraints(term, false);
    case RuleTest::kNoMatch:
    case RuleTest::kAbsent:
      return false;
    case RuleTest::kRangeFits:
      return SLGScriptTermPremiseRange(term);
    case RuleTest::kTextBefore:
      return SLGMapHasWordsBefore(term, SLGSpanHasSignificantText);
    case RuleTest::kTextAfter:
      return SLGMapHasWordsAfter(term, SLGSpanHasSignificantText);
    case RuleTest::kTextBesideType:
      return term.instance.options.habits->type_leads
                 ? SLGMapHasWordsBefore(term, SLGSpanHasTextAroundDescriptor)
                 : SLGMapHasWordsAfter(term, SLGSpanHasTextAroundDescriptor);
    case RuleTest::kTextBeforeType:
      return SLGMapHasWordsAfter(term, SLGSpanHasTextAfterDescriptors);
    case RuleTest::kInAdditionalData:
      return SLGScriptTermLevelFlags(term);
    case RuleTest::kNoLettersBefore:
      return !is_name && SLGMapWordBeforeHasNoLetters(term);
    default:
      return SLGScriptTermItemConstraints(term, test == RuleTest::kMatchedExpanded);
  }
}

template <typename... Tests>
constexpr bool IsOneOfTests(RuleTest test, Tests... tests) {
  return ((test == tests) || ...);
}

}  // namespace

bool TermHolds(const SLGInstance& instance, const SLGScriptContext& context,
               const DDFElementCode& element, RuleTest test, RuleEffects effects) {
  using enum RuleTest;
  const bool asks_names = element.object == datafiles::kName && context.names != nullptr;
  const bool applies = effects == RuleEffects::kApply;
  LL2Data& record = asks_names ? *context.names : context.record;
  const RuleTerm term = {
      .instance = instance,
      .element = element,
      .record = record,
      .map = asks_names ? context.name_map : context.map,
      .tokens = asks_names ? instance.request.name_tokens : instance.request.tokens,
      .match = applies ? context.match : nullptr,
      .confidence = applies ? context.confidence : nullptr};

  if (IsOneOfTests(test, kTypedownStage, kNotSetAside, kUnmatchedNumber, kDeepest,
                   kPerfectSecondary, kInUnmappedText, kAlternativeForm, kHasOwnToken)) {
    return HoldsWhateverTheGrade(term, context, test);
  }

  const uint8_t state = context.states.State(element);
  const bool is_alias = (state & ElementState::kAlias) != 0;
  if (test == kAlias) return is_alias;
  if (test == kPrivateAlias) return (state & ElementState::kPrivateAlias) != 0;
  if (test == kDropInexactAlias) {
    if (applies && is_alias && !SLGScriptTermExactText(term)) {
      SLGScriptClearValueAttribute(record, element);
    }
    return false;
  }

  switch (const uint8_t grade = ElementState::Grade(state)) {
    case ElementState::kNotInRecord:
      return IsOneOfTests(test, kAbsent, kMatchedOrAbsent, kExactOrAbsent, kRangeFits);
    case ElementState::kNoMatch:
      return IsOneOfTests(test, kFailed, kNoMatch, kRangeFits);
    default:
      return HoldsForMatchedElement(term, test, grade == ElementState::kExact);
  }
}

}  // namespace matching
