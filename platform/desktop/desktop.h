// The windows, hot keys and keyboard of the desktop. Nothing outside this folder knows the window
// system, and nothing in it knows the kernel or Qt.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desktop/keys.h"

namespace desktop {

using WindowId = uintptr_t;  // 0 is none
inline constexpr WindowId kAnyWindow = 0;
using Time = uint32_t;  // a time stamp of the window system; 0 stands for now

enum class WindowKind { kNormal, kDesktop, kPanel, kSplash };

struct Window {
  WindowId id = 0;
  uint32_t process = 0;    // 0 when the window does not say
  std::string title = {};  // UTF-8
  std::string class_name = {};
  WindowKind kind = WindowKind::kNormal;
  bool visible = true;  // false also on another workspace
  bool minimised = false;
  bool above = false;   // always on top
  bool enabled = true;  // false while a modal dialog blocks it
};

// A window is told to pop up or go away by a client message of this type, whose first three 32-bit
// words are the command, the reason and the time stamp.
inline constexpr char kPopupMessage[] = "_ZELHOOK_POPUP";
enum class PopupCommand : uint32_t { kClose = 0x10, kMinimise = 0xF020, kRestore = 0xF120 };
enum class PopupReason : uint32_t {
  kNone = 0,
  kHotKey = 1,
  kRequest = 2,
  kActivateOnly = 3,  // the window is up already: it comes forward and reads no request
};
struct PopupMessage {
  PopupCommand command;
  PopupReason reason = PopupReason::kNone;
  Time time = 0;
  bool operator==(const PopupMessage&) const = default;
};

struct KeyPress {
  ReplayKeyCode code;
  uint8_t scan_code;
  Time time;
};

enum class Sent {
  kYes,
  kNo,         // no keyboard has such a key, or the display is gone
  kElsewhere,  // nothing was sent, since another window has the focus
};

// The characters that one key gives, alone or with Shift. Dead keys give none.
struct Layout {
  struct Entry {
    ReplayKeyCode code;
    char32_t character;
    bool operator==(const Entry&) const = default;
  };
  std::vector<Entry> entries;
  bool operator==(const Layout&) const = default;

  // Both give 0 when there is none.
  ReplayKeyCode KeyFor(char32_t character) const;
  char32_t CharacterOf(ReplayKeyCode code) const;
};

// One thread at a time may use it; only Wake may be called beside that, and CatchesUp while nothing
// is typed. The class itself is the desktop of a program without a display: it has no windows and
// does nothing.
class Desktop {
 public:
  virtual ~Desktop() = default;

  virtual bool HasDisplay() { return false; }
  virtual bool HasWindowManager() { return false; }
  // Under Wayland, only programs that still use X are seen and reached.
  virtual bool IsWayland() { return false; }

  // The programs' main windows and dialogs, from the top down.
  virtual std::vector<Window> Windows() { return {}; }
  // Also knows hidden windows; none when the window is gone.
  virtual std::optional<Window> Describe(WindowId) { return std::nullopt; }
  // The window that keys go to at this moment.
  virtual WindowId ActiveWindow() { return 0; }
  // Whether the window has the focus within a second.
  virtual bool Activate(WindowId, Time = 0) { return false; }
  virtual void MoveToCurrentWorkspace(WindowId) {}
  virtual void PutBehind(WindowId, WindowId /*front*/) {}
  virtual void SetEnabled(WindowId, bool) {}
  // Whether a key right behind a Tab would still reach the field before, as in Java's windows.
  virtual bool IsSlowToMoveFocus(WindowId) { return false; }
  // Whether the window's program comes to all that it was sent until now within the time. For one
  // that cannot be asked, its sleep tells.
  virtual bool CatchesUp(const Window&, std::chrono::milliseconds /*longest*/) { return true; }

  virtual bool Post(WindowId, const PopupMessage&) { return false; }
  // For an event of xcb that the program's toolkit received: the message, if it is one.
  virtual std::optional<PopupMessage> ReadPopupMessage(const void*) { return std::nullopt; }

