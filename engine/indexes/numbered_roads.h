// Roads that are called by a number: "State Highway 12", "CR 7", "RN 7". It is no house's.
#pragma once

#include <string_view>

#include "engine/settings/records/habits.h"
#include "kernel/text/scanning.h"

namespace indexes {

// Whether a number behind the text belongs to the name: behind "5 Co Rd", but not behind "5 Mill
// Rd".
inline bool EndsInNumberedRoad(const settings::Habits& habits, std::string_view text) {
  constexpr int kMostWords = 4;  // Farm to Market Road
  text = text.substr(0, kernel::SkipBackWhile(text, text.size(), kernel::IsSpace));
  size_t start = text.size();
  for (int words = 0; words < kMostWords && start > 0; ++words) {
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    if (habits.words.Has(settings::WordKind::kNumberedRoad, text.substr(start))) return true;
  }
  return false;
}

}  // namespace indexes
