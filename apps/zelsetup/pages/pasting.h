// The page Pasting: the key sequences around the address of the current layout and around each of
// its lines.
#pragma once

#include <vector>

#include "apps/zelsetup/window/cfg_view.h"

class KXCPasteEdit;
class KXLayout;
class QGridLayout;
struct KXKeySequence;

class CPasting : public CCfgView {
 public:
  static constexpr int kHeader = 1123, kFooter = 1126, kLineList = 1081;
  // The boxes of a row: 0 is the default, then come the address lines and the Addenza lines.
  static constexpr int BeforeLine(int row) { return 20000 + 2 * row; }
  static constexpr int AfterLine(int row) { return BeforeLine(row) + 1; }

  explicit CPasting(zelsetup::EditorHost& host);

  void Store() override;
  void Reload() override;

 protected:
  bool focusNextPrevChild(bool next) override;

 private:
  struct KXCPasteLine {
    KXCPasteEdit *before, *after;
  };
  struct Sequences {
    KXKeySequence &before, &after;
  };
  // In the order of the rows.
  std::vector<Sequences> SequencesOfRows() const;

  KXCPasteEdit* AddAddressBox(gui::TextId label, int id, gui::TextId help);
  QWidget* CreateLineList();
  void AddRow(QGridLayout& grid, const QString& label);
  void ShowDefaults();

  KXLayout& layout_;
  KXCPasteEdit *header_, *footer_;
  QWidget* list_;
  std::vector<KXCPasteLine> rows_;
};
