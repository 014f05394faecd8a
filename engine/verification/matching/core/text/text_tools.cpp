/*
 * Answers small questions about texts: which characters to keep, where a digit or a sought text
 * lies, which date is written there. Most functions are thin layers over the kernel's scanning and
 * share no state. Those that return views cut them from the argument, so the caller's text must
 * outlive the result.
 */
#include "engine/verification/matching/core/text/text_tools.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/matching/core/types/trace.h"
#include "kernel/program/language.h"
#include "kernel/text/text.h"

using matching::IsAlnum;
using matching::SkipBlanks;
using matching::SkipWhile;

std::string SLGKeepAlnum(std::string_view text) { return kernel::Only(text, kernel::IsAlnum); }

std::string SLGRemoveChar(std::string_view text, char character) {
  std::string kept(text);
  std::erase(kept, character);
  return kept;
}

size_t SLGCountAlnum(std::string_view text) { return std::ranges::count_if(text, IsAlnum); }

bool SLGTextHasTwoLetters(std::string_view text) {
  return std::ranges::count_if(text, kernel::IsAnyLetter) >= 2;
}

std::string_view SLGSkipToAlnum(std::string_view text) {
  return text.substr(SkipWhile(text, 0, [](char c) { return !IsAlnum(c); }));
}

std::string_view SLGStripLeadingZeros(std::string_view text) {
  const size_t zeros = SkipWhile(text, 0, [](char c) { return c == '0'; });
  // Blanks go even when there was no zero before them, so " 12" becomes "12".
  const std::string_view rest = text.substr(SkipBlanks(text, zeros));
  // For "000" nothing is left and the first zero is given back. An empty text has no zeros and
  // stays empty.
  return rest.empty() && zeros > 0 ? text.substr(0, 1) : rest;
}

bool SLGStartsWithDashDigit(std::string_view text) {
  const size_t dash = SkipBlanks(text, 0);
  // Blanks may stand before the dash and behind it, so " - 5" passes.
  return matching::CharAt(text, dash) == '-' &&
         kernel::IsDigit(matching::CharAt(text, SkipBlanks(text, dash + 1)));
}

KXDate SLGParseDate(std::string_view text) {
  if (text.size() != std::string_view("YYYYMMDD").size()) return {};
  // The length test above keeps these cuts inside the text. "20260809" gives day 9 from offset 6,
  // month 8 from offset 4 and year 2026 from offset 0.
  const auto number = [&](size_t at, size_t length) {
    return static_cast<uint16_t>(kernel::ToLong(text.substr(at, length)));
  };
  return {.day = number(6, 2), .month = number(4, 2), .year = number(0, 4)};
}

size_t SLGFindDigits(std::string_view text, matching::Digits which) {
  constexpr std::string_view kDigits = "0123456789";
  if (which == matching::Digits::kFirst) return text.find_first_of(kDigits);

  const size_t last = text.find_last_of(kDigits);
  // In "12 Flat 345" the last digit is at 10, and going back over its run gives 8.
  return last == text.npos ? last : kernel::SkipBackWhile(text, last, kernel::IsDigit);
}

size_t SLGFindTextNoCase(std::string_view text, std::string_view sought) {
  return text.empty() ? std::string_view::npos : kernel::FindNoCase(text, sought);
}

size_t SLGFindTextEx(std::string_view text, std::string_view sought, matching::TextSearch search) {
  if (text.empty()) return std::string_view::npos;
  if (search.with_accents) {
    return search.with_case ? text.find(sought) : SLGFindTextNoCase(text, sought);
  }

  constexpr uint32_t kKeepCase = 0, kUpperCase = 2;
  // Both texts must go through the same fold, or an accented letter in one would not meet the
  // plain letter in the other.
  const auto fold = [&](std::string_view plain) {
    return kernel::Fold(search.with_case ? kKeepCase : kUpperCase, KXCurrentLanguage(), plain);
  };
  const size_t at = fold(text).find(fold(sought));
  // Folding can lengthen the text. Where Ä becomes AE, the B of "ÄÄB" is found at 4, which is cut
  // to the size 3 so that it can still serve as an offset into the original.
  return at == std::string_view::npos ? at : std::min(at, text.size());
}

void SLGTraceRange(const matching::Trace& trace, const LL2RangeItem& run, uint32_t count,
                   int width) {
  std::string text = run.psMatch;
  text += datafiles::MemberText(run, 0).View();
  text += '-';
  // Zero needs its own case because count - 1 would wrap round.
  if (count == 0) {
    text += "End";
  } else {
    text += datafiles::MemberText(run, count - 1).View();
  }
  // The width is given twice, as the least and as the greatest length, so short texts are padded,
  // long ones cut, and the columns line up.
  trace.Print("[%-*.*s]", width, width, text.c_str());
}
