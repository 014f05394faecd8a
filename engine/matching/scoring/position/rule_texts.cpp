/*
 * Answers three kinds of rule term about one element: whether its text is exact, whether typing
 * errors stay within the configured limits, and whether house numbers or their ranges fit. Each
 * test puts the known text and the mapped input into TermTexts, edits both alike and compares
 * them. As these texts live in the instance's scratch memory, only one pair can be in use at a
 * time. Australian data take their own path of normalisation. Besides the answer, a term may lower
 * the confidence or note a typed letter on the match.
 */
#include "engine/matching/scoring/position/rule_texts.h"

#include <algorithm>

#include "engine/client/support/element_texts.h"
#include "engine/client/support/numbers.h"
#include "engine/matching/core/data/map_queries.h"
#include "engine/matching/core/text/premise_range.h"
#include "engine/matching/core/text/text_compare.h"
#include "engine/matching/core/text/text_tools.h"
#include "engine/matching/scoring/position/leftovers.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// The element's text and the input mapped to it, in upper case. They last until the next are made.
struct TermTexts {
  TermTexts(const RuleTerm& term, const DDFElementCode& element)
      : known(term.instance.scratch.data_text), typed(term.instance.scratch.input_text) {
    SLHGetElementText(term.record, element, known);
    entry = CopyMappedText(term.tokens, term.map, element, typed);
    Change([](std::string& text) { std::ranges::transform(text, text.begin(), kernel::ToUpper); });
  }

  bool AreComplete() const { return !known.empty() && !typed.empty(); }
  template <typename Edit>
  void Change(Edit edit) {
    // An edit is applied to both texts, so that they stay comparable.
    edit(known);
    edit(typed);
  }
  void KeepAlphanumerics() {
    Change([](std::string& text) { std::erase_if(text, [](char c) { return !IsAlnum(c); }); });
  }

  std::string &known, &typed;
  // Read only after the typed text has proved not to be empty.
  const SLGMapEntry* entry = nullptr;  // the element's first
};

using TextDistance = uint16_t (*)(std::string_view, std::string_view);

// Australia's rules count the punctuation in the names of streets and localities, and know a few
// abbreviations instead where the match is not certified. The result measures the texts.
TextDistance NormaliseAustralianTexts(const Options& options, const DDFElementCode& element,
                                      TermTexts& texts) {
  texts.Change([](std::string& text) {
    SLHCollapseSpaces(text);
    text = std::string(kernel::Trim(text));
  });
  const bool is_place = element.object == datafiles::kPlace;
  // Only the street as a whole is normalised here. Its other elements just have their spaces
  // tidied.
  if (element == DDFElementCode{datafiles::kStreet, 0, 0, 0}) {
    SLGScoreNormalisePair(options.Certification, texts.known, texts.typed);
    if (options.Certification) return SLGScoreEditDistanceStreet;
  } else if (is_place && element.level == 1) {
    SLGScoreNormalisePairPlace(options.Certification, texts.known, texts.typed);
    if (options.Certification) return SLGScoreEditDistance;
  } else if (is_place && element.level == 0) {
    texts.KeepAlphanumerics();
  }
  // Callers take this function to mean that no special measure applies, and IsExactInAustralia
  // then goes on to its own comparison.
  return SLHEditDistance;
}

bool IsExactInAustralia(const RuleTerm& term, const DDFElementCode& element, TermTexts& texts) {
  constexpr uint16_t kUnitLevel = 3;
  const TextDistance distance = NormaliseAustralianTexts(term.instance.options, element, texts);
  // With a special measure, texts are exact when their distance is 0, which need not mean equal
  // letter for letter.
  if (distance != SLHEditDistance) return distance(texts.known, texts.typed) == 0;

  if (element.object == datafiles::kPremise && element.item == kAnyElement) {
    SLGScoreStripUnitWords(texts.known, texts.typed, element.level, element.tag,
                           term.instance.search.stage);
    // For these units only the part from the first digit on has to agree.
    if (element.level == kUnitLevel && element.tag <= 1) {
      return SLGScoreFromFirstDigit(texts.known, kStreetPunctuation) ==
             SLGScoreFromFirstDigit(texts.typed, kStreetPunctuation);
    }
  }
  // The input for an element as a whole has no blanks between its sub-items.
  const bool is_name = element.object == datafiles::kStreet || element.item == kAnyElement ||
                       (element.object == datafiles::kPlace && element.level == 1);
  if (is_name) texts.KeepAlphanumerics();
  return kernel::EqualFold(texts.known, texts.typed);
}

