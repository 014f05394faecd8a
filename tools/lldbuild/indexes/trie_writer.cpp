#include "tools/lldbuild/indexes/trie_writer.h"

#include <algorithm>

namespace lldbuild {

namespace {

// The words that begin with the same `depth` characters.
struct PlannedNode {
  uint32_t first_word, end_word;
  uint16_t depth, level;
  uint32_t first_child = 0;
  uint8_t children = 0;
  uint8_t chain = 0;  // its characters
};

class TriePlan {
 public:
  TriePlan(std::span<const TrieWord> words, const dictionary::Alphabet& alphabet)
      : words_(words), alphabet_(alphabet) {
    nodes_.push_back({0, static_cast<uint32_t>(words.size()), 0, 0});
    for (size_t number = 0; number < nodes_.size(); ++number) Divide(number);
  }

  // From the last node to the first, so that each knows how far away its children are.
  WrittenTrie Write() {
    WrittenTrie trie;
    trie.nodes = static_cast<uint32_t>(nodes_.size());
    trie.level_sizes.resize(nodes_.back().level + 1u);
    from_end_.resize(nodes_.size());
    ByteWriter bytes;
    for (size_t number = nodes_.size(); number-- > 0;) {
      bytes.Clear();
      Encode(nodes_[number], static_cast<uint32_t>(trie.bytes.size()), bytes);
      trie.bytes.insert(trie.bytes.end(), bytes.View().rbegin(), bytes.View().rend());
      from_end_[number] = static_cast<uint32_t>(trie.bytes.size());
      trie.level_sizes[nodes_[number].level] += static_cast<uint32_t>(bytes.Size());
      trie.largest_node = std::max(trie.largest_node, static_cast<uint16_t>(bytes.Size()));
    }
    std::ranges::reverse(trie.bytes);
    return trie;
  }

 private:
  bool EndsWord(const PlannedNode& node) const {
    return node.first_word < node.end_word && words_[node.first_word].text.size() == node.depth;
  }

  void Divide(size_t number) {
    PlannedNode node = nodes_[number];
    const uint32_t first = node.first_word + EndsWord(node);
    if (first == node.end_word) return;
    node.first_child = static_cast<uint32_t>(nodes_.size());
    auto add_child = [&](uint32_t from, uint32_t to, size_t characters) {
      nodes_.push_back({from, to, static_cast<uint16_t>(node.depth + characters),
                        static_cast<uint16_t>(node.level + 1)});
      ++node.children;
    };

    const std::string_view lowest = words_[first].text.substr(node.depth);
    const std::string_view highest = words_[node.end_word - 1].text.substr(node.depth);
    const auto shared =
        static_cast<size_t>(std::ranges::mismatch(lowest, highest).in1 - lowest.begin());
    node.chain = static_cast<uint8_t>(std::min(shared, dictionary::kLongestChain));
    if (shared == 0) {
      for (uint32_t from = first, to = first; from < node.end_word; from = to) {
        const char letter = words_[from].text[node.depth];
        while (to < node.end_word && words_[to].text[node.depth] == letter) ++to;
        add_child(from, to, 1);
      }
    } else if (node.chain < highest.size()) {
      add_child(first, node.end_word, node.chain);
    }
    nodes_[number] = node;
  }

  // `behind` counts the bytes of all nodes that follow this one.
  void Encode(const PlannedNode& node, uint32_t behind, ByteWriter& out) {
    const bool ends_word = EndsWord(node);
    out.U8((ends_word ? dictionary::kEndsWord : 0) | (node.chain > 0 ? 1 : node.children));
    if (ends_word) out.U32(words_[node.first_word].data);

    packed_.Clear();
    auto pack = [&](uint32_t word, size_t place) {
      packed_.Bits(alphabet_.CodeOf(words_[word].text[place]), alphabet_.code_bits);
    };
    if (node.chain > 0) {
      out.U8(static_cast<uint8_t>((node.children > 0 ? dictionary::kChainGoesOn : 0) |
                                  (node.chain - 1)));
      for (size_t i = 0; i < node.chain; ++i) pack(node.end_word - 1, node.depth + i);
    } else {
      for (size_t i = 0; i < node.children; ++i) {
        pack(nodes_[node.first_child + i].first_word, node.depth);
      }
    }
    out.Bytes(packed_.View());

    if (node.chain > 0 && node.children == 0) out.U32(words_[node.end_word - 1].data);
    for (size_t i = 0; i < node.children; ++i) {
      CompressNumber(behind - from_end_[node.first_child + i], out);
      behind = from_end_[node.first_child + i];
    }
  }

  std::span<const TrieWord> words_;
  const dictionary::Alphabet& alphabet_;
  std::vector<PlannedNode> nodes_;  // level by level
  std::vector<uint32_t> from_end_;  // of each node its own bytes and all behind them
  BitWriter packed_;
};

}  // namespace

void CompressNumber(uint32_t number, ByteWriter& out) {
  int further = 0;
  while (uint64_t{number} >> 7 * (further + 1) != 0) ++further;
  out.U8(static_cast<uint8_t>(0x80u >> further | uint64_t{number} >> 8 * further));
  while (further-- > 0) out.U8(static_cast<uint8_t>(number >> 8 * further));
}

WrittenTrie WriteTrie(std::span<const TrieWord> words, const dictionary::Alphabet& alphabet) {
  return TriePlan(words, alphabet).Write();
}

}  // namespace lldbuild
