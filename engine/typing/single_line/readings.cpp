// The table of the ways to read a line stands at the end, behind the changes that it names.
#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/tokeniser/country_table.h"
#include "engine/typing/single_line/line_terms.h"
#include "engine/typing/single_line/readings.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

constexpr dictionary::FilterElement kAnyPlace = {datafiles::kPlace},
                                    kAnyPostcode = {datafiles::kPostcode};
constexpr size_t kFewestTerms = 3;  // to leave one out: a street and its town say enough

bool HasLetter(const Item& term) { return kernel::HasLetter(term.text); }
bool HasDigit(const Item& term) { return kernel::HasDigit(term.text); }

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

// Looks for some terms only below what the others name. "12" and "Flat 2" name nothing by
// themselves.
Reading WithTermsBelow(const Task& line, Reading reading, std::vector<uint16_t> terms) {
  bool has_name = false;
  for (uint16_t term = 0; !terms.empty() && term < reading.terms.size(); ++term) {
    const house_numbers::TypedNumbers numbers(*line.instance.habits, reading.terms[term].text);
    has_name |= std::ranges::count(terms, term) == 0 && !numbers.AreAll();
  }
  reading.below = std::move(terms);
  return has_name ? reading : Reading();
}

// Whether the last word may still be typed, and going on with it can be of any use.
bool MayEndUnfinished(const Source& source) {
  const Task& line = source.line;
  return line.MayBeUnfinished() && source.search.MayFailByOnly(line.terms.size() - 1);
}

// A term and the one before it have become one, with this text.
Reading JoinedBefore(const Task& line, size_t behind, const std::string& text) {
  Reading reading = line;
  reading.terms[behind - 1].text = text;
  reading.terms.erase(reading.terms.begin() + static_cast<ptrdiff_t>(behind));
  return reading;
}

// Of "High Street 2" and "14" the 2 may be a unit where units go first: then the street is the
// 14's.
bool GiveStreetToNext(const Task& line, Item& street, Item& next) {
  const house_numbers::Habits& habits = *line.instance.habits;
  const house_numbers::TypedNumbers numbers(habits, street.text), of_next(habits, next.text);
  const house_numbers::Number* unit = numbers.House();
  const bool ends_street =
      unit != nullptr && !numbers.AreAll() && street.text.ends_with(unit->whole);
  const bool is_house =
      of_next.AreAll() && of_next.House() != nullptr && !line.HasFormOfPostcode(next.text);
  if (!ends_street || !is_house) return false;
  const size_t name_end = street.text.size() - unit->whole.size();
  next.text.append(" ").append(street.text, 0, name_end);
  street.text.erase(0, name_end);
  return true;
}

// The last term that may be a postcode. The first one is a house number.
const Item* FindPostcode(const Task& line) {
  for (size_t term = line.terms.size(); term-- > 1;) {
    if (line.HasFormOfPostcode(line.terms[term].text)) return &line.terms[term];
  }
  return nullptr;
}

// People know their street better than its postcode, and their town better than its state.
const Item* FindDoubtedTerm(const Source& source) {
  const Task& line = source.line;
  if (const Item* postcode = FindPostcode(line)) {
    const auto term = static_cast<size_t>(postcode - line.terms.data());
    return source.search.MayFailByOnly(term) ? postcode : nullptr;
  }
  const Item& last = line.terms.back();
  return source.search.UnknownAsTyped().empty() && !HasDigit(last) ? &last : nullptr;
}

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

