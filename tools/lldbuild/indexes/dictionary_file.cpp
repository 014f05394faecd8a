#include "tools/lldbuild/indexes/dictionary_file.h"

#include <algorithm>
#include <numeric>
#include <tuple>

#include "engine/indexes/dictionary/data_record.h"

namespace lldbuild {

namespace {

using dictionary::Group;
using Occurrences = std::span<WordOccurrence>;

class DictionaryWriter {
 public:
  DictionaryWriter(const StoreTree& tree, const WordMaker& maker) : tree_(tree), maker_(maker) {}

  void Add(WordList list) {
    std::vector<TrieWord> words(list.words.size());
    for (uint32_t number = 0; number < words.size(); ++number) {
      words[number] = {list.words[number], number};
    }
    std::ranges::sort(words, {}, &TrieWord::text);

    std::vector<uint32_t> starts;
    std::vector<WordOccurrence> sorted =
        SortByWord(std::move(list.occurrences), words.size(), starts);
    for (TrieWord& word : words) {
      const Occurrences own(&sorted[starts[word.data]], starts[word.data + 1] - starts[word.data]);
      word.data = static_cast<uint32_t>(records_.Size());
      WriteRecord(own);
      longest_record_ = std::max(longest_record_, records_.Size() - word.data);
    }
    sorted = {};
    parts_.push_back({list.flags, std::move(list.elements),
                      WriteTrie(words, dictionary::Alphabet(maker_.Form().map))});
  }

  std::vector<uint8_t> Finish() const {
    // The header holds offsets that count from its own start, so it is first only measured.
    ByteWriter file;
    WriteHeader(0, file);
    const auto header_size = static_cast<uint32_t>(file.Size());
    file.Clear();
    WriteHeader(header_size, file);
    file.Bytes(maker_.QualifierTrie().bytes);
    for (const Part& part : parts_) file.Bytes(part.trie.bytes);
    file.Bytes(records_.View());
    if (file.Size() > INT32_MAX) throw InputError("a dictionary of more than 2 GiB");
    return file.Take();
  }

 private:
  struct Part {
    BKSDictFlags flags;
    std::vector<DDFElementCode> elements;
    WrittenTrie trie;
  };

  static std::vector<WordOccurrence> SortByWord(std::vector<WordOccurrence> occurrences,
                                                size_t words, std::vector<uint32_t>& starts) {
    starts.assign(words + 2, 0);
    for (const WordOccurrence& each : occurrences) ++starts[each.word + 2];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    std::vector<WordOccurrence> sorted(occurrences.size());
    for (const WordOccurrence& each : occurrences) sorted[starts[each.word + 1]++] = each;
    return sorted;
  }

  uint32_t NodesBelow(uint32_t position) const { return tree_.Node(position).end - 1 - position; }

  uint8_t DescriptorOf(Occurrences group) const {
    auto descriptor = static_cast<uint8_t>(group.front().group);
    for (const WordOccurrence& each : group) {
      if (each.member != 0) descriptor |= Group::kHasMembers;
      if (NodesBelow(each.position) != 0) descriptor |= Group::kHasLengths;
    }
    return descriptor;
  }

  void WriteRecord(Occurrences all) {
    auto key = [](const WordOccurrence& each) {
      return std::tuple(uint32_t{each.group}, each.position, uint32_t{each.member});
    };
    if (!std::ranges::is_sorted(all, {}, key)) std::ranges::sort(all, {}, key);
    auto same = [&](const auto& a, const auto& b) { return key(a) == key(b); };
    all = {all.begin(), std::unique(all.begin(), all.end(), same)};

    groups_.clear();
    for (auto first = all.begin(), end = first; first != all.end(); first = end) {
      while (end != all.end() && end->group == first->group) ++end;
      groups_.emplace_back(DescriptorOf({first, end}), Occurrences(first, end));
    }
    records_.U8(static_cast<uint8_t>(groups_.size()));
    for (const auto& [descriptor, group] : groups_) {
      records_.U8(descriptor);
      CompressNumber(static_cast<uint32_t>(group.size()), records_);
    }
    for (const auto& [descriptor, group] : groups_) WriteEntries(descriptor, group);
  }

