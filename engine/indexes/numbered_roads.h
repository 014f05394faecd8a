// Roads that are called by a number: "State Highway 12", "CR 7", "RN 7". It is no house's.
#pragma once

#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "engine/settings/records/habits.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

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
    start = kernel::WordStartBefore(text, start);
    // A letter says so only in "N7": that of "12 N, 75007 Paris" belongs to the house.
    const std::string_view words_behind = text.substr(start);
    if (words_behind.size() > 1 &&
        habits.words.Has(settings::WordKind::kNumberedRoad, words_behind)) {
      return !EndsInGeneration(habits, text, start);
    }
  }
  return false;
}

// Whether a word says whose road the text behind it is: the WI of "WI Highway 32", which is no
// County Highway.
inline bool OwnsRoad(const settings::Habits& habits, std::string_view word,
                     std::string_view behind) {
  return habits.words.Has(settings::WordKind::kNumberedRoad, kernel::TakeWord(behind)) &&
         habits.words.Has(settings::WordKind::kRegion, word);
}

// The digits that a road is called by: the 12 of "5 State Highway 12". Empty where a text names
// none.
inline std::string_view NumberOfRoad(const settings::Habits& habits, std::string_view text) {
  for (size_t at = 0; at < text.size(); ++at) {
    const size_t end = kernel::SkipWhile(text, at, kernel::IsDigit);
    if (end == at) continue;
    const std::string_view before = text.substr(0, at);
    // The data may have "Route" and "Nationale 7" as two items.
    if (EndsInNumberedRoad(habits, before.substr(before.rfind(datafiles::kNextItem) + 1)))
      return text.substr(at, end - at);
    at = end;
  }
  return {};
}

// "5 RN 7" for "5 rn7", "5 rn-7" and "5 n7", as data and settings have a road's number for a word.
// The SR2 of "Apt SR2" is no State Road.
inline std::string WithRoadNumbersApart(const settings::Habits& habits, std::string_view typed) {
  using settings::WordKind;
  std::string text(typed);
  const auto follows_unit = [&](size_t start) {
    const std::string_view before =
        kernel::LastWord(kernel::Trim(std::string_view(text).substr(0, start)));
    return habits.words.Has(WordKind::kUnit, before) || habits.words.Has(WordKind::kPlot, before);
  };
  for (size_t at = 0; at < text.size(); ++at) {
    const bool begins_number =
        kernel::IsDigit(text[at]) && !kernel::IsDigit(kernel::CharAt(text, at - 1));
    if (!begins_number) continue;
    const size_t end = at - (kernel::CharAt(text, at - 1) == '-' ? 1 : 0);
    const size_t start = kernel::SkipBackWhile(text, end, kernel::IsAnyLetter);
    const std::string_view word = std::string_view(text).substr(start, end - start);
    if (word.empty() || kernel::IsAlnum(kernel::CharAt(text, start - 1))) continue;
    const settings::WordRow* road = habits.words.Find(WordKind::kNumberedRoad, word);
    if (road == nullptr || follows_unit(start)) continue;
    const std::string in_full = (word.size() > 1 ? std::string(word) : road->Short()) + " ";
    text.replace(start, at - start, in_full);
    at = start + in_full.size();
  }
  return text;
}

}  // namespace indexes