// Behind a street comes its town, rather than one of its firms that is called like the town: "6
// Gemini Close, Charl". And "40 High Street, Ross" is in Ross On Wye, rather than a pub called The
// Rose. The postcodes follow: in Ireland the d of "3 Sample Road, d" begins those of its
// neighbours.
template <const dictionary::FilterElement& kElement>
Reading WithBegun(const Source& source) {
  if (source.line.terms.size() == 1 || !MayEndUnfinished(source)) return {};
  Reading reading = WithLastOpen(source.line);
  reading.terms.back().filter = {kElement};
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

// The line with the texts that `write` has for its terms; it gives an empty one for most.
template <typename Write>
Reading WithOtherTexts(const Task& line, Write write) {
  Reading other;
  for (size_t term = 0; term < line.terms.size(); ++term) {
    const std::string text = write(line.terms[term].text);
    if (text.empty()) continue;
    if (other.terms.empty()) other = line;
    other.terms[term].text = text;
  }
  return other;
}

Reading WithPostOfficeBox(const Source& source) {
  return WithOtherTexts(source.line, [&](std::string_view text) {
    return house_numbers::WithPostOfficeBox(*source.line.instance.habits, text);
  });
}

// "Postfach 12 34" is box 1234.
Reading WithBoxInOne(const Source& source) {
  const auto in_one = [&](std::string_view text) {
    const size_t start = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsDigit(c); });
    const size_t end = house_numbers::EndOfBoxNumber(text, start);
    std::string number(text.substr(start, end - start));
    const bool has_groups = std::erase_if(number, [](char c) { return !kernel::IsDigit(c); }) > 0;
    const std::string_view name = kernel::LastWord(kernel::Trim(text.substr(0, start)));
    const bool is_box =
        has_groups && !name.empty() &&
        std::ranges::any_of(source.line.instance.box_types, [&](std::string_view type) {
          return kernel::EqualNoCase(kernel::LastWord(type), name);
        });
    return is_box ? std::string(text).replace(start, end - start, number) : std::string();
  };
  return WithOtherTexts(source.line, in_one);
}

// "25/2 High Street" may be flat 2 of number 25.
Reading WithUnitFirst(const Source& source) {
  const Task& line = source.line;
  Reading other = line;
  bool is_other = false;
  for (size_t term = 0; term < other.terms.size(); ++term) {
    Item& item = other.terms[term];
    if (line.instance.habits->unit_goes_first) {
      is_other |= term > 0 && GiveStreetToNext(line, other.terms[term - 1], item);
    } else if (item.text.find('/') != item.text.npos) {
      const std::string text = house_numbers::WithUnitFirst({*line.instance.habits, item.text});
      if (!text.empty()) item.text = text;
      is_other |= !text.empty();
    }
  }
  return is_other ? other : Reading();
}

// "500 5th Ave" for "500 Fifth Ave", and the other way round.
Reading WithOtherNumber(const Source& source) {
  const auto write = [&](std::string_view text) {
    return house_numbers::WithOtherNumber(*source.line.instance.habits, text);
  };
  return WithOtherTexts(source.line, write);
}

// "20 W 42nd St" for "20 w 42 st", and "120 4 Ave SW" for "120 4th ave sw".
Reading WithOtherEnding(const Source& source) {
  const house_numbers::Habits& habits = *source.line.instance.habits;
  if (!habits.has_directions) return {};
  const auto write = [&](std::string_view text) {
    const house_numbers::TypedNumbers numbers(habits, text);
    const house_numbers::Number* house = numbers.House();
    const std::string_view street = house != nullptr ? numbers.Behind(*house) : text;
    const std::string other = house_numbers::WithOtherEnding(street);
    return other.empty() ? other : std::string(text.begin(), street.begin()) + other;
  };
  return WithOtherTexts(source.line, write);
}

// The data may have South Lake Shore Dr as Lake Shore Dr S, and "104 main st n" as N Main St, of
// which the n has been cut off.
Reading WithDirectionMoved(const Source& source) {
  const Task& line = source.line;
  const house_numbers::Habits& habits = *line.instance.habits;
  // Where names have the word, Main Street Upper is not looked for in another way.
  if (!habits.has_directions && source.search.UnknownAsTyped().empty()) return {};
  const auto with_moved = [&](std::string_view text) {
    const size_t house = kernel::SkipWhile(text, 0, kernel::IsDigit);
    const size_t street = house > 0 ? kernel::SkipBlanks(text, house) : 0;
    const std::string moved = house_numbers::WithDirectionMoved(habits, text.substr(street));
    return moved.empty() ? moved : std::string(text.substr(0, street)) + moved;
  };
  Reading reading = WithOtherTexts(line, with_moved);
  for (size_t term = 1; term < line.terms.size() && reading.terms.empty(); ++term) {
    const Item &street = line.terms[term - 1], &direction = line.terms[term];
    const bool is_cut_off = street.number == direction.number && HasLetter(street) &&
                            house_numbers::MayStandAtEitherEnd(habits, direction.text);
    if (!is_cut_off) continue;
    reading = JoinedBefore(line, term, with_moved(street.text + " " + direction.text));
  }
  return reading;
}