// --- ItemConstraints.

bool DifferByOneSwap(std::string_view a, std::string_view b) {
  // For "JOHN" and "JHON" the first difference is at 1. The letters at 1 and 2 are crossed and the
  // rest, "N", is equal. Equal texts give false, because the test of the size fails before a
  // character beyond the end is read.
  if (a.size() != b.size()) return false;
  const size_t at = std::ranges::mismatch(a, b).in1 - a.begin();
  return at + 1 < a.size() && a[at] == b[at + 1] && a[at + 1] == b[at] &&
         a.substr(at + 2) == b.substr(at + 2);
}

bool SLGTextWithinDistance(const TermTexts& texts, TextDistance distance,
                           const settings::ItemConstraint& rule) {
  using Rule = settings::ItemConstraint;
  // A different first character fails the rule however large the allowed distance is.
  if ((rule.flags & Rule::kFirstCharacter) != 0 &&
      CharAt(texts.known, 0) != CharAt(texts.typed, 0)) {
    return false;
  }
  // The swap is an extra way to pass and applies only where the rule allows a distance of exactly
  // 1.
  return distance(texts.known, texts.typed) <= rule.distance ||
         ((rule.flags & Rule::kSwap) != 0 && rule.distance == 1 &&
          DifferByOneSwap(texts.known, texts.typed));
}

bool KeepsConstraint(const RuleTerm& term, const settings::ItemConstraint& rule, bool expanded) {
  // The texts are fetched anew on each call, since the edits of an earlier attempt have altered
  // the scratch strings. Only the known text is expanded, and without an abbreviation in it the
  // second attempt fails at once.
  TermTexts texts(term, term.element);
  if (expanded && !SLGScoreExpandAbbreviation(texts.known)) return false;
  const Options& options = term.instance.options;
  if (options.Is(DataSetKind::kAus)) {
    // The texts are passed by reference, so the comparison sees them as the normalisation has left
    // them.
    return SLGTextWithinDistance(texts, NormaliseAustralianTexts(options, term.element, texts),
                                 rule);
  }
  texts.KeepAlphanumerics();
  // The client may have taken the accents off the input, which is no typing error.
  texts.Change(
      [](std::string& text) { std::ranges::transform(text, text.begin(), kernel::FoldUpper); });
  return SLGTextWithinDistance(texts, SLHEditDistance, rule);
}

// --- Ranges of house numbers.

// A single number is both its ends.
struct PremiseEnds : PremiseRange {
  bool is_range = false;

  bool HasEnd(uint32_t number) const { return number == first || number == second; }
  // Gives 2 for 2-10, 0 for 1-9 and 1 for 1-10. Equal counts mean the same side of the street.
  int EvenEnds() const { return (first % 2 == 0) + (second % 2 == 0); }
};

PremiseEnds ReadPremiseEnds(const RuleTerm& term, std::string_view text) {
  text = SLGScoreFromFirstDigit(text, "");
  // Without a match the flags still need a place to be written to, and are then discarded.
  uint32_t ignored = 0;
  uint32_t* flags = term.match != nullptr ? &term.match->match_flags : &ignored;
  if (auto range = SLGParsePremiseRange(term.instance, "-", text, term.confidence, flags)) {
    return {*range, true};
  }
  PremiseEnds ends;
  // "12A" becomes 12 to 12 with the letter A at both ends, and is_range stays false.
  ends.first = ends.second = SLHParseLeadingNumber(text).value_or(support::Number()).value;
  if (auto suffixed = SLHParseNumberSuffix(text); suffixed && suffixed->single) {
    ends.first_letter = ends.second_letter = suffixed->letter;
  }
  return ends;
}

bool RangesFit(uint32_t wishes, const PremiseEnds& known, const PremiseEnds& typed) {
  using Settings = DDFVelmoraSettings;
  // Either of these two wishes lifts the demand for the same side.
  const bool same_side = known.EvenEnds() == typed.EvenEnds() ||
                         (wishes & (Settings::kAllToAll | Settings::kEndPoints)) != 0;
  const bool lies_within = typed.first >= known.first && typed.second <= known.second;
  const bool shares_end = typed.first == known.first || typed.second == known.second;
  // The first wish that is set decides. Against a known 2-10, a typed 4-8 lies within but shares
  // no end, so it fits here and fails the last line, while 2-8 fits both. With end points alone,
  // 2-12 fits as well, for its first number.
  if ((wishes & Settings::kInputContainsPaf) != 0) return same_side && lies_within;
  if ((wishes & Settings::kEndPoints) != 0) return shares_end;
  return same_side && lies_within && shares_end;
}

