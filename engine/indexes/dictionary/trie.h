// A trie of the dictionary: the words of a dictionary, or its qualifiers. Its nodes lie level by
// level from the root, so that a child always comes behind its parent.
//
//   node    u8: bit 7 a word ends here, bits 0-6 k; with bit 7 the word's data, W bytes
//           k = 0   nothing more
//           k = 1   a chain: u8 (bit 7 a child follows, bits 0-6 characters less one), the
//                   characters, then the child's distance or the data of the word that ends there
//           k > 1   a branch: k characters, then the distances of k children
//
// Characters are codes, packed from the highest bit of a byte down; the last byte is filled up.
// Code n is the n-th character that the trie's character map leaves as it is, and codes have as
// many bits as the highest one needs. The first distance counts from the end of the node, each
// further one from the child before. Only the first four bytes of a word's data have a meaning.
//
// Distances, and the numbers of data records, are big-endian. The zeros in front of the first 1
// count their further bytes: 1xxxxxxx, 01xxxxxx and one byte, up to 00001xxx and four.
#pragma once

#include <array>
#include <bit>
#include <span>

#include "kernel/bytes.h"

// What becomes of each character of a term: 0 drops it, white space ends a word.
using BKSCharMap = std::array<uint8_t, 256>;

inline uint32_t DecompressNumber(ByteReader& bytes) {
  const uint8_t first = bytes.U8();
  if (first >= 0x80) return first & 0x7Fu;
  int further = std::countl_zero(first);
  if (further > 4) {
    bytes.Fail();
    return 0;
  }
  uint32_t value = first & 0x7Fu >> further;
  for (; further > 0; --further) value = value << 8 | bytes.U8();
  return value;
}

namespace dictionary {

// Parts a name from its qualifiers: High Street is the word "high", this byte, and "street".
inline constexpr char kSeparator = 1;

inline constexpr uint8_t kEndsWord = 0x80;
inline constexpr uint8_t kChainGoesOn = 0x80;
inline constexpr size_t kLongestChain = 128;
inline constexpr uint16_t kWordDataSize = 4;

// The characters that a trie can hold.
struct Alphabet {
  static constexpr uint16_t kNoCode = 256;

  Alphabet() { codes.fill(kNoCode); }
  explicit Alphabet(const BKSCharMap& map) : Alphabet() {
    for (unsigned c = 0; c < map.size(); ++c) {
      if (map[c] != c) continue;
      codes[c] = static_cast<uint16_t>(size);
      characters[size++] = static_cast<uint8_t>(c);
    }
    code_bits = size > 1 ? static_cast<unsigned>(std::bit_width(size - 1)) : 0;
  }
  uint16_t CodeOf(char c) const { return codes[static_cast<uint8_t>(c)]; }

  std::array<uint8_t, 256> characters = {};  // by code
  std::array<uint16_t, 256> codes;           // by character
  unsigned size = 0, code_bits = 0;
};

struct Trie {
  std::span<const uint8_t> bytes;  // from its root on
  Alphabet alphabet;
  uint16_t data_size = kWordDataSize;
};

}  // namespace dictionary

// One node, read as far as it is asked about. Ok() says whether all of that was there.
class BKSTrieNode {
 public:
  BKSTrieNode(const dictionary::Trie& trie, size_t offset) : trie_(trie), bytes_(trie.bytes) {
    bytes_.Seek(offset);
    const uint8_t first = bytes_.U8();
    ends_word_ = (first & dictionary::kEndsWord) != 0;
    if (ends_word_) data_ = NextData();
    size_ = children_ = first & 0x7Fu;
    is_chain_ = size_ == 1;
    if (is_chain_) {
      const uint8_t chain = bytes_.U8();
      size_ = (chain & 0x7Fu) + 1;
      children_ = (chain & dictionary::kChainGoesOn) != 0 ? 1 : 0;
    }
    codes_ = bytes_.Bytes((size_ * trie.alphabet.code_bits + 7) / 8);
    if (!bytes_.Ok()) size_ = children_ = 0;
  }

  bool Ok() const { return bytes_.Ok(); }
  bool EndsWord() const { return ends_word_; }
  uint32_t Data() const { return data_; }
  bool IsChain() const { return is_chain_; }
  unsigned Children() const { return children_; }

  // The characters of the chain, or that of each child.
  unsigned Size() const { return size_; }
  uint8_t Character(unsigned number) const { return trie_.alphabet.characters[Code(number)]; }
  unsigned Code(unsigned number) const {
    const unsigned bits = trie_.alphabet.code_bits;
    if (bits == 0) return 0;
    const unsigned bit = number * bits, byte = bit / 8;
    const unsigned window = codes_[byte] * 256u + (byte + 1 < codes_.size() ? codes_[byte + 1] : 0);
    return window >> (16 - bits - bit % 8) & ((1u << bits) - 1);
  }

  // All of them, which is quicker than one by one, until `visit` returns false. Returns how many it
  // has seen before.
  template <typename Visit>
  unsigned ForEachCode(Visit visit) const {
    const unsigned bits = trie_.alphabet.code_bits, mask = (1u << bits) - 1;
    const uint8_t *next = codes_.data(), *end = next + codes_.size();
    uint64_t window = 0;  // its lowest bits are still to be read
    unsigned unread = 0, number = 0;
    for (; number < size_; ++number) {
      if (unread < bits && end - next >= 4) {
        window = window << 32 | (uint32_t{next[0]} << 24 | uint32_t{next[1]} << 16 |
                                 uint32_t{next[2]} << 8 | next[3]);
        next += 4;
        unread += 32;
      } else if (unread < bits) {
        window = window << 8 | *next++;
        unread += 8;
      }
      unread -= bits;
      if (!visit(number, static_cast<unsigned>(window >> unread) & mask)) break;
    }
    return number;
  }
  // The number of a character, or Size() when it is not there.
  unsigned Find(char wanted) const {
    return ForEachCode([wanted = trie_.alphabet.CodeOf(wanted)](unsigned, unsigned code) {
      return code != wanted;
    });
  }

  // One of the following three, once: the offset of each child, or of one, or the data at the end
  // of a chain without a child.
  void ReadChildren(std::span<size_t> offsets) {
    ByteReader bytes = bytes_;  // one of its own stays in the registers
    size_t distance = 0;
    for (unsigned i = 0; i < children_; ++i) offsets[i] = distance += DecompressNumber(bytes);
    for (unsigned i = 0; i < children_; ++i) offsets[i] += bytes.Position();
    bytes_ = bytes;
  }
  size_t ReadChild(unsigned number) {
    ByteReader bytes = bytes_;
    size_t distance = 0;
    for (unsigned i = 0; i < children_; ++i) {
      const uint32_t from_last = DecompressNumber(bytes);
      if (i <= number) distance += from_last;
    }
    bytes_ = bytes;
    return distance + bytes.Position();
  }
  uint32_t NextData() {
    const uint32_t data = bytes_.U32();
    bytes_.Skip(trie_.data_size - dictionary::kWordDataSize);
    return data;
  }

 private:
  const dictionary::Trie& trie_;
  ByteReader bytes_;
  std::span<const uint8_t> codes_;
  uint32_t data_ = 0;
  unsigned size_ = 0, children_ = 0;
  bool ends_word_ = false, is_chain_ = false;
};
