/*
 * Examines French input: it looks for a Cedex word in the tokens, marks the tokens that read LE
 * BOURG or AU BOURG, and tells whether a postcode falls under a fixed list of exemptions.
 * SLGCheckFrenchInput does the first two, storing one answer in the search state and the other in
 * the tokens themselves. The postcode check stands alone and needs no instance.
 */
#include "engine/verification/matching/core/driver/input_rules.h"

#include <algorithm>

#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/text.h"

namespace {

bool CanOnlyBeCommune(const SLGToken& token) {
  constexpr uint16_t kCommuneLevel = 1;
  // The determined items decide if they name places only; otherwise the user's items do.
  const matching::TokenItems& own =
      token.determined.IsOnly(datafiles::kPlace) ? token.determined : token.user;
  return own.IsOnly(datafiles::kPlace) &&
         std::ranges::all_of(
             own.items, [](const DDFElementCode& item) { return item.level == kCommuneLevel; });
}

}  // namespace

void SLGCheckFrenchInput(SLGInstance& instance) {
  instance.search.has_cedex = SLGHasCedexWord(instance.request.tokens);
  SLGMarkBourgTokens(instance.request.tokens);
}

bool SLGHasCedexWord(std::span<const SLGToken> tokens) {
  const std::string words[] = {"Cedex", "CDX", "CDX."};
  for (const SLGToken& token : tokens) {
    const std::string_view text = token.text;
    for (size_t at = 0; at < text.size(); ++at) {
      // A word may begin only at the start of the text or after a blank. In Paris Cedex 08 the
      // comparison is made at 0, 6 and 12, and succeeds at 6.
      if (at > 0 && text[at - 1] != ' ') continue;
      if (SLGWordListMatchPrefix(words, text.substr(at), matching::WordEnd::kBlankOrDigit)) {
        return true;
      }
    }
  }
  return false;
}

void SLGMarkBourgTokens(std::span<SLGToken> tokens) {
  for (SLGToken& token : tokens) {
    // The whole token must equal the phrase. The mark is written for every token, so one from an
    // earlier call does not survive.
    token.bourg = !CanOnlyBeCommune(token) && (kernel::EqualNoCase(token.text, "LE BOURG") ||
                                               kernel::EqualNoCase(token.text, "AU BOURG"));
  }
}

bool SLGIsExemptPostcode(std::string_view text) {
  constexpr size_t kLength = 5;
  // A prefix of all five characters fits a single code, while 7535 takes in 75350 to 75359. Only
  // the length is checked besides, not that the rest are digits.
  constexpr std::string_view kPrefixes[] = {"00",    "97",    "98",   "99",   "75303",
                                            "75348", "75349", "7535", "75700"};
  return text.size() == kLength &&
         std::ranges::any_of(kPrefixes, [&](auto prefix) { return text.starts_with(prefix); });
}
