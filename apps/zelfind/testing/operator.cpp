#include "apps/zelfind/testing/operator.h"

#include <QtTest/qtestkeyboard.h>

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QThread>

#include "apps/zelfind/application.h"
#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/pick_list.h"
#include "apps/zelfind/controls/result_window.h"
#include "apps/zelfind/controls/status_bar.h"
#include "apps/zelfind/window/type_ahead.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/qt/controls.h"
#include "kernel/testing/eventually.h"
#include "kernel/text/characters.h"

TestInstallation::TestInstallation(const std::string& settings) {
  std::filesystem::copy(ZEL_SAMPLE_DATA "/kxwserve.ini", folder.Path());
  // Of two lines with one key, the first counts.
  folder.Write("vurived.ini", "[KXDefault]\n" + settings +
                                  "UIDatabase=GBR\nTDSearchDelay=150\nHomeDir=" + folder.Path() +
                                  "\nProgDir=" ZEL_BIN "\n");
  setenv("KXWSERVE", folder.Path().c_str(), 1);
}

std::vector<std::string> TestInstallation::Command() const {
  return {ZEL_BIN "/zelfind", "-INI:" + folder.Path("vurived.ini")};
}

KXStatus Operator::Session(const TestInstallation& installation,
                           const std::function<void(Operator&)>& work,
                           const std::vector<std::string>& options) {
  std::vector<std::string> arguments = installation.Command();
  arguments.insert(arguments.end(), options.begin(), options.end());
  std::vector<char*> argv;
  for (std::string& argument : arguments) argv.push_back(argument.data());

  return CZimV4App().Run(static_cast<int>(argv.size()), argv.data(), [&](CZimDlg& opened) {
    Operator person{opened};
    if (opened.IsUp()) {
      ASSERT_TRUE(Await([&] { return opened.isActiveWindow(); }));
    }
    person.AwaitRest();
    work(person);
  });
}

bool Operator::Await(const std::function<bool()>& condition) {
  return Eventually([&] {
    QCoreApplication::processEvents();
    return condition();
  });
}

void Operator::AwaitRest() {
  EXPECT_TRUE(Await([this] { return window.WaitForEngine() && !window.IsBusy(); }));
}

void Operator::Press(const char* keys) {
  const QKeyCombination key = QKeySequence(keys)[0];
  QTest::keyClick(window.focusWidget() != nullptr ? window.focusWidget() : &window, key.key(),
                  key.keyboardModifiers());
  AwaitRest();
}

void Operator::Type(const char* text) {
  ASSERT_TRUE(IsReadyForTyping() || !Address().empty()) << text;
  if (!Address().empty()) QThread::msleep(zelfind::kTimeToLook);
  QTest::keyClicks(window.focusWidget(), text);
}

void Operator::Search(const char* text) {
  Type(text);
  EXPECT_TRUE(Await([this] { return !window.AwaitsPause(); }));
  AwaitRest();
}

void Operator::Command(const char* menu_text) {
  for (QAction* action : window.actions()) {
    if (!action->text().startsWith(menu_text)) continue;
    action->trigger();
    return AwaitRest();
  }
  ADD_FAILURE() << "No command " << menu_text;
}

std::string Operator::Title() const { return window.windowTitle().toStdString(); }

std::string Operator::SearchText() const {
  const auto* edit = gui::FindControl<QLineEdit>(&window, control::kSearchEdit);
  const auto* history = gui::FindControl<QComboBox>(&window, control::kHistory);
  return (edit->isVisibleTo(&window) ? edit->text() : history->currentText()).toStdString();
}

std::string Operator::Status() const {
  return gui::FindControl<KXCStatusBarCtrl>(&window, control::kStatusBar)
      ->PaneText(KXCStatusBarCtrl::kMessage)
      .toStdString();
}

std::string Operator::Button() const {
  return gui::FindControl<QAbstractButton>(&window, control::kModeButton)->text().toStdString();
}

std::string Operator::Selected() const {
  const CSearchResult* entry =
      gui::FindControl<CPickList>(&window, control::kPickList)->GetSelectedResult();
  return entry != nullptr ? kernel::ToUtf8(entry->text.substr(0, entry->text.find('\t'))) : "";
}

std::string Operator::Address() const {
  auto* result = gui::FindControl<CResultWnd>(&window, control::kResultWindow);
  if (!result->isVisibleTo(&window)) return {};
  std::string address;
  for (const std::string& line : result->GetLineTexts()) address += line + "|";
  return kernel::ToUtf8(address.substr(0, address.find_last_not_of('|') + 1));
}

bool Operator::IsReadyForTyping() const {
  const int focus = gui::ControlId(QApplication::focusWidget());
  return window.isActiveWindow() && (focus == control::kSearchEdit || focus == control::kHistory);
}
