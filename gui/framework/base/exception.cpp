/*
 * Turns status codes and failed conditions into a logged exception: building or changing one
 * reports it at once, and the throwing helpers only choose whether to build one.
 */
#include "gui/framework/base/exception.h"

#include <cerrno>
#include <system_error>
#include <utility>

#include "gui/framework/base/error_log.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"

COrvoException::COrvoException(KXStatus code, std::string text, bool show)
    : code_(code), text_(std::move(text)) {
  Report(show);
}

void COrvoException::Report(bool show) const { CErrorLog::Instance().Report(code_, text_, show); }

void COrvoException::SetError(KXStatus code, const char* text) {
  if (code != 0) code_ = code;
  if (text != nullptr) text_ = text;
  Report(false);
}

namespace gui {

bool IsError(KXStatus code) { return code < 0 && KXStatusLevel(code) == 0; }

std::string WithSystemReason(const std::string& text, int error) {
  return text + " - " + kernel::FromUtf8(std::generic_category().message(error));
}

// Ask before calling anything else that may set errno.
int LastSystemError() { return errno; }

}  // namespace gui

void ThrowIfError(KXStatus code, const std::string& text) {
  if (gui::IsError(code)) throw COrvoException(code, text, false);
}

bool ThrowIf(bool condition, KXStatus code, const std::string& text) {
  if (condition) throw COrvoException(code, text, true);
  // The result lets the call stand inside a larger condition; it comes back only when nothing was
  // thrown.
  return false;
}
