// Everything that stops and waits for the person at the screen goes through here: message boxes,
// file dialogs and modal dialogs. Tests put a script in that person's place
// (testing/scripted_answers.h).
#pragma once

#include <QString>
#include <vector>

#include "gui/framework/qt/colours.h"

class QDialog;
class QDialogButtonBox;
class QWidget;

namespace gui {

enum class Answer { kOk, kCancel, kYes, kNo, kRetry };

struct Question {
  QString text;  // plain
  Tone tone = Tone::kWarning;
  // Esc gives the last of them.
  std::vector<Answer> answers = {Answer::kOk};
  size_t preferred = 0;        // which of them Enter gives
  QString title = {};          // empty: the product's name
  bool on_top = false;         // of other programs' windows too
  const char* icon = nullptr;  // in place of the tone's own sign; "" for none
};
// No parent stands for the program's active window.
Answer Ask(QWidget* parent, const Question& question);
inline void Tell(QWidget* parent, const QString& text, Tone tone = Tone::kWarning) {
  Ask(parent, {text, tone});
}

// For KXSetFatalExitHook: a box with the error that ends the program.
void ShowLastWords();

struct FileQuestion {
  enum Kind { kOpen, kSave, kFolder } kind = kOpen;
  QString title = {}, start = {};
  QString filter = {};  // "Settings (*.ini);;All files (*)"
  bool confirm_overwrite = true;
  QString button = {};     // for kOpen: the text of the button that accepts, if not the usual one
  QString extension = {};  // for kOpen: "ini" finds "old.ini" when "old" is typed
};
// Empty when the person cancelled.
QString AskFile(QWidget* parent, const FileQuestion& question);

// OK, as the default button, and if asked for Cancel; they end the dialog.
QDialogButtonBox* DialogButtons(QDialog* dialog, bool with_cancel);

// QDialog::Accepted or Rejected, or whatever the dialog was ended with.
int RunModal(QDialog& dialog);

// Whoever answers in the person's place.
class Respondent {
 public:
  virtual ~Respondent() = default;
  virtual Answer Reply(const Question& question) = 0;
  virtual QString ChooseFile(const FileQuestion& question) = 0;
  virtual int Operate(QDialog& dialog) = 0;
};
// None gives the questions back to the person.
void SetRespondent(Respondent* respondent);

}  // namespace gui
