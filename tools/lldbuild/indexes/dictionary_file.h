// Writes the files NAME.bkx and NAME.bkb. The format stands in
// engine/indexes/dictionary/index_file.h; dictionary_words.h says which words they hold.
#pragma once

#include <vector>

#include "tools/lldbuild/indexes/dictionary_words.h"

namespace lldbuild {

// The file without its settings block. Throws InputError when it cannot hold the words.
std::vector<uint8_t> WriteDictionaryFile(const StoreTree& tree, const WordMaker& maker,
                                         std::vector<WordList> lists);

}  // namespace lldbuild
