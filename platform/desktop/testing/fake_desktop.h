// A desktop made by hand, which writes down what is done to it. Only tests include this.
#pragma once

#include <algorithm>
#include <string>
#include <utility>

#include "platform/desktop/code_pages.h"
#include "platform/desktop/desktop.h"

class FakeDesktop : public desktop::Desktop {
 public:
  // The layout has the letters, the digits and the blank.
  FakeDesktop() {
    layout.entries = {{desktop::kSpaceKey, ' '}};
    for (char32_t c = '0'; c <= '9'; ++c) layout.entries.push_back({c, c});
    for (char32_t c = 'A'; c <= 'Z'; ++c) {
      layout.entries.push_back({c, c - 'A' + 'a'});
      layout.entries.push_back({c | desktop::kShift, c});
    }
  }

  // A key as "<Ctrl+C>".
  static std::string NameOf(ReplayKeyCode code) {
    const desktop::Key* key = desktop::KeyWithCode(code);
    std::string name = "<";
    if ((code & desktop::kCtrl) != 0) name += "Ctrl+";
    if ((code & desktop::kAlt) != 0) name += "Alt+";
    if ((code & desktop::kShift) != 0) name += "Shift+";
    const bool has_name = key != nullptr && !key->name.empty();
    return name + (has_name ? std::string(key->name) : std::string(1, code & 0xFF)) + ">";
  }

  bool HasDisplay() override { return true; }
  bool IsWayland() override { return is_wayland; }
  std::vector<desktop::Window> Windows() override { return windows; }
  std::optional<desktop::Window> Describe(desktop::WindowId id) override {
    const auto found = std::ranges::find(windows, id, &desktop::Window::id);
    return found == windows.end() ? std::nullopt : std::optional(*found);
  }
  desktop::WindowId ActiveWindow() override { return active; }
  bool Activate(desktop::WindowId id, desktop::Time) override {
    if (!refuses_activation && Describe(id)) active = id;
    return active == id;
  }
  bool Post(desktop::WindowId id, const desktop::PopupMessage& message) override {
    posted.emplace_back(id, message);
    return true;
  }

  bool IsSlowToMoveFocus(desktop::WindowId id) override { return id == slow_window; }
  bool CatchesUp(const desktop::Window&, std::chrono::milliseconds) override {
    return !catches_up || catches_up();
  }

  desktop::Layout ActiveLayout() override { return layout; }
  bool BeginTyping(std::u32string_view /*text*/) override { return is_typing = true; }
  void EndTyping() override { is_typing = false; }
  desktop::Sent SendKey(desktop::WindowId window, ReplayKeyCode code) override {
    return Note(window, NameOf(code));
  }
  desktop::Sent SendCharacter(desktop::WindowId window, char32_t character) override {
    return Note(window, std::string(1, ToAnsi(character)));
  }
  void Pause(std::chrono::milliseconds time, const std::stop_token& /*stop*/) override {
    typed += "(" + std::to_string(time.count()) + ")";
  }

  std::vector<desktop::Window> windows;
  desktop::WindowId active = 0;
  desktop::Layout layout;
  bool is_wayland = false;
  desktop::WindowId slow_window = 0;
  bool refuses_activation = false;
  std::function<void()> before_key, after_key;
  std::function<bool()> catches_up;

  bool is_typing = false;
  std::string typed;  // Windows-1252, with pauses as "(50)"
  std::vector<std::pair<desktop::WindowId, desktop::PopupMessage>> posted;

 private:
  // Of Windows-1252, or "?".
  static char ToAnsi(char32_t character) {
    for (unsigned byte = 0; byte <= UINT8_MAX; ++byte) {
      if (desktop::FromAnsi(static_cast<uint8_t>(byte)) == character)
        return static_cast<char>(byte);
    }
    return '?';
  }
  desktop::Sent Note(desktop::WindowId window, const std::string& key) {
    if (before_key) before_key();
    if (window != desktop::kAnyWindow && window != active) return desktop::Sent::kElsewhere;
    typed += key;
    if (after_key) after_key();
    return is_typing ? desktop::Sent::kYes : desktop::Sent::kNo;
  }
};
