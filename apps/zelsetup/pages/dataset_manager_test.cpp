/*
 * Drives the page the way a person would: a Session opens pages by their path in the tree, clicks
 * controls by id and presses keys, and the test then compares the stored keys and the rows on
 * screen. Each test works on a copy of the sample configuration, held in copy_ or, with servers,
 * in one copy per server. Answers, files and dialog steps are set up before the click that needs
 * them, because the click returns only when its dialogs are closed. Opening a page below a mapping
 * at the end shows that the changed configuration still loads.
 */
#include "apps/zelsetup/pages/dataset_manager.h"

#include <gmock/gmock.h>

#include <QLineEdit>
#include <QPushButton>
#include <filesystem>

#include "apps/zelsetup/commands.h"
#include "apps/zelsetup/controls/column_list.h"
#include "apps/zelsetup/controls/paste_edit.h"
#include "apps/zelsetup/dialogs/data_lists.h"
#include "apps/zelsetup/dialogs/keyword_editor.h"
#include "apps/zelsetup/dialogs/mapping_editor.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/pages/pasting.h"
#include "apps/zelsetup/testing/editor_test.h"
#include "kernel/files/file.h"

namespace {

namespace fs = std::filesystem;
using gui::Answer;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using zelsetup::ColumnList;

// The first column from the top down: "WLS GBR".
std::string RowsOf(const QWidget& window, int id) {
  const auto* list = gui::FindControl<ColumnList>(&window, id);
  QStringList rows;
  for (int row = 0; row < list->topLevelItemCount(); ++row)
    rows << list->topLevelItem(row)->text(0);
  // An empty list gives an empty string, which the test of the last set relies on.
  return rows.join(u' ').toStdString();
}

void SelectRow(const QWidget& window, int id, const char* key) {
  auto* list = gui::FindControl<ColumnList>(&window, id);
  list->Select(key);
  // The key presses that follow, such as Del or Space, go to the control with the focus.
  list->setFocus();
  // A mistyped key would otherwise let the test act on some other row. The assertion leaves only
  // this helper; the test itself runs on, but is marked as failed.
  ASSERT_EQ(list->SelectedKey(), key);
}

// Types into whatever has the focus, so it also checks that the dialog opens in the field for the
// code and that Tab leads on to the name.
void FillInMapping(QDialog& dialog, const char* id, const char* name, const char* base) {
  Administrator::Type(id);
  Administrator::Press("Tab");
  Administrator::Type(name);
  // Code and name alone are not enough: OK waits for a base set.
  EXPECT_FALSE(gui::FindControl(&dialog, CMappings::kOk)->isEnabled());
  SelectRow(dialog, CMappings::kBaseList, base);
}

// Space toggles the mark, so for a set that is already marked this takes the mark away.
void CheckAdditional(QDialog& dialog, const char* set) {
  SelectRow(dialog, CMappings::kAdditionalList, set);
  Administrator::Press("Space");
}

class DatasetManager : public EditorTest {
 protected:
  // The expected rows and lines below count on these six mappings and on their order in the
  // sample.
  DatasetManager() { copy_.KeepMappings({"GBR", "GBN", "GBS", "WLS", "GBA", "LPN"}); }

  // A folder of the test's own with the files of these sets.
  std::string CopyData(const char* name, std::initializer_list<std::string_view> codes) const {
    const fs::path folder = copy_.folder.Path(name);
    fs::create_directory(folder);
    for (const auto& file : fs::directory_iterator(ZEL_SAMPLE_DATA)) {
      // The first three letters decide, so GBRABK.abk is copied along with the files of GBR.
      const std::string code = file.path().filename().string().substr(0, 3);
      if (std::ranges::count(codes, code) != 0) fs::copy(file, folder);
    }
    return folder;
  }

  // A directory is listed in no fixed order, so the names are sorted to be comparable.
  static std::vector<std::string> FilesIn(const std::string& folder) {
    std::vector<std::string> names;
    for (const auto& file : fs::directory_iterator(folder)) names.push_back(file.path().filename());
    std::ranges::sort(names);
    return names;
  }