Reading WithPlainNumbers(const Source& source) {
  const auto in_digits = [&](std::string_view text) {
    return house_numbers::WithPlainNumbers(*source.line.instance.habits, text);
  };
  return WithOtherTexts(source.line, in_digits);
}

// Spreadsheets lose the 0 of "Lange Str. 12, 05301 Probestadt". The first number of a line is the
// house's.
Reading WithZeroOfPostcode(const Source& source) {
  constexpr size_t kFewestDigits = 3, kDigitsOfZip = 5;
  const Task& line = source.line;
  const bool has_forms = !line.instance.settings.postcode_templates.empty();
  const auto lacks_zero = [&](std::string_view digits) {
    const std::string whole = "0" + std::string(digits);
    return digits.size() >= kFewestDigits &&
           (has_forms ? !line.HasFormOfPostcode(digits) && line.HasFormOfPostcode(whole)
                      : whole.size() == kDigitsOfZip);
  };
  bool has_house = false;
  return WithOtherTexts(line, [&](std::string_view text) {
    for (size_t word = 0; word < text.size();
         word = kernel::SkipBlanks(text, kernel::WordEnd(text, word))) {
      const size_t end = kernel::SkipWhile(text, word, kernel::IsDigit);
      if (end == word) continue;
      const bool is_number = !kernel::IsAnyLetter(kernel::CharAt(text, end));
      if (std::exchange(has_house, true) && is_number &&
          lacks_zero(text.substr(word, end - word))) {
        return std::string(text).insert(word, "0");
      }
    }
    return std::string();
  });
}

// "Musterstadt-Beispielhausen" is a town with its district, and "1010-102 St" may be a house in
// 102 St where "10-102 Oak St" is a unit.
Reading WithHyphensParted(const Source& source) {
  using house_numbers::Habits;
  const bool joins_numbers = source.line.instance.habits->hyphen == Habits::Hyphen::kUnitAndHouse;
  Reading reading = source.line;
  bool is_other = false;
  for (uint16_t term = 0; term < reading.terms.size(); ++term) {
    std::string& text = reading.terms[term].text;
    const bool is_unknown = std::ranges::count(source.search.UnknownAsTyped(), term) > 0;
    for (size_t at = text.find('-'); at != text.npos; at = text.find('-', at + 1)) {
      const char before = at > 0 ? text[at - 1] : ' ', next = kernel::CharAt(text, at + 1);
      const bool joins_parts =
          (is_unknown && kernel::IsAnyLetter(before) && kernel::IsAnyLetter(next)) ||
          (joins_numbers && kernel::IsDigit(before) && kernel::IsDigit(next));
      if (joins_parts) text[at] = ' ';
      is_other |= joins_parts;
    }
  }
  return is_other ? reading : Reading();
}

// People write "BP 77, 75011 Paris Cedex 11" also where the box is in Paris itself.
Reading WithCedexBelow(const Source& source) {
  constexpr std::string_view kCedex = "cedex";
  const Task& line = source.line;
  Reading reading;
  std::vector<uint16_t> below;
  for (const Item& term : line.terms) {
    const size_t cedex = std::min(kernel::FindNoCase(term.text, kCedex), term.text.size());
    Item town = term;
    town.text = kernel::Trim(std::string_view(town.text).substr(0, cedex));
    if (!town.text.empty()) reading.terms.push_back(town);
    if (cedex == term.text.size()) continue;
    below.push_back(static_cast<uint16_t>(reading.terms.size()));
    reading.terms.push_back({term.text.substr(cedex), {}, term.number});
  }
  return WithTermsBelow(line, std::move(reading), std::move(below));
}

// The data have "12, 3 hoog" as 12-3, with or without a comma.
Reading WithFloorAsAddition(const Source& source) {
  const Task& line = source.line;
  const house_numbers::Habits& habits = *line.instance.habits;
  if (habits.hyphen != house_numbers::Habits::Hyphen::kAddition) return {};
  const auto with_floor = [&](std::string_view text) {
    return house_numbers::WithFloorAsAddition({habits, text});
  };
  Reading other = WithOtherTexts(line, with_floor);
  for (size_t term = 1; term < line.terms.size() && other.terms.empty(); ++term) {
    const std::string joined = with_floor(line.terms[term - 1].text + " " + line.terms[term].text);
    if (!joined.empty()) other = JoinedBefore(line, term, joined);
  }
  return other;
}

