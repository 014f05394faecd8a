#include "kernel/files/settings_block.h"

#include <algorithm>
#include <array>

#include "kernel/bytes.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/text/text.h"

namespace {

constexpr std::string_view kMark = "KXINIBLK";
constexpr uint32_t kVersion = 1;
constexpr size_t kSummed = kSettingsTrailerSize - 4;  // what the trailer's own sum covers

}  // namespace

KXStatus KXReadSettingsBlock(KXFileHandle file, std::string* text) {
  text->clear();
  const uint64_t size = kernel::FileSize(file);
  std::array<uint8_t, kSettingsTrailerSize> trailer;
  if (size < trailer.size()) return kDataFileDamaged;
  const uint64_t end = size - trailer.size();  // of the text
  if (KXFileReadAt(file, end, trailer.data(), trailer.size()) != 0) return kDataFileDamaged;

  ByteReader reader(trailer);
  auto mark = reader.Bytes(kMark.size());
  const bool marked = std::equal(mark.begin(), mark.end(), kMark.begin());
  const uint32_t version = reader.U32(), length = reader.U32();
  const uint64_t offset = reader.U64();
  const uint32_t text_sum = reader.U32(), trailer_sum = reader.U32();
  if (!marked || version != kVersion || trailer_sum != kernel::Crc32(trailer.data(), kSummed) ||
      length > kSettingsTextLimit || length > end || offset != end - length) {
    return kDataFileDamaged;
  }
  std::string read(length, '\0');
  if (KXFileReadAt(file, offset, read.data(), length) != 0 ||
      text_sum != kernel::Crc32(read.data(), length)) {
    return kDataFileDamaged;
  }
  *text = std::move(read);
  return 0;
}

std::string KXMakeSettingsBlock(std::string_view text, uint64_t payload_length) {
  std::string block = kernel::FileLines(text);
  if (block.size() > kSettingsTextLimit) return {};
  ByteWriter trailer;
  for (char c : kMark) trailer.U8(static_cast<uint8_t>(c));
  trailer.U32(kVersion);
  trailer.U32(static_cast<uint32_t>(block.size()));
  trailer.U64(payload_length);
  trailer.U32(kernel::Crc32(block.data(), block.size()));
  trailer.U32(kernel::Crc32(trailer.View().data(), kSummed));
  block.append(trailer.View().begin(), trailer.View().end());
  return block;
}
