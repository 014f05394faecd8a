// Streets are named after people, whose given names few write out: "12 rue V. Hugo", "J.J. Rousseau
// St", "av. Ch. de Gaulle".
#pragma once

#include <algorithm>
#include <string_view>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace indexes {

// Whether the word may stand for a given name, or for two: no link word, and no Saint. Most lines
// have none, and need no further search.
inline bool MayBeShortName(std::string_view word) {
  constexpr size_t kMostLetters = 2;
  constexpr std::string_view kOthers[] = {"DE", "DU", "LA", "LE", "ET",
                                          "EN", "AU", "EL", "OF", "ST"};
  return !word.empty() && word.size() <= kMostLetters &&
         std::ranges::all_of(word, kernel::IsAnyLetter) &&
         std::ranges::none_of(kOthers,
                              [&](auto other) { return kernel::EqualNoCase(word, other); });
}

}  // namespace indexes
