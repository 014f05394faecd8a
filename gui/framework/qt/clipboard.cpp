#include "gui/framework/qt/clipboard.h"

#include <QAbstractNativeEventFilter>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QMimeData>
#include <QWindow>
#include <future>
#include <optional>
#include <thread>

#include "gui/framework/paste/paste.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/text.h"
#include "platform/desktop/desktop.h"

namespace gui {
namespace {

constexpr int kLongestCatchUp = 1000;  // milliseconds

// A message to this program, which comes behind all that the display has sent before.
class Mark : public QAbstractNativeEventFilter {
 public:
  Mark() {
    window_.create();
    QGuiApplication::sync();
    qApp->installNativeEventFilter(this);
    has_come_ = !TheDesktop().Post(window_.winId(), kMessage);
  }
  ~Mark() override { qApp->removeNativeEventFilter(this); }

  bool HasCome() const { return has_come_; }

  bool nativeEventFilter(const QByteArray& /*type*/, void* event, qintptr*) override {
    const bool is_mark = TheDesktop().ReadPopupMessage(event) == kMessage;
    has_come_ |= is_mark;
    return is_mark;
  }

 private:
  static constexpr desktop::PopupMessage kMessage = {desktop::PopupCommand{}};

  QWindow window_;
  bool has_come_;
};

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

std::function<void()> KeepContent() {
  std::vector<std::pair<QString, QByteArray>> kept;
  const QMimeData* now = QGuiApplication::clipboard()->mimeData();
  // Office programs offer pictures of their texts too, which take them long to draw.
  const QLatin1StringView wanted(now->hasText() ? "text/" : "image/png");
  // Marks a password, which clipboard managers then do not remember.
  constexpr QLatin1StringView kSecret("x-kde-passwordManagerHint");
  for (const QString& format : now->formats()) {
    if (format.startsWith(wanted) || format == kSecret)
      kept.emplace_back(format, now->data(format));
  }
  return [kept] {
    if (kept.empty()) return;
    auto* content = new QMimeData;
    for (const auto& [format, bytes] : kept) content->setData(format, bytes);
    QGuiApplication::clipboard()->setMimeData(content);
  };
}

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

void CatchUpWithDisplay(QEventLoop::ProcessEventsFlags which) {
  std::optional<Mark> mark;
  if (RunsOnX()) mark.emplace();
  const QDeadlineTimer give_up(kLongestCatchUp);
  do {
    QCoreApplication::processEvents(which);
  } while (mark && !mark->HasCome() && !give_up.hasExpired());
}

void InstallPasteServices() {
  SetPasteServices({
      .read_clipboard = [] { return FromQt(QGuiApplication::clipboard()->text()); },
      .write_clipboard =
          [](const std::string& text) {
            QGuiApplication::clipboard()->setMimeData(new CountingText(ToQt(text)));
            return true;
          },
      .keep_clipboard = KeepContent,
      .answered_questions =
          [] {
            CatchUpWithDisplay(QEventLoop::ExcludeUserInputEvents);
            return answered_questions;
          },
      .run_blocking = RunBlocking,
  });
}

}  // namespace gui
