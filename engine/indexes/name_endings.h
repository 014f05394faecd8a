// Streets and places may end alike: Ivy Junction is a street, and Essex Junction a town. So
// dictionaries know no short forms of such endings, and a typed one is written out before it is
// searched.
#pragma once

#include <string>
#include <string_view>

#include "engine/settings/records/habits.h"
#include "kernel/text/scanning.h"

namespace indexes {

// "5 Ivy Junction" for "5 ivy jct". Empty for any other text, and where the data have short forms.
inline std::string WithEndingInFull(const settings::Habits& habits, std::string_view text) {
  const size_t last = kernel::WordStart(text, text.size());
  const settings::WordRow* row =
      last > 0 ? habits.words.Find(settings::WordKind::kNameEnding, text.substr(last)) : nullptr;
  if (row == nullptr || habits.words.InData(*row).size() <= text.size() - last) return {};
  return std::string(text.substr(0, last)) + habits.words.InData(*row);
}

// "Haupt" for "Hauptstraße", where the type is the end of the name. Empty for any other text.
inline std::string_view WithoutTypeEnding(const settings::Habits& habits, std::string_view street) {
  for (size_t start = 1; start < street.size(); ++start) {
    const std::string_view ending = street.substr(start);
    if (habits.words.Has(settings::WordKind::kTypeEnding, ending)) return street.substr(0, start);
  }
  return {};
}

}  // namespace indexes
