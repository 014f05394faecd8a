// One place that the dictionary has reported, compared with the whole line: High Street in Anytown
// with "12 high st, anytown", and with it the house 12 below. It says how much of the line is
// there, and what leads elsewhere. It knows of no other place; results.cpp chooses between them.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "engine/typing/single_line/candidates.h"
#include "engine/typing/single_line/term_score.h"

namespace single_line {

// What of the line has led to a premise of somebody else.
enum class Wrong { kNothing, kUnit, kPremise, kPostcode };

class Finding {
 public:
  explicit Finding(const Task& task) : task_(task), leftovers_(task) {}

  // The terms as the dictionary has found them, or TermsWithout has left them, for each place that
  // is read from now on.
  void Take(std::span<const BKSTermMatch> terms);
  const std::vector<BKSTermMatch>& Terms() const { return terms_; }
  [[nodiscard]] KXStatus Read(uint32_t position, int32_t member_of_run = -1);
  const LL2Data& Record() const { return record_; }

  // "41 Rue Copreau" is on the way to Rue Copreaux, and means no house of another street.
  bool BeginsStreet() const;
  // Whether a term is a flat, or the "bis" of "24 rue Haute bis", which is not that of 22 BIS.
  bool NamesFlat() const;
  // A long street has a Flat 2 in most of its houses.
  bool IsInOtherHouse() const { return HasHouseNumber(record_) && leftovers_.IsElsewhere(record_); }

  // Finds what at and below the place accounts for the most of the line. That is nothing where the
  // street has none of the words with which it was found.
  [[nodiscard]] KXStatus FindBest();
  // Chooses among that by what else was typed: an extra item, or a postcode that may be wrong.
  [[nodiscard]] KXStatus Narrow();
  std::vector<Candidate>& Best() { return best_; }

  // --- Of the best, of which there must be one.

  bool LacksHouse() const { return best_.front().fit.lacks_house; }
  // The one that was typed, if any was. Of "114 Queens Head" the number may be anything.
  bool HasHouse() const;
  // Half a postcode, or one that is still being typed, is no wrong one.
  bool HasWholePostcode() const;
  Wrong WrongPart() const;
  // The terms without those that have led to the wrong place.
  std::vector<BKSTermMatch> TermsWithout(Wrong part) const;

  // Whether this way to read the line may have such an answer. A known one it must surpass.
  bool IsWanted(bool has_known) const;
  Found MuchOfLine() const;
  // Just as they were typed.
  bool HasAllNames() const { return std::ranges::none_of(terms_, &BKSTermMatch::IsMisspelt); }
  Rank BKGBestScore() const;
  uint16_t ScoreOf(const Candidate& candidate) const;

 private:
  bool IsPartOfHouse(size_t term) const;
  bool TakePassedOver();
  bool IsNamedBetter(const BKSTermMatch& term) const;
  bool NamesPlaceAlone(const LL2Data& data) const;
  bool AccountsForAll() const;
  bool HasUnitForName() const;
  bool HasLeftHouseForLikeFirm() const;
  ptrdiff_t WholeTerms() const;

  const Task& task_;
  Leftovers leftovers_;
  std::vector<BKSTermMatch> terms_;
  uint32_t position_ = 0;
  LL2Data record_;
  TermScores scores_;
  bool has_other_direction_ = false;  // than the one typed, or none
  bool has_other_type_ = false;       // a street
  std::vector<Candidate> best_;       // all cover as many words
};

}  // namespace single_line
