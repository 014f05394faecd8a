#include "kernel/text/characters.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "kernel/memory.h"
#include "kernel/program/language.h"
#include "kernel/text/accents.h"
#include "kernel/text/text.h"

namespace {

constexpr KXCharTable MakeClassTable() {
  KXCharTable table{};
  table[static_cast<uint8_t>(kernel::kUnknownLetter)] = kCharPrintable | kCharLetter;
  for (int c = 0; c < 128; ++c) {
    uint8_t bits = c < 32 || c == 127 ? kCharControl : kCharPrintable;
    if ((c >= 9 && c <= 13) || c == ' ') bits |= kCharSpace;
    if (c >= '0' && c <= '9') bits |= kCharDigit;
    if (c >= 'A' && c <= 'Z') bits |= kCharLetter | kCharUpper;
    if (c >= 'a' && c <= 'z') bits |= kCharLetter | kCharLower;
    if (bits == kCharPrintable) bits |= kCharPunctuation;
    table[c] = bits;
  }
  return table;
}

// ASCII maps to itself, the rest as given.
constexpr KXCharTable WithUpperHalf(const std::array<uint8_t, 128>& half) {
  KXCharTable table{};
  for (int c = 0; c < 128; ++c) {
    table[c] = static_cast<uint8_t>(c);
    table[128 + c] = half[c];
  }
  return table;
}

constexpr KXCharTable MakeUpperTable() {
  KXCharTable table{};
  for (int c = 0; c < 256; ++c) {
    bool lower = (c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFE && c != 0xF7);
    table[c] = static_cast<uint8_t>(lower ? c - 0x20 : c);
  }
  table[0x9A] = 0x8A;  // s with caron
  table[0x9C] = 0x8C;  // oe
  table[0xFF] = 0x9F;  // y with diaeresis
  return table;
}

constexpr KXCharTable MakeLowerTable(const KXCharTable& upper) {
  KXCharTable table{};
  for (int c = 0; c < 256; ++c) table[c] = static_cast<uint8_t>(c);
  for (int c = 0; c < 256; ++c) {
    if (upper[c] != c) table[upper[c]] = static_cast<uint8_t>(c);
  }
  return table;
}

}  // namespace

constexpr KXCharTable KXCharClassTable = MakeClassTable();
constexpr KXCharTable KXCharUpperTable = MakeUpperTable();
constexpr KXCharTable KXLowerCaseTable = MakeLowerTable(KXCharUpperTable);

// clang-format off
constexpr KXCharTable KXCharFoldTable = WithUpperHalf({
  0x80, 0x81, 0x2C, 0x83, 0x22, 0x85, 0x86, 0x87, 0x88, 0x89, 0x53, 0x8B, 0x4F, 0x8D, 0x8E, 0x8F,
  0x90, 0x27, 0x27, 0x22, 0x22, 0x95, 0x2D, 0x2D, 0x98, 0x99, 0x73, 0x9B, 0x6F, 0x9D, 0x9E, 0x59,
  0x20, 0xA1, 0x63, 0xA3, 0x6F, 0x59, 0xA6, 0xA7, 0xA8, 0xA9, 0xAA, 0xAB, 0xAC, 0x2D, 0xAE, 0xAF,
  0xB0, 0xB1, 0xB2, 0xB3, 0x27, 0x75, 0xB6, 0x2E, 0xB8, 0xB9, 0xBA, 0xBB, 0xBC, 0xBD, 0xBE, 0xBF,
  0x41, 0x41, 0x41, 0x41, 0x41, 0x41, 0x41, 0x43, 0x45, 0x45, 0x45, 0x45, 0x49, 0x49, 0x49, 0x49,
  0x44, 0x4E, 0x4F, 0x4F, 0x4F, 0x4F, 0x4F, 0x78, 0x4F, 0x55, 0x55, 0x55, 0x55, 0x59, 0x54, 0x73,
  0x61, 0x61, 0x61, 0x61, 0x61, 0x61, 0x61, 0x63, 0x65, 0x65, 0x65, 0x65, 0x69, 0x69, 0x69, 0x69,
  0x64, 0x6E, 0x6F, 0x6F, 0x6F, 0x6F, 0x6F, 0xF7, 0x6F, 0x75, 0x75, 0x75, 0x75, 0x79, 0x74, 0x79,
});

