// The exported functions for opening, engines, prompts and searching. Each traces and checks its
// arguments and calls one worker. The trace is read by tools, so its names and order are fixed.
#include "api/exported_call.h"
#include "api/instance/engine_options.h"
#include "api/workers.h"

using api::Buffer;
using api::Export;
using api::ExportedCall;
using api::IsAmong;

namespace {

constexpr const char* kInvalidValue = "Invalid value";

void TakeEngine(ExportedCall& call, int32_t engine) {
  call.In("Engine (viEngine)", engine);
  call.LetNextCheckDecide();
  call.Check(api::IsEngine(engine), "viEngine", "Invalid engine specified");
}

// Those that take a number and can be read back.
bool IsPlainOption(int32_t option) {
  return IsAmong(option, {{KX_OPTION_ASYNC_SEARCH, KX_OPTION_FLATTEN},
                          {KX_OPTION_THRESHOLD, KX_OPTION_INTENSITY},
                          {KX_OPTION_STATELESS, KX_OPTION_PROMPT_SET}});
}

}  // namespace

int32_t KX_SetLibraryFlags(int32_t vlFlags) {
  return Export(__func__, [&](ExportedCall& call) {
    call.In("Library flags (vlFlags)", vlFlags);
    call.Check(vlFlags == 0, "vlFlags", kInvalidValue);
  });
}

int32_t KX_Open(const char* vsIniFile, const char* vsSection, int32_t* riHandle) {
  return Export(__func__, [&](ExportedCall& call) {
    const std::string file = call.In("Configuration file name (vsIniFile)", vsIniFile);
    const std::string section = call.In("Configuration section (vsSection)", vsSection);
    int32_t handle = 0;
    call.Run([&] { return UPIOpen(0, file, section, &handle); });
    call.Out("Handle (riHandle)", riHandle, handle);
  });
}

int32_t KX_Close(int32_t viHandle) {
  return Export(__func__, [&](ExportedCall& call) {
    call.In("Handle (viHandle)", viHandle);
    call.Check(viHandle >= 0, "viHandle", "Negative values not allowed");
    call.Run([&] { return viHandle == 0 ? 0 : UPIClose(viHandle); });
  });
}

void KX_Shutdown(void) {
  try {
    KXApiTraceFunction(__func__);
    UPIShutdown();
    KXApiReturnVoid();
  } catch (const std::exception& error) {
    KXReportError(kNotPossible, error.what());
  }
}

int32_t KX_SetEngine(int32_t viHandle, int32_t viEngine) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    TakeEngine(call, viEngine);
    call.Run([&] { return UPISetEngine(viHandle, viEngine); });
  });
}

int32_t KX_GetEngine(int32_t viHandle, int32_t* riEngine) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    int32_t engine = 0;
    call.Run([&] { return UPIGetEngine(viHandle, &engine); });
    call.Out("Engine (riEngine)", riEngine, engine);
  });
}

int32_t KX_GetEngineStatus(int32_t viHandle, int32_t viEngine, int32_t* riAvailability) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    TakeEngine(call, viEngine);
    int32_t available = 0;
    call.Run([&] { return UPIGetEngineStatus(viHandle, viEngine, &available); });
    call.Out("Engine (viEngine) Availability", riAvailability, available);
  });
}

int32_t KX_SetEngineOption(int32_t viHandle, int32_t viEngOption, int32_t vlValue) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Engine option (viEngOption)", viEngOption);
    call.In("Option value (vlValue)", vlValue);
    call.Check(IsPlainOption(viEngOption) || viEngOption == KX_OPTION_RESET, "viEngOption",
               kInvalidValue);
    call.Run([&] { return UPISetEngineOption(viHandle, viEngOption, vlValue); });
  });
}

int32_t KX_SetEngineOptionEx(int32_t viHandle, int32_t viEngOption, int32_t vlValue,
                             const char* vsSearch) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Engine option (viEngOption)", viEngOption);
    call.In("Option value (vlValue)", vlValue);
    const std::string text = call.In("Search string (vsSearch)", vsSearch);
    const bool known = IsPlainOption(viEngOption) || viEngOption == KX_OPTION_RESET ||
                       viEngOption == KX_OPTION_CONSTRAINT;
    if (call.IsGood()) call.Check(known, "viEngOption", kInvalidValue);
    call.Run([&] { return UPISetEngineOption(viHandle, viEngOption, vlValue, text); });
  });
}

int32_t KX_GetEngineOption(int32_t viHandle, int32_t viEngOption, int32_t* rlValue) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Engine option (viEngOption)", viEngOption);
    call.Check(IsPlainOption(viEngOption) || viEngOption == KX_OPTION_PROMPT_SET_COUNT,
               "viEngOption", kInvalidValue);
    int32_t value = 0;
    call.Run([&] { return UPIGetEngineOption(viHandle, viEngOption, &value); });
    call.Out("Engine option value (rlValue)", rlValue, value);
  });
}

