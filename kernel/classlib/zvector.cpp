#include "kernel/classlib/zvector.h"

#include <new>
#include <utility>

#include "kernel/error.h"

KXStatus ZVector::SetAtGrow(uint32_t index, ZObject* item) {
  try {
    if (index >= items_.size()) items_.resize(size_t{index} + 1);
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  ZObject* previous = std::exchange(items_[index], item);
  if (previous != item) DestroyOwned(previous);
  return 0;
}

KXStatus ZVector::Replace(uint32_t position, ZObject* item, uint32_t* placed) {
  if (position > Count()) return kNoSuchItem;
  if (placed != nullptr) *placed = position;
  return SetAtGrow(position, item);
}
