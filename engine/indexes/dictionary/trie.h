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

#include <algorithm>
#include <array>
#include <bit>
#include <span>
#include <vector>

#include "kernel/bytes.h"

// What becomes of each character of a term: 0 drops it, white space ends a word.
using BKSCharMap = std::array<uint8_t, 256>;

template <typename Bytes>
uint32_t DecompressNumber(Bytes& bytes) {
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
inline constexpr size_t kMostChildren = 127;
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
  // By the code of their first letter, the nodes in which words go on; 0: there are none. Empty
  // where that has not been looked up. The root is the largest node, and each search begins there.
  std::vector<size_t> starts = {};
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
    // Each child takes a distance and, further on, at least a byte and the data of a word. That is
    // more than the longest distance, and for the two children that a branch has at least, more
    // than the eight bytes that ForEachCode reads at once. So neither looks for the end.
    if (!bytes_.Fits(children_, 2 + dictionary::kWordDataSize)) size_ = children_ = 0;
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

  // All those of a branch, which is quicker than one by one, until `visit` returns false. Returns
  // how many it has seen before.
  template <typename Visit>
  unsigned ForEachCode(Visit visit) const {
    constexpr unsigned kAtOnce = 8;  // which fill as many bytes as each has bits
    const unsigned bits = trie_.alphabet.code_bits, mask = (1u << bits) - 1;
    const uint8_t* next = codes_.data();
    for (unsigned first = 0, size = size_; first < size; first += kAtOnce, next += bits) {
      const unsigned end = std::min(size, first + kAtOnce);
      uint64_t window = 0;
      for (unsigned i = 0; i < sizeof(window); ++i) window = window << 8 | next[i];
      for (unsigned number = first; number < end; ++number) {
        window = std::rotl(window, static_cast<int>(bits));
        if (!visit(number, static_cast<unsigned>(window) & mask)) return number;
      }
    }
    return size_;
  }
  // The number of a character, or Size() when it is not there.
  unsigned Find(char wanted) const {
    return ForEachCode([wanted = trie_.alphabet.CodeOf(wanted)](unsigned, unsigned code) {
      return code != wanted;
    });
  }

  // One of the following three, once: how far each child lies behind the end of the node, which it
  // returns; where one child lies; or the data at the end of a chain without a child.
  size_t ReadChildren(std::span<size_t> distances) {
    size_t distance = 0;
    return ForEachDistance(
        [&](unsigned child, uint32_t from_last) { distances[child] = distance += from_last; });
  }
  size_t ReadChild(unsigned number) {
    size_t distance = 0;
    const size_t end = ForEachDistance([&](unsigned child, uint32_t from_last) {
      if (child <= number) distance += from_last;
    });
    return end + distance;
  }
  uint32_t NextData() {
    const uint32_t data = bytes_.U32();
    bytes_.Skip(trie_.data_size - dictionary::kWordDataSize);
    return data;
  }

 private:
  struct KnownBytes {
    uint8_t U8() { return *next++; }
    void Fail() { ok = false; }

    const uint8_t* next;
    bool ok = true;
  };

  template <typename Visit>
  size_t ForEachDistance(Visit visit) {
    KnownBytes bytes{trie_.bytes.data() + bytes_.Position()};
    for (unsigned child = 0, end = children_; child < end; ++child) {
      visit(child, DecompressNumber(bytes));
    }
    if (!bytes.ok) bytes_.Fail();
    return static_cast<size_t>(bytes.next - trie_.bytes.data());
  }

  const dictionary::Trie& trie_;
  ByteReader bytes_;
  std::span<const uint8_t> codes_;
  uint32_t data_ = 0;
  unsigned size_ = 0, children_ = 0;
  bool ends_word_ = false, is_chain_ = false;
};
