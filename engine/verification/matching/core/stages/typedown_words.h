// How the stepping stage cuts a token into the texts that it tries in the typedown index, which
// knows only how names begin.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/indexes/house_numbers/house_numbers.h"

struct SLGInstance;

namespace matching {

// The words of a text that are worth a try of their own once the whole text has been tried: not the
// numbers, not the text's only word, and not a street type at its end. "12 Old Mill Road" gives Old
// and Mill. A single letter is joined with all that follows it, unless short words are kept.
class SearchWords {
 public:
  SearchWords(const SLGInstance& instance, std::string_view text, bool keep_short_words)
      : instance_(instance), text_(text), keep_short_words_(keep_short_words) {}

  std::optional<std::string> SLGTypedownNextWord();

  // Where the next word will be looked for, and the text from there on.
  size_t Offset() const { return cursor_; }
  std::string_view Rest() const { return text_.substr(cursor_); }

 private:
  std::string_view SLGNextAlnumWord();

  const SLGInstance& instance_;
  std::string_view text_;
  bool keep_short_words_;
  size_t cursor_ = 0;
  bool first_pass_ = true;  // nothing has been given or passed over as a number yet
};

}  // namespace matching

// Without a house number at its end.
std::string_view SLGTypedownTrimStepText(const house_numbers::Habits& habits,
                                         std::string_view text);

// Up to where a word first has more than so many letters in a row: CHURC of "CHURCHILL WAY" for 5.
std::string_view SLGTypedownShortenStepText(std::string_view text, size_t letters);
