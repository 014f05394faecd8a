// What a word is by its form alone: a postcode, a grid reference, a lone letter.
#pragma once

#include <span>
#include <string>
#include <string_view>

bool BKSIsGridReference(std::string_view text);  // N12W345, W12N345
bool BKSIsLoneLetter(std::string_view text);
// Whether the text is a word of one or two letters and nothing else.
bool BKSLeadingLetters(std::string_view text);

// In a template N is a digit, A a letter and "?" any blanks: "AAN?NAA". "[" fits nothing, any other
// character everything, and so does a "?" of the text.
bool BKSMatchPostcodeTemplate(std::string_view text, std::span<const std::string> templates);