// The comma may belong to a name that the dictionary only knows whole.
Reading WithNameJoined(const Source& source) {
  const Task& line = source.line;
  const std::vector<uint16_t>& unknown = source.search.UnknownAsTyped();
  const auto behind = std::ranges::find_if(unknown, [](uint16_t term) { return term > 0; });
  if (behind == unknown.end()) return {};
  const std::string name = line.terms[*behind - 1u].text + " " + line.terms[*behind].text;
  return JoinedBefore(line, *behind, name);
}

// An address that has all the rest as it was typed comes before the misspelt names that could be
// meant there.
Reading WithoutDoubtedTerm(const Source& source) {
  const Task& line = source.line;
  const Item* doubted = line.IsExact() ? nullptr : FindDoubtedTerm(source);
  if (doubted == nullptr || line.terms.size() < kFewestTerms) return {};
  Reading reading;
  const bool is_postcode = line.HasFormOfPostcode(doubted->text);
  for (const Item& term : line.terms) {
    if (&term == doubted) continue;
    reading.terms.push_back(term);
    // In the place of the wrong town there has to be another one.
    const bool is_place = &term + 1 == doubted && !is_postcode && term.filter.empty();
    if (is_place) reading.terms.back().filter = {kAnyPlace};
  }
  reading.doubted = *doubted;
  return reading;
}

// The data may have another word for the unit of "apt 2, sample road", or none.
Reading WithUnitBelow(const Source& source) {
  const Task& line = source.line;
  std::vector<uint16_t> units;
  for (uint16_t term = 0; term < line.terms.size(); ++term) {
    if (line.IsUnit(term)) units.push_back(term);
  }
  return WithTermsBelow(line, line, std::move(units));
}

// The term that has the house's number and more, "12 high street", or the end.
std::vector<Item>::const_iterator FindStreetOfHouse(const Task& line) {
  return std::ranges::find_if(line.terms, [&](const Item& term) {
    const house_numbers::TypedNumbers numbers(*line.instance.habits, term.text);
    return numbers.House() != nullptr && !numbers.AreAll();
  });
}

// People write who lives there in front of an address, and further names behind the street. One
// that has all the rest as it was typed comes before the misspelt names that could be meant.
Reading WithNamesBesideBelow(const Source& source) {
  const Task& line = source.line;
  const auto street = FindStreetOfHouse(line);
  const bool has_street = street != line.terms.end();
  if (line.IsExact() || !has_street || line.terms.size() < kFewestTerms) return {};
  // "NSW 2998" is no street, though its number may be a house's.
  const house_numbers::Habits& habits = *line.instance.habits;
  if (kernel::IsDigit(street->text.front()) == habits.number_follows_street) return {};
  // Behind "258 Mill" and "21 impasse du Moulin" the rest of a misspelt street may follow.
  const bool is_whole = !habits.type_leads &&
                        habits.words.Has(settings::WordKind::kType, kernel::LastWord(street->text));
  const bool is_first = street == line.terms.begin();
  if (is_first && !is_whole) return {};
  std::vector<uint16_t> names;
  const auto end = is_first ? street + 2 : street;
  for (auto name = is_first ? street + 1 : line.terms.begin(); name != end; ++name) {
    // The "2nd floor", "G1A" or "C" of the house is looked for as what it is.
    const bool may_be_unit = HasDigit(*name) || kernel::LastWord(name->text).size() == 1 ||
                             !house_numbers::TypedNumbers(habits, name->text).All().empty();
    if (!may_be_unit) names.push_back(static_cast<uint16_t>(name - line.terms.begin()));
  }
  return WithTermsBelow(line, line, std::move(names));
}

