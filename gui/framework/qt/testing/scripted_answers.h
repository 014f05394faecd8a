// Takes the place of the person at the screen for one test: records what is asked and answers from
// a script. A question for which the script has no answer fails the test. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include <QDialog>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "gui/framework/base/error_log.h"
#include "gui/framework/qt/ask.h"

class ScriptedAnswers : public gui::Respondent {
 public:
  ScriptedAnswers() {
    gui::SetRespondent(this);
    TakeErrors();
  }
  ~ScriptedAnswers() override {
    gui::SetRespondent(nullptr);
    gui::SetErrorPresenter({});
    EXPECT_TRUE(answers.empty() && files.empty() && dialogs.empty()) << "Not everything was asked";
  }

  // Again, after a program has installed its error dialog.
  void TakeErrors() {
    gui::SetErrorPresenter([this](const gui::ErrorReport& report) {
      errors.push_back(report.text);
      return gui::kDialogCancelled;
    });
  }

  // The script, taken from the front. A dialog is shown, worked by its function and must be ended
  // by it.
  std::deque<std::function<gui::Answer()>> answers;
  std::deque<QString> files;
  std::deque<std::function<void(QDialog&)>> dialogs;
  void Will(gui::Answer answer) {
    answers.push_back([answer] { return answer; });
  }

  // The texts of the message boxes in UTF-8, and those of the error dialogs.
  std::vector<std::string> asked, errors;

  gui::Answer Reply(const gui::Question& question) override {
    asked.push_back(question.text.toStdString());
    if (question.answers.size() == 1) return question.answers.front();
    return HasNext(answers) ? Next(answers)() : question.answers.back();
  }

  QString ChooseFile(const gui::FileQuestion& question) override {
    asked.push_back(question.title.toStdString());
    return HasNext(files) ? Next(files) : QString();
  }

  int Operate(QDialog& dialog) override {
    asked.push_back(dialog.windowTitle().toStdString());
    if (!HasNext(dialogs)) return QDialog::Rejected;
    dialog.setModal(true);
    dialog.show();
    Next(dialogs)(dialog);
    EXPECT_FALSE(dialog.isVisible()) << "The dialog was left open: " << asked.back();
    return dialog.result();
  }

 private:
  bool HasNext(const auto& script) const {
    if (script.empty()) ADD_FAILURE() << "No answer to: " << asked.back();
    return !script.empty();
  }
  template <typename Step>
  static Step Next(std::deque<Step>& script) {
    Step step = std::move(script.front());
    script.pop_front();
    return step;
  }
};
