// What a caller has chosen about how its searches are made.
#pragma once

#include <string>
#include <string_view>

#include "api/pool/config.h"
#include "api/pool/uf_instance.h"

namespace api {

constexpr bool IsEngine(int32_t number) {
  return (number >= KX_ENGINE_SINGLE_LINE && number <= KX_ENGINE_KEY_FINDER) ||
         number == KX_ENGINE_SAGORA || number == KX_ENGINE_CLASSIFIER;
}

struct XEngineOption {
  static constexpr uint32_t kUsualMaximumMatches = 1000;

  // Takes first values from the settings, unclamped.
  void Read(CConfig& settings);
  // By the numbers of zelcore.h and workers.h. Unknown options do nothing and read as 0.
  [[nodiscard]] KXStatus Set(int32_t option, int32_t value, std::string_view text);
  int32_t Get(int32_t option) const;

  CUfInstance::XSearchParameters SearchParameters(bool informational_prompts) const;
  // The prompt set as the framework numbers it.
  uint16_t PromptSelector() const;

  bool async_search = false, async_step_in = false, async_refine = false;
  bool flattened = false;
  bool stateless = false;
  bool retain_unmatched_extra = false;
  bool force_accept_on_step_in = false;
  bool limit_verification_matches = false;  // to the maximum, when the list is flattened
  uint32_t maximum_matches = kUsualMaximumMatches;
  int32_t prompt_set = KX_PROMPT_SET_ENGINE;
  std::string constraint;
  CUfInstance::XEngineSettings engine;
};

}  // namespace api
