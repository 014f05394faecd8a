// Walks through the dataset manager's dialogs and the states of the pages that a mere visit does
// not show.
#include "gui/framework/qt/testing/screenshots.h"

#include <QLineEdit>
#include <QMenu>
#include <QPushButton>

#include "apps/zelsetup/controls/column_list.h"
#include "apps/zelsetup/dialogs/data_lists.h"
#include "apps/zelsetup/dialogs/mapping_editor.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/pages/addenza.h"
#include "apps/zelsetup/pages/dataset_manager.h"
#include "apps/zelsetup/pages/layout_properties.h"
#include "apps/zelsetup/pages/pasting_options.h"
#include "apps/zelsetup/testing/administrator.h"
#include "apps/zelsetup/window/main_frame.h"
#include "gui/framework/qt/testing/scripted_answers.h"

namespace {

// Each helper brings the window or a dialog into a certain state and takes its picture; the test
// at the end calls them within one session.
class SetupDialogScreenshots : public ScreenshotTest {
 protected:
  void TakeDialog(Administrator& person, const QString& name, int button,
                  const char* keys = "Tab") {
    // Queued before the click that opens the dialog. The function captures the parameters by
    // reference, so it has to run during that click, while this call still lasts.
    answers_.dialogs.push_back([&](QDialog& dialog) {
      ASSERT_TRUE(Administrator::Await([&] { return QApplication::activeWindow() == &dialog; }));
      Administrator::Press(keys);
      Take(dialog, "setup-" + name);
      // Going through done() bypasses an overridden reject(), so the pop-up options close without
      // asking about the line just recorded.
      dialog.done(QDialog::Rejected);
    });
    person.Click(button);
  }

  void TakeDataSets(Administrator& person) {
    person.Open("Dataset Manager");
    person.Control<zelsetup::ColumnList>(CFileLoc::kInstalled).Select("GBR");
    person.Control<zelsetup::ColumnList>(CFileLoc::kMappings).Select("GBN");
    Take(person.window, "setup-datasets-selected");
    TakeDialog(person, "additional", CFileLoc::kAdditionalData);
    TakeDialog(person, "mapping-new", CFileLoc::kAddMapping);
    // These keys type the id UK1 and the name UK, go to the end of the base list and press Space
    // in the additional list.
    TakeDialog(person, "mapping-filled", CFileLoc::kAddMapping, "U K 1 Tab U K Tab End Tab Space");
    TakeDialog(person, "mapping-edit", CFileLoc::kEditMapping);

    CAddenzaDlg sets(*person.Configuration().FindDataMap("GBN")->GetDataMapRecord(), nullptr);
    // The dialog is pictured without having been opened, so it has to be given its size here.
    sets.adjustSize();
    Take(sets, "setup-addenza-sets");
  }

  void TakePasting(Administrator& person) {
    person.Open("United Kingdom/Orders");
    TakeDialog(person, "popup-recording", CLytProp::kAdvancedId, "Alt+2 Pause");
    person.Open("United Kingdom/Orders/Pasting");
    person.Press("F6 Pause F2 Ctrl+C A Shift+End");
    Take(person.window, "setup-pasting-recording");
    person.Open("United Kingdom/Orders/Pasting/Pasting Options");
    person.Click(CAdvPasting::kFile);
    person.Control<QLineEdit>(CAdvPasting::kFileName).setText("Gärtnerei Grün & €.txt");
    Take(person.window, "setup-pasting-file");
  }
};

TEST_P(SetupDialogScreenshots, OfDataSetsPastingAndAddenza) {
  const SetupInstallation installation;
  // The names are written in Windows-1252, where \xFC is ü and \x80 is €; the page is opened
  // further down as "Grün & Daughters €". The escape \xFC ends before the n, which is no
  // hexadecimal digit.
  installation.Set(
      "KXDefault", "DataMappings",
      "GBR,United Kingdom,GBR\nGBN,Gr\xFCn & Daughters \x80,GBR+GBRNAM\nWLS,Wales,WLS");
  Administrator::Session(installation, answers_, [this](Administrator& person) {
    person.window.resize(person.window.sizeHint());
    TakeDataSets(person);
    TakePasting(person);

    person.Open("Grün & Daughters €");
    Take(person.window, "setup-mapping-plain");
    person.Open("Wales/< Default >/Addenza");
    Take(person.window, "setup-addenza-none");
    person.Open("United Kingdom/Orders/Addenza");
    // The button's menu is pictured directly, without being popped up.
    QMenu& items = *person.Control<QPushButton>(CAddenza::kAddItem).menu();
    items.adjustSize();
    Take(items, "setup-menu-addenza");
  });
  EXPECT_TRUE(answers_.errors.empty());
}

INSTANTIATE_TEST_SUITE_P(In, SetupDialogScreenshots, ScreenshotTest::Looks(),
                         ScreenshotTest::NameOf);

}  // namespace
