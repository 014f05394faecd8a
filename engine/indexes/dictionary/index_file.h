// The files NAME.bkx and NAME.bkb: a header, the tries of its dictionaries (trie.h), and for each
// word a record of the positions where it occurs (data_record.h). Offsets count from the start of
// the file, texts end with NUL.
//
//   header      u32 its own length, u8 count and dictionaries, u32 offset of the records, u32 0,
//               u32 length of the longest record, u16 count and sections.
//               If it goes on: 12 x u32 ends of the areas into which the records are divided, then
//               for each dictionary u32 count and {u8 object, level, tag} in place of its objects
//   dictionary  u32 flags, u8 count and objects, u16 count and templates (texts),
//               u32 offset of the qualifiers' trie, and unless that is 0: u32 its length, u32 its
//                 nodes, u16 its largest node, its character map, u32 count and qualifiers,
//               the character map of the words, u16 count and {u32, u32 length, bytes} that mean
//               nothing to a search, u32 offset of the words' trie, u16 count and u32 length of
//               each of its levels, u16 its largest node, u16 bytes of a word's data
//   qualifier   text, replacement text, u8 flags
//   section     u8 key, u16 block count, u32 offset of its record, u32 0, and for each block
//               u32 offset, u32 base position, u32 count of positions
//
// The data of a word is the offset of its record among the records, that of a qualifier its number.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "engine/indexes/dictionary/dictionary.h"
#include "engine/indexes/dictionary/trie.h"

using BKSDictFlags = uint32_t;

namespace dictionary {

// BKSDictFlags.
inline constexpr uint32_t kForKeywords = 0x1;  // takes the terms that begin with "*", and no others
inline constexpr uint32_t kRawTemplates = 0x2;
inline constexpr uint32_t kNumbersStay = 0x4;             // "Route 66" is "route66"
inline constexpr uint32_t kNumbersAfterQualifiers = 0x8;  // a number joins the qualifiers before it

inline constexpr size_t kDataAreas = 12;

// A word such as "street" that is moved to the end of a name, in one spelling for all its forms.
struct Qualifier {
  static constexpr uint8_t kOptional = 0x1;  // the name is also searched with the word in its place
  static constexpr uint8_t kOnlyFirst = 0x2;
  static constexpr uint8_t kNeverFirst = 0x4;
  static constexpr uint8_t kDropped = 0x8;
  static constexpr uint8_t kHasAlternative = 0x10;  // the next qualifier is the same word
  static constexpr uint8_t kSpansWords = 0x80;      // set by the reader

  std::string text, replacement;
  uint8_t flags = 0;
};

struct Dictionary {
  BKSDictFlags flags = 0;
  std::vector<FilterElement> elements;
  std::vector<std::string> templates;  // A a letter, N a digit, ? either
  Trie qualifier_trie;
  std::vector<Qualifier> qualifiers;
  bool qualifiers_span_words = false;  // some of them
  BKSCharMap map = {};
  Trie words;
  std::vector<uint32_t> level_sizes;
};

// The positions of one group that lie outside their record: differences from each block's base on.
struct GroupSection {
  struct Block {
    uint32_t offset, base, count;
  };
  uint32_t record = 0;
  uint8_t key = 0;  // the lowest six bits of the group's descriptor
  std::vector<Block> blocks;
};

}  // namespace dictionary

struct BKSIndexFile {
  // False for a damaged header. The bytes must outlive this.
  bool Open(std::span<const uint8_t> file);
  const dictionary::GroupSection* FindSection(size_t record, uint8_t key) const;

  std::span<const uint8_t> bytes;
  std::vector<dictionary::Dictionary> dictionaries;
  uint32_t records = 0;
  std::vector<dictionary::GroupSection> sections;  // by record and key
  std::array<uint32_t, dictionary::kDataAreas> area_ends = {};
};