// "bakery, high street": the dictionary knows the Sample Bakery only by its first word. And "12
// mill rd, anytown" is in Old Mill Rd, if Anytown has no Mill Rd.
Reading WithNamesBelow(const Source& source) {
  const Task& line = source.line;
  if (line.IsExact()) return {};
  std::vector<uint16_t> names = source.search.UnknownAsTyped();
  const bool are_known = names.empty();
  if (are_known) {
    const auto street = FindStreetOfHouse(line);
    names = {static_cast<uint16_t>(street != line.terms.end() ? street - line.terms.begin() : 0)};
  }
  std::erase_if(names, [&](uint16_t term) { return line.IsRoute(term); });
  Reading reading = WithTermsBelow(line, line, std::move(names));
  reading.only_if_all_fits = are_known;
  return reading;
}

// Of "3rd Avenue, Anytown" the town is left, if that has but a 2nd Avenue.
Reading WithNamesLeft(const Source& source) {
  Reading reading = WithNamesBelow(source);
  reading.only_if_all_fits = false;
  return reading;
}

// "5 rue Louis Pasteur", where that is Rue Pasteur.
Reading WithForenameBelow(const Source& source) {
  const Task& line = source.line;
  const house_numbers::Habits& habits = *line.instance.habits;
  if (line.IsExact() || source.search.UnknownAsTyped().empty()) return {};
  // "5 rue Saint-Jean de" is still being typed.
  const uint16_t street = source.search.UnknownAsTyped().front();
  if (street + 1u == line.terms.size()) return {};
  const std::string_view text = line.terms[street].text;
  const auto next_word = [&](size_t word) {
    return kernel::SkipBlanks(text, kernel::WordEnd(text, word));
  };
  const auto is_type = [&](size_t word) {
    return habits.words.Has(settings::WordKind::kLeadingType,
                            text.substr(word, kernel::WordEnd(text, word) - word));
  };
  size_t type = 0;
  while (type < text.size() && !is_type(type)) type = next_word(type);
  // What stands before the 13 of "Route Départementale 13" is no forename.
  const size_t forename = next_word(type), surname = next_word(forename);
  if (!kernel::IsAnyLetter(kernel::CharAt(text, surname))) return {};
  Reading reading = line;
  reading.terms[street].text.erase(forename, surname - forename);
  reading.terms.push_back({std::string(kernel::Trim(text.substr(forename, surname - forename))),
                           {},
                           line.terms[street].number});
  return WithTermsBelow(line, reading, {static_cast<uint16_t>(line.terms.size())});
}

// "Dijkweg 3, Voorbeeldstad", where that street is in the next town: each of the two is better than
// nothing. A misspelt one is not: the France of another country's address would be Prance Gardens.
Reading OnlyAsTyped(const Source& source) {
  if (source.line.IsExact()) return {};
  Reading reading = source.line;
  reading.only_as_typed = true;
  reading.needs_house = true;
  reading.most_differences = 1;  // with none, those that are found have to meet
  return reading;
}

// Beside "OH 43990" and "05301 Probestadt" too. The first number of a line is a house's.
bool HasPostcode(const Task& line) {
  const auto holds_postcode = [&](const Item& term) {
    return kernel::AnyWord(term.text,
                           [&](std::string_view word) { return line.HasFormOfPostcode(word); });
  };
  return FindPostcode(line) != nullptr ||
         std::any_of(line.terms.begin() + 1, line.terms.end(), holds_postcode);
}

// Who types the next town knows the postcode: the house of "45 Ocean Street, Banyan 4992" is in
// Banyan Heads.
Reading WithoutDoubtedTown(const Source& source) {
  const Task& line = source.line;
  if (line.IsExact() || !HasPostcode(line)) return {};
  Reading reading = line;
  const auto street = FindStreetOfHouse(line) - line.terms.begin();
  for (auto term = reading.terms.begin() + street; term != reading.terms.end(); ++term) {
    // "05999 musterstadt" is one term. What follows it is doubted before the town.
    const size_t end = kernel::WordEnd(term->text, 0);
    const bool has_postcode =
        term + 1 == reading.terms.end() && line.HasFormOfPostcode(term->text.substr(0, end));
    Item town = *term;
    if (has_postcode) town.text.erase(0, kernel::SkipBlanks(town.text, end));
    if (town.text.size() < 2 || HasDigit(town)) continue;
    has_postcode ? term->text.resize(end) : void(reading.terms.erase(term));
    reading.doubted = std::move(town);
    reading.needs_house = true;
    return reading.terms.size() > 1 ? reading : Reading();
  }
  return {};
}

