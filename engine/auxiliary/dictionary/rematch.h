// What the dictionary has left of a line: the numbers that it set aside, and the terms that it did
// not find. They are compared with the records at and below the position that it reported.
#pragma once

#include <deque>
#include <span>
#include <string_view>
#include <vector>

#include "engine/auxiliary/dictionary/server_instance.h"

namespace single_line {

// How much of what was left one record accounts for.
struct Fit {
  uint16_t covered = 0, uncovered = 0;  // words
  unsigned score = 0;                   // up to 100 for each term of which something was left
  bool is_perfect = true;               // nothing below could fit better
  bool by_other_name = false;
  bool lacks_house = false;  // of the number that was typed with the street
  std::vector<UnmatchedText> unmatched = {};
};

class Leftovers {
 public:
  explicit Leftovers(const Task& task) : task_(task) {}

  void Take(std::span<const BKSTermMatch> matches);
  // Reads "17a" and "17-a" as "17 a" until the next Take, for data that keep a house's addition
  // apart from its number. False when there is no such number.
  bool PartHouseNumbers();
  // All words with blanks between them, and each by itself.
  std::string Text() const;
  std::vector<std::string_view> Words() const;

  // Marks the names that fit, and chooses the members.
  Fit Compare(LL2Data& data);

 private:
  // What is left of one term.
  struct Piece {
    uint16_t term;
    std::string_view text;
    const BKSTermMatch* match;
    std::vector<std::string_view> words = {};
    bool is_parted = false;  // its two words were typed as one, and must fit one element

    // The 2 of "Flat 2" can only be that flat's.
    bool IsOfOwnElement() const;
    // The 12 of "12 High Street" is no part of a postcode or of Route 12.
    bool IsHouseNumber() const;
    uint32_t WordsOf(const LL2MatchItem& item) const;
  };

  std::span<LL2MatchItem> FindItems(const Piece& piece, const LL2Data& data);
  bool IsLoneAddition(const Piece& piece, const LL2MatchItem& item, LL2Data& data) const;
  bool IsTaken(const LL2MatchItem& item) const;
  void ComparePiece(const Piece& piece, LL2Data& data, Fit& fit);

  const Task& task_;
  std::vector<Piece> pieces_;       // those that can fit the fewest elements first
  std::deque<std::string> parted_;  // the texts of pieces that are not as they were typed
  std::array<LL2MatchItem, 64> found_;
  std::vector<LL2MatchItem> taken_;  // `start` counts through the whole line
};

}  // namespace single_line
