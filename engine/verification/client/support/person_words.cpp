/*
 * Decides whether words look like a person's name and where such a name ends. Names are cut into
 * cleaned words, which are then tested against the lists and the vocabulary.
 */
#include "engine/verification/client/support/person_words.h"

#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"

namespace support {

using settings::WordKind;

std::vector<std::string> WordsOfName(std::string_view name) {
  std::vector<std::string> words;
  while (!name.empty()) {
    std::string word(kernel::TakeWord(name));
    // The emptied word keeps its place in the list, and IsGiven accepts it because of its length.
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

bool PersonWords::AreOneName(std::string_view part, std::string_view next) const {
  const std::vector<std::string> words = WordsOfName(part), others = WordsOfName(next);
  const auto is_given = [&](const std::string& word) { return IsGiven(word); };
  // all_of holds for an empty list, so a part without words goes with any neighbour.
  return (words.size() == 1 && others.size() == 1) || std::ranges::all_of(words, is_given) ||
         std::ranges::all_of(others, is_given);
}

std::string_view PersonWords::BehindPerson(std::string_view text) const {
  std::string_view rest = text;
  // Without the "van" and "&" of "Hugo van Sample & Kim Other".
  const auto take_name = [&] {
    std::string_view word = kernel::TakeWord(rest);
    while (!rest.empty() && (!kernel::HasAlnum(word) || words_.Has(WordKind::kAnd, word) ||
                             words_.Has(WordKind::kParticle, word)))
      word = kernel::TakeWord(rest);
    return word;
  };
  bool is_listed = false;
  std::string_view name = take_name();
  for (; !rest.empty() && NamePerson(name); name = take_name()) is_listed = true;
  // In "Kim Other Willow Barn" a listed Kim leaves "Other" in `name` as the surname. If Kim is
  // unlisted, the loop ends at once and "Other" must still be taken here.
  if (!is_listed) take_name();  // the surname; `name` was the forename
  const bool has_one_word = kernel::WordEnd(rest, 0) == rest.size();
  return has_one_word ? std::string_view() : rest;
}

}  // namespace support
