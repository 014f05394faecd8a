// Small questions about texts and bits. Accented letters count as letters. Views point into the
// text that was passed.
#pragma once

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

}  // namespace matching

std::string SLGKeepAlnum(std::string_view text);
size_t SLGCountAlnum(std::string_view text);
bool SLGTextHasTwoLetters(std::string_view text);
// From the first letter or digit on.
std::string_view SLGSkipToAlnum(std::string_view text);
// Without zeros, and blanks behind them, at its start; "0" when zeros were all there was.
std::string_view SLGStripLeadingZeros(std::string_view text);
bool SLGStartsWithDashDigit(std::string_view text);
// YYYYMMDD; zeros for a text of another length.
KXDate SLGParseDate(std::string_view text);

// npos when there are none.
size_t SLGFindDigits(std::string_view text, matching::Digits which);

// Writes "[2-20   ]" with so many characters between the brackets.
void SLGTraceRange(const matching::Trace& trace, const LL2RangeItem& run, uint32_t count,
                   int width);
