#include "gui/framework/qt/clipboard.h"

#include <gtest/gtest.h>

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

#include "gui/framework/paste/paste.h"
#include "gui/framework/qt/testing/test_application.h"

namespace gui {
namespace {

TEST(Clipboard, PutsBackFormattedTextsPicturesAndTheMarkOfAPassword) {
  const TestApplication application;
  InstallPasteServices();
  QClipboard& clipboard = *QGuiApplication::clipboard();
  for (const QStringList& formats : {QStringList{"text/plain", "text/html"},
                                     {"image/png"},
                                     {"text/plain", "x-kde-passwordManagerHint"}}) {
    auto* copied = new QMimeData;
    for (const QString& format : formats) copied->setData(format, "content");
    clipboard.setMimeData(copied);

    const std::function<void()> put_back = KeepClipboard();
    WriteClipboard("12 High Street");
    put_back();
    EXPECT_EQ(clipboard.mimeData()->formats(), formats);
    for (const QString& format : formats) EXPECT_EQ(clipboard.mimeData()->data(format), "content");
  }
}

}  // namespace
}  // namespace gui
