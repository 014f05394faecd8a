#include "engine/verification/matching/scoring/position/rule_texts.h"

#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/comparison.h"
#include "engine/indexes/name_endings.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/text/premise_range.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr uint32_t kUpperCase = 2;  // of kernel::Fold

// The element's text and the input mapped to it. They last until the next are made.
struct TermTexts {
  TermTexts(const RuleTerm& term, const DDFElementCode& element, std::string_view between = "")
      : known(term.instance.scratch.data_text), typed(term.instance.scratch.input_text) {
    SLHGetElementText(term.record, element, known);
    // An American street has its direction first, most often an empty one.
    known.erase(0, kernel::SkipBlanks(known, 0));
    entry = CopyMappedText(term.tokens, term.map, element, typed, between);
    if (element.object != datafiles::kPlace && entry != nullptr) DropUntypedArticle(term);
  }

  // "Old Forge" is how people write The Old Forge, but "McMahon Avenue" is not The Avenue.
  void DropUntypedArticle(const RuleTerm& term) {
    const settings::Vocabulary& words = term.instance.options.habits->words;
    const std::string_view token = term.tokens[entry->token].text,
                           before = kernel::Trim(
                               BehindNumbers(token.substr(0, entry->characters.first)));
    const size_t start = known.size() - settings::WithoutArticle(words, known).size();
    const std::string_view article = kernel::Trim(std::string_view(known).substr(0, start));
    const bool begins_name =
        !kernel::HasLetter(before) || words.Has(settings::WordKind::kLeftOut, before);
    if (begins_name && !kernel::StartsWithNoCase(typed, article)) known.erase(0, start);
  }

  bool AreComplete() const { return !known.empty() && !typed.empty(); }
  template <typename Edit>
  void Change(Edit edit) {
    edit(known);
    edit(typed);
  }
  void ToUpper() {
    Change([](std::string& text) { std::ranges::transform(text, text.begin(), kernel::ToUpper); });
  }
  void KeepAlphanumerics() {
    Change([](std::string& text) { std::erase_if(text, [](char c) { return !IsAlnum(c); }); });
  }

  std::string &known, &typed;
  const SLGMapEntry* entry = nullptr;  // the element's first
};

using TextDistance = size_t (*)(std::string_view, std::string_view);

// Australia's rules count the punctuation in the names of streets and localities, and know a few
// abbreviations instead where the match is not certified. The result measures the texts.
TextDistance NormaliseAustralianTexts(const Options& options, const DDFElementCode& element,
                                      TermTexts& texts) {
  texts.Change([](std::string& text) {
    SLHCollapseSpaces(text);
    text = std::string(kernel::Trim(text));
  });
  const bool is_place = element.object == datafiles::kPlace;
  if (element == DDFElementCode{datafiles::kStreet, 0, 0, 0}) {
    SLGScoreNormalisePair(options.Certification, texts.known, texts.typed);
    if (options.Certification) return SLGScoreEditDistanceStreet;
  } else if (is_place && element.level == 1) {
    SLGScoreNormalisePairPlace(options.Certification, texts.known, texts.typed);
    if (options.Certification) return SLGScoreEditDistance;
  } else if (is_place && element.level == 0) {
    texts.KeepAlphanumerics();
  }
  return SLHEditDistance;
}

