// Reads a typedown index from end to end, to print and to verify it. The engine searches it with a
// reader of its own. The format stands in typedown_area.h.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/bytes.h"

namespace lldbuild {

class TypedownReader {
 public:
  // The bytes of section TIXI; they must outlive the reader.
  explicit TypedownReader(std::span<const uint8_t> area);

  struct Key {
    std::string text;
    uint32_t link;
  };
  // All keys in ascending order; in an additional set then, without their texts, those that the
  // base set has too. False when the key tree or the link extension is damaged.
  bool ReadKeys(std::vector<Key>* keys) const;
  // What a key's link leads to, "at 5* 9 | High Street 4 | Sample Bakery 11 | PO Box 7 12": first
  // the positions of the key, with a star where addresses lie directly below; then streets,
  // organisations and boxes with theirs, with a star when they lie above. A further record follows
  // " & ". False when it is damaged.
  bool Describe(uint32_t link, std::string* text) const;
  // In an additional set: its own link for that of an equal key of the base set; 0 when none.
  uint32_t FindLink(uint32_t main_link) const;

 private:
  static constexpr size_t kKinds = 3;

  ByteReader At(uint64_t offset) const;
  bool ReadNode(uint32_t offset, size_t levels, bool is_last, std::vector<Key>* keys) const;
  struct Links {
    uint32_t own = 0, main = 0;
  };
  bool ReadMainKeys(uint32_t offset, unsigned depth, Links& last, std::vector<Key>* keys) const;
  bool ReadPlaces(ByteReader& reader, uint32_t size, std::vector<uint32_t>* places) const;
  bool DescribeList(size_t kind, uint32_t offset, std::string* text) const;
  bool DescribeRecord(ByteReader& reader, std::string* text) const;

  std::span<const uint8_t> area_;
  uint32_t root_ = 0, links_ = 0, tables_ = 0, extension_ = 0;
  std::array<uint32_t, kKinds> lists_{}, table_sizes_{};
  size_t fan_out_ = 0, levels_ = 0;
};

}  // namespace lldbuild
