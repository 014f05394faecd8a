/*
 * Reads a number, an optional letter, a separator, a second number and its optional letter from
 * the start of a text, and gives up at the first piece that does not fit. The reader knows neither
 * settings nor flags: it is handed the separator test and reports a bad suffix through a bool.
 * SLGParsePremiseRange then adds the step and turns that bool into a flag and a lower confidence.
 */
#include "engine/verification/matching/core/text/premise_range.h"

#include <algorithm>
#include <charconv>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"

namespace matching {
namespace {

// Reads a number with the blanks around it; 0 when there is none.
uint32_t ReadHouseNumber(std::string_view text, size_t* at) {
  // Where no digit stands here, or the number does not fit 32 bits, from_chars leaves the 0 in
  // place, so callers refuse both like a typed 0.
  const size_t start = SkipBlanks(text, *at);
  uint32_t number = 0;
  const char* end = std::from_chars(text.data() + start, text.data() + text.size(), number).ptr;
  *at = SkipBlanks(text, end - text.data());
  return number;
}

uint16_t StepOf(const PremiseRange& range, uint32_t range_matching) {
  const bool has_members =
      range.first < range.second && (range_matching & DDFVelmoraSettings::kInputContainsPaf) != 0;
  if (!has_members) return 0;
  // An even difference means that both ends are on one side of the street: 12-16 has step 2, 12-15
  // has step 1. With kAllToAll 12-16 has step 1 too.
  const bool is_one_side = (range.second - range.first) % 2 == 0 &&
                           (range_matching & DDFVelmoraSettings::kAllToAll) == 0;
  return is_one_side ? 2 : 1;
}

template <typename IsSeparator>
std::optional<PremiseRange> ReadPremiseRange(std::string_view text, IsSeparator is_separator,
                                             bool* bad_suffix) {
  const auto refuse_suffix = [&](bool is_bad) {
    *bad_suffix = is_bad;
    return std::nullopt;
  };

  PremiseRange range;
  size_t at = 0;
  range.first = ReadHouseNumber(text, &at);
  if (range.first == 0) return std::nullopt;

  if (kernel::IsAnyLetter(CharAt(text, at))) {
    range.first_letter = text[at++];
    // More text behind the letter is a bad suffix only if a separator follows directly on a
    // character that is no blank: "12AB-14" is one, while "12 High Street" runs to the end and is
    // simply no range.
    if (!is_separator(at)) {
      while (at < text.size() && !(is_separator(at) && !kernel::IsSpace(text[at - 1]))) ++at;
      return refuse_suffix(at < text.size());
    }
  }
  if (!is_separator(at)) return std::nullopt;

  ++at;
  range.second = ReadHouseNumber(text, &at);
  if (range.second == 0) return std::nullopt;
  // The blanks behind the number are already skipped, so the character before tells "12-14A" from
  // "12-14 High St", whose H belongs to the street.
  if (kernel::IsAnyLetter(CharAt(text, at)) && !kernel::IsSpace(text[at - 1])) {
    range.second_letter = text[at++];
    if (!kernel::IsBlankOrEnd(text, at)) return refuse_suffix(true);
  }

  range.length = at;
  return range.first <= range.second ? std::optional(range) : std::nullopt;
}

}  // namespace
}  // namespace matching

std::optional<matching::PremiseRange> SLGParsePremiseRange(const SLGInstance& instance,
                                                           std::string_view separators,
                                                           std::string_view text,
                                                           uint16_t* confidence,
                                                           uint32_t* match_flags) {
  const auto is_separator = [&](size_t at) {
    return at < text.size() && (separators.find(text[at]) != std::string_view::npos ||
                                instance.tables.equivalences->IsBaseCharacter(text[at]));
  };
  bool bad_suffix = false;
  auto range = matching::ReadPremiseRange(text, is_separator, &bad_suffix);
  if (range) range->step = matching::StepOf(*range, instance.Settings().rangeMatching);

  // A bad suffix comes only with an empty result, so the confidence can drop although no range is
  // returned.
  if (bad_suffix && confidence != nullptr && match_flags != nullptr &&
      SLGAddMatchFlag(instance, *match_flags, MatchFlags::kPremiseSuffix, 1) != 0) {
    *confidence = std::min(*confidence, matching::kAverageConfidence);
  }
  return range;
}
