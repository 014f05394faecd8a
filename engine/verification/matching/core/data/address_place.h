// Which address a record is about. The base data and an additional set have different records for
// one house: the first a run with a chosen member, the second a node that stands for that member.
#pragma once

#include "engine/datafiles/records/element_data.h"

namespace matching {

struct AddressPlace {
  uint32_t position = 0;  // in the base data, if they have the address
  uint32_t member = datafiles::kNoMember;

  friend bool operator==(const AddressPlace&, const AddressPlace&) = default;
};

// Names and placeholders make no difference.
AddressPlace PlaceOfAddress(const LL2Data& record);

}  // namespace matching
