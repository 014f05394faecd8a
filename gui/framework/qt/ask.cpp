#include "gui/framework/qt/ask.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QMessageBox>
#include <QPushButton>
#include <QStyle>
#include <QThread>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"

namespace gui {
namespace {

Respondent* stand_in = nullptr;

struct AnswerButton {
  TextId text;
  QMessageBox::ButtonRole role;
};
// In the order of Answer.
constexpr AnswerButton kAnswerButtons[] = {{text::kOk, QMessageBox::AcceptRole},
                                           {text::kCancel, QMessageBox::RejectRole},
                                           {text::kYes, QMessageBox::YesRole},
                                           {text::kNo, QMessageBox::NoRole},
                                           {text::kRetry, QMessageBox::AcceptRole}};

// A wait cursor of the work that asks must not stand over the question.
class ArrowCursor {
 public:
  ArrowCursor() : needed_(QApplication::overrideCursor() != nullptr) {
    if (needed_) QApplication::setOverrideCursor(Qt::ArrowCursor);
  }
  ~ArrowCursor() {
    if (needed_) QApplication::restoreOverrideCursor();
  }
  ArrowCursor(const ArrowCursor&) = delete;
  ArrowCursor& operator=(const ArrowCursor&) = delete;

 private:
  bool needed_;
};

QString AskExistingFile(QWidget* parent, const FileQuestion& question) {
  QFileDialog dialog(parent, question.title, question.start, question.filter);
  dialog.setFileMode(QFileDialog::ExistingFile);
  dialog.setDefaultSuffix(question.extension);
  if (!question.button.isEmpty()) dialog.setLabelText(QFileDialog::Accept, question.button);
  return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

}  // namespace

void SetRespondent(Respondent* respondent) { stand_in = respondent; }

Answer Ask(QWidget* parent, const Question& question) {
  if (stand_in != nullptr) return stand_in->Reply(question);

  // The dialog of a window that is put away would not be seen either.
  if (parent != nullptr && (!parent->isVisible() || parent->isMinimized())) parent = nullptr;
  QMessageBox box(parent != nullptr ? parent : QApplication::activeWindow());
  box.setWindowTitle(question.title.isEmpty() ? ToQt(CAppCommon::Instance().product_name)
                                              : question.title);
  box.setWindowFlag(Qt::WindowStaysOnTopHint, question.on_top);
  box.setTextFormat(Qt::PlainText);
  // Tabs line up only in text that cannot be selected, whose stops go by the font.
  const bool has_columns = question.text.contains(u'\t');
  box.setTextInteractionFlags(has_columns ? Qt::NoTextInteraction : Qt::TextSelectableByMouse);
  box.setText(BoxText(question.text));
  const int side = box.style()->pixelMetric(QStyle::PM_LargeIconSize);
  if (question.icon == nullptr || *question.icon != 0) {
    const QIcon icon = question.icon ? Icon(question.icon, question.tone) : ToneIcon(question.tone);
    box.setIconPixmap(icon.pixmap({side, side}, box.devicePixelRatioF()));
  }

  std::vector<QPushButton*> buttons;
  for (const Answer answer : question.answers) {
    const AnswerButton& button = kAnswerButtons[static_cast<int>(answer)];
    buttons.push_back(box.addButton(QtText(button.text), button.role));
  }
  box.setDefaultButton(buttons.at(question.preferred));
  box.setEscapeButton(buttons.back());

  if (auto* grid = qobject_cast<QGridLayout*>(box.layout())) {
    grid->addItem(new QSpacerItem(WidthForTitle(&box), 0), grid->rowCount(), 0, 1,
                  grid->columnCount());
  }

  RunModal(box);
  for (size_t i = 0; i < buttons.size(); ++i) {
    if (buttons[i] == box.clickedButton()) return question.answers[i];
  }
  return question.answers.back();
}

void ShowLastWords() {
  KXSetMessageHook([](const char* words) {
    const bool has_windows = qApp != nullptr && QThread::currentThread() == qApp->thread();
    if (has_windows) Tell(nullptr, ToQt(words), Tone::kError);
  });
}

QString AskFile(QWidget* parent, const FileQuestion& question) {
  if (stand_in != nullptr) return stand_in->ChooseFile(question);

  const ArrowCursor arrow;
  switch (question.kind) {
    case FileQuestion::kOpen:
      return AskExistingFile(parent, question);
    case FileQuestion::kSave:
      return QFileDialog::getSaveFileName(
          parent, question.title, question.start, question.filter, nullptr,
          question.confirm_overwrite ? QFileDialog::Options() : QFileDialog::DontConfirmOverwrite);
    case FileQuestion::kFolder:
      break;
  }
  return QFileDialog::getExistingDirectory(parent, question.title, question.start);
}

QDialogButtonBox* DialogButtons(QDialog* dialog, bool with_cancel) {
  auto* buttons = new QDialogButtonBox(dialog);
  buttons->addButton(QtText(text::kOk), QDialogButtonBox::AcceptRole)->setDefault(true);
  if (with_cancel) buttons->addButton(QtText(text::kCancel), QDialogButtonBox::RejectRole);
  QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
  return buttons;
}

int RunModal(QDialog& dialog) {
  if (stand_in != nullptr) return stand_in->Operate(dialog);
  if (IsToldToEnd()) return QDialog::Rejected;
  // Blocking only its own window leaves the help window usable.
  if (dialog.parentWidget() != nullptr) dialog.setWindowModality(Qt::WindowModal);
  const ArrowCursor arrow;
  return dialog.exec();
}

}  // namespace gui
