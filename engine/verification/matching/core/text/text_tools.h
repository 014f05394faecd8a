// Small questions about texts and bits. Accented letters count as letters. Views point into the
// text that was passed.
#pragma once

#include <bit>
#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "kernel/date.h"
#include "kernel/text/scanning.h"

namespace matching {

class Trace;

using kernel::CharAt;
using kernel::IsAlnum;
using kernel::SkipBlanks;
using kernel::SkipWhile;
using kernel::TakeWord;

enum class Digits { kFirst = 1, kLastRun = 2 };

// The "Esplanade" of "12a Esplanade" and "7 1/2 Esplanade".
inline std::string_view BehindNumbers(std::string_view text) {
  while (kernel::IsDigit(CharAt(text, 0))) TakeWord(text);
  return text;
}

struct TextSearch {
  bool with_case = false;
  bool with_accents = true;
};

}  // namespace matching

inline bool SLGHasSeveralBits(uint32_t value) { return std::popcount(value) > 1; }
inline uint16_t SLGLowestBitIndex(uint32_t value) {
  return value == 0 ? 0 : static_cast<uint16_t>(std::countr_zero(value));
}

std::string SLGKeepAlnum(std::string_view text);
std::string SLGRemoveChar(std::string_view text, char character);
size_t SLGCountAlnum(std::string_view text);
bool SLGTextHasTwoLetters(std::string_view text);
// From the first letter or digit on.
std::string_view SLGSkipToAlnum(std::string_view text);
// Without zeros, and blanks behind them, at its start; "0" when zeros were all there was.
std::string_view SLGStripLeadingZeros(std::string_view text);
bool SLGStartsWithDashDigit(std::string_view text);
// YYYYMMDD; zeros for a text of another length.
KXDate SLGParseDate(std::string_view text);

// These give npos when they find nothing, as they do in every empty text.
size_t SLGFindDigits(std::string_view text, matching::Digits which);
size_t SLGFindTextNoCase(std::string_view text, std::string_view sought);
// Without accents the place is that in the folded text, in which a letter may have become two.
size_t SLGFindTextEx(std::string_view text, std::string_view sought, matching::TextSearch search);

// Writes "[2-20   ]" with so many characters between the brackets.
void SLGTraceRange(const matching::Trace& trace, const LL2RangeItem& run, uint32_t count,
                   int width);
