// Two dialogs that only list what is installed.
#pragma once

#include <QDialog>

#include "engine/transport/housekeeping/data_sets.h"

// The sets that come with a base set.
class CAdditionalDataSets : public QDialog {
 public:
  static constexpr int kList = 1329;
  CAdditionalDataSets(const HKHDataSet& base, QWidget* parent);
};

// The Addenza sets of a data mapping. No page offers it at present.
class CAddenzaDlg : public QDialog {
 public:
  static constexpr int kList = 1292, kIntroduction = 1008;
  CAddenzaDlg(const HKDataMap_t& map, QWidget* parent);
};
