// What counts as a house number in each country. The dictionary holds no such numbers: a search
// sets them aside, and they are looked for in the data. A test gets a word or a whole term.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/settings/records/habits.h"

bool BKSNumberGeneric(std::string_view text);  // 12, 12A, 12-A, 5-7, "12 1/2"
bool BKSNumberDEU(std::string_view text);      // also 12AB
bool BKSNumberNLD(std::string_view text);      // 12, 12-III, "12 bis"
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

struct NumberTests {
  NumberTest IsPlainNumber = BKSNumberGeneric;
  // For dictionaries that keep the numbers within a name behind its other words.
  NumberTest IsIndexedNumber = BKSNumberGeneric;
  const settings::Habits* habits = nullptr;  // of the country; null: nothing is known of it

  bool IsNumber(std::string_view text) const { return IsPlainNumber(text) || HasAddition(text); }
  // "12bis", where people have such additions.
  bool HasAddition(std::string_view text) const;
  // The N of "N Main St" in full, or nothing.
  std::string_view Direction(std::string_view word) const;
};

NumberTests NumberTestsOf(const settings::Habits& habits);

inline bool NoNumber(std::string_view) { return false; }
inline constexpr NumberTests kNoNumbers = {NoNumber, NoNumber};

}  // namespace dictionary
