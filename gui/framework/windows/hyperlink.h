// A link to a web page that can be clicked, reached with Tab and pressed with the space bar.
#pragma once

#include <QAbstractButton>
#include <string>

class CHyperlink : public QAbstractButton {
 public:
  // Results of GotoURL.
  static constexpr int kOpened = 33, kRefused = 5, kNoBrowser = 31;

  explicit CHyperlink(QWidget* parent = nullptr);

  // The tip shows the address without its query. Without a text of its own the link shows a short
  // form of the address.
  void SetURL(const std::string& url);
  void SetLinkText(const std::string& text);
  bool GetVisited() const { return visited_; }

  // Links come from settings, so nothing but http and https is opened: any other scheme could start
  // a program.
  static int GotoURL(const std::string& url);
  // The same, and tells the person when it fails.
  static bool Open(QWidget* parent, const std::string& url);

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  std::string url_;
  bool has_own_text_ = false;
  bool visited_ = false;
};
