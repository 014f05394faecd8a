// The workers for engines, options, prompts, searching and the state of a search.
#include "api/library.h"
#include "api/workers.h"

using api::Output;
using api::WithInstance;

namespace {

constexpr const char* kCannotSearch = "Unable to perform search";

// The detail types that give one flag of the state.
constexpr std::pair<int32_t, uint32_t> kStateDetails[] = {
    {KX_STATUS_NO_SEARCH, KX_STATE_NO_SEARCH},
    {KX_STATUS_SEARCHING, KX_STATE_SEARCHING},
    {KX_STATUS_TIMED_OUT, KX_STATE_TIMED_OUT},
    {KX_STATUS_CANCELLED, KX_STATE_CANCELLED},
    {KX_STATUS_TOO_MANY, KX_STATE_TOO_MANY},
    {KX_STATUS_ABOVE_THRESHOLD, KX_STATE_ABOVE_THRESHOLD},
    {KX_STATUS_TOO_MANY_TO_SHOW, KX_STATE_TOO_MANY_TO_SHOW},
    {KX_STATUS_CONTINUE_TYPING, KX_STATE_CONTINUE_TYPING},
    {KX_STATUS_REFINING, KX_STATE_REFINING},
    {KX_STATUS_HAS_MONIKER, KX_STATE_HAS_MONIKER},
    {KX_STATUS_STEP_IN_SAFE, KX_STATE_STEP_IN_SAFE},
    {KX_STATUS_STEP_IN_LIKELY, KX_STATE_STEP_IN_LIKELY},
    {KX_STATUS_CAN_STEP_OUT, KX_STATE_CAN_STEP_OUT},
    {KX_STATUS_ACCEPT_SAFE, KX_STATE_ACCEPT_SAFE},
    {KX_STATUS_ACCEPT_LIKELY, KX_STATE_ACCEPT_LIKELY},
};

int32_t StateDetail(const api::XSearchState& state, int32_t type) {
  if (type == KX_STATUS_PICKLIST_SIZE) return static_cast<int32_t>(state.size);
  if (type == KX_STATUS_POTENTIAL) return static_cast<int32_t>(state.potential);
  if (type == KX_STATUS_STATE) return static_cast<int32_t>(state.AllFlags());
  if (type == KX_STATUS_VERIFY_LEVEL) return state.verify_level;
  for (const auto& [detail, flag] : kStateDetails) {
    if (detail == type) return (state.AllFlags() & flag) != 0 ? 1 : 0;
  }
  return 0;
}

KXStatus CopySearchState(int32_t handle, const char* gate_text, api::XSearchState* state) {
  return api::WithSharedInstance(handle, gate_text,
                                 [&](auto& entry) { return entry.instance.GetSearchState(state); });
}

}  // namespace

KXStatus UPISetEngine(int32_t handle, int32_t engine) {
  return WithInstance(handle, "Unable to set engine", [&](CApiInstance& instance) {
    return api::IsEngine(engine) ? instance.SetEngine(static_cast<uint32_t>(engine)) : 0;
  });
}

