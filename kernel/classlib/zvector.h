// Object pointers in slots; slots may be empty.
#pragma once

#include "kernel/classlib/zitems.h"

class ZVector : public ZItems<std::vector<ZObject*>> {
 public:
  using ZItems::ZItems;

  // Both destroy the item that an owning vector had in the slot, unless the same one is put back.
  // Grows to `index` + 1 slots if need be.
  [[nodiscard]] KXStatus SetAtGrow(uint32_t index, ZObject* item);
  // The end position appends.
  [[nodiscard]] KXStatus Replace(uint32_t position, ZObject* item, uint32_t* placed = nullptr);
};
