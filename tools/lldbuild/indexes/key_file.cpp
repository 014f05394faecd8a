#include "tools/lldbuild/indexes/key_file.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "engine/indexes/keyfinder/key_file.h"
#include "engine/indexes/keyfinder/key_finder.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/indexes/key_tree_writer.h"

namespace lldbuild {

namespace {

// Where the parts of a file with one sub-index and one element begin.
constexpr uint32_t kStrategyBlockAt = keyfinder::kFileHeaderSize + keyfinder::kSubHeaderSize;
constexpr uint32_t kRestrictionSize = 6;
constexpr uint32_t kReturnBlockAt =
    kStrategyBlockAt + keyfinder::kStrategyBlockSize + kRestrictionSize;
constexpr uint32_t kKeyTreeAt = kReturnBlockAt + 20;

uint32_t PackElement(const DDFElementCode& code) {
  return uint32_t{static_cast<uint8_t>(kObjectLetters[code.object])} << 24 |
         (code.level + 1u) << 16 | (code.tag + 1u) << 8;
}

void FillUpTo(size_t size, ByteWriter& out) {
  while (out.Size() < size) out.U8(0);
}

void WriteKeyHeaders(std::string_view name, const KeyTreeWriter& tree, ByteWriter& out) {
  out.U16(keyfinder::kFormatVersion);
  out.U16(keyfinder::kEngineVersion);
  out.U32(1);
  out.U32(keyfinder::kFileHeaderSize);
  out.U32(1);
  FillUpTo(keyfinder::kFileHeaderSize, out);

  out.Text(name.substr(0, keyfinder::kLongestIndexName));
  FillUpTo(keyfinder::kFileHeaderSize + keyfinder::kLongestIndexName + 1, out);
  out.U16(keyfinder::kFindsEveryKey);
  out.U32(kKeyTreeAt);
  out.U32(tree.Levels());
  out.U32(tree.FanOut());
  out.U32(0);
  out.U32(kStrategyBlockAt);
  out.U32(kReturnBlockAt);
  out.U32(static_cast<uint32_t>(tree.Bytes().size()));
  out.U32(static_cast<uint32_t>(kKeyTreeAt + tree.Bytes().size()));
  FillUpTo(kStrategyBlockAt, out);
}

void WriteKeyBlocks(uint32_t element, bool returns_addresses, ByteWriter& out) {
  FillUpTo(kStrategyBlockAt + 8, out);
  out.U32(keyfinder::kRestrictedToElements);
  FillUpTo(kStrategyBlockAt + keyfinder::kStrategyBlockSize - 4, out);
  out.U32(kRestrictionSize);
  out.U16(1);
  out.U32(element);

  out.U32(returns_addresses ? keyfinder::kReturnsAddress : keyfinder::kReturnsAvailability);
  FillUpTo(kKeyTreeAt - 4, out);
  out.U32(returns_addresses ? element : keyfinder::kNoElement);
}

}  // namespace

void KeyFile::ReadBlock(InputFile& input) {
  if (HasBlock()) throw InputError("a second block for these keys");
  Options options(input.BlockOptions());
  name_ = options.NeedSetName();
  const std::string result = options.Need("return");
  if (result != "address" && result != "flag") {
    throw InputError("expected return=address or return=flag");
  }
  returns_addresses_ = result == "address";
  element_ = ReadElementCode(options.Need("element"));
  options.RequireAllTaken();
  while (input.NextLine()) {
    if (returns_addresses_) throw InputError("expected these keys on the lines of their addresses");
    Add(kernel::Trim(input.Line()), 0);
  }
}

void KeyFile::Add(std::string_view key, uint32_t address, uint32_t member) {
  if (key.empty() || key.size() > indexes::kMaxKeyLength ||
      !std::ranges::all_of(key, kernel::IsDigit)) {
    throw InputError("expected a number such as 01234567890");
  }
  entries_.push_back({keys_.Add(key), address, member});
}

// Returns the value of the key to which the entries belong.
uint32_t KeyFile::WriteValue(std::span<const Entry> entries, ByteWriter& data_area) {
  using namespace keyfinder;
  const size_t count = entries.size();
  if (count == 1 && entries[0].member == datafiles::kNoMember) return entries[0].address;

  const auto value = static_cast<uint32_t>(data_area.Size() | kValueIsList);
  if (count >= kCountGoesOn) {
    data_area.U8(static_cast<uint8_t>(kListHasCount | kCountGoesOn | count % kCountGoesOn));
    data_area.U8(static_cast<uint8_t>(count >> kBitsInFirstCount));
  } else if (count > 1) {
    data_area.U8(static_cast<uint8_t>(kListHasCount | count));
  }
  for (const Entry& entry : entries) {
    const bool has_member = entry.member != datafiles::kNoMember;
    const unsigned size =
        has_member ? static_cast<unsigned>(std::bit_width(entry.member) + 7) / 8 : 0;
    data_area.U8(static_cast<uint8_t>(has_member ? kEntryHasMember | size : 0));
    data_area.U32(entry.address);
    for (unsigned i = 0; i < size; ++i) data_area.U8(static_cast<uint8_t>(entry.member >> 8 * i));
  }
  return value;
}

std::vector<uint8_t> KeyFile::Content() const {
  // Digits are ordered by their weights as by their bytes.
  std::vector<Entry> entries = entries_;
  std::ranges::sort(entries, {}, [&](const Entry& entry) {
    return std::tuple(keys_[entry.key], entry.address, entry.member);
  });
  entries.erase(std::unique(entries.begin(), entries.end()), entries.end());

  std::vector<TreeKey> keys;
  ByteWriter data_area;
  for (auto first = entries.begin(), end = first; first != entries.end(); first = end) {
    while (end != entries.end() && end->key == first->key) ++end;
    if (returns_addresses_ && end - first > ptrdiff_t{keyfinder::kLongestList}) {
      throw InputError(name_ + ": more than 16383 addresses for " + std::string(keys_[first->key]));
    }
    keys.push_back(
        {keys_[first->key], returns_addresses_ ? WriteValue({first, end}, data_area) : 0});
  }
  const KeyTreeWriter tree(keys, returns_addresses_);
  if (tree.Bytes().size() + data_area.Size() >= keyfinder::kValueIsList) {
    throw InputError(name_ + ": keys of more than 2 GiB");
  }

  ByteWriter file;
  WriteKeyHeaders(name_, tree, file);
  WriteKeyBlocks(PackElement(element_), returns_addresses_, file);
  file.Bytes(tree.Bytes());
  file.Bytes(data_area.View());
  return file.Take();
}

}  // namespace lldbuild
