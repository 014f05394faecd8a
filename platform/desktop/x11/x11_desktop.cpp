// Joins windows, hot keys and keyboard of X into a Desktop.
#include "platform/desktop/desktop.h"
#include "platform/desktop/x11/hot_keys.h"
#include "platform/desktop/x11/keyboard.h"
#include "platform/desktop/x11/windows.h"

namespace desktop {
namespace {

class X11Desktop : public Desktop {
 public:
  // One that has gone is only noticed when it is asked something.
  bool HasDisplay() override {
    x_.Sync();
    return x_.IsOpen();
  }
  bool HasWindowManager() override { return x11::HasWindowManager(x_); }
  bool IsWayland() override {
    const char* name = std::getenv("WAYLAND_DISPLAY");
    return name != nullptr && *name != '\0';
  }

  std::vector<Window> Windows() override { return x11::Windows(x_); }
  std::optional<Window> Describe(WindowId id) override { return x11::Describe(x_, id); }
  WindowId ActiveWindow() override { return x11::ActiveWindow(x_); }
  bool Activate(WindowId id, Time time) override {
    keyboard_.ShowLife();
    return x11::Activate(x_, id, time);
  }
  void MoveToCurrentWorkspace(WindowId id) override { x11::MoveToCurrentWorkspace(x_, id); }
  void PutBehind(WindowId id, WindowId front) override { x11::PutBehind(x_, id, front); }
  void SetEnabled(WindowId id, bool enabled) override { x11::SetEnabled(x_, id, enabled); }

  bool IsSlowToMoveFocus(WindowId id) override { return x11::HasFocusProxy(x_, id); }
  bool CatchesUp(const Window& window, std::chrono::milliseconds longest) override {
    keyboard_.ShowLife(longest);
    return x11::CatchesUp(window, longest);
  }

  bool Post(WindowId id, const PopupMessage& message) override {
    return x11::Post(x_, id, message);
  }
  std::optional<PopupMessage> ReadPopupMessage(const void* event) override {
    return x11::ReadPopupMessage(x_, *static_cast<const xcb_generic_event_t*>(event));
  }

  bool Grab(ReplayKeyCode code) override { return hot_keys_.Grab(code); }
  void ReleaseGrabs() override { hot_keys_.ReleaseGrabs(); }
  std::optional<KeyPress> WaitForKey(std::optional<std::chrono::milliseconds> longest) override {
    return hot_keys_.WaitForKey(longest);
  }
  void Wake() override { hot_keys_.Wake(); }
  void KeepTypingFor(WindowId id) override { hot_keys_.KeepTypingFor(id); }
  void AnswerHotKey(WindowId id, Time time, bool comes) override {
    x11::AnswerHotKey(x_, id, time, comes);
  }
  void LendKeyboard() override { hot_keys_.LendKeyboard(); }

  Layout ActiveLayout() override { return x11::KeyMap(x_).ActiveLayout(); }
  ReplayKeyCode HeldModifiers() override {
    return x11::ModifiersOf(x11::ReadKeyboardState(x_).held);
  }
  Locks KeyLocks() override {
    // The keyboard's first three lamps.
    const uint32_t lit = x11::ReadKeyboardLamps(x_);
    return {.caps = (lit & 1) != 0, .num = (lit & 2) != 0, .scroll = (lit & 4) != 0};
  }
  void WaitForKeysUp() override { keyboard_.WaitForKeysUp(); }
  void HoldTyping() override { keyboard_.HoldTyping(); }
  void HoldTypingBehindEnter(WindowId window) override {
    keyboard_.HoldTypingBehindEnter(static_cast<xcb_window_t>(window));
  }
  void AddEarlyKey(uint32_t key_code, uint32_t state, bool is_repeat) override {
    keyboard_.AddEarlyKey(
        {static_cast<xcb_keycode_t>(key_code), static_cast<uint16_t>(state), is_repeat});
  }
  void PassOnTyping() override { keyboard_.PassOnTyping(); }
  bool BeginTyping(std::u32string_view text) override { return keyboard_.BeginTyping(text); }
  void EndTyping() override { keyboard_.EndTyping(); }
  Sent SendKey(WindowId window, ReplayKeyCode code) override {
    return keyboard_.SendKey(window, code);
  }
  Sent SendCharacter(WindowId window, char32_t character) override {
    return keyboard_.SendCharacter(window, character);
  }
  void Pause(std::chrono::milliseconds time, const std::stop_token& stop) override {
    keyboard_.ShowLife(time);
    Desktop::Pause(time, stop);
  }

 private:
  x11::Connection x_;
  x11::HotKeys hot_keys_{x_};
  x11::Keyboard keyboard_{x_};
};

}  // namespace

std::unique_ptr<Desktop> Open() {
  std::unique_ptr<Desktop> desktop = std::make_unique<X11Desktop>();
  if (!desktop->HasDisplay()) desktop = std::make_unique<Desktop>();
  return desktop;
}

}  // namespace desktop