  // Whether the key is ours now; another program may hold it. A grabbed key reaches no window.
  virtual bool Grab(ReplayKeyCode) { return false; }
  virtual void ReleaseGrabs() {}
  // The next press of a grabbed key; none when the time is over, Wake was called or the keyboard
  // map changed, which may cost a grab. Grabbing a key that is ours already does nothing.
  virtual std::optional<KeyPress> WaitForKey(std::optional<std::chrono::milliseconds>) {
    return std::nullopt;
  }
  virtual void Wake() {}
  // To be called between a press and the next wait: what is typed after the press reaches this
  // window. If its process does nothing for a second, or later for three, or it does not have the
  // focus within thirty, the keys go to the window that has. One that is in front already may go
  // away, or may just be pasting and come back: the keys wait until it has said so.
  virtual void KeepTypingFor(WindowId) {}
  // A window says whether it goes or comes at the press of a hot key. One that has never said
  // anything, at least for the time 0, is not waited for when it is in front.
  virtual void AnswerHotKey(WindowId, Time, bool /*comes*/) {}
  // To be called again and again while a replay, whose keys would wait too, is under way.
  virtual void LendKeyboard() {}

  virtual Layout ActiveLayout() { return {}; }
  virtual ReplayKeyCode HeldModifiers() { return 0; }
  struct Locks {
    bool caps = false, num = false, scroll = false;
  };
  virtual Locks KeyLocks() { return {}; }
  // Gives the person a second to let go of all keys.
  virtual void WaitForKeysUp() {}

  // What is typed from here to EndTyping waits until then. It follows the keys that are sent, or
  // goes to the window of a hot key that is among it. It is dropped when nothing could be typed, or
  // another program has taken the focus. Should this program hang, it waits for no more than about
  // three seconds.
  virtual void HoldTyping() {}
  // For a program that has been told by an Enter to serve that window. Whatever is typed from here
  // to PassOnTyping follows all that is sent in between, or goes there by itself if nothing is. A
  // second Enter that comes before BeginTyping counts as the same.
  virtual void HoldTypingBehindEnter(WindowId) {}
  // One that had come to the program itself before, in the order in which they were struck. Both
  // numbers are the window system's own.
  virtual void AddEarlyKey(uint32_t /*key_code*/, uint32_t /*state*/, bool /*is_repeat*/) {}
  virtual void PassOnTyping() {}
  // Keys are sent between these two. The first switches Caps Lock off, and fails when a modifier
  // stays down that would change every key; the second puts locks and layout back. That happens by
  // itself when the process is stopped or killed in between. Of the text that is to come, the
  // keyboard gets all characters at once that it lacks: every change of it is work for all
  // programs.
  virtual bool BeginTyping(std::u32string_view /*text*/) { return false; }
  virtual void EndTyping() {}
  // Both press and release a key with the modifiers that it needs. The focus cannot leave the
  // window between the look at it and the key, so no other window gets any of it.
  virtual Sent SendKey(WindowId, ReplayKeyCode) { return Sent::kNo; }
  virtual Sent SendCharacter(WindowId, char32_t) { return Sent::kNo; }
  // Ends early when a stop is requested.
  virtual void Pause(std::chrono::milliseconds time, const std::stop_token& stop = {});
};

// The desktop that DISPLAY names, on a connection of its own. Never null.
std::unique_ptr<Desktop> Open();

// The window to paste into: from the active window downwards, the first ordinary one that is in
// view, takes input and is wanted.
std::optional<Window> ChooseTarget(const std::vector<Window>& windows, WindowId active,
                                   const std::function<bool(const Window&)>& is_wanted);
// The same on a desktop, wanting any window of another process.
std::optional<Window> ChooseTarget(Desktop& desktop);

bool IsOwnWindow(const Window& window);
bool IsSameProgram(const Window& a, const Window& b);

}  // namespace desktop
