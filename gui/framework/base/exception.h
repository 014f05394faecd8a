// The one exception of the desktop programs. It reports itself to the error log when it is made, so
// whoever catches it finds it in the history already; its copies report nothing.
#pragma once

#include <exception>
#include <string>

#include "gui/framework/base/texts.h"
#include "kernel/types.h"

class COrvoException : public std::exception {
 public:
  COrvoException(KXStatus code, std::string text, bool show = false);
  template <typename... Inserts>
  COrvoException(KXStatus code, bool show, gui::TextId id, const Inserts&... inserts)
      : COrvoException(code, gui::Text(id, inserts...), show) {}

  KXStatus Code() const { return code_; }
  const std::string& GetErrorMessage() const { return text_; }
  const char* what() const noexcept override { return text_.c_str(); }

  void Report(bool show) const;
  // Replaces the code unless the new one is 0 and the text unless there is none, and reports again.
  // A `throw;` behind it passes the changed exception on.
  void SetError(KXStatus code, const char* text);
  template <typename... Inserts>
  void Reformat(KXStatus code, gui::TextId id, const Inserts&... inserts) {
    SetError(code, gui::Text(id, inserts...).c_str());
  }

 private:
  KXStatus code_;
  std::string text_;
};

namespace gui {

// A negative code that no module classes as a warning.
bool IsError(KXStatus code);

// The text with the system's reason for `error`, a value of errno, behind it.
std::string WithSystemReason(const std::string& text, int error);
int LastSystemError();

}  // namespace gui

void ThrowIfError(KXStatus code, const std::string& text);
bool ThrowIf(bool condition, KXStatus code, const std::string& text);

template <typename... Inserts>
void ThrowIfError(KXStatus code, gui::TextId id, const Inserts&... inserts) {
  if (gui::IsError(code)) throw COrvoException(code, false, id, inserts...);
}

template <typename... Inserts>
void ThrowIfNegative(KXStatus code, gui::TextId id, const Inserts&... inserts) {
  if (code < 0) throw COrvoException(code, false, id, inserts...);
}

template <typename... Inserts>
bool ThrowIf(bool condition, KXStatus code, gui::TextId id, const Inserts&... inserts) {
  if (condition) throw COrvoException(code, true, id, inserts...);
  return false;
}

// Throws when errno is set.
template <typename... Inserts>
int ThrowLastError(KXStatus code, gui::TextId id, const Inserts&... inserts) {
  const int error = gui::LastSystemError();
  if (error == 0) return 0;
  throw COrvoException(code, gui::WithSystemReason(gui::Text(id, inserts...), error), true);
}
