// The one form in which search texts and data texts are compared, and the weights that order the
// keys of the typedown and key-finder indexes.
#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <string_view>

#include "kernel/types.h"

namespace datafiles {

// Where a text comes from. In typed texts "*" at a word's end and "?" are wildcards.
enum class TextKind : uint8_t {
  kData = 0,
  kSearch = 1,
  kPoBoxTypes = 2,  // no wildcards; "P.O. Box", "PO Box" and "POBox" all become "POBOX"
  kDictionary = 5,  // as kSearch
  kTerms = 6,       // as kSearch, and leading zeros of numbers vanish
};

}  // namespace datafiles

// Upper-case base letters, digits and single blanks. "-" and "/" stay inside words that hold a
// digit; apostrophes and full stops vanish; all else is a blank. Only the first name is changed:
// what follows the first alternative stays, behind the shortened name.
void LL2NormaliseText(std::string& text, datafiles::TextKind kind);

// Weights of the characters in index keys; -1 is skipped, 0 ends the text. Unlike the form above
// they keep Æ, Ð, Þ, Œ and Ÿ apart.
extern const std::array<int16_t, 256> TIXCollationWeights;
inline constexpr const std::array<int16_t, 256>& KFSWeights = TIXCollationWeights;

namespace datafiles {

// The same into a buffer as long as the text, which may be the text itself. Each character written
// gets its place in the text into offsets, unless that is null. Returns the length.
size_t Normalise(std::string_view text, TextKind kind, char* out, uint16_t* offsets = nullptr);

// The same after accented letters were written out as the language does: ß as SS, and in German
// (49) also ö as OE. Names of the data are known in both forms, that of language 44 and that of 49.
// The buffer must hold twice the text; a longer text is cut.
size_t NormaliseFolded(std::string_view text, TextKind kind, uint16_t language, std::span<char> out,
                       uint16_t* offsets = nullptr);

}  // namespace datafiles
