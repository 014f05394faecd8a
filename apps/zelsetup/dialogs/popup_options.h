// Advanced Pop-up Options: what the capture program does when a hot key brings it up. The same
// dialog serves the whole program and each layout.
#pragma once

#include <QDialog>
#include <array>

#include "apps/zelsetup/model/options.h"

class CCfgConfiguration;
class KXCInfoArea;
class KXCPasteEdit;
class KXLayout;
class QCheckBox;
class QComboBox;

class CAdvPopup : public QDialog {
 public:
  static constexpr int kCopy = 1473, kSearch = 1474, kAccept = 1476, kEngine = 1489, kOk = 1485,
                       kCancel = 1484;
  static constexpr std::array kLines = {1477, 1478, 1479, 1481, 1483, 1487};

  // The values are the configuration's or those of one of its layouts; OK stores into them.
  CAdvPopup(CCfgConfiguration& configuration, zelsetup::PopupOptions& stored, QWidget* parent);

  bool IsChanged() const { return Shown() != stored_; }

  void accept() override;
  void reject() override;

 private:
  QWidget* CreateSettings(KXCInfoArea& info);
  QWidget* CreateLines(KXCInfoArea& info);
  QWidget* CreateEngine(KXCInfoArea& info);
  QWidget* CreateButtons();
  void FillLines();
  void ApplyCopyRule();
  zelsetup::PopupOptions Shown() const;

  CCfgConfiguration& configuration_;
  zelsetup::PopupOptions& stored_;
  QCheckBox *copy_, *search_, *accept_;
  QWidget* lines_group_;
  std::array<KXCPasteEdit*, kLines.size()> lines_;
  QComboBox* engine_;
};

namespace zelsetup {

// No layout stands for the whole program.
void EditPopupOptions(QWidget* parent, CCfgConfiguration& configuration, KXLayout* layout);

}  // namespace zelsetup
