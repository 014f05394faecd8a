#include "gui/framework/qt/ask.h"

#include <QApplication>
#include <QFileDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QStyle>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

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
                                           {text::kNo, QMessageBox::NoRole}};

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
  box.setTextInteractionFlags(Qt::TextSelectableByMouse);
  box.setText(QString(question.text).remove(u'\r'));
  const int side = box.style()->pixelMetric(QStyle::PM_LargeIconSize);
  box.setIconPixmap(ToneIcon(question.tone).pixmap({side, side}, box.devicePixelRatioF()));

  std::vector<QPushButton*> buttons;
  for (const Answer answer : question.answers) {
    const AnswerButton& button = kAnswerButtons[static_cast<int>(answer)];
    buttons.push_back(box.addButton(QtText(button.text), button.role));
  }
  box.setDefaultButton(buttons.at(question.preferred));
  box.setEscapeButton(buttons.back());

  RunModal(box);
  for (size_t i = 0; i < buttons.size(); ++i) {
    if (buttons[i] == box.clickedButton()) return question.answers[i];
  }
  return question.answers.back();
}

QString AskFile(QWidget* parent, const FileQuestion& question) {
  if (stand_in != nullptr) return stand_in->ChooseFile(question);

  const ArrowCursor arrow;
  switch (question.kind) {
    case FileQuestion::kOpen:
      return QFileDialog::getOpenFileName(parent, question.title, question.start, question.filter);
    case FileQuestion::kSave:
      return QFileDialog::getSaveFileName(parent, question.title, question.start, question.filter);
    case FileQuestion::kFolder:
      break;
  }
  return QFileDialog::getExistingDirectory(parent, question.title, question.start);
}

int RunModal(QDialog& dialog) {
  if (stand_in != nullptr) return stand_in->Operate(dialog);
  // Blocking only its own window leaves the help window usable.
  if (dialog.parentWidget() != nullptr) dialog.setWindowModality(Qt::WindowModal);
  const ArrowCursor arrow;
  return dialog.exec();
}

}  // namespace gui
