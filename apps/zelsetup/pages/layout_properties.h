// The Layout Properties page: a layout's name, comment and hot key, and a summary of the rest.
#pragma once

#include "apps/zelsetup/window/cfg_view.h"

class CListCtrlEx;
class KXCHotKey;
class QLabel;
class QLineEdit;

class CLytProp : public CCfgView {
 public:
  static constexpr int kNameId = 1121, kCommentId = 1119, kHotKeyId = 1111, kAdvancedId = 1486,
                       kSummaryId = 175;

  explicit CLytProp(zelsetup::EditorHost& host);

  void Store() override;
  void Reload() override;

 private:
  KXLayout& layout_;
  QLabel* name_;
  QLineEdit* comment_;
  KXCHotKey* hot_key_;
  CListCtrlEx* summary_;
};
