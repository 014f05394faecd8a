// The progress texts of the typedown stages.
#pragma once

#include <initializer_list>
#include <string_view>

#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// Tells the trace and the client, who may answer by stopping the search.
inline void Announce(SLGInstance& instance, std::initializer_list<std::string_view> pieces) {
  std::string& text = instance.data.finders->progress;
  text.clear();
  for (const std::string_view piece : pieces) text += piece;
  if (instance.trace.On()) instance.trace.Print("%s\n", text.c_str());
  SLGCheckTermination(instance, text);
}

}  // namespace matching
