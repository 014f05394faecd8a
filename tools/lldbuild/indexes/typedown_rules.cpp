#include "tools/lldbuild/indexes/typedown_rules.h"

#include <algorithm>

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

}  // namespace lldbuild
