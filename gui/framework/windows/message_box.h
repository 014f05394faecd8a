// The error dialog: the sentence, a link to support, and folded away the history of errors and the
// program's details. Ctrl+C copies all that it shows.
#pragma once

#include <QDialog>

#include "gui/framework/base/error_log.h"

class QPushButton;
class QTreeWidget;

class CMessageBox : public QDialog {
 public:
  static constexpr int kTextId = 21027, kLinkId = 21001, kDetailsId = 21010, kTreeId = 21008;

  explicit CMessageBox(gui::ErrorReport report, QWidget* parent = nullptr);

  // What CErrorLog is given to show its reports with.
  static int Present(const gui::ErrorReport& report);

 protected:
  void showEvent(QShowEvent* event) override;

 private:
  QLayout* CreateMessage();
  QWidget* CreateButtons();
  void ShowDetails();
  void CopyAll() const;
  void AddBranch(const QString& title, const std::vector<std::string>& lines, bool open);

  gui::ErrorReport report_;
  QPushButton* details_ = nullptr;
  QPushButton* close_ = nullptr;
  QTreeWidget* tree_ = nullptr;
};
