// Catches the Cancel command of the installer's window by standing in for its procedure.
#include <atomic>
#include <utility>

#include "install-support/frame.h"

using namespace install_support;

namespace {

KXIsiWindow* hwndListeningWindow = nullptr;  // null while no intercept is active
KXIsiWindowProcedure pfnInstallShieldWndProc = nullptr;
// The window may have a thread of its own.
std::atomic<int32_t> eButtonClicked = 0;

intptr_t EvesdropperWndProc(KXIsiWindow* window, uint32_t message, uintptr_t first,
                            intptr_t second) {
  const bool is_cancel = message == KXISI_MESSAGE_COMMAND && first == KXISI_COMMAND_CANCEL;
  if (!is_cancel) return pfnInstallShieldWndProc(window, message, first, second);
  eButtonClicked = 1;
  return 0;
}

KXStatus StartIntercept(KXIsiWindow* window) {
  RETURN_IF_ERROR(Require(hwndListeningWindow == nullptr, "An intercept is active already"));
  eButtonClicked = 0;
  RETURN_IF_ERROR(Require(window != nullptr && window->procedure != nullptr, "No procedure"));
  hwndListeningWindow = window;
  pfnInstallShieldWndProc = window->procedure;
  window->procedure = EvesdropperWndProc;
  return 0;
}

int32_t StopIntercept() {
  if (hwndListeningWindow == nullptr) return KXISI_ERR_NO_INTERCEPT;
  const auto replaced = std::exchange(hwndListeningWindow->procedure, pfnInstallShieldWndProc);
  RETURN_IF_ERROR(Require(replaced == EvesdropperWndProc, "The procedure had been replaced"));
  hwndListeningWindow = nullptr;
  return eButtonClicked.exchange(0);
}

}  // namespace

int32_t KXIsi_StartWindowIntercept(intptr_t window) {
  return Traced("KXIsi_StartWindowIntercept", [&] {
    Log("> KXIsi_StartWindowIntercept (%lx)", static_cast<unsigned long>(window));
    const KXStatus status = StartIntercept(reinterpret_cast<KXIsiWindow*>(window));
    Log("< KXIsi_StartWindowIntercept = %i", status);
    return status;
  });
}

int32_t KXIsi_StopWindowIntercept() {
  return Traced("KXIsi_StopWindowIntercept", [] {
    Log("> KXIsi_StopWindowIntercept");
    const int32_t result = StopIntercept();
    Log("< KXIsi_StopWindowIntercept = %i", result);
    return result;
  });
}

int32_t KXIsi_GetCancelState() {
  return Traced("KXIsi_GetCancelState", [] { return eButtonClicked.load(); });
}
