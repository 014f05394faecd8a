#include "apps/zelfind/window/dialog_parts.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>

#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/qt/text.h"

namespace zelfind {

QDialogButtonBox* DialogButtons(QDialog* dialog, bool with_cancel) {
  auto* buttons = new QDialogButtonBox(dialog);
  buttons->addButton(gui::QtText(text::kOk), QDialogButtonBox::AcceptRole)->setDefault(true);
  if (with_cancel) buttons->addButton(gui::QtText(text::kCancel), QDialogButtonBox::RejectRole);
  QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
  return buttons;
}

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
