// The search that the client has asked for.
#pragma once

#include "engine/datafiles/records/reused_list.h"
#include "engine/matching/core/types/token.h"

namespace matching {

using Tokens = datafiles::ReusedList<SLGToken>;

struct Request {
  struct Masks {
    uint32_t address = 0, extended = 0, premise_partial = 0, street_partial = 0, place_partial = 0;
  } masks;
  struct Precedence {
    std::string name;
  };
  std::vector<Precedence> precedence;

  // In the order of the input.
  Tokens tokens;  // of the address
  Tokens name_tokens, key_tokens;
};

}  // namespace matching
