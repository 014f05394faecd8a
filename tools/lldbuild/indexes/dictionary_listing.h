// Reads a dictionary or an address book from end to end with the engine's own accessors, to print
// and to verify it. The functions are false when something is damaged.
#pragma once

#include <string_view>

#include "engine/indexes/dictionary/trie.h"
#include "tools/lldbuild/indexes/key_listing.h"

namespace lldbuild {

// Calls visit(word, data) for the words of a trie, which must ascend; false from it ends the walk.
bool ForEachWord(const dictionary::Trie& trie,
                 const std::function<bool(const std::string& word, uint32_t data)>& visit);

// For each dictionary a heading, and a line for each word with its groups:
//
//   high|street S1 52-67 109-112
//   unitc P2 100 (member 2)
//   sample N1 131-132 (below 55)
bool ListDictionary(std::span<const uint8_t> file, const LineSink& print);

// A line for each record, behind its key.
bool ListAddressBook(std::span<const uint8_t> file, const LineSink& print);

}  // namespace lldbuild