KXStatus UPIGetEngine(int32_t handle, int32_t* engine) {
  Output number(engine);
  const auto read = [&](CApiInstance& instance) {
    number.value = static_cast<int32_t>(instance.GetEngine());
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get engine", read), number);
}

KXStatus UPIGetEngineStatus(int32_t handle, int32_t engine, int32_t* available) {
  Output answer(available);
  const auto ask = [&](CApiInstance& instance) {
    bool usable = false;
    if (!api::IsEngine(engine)) return 0;
    RETURN_IF_ERROR(instance.GetEngineStatus(static_cast<uint32_t>(engine), &usable));
    answer.value = usable;
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get engine status", ask), answer);
}

KXStatus UPISetEngineOption(int32_t handle, int32_t option, int32_t value, std::string_view text) {
  return WithInstance(handle, "Unable to set engine option", [&](CApiInstance& instance) {
    return instance.SetEngineOption(option, value, text);
  });
}

KXStatus UPIGetEngineOption(int32_t handle, int32_t option, int32_t* value) {
  Output number(value);
  const auto read = [&](CApiInstance& instance) {
    return instance.GetEngineOption(option, &number.value);
  };
  return Deliver(WithInstance(handle, "Unable to get engine option", read), number);
}

KXStatus UPIGetPromptStatus(int32_t handle, int32_t type, int32_t* status) {
  Output number(status);
  const auto read = [&](CApiInstance& instance) {
    if (type == KX_PROMPT_LINE_COUNT) return instance.GetPromptLineCount(&number.value);
    bool searched = false;
    if (type == KX_PROMPT_DYNAMIC) RETURN_IF_ERROR(instance.GetSearched(&searched));
    number.value = searched;
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get prompt status", read), number);
}

KXStatus UPIGetPrompt(int32_t handle, int32_t line, std::string* prompt, int32_t* suggested_length,
                      std::string* example) {
  Output text(prompt), example_text(example);
  Output length(suggested_length);
  const auto read = [&](CApiInstance& instance) {
    CUfInstance::XPrompt found;
    RETURN_IF_ERROR(instance.GetPrompt(line, &found));
    text.value = std::move(found.text);
    example_text.value = std::move(found.example);
    length.value = static_cast<int32_t>(found.length);
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get prompt", read), text, example_text, length);
}

KXStatus UPISearch(int32_t handle, std::string_view text) {
  return WithInstance(handle, kCannotSearch,
                      [&](CApiInstance& instance) { return instance.Search(kernel::Trim(text)); });
}

KXStatus UPISetStateFromSPM(int32_t handle, std::string_view moniker, std::string_view refinement) {
  return WithInstance(handle, kCannotSearch, [&](CApiInstance& instance) {
    RETURN_IF_ERROR(instance.RestoreState(moniker, refinement));
    return refinement.empty() ? 0 : instance.Search(kernel::Trim(refinement));
  });
}

KXStatus UPIStepIn(int32_t handle, int32_t entry) {
  return WithInstance(handle, "Unable to step in",
                      [&](CApiInstance& instance) { return instance.StepIn(entry); });
}

KXStatus UPIStepOut(int32_t handle) {
  return WithInstance(handle, "Unable to step out",
                      [](CApiInstance& instance) { return instance.StepOut(); });
}

KXStatus UPICancelSearch(int32_t handle, int32_t flags) {
  return api::WithSharedInstance(handle, "Unable to cancel search", [&](auto& entry) {
    if (flags == KX_CANCEL_AND_RETURN || flags == KX_CANCEL_AND_WAIT) {
      entry.instance.CancelSearch(flags == KX_CANCEL_AND_WAIT);
    }
    return 0;
  });
}

KXStatus UPIEndSearch(int32_t handle) {
  return api::WithSharedInstance(handle, kCannotSearch,
                                 [](auto& entry) { return entry.instance.EndSearch(); });
}

KXStatus UPIGetSearchStatus(int32_t handle, int32_t* size, int32_t* potential, int32_t* flags) {
  api::XSearchState state;
  const KXStatus status = CopySearchState(handle, "Unable to get search state", &state);
  Output entries(size), matches(potential), state_flags(flags);
  entries.value = StateDetail(state, KX_STATUS_PICKLIST_SIZE);
  matches.value = std::max(StateDetail(state, KX_STATUS_POTENTIAL), 0);
  state_flags.value = StateDetail(state, KX_STATUS_STATE);
  return Deliver(status != 0 ? status : state.result, entries, matches, state_flags);
}

KXStatus UPIGetSearchStatusDetail(int32_t handle, int32_t type, int32_t* number,
                                  std::string* text) {
  api::XSearchState state;
  const KXStatus status = CopySearchState(handle, "Unable to get search status detail", &state);
  Output detail(number);
  Output moniker(text);
  detail.value = StateDetail(state, type);
  if (type == KX_STATUS_MONIKER) moniker.value = std::move(state.moniker);
  return Deliver(status, detail, moniker);
}
