// The windows of an X desktop, by the conventions that window managers share (EWMH), and without
// them where no window manager runs. Each function is the operation of Desktop with its name.
#pragma once

#include "platform/desktop/desktop.h"
#include "platform/desktop/x11/connection.h"

namespace desktop::x11 {

bool HasWindowManager(Connection& x);
std::vector<Window> Windows(Connection& x);
std::optional<Window> Describe(Connection& x, xcb_window_t id);
xcb_window_t ActiveWindow(Connection& x);
bool Activate(Connection& x, xcb_window_t id, Time time);
bool CatchesUp(const Window& window, std::chrono::milliseconds longest);
// Java gives the focus to such a window, and passes the keys on to its fields itself.
bool HasFocusProxy(Connection& x, xcb_window_t id);
void MoveToCurrentWorkspace(Connection& x, xcb_window_t id);
void PutBehind(Connection& x, xcb_window_t id, xcb_window_t front);
void SetEnabled(Connection& x, xcb_window_t id, bool enabled);
// The time and whether it comes, as two numbers.
inline constexpr std::string_view kAnswerProperty = "_ZELHOOK_ANSWER";
void AnswerHotKey(Connection& x, xcb_window_t id, Time time, bool comes);
bool Post(Connection& x, xcb_window_t id, const PopupMessage& message);
std::optional<PopupMessage> ReadPopupMessage(Connection& x, const xcb_generic_event_t& event);

}  // namespace desktop::x11
