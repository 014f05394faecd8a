#include "engine/verification/matching/core/types/match.h"

matching::ClassScore* matching::Figures::ClassOf(uint16_t object) {
  switch (object) {
    case datafiles::kStreet:
      return &street;
    case datafiles::kPremise:
      return &premise;
    case datafiles::kPostcode:
      return &postcode;
    case datafiles::kPlace:
      return &place;
    case datafiles::kPoBox:
      return &box;
    case datafiles::kOrganisation:
      return &organisation;
    default:
      return nullptr;
  }
}

void SLGMatchClear(SLGMatch& match) {
  static constexpr matching::MatchValues kNew;  // in memory once, as it is large
  static_cast<matching::MatchValues&>(match) = kNew;
  match.data.Clear();
  match.key_data.Clear();
  match.supplements.clear();
  match.map.clear();
  match.name_map.clear();
  match.key_map.clear();
  match.letters.clear();
  match.retained.clear();
}
