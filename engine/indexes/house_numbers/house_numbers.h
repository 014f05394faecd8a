// What a number in a typed text counts: a house, a unit or floor within it, or nothing. Everybody
// who has to know asks here, so that "13 bis", "2/20", "3-10", "Apt 104" and "#05-12" mean the same
// in every engine. Nothing here allocates, or looks at more than one text and one record.
//
//   Flat 2, 20 High St        unit 2, house 20        5th Ave              nothing: "5th" is a word
//   3-10 rue Haute (Canada)   unit 3, house 10        2nd Floor            floor 2
//   5-7 High St               house 5 up to 7         200 1/2 Main St      house 200 with "1/2"
//   Plein 2-6 (Netherlands)   house 2 with "6"        Havnegade 7, 1. th   house 7, floor 1, door
//   th
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

struct LL2Data;

namespace house_numbers {

// How a country writes numbers, where countries differ.
struct Habits {
  enum class Hyphen : uint8_t { kRange, kUnitAndHouse, kAddition };

  std::string_view data_set;
  Hyphen hyphen = Hyphen::kRange;    // what "3-10" is most likely
  bool has_bis = false;              // "12B" is short for 12 bis, "12T" for 12 ter
  bool has_directions = false;       // the N of "12 N Main St" belongs to the street
  bool has_french_ordinals = false;  // "5e" is a word, and no house 5E
  bool has_sides = false;            // "1. th": the door to the right on the first floor
};
const Habits& HabitsOf(std::string_view data_set);

enum class Counts : uint8_t { kHouse, kUnit, kFloor, kDoor, kNothing };

// All texts are parts of the one that was read.
struct Number {
  Counts counts = Counts::kNothing;
  std::string_view whole = {};     // from the word to the addition: "Apt 104", "12 bis", "5-7"
  std::string_view word = {};      // what says that it is a unit or floor: "Apt", "#", "Floor"
  std::string_view value = {};     // the digits, or the letter of "Flat B"
  std::string_view addition = {};  // "A", "bis", "1/2"; in "2-6" the 6 of a Dutch house
  std::string_view last = {};      // the 7 of "5-7", which is greater than the 5

  // "5-7" may be one value of the data as well: try that first, and a range only for an element in
  // which the data keep the numbers of houses.
  bool MayBeRange() const { return counts == Counts::kHouse && !last.empty(); }
};

// The numbers of a text from left to right, and letters that a unit's word makes one.
class TypedNumbers {
 public:
  TypedNumbers(const Habits& habits, std::string_view text);

  std::span<const Number> All() const { return std::span(numbers_).first(count_); }
  // The first of that kind, or null.
  const Number* Find(Counts counts) const;
  const Number* House() const { return Find(Counts::kHouse); }
  // The number that covers this place of the text, or null: so a reader that goes through a text by
  // itself learns what the digits in front of it are.
  const Number* At(size_t place) const;

 private:
  friend class Reader;
  static constexpr size_t kMost = 12;

  std::string_view text_;
  std::array<Number, kMost> numbers_;
  size_t count_ = 0;
};

// Whether a word says that the number beside it is a unit's ("Apt") or a floor's ("Level").
bool NamesUnit(std::string_view word);
bool NamesFloor(std::string_view word);

// How a typed number fits a premise.
enum class Fit : uint8_t {
  kNone,
  kOtherAddition,  // the neighbour: 12A for 12B, or 12 for 12A that was typed
  kMoreInData,     // 12 was typed, and the data have 12A
  kWhole
};
// By their texts: "17a" is 17 A and 17-A, "12B" is 12 BIS in France, and "05" is 5.
Fit Compare(const Habits& habits, const Number& typed, std::string_view data);
// With the house of a record: its number and what the data keep beside it, or the run that has it.
Fit CompareHouse(const Habits& habits, const Number& typed, const LL2Data& premise);

}  // namespace house_numbers
