#include "tools/lldbuild/list/line_signs.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using settings::WordKind;

// "14 - 16" and "5020 - 48 Street", but not "14 High Street Flat 3 - 2 dogs".
bool MayBeOneNumber(std::string_view before, std::string_view behind) {
  const std::string_view last = kernel::LastWord(before);
  const std::string_view text = before.substr(before.rfind(',') + 1);
  const bool is_greater = kernel::ToLong(behind) > kernel::ToLong(last);
  const bool is_number = kernel::HasDigit(last) && !kernel::IsAnyLetter(last[0]);  // "Yamaha U1"
  return is_number && kernel::IsDigit(kernel::CharAt(behind, 0)) &&
         (is_greater || !kernel::HasLetter(text));
}

// "Yandina - Coolum Road" leads from one place to the other.
bool JoinsPlaces(std::string_view before, std::string_view behind, const CountryWords& words) {
  if (!words.Country().streets_join_places) return false;
  const StreetNames& streets = words.Streets();
  const std::string_view last = kernel::LastWord(before);
  const bool ends_place = !streets.HasType(before.substr(before.rfind(',') + 1)) &&
                          !kernel::HasDigit(last) && !words.Has(WordKind::kFirm, last);
  behind = behind.substr(0, std::min(behind.find(','), behind.find(" - ")));
  return ends_place && kernel::HasLetter(behind.substr(0, 1)) &&
         streets.HasType(behind.substr(0, streets.EndWithin(behind)));
}

// Whether a sentence ends behind a street: "14 Mill Road. Blue door", but neither "14 St. Clair
// Road" nor "14 av St. Peter".
bool EndsWithStreet(std::string_view before, std::string_view behind, const CountryWords& words) {
  const StreetNames& streets = words.Streets();
  std::string_view street = kernel::Trim(before.substr(before.rfind(',') + 1));
  const bool has_number = kernel::IsDigit(kernel::CharAt(street, 0));
  if (has_number) kernel::TakeWord(street);
  const bool goes_on =  // "Market Pl. N."
      !streets.DirectionOf(behind.substr(0, behind.find_first_of(" ,"))).empty() ||
      (kernel::IsDigit(kernel::CharAt(behind, 0)) &&
       streets.MayHaveNumber(street));  // "Cty. Rd. 3"
  const std::string_view last = kernel::LastWord(street);
  const std::string_view name = kernel::Trim(street.substr(0, street.rfind(' ')));
  const bool is_saint =
      words.Has(WordKind::kName, last) && (!has_number ||  // "Ashby St. Clement"
                                           words.Has(WordKind::kLeadingType, name));
  return streets.HasType(street) && !goes_on && !is_saint &&
         !words.IsPartWord(last) &&  // "rue Haute app. 3"
         !words.Has(WordKind::kLeadingType, last);
}

}  // namespace

std::string WithCommas(std::string_view line, const CountryWords& words) {
  std::string parted(line);
  for (size_t at = 0; at < line.size(); ++at) {
    const bool has_blank = kernel::CharAt(line, at + 1) == ' ';
    const std::string_view before = std::string_view(parted).substr(0, at);
    if (line[at] == '.' && has_blank && !words.Country().number_follows_street) {
      constexpr size_t kLongestShortForm = 4;  // "Manby. Blue door", but "14 Cres. West"
      const std::string_view last = kernel::LastWord(before);
      const bool ends_sentence =  // unlike "14 Alexr. Street"
          last.size() > kLongestShortForm && std::ranges::all_of(last, kernel::IsAnyLetter) &&
          !words.Has(settings::WordKind::kType, FirstWord(line.substr(at + 2)));
      if (ends_sentence || EndsWithStreet(before, line.substr(at + 2), words)) parted[at] = ',';
    } else if (kernel::IsAmong(line[at], "-/") && has_blank && before.ends_with(' ')) {
      const std::string_view text = before.substr(0, at - 1), behind = line.substr(at + 2);
      if (!MayBeOneNumber(text, behind) && !JoinsPlaces(text, behind, words)) parted[at] = ',';
    } else if (kernel::IsAmong(line[at], ";|\n")) {
      parted[at] = ',';
    }
  }
  // "The Nook" 12 Mill Lane, and so with single quotes, but not "'t Hof 12"
  const char sign = kernel::CharAt(parted, 0);
  const size_t end = kernel::IsAmong(sign, "\"'") ? parted.find(sign, 1) : parted.npos;
  if (end != parted.npos && kernel::CharAt(parted, end + 1) == ' ') parted[end + 1] = ',';
  // 12 Mill Lane "The Nook"
  const size_t quote = parted.ends_with('"') ? parted.rfind('"', parted.size() - 2) : 0;
  if (kernel::CharAt(parted, quote - 1) == ' ') parted[quote - 1] = ',';
  return parted;
}

std::string TakeOtherName(std::string& line, const CountryWords& words) {
  const size_t stroke = line.find(" / ");
  if (stroke == line.npos || !kernel::IsDigit(line[0]) || words.Country().number_follows_street) {
    return {};
  }
  std::string other = line.substr(stroke + 3);
  const std::string_view street =
      std::string_view(line).substr(FirstWord(line).size(), stroke - FirstWord(line).size());
  const bool is_name = words.Streets().HasType(kernel::Trim(street)) && !kernel::HasDigit(other) &&
                       !words.NamesPart(other);
  if (!is_name) return {};
  line.resize(stroke);
  return other;
}

bool HoldsTwoHouses(std::string_view line, const CountryWords& words) {
  const std::string_view first = FirstWord(line);
  const bool are_several =  // "12-14-16 High Street" and "SW of 22-39-8 W5M"
      kernel::AnyWord(line, [](std::string_view word) {
        return std::ranges::count(word, '-') >= 2 && kernel::IsDigit(word[0]) &&
               word.find_first_not_of("0123456789-") == word.npos;
      });
  // "12,14 High Street", and "1,165 High Street" may be either
  const size_t comma = kernel::SkipWhile(first, 0, kernel::IsDigit);
  const bool has_comma = comma > 0 && kernel::CharAt(first, comma) == ',' &&
                         kernel::IsDigit(kernel::CharAt(first, comma + 1));
  if ((are_several || has_comma) && first.size() < line.size()) return true;
  // "14 High St Ashby & 3 Mill Lane Hopton", but "14 & 16 High Street" may be a firm's.
  const size_t sign = std::min(line.find(" & "), line.find(" + "));
  const bool has_next = sign != line.npos && kernel::IsDigit(line[0]) &&
                        kernel::HasLetter(line.substr(first.size(), sign - first.size())) &&
                        words.IsHouseInStreet(line.substr(sign + 3));
  if (has_next) return true;
  const size_t stroke = line.find(" / ");
  if (stroke == line.npos) return false;
  const std::string_view next = line.substr(stroke + 3);
  if (!kernel::HasDigit(line)) {  // "Mill Farm / Dale Farm" and "Ashby / Hopton / Wexcombe"
    const std::string_view name = line.substr(0, stroke);
    const bool are_places =
        next.find(" / ") != next.npos && !words.NamesHouse(name) && !words.Streets().HasType(name);
    return are_places || (words.Has(WordKind::kBuilding, kernel::LastWord(name)) &&
                          words.Has(WordKind::kBuilding, kernel::LastWord(next)));
  }
  return kernel::IsDigit(line[0]) && kernel::IsDigit(next[0]) &&
         kernel::HasLetter(line.substr(0, stroke)) && kernel::HasLetter(next);
}

}  // namespace lldbuild
