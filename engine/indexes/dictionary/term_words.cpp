#include "engine/indexes/dictionary/term_words.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/indexes/dictionary/word_forms.h"
#include "engine/indexes/dictionary/word_search.h"
#include "engine/indexes/house_numbers/house_numbers.h"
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

// Takes the words off a term one after the other. A house's number is one word with all that
// belongs to it: "12 bis", "120 to 134".
class WordTaker {
 public:
  WordTaker(const BKSCharMap& map, const settings::Habits* habits, std::string_view text,
            bool is_open)
      : map_(map), habits_(habits), text_(text), rest_(text), is_open_(is_open) {
    if (habits != nullptr && kernel::HasDigit(text)) numbers_.emplace(*habits, text);
  }

  bool IsAtEnd() const { return rest_.empty(); }

  TermWord Take() {
    // A map parts words at "-" and "/", which belong to a number.
    std::string_view typed = UpTo(rest_, kernel::IsSpace);
    const Number* number = NumberIn(typed);
    const bool is_zip = number == nullptr && IsZipPlusFour(typed);
    if (number == nullptr && !is_zip) {
      typed = UpTo(rest_, [&](char c) { return kernel::IsSpace(Mapped(map_, c)); });
      number = NumberIn(typed);
    }
    TermWord word;
    if (number != nullptr) {
      word.ends_road = indexes::EndsInNumberedRoad(*habits_, {text_.begin(), typed.begin()});
      if (!word.ends_road) typed = {typed.begin(), std::max(typed.end(), EndOf(*number))};
    }
    // A state beside its town or ZIP Code is no name of its own either.
    const bool is_state = habits_ != nullptr && habits_->has_directions &&
                          BKSLeadingLetters(typed) &&
                          !indexes::OwnsRoad(*habits_, typed, rest_.substr(typed.size()));
    if (number != nullptr || is_zip || is_state || BKSIsGridReference(typed)) word.number = typed;
    AppendMapped(map_, typed, word.text);
    rest_ = kernel::Trim(rest_.substr(std::min(typed.size() + 1, rest_.size())));
    return word;
  }

 private:
  using Number = house_numbers::Number;

  const char* EndOf(const Number& number) const {
    // Of "12 h*" the letter begins the street.
    const bool may_go_on = is_open_ && number.whole.end() == text_.end();
    const bool is_house = number.counts == house_numbers::Counts::kHouse;
    return is_house && !may_go_on ? number.whole.end() : number.value.end();
  }

  // The last one that begins in the word: the 14 of "2/14", the 7 of "Route 7", but neither the 5
  // of "5th" nor that of "B5".
  const Number* NumberIn(std::string_view word) const {
    if (!numbers_ || word.empty() || kernel::IsAnyLetter(word.front())) return nullptr;
    const Number* last = nullptr;
    for (const Number& number : numbers_->All()) {
      const bool is_here =
          number.value.begin() >= word.begin() && number.value.begin() < word.end();
      const bool is_apart = number.counts == house_numbers::Counts::kHouse ||
                            number.counts == house_numbers::Counts::kUnit ||
                            number.value.size() == word.size();
      if (is_here && is_apart) last = &number;
    }
    return last;
  }

  const BKSCharMap& map_;
  const settings::Habits* habits_;
  const std::string_view text_;
  std::string_view rest_;
  const bool is_open_;
  std::optional<house_numbers::TypedNumbers> numbers_;
};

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
  if (word.size() < kZip + kPlusFour || !kernel::AreDigits(word.substr(0, kZip))) return false;
  word.remove_prefix(word[kZip] == '-' ? kZip + 1 : kZip);
  return word.size() == kPlusFour && kernel::AreDigits(word.substr(0, 2)) &&
         (kernel::AreDigits(word.substr(2)) || kernel::EqualNoCase(word.substr(2), "ND"));
}

bool IsBareNumber(const settings::Habits& habits, std::string_view text) {
  using house_numbers::Counts, house_numbers::Number;
  const auto digits = static_cast<size_t>(std::ranges::count_if(text, kernel::IsDigit));
  if (digits == 0 || digits == text.size()) return digits > 0;
  const house_numbers::TypedNumbers numbers(habits, text);
  const auto is_bare = [](const Number& number) {
    return (number.counts == Counts::kHouse || number.counts == Counts::kUnit) &&
           !kernel::HasLetter(number.word);
  };
  const auto stands_apart = [](const Number& number, const Number&) {
    return *number.whole.end() == ' ';
  };
  return numbers.AreAll() && std::ranges::all_of(numbers.All(), is_bare) &&
         std::ranges::adjacent_find(numbers.All(), stands_apart) == numbers.All().end();
}

TermWords SplitTerm(const BKSCharMap& map, std::string_view text, const settings::Habits* habits) {
  constexpr size_t kUsualWords = 4;
  TermWords term;
  text = text.substr(0, kLongestTerm);
  term.is_open = text.find('*') != std::string_view::npos;
  text = kernel::Trim(text.substr(0, text.find('*')));
  term.words.reserve(kUsualWords);
  for (WordTaker words(map, habits, text, term.is_open); !words.IsAtEnd();) {
    TermWord word = words.Take();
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
