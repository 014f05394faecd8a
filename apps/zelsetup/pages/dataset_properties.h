// The page of a data mapping: which data it searches and, if there is a secondary set, how that
// set's results are shown. Those settings are kept in the mapping's default layout.
#pragma once

#include "apps/zelsetup/window/cfg_view.h"

class KXLayout;
class QButtonGroup;
class QFormLayout;
class QLineEdit;
struct HKHDataSet;

class CDataMap : public CCfgView {
 public:
  struct FactIds {
    int identifier, location, release;
  };
  static constexpr FactIds kBaseFacts = {185, 182, 181}, kSecondaryFacts = {186, 183, 184};
  static constexpr int kFactsGroup = 1437, kDisplayGroup = 1441, kSmart = 1438, kOn = 1439,
                       kOff = 1440, kAllPrompt = 1443, kSecondaryPrompt = 1461;

  explicit CDataMap(zelsetup::EditorHost& host);

  void Store() override;
  void Reload() override;

 private:
  QWidget* CreateDisplay();

  // Null unless the mapping has a secondary set.
  KXLayout* layout_ = nullptr;
  QButtonGroup* displays_ = nullptr;
  QLineEdit *all_prompt_ = nullptr, *secondary_prompt_ = nullptr;
};
