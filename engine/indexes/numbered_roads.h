// Roads that are called by a number: "State Highway 12", "CR 7", "RN 7". It is no house's.
#pragma once

#include <string_view>

#include "engine/settings/records/habits.h"
#include "kernel/text/scanning.h"

namespace indexes {

// "John Sample Sr", but "5 SR" and "5 N SR" are on a road.
inline bool EndsInGeneration(const settings::Habits& habits, std::string_view text, size_t start) {
  const size_t end = kernel::SkipBackWhile(text, start, kernel::IsSpace);
  const size_t word = kernel::WordStart(text, end);
  return habits.words.Has(settings::WordKind::kGeneration, text.substr(start)) && end > 0 &&
         kernel::IsAnyLetter(text[end - 1]) &&
         !habits.words.Has(settings::WordKind::kDirection, text.substr(word, end - word));
}

// Whether a number behind the text belongs to the name: behind "5 Co Rd", but not behind "5 Mill
// Rd".
inline bool EndsInNumberedRoad(const settings::Habits& habits, std::string_view text) {
  constexpr int kMostWords = 4;  // Farm to Market Road
  text = text.substr(0, kernel::SkipBackWhile(text, text.size(), kernel::IsSpace));
  size_t start = text.size();
  for (int words = 0; words < kMostWords && start > 0; ++words) {
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    if (habits.words.Has(settings::WordKind::kNumberedRoad, text.substr(start))) {
      return !EndsInGeneration(habits, text, start);
    }
  }
  return false;
}

}  // namespace indexes
