// The words of a text, one after the other. They end at blanks, commas and full stops: "1." is 1,
// and "1.th" and "No.12" are two words. But "J.Smith" is one. What a word is depends on the
// country. Nobody outside this folder includes it.
#pragma once

#include <functional>
#include <string_view>

#include "engine/indexes/house_numbers/number_words.h"
#include "kernel/text/scanning.h"

namespace house_numbers {

class TextWords {
 public:
  struct Word {
    std::string_view text = {};
    size_t start = 0, end = 0;
    bool follows_comma = false;
  };

 protected:
  TextWords(const Habits& habits, std::string_view text) : habits_(habits), text_(text) {}

  Word WordFrom(size_t at) const {
    auto ends_word = [](char c) {
      return !kernel::IsAlnum(c) && (kernel::IsSpace(c) || kernel::IsAmong(c, ",;()\""));
    };
    Word word{.start = at};
    for (; word.start < text_.size() && ends_word(text_[word.start]); ++word.start) {
      word.follows_comma = word.follows_comma || kernel::IsAmong(text_[word.start], ",;");
    }
    word.end = kernel::SkipWhile(text_, word.start, std::not_fn(ends_word));
    const size_t initial = IsAnyLetter(CharAt(text_, word.start)) ? 1 : 0;
    const size_t point = text_.substr(0, word.end).find('.', word.start + initial + 1);
    if (point != text_.npos && kernel::IsAlnum(CharAt(text_, point + 1))) word.end = point + 1;
    word.text = text_.substr(word.start, word.end - word.start);
    while (word.text.ends_with('.')) word.text.remove_suffix(1);
    return word.text.empty() && word.end > word.start ? WordFrom(word.end) : word;
  }
  // The next word, unless a comma parts them.
  Word Next(const Word& word) const {
    const Word next = WordFrom(word.end);
    return next.follows_comma ? Word{} : next;
  }

  // The word in front, unless a comma parts them.
  std::string_view WordBefore(size_t start) const {
    return kernel::LastWord(text_.substr(0, kernel::SkipBackWhile(text_, start, kernel::IsSpace)));
  }

  bool Is(WordKind kind, std::string_view word) const { return habits_.words.Has(kind, word); }
  bool IsUnit(std::string_view word) const { return NamesUnit(habits_, word); }
  bool IsFloor(std::string_view word) const { return NamesFloor(habits_, word); }
  bool IsDirection(std::string_view word) const {
    return habits_.has_directions && Is(WordKind::kDirection, word);
  }

  const Habits& habits_;
  const std::string_view text_;
};

}  // namespace house_numbers
