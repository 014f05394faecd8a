// What the status line says of a state in which nothing has failed.
#pragma once

#include <string>

#include "apps/zelfind/engine/univ_state.h"

namespace zelfind {

struct StatusLine {
  std::string text;
  uint32_t severity = 0;  // kStatusInformation, kStatusWarning or neither
};

StatusLine StatusLineOf(const CUnivState& state);

}  // namespace zelfind