// Leaves out the names that pass the test. Where the data have a part of one, that stands apart:
// "United States | of America".
template <typename Test>
Reading WithoutNames(const Task& line, Test is_left_out) {
  Reading reading = line;
  reading.terms.clear();
  for (size_t start = 0; start < line.terms.size();) {
    size_t end = start;
    std::string name;
    for (size_t next = start;
         next < line.terms.size() && line.terms[next].number == line.terms[start].number; ++next) {
      name.append(name.empty() ? "" : " ").append(line.terms[next].text);
      if (is_left_out(name)) end = next + 1;
    }
    if (end == start) reading.terms.push_back(line.terms[end++]);
    start = end;
  }
  const bool says_enough = reading.terms.size() > 1 && reading.terms.size() < line.terms.size();
  return says_enough ? reading : Reading();
}

// The data may have another name for their country, or none.
Reading WithoutCountry(const Source& source) {
  constexpr size_t kLongestCode = 3;
  const BKGInstance& instance = source.line.instance;
  const bool has_postcode = HasPostcode(source.line);
  bool may_be_part = false;
  Reading reading = WithoutNames(source.line, [&](std::string_view name) {
    const auto found = instance.countries->names.find(tokeniser::NameKey(name));
    const bool is_own =
        found != instance.countries->names.end() &&
        (found->second.kind == instance.kind || TOKIsAliasOf(found->second.kind, instance.kind));
    // There is a Newport in England as well as in Wales, but the UK is all of it.
    may_be_part |= is_own && name.size() > kLongestCode && !has_postcode;
    return is_own;
  });
  reading.is_perhaps_other |= may_be_part;
  return reading;
}

// The data need not have counties. Without its postcode "Newport, Shropshire" may be another one.
Reading WithoutCounty(const Source& source) {
  if (!HasPostcode(source.line)) return {};
  Reading reading = WithoutNames(source.line, [&](std::string_view name) {
    return settings::NamesCounty(source.line.instance.habits->words, name);
  });
  reading.lacks_region = true;
  return reading;
}

