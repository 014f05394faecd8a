// The Layout Manager page: every layout of every data mapping, with its hot key.
#pragma once

#include "apps/zelsetup/window/cfg_view.h"

class CLayoutSumView : public CCfgView {
 public:
  static constexpr int kListId = 1217;

  explicit CLayoutSumView(zelsetup::EditorHost& host);
};
