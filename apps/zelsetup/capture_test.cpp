// From the editor to another program's form, on a real display and with real key presses.
#include <gmock/gmock.h>

#include <QApplication>
#include <QComboBox>
#include <QTreeWidget>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/controls/hot_key.h"
#include "apps/zelsetup/controls/paste_edit.h"
#include "apps/zelsetup/controls/preview.h"
#include "apps/zelsetup/dialogs/popup_options.h"
#include "apps/zelsetup/pages/address_format.h"
#include "apps/zelsetup/pages/layout_properties.h"
#include "apps/zelsetup/pages/pasting.h"
#include "apps/zelsetup/testing/administrator.h"
#include "gui/framework/base/testing/test_user.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/testing/scripted_answers.h"
#include "platform/desktop/testing/test_display.h"

namespace {

// The editor runs first and saves a layout, then the finder runs as a process of its own and uses
// it. The saved installation is what connects the two.
class FromEditorToForm : public testing::Test {
 protected:
  FromEditorToForm() { installation_.KeepMappings({"GBR", "WLS"}); }

  void CreateLayout(Administrator& person) {
    person.Open("United Kingdom");
    // The answer is queued before the command, because the dialog opens while the command is still
    // running.
    answers_.dialogs.push_back([](QDialog& forms_of_address) { forms_of_address.accept(); });
    person.Command(setup_command::kNewLayout);
    person.Type("Labels");
    person.Press("Return");
    person.Settle();

    auto& hot_key = person.Control<KXCHotKey>(CLytProp::kHotKeyId);
    hot_key.setFocus();
    // The editor has a menu under this key.
    display_.Press("alt+l");
    ASSERT_TRUE(person.Await([&] { return hot_key.text() == "ALT+L"; }));
  }

  // Keys are named as xdotool does.
  void Record(KXCPasteEdit& box, std::initializer_list<const char*> keys, const char* expected) {
    box.setFocus();
    box.selectAll();
    display_.Press("ctrl+space");
    for (const char* key : keys) display_.Press(key);
    display_.Press("ctrl+space");
    Administrator::Await([&] { return box.Text() == expected && !box.IsRecording(); });
    ASSERT_EQ(box.Text(), expected);
  }

  void SearchAtPopUp(Administrator& person) {
    answers_.dialogs.push_back([this](QDialog& dialog) {
      // Real key presses go to the active window, so recording cannot begin before the dialog is
      // that window.
      ASSERT_TRUE(Administrator::Await([&] { return QApplication::activeWindow() == &dialog; }));
      Administrator::Press("Space Tab Space Tab Space");
      Record(*gui::FindControl<KXCPasteEdit>(&dialog, CAdvPopup::kLines[0]),
             {"Home", "shift+End", "ctrl+c"}, "{Home}{Shift-End}{Ctrl-C}");
      gui::FindControl<QComboBox>(&dialog, CAdvPopup::kEngine)->setCurrentText("Singleline");
      dialog.accept();
    });
    person.Click(CLytProp::kAdvancedId);
  }

  // Takes the last column of each row, which holds the text of one address line.
  static QStringList Preview(Administrator& person) {
    const auto& card = person.Control<QTreeWidget>(CFmtPrevw::kCardId);
    QStringList lines;
    for (int row = 0; row < card.topLevelItemCount(); ++row) {
      lines << card.topLevelItem(row)->text(card.columnCount() - 1);
    }
    return lines;
  }

  const TestUser user_;
  const SetupInstallation installation_;
  TestDisplay display_;
  ScriptedAnswers answers_;
};

TEST_F(FromEditorToForm, ALayoutWithItsHotKeyAndPasteKeysFillsInWhatItsPreviewShowed) {
  QStringList preview;
  auto edit = [&](Administrator& person) {
    CreateLayout(person);
    SearchAtPopUp(person);
    person.Open("United Kingdom/Labels/Pasting");
    Record(person.Control<KXCPasteEdit>(CPasting::AfterLine(0)), {"Tab"}, "{Tab}");
    person.Control<KXCPasteEdit>(CPasting::BeforeLine(4)).SetText("To: ");

    // A line takes its paste keys along when it moves up.
    person.Open("United Kingdom/Labels/Address Format");
    for (int line = 0; line < 2; ++line) person.Click(CFormat::kDeleteId);
    preview = Preview(person);
    person.Command(setup_command::kSave);
  };
  ASSERT_EQ(gui::RunProgram("zelsetup",
                            [&] { return Administrator::Session(installation_, answers_, edit); }),
            0);
  // Checked before the second program starts, so that a wrong preview fails here and prints its
  // lines.
  ASSERT_TRUE(preview.contains("12 High Street")) << qPrintable(preview.join(u'|'));

  const TestProcess program(installation_.Command("zelfind"));
  // The finder's window goes away before the form opens, so that the hot key finds the form in
  // front.
  ASSERT_TRUE(display_.PutsWindowAway(program.Id()));
  // The form has a field for each line of the preview. Its search text is in lower case, and the
  // recorded Home, Shift+End and Ctrl+C select and copy it.
  const TestForm form(static_cast<int>(preview.size()), "12 high street, anytown");
  display_.Press("alt+l");

  preview[1].prepend("To: ");
  const std::string expected = preview.join(u'|').toStdString();
  // TextOnceItIs waits for the fields to be filled, and comparing its result again shows the
  // difference if they are not.
  EXPECT_EQ(form.TextOnceItIs(expected), expected);
}

}  // namespace
