// Walking over the characters of typed text without ever leaving it.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>

#include "kernel/text/characters.h"

namespace kernel {

// A digit or a letter, accented ones included.
inline bool IsAlnum(char c) { return IsDigit(c) || IsAnyLetter(c); }
// Also the Ž, which has no base letter to be found by but must not be cut off a word.
inline bool IsPartOfWord(char c) { return IsAlnum(c) || c == '\x8E' || c == '\x9E'; }
inline bool HasDigit(std::string_view text) { return std::ranges::any_of(text, IsDigit); }
inline bool HasLetter(std::string_view text) { return std::ranges::any_of(text, IsAnyLetter); }
inline bool HasAlnum(std::string_view text) { return std::ranges::any_of(text, IsAlnum); }
// At least one, and nothing else.
inline bool AreDigits(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, IsDigit);
}
// "12" for "0012", and "0" for "00".
inline std::string_view WithoutZeros(std::string_view digits) {
  while (digits.size() > 1 && digits.front() == '0') digits.remove_prefix(1);
  return digits;
}

// NUL outside the text, so that a look at a neighbour needs no test of its own. That holds for
// `at - 1` at the start too, which wraps around.
inline char CharAt(std::string_view text, size_t at) { return at < text.size() ? text[at] : '\0'; }

inline bool StartsWord(std::string_view text, size_t at) {
  return at < text.size() && !IsSpace(text[at]) && (at == 0 || IsSpace(text[at - 1]));
}
inline bool IsBlankOrEnd(std::string_view text, size_t at) {
  return at >= text.size() || IsSpace(text[at]);
}

// The first place from `at` on whose character fails the test.
template <typename Test>
size_t SkipWhile(std::string_view text, size_t at, Test test) {
  while (at < text.size() && test(text[at])) ++at;
  return at;
}
// The start of the run of characters that pass the test and end before `end`.
template <typename Test>
size_t SkipBackWhile(std::string_view text, size_t end, Test test) {
  while (end > 0 && test(text[end - 1])) --end;
  return end;
}
inline size_t SkipBlanks(std::string_view text, size_t at) { return SkipWhile(text, at, IsSpace); }
inline size_t WordEnd(std::string_view text, size_t at) {
  return SkipWhile(text, at, [](char c) { return !IsSpace(c); });
}
inline size_t WordStart(std::string_view text, size_t end) {
  return SkipBackWhile(text, end, [](char c) { return !IsSpace(c); });
}
// The same where blanks may follow the word.
inline size_t WordStartBefore(std::string_view text, size_t end) {
  return WordStart(text, SkipBackWhile(text, end, IsSpace));
}
// Empty when a blank follows it.
inline std::string_view LastWord(std::string_view text) {
  return text.substr(WordStart(text, text.size()));
}

// Takes the first of the words that blanks separate off the text; empty when there is none.
inline std::string_view TakeWord(std::string_view& text) {
  const size_t start = SkipBlanks(text, 0), end = WordEnd(text, start);
  const std::string_view word = text.substr(start, end - start);
  text.remove_prefix(SkipBlanks(text, end));
  return word;
}

// Whether one of the words passes the test.
template <typename Test>
bool AnyWord(std::string_view text, Test test) {
  for (std::string_view word; !(word = TakeWord(text)).empty();) {
    if (test(word)) return true;
  }
  return false;
}

// For sets of a few characters, which a loop has searched before a library function is called.
constexpr bool IsAmong(char c, std::string_view set) {
  for (const char each : set) {
    if (each == c) return true;
  }
  return false;
}

// The first place of a part from `at` on, without regard to case; npos when there is none.
inline size_t FindNoCase(std::string_view text, std::string_view part, size_t at = 0) {
  auto same = [](char a, char b) { return ToUpper(a) == ToUpper(b); };
  for (; at + part.size() <= text.size(); ++at) {
    if (std::ranges::equal(text.substr(at, part.size()), part, same)) return at;
  }
  return std::string_view::npos;
}

// The same for a part that is no part of a longer word: "Apt 1" does not stand in "Apt 12".
inline size_t FindWords(std::string_view text, std::string_view part, size_t at = 0) {
  while ((at = FindNoCase(text, part, at)) != text.npos &&
         (IsAlnum(CharAt(text, at - 1)) || IsAlnum(CharAt(text, at + part.size())))) {
    ++at;
  }
  return at;
}

// The characters that pass the test, without the others.
template <typename Test>
std::string Only(std::string_view text, Test test) {
  std::string kept(text);
  std::erase_if(kept, std::not_fn(test));
  return kept;
}

inline void TrimInPlace(std::string& text) {
  text.resize(SkipBackWhile(text, text.size(), IsSpace));
  text.erase(0, SkipBlanks(text, 0));
}
// Every run of blanks becomes its first one.
inline void CollapseBlanks(std::string& text) {
  auto both_blank = [](char a, char b) { return IsSpace(a) && IsSpace(b); };
  text.erase(std::unique(text.begin(), text.end(), both_blank), text.end());
}
inline void CutAt(std::string& text, size_t longest) {
  if (text.size() > longest) text.resize(longest);
}

}  // namespace kernel
