// The names by which people know an element, which all indexes are made of.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "kernel/text/text.h"

namespace lldbuild {

// Calls visit(name) for each name in the text of an element, as people read it.
template <typename Visit>
void ForEachName(std::string_view text, Visit visit, size_t longest = SIZE_MAX) {
  for (bool more = true; more;) {
    std::string_view name = datafiles::FirstName(text);
    std::string shown;
    for (std::string_view item : kernel::Split(name, datafiles::kNextItem)) {
      if (!item.empty()) (shown += shown.empty() ? "" : " ") += item;
    }
    shown.resize(std::min(shown.size(), longest));
    if (!shown.empty()) visit(shown);
    more = name.size() < text.size();
    text.remove_prefix(std::min(name.size() + 1, text.size()));
  }
}

}  // namespace lldbuild