  std::string Key(const char* key) const { return copy_.Value("KXDefault", key); }
};

TEST_F(DatasetManager, RemovingAMappingNeitherSavesNorLosesAnEdit) {
  Session([this](Administrator& person) {
    const std::string before = copy_.Text();
    person.Open("United Kingdom/Orders/Pasting");
    // This edit stays unsaved while the mapping is removed on another page.
    person.Control<KXCPasteEdit>(CPasting::kFooter).SetText("{F5}");

    person.Open("Dataset Manager");
    SelectRow(person.Page(), CFileLoc::kMappings, "WLS");
    answers_.Will(Answer::kNo);
    person.Click(CFileLoc::kRemoveMapping);
    EXPECT_EQ(copy_.Text(), before);
    answers_.Will(Answer::kYes);
    person.Click(CFileLoc::kRemoveMapping);
    EXPECT_EQ(answers_.asked.back(), "Are you sure you want to remove the Wales data mapping?");
    // One removed line is the whole difference, so the footer edited above has not been written
    // along with it.
    EXPECT_THAT(copy_.ChangesSince(before), ElementsAre("-[KXDefault]+WLS,Wales,WLS"));
    // The list runs from the last stored mapping to the first, so LPN is at the top and GBR at the
    // bottom.
    EXPECT_EQ(RowsOf(person.Page(), CFileLoc::kMappings), "LPN GBA GBS GBN GBR");
    // The selected row is gone and no other takes its place, so there is nothing to edit.
    EXPECT_FALSE(person.Control(CFileLoc::kEditMapping).isEnabled());

    person.Open("United Kingdom/Orders/Pasting");
    // The edit has survived the reload of the model that follows a change of the mappings.
    EXPECT_EQ(person.Control<KXCPasteEdit>(CPasting::kFooter).Text(), "{F5}");
    person.Command(setup_command::kSave);
    EXPECT_EQ(copy_.Value("Orders", "GBRPasteFooter"), "{F5}");
    // The later save must not bring WLS back from a copy of the configuration that is older than
    // the removal.
    EXPECT_THAT(Key("DataMappings"), Not(HasSubstr("WLS")));
  });
}

TEST_F(DatasetManager, ANewReleaseIsActivatedAndTheOldOneTidiedAway) {
  const std::string old_folder = CopyData("old", {"GBR", "GBA"}),
                    new_folder = CopyData("new", {"GBR"});
  const std::vector<std::string> new_files = FilesIn(new_folder);
  // The set in use is written in small letters here and in capitals in AllInstalledData below. A
  // comparison that minds case would take GBR for unused and offer its files for deletion.
  copy_.Set("KXDefault", "InstalledData", ("gbr," + old_folder + "\ngba," + old_folder).c_str());
  copy_.Set("KXDefault", "AllInstalledData", ("GBR," + old_folder + "\nGBA," + old_folder).c_str());
  copy_.Set("KXDefault", "AddressBookData", new_folder.c_str());
  const std::string mappings = Key("DataMappings");

  Session([&](Administrator& person) {
    person.Open("Dataset Manager");
    EXPECT_FALSE(person.Control(CFileLoc::kTidyUp).isEnabled()) << "gbr is GBR";

    // What is no data set is asked for again; what is in use already changes nothing.
    const std::string before = copy_.Text();
    answers_.files = {QString::fromStdString(copy_.folder.Write("no.dts", "text")),
                      QString::fromStdString(old_folder + "/GBR.dts")};
    person.Click(CFileLoc::kAdd);
    EXPECT_THAT(answers_.asked, testing::Contains(HasSubstr("no.dts'.\n\nCause: ")));
    EXPECT_EQ(copy_.Text(), before);

    answers_.files = {QString::fromStdString(new_folder + "/GBR.dts")};
    answers_.Will(Answer::kYes);
    person.Click(CFileLoc::kAdd);
    // Both folders hold copies of the same sample, hence the equal dates; the question comes
    // because the folders differ.
    EXPECT_THAT(answers_.asked.back(), HasSubstr("(Replace release 15/03/2026 with 15/03/2026)"));
    // The replaced line is not rewritten in place: gba moves up and the new GBR line goes to the
    // end.
    EXPECT_EQ(Key("InstalledData"), "gba," + old_folder + "\nGBR," + new_folder);
    EXPECT_EQ(Key("PreviousInstalledData"), "gbr," + old_folder);
    // GBR was replaced and not added, so no second mapping is made for it.
    EXPECT_EQ(Key("DataMappings"), mappings);

    answers_.Will(Answer::kNo);
    person.Click(CFileLoc::kTidyUp);
    EXPECT_TRUE(copy_.folder.Has("old/GBR.tpx"));
    answers_.Will(Answer::kYes);
    person.Click(CFileLoc::kTidyUp);
    EXPECT_THAT(answers_.asked.back(),
                HasSubstr("deleted:\r\n\r\n    " + old_folder + "/GBR*.*\r\n    \r\nAre you sure"));
    // GBA is still in use and keeps its files in the same folder. GBRABK.abk stays too, although
    // its name fits the pattern GBR*.* in the question.
    EXPECT_THAT(FilesIn(old_folder),
                ElementsAre("GBA.bkb", "GBA.bkx", "GBA.dts", "GBA.tpx", "GBRABK.abk"));
    // The new folder holds files with the same names, and not one of them may go.
    EXPECT_EQ(FilesIn(new_folder), new_files);
    EXPECT_EQ(Key("AllInstalledData"), "GBA," + old_folder + "\nGBR," + new_folder);
    EXPECT_FALSE(person.Control(CFileLoc::kTidyUp).isEnabled());

    person.Open("United Kingdom/Orders/Address Format");
  });
}

TEST_F(DatasetManager, DeactivatingTakesTheSetsMappingsAndActivatingBringsOneBack) {
  Session([this](Administrator& person) {
    person.Open("Dataset Manager");
    SelectRow(person.Page(), CFileLoc::kInstalled, "GBR");
    answers_.Will(Answer::kYes);
    person.Press("Del");
    // LPN goes as well, although its base is LPG: its line is LPG+GBR, so it cannot do without the
    // removed set. Only mappings that do not use GBR are left.
    EXPECT_EQ(Key("DataMappings"), "WLS,Wales,WLS\nGBA,United Kingdom by building names,GBA");
    EXPECT_EQ(RowsOf(person.Page(), CFileLoc::kMappings), "GBA WLS");
    EXPECT_THAT(Key("InstalledData"), Not(HasSubstr("gbr,")));

    answers_.files = {ZEL_SAMPLE_DATA "/GBR.dts"};
    person.Click(CFileLoc::kAdd);
    // The new mapping is stored last and so shows first.
    EXPECT_EQ(RowsOf(person.Page(), CFileLoc::kMappings), "GBR GBA WLS");
    // This activation replaced no set, so none is recorded as the previous one.
    EXPECT_EQ(Key("PreviousInstalledData"), "");
    person.Open("United Kingdom/Orders");
  });
}

TEST_F(DatasetManager, TheLastSetCanGoAndAFirstOneCome) {
  copy_.KeepMappings({"WLS"});
  copy_.Set("KXDefault", "InstalledData", "wls," ZEL_SAMPLE_DATA);
  Session([this](Administrator& person) {
    person.Open("Dataset Manager");
    // No row is picked by SelectRow here: after F6 alone, Remove already has a set to work on.
    person.Press("F6");
    answers_.Will(Answer::kYes);
    person.Click(CFileLoc::kRemove);
    // The joined text is empty only if both keys are.
    EXPECT_EQ(Key("InstalledData") + Key("DataMappings"), "");
    EXPECT_EQ(
        RowsOf(person.Page(), CFileLoc::kInstalled) + RowsOf(person.Page(), CFileLoc::kMappings),
        "");

    answers_.files = {ZEL_SAMPLE_DATA "/GBR.dts"};
    person.Click(CFileLoc::kAdd);
    // With no mapping to go by, the set still gets one under its own code and name.
    EXPECT_EQ(Key("DataMappings"), "GBR,United Kingdom,GBR");
    person.Open("United Kingdom/< Default >");
  });
}

TEST_F(DatasetManager, AMappingIsMadeAndEditedFromTheKeyboard) {
  Session([this](Administrator& person) {
    person.Open("Dataset Manager");
    const std::string before = copy_.Text();
    WillOperate([this](QDialog& dialog) {
      // Both entries need tidying: "g-br9" is taken as GBR, which exists, and "Names, UK " is
      // stored as "Names UK", since commas separate the fields of a mapping line.
      FillInMapping(dialog, "g-br9", "Names, UK ", "GBR");
      EXPECT_EQ(RowsOf(dialog, CMappings::kAdditionalList), "GBRNYB GBRNAM");
      CheckAdditional(dialog, "GBRNYB");
      CheckAdditional(dialog, "GBRNAM");
      Administrator::Press("Return");
      EXPECT_EQ(answers_.asked.back(), "A Mapping with the same code already exists");
      // The refused dialog stays open, and typing at once replaces the code without a click into
      // the field.
      Administrator::Type("uk1");
      Administrator::Press("Return");
    });
    person.Click(CFileLoc::kAddMapping);
    // GBRNYB was marked first but is written last, so the order in the line does not follow the
    // order of the marks.
    EXPECT_THAT(copy_.ChangesSince(before),
                ElementsAre("+[KXDefault]+UK1,Names UK,GBR+GBRNAM+GBRNYB"));

    SelectRow(person.Page(), CFileLoc::kMappings, "GBS");
    WillOperate([](QDialog& dialog) {
      // GBS already has GBRNYB, so Space takes it out and the line below comes without it.
      CheckAdditional(dialog, "GBRNYB");
      Administrator::Press("Return");
    });
    person.Click(CFileLoc::kEditMapping);
    // An edited mapping moves to the end of the key: GBS stood before GBA and LPN until now.
    EXPECT_THAT(Key("DataMappings"),
                testing::EndsWith(
                    "\nGBS,United Kingdom with everything,GBR+GBRNAM+GBRMPS+GBRMOR+GBRNCA+GBRGSF"
                    "+GBRTEL+GBRTPS"));

    SelectRow(person.Page(), CFileLoc::kMappings, "LPN");
    WillOperate([](QDialog&) {
      // An existing mapping opens with its name ready to be overtyped. Its sets stay as they are,
      // LPG+GBR.
      Administrator::Type("Both");
      Administrator::Press("Return");
    });
    person.Click(CFileLoc::kEditMapping);
    EXPECT_THAT(Key("DataMappings"), testing::EndsWith("\nLPN,Both,LPG+GBR"));
    person.Open("Both");
    person.Open("Names UK/< Default >");
  });
}

TEST_F(DatasetManager, ListsWhatComesWithASet) {
  Session([this](Administrator& person) {
    person.Open("Dataset Manager");
    SelectRow(person.Page(), CFileLoc::kInstalled, "GBR");
    WillOperate([](QDialog& dialog) {
      EXPECT_EQ(RowsOf(dialog, CAdditionalDataSets::kList),
                "GBRNAM GBRNYB GBRGRD GBRGMN GBREMN GBRPSE");
      Administrator::Press("Esc");
    });
    person.Click(CFileLoc::kAdditionalData);

    // This dialog is built and read without being shown. It lists four of the six sets above;
    // GBRNAM and GBRNYB, which the mapping editor offers as additional sets, are not among them.
    const CAddenzaDlg sets(*person.Configuration().FindDataMap("GBR")->GetDataMapRecord(), nullptr);
    EXPECT_EQ(RowsOf(sets, CAddenzaDlg::kList), "GBRGRD GBRGMN GBREMN GBRPSE");
  });
}

TEST_F(DatasetManager, AFailedWriteIsToldAndChangesNothing) {
  Session([this](Administrator& person) {
    person.Open("Dataset Manager");
    const std::string before = copy_.Text();
    KXFileHandle handle;
    ASSERT_EQ(KXFileOpen(nullptr, copy_.folder.Path().c_str(), "kxwserve.ini", nullptr, kFileRead,
                         &handle),
              0);
    // While this read handle is open the configuration file cannot be written. The object closes
    // it at the end of the session's function.
    const kernel::File keeps_writers_out(handle);

    SelectRow(person.Page(), CFileLoc::kMappings, "WLS");
    person.Press("Del");
    // The list holds the failure message alone, which also shows that Del removes a mapping
    // without asking.
    EXPECT_THAT(answers_.asked,
                ElementsAre(HasSubstr("Cannot write changes to the server configuration file (")));
    EXPECT_EQ(copy_.Text(), before);
    // A failed write ends before the reload, so the row is still there.
    EXPECT_THAT(RowsOf(person.Page(), CFileLoc::kMappings), HasSubstr("WLS"));
  });
}

TEST_F(DatasetManager, WithServersMappingsAndPasteKeysReachAllAndEachKeepsItsData) {
  zelsetup::ThreeServers servers;
  // The three servers hold the same sets in different order or case, so a server that got another
  // one's InstalledData would be noticed.
  const char* const installed[] = {"gbr," ZEL_SAMPLE_DATA "\nwls," ZEL_SAMPLE_DATA,
                                   "wls," ZEL_SAMPLE_DATA "\ngbr," ZEL_SAMPLE_DATA,
                                   "GBR," ZEL_SAMPLE_DATA "\nWLS," ZEL_SAMPLE_DATA};
  for (size_t i = 0; i < std::size(installed); ++i) {
    servers[i].copy.KeepMappings({"GBR", "WLS"});
    servers[i].copy.Set("KXDefault", "InstalledData", installed[i]);
  }

  Session(SetupInstallation(servers.Start()), [&](Administrator& person) {
    person.Open("United Kingdom/Orders/Pasting");
    person.Control(CPasting::kHeader).setFocus();
    // Ctrl+Space starts and ends the recording of keys. Only F2 and Ctrl+C in between are taken,
    // stored later as {F2}{Ctrl-C}.
    person.Press("Ctrl+Space F2 Ctrl+C Ctrl+Space");

    person.Open("Dataset Manager");
    EXPECT_EQ(person.Control<QLineEdit>(CFileLoc::kServerAddress).text().toStdString(),
              servers[0].Address());
    for (const int id :
         {CFileLoc::kAdd, CFileLoc::kRemove, CFileLoc::kTidyUp, CFileLoc::kRemoveMapping}) {
      EXPECT_TRUE(person.Control(id).isHidden()) << id;
    }
    SelectRow(person.Page(), CFileLoc::kMappings, "WLS");
    // Del has no effect on this page: WLS is still in every server's mappings below.
    person.Press("Del");

    WillOperate([](QDialog& dialog) {
      FillInMapping(dialog, "cym", "Cymru", "WLS");
      Administrator::Press("Return");
    });
    person.Click(CFileLoc::kAddMapping);
    for (size_t i = 0; i < std::size(installed); ++i) {
      const zelsetup::SampleCopy& copy = servers[i].copy;
      EXPECT_EQ(copy.Value("KXDefault", "DataMappings"),
                "GBR,United Kingdom,GBR\nWLS,Wales,WLS\nCYM,Cymru,WLS");
      EXPECT_EQ(copy.Value("KXDefault", "InstalledData"), installed[i]);
      // The recorded keys are an unsaved edit and have reached no server yet, although the new
      // mapping has.
      EXPECT_EQ(copy.Value("Orders", "GBRPasteHeader"), "");
    }
    WillOperate([](QDialog& dialog) {
      gui::FindControl<QLineEdit>(&dialog, KeyEd::kKeywordId)->setText("LogFile");
      gui::FindControl<QPushButton>(&dialog, KeyEd::kSetId)->click();
      Administrator::Press("Esc");
    });
    person.Command(setup_command::kKeywordEditor);
    EXPECT_THAT(answers_.asked, Contains(HasSubstr("'LogFile' can only be set on the server")));
    person.Command(setup_command::kSave);
    for (const zelsetup::SampleServer& server : servers) {
      // Unlike the mapping, the header gets to the servers through Save, and then to all three.
      EXPECT_EQ(server.copy.Value("Orders", "GBRPasteHeader"), "{F2}{Ctrl-C}");
    }

    // A dead server is named, and the others have the change.
    servers[1].Kill();
    SelectRow(person.Page(), CFileLoc::kMappings, "CYM");
    WillOperate([](QDialog&) {
      Administrator::Type("Gwalia");
      Administrator::Press("Return");
    });
    person.Click(CFileLoc::kEditMapping);
    // Taking the error out while checking it leaves the list of errors empty again.
    EXPECT_THAT(std::exchange(answers_.errors, {}),
                ElementsAre(HasSubstr("Failed to save changes to " + servers[1].Address())));
    // This server comes after the dead one, so the failure did not stop the round.
    EXPECT_THAT(servers[2].copy.Value("KXDefault", "DataMappings"), HasSubstr("CYM,Gwalia,WLS"));
    person.Open("Gwalia");
  });
}

}  // namespace
