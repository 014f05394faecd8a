// In "Rue de l'Église" the article is part of the word, and few people type it: words that may
// stand for each other, with those of one text.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "engine/datafiles/scans/charmap.h"
#include "engine/datafiles/scans/match.h"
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

}  // namespace framework
