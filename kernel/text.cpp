/*
 * Text routines in two layers: KX functions on NUL-ended strings, and functions of namespace
 * kernel on string views, with each layer calling the other. Bounded copies all end in CopyText,
 * which cuts to the buffer and returns the place of the NUL. Comparisons come in two kinds, by
 * FoldUpper and by ToUpper or ToLower, and sorting or hashing must stay with one kind. Number
 * parsing, check sums, wildcards and edit distance stand beside them.
 */
#include "kernel/text.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <algorithm>
#include <array>
#include <bit>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <numeric>

#include "kernel/characters.h"

using kernel::OrEmpty;

namespace {

const char* SkipSpace(const char* text) {
  while (kernel::IsSpace(*text)) ++text;
  return text;
}

char* MapText(const KXCharTable& table, char* out, const char* source) {
  source = OrEmpty(source);
  char* place = out;
  // The NUL goes through the table as well. When mapping in place, the loop's test reads the
  // character just written, so the table must map NUL, and nothing else, to NUL.
  do {
    *place++ = static_cast<char>(table[static_cast<uint8_t>(*source)]);
  } while (*source++ != 0);
  return out;
}

}  // namespace

// Reads at most size characters, so the source needs no NUL within them. With size 4, "abcdef"
// becomes "abc" and out + 3 is returned.
char* KXStrCopy(char* out, const char* source, size_t size) {
  if (size == 0) return out;
  source = OrEmpty(source);
  return kernel::CopyText(out, {source, strnlen(source, size)}, size);
}

// The size is that of the whole buffer, not of the room left.
char* KXStrCat(char* out, const char* source, size_t size) {
  size_t used = strnlen(out, size);
  if (used == size) return out + used;  // no room, not even for a NUL
  return KXStrCopy(out + used, source, size - used);
}

char* KXStrTrimCopy(char* out, const char* source, size_t size) {
  return kernel::CopyText(out, kernel::Trim(OrEmpty(source)), size);
}

char* KXStrToUpper(char* text) { return MapText(KXCharUpperTable, text, text); }
char* KXStrToLower(char* text) { return MapText(KXLowerCaseTable, text, text); }
char* KXStrToUpper(char* out, const char* source) { return MapText(KXCharUpperTable, out, source); }
char* KXStrToLower(char* out, const char* source) { return MapText(KXLowerCaseTable, out, source); }

// Cuts off one token and returns where the next begins, or null after the last. With ',' the text
// "a,,b" gives "a", "" and "b"; with a blank, any run of white space separates once.
const char* KXStrToken(char* out, const char* source, size_t size, char delimiter) {
  source = OrEmpty(source);
  if (delimiter != ' ') {
    const char* end = std::strchr(source, delimiter);
    kernel::CopyText(out, end != nullptr ? std::string_view(source, end) : source, size);
    // Searching for a NUL finds the end of the text, and the second test keeps the result from
    // pointing beyond it.
    return end != nullptr && *end != 0 ? end + 1 : nullptr;
  }
  const char* start = SkipSpace(source);
  const char* end = start;
  while (*end != 0 && !kernel::IsSpace(*end)) ++end;
  const char* rest = SkipSpace(end);
  kernel::CopyText(out, {start, end}, size);
  return *rest != 0 ? rest : nullptr;
}

size_t KXStrCountChar(const char* text, char character) {
  std::string_view whole = OrEmpty(text);
  return static_cast<size_t>(std::count(whole.begin(), whole.end(), character));
}

bool KXStrIsTrue(const char* text) { return kernel::IsTrue(OrEmpty(text)); }

const char* KXStrFindNoCase(const char* text, const char* part) {
  std::string_view whole = OrEmpty(text), sought = OrEmpty(part);
  auto same = [](char a, char b) { return kernel::ToLower(a) == kernel::ToLower(b); };
  auto place = std::search(whole.begin(), whole.end(), sought.begin(), sought.end(), same);
  // An empty part is found at the start even of an empty text, where the place equals the end.
  return place != whole.end() || sought.empty() ? whole.data() + (place - whole.begin()) : nullptr;
}

bool KXStrMatch(const char* pattern, const char* text) {
  pattern = OrEmpty(pattern);
  text = OrEmpty(text);
  // Where to go on after a mismatch: the last star takes one character more.
  const char* after_star = nullptr;
  const char* retry = nullptr;
  while (*text != 0) {
    // Tested before the plain comparison, or a star in the text would use up the star of the
    // pattern as an ordinary character.
    if (*pattern == '*') {
      after_star = ++pattern;
      retry = text;
    } else if (*pattern == '?' || (kernel::ToUpper(*pattern) == kernel::ToUpper(*text))) {
      ++pattern;
      ++text;
    } else if (after_star != nullptr) {
      // Going back to the last star is enough. For "a*bc" and "abbc" the star first takes nothing,
      // 'c' fails against the second 'b', and the retry from there matches.
      pattern = after_star;
      text = ++retry;
    } else {
      return false;
    }
  }
  while (*pattern == '*') ++pattern;
  return *pattern == 0;
}

