/*
 * Brings texts into the form in which they are compared, and builds the table of index weights.
 * WriteNormalised does the work in one pass from left to right; Normalise feeds it the first name
 * as it is, NormaliseFolded after writing accented letters out. Output never overtakes input, so a
 * text can be rewritten in its own buffer. Where offsets are wanted, they are carried along from
 * place to place.
 */
#include "engine/datafiles/scans/charmap.h"

#include <numeric>

#include "engine/datafiles/records/element_data.h"
#include "kernel/text/characters.h"

namespace datafiles {

namespace {

constexpr std::array<int16_t, 256> MakeWeights() {
  // Letters from 0xC0 and, in lower case, from 0xE0 on; 0 is no letter.
  constexpr std::string_view kAccented(
      "AAAAAA\xC6"
      "CEEEEIIII\xD0"
      "NOOOOO\0OUUUUY\xDE",
      31);
  std::array<int16_t, 256> weights = {};
  for (size_t c = 1; c < 256; ++c) weights[c] = -1;
  for (size_t c = '0'; c <= '9'; ++c) weights[c] = static_cast<int16_t>(c);
  for (size_t c = 'A'; c <= 'Z'; ++c) weights[c] = weights[c + 32] = static_cast<int16_t>(c);
  // The NUL at index 23 stands for 0xD7 and 0xF7, which are signs and keep -1. It is also why the
  // view needs its length spelled out.
  for (size_t i = 0; i < kAccented.size(); ++i) {
    auto weight = static_cast<uint8_t>(kAccented[i]);
    if (weight != 0) weights[0xC0 + i] = weights[0xE0 + i] = weight;
  }
  weights[0xDF] = 'S';  // ß
  weights[0xFF] = 'Y';  // ÿ, while its capital keeps its own place
  weights[0x8C] = weights[0x9C] = 0x8C;
  weights[0x9F] = 0x9F;
  const auto unknown = static_cast<uint8_t>(kernel::kUnknownLetter);
  weights[unknown] = unknown;
  return weights;
}

bool IsAlnum(char c) { return (kernel::CharClass(c) & (kCharLetter | kCharDigit)) != 0; }
bool Vanishes(char c) { return c == '\'' || c == '.'; }

// The next character that leaves a trace, or a blank at the end.
char NextChar(std::string_view text, size_t place) {
  while (place < text.size() && Vanishes(kernel::FoldUpper(text[place]))) ++place;
  return place < text.size() ? kernel::FoldUpper(text[place]) : ' ';
}

// Takes the blanks out of every "P O BOX" and "PO BOX" that is made of whole words.
size_t JoinPoBox(char* text, size_t length, uint16_t* offsets) {
  for (std::string_view form : {"P O BOX", "PO BOX"}) {
    for (size_t from = 0;;) {
      std::string_view all(text, length);
      size_t place = all.find(form, from);
      if (place == std::string_view::npos) break;
      size_t end = place + form.size();
      from = end;
      // Only whole words count: in "EXPO BOXES" the form is found at 2, but an X precedes it.
      if ((place > 0 && all[place - 1] != ' ') || (end < length && all[end] != ' ')) continue;
      size_t out = place;
      for (size_t in = place; in < length; ++in) {
        if (in < end && text[in] == ' ') continue;
        text[out] = text[in];
        if (offsets != nullptr) offsets[out] = offsets[in];
        ++out;
      }
      // The text behind the form has moved left by the blanks removed. For "P O BOX 12" the end
      // was 7 and the length falls from 10 to 8, so the search goes on at 5.
      from = end - (length - out);
      length = out;
    }
  }
  return length;
}

// `offsets`, when given, holds a place for each character of the text, and then for each written.
size_t WriteNormalised(std::string_view text, TextKind kind, char* out, uint16_t* offsets) {
  const bool wildcards = kind != TextKind::kData && kind != TextKind::kPoBoxTypes;
  size_t length = 0, word = 0;  // word: where the current one begins
  bool number = false;          // it holds a digit
  auto write = [&](char c, size_t place) {
    // At most one character is written for each one read, so `length` is never beyond `place` and
    // no offset is overwritten before it is used.
    if (offsets != nullptr) offsets[length] = offsets[place];
    out[length++] = c;
  };
  auto end_word = [&] {
    // Whether "-" and "/" stay is known only at the word's end: "12-14" keeps its hyphen,
    // "STOKE-ON-TRENT" becomes three words. One blank replaces one sign, so the offsets still fit.
    if (!number) {
      std::replace_if(
          out + word, out + length, [](char c) { return c == '-' || c == '/'; }, ' ');
    }
    number = false;
  };

  for (size_t i = 0; i < text.size(); ++i) {
    char c = kernel::FoldUpper(text[i]);
    bool inside = length > word;
    if (IsAlnum(c)) {
      // A zero goes if a digit follows and none was written before it in the word. "000" thus
      // keeps its last zero, and "100" keeps both.
      if (c == '0' && kind == TextKind::kTerms && kernel::IsDigit(NextChar(text, i + 1)) &&
          !(inside && kernel::IsDigit(out[length - 1]))) {
        continue;
      }
      number = number || kernel::IsDigit(c);
      write(c, i);
      continue;
    }
    if (Vanishes(c)) continue;
    bool last = !IsAlnum(NextChar(text, i + 1));  // of its word
    bool joins = (c == '-' || c == '/') && inside && IsAlnum(out[length - 1]) && !last;
    bool wildcard = wildcards && (c == '?' || (c == '*' && inside && last));
    if (joins || wildcard) {
      write(c, i);
    } else if (inside) {
      // Must precede the blank, since it works on the word from `word` to `length`. Further
      // separators find no word begun and write nothing, which keeps blanks single.
      end_word();
      write(' ', i);
      word = length;
    }
  }
  end_word();
  if (length > 0 && out[length - 1] == ' ') --length;
  return kind == TextKind::kPoBoxTypes ? JoinPoBox(out, length, offsets) : length;
}

}  // namespace

size_t Normalise(std::string_view text, TextKind kind, char* out, uint16_t* offsets) {
  text = FirstName(text);
  if (offsets != nullptr) std::iota(offsets, offsets + text.size(), uint16_t{0});
  return WriteNormalised(text, kind, out, offsets);
}

size_t NormaliseFolded(std::string_view text, TextKind kind, uint16_t language, std::span<char> out,
                       uint16_t* offsets) {
  // Each character may become two letters, so only half the buffer's size is read: 32 characters
  // for a buffer of 64.
  text = FirstName(text).substr(0, out.size() / 2);
  if (!kernel::HasAccents(text)) return Normalise(text, kind, out.data(), offsets);
  size_t length = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    char letters[8];
    size_t count = KXStrFoldDiacritics(0, language, letters, sizeof(letters), &text[i], 1) - 1;
    for (size_t letter = 0; letter < std::min<size_t>(count, 2); ++letter) {
      // Both letters written for one character get its place. The second pass below carries these
      // places on, so they still refer to the text before folding.
      if (offsets != nullptr) offsets[length] = static_cast<uint16_t>(i);
      out[length++] = letters[letter];
    }
  }
  return WriteNormalised({out.data(), length}, kind, out.data(), offsets);
}

}  // namespace datafiles

constinit const std::array<int16_t, 256> TIXCollationWeights = datafiles::MakeWeights();

void LL2NormaliseText(std::string& text, datafiles::TextKind kind) {
  // Measured first, because Normalise overwrites the text. "St. John's" shrinks from 10 to 8
  // characters, and the 2 left over are erased in front of any alternatives.
  size_t name = datafiles::FirstName(text).size();
  size_t length = datafiles::Normalise(text, kind, text.data());
  text.erase(length, name - length);
}
