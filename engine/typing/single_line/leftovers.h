// What the dictionary has left of a line: the numbers that it set aside, and the terms that it did
// not find. They are compared with the records at and below the position that it reported: numbers
// by the rules of house_numbers/comparison.h, everything else as text.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/typing/single_line/line_numbers.h"

namespace single_line {

// How much of what was left one record accounts for.
struct Fit {
  uint16_t covered = 0, uncovered = 0;  // words
  uint16_t passed_over = 0;             // of the uncovered ones, by the dictionary
  unsigned score = 0;                   // up to 100 for each term of which something was left
  bool is_perfect = true;               // nothing below could fit better
  bool by_other_name = false;
  bool lacks_house = false;             // of the number that was typed with the street
  bool lacks_street = false;            // so that nothing there is what was typed with it
  bool is_in_another_district = false;  // "Dublin 4" in Dublin 6W
  // The words of a term stand in a premise, but its number is another's: the 13 of "13 bis" in 12
  // BIS, or the 2a of "Flat 2a" in the Garden Flat.
  bool of_another_premise = false;
  std::vector<UnmatchedText> unmatched = {};
};

// Whether the record says in which house it lies.
inline bool HasHouseNumber(const LL2Data& data) {
  return LL2HasTag(data, {datafiles::kPremise, 0, 0});
}

class Leftovers {
 public:
  explicit Leftovers(const Task& task) : task_(task), numbers_(task) {}

  // What the numbers of a whole term count, once something was taken.
  const house_numbers::TypedNumbers& NumbersOf(size_t term) const { return numbers_.Of(term); }

  const house_numbers::TypedLine& Line() const { return numbers_.line; }
  // Whether the line has a house's number.
  bool NamesHouse() const { return numbers_.House() != nullptr; }
  // Which the record has, or a part of it.
  bool HasHouse(const LL2Data& data) const {
    return AnswerOfHouse(numbers_.line, data).verdict >= house_numbers::Verdict::kPart;
  }
  // Which the record has only among others: 22 in 20-24.
  bool IsAroundHouse(const LL2Data& data) const {
    return AnswerOfHouse(numbers_.line, data).verdict == house_numbers::Verdict::kAround;
  }
  // And the record lies in another house.
  bool IsElsewhere(const LL2Data& data) const {
    return house_numbers::IsElsewhere(numbers_.line, data);
  }

  void Take(std::span<const BKSTermMatch> matches);
  // Words that the dictionary has passed over in a term that it found.
  void TakePassedOver(uint16_t term, std::string_view words, const BKSTermMatch& match);
  // What to scan for below a record: all that is left, but a name or a remark may stand beside the
  // house number, so each word too, and the 17 and a of "17a", for data that keep these apart.
  std::vector<std::string> TextsBelow() const;

  // Marks the names that fit, and chooses the members.
  Fit Compare(LL2Data& data);

 private:
  static constexpr size_t kMostWords = 32;  // of a term

  struct Word {
    std::string_view text;
    const house_numbers::Number* number = nullptr;  // that it belongs to
  };
  // What is left of one term.
  struct Piece {
    uint16_t term;
    std::string_view text;
    const BKSTermMatch* match;
    std::span<const house_numbers::Number> numbers = {};
    std::vector<Word> words = {};
    bool is_passed_over = false;
    bool is_place_too = false;  // found as a place already
    bool names_street = false;  // that the dictionary has not found: "RR 3", "12 Xyz Street"
    bool names_box = false;     // nor this one: "GPO Box 12"

    bool IsOfPlace() const;
    // The 12 of "12 High Street" is no part of a postcode or of Route 12.
    bool IsHouseNumber() const;
    // The b of "b Chapel Row", where the houses have letters.
    bool IsLetterOfHouse() const;
    // Sets of words have a bit for each.
    uint32_t AllWords() const { return static_cast<uint32_t>((uint64_t{1} << words.size()) - 1); }
    uint32_t WordsOf(const LL2MatchItem& item) const;
    // Whether these are nothing but letters: the B of "B Smith" is no Flat B.
    bool AreInitials(uint32_t covered) const;
    // Without the words covered, and otherwise as it was typed.
    std::string Without(uint32_t covered) const;
  };
  // What an element of the record accounts for.
  struct Answer {
    LL2MatchItem item;
    uint32_t words;
    unsigned score;       // of each word
    bool shares_element;  // with what it has answered already
  };
  struct Covered {
    uint32_t words = 0;
    unsigned score = 0;
  };

  void AddPiece(uint16_t term, std::string_view text, const BKSTermMatch& match, bool passed_over);
  void SortPieces();

  std::span<LL2MatchItem> FindItems(const Piece& piece, const LL2Data& data);
  bool IsTaken(const LL2MatchItem& item) const;
  bool MayBeNamed(const Piece& piece, uint32_t words, const LL2MatchItem& item,
                  const LL2Data& data) const;
  bool Accept(const Piece& piece, const Answer& answer, LL2Data& data, const Fit& fit,
              Covered& covered);
  // Whether a name was typed of which the premise has but some words.
  bool IsOtherHouse(const Piece& piece, std::span<const LL2MatchItem> items) const;
  void CompareNumbers(const Piece& piece, LL2Data& data, const Fit& fit, Covered& covered);
  void CompareNames(const Piece& piece, size_t first_number, LL2Data& data, Fit& fit,
                    Covered& covered);
  bool IsOfAnotherPremise(const Piece& piece, const LL2Data& data) const;
  bool IsNameBelow(const Piece& piece) const;
  bool MustFitWhole(const Piece& piece, const LL2Data& data) const;
  void Note(const Piece& piece, const Covered& covered, const LL2Data& data, Fit& fit) const;
  void ComparePiece(const Piece& piece, LL2Data& data, Fit& fit);

  const Task& task_;
  LineNumbers numbers_;
  std::vector<Piece> pieces_;                // those that can fit the fewest elements first
  std::vector<UnmatchedText> not_compared_;  // behind so many pieces that no address has more
  std::vector<LL2MatchItem> found_;
  std::vector<LL2MatchItem> taken_;  // `start` counts through the whole line
};

}  // namespace single_line