bool KXHasWildcards(const char* name) { return std::strpbrk(OrEmpty(name), "*?") != nullptr; }

// The text is bounded by length, the pattern by its NUL. Without a match the status is still 0 and
// *match is null.
KXStatus KXKmpSearch(const char* text, const char* pattern, size_t length, const char** match) {
  // Linear in the worst case too, and needs no table.
  *match = static_cast<const char*>(memmem(text, length, pattern, std::strlen(pattern)));
  return 0;
}

namespace {

inline int CompareLetters(char a, char b) {
  // Compared as unsigned bytes, so characters above 127 sort after ASCII.
  return static_cast<uint8_t>(kernel::FoldUpper(a)) - static_cast<uint8_t>(kernel::FoldUpper(b));
}

constexpr size_t kBlock = 16;

// Which of the next 16 characters have to be looked up, one bit each: those that differ by more
// than the case of a to z, and a NUL. Reads the whole block, wherever the text ends in it.
#ifdef __SSE2__
[[gnu::no_sanitize_address, gnu::no_sanitize_thread]] inline unsigned ToLookUp(const char* a,
                                                                               const char* b) {
  const __m128i zero = _mm_setzero_si128(), case_bit = _mm_set1_epi8(0x20);
  __m128i x = _mm_loadu_si128(reinterpret_cast<const __m128i*>(a));
  __m128i y = _mm_loadu_si128(reinterpret_cast<const __m128i*>(b));
  // Moved so that a to z are the lowest of all signed values.
  __m128i moved = _mm_sub_epi8(_mm_or_si128(x, case_bit), _mm_set1_epi8('a' - 128));
  // 'a' has moved to -128 and 'z' to -103, so below -102 lie exactly the 26 letters, in either
  // case.
  __m128i letters = _mm_cmplt_epi8(moved, _mm_set1_epi8(-128 + 26));
  // Only letters lose the case bit from their difference: 'A' and 'a' count as equal, '@' and '`'
  // do not. Testing x is enough, because a y that differs from a letter by that bit alone is a
  // letter too.
  __m128i difference = _mm_andnot_si128(_mm_and_si128(letters, case_bit), _mm_xor_si128(x, y));
  __m128i equal = _mm_cmpeq_epi8(difference, zero);
  // The minimum is zero where the characters differ or x is NUL. A NUL in y alone already shows as
  // a difference.
  return static_cast<unsigned>(_mm_movemask_epi8(_mm_cmpeq_epi8(_mm_min_epu8(equal, x), zero)));
}
#else
// Without SSE2 bit 0 is always set, so every character is looked up singly.
inline unsigned ToLookUp(const char*, const char*) { return 1; }
#endif

// A block that lies in one page of memory can be read even beyond the text.
inline bool LeavesPage(const char* block) {
  // A block at offset 4080 ends with the page; from 4081 on it would touch the next one, which may
  // not be mapped.
  return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(block)) % 4096 > 4096 - kBlock;
}

[[gnu::noinline]] int CompareOn(const char* a, const char* b) {
  for (;; ++a, ++b) {
    // Near the end of a page this loop is skipped and the outer one goes on by single characters
    // until both blocks fit again.
    while (!LeavesPage(a) && !LeavesPage(b)) {
      const unsigned places = ToLookUp(a, b);
      const size_t passed = places != 0 ? std::countr_zero(places) : kBlock;
      a += passed;
      b += passed;
      if (places != 0) break;
    }
    // Bytes that differ may still fold alike; then the search resumes after them.
    const int difference = CompareLetters(*a, *b);
    if (difference != 0 || *a == 0) return difference;
  }
}

}  // namespace

// The first block settles most comparisons. It stands apart from the loop over the others, whose
// preparation would take as long as the block itself. Starting on a cache line gains a tenth.
[[gnu::aligned(64)]] int KXStrCompareFold(const char* a, const char* b) {
  if (!LeavesPage(a) && !LeavesPage(b)) [[likely]] {
    const unsigned places = ToLookUp(a, b);
    // No bit set means 16 equal characters without a NUL, so both texts reach at least to the next
    // block.
    if (places == 0) return CompareOn(a + kBlock, b + kBlock);
    const size_t passed = std::countr_zero(places);
    a += passed;
    b += passed;
  }
  const int difference = CompareLetters(*a, *b);
  return difference != 0 || *a == 0 ? difference : CompareOn(a + 1, b + 1);
}

