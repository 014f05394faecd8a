// Numbers in the names of streets: the data may have Fifth Avenue where "5th Avenue" was typed,
// 42nd Street for "Forty-Second Street", and Three Kings Road for "3 Kings Road".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/house_numbers/house_numbers.h"

namespace house_numbers {

// The text with its first ordinal in the other writing. Empty when it has none up to the 99th.
std::string WithOtherOrdinal(std::string_view text);
// So too, or with another number of a name: "5 Six Mile Road" for "5 6 Mile Road", "4 rue du 4
// Septembre" for "4 rue du Quatre Septembre", and "5 rue Louis XIV" for "5 rue Louis 14". That of
// the house stays; a name alone has none.
std::string WithOtherNumber(const Habits& habits, std::string_view text, bool is_name = false);
// The text with a last word that begins ordinals as each of them: "6th" and "7th" for "s". None
// for other words.
std::vector<std::string> WithOrdinalCompleted(std::string_view text);
// "w 42nd st" for "w 42 st". Empty for a text without a number in front of another word.
std::string WithOrdinalEnding(std::string_view text);
// "w 42 st" for "w 42nd st". Empty for a text without an ordinal.
std::string WithoutOrdinalEnding(std::string_view text);
// Whichever of the two the text has not: "w 42 st" also for "w forty-second st".
std::string WithOtherEnding(std::string_view text);

// Whether a street of that name is called by another number or letter than was typed: Highway 6 is
// no misspelt "highway 7", nor Fifth Avenue a "6th avenue", nor Avenue B an "avenue c".
bool HasOtherNumber(const Habits& habits, std::string_view typed, std::string_view name);

}  // namespace house_numbers
