#include "engine/verification/client/search/premises/unused_premise.h"

#include "engine/format/formatter.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/search/premises/premise_patterns.h"
#include "engine/verification/client/search/results/unused_input.h"
#include "engine/verification/client/support/numbers.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

constexpr size_t kLongestRetainedPremise = 31;
// Values of DDFVelmoraSharedSettings::numberAssociation.
constexpr uint16_t kNumberBehindStreet = 1, kNumberBeforeStreet = 2;

// The length of the number that the word begins with. The last pattern is the most particular.
std::optional<size_t> PremiseNumberLength(std::span<const std::string> patterns,
                                          std::string_view word) {
  for (size_t i = patterns.size(); i-- > 0;) {
    if (const auto match = SLCMatchRetentionPattern(word, patterns[i], false)) return match->end;
  }
  if (!patterns.empty()) return std::nullopt;
  auto number = SLHParseNumberSuffix(word);
  if (!number) number = SLHParseLeadingNumber(word);
  return number ? std::optional(number->end) : std::nullopt;
}

bool SLCIsPremiseText(std::span<const std::string> patterns, const settings::Words& premise_words,
                      std::string_view item) {
  std::string text = kernel::Fold(0, 0, item);
  std::ranges::replace(text, ',', ' ');
  return std::ranges::any_of(kernel::Split(text, ' '), [&](std::string_view word) {
    if (const auto length = PremiseNumberLength(patterns, word)) {
      const std::string_view rest = word.substr(*length);
      if (rest.empty() || kernel::IsAmong(rest[0], "-/") || settings::HasWord(premise_words, rest))
        return true;
    }
    return settings::HasWord(premise_words, word);
  });
}

bool SLCLooksLikePremise(const protocol::UnusedItem& item) {
  return !IsConsumed(item) && SLCIsPremiseText({}, {}, item.text);
}

bool StandsAtPremise(const ClientSettings& settings, uint32_t flags, bool behind_street) {
  const uint32_t beside = UnusedFlags::kBesideStreet |
                          (behind_street ? UnusedFlags::kAfterMatch : UnusedFlags::kBeforeMatch);
  return (settings.premise_from_street_token && (flags & beside) == beside) ||
         (settings.premise_from_token_before && (flags & UnusedFlags::kTokenBeforeStreet) != 0);
}

}  // namespace

void SLCRetainUnusedPremise(const ClientSettings& settings, SLCMatch& match) {
  const uint16_t association = settings.shared->numberAssociation;
  const bool behind_street = association == kNumberBehindStreet;
  if (match.unused.empty() || (!behind_street && association != kNumberBeforeStreet) ||
      !FMTIsPremiseUnknown(*settings.common, match.data)) {
    return;
  }

  for (size_t i = 0; i < match.unused.size(); ++i) {
    protocol::UnusedItem& item = match.unused[behind_street ? i : match.unused.size() - 1 - i];
    if (!StandsAtPremise(settings, item.flags, behind_street) ||
        !SLCIsPremiseText(settings.record->premisePatterns, settings.shared->premise.plain,
                          item.text)) {
      continue;
    }
    Consume(item);
    match.retained_premise =
        kernel::Trim(kernel::Trim(item.text).substr(0, kLongestRetainedPremise));
    if (std::ranges::none_of(match.unused, SLCLooksLikePremise)) {
      match.match_flags &= ~(MatchFlags::kLeadingNumber | MatchFlags::kInnerNumber);
    }
    return;
  }
}

std::optional<size_t> SLCFindResourcePrefix(const settings::Words& entries, std::string_view text) {
  for (const std::string& entry : entries) {
    if (kernel::StartsWithNoCase(text, entry) && kernel::IsBlankOrEnd(text, entry.size()))
      return entry.size();
  }
  return std::nullopt;
}

}  // namespace search_client