constexpr Way kWays[] = {
    // box 5, anytown ny
    {"post office's box", Step::kAsTyped, Cut::kAnew, WithPostOfficeBox, Found::kWhole, true},
    // postfach 12 34, musterstadt
    {"box in groups", Step::kAsTyped, Cut::kAnew, WithBoxInOne, Found::kWhole, true},
    // dijkweg 12 3 hoog, proefdam
    {"floor as addition", Step::kAsTyped, Cut::kAnew, WithFloorAsAddition, Found::kWhole, true},
    // 12 high street, anytown
    {"as typed", Step::kAsTyped, Cut::kCommas, nullptr, Found::kWhole},
    // 108 main s
    {"direction begun", Step::kAsTyped, Cut::kCommas, WithDirectionBegun, Found::kNever},
    // 12 high stre
    {"name begun", Step::kAsTyped, Cut::kCommas, WithLoneNameBegun, Found::kWhole},
    // 3 avenue de la gare 96100 v
    {"last letter apart", Step::kAsTyped, Cut::kAnew, WithLastLetterApart, Found::kAll, true},
    // 12 high street anytown
    {"by names", Step::kAsTyped, Cut::kNames, nullptr, Found::kWhole},
    // 12 high street, anytown, uk
    {"country left out", Step::kAsTyped, Cut::kNames, WithoutCountry, Found::kWhole, true},
    // 12 high street, samplebury, norfolk, ab2 4ja
    {"county left out", Step::kAsTyped, Cut::kNames, WithoutCounty, Found::kWhole, true},
    // 500 fifth ave; a 5th St that is found first lacks the "ave"
    {"other number in a name", Step::kAsTyped, Cut::kAnew, WithOtherNumber, Found::kWhole},
    // 20 w 42 st
    {"other ending of a number", Step::kAsTyped, Cut::kAnew, WithOtherEnding, Found::kNames, true},
    // 200 main st apt 4b anytown, where no flat is called so
    {"unit below the rest", Step::kAsTyped, Cut::kNames, WithUnitBelow, Found::kAll},
    // 25/2 high street anytown; number 27 has no flat 7, and then "7/27" is no number 7
    {"unit first", Step::kAsTyped, Cut::kNames, WithUnitFirst, Found::kAll, true},
    // hauptstr. 5, musterstadt-beispielhausen
    {"hyphen between places", Step::kAsTyped, Cut::kAnew, WithHyphensParted, Found::kWhole, true},
    // hauptstr. 5, 5999 musterstadt
    {"zero of the postcode", Step::kAsTyped, Cut::kNames, WithZeroOfPostcode, Found::kWhole, true},
    // 5 south lake shore dr
    {"direction moved", Step::kAsTyped, Cut::kNames, WithDirectionMoved, Found::kWhole, true},
    // bp 77, villexemple cedex
    {"cedex below", Step::kAsTyped, Cut::kNames, WithCedexBelow, Found::kAll},
    // 12 high street anyt
    {"place begun", Step::kAsTyped, Cut::kNames, WithBegun<kAnyPlace>, Found::kWhole},
    // 12 high street anytown ab1
    {"postcode begun", Step::kAsTyped, Cut::kNames, WithBegun<kAnyPostcode>, Found::kWhole},
    // flat 2, 25 high st
    {"name of several begun", Step::kAsTyped, Cut::kCommas, WithNameBegun, Found::kAll},
    // urb las muestras 4 cal
    {"by names, name begun", Step::kAsTyped, Cut::kNames, WithNameBegun, Found::kAll},
    // 104 main st, sam on
    {"streets and places begun", Step::kAsTyped, Cut::kPlaces, WithLaterNamesBegun,
     Found::kSomething},
    // 1 rue paul, jean et luc exemple, villexemple
    {"comma within a name", Step::kAsTyped, Cut::kCommas, WithNameJoined, Found::kSomething, true},
    // 12 high street anytown ab9 9zz
    {"postcode or state wrong", Step::kAsTyped, Cut::kNames, WithoutDoubtedTerm, Found::kWhole},
    // mrs king 5 mount street, testwick
    {"names beside below", Step::kAsTyped, Cut::kNames, WithNamesBesideBelow, Found::kName, false,
     Found::kAddress},

    // 25 hihg stret any
    {"misspelt, town begun", Step::kMisspelt, Cut::kTown, WithTownBegun, Found::kAll},
    // flat one, 25 hihg street
    {"misspelt, number in words", Step::kMisspelt, Cut::kAnew, WithPlainNumbers, Found::kNames},
    // 12 hihg street, ab1 2cd
    {"misspelt", Step::kMisspelt, Cut::kCommas, nullptr, Found::kNames},
    // 12 bolton raod anytown
    {"misspelt before its places", Step::kMisspelt, Cut::kPlaces, nullptr, Found::kNames},
    // 12 hgih stret anytown ab1 2cd
    {"misspelt by names", Step::kMisspelt, Cut::kNames, nullptr, Found::kNames},
    // 25 hihg stret anytwon
    {"town misspelt too", Step::kMisspelt, Cut::kLastWord, WithTownMisspelt, Found::kNames},

    // 45 ocean street banyan 4992
    {"town wrong", Step::kAsTyped, Cut::kNames, WithoutDoubtedTown, Found::kAll, true},
    // 5 rue louis pasteur, villexemple
    {"forename too many", Step::kAsTyped, Cut::kNames, WithForenameBelow, Found::kName},
    // 99 high street xx 2, anytown
    {"by names, in part", Step::kMissing, Cut::kNames, nullptr, Found::kAddress},
    // maple tower, 400 king st w u 3, sample bay
    {"in part", Step::kMissing, Cut::kCommas, nullptr, Found::kAddress},
    // 12 xyz street, anytown
    {"names below the rest", Step::kAsTyped, Cut::kNames, WithNamesBelow, Found::kSomething},
    // 3 mill lane, samplebury
    {"anything", Step::kAnything, Cut::kNames, OnlyAsTyped, Found::kName},
    // 8 market pllace, eh
    {"misspelt and begun", Step::kMisspelt, Cut::kNames, WithNameBegunToo, Found::kSomething},
    // 3e otterstraat 5, dassendam
    {"names left", Step::kAsTyped, Cut::kNames, WithNamesLeft, Found::kSomething},
};

}  // namespace

std::span<const Way> WaysToRead() { return kWays; }

}  // namespace single_line
