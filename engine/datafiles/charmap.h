// The one form in which search texts and data texts are compared, and the weights that order the
// keys of the typedown and key-finder indexes.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "kernel/types.h"

// What a text is compared with. "*" at a word's end and "?" stay as wildcards but in kPoBoxTypes.
enum class LL2TextKind : uint8_t {
  kSearch = 1,
  kPoBoxTypes = 2,  // "P O Box", "PO Box" and "POBox" all become "POBOX"
  kDictionary = 5,  // as kSearch
  kTerms = 6,       // as kSearch, and leading zeros of numbers vanish
};

// Upper-case base letters, digits and single blanks. "-" and "/" stay inside words that hold a
// digit; apostrophes and full stops vanish; all else is a blank. Works in place up to the first NUL
// or alternative name; what follows stays, behind the shortened text. Returns the new length.
size_t LL2NormaliseText(char* text, LL2TextKind kind);
void LL2NormaliseText(std::string& text, LL2TextKind kind);

// Weights of the characters in index keys; -1 is skipped, 0 ends the text. Unlike the form above
// they keep Æ, Ð, Þ, Œ and Ÿ apart.
extern const std::array<int16_t, 256> TIXCollationWeights;
inline constexpr const std::array<int16_t, 256>& KFSWeights = TIXCollationWeights;

namespace datafiles {

// The same for a part of a text, into a buffer at least as long. offsets, as long as the text or
// empty, receives for each character written its place in the text.
size_t Normalise(std::string_view text, LL2TextKind kind, char* out, std::span<uint16_t> offsets);

}  // namespace datafiles