// Characters that code page 850 lacks become their look-alike or "?".
constexpr KXCharTable KXAnsiToOemTable = WithUpperHalf({
  0x3F, 0x81, 0x2C, 0x9F, 0x22, 0x3F, 0x3F, 0x3F, 0x3F, 0x3F, 0x53, 0x3F, 0x4F, 0x8D, 0x3F, 0x8F,
  0x3F, 0x27, 0x27, 0x22, 0x22, 0x3F, 0x2D, 0x2D, 0x3F, 0x3F, 0x73, 0x3F, 0x6F, 0x9D, 0x3F, 0x59,
  0xFF, 0xAD, 0xBD, 0x9C, 0xCF, 0xBE, 0xDD, 0xF5, 0xF9, 0xB8, 0xA6, 0xAE, 0xAA, 0xF0, 0xA9, 0xEE,
  0xF8, 0xF1, 0xFD, 0xFC, 0xEF, 0xE6, 0xF4, 0xFA, 0xF7, 0xFB, 0xA7, 0xAF, 0xAC, 0xAB, 0xF3, 0xA8,
  0xB7, 0xB5, 0xB6, 0xC7, 0x8E, 0x8F, 0x92, 0x80, 0xD4, 0x90, 0xD2, 0xD3, 0xDE, 0xD6, 0xD7, 0xD8,
  0xD1, 0xA5, 0xE3, 0xE0, 0xE2, 0xE5, 0x99, 0x9E, 0x9D, 0xEB, 0xE9, 0xEA, 0x9A, 0xED, 0xE8, 0xE1,
  0x85, 0xA0, 0x83, 0xC6, 0x84, 0x86, 0x91, 0x87, 0x8A, 0x82, 0x88, 0x89, 0x8D, 0xA1, 0x8C, 0x8B,
  0xD0, 0xA4, 0x95, 0xA2, 0x93, 0xE4, 0x94, 0xF6, 0x9B, 0x97, 0xA3, 0x96, 0x81, 0xEC, 0xE7, 0x98,
});
// clang-format on

constexpr KXCharTable kernel::kFoldUpper = [] {
  KXCharTable table{};
  for (int c = 0; c < 256; ++c) table[c] = KXCharUpperTable[KXCharFoldTable[c]];
  return table;
}();

namespace {

// What a character is folded to: one letter, or two where the second is not 0.
using Folded = std::array<char, 2>;
using FoldedTable = std::array<Folded, 256>;

constexpr FoldedTable MakeFoldedTable(bool umlauts) {
  FoldedTable table{};
  for (int c = 0; c < 256; ++c) table[c] = {static_cast<char>(KXCharFoldTable[c]), 0};
  table[0xC6] = {'A', 'e'};
  table[0xE6] = {'a', 'e'};
  table[0x8C] = {'O', 'e'};
  table[0x9C] = {'o', 'e'};
  table[0xDE] = {'T', 'h'};
  table[0xFE] = {'t', 'h'};
  table[0xDF] = {'s', 's'};
  if (umlauts) {
    table[0xC4] = {'A', 'e'};
    table[0xE4] = {'a', 'e'};
    table[0xD6] = {'O', 'e'};
    table[0xF6] = {'o', 'e'};
    table[0xD8] = {'O', 'e'};
    table[0xF8] = {'o', 'e'};
    table[0xDC] = {'U', 'e'};
    table[0xFC] = {'u', 'e'};
    table[0xC5] = {'A', 'a'};
    table[0xE5] = {'a', 'a'};
  }
  return table;
}

// The same for ordering: letters without case, all else by its own value.
constexpr FoldedTable MakeOrderTable(const FoldedTable& folded) {
  FoldedTable table = folded;
  for (int c = 0; c < 256; ++c) {
    if (KXCharClassTable[static_cast<uint8_t>(folded[c][0])] & kCharLetter) {
      for (char& letter : table[c]) {
        letter = static_cast<char>(KXCharUpperTable[static_cast<uint8_t>(letter)]);
      }
    } else {
      table[c] = {static_cast<char>(c), 0};
    }
  }
  return table;
}

constexpr FoldedTable kFolded = MakeFoldedTable(false);
constexpr FoldedTable kFoldedUmlauts = MakeFoldedTable(true);
constexpr FoldedTable kOrder = MakeOrderTable(kFolded);
constexpr FoldedTable kOrderUmlauts = MakeOrderTable(kFoldedUmlauts);

// Danish, Norwegian and German write an umlaut as two letters.
constexpr bool ExpandsUmlauts(uint16_t language) {
  return language == dialling::kDanish || language == dialling::kNorwegian ||
         language == dialling::kGerman;
}

// Folds one text after another character; hands out one or two letters at a time, in the case asked
// for.
class Folder {
 public:
  Folder(uint32_t options, uint16_t language)
      : table_(ExpandsUmlauts(language) ? kFoldedUmlauts : kFolded), casing_(options & 3) {}

