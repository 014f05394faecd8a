// A text with its numbers written in the ways in which data keep them.
#include <algorithm>
#include <functional>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/number_words.h"
#include "kernel/text/scanning.h"

namespace house_numbers {
namespace {

// The text with another one in place of a part.
std::string Replaced(std::string_view text, std::string_view part, std::string_view other) {
  return std::string(text.begin(), part.begin()).append(other).append(part.end(), text.end());
}

// The text without the words for units, and its numbers as `add_number` writes them.
template <typename AddNumber>
std::string Rewritten(const TypedNumbers& numbers, AddNumber add_number) {
  std::string parts;
  auto add = [&](std::string_view part) { (parts += parts.empty() ? "" : " ") += part; };
  auto add_words = [&](std::string_view words) {
    words.remove_prefix(kernel::SkipWhile(words, 0, std::not_fn(kernel::IsAlnum)));
    words =
        words.substr(0, kernel::SkipBackWhile(words, words.size(), std::not_fn(kernel::IsAlnum)));
    if (!words.empty()) add(words);
  };
  std::string_view rest = numbers.Text();
  for (const Number& number : numbers.All()) {
    add_words({rest.begin(), number.whole.begin()});
    const bool is_name = number.counts == Counts::kNothing && number.addition.empty();
    if (is_name) {
      add(number.whole);  // "5th", "RR 2"
    } else {
      add_number(number, add);
    }
    rest = {number.whole.end(), rest.end()};
  }
  add_words(rest);
  return parts;
}

// "1b 14" for "Unit 1b/14", and "35 05-12" for "Blk 35, Unit 05-12".
std::string WithoutUnitWords(const TypedNumbers& numbers) {
  return Rewritten(numbers, [&](const Number& number, auto add) {
    std::string value(UsualName(numbers.ReadBy(), number.value));
    if (IsDigit(CharAt(number.addition, 0))) value += ' ';  // "10 1/2" is no 101
    add(value.append(number.addition));
  });
}

// "12High", but neither "12th", "12bis" nor "1F2".
bool LacksBlank(const Habits& habits, std::string_view word, size_t digits) {
  const std::string_view name = word.substr(digits);
  return digits > 0 && name.size() > 1 && std::ranges::all_of(name, IsAnyLetter) &&
         !StartsWithOrdinal(word) && !IsAddition(habits, name) &&
         !habits.words.Has(WordKind::kOrdinalEnding, name);
}

// The text itself if its last word says something.
std::string_view WithoutLastBegun(const Habits& habits, std::string_view typed) {
  constexpr size_t kShortestClear = 3;
  // The point of "no." and "apt." says no more than they do.
  const std::string_view text =
      typed.substr(0, kernel::SkipBackWhile(typed, typed.size(), std::not_fn(kernel::IsAlnum)));
  const size_t start = kernel::WordStart(text, text.size());
  const std::string_view last = text.substr(start);
  const auto is_part_of = [&](WordKind kind) {
    return habits.words.BegunBy(kind, last) != nullptr && !habits.words.Has(kind, last);
  };
  const bool may_end_name =
      start > 0 && (last.size() < kShortestClear || is_part_of(WordKind::kDirection));
  const bool is_begun =
      std::ranges::all_of(last, IsAnyLetter) &&
      (may_end_name || is_part_of(WordKind::kType) || MayNameNumber(habits, last));
  if (!is_begun) return typed;
  // The a of "12 a" and "flat 2 a" names another house or flat. That of "12 high street 2998 a" and
  // the floor of "1st floor" don't.
  const TypedNumbers numbers(habits, text);
  const Number* number = numbers.At(start);
  const bool says_nothing = number == nullptr || last.data() == number->word.data() ||
                            (number->counts == Counts::kHouse && number != numbers.House());
  return says_nothing ? kernel::Trim(text.substr(0, start)) : typed;
}

}  // namespace

std::string WithLetterJoined(const TypedNumbers& numbers) {
  const Number* house = numbers.House();
  if (house == nullptr || !house->addition.empty()) return {};
  const std::string_view text = numbers.Text(), behind(house->whole.end(), text.end());
  const bool has_letter =
      behind.starts_with(' ') && IsAnyLetter(CharAt(behind, 1)) && CharAt(behind, 2) == ' ';
  return has_letter ? Replaced(text, behind.substr(0, 1), "") : std::string();
}

std::string WithoutUnits(const TypedNumbers& numbers) {
  if (std::ranges::none_of(numbers.All(), &Number::IsWithinHouse))
    return std::string(numbers.Text());
  const std::string rest = Rewritten(numbers, [&](const Number& number, auto add) {
    if (!number.IsWithinHouse()) add(number.whole);
  });
  return rest.empty() ? std::string(numbers.Text()) : rest;
}

std::string WithPartsApart(const TypedNumbers& numbers) {
  return Rewritten(
      numbers, [&](const Number& number, auto add) { ForEachRun(numbers.ReadBy(), number, add); });
}

std::string WithAdditionJoined(const TypedNumbers& numbers) {
  const Number* house = numbers.House();
  if (house == nullptr || house->addition.empty()) return {};
  const bool may_be_number = numbers.ReadBy().hyphen == Hyphen::kAddition;
  const bool is_number = DigitsAt(house->addition) == house->addition.size();
  const bool has_letters = house->addition.size() <= 2 && IsAnyLetter(house->addition.front()) &&
                           std::ranges::all_of(house->addition, kernel::IsAlnum);
  if (!has_letters && !(is_number && may_be_number)) return {};

  const std::string_view between(house->value.end(), house->addition.begin());
  const bool stands_apart =
      between.starts_with(' ') || between.starts_with(may_be_number ? '/' : '-');
  return stands_apart ? Replaced(numbers.Text(), between, is_number ? "-" : "") : std::string();
}

std::string WithRangeJoined(const TypedNumbers& numbers) {
  const Number* house = numbers.House();
  if (house == nullptr || !house->MayBeRange()) return {};
  const std::string_view between(house->value.end(), house->last.begin());
  return between.size() > 1 ? Replaced(numbers.Text(), between, "-") : std::string();
}

std::string WithUnitForRange(const TypedNumbers& numbers) {
  const Number* house = numbers.House();
  if (house == nullptr || !house->MayBeRange() || numbers.ReadBy().number_follows_street) return {};
  const std::string_view first = house->value, last = house->last;
  const bool are_digits = kernel::AreDigits(first) && kernel::AreDigits(last);
  const bool are_on_both_sides = are_digits && (first.back() - last.back()) % 2 != 0;
  const std::string_view between(first.end(), last.begin());
  return are_on_both_sides && between == "-" ? Replaced(numbers.Text(), between, "/")
                                             : std::string();
}

std::string WithLetterAtHouse(const TypedNumbers& numbers) {
  const Number* house = numbers.House();
  if (house != nullptr && IsLetter(house->addition)) {
    const std::string_view between(house->value.end(), house->addition.begin());
    return kernel::Trim(between) == "/" ? Replaced(numbers.Text(), between, "") : std::string();
  }
  if (house == nullptr || house->whole != house->value) return {};
  if (house > numbers.All().data()) {
    const Number& unit = house[-1];
    const bool is_letter = unit.whole == unit.value && IsLetter(unit.value) &&
                           std::string_view(unit.whole.end(), house->whole.begin()) == "/";
    if (!is_letter) return {};
    return Replaced(numbers.Text(), {unit.whole.begin(), house->whole.end()},
                    std::string(house->value).append(unit.value));
  }
  std::string_view behind = numbers.Behind(*house);
  if (!behind.starts_with(", ")) return {};
  const std::string_view letter = kernel::TakeWord(behind = behind.substr(2));
  const bool is_letter = IsLetter(letter) && !behind.empty() &&
                         !(numbers.ReadBy().has_directions &&
                           numbers.ReadBy().words.Has(WordKind::kDirection, letter));
  return is_letter ? Replaced(numbers.Text(), {house->whole.end(), letter.begin()}, "")
                   : std::string();
}

std::string WithUnitFirst(const TypedNumbers& numbers) {
  const std::span<const Number> all = numbers.All();
  if (numbers.ReadBy().unit_goes_first || all.size() < 2) return {};
  const std::string_view first = all[0].whole, second = all[1].whole;
  const bool are_two = all[0].word.empty() && all[0].counts == Counts::kUnit &&
                       all[1].counts == Counts::kHouse &&
                       std::string_view(first.end(), second.begin()) == "/";
  if (!are_two) return {};
  return Replaced(numbers.Text(), {first.begin(), second.end()},
                  std::string(second).append("/").append(first));
}

std::vector<std::string> WithOtherMarks(const TypedNumbers& numbers) {
  std::vector<std::string> texts;
  if (std::string other = WithUnitFirst(numbers); !other.empty()) texts.push_back(other);
  const std::span<const Number> all = numbers.All();
  const auto is_plain = [](const Number& number) { return number.whole == number.value; };
  if (all.size() != 2 || !numbers.AreAll() || !std::ranges::all_of(all, is_plain)) return texts;

  const std::string_view between(all[0].whole.end(), all[1].whole.begin());
  const bool may_be_range = between == "/" && numbers.ReadBy().hyphen == Hyphen::kRange;
  if (between != "/") texts.push_back(Replaced(numbers.Text(), between, "/"));
  if (may_be_range) texts.push_back(Replaced(numbers.Text(), between, "-"));
  return texts;
}

std::string WithHouseApart(const TypedNumbers& numbers) {
  const Number *unit = numbers.Find(Counts::kUnit), *other = numbers.House();
  const bool has_house_before = other != nullptr && other < unit;
  // In "#05-12" both are the unit's.
  const bool may_hold_house = numbers.ReadBy().hyphen != Hyphen::kUnit && !has_house_before;
  if (unit == nullptr || unit->word.empty() || !may_hold_house) return {};
  const std::string_view text = numbers.Text();
  const auto start = static_cast<size_t>(unit->value.data() - text.data());
  const size_t end = kernel::SkipWhile(text, start, kernel::IsAlnum);
  const size_t hyphen = kernel::SkipBlanks(text, end), house = kernel::SkipBlanks(text, hyphen + 1);
  const bool parts_numbers =
      CharAt(text, hyphen) == '-' && IsDigit(CharAt(text, end - 1)) && IsDigit(CharAt(text, house));
  const bool ends_text = kernel::SkipWhile(text, house, kernel::IsAlnum) == text.size();
  return parts_numbers && !ends_text ? Replaced(text, text.substr(end, house - end), ", ")
                                     : std::string();
}

std::string WithNameBeforeHouse(const TypedNumbers& numbers) {
  const auto is_type = [&](std::string_view word) {
    return numbers.ReadBy().words.Has(WordKind::kType, word);
  };
  for (const Number& number : numbers.All()) {
    const std::string_view before = kernel::Trim(numbers.Before(number));
    const bool follows_name = !number.word.empty() && !before.empty() &&
                              kernel::IsAlnum(before.back()) && numbers.MayBeHouse(number, false);
    std::string_view street = numbers.Behind(number);
    street = kernel::Trim(street.substr(0, street.find(',')));
    kernel::TakeWord(street);  // the St of "4 St Albans" is no type
    if (follows_name && std::ranges::any_of(kernel::Split(street, ' '), is_type))
      return Replaced(numbers.Text(), {number.word.end(), number.value.begin()}, ", ");
  }
  return {};
}

void PartNumbers(const Habits& habits, std::string& text) {
  for (size_t at = 1; habits.has_doors && at < text.size(); ++at) {
    const std::string_view before = std::string_view(text).substr(0, at),
                           behind = std::string_view(text).substr(at + 1);
    if (!kernel::IsAmong(text[at], "-/") || !IsDigit(before.back())) continue;
    const size_t floor = DigitsAt(behind);
    const char door = CharAt(behind, floor);
    // But "22-24B" are two houses.
    const bool has_letter = IsAnyLetter(door) && !kernel::IsAlnum(CharAt(behind, floor + 1)) &&
                            !IsGreater(behind, kernel::LastWord(before));
    if (floor > 0 && (kernel::IsAmong(door, "\xBA\xAA") || has_letter)) text[at] = ' ';
  }
  constexpr std::pair<char, std::string_view> kFractions[] = {
      {'\xBC', " 1/4"}, {'\xBD', " 1/2"}, {'\xBE', " 3/4"}};
  for (const auto& [sign, digits] : kFractions) {
    for (size_t at = 0; (at = text.find(sign, at)) != std::string::npos;) {
      text.replace(at, 1, digits.substr(kernel::StartsWord(text, at) ? 1 : 0));
    }
    if (habits.unit_goes_first) continue;  // "3-1/2 High Street" may be in house 2
    for (size_t at = 1; (at = text.find(digits.substr(1), at)) != std::string::npos; ++at) {
      const bool is_behind_number = at > 1 && text[at - 1] == '-' && kernel::IsDigit(text[at - 2]);
      const bool ends_there = !kernel::IsDigit(kernel::CharAt(text, at + digits.size() - 1));
      if (is_behind_number && ends_there) text[at - 1] = ' ';
    }
  }
}

std::string WithUnitMarked(const TypedNumbers& numbers) {
  constexpr size_t kLongestUnit = 3;  // behind a name, where it may be a postcode
  const Habits& habits = numbers.ReadBy();
  const Number* house = numbers.House();
  if (habits.number_follows_street || house == nullptr) return {};
  const auto leads_street = [&](std::string_view word) {
    return habits.words.Has(WordKind::kLeadingType, word);
  };
  for (const Number& number : numbers.All()) {
    if (&number <= house || number.counts != Counts::kHouse) continue;
    const std::string_view street(house->whole.end(), number.whole.begin());
    const std::string_view behind = kernel::Trim(numbers.Behind(number));
    const std::string_view last = kernel::LastWord(kernel::Trim(street));
    const bool ends_street = habits.words.Has(WordKind::kType, last) ||
                             habits.words.Has(WordKind::kDirection, last) ||
                             (number.whole.size() <= kLongestUnit &&
                              std::ranges::any_of(kernel::Split(street, ' '), leads_street));
    const bool ends_line = behind.empty() || behind.starts_with(',');
    if (ends_line && ends_street && street.find(',') == street.npos) {
      return Replaced(numbers.Text(), number.whole, std::string("#").append(number.whole));
    }
  }
  return {};
}

std::string WithFloorAsAddition(const TypedNumbers& numbers) {
  const Habits& habits = numbers.ReadBy();
  const Number *house = numbers.House(), *floor = numbers.Find(Counts::kFloor);
  if (habits.hyphen != Hyphen::kAddition || house == nullptr) return {};
  std::string_view name = AdditionInFull(habits, house->addition);
  if (!IsDigit(CharAt(name, 0))) {
    const bool adjoins = floor != nullptr && house < floor && house->addition.empty() &&
                         !kernel::HasAlnum({house->whole.end(), floor->whole.begin()});
    name = adjoins ? UsualName(habits, floor->value) : std::string_view();
  }
  if (name.empty()) return {};
  const char* end = house->addition.empty() ? floor->whole.end() : house->whole.end();
  return Replaced(numbers.Text(), {house->value.end(), end}, std::string("-").append(name));
}

std::string WithUsualFloor(const TypedNumbers& numbers) {
  const Number *floor = numbers.Find(Counts::kFloor), *door = numbers.Find(Counts::kDoor);
  if (floor == nullptr) return {};
  const std::string_view side =
      door != nullptr ? UsualName(numbers.ReadBy(), door->value) : std::string_view();
  if (door != nullptr && !kernel::EqualFold(side, door->whole)) {
    const std::string with_side = Replaced(numbers.Text(), door->whole, side);
    const std::string with_both = WithUsualFloor({numbers.ReadBy(), with_side});
    return with_both.empty() ? with_side : with_both;
  }
  const std::string_view usual = UsualName(numbers.ReadBy(), floor->value), text = numbers.Text();
  // Where floors have sides, "1. sal th" is as usual as it can be.
  const bool is_behind = !numbers.ReadBy().has_sides && floor->word.data() > floor->value.data() &&
                         IsDigit(CharAt(usual, 0)) && IsAnyLetter(CharAt(floor->word, 0));
  const bool is_other =
      (floor->word.empty() || numbers.ReadBy().has_sides) && usual != floor->value;
  if (!is_behind && !is_other) return {};
  // The st of "Havnegade 7 st Prøveby" would be that of a saint.
  const bool ends_part = is_other && door == nullptr;
  return Replaced(text, floor->whole,
                  std::string(is_behind ? floor->word : "")
                      .append(is_behind ? " " : "")
                      .append(usual)
                      .append(ends_part ? "," : ""));
}

std::string WithDoorAtFloor(const TypedNumbers& numbers) {
  const Number* door = numbers.Find(Counts::kDoor);
  if (door == nullptr || door == numbers.All().data()) return {};
  const std::string_view between(door[-1].whole.end(), door->whole.begin());
  return between.find(',') != between.npos ? Replaced(numbers.Text(), between, " ") : std::string();
}

std::string WithPlainNumbers(const Habits& habits, std::string_view text) {
  std::string other;
  size_t copied = 0;
  bool may_count = true;  // it begins a part of the text, or follows "Flat"
  for (size_t end = 0; end < text.size();) {
    const size_t start = kernel::SkipWhile(text, end, std::not_fn(kernel::IsAlnum));
    may_count |= text.substr(end, start - end).find(',') != text.npos;
    end = kernel::SkipWhile(text, start, kernel::IsAlnum);
    const std::string_view word = text.substr(start, end - start);
    const size_t digits = DigitsAt(word);
    const settings::WordRow* row =
        may_count && digits == 0 ? habits.words.Find(WordKind::kNumeral, word) : nullptr;
    if (row != nullptr) {
      other.append(text.substr(copied, start - copied)).append(row->Short());
      copied = end;
    } else if (may_count && LacksBlank(habits, word, digits)) {
      other.append(text.substr(copied, start + digits - copied)).append(" ");
      copied = start + digits;
    } else if (const size_t number = GluedNumberAt(word);
               number < word.size() && NamesUnit(habits, word.substr(0, number))) {
      other.append(text.substr(copied, start + number - copied)).append(" ");
      copied = start + number;
    }
    may_count = NamesUnit(habits, word) || NamesFloor(habits, word) || NamesNumber(habits, word);
  }
  return other.empty() ? other : other.append(text.substr(copied));
}

std::string WithNumbersApart(const Habits& habits, std::string_view typed) {
  constexpr size_t kShortestName = 3;
  auto is_point = [](char c) { return c == '.' || c == '\xB0' || c == '\xBA'; };
  std::string text;
  size_t letters = 0;  // in front of the place
  for (size_t at = 0; at < typed.size(); ++at) {
    text += typed[at];
    const bool ends_word = is_point(typed[at]) && letters > 0;
    letters = IsAnyLetter(typed[at]) ? letters + 1 : 0;
    const bool ends_name = habits.number_follows_street && letters >= kShortestName;
    if ((ends_word || ends_name) && IsDigit(CharAt(typed, at + 1))) text += ' ';
  }
  return text;
}

std::string WithPlainPostcode(const Habits& habits, std::string_view typed) {
  constexpr size_t kShortestPostcode = 4, kMostLetters = 2, kShortestTown = 4;
  const std::string& country = habits.postcode_letters;
  std::string text(typed);
  for (size_t at = 0; !country.empty() && (at = kernel::FindNoCase(text, country, at)) != text.npos;
       ++at) {
    const size_t letters = kernel::SkipWhile(text, at, IsAnyLetter);
    const size_t sign = kernel::SkipBlanks(text, letters);  // also in "D - 05999" and "S(990035)"
    const size_t digits =
        kernel::IsAmong(CharAt(text, sign), "-(") ? kernel::SkipBlanks(text, sign + 1) : letters;
    const size_t end = kernel::SkipWhile(text, digits, IsDigit);
    // In "Carretera E-5" the number is the road's, but a house's is followed by its postcode.
    const bool may_be_begun = digits > letters && end == text.size() &&
                              (at == 0 || kernel::HasDigit(std::string_view(text).substr(0, at)));
    const bool is_postcode = end - digits >= kShortestPostcode || may_be_begun;
    const bool is_word =
        letters - at <= kMostLetters && (at == 0 || !kernel::IsAlnum(text[at - 1]));
    if (is_postcode && is_word) text.erase(at, digits - at);
  }
  // "1012-huis" is a house where a hyphen joins its addition.
  const bool may_join_town = !country.empty() && habits.hyphen != Habits::Hyphen::kAddition;
  for (size_t at = 0; may_join_town && (at = text.find('-', at)) != text.npos; ++at) {
    const size_t digits = kernel::WordStart(text, at);
    const bool is_postcode =
        at - digits >= kShortestPostcode && kernel::SkipWhile(text, digits, IsDigit) == at;
    const size_t town = kernel::SkipWhile(text, at + 1, IsAnyLetter) - at - 1;
    if (is_postcode && town >= kShortestTown) text[at] = ' ';
  }
  return text;
}

std::vector<std::string> OtherWritings(const TypedNumbers& numbers) {
  std::vector<std::string> writings;
  for (const std::string& text : {WithRangeJoined(numbers), WithAdditionJoined(numbers),
                                  WithoutUnitWords(numbers), WithPartsApart(numbers)}) {
    const bool is_new =
        !text.empty() && text != numbers.Text() && std::ranges::count(writings, text) == 0;
    if (is_new) writings.push_back(text);
  }
  return numbers.All().empty() ? std::vector<std::string>() : writings;
}

std::string WithPostOfficeBox(const Habits& habits, std::string_view text) {
  constexpr std::string_view kBox = "box ";
  if (!habits.has_directions) return {};
  const size_t box = kernel::FindNoCase(text, kBox);
  const bool is_box =
      box != text.npos && kernel::StartsWord(text, box) && IsDigit(CharAt(text, box + kBox.size()));
  return is_box ? std::string(text).insert(box, "po ") : std::string();
}

size_t EndOfBoxNumber(std::string_view text, size_t at) {
  constexpr size_t kLongestGroup = 3;  // behind the first: a postcode has more digits
  size_t end = kernel::SkipWhile(text, at, IsDigit);
  while (end > at && kernel::IsAmong(CharAt(text, end), " -")) {
    const size_t group = end + 1, behind = kernel::SkipWhile(text, group, IsDigit);
    if (behind == group || behind - group > kLongestGroup) break;
    end = behind;
  }
  return end;
}

std::string_view WithoutBegunWords(const Habits& habits, std::string_view text) {
  constexpr int kMostWords = 3;  // "2nd floor f"
  for (int word = 0; word < kMostWords && !text.empty(); ++word) {
    text = WithoutLastBegun(habits, text);
  }
  return text;
}

bool EndsOtherwise(const Habits& habits, std::string_view typed, std::string_view name) {
  const std::string_view own = kernel::LastWord(name), last = kernel::LastWord(kernel::Trim(typed));
  const auto has_other = [&](WordKind kind) {
    const settings::WordRow* row = habits.words.Find(kind, own);
    return row != nullptr && habits.words.Has(kind, last) &&
           std::ranges::none_of(row->forms, [&](const std::string& form) {
             return kernel::HoldsWords(typed, form);
           });
  };
  return (has_other(WordKind::kType) || has_other(WordKind::kBuilding)) &&
         kernel::HoldsWords(typed, name.substr(0, name.size() - own.size()));
}

std::string_view DirectionOf(const Habits& habits, std::string_view word) {
  const settings::WordRow* row = habits.words.Find(WordKind::kDirection, word);
  return row != nullptr ? std::string_view(row->Short()) : std::string_view();
}

std::string_view DirectionBegunBy(const Habits& habits, std::string_view begun) {
  constexpr size_t kShortestWord = 4;  // "Sth" is none: "main st" goes on with no direction
  const settings::WordRow* row = habits.words.BegunBy(WordKind::kDirection, begun);
  if (row == nullptr) return {};
  const auto whole = std::ranges::find_if(row->forms, [&](const std::string& form) {
    return form.size() > std::max(begun.size(), kShortestWord - 1) &&
           kernel::StartsWithNoCase(form, begun);
  });
  return whole != row->forms.end() ? std::string_view(*whole) : std::string_view();
}

bool MayStandAtEitherEnd(const Habits& habits, std::string_view word) {
  return habits.words.Has(habits.has_directions ? WordKind::kDirection : WordKind::kEitherEnd,
                          word);
}

std::string WithDirectionMoved(const Habits& habits, std::string_view street) {
  const size_t first_end = street.find(' '), last = street.rfind(' ') + 1;
  if (last == 0) return {};
  const std::string_view begin = street.substr(0, first_end), end = street.substr(last);
  // "S 10 W" is not W 10 S.
  const bool leads = MayStandAtEitherEnd(habits, begin), ends = MayStandAtEitherEnd(habits, end);
  if (leads == ends) return {};
  return leads ? std::string(street.substr(first_end + 1)).append(" ").append(begin)
               : std::string(end).append(" ").append(street.substr(0, last - 1));
}

}  // namespace house_numbers
