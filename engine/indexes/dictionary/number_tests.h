// What counts as a house number in each country. The dictionary holds no such numbers: a search
// sets them aside, and they are looked for in the data. A test gets a word or a whole term.
#pragma once

#include <span>
#include <string>
#include <string_view>

bool BKSNumberGeneric(std::string_view text);  // 12, 12A, 5-7, "12 1/2"
bool BKSNumberDEU(std::string_view text);      // also 12AB
bool BKSNumberFRX(std::string_view text);      // also 12bis
bool BKSNumberNLD(std::string_view text);      // 12, 12-III, "12 bis"
bool BKSNumberNOR(std::string_view text);      // also 12-A
bool BKSNumberSGP(std::string_view text);      // also Blk12, A, A12, A-12
bool BKSNumberUSA(std::string_view text);      // any word with a digit, and A or AB
bool BKSNumberCAN(std::string_view text);      // also A

bool BKSIsFraction(std::string_view text);       // its first word: 1/2, 1/2A
bool BKSIsGridReference(std::string_view text);  // N12W345, W12N345
bool BKSIsLoneLetter(std::string_view text);
// Whether the text is a word of one or two letters and nothing else.
bool BKSLeadingLetters(std::string_view text);

// In a template N is a digit, A a letter and "?" any blanks: "AAN?NAA". "[" fits nothing, any other
// character everything, and so does a "?" of the text.
bool BKSMatchPostcodeTemplate(std::string_view text, std::span<const std::string> templates);

namespace dictionary {

using NumberTest = bool (*)(std::string_view text);

inline bool NoNumber(std::string_view) { return false; }

struct NumberTests {
  NumberTest IsNumber = BKSNumberGeneric;
  // For dictionaries that keep the numbers within a name behind its other words.
  NumberTest IsIndexedNumber = BKSNumberGeneric;
};

// The tests of single-line searches in the data set with that code.
NumberTests NumberTestsOf(std::string_view data_set);

}  // namespace dictionary
