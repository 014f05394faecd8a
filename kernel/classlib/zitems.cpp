#include "kernel/classlib/zitems.h"

#include <algorithm>
#include <memory>
#include <new>
#include <utility>

#include "kernel/error.h"

template <typename Items>
bool ZItems<Items>::Before(const ZObject* a, const ZObject* b) const {
  if (a == nullptr || b == nullptr) return a == nullptr && b != nullptr;
  return compare_(a, b) < 0;
}

template <typename Items>
void ZItems<Items>::DestroyOwned(ZObject* item) const {
  if (Has(kZOwnsItems)) std::unique_ptr<ZObject>(item).reset();
}

template <typename Items>
ZObject* ZItems<Items>::At(uint32_t position) const {
  return position < Count() ? *std::next(items_.begin(), position) : nullptr;
}

template <typename Items>
bool ZItems<Items>::Find(const ZObject* item, uint32_t* position) const {
  auto place = items_.begin();
  if (Sorted()) {
    place = std::lower_bound(place, items_.end(), item,
                             [this](const ZObject* a, const ZObject* b) { return Before(a, b); });
    if (place != items_.end() && Before(item, *place)) place = items_.end();
  } else {
    place = std::find_if(place, items_.end(), [&](const ZObject* present) {
      return present == item || (compare_ != nullptr && present != nullptr && item != nullptr &&
                                 compare_(present, item) == 0);
    });
  }
  if (place == items_.end()) return false;
  if (position != nullptr) *position = static_cast<uint32_t>(std::distance(items_.begin(), place));
  return true;
}

template <typename Items>
KXStatus ZItems<Items>::Insert(ZObject* item, uint32_t* position) {
  if (Has(kZUnique) && Find(item, position)) return 1;
  auto place = items_.end();
  if (Sorted()) {
    place = std::upper_bound(items_.begin(), place, item,
                             [this](const ZObject* a, const ZObject* b) { return Before(a, b); });
  }
  if (position != nullptr) *position = static_cast<uint32_t>(std::distance(items_.begin(), place));
  try {
    items_.insert(place, item);
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

template <typename Items>
KXStatus ZItems<Items>::InsertAt(uint32_t position, ZObject* item) {
  if (Sorted()) return kNotPossible;
  if (position > Count()) return kNoSuchItem;
  try {
    items_.insert(std::next(items_.begin(), position), item);
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
  return 0;
}

template <typename Items>
ZObject* ZItems<Items>::Detach(uint32_t position) {
  if (position >= Count()) return nullptr;
  auto place = std::next(items_.begin(), position);
  ZObject* item = *place;
  items_.erase(place);
  return item;
}

template <typename Items>
void ZItems<Items>::Delete(uint32_t position) {
  DestroyOwned(Detach(position));
}

template <typename Items>
void ZItems<Items>::Clear() {
  for (ZObject* item : std::exchange(items_, {})) DestroyOwned(item);
}

template <typename Items>
void ZItems<Items>::SetSorted(bool on) {
  flags_ = on ? flags_ | kZSorted : flags_ & ~kZSorted;
  if (!Sorted()) return;
  std::vector<ZObject*> sorted(items_.begin(), items_.end());
  std::stable_sort(sorted.begin(), sorted.end(),
                   [this](const ZObject* a, const ZObject* b) { return Before(a, b); });
  std::copy(sorted.begin(), sorted.end(), items_.begin());
}

template class ZItems<std::vector<ZObject*>>;
template class ZItems<std::list<ZObject*>>;
