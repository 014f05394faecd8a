// The values of a layout's items while an address is placed on its lines. Each is fetched once,
// however often it is asked for to see what fits where, and has the case and the characters in
// which it is shown.
//
// The memory stays for the next address: a pick list has a thousand.
#pragma once

#include <vector>

#include "engine/format/values/element_value.h"

namespace format {

class ItemValues {
 public:
  // Another address, or another layout. The source is kept until the next one.
  void Start(const ValueSource& source);

  // Empty for items that are hidden, or not shown in pick lists. The value stays as it is until the
  // next Start, except that a street may become shorter for another line.
  const ItemValue& Get(size_t item, size_t line);

 private:
  struct Kept {
    ItemValue value;
    uint64_t start = 0;  // it is valid after this one only
    uint16_t width = 0;
  };

  bool IsHidden(const FMTLayoutItem& item) const;
  void Finish(const FMTLayoutItem& item, ItemValue& value) const;
  void ReplaceCharacters(std::string& text) const;
  void ChangeCase(const FMTLayoutItem& item, std::string& text) const;

  ValueSource source_;
  std::vector<Kept> values_;
  uint64_t start_ = 0;
};

}  // namespace format
