// "Choose a form of address": which of a data set's ways to write an address a new layout starts
// from.
#pragma once

#include <QDialog>

class KXDataMap;
class KXDataMapSettings;
class QTreeWidget;

class CDdfVariationDlg : public QDialog {
 public:
  static constexpr int kList = 1343;
  CDdfVariationDlg(const KXDataMapSettings& settings, QWidget* parent);

  // From 1; -1 while none is selected.
  int SelectedForm() const;

 private:
  QTreeWidget* list_;
};

namespace zelsetup {

// The number of the form, from 1. It is 0 when the person cancels or there is none. Nobody is asked
// when there is no choice.
int ChooseFormOfAddress(QWidget* parent, KXDataMap& mapping);

}  // namespace zelsetup