bool IsExactInAustralia(const RuleTerm& term, const DDFElementCode& element, TermTexts& texts) {
  constexpr uint16_t kUnitLevel = 3;
  const TextDistance distance = NormaliseAustralianTexts(term.instance.options, element, texts);
  if (distance != SLHEditDistance) return distance(texts.known, texts.typed) == 0;

  if (element.object == datafiles::kPremise && element.item == kAnyElement) {
    SLGScoreStripUnitWords(texts.known, texts.typed, element.level, element.tag,
                           term.instance.search.stage);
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

bool SLGTextWithinDistance(const TermTexts& texts, TextDistance distance,
                           const settings::ItemConstraint& rule) {
  using Rule = settings::ItemConstraint;
  if ((rule.flags & Rule::kFirstCharacter) != 0 &&
      CharAt(texts.known, 0) != CharAt(texts.typed, 0)) {
    return false;
  }
  return distance(texts.known, texts.typed) <= rule.distance ||
         ((rule.flags & Rule::kSwap) != 0 && CountSlips(texts.known, texts.typed) <= rule.distance);
}

enum class Forms { kAll, kSingleWords };

// Another form of a word is no slip: "West Hill" is written "W Hill" where the data has it so, and
// "US Route 7" "US Highway 7". Says whether there was one.
bool TakeFormsOfData(const EquivalenceTable& table, TermTexts& texts, Forms forms) {
  static constexpr std::string_view kBetweenWords = " -.";  // "Saint-Jean", "St. Jean"
  // The form at a word's start, which may be several words. 0 when the word is in no form.
  const auto read_form = [&](const std::string& text, size_t at, SLGEquivLookupResult& form) {
    form = table.Lookup(std::string_view(text).substr(at), Reading::kWordStart);
    const size_t end = at + form.length;
    const bool ends_word = end >= text.size() || kernel::IsAmong(text[end], kBetweenWords);
    return ends_word ? std::min(end, text.size()) - at : 0;
  };
  const auto next_word = [](const std::string& text, size_t at) {
    return std::min(text.find_first_not_of(kBetweenWords, at), text.size());
  };
  const auto skip_word = [&](const std::string& text, size_t& at) {
    at = next_word(text, std::min(text.find_first_of(kBetweenWords, at), text.size()));
  };
  bool is_changed = false;
  for (size_t k = 0, t = 0; k < texts.known.size() && t < texts.typed.size();) {
    SLGEquivLookupResult known, typed;
    const size_t length = read_form(texts.known, k, known);
    const size_t typed_length = read_form(texts.typed, t, typed);
    // Route 7 may be the US Route 7, or another.
    const bool is_allowed = forms == Forms::kAll || (texts.known.find(' ', k) >= k + length &&
                                                     texts.typed.find(' ', t) >= t + typed_length);
    if (length > 0 && typed_length > 0 && is_allowed && MeanTheSame(known, typed)) {
      is_changed |= texts.known.compare(k, length, texts.typed, t, typed_length) != 0;
      texts.typed.replace(t, typed_length, texts.known, k, length);
      k = next_word(texts.known, k + length);
      t = next_word(texts.typed, t + length);
    } else {
      skip_word(texts.known, k);
      skip_word(texts.typed, t);
    }
  }
  return is_changed;
}

// "12 High" is not refused for the letters that it lacks where the data do not part a name from its
// type. But it is not sure: there may be a High Road as well.
void DropUntypedType(const SLGInstance& instance, TermTexts& texts) {
  const auto type =
      SLGFindStreetDescriptor(instance, texts.known, {.descriptor_only = true, .must_end = true});
  if (type && !SLGTextHasStreetDescriptor(instance, texts.typed)) texts.known.resize(type->offset);
}

// The Reu of "Reu de Moscou" has matched nothing, and yet it is the Rue, as is that of "Grande Re".
void AddWordsBeside(const RuleTerm& term, TermTexts& texts) {
  const Gaps& gaps = ListGaps(term.tokens, term.map, term.instance.scratch.gaps);
  const auto street = static_cast<size_t>(texts.entry - term.map.data());
  if (const Gap* before = GapLeftOf(gaps, term.map, street))
    texts.typed.insert(0, TextOf(term.tokens, *before));
  if (const Gap* behind = GapRightOf(gaps, term.map, street))
    texts.typed += TextOf(term.tokens, *behind);
  texts.KeepAlphanumerics();
}

// Whether the names without their types are as near as that: Hauptstraße may be offered for
// "Hauptweg", of which only "Haupt" has found its place, and for "Hauptstr".
bool KeepsWithoutTypes(const house_numbers::Habits& habits, const TermTexts& texts,
                       const settings::ItemConstraint& rule) {
  const std::string_view known = indexes::WithoutTypeEnding(habits, texts.known),
                         typed = indexes::WithoutTypeEnding(habits, texts.typed);
  return !known.empty() &&
         CountSlips(known, typed.empty() ? std::string_view(texts.typed) : typed) <= rule.distance;
}

bool KeepsConstraint(const RuleTerm& term, const settings::ItemConstraint& rule,
                     bool in_all_forms) {
  TermTexts texts(term, term.element);
  if (texts.entry->pass == kGivenNamesPass) return true;
  texts.ToUpper();
  if (in_all_forms && !TakeFormsOfData(*term.instance.tables.equivalences, texts, Forms::kAll)) {
    return false;
  }
  const bool lacks_much = texts.known.size() > texts.typed.size() + rule.distance;
  const bool limits_street =
      term.element.object == datafiles::kStreet && rule.cap == kLowConfidence;
  if (limits_street && lacks_much) DropUntypedType(term.instance, texts);
  if (limits_street && KeepsWithoutTypes(*term.instance.options.habits, texts, rule)) return true;
  // Kildare stands for Co. Kildare, and Sussex for East Sussex.
  const bool is_region = term.element.object == datafiles::kPlace && term.element.level == 0;
  if (is_region && NamesRegion(term.instance, texts.known, texts.typed)) return true;
  const Options& options = term.instance.options;
  if (options.Country().names_are_compared_as_written) {
    return SLGTextWithinDistance(texts, NormaliseAustralianTexts(options, term.element, texts),
                                 rule);
  }
  texts.KeepAlphanumerics();
  const bool is_cut = texts.known.size() > texts.typed.size() + rule.distance;
  if (is_cut && term.element.object == datafiles::kStreet) AddWordsBeside(term, texts);
  // The client may have taken the accents off the input, or written MUEHL for Mühl, which is no
  // typing error.
  const uint16_t language = term.instance.tables.common->language;
  const std::string spelt_out =
      kernel::HasAccents(texts.known) ? kernel::Fold(kUpperCase, language, texts.known) : "";
  texts.Change(
      [](std::string& text) { std::ranges::transform(text, text.begin(), kernel::FoldUpper); });
  if (SLGTextWithinDistance(texts, SLHEditDistance, rule)) return true;
  if (spelt_out.empty() || spelt_out == texts.known) return false;
  texts.known = spelt_out;
  return SLGTextWithinDistance(texts, SLHEditDistance, rule);
}

// --- Exact texts.

// "#5-12" is #05-12, and Flat 03 is Flat 3. Spreadsheets make 5999 of the postcode 05999.
void DropLeadingZeros(std::string& text) {
  for (size_t at = 0; at < text.size(); ++at) {
    const bool begins_number = kernel::IsDigit(text[at]) && !kernel::IsDigit(CharAt(text, at - 1));
    while (begins_number && text[at] == '0' && kernel::IsDigit(CharAt(text, at + 1))) {
      text.erase(at, 1);
    }
  }
}

// "12 III" is the Dutch house 12-3, and the B of "12B" the French BIS.
bool IsSameNumber(const Options& options, std::string_view known, std::string_view typed) {
  const house_numbers::Habits& habits = *options.habits;
  if (kernel::EqualFold(house_numbers::AdditionInFull(habits, typed), known)) return true;
  if (habits.hyphen != house_numbers::Habits::Hyphen::kAddition) return false;
  const house_numbers::TypedNumbers numbers(habits, typed);
  return numbers.House() != nullptr &&
         house_numbers::Compare(habits, *numbers.House(), known) == house_numbers::Verdict::kWhole;
}

enum class Writing { kAsTyped, kInFormsOfData };

// The client sends accented letters as plain ones, and some as two: Bækkevej as BAEKKEVEJ, which is
// not Bakkevej. Who has no umlauts may type Muhlweg for Mühlweg.
bool IsSameText(const RuleTerm& term, std::string_view known, std::string_view typed) {
  if (!kernel::HasAccents(known) || kernel::HasAccents(typed))
    return kernel::EqualFold(known, typed);
  const uint16_t language = term.instance.tables.common->language;
  return kernel::Fold(kUpperCase, language, known) == typed ||
         kernel::Fold(kUpperCase, 0, known) == typed;
}

bool IsExact(const RuleTerm& term, const DDFElementCode& element, Writing writing) {
  const bool in_forms = writing == Writing::kInFormsOfData;
  TermTexts texts(term, element, in_forms ? " " : "");
  if (texts.known.empty()) return true;
  if (texts.typed.empty()) return false;
  // "No. 12" is number 12 where the settings say that the word adds nothing.
  const bool is_premise = element.object == datafiles::kPremise;
  const bool has_idle_word = texts.entry->equivalent_form && is_premise;
  const bool as_written = term.instance.options.Country().names_are_compared_as_written;
  // Most texts agree as they stand.
  const bool agree = as_written ? !is_premise && kernel::EqualNoCase(texts.known, texts.typed)
                                : !has_idle_word && HaveSameLetters(texts.known, texts.typed);
  if (agree && !in_forms) return true;

  texts.ToUpper();
  if (is_premise && IsSameNumber(term.instance.options, texts.known, texts.typed)) return true;
  if (is_premise || element.object == datafiles::kPostcode) texts.Change(DropLeadingZeros);
  const EquivalenceTable& table = *term.instance.tables.equivalences;
  if (in_forms && !TakeFormsOfData(table, texts, Forms::kSingleWords)) return false;
  if (has_idle_word) texts.typed.erase(0, SkipWhile(texts.typed, 0, kernel::IsAnyLetter));
  if (as_written) return IsExactInAustralia(term, element, texts);
  texts.KeepAlphanumerics();
  return IsSameText(term, texts.known, texts.typed);
}

// --- Ranges of house numbers.

// A single number is both its ends.
struct PremiseEnds : PremiseRange {
  bool is_range = false;

  bool HasEnd(uint32_t number) const { return number == first || number == second; }
  int EvenEnds() const { return (first % 2 == 0) + (second % 2 == 0); }
};

PremiseEnds ReadPremiseEnds(const RuleTerm& term, std::string_view text) {
  text = SLGScoreFromFirstDigit(text, "");
  uint32_t ignored = 0;
  uint32_t* flags = term.match != nullptr ? &term.match->match_flags : &ignored;
  if (auto range = SLGParsePremiseRange(term.instance, "-", text, term.confidence, flags)) {
    return {*range, true};
  }
  PremiseEnds ends;
  ends.first = ends.second = SLHParseLeadingNumber(text).value_or(support::Number()).value;
  if (auto suffixed = SLHParseNumberSuffix(text); suffixed && suffixed->single) {
    ends.first_letter = ends.second_letter = suffixed->letter;
  }
  return ends;
}

bool RangesFit(uint32_t wishes, const PremiseEnds& known, const PremiseEnds& typed) {
  using Settings = DDFVelmoraSettings;
  const bool same_side = known.EvenEnds() == typed.EvenEnds() ||
                         (wishes & (Settings::kAllToAll | Settings::kEndPoints)) != 0;
  const bool lies_within = typed.first >= known.first && typed.second <= known.second;
  const bool shares_end = typed.first == known.first || typed.second == known.second;
  if ((wishes & Settings::kInputContainsPaf) != 0) return same_side && lies_within;
  if ((wishes & Settings::kEndPoints) != 0) return shares_end;
  return same_side && lies_within && shares_end;
}

void NoteTypedLetter(const RuleTerm& term, const SLGMapEntry& entry, const PremiseEnds& known,
                     uint32_t number, char letter) {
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
  return !ForEachOpenElement(term.element, [&](const DDFElementCode& element) {
    // "Park Wlk" is how Park Walk is written, whatever the type's short form, and "Park Hse" Park
    // House.
    const bool may_be_short = element.object == datafiles::kStreet ||
                              element.object == datafiles::kOrganisation ||
                              SameElement(element, "P12"_element);
    return !IsExact(term, element, Writing::kAsTyped) &&
           !(may_be_short && IsExact(term, element, Writing::kInFormsOfData));
  });
}

bool IsNameWithoutLinks(const RuleTerm& term) {
  const settings::Words& links = term.instance.Settings().StreetPrep;
  if (term.element.object != datafiles::kStreet || links.empty()) return false;
  TermTexts texts(term, term.element, " ");
  texts.ToUpper();
  TakeFormsOfData(*term.instance.tables.equivalences, texts, Forms::kAll);
  texts.Change([&](std::string& text) { text = SLGTextRemoveListedWords(text, links); });
  texts.KeepAlphanumerics();
  return texts.AreComplete() && IsSameText(term, texts.known, texts.typed);
}

std::string_view TypedInFormsOfData(const RuleTerm& term) {
  TermTexts texts(term, term.element, " ");
  texts.ToUpper();
  TakeFormsOfData(*term.instance.tables.equivalences, texts, Forms::kAll);
  return texts.typed;
}

bool SLGScriptTermItemConstraints(const RuleTerm& term, bool in_all_forms) {
  const uint16_t object = term.element.object;
  if (object == datafiles::kPostcode || object == datafiles::kPoBox) return true;

  bool all_kept = true;
  for (const settings::ItemConstraint& rule : term.instance.Settings().itemConstraints) {
    if (rule.element != term.element) continue;
    if (!TermTexts(term, term.element).AreComplete()) return false;
    if (KeepsConstraint(term, rule, false) || (in_all_forms && KeepsConstraint(term, rule, true)))
      continue;
    if (term.confidence != nullptr) *term.confidence = std::min(*term.confidence, rule.cap);
    all_kept = false;
  }
  return all_kept;
}

bool SLGScriptTermPremiseRange(const RuleTerm& term) {
  if (term.element.object != datafiles::kPremise || !IsScoredElement(term.element)) return false;
  TermTexts texts(term, term.element);
  if (!texts.AreComplete()) return true;
  texts.ToUpper();
  SLHSqueezeSpaces(texts.known);
  SLGStripSpaces(texts.typed);
  const PremiseEnds known = ReadPremiseEnds(term, texts.known);
  const PremiseEnds typed = ReadPremiseEnds(term, texts.typed);

  const uint32_t wishes = term.instance.Settings().rangeMatching;
  if (known.is_range && typed.is_range && !RangesFit(wishes, known, typed)) return false;
  const bool shares_end = typed.HasEnd(known.first) || typed.HasEnd(known.second);
  if (typed.is_range && (wishes & DDFVelmoraSettings::kEndPoints) != 0 && !shares_end) return false;

  NoteTypedLetter(term, *texts.entry, known, typed.first, typed.first_letter);
  NoteTypedLetter(term, *texts.entry, known, typed.second, typed.second_letter);
  return shares_end || !(known.is_range || typed.is_range) ||
         (wishes & DDFVelmoraSettings::kNotIfInputContainsPaf) == 0;
}

}  // namespace matching
