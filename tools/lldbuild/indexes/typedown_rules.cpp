#include "tools/lldbuild/indexes/typedown_rules.h"

#include <algorithm>

#include "engine/indexes/collation.h"
#include "engine/indexes/key_tree.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace lldbuild {

void TypedownRules::ReadBlock(InputFile& input) {
  Options(input.BlockOptions()).RequireNothingElse();
  while (input.NextLine()) {
    Options options(input.Line());
    const std::string elements = options.Take("omit").value_or("");
    const std::string words = options.Take("leading").value_or("");
    options.RequireAllTaken();
    if (!options.Name().empty()) throw InputError("expected omit= or leading=");
    for (std::string_view code : kernel::Split(elements, ' ')) {
      omitted.push_back(ReadElementCode(code));
    }
    for (std::string_view word : kernel::Split(words, ' ')) leading_words.emplace_back(word);
  }
}

std::string_view TypedownRules::WithoutLeadingWords(std::string_view name) const {
  for (size_t end; (end = name.find_first_of(" '\x92")) < name.size() - 1;) {
    auto is_first = [&](const std::string& word) {
      return kernel::EqualFold(word, name.substr(0, end));
    };
    if (std::ranges::none_of(leading_words, is_first)) break;
    name.remove_prefix(end + 1);
  }
  return name;
}

std::string TypedownRules::WrittenOut(std::string_view name) const {
  if (!kernel::HasAccents(name)) return {};
  const std::string written = kernel::Fold(0, language, name).substr(0, indexes::kMaxKeyLength);
  return indexes::CompareKeys(written, name) != 0 ? written : "";
}

}  // namespace lldbuild
