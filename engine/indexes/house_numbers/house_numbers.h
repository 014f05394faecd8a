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
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/records/habits.h"
#include "kernel/element_code.h"

struct LL2Data;

namespace house_numbers {

// How a country writes numbers and which words say what they count.
using settings::Habits;
using settings::HabitsOf;

enum class Counts : uint8_t { kHouse, kUnit, kFloor, kDoor, kNothing };

// All texts are parts of the one that was read.
struct Number {
  Counts counts = Counts::kNothing;
  std::string_view whole = {};     // from the word to the addition: "Apt 104", "12 bis", "5-7"
  std::string_view word = {};      // what says that it is a unit or floor: "Apt", "#", "Floor"
  std::string_view value = {};     // the digits, or the letter of "Flat B"
  std::string_view addition = {};  // "A", "bis", "1/2"; in "2-6" the 6 of a Dutch house
  std::string_view last = {};      // the 7 of "5-7", which is greater than the 5

  // A unit, a floor or a door.
  bool IsWithinHouse() const { return counts != Counts::kHouse && counts != Counts::kNothing; }
  // "5-7" may be one value of the data as well: try that first, and a range only for an element in
  // which the data keep the numbers of houses.
  bool MayBeRange() const { return counts == Counts::kHouse && !last.empty(); }
  // "12 a", of which the letter may also begin a name
  bool HasLetterApart() const { return !addition.empty() && addition.data()[-1] == ' '; }
  // "200 1/2"
  bool HasFraction() const { return addition.find('/') != addition.npos; }
};

// The digits and the letters of a few texts, one run of either at a time, without leading zeros.
class Runs {
 public:
  Runs(std::string_view first, std::string_view second = {}) : texts_{first, second} {}
  static Runs Of(const Number& number) {
    // The 6 of "2-6" may be an addition and a last number.
    return {number.value, number.addition.empty() ? number.last : number.addition};
  }

  std::string_view Next();  // empty behind the last one

 private:
  std::array<std::string_view, 2> texts_;
  size_t text_ = 0;
};

// The numbers of a text from left to right, and letters that a unit's word makes one.
class TypedNumbers {
 public:
  TypedNumbers(const Habits& habits, std::string_view text);

  std::span<const Number> All() const { return std::span(slots_.numbers).first(count_); }
  std::string_view Text() const { return text_; }
  const Habits& ReadBy() const { return *habits_; }
  // The text in front of a number, and behind it.
  std::string_view Before(const Number& number) const {
    return {text_.begin(), number.whole.begin()};
  }
  std::string_view Behind(const Number& number) const { return {number.whole.end(), text_.end()}; }
  // Whether there are numbers, and nothing besides: "13 bis", "Flat 2a", but not the street "RR 2".
  bool AreAll() const;
  // So too, and none is a house's: "Flat 2", "1. th".
  bool AreWithinHouse() const;
  // The first of that kind, or null.
  const Number* Find(Counts counts) const;
  const Number* House() const { return Find(Counts::kHouse); }
  // Whether the house may have that number. A unit's or a road's is not the house's, unless the
  // text goes on and the address has no other: "Flat 12 High Street", "Hwy 200 Main St".
  bool MayBeHouse(const Number& number, bool has_house_elsewhere) const;
  // The number that covers this place of the text, or null: so a reader that goes through a text by
  // itself learns what the digits in front of it are.
  const Number* At(size_t place) const;
  // Whether a number has more than the digits up to this place: the 4 of "Apt 4B" and "4 B" names
  // somebody else's flat.
  bool GoesOnBehind(size_t place) const;

 private:
  friend class Reader;
  static constexpr size_t kMost = 12;
  // Leaves the numbers as the memory was: a search reads many texts, and most have one or none.
  union Slots {
    Slots() {}  // NOLINT
    std::array<Number, kMost> numbers;
  };

