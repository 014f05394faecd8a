#include "tools/lldbuild/list/street_names.h"

#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using Streets = ListCountry::Streets;
using settings::WordKind;
using settings::WordRow;

std::string_view WithoutPoint(std::string_view word) {
  return word.substr(0, word.size() - word.ends_with('.'));
}

// Whether it has letters and no capitals.
bool IsSmall(std::string_view text) {
  return kernel::HasLetter(text) && kernel::Lower(text) == text;
}

}  // namespace

StreetNames::StreetNames(const ListCountry& country, const settings::Vocabulary& words)
    : country_(country), words_(words) {
  for (const WordRow& row : words.Rows()) {
    if (row.kind != WordKind::kTypeEnding) continue;
    const std::string full = kernel::Lower(row.forms.front());
    for (size_t i = 1; i < row.forms.size(); ++i) {
      endings_.push_back({full, kernel::Lower(WithoutPoint(row.forms[i]))});
    }
    if (row.forms.size() == 1) endings_.push_back({full, full});
    // "strasse"
    const std::string plain = kernel::Fold(0, country.language, full);
    if (plain != full) endings_.push_back({full, plain});
  }
}

std::string StreetNames::DirectionOf(std::string_view word) const {
  std::string letters_alone(word);  // "S.W."
  std::erase(letters_alone, '.');
  const WordRow* row = words_.Find(WordKind::kDirection, letters_alone);
  if (row == nullptr) return {};
  // "Ouest" is O, though the row begins with West and W.
  constexpr size_t kMostLetters = 2;
  const auto letters = std::ranges::find_if(row->forms, [&](const std::string& form) {
    return form.size() <= kMostLetters && kernel::ToUpper(form[0]) == kernel::ToUpper(word[0]);
  });
  return letters != row->forms.end() ? *letters : row->forms.front();
}

std::string StreetNames::TypeBehind(std::string_view street) const {
  const std::string_view last = kernel::LastWord(street);
  if (last.size() == street.size()) return {};
  if (const WordRow* type = words_.Find(WordKind::kType, last)) return words_.InData(*type);
  if (country_.streets != Streets::kCanadian) return {};
  if (const WordRow* type = words_.Find(WordKind::kNameEnding, last)) return words_.InData(*type);
  // "Grande Allée" keeps its type in full.
  const WordRow* type = words_.Find(WordKind::kLeadingType, last);
  return type != nullptr ? type->forms.front() : std::string();
}

bool StreetNames::HasType(std::string_view street) const {
  switch (country_.streets) {
    case Streets::kWhole: {
      const std::string small = kernel::Lower(street);
      return std::ranges::any_of(endings_, [&](const Ending& ending) {
        return small.ends_with(ending.full) || EndsShort(small, ending);
      });
    }
    case Streets::kTypeLast: {
      const std::string_view last = kernel::LastWord(street);
      const bool may_follow = !DirectionOf(last).empty() ||       // "High Street North"
                              words_.Has(WordKind::kName, last);  // "Mill Road Lower"
      return !TypeBehind(street).empty() ||
             (may_follow && !TypeBehind(WithoutLastWord(street)).empty());
    }
    case Streets::kCanadian: {
      const std::vector<std::string> parts = CanadianParts(street);
      return !parts[0].empty() || (parts.size() > 2 && !parts[2].empty());
    }
  }
  return false;
}

bool StreetNames::IsRoad(std::string_view name) const {
  constexpr std::string_view kRoads = " street st road rd lane ln avenue ave drive dr close cl ";
  const std::string type = " " + kernel::Lower(TypeBehind(name)) + " ";
  return kRoads.find(type) != kRoads.npos;
}

// "Hauptstr", "Bahnhofpl" and "Dompl.", but "Loipl" is a village.
bool StreetNames::EndsShort(std::string_view small, const Ending& ending) {
  constexpr size_t kClearEnding = 3, kClearName = 4;
  const std::string_view text = WithoutPoint(small), form = ending.abbreviated;
  if (!text.ends_with(form)) return false;
  const size_t start = text.size() - form.size();
  return form.size() >= kClearEnding || text.size() < small.size() ||
         start - kernel::WordStart(text, text.size()) >= kClearName ||
         kernel::StartsWord(text, start);
}

bool StreetNames::IsMereType(std::string_view street) const {
  const std::string small = kernel::Lower(WithoutPoint(street));
  return std::ranges::any_of(endings_, [&](const Ending& ending) {
    return small == ending.full || small == ending.abbreviated;
  });
}

bool StreetNames::BeginsWithType(std::string_view behind_number) const {
  const std::string_view type = kernel::TakeWord(behind_number);
  std::string_view rest = behind_number;
  if (!DirectionOf(kernel::TakeWord(rest)).empty()) behind_number = rest;
  const bool may_end =
      behind_number.empty() || IsSmall(behind_number) ||  // "50 St bsmt"
      (country_.streets == Streets::kCanadian && words_.Has(WordKind::kType, behind_number));
  return may_end && words_.Has(WordKind::kType, type);
}

