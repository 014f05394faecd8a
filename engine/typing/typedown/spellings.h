// Other ways to write a name that was typed, for a text with which no name of the data begins.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/scans/match.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/habits.h"

namespace typedown {

// The likeliest first:
//   station rd     Station Road      as the filters of the data set have it
//   west street    W St, west St     the first word may be one that stays
//   webster ro     webster Rd        the last word may still be being typed
//   saint albans   St albans         and the other way round, as the country has it
//   fifth ave      5th ave           "fif" as well
std::vector<std::string> OtherSpellings(const settings::Habits& habits,
                                        const DDFBrenvikRecord& filters, std::string_view typed);

// "RR 1 Box 7" for "RR1 Box7"
std::string WithNumbersApart(std::string_view text);

// The words of a typed text, to be found in a name in any order and with others between them:
// "Nicholas Street" is in St Nicholas Street, and "main street north" in N Main St.
class TypedWords {
 public:
  // Both texts must outlive it.
  TypedWords(std::string_view text, std::span<const datafiles::Abbreviation> abbreviations);
  bool AreIn(std::string_view name) const;

 private:
  struct Word {
    std::string_view typed;
    std::vector<std::string_view> other_forms;
    bool may_be_begun = false;
  };
  std::vector<Word> words_;
};

}  // namespace typedown
