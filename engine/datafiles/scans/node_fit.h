// Which of a scan's words, or of its texts, fit the elements of a node. Most texts of the data
// occur at many nodes ("12" in every street), so what was found out for a text is kept for the next
// node.
#pragma once

#include <functional>

#include "engine/datafiles/scans/scan_memory.h"

namespace datafiles {

class NodeFit {
 public:
  // Both give one bit for each word or text that fits.
  using TextFit = std::function<uint32_t(const DDFElementCode& code, std::string_view text)>;
  using LevelFit = std::function<uint32_t(uint16_t object, const LL2Level& level)>;

  NodeFit(ScanMemory& memory, TextFit text, LevelFit level);

  [[nodiscard]] KXStatus Find(const JoinedTree::Part& part, uint32_t own, uint32_t* bits);

 private:
  [[nodiscard]] KXStatus FindAll(const JoinedTree::Part& part, uint32_t own, uint32_t* bits);

  ScanMemory& memory_;
  TextFit text_;
  LevelFit level_;
};

}  // namespace datafiles
