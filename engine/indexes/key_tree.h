// The tree in which the typedown index and the key finder keep their keys, read from mapped bytes
// that are not trusted. What a key's value means is its owner's business.
//
// Keys have at most 159 characters and are ordered as collation.h says, equal ones by bytes. A node
// is a run of records in descending order of their keys; numbers are little-endian:
//
//   u8    length of the record, counting this byte
//   u8    bits 0-5: characters that the key shares with that of the following record
//         bit 6: it has a child; bit 7: it is the last of the node
//   u32   value, in trees that have values
//   u32   child node, counted from the root, if there is one
//   ...   the rest of the key, up to the end of the record or a NUL
//
// A child holds the keys between its record and the next greater one, so the smallest key of all
// stands in the root. All children but the last are full, because a search estimates from fan-out
// and levels how many keys lie below a record.
//
// In a scrambled tree each character is XORed with its place and with a byte made of the record's
// lengths; see Unscramble.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

namespace indexes {

inline constexpr size_t kMaxKeyLength = 159;
inline constexpr size_t kMaxTreeLevels = 64;
inline constexpr uint8_t kSharedLengthBits = 0x3F;
inline constexpr uint8_t kRecordHasChild = 0x40;
inline constexpr uint8_t kRecordIsLast = 0x80;
// Searches pass over a key that begins so. It stands in a tree that would else have no record.
inline constexpr std::string_view kNoKey = "\x01";

struct KeyTree {
  std::span<const uint8_t> bytes = {};  // from the root on
  uint16_t fan_out = 0;                 // the most records in a node
  uint16_t levels = 0;
  bool has_values = true;
  bool is_scrambled = false;
};

struct KeyRecord {
  uint32_t value = 0, child = 0;
  bool has_child = false;
  uint8_t shared = 0, length = 0;
  const char* characters = nullptr;  // in the memory of its node

  std::string_view Text() const { return {characters, length}; }
};

// The records of one node. It keeps its memory for the next one.
class KeyNode {
 public:
  KeyNode() = default;
  KeyNode(const KeyNode&) = delete;  // its records point into it
  KeyNode& operator=(const KeyNode&) = delete;

  // These are false for damaged bytes.
  [[nodiscard]] bool Read(const KeyTree& tree, uint32_t offset) {
    return Read(tree, offset, false);
  }
  // Only as many records as the first one needs for its text.
  [[nodiscard]] bool ReadFirst(const KeyTree& tree, uint32_t offset) {
    return Read(tree, offset, true);
  }

  // In the order of the file: the greatest key first.
  std::span<const KeyRecord> Records() const { return {records_.data(), count_}; }
  size_t Size() const { return size_; }  // in bytes

 private:
  bool Read(const KeyTree& tree, uint32_t offset, bool first_only);
  bool CompleteTexts(bool are_unscrambled);

  std::vector<KeyRecord> records_;
  std::string texts_;        // of the records, one behind the other
  std::string unscrambled_;  // the characters that are their own, where the file has others
  size_t count_ = 0, size_ = 0;
};

// Finds the keys that begin with a text. For the next search it keeps its memory and the root, so a
// tree's bytes must stay for as long as it lives.
class KeyTreeSearch {
 public:
  // Gets each key in ascending order, and counts it in the total if it wants to. Anything but 0
  // ends the search and is its result.
  using Visitor = std::function<KXStatus(const KeyRecord& key, bool exact)>;

  // Where all keys of a child begin with the text, none is the text itself, and their number would
  // take the total beyond the limit, that number is added to the total in place of a visit. Damage
  // gives -1012, which is not reported.
  [[nodiscard]] KXStatus Run(const KeyTree& tree, std::string_view text, uint32_t limit,
                             uint32_t& total, const Visitor& visit);

 private:
  struct Task;
  KXStatus Walk(Task& task, uint32_t offset, size_t level);

  std::deque<KeyNode> nodes_;      // one for each level
  const uint8_t* root_ = nullptr;  // whose records the first node holds
};

}  // namespace indexes
