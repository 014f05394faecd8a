// What the dictionary has left of a line: the numbers that it set aside, and the terms that it did
// not find. They are compared with the records at and below the position that it reported.
#pragma once

#include <deque>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/auxiliary/dictionary/server_instance.h"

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
  // A term whose words stand in a premise, but whose number is another's: the 13 of "13 bis" in 12
  // BIS, or the 2a of "Flat 2a" in the Garden Flat.
  std::optional<uint16_t> of_another_premise = {};
  bool is_parted_in_vain = false;  // something of a parted number is left
  std::vector<UnmatchedText> unmatched = {};
};

// Whether the record says in which house it lies.
bool HasHouseNumber(const LL2Data& data);

class Leftovers {
 public:
  explicit Leftovers(const Task& task) : task_(task) {}

  // What the numbers of a whole term count, once something was taken.
  const house_numbers::TypedNumbers& NumbersOf(size_t term) const { return typed_[term]; }

  // Whether the line has a house's number.
  bool NamesHouse() const { return house_ != nullptr; }

  void Take(std::span<const BKSTermMatch> matches);
  // Words that the dictionary has passed over in a term that it found.
  void TakePassedOver(uint16_t term, std::string_view words, const BKSTermMatch& match);
  // What stays together of "6/129a": "6 129a", or only runs of digits and letters, "6 129 a".
  enum class Parts { kNumbers, kRuns };
  // Reads "17-a" as "17 a", "2/20" as "2 20" and "Flat 2a" as "2 a" until the next Take, for data
  // that keep these apart or have no word for flats. False when there is no such number.
  bool PartNumbers(Parts parts);
  // All words with blanks between them, and each by itself.
  std::string Text() const;
  std::vector<std::string_view> Words() const;

  // Marks the names that fit, and chooses the members.
  Fit Compare(LL2Data& data);

 private:
  static constexpr size_t kMostWords = 32;  // of a term
  static constexpr uint8_t kNoNumber = 0xFF;
  using NumberOfWord = std::array<uint8_t, kMostWords>;  // a place in `numbers`, or kNoNumber

  // What is left of one term.
  struct Piece {
    uint16_t term;
    std::string_view text;
    const BKSTermMatch* match;
    std::vector<std::string_view> words = {};
    std::vector<house_numbers::Number> numbers = {};
    NumberOfWord number_of_word = {};
    bool is_parted = false, is_passed_over = false;
    bool names_street = false;  // that the dictionary has not found: "RR 3", "12 Xyz Street"
    bool names_box = false;     // nor this one: "GPO Box 12"
    bool leads_name = false;    // the 7 of "7 Hinterhaus"

    const house_numbers::Number* NumberOf(size_t word) const {
      return number_of_word[word] != kNoNumber ? &numbers[number_of_word[word]] : nullptr;
    }
    // The 2 of "Flat 2" can only be that flat's.
    bool IsOfOwnElement() const;
    bool IsOfPlace() const;
    // The 12 of "12 High Street" is no part of a postcode or of Route 12.
    bool IsHouseNumber() const;
    // The b of "b Chapel Row", where the houses have letters.
    bool IsLetterOfHouse() const;
    // Whether any of the covered words is the number's.
    bool HasPartOf(const house_numbers::Number& number, uint32_t covered) const;
    bool HasLetterBesideNumber() const;
    bool IsWordOfFoundUnit(size_t word, uint32_t covered) const;
    uint32_t WordsOf(const LL2MatchItem& item) const;
  };

  void FindHouse();
  void AddPiece(uint16_t term, std::string_view text, const BKSTermMatch& match);
  void SortPieces();
  std::string_view SetAside(size_t term, const BKSTermMatch& match) const;
  void ReadNumbers(Piece& piece) const;
  std::span<LL2MatchItem> FindItems(const Piece& piece, const LL2Data& data);
  // Whether the line has a unit, floor or door that is not called so.
  bool NamesOtherUnit(std::string_view letter) const;
  bool IsInAnotherHouse(const LL2Data& data) const;
  bool MayBeMeant(const Piece& piece, size_t word, const LL2MatchItem& item,
                  const LL2Data& data) const;
  uint32_t AdditionIn(const Piece& piece, const LL2Data& data) const;
  bool FollowsUnitWord(size_t term, const house_numbers::Number& number) const;
  bool PrecedesBuilding(size_t term) const;
  bool IsTaken(const LL2MatchItem& item) const;
  static bool HasEnoughOf(const Piece& piece, uint32_t covered);
  void ComparePiece(const Piece& piece, LL2Data& data, Fit& fit);

  const Task& task_;
  std::vector<house_numbers::TypedNumbers> typed_;
  std::span<const BKSTermMatch> matches_;
  const house_numbers::Number* house_ = nullptr;  // that the whole line names
  bool is_street_unknown_ = false;                // the one that was typed with it
  bool is_street_found_ = false;                  // as it was typed
  bool has_postcode_ = false;                     // a clear one, which the data know
  bool may_lack_number_ = false;                  // a building that is known by its name
  std::vector<Piece> pieces_;                     // those that can fit the fewest elements first
  std::deque<std::string> parted_;  // the texts of pieces that are not as they were typed
  std::array<LL2MatchItem, 64> found_;
  std::vector<LL2MatchItem> taken_;  // `start` counts through the whole line
};

}  // namespace single_line
