// How Tarquesh searches each data set: how many typing errors its passes allow, which elements are
// house numbers, names and units, and which records are no answers.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "engine/indexes/dictionary/dictionary.h"
#include "engine/typing/sagora/engine/tarquesh.h"

namespace tarquesh {

// Bits of TQETerm::flags that a search sets. Three of them also say what an element is.
inline constexpr uint16_t kOnlyPostcode = 0x04;
inline constexpr uint16_t kOnlyPremise = 0x08;  // can be nothing but a part of the premise
inline constexpr uint16_t kMayBePremise = 0x10;
inline constexpr uint16_t kHasDigit = 0x20;
inline constexpr uint16_t kLetterAndDigits = 0x40;  // A, A12
inline constexpr uint16_t kHouseNumber = 0x80;
inline constexpr uint16_t kDashedNumber = 0x100;  // 5-7
inline constexpr uint16_t kBuildingName = 0x200;
inline constexpr uint16_t kSubPremise = 0x400;
inline constexpr uint16_t kOnlyStreet = 0x800;

struct Role {
  uint16_t mark = 0;  // kHouseNumber, kBuildingName, kSubPremise or none
  bool number_like = false;
};

// How many letters of a term may be wrong in one pass, by ascending length; of shorter terms none.
struct Tolerance {
  uint16_t length = 0;  // holds for longer terms
  uint16_t differences = 0;
};

}  // namespace tarquesh

using TQEPass = std::span<const tarquesh::Tolerance>;

struct TQESearchProfile {
  std::string_view code;
  std::span<const TQEPass> passes;
  // For an element of the premise, and the flags of the term that is to be it.
  tarquesh::Role (*classify)(uint16_t level, uint16_t tag, uint16_t term_flags) = nullptr;
  bool (*accepts)(const LL2Data& data, const TQETermList& terms,
                  std::span<const BKSTermMatch> matches) = nullptr;
  bool drops_leading_zeros = false;  // of numbers
  bool partial_range = false;        // "214" is also tried as unit 2 of 14
  bool single_range = false;         // and so is "2-14"
  bool unmatched_info = false;
  bool has_states = false;                    // above the towns
  bool has_flats = true;                      // else an unknown flat may be in any part of a house
  std::optional<DDFElementCode> hamlet = {};  // a place whose houses have no street

  tarquesh::Role RoleOf(const DDFElementCode& element, uint16_t term_flags = 0) const {
    if (element.object != datafiles::kPremise) return {};
    return classify(element.level, element.tag, term_flags);
  }
};

// Null for a data set that has none.
const TQESearchProfile* TQESelectProfile(std::string_view code);
