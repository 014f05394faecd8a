// Which words of a typed term stand for the name that was found for it, and which are none of that
// name: the dictionary takes both for typing mistakes.
#pragma once

#include <string>
#include <string_view>

#include "engine/indexes/dictionary/dictionary.h"
#include "engine/indexes/house_numbers/house_numbers.h"

namespace dictionary {

std::string LettersAndDigits(std::string_view text);
// The same without regard to case and accents.
std::string ForComparing(std::string_view text);

// What the dictionary has found for a term.
struct FoundName {
  std::string_view typed = {};  // the term without the number that was set aside
  LL2Level* level = nullptr;    // null for a run, which has none of the object it stands for
  LL2Tag* tag = nullptr;
  uint16_t number = 0;  // of the name in the tag
  std::string_view text = {};
};
FoundName FindName(std::string_view term, const BKSTermMatch& match, LL2Data& data);

// Words behind or in front of the name that are none of it: the E that Main St lacks.
std::string_view WordsBeside(const house_numbers::Habits& habits, const FoundName& found,
                             const BKSTermMatch& match, const LL2Data& data);
// The same, or all that was typed if another name was meant: the "3 xy" of "Hauptstr. 3 xy". Empty
// for most terms.
std::string_view BKGPassedOver(const house_numbers::Habits& habits, std::string_view term,
                               const BKSTermMatch& match, LL2Data& data);
// Whether nothing was typed besides, so that another name was meant.
inline bool IsAllOf(std::string_view term, const BKSTermMatch& match,
                    std::string_view passed_over) {
  return !passed_over.empty() &&
         term.size() - passed_over.size() <= match.non_indexed_word.size() + 1;
}

// Whether the words of a street were typed in another order: "the avenue arden" may be The Avenue
// in Arden as well as Arden Avenue, and "lake teal drive" is hardly Teal Lake Drive.
bool HasOtherOrder(const house_numbers::Habits& habits, const FoundName& found,
                   const BKSTermMatch& match);

// Whether the record's street may be the one that was typed, though so much is wrong that no search
// found it: some word stands for each part of its name, in full, short or misspelt.
bool MayBeMisspeltStreet(const house_numbers::Habits& habits, std::string_view typed,
                         const LL2Data& data);

}  // namespace dictionary
