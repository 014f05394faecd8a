// Readings that write the line as the data may have it.
#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/typing/single_line/reading_changes.h"

namespace single_line {
namespace {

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

// A term and the one before it have become one, with this text.
Reading JoinedBefore(const Task& line, size_t behind, const std::string& text) {
  Reading reading = line;
  reading.terms[behind - 1].text = text;
  reading.terms.erase(reading.terms.begin() + static_cast<ptrdiff_t>(behind));
  return reading;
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

}  // namespace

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

}  // namespace single_line
