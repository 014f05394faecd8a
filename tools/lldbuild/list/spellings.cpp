#include "tools/lldbuild/list/spellings.h"

#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace lldbuild {

std::string WithCapitals(std::string_view text, const ListCountry& country) {
  std::string name = kernel::Lower(text);
  for (size_t start = 0, end; start < name.size(); start = end + 1) {
    end = kernel::SkipWhile(name, start, [](char c) { return !kernel::IsSpace(c) && c != '-'; });
    const std::string word = name.substr(start, end - start);
    if (word.empty() || (start > 0 && country.IsSmallWord(word))) {
      continue;
    }
    // "SH1" and "B173"
    const bool is_code = kernel::IsLetter(word.front()) && kernel::IsDigit(word.back());
    if (is_code) name.replace(start, word.size(), kernel::Upper(word));
    name[start] = kernel::ToUpper(name[start]);
    // O'Connell, but St John's
    if (end - start > 3 && name[start + 1] == '\'')
      name[start + 2] = kernel::ToUpper(name[start + 2]);
  }
  return name;
}

bool HasNoVowel(std::string_view name) {
  return name.size() > 1 && std::ranges::all_of(name, kernel::IsLetter) &&
         name.find_first_of(name.size() > 2 ? "aeiouyAEIOUYw" : "aeiouAEIOU") == name.npos;
}

bool HasOwnCapitals(std::string_view name) {
  return kernel::Upper(name) != name && kernel::Lower(name) != name;
}

const std::string& Spellings::Best(const std::string& name, std::string_view place) const {
  const auto found = counts_.find(KeyOf(name, place));
  if (found == counts_.end()) return name;
  // Of as many the one that says more: "Nürnberg", not "Nuernberg", and "Kobern-Gondorf".
  const auto rank = [](const auto& row) {
    const auto says_more = [](char c) {
      return c == '-' || (kernel::IsAnyLetter(c) && !kernel::IsLetter(c));
    };
    return std::pair(row.second, std::ranges::count_if(row.first, says_more));
  };
  return std::ranges::max_element(found->second, {}, rank)->first;
}

// Capitals, accents and signs do not count: "Weißbach" is "WEISSBACH", but "Flats 1-2" are not
// "Flat 12". A saint may be short.
std::string Spellings::LettersIn(std::string_view name) const {
  constexpr uint32_t kUpperCase = 2;
  constexpr std::pair<std::string_view, std::string_view> kSaints[] = {
      {"SAINT", "ST"}, {"SAINTE", "STE"}, {"SANKT", "ST"}, {"SINT", "ST"}};
  const std::string folded = kernel::Fold(kUpperCase, language_, name);
  std::string letters;
  for (size_t start = 0, end; start < folded.size(); start = end + 1) {
    end = kernel::SkipWhile(folded, start, kernel::IsAlnum);
    const std::string_view word = std::string_view(folded).substr(start, end - start);
    const auto* saint = std::ranges::find(kSaints, word, [](const auto& row) { return row.first; });
    const bool parts_numbers = !letters.empty() && kernel::IsDigit(letters.back()) &&
                               kernel::IsDigit(kernel::CharAt(word, 0));
    if (parts_numbers) letters += '-';
    letters.append(saint != std::end(kSaints) ? saint->second : word);
  }
  return letters;
}

}  // namespace lldbuild
