/*
 * Plays the person at the editor for tests. SetupInstallation writes the ini file into a copy of
 * the sample data, and Session runs a CSplitApp on it, with the test's work in place of the event
 * loop. The acts therefore have to process events themselves: Open, Click, Command and Choose end
 * with Settle, and Press does so after each key. Press and Type send keys to the control with the
 * focus, so something must have set it before.
 */
#include "apps/zelsetup/testing/administrator.h"

#include <QtTest/qtestkeyboard.h>
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QMenu>
#include <QPushButton>

#include "apps/zelsetup/controls/preview.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/split_app.h"
#include "apps/zelsetup/window/cfg_tree.h"
#include "apps/zelsetup/window/cfg_view.h"
#include "apps/zelsetup/window/main_frame.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "kernel/testing/eventually.h"

namespace {

// A null parent gives null, so a chain of lookups can run on after a miss. Of equal labels the
// first wins.
QTreeWidgetItem* ChildNamed(const QTreeWidgetItem* parent, const QString& label) {
  for (int i = 0; parent != nullptr && i < parent->childCount(); ++i) {
    if (parent->child(i)->text(0) == label) return parent->child(i);
  }
  return nullptr;
}

}  // namespace

SetupInstallation::SetupInstallation(const std::string& settings, Data data) : SampleCopy(data) {
  // `settings` is joined directly to the next key, so unless it is empty it has to end with a line
  // break.
  folder.Write("vurived.ini", "[KXDefault]\n" + settings + "UIDatabase=GBR\nHomeDir=" +
                                  folder.Path() + "\nProgDir=" ZEL_BIN "\n");
}

std::vector<std::string> SetupInstallation::Command(const std::string& program) const {
  return {ZEL_BIN "/" + program, "-INI:" + folder.Path("vurived.ini")};
}

// Changes the first occurrence only. If the old text is absent, the test fails and the file stays
// as it was.
void SetupInstallation::Replace(const std::string& old_text, const std::string& new_text) const {
  std::string whole = Text();
  const size_t place = whole.find(old_text);
  ASSERT_NE(place, whole.npos) << old_text;
  SetText(whole.replace(place, old_text.size(), new_text));
}

KXStatus Administrator::Session(const SetupInstallation& installation, ScriptedAnswers& answers,
                                const std::function<void(Administrator&)>& work) {
  std::vector<std::string> arguments = installation.Command();
  std::vector<char*> argv;
  // The pointers lead into the strings of `arguments`, which must stay unchanged until Run
  // returns.
  for (std::string& argument : arguments) argv.push_back(argument.data());

  CSplitApp editor;
  answers.TakeErrors();
  return editor.Run(static_cast<int>(argv.size()), argv.data(), [&](CMainFrame& opened) {
    // The person refers to a frame that lives only during Run, so `work` must not keep it.
    Administrator person{opened};
    person.Settle();
    work(person);
  });
}

bool Administrator::Await(const std::function<bool()>& condition) {
  return Eventually([&] {
    // Without this the condition could not come true through events, as no loop is running to
    // deliver them.
    QCoreApplication::processEvents();
    return condition();
  });
}

void Administrator::Settle() {
  QCoreApplication::processEvents();
  // processEvents does not carry out deleteLater calls made outside an event loop. Sending them
  // here removes discarded controls before the next lookup.
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  // The main window cannot become active while it is hidden or under a modal dialog, so waiting
  // for it would fail.
  if (!window.isVisible() || QApplication::activeModalWidget() != nullptr) return;
  window.activateWindow();
  EXPECT_TRUE(Await([this] { return QApplication::activeWindow() == &window; }));
}

void Administrator::Open(const std::string& path) {
  const QStringList labels = QString::fromStdString(path).split(u'/');
  QTreeWidgetItem* item = window.Tree().invisibleRootItem();
  // A path may leave out the first top item. If no top item bears the first label, the search
  // starts among that item's children.
  if (ChildNamed(item, labels.front()) == nullptr) item = item->child(0);
  for (const QString& label : labels) item = ChildNamed(item, label);
  // A miss at any label arrives here as null, before the focus or selection has changed.
  if (item == nullptr) throw std::out_of_range("The tree has no " + path);

  window.Tree().setFocus();
  window.Tree().setCurrentItem(item);
  Settle();
}

std::string Administrator::Selected() const {
  QStringList labels;
  for (const QTreeWidgetItem* item = window.Tree().currentItem(); item; item = item->parent()) {
    // The top item's label is left out unless it is itself selected: B under A under Root gives
    // "A/B", Root alone gives "Root". Without a selection the result is empty.
    if (item->parent() != nullptr || labels.isEmpty()) labels.prepend(item->text(0));
  }
  return labels.join(u'/').toStdString();
}

CCfgView& Administrator::Page() const { return *window.Page(); }

CCfgConfiguration& Administrator::Configuration() const { return window.Configuration(); }

QWidget& Administrator::Find(int id) const {
  QWidget* control = gui::FindControl(window.Page(), id);
  if (control == nullptr) throw std::out_of_range("The page has no " + std::to_string(id));
  return *control;
}

void Administrator::Click(int id) {
  auto& button = Control<QAbstractButton>(id);
  // click() does nothing on a disabled button, so the test would otherwise go on unaware. It does
  // not move the focus either, hence setFocus.
  EXPECT_TRUE(button.isEnabled() && button.isVisible()) << id;
  button.setFocus();
  button.click();
  Settle();
}

void Administrator::Command(int id) {
  EXPECT_TRUE(window.Action(id)->isEnabled()) << id;
  window.RunCommand(id);
  Settle();
}

// Key names are separated by exactly one space: "F6 Ctrl+End" is two strokes, the second being End
// with Ctrl held.
void Administrator::Press(const char* keys) {
  for (const QString& name : QString(keys).split(u' ')) {
    // Looked up for each key, since the one before may have moved the focus.
    ASSERT_NE(QApplication::focusWidget(), nullptr) << keys;
    const QKeyCombination key = QKeySequence(name)[0];
    QTest::keyClick(QApplication::focusWidget(), key.key(), key.keyboardModifiers());
    QCoreApplication::processEvents();
  }
}

// Even an empty text needs a control with the focus.
void Administrator::Type(const char* text) {
  ASSERT_NE(QApplication::focusWidget(), nullptr) << text;
  QTest::keyClicks(QApplication::focusWidget(), text);
}

std::string Administrator::InfoText() const {
  return Control<KXCInfoArea>(KXCInfoArea::kId).Text().toStdString();
}

std::string Administrator::Preview() const {
  const auto& card = Control<QTreeWidget>(CFmtPrevw::kCardId);
  QStringList lines;
  // Only the second column is read. Rows "A", "" and "B" give "A||B", so blank rows remain
  // visible.
  for (int row = 0; row < card.topLevelItemCount(); ++row) lines << card.topLevelItem(row)->text(1);
  return lines.join(u'|').toStdString();
}

void Administrator::Choose(int button_id, const std::string& path) {
  // Starting from the menu's own action lets each label be handled alike, as a search in the
  // current action's submenu.
  QAction* chosen = Control<QPushButton>(button_id).menu()->menuAction();
  for (const QString& label : QString::fromStdString(path).split(u'/')) {
    // An entry without a submenu offers nothing, so a path that is too long throws just as a wrong
    // label does.
    const QList<QAction*> offered = chosen->menu() ? chosen->menu()->actions() : QList<QAction*>();
    const auto found = std::ranges::find(offered, label, &QAction::text);
    if (found == offered.end()) throw std::out_of_range("The menu has no " + path);
    chosen = *found;
  }
  chosen->trigger();
  Settle();
}
