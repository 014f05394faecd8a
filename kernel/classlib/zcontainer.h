// What vector and list have in common: items in order or as inserted, unique or not, owned or not.
// Containers are not locked. Items are destroyed after they are unlinked: their destructors may
// call back.
#pragma once

#include "kernel/classlib/zobject.h"
#include "kernel/types.h"

inline constexpr uint32_t kZSorted = 1;
inline constexpr uint32_t kZUnique = 2;
inline constexpr uint32_t kZOwnsItems = 0x40;

using ZCompare = int (*)(const ZObject* a, const ZObject* b);

class ZContainer : public ZObject {
 public:
  ZContainer(const char* item_type, uint32_t flags, ZCompare compare = nullptr)
      : item_type_(item_type), flags_(flags), compare_(compare) {}
  ZContainer(const ZContainer&) = delete;
  ZContainer& operator=(const ZContainer&) = delete;

  const char* TypeName() const override { return item_type_; }
  virtual uint32_t Count() const = 0;
  // 0; 1 when an equal item is present in a unique container: the item stays the caller's; -1001.
  [[nodiscard]] virtual KXStatus Insert(ZObject* item, uint32_t* position = nullptr) = 0;
  virtual bool Find(const ZObject* item, uint32_t* position) const = 0;
  [[nodiscard]] virtual KXStatus InsertAt(uint32_t position, ZObject* item) = 0;
  // The item, no longer owned.
  virtual ZObject* Detach(uint32_t position) = 0;
  virtual void Delete(uint32_t position) = 0;
  virtual void Clear() = 0;
  virtual void SetSorted(bool on) = 0;

 protected:
  bool Has(uint32_t flag) const { return (flags_ & flag) != 0; }

  const char* item_type_;
  uint32_t flags_;
  ZCompare compare_;
};
