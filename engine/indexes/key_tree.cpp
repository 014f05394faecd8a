#include "engine/indexes/key_tree.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "engine/indexes/collation.h"
#include "kernel/bytes.h"
#include "kernel/error.h"

namespace indexes {
namespace {

constexpr size_t kRecordHead = 2;
constexpr size_t kNumberSize = 4;
// No tree has so many keys; estimates stop here, so that totals cannot overflow.
constexpr uint64_t kHighestEstimate = 0x3FFFFFFF;

// Gives the records of a scrambled node in their plain form. The scrambling of a text takes no
// account of the value before it, so in trees with values it runs on for four bytes into the next
// record, whose head is therefore scrambled too.
class Unscrambler {
 public:
  std::span<const uint8_t> Unscramble(std::span<const uint8_t> rest, bool has_values) {
    const size_t length = rest[0] ^ carried_[0];
    if (length < kRecordHead || length > rest.size()) return {};
    record_.fill(0);
    std::copy_n(rest.begin(), length, record_.begin());
    for (size_t i = 0; i < carried_.size(); ++i) record_[i] ^= carried_[i];

    const size_t head = kRecordHead + ((record_[1] & kRecordHasChild) != 0 ? kNumberSize : 0);
    const size_t text = head + (has_values ? kNumberSize : 0);
    if (length < text) return {};
    const size_t mask = (record_[1] & kSharedLengthBits) ^ (length - head) ^ head ^ length;
    for (size_t i = 0; i < length - head; ++i) record_[text + i] ^= static_cast<uint8_t>(i ^ mask);
    if (has_values) std::copy_n(&record_[length], carried_.size(), carried_.begin());
    return {record_.data(), length};
  }

 private:
  std::array<uint8_t, kNumberSize> carried_ = {};
  std::array<uint8_t, UINT8_MAX + kNumberSize> record_;
};

// The bytes are those of one record. The characters are only its own, without the shared ones.
bool DecodeRecord(std::span<const uint8_t> bytes, bool has_values, KeyRecord& record) {
  ByteReader reader(bytes);
  reader.U8();
  const uint8_t marks = reader.U8();
  record.shared = (marks & kRecordIsLast) != 0 ? 0 : marks & kSharedLengthBits;
  record.has_child = (marks & kRecordHasChild) != 0;
  record.value = has_values ? reader.U32() : 0;
  record.child = record.has_child ? reader.U32() : 0;
  if (!reader.Ok()) return false;

  const std::span<const uint8_t> rest = bytes.subspan(reader.Position());
  record.characters = reinterpret_cast<const char*>(rest.data());
  const size_t length = record.shared + strnlen(record.characters, rest.size());
  if (length > kMaxKeyLength) return false;
  record.length = static_cast<uint8_t>(length);
  return true;
}

uint64_t KeysInFullChild(const KeyTree& tree, size_t level) {
  uint64_t keys = 0;
  while (++level < tree.levels && keys < kHighestEstimate) keys = (keys + 1) * tree.fan_out;
  return keys;
}

}  // namespace

bool KeyNode::Read(const KeyTree& tree, uint32_t offset, bool first_only) {
  count_ = size_ = 0;
  unscrambled_.clear();
  if (offset > tree.bytes.size()) return false;
  Unscrambler unscrambler;
  for (bool more = true; more;) {
    const std::span<const uint8_t> rest = tree.bytes.subspan(offset + size_);
    if (rest.empty() || count_ == (first_only ? UINT16_MAX : tree.fan_out)) return false;
    if (!tree.is_scrambled && rest[0] > rest.size()) return false;
    const std::span<const uint8_t> bytes =
        tree.is_scrambled ? unscrambler.Unscramble(rest, tree.has_values) : rest.first(rest[0]);

    if (count_ == records_.size()) records_.emplace_back();
    KeyRecord& record = records_[count_++];
    if (!DecodeRecord(bytes, tree.has_values, record)) return false;
    if (tree.is_scrambled) unscrambled_.append(record.characters, record.length - record.shared);
    size_ += bytes.size();
    more = first_only ? record.shared != 0 : (bytes[1] & kRecordIsLast) == 0;
  }
  return CompleteTexts(tree.is_scrambled);
}

// From the last record, which shares nothing, to the first.
bool KeyNode::CompleteTexts(bool are_unscrambled) {
  size_t length = 0;
  for (const KeyRecord& record : Records()) length += record.length;
  if (texts_.size() < length) texts_.resize(length);

  char* text = texts_.data();
  const char* unscrambled = unscrambled_.data() + unscrambled_.size();
  std::string_view following;
  for (size_t i = count_; i-- > 0;) {
    KeyRecord& record = records_[i];
    if (record.shared > following.size()) return false;
    const size_t own_length = size_t{record.length} - record.shared;
    unscrambled -= are_unscrambled ? own_length : 0;
    following.copy(text, record.shared);
    std::copy_n(are_unscrambled ? unscrambled : record.characters, own_length,
                text + record.shared);
    record.characters = std::exchange(text, text + record.length);
    following = record.Text();
  }
  return true;
}

struct KeyTreeSearch::Task {
  const KeyTree& tree;
  std::string_view text;
  uint32_t limit;
  uint32_t& total;
  const Visitor& visit;
  // No node of a sound tree is read twice, so this ends the search in one whose nodes form a ring.
  size_t bytes_read = 0;
};

KXStatus KeyTreeSearch::Run(const KeyTree& tree, std::string_view text, uint32_t limit,
                            uint32_t& total, const Visitor& visit) {
  KXAllocating what("Failed to allocate key");
  Task task{tree, text, limit, total, visit};
  return Walk(task, 0, 0);
}

KXStatus KeyTreeSearch::Walk(Task& task, uint32_t offset, size_t level) {
  if (level == kMaxTreeLevels) return kReadFailed;
  if (level == nodes_.size()) nodes_.emplace_back();
  KeyNode& node = nodes_[level];
  const uint8_t* root = level == 0 ? task.tree.bytes.data() : nullptr;
  if (root == nullptr || root != root_) {
    if (level == 0) root_ = nullptr;
    if (!node.Read(task.tree, offset)) return kReadFailed;
    if (level == 0) root_ = root;
  }
  task.bytes_read += node.Size();
  if (task.bytes_read > task.tree.bytes.size()) return kReadFailed;

  // From the smallest key upwards. The child of the last key before the text may hold matches too.
  const auto smallest = node.Records().rbegin(), end = node.Records().rend();
  auto key = std::partition_point(smallest, end, [&](const KeyRecord& record) {
    return TIXCollateCompare(task.text, record.Text()) > 0;
  });
  if (key != smallest && key[-1].has_child) RETURN_IF_ERROR(Walk(task, key[-1].child, level + 1));

  const uint64_t estimate = KeysInFullChild(task.tree, level);
  for (bool exact = false; key != end && TIXCollateCompare(task.text, key->Text(), &exact) == 0;
       ++key) {
    if (!key->Text().starts_with(kNoKey)) RETURN_IF_ERROR(task.visit(*key, exact));
    if (!key->has_child) continue;
    const bool all_match =
        !exact && key + 1 != end && TIXCollateCompare(task.text, key[1].Text()) == 0;
    if (all_match && task.total + estimate > task.limit) {
      task.total = static_cast<uint32_t>(std::min(task.total + estimate, kHighestEstimate));
    } else {
      RETURN_IF_ERROR(Walk(task, key->child, level + 1));
    }
  }
  return 0;
}

}  // namespace indexes
