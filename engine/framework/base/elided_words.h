// In "Rue de l'Église" the article is part of the word. Few people type it: so there are words that
// may stand for each other. Others type a blank for the apostrophe.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "engine/datafiles/scans/charmap.h"
#include "engine/datafiles/scans/match.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {

class ElidedWords {
 public:
  // The text is empty where no names are French. The others have to outlive this.
  explicit ElidedWords(std::string_view text, std::span<const datafiles::Abbreviation> others = {})
      : pairs_(others.begin(), others.end()) {
    std::string typed(text);
    LL2NormaliseText(typed, datafiles::TextKind::kSearch);
    for (std::string_view rest = typed; !rest.empty();) {
      const std::string& word = words_.emplace_back(kernel::TakeWord(rest));
      if (word.empty() || !kernel::IsAmong(word.front(), "AEHIOUY")) continue;
      for (const std::string_view article : {"L", "D"}) {
        pairs_.push_back({word, words_.emplace_back(article).append(word)});
      }
    }
  }
  std::span<const datafiles::Abbreviation> All() const { return pairs_; }

 private:
  std::deque<std::string> words_;
  std::vector<datafiles::Abbreviation> pairs_;
};

// "rue de l'eglise" for "rue de l eglise", and "o'dowd road" for "o dowd road". The D of "12 d
// avenue Haute" is the house's, and the O of "o ave" the street's.
inline std::string WithArticlesJoined(const settings::Habits& habits, std::string text) {
  const bool is_french = habits.HasFrenchNames();
  const house_numbers::TypedNumbers numbers(habits, text);
  std::vector<size_t> blanks;
  for (size_t at = 0; at + 2 < text.size(); ++at) {
    const bool stands_alone = text[at + 1] == ' ' && (at == 0 || text[at - 1] == ' ');
    const char letter = kernel::FoldUpper(text[at]), next = kernel::FoldUpper(text[at + 2]);
    const bool is_article = letter == 'O' ? kernel::IsAnyLetter(next)
                                          : (letter == 'D' || (letter == 'L' && is_french)) &&
                                                kernel::IsAmong(next, "AEHIOUY");
    if (!stands_alone || !is_article || numbers.At(at) != nullptr) continue;
    const std::string_view behind(text.data() + at + 2, kernel::WordEnd(text, at + 2) - at - 2);
    const bool is_name = letter != 'L' && habits.words.Has(settings::WordKind::kType, behind);
    if (!is_name) blanks.push_back(at + 1);
  }
  for (const size_t blank : blanks) text[blank] = '\'';
  return text;
}

}  // namespace framework
