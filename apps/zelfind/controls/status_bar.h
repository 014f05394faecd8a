// The status bar: a message, the engine and the number of matches; during a long search a Stop
// button and a moving bar in the message's place.
#pragma once

#include <QStatusBar>
#include <functional>

class QLabel;
class QPushButton;

class KXCStatusBarCtrl : public QStatusBar {
 public:
  enum Pane { kMessage, kEngine, kMatches };
  // As the severity of CUnivState::status_flags.
  enum Style { kPlain = 0, kInformation = 1, kWarning = 2 };

  explicit KXCStatusBarCtrl(QWidget* parent = nullptr);

  // A message that comes while busy is shown afterwards.
  void SetPaneText(Pane pane, const QString& text, Style style = kPlain);
  QString PaneText(Pane pane) const;
  // Leaves the focus where it is, so that typing goes on.
  void BeginBusy();
  void EndBusy();
  // None unless busy.
  QWidget* StopButton() const;

  std::function<void()> on_stop;

 private:
  class Banner;

  Banner* message_;
  QWidget* activity_;
  QPushButton* stop_;
  QLabel *engine_, *matches_;
};
