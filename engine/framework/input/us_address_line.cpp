#include "engine/framework/input/us_address_line.h"

#include <algorithm>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/numbered_roads.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using house_numbers::StartsWithOrdinal;

using LineWords = std::vector<std::string>;
using Alternatives = std::vector<std::string>;

constexpr size_t kCategoryFields = 5, kLongestCategory = 39;
// A number behind these may as well belong to the street's name, or to a box on a rural route.
constexpr std::string_view kMayHaveNumber[] = {"avenue", "road", "contract", "county", "box"};

template <typename List>
bool IsAmong(std::string_view word, const List& list) {
  return std::ranges::any_of(list,
                             [&](std::string_view one) { return kernel::EqualNoCase(one, word); });
}

const Alternatives* EntryWith(std::string_view word, std::span<const Alternatives> entries) {
  const auto found =
      std::ranges::find_if(entries, [&](auto& entry) { return IsAmong(word, entry); });
  return found != entries.end() ? &*found : nullptr;
}

// Without commas and full stops, but for the point of a number.
std::string CleanUsLine(std::string_view line) {
  std::string clean(line);
  for (size_t i = 0; i < clean.size(); ++i) {
    const bool behind_digit = i > 0 && kernel::IsDigit(clean[i - 1]);
    if (clean[i] == ',' || (clean[i] == '.' && !behind_digit)) clean[i] = ' ';
  }
  return clean;
}

// A "box" or "bx" that a "p" precedes, with "o" or blanks between them.
bool IsPoBoxLine(std::string_view line) {
  const std::string lower = kernel::Lower(line);
  for (size_t place = 2; place < lower.size(); ++place) {
    const std::string_view rest = std::string_view(lower).substr(place);
    if (!rest.starts_with("box") && !rest.starts_with("bx")) continue;
    const size_t before = lower.find_last_not_of("o ", place - 1);
    if (before < place - 1 && lower[before] == 'p') return true;
  }
  return false;
}

// "#" is a word of its own, and so is the number that is glued to "box".
LineWords WordsOfUsLine(std::string_view line, bool po_box) {
  LineWords words(1);
  for (char c : line) {
    const std::string& word = words.back();
    const bool box_number =
        po_box && kernel::IsDigit(c) && word.size() > 1 && kernel::IsAnyLetter(word.back());
    if (!word.empty() && (c == ' ' || c == '#' || word == "#" || box_number)) words.emplace_back();
    if (c != ' ') words.back() += c;
  }
  if (words.back().empty()) words.pop_back();
  return words;
}

std::string Joined(std::span<const std::string> words, bool capitals) {
  std::string text;
  for (const std::string& word : words) {
    if (!text.empty()) text += ' ';
    text += word;
    if (capitals && !word.empty()) text[text.size() - word.size()] = kernel::ToUpper(word[0]);
  }
  return text;
}

// How many words the premise takes from the street. Of "123 1/2" alone the street keeps the half.
size_t TakePremise(const LineWords& words, std::string* premise) {
  const std::string first = kernel::Lower(words[0]);
  const bool route = first.find("hc") != std::string::npos || first.find("rr") != std::string::npos;
  if (route || StartsWithOrdinal(first) || !kernel::HasDigit(first)) return 0;
  const bool fraction =
      words.size() > 1 && kernel::IsDigit(words[1][0]) && words[1].find('/') != std::string::npos;
  *premise = fraction ? words[0] + " " + words[1] : words[0];
  return fraction && words.size() > 2 ? 2 : 1;
}

// Only the last word that has a preferred form gets it: the first "St" of "St Paul St" is a saint.
void PreferLastAbbreviation(const UsLineRules& rules, LineWords& words, size_t first) {
  for (size_t i = words.size(); i-- > first;) {
    const Alternatives* entry = EntryWith(words[i], rules.abbreviations);
    if (entry == nullptr) entry = EntryWith(words[i], rules.sub_premise_words);
    if (entry == nullptr) continue;
    words[i] = entry->front();
    return;
  }
}

bool MayBeNumbered(const settings::Habits& habits, std::span<const std::string> street) {
  return IsAmong(street.back(), kMayHaveNumber) ||
         habits.words.Has(settings::WordKind::kRoute, street.back()) ||
         indexes::EndsInNumberedRoad(habits, Joined(street, /*capitals=*/false));
}

// The first word of the sub-premise, or the number of words.
size_t FindSubPremise(const UsLineRules& rules, const LineWords& words, size_t first) {
  for (size_t i = first + 1; i < words.size(); ++i) {
    const Alternatives* entry = EntryWith(words[i], rules.sub_premise_words);
    if (entry != nullptr && IsAmong("fl", *entry) && StartsWithOrdinal(words[i - 1])) return i - 1;
    if (entry != nullptr || words[i] == "#") return i;
  }
  const size_t last = words.size() - 1;
  const bool bare_number = last >= first + 2 && kernel::HasDigit(words[last]) &&
                           !StartsWithOrdinal(words[last]) &&
                           !MayBeNumbered(*rules.habits, std::span(words).first(last));
  return bare_number ? last : words.size();
}

}  // namespace

UsLine SplitUsLine(const UsLineRules& rules, std::string_view line, std::string_view categories) {
  const std::string clean = CleanUsLine(line);
  const bool po_box = IsPoBoxLine(clean);
  LineWords words = WordsOfUsLine(clean, po_box);
  if (po_box || words.empty()) return {Joined(words, /*capitals=*/false), {}};

  std::vector<std::string_view> names = kernel::Split(categories, ',');
  names.resize(kCategoryFields);
  auto category = [&](size_t field) {
    return std::string(names[field].substr(0, kLongestCategory));
  };
  const bool marks_street = rules.marks_categories && rules.separates_premise;

  UsLine parts;
  const size_t first = TakePremise(words, &parts.street);
  if (first > 0 && marks_street) parts.street += "@" + category(0);
  if (first > 0) parts.street += rules.separates_premise ? ',' : ' ';

  PreferLastAbbreviation(rules, words, first);
  const size_t split = FindSubPremise(rules, words, first);
  parts.street += Joined(std::span(words).subspan(first, split - first), /*capitals=*/true);
  if (split > first && marks_street) parts.street += "@" + category(1) + category(2);
  parts.sub_premise = Joined(std::span(words).subspan(split), /*capitals=*/true);
  if (split < words.size() && rules.marks_categories)
    parts.sub_premise += "@" + category(3) + category(4);
  return parts;
}

}  // namespace framework
