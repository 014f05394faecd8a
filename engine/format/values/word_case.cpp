#include "engine/format/values/word_case.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace format {
namespace {

// Cuts the next word from the text; empty when there is none.
template <typename Iterator>
std::pair<Iterator, Iterator> NextWord(Iterator& text, Iterator end) {
  const Iterator begin = std::find_if(text, end, kernel::IsAlnum);
  text = std::find_if_not(begin, end, kernel::IsAlnum);
  return {begin, text};
}

bool IsCapital(char c) { return kernel::ToLower(c) != c; }
bool IsSmall(char c) { return kernel::ToUpper(c) != c; }

}  // namespace

void ReplaceKeepingCase(std::string& text, size_t place, size_t length, std::string_view by) {
  const std::string replaced = text.substr(place, length);
  if (by.empty() && text.compare(place + length, 1, " ") == 0) ++length;
  text.replace(place, length, by);

  auto pattern = replaced.begin();
  auto [first, last] = NextWord(pattern, replaced.end());
  if (first == last) return;  // says nothing about case
  auto rest = text.begin() + static_cast<ptrdiff_t>(place);
  const auto end = rest + static_cast<ptrdiff_t>(by.size());
  while (true) {
    auto [word, word_end] = NextWord(rest, end);
    if (word == word_end) return;
    const bool capitals = std::any_of(first, last, IsCapital);
    const bool small = std::any_of(first, last, IsSmall);
    std::transform(word, word_end, word, capitals && !small ? kernel::ToUpper : kernel::ToLower);
    if (capitals) *word = kernel::ToUpper(*word);
    // Words beyond the last one replaced take its case.
    if (auto next = NextWord(pattern, replaced.end()); next.first != next.second) {
      std::tie(first, last) = next;
    }
  }
}

}  // namespace format
