// The keys of one key-finder set, telephone or meter numbers, and the file NAME.kfx made of them.
// The format stands in engine/indexes/keyfinder/key_file.h.
//
//   @keys GBRTEL return=address element=T11   addresses have their keys on their own lines:
//                                             "+GBRTEL=01234567890"
//   @keys GBRTPS return=flag element=T11      keys that are only listed, one a line
//   01234567890
//
// The file holds positions of the base data only. A key on a line of an additional set leads to the
// base address there, and the engine adds the residents when it is asked to.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/text_table.h"

namespace lldbuild {

class KeyFile {
 public:
  // Reads the block at which the input stands.
  void ReadBlock(InputFile& input);
  bool HasBlock() const { return !name_.empty(); }
  const std::string& Name() const { return name_; }

  // The address is a position, or any number that GivePositions turns into one.
  void Add(std::string_view key, uint32_t address, uint32_t member = datafiles::kNoMember);
  template <typename PositionOf>
  void GivePositions(PositionOf position_of) {
    if (!returns_addresses_) return;
    for (Entry& entry : entries_) entry.address = position_of(entry.address);
  }

  // The file without its settings block. Throws InputError when it cannot hold the keys.
  std::vector<uint8_t> Content() const;

 private:
  struct Entry {
    uint32_t key, address, member;
    friend bool operator==(const Entry&, const Entry&) = default;
  };
  static uint32_t WriteValue(std::span<const Entry> entries, ByteWriter& data_area);

  std::string name_;
  bool returns_addresses_ = false;
  DDFElementCode element_;
  TextTable keys_;
  std::vector<Entry> entries_;
};

}  // namespace lldbuild
