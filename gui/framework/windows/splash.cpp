#include "gui/framework/windows/splash.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QVBoxLayout>
#include <QWindow>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/about.h"
#include "gui/framework/windows/labels.h"

CSplashDlg::CSplashDlg()
    : QFrame(nullptr, Qt::SplashScreen | Qt::WindowDoesNotAcceptFocus),
      status_(gui::QuietLabel(gui::QtText(text::kInitialising))) {
  const CAppCommon& common = CAppCommon::Instance();
  setAttribute(Qt::WA_ShowWithoutActivating);
  setFrameShape(QFrame::StyledPanel);
  QLabel* name = gui::PlainLabel(gui::ToQt(common.product_name));
  name->setFont(gui::Scaled(font(), 1.6, true));

  auto* layout = new QVBoxLayout(this);
  const int margin = gui::Lines(this, 1.5);
  layout->setContentsMargins(margin, margin, margin, margin);
  layout->addWidget(gui::Picture(gui::ProductPicture(), 5), 0, Qt::AlignHCenter);
  for (QLabel* line :
       {name, gui::QuietLabel(gui::QtText(text::kVersion, common.version)), status_}) {
    line->setAlignment(Qt::AlignCenter);
    layout->addWidget(line);
  }
  resize(sizeHint().expandedTo({gui::Characters(this, 50), 0}));
}

void CSplashDlg::Show() {
  constexpr int kLongestWait = 60;  // milliseconds
  gui::CentreOnScreen(*this);
  show();
  for (QDeadlineTimer deadline(kLongestWait); !deadline.hasExpired(); QThread::msleep(1)) {
    PaintNow();
    if (windowHandle()->isExposed()) break;
  }
}

void CSplashDlg::SetStatus(const QString& text) {
  status_->setText(text);
  PaintNow();
}

void CSplashDlg::PaintNow() { QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents); }
