// Writes the tree of keys that the typedown index and the key finder share. The format stands in
// engine/indexes/key_tree.h.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "kernel/bytes.h"

namespace lldbuild {

struct TreeKey {
  std::string_view text;
  uint32_t value;
};

class KeyTreeWriter {
 public:
  // The keys come in ascending order; there may be none.
  KeyTreeWriter(std::span<const TreeKey> keys, bool has_values);

  // Adds a record behind the tree that is only a text, and returns its offset.
  uint32_t AddText(std::string_view text);

  uint16_t FanOut() const { return static_cast<uint16_t>(fan_out_); }
  uint16_t Levels() const { return static_cast<uint16_t>(levels_); }
  std::span<const uint8_t> Bytes() const { return bytes_.View(); }

 private:
  void WriteNode(std::span<const TreeKey> keys, size_t capacity);
  void WriteText(std::string_view text);

  bool has_values_;
  size_t fan_out_, levels_ = 1;
  ByteWriter bytes_;
};

}  // namespace lldbuild
