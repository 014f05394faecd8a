// New Zealand Post grades an address as it was typed: 10 is deliverable as it stands, 20 names a
// real building but not its delivery point or not in the proper form, 30 is not valid. So a search
// may be sure of its match and still grade 30, when the postcode or the town had to be corrected.
//
// token_checks.cpp looks at the input, position_checks.cpp at the data around the match.
#pragma once

#include <string>
#include <string_view>

#include "engine/verification/matching/core/types/instance.h"

namespace matching::new_zealand {

inline constexpr DDFElementCode kNumber = "P11"_element, kSuffix = "P12"_element;
inline constexpr DDFElementCode kUnit = "P32"_element, kUnitAsTyped = "P33"_element;
inline constexpr DDFElementCode kUnitType = "P321"_element;
inline constexpr DDFElementCode kRound = "S11"_element, kStreet = "S21"_element;  // RD 1, Mill Road
inline constexpr DDFElementCode kRegion = "L11"_element, kTown = "L21"_element;
inline constexpr DDFElementCode kSuburb = "L31"_element, kOtherSuburb = "L32"_element;
inline constexpr DDFElementCode kLobby = "L41"_element, kOtherLobby = "L42"_element;
inline constexpr DDFElementCode kPostcode = "C11"_element;
inline constexpr DDFElementCode kBox = "B11"_element, kCounter = "B12"_element;

enum class Validity : uint16_t { kOpen = 0, kUnique = 10, kBase = 20, kInvalid = 30 };

enum class Delivery : uint8_t { kToBox, kUrban, kRural, kToRuralBox };

struct Grading {
  const SLGInstance& instance;
  SLGMatch& match;
  Delivery delivery = Delivery::kUrban;
  bool has_unit_word = false;  // some token begins with FLAT or the like, which is no floor

  bool IsBox() const { return delivery == Delivery::kToBox || delivery == Delivery::kToRuralBox; }
  const Tokens& Input() const { return instance.request.tokens; }
  // All names of the element, or of the chosen member of its run; empty when the record lacks it.
  std::string_view Text(const DDFElementCode& element) const;
  const SLGMapEntry* Entry(const DDFElementCode& element) const {
    return FindEntry(match.map, element);
  }
};

// Whether a word is one for a floor: LEVEL, GROUND, MEZZANINE.
bool NamesFloor(std::string_view word);

// A lobby that is named like its town is typed only once. Whether some token stands for both.
bool IsLobbyTypedAsTown(const Grading& grading);

// Whether a token before the places names the element otherwise than the record does: "Unit 3" for
// Unit 2. A "Flat" without a number does so for any element.
bool SLGNzCompareElementText(Grading& grading, const DDFElementCode& element);

// Each gives whether it has found the address invalid.
bool SLGNzCheckTokens(Grading& grading);
bool SLGNzCheckPlaceTokens(Grading& grading);
bool SLGNzCheckTownAndPostcode(const Grading& grading);
bool SLGNzCheckDescriptorToken(const Grading& grading);

// Grades a street address by what the data has at and below its position. With Certification a
// partial match may become the one address below it.
[[nodiscard]] KXStatus SLGNzClassifyPosition(Grading& grading, Validity* validity);

}  // namespace matching::new_zealand