size_t StreetNames::EndWithin(std::string_view line) const {
  size_t end = line.size();
  std::string_view before;
  for (size_t at = 0; at < line.size();) {
    const size_t start = kernel::SkipBlanks(line, at);
    at = kernel::WordEnd(line, start);
    const std::string_view word = line.substr(start, at - start);
    // "22 St Mary's Road" and "22B St Mary's Road" do not end with their first word.
    const size_t digits = kernel::SkipWhile(before, 0, kernel::IsDigit);
    const bool follows_name = digits == 0 ? !before.empty() : before.size() - digits > 1;
    // "Park View Road" and "Bridge Street Row East", but "High Street close to the park"
    const bool may_be_type =
        end == line.size() || at == line.size() || !DirectionOf(line.substr(at + 1)).empty();
    // "East St Helen Street"
    const bool is_saint = at < line.size() && words_.Has(WordKind::kName, word) &&
                          !IsSmall(line.substr(at + 1, 1)) && HasType(line);
    const bool is_type =
        follows_name && may_be_type && !is_saint && words_.Has(WordKind::kType, word);
    // "Highway 7", "Concession Rd 7 E" and "Mile Rd 28N"
    const size_t number = kernel::SkipWhile(word, 0, kernel::IsDigit);
    const bool is_number =
        MayHaveNumber(before) &&
        (number == word.size() ||
         (number > 0 && (word.size() == number + 1 || !DirectionOf(word.substr(number)).empty())));
    // "Strand View Park" and "Main St Upper", but "Mill Lane up the drive" and "Main St upper"
    const bool is_small = end < start && IsSmall(word) && !IsSmall(line.substr(0, end));
    const bool ends_name =
        at == line.size() && !is_small &&
        (words_.Has(WordKind::kNameEnding, word) || words_.Has(WordKind::kName, word));
    // "Main St South", but "Main St South Tower"
    const std::string_view next = line.substr(std::min(at + 1, line.size()));
    const bool is_direction =  // nor "Main St north gable"
        !DirectionOf(word).empty() && !(is_small && IsSmall(next)) &&
        !words_.Has(WordKind::kFirm, FirstWord(next));
    const bool begins_road =  // "Route 880 blue door", but "Concession 2 Brant"
        is_number && before.data() == line.data() &&
        (next.empty() || (kernel::IsAlnum(next[0]) && kernel::ToLower(next[0]) == next[0] &&
                          !country_.IsSmallWord(FirstWord(next))));
    const bool goes_on =
        begins_road || (end + 1 == start && (is_number || ends_name || is_direction));
    const bool is_note = is_small && !goes_on;
    // "High Street Sea View": nothing tells that the words between belong to the name.
    const bool is_other = end + 1 < start;
    if (is_note || is_other) break;
    if (is_type || goes_on) end = at;
    before = word;
  }
  return end;
}

bool StreetNames::MayHaveNumber(std::string_view street) const {
  const std::string_view type = WithoutPoint(kernel::LastWord(street));
  const bool is_short = type.size() < 3 && type != street;  // the "Cr" of "Mill Cr", no County Road
  return (words_.Has(WordKind::kNumberedRoad, type) && !is_short) ||
         (country_.streets == Streets::kCanadian &&
          (kernel::EqualNoCase(type, "Road") || kernel::EqualNoCase(type, "Rd")));
}

bool StreetNames::MayBeCalled(std::string_view street, std::string_view number) const {
  if (!country_.number_follows_street) return MayHaveNumber(street);
  constexpr int kFirstYear = 1500, kLastYear = 2099;
  const int value = kernel::ToLong(number);
  const bool may_be_year = !street.empty() && value >= kFirstYear && value <= kLastYear;
  const std::string_view last = kernel::LastWord(street);
  const bool is_square = last.size() == 1 && (last == street || street.starts_with("Quadrat "));
  return may_be_year || is_square || IsMereType(street);
}

bool StreetNames::GoesOn(std::string_view begun) const {
  const std::string_view last = kernel::LastWord(begun), first = kernel::TakeWord(begun);
  const bool has_type = words_.Has(WordKind::kLeadingType, first);
  return last == first ? has_type : country_.IsSmallWord(last) && (has_type || IsMereType(first));
}

