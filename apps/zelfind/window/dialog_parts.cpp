/*
 * Both wrappers run the given requests and turn a COrvoException into false, letting other
 * exception types through; one shows the error log's dialog, the other clears that log.
 */
#include "apps/zelfind/window/dialog_parts.h"

#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"

namespace zelfind {

bool Attempt(gui::TextId failure, const std::function<void()>& requests) {
  try {
    requests();
    return true;
  } catch (const COrvoException&) {
    CErrorLog::Instance().ShowErrorDialog(gui::Text(failure));
    return false;
  }
}

bool AttemptQuietly(const std::function<void()>& requests) {
  try {
    requests();
    return true;
  } catch (const COrvoException&) {
    CErrorLog::Instance().Clear();
    return false;
  }
}

}  // namespace zelfind
