// What the matching engine and its client both read: the section VelmoraShared.
#pragma once

#include "engine/settings/lists.h"

struct DDFVelmoraSharedSettings {
  // Values of numberAssociation: where a house number is written; 0 says nothing.
  static constexpr uint16_t kNumberBehindStreet = 1, kNumberBeforeStreet = 2;

  uint16_t numberAssociation = 0;
  DDFElementCode numberStreet;  // which streets that holds for
  // Where the type of a street stands: "High Street" (P) or "Rue Haute" (F); 0 says nothing.
  static constexpr uint16_t kTypeBeforeName = 1, kTypeBehindName = 2;
  uint16_t streetAssociation = 0;
  settings::DescriptorList streetDesc;
  settings::DescriptorList premise;
  settings::Words floorWords;
  settings::WordList careOf;
  settings::ElementList orderExclude;  // may stand anywhere in a premise
};
