// Writes the bytes of a typedown index, section TIXI, whose format stands in
// engine/indexes/typedown/area.h. What stands in the index is decided by its caller.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/typedown/area.h"
#include "kernel/bytes.h"
#include "tools/lldbuild/indexes/key_tree_writer.h"

namespace lldbuild {

class TypedownArea {
 public:
  static constexpr size_t kKinds = typedown::kKinds;

  struct TableEntry {
    std::string_view text;  // empty: it stands for addresses without a street
    uint32_t position;
  };
  struct ListEntry {
    uint32_t place;  // in the table
    bool is_marked;
  };
  struct KeyPosition {
    uint32_t position;                  // with typedown::kIsTarget
    uint32_t boxes = 0, first_box = 0;  // unless boxes are listed
  };
  struct Record {
    std::array<std::vector<ListEntry>, kKinds> lists;  // by ascending place
    std::vector<KeyPosition> positions;                // ascending
  };

  using Table = std::vector<TableEntry>;  // by ascending text

  // Without lists of boxes the table of kind 2 is empty. All texts must outlive the area.
  TypedownArea(std::array<Table, kKinds> tables, bool lists_boxes)
      : tables_(std::move(tables)), lists_boxes_(lists_boxes) {
    links_.U8(0);  // no key has the link 0, which a link extension could not tell from nothing
  }

  // Keys come in ascending order. Returns the key's stage link.
  uint32_t AddKey(std::string_view text, std::span<const Record> records);
  // In an additional set, in its place among the keys: one that has this link in the base set.
  uint32_t AddMainKey(uint32_t main_link, std::span<const Record> records);

  // The section. Throws InputError when it would pass 4 GiB.
  std::vector<uint8_t> Finish(bool is_additional) const;

 private:
  uint32_t AddLink(std::span<const Record> records);
  void AddRecord(const Record& record);
  uint32_t AddList(size_t kind, std::span<const ListEntry> entries);

  std::array<Table, kKinds> tables_;
  bool lists_boxes_;
  std::vector<TreeKey> keys_;
  std::vector<typedown::LinkPair> pairs_;
  ByteWriter links_;
  std::array<ByteWriter, kKinds> lists_;
};

}  // namespace lldbuild
