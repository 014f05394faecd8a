// Lists in messages: a count, and the items one after the other.
#pragma once

#include <algorithm>
#include <vector>

#include "kernel/bytes.h"
#include "kernel/element_code.h"

namespace kernel {

// With a count of 16 bits; what it cannot tell of a longer list is left out.
template <typename List, typename Write>
void WriteList(ByteWriter& out, const List& list, Write write) {
  const size_t count = std::min<size_t>(list.size(), UINT16_MAX);
  out.U16(static_cast<uint16_t>(count));
  std::for_each_n(list.begin(), count, write);
}

// Fills the list with `count` items of at least `size` bytes each, if they can be there.
template <typename Item, typename Read>
void ReadList(ByteReader& in, uint32_t count, size_t size, std::vector<Item>& list, Read read) {
  list.clear();
  if (!in.Fits(count, size)) return;
  list.reserve(count);
  while (count-- > 0 && in.Ok()) list.push_back(read());
}

inline void WriteElements(ByteWriter& out, const std::vector<DDFElementCode>& elements) {
  WriteList(out, elements, [&](const DDFElementCode& element) {
    for (const uint16_t number : {element.object, element.level, element.tag}) out.U16(number);
  });
}

inline void ReadElements(ByteReader& in, std::vector<DDFElementCode>& elements) {
  ReadList(in, in.U16(), 6, elements, [&] { return DDFElementCode{in.U16(), in.U16(), in.U16()}; });
}

}  // namespace kernel
