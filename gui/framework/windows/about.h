// The about box: the product with its version and web site, and folded away the program's details.
#pragma once

#include <QDialog>

class CListCtrlEx;
class QPushButton;

class CAboutDlg : public QDialog {
 public:
  static constexpr int kListId = 21017, kLinkId = 21028;

  CAboutDlg(bool with_details, QWidget* parent);

 private:
  QLayout* CreateProduct();
  void ShowDetails();

  CListCtrlEx* list_ = nullptr;
  QPushButton* details_ = nullptr;
};

namespace gui {

// The picture of the about box, the splash and the branding: the program's icon, or a neutral one
// under another house's name.
QIcon ProductPicture();

}  // namespace gui
