// Tables of the Windows-1252 character set, and what stands on them: folding of accents, the order
// of texts by language, conversion to and from UTF-8.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "kernel/types.h"

// Bits of KXCharClassTable. Bytes from 0x80 on have no class, except for kUnknownLetter: look up
// the folded byte where accented letters count as letters.
inline constexpr uint8_t kCharControl = 0x01;
inline constexpr uint8_t kCharPrintable = 0x02;
inline constexpr uint8_t kCharSpace = 0x04;
inline constexpr uint8_t kCharPunctuation = 0x08;
inline constexpr uint8_t kCharLetter = 0x10;
inline constexpr uint8_t kCharDigit = 0x20;
inline constexpr uint8_t kCharUpper = 0x40;
inline constexpr uint8_t kCharLower = 0x80;

using KXCharTable = std::array<uint8_t, 256>;
extern const KXCharTable KXCharClassTable;
extern const KXCharTable KXCharFoldTable;  // base letters; case stays
extern const KXCharTable KXCharUpperTable;
extern const KXCharTable KXLowerCaseTable;
extern const KXCharTable KXAnsiToOemTable;  // to code page 850
inline constexpr const KXCharTable& KXCharClass = KXCharClassTable;
inline constexpr const KXCharTable& KXBaseCharTable = KXCharFoldTable;
inline constexpr const KXCharTable& KXUpperCaseTable = KXCharUpperTable;

// Writes the text with base letters and expansions (ß to ss, and in 45, 47 and 49 also ö to oe),
// cut at the size but never inside an expansion. Options: 0 keep case, 2 upper case, 3 title case.
// The language is a dialling code; length -1 or 0xFFFF means the whole text. Returns the bytes
// written, the NUL included.
size_t KXStrFoldDiacritics(uint32_t options, uint16_t language, char* out, size_t size,
                           const char* source, int32_t length = -1);

// Order of texts in a language. Level 1 compares base letters without case; any other level lets
// accents and then case decide between equal ones.
struct KXLocale;
KXLocale* KXLocaleCreate();
[[nodiscard]] KXStatus KXLocaleSelect(KXLocale* locale, const char* language);  // "044"
void KXLocaleFree(KXLocale* locale);
int KXLocaleCompare(const KXLocale* locale, int level, const char* a, const char* b,
                    int32_t length = -1);

namespace kernel {

// Stands for every letter that Windows-1252 lacks, as the Greek ones, in a byte that the set leaves
// free. No name has this letter, so an address in another script is not found; a "?" in its place
// would be a wildcard, and find whatever there is.
inline constexpr char kUnknownLetter = '\x90';

extern const KXCharTable kFoldUpper;  // the base letter's upper case: equal for what compares equal

inline uint8_t CharClass(char c) { return KXCharClassTable[static_cast<uint8_t>(c)]; }
inline bool IsSpace(char c) { return (CharClass(c) & kCharSpace) != 0; }
inline bool IsDigit(char c) { return c >= '0' && c <= '9'; }
inline bool IsLetter(char c) { return (CharClass(c) & kCharLetter) != 0; }
// With accented letters counted as letters.
inline bool IsAnyLetter(char c) {
  return (KXCharClassTable[KXCharFoldTable[static_cast<uint8_t>(c)]] & kCharLetter) != 0;
}
inline char ToUpper(char c) { return static_cast<char>(KXCharUpperTable[static_cast<uint8_t>(c)]); }
inline char ToLower(char c) { return static_cast<char>(KXLowerCaseTable[static_cast<uint8_t>(c)]); }
inline char FoldUpper(char c) { return static_cast<char>(kFoldUpper[static_cast<uint8_t>(c)]); }

std::string Fold(uint32_t options, uint16_t language, std::string_view text);

// Letters that Windows-1252 lacks lose their accent, and those of other scripts become
// kUnknownLetter. Bytes that are no UTF-8 are taken as Windows-1252.
std::string FromUtf8(std::string_view utf8);
// As FromUtf8, but false when a character has no equivalent or the text is no UTF-8. An accent that
// is a character of its own has one only if the caller says so: ToUtf8 writes it otherwise.
bool FromUtf8Exactly(std::string_view utf8, std::string* text, bool may_join_accents = false);
std::string ToUtf8(std::string_view text);
// The same for what people read on a console. Names there that Windows-1252 cannot hold have kept
// the bytes of the system (see DocumentPath), and come out as they are.
std::string MessageToUtf8(std::string_view message);
void AppendUtf8(char32_t character, std::string* utf8);
bool IsUtf8(std::string_view text);

inline bool HasAccents(std::string_view text) {
  for (char c : text) {
    if (static_cast<uint8_t>(c) > 0x7F) return true;
  }
  return false;
}

}  // namespace kernel
