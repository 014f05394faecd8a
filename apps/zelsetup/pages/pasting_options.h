// The page Pasting Options: where the address of the current layout goes, what is typed before and
// after, and how fast.
#pragma once

#include "apps/zelsetup/window/cfg_view.h"

class KXCPasteEdit;
class KXLayout;
class QButtonGroup;
class QCheckBox;
class QGroupBox;
class QLineEdit;
class QPushButton;
class QSlider;

class CAdvPasting : public CCfgView {
 public:
  static constexpr int kNone = 1128, kKeypress = 1130, kClipboard = 1132, kFile = 1015,
                       kFileName = 1142, kBrowse = 1006, kOverwrite = 1330, kPrePaste = 1031,
                       kPostPaste = 1033, kDelayGroup = 1179, kDelay = 1099;

  explicit CAdvPasting(zelsetup::EditorHost& host);

  void Store() override;
  void Reload() override;

 private:
  QWidget* CreateModes();
  QWidget* CreateSequences();
  QWidget* CreateDelay();
  void EnableFileControls();
  void ShowSpeed(int32_t speed);
  void Browse();

  KXLayout& layout_;
  QButtonGroup* modes_;  // numbered as zelsetup::PasteMode
  QLineEdit* file_name_;
  QPushButton* browse_;
  QCheckBox* overwrite_;
  KXCPasteEdit *pre_paste_, *post_paste_;
  QGroupBox* delay_group_;
  QSlider* delay_;
  // The slider does not reach every speed that a layout may have, so it counts only once it moves.
  int32_t speed_ = 0;
};
