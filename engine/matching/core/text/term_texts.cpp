/*
 * Derives the terms that the dictionary search looks up from the filtered text of each token.
 * SLGTextPrepareTokens resets the stage marks, notes whether there is a postcode and builds the
 * plain terms. SLGCountryReformatToken then looks for a second term where the kind of data calls
 * for one, and cleans both by the country's rules. Cleaning overwrites `term_text` but not
 * `filtered_text`, so SLGTextRefreshTokens can bring the uncleaned term back; it leaves the extra
 * term and its flag as they are.
 */
#include "engine/matching/core/text/term_texts.h"

#include <algorithm>

#include "engine/matching/core/text/text_tools.h"
#include "engine/matching/core/text/token_text.h"
#include "engine/matching/core/text/word_lists.h"
#include "engine/matching/core/types/instance.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using enum DataSetKind;

// --- The plain term.

// The length of a number at the start of the text with the blank behind it; 0 without such a one.
size_t LeadingNumberLength(std::string_view text) {
  const size_t digits = SkipWhile(text, 0, kernel::IsDigit);
  return digits > 0 && kernel::IsSpace(CharAt(text, digits)) ? digits + 1 : 0;
}

// For kCan the number goes only if a digit is left behind it: "10 5 Avenue" becomes "5 Avenue",
// while "123 Main" stays whole.
std::string_view WithoutHouseNumber(DataSetKind kind, const SLGToken& token,
                                    std::string_view text) {
  const size_t length = LeadingNumberLength(text);
  if (length == 0) return text;
  const std::string_view rest = text.substr(length);

  // Canadian streets can have a number as their name: "123 Street".
  if (kind == kCan) return std::ranges::any_of(rest, kernel::IsDigit) ? rest : text;
  // The client has made "12 14" of "12-14".
  const bool was_range = kind == kUsa && CharAt(token.text, length - 1) == '-';
  // The length counts the blank, so `length - 1` is the place right behind the digits. "12-14 Main
  // St" arrives as "12 14 Main St" with length 3; `token.text` has '-' at 2, so both numbers go
  // and "Main St" is left.
  return was_range ? rest.substr(LeadingNumberLength(rest)) : rest;
}

void BuildTerm(const SLGInstance& instance, SLGToken& token) {
  std::string_view text = token.filtered_text;
  if (token.MayBe(datafiles::kPremise)) text = SLGCareOfSkip(instance, text);
  // One possible reading as a postcode or box is enough to keep a leading number, whatever else
  // the token may be.
  if (!token.MayBe(datafiles::kPostcode) && !token.MayBe(datafiles::kPoBox)) {
    text = WithoutHouseNumber(instance.options.kind, token, text);
  }
  // To the dictionary these are wildcards and the mark of a constraint.
  token.term_text = text;
  std::erase_if(token.term_text, [](char c) { return c == '*' || c == '?' || c == '@'; });
}

// --- Extra terms. Each of these gives an empty text when it has none to offer.

// "High" and "Street" typed as two tokens.
std::string JoinedWithTokenBefore(const SLGInstance& instance, size_t index) {
  const SLGToken& token = instance.request.tokens[index];
  const bool is_lone_descriptor =
      index > 0 && (token.MayBe(datafiles::kPremise) || token.MayBe(datafiles::kRange)) &&
      settings::HasWord(instance.tables.shared->streetDesc.plain, token.text);
  if (!is_lone_descriptor) return {};

  const std::string& before = instance.request.tokens[index - 1].term_text;
  // Behind a mere house number the descriptor would not complete a street name.
  if (SLGTextIsPremiseOnly(instance, before)) return {};
  return (before + ' ' + token.term_text).substr(0, kLongestTokenText);
}

// "High Street " of "High Street Anytown".
std::string_view SLGCountryGBRStreetPrefix(const SLGInstance& instance, std::string_view term) {
  std::string_view street, rest = term;
  // The first word is passed over unchecked, so a descriptor there does not count as the end of a
  // street.
  TakeWord(rest);
  while (!rest.empty()) {
    if (!settings::HasWord(instance.tables.shared->streetDesc.plain, TakeWord(rest))) continue;
    // A descriptor at the very end makes the whole term a street, and a prefix found before it is
    // dropped.
    if (rest.empty()) return {};
    street = term.substr(0, term.size() - rest.size());
  }
  return street;
}

