// Whether an address has what a typed number names. The number is compared, not its text: "2/14",
// "Unit 2, 14" and "14 Unit 2" are the same, and so are "17a", "17-a" and "17 A". The table in
// comparison.cpp says which element may answer for which kind of number, and why. Nothing here
// allocates, as it runs for each address that a search looks at.
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/datafiles/scans/match.h"
#include "engine/indexes/house_numbers/house_numbers.h"

namespace house_numbers {

enum class Verdict : uint8_t {
  kSilent,   // the address has nothing of that kind
  kAnother,  // it says something else: 14 for 12, and 12 or 12B for "12A"
  kPart,     // 5 for "5-7"
  kAround,   // 4-8 for "6", where no house is called 6
  kMore,     // 12A for "12", and 12 while "1" is being typed
  kWhole
};

struct Answer {
  Verdict verdict = Verdict::kSilent;
  // The element that answers, and the member of a run; only the parts that name these are set.
  LL2MatchItem item = {};
  bool has_word = false;           // the element is called as typed: "Flat", and not "Unit"
  bool leaves_letter_out = false;  // the a of "12 a" only begins a name
  // The element has answered another number already: the 35 of "35/39" in 35-39, a door on its
  // floor.
  bool shares_element = false;

  bool IsThere() const { return verdict >= Verdict::kAround; }
};

// What was typed, as it is compared with addresses. The texts and numbers have to outlive it.
struct TypedLine {
  TypedLine(const TypedNumbers& typed)  // NOLINT: a text is a line
      : habits(&typed.ReadBy()), numbers(typed.All()), text(&typed) {}
  // Numbers of several texts, of which one is known to be the house's: of "2, 15 Old High Street"
  // the 15. Null where none is clearly so: then each that may be is compared by itself.
  TypedLine(const Habits& read_by, std::span<const Number> all, const Number* the_house)
      : habits(&read_by), numbers(all), may_go_on(false), house(the_house) {}

  const Habits* habits;
  std::span<const Number> numbers;
  const TypedNumbers* text = nullptr;  // if there is but one
  // The last number may get further digits, and a letter behind it become a name.
  bool may_go_on = true;
  // Unknown: the first number that counts a house and stands in no street's name.
  std::optional<const Number*> house = {};
  // The 2 of "2 Rose House" may be a flat's. Unknown: where the text has more than numbers, and the
  // address a building that is known by its name.
  std::optional<bool> house_may_be_unit = {};
};

// `typed` is one of the line's numbers.
Answer AnswerOf(const TypedLine& line, const Number& typed, const LL2Data& address);
// Of the line's house. kAnother is somebody else's, kSilent also a line without a house.
Answer AnswerOfHouse(const TypedLine& line, const LL2Data& address);
// Whether the line names a house, and the address lies in another one.
bool IsElsewhere(const TypedLine& line, const LL2Data& address);

// Whether the line may name the address: that has its house, and all its units and floors.
bool MayName(const TypedLine& line, const LL2Data& address);
// Whether the address is the next house: that of the number typed, but not of its letter, or the
// American 41-45 for "45".
bool IsNeighbour(const TypedLine& line, const LL2Data& address);

// Whoever lives in number 22 doesn't live in 20-24 as well: leaves that out of a list that has
// a 22. `address_of(item)` is null for what is no address. Returns how many were left out.
template <typename Items, typename AddressOf>
size_t LeaveOutHousesAround(TypedLine line, Items& items, AddressOf address_of) {
  line.may_go_on = false;
  const auto verdict_of = [&](const auto& item) {
    const LL2Data* address = address_of(item);
    return address != nullptr ? AnswerOfHouse(line, *address).verdict : Verdict::kSilent;
  };
  const auto is_around = [&](const auto& item) { return verdict_of(item) == Verdict::kAround; };
  const auto has_house = [&](const auto& item) { return verdict_of(item) > Verdict::kAround; };
  const bool has_both =
      std::ranges::any_of(items, is_around) && std::ranges::any_of(items, has_house);
  return has_both ? std::erase_if(items, is_around) : 0;
}

// For tests (left_out.h).
std::vector<const void*> RowsOfComparison();

// With the text of a house's number alone, which may have several: "17a" is 17 A and 17-A, and "05"
// is 5.
Verdict Compare(const Habits& habits, const Number& typed, std::string_view house);

}  // namespace house_numbers