int KXStrCompareFoldN(const char* a, const char* b, size_t n) {
  for (size_t i = 0; i < n; ++i) {
    int difference = CompareLetters(a[i], b[i]);
    if (difference != 0 || a[i] == 0) return difference;
  }
  return 0;
}

// Texts that fold alike are ordered by their bytes, so 0 means identical and "A" comes before "a".
int KXStrCollate(const char* a, const char* b) {
  int order = KXStrCompareFold(a, b);
  return order != 0 ? order : std::strcmp(a, b);
}

int KXStrCollateN(const char* a, const char* b, size_t n) {
  int order = KXStrCompareFoldN(a, b, n);
  return order != 0 ? order : std::strncmp(a, b, n);
}

namespace {

// Value of a digit in any base up to 16; 16 for all else.
uint32_t DigitValue(char c) {
  if (kernel::IsDigit(c)) return static_cast<uint32_t>(c - '0');
  char upper = kernel::ToUpper(c);
  return upper >= 'A' && upper <= 'F' ? static_cast<uint32_t>(upper - 'A' + 10) : 16;
}

}  // namespace

// Takes blanks, a sign, then a quoted character, hexadecimal after 0x, or decimal digits: "-0x1F"
// gives -31. Without a number the result is 0 and *end is the start of the text, which tells it
// from a real 0. Values too large wrap at 32 bits.
int32_t KXStrToLong(const char* text, const char** end) {
  text = OrEmpty(text);
  if (end != nullptr) *end = text;
  const char* place = SkipSpace(text);
  bool negative = *place == '-';
  if (*place == '-' || *place == '+') ++place;

  uint32_t value = 0;
  // Testing place[1] first keeps place[2] from being read beyond the NUL.
  if ((*place == '\'' || *place == '"') && place[1] != 0 && place[2] == *place) {
    value = static_cast<uint8_t>(place[1]);
    place += 3;
  } else {
    // Without a hexadecimal digit after it the x is no prefix: "0xg" gives 0 and ends at the x.
    bool hexadecimal = place[0] == '0' && (place[1] | 0x20) == 'x' && DigitValue(place[2]) < 16;
    uint32_t base = hexadecimal ? 16 : 10;
    if (hexadecimal) place += 2;
    if (DigitValue(*place) >= base) return 0;
    for (; DigitValue(*place) < base; ++place) value = value * base + DigitValue(*place);
  }
  if (end != nullptr) *end = place;
  // Negated while unsigned, so that 2147483648 with a minus does not overflow.
  return static_cast<int32_t>(negative ? 0 - value : value);
}

// Passes one separator at most, so lists can be read call by call. In "1,,2" the second call finds
// no number, returns 0 and steps over the second comma.
int32_t KXStrToLongSep(const char* text, const char** end) {
  const char* place = nullptr;
  int32_t value = KXStrToLong(text, &place);
  place = SkipSpace(place);
  if (*place == ',' || *place == '/' || *place == ':') place = SkipSpace(place + 1);
  if (end != nullptr) *end = place;
  return value;
}

namespace {

// Table k gives the check sum of a byte followed by k zero bytes, so that eight bytes go at once.
constexpr auto kCrcTables = [] {
  std::array<std::array<uint32_t, 256>, 8> tables{};
  for (uint32_t byte = 0; byte < 256; ++byte) {
    uint32_t sum = byte;
    for (int bit = 0; bit < 8; ++bit) sum = sum >> 1 ^ (sum & 1 ? 0xEDB88320 : 0);
    tables[0][byte] = sum;
  }
  for (size_t k = 1; k < 8; ++k) {
    for (size_t byte = 0; byte < 256; ++byte) {
      uint32_t sum = tables[k - 1][byte];
      // Sends the sum of table k - 1 through one more zero byte.
      tables[k][byte] = sum >> 8 ^ tables[0][sum & 0xFF];
    }
  }
  return tables;
}();

}  // namespace

// Does not invert the sum at either end, so the result for one piece can be the start for the
// next.
uint32_t KXCrc32Update(uint32_t start, const void* bytes, size_t length) {
  const auto* next = static_cast<const uint8_t*>(bytes);
  uint32_t sum = start;
  for (; length >= 8; length -= 8, next += 8) {
    uint32_t folded = 0;
    for (size_t i = 0; i < 4; ++i) {
      // The running sum is mixed into the first four bytes. Each byte uses the table for the bytes
      // that follow it in the group: next[0] has seven and takes table 7, next[4] has three and
      // takes table 3.
      folded ^=
          kCrcTables[7 - i][(sum >> (8 * i) & 0xFF) ^ next[i]] ^ kCrcTables[3 - i][next[4 + i]];
    }
    sum = folded;
  }
  for (; length > 0; --length) sum = sum >> 8 ^ kCrcTables[0][(sum & 0xFF) ^ *next++];
  return sum;
}