  const Habits* habits_;
  std::string_view text_;
  Slots slots_;
  size_t count_ = 0;
};

// What the data call a floor or door: ST for "stuen", and 2 for "second".
std::string_view UsualName(const Habits& habits, std::string_view floor_or_door);

// Calls visit(text) for each run of digits or letters in the number, without the unit's word: for
// 17 and A in "17-a", for 5 and 12 in "#05-12", and for 2 in "Second Floor".
template <typename Visit>
void ForEachRun(const Habits& habits, const Number& number, Visit visit) {
  const bool is_floor = number.counts == Counts::kFloor || number.counts == Counts::kDoor;
  Runs runs = Runs::Of(number);
  for (std::string_view run = runs.Next(); !run.empty(); run = runs.Next()) {
    visit(is_floor ? UsualName(habits, run) : run);
  }
}

// "200 Main St" for "200 Main St Apt 12". A text that has only units stays whole.
std::string WithoutUnits(const TypedNumbers& numbers);
// A text with the parts of its numbers as words, and without those for units: "2 a Rose House" for
// "Flat 2a, Rose House".
std::string WithPartsApart(const TypedNumbers& numbers);
// A text with the letter at its house, "17b" for "17 b", and for the Dutch "8 4" with the number,
// "8-4". Empty when none stands apart.
std::string WithAdditionJoined(const TypedNumbers& numbers);
// "14-18 High St" for "14 - 18 High St" and "14 to 18 High St". Empty for any other text.
std::string WithRangeJoined(const TypedNumbers& numbers);
// "1/14 High St" for "1-14 High St", where the 1 is a unit's: houses that share a number stand on
// one side of their street. Empty for any other text.
std::string WithUnitForRange(const TypedNumbers& numbers);
// "15a church" for the "15 a church" that may also become 15 A Church Street. Empty for any other
// text.
std::string WithLetterJoined(const TypedNumbers& numbers);
// "5B Arbor Glen" for "5, B Arbor Glen", "5/B Arbor Glen" and "B/5 Arbor Glen", which may also be a
// flat there. Empty for any other text.
std::string WithLetterAtHouse(const TypedNumbers& numbers);
// "2/25 High St" for the "25/2 High St" of those who write a flat behind its house. Empty for any
// other text, and where nobody does.
std::string WithUnitFirst(const TypedNumbers& numbers);
// The same, and for a text of two numbers alone "2/25" for "2 25", and "5-7" for "5/7".
std::vector<std::string> WithOtherMarks(const TypedNumbers& numbers);
// "Flat 2, 25 High Street" for "Flat 2-25 High Street". Empty for any other text.
std::string WithHouseApart(const TypedNumbers& numbers);
// "Corner Shop, 4 High Street" for "Corner Shop 4 High Street", where no other number is the
// house's. Empty for any other text, such as "Shop 4 High Street".
std::string WithNameBeforeHouse(const TypedNumbers& numbers);
// "104 Main St #102" for the "104 Main St 102" of those who leave out the word for a unit, where
// the number stands before the street. Empty for any other text.
std::string WithUnitMarked(const TypedNumbers& numbers);
// "12 1/2" for "12½", which filters would take for the house 12, and for "12-1/2"; and "22 1ºB" for
// the "22-1ºB" of a Spanish flat.
void PartNumbers(const Habits& habits, std::string& text);
// "Gracht 12-3" for "Gracht 12, 3 hoog", where a house has such additions. Empty for any other
// text.
std::string WithFloorAsAddition(const TypedNumbers& numbers);
// "Level 2" for "2nd Level" and "Second Level", and "st tv" for "stuen venstre". Empty for any
// other text.
std::string WithUsualFloor(const TypedNumbers& numbers);
// "Havnegade 7, 2. sal 4" for "Havnegade 7, 2. sal, 4". Empty for any other text.
std::string WithDoorAtFloor(const TypedNumbers& numbers);
// "Flat 1, 12 High Street" for "Flat One, Twelve High Street" and "Flat1, 12High Street". The
// first word of a name may be one too, "Seven Oaks", so only the data tell. Empty for any other
// text.
std::string WithPlainNumbers(const Habits& habits, std::string_view text);
// "Hauptstr. 3" for "Hauptstr.3" and, where the number follows the street, "Hauptstr3", and "n° 3"
// for "n°3": rules for the end of a word look for a blank behind it.
std::string WithNumbersApart(const Habits& habits, std::string_view text);
// "6 Rue Haute, 9991" for "6 Rue Haute, L-9991" and "LU9991", also when the postcode is still being
// typed, and "9991 Modelange" for "9991-Modelange".
std::string WithPlainPostcode(const Habits& habits, std::string_view text);
// The text in these ways, where they differ from how it was typed. What they find must be compared
// by MayName, as "2 a" also fits a house 2 with the postcode AB1.
std::vector<std::string> OtherWritings(const TypedNumbers& numbers);

// "po box 5" for the "box 5" of North America, which may also be one of a rural route. Empty for
// any other text.
std::string WithPostOfficeBox(const Habits& habits, std::string_view text);

// Where the number of a PO box ends that begins there. People write 12345 as "12 345" and "12-345".
size_t EndOfBoxNumber(std::string_view text, size_t at);

// The text without last words that say nothing yet: "flat", "no." and "ground f" have no number,
// the tc of "9 castle tc" will be Terrace, and of "12 High Street, Anytown ab" the postcode is
// still to come.
std::string_view WithoutBegunWords(const Habits& habits, std::string_view text);
// Whether the last typed word makes another name of it: Rose Lodge is no "rose cottage", nor Oak St
// an "oak rd". But "oak st av" has all of Oak St, and goes on with a place.
bool EndsOtherwise(const Habits& habits, std::string_view typed, std::string_view name);

// The letters of the direction that a word names: N for "n", "Nth" and "North". Empty for any
// other.
std::string_view DirectionOf(const Habits& habits, std::string_view word);
// The whole word for one that is still being typed: "North" for "n" and "nor". Empty for any other.
std::string_view DirectionBegunBy(const Habits& habits, std::string_view begun);
// Whether a street may have the word before its name or behind it: the N of "N Main St" in America,
// and the Upper of "Upper Main Street" in Ireland.
bool MayStandAtEitherEnd(const Habits& habits, std::string_view word);
// "n main st" for "main st n", and the other way round. Empty for a text without such a word, or
// with two.
std::string WithDirectionMoved(const Habits& habits, std::string_view street);

// Whether a word says that the number beside it is a unit's ("Apt") or a floor's ("Level").
bool NamesUnit(const Habits& habits, std::string_view word);
bool NamesFloor(const Habits& habits, std::string_view word);
// Whether a word that is still being typed may become one of them, or another that says what a
// number is: the n of "No 12" and the first of "First Floor".
bool MayNameNumber(const Habits& habits, std::string_view begun);
bool NamesNumber(const Habits& habits, std::string_view word);  // the "No" of "No 12"

// Whether a text begins with a number and its ending, which are one word: "1st", "22nd Street", but
// not "12St John's Road".
bool StartsWithOrdinal(std::string_view text);

// Whether the letters at that place are those of a Dutch postcode: the NR of "9999 NR 17" and
// "Dijkweg 9999 NR 17", but not that of "Plein 1944 nr 7", whose 1944 is a year.
bool EndsDutchPostcode(std::string_view text, size_t letters);

// Whether digits may have a letter in the text behind them; otherwise no number need be read.
bool MayGoOn(std::string_view behind);

// Whether a text is a rural route of North America. Its number is part of the name: "RR 2".
bool NamesRoute(const Habits& habits, std::string_view text);

// Whether a text is what stands behind a house number: "A", "bis".
bool IsAddition(const Habits& habits, std::string_view text);
// What a short one stands for, where people shorten them: BIS for the B of "12B" in France, and 3
// for the III of a Dutch "12 III". Empty for any other.
std::string_view AdditionInFull(const Habits& habits, std::string_view addition);

}  // namespace house_numbers
