// A field in which a hot key is chosen by pressing it. The keys of the main window's commands never
// come here: Ctrl+S saves, and F6 leads on.
#pragma once

#include <QLineEdit>
#include <functional>
#include <string>

#include "apps/zelsetup/model/key_sequence.h"

class KXCHotKey : public QLineEdit {
 public:
  KXCHotKey();

  zelsetup::HotKey GetHotKey() const { return hot_key_; }
  void SetHotKey(zelsetup::HotKey hot_key);

  // Asked about each key that is pressed. When it refuses, its message is shown and the old key
  // stays.
  std::function<bool(zelsetup::HotKey pressed, std::string& message)> accepts;

 protected:
  bool event(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void Offer(zelsetup::HotKey pressed);

  zelsetup::HotKey hot_key_;
};
