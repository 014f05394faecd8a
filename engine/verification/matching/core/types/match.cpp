#include "engine/verification/matching/core/types/match.h"

matching::ClassScore* matching::Figures::ClassOf(uint16_t object) {
  // In the order of the objects from kPremise to kPlace.
  static constexpr ClassScore Figures::*kClasses[] = {
      &Figures::premise,  nullptr,       &Figures::organisation, &Figures::street,
      &Figures::postcode, &Figures::box, &Figures::place};
  const auto points = object < std::size(kClasses) ? kClasses[object] : nullptr;
  return points != nullptr ? &(this->*points) : nullptr;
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
