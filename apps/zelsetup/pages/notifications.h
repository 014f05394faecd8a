// The page Notification Options: the server's mail settings, and what it does when the two data
// sets of a mapping disagree about an address.
#pragma once

#include "apps/zelsetup/window/cfg_view.h"

class QCheckBox;
class QFormLayout;
class QLineEdit;
class QPushButton;

class CNotifications : public CCfgView {
 public:
  static constexpr int kMailServer = 1446, kSender = 1447, kAutoLog = 1452, kLogFile = 1453,
                       kAutoEmail = 1454, kRecipient = 1455, kSendTest = 1460;

  explicit CNotifications(zelsetup::EditorHost& host);

  void Store() override;

 private:
  QFormLayout& AddGroup(gui::TextId title);
  QLineEdit* AddEdit(QFormLayout& form, gui::TextId label, int id, gui::TextId help);
  QCheckBox* AddBox(QFormLayout& form, gui::TextId caption, int id, gui::TextId help);
  void Load();
  void UpdateTestButton();
  void OnSendDiscrepancyTest();

  QLineEdit *mail_server_, *sender_, *log_file_, *recipient_;
  QCheckBox *auto_log_, *auto_email_;
  QPushButton* send_test_;
};
