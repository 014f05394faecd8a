// How well one text of a record matches one token. The match matrix has such a cell for each text
// and each token; position scoring then picks from the cells, best first.
#pragma once

#include <array>
#include <cstdint>

#include "engine/verification/matching/core/types/match_map.h"

namespace matching {

inline constexpr int kFullScore = 100;

// Lower is better, but for kNone.
enum class MatchGrade : uint8_t {
  kNone = 0,
  kWholeToken = 1,   // all of the value is all of the token
  kWholeValue = 2,   // the token holds more
  kPartOfValue = 3,  // the beginning or the end of the value was not found
};

// Values of `coverage_class`; lower is better.
inline constexpr uint8_t kCoverageClean = 1;
inline constexpr uint8_t kCoverageByLetters = 2;  // a listed form was found misspelt: "Stret"
inline constexpr uint8_t kCoverageLoose = 3;      // characters are over, or a suffix was made up

// Values of `pass`: how the value was read.
inline constexpr uint16_t kPlainPass = 0;
inline constexpr uint16_t kDataAbbreviationPass = 1;   // its single letters are initials
inline constexpr uint16_t kInputAbbreviationPass = 2;  // the input holds its initials
inline constexpr uint16_t kSkipWordsPass = 3;          // whole words of it may be missing
inline constexpr uint16_t kGivenNamesPass = 4;         // these are as short as they were typed

// A text in Scratch::member_texts.
struct MemberTextRef {
  uint32_t offset = 0, length = 0;
};

}  // namespace matching

// Becomes an entry of the map when it is used.
struct SLGWordMatch : SLGMapEntry {
  uint16_t entry = 0;      // the row of the matrix, whose column is the token
  int16_t name_score = 0;  // of a person's name, before it was scaled by length
  matching::MatchGrade grade = matching::MatchGrade::kNone;
  bool private_alias = false;

  // Only for the elements of ScoreCountMappedChars.
  uint8_t value_characters = 0, input_characters = 0;

  bool range_form = false;        // a number is among the units that matched
  bool word_set = false;          // the words of an organisation matched in any order
  bool always_counts = false;     // the number matched, and the element is in ScoreNumMatchAlways
  bool nothing_to_score = false;  // the record offered no text
  bool comma = false;             // the value holds one
  uint8_t end_points = 0;         // ends of a typed range that matched

  matching::MemberTextRef member_text = {};  // of a run of premises: the member that matched
  bool has_equal_alternative = false;        // another member matched just as well

  // For the elements of CheckSubItemOrder: other units of the token that would do as well.
  uint8_t alternative_count = 0;
  std::array<matching::Span, 10> alternatives = {};

  bool scored = false;    // the token may be this element, so the cell is in the order
  bool hopeless = false;  // too few of the value's units are in the token to try an alignment
  bool retained = false;  // taken from the score cache
  bool forced = false, in_pair = false;  // by the conflict rules
  bool rejected = false;                 // by DuplicateResolutionByContext
};
