#include "gui/framework/qt/clipboard.h"

#include <QClipboard>
#include <QEventLoop>
#include <QGuiApplication>
#include <QMimeData>
#include <future>
#include <thread>

#include "gui/framework/paste/paste.h"
#include "gui/framework/qt/text.h"

namespace gui {
namespace {

int answered_questions = 0;

// Qt asks it whenever another program asks for the clipboard.
class CountingText : public QMimeData {
 public:
  explicit CountingText(const QString& text) { setText(text); }
  QStringList formats() const override {
    ++answered_questions;
    return QMimeData::formats();
  }
};

}  // namespace

void RunBlocking(const std::function<void()>& work) {
  QEventLoop loop;
  std::packaged_task<void()> task(work);
  std::future<void> done = task.get_future();
  const std::jthread worker([&] {
    task();
    QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection);
  });
  loop.exec(QEventLoop::ExcludeUserInputEvents);
  const bool ends_early = done.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
  if (ends_early) StopTyping();
  done.get();
}

void InstallPasteServices() {
  SetPasteServices({
      .read_clipboard = [] { return FromQt(QGuiApplication::clipboard()->text()); },
      .write_clipboard =
          [](const std::string& text) {
            QGuiApplication::clipboard()->setMimeData(new CountingText(ToQt(text)));
            return true;
          },
      .answered_questions =
          [] {
            QGuiApplication::sync();
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
            return answered_questions;
          },
      .run_blocking = RunBlocking,
  });
}

}  // namespace gui
