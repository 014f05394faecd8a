/*
 * Recognises a county by the word list, by a leading word or by its ending.
 */
#include "engine/settings/counties.h"

#include "kernel/text/text.h"

namespace settings {

std::string_view WithoutCounty(std::string_view name) {
  // The blank in "Co " keeps "Cork" whole; "Co." needs none, so "Co.Cork" is cut.
  for (const std::string_view word : {"County ", "Co.", "Co "}) {
    if (kernel::StartsWithNoCase(name, word)) return kernel::Trim(name.substr(word.size()));
  }
  return name;
}

bool NamesCounty(const Vocabulary& words, std::string_view text) {
  constexpr std::string_view kEnding = "shire";
  return words.Has(WordKind::kRegion, text) || WithoutCounty(text).size() < text.size() ||
         (text.size() > kEnding.size() &&
          kernel::EqualNoCase(text.substr(text.size() - kEnding.size()), kEnding));
}

}  // namespace settings
