#include "engine/indexes/dictionary/term_words.h"

#include <algorithm>
#include <utility>

#include "engine/indexes/dictionary/word_search.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace dictionary {
namespace {

// A map drops what its names lack. Without its unknown letters a Greek address would be but a
// number.
char Mapped(const BKSCharMap& map, char c) {
  const bool stays = c == '?' || c == kernel::kUnknownLetter;
  return stays ? c : static_cast<char>(map[static_cast<uint8_t>(c)]);
}

template <typename Test>
std::string_view UpTo(std::string_view text, Test is_end) {
  return {text.begin(), std::ranges::find_if(text, is_end)};
}

// Takes the next word off the text, which begins with no blank and follows what was typed before.
TermWord BKSNextWord(const BKSCharMap& map, std::string_view before, std::string_view& text,
                     const NumberTests& tests, bool is_open) {
  // A map parts words at "-" and "/", which belong to a number.
  std::string_view typed = UpTo(text, kernel::IsSpace);
  const bool is_whole_number = tests.IsNumber(typed) || IsZipPlusFour(typed);
  if (!is_whole_number) typed = UpTo(text, [&](char c) { return kernel::IsSpace(Mapped(map, c)); });
  text = kernel::Trim(text.substr(std::min(typed.size() + 1, text.size())));

  TermWord word;
  AppendMapped(map, typed, word.text);
  if (is_whole_number) {
    word.number = typed;
  } else if (tests.IsNumber(word.text) || BKSIsGridReference(word.text)) {
    word.number = word.text;
  }
  word.ends_road = !word.number.empty() && tests.habits != nullptr &&
                   indexes::EndsInNumberedRoad(*tests.habits, before);
  // The E of "Highway 7 E" is East.
  if (word.ends_road || !kernel::HasDigit(word.number)) return word;

  // "12 A", and the French "12 bis". Of "12 h*" the letter begins the street.
  const auto has_word = [&] {
    return text.find(' ') == text.npos && tests.HasAddition(word.number + std::string(text));
  };
  const bool has_addition = !is_open && !text.empty() && (BKSIsLoneLetter(text) || has_word());
  if (const bool is_fraction = BKSIsFraction(text); is_fraction || has_addition) {
    const std::string_view addition = UpTo(text, kernel::IsSpace);
    (word.number += is_fraction ? " " : "") += addition;
    AppendMapped(map, addition, word.text);
    text = kernel::Trim(text.substr(addition.size()));
  }
  return word;
}

// Also finds what differs by a letter, or by two that have changed places.
KXStatus FindMisspelt(const Trie& trie, const std::string& text, RecentWords& recent,
                      std::vector<FoundWord>* found) {
  Pace pace;
  std::span<const FoundWord> known;
  RETURN_IF_ERROR(recent.Find(trie, {text, 1}, pace, &known));
  found->assign(known.begin(), known.end());
  if (!found->empty()) return 0;
  // "Steret"
  auto look_up = [&](const std::string& other) {
    return found->empty() ? FindWords(trie, {other}, pace, found) : 0;
  };
  RETURN_IF_ERROR(ForEachSwap(trie, text, text.size(), pace, look_up));
  for (FoundWord& each : *found) each.differences = 1;
  return 0;
}

}  // namespace

void AppendMapped(const BKSCharMap& map, std::string_view text, std::string& out) {
  for (const char typed : text) {
    const char c = Mapped(map, typed);
    if (c != 0 && !kernel::IsSpace(c)) out += c;
  }
}

bool IsZipPlusFour(std::string_view word) {
  constexpr size_t kZip = 5, kPlusFour = 4;
  auto are_digits = [](std::string_view text) {
    return std::ranges::all_of(text, kernel::IsDigit);
  };
  if (word.size() < kZip + kPlusFour || !are_digits(word.substr(0, kZip))) return false;
  word.remove_prefix(word[kZip] == '-' ? kZip + 1 : kZip);
  return word.size() == kPlusFour && are_digits(word.substr(0, 2)) &&
         (are_digits(word.substr(2)) || kernel::EqualNoCase(word.substr(2), "ND"));
}

TermWords SplitTerm(const BKSCharMap& map, std::string_view text, const NumberTests& tests) {
  constexpr size_t kUsualWords = 4;
  TermWords term;
  text = text.substr(0, kLongestTerm);
  term.is_open = text.find('*') != std::string_view::npos;
  text = kernel::Trim(text.substr(0, text.find('*')));
  term.words.reserve(kUsualWords);
  for (const std::string_view typed = text; !text.empty();) {
    const std::string_view before(typed.data(), text.data());
    TermWord word = BKSNextWord(map, before, text, tests, term.is_open);
    if (!word.text.empty()) term.words.push_back(std::move(word));
  }
  return term;
}

KXStatus BKSSearchQualifiers(const Dictionary& dictionary, RecentWords* misspelt,
                             std::span<TermWord> words) {
  KXAllocating what("BKS: unable to allocate qualifier matches");
  // "Farm to Market Road"; a longer one, or one with a slip, must be typed as one word.
  const size_t most_words = dictionary.qualifiers_span_words ? 4 : 1;
  const std::vector<Qualifier>& all = dictionary.qualifiers;
  Pace pace;
  std::vector<FoundWord> found;
  for (; !words.empty(); words = words.subspan(1)) {
    std::vector<BKSQualifierMatch>& matches = words.front().qualifiers;
    const std::span<TermWord> phrase = words.first(std::min(most_words, words.size()));
    std::string letters;
    for (const TermWord& word : phrase) letters += word.text;
    size_t known = 0, length = 0;
    RETURN_IF_ERROR(CountKnownLetters(dictionary.qualifier_trie, letters, pace, &known));
    for (uint16_t taken = 1; taken <= phrase.size(); ++taken) {
      length += phrase[taken - 1].text.size();
      const std::string text = letters.substr(0, length);
      // The 16 of "16 High Street" is no misspelt word.
      const bool may_differ =
          misspelt != nullptr && taken == 1 && !std::ranges::all_of(text, kernel::IsDigit);
      found.clear();
      if (may_differ) {
        RETURN_IF_ERROR(FindMisspelt(dictionary.qualifier_trie, text, *misspelt, &found));
      } else if (length > known) {
        break;
      } else {
        RETURN_IF_ERROR(FindWords(dictionary.qualifier_trie, {text}, pace, &found));
      }
      for (const FoundWord& first : found) {
        for (size_t number = first.data; number < all.size(); ++number) {
          // With a slip in two letters it is another word: an Apt is no Pt.
          const bool is_clear = first.differences == 0 || all[number].text.size() > 2;
          const bool fits =
              is_clear && (taken == 1 || (all[number].flags & Qualifier::kSpansWords) != 0);
          if (fits) matches.push_back({&all[number], first.differences, taken});
          if ((all[number].flags & Qualifier::kHasAlternative) == 0) break;
        }
      }
    }
    std::ranges::stable_sort(matches, {}, &BKSQualifierMatch::differences);
  }
  return 0;
}

}  // namespace dictionary
