#include "engine/indexes/dictionary/index_file.h"

#include <algorithm>
#include <utility>

#include "kernel/error.h"
#include "kernel/text/characters.h"

namespace dictionary {
namespace {

std::vector<size_t> StartsOf(const Trie& trie) {
  BKSTrieNode root(trie, 0);
  std::array<size_t, kMostChildren> distances;
  const size_t end = root.ReadChildren(distances);
  if (!root.Ok() || root.IsChain() || root.Children() == 0) return {};
  std::vector<size_t> starts(Alphabet::kNoCode + 1);
  root.ForEachCode([&](unsigned number, unsigned code) {
    starts[code] = end + distances[number];
    return true;
  });
  return starts;
}

class HeaderReader {
 public:
  explicit HeaderReader(std::span<const uint8_t> file) : file_(file), header_(file) {
    const uint32_t length = header_.U32();
    header_ = ByteReader(Part(0, length));
    header_.Skip(sizeof(length));
  }

  bool Read(BKSIndexFile& index) {
    KXAllocating what("BKS: cannot allocate dictionary");
    for (unsigned count = header_.U8(); count > 0 && header_.Ok(); --count) {
      ReadDictionary(index.dictionaries.emplace_back());
    }
    index.records = header_.U32();
    header_.Skip(2 * sizeof(uint32_t));
    ReadSections(index.sections);
    if (header_.Remaining() > 0) {
      for (uint32_t& end : index.area_ends) end = header_.U32();
      for (Dictionary& dictionary : index.dictionaries) ReadElements(dictionary.elements);
    }
    return header_.Ok() && index.records <= file_.size();
  }

 private:
  std::span<const uint8_t> Part(uint64_t offset, uint64_t length) {
    if (offset + length <= file_.size()) return file_.subspan(offset, length);
    header_.Fail();
    return {};
  }

  BKSCharMap ReadMap() {
    BKSCharMap map = {};
    std::ranges::copy(header_.Bytes(map.size()), map.begin());
    return map;
  }

  void ReadDictionary(Dictionary& dictionary) {
    dictionary.flags = header_.U32();
    for (const uint8_t object : header_.Bytes(header_.U8())) {
      dictionary.elements.push_back({object});
    }
    KXAllocating what("BKS: cannot allocate dictionary templates");
    for (unsigned count = header_.U16(); count > 0 && header_.Ok(); --count) {
      dictionary.templates.emplace_back(header_.Text());
    }
    if (const uint32_t offset = header_.U32(); offset != 0) ReadQualifiers(offset, dictionary);
    dictionary.map = ReadMap();
    for (unsigned count = header_.U16(); count > 0 && header_.Ok(); --count) {
      header_.Skip(sizeof(uint32_t));
      header_.Skip(header_.U32());
    }
    ReadWordTrie(dictionary);
  }

  void ReadQualifiers(uint32_t offset, Dictionary& dictionary) {
    KXAllocating what("BKS: cannot allocate qualifiers");
    dictionary.qualifier_trie.bytes = Part(offset, header_.U32());
    header_.Skip(sizeof(uint32_t) + sizeof(uint16_t));
    dictionary.qualifier_trie.alphabet = Alphabet(ReadMap());
    for (uint32_t count = header_.U32(); count > 0 && header_.Ok(); --count) {
      Qualifier& qualifier = dictionary.qualifiers.emplace_back();
      qualifier.text = header_.Text(kLongestTerm);
      qualifier.replacement = header_.Text(kLongestTerm);
      qualifier.flags = header_.U8();
      if (std::ranges::any_of(qualifier.replacement, kernel::IsSpace)) {
        qualifier.flags |= Qualifier::kSpansWords;
      }
      if ((qualifier.flags & Qualifier::kSpansWords) != 0) dictionary.qualifiers_span_words = true;
    }
  }

  void ReadWordTrie(Dictionary& dictionary) {
    KXAllocating what("BKS: cannot allocate level size info");
    const uint32_t offset = header_.U32();
    uint64_t length = 0;
    for (unsigned count = header_.U16(); count > 0 && header_.Ok(); --count) {
      length += dictionary.level_sizes.emplace_back(header_.U32());
    }
    header_.Skip(sizeof(uint16_t));
    dictionary.words = {Part(offset, length), Alphabet(dictionary.map), header_.U16()};
    if (dictionary.words.data_size < kWordDataSize) header_.Fail();
    for (Trie* trie : {&dictionary.words, &dictionary.qualifier_trie})
      trie->starts = StartsOf(*trie);
  }

  void ReadSections(std::vector<GroupSection>& sections) {
    KXAllocating what("BKS: cannot allocate data record index sections");
    for (unsigned count = header_.U16(); count > 0 && header_.Ok(); --count) {
      GroupSection& section = sections.emplace_back();
      section.key = header_.U8() & 0x3F;
      const uint16_t blocks = header_.U16();
      section.record = header_.U32();
      header_.Skip(sizeof(uint32_t));
      for (unsigned i = 0; i < blocks && header_.Ok(); ++i) {
        section.blocks.push_back({header_.U32(), header_.U32(), header_.U32()});
      }
      if (!std::ranges::is_sorted(section.blocks, {}, &GroupSection::Block::base)) header_.Fail();
    }
    std::ranges::sort(sections, {}, [](const auto& s) { return std::pair(s.record, s.key); });
  }

  void ReadElements(std::vector<FilterElement>& elements) {
    KXAllocating what("BKS : allocating OLT's for dict");
    elements.clear();
    for (uint32_t count = header_.U32(); count > 0 && header_.Ok(); --count) {
      elements.push_back({header_.U8(), header_.U8(), header_.U8()});
    }
  }

  std::span<const uint8_t> file_;
  ByteReader header_;
};

}  // namespace
}  // namespace dictionary

bool BKSIndexFile::Open(std::span<const uint8_t> file) {
  *this = {};
  bytes = file;
  return dictionary::HeaderReader(file).Read(*this);
}

const dictionary::GroupSection* BKSIndexFile::FindSection(size_t record, uint8_t key) const {
  auto key_of = [](const auto& section) { return std::pair(size_t{section.record}, section.key); };
  const auto found = std::ranges::lower_bound(sections, std::pair(record, key), {}, key_of);
  return found != sections.end() && key_of(*found) == std::pair(record, key) ? &*found : nullptr;
}