int32_t KX_GetPromptStatus(int32_t viHandle, int32_t viType, int32_t* riStatus, char* rsStatus,
                           int32_t viStatusLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer text{"rsStatus", rsStatus, viStatusLength};
    call.Handle(viHandle);
    call.In("Type (viType)", viType);
    call.In("Status buffer length (viStatusLength)", viStatusLength);
    call.Check(viType == KX_PROMPT_LINE_COUNT || viType == KX_PROMPT_DYNAMIC, "viType",
               kInvalidValue);
    call.NotNull(text, call.kNullBuffer);
    call.NotNegative(viStatusLength, "viStatusLength");
    int32_t status = 0;
    call.Run([&] { return UPIGetPromptStatus(viHandle, viType, &status); });
    call.Out("Status (riStatus)", riStatus, status);
    call.Out("Status (rsStatus)", text);
  });
}

int32_t KX_GetPrompt(int32_t viHandle, int32_t viLine, char* rsPrompt, int32_t viPromptLength,
                     int32_t* riSuggestedInputLength, char* rsExample, int32_t viExampleLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer prompt{"rsPrompt", rsPrompt, viPromptLength};
    Buffer example{"rsExample", rsExample, viExampleLength};
    call.Handle(viHandle);
    call.In("Prompt line (viLine)", viLine);
    call.In("Prompt buffer length (viPromptLength)", viPromptLength);
    call.In("Example buffer length (viExampleLength)", viExampleLength);
    call.NotNegative(viLine, "viLine");
    call.NotNegative(viPromptLength, "viPromptLength");
    call.NotNull(prompt, call.kNullBuffer);
    call.NotNull(example, call.kNullBuffer);
    call.NotNegative(viExampleLength, "viExampleLength");
    int32_t length = 0;
    call.Run([&] { return UPIGetPrompt(viHandle, viLine, &prompt.text, &length, &example.text); });
    call.Out("Prompt line (rsPrompt)", prompt);
    call.Out("Suggested input length (riSuggestedInputLength)", riSuggestedInputLength, length);
    call.Out("Example line (rsExample)", example);
  });
}

int32_t KX_Search(int32_t viHandle, const char* vsSearch) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    const std::string text = call.In("Search string (vsSearch)", vsSearch);
    call.Run([&] { return UPISearch(viHandle, text); });
  });
}

int32_t KX_SetStateFromSPM(int32_t viHandle, const char* vsSPM, const char* vsRefine) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    const std::string moniker = call.In("Search state (vsSPM)", vsSPM);
    const std::string refinement = call.In("Refinement string (vsRefine)", vsRefine);
    call.Run([&] { return UPISetStateFromSPM(viHandle, moniker, refinement); });
  });
}

int32_t KX_StepIn(int32_t viHandle, int32_t viResult) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Picklist item (viResult)", viResult);
    call.NotNegative(viResult, "viResult");
    call.Run([&] { return UPIStepIn(viHandle, viResult); });
  });
}

int32_t KX_StepOut(int32_t viHandle) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.Run([&] { return UPIStepOut(viHandle); });
  });
}

int32_t KX_CancelSearch(int32_t viHandle, int32_t vlFlags) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.In("Flags (vlFlags)", vlFlags);
    call.Check(vlFlags == KX_CANCEL_AND_RETURN || vlFlags == KX_CANCEL_AND_WAIT, "vlFlags",
               kInvalidValue);
    call.Run([&] { return UPICancelSearch(viHandle, vlFlags); });
  });
}

int32_t KX_EndSearch(int32_t viHandle) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    call.Run([&] { return UPIEndSearch(viHandle); });
  });
}

int32_t KX_GetSearchStatus(int32_t viHandle, int32_t* riPicklistSize, int32_t* riPotential,
                           int32_t* rlSearchState) {
  return Export(__func__, [&](ExportedCall& call) {
    call.Handle(viHandle);
    int32_t size = 0, potential = 0, state = 0;
    call.Run([&] { return UPIGetSearchStatus(viHandle, &size, &potential, &state); });
    call.Out("Picklist size (riPicklistSize)", riPicklistSize, size);
    call.Out("Potential results (riPotential)", riPotential, potential);
    call.Out("Search state (rlSearchState)", rlSearchState, state);
  });
}

int32_t KX_GetSearchStatusDetail(int32_t viHandle, int32_t viType, int32_t* rlDetail,
                                 char* rsDetail, int32_t viDetailLength) {
  return Export(__func__, [&](ExportedCall& call) {
    Buffer text{"rsDetail", rsDetail, viDetailLength};
    call.Handle(viHandle);
    call.In("Detail type (viType)", viType);
    call.In("Detail buffer length (viDetailLength)", viDetailLength);
    call.Check(IsAmong(viType, {{KX_STATUS_PICKLIST_SIZE, KX_STATUS_REFINING},
                                {KX_STATUS_HAS_MONIKER, KX_STATUS_VERIFY_LEVEL}}),
               "viType", kInvalidValue);
    call.NotNull(text, call.kNullBuffer);
    call.NotNegative(viDetailLength, "iDetailLength");
    int32_t number = 0;
    call.Run([&] { return UPIGetSearchStatusDetail(viHandle, viType, &number, &text.text); });
    call.Out("Detail integer (rlDetail)", rlDetail, number);
    call.Out("Detail string (rsDetail)", text);
  });
}

int32_t KX_IsFlagSet(int32_t vlFlags, int32_t vlFlag) { return (vlFlags & vlFlag) != 0 ? 1 : 0; }
