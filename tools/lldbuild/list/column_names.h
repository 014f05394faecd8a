// What the columns of a list hold, told by their names: in English or in the country's language,
// one word or several, as "Street + No." and "Suite #".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lldbuild {

enum class ColumnUse : uint8_t {
  kNameless,
  kUnused,
  kFirm,
  kFlat,
  kPremise,
  kNumber,      // "No.", of the house or of the row
  kHomeNumber,  // of a house or a telephone
  kRecipient,   // "Bill to": the address, or who gets it
  kLine,        // any part of an address above the town
  kRoad,
  kRoadPart,  // its type or direction
  kBox,
  kRound,  // of rural deliveries
  kVillage,
  kArea,  // a village, where no other column has it
  kTown,
  kCounty,
  kRegion,  // a county or province, where no other column has it
  kCountry,
  kCode
};

inline bool HoldsStreet(ColumnUse use) {
  return use == ColumnUse::kLine || use == ColumnUse::kRoad;
}
inline bool HoldsPlace(ColumnUse use) {
  return use == ColumnUse::kVillage || use == ColumnUse::kTown || use == ColumnUse::kCode;
}

struct ColumnMeaning {
  ColumnUse use = ColumnUse::kNameless;
  // "billing" for a column "Billing street", beside which there may be a "Shipping street"; empty
  // for one that does not say whose address it has.
  std::string owner = {};
  // "suite" for a column "Suite no.", whose fields hold mere numbers; empty for one that names
  // none.
  std::string unit = {};
};

// In "Tenant address" it takes the unknown word for an owner only if any is allowed.
ColumnMeaning MeaningOfColumn(std::string_view name, bool may_have_any_owner = false);
// What a word means that is short or misspelt for a kind of place: "Woonpl.", "Subrb"
ColumnUse PlaceLike(std::string_view word);
// Whether a column has an address that only counts if a row has no other: that of who pays, of the
// next of kin, the landlord or the seller.
bool ComesSecond(std::string_view name);
// "Neudorf" for "OT Neudorf"; empty for a text that does not begin with what villages are called.
std::string_view VillageNamedIn(std::string_view text);

}  // namespace lldbuild