  Folded Next(char c) {
    Folded letters = table_[static_cast<uint8_t>(c)];
    if (casing_ < 2) return letters;
    bool upper = casing_ == 2 || !in_word_;
    letters[0] = upper ? kernel::ToUpper(letters[0]) : kernel::ToLower(letters[0]);
    letters[1] = casing_ == 2 ? kernel::ToUpper(letters[1]) : kernel::ToLower(letters[1]);
    in_word_ = kernel::IsLetter(letters[0]) || kernel::IsDigit(letters[0]) || letters[0] == '\'';
    return letters;
  }

 private:
  const FoldedTable& table_;
  uint32_t casing_;  // 2 upper, 3 title
  bool in_word_ = false;
};

std::string_view Limited(const char* text, int32_t length) {
  if (text == nullptr) return {};
  return length < 0 ? std::string_view(text)
                    : std::string_view(text, strnlen(text, static_cast<size_t>(length)));
}

}  // namespace

size_t KXStrFoldDiacritics(uint32_t options, uint16_t language, char* out, size_t size,
                           const char* source, int32_t length) {
  if (size == 0) return 0;
  Folder folder(options, language);
  size_t used = 0;
  for (char c : Limited(source, length == 0xFFFF ? -1 : length)) {
    Folded letters = folder.Next(c);
    size_t count = letters[1] != 0 ? 2 : 1;
    if (used + count >= size) break;
    std::copy_n(letters.begin(), count, out + used);
    used += count;
  }
  out[used] = 0;
  return used + 1;
}

std::string kernel::Fold(uint32_t options, uint16_t language, std::string_view text) {
  Folder folder(options, language);
  std::string out;
  out.reserve(text.size() + 8);
  for (char c : text) {
    Folded letters = folder.Next(c);
    out.append(letters.data(), letters[1] != 0 ? 2 : 1);
  }
  return out;
}

struct KXLocale {
  uint16_t language;
};

KXLocale* KXLocaleCreate() {
  return static_cast<KXLocale*>(KXMemAlloc(kZeroFill, sizeof(KXLocale)));
}

KXStatus KXLocaleSelect(KXLocale* locale, const char* language) {
  locale->language = static_cast<uint16_t>(KXStrToLong(language));
  return 0;
}

void KXLocaleFree(KXLocale* locale) { KXMemFree(locale); }

namespace {

// The letters by which a text is ordered, one after another; 0 at its end.
class OrderReader {
 public:
  OrderReader(const FoldedTable& table, std::string_view text) : table_(table), text_(text) {}

  uint8_t Next() {
    if (pending_ != 0) return static_cast<uint8_t>(std::exchange(pending_, '\0'));
    if (text_.empty()) return 0;
    const Folded& letters = table_[static_cast<uint8_t>(text_.front())];
    text_.remove_prefix(1);
    pending_ = letters[1];
    return static_cast<uint8_t>(letters[0]);
  }

 private:
  const FoldedTable& table_;
  std::string_view text_;
  char pending_ = 0;
};

}  // namespace

int KXLocaleCompare(const KXLocale* locale, int level, const char* a, const char* b,
                    int32_t length) {
  std::string_view text_a = Limited(a, length), text_b = Limited(b, length);
  const FoldedTable& table =
      locale != nullptr && ExpandsUmlauts(locale->language) ? kOrderUmlauts : kOrder;
  OrderReader reader_a(table, text_a), reader_b(table, text_b);
  uint8_t letter_a, letter_b;
  do {
    letter_a = reader_a.Next();
    letter_b = reader_b.Next();
    if (letter_a != letter_b) return letter_a - letter_b;
  } while (letter_a != 0);
  if (level == 1) return 0;
  int accents = kernel::CompareNoCase(text_a, text_b);
  return accents != 0 ? accents : text_a.compare(text_b);
}

