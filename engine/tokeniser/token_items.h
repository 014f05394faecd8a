// The elements that a token may be.
#pragma once

#include <algorithm>

#include "engine/settings/lists.h"
#include "engine/tokeniser/token_flags.h"

namespace tokeniser {

inline constexpr size_t kMostItems = 1020;

struct TokenItems {
  uint32_t mask = 0;  // a bit for each of their object types, or kUnrestricted without any items
  settings::ElementList items;

  bool Has(uint16_t object) const { return (mask & ObjectBit(object)) != 0; }
  bool IsOnly(uint16_t object) const { return mask == ObjectBit(object); }
  bool IsUnrestricted() const { return mask == kUnrestricted; }
  bool Holds(const DDFElementCode& code) const { return DDFElementInList(items, code); }

  void Clear() {
    mask = 0;
    items.clear();
  }
  // The first item ends the state of being unrestricted.
  void Add(const DDFElementCode& code) {
    if (IsUnrestricted()) mask = 0;
    if (items.size() >= kMostItems) return;
    kernel::InsertElement(items, code);
    mask |= ObjectBit(code.object);
  }
  template <typename Test>
  void RemoveIf(Test test) {
    if (std::erase_if(items, test) == 0) return;
    mask = 0;
    for (const DDFElementCode& code : items) mask |= ObjectBit(code.object);
  }
  void Remove(const DDFElementCode& code) {
    RemoveIf([&](const DDFElementCode& item) { return kernel::ElementsAgree(item, code); });
  }
};

}  // namespace tokeniser
