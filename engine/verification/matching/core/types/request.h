// The search that the client has asked for.
#pragma once

#include "engine/datafiles/records/reused_list.h"
#include "engine/verification/matching/core/types/token.h"

namespace matching {

using Tokens = datafiles::ReusedList<SLGToken>;

struct Request : protocol::SearchOptions {
  // In the order of the input.
  Tokens tokens;  // of the address
  Tokens name_tokens, key_tokens;
  // Then the 12 of "Flat 12 Rose House" is a flat's, though no number follows it.
  bool has_house_number = false;
};

}  // namespace matching
