// The comparisons of text.h. Searches spend much of their time here, so sixteen characters are
// passed over at once as long as they differ in nothing but the case of a to z; the tables decide
// from there.
#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <algorithm>
#include <bit>
#include <cstring>
#include <functional>

#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace {

inline int CompareLetters(char a, char b) {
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
  __m128i letters = _mm_cmplt_epi8(moved, _mm_set1_epi8(-128 + 26));
  __m128i difference = _mm_andnot_si128(_mm_and_si128(letters, case_bit), _mm_xor_si128(x, y));
  __m128i equal = _mm_cmpeq_epi8(difference, zero);
  return static_cast<unsigned>(_mm_movemask_epi8(_mm_cmpeq_epi8(_mm_min_epu8(equal, x), zero)));
}
#else
inline unsigned ToLookUp(const char*, const char*) { return 1; }
#endif

// A block that lies in one page of memory can be read even beyond the text.
inline bool LeavesPage(const char* block) {
  return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(block)) % 4096 > 4096 - kBlock;
}

[[gnu::noinline]] int CompareOn(const char* a, const char* b) {
  for (;; ++a, ++b) {
    while (!LeavesPage(a) && !LeavesPage(b)) {
      const unsigned places = ToLookUp(a, b);
      const size_t passed = places != 0 ? std::countr_zero(places) : kBlock;
      a += passed;
      b += passed;
      if (places != 0) break;
    }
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

int KXStrCollate(const char* a, const char* b) {
  int order = KXStrCompareFold(a, b);
  return order != 0 ? order : std::strcmp(a, b);
}

namespace kernel {

bool EqualNoCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

bool EqualFold(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return FoldUpper(x) == FoldUpper(y); });
}

bool HoldsWords(std::string_view known, std::string_view text) {
  auto take_word = [](std::string_view& rest) {
    rest.remove_prefix(SkipWhile(rest, 0, std::not_fn(IsAlnum)));
    const std::string_view word = rest.substr(0, SkipWhile(rest, 0, IsAlnum));
    rest.remove_prefix(word.size());
    return word;
  };
  for (std::string_view word = take_word(text); !word.empty(); word = take_word(text)) {
    std::string_view rest = known, own = take_word(rest);
    while (!own.empty() && !EqualFold(own, word)) own = take_word(rest);
    if (own.empty()) return false;
  }
  return true;
}

namespace {

inline int CompareCapitals(char a, char b) {
  return static_cast<uint8_t>(ToUpper(a)) - static_cast<uint8_t>(ToUpper(b));
}

inline int CompareLengths(std::string_view a, std::string_view b) {
  return (a.size() > b.size()) - (a.size() < b.size());
}

[[gnu::noinline]] int CompareNoCaseFrom(std::string_view a, std::string_view b, size_t i) {
  for (const size_t shared = std::min(a.size(), b.size()); i < shared; ++i) {
    while (!LeavesPage(&a[i]) && !LeavesPage(&b[i])) {
      const unsigned places = ToLookUp(&a[i], &b[i]);
      i += places != 0 ? std::countr_zero(places) : kBlock;
      if (i >= shared) return CompareLengths(a, b);
      if (places != 0) break;
    }
    if (const int difference = CompareCapitals(a[i], b[i])) return difference;
  }
  return CompareLengths(a, b);
}

}  // namespace

// The first block stands apart, as in KXStrCompareFold.
[[gnu::aligned(64)]] int CompareNoCase(std::string_view a, std::string_view b) {
  const size_t shared = std::min(a.size(), b.size());
  if (shared == 0 || LeavesPage(a.data()) || LeavesPage(b.data())) [[unlikely]] {
    return CompareNoCaseFrom(a, b, 0);
  }
  const unsigned places = ToLookUp(a.data(), b.data());
  if (places == 0) return CompareNoCaseFrom(a, b, kBlock);
  const unsigned i = std::countr_zero(places);
  if (i >= shared) [[unlikely]] {
    return CompareLengths(a, b);
  }
  if (const int difference = CompareCapitals(a[i], b[i])) [[likely]] {
    return difference;
  }
  return CompareNoCaseFrom(a, b, i + 1);
}

bool StartsWithNoCase(std::string_view text, std::string_view start) {
  return EqualNoCase(text.substr(0, start.size()), start);
}

size_t HashNoCase::operator()(std::string_view text) const {
  uint64_t hash = 0xCBF29CE484222325;  // FNV-1a
  for (char c : text) hash = (hash ^ static_cast<uint8_t>(ToUpper(c))) * 0x100000001B3;
  return static_cast<size_t>(hash);
}

}  // namespace kernel