namespace kernel {

std::string_view Trim(std::string_view text) {
  while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
  return text;
}

char* CopyText(char* out, std::string_view source, size_t size) {
  if (size == 0) return out;
  size_t length = std::min(source.size(), size - 1);
  // Source and target may overlap, as when a text is trimmed within its own buffer.
  std::memmove(out, source.data(), length);
  out[length] = 0;
  return out + length;
}

std::string Upper(std::string_view text) {
  std::string out(text);
  for (char& c : out) c = ToUpper(c);
  return out;
}

std::string Lower(std::string_view text) {
  std::string out(text);
  for (char& c : out) c = ToLower(c);
  return out;
}

bool EqualNoCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

bool EqualFold(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return FoldUpper(x) == FoldUpper(y); });
}

int CompareNoCase(std::string_view a, std::string_view b) {
  size_t shared = std::min(a.size(), b.size());
  for (size_t i = 0; i < shared; ++i) {
    int difference = static_cast<uint8_t>(ToUpper(a[i])) - static_cast<uint8_t>(ToUpper(b[i]));
    if (difference != 0) return difference;
  }
  // When the shared part is equal the shorter text comes first: "ab" against "abc" gives -1.
  return (a.size() > b.size()) - (a.size() < b.size());
}

bool StartsWithNoCase(std::string_view text, std::string_view start) {
  // substr stops at the end of a shorter text, whose size then differs, so the answer is false.
  return EqualNoCase(text.substr(0, start.size()), start);
}

// Looks only at the beginning: "Yes", "true" and "10" hold, "2" and "Off" do not.
bool IsTrue(std::string_view text) {
  text = Trim(text);
  return !text.empty() && (text.front() == '1' || ToUpper(text.front()) == 'T' ||
                           ToUpper(text.front()) == 'Y' || StartsWithNoCase(text, "On"));
}

// Copied because a view need not end in a NUL.
int32_t ToLong(std::string_view text) { return KXStrToLong(std::string(text).c_str()); }

// The parts point into the caller's text, which must outlive them. "a, ,b" gives "a", "" and "b",
// and a trailing delimiter adds an empty part.
std::vector<std::string_view> Split(std::string_view text, char delimiter) {
  std::vector<std::string_view> parts;
  if (text.empty()) return parts;
  while (true) {
    size_t end = text.find(delimiter);
    parts.push_back(Trim(text.substr(0, end)));
    if (end == std::string_view::npos) return parts;
    text.remove_prefix(end + 1);
  }
}

size_t EditDistance(std::string_view a, std::string_view b) {
  // No distance can exceed 128, so each fits in a byte. Differences beyond the first 128
  // characters are not seen.
  constexpr size_t kLimit = 128;
  a = a.substr(0, kLimit);
  b = b.substr(0, kLimit);
  // Distances of the beginning of a, so far, from every beginning of b.
  std::array<uint8_t, kLimit + 1> row;
  std::iota(row.begin(), row.begin() + b.size() + 1, uint8_t{0});
  for (size_t i = 0; i < a.size(); ++i) {
    uint8_t above_left = row[0]++;
    for (size_t j = 0; j < b.size(); ++j) {
      uint8_t above = row[j + 1];
      int replaced = above_left + (a[i] != b[j] ? 1 : 0);
      // At this point row[j + 1] is still from the previous row and row[j] from the new one, so
      // one row is enough. For "ab" and "b" the row goes from 0 1 over 1 1 to 2 1, and the
      // distance is 1.
      row[j + 1] = static_cast<uint8_t>(std::min({replaced, above + 1, row[j] + 1}));
      above_left = above;
    }
  }
  return row[b.size()];
}

std::string Format(const char* format, ...) {
  va_list arguments, again;
  va_start(arguments, format);
  // The measuring call uses up the first argument list, so the writing call needs its own.
  va_copy(again, arguments);
  int length = std::vsnprintf(nullptr, 0, format, arguments);
  va_end(arguments);
  // A format error gives a negative length and so an empty text.
  std::string text(length > 0 ? static_cast<size_t>(length) : 0, '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  return text;
}

uint32_t Crc32(const void* bytes, size_t length) {
  return ~KXCrc32Update(0xFFFFFFFF, bytes, length);
}

size_t HashNoCase::operator()(std::string_view text) const {
  uint64_t hash = 0xCBF29CE484222325;  // FNV-1a
  // Hashes what ToUpper gives, as EqualNoCase compares, so texts that are equal there have the
  // same hash.
  for (char c : text) hash = (hash ^ static_cast<uint8_t>(ToUpper(c))) * 0x100000001B3;
  return static_cast<size_t>(hash);
}

}  // namespace kernel
