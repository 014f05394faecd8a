// A program's help: Markdown pages, compiled in as the resources of one folder, and shown in one
// window that stays beside the program's own.
#pragma once

#include <QString>
#include <memory>
#include <span>

class QTextBrowser;
class QWidget;

namespace gui {

struct HelpTopic {
  int context;       // usually the number of a control
  const char* page;  // "searching.md"
};

class Help {
 public:
  // The folder is a resource path such as ":/zelfind/help"; it holds index.md.
  Help(QString folder, std::span<const HelpTopic> topics);
  ~Help();

  // A context without a page of its own opens the contents.
  void Show(int context);
  void ShowContents();
  void Close();

  // The page on show; empty while the window is closed.
  QString CurrentPage() const;

 private:
  void Open(const QString& page);
  void CreateWindow();

  const QString folder_;
  const std::span<const HelpTopic> topics_;
  std::unique_ptr<QWidget> window_;
  QTextBrowser* browser_ = nullptr;
};

}  // namespace gui
