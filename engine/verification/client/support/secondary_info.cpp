/*
 * Finds out which flat or level word a text begins with. A spelling in `complete` leads by its
 * number to a meaning in `full`, and the first two letters of that meaning become the type and the
 * number style. Sorting and looking up both rest on the order of first words, so Sort must run
 * after `complete` is filled and before a lookup.
 */
#include "engine/verification/client/support/secondary_info.h"

#include <algorithm>

#include "engine/verification/client/support/numbers.h"
#include "kernel/text/text.h"

using support::SecondaryInfoLists;

namespace {

std::string_view Spelling(std::string_view entry) {
  return entry.substr(std::min(entry.size(), SecondaryInfoLists::kNumberWidth));
}

std::string_view UpToBlank(std::string_view text) {
  return text.substr(0, SLHSkipToSpace(text, 0));
}

std::optional<support::SecondaryWord> MeaningOf(const SecondaryInfoLists& lists,
                                                std::string_view entry) {
  // The number is an index into `full`. With four meanings, "9  Lost" points past the end and
  // means nothing.
  const auto number = SLHParseLeadingNumber(entry.substr(0, SecondaryInfoLists::kNumberWidth));
  if (!number || number->value >= lists.full.size()) return std::nullopt;

  // The letters stand in the order of the values.
  const std::string& meaning = lists.full[number->value];
  // The place of the letter is the value of the enum: "LO" gives 1 and 2, so kLevel and kOptional.
  const size_t type = std::string_view("FL").find(support::CharAt(meaning, 0));
  const size_t style = std::string_view("NSO").find(support::CharAt(meaning, 1));
  if (type == std::string_view::npos || style == std::string_view::npos) return std::nullopt;
  return support::SecondaryWord{Spelling(entry).size(), static_cast<uint16_t>(number->value),
                                static_cast<support::SecondaryType>(type),
                                static_cast<support::NumberStyle>(style)};
}

}  // namespace

void SecondaryInfoLists::Sort() {
  // Entries with the same first word compare equal and, as the sort is stable, keep their given
  // order.
  std::ranges::stable_sort(complete, [](const std::string& a, const std::string& b) {
    return SLHCompareSecondaryWords(a, b) < 0;
  });
}

std::string_view SecondaryInfoLists::Name(size_t entry) const {
  if (entry >= full.size() || full[entry].size() < kLetters) return {};
  return std::string_view(full[entry]).substr(kLetters);
}

int SLHCompareSecondaryWords(std::string_view a, std::string_view b) {
  return kernel::CompareNoCase(UpToBlank(Spelling(a)), UpToBlank(Spelling(b)));
}

std::optional<support::SecondaryWord> SLHLookupSecondaryInfo(const SecondaryInfoLists& lists,
                                                             std::string_view text) {
  const std::string_view word = UpToBlank(text);
  auto order = [&](std::string_view entry) {
    return kernel::CompareNoCase(UpToBlank(Spelling(entry)), word);
  };
  auto entry = std::ranges::partition_point(
      lists.complete, [&](const std::string& each) { return order(each) < 0; });

  std::optional<support::SecondaryWord> longest;
  // Entries that share the text's first word stand together, and each has to be tried: "Ground
  // Floor 5" fits both "Ground" and "Ground Floor", and the second wins with an end of 12. Among
  // equal lengths the earlier entry stays.
  for (; !word.empty() && entry != lists.complete.end() && order(*entry) == 0; ++entry) {
    if (!kernel::StartsWithNoCase(text, Spelling(*entry))) continue;
    const auto meaning = MeaningOf(lists, *entry);
    if (meaning && (!longest || meaning->end > longest->end)) longest = meaning;
  }
  return longest;
}
