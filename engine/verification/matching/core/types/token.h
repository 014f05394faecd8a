// One piece of the input, as a rule the text between two commas: what the client says of it, and
// what the stages make of it during a search.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/verification/client/protocol/search_message.h"
#include "engine/verification/matching/core/types/objects.h"
#include "engine/verification/matching/core/types/unit_index.h"

namespace matching {

using tokeniser::TokenItems;

// What a stage's expression can ask to be done to a token's term. Of those up to kCutPostcode a
// stage takes one, the first that is pending; the others wait for later stages.
enum class TermChange : uint8_t {
  kLastWord,
  kLastWordAtPunctuation,
  kFirstWord,
  kPlacePositions,  // the positions of the place stand in for its text
  kRemoveNumber,
  kDropFirstWord,
  kDropFirstTwoWords,
  kDropLastWord,
  kDropLastTwoWords,
  kCutPostcode,
  kCountryRules,
};
inline constexpr size_t kTermChanges = 11;
constexpr uint32_t ChangeBit(TermChange change) { return 1u << static_cast<unsigned>(change); }

// Bits of SLGToken::place_status: what the search for places has found the token to be.
struct PlaceStatus {
  static constexpr uint32_t kPlaceHit = 0x1;
  static constexpr uint32_t kPlaceChosen = 0x2;  // it agrees with the other tokens
  static constexpr uint32_t kPostcodeHit = 0x4;
  static constexpr uint32_t kPostcodeChosen = 0x8;
  static constexpr uint32_t kLocalityNotNeeded = 0x10;
  static constexpr uint32_t kState = 0x100;
  static constexpr uint32_t kBordering = 0x200;
};

// A node of the address tree with all that lies below it.
struct PositionRange {
  uint32_t start = 0, end = 0;
};

// The places or postcodes of one level that a token names.
struct PlaceGroup {
  uint16_t object = 0, level = 0;
  std::vector<PositionRange> ranges;
};

// What a search finds out about a token, besides texts and lists.
struct TokenMarks {
  uint32_t pending_changes = 0;  // by ChangeBit
  // A bit for each stage: the token is a term in it; the change applies to it there.
  uint32_t term_stages = 0;
  std::array<uint32_t, kTermChanges> change_stages = {};
  bool has_extra_term = false;

  uint32_t place_status = 0;
  uint32_t mask_override = 0;          // the objects that scoring has found it to be; 0: unknown
  bool has_street_descriptor = false;  // Ireland and Australia
  bool bourg = false;                  // France: it reads "Le Bourg" or "Au Bourg"
  bool rural_premise = false;          // New Zealand: its house number has joined the match
};

}  // namespace matching

struct SLGToken : protocol::Token, matching::TokenMarks {
  uint32_t objects = 0;  // the determined mask and the user's together
  matching::UnitIndex units;

  std::string term_text;        // what the dictionary is asked for: "High Street"
  std::string extra_term_text;  // a second try, with has_extra_term
  std::vector<matching::PlaceGroup> place_groups, chosen_groups;

  bool MayBe(uint16_t object) const { return (objects & ObjectBit(object)) != 0; }
  bool IsOnly(uint16_t object) const { return objects == ObjectBit(object); }
  bool IsPostcode() const {
    return postcode == PostcodeMark::kRecognised || IsOnly(datafiles::kPostcode);
  }
  bool IsTermOf(uint16_t stage) const { return (term_stages >> stage & 1) != 0; }
  bool ChangesIn(uint16_t stage, matching::TermChange change) const {
    return (change_stages[static_cast<size_t>(change)] >> stage & 1) != 0;
  }

  // Forgets what a search has found out.
  void Clear() {
    static_cast<TokenMarks&>(*this) = {};
    place_groups.clear();
    chosen_groups.clear();
  }
};

// The token's places or postcodes of that level; null when it has none.
inline const matching::PlaceGroup* SLGFindDataGroup(const SLGToken& token, uint16_t object,
                                                    uint16_t level) {
  for (const matching::PlaceGroup& group : token.place_groups) {
    if (group.object == object && group.level == level) return &group;
  }
  return nullptr;
}
