#include "tools/lldbuild/list/street_names.h"

#include <algorithm>

#include "kernel/text/scanning.h"

namespace lldbuild {

namespace {

using Streets = ListCountry::Streets;

// The rows of a setting, without the signs that begin all but the first.
std::vector<std::vector<std::string_view>> RowsOf(std::string_view value) {
  std::vector<std::vector<std::string_view>> rows;
  for (std::string_view row : kernel::Split(value, '\n')) {
    if (row.starts_with('+')) row.remove_prefix(1);
    rows.push_back(kernel::Split(row, ','));
  }
  return rows;
}

std::string_view LastWord(std::string_view text) {
  return text.substr(kernel::WordStart(text, text.size()));
}
std::string_view WithoutLastWord(std::string_view text) {
  return kernel::Trim(text.substr(0, text.size() - LastWord(text).size()));
}
std::string_view WithoutPoint(std::string_view word) {
  return word.substr(0, word.size() - word.ends_with('.'));
}

std::string Capital(std::string word) {
  if (!word.empty()) word[0] = kernel::ToUpper(word[0]);
  return word;
}

// Whether a Canadian name that begins so is French, and has its type there.
bool IsFrenchType(std::string_view word) {
  constexpr std::string_view kTypes[] = {"rue",   "chemin", "montée", "rang",   "côte",
                                         "allée", "ruelle", "quai",   "impasse"};
  const std::string small = kernel::ToUtf8(kernel::Lower(word));
  return std::ranges::count(kTypes, small) > 0;
}

// Words that are short for others, but are no types in front: "St. Clair Trail", "North Bay".
bool BeginsName(std::string_view word) {
  constexpr std::string_view kWords[] = {"st",    "saint", "great", "upper",
                                         "lower", "mount", "mt",    "park"};
  const std::string small = kernel::Lower(WithoutPoint(word));
  return std::ranges::count(kWords, small) > 0 || !DirectionOf(word).empty();
}

// "5e" and "1re".
bool IsFrenchOrdinal(std::string_view word) {
  const std::string ending(word.substr(kernel::SkipWhile(word, 0, kernel::IsDigit)));
  constexpr std::string_view kEndings[] = {"e", "er", "re"};
  return ending.size() < word.size() && std::ranges::count(kEndings, kernel::Lower(ending)) > 0;
}

}  // namespace

std::string_view DirectionOf(std::string_view word) {
  word = WithoutPoint(word);
  constexpr struct {
    std::string_view name, letters;
  } kDirections[] = {{"north", "N"},      {"south", "S"},      {"east", "E"},
                     {"west", "W"},       {"northeast", "NE"}, {"northwest", "NW"},
                     {"southeast", "SE"}, {"southwest", "SW"}, {"nord", "N"},
                     {"sud", "S"},        {"est", "E"},        {"ouest", "O"},
                     {"nth", "N"},        {"sth", "S"}};
  for (const auto& [name, letters] : kDirections) {
    if (kernel::EqualNoCase(word, name) || kernel::EqualNoCase(word, letters)) return letters;
  }
  return {};
}

StreetNames::StreetNames(const ListCountry& country, const SettingsText& settings)
    : country_(country) {
  if (country.streets == Streets::kWhole) {
    const std::string abbreviations = settings.Value("Common", "SpecialAbbrevs");
    bool is_of_streets = false;
    for (const auto& row : RowsOf(abbreviations)) {
      if (row[0].starts_with('[')) is_of_streets = row[0] == "[STREETS]";
      // "E,Straße,Str."
      const bool is_ending = is_of_streets && row.size() == 3 && row[0] == "E";
      if (!is_ending) continue;
      const std::string full = kernel::Lower(row[1]);
      endings_.push_back({full, kernel::Lower(WithoutPoint(row[2]))});
      // "strasse"
      const std::string plain = kernel::Fold(0, country.language, full);
      if (plain != full) endings_.push_back({full, plain});
    }
    return;
  }
  const std::string words = settings.Value("Dictionary", "Qualifier");
  for (const auto& row : RowsOf(words)) {
    const Type type{std::string(row[0]), std::string(row[row.size() > 1 ? 1 : 0])};
    for (std::string_view word : row) types_.try_emplace(std::string(word), type);
  }
}

const StreetNames::Type* StreetNames::TypeOf(std::string_view word) const {
  const auto found = types_.find(std::string(WithoutPoint(word)));
  return found != types_.end() ? &found->second : nullptr;
}

const StreetNames::Type* StreetNames::TypeBehind(std::string_view street) const {
  const std::string_view last = LastWord(street);
  return last.size() < street.size() ? TypeOf(last) : nullptr;
}

bool StreetNames::HasType(std::string_view street) const {
  switch (country_.streets) {
    case Streets::kWhole:
      return std::ranges::any_of(endings_, [&](const Ending& ending) {
        const std::string small = kernel::Lower(WithoutPoint(street));
        return small.ends_with(ending.full) || small.ends_with(ending.abbreviated);
      });
    case Streets::kTypeLast:
      return TypeBehind(street) != nullptr;
    case Streets::kCanadian: {
      const std::vector<std::string> parts = CanadianParts(street);
      return !parts[0].empty() || (parts.size() > 2 && !parts[2].empty());
    }
  }
  return false;
}

bool StreetNames::IsType(std::string_view word) const {
  const std::string small = kernel::Lower(WithoutPoint(word));
  return std::ranges::any_of(endings_, [&](const Ending& ending) {
    return small == ending.full || small == ending.abbreviated;
  });
}

std::string StreetNames::InFull(const std::string& street) const {
  if (country_.streets == Streets::kWhole) return WithWholeEnding(street);
  std::vector<std::string> parts = Parts(street);
  const bool is_ordinal = parts.size() > 1 && IsFrenchOrdinal(parts[1]);
  if (is_ordinal) std::swap(parts[0], parts[1]);
  std::string full;
  for (const std::string& part : parts) {
    if (!part.empty()) full.append(full.empty() ? "" : " ").append(part);
  }
  return full;
}

std::string StreetNames::WithWholeEnding(const std::string& street) const {
  const std::string_view text = WithoutPoint(street);
  const std::string small = kernel::Lower(text);
  for (const auto& [full, abbreviated] : endings_) {
    if (small.ends_with(full) || !small.ends_with(abbreviated)) continue;
    const size_t start = text.size() - abbreviated.size();
    const bool has_capital = text[start] != small[start];  // "Lange Str." and "Max-Planck-Str."
    return std::string(text.substr(0, start)) + (has_capital ? Capital(full) : full);
  }
  return street;
}

std::vector<std::string> StreetNames::Parts(const std::string& street) const {
  if (street.empty()) return {};
  if (country_.streets == Streets::kCanadian) return CanadianParts(street);
  if (country_.streets == Streets::kWhole || TypeBehind(street) == nullptr) return {street};

  // "High", "Street" and "North" for "High St N"; "Station Rise" and "North" for "Station Rise Nth"
  std::vector<std::string> parts;
  std::string_view name = street;
  const std::string_view before = WithoutLastWord(name);
  if (!DirectionOf(LastWord(name)).empty() && before.find(' ') != before.npos) {
    parts.push_back(Capital(TypeBehind(name)->full));
    name = before;
  }
  if (const Type* type = TypeBehind(name)) {
    parts.insert(parts.begin(), Capital(type->full));
    name = WithoutLastWord(name);
  }
  parts.insert(parts.begin(), std::string(name));
  return parts;
}

// A French type in front, the name, an English type and a direction: the last ones only where there
// are any. "5e Avenue" has its type in front too, as layouts put it behind a number. So that of
// "Route 132" is a part of the name.
std::vector<std::string> StreetNames::CanadianParts(std::string_view street) const {
  std::string_view name = street, behind_first = street;
  const std::string_view first = kernel::TakeWord(behind_first);
  const Type* front = behind_first.empty() || BeginsName(first) ? nullptr : TypeOf(first);
  const std::string front_in_full = Capital(front != nullptr ? front->full : std::string(first));

  const std::string_view direction = DirectionOf(LastWord(name));
  const std::string_view before = WithoutLastWord(name);
  // But "Rue du Nord" is called so.
  const std::string link = " " + kernel::Lower(LastWord(before)) + " ";
  const bool has_direction = !direction.empty() && before.find(' ') != before.npos &&
                             country_.small_words.find(link) == country_.small_words.npos;
  if (has_direction) name = before;

  const Type* behind =
      IsFrenchType(front_in_full) || kernel::EqualNoCase(first, "The") ? nullptr : TypeBehind(name);
  const std::string_view number = kernel::Trim(name.substr(first.size()));
  const bool is_numbered =
      front != nullptr && kernel::IsDigit(kernel::CharAt(number, 0)) && !IsFrenchOrdinal(number);
  std::vector<std::string> parts(4);
  if (behind != nullptr && IsFrenchOrdinal(first)) {
    parts[0] = Capital(behind->full);
    parts[1] = WithoutLastWord(name);
  } else if (behind != nullptr) {
    parts[1] = WithoutLastWord(name);
    parts[2] = Capital(behind->abbreviated);
  } else if (is_numbered) {
    parts[1] = front_in_full + " " + std::string(number);
  } else if (front != nullptr || IsFrenchType(first)) {
    parts[0] = front_in_full;
    parts[1] = kernel::Trim(name.substr(first.size()));
  } else {
    parts[1] = name;
  }
  if (has_direction) parts[3] = direction;
  while (parts.size() > 1 && parts.back().empty()) parts.pop_back();
  return parts;
}

}  // namespace lldbuild
