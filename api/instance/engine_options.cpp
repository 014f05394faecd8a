/*
 * Keeps the options of a caller and turns them into the parameters of a search. Read takes first
 * values from the settings, Set changes one option by its number, and Get reads it back. On/off
 * options share one table of member pointers, which Set and Get both search before they look at
 * the numeric ones. SearchParameters then folds the switches into flag bits, some of which depend
 * on whether the list is flattened.
 */
#include "api/instance/engine_options.h"

#include "api/workers.h"

namespace api {
namespace {

// Ties an option number to the member that holds it, so a new switch needs only a row in the table
// to work in both Set and Get.
struct SwitchOption {
  int32_t number;
  bool XEngineOption::*value;
  const char* refusal;
};
constexpr SwitchOption kSwitches[] = {
    {KX_OPTION_ASYNC_SEARCH, &XEngineOption::async_search,
     "Invalid value for async search engine option"},
    {KX_OPTION_ASYNC_STEP_IN, &XEngineOption::async_step_in,
     "Invalid value for async stepin engine option"},
    {KX_OPTION_ASYNC_REFINE, &XEngineOption::async_refine,
     "Invalid value for async refine engine option"},
    {KX_OPTION_FLATTEN, &XEngineOption::flattened, "Invalid value for flattened engine option"},
    {KX_OPTION_STATELESS, &XEngineOption::stateless, "Invalid value for stateless engine option"},
    {kOptionRetainUnmatchedExtra, &XEngineOption::retain_unmatched_extra,
     "Invalid value for retain unmatched extra option"},
    {kOptionForceAcceptOnStepIn, &XEngineOption::force_accept_on_step_in, nullptr},
};

// Both limits are allowed values. The check is made on the signed number, before the cast, so a
// negative one cannot pass as a large unsigned one. A refused value leaves the option as it was.
template <typename T>
KXStatus SetWithin(T& option, int32_t value, int32_t lowest, int32_t highest, const char* refusal) {
  if (value < lowest || value > highest) return KXReportError(KX_ERR_BAD_VALUE, refusal);
  option = static_cast<T>(value);
  return 0;
}

}  // namespace

void XEngineOption::Read(CConfig& settings) {
  // The present value is the fallback, so a key that is not set changes nothing.
  const auto number = [&](const char* key, uint32_t fallback) {
    return static_cast<uint32_t>(settings.Number(key, static_cast<int32_t>(fallback)));
  };
  engine.threshold = number("UPIThreshold", engine.threshold);
  engine.timeout = number("EngineTimeout", engine.timeout);
  const uint32_t intensity = number("EngineIntensity", engine.intensity);
  // A value out of range is ignored here, not refused. A negative one counts as too large after
  // the cast: -1 becomes 4294967295.
  if (intensity <= KX_INTENSITY_EXTENSIVE) engine.intensity = intensity;
  // 0 stands for a missing key as well as a written 0, and both leave the maximum as it is.
  if (const uint32_t matches = number("SLMaxMatches", 0)) maximum_matches = matches;
  limit_verification_matches = settings.Switch("VerOverrideMaxMatches", false);
  force_accept_on_step_in = settings.Switch("ForceAcceptOnStepIn", false);
}

KXStatus XEngineOption::Set(int32_t option, int32_t value, std::string_view text) {
  constexpr uint32_t kLeastThreshold = 5, kMostThreshold = 1000, kLongestTimeout = 600000;
  constexpr int32_t kLastTypedownMode = 3;
  constexpr size_t kLongestConstraint = 1023;
  for (const SwitchOption& known : kSwitches) {
    if (known.number == option) return SetWithin(this->*known.value, value, 0, 1, known.refusal);
  }
  switch (option) {
    // Returns to the initial values in the header, not to those that Read took from the settings.
    // The constraint is emptied too.
    case KX_OPTION_RESET:
      *this = {};
      return 0;
    case KX_OPTION_THRESHOLD:
      // Out of range values are moved to the nearer limit without an error: 3 becomes 5, and 5000
      // becomes 1000. The timeout below is likewise cut to its maximum, whereas the options that
      // use SetWithin refuse.
      engine.threshold = std::clamp(static_cast<uint32_t>(value), kLeastThreshold, kMostThreshold);
      return 0;
    case KX_OPTION_TIMEOUT:
      engine.timeout = std::min(static_cast<uint32_t>(value), kLongestTimeout);
      return 0;
    case KX_OPTION_INTENSITY:
      return SetWithin(engine.intensity, value, KX_INTENSITY_EXACT, KX_INTENSITY_EXTENSIVE,
                       "Invalid value for search intensity engine option");
    case KX_OPTION_PROMPT_SET:
      return SetWithin(prompt_set, value, KX_PROMPT_SET_ENGINE, KX_PROMPT_SET_LAST_DATA,
                       "Invalid value for prompt set engine option");
    case kOptionTypedownMode:
      return SetWithin(engine.typedown_mode, value, 0, kLastTypedownMode,
                       "Invalid value for typedown engine mode");
    case KX_OPTION_CONSTRAINT:
      constraint = text.substr(0, kLongestConstraint);
      return 0;
    default:
      return 0;
  }
}

// The constraint is text and reads as 0 here. The engine value can be read but not changed through
// Set.
int32_t XEngineOption::Get(int32_t option) const {
  for (const SwitchOption& known : kSwitches) {
    if (known.number == option) return this->*known.value ? 1 : 0;
  }
  const std::pair<int32_t, uint32_t> numbers[] = {
      {KX_OPTION_THRESHOLD, engine.threshold},     {KX_OPTION_TIMEOUT, engine.timeout},
      {KX_OPTION_INTENSITY, engine.intensity},     {KX_OPTION_PROMPT_SET, prompt_set},
      {kOptionTypedownMode, engine.typedown_mode}, {kOptionEngineValue, engine.engine_value},
  };
  for (const auto& [number, value] : numbers) {
    if (number == option) return static_cast<int32_t>(value);
  }
  return 0;
}

CUfInstance::XSearchParameters XEngineOption::SearchParameters(bool informational_prompts) const {
  namespace flag = framework::search_flag;
  constexpr uint32_t kFlattenedForEngines = 0x8;
  uint32_t flags = 0;
  // Informational entries are left out of a flattened list, even when the caller asks for them.
  if (informational_prompts && !flattened) flags |= flag::kInformationEntries;
  if (stateless) flags |= flag::kExtraTextIsInput;
  if (flattened) flags |= flag::kFlattened | kFlattenedForEngines;
  // Keeping unmatched extra text has an effect only together with flattening; alone, the option is
  // stored but sets no flag.
  if (flattened && retain_unmatched_extra) flags |= flag::kKeepUnusedInput;
  if (force_accept_on_step_in) flags |= flag::kAcceptAsTyped;
  return {.flags = flags,
          .most_matches = maximum_matches,
          .timeout = engine.timeout,
          .prompt_selector = PromptSelector(),
          .constraint = constraint};
}

// The framework counts from 0, and has the first two the other way round.
uint16_t XEngineOption::PromptSelector() const {
  if (prompt_set == KX_PROMPT_SET_ENGINE) return 1;
  return prompt_set == KX_PROMPT_SET_ONE_LINE ? 0 : static_cast<uint16_t>(prompt_set - 1);
}

}  // namespace api
