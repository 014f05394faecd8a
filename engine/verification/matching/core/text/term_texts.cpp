#include "engine/verification/matching/core/text/term_texts.h"

#include <algorithm>

#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// --- The plain term.

// The length of a number at the start of the text with the blank behind it; 0 without such a one.
size_t LeadingNumberLength(std::string_view text) {
  const size_t digits = SkipWhile(text, 0, kernel::IsDigit);
  return digits > 0 && kernel::IsSpace(CharAt(text, digits)) ? digits + 1 : 0;
}

std::string_view WithoutHouseNumber(const CountryTraits& country, const SLGToken& token,
                                    std::string_view text) {
  const size_t length = LeadingNumberLength(text);
  if (length == 0) return text;
  const std::string_view rest = text.substr(length);

  // A street can have a number as its name: "123 Street".
  if (country.numbers_name_streets) return kernel::HasDigit(rest) ? rest : text;
  // The client has made "12 14" of "12-14".
  const bool was_range = CharAt(token.text, length - 1) == '-';
  return was_range ? rest.substr(LeadingNumberLength(rest)) : rest;
}

void BuildTerm(const SLGInstance& instance, SLGToken& token) {
  std::string_view text = token.filtered_text;
  if (token.MayBe(datafiles::kPremise)) text = SLGCareOfSkip(instance, text);
  if (!token.MayBe(datafiles::kPostcode) && !token.MayBe(datafiles::kPoBox)) {
    text = WithoutHouseNumber(instance.options.Country(), token, text);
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
  if (SLGTextIsPremiseOnly(instance, before)) return {};
  return (before + ' ' + token.term_text).substr(0, kLongestTokenText);
}

// "High Street " of "High Street Anytown". A number behind the type may be the street's: the 3 of
// "Contoh Avenue 3 Singapore".
std::string_view SLGTextStreetPrefix(const SLGInstance& instance, std::string_view term) {
  std::string_view street, rest = term;
  TakeWord(rest);
  while (!rest.empty()) {
    if (!settings::HasWord(instance.tables.shared->streetDesc.plain, TakeWord(rest))) continue;
    std::string_view behind_number = rest;
    if (std::ranges::all_of(TakeWord(behind_number), kernel::IsDigit)) rest = behind_number;
    if (rest.empty()) return {};
    street = term.substr(0, term.size() - rest.size());
  }
  return street;
}

// "Main Road" of "Rose Cottage 5 Main Road", and "Second Avenue 3" of "Block 5 Second Avenue 3".
std::string_view SLGTextAfterInnerPremise(const SLGInstance& instance, std::string_view rest) {
  const auto is_number = [&](std::string_view word) {
    return SLGTextIsPremiseOnly(instance, word) &&
           !settings::HasWord(instance.tables.shared->premise.plain, word);
  };
  while (!rest.empty() && is_number(TakeWord(rest))) {
  }

  std::string_view after;
  while (!rest.empty()) {
    if (SLGTextIsPremiseOnly(instance, TakeWord(rest)) && !rest.empty()) after = rest;
  }
  return SLGTextIsPremiseOnly(instance, after) ? std::string_view() : after;
}

// The A of "5 A High St" belongs to the house, but the S of "46 S Clerk St" to South Clerk Street.
std::string_view WithLetterBefore(std::string_view whole, std::string_view cleaned) {
  if (cleaned.size() >= whole.size() || !whole.ends_with(cleaned)) return {};
  const std::string_view before = kernel::Trim(whole.substr(0, whole.size() - cleaned.size()));
  const size_t letter = before.size() - 1;  // wraps around where nothing is before
  return kernel::IsAnyLetter(CharAt(before, letter)) && kernel::StartsWord(before, letter)
             ? whole.substr(static_cast<size_t>(before.data() - whole.data()) + letter)
             : std::string_view();
}

void FindExtraTerm(SLGInstance& instance, size_t index) {
  SLGToken& token = instance.request.tokens[index];
  std::string& extra = token.extra_term_text;
  extra = JoinedWithTokenBefore(instance, index);
  if (extra.empty()) {
    const std::string_view street = SLGTextStreetPrefix(instance, token.term_text);
    extra = SLGTextAfterInnerPremise(instance, street.empty() ? token.term_text : street);
    if (extra.empty()) extra = street;
  }

  token.has_extra_term = !extra.empty();
}

}  // namespace

std::string_view SLGTextStripLeadingWord(std::string_view text, std::string_view word) {
  std::string_view rest = text;
  const std::string_view first = TakeWord(rest);
  const bool is_followed = first.data() + first.size() != text.data() + text.size();
  return is_followed && kernel::EqualNoCase(first, word) ? rest : text;
}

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
  SLGToken& token = instance.request.tokens[index];
  if (!token.has_extra_term && instance.options.Country().streets_follow_names) {
    matching::FindExtraTerm(instance, index);
  }

  const matching::CountryRules& rules = matching::RulesOfCountry(instance.options.kind);
  const std::string whole = token.term_text;
  rules.CleanTerm(instance, token.term_text);
  if (!token.has_extra_term) {
    token.extra_term_text = matching::WithLetterBefore(whole, token.term_text);
    token.has_extra_term = !token.extra_term_text.empty();
    if (token.has_extra_term) return true;
  }
  if (token.has_extra_term) rules.CleanTerm(instance, token.extra_term_text);
  return token.has_extra_term;
}

std::string_view SLGTextStripLeadingNear(std::string_view text) {
  return matching::SLGTextStripLeadingWord(text, "NR");
}
