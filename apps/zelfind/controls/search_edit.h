// The field in which the search is typed, and the strip that shows the address so far.
#pragma once

#include <QLineEdit>

class CSearchEdit : public QLineEdit {
 public:
  explicit CSearchEdit(QWidget* parent = nullptr);

  // Marked text is that which nothing matches.
  void SetMark();
  void ClearMark();

 protected:
  void keyPressEvent(QKeyEvent* key) override;
  void changeEvent(QEvent* event) override;

 private:
  void ChooseTextColour();

  bool marked_ = false;
};

class CPartialAddrCtrl : public QWidget {
 public:
  explicit CPartialAddrCtrl(QWidget* parent = nullptr);

  void SetText(const QString& text);
  QString Text() const { return text_; }
  QSize sizeHint() const override;

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QString text_;
};
