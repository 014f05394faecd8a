// Walks over the levels and texts of a record, and over the names in a text. A walk that looks for
// something stops where its test holds.
#pragma once

#include <algorithm>
#include <string_view>

#include "engine/datafiles/records/element_data.h"

namespace datafiles {

// Calls visit(object, level).
template <typename Data, typename Visit>
void ForEachLevel(Data& data, Visit visit) {
  for (auto& object : data.objects) {
    for (auto& level : object.levels) visit(object.type, level);
  }
}

// Calls visit(element, tag).
template <typename Data, typename Visit>
void ForEachTag(Data& data, Visit visit) {
  ForEachLevel(data, [&](uint16_t object, auto& level) {
    for (auto& tag : level.tags) visit(DDFElementCode{object, level.number, tag.number}, tag);
  });
}

// The level deepest in the address tree among those for which test(object, level) holds, or null.
template <typename Test>
const LL2Level* DeepestLevel(const LL2Data& data, Test test) {
  const LL2Level* deepest = nullptr;
  ForEachLevel(data, [&](uint16_t object, const LL2Level& level) {
    if (!test(object, level)) return;
    if (deepest == nullptr || level.dwPos > deepest->dwPos) deepest = &level;
  });
  return deepest;
}

// Whether test(element, text) holds for one of the texts.
template <typename Test>
bool AnyText(const LL2Data& data, Test test) {
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        const DDFElementCode element = {object.type, level.number, tag.number};
        if (test(element, std::string_view(tag.sTagData))) return true;
      }
    }
  }
  return false;
}
template <typename Visit>
void ForEachText(const LL2Data& data, Visit visit) {
  AnyText(data, [&](const DDFElementCode& element, std::string_view text) {
    visit(element, text);
    return false;
  });
}

inline bool HasText(const LL2Level& level) {
  return std::ranges::any_of(level.tags, [](const LL2Tag& tag) { return !tag.sTagData.empty(); });
}

// Whether test(name) holds for one of the names in a text. The first is the official one, which may
// be empty.
template <typename Test>
bool AnyName(std::string_view text, Test test) {
  for (;;) {
    const std::string_view name = FirstName(text);
    if (test(name)) return true;
    if (name.size() == text.size()) return false;
    text.remove_prefix(name.size() + 1);
  }
}

}  // namespace datafiles