namespace kernel {
namespace {

// Unicode of the bytes 0x80 to 0x9F; all others are their own.
constexpr std::array<char16_t, 32> kUnicode = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0xFFFD, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

constexpr char32_t kReplacement = 0xFFFD;  // for kUnknownLetter
constexpr char32_t kInvalid = 0xFFFFFFFF;

// Takes one character off the front. Where no valid one begins, takes nothing and gives kInvalid.
char32_t TakeUtf8(std::string_view& text) {
  auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
  uint8_t first = byte(0);
  if (first < 0x80) {
    text.remove_prefix(1);
    return first;
  }
  size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  if (first < 0xC2 || first > 0xF4 || text.size() < length) return kInvalid;
  char32_t character = first & (0xFF >> (length + 1));
  for (size_t i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) return kInvalid;
    character = character << 6 | (byte(i) & 0x3F);
  }
  constexpr std::array<char32_t, 5> kLowest = {0, 0, 0x80, 0x800, 0x10000};
  bool surrogate = character >= 0xD800 && character < 0xE000;
  if (character < kLowest[length] || character > 0x10FFFF || surrogate) return kInvalid;
  text.remove_prefix(length);
  return character;
}

// Letters that Windows-1252 lacks without the accent, from one character on. Those that have no
// such letter are "?" here.
constexpr struct {
  char32_t first;
  std::string_view letters;
} kPlainLetters[] = {{0x100,
                      "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIi??JjKkkLlLlLlL"
                      "lLlNnNnNnnNnOoOoOo??RrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs"},
                     {0x1A0, "Oo"},
                     {0x1AF, "Uu"},
                     {0x1CD, "AaIiOoUuUuUuUuUu?AaAa??GgGgKkOoOo??j???Gg??NnAa????"},
                     {0x200, "AaAaEeEeIiIiOoOoRrRrUuUuSsTt??Hh??????AaEeOoOoOoOoYy"},
                     {0x1E00,
                      "AaBbBbBbCcDdDdDdDdDdEeEeEeEeEeFfGgHhHhHhHhHhIiIiKkKkKkLlLlLlLlMm"
                      "MmMmNnNnNnNnOoOoOoOoPpPpRrRrRrRrSsSsSsSsSsTtTtTtTtUuUuUuUuUuVvVv"
                      "WwWwWwWwWwXxXxYyZzZzZzhtwy??????AaAaAaAaAaAaAaAaAaAaAaAaEeEeEeEe"
                      "EeEeEeEeIiIiOoOoOoOoOoOoOoOoOoOoOoOoUuUuUuUuUuUuUuYyYyYyYy"}};

// What stands for other characters: letters of two, signs that look like plain ones, marks that
// nobody sees, and blanks for all further signs. The first row that fits holds.
constexpr struct {
  char32_t first, last;
  std::string_view text;
} kLookAlikes[] = {{0x132, 0x132, "IJ"},    {0x133, 0x133, "ij"},     {0xFB00, 0xFB00, "ff"},
                   {0xFB01, 0xFB01, "fi"},  {0xFB02, 0xFB02, "fl"},   {0xFB03, 0xFB03, "ffi"},
                   {0xFB04, 0xFB04, "ffl"}, {0x1E9E, 0x1E9E, "\xDF"}, {0x2116, 0x2116, "No"},
                   {0x2BB, 0x2BC, "'"},     {0x2032, 0x2032, "'"},    {0x2010, 0x2012, "-"},
                   {0x2212, 0x2212, "-"},   {0x200B, 0x200F, ""},     {0x202A, 0x202E, ""},
                   {0x2060, 0x2069, ""},    {0xFE00, 0xFE0F, ""},     {0xFEFF, 0xFEFF, ""},
                   {0x2000, 0x2BFF, " "},   {0x3000, 0x303F, " "},    {0x1F000, 0x1FAFF, " "}};

// What stands for a character that Windows-1252 lacks: "Whangarei" for "Whangārei".
std::string_view LookAlike(char32_t character) {
  for (const auto& [first, last, text] : kLookAlikes) {
    if (character >= first && character <= last) return text;
  }
  for (const auto& [first, letters] : kPlainLetters) {
    const size_t place = character - first;
    const bool is_there = character >= first && place < letters.size() && letters[place] != '?';
    if (is_there) return letters.substr(place, 1);
  }
  return {&kUnknownLetter, 1};
}

// The letter with an accent that some programs write as a character of its own behind it. One that
// Windows-1252 lacks stays plain.
char WithAccent(char letter, char32_t accent) {
  constexpr struct {
    char32_t accent;
    std::string_view letters, accented;
  } kAccents[] = {{0x300, "AEIOUaeiou", u"ÀÈÌÒÙàèìòù"_w},
                  {0x301, "AEIOUYaeiouy", u"ÁÉÍÓÚÝáéíóúý"_w},
                  {0x302, "AEIOUaeiou", u"ÂÊÎÔÛâêîôû"_w},
                  {0x303, "ANOano", u"ÃÑÕãñõ"_w},
                  {0x308, "AEIOUaeiouy", u"ÄËÏÖÜäëïöüÿ"_w},
                  {0x308, "Y", "\x9F"},
                  {0x30A, "Aa", u"Åå"_w},
                  {0x30C, "SZsz", "\x8A\x8E\x9A\x9E"},
                  {0x327, "Cc", u"Çç"_w}};
  const auto* row = std::ranges::find_if(kAccents, [&](const auto& each) {
    return each.accent == accent && each.letters.find(letter) != std::string_view::npos;
  });
  return row != std::end(kAccents) ? row->accented[row->letters.find(letter)] : letter;
}

}  // namespace

