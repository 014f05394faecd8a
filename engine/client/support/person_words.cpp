#include "engine/client/support/person_words.h"

#include <utility>

#include "kernel/text/scanning.h"

namespace support {

std::vector<std::string> WordsOfName(std::string_view name) {
  std::vector<std::string> words;
  while (!name.empty()) {
    std::string word(kernel::TakeWord(name));
    if (!kernel::HasAlnum(word)) word.clear();
    std::erase_if(word, [](char c) { return !kernel::IsAlnum(c) && c != '-'; });
    words.push_back(std::move(word));
  }
  return words;
}

bool PersonWords::NamePerson(std::string_view name) const {
  const std::vector<std::string> words = WordsOfName(name);
  return !words.empty() && (IsGiven(words.front()) || IsGiven(words.back()));
}

std::string_view PersonWords::BehindPerson(std::string_view text) const {
  std::string_view rest = text;
  bool is_listed = false;
  std::string_view word = kernel::TakeWord(rest);
  for (; !rest.empty() && NamePerson(word); word = kernel::TakeWord(rest)) is_listed = true;
  if (!is_listed) kernel::TakeWord(rest);  // the surname; `word` was the forename
  const bool has_one_word = kernel::WordEnd(rest, 0) == rest.size();
  return is_listed || !has_one_word ? rest : std::string_view();
}

}  // namespace support
