// What the matching engine and its client both read: the section VelmoraShared.
#pragma once

#include "engine/settings/lists.h"

struct DDFVelmoraSharedSettings {
  // A number goes with the street before it (1) or after it (2); 0 with neither.
  uint16_t numberAssociation = 0;
  DDFElementCode numberStreet;     // which streets that holds for
  uint16_t streetAssociation = 0;  // 1 F, 2 P
  settings::DescriptorList streetDesc;
  settings::DescriptorList premise;
  settings::Words floorWords;
  settings::WordList careOf;
  settings::ElementList orderExclude;  // may stand anywhere in a premise
};
