// Delivers the lines of an address to another program: as key strokes, on the clipboard or in a
// file, as the Paste... keys of a section say. The settings are those that are the kernel's at that
// moment.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "gui/framework/paste/forms_extension.h"

struct KXIni;

// What KXFmxPasteEnd gives when keys were due and the target was missing, would not come forward or
// lost the focus. Nothing was typed into any other window.
inline constexpr KXStatus kPasteTargetLost = -4230;

// Without a target only the clipboard and the file can be served. Gives 1 when the section has a
// header, else 0.
KXStatus KXFmxPasteBegin(const char* section, const char* sub_section, KXWindow target);
void KXFmxPasteText(const char* text);
// The first failure of the whole paste.
[[nodiscard]] KXStatus KXFmxPasteEnd();

namespace gui {

// What pasting needs of the program's toolkit. Texts are Windows-1252 with line feeds.
struct PasteServices {
  std::function<std::optional<std::string>()> read_clipboard;  // none: it cannot be reached
  std::function<bool(const std::string& text)> write_clipboard;
  // Gives what puts back the text or picture that is there now.
  std::function<std::function<void()>()> keep_clipboard;
  // How often programs have asked for the written text or its kind. All questions that have come
  // by now are answered then.
  std::function<int()> answered_questions;
  // Runs work that blocks, such as a replay or a wait, while the program goes on serving its
  // clipboard. If the program is told to end meanwhile, it calls StopTyping.
  std::function<void(const std::function<void()>& work)> run_blocking;
};
void SetPasteServices(PasteServices services);

// These call the services. Without them there is no clipboard, and work runs on the caller's
// thread.
std::optional<std::string> ReadClipboard();
bool WriteClipboard(const std::string& text);
void RunWithServices(const std::function<void()>& work);
int AnsweredQuestions();
std::function<void()> KeepClipboard();

// While this lives, what a person types waits, and follows what the other program's window gets. It
// is made for an Enter that the person has struck, before this program makes way for that one.
class TypingHold {
 public:
  explicit TypingHold(KXWindow window);
  ~TypingHold();
  TypingHold(const TypingHold&) = delete;
  TypingHold& operator=(const TypingHold&) = delete;

  // One that still came to this program. The numbers are the window system's own.
  struct Key {
    uint32_t code, state;
    bool is_repeat;
  };
  void Add(const Key& key) { early_keys_.push_back(key); }

 private:
  std::vector<Key> early_keys_;
};

// The rest of what is being typed is left out, and nothing more is typed.
void StopTyping();

// Makes the window's program copy the text to search for, if the section has a PasteQuery.
void QueryFromApplication(KXWindow window, const KXIni& settings, const char* section);

}  // namespace gui
