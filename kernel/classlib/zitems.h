// What ZVector and ZList do alike. A null item stands before all others and is never destroyed.
#pragma once

#include <list>
#include <vector>

#include "kernel/classlib/zcontainer.h"

template <typename Items>
class ZItems : public ZContainer {
 public:
  using ZContainer::ZContainer;
  ~ZItems() override { ZItems::Clear(); }

  uint32_t Count() const override { return static_cast<uint32_t>(items_.size()); }
  ZObject* At(uint32_t position) const;  // null beyond the end
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  [[nodiscard]] KXStatus Insert(ZObject* item, uint32_t* position = nullptr) override;
  // Without a compare function an item is only equal to itself.
  bool Find(const ZObject* item, uint32_t* position) const override;
  // Only while the container is not sorted.
  [[nodiscard]] KXStatus InsertAt(uint32_t position, ZObject* item) override;
  ZObject* Detach(uint32_t position) override;
  void Delete(uint32_t position) override;
  void Clear() override;
  void SetSorted(bool on) override;

 protected:
  bool Sorted() const { return Has(kZSorted) && compare_ != nullptr; }
  bool Before(const ZObject* a, const ZObject* b) const;
  void DestroyOwned(ZObject* item) const;

  Items items_;
};

extern template class ZItems<std::vector<ZObject*>>;
extern template class ZItems<std::list<ZObject*>>;
