// The end of the status bar, which names those of Caps Lock, Num Lock and Scroll Lock that are on.
#pragma once

#include <QLabel>

namespace zelsetup {

class LockIndicators : public QLabel {
 public:
  static constexpr int kId = 59137;

  LockIndicators();

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  void ShowLocks();
};

}  // namespace zelsetup