  void WriteEntries(uint8_t descriptor, Occurrences group) {
    uint32_t position = 0, anchor = 0;
    for (const WordOccurrence& each : group) {
      CompressNumber(each.position - position, records_);
      position = each.position;
      if ((descriptor & Group::kHasMembers) != 0) CompressNumber(each.member, records_);
      if ((descriptor & Group::kHasLengths) != 0) CompressNumber(NodesBelow(position), records_);
      if (tree_.First() == 0) continue;
      uint32_t above = position;
      while (above >= tree_.First()) above = tree_.Node(above).parent;
      CompressNumber(above - anchor, records_);
      anchor = above;
    }
  }

  void WriteQualifiers(uint32_t trie_offset, ByteWriter& out) const {
    const dictionary::Dictionary& form = maker_.Form();
    if (form.qualifiers.empty()) return out.U32(0);
    const WrittenTrie& trie = maker_.QualifierTrie();
    out.U32(trie_offset);
    out.U32(static_cast<uint32_t>(trie.bytes.size()));
    out.U32(trie.nodes);
    out.U16(trie.largest_node);
    out.Bytes(form.map);
    out.U32(static_cast<uint32_t>(form.qualifiers.size()));
    for (const dictionary::Qualifier& qualifier : form.qualifiers) {
      out.Text(qualifier.text);
      out.Text(qualifier.replacement);
      out.U8(qualifier.flags);
    }
  }

  void WriteDescriptor(const Part& part, uint32_t qualifiers, uint32_t words,
                       ByteWriter& out) const {
    std::vector<uint8_t> objects;
    for (const DDFElementCode& code : part.elements) {
      if (objects.empty() || objects.back() != code.object) {
        objects.push_back(static_cast<uint8_t>(code.object));
      }
    }
    out.U32(part.flags);
    out.U8(static_cast<uint8_t>(objects.size()));
    out.Bytes(objects);
    out.U16(0);
    WriteQualifiers(qualifiers, out);
    out.Bytes(maker_.Form().map);
    out.U16(0);
    out.U32(words);
    out.U16(static_cast<uint16_t>(part.trie.level_sizes.size()));
    for (const uint32_t size : part.trie.level_sizes) out.U32(size);
    out.U16(part.trie.largest_node);
    out.U16(dictionary::kWordDataSize);
  }

  void WriteHeader(uint32_t size, ByteWriter& out) const {
    out.U32(size);
    out.U8(static_cast<uint8_t>(parts_.size()));
    auto next = static_cast<uint32_t>(size + maker_.QualifierTrie().bytes.size());
    for (const Part& part : parts_) {
      WriteDescriptor(part, size, next, out);
      next += static_cast<uint32_t>(part.trie.bytes.size());
    }
    out.U32(next);
    out.U32(0);
    out.U32(static_cast<uint32_t>(longest_record_));
    out.U16(0);
    for (size_t area = 0; area < dictionary::kDataAreas; ++area) {
      out.U32(static_cast<uint32_t>(records_.Size()));
    }
    for (const Part& part : parts_) {
      out.U32(static_cast<uint32_t>(part.elements.size()));
      for (const DDFElementCode& code : part.elements) {
        for (const uint16_t number : {code.object, code.level, code.tag}) {
          out.U8(static_cast<uint8_t>(number));
        }
      }
    }
  }

  const StoreTree& tree_;
  const WordMaker& maker_;
  std::vector<Part> parts_;
  ByteWriter records_;
  size_t longest_record_ = 0;
  std::vector<std::pair<uint8_t, Occurrences>> groups_;  // of the record being written
};

}  // namespace

std::vector<uint8_t> WriteDictionaryFile(const StoreTree& tree, const WordMaker& maker,
                                         std::vector<WordList> lists) {
  DictionaryWriter writer(tree, maker);
  for (WordList& list : lists) writer.Add(std::move(list));
  return writer.Finish();
}

}  // namespace lldbuild
