// The top of the main window: the prompt, the search field and the button that Enter presses. The
// field is one of two: a box that remembers earlier texts while no search is under way, else a
// plain line whose every change is searched for.
#pragma once

#include <QWidget>
#include <functional>
#include <string>

#include "gui/framework/base/texts.h"

class CSearchEdit;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QStackedWidget;

namespace zelfind {

class SearchRow : public QWidget {
 public:
  explicit SearchRow(bool with_branding);

  std::string GetSearchText() const;
  // Neither counts as typing. A field that holds the text already keeps its caret.
  void SetSearchText(const std::string& text);
  void SelectText();
  void ClearSearchText() { SetSearchText({}); }
  // Moves the text to the top of the earlier ones.
  void RememberText();
  void SetMarked(bool marked);

  void ShowHistoryCombo(bool show);
  bool HistoryShown() const;
  // The one of the two fields that is on show.
  QWidget* Input() const;
  void SetPrompt(const std::string& prompt);
  void SetEnabled(bool prompt, bool input);
  void SetPlaceholder(const std::string& text);

  QPushButton* Button() const { return button_; }
  void SetButton(gui::TextId label, bool enabled);
  void EnableButton(bool enabled);

  // The user changed the text.
  std::function<void()> on_typed;

 private:
  void CreateFields();
  void CreateButton();
  QLineEdit* Line() const;

  QLabel* prompt_;
  QStackedWidget* fields_ = nullptr;
  QComboBox* history_ = nullptr;
  CSearchEdit* edit_ = nullptr;
  QPushButton* button_ = nullptr;
};

}  // namespace zelfind
