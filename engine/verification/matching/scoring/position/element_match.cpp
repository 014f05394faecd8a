/*
 * Tells whether an element of a record agrees with what was typed for it. SLGMatchDataElement
 * fetches the record's text for the elements in question and compares it either with whole tokens
 * or, through MatchesMappedInput, with the characters that the map gives to the element; the edit
 * distance may be up to a tolerance. SLGCheckElementRules builds on this, while
 * SLGTextElementEqualsInput makes a stricter comparison of its own. They share the buffers
 * data_text and input_text in the scratch, so each call overwrites the texts of the one before.
 */
#include "engine/verification/matching/scoring/position/element_match.h"

#include <algorithm>

#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr size_t kZipLength = 5;

// Leaves what tells two texts of that element apart. The client sends accented letters as plain
// ones.
void ReduceForComparison(const SLGInstance& instance, const DDFElementCode& element,
                         std::string& text) {
  constexpr uint32_t kUpperCase = 2;
  const uint16_t language = instance.tables.common->language;
  if (kernel::HasAccents(text)) text = kernel::Fold(kUpperCase, language, text);
  std::ranges::transform(text, text.begin(), kernel::ToUpper);
  // Premises keep letters and digits only, so "12-a" and "12 A" both become "12A". Known and typed
  // text must be reduced for the same element, or such differences would count as edits.
  if (element.object == datafiles::kPremise) {
    std::erase_if(text, [](char c) { return !IsAlnum(c); });
    return;
  }
  SLGStripSpaces(text);
  if (element.object == datafiles::kOrganisation) std::erase(text, '.');
}

// A match may begin within its word, where the element's first characters matched nothing.
bool SLGCompareMappedText(const SLGInstance& instance, std::string_view known, std::string& typed,
                          uint16_t tolerance, std::string_view typed_before) {
  // If the plain comparison fails, looks for the longest beginning of the known text's first word
  // that stands right before the typed text, and puts it back. With "HIGHGATE" known, "GATE" typed
  // and "12 High" before it, the length falls from 7 to 4, where "HIGH" fits, and the typed text
  // becomes "HIGHGATE". This changes the caller's buffer.
  if (SLHEditDistance(known, typed) <= tolerance) return true;
  auto is_no_separator = [&](char c) { return !instance.tables.equivalences->IsBaseCharacter(c); };
  size_t length = std::min(SkipWhile(known, 0, is_no_separator), typed_before.size());
  auto stands_before = [&] {
    return kernel::EqualNoCase(known.substr(0, length),
                               typed_before.substr(typed_before.size() - length));
  };
  while (length > 0 && !stands_before()) --length;
  typed.insert(0, known.substr(0, length));
  // A length of 0 has added nothing, and that comparison has already failed above.
  return length > 0 && SLHEditDistance(known, typed) <= tolerance;
}

bool MatchesMappedInput(const SLGInstance& instance, MapView map, std::span<const SLGToken> tokens,
                        const DDFElementCode& element, std::string& known, uint16_t tolerance) {
  const Options& options = instance.options;
  std::string& typed = instance.scratch.input_text;
  std::string_view typed_before;
  if (const SLGMapEntry* entry = CopyMappedText(tokens, map, element, typed)) {
    const SLGToken& token = tokens[entry->token];
    // A view of the token's own text and not of the buffer, so it outlasts the changes to typed.
    // Without an entry it stays empty, and SLGCompareMappedText then has nothing to put back.
    typed_before = std::string_view(token.text).substr(0, entry->characters.first);
    if (SLGCareOfElementTest(instance, token, typed_before.size(), element, known)) {
      SLGCareOfStrip(instance, known);
    }
  }

  // Comes before the reduction, which most calls are thus spared; known then keeps its spelling.
  if (kernel::EqualNoCase(known, typed)) return true;  // most often
  ReduceForComparison(instance, element, known);
  ReduceForComparison(instance, element, typed);
  const bool is_zip =
      options.Country().has_zip_codes && SameElement(element, {datafiles::kPostcode, 0, 0});
  // Only the typed side is cut: a typed "12345-6789" agrees with a known "12345". If this fails,
  // the general comparison still follows.
  if (is_zip &&
      SLHEditDistance(known, std::string_view(typed).substr(0, kZipLength)) <= tolerance) {
    return true;
  }
  return SLGCompareMappedText(instance, known, typed, tolerance, typed_before);
}

}  // namespace
}  // namespace matching

matching::ElementAnswer SLGMatchDataElement(const SLGInstance& instance, const LL2Data& record,
                                            matching::MapView map, std::span<const SLGToken> tokens,
                                            const matching::ElementQuestion& question) {
  using namespace matching;
  ElementAnswer answer;
  // With an empty map nothing counts as found, not even for a question about any token.
  if (map.empty()) return answer;

  std::string& known = instance.scratch.data_text;
  ForEachOpenElement(question.element, [&](const DDFElementCode& element) {
    SLHGetElementText(record, element, known, question.choice);
    // An element without text, or without the required text, is passed over and does not count as
    // found.
    if (known.empty() || SLGFindTextEx(known, question.required, {}) == std::string::npos) {
      return false;
    }
    answer.found = true;
    // The any_token way ignores which characters the map gave to the element.
    answer.matched = question.any_token ? SLGTextNearToken(tokens, known, question.tolerance)
                                        : MatchesMappedInput(instance, map, tokens, element, known,
                                                             question.tolerance);
    return answer.matched;
  });
  return answer;
}

matching::ElementAnswer SLGMatchDataElementPlain(const SLGInstance& instance, const LL2Data& record,
                                                 matching::MapView map,
                                                 const DDFElementCode& element,
                                                 uint16_t tolerance) {
  // Uses the tokens of the request and leaves the rest of the question at its defaults.
  return SLGMatchDataElement(instance, record, map, instance.request.tokens, {element, tolerance});
}

bool SLGTextNearToken(std::span<const SLGToken> tokens, std::string_view text, uint16_t tolerance) {
  return std::ranges::any_of(tokens, [&](const SLGToken& token) {
    // The text is held against the whole token and not against its words: "Hugo" is 11 edits away
    // from "Rue Victor Hugo".
    return SLHEditDistanceEx(text, token.text, /*keep_case=*/false) <= tolerance;
  });
}

uint32_t SLGCheckElementRules(const SLGInstance& instance, const LL2Data& record,
                              matching::MapView map) {
  uint32_t flags = 0;
  for (const DDFCommonRecord::ElementRule& rule : instance.tables.common->elementRules) {
    // Every rule is tried, and the flags of all that fail are joined.
    if (SLGMatchDataElementPlain(instance, record, map, rule.element, rule.tolerance).Unmatched()) {
      flags |= rule.flags;
    }
  }
  return flags;
}

bool SLGTextElementEqualsInput(const SLGInstance& instance, const LL2Data& record,
                               matching::MapView map, const DDFElementCode& element,
                               uint32_t choice) {
  std::string &known = instance.scratch.data_text, &typed = instance.scratch.input_text;
  SLHGetElementText(record, element, known, choice);
  matching::CopyMappedText(instance.request.tokens, map, element, typed);
  SLGStripSpaces(known);
  SLGStripSpaces(typed);
  // A record without text is never equal, even if nothing was typed either. Unlike
  // MatchesMappedInput, this neither folds accents nor drops punctuation first.
  return !known.empty() && kernel::EqualNoCase(known, typed);
}