bool StreetNames::IsOfMonth(std::string_view name) const {
  const std::string small = kernel::Lower(name);
  return std::ranges::any_of(endings_, [&](const Ending& ending) {
    const std::string_view month = small;
    return month.ends_with(ending.full) &&
           words_.Has(WordKind::kDate, month.substr(0, month.size() - ending.full.size()));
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
  const std::string small = kernel::Lower(street);
  for (const Ending& ending : endings_) {
    const std::string& full = ending.full;
    if (small.ends_with(full) || !EndsShort(small, ending)) continue;
    const size_t start = text.size() - ending.abbreviated.size();
    const bool has_capital = text[start] != small[start];  // "Lange Str." and "Max-Planck-Str."
    return std::string(text.substr(0, start)) +
           (has_capital ? kernel::Upper(full.substr(0, 1)) + full.substr(1) : full);
  }
  return street;
}

std::string StreetNames::WithTypeApart(const std::string& street) const {
  const std::string small = kernel::Lower(street);
  const auto type = std::ranges::find_if(
      endings_, [&](const Ending& ending) { return small.ends_with(ending.full); });
  if (type == endings_.end()) return street;
  const size_t start = street.size() - type->full.size();
  return street.substr(0, start) + " " + street.substr(start);
}

std::vector<std::string> StreetNames::Parts(const std::string& street) const {
  if (street.empty()) return {};
  if (country_.streets == Streets::kCanadian) return CanadianParts(street);
  if (country_.streets == Streets::kWhole) return {street};
  if (std::string road = NumberedRoad(street); !road.empty()) return {std::move(road)};

  // "High", "Street" and "North" for "High St N"
  std::vector<std::string> parts;
  std::string_view name = street;
  const std::string_view before = WithoutLastWord(name);
  const WordRow* direction = words_.Find(WordKind::kDirection, kernel::LastWord(name));
  if (direction != nullptr && before.find(' ') != before.npos) {
    parts.push_back(direction->forms.front());
    name = before;
  }
  if (const std::string type = TypeBehind(name); !type.empty()) {
    parts.insert(parts.begin(), type);
    name = WithoutLastWord(name);
  }
  parts.insert(parts.begin(), std::string(name));
  return parts;
}

std::string StreetNames::NumberedRoad(std::string_view street) const {
  const size_t number = std::min(street.find_first_of("0123456789"), street.size());
  const std::string_view road = kernel::Trim(street.substr(0, number));
  const WordRow* row = words_.Find(WordKind::kNumberedRoad, road);
  // The "CR 7" of Canada may be several.
  const bool is_clear = country_.streets == Streets::kTypeLast || road.size() > 2;
  if (row == nullptr || number == street.size() || !is_clear) return {};
  return row->forms.front() + " " + std::string(street.substr(number));
}

// "5e" and "1re"
bool StreetNames::IsFrenchOrdinal(std::string_view word) const {
  const size_t digits = kernel::SkipWhile(word, 0, kernel::IsDigit);
  return digits > 0 && words_.Has(WordKind::kOrdinalEnding, word.substr(digits));
}

// Whether a Canadian name has its type in front: "Rue Principale" and "Rue de la Place", but not
// "Port Street" and "Avenue Road".
bool StreetNames::IsFrench(std::string_view street) const {
  const std::string_view last = kernel::LastWord(street), first = kernel::TakeWord(street);
  const bool is_english = words_.Has(WordKind::kType, first) || words_.Has(WordKind::kName, first);
  if (street.empty() || is_english || !words_.Has(WordKind::kLeadingType, first)) return false;
  // "Rue Court" and "Rue Grove" are called so.
  return last == street || !words_.Has(WordKind::kType, last);
}

// A French type in front, the name, an English type and a direction: the last ones only where there
// are any. "5e Avenue" has its type in front too, as layouts put it behind a number. So that of
// "Route 132" is a part of the name.
std::vector<std::string> StreetNames::CanadianParts(std::string_view street) const {
  std::string_view name = street, behind_first = street;
  const std::string_view first = kernel::TakeWord(behind_first);

  const std::string direction = DirectionOf(kernel::LastWord(name));
  const std::string_view before = WithoutLastWord(name);
  // But "Rue du Nord" is called so.
  const bool has_direction = !direction.empty() && before.find(' ') != before.npos &&
                             !country_.IsSmallWord(kernel::LastWord(before));
  if (has_direction) name = before;

  const bool is_french = IsFrench(name);
  const std::string behind =
      is_french || kernel::EqualNoCase(first, "The") ? std::string() : TypeBehind(name);
  const std::string rest(kernel::Trim(name.substr(std::min(first.size(), name.size()))));
  // "St. Clair" and "North Bay" begin with words that are short for others, but with no types.
  const bool begins_name = words_.Has(WordKind::kName, first) || !DirectionOf(first).empty();
  const WordRow* front = words_.Find(WordKind::kLeadingType, first);
  if (front == nullptr) front = words_.Find(WordKind::kType, first);
  if (rest.empty() || begins_name) front = nullptr;
  const bool is_numbered = front != nullptr && kernel::IsDigit(kernel::CharAt(rest, 0)) &&
                           !IsFrenchOrdinal(FirstWord(rest));

  std::vector<std::string> parts(4);
  if (!behind.empty() && IsFrenchOrdinal(first)) {
    const WordRow* type = words_.Find(WordKind::kLeadingType, kernel::LastWord(name));
    parts[0] = type != nullptr ? type->forms.front() : behind;
    parts[1] = WithoutLastWord(name);
  } else if (!behind.empty()) {
    parts[1] = WithoutLastWord(name);
    parts[2] = behind;
  } else if (is_numbered) {
    parts[1] = front->forms.front() + " " + rest;
  } else if (front != nullptr) {
    parts[0] = front->forms.front();
    parts[1] = rest;
  } else {
    parts[1] = NumberedRoad(name);
    if (parts[1].empty()) parts[1] = name;
  }
  if (has_direction) parts[3] = direction;
  while (parts.size() > 1 && parts.back().empty()) parts.pop_back();
  return parts;
}

}  // namespace lldbuild
