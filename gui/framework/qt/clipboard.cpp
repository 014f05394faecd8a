#include "gui/framework/qt/clipboard.h"

#include <QClipboard>
#include <QEventLoop>
#include <QGuiApplication>
#include <future>
#include <thread>

#include "gui/framework/paste/paste.h"
#include "gui/framework/qt/text.h"

namespace gui {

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
            QGuiApplication::clipboard()->setText(ToQt(text));
            return true;
          },
      .run_blocking = RunBlocking,
  });
}

}  // namespace gui
