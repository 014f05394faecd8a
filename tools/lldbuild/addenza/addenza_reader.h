// Reads a file of extra data from end to end, to print and to verify it, with what the engine uses
// for single positions.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "engine/format/addenza/resources/resource.h"
#include "engine/format/addenza/set_files/set_file.h"

namespace lldbuild {

class AddenzaReader {
 public:
  // The bytes must outlive the reader. They may end in a settings block.
  explicit AddenzaReader(std::span<const uint8_t> file);

  const std::string& Resource() const { return file_.resource; }
  const std::string& Key() const { return file_.key; }

  // Calls visit(position, text) for each, with "MNUM=123; AREA=Rural" as text. Records of one
  // address are separated by " | ", those of the members of a range by " / ". False when the file
  // is damaged.
  using Visit = std::function<void(uint32_t position, const std::string& text)>;
  bool ForEachRecord(const Visit& visit);
  // Only for that position, on the way that searches take.
  bool FindRecord(uint32_t position, const Visit& visit);

 private:
  bool ReadBlock(uint32_t block, uint32_t position, unsigned depth, const Visit& visit);
  bool ReadItem(const addenza::SetItem& item, std::string* text);
  bool ReadMembers(const addenza::SetItem& item, std::string* text);
  bool ReadRecord(const BitWriter& record, std::string* text);
  addenza::SetContext Context() const;

  addenza::SetFile file_;
  std::unique_ptr<AddenzaLookupResource> resource_;  // none when the file is not sound
  AddenzaSetDef definition_;
  uint64_t items_left_ = 0;  // more would mean that jumps go round
};

}  // namespace lldbuild
