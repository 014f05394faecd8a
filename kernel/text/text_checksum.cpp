// The CRC-32 of text.h, which guards files and frames.
#include <array>

#include "kernel/text/text.h"

namespace {

// Table k gives the check sum of a byte followed by k zero bytes, so that eight bytes go at once.
constexpr auto kCrcTables = [] {
  std::array<std::array<uint32_t, 256>, 8> tables{};
  for (uint32_t byte = 0; byte < 256; ++byte) {
    uint32_t sum = byte;
    for (int bit = 0; bit < 8; ++bit) sum = sum >> 1 ^ (sum & 1 ? 0xEDB88320 : 0);
    tables[0][byte] = sum;
  }
  for (size_t k = 1; k < 8; ++k) {
    for (size_t byte = 0; byte < 256; ++byte) {
      uint32_t sum = tables[k - 1][byte];
      tables[k][byte] = sum >> 8 ^ tables[0][sum & 0xFF];
    }
  }
  return tables;
}();

}  // namespace

uint32_t KXCrc32Update(uint32_t start, const void* bytes, size_t length) {
  const auto* next = static_cast<const uint8_t*>(bytes);
  uint32_t sum = start;
  for (; length >= 8; length -= 8, next += 8) {
    uint32_t folded = 0;
    for (size_t i = 0; i < 4; ++i) {
      folded ^=
          kCrcTables[7 - i][(sum >> (8 * i) & 0xFF) ^ next[i]] ^ kCrcTables[3 - i][next[4 + i]];
    }
    sum = folded;
  }
  for (; length > 0; --length) sum = sum >> 8 ^ kCrcTables[0][(sum & 0xFF) ^ *next++];
  return sum;
}

uint32_t kernel::Crc32(const void* bytes, size_t length) {
  return ~KXCrc32Update(0xFFFFFFFF, bytes, length);
}
