#include "engine/verification/matching/core/stages/typedown_words.h"

#include <algorithm>

#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"

namespace matching {
namespace {

// The last word, and the text before the blank in front of it; both empty for a text of one word.
std::pair<std::string_view, std::string_view> SplitOffLastWord(std::string_view text) {
  const size_t blank = text.find_last_of(" \t");
  if (blank == std::string_view::npos) return {};
  return {text.substr(0, blank), text.substr(blank + 1)};
}

}  // namespace

std::string_view SearchWords::SLGNextAlnumWord() {
  const size_t start = text_.size() - SLGSkipToAlnum(Rest()).size();
  const size_t end = SkipWhile(text_, start, IsAlnum);
  cursor_ = std::min(end + 1, text_.size());
  return text_.substr(start, end - start);
}

std::optional<std::string> SearchWords::SLGTypedownNextWord() {
  const bool takes_single_letter =
      cursor_ == 0 && (keep_short_words_ || !kernel::IsDigit(CharAt(text_, 0)));
  while (!Rest().empty()) {
    if (cursor_ == 0) cursor_ = text_.size() - SLGCareOfSkip(instance_, text_).size();
    if (kernel::IsDigit(CharAt(text_, cursor_))) {
      first_pass_ = false;
      cursor_ = SkipWhile(text_, cursor_, IsAlnum);
    }

    std::string word(SLGNextAlnumWord());
    if (word.size() < 2 && !keep_short_words_) word += Rest();
    if (word.empty() || kernel::IsDigit(word.front())) continue;
    if (word.size() < 2 && !takes_single_letter) continue;

    const settings::DescriptorList& types = instance_.tables.shared->streetDesc;
    const bool is_useless =
        Rest().empty() && (first_pass_ || settings::HasWord(types.plain, word) ||
                           settings::HasWord(types.exact, word));
    first_pass_ = false;
    if (!is_useless) return word;
  }
  return std::nullopt;
}

}  // namespace matching

std::string_view SLGTypedownTrimStepText(const house_numbers::Habits& habits,
                                         std::string_view text) {
  auto [before, last] = matching::SplitOffLastWord(text);
  if (!habits.has_doors) return kernel::AreDigits(last) ? before : text;

  // Spanish addresses end in the house, the floor and the door: "Calle Mayor 5 3A".
  const bool is_door = last.size() > 1 && kernel::IsAnyLetter(last.back()) &&
                       kernel::AreDigits(last.substr(0, last.size() - 1));
  if (!is_door) return text;
  while (!before.empty() && !matching::IsAlnum(before.back())) before.remove_suffix(1);
  const auto [street, house] = matching::SplitOffLastWord(before);
  return kernel::AreDigits(house) ? street : before;
}

std::string_view SLGTypedownShortenStepText(std::string_view text, size_t letters) {
  size_t left = letters;
  for (size_t at = 0; at + 1 < text.size(); ++at) {
    if (kernel::IsSpace(text[at])) left = letters;
    const bool goes_on = kernel::IsAnyLetter(text[at]) && kernel::IsAnyLetter(text[at + 1]);
    if (goes_on && --left == 0) return text.substr(0, at + 1);
  }
  return text;
}
