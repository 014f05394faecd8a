#include "tools/lldbuild/indexes/key_tree_writer.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/indexes/key_tree.h"

namespace lldbuild {

namespace {

constexpr size_t kSmallTree = 1000;  // keys that one node may hold
constexpr size_t kFanOut = 64;

size_t SharedLength(std::string_view a, std::string_view b) {
  size_t length = 0, limit = std::min({a.size(), b.size(), size_t{indexes::kSharedLengthBits}});
  while (length < limit && a[length] == b[length]) ++length;
  return length;
}

}  // namespace

KeyTreeWriter::KeyTreeWriter(std::span<const TreeKey> keys, bool has_values)
    : has_values_(has_values), fan_out_(std::max<size_t>(keys.size(), 1)) {
  size_t capacity = kFanOut;  // of a tree of so many levels
  if (keys.size() > kSmallTree) {
    fan_out_ = kFanOut;
    for (; capacity < keys.size(); ++levels_) capacity = kFanOut + kFanOut * capacity;
  }
  const TreeKey none = {indexes::kNoKey, 0};
  WriteNode(keys.empty() ? std::span(&none, 1) : keys, capacity);
}

uint32_t KeyTreeWriter::AddText(std::string_view text) {
  auto place = static_cast<uint32_t>(bytes_.Size());
  bytes_.U8(static_cast<uint8_t>(text.size() + 2));
  bytes_.U8(indexes::kRecordIsLast);
  WriteText(text);
  return place;
}

void KeyTreeWriter::WriteText(std::string_view text) {
  for (char c : text) bytes_.U8(static_cast<uint8_t>(c));
}

// Behind the key of each record come those of its child.
void KeyTreeWriter::WriteNode(std::span<const TreeKey> keys, size_t capacity) {
  const size_t in_child = capacity / kFanOut - 1, group = in_child + 1;
  std::vector<std::pair<std::span<const TreeKey>, size_t>> children;  // and their offsets' places
  for (size_t i = (keys.size() + group - 1) / group; i-- > 0;) {
    const TreeKey& key = keys[i * group];
    std::span<const TreeKey> child = keys.subspan(i * group + 1);
    child = child.first(std::min(child.size(), in_child));
    const size_t shared = i == 0 ? 0 : SharedLength(key.text, keys[(i - 1) * group].text);
    const size_t head = 2 + (has_values_ ? 4 : 0) + (child.empty() ? 0 : 4);
    bytes_.U8(static_cast<uint8_t>(head + key.text.size() - shared));
    bytes_.U8(static_cast<uint8_t>(shared | (child.empty() ? 0 : indexes::kRecordHasChild) |
                                   (i == 0 ? indexes::kRecordIsLast : 0)));
    if (has_values_) bytes_.U32(key.value);
    if (!child.empty()) {
      children.emplace_back(child, bytes_.Size());
      bytes_.U32(0);
    }
    WriteText(key.text.substr(shared));
  }
  for (const auto& [child, place] : children) {
    bytes_.PatchU32(place, static_cast<uint32_t>(bytes_.Size()));
    WriteNode(child, in_child);
  }
}

}  // namespace lldbuild
