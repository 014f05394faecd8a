// The numbers of a line as the dictionary has read it: what each of them counts, and which is the
// house's. Of "2, 15 Old High Street" no term tells that by itself.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/indexes/house_numbers/comparison.h"
#include "engine/typing/single_line/task.h"

namespace single_line {

inline bool Overlap(std::string_view a, std::string_view b) {
  return a.data() < b.data() + b.size() && b.data() < a.data() + a.size();
}

// What has a number of its own, which is not the house's.
inline bool IsUnitOrBox(const BKSTermMatch& match) {
  return match.object == datafiles::kPoBox ||
         (match.object == datafiles::kPremise && match.level > 0);
}

class LineNumbers {
 public:
  using Number = house_numbers::Number;

  explicit LineNumbers(const Task& task) : line(*task.instance.habits, {}, nullptr), task_(task) {}

  void Read(std::span<const BKSTermMatch> matches);
  // Those of a whole term as they are typed.
  const house_numbers::TypedNumbers& Of(size_t term) const { return typed_[term]; }
  // One of them, or null.
  const Number* House() const { return house_; }
  // What the dictionary has set aside in a term that it found.
  std::string_view TextAside(size_t term) const;
  // Reads those in what is left of a term again, now that the rest of it is known: the 2 of "2, 14
  // High Street" counts a unit, and so may a letter beside the house.
  std::span<const Number> ReadLeft(size_t term, std::string_view text);

  // Whether a name follows in the same part of the line that the data lack: Smith behind "B".
  bool IsBeforeUnknownName(size_t term) const;

  // The one that was typed with the house is in no data.
  bool IsStreetUnknown() const { return is_street_unknown_; }
  // A clear postcode, which the data know.
  bool HasPostcode() const { return has_postcode_; }

  house_numbers::TypedLine line;

 private:
  const Number* NumberAside(size_t term) const;
  // Where a number stands that may be the house's, the likeliest last.
  enum class Place { kNowhere, kAtBuilding, kBehindUnit, kAlone, kBesideName, kBesideStreet };
  Place PlaceOf(size_t term, const Number& house) const;
  void FindHouse();
  bool FollowsUnit(size_t term, const Number& number) const;
  bool StandsAtBuilding(size_t term) const;

  const Task& task_;
  std::vector<house_numbers::TypedNumbers> typed_;  // of each term
  std::span<const BKSTermMatch> matches_;
  const Number* house_ = nullptr;
  bool is_street_unknown_ = false, has_postcode_ = false;
  std::vector<Number> numbers_;  // of all terms, with what the dictionary took them for
};

}  // namespace single_line
