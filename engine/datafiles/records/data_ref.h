// References to an address for the data items and suppression marks that are kept by position in
// files of their own.
#pragma once

#include <array>
#include <string>

#include "engine/datafiles/records/element_data.h"

struct LL2DataRef {
  std::string data_set = {};    // empty: the companions of the base data are meant
  bool base_end = false;        // some level ends an address of the base data
  bool additional_end = false;  // some level ends an address of an additional set
  // Ascending and ended by 0, in the numbering of the set's own files.
  std::array<uint32_t, 20> positions{};
  int32_t range_offset = -1;  // member of the range, or -1
  uint32_t position_limit = 0;
  bool merged = false;             // the position of a merged level's base node was taken
  std::string key = {};            // of the additional set, at most 3 characters
  uint32_t alternative_limit = 0;  // highest position of an address with a name, else 0

  friend bool operator==(const LL2DataRef&, const LL2DataRef&) = default;
};

void LL2BuildDataRef(const LL2Data& data, LL2DataRef& reference);
