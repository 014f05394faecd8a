// The window that shows while a program starts: picture, name, version and what the start waits
// for. The program has no event loop yet, so the window paints itself whenever it is told
// something.
#pragma once

#include <QFrame>

class QLabel;

class CSplashDlg : public QFrame {
 public:
  CSplashDlg();

  // Returns once the window is on the screen, or has been waited for long enough.
  void Show();
  void SetStatus(const QString& text);

 private:
  void PaintNow();

  QLabel* status_;
};
