// The numbers of the main window's commands and of its controls.
#pragma once

#include "api/zelcore.h"

namespace command {
enum Id {
#define ZEL_COMMAND(name, number, ...) name = number,
#include "apps/zelfind/commands.def"
#undef ZEL_COMMAND
};

// The commands that choose an engine, as the menu lists them.
struct EngineChoice {
  Id command;
  int engine;
};
inline constexpr EngineChoice kEngines[] = {{kTypedown, KX_ENGINE_TYPEDOWN},
                                            {kSingleLine, KX_ENGINE_SINGLE_LINE},
                                            {kKeySearch, KX_ENGINE_KEY_FINDER},
                                            {kVerification, KX_ENGINE_VERIFICATION}};
}  // namespace command

// A control's number chooses its page of help.
namespace control {
inline constexpr int kPickList = 3000, kModeButton = 3005, kHistory = 3010, kSearchEdit = 3012,
                     kPrompt = 3024, kResultWindow = 3057, kStatusBar = 3105,
                     kPartialAddress = 3137, kToolBar = 3141;
inline constexpr int kLayoutList = 3017, kLayoutDescription = 3222, kNextExample = 2000,
                     kPreviousExample = 2001, kExampleTitle = 2002, kExampleAddress = 2003;
inline constexpr int kRawElementList = 3048;
inline constexpr int kSingleLinePage = 3225, kDistance = 3215, kTypedownPage = 3178,
                     kThreshold = 3040, kOptionsHelp = 66;
}  // namespace control
