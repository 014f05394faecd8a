// What each word of a typed name is: a title, a forename, initials, part of a surname, a generation
// or a mark of several people. Which words are the surname is seen when the name is compared with
// one of the data (name_fit.h).
#pragma once

#include <string>
#include <string_view>

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

inline constexpr DDFElementCode kSurname = "N11"_element, kForename = "N21"_element,
                                kMiddleName = "N22"_element, kTitle = "N23"_element,
                                kPeriod = "N24"_element;
inline constexpr char kAnyGender = 'A';

// The next word of a name from that place on; empty behind the last. O'Sample is one word, and
// Anne-Marie are two.
std::string_view TakeNameWord(std::string_view text, size_t& at);
// Whether a hyphen joins the word to the one before it.
bool IsJoined(std::string_view text, std::string_view word);
// Names are compared in capitals, without accents and punctuation.
void AppendLetters(std::string_view text, std::string& letters);

char GenderOf(const settings::GenderWords& list, std::string_view word);

// Read once for each search.
const TypedName& TypedNameOf(SLGInstance& instance);

}  // namespace matching
