#include "platform/desktop/desktop.h"

#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <mutex>

namespace desktop {

ReplayKeyCode Layout::KeyFor(char32_t character) const {
  const auto found = std::ranges::find(entries, character, &Entry::character);
  return found == entries.end() ? 0 : found->code;
}

char32_t Layout::CharacterOf(ReplayKeyCode code) const {
  const auto found = std::ranges::find(entries, code, &Entry::code);
  return found == entries.end() ? 0 : found->character;
}

void Desktop::Pause(std::chrono::milliseconds time, const std::stop_token& stop) {
  std::mutex lock;
  std::unique_lock held(lock);
  std::condition_variable_any().wait_for(held, stop, time, [] { return false; });
}

std::optional<Window> ChooseTarget(const std::vector<Window>& windows, WindowId active,
                                   const std::function<bool(const Window&)>& is_wanted) {
  auto start = std::ranges::find(windows, active, &Window::id);
  if (start == windows.end()) start = windows.begin();

  const auto found = std::find_if(start, windows.end(), [&](const Window& window) {
    const bool is_in_view = window.visible && !window.minimised;
    const bool is_ordinary = window.kind == WindowKind::kNormal && !window.above;
    return is_in_view && is_ordinary && window.enabled && is_wanted(window);
  });
  return found == windows.end() ? std::nullopt : std::optional(*found);
}

std::optional<Window> ChooseTarget(Desktop& desktop) {
  return ChooseTarget(desktop.Windows(), desktop.ActiveWindow(),
                      [](const Window& window) { return !IsOwnWindow(window); });
}

bool IsOwnWindow(const Window& window) { return window.process == static_cast<uint32_t>(getpid()); }

bool IsSameProgram(const Window& a, const Window& b) {
  return a.id == b.id || (a.process != 0 && a.process == b.process);
}

}  // namespace desktop
