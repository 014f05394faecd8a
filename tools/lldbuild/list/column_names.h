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
  kLine,  // any part of an address above the town
  kRoad,
  kRoadPart,  // its type or direction
  kVillage,
  kTown,
  kCounty,
  kCode
};

ColumnUse UseOfColumn(std::string_view name);
// "suite" for a column "Suite no.", whose fields hold mere numbers; empty for one that names none.
std::string UnitOfColumn(std::string_view name);

}  // namespace lldbuild
