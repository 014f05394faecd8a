// Writes a trie of the dictionary. The format stands in engine/indexes/dictionary/trie.h.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/indexes/dictionary/trie.h"

namespace lldbuild {

void CompressNumber(uint32_t number, ByteWriter& out);

struct TrieWord {
  std::string_view text;
  uint32_t data;
};

struct WrittenTrie {
  std::vector<uint8_t> bytes;
  std::vector<uint32_t> level_sizes;
  uint32_t nodes = 0;
  uint16_t largest_node = 0;
};

// The words ascend, differ, and have only characters of the alphabet.
WrittenTrie WriteTrie(std::span<const TrieWord> words, const dictionary::Alphabet& alphabet);

}  // namespace lldbuild
