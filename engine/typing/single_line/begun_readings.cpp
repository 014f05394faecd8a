// Readings of a line that is still being typed: its last word, or another, may go on.
#include <algorithm>

#include "engine/typing/single_line/line_terms.h"
#include "engine/typing/single_line/reading_changes.h"

namespace single_line {
namespace {

// The last word may become a longer one.
Reading WithLastOpen(const Task& line) {
  Reading reading = line;
  reading.terms.back().text += '*';
  reading.is_begun = true;
  reading.only_if_all_fits = !line.outbox.IsEmpty();
  for (uint16_t term = 0; term + 1u < line.terms.size(); ++term) {
    if (line.IsUnit(term)) reading.below.push_back(term);
  }
  return reading;
}

// Whether the last word may still be typed, and going on with it can be of any use.
bool MayEndUnfinished(const Source& source) {
  const Task& line = source.line;
  return line.MayBeUnfinished() && source.search.MayFailByOnly(line.terms.size() - 1);
}

// Of "100 mar, newport" and "bahnh 8" a word is only begun, though the line goes on.
Reading WithNamesBegun(const Source& source) {
  constexpr ptrdiff_t kFewestCharacters = 3;  // "7 st", but not the "co" of "Co Londonderry"
  const Task& line = source.line;
  Reading reading;
  if (line.IsExact()) return reading;
  for (const uint16_t term : source.search.UnknownAsTyped()) {
    const house_numbers::TypedNumbers numbers(*line.instance.habits, line.terms[term].text);
    if (numbers.AreAll()) continue;
    const bool may_follow = line.instance.habits->number_follows_street;
    const std::string in_front = may_follow ? WithHouseInFront(numbers) : std::string();
    const std::string_view name = in_front.empty() ? numbers.Text() : in_front;
    const bool may_go_on = kernel::IsAnyLetter(name.back()) &&
                           std::ranges::count_if(name, kernel::IsAlnum) >= kFewestCharacters;
    if (!may_go_on) return {};
    if (reading.terms.empty()) reading = line;
    reading.terms[term].text = std::string(name) + '*';
  }
  reading.is_begun = !reading.terms.empty() && reading.terms.back().text.ends_with('*');
  reading.is_perhaps_other = true;
  reading.only_if_all_fits = !line.outbox.IsEmpty();
  return reading;
}

// Behind a street comes its town, rather than one of its firms that is called like the town: "6
// Gemini Close, Charl". And "40 High Street, Ross" is in Ross On Wye, rather than a pub called The
// Rose. The postcodes follow: in Ireland the d of "3 Sample Road, d" begins those of its
// neighbours.
Reading WithBegun(const Source& source, dictionary::FilterElement element) {
  if (source.line.terms.size() == 1 || !MayEndUnfinished(source)) return {};
  Reading reading = WithLastOpen(source.line);
  reading.terms.back().filter = {element};
  return reading;
}

}  // namespace

// Of "25 Hihg Street, Any" another name is misspelt.
Reading WithNameBegunToo(const Source& source) {
  const Task& line = source.line;
  const std::string_view last = line.terms.back().text;
  // Two letters alone begin too many names. And the B of "2 chemin du Moulin 96210 b" is no 2 bis.
  const auto letters = std::ranges::count_if(last, kernel::IsAnyLetter);
  const bool says_enough = line.terms.size() == 1 ? letters > 2 : last.size() > 1;
  if (!says_enough || !line.MayBeUnfinished()) return {};
  Reading reading = WithLastOpen(line);
  // By itself "5 cal" is no number 5 anywhere in Caledonia. Of several words, as "3 la chap", the
  // place may be a hamlet.
  const bool has_one_word = last.find(' ') == last.rfind(' ');
  if (line.terms.size() == 1 && kernel::IsDigit(last.front()) && has_one_word) {
    reading.terms.back().filter = {{datafiles::kStreet},
                                   {datafiles::kPremise},
                                   {datafiles::kOrganisation},
                                   {datafiles::kPoBox}};
  }
  return reading;
}

// Of "32 rue vol" the street is still being typed.
Reading WithNameBegun(const Source& source) {
  return MayEndUnfinished(source) ? WithNameBegunToo(source) : Reading();
}

Reading WithLoneNameBegun(const Source& source) {
  return source.line.terms.size() == 1 ? WithNameBegun(source) : Reading();
}

// The s of "108 main s" is South Main St, and begins Main St.
Reading WithDirectionBegun(const Source& source) {
  const std::string_view text = source.line.terms.back().text;
  const std::string_view last = kernel::LastWord(text);
  const house_numbers::Habits& habits = *source.line.instance.habits;
  const bool may_be_direction = habits.has_directions && last.size() == 1 &&
                                !house_numbers::DirectionOf(habits, last).empty();
  return may_be_direction ? WithNameBegun(source) : Reading();
}

// The Sam of "104 N Main St, Sam ON" is their town or another part of the street, rather than one
// of its firms.
Reading WithLaterNamesBegun(const Source& source) {
  Reading reading = WithNamesBegun(source);
  for (size_t term = 1; term < reading.terms.size(); ++term) {
    Item& item = reading.terms[term];
    const bool is_begun = item.text != source.line.terms[term].text;
    if (is_begun && item.filter.empty()) item.filter = {{datafiles::kStreet}, kAnyPlace};
  }
  return reading;
}

// The last letter of "hauptstr. 5 m" and "3 avenue de la gare 96100 v" begins the town, and may not
// cost the house. A digit may begin its postcode, but the only number of a line is the house's.
// That may follow its street, as in "stad plein 1944 9".
Reading WithLastLetterApart(const Source& source) {
  const Task& line = source.line;
  const Item& last = line.terms.back();
  const std::string_view text = last.text;
  const size_t letter = kernel::WordStart(text, text.size());
  const bool may_be_house =
      line.instance.habits->number_follows_street && kernel::HasDigit(text.substr(letter));
  if (may_be_house) return {};
  const std::span<const Item> others(line.terms.begin(), line.terms.end() - 1);
  const bool has_number =
      kernel::HasDigit(text.substr(0, letter)) || std::ranges::any_of(others, HasDigit);
  const bool may_begin_place =
      letter > 0 && letter + 1 == text.size() && (kernel::IsAnyLetter(text[letter]) || has_number);
  if (!may_begin_place || !line.MayBeUnfinished()) return {};
  // That of "44 Collins Parade Unit B" says which unit.
  const house_numbers::TypedNumbers numbers(*line.instance.habits, text);
  const house_numbers::Number* unit = numbers.At(letter);
  const bool is_unit =
      unit != nullptr && !unit->word.empty() && unit->value.data() == text.data() + letter;
  if (is_unit) return {};
  // Of "Rose House 25 h" it begins the street of number 25.
  const size_t before = kernel::WordStart(text, letter - 1);
  const std::string_view number = text.substr(before, letter - 1 - before);
  const bool is_house = kernel::IsDigit(kernel::CharAt(number, 0)) &&
                        !line.HasFormOfPostcode(number) &&
                        !line.instance.habits->number_follows_street;
  const size_t start = is_house ? before : letter;
  const Item rest{std::string(kernel::Trim(text.substr(0, start))), {}, last.number};
  const bool says_place = HasLetter(rest) || line.HasFormOfPostcode(rest.text);
  if (!says_place && line.terms.size() == 1) return {};

  Reading apart = line;
  Item& next = apart.terms.back();
  next.text = next.text.substr(start) + '*';
  if (!is_house) next.filter = {kAnyPlace, kAnyPostcode};
  if (!rest.text.empty()) apart.terms.insert(apart.terms.end() - 1, rest);
  apart.is_begun = true;
  return apart;
}

// Of "12 hihg stret anytwon" both are misspelt.
Reading WithTownMisspelt(const Source& source) {
  constexpr size_t kFewTerms = 3;  // more differences would take the work that other ways need
  const Task& line = source.line;
  const std::span<const Item> others(line.terms.begin(), line.terms.end() - 1);
  // "339 h" is no house 339 anywhere in Highgate, and digits are a district or postcode.
  const bool has_town = std::ranges::any_of(others, HasLetter) && !HasDigit(line.terms.back());
  if (!has_town || !line.MayBeUnfinished()) return {};
  Reading reading = line;
  reading.terms.back().filter = {kAnyPlace};
  reading.most_differences = line.terms.size() > kFewTerms ? 2 : 3;
  reading.only_if_all_fits = source.is_known;
  // "80 Barndon Street" is no firm in a town called Street, if there is anything like it.
  reading.needs_house = std::ranges::any_of(
      line.terms, [](const Item& term) { return kernel::IsDigit(kernel::CharAt(term.text, 0)); });
  return reading;
}

// Of "6 albert steret hebden" the street is misspelt and the town still being typed.
Reading WithTownBegun(const Source& source) {
  Reading reading = WithTownMisspelt(source);
  if (reading.terms.empty() || source.search.LastNamesPlace()) return {};
  std::string& town = reading.terms.back().text;
  const bool may_be_direction =
      town.size() == 1 && kernel::IsAmong(kernel::ToUpper(town.front()), "NSEW");
  town += '*';
  reading.is_begun = true;
  return may_be_direction ? Reading() : reading;
}

Reading WithPlaceBegun(const Source& source) { return WithBegun(source, kAnyPlace); }
Reading WithPostcodeBegun(const Source& source) { return WithBegun(source, kAnyPostcode); }

}  // namespace single_line