void NoteTypedLetter(const RuleTerm& term, const SLGMapEntry& entry, const PremiseEnds& known,
                     uint32_t number, char letter) {
  // A letter is noted only if the data have the number without one: "12A" counts against 12 or
  // 12-16, but not against a known 12A.
  const bool is_plain_end = (number == known.first && known.first_letter == 0) ||
                            (number == known.second && known.second_letter == 0);
  if (term.match == nullptr || letter == 0 || !is_plain_end) return;
  SLGAddLetterItem(term.match->letters, {.number = static_cast<uint16_t>(number),
                                         .letter = letter,
                                         .level = term.element.level,
                                         .tag = term.element.tag,
                                         .token = term.tokens[entry.token].index});
}

}  // namespace

bool SLGScriptTermExactText(const RuleTerm& term) {
  // The callback returns true for a mismatch, which ends the search, hence the negation.
  return !ForEachOpenElement(term.element, [&](const DDFElementCode& element) {
    TermTexts texts(term, element);
    // What the data leave empty cannot contradict the input. This comes first, so an element that
    // is empty on both sides passes, while known text without input fails.
    if (texts.known.empty()) return false;
    if (texts.typed.empty()) return true;
    if (term.instance.options.Is(DataSetKind::kAus))
      return !IsExactInAustralia(term, element, texts);
    texts.KeepAlphanumerics();
    // "No. 12" is number 12 where the settings say that the word adds nothing.
    if (texts.entry->equivalent_form && element.object == datafiles::kPremise) {
      // By now "No. 12" has become "NO12", and dropping the leading letters leaves "12".
      texts.typed.erase(0, SkipWhile(texts.typed, 0, kernel::IsAnyLetter));
    }
    return !kernel::EqualFold(texts.known, texts.typed);
  });
}

bool SLGScriptTermItemConstraints(const RuleTerm& term, bool expand_abbreviations) {
  const uint16_t object = term.element.object;
  // Item constraints never apply to postcodes and PO boxes.
  if (object == datafiles::kPostcode || object == datafiles::kPoBox) return true;

  bool all_kept = true;
  for (const settings::ItemConstraint& rule : term.instance.Settings().itemConstraints) {
    if (rule.element != term.element) continue;
    // A constrained element with either text missing fails at once, without lowering the
    // confidence.
    if (!TermTexts(term, term.element).AreComplete()) return false;
    if (KeepsConstraint(term, rule, false) ||
        (expand_abbreviations && KeepsConstraint(term, rule, true))) {
      continue;
    }
    // The loop goes on after a broken rule, so the lowest cap holds: with caps of 80 and 60
    // broken, a confidence of 90 ends at 60.
    if (term.confidence != nullptr) *term.confidence = std::min(*term.confidence, rule.cap);
    all_kept = false;
  }
  return all_kept;
}

bool SLGScriptTermPremiseRange(const RuleTerm& term) {
  if (term.element.object != datafiles::kPremise || !IsScoredElement(term.element)) return false;
  TermTexts texts(term, term.element);
  // There is nothing to compare, so the term does not object.
  if (!texts.AreComplete()) return true;
  SLHSqueezeSpaces(texts.known);
  SLGStripSpaces(texts.typed);
  const PremiseEnds known = ReadPremiseEnds(term, texts.known);
  const PremiseEnds typed = ReadPremiseEnds(term, texts.typed);

  const uint32_t wishes = term.instance.Settings().rangeMatching;
  if (known.is_range && typed.is_range && !RangesFit(wishes, known, typed)) return false;
  // Any end may equal any other here, whereas RangesFit pairs first with first and last with last.
  const bool shares_end = typed.HasEnd(known.first) || typed.HasEnd(known.second);
  // This matters for a typed range against a single known number, which must then be one of its
  // ends.
  if (typed.is_range && (wishes & DDFVelmoraSettings::kEndPoints) != 0 && !shares_end) return false;

  NoteTypedLetter(term, *texts.entry, known, typed.first, typed.first_letter);
  NoteTypedLetter(term, *texts.entry, known, typed.second, typed.second_letter);
  // Two single numbers always pass, even 12 against 14, as this term judges only ranges. A typed
  // 14 against 12-16 fails only if the settings forbid it.
  return shares_end || !(known.is_range || typed.is_range) ||
         (wishes & DDFVelmoraSettings::kNotIfInputContainsPaf) == 0;
}

}  // namespace matching