bool FromUtf8Exactly(std::string_view utf8, std::string* text, bool may_join_accents) {
  std::string out;
  out.reserve(utf8.size());
  bool exact = true;
  while (!utf8.empty()) {
    char32_t character = TakeUtf8(utf8);
    if (character == kInvalid) {
      exact = false;
      out += utf8.front();
      utf8.remove_prefix(1);
    } else if (character >= 0x300 && character < 0x370 && !out.empty()) {
      const char joined = WithAccent(out.back(), character);
      exact = exact && may_join_accents && joined != out.back();
      out.back() = joined;
    } else if (character < 0x80 || (character >= 0xA0 && character < 0x100)) {
      out += static_cast<char>(character);
    } else if (auto place = std::find(kUnicode.begin(), kUnicode.end(), character);
               place != kUnicode.end() && character != kReplacement) {
      out += static_cast<char>(0x80 + (place - kUnicode.begin()));
    } else {
      exact = false;
      out += LookAlike(character);
    }
  }
  *text = std::move(out);
  return exact;
}

std::string FromUtf8(std::string_view utf8) {
  std::string text;
  FromUtf8Exactly(utf8, &text);
  return text;
}

void AppendUtf8(char32_t character, std::string* utf8) {
  if (character < 0x80) {
    *utf8 += static_cast<char>(character);
    return;
  }
  const int further = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  *utf8 += static_cast<char>(0xFF << (7 - further) | character >> 6 * further);
  for (int i = further - 1; i >= 0; --i) {
    *utf8 += static_cast<char>(0x80 | (character >> 6 * i & 0x3F));
  }
}

std::string ToUtf8(std::string_view text) {
  std::string out;
  out.reserve(text.size() + 8);
  for (char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    AppendUtf8(byte >= 0x80 && byte < 0xA0 ? kUnicode[byte - 0x80] : byte, &out);
  }
  return out;
}

// In Windows-1252 hardly any word has letters side by side that would be UTF-8.
std::string MessageToUtf8(std::string_view message) {
  const auto is_ascii = [](char c) { return static_cast<uint8_t>(c) < 0x80; };
  std::string out;
  for (auto at = message.begin(); at != message.end();) {
    const auto end = is_ascii(*at) ? std::find_if_not(at, message.end(), is_ascii)
                                   : std::find_if(at, message.end(), is_ascii);
    const std::string_view part(at, end);
    out += IsUtf8(part) ? std::string(part) : ToUtf8(part);
    at = end;
  }
  return out;
}

bool IsUtf8(std::string_view text) {
  while (!text.empty()) {
    if (TakeUtf8(text) == kInvalid) return false;
  }
  return true;
}

}  // namespace kernel
