// What the window says of a search in which nothing has failed.
#pragma once

#include <string>

#include "apps/zelfind/engine/univ_state.h"

namespace zelfind {

struct StatusLine {
  std::string text;
  uint32_t severity = 0;  // kStatusInformation, kStatusWarning or neither
};

StatusLine StatusLineOf(const CUnivState& state);

// The library notes "No matches" in the list also when the time was up before any could be found.
void SayIfTimeWasShort(CUnivState& state);

}  // namespace zelfind