// "Main Road" of "Rose Cottage 5 Main Road".
std::string_view SLGTextAfterInnerPremise(const SLGInstance& instance, std::string_view rest) {
  const auto is_number = [&](std::string_view word) {
    return SLGTextIsPremiseOnly(instance, word) &&
           !settings::HasWord(instance.tables.shared->premise.plain, word);
  };
  // Numbers at the start are no inner premise. The loop also takes the first word that is not a
  // number, so "12 Main Road" offers nothing.
  while (!rest.empty() && is_number(TakeWord(rest))) {
  }

  std::string_view after;
  while (!rest.empty()) {
    // A later premise replaces an earlier one, so what stands behind the last remains. If that
    // ends the term, the result is empty.
    if (SLGTextIsPremiseOnly(instance, TakeWord(rest))) after = rest;
  }
  return after;
}

// The first source with a text wins. It reads `term_text` as it stands, and for a joined term also
// that of the token before, so it matters whether those have been cleaned yet.
void FindExtraTerm(SLGInstance& instance, size_t index) {
  SLGToken& token = instance.request.tokens[index];
  std::string& extra = token.extra_term_text;
  extra = JoinedWithTokenBefore(instance, index);
  if (extra.empty() && instance.options.Is(kGbr, kLpg)) {
    extra = SLGCountryGBRStreetPrefix(instance, token.term_text);
  }
  if (extra.empty()) extra = SLGTextAfterInnerPremise(instance, token.term_text);

  token.has_extra_term = !extra.empty();
}

// --- Cleaning.

std::string_view SLGTextStripLeadingWord(std::string_view text, std::string_view word) {
  std::string_view rest = text;
  const std::string_view first = TakeWord(rest);
  // A word that is the whole text stays, so that stripping does not empty the term. The pointers
  // can be compared because TakeWord gives a view into the same text.
  const bool is_followed = first.data() + first.size() != text.data() + text.size();
  return is_followed && kernel::EqualNoCase(first, word) ? rest : text;
}

// "High St" of "No 5 A High St".
std::string_view SLGCountryGBRCleanTerm(DataSetKind kind, std::string_view text) {
  text = SLGTextStripLeadingWord(text, "NO");
  for (std::string_view rest = text;; text = rest) {
    const std::string_view word = TakeWord(rest);
    const bool starts_name =
        SLGTextHasTwoLetters(word) || (kind == kLpg && kernel::IsAnyLetter(CharAt(word, 0)));
    // The last word is kept even if it starts no name: "5 A" becomes "A" and not an empty term.
    // For kLpg a single letter starts a name, so "5 A High St" becomes "A High St".
    if (starts_name || rest.empty()) return text;
  }
}

// Cuts from the end until a word has two letters: "Hauptstrasse 5 a" becomes "Hauptstrasse". A
// first word with no blank before it stays, whatever it is.
std::string_view SLGTextDropTrailingShortWords(std::string_view text) {
  for (size_t blank; (blank = text.rfind(' ')) != std::string_view::npos;) {
    if (SLGTextHasTwoLetters(text.substr(blank))) break;
    text = text.substr(0, blank);
  }
  return text;
}

std::string SLGTextRemoveListedWords(std::string_view text, const settings::Words& words) {
  std::string kept;
  while (!text.empty()) {
    const std::string_view before = text;
    if (!settings::HasWord(words, TakeWord(text))) {
      kept += before.substr(0, before.size() - text.size());
    }
  }
  // If no word was kept, the search gives npos, and adding 1 wraps to 0, which leaves an empty
  // string.
  kept.resize(kept.find_last_not_of(' ') + 1);
  return kept;
}

// "Haupt" of "An der Hauptstrasse 5".
std::string SLGCountryDEUCleanTerm(const SLGInstance& instance, std::string_view text) {
  std::string name =
      SLGTextRemoveListedWords(SLGTextDropTrailingShortWords(text), instance.Settings().StreetPrep);
  // No descriptor and a descriptor at the very start both give 0. So a name that is nothing but
  // "Strasse" stays whole instead of becoming empty.
  const size_t descriptor =
      SLGWordListMatchSuffix(instance.tables.shared->streetDesc.plain, name).value_or(0);
  if (descriptor == 0) return name;

  name.resize(descriptor);
  // "Haupt-Strasse" is cut to "Haupt-" and then loses the hyphen; "Berliner Strasse" loses its
  // blank. `back()` needs the check above that `descriptor` is not 0.
  name.resize(name.back() == '-' ? descriptor - 1 : name.find_last_not_of(' ') + 1);
  return name;
}

