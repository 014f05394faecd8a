// The words of a data set that may stand for each other, such as "St" and "Street", for engines
// that compare a typed text with the data.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/scans/match.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/settings.h"

namespace framework {

class AbbreviatedWords {
 public:
  // Of the lines "S,E,Street,St" of the settings.
  [[nodiscard]] KXStatus Read(const DDFInstance* settings);
  // And those that the filters write out at the end of a street: "Ct" and "Court". A text that is
  // compared as a whole may have them anywhere.
  void AddStreetTypes(const DDFBrenvikRecord& filters);
  // And the words that are shortened everywhere.
  void AddShortForms(const settings::Habits& habits);
  std::span<const datafiles::Abbreviation> All() const { return pairs_; }

 private:
  std::string_view Normalised(std::string_view word);

  std::deque<std::string> words_;  // normalised
  std::vector<datafiles::Abbreviation> pairs_;
};

}  // namespace framework
