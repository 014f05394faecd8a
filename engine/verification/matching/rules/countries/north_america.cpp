/*
 * Compares elements of a record with what was typed for them and notes the outcome as bits in the
 * match's check_flags. CheckStreetAndCity sets the bits for street, route number and city, and a
 * country's rules can add more through FlagIfUnmatched and NoteRetainedLevels. SLGDowngradeByFlags
 * then counts bits under a mask and may lower the confidence, so it has to run after they are set.
 */
#include "engine/verification/matching/rules/countries/north_america.h"

#include <bit>

#include "engine/verification/client/protocol/check_flags.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/rules/countries/street_check.h"
#include "engine/verification/matching/scoring/position/assignment.h"
#include "engine/verification/matching/scoring/position/element_match.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

std::string_view FirstDigitRun(std::string_view text) {
  // A text without digits gives a start behind its end; the minimum turns this into an empty run,
  // where substr would throw.
  const size_t start = std::min(SLGFindDigits(text, Digits::kFirst), text.size());
  return text.substr(start, SkipWhile(text, start, kernel::IsDigit) - start);
}

bool SLGCountryStreetNumberEqual(const SLGInstance& instance, const LL2Data& record, MapView map) {
  constexpr DDFElementCode kRoute = "S12"_element;
  std::string &known = instance.scratch.data_text, &typed = instance.scratch.input_text;
  SLHGetElementText(record, kRoute, known);
  CopyMappedText(instance.request.tokens, map, kRoute, typed);
  // An empty run equals nothing, so two routes without a number do not count as equal. Digits are
  // compared as text: "12A" equals "12", but "012" does not.
  return !FirstDigitRun(known).empty() && FirstDigitRun(known) == FirstDigitRun(typed);
}

}  // namespace

bool IsUnmatched(const SLGInstance& instance, const LL2Data& record, MapView map,
                 const DDFElementCode& element) {
  return SLGMatchDataElementPlain(instance, record, map, element).Unmatched();
}

void FlagIfUnmatched(const SLGInstance& instance, const LL2Data& record, SLGMatch& match,
                     const DDFElementCode& element, uint32_t flag) {
  if (IsUnmatched(instance, record, match.map, element)) match.check_flags |= flag;
}

void CheckStreetAndCity(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  uint32_t& flags = match.check_flags;
  if (!SLGCountryStreetCheck(instance, record, match.map)) flags |= CheckFlags::kStreet;
  if (SLGCountryStreetNumberEqual(instance, record, match.map)) {
    flags |= CheckFlags::kRouteNumberEqual;
  }
  // "St Exemple" is no other city than Saint-Exemple.
  const SLGMapEntry* city = FindEntry(match.map, "L31"_element);
  // An exactly mapped city is not flagged even if its text differs from the record's. Without an
  // entry the plain comparison decides.
  if (city == nullptr || !IsExactMapping(instance, *city))
    FlagIfUnmatched(instance, record, match, "L31"_element, CheckFlags::kCity);
  if (SLGHasElement(record, "L31"_element, {.non_empty = true})) flags |= CheckFlags::kHasCity;
}

bool IsRegionCodeTyped(const Tokens& tokens, std::string_view codes, std::string_view but) {
  constexpr size_t kCodeLength = 2;
  const auto is_code = [&](std::string_view word) {
    return word.size() == kCodeLength && !kernel::EqualNoCase(word, but) &&
           kernel::FindWords(codes, word) != codes.npos;
  };
  // The first of three or more tokens is passed over, while one or two tokens are read from the
  // start.
  return std::any_of(tokens.begin() + (tokens.size() > 2 ? 1 : 0), tokens.end(),
                     [&](const SLGToken& token) { return kernel::AnyWord(token.text, is_code); });
}

bool SLGDowngradeByFlags(SLGMatch& match, uint32_t mask, int least, uint32_t excepted) {
  const uint32_t flags = match.check_flags & mask;
  // With the default of 0 for excepted, a match with no bit under the mask also stops here. With
  // least 2, one bit is too few.
  if (!match.HasRecord() || !match.IsWhole() || match.figures.confidence <= kAverageConfidence ||
      flags == excepted || std::popcount(flags) < least) {
    return false;
  }
  match.figures.confidence = kAverageConfidence;
  return true;
}

void NoteRetainedLevels(const LL2Data& record, uint16_t levels, uint32_t first_bit,
                        uint32_t& check_flags) {
  for (uint16_t level = 0; level < levels; ++level) {
    if (SLGHasElement(record, {datafiles::kUnplaced, level, 0}, {.non_empty = true})) {
      check_flags |= first_bit << level;
    }
  }
}

}  // namespace matching
