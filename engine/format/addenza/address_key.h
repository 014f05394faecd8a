// An address as the files of extra data know it: by its places in the address tree.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/datafiles/records/data_ref.h"

namespace addenza {

struct AddressKey {
  std::vector<uint32_t> positions = {};  // look there; none: where the references say
  std::vector<LL2DataRef> references = {};
  // Member of a run of premises, from 0, or -1. References that have their own go first.
  int32_t sub_item = -1;
  std::string selection = {};               // the member as it is written, where that is known
  std::vector<std::string> mailboxes = {};  // "PMB 12"; only the first is used
};

}  // namespace addenza
