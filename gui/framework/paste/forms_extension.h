// How a desktop program starts and stops the kernel and reaches the library zelhook: hot keys,
// pop-up requests and the window that is to be pasted into. Without that library a program runs on
// without these. Only the thread of the windows calls here.
#pragma once

#include <cstdint>
#include <string>

#include "kernel/types.h"
#include "platform/desktop/desktop.h"

// An X window; 0 is none.
using KXWindow = uintptr_t;

// No section stands for the kernel's default.
[[nodiscard]] KXStatus KXFmxStartApp(const char* name, const char* version, const char* revision,
                                     uint32_t flags, int argc, char** argv, const char* section);
void KXFmxStopApp(KXStatus status);
bool KXFmxHasHookLibrary();
void KXFmxUnloadHookLibrary();

// An entry without key and layout, by which zelshow finds the program. It must be the first.
void KXFmxDefineProgram();
// A line "Alt+P [Orders]". -1034 for a key that is unknown or another program's.
[[nodiscard]] KXStatus KXFmxDefineHotKey(const char* line);
[[nodiscard]] KXStatus KXFmxDefineHotKeys();
void KXFmxRemoveHotKeys();
// The window that this program's entries pop up.
void KXFmxSetPopupWindow(KXWindow window);

KXWindow KXFmxFindTargetWindow(bool own_thread = false, KXWindow excluded = 0);
// Whether it has the focus afterwards.
bool KXFmxActivateWindow(KXWindow window);
std::string KXFmxWindowTitle(KXWindow window);

// Fills those of the two that are empty. With `fetch` it also finds the text to search for, which
// is then KXGetProgramInfo().search_text, by the settings that are the kernel's at that moment. The
// target is the window that the text is for.
KXStatus KXFmxGetPopupRequestEx(std::string& section, std::string& sub_section, bool fetch,
                                KXWindow target = KXFmxFindTargetWindow());
inline KXStatus KXFmxGetPopupRequest(std::string& section, std::string& sub_section) {
  return KXFmxGetPopupRequestEx(section, sub_section, true);
}
void KXFmxResetPopupRequest();

namespace gui {

// What a hot key or zelshow asks for. Both are empty for the program's own key.
struct PopupRequest {
  std::string layout, data_set;
};
PopupRequest WaitingPopupRequest();

// What KXFmxStartApp adds to the start of the kernel, for a program that has started it itself.
[[nodiscard]] KXStatus StartFormsExtension();

// The desktop as the thread of the windows sees it, opened at the first call.
desktop::Desktop& TheDesktop();
// Puts another in its place; after null the next call opens the real one anew.
void SetDesktop(std::unique_ptr<desktop::Desktop> desktop);

}  // namespace gui
