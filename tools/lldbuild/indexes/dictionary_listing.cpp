#include "tools/lldbuild/indexes/dictionary_listing.h"

#include <algorithm>

#include "engine/indexes/book/address_book.h"
#include "engine/indexes/dictionary/data_record.h"
#include "kernel/element_code.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

using WordVisit = std::function<bool(const std::string& word, uint32_t data)>;

bool VisitWordsBelow(const dictionary::Trie& trie, size_t offset, std::string word,
                     size_t& nodes_left, const WordVisit& visit) {
  BKSTrieNode node(trie, offset);
  if (!node.Ok() || nodes_left-- == 0 || word.size() > dictionary::kLongestTerm) return false;
  if (node.EndsWord() && !visit(word, node.Data())) return false;
  std::vector<size_t> children(node.Children());
  const size_t end = node.ReadChildren(children);
  if (node.IsChain()) {
    for (unsigned i = 0; i < node.Size(); ++i) word += static_cast<char>(node.Character(i));
    if (!children.empty()) {
      return node.Ok() && VisitWordsBelow(trie, end + children[0], word, nodes_left, visit);
    }
    const uint32_t data = node.NextData();
    return node.Ok() && visit(word, data);
  }
  for (unsigned i = 0; i < children.size(); ++i) {
    const bool ascends = i == 0 || node.Character(i - 1) < node.Character(i);
    const auto letter = static_cast<char>(node.Character(i));
    if (!node.Ok() || !ascends ||
        !VisitWordsBelow(trie, end + children[i], word + letter, nodes_left, visit)) {
      return false;
    }
  }
  return true;
}

// A file does not say whether it is that of an additional set. But its records lie without gaps in
// the order of their words, and a running value takes at least a byte.
bool HasRunningValues(const BKSIndexFile& file) {
  std::vector<uint32_t> starts;
  for (const dictionary::Dictionary& each : file.dictionaries) {
    ForEachWord(each.words, [&](const std::string&, uint32_t data) {
      starts.push_back(data);
      return starts.size() < 2;
    });
  }
  starts.push_back(file.area_ends.back());
  if (starts.size() < 2) return false;
  ByteReader bytes(file.bytes);
  bytes.Seek(size_t{file.records} + starts[0]);
  uint64_t numbers = 0;
  for (unsigned groups = bytes.U8(); groups > 0; --groups) {
    const unsigned descriptor = bytes.U8();
    const int fields = 1 + std::popcount(descriptor & ~unsigned{dictionary::Group::kKeyMask});
    numbers += uint64_t{DecompressNumber(bytes)} * static_cast<unsigned>(fields);
  }
  for (; numbers > 0 && bytes.Ok(); --numbers) DecompressNumber(bytes);
  return bytes.Position() < size_t{file.records} + starts[1];
}

}  // namespace

bool ForEachWord(const dictionary::Trie& trie, const WordVisit& visit) {
  size_t nodes_left = trie.bytes.size();
  return VisitWordsBelow(trie, 0, "", nodes_left, visit);
}

bool ListDictionary(std::span<const uint8_t> bytes, const LineSink& print) {
  BKSIndexFile file;
  if (!file.Open(bytes)) return false;
  const bool is_additional = HasRunningValues(file);
  dictionary::RecordReader records(file, is_additional);
  auto list_word = [&](std::string line, uint32_t data) {
    std::ranges::replace(line, dictionary::kSeparator, '|');
    const dictionary::Group* last = nullptr;
    auto add = [&](const dictionary::Group& group, const dictionary::Occurrence& at) {
      if (&group != last) {
        line += kernel::Format(" %c%u", kObjectLetters[group.Object()], group.Level() + 1u);
      }
      last = &group;
      line += " " + std::to_string(at.nodes.start);
      if (at.nodes.end != at.nodes.start) line += "-" + std::to_string(at.nodes.end);
      if (at.member >= 0) line += kernel::Format(" (member %d)", at.member);
      if (is_additional) line += kernel::Format(" (below %u)", at.base.start);
      return 0;
    };
    if (records.Read(data, {}, dictionary::kEverywhere, add) != 0) return false;
    print(line);
    return true;
  };
  for (size_t number = 0; const dictionary::Dictionary& each : file.dictionaries) {
    print(kernel::Format("dictionary %zu, %zu qualifiers", number++, each.qualifiers.size()));
    if (!ForEachWord(each.words, list_word)) return false;
  }
  return true;
}

bool ListAddressBook(std::span<const uint8_t> file, const LineSink& print) {
  book::Contents contents;
  std::vector<book::Entry> entries;
  if (contents.Open(file, "") != 0 || contents.Find("*", &entries) != 0) return false;
  for (std::string_view record; const book::Entry& entry : entries) {
    if (contents.Record(entry, &record) != 0) return false;
    print(entry.key + ": " + std::string(record));
  }
  return true;
}

}  // namespace lldbuild