// "B" and "12B Rear" qualify, but "B Street" does not: a lone letter must be the whole text.
bool SLGTextStartsWithUnitNumber(std::string_view text) {
  return (text.size() == 1 && kernel::IsAnyLetter(text[0])) ||
         std::ranges::any_of(text.substr(0, SkipToBlank(text)), kernel::IsDigit);
}

// "Main St " of "Main St Apt 5".
std::string_view SLGCountryUSACutAtSecondary(std::string_view text,
                                             const settings::Words& designators) {
  constexpr size_t kWordsOfStreet = 2;
  std::string_view rest = text;
  for (size_t words_before = 0; !rest.empty(); ++words_before) {
    const std::string_view word = TakeWord(rest);
    // A number may be joined to its designator, so only the part before it is looked up: "Apt" of
    // "Apt5", "#" of "#5".
    const size_t number = word.starts_with('#') ? 1 : SLGFindDigits(word, Digits::kFirst);
    if (!settings::HasWord(designators, word.substr(0, number))) continue;

    // Without a number, a designator counts only as the last word behind two others: "Main St
    // Rear" is cut, "Main Rear" is not.
    const bool is_secondary = number != std::string_view::npos ||
                              SLGTextStartsWithUnitNumber(rest) ||
                              (rest.empty() && words_before >= kWordsOfStreet);
    // A unit at the very start ends the search with the text unchanged, since cutting there would
    // leave nothing.
    if (is_secondary) return words_before == 0 ? text : text.substr(0, word.data() - text.data());
  }
  return text;
}

// Kinds without a branch keep their term. The British and American results are views into `term`
// itself, so these assignments copy a part of the string over its own start.
void SLGCountryCleanTerm(const SLGInstance& instance, std::string& term) {
  const DataSetKind kind = instance.options.kind;
  if (IsOneOf(kind, kGbr, kLpg)) {
    term = SLGCountryGBRCleanTerm(kind, term);
  } else if (kind == kDeu) {
    term = SLGCountryDEUCleanTerm(instance, term);
  } else if (kind == kFrx) {
    // "rue Haute" of "Palais Rose 3 rue Haute".
    term = kernel::Trim(SLGTextRemoveNumberWord(term));
  } else if (kind == kUsa) {
    term = SLGCountryUSACutAtSecondary(term, instance.Settings().CleanStreetResource);
  }
}

}  // namespace
}  // namespace matching

void SLGTextPrepareTokens(SLGInstance& instance) {
  for (SLGToken& token : instance.request.tokens) {
    token.pending_changes = token.term_stages = 0;
    token.change_stages = {};
    instance.search.has_postcode |= token.IsPostcode();
  }
  SLGTextRefreshTokens(instance);
}

void SLGTextRefreshTokens(SLGInstance& instance) {
  for (SLGToken& token : instance.request.tokens) matching::BuildTerm(instance, token);
}

bool SLGCountryReformatToken(SLGInstance& instance, size_t index) {
  using enum DataSetKind;
  SLGToken& token = instance.request.tokens[index];
  if (!token.has_extra_term && instance.options.Is(kGbr, kLpg, kNzl, kSgp, kSgf)) {
    matching::FindExtraTerm(instance, index);
  }

  // This has to follow the search for the extra term, which needs the uncleaned text. An extra
  // term from an earlier call is not looked for again, but is cleaned once more.
  matching::SLGCountryCleanTerm(instance, token.term_text);
  if (token.has_extra_term) matching::SLGCountryCleanTerm(instance, token.extra_term_text);
  return token.has_extra_term;
}

std::string_view SLGTextStripLeadingNear(DataSetKind kind, std::string_view text) {
  const bool is_british = IsOneOf(kind, DataSetKind::kGbr, DataSetKind::kLpg);
  return is_british ? matching::SLGTextStripLeadingWord(text, "NR") : text;
}
