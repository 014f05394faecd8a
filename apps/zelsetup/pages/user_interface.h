// The page User Interface Options: the capture program's hot key, the server's language, how the
// program's window looks at first and what its users may change.
#pragma once

#include "apps/zelsetup/window/cfg_view.h"

class KXCHotKey;
class QCheckBox;
class QComboBox;
class QLayout;

class CSysOpts : public CCfgView {
 public:
  static constexpr int kHotKey = 117, kAdvanced = 1486, kLanguage = 1333, kAllowTypedown = 1023,
                       kAllowSingleLine = 1024, kAllowKeyfinder = 1025, kAllowVerification = 1472,
                       kLegacyModes = 1341;

  explicit CSysOpts(zelsetup::EditorHost& host);

  void Store() override;
  void Reload() override;

 private:
  QLayout* CreateFields();
  void CreateBoxes();
  QCheckBox& Box(int id) const;
  void KeepOneSearchAllowed(int unchecked);

  KXCHotKey* hot_key_;
  QComboBox* language_;
};
