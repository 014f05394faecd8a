// Single-byte texts: bounded copies, tokens, matching, numbers and the check sum of files and
// frames. Sizes count the closing NUL; a text that does not fit is cut; a size of 0 writes nothing;
// a null source is an empty text. Letters are compared through the tables of characters.h, never by
// the C library's locale.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

// Copies and returns the address of the copy's NUL. For KXStrCat the size is that of the whole
// buffer.
char* KXStrCopy(char* out, const char* source, size_t size);
char* KXStrCat(char* out, const char* source, size_t size);

// Copies the next token and returns what follows it, or null after the last one, which is copied
// all the same: loop on the token, not on the result. A blank as delimiter stands for any white
// space.
const char* KXStrToken(char* out, const char* source, size_t size, char delimiter);

// Whether the whole text fits the pattern: * any run, ? any one character, letters without case.
bool KXStrMatch(const char* pattern, const char* text);
bool KXHasWildcards(const char* name);

// Comparisons by base letter without case; KXStrCollate is 0 only for equal bytes.
int KXStrCompareFold(const char* a, const char* b);
int KXStrCompareFoldN(const char* a, const char* b, size_t n);
int KXStrCollate(const char* a, const char* b);

// Reads [+-] digits, 0x and hexadecimal digits, or a character in quotes; values wrap at 32 bits.
// *end is the first character behind the number, or the text itself when there is none.
int32_t KXStrToLong(const char* text, const char** end = nullptr);
// The same, and *end then passes blanks and one of , / :
int32_t KXStrToLongSep(const char* text, const char** end = nullptr);

// Reflected CRC-32 (0xEDB88320) continued from `start`, without a final inversion. The usual CRC-32
// of a file starts at 0xFFFFFFFF and inverts the result.
uint32_t KXCrc32Update(uint32_t start, const void* bytes, size_t length);

namespace kernel {

inline const char* OrEmpty(const char* text) { return text != nullptr ? text : ""; }

// Helpers for texts held in strings. Views without a copy where the type says so.
std::string_view Trim(std::string_view text);
// KXStrCopy for a part of a text; the two may overlap.
char* CopyText(char* out, std::string_view source, size_t size);
std::string Upper(std::string_view text);
std::string Lower(std::string_view text);
bool EqualNoCase(std::string_view a, std::string_view b);
// By base letter without case.
bool EqualFold(std::string_view a, std::string_view b);
// Whether each word of the text is also one of the other's, as by EqualFold.
bool HoldsWords(std::string_view known, std::string_view text);
int CompareNoCase(std::string_view a, std::string_view b);
bool StartsWithNoCase(std::string_view text, std::string_view start);
bool IsTrue(std::string_view text);
int32_t ToLong(std::string_view text);
// Parts between delimiters, trimmed; an empty text has no parts.
std::vector<std::string_view> Split(std::string_view text, char delimiter);
std::string Join(const std::vector<std::string>& parts, std::string_view between);
// Letters to insert, delete or replace to turn one text into the other, counted over the first 128
// characters of each.
size_t EditDistance(std::string_view a, std::string_view b);
// Like printf, into a string.
[[gnu::format(printf, 1, 2)]] std::string Format(const char* format, ...);
// The usual CRC-32 of a whole block.
uint32_t Crc32(const void* bytes, size_t length);

// For maps keyed by names whose case does not matter.
struct HashNoCase {
  using is_transparent = void;
  size_t operator()(std::string_view text) const;
};
struct SameNoCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return EqualNoCase(a, b); }
};

}  // namespace kernel
