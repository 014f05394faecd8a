// English ordinals in the names of streets: the data may have Fifth Avenue where "5th Avenue" was
// typed, and 42nd Street for "Forty-Second Street".
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace house_numbers {

// The text with its first ordinal in the other writing. Empty when it has none up to the 99th.
std::string WithOtherOrdinal(std::string_view text);
// The text with a last word that begins ordinals as each of them: "6th" and "7th" for "s". None
// for other words.
std::vector<std::string> WithOrdinalCompleted(std::string_view text);
// "w 42nd st" for "w 42 st". Empty for a text without a number in front of another word.
std::string WithOrdinalEnding(std::string_view text);

}  // namespace house_numbers
