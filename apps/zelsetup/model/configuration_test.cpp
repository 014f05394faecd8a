// The editor alone on a copy of the sample installation: what reaches the file, and what does not.
#include <gmock/gmock.h>
#include <signal.h>

#include "apps/zelsetup/model/testing/test_editor.h"
#include "engine/transport/housekeeping/server_config.h"
#include "kernel/list.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

// Runs the model on a copy of a sample installation and compares the file's text before and after.
// Most tests call OpenAndSettle, whose first save puts what the editor fills in into the file,
// then edit layouts or options, write to copy_ as another program would, and save. Changes() then
// lists added lines with + and removed ones with -. Messages gather in `told`, and says_yes
// answers the questions. Tests that call Open alone also see the lock and the first additions in
// the file. Previews join the address lines with "|", so this example begins with an empty line.
constexpr char kOrdersExample[] = "|12 High Street|Anytown|AB1 2CD";

class Editing : public testing::Test {
 protected:
  Editing() { copy_.KeepMappings({"GBR", "GBN", "USA"}); }

  // From here on every change of the file is one that the test has asked for.
  void OpenAndSettle() {
    // An ASSERT that fails here ends only this method, not the test that called it.
    ASSERT_EQ(editor_.Open(), 0);
    ASSERT_EQ(model_.Save(), 0);
    settled_ = copy_.Text();
  }
  Lines Changes() const { return copy_.ChangesSince(settled_); }
  // Layout also makes Orders the current layout, so a Preview that follows shows this edit. The
  // flag is set in memory and reaches the file with a save.
  void CapitaliseTown() {
    editor_.Layout("GBR", "Orders").elements.FindByCode("L21")->flags |= KXAddrElem::kCapitalise;
  }

  // The order matters: members are destroyed from the last to the first, so the editor shuts down
  // while its file still exists. model_ refers into editor_ and must come after it.
  const TestKernel kernel_;
  const SampleCopy copy_;
  TestEditor editor_;
  CCfgConfiguration& model_ = editor_.model;
  std::string settled_;
};

TEST(WholeSample, VisitingEveryLayoutAndSavingChangesNoAddressAndLosesNoLine) {
  const TestKernel kernel;
  const SampleCopy copy;
  const std::string before = copy.Text();
  TestEditor editor;
  ASSERT_EQ(editor.Open(), 0);
  ASSERT_EQ(editor.model.DataMaps().size(), 24);
  EXPECT_FALSE(editor.model.IsModified()) << "default layouts are no edits";
  const auto addresses = AllAddresses(editor.model, before);
  // 48 + 6 + 3 = 57 addresses. The fixed number keeps the comparison below from passing on an
  // empty list.
  ASSERT_EQ(addresses.size(), 2 * 24 + 2 * 3 + 3);

  for (const auto& mapping : editor.model.DataMaps()) {
    for (const auto& layout : mapping->Layouts()) {
      editor.Layout(mapping->Name(), layout->name);
      const std::string preview = editor.Preview();
      const Lines& real = addresses.at(mapping->Name() + "/" + layout->SectionName());
      // The preview may have more lines than the first three, which are the ones compared.
      EXPECT_THAT(preview, StartsWith(real[0] + "|" + real[1] + "|" + real[2])) << mapping->Name();
    }
  }
  // Every layout goes to the private copy and back before the save, so a value that does not
  // survive the trip would show in the addresses or as a lost line.
  ASSERT_EQ(editor.model.WriteEdits(), 0);
  editor.model.ReadEditsBack();
  ASSERT_EQ(editor.model.Save(), 0);

  EXPECT_FALSE(editor.model.IsModified());
  EXPECT_EQ(AllAddresses(editor.model, copy.Text()), addresses);
  EXPECT_THAT(copy.Text(), StartsWith("# A sample installation"));
  // Lines may be added to KXDefault, where default layouts and options are filled in. A line with
  // - or one of another section would mean that a layout had been rewritten.
  EXPECT_THAT(copy.ChangesSince(before), testing::Each(StartsWith("+[KXDefault]")));
  EXPECT_EQ(copy.Value("KXDefault", "LUXElementExtras"), "C11{L-^}");
  EXPECT_THAT(editor.told, IsEmpty());
}

TEST_F(Editing, AnEditShowsInThePreviewAndChangesOneKeyOfTheFile) {
  OpenAndSettle();
  editor_.Layout("GBR", "Orders");
  EXPECT_EQ(editor_.Preview(), kOrdersExample);
  EXPECT_FALSE(model_.IsModified()) << "a preview is no edit";

  CapitaliseTown();
  EXPECT_EQ(editor_.Preview(), "|12 High Street|ANYTOWN|AB1 2CD");
  EXPECT_TRUE(model_.IsModified());
  ASSERT_EQ(model_.Save(), 0);
  // Beside the edited key a save stamps LastEdited. Its date is that of the run, so a pattern
  // checks the form: weekday, day without a leading zero, month and year.
  EXPECT_THAT(Changes(),
              ElementsAre("+[Orders]GBRCapitaliseItem=L21",
                          testing::MatchesRegex(
                              R"(\+\[Orders]GBRLastEdited=\w+day, [1-9][0-9]? \w+ 2...)")));
  EXPECT_EQ(model_.PreparePreview(), 0) << "the scratch section is still the editor's";
}

TEST_F(Editing, LeavingWithoutASaveOnlyReleasesTheLock) {
  const std::string before = copy_.Text();
  ASSERT_EQ(editor_.Open(), 0);
  EXPECT_THAT(copy_.ChangesSince(before), ElementsAre("+[KXDefault]Locked=TRUE"));
  CapitaliseTown();
  editor_.Preview();
  // The edit, the preview and the rename have reached the private copy at most, and Shutdown does
  // not send that.
  ASSERT_EQ(editor_.Layout("GBR", "Orders").Rename(model_, "Bills"), 0);
  copy_.Set("Letter", "Comment", "Written meanwhile");

  EXPECT_EQ(model_.Shutdown(), 0);
  // The lock turns to FALSE rather than going away, and the comment that another program wrote in
  // the meantime is kept.
  EXPECT_THAT(copy_.ChangesSince(before),
              ElementsAre("+[KXDefault]Locked=FALSE", "+[Letter]Comment=Written meanwhile",
                          StartsWith("-[Letter]Comment=")));
}

TEST_F(Editing, ASecondEditorThatDeclinesLeavesTheLockAndOneThatOverridesReleasesIt) {
  ASSERT_EQ(editor_.Open(), 0);
  // Declining has to come first. Once the second editor has overridden the lock and released it,
  // there is no lock left to ask about.
  for (const bool overrides : {false, true}) {
    TestEditor second;
    second.says_yes = overrides;
    EXPECT_EQ(second.Open(), overrides ? 0 : kGivenUp);
    EXPECT_THAT(second.told, ElementsAre(StartsWith("The server configuration is locked")));
    // An editor that gave up holds no lock, so its Shutdown must leave the first editor's TRUE in
    // place.
    second.model.Shutdown();
    EXPECT_EQ(copy_.Value("KXDefault", "Locked"), overrides ? "FALSE" : "TRUE");
  }
}

// As when the question at log-out stands for a while, and is then answered.
TEST_F(Editing, AnEditorThatHasLetGoLeavesTheLockOfTheNextAlone) {
  for (const bool overrides : {false, true}) {
    TestEditor editor;
    ASSERT_EQ(editor.Open(), 0);
    ASSERT_EQ(editor.model.ReleaseLock(), 0);
    // Stands for another editor that starts after the release. The save must then write the file
    // without touching a lock that is no longer this editor's.
    copy_.Set("KXDefault", "Locked", "TRUE");
    ASSERT_EQ(editor.model.Save(), 0);
    EXPECT_EQ(copy_.Value("KXDefault", "Locked"), "TRUE");

    editor.says_yes = overrides;
    editor.model.TakeLockAgain();
    EXPECT_THAT(editor.told, ElementsAre(StartsWith("The server configuration is locked")));
    // Shutdown releases the lock after the override but not after the refusal, when it still
    // belongs to the other.
    editor.model.Shutdown();
    EXPECT_EQ(copy_.Value("KXDefault", "Locked"), overrides ? "FALSE" : "TRUE");
    // The first pass leaves TRUE behind. Without this reset the next Open would meet a lock and
    // ask a question of its own.
    copy_.Set("KXDefault", "Locked", "FALSE");
  }
}

TEST_F(Editing, AKilledEditorLeavesAWholeFileAndALockThatCanBeOverridden) {
  copy_.Set("KXDefault", "Locked", "true");  // which is no lock
  const std::string before = copy_.Text();
  // Runs in a child process, so editor_ is still unopened in the parent and can be opened there
  // afterwards. If Open fails, the child returns instead of dying by the signal, and the test
  // fails.
  auto edit_and_die = [&] {
    if (editor_.Open() != 0) return;
    CapitaliseTown();
    editor_.Preview();
    raise(SIGKILL);
  };
  EXPECT_EXIT(edit_and_die(), testing::KilledBySignal(SIGKILL), "");
  // The lock is the only difference: neither the edit nor the preview has reached the file, and
  // nothing is cut off.
  EXPECT_THAT(copy_.ChangesSince(before),
              ElementsAre("+[KXDefault]Locked=TRUE", "-[KXDefault]Locked=true"));

  editor_.says_yes = true;
  ASSERT_EQ(editor_.Open(), 0);
  EXPECT_THAT(editor_.told, ElementsAre(HasSubstr("could not shutdown correctly")));
}

TEST_F(Editing, AFullDiskLeavesTheOldFileAndTheEdits) {
  OpenAndSettle();
  CapitaliseTown();
  // Declared outside the block so that the disk is writable again before the checks and the second
  // save.
  KXStatus status = 0;
  {
    const FullDisk full;
    status = model_.Save();
  }
  EXPECT_LT(status, 0);
  EXPECT_THAT(editor_.told,
              ElementsAre(AllOf(StartsWith("Cannot save settings"), HasSubstr("still holds"),
                                EndsWith("(" + HKSServerConfigName() + ")"))));
  // A failed save must leave neither half a file nor a model that believes its edits are saved.
  EXPECT_EQ(copy_.Text(), settled_);
  EXPECT_TRUE(model_.IsModified());

  // No edit is repeated here: the one from before the failure is still in the layout and goes out
  // now.
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_EQ(copy_.Value("Orders", "GBRCapitaliseItem"), "L21");
}

TEST_F(Editing, AFileThatCannotBeLockedCanBeLookedAt) {
  KXStatus status = 0;
  {
    const FullDisk full;
    status = editor_.Open();
  }
  // Open succeeds although the lock could not be written. The person is warned, and the layouts
  // are loaded and can be read.
  ASSERT_EQ(status, 0);
  EXPECT_THAT(editor_.told, ElementsAre(HasSubstr("No changes have been made yet")));
  EXPECT_EQ(editor_.Layout("GBR", "Orders").address_lines.size(), 4);
}

TEST_F(Editing, ASaveThatTheEngineRefusesIsTakenBack) {
  OpenAndSettle();
  Lines twice = model_.ReadDefaultKeyList("InstalledData");
  // The same entry twice in InstalledData makes the engine refuse the configuration. It is written
  // straight into the private copy, past the pages.
  twice.push_back(twice.front());
  ASSERT_EQ(model_.WriteKeyList("KXDefault", "InstalledData", twice), 0);
  EXPECT_EQ(model_.Save(), housekeeping::kInvalidConfiguration);
  EXPECT_EQ(copy_.Text(), settled_);

  // The lock must still be released after a refused save, even though the private copy still has
  // the doubled entry.
  model_.Shutdown();
  EXPECT_EQ(copy_.Value("KXDefault", "Locked"), "FALSE");
}

TEST_F(Editing, WhatNoPageShowsOfALineFollowsItToItsNewNumber) {
  // These are set before Open so that they are read with the layout: a conversion, the second line
  // of a paste text and an ignore flag, each tied to a line number.
  copy_.Set("Orders", "GBRPasteConvert3", "Yes\nAnytown = A");
  copy_.Set("Orders", "GBRPasteLine3", "{Tab}\n{F2}");
  copy_.Set("Orders", "GBRPasteIgnore5", "Yes");
  OpenAndSettle();
  auto saved_keys = [&] {
    EXPECT_EQ(model_.Save(), 0);
    Lines found;
    for (const std::string key : {"PasteConvert", "PasteIgnore", "PasteLine"}) {
      for (int line = 1; line <= 6; ++line) {
        const std::string name = key + std::to_string(line);
        const std::string value = copy_.Value("Orders", ("GBR" + name).c_str());
        if (!value.empty()) found.push_back(name + "=" + value);
      }
    }
    return found;
  };
  KXLayout& orders = editor_.Layout("GBR", "Orders");

  // A new first line moves every number up by one: 3 becomes 4 and 5 becomes 6.
  orders.InsertAddressLine({}, 0);
  EXPECT_THAT(saved_keys(), ElementsAre("PasteConvert4=Yes\nAnytown = A", "PasteIgnore6=Yes",
                                        "PasteLine4={Tab}\n{F2}"));
  orders.address_lines.erase(orders.address_lines.begin(), orders.address_lines.begin() + 2);
  orders.address_lines[1].after.text = "{Enter}";
  EXPECT_THAT(saved_keys(), ElementsAre("PasteConvert2=Yes\nAnytown = A", "PasteIgnore4=Yes",
                                        "PasteLine2={Enter}\n{F2}"));
  // Restoring the defaults drops these keys too, although no page shows them.
  ASSERT_EQ(orders.RestoreDefaults(model_), 0);
  EXPECT_THAT(saved_keys(), IsEmpty());
}

TEST_F(Editing, TheDefaultLayoutsPasteKeysDoNotSpreadToTheOthers) {
  copy_.Set("KXDefault", "PasteSpeed", "50");
  OpenAndSettle();
  KXLayout& usual = editor_.Layout("GBR");
  // Orders has no mode or speed of its own and has been using those of KXDefault. When these
  // change, the save must write the former values into Orders to keep it as it was.
  usual.paste_mode = PasteMode::kClipboard;
  usual.paste_speed = 300;
  usual.paste_line.text = "{F1}";
  usual.address_lines[1].after.text = "{F2}";
  usual.address_lines.emplace_back();
  ASSERT_EQ(model_.Save(), 0);

  Lines of_orders = Changes();
  std::erase_if(of_orders, [](const std::string& line) { return !line.starts_with("+[Orders]"); });
  // Mode and speed get their old values. PasteLine2 is written empty, or the {F2} of the default
  // layout would show through. PasteLine is absent because Orders has its own already.
  EXPECT_THAT(of_orders, testing::UnorderedElementsAre("+[Orders]GBRPasteMode=Keypress",
                                                       "+[Orders]GBRPasteSpeed=50",
                                                       "+[Orders]GBRPasteLine2="));
}

TEST_F(Editing, IncompleteNotificationSettingsStopASave) {
  OpenAndSettle();
  // Both notifications are switched on without the settings they need. Each gap is reported,
  // followed by the failure itself, and nothing is sent.
  model_.options.auto_log_discrepancy = model_.options.auto_email_discrepancy = true;
  EXPECT_EQ(model_.Save(), -1000);
  EXPECT_THAT(editor_.told, ElementsAre(HasSubstr("log file location"), HasSubstr("email settings"),
                                        "Failed to save changes"));
  EXPECT_THAT(Changes(), IsEmpty());
}

TEST_F(Editing, OptionsAreWrittenWhereTheyChangedAndTheMainHotKeyStaysFirst) {
  copy_.Set("KXDefault", "TDLegacyMode", "TRUE");
  copy_.Set("KXDefault", "UIShowMenu", "Off");
  copy_.Set("KXDefault", "PasteQueryLen", "1");
  copy_.Set("KXDefault", "PasteQueryLine1", "{F5}");
  OpenAndSettle();
  EXPECT_FALSE(model_.options.show_menu);
  // The first save leaves values as they were written: Off is read as false but is not respelled.
  EXPECT_THAT(settled_, AllOf(HasSubstr("\nTDLegacyMode=TRUE\n"), HasSubstr("\nUIShowMenu=Off\n"),
                              HasSubstr("\nPasteQueryLen=1\n"), HasSubstr("\nLanguage=44\n")));

  model_.options.typedown_legacy_mode = false;
  model_.options.hot_key = CfgTextToKey("Ctrl+F2");
  model_.options.popup = {
      .paste_query = true, .initial_engine = Engine::kKeyFinder, .query_lines = {"{F6}", " x"}};
  const GeneralOptions wanted = model_.options;
  EXPECT_TRUE(model_.IsModified());
  ASSERT_EQ(model_.Save(), 0);
  // The program's hot key takes the first place, and the layout's line after it is kept.
  EXPECT_EQ(copy_.Value("KXDefault", "HotKey"), "CTRL+F2\nALT+P [Orders,GBR]");
  // Switching the legacy mode off removes its key instead of writing a negative value.
  EXPECT_THAT(copy_.Text(),
              AllOf(Not(HasSubstr("TDLegacyMode")), HasSubstr("\nInitialEngine=Keyfinder")));
  // The file's text is read from scratch, which shows that every option survives being written and
  // read.
  EXPECT_EQ(ReadOptions(kernel::IniFromText(copy_.Text())), wanted);
}

TEST_F(Editing, AMappingWithoutAnyLayoutGetsThatOfItsDataSet) {
  // Without AddressLineCount there are no default lines to take over, so the layout is made from
  // the data set. The speed under GBR and the plain mode must survive that.
  copy_.Set("KXDefault", "AddressLineCount", nullptr);
  // A preview section left over from an earlier run looks like a configured layout. It must not be
  // loaded as one, and the save removes it.
  copy_.Set("KXFormatPreview", "GBRConfigured", "200");
  copy_.Set("KXDefault", "GBRPasteSpeed", "50");
  copy_.Set("KXDefault", "PasteMode", "Clipboard");
  OpenAndSettle();
  EXPECT_EQ(editor_.Layout("GBR").paste_speed, 50);
  EXPECT_EQ(editor_.Layout("GBR").paste_mode, PasteMode::kClipboard);
  EXPECT_EQ(editor_.Layout("GBR").comment, "Standard");
  EXPECT_EQ(editor_.Preview(), "12 High Street||||Anytown|AB1 2CD");
  EXPECT_EQ(copy_.Value("KXDefault", "GBRAddressLine6"), "W60,C11");
  EXPECT_THAT(settled_, Not(HasSubstr("KXFormatPreview")));

  TestEditor next;
  // The first editor still holds the lock, so the second has to override it.
  next.says_yes = true;
  ASSERT_EQ(next.Open(), 0);
  // The default layout that was made and saved reads back without counting as an edit.
  EXPECT_FALSE(next.model.IsModified());
}

TEST_F(Editing, ChangingTheMappingsNeitherSavesNorLosesEdits) {
  OpenAndSettle();
  CapitaliseTown();
  KXLayout& orders = *model_.CurrentLayout();
  editor_.Preview();
  // Set after the preview, so this comment is in the layout's member alone. The capitals, the
  // comment and the language all have to outlast the reload.
  orders.comment = "Not yet in the copy";
  model_.options.language = 33;
  Lines going;
  model_.hooks.mapping_going = [&](KXDataMap& mapping) { going.push_back(mapping.Name()); };

  // GBR stays with a new description and other data, GBN and USA go, and WLS is new.
  const Lines mappings = {"GBR,Britain,GBR+GBRNAM", "WLS,Wales,WLS"};
  ASSERT_EQ(model_.ChangeServerKeys([&](KXIni& current) {
    return SectionKeys(current, kDefaultSection).Set("DataMappings", mappings);
  }),
            0);
  ASSERT_EQ(model_.Reload(), 0);

  // The keys were changed in the server's own text and not in the private copy, so no unsaved edit
  // may have slipped into the file.
  EXPECT_THAT(Changes(),
              testing::Each(testing::AnyOf(HasSubstr("DataMappings="), HasSubstr("]+"))));
  // The hook is called for GBR as well, because it runs before it is known which mappings stay.
  EXPECT_THAT(going, ElementsAre("GBR", "GBN", "USA"));
  ASSERT_EQ(model_.DataMaps().size(), 2);
  // With unsaved edits a mapping that stays is reloaded in place, so references to its layouts
  // remain valid.
  EXPECT_EQ(&editor_.Layout("GBR", "Orders"), &orders);
  EXPECT_EQ(orders.owner->GetDescription(), "Britain");
  EXPECT_NE(orders.elements.FindByCode("N11"), nullptr);
  EXPECT_THAT(editor_.Preview(), HasSubstr("ANYTOWN"));
  EXPECT_TRUE(model_.IsModified());

  ASSERT_EQ(model_.Save(), 0);
  EXPECT_EQ(copy_.Value("KXDefault", "DataMappings"), mappings[0] + "\n" + mappings[1]);
  EXPECT_EQ(copy_.Value("KXDefault", "Language"), "33");
  EXPECT_EQ(copy_.Value("Orders", "GBRComment"), "Not yet in the copy");
  // The new mapping has received a default layout, which went out with the save.
  EXPECT_EQ(copy_.Value("KXDefault", "WLSConfigured"), "200");
}

TEST_F(Editing, AReloadWithoutEditsShowsWhatOthersHaveWritten) {
  OpenAndSettle();
  editor_.Layout("GBR", "Orders");
  editor_.Preview();
  // Written as by another program after Open. With no edits to protect, Reload reads everything
  // anew and so finds the layout and the language.
  copy_.Set("Imported", "GBRConfigured", "200");
  copy_.Set("Imported", "GBRAddressLineCount", "1");
  copy_.Set("KXDefault", "Language", "33");

  ASSERT_EQ(model_.Reload(), 0);
  EXPECT_EQ(editor_.Layout("GBR", "Imported").address_lines.size(), 1);
  EXPECT_EQ(model_.options.language, 33);
  EXPECT_FALSE(model_.IsModified());
  EXPECT_EQ(editor_.Preview(), "12 High Street, Anytown, AB1 2CD");

  const std::string before = copy_.Text();
  // What Reload has read must not look like changes to be sent, so this save leaves the file as it
  // is.
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_THAT(copy_.ChangesSince(before), IsEmpty());
}

TEST_F(Editing, ASaveKeepsWhatOthersHaveWrittenMeanwhile) {
  OpenAndSettle();
  CapitaliseTown();
  model_.options.hot_key = CfgTextToKey("ALT+W");
  // The first line competes with the editor's ALT+W, while the third is new and has to be kept.
  copy_.Set("KXDefault", "HotKey", "ALT+Q\nALT+P [Orders,GBR]\nALT+I [Imported,GBR]");
  copy_.Set("Orders", "GBRPasteConvert3", "Yes\nAnytown = A");
  copy_.Set("Orders", "GBRCapitaliseItem", "C11");  // both have changed it
  copy_.Set("Imported", "GBRConfigured", "200");
  copy_.Set("Imported", "GBRAddressLineCount", "1");
  copy_.Set("KXDefault", "NewInstalledData", "gbr,/data/next");
  copy_.SetText("# By hand\n" + copy_.Text());
  const std::string before = copy_.Text();

  ASSERT_EQ(model_.Save(), 0);
  // Ours wins where both have changed the same thing: the main hot key and CapitaliseItem. The
  // remark at the top, NewInstalledData and the layout Imported stay because they appear in no
  // line here.
  EXPECT_THAT(copy_.ChangesSince(before),
              ElementsAre("+[KXDefault]HotKey=ALT+W", "+[Orders]GBRCapitaliseItem=L21",
                          StartsWith("+[Orders]GBRLastEdited="), "-[KXDefault]HotKey=ALT+Q",
                          "-[Orders]GBRCapitaliseItem=C11"));
  // The person is told the other's value that was overwritten.
  EXPECT_THAT(editor_.told, ElementsAre(HasSubstr("\r\n[Orders] GBRCapitaliseItem=C11")));
  // Fetched again by name, since a save that finds foreign changes reads everything anew and
  // earlier references no longer hold.
  EXPECT_EQ(editor_.Layout("GBR", "Imported").address_lines.size(), 1);
  EXPECT_FALSE(model_.IsModified());
}

// In a file that no editor has saved before.
TEST_F(Editing, WhatTheEditorFillsInGivesWayToWhatOthersWrite) {
  // Opened without a settling save, so the default layouts and options that the editor fills in
  // are not in the file when the others write.
  ASSERT_EQ(editor_.Open(), 0);
  CapitaliseTown();
  editor_.Layout("GBR").comment = "Ours";
  const std::pair<const char*, const char*> written[] = {
      {"UIAllowKeyfinder", "No"},    {"MailServer", "mail.example"}, {"AddressLine1", "W60"},
      {"USAConfigured", "200"},      {"USAAddressLineCount", "1"},   {"USAAddressLine1", "W50"},
      {"GBRAddressLine2", "W30,L21"}};
  for (const auto& [key, value] : written) copy_.Set("KXDefault", key, value);

  ASSERT_EQ(model_.Save(), 0);
  for (const auto& [key, value] : written) EXPECT_EQ(copy_.Value("KXDefault", key), value) << key;
  // USAConfigured makes the others' layout USA's own, so none of the editor's lines may be mixed
  // into it.
  EXPECT_EQ(copy_.Value("KXDefault", "USAAddressLine2"), "");
  // GBR has no Configured of its own, so the plain AddressLine1, W60, is taken over under its id,
  // while the GBRAddressLine2 that was written stays.
  EXPECT_EQ(copy_.Value("KXDefault", "GBRAddressLine1"), "W60");
  EXPECT_EQ(copy_.Value("KXDefault", "GBRComment"), "Ours");
  EXPECT_EQ(copy_.Value("KXDefault", "UIShowMenu"), "Yes");
  EXPECT_EQ(copy_.Value("Orders", "GBRCapitaliseItem"), "L21");
  // The model has adopted the other's No instead of keeping the default it started with.
  EXPECT_FALSE(model_.options.allow_key_finder);
}

TEST_F(Editing, SaysThatAnotherHasChosenTheSameHotKeyMeanwhile) {
  OpenAndSettle();
  editor_.Layout("GBR", "Orders").hot_key = CfgTextToKey("ALT+I");
  // Neither side could see the other's choice when making it. The save succeeds all the same and
  // the clash is reported afterwards.
  copy_.Set("KXDefault", "HotKey", "ALT+Q\nALT+P [Orders,GBR]\nALT+I [Letter,GBR]");
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_THAT(editor_.told, ElementsAre(HasSubstr("'ALT+I' already used by GBR/Letter")));
}

TEST_F(Editing, ARenamedLayoutTakesAlongWhatOthersHaveWrittenIntoIt) {
  OpenAndSettle();
  std::string text = copy_.Text();
  // The 18 characters are those of the search text. In their place come a remark, a changed value
  // and a key without the mapping's id.
  text.replace(text.find("GBRPasteLine={Tab}"), 18,
               "; Ask Ann\nGBRPasteLine={Enter}\nTelephone=12");
  copy_.SetText(text);
  ASSERT_EQ(editor_.Layout("GBR", "Orders").Rename(model_, "Bills"), 0);
  ASSERT_EQ(model_.Save(), 0);
  // Apart from the section's heading and the hot key line, the text must be identical, with the
  // remark and the order of the keys as the others left them.
  EXPECT_EQ(copy_.Text(), text.replace(text.find("[Orders]"), 8, "[Bills]")
                              .replace(text.find("[Orders,GBR]"), 12, "[Bills,GBR]"));
}

TEST_F(Editing, ALayoutTakesNoNameThatOthersHaveGivenMeanwhile) {
  OpenAndSettle();
  copy_.Set("Bills", "GBRConfigured", "200");
  copy_.Set("Bills", "GBRAddressLineCount", "1");
  const std::string before = copy_.Text();
  KXLayout& orders = editor_.Layout("GBR", "Orders");
  // The rename works because the private copy does not know the other Bills. The clash comes to
  // light when the save compares it with the file.
  ASSERT_EQ(orders.Rename(model_, "Bills"), 0);
  EXPECT_NE(model_.Save(), 0);
  EXPECT_THAT(editor_.told, ElementsAre(HasSubstr("a layout 'Bills' meanwhile")));
  EXPECT_EQ(copy_.Text(), before);

  // After the failed save the layout object is still the same one, so it can be given another name
  // and saved.
  ASSERT_EQ(orders.Rename(model_, "Our bills"), 0);
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_EQ(editor_.Layout("GBR", "Our bills").address_lines.size(), 4);
  // Both layouts exist now: ours with four lines and the other's with one.
  EXPECT_EQ(editor_.Layout("GBR", "Bills").address_lines.size(), 1);
}

TEST_F(Editing, ALayoutThatOthersHaveRenamedTooStaysWholeUnderBothNames) {
  OpenAndSettle();
  std::string text = copy_.Text();
  // The search finds eight characters but seven are replaced, which keeps the comma before the
  // mapping's id. The hot key thus follows the others' rename.
  text.replace(text.find("[Orders]"), 8, "[Invoices]")
      .replace(text.find("[Orders,"), 7, "[Invoices");
  copy_.SetText(text);
  ASSERT_EQ(editor_.Layout("GBR", "Orders").Rename(model_, "Bills"), 0);
  ASSERT_EQ(model_.Save(), 0);
  // Bills is written out in full as an addition. Invoices and its hot key are left as the others
  // have them.
  EXPECT_THAT(copy_.ChangesSince(text), testing::Each(StartsWith("+[Bills]")));
  EXPECT_EQ(editor_.Layout("GBR", "Bills").address_lines.size(), 4);
}

TEST_F(Editing, ALayoutThatOthersHaveChangedIsNotDeleted) {
  OpenAndSettle();
  copy_.Set("Orders", "GBRPasteLine", "{Enter}");
  KXLayout& orders = editor_.Layout("GBR", "Orders");
  // Deleting takes two steps. The section and its hot key go from the private copy first, while
  // the layout still exists. Then the object goes, as WriteEdits would otherwise write the section
  // again.
  ASSERT_EQ(model_.DeleteLayoutSection(orders), 0);
  orders.owner->RemoveLayout(&orders);
  ASSERT_EQ(model_.Save(), 0);
  // The other's change to PasteLine outweighs the deletion, so the layout comes back whole with
  // its hot key.
  EXPECT_EQ(editor_.Layout("GBR", "Orders").address_lines.size(), 4);
  EXPECT_EQ(copy_.Value("KXDefault", "HotKey"), "ALT+Q\nALT+P [Orders,GBR]");
}

TEST_F(Editing, ADeletedLineLeavesNoKeys) {
  OpenAndSettle();
  KXLayout& orders = editor_.Layout("GBR", "Orders");
  orders.InsertAddressLine({}, 0);
  ASSERT_EQ(model_.Save(), 0);
  // The new first line has pushed the easting to number 6, which the deletion below has to take
  // back.
  EXPECT_EQ(copy_.Value("Orders", "GBRAddressLine6"), "W10,TEasting,GBRGRD.EASTING");
  orders.address_lines.erase(orders.address_lines.begin() + 1);
  ASSERT_EQ(model_.Save(), 0);
  for (const char* key : {"GBRAddressLine6", "GBRPasteLine6", "GBRPasteSelect6"}) {
    // Looks for the names of the keys, because a key left behind with an empty value would read
    // the same as a missing one.
    EXPECT_THAT(kernel::IniKeys(kernel::IniFromText(copy_.Text()), "Orders"),
                Not(testing::Contains(key)));
  }
}

TEST_F(Editing, WhatOthersHaveWrittenForALineFollowsItToItsNewNumber) {
  OpenAndSettle();
  copy_.Set("Orders", "GBRPasteConvert3", "Yes\nAnytown = A");
  // The conversion was written after Open, so the model does not know of it. The save still has to
  // move it from 3 to 4 with its line.
  editor_.Layout("GBR", "Orders").InsertAddressLine({}, 0);
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_EQ(copy_.Value("Orders", "GBRPasteConvert3"), "");
  EXPECT_EQ(copy_.Value("Orders", "GBRPasteConvert4"), "Yes\nAnytown = A");

  copy_.Set("Orders", "GBRPasteConvert4", "Yes\nAnytown = B");
  KXLayout& orders = editor_.Layout("GBR", "Orders");
  std::swap(orders.address_lines[2], orders.address_lines[3]);
  orders.InsertAddressLine({}, static_cast<int>(orders.address_lines.size()));
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_EQ(copy_.Value("Orders", "GBRPasteConvert3"), "Yes\nAnytown = B");
  EXPECT_EQ(copy_.Value("Orders", "GBRPasteConvert4"), "");
}

TEST_F(Editing, WhatIsSaidOfALineFollowsItWhereOthersHaveMovedIt) {
  OpenAndSettle();
  // The others put a new line at number 3, which moves the town to 4, the postcode to 5 and the
  // easting to 6.
  copy_.Set("Orders", "GBRAddressLine3", "W60");
  copy_.Set("Orders", "GBRAddressLine4", "W30,TTown,L21");
  copy_.Set("Orders", "GBRAddressLine5", "W10,TPostcode,C11");
  copy_.Set("Orders", "GBRAddressLine6", "W10,TEasting,GBRGRD.EASTING");
  copy_.Set("Orders", "GBRAddressLineCount", "6");
  editor_.Layout("GBR", "Orders").address_lines[2].after.text = "{Enter}";
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_EQ(copy_.Value("Orders", "GBRPasteLine3"), "");
  EXPECT_EQ(copy_.Value("Orders", "GBRPasteLine4"), "{Enter}");
}

TEST_F(Editing, NothingIsLostThatIsWrittenInTheMiddleOfASave) {
  OpenAndSettle();
  EXPECT_THAT(KeysLostDuringSaves(copy_, editor_), IsEmpty());
}

TEST_F(Editing, CopyRenameAndDeleteLeaveTheKeysOfALongerIdAlone) {
  // GBR_0001 and GBRA begin with GBR, so a mere comparison of prefixes would take their keys for
  // GBR's.
  copy_.Set("KXDefault", "DataMappings", "GBR,UK,GBR\nGBR_0001,Not installed,XXX\nGBRA,Other,GBA");
  copy_.Set("Orders", "GBR_0001AddressLineCount", "3");
  copy_.Set("Orders", "GBRAAddressLineCount", "4");
  copy_.Set("Orders", "GBRPasteConvert3", "Yes\nAnytown = A");
  OpenAndSettle();
  KXLayout& orders = editor_.Layout("GBR", "Orders");

  // Copied before the rename, as `orders` is the layout Bills from the next line on.
  ASSERT_EQ(orders.CopyTo(model_, "Twin"), 0);
  ASSERT_EQ(orders.Rename(model_, "Bills"), 0);
  ASSERT_EQ(model_.Save(), 0);
  auto keys = [&](const char* section) {
    return kernel::IniKeys(kernel::IniFromText(copy_.Text()), section);
  };
  // What does not belong to GBR stays behind in Orders: CountryBase and the keys of the two longer
  // ids.
  EXPECT_THAT(keys("Orders"),
              ElementsAre("CountryBase", "GBR_0001AddressLineCount", "GBRAAddressLineCount"));
  EXPECT_EQ(keys("Twin"), keys("Bills"));
  // The 17 include PasteConvert3, which no page shows. The fixed number keeps two empty sections
  // from passing as equal.
  EXPECT_EQ(keys("Twin").size(), 17);
  EXPECT_EQ(copy_.Value("Bills", "GBRPasteConvert3"), "Yes\nAnytown = A");
  // The hot key moves with the rename, and the copy gets none, since two layouts cannot share it.
  EXPECT_EQ(copy_.Value("KXDefault", "HotKey"), "ALT+Q\nALT+P [Bills,GBR]");

  ASSERT_EQ(model_.DeleteLayoutSection(orders), 0);
  orders.owner->RemoveLayout(&orders);
  EXPECT_TRUE(model_.IsModified());
  ASSERT_EQ(model_.Save(), 0);
  // Covers the hot key line as well as the section.
  EXPECT_THAT(copy_.Text(), Not(HasSubstr("Bills")));
}

TEST_F(Editing, ARenamedLayoutKeepsAllThatHeldForIt) {
  copy_.Set("KXDefault", "HotKey", "ALT+Q\nCtrl+# [Orders,GBR]\nALT+O [Orders,GBR]");
  // Keys without an id hold for any mapping, so the renamed layout must take along those that
  // applied to GBR. FRAAddressLineCount belongs to another id and must not turn into GBRFRA.
  copy_.Set("Orders", "CapitaliseItem", "L21");
  copy_.Set("Orders", "PasteInvertCase", "Yes");
  copy_.Set("Orders", "PasteLine", "{Hidden by the layout's own}");
  copy_.Set("Orders", "FRAAddressLineCount", "1");
  OpenAndSettle();
  KXLayout& orders = editor_.Layout("GBR", "Orders");
  // The second round changes nothing but the case, which must not be refused as a name that is
  // taken.
  for (const char* name : {"bills", "Bills"}) {
    ASSERT_EQ(orders.Rename(model_, name), 0);
    ASSERT_EQ(model_.Save(), 0);
  }

  EXPECT_THAT(editor_.Preview(), HasSubstr("ANYTOWN"));
  EXPECT_THAT(copy_.Text(), AllOf(HasSubstr("\n[Bills]\n"), Not(HasSubstr("GBRFRA"))));
  // The plain key has become one of GBR's own in the new section.
  EXPECT_EQ(copy_.Value("Bills", "GBRPasteInvertCase"), "Yes");
  // The plain PasteLine was hidden by GBR's own key, so its text must not come to light through
  // the rename.
  EXPECT_EQ(copy_.Value("Bills", "GBRPasteLine"), "{Tab}");
  EXPECT_EQ(kernel::Upper(copy_.Value("KXDefault", "HotKey")),
            "ALT+Q\nCTRL+# [BILLS,GBR]\nALT+O [BILLS,GBR]");

  // CAP is also how CapitaliseItem begins, and a comparison of prefixes alone would delete it.
  ASSERT_EQ(model_.DeleteSection("Orders", "CAP"), 0);
  EXPECT_EQ(model_.Keys("Orders").Text("CapitaliseItem"), "L21") << "no key of a mapping CAP";
}

TEST_F(Editing, NamesAndHotKeysAreChecked) {
  copy_.Set("KXDefault", "HotKey",
            "ALT+Q\nALT+P [Orders,GBR]\nAlt+l [Letter,GBN]\nALT+W [Own,WLS]");
  ASSERT_EQ(editor_.Open(), 0);
  // 79 characters are the longest name allowed and 80 are too many. "ORDERS " counts as Orders,
  // because neither case nor the space at the end makes it a different name.
  const std::pair<std::string, LayoutName> names[] = {{std::string(79, 'a'), LayoutName::kUsable},
                                                      {std::string(80, 'a'), LayoutName::kInvalid},
                                                      {"Jo's *", LayoutName::kUsable},
                                                      {"a-b", LayoutName::kInvalid},
                                                      {"", LayoutName::kInvalid},
                                                      {"  ", LayoutName::kInvalid},
                                                      {"kxformatpreview", LayoutName::kInvalid},
                                                      {"ORDERS ", LayoutName::kTaken},
                                                      {"Letter", LayoutName::kTaken},
                                                      {"KXDefault", LayoutName::kTaken}};
  for (const auto& [name, verdict] : names) {
    EXPECT_EQ(model_.CheckLayoutName(name, "GBR"), verdict) << name;
  }
  EXPECT_EQ(model_.CheckLayoutName("Orders", "USA"), LayoutName::kTaken) << "by its CountryBase";
  // With USA listed in CountryBase the same section may serve USA as well, so the name becomes
  // usable.
  ASSERT_EQ(model_.WriteKeyList("Orders", "CountryBase", {"GBR USA"}), 0);
  EXPECT_EQ(model_.CheckLayoutName("Orders", "USA"), LayoutName::kUsable);

  auto objection = [&](const char* key, const KXLayout* edited) {
    std::string message;
    const bool unique = model_.CheckHotKeyUnique(CfgTextToKey(key), edited, message);
    // The result and the message must agree: a text is given exactly when the key is refused.
    EXPECT_EQ(unique, message.empty());
    return message;
  };
  const KXLayout& orders = editor_.Layout("GBR", "Orders");
  EXPECT_THAT(objection("ALT+P", nullptr),
              StartsWith("Hotkey 'ALT+P' already used by GBR/Orders."));
  EXPECT_THAT(objection("ALT+L", &orders), HasSubstr("already used by GBN/Letter."));
  EXPECT_THAT(objection("ALT+Q", &orders), HasSubstr("as main application popup"));
  // A hot key does not clash with its own holder. Null stands for the program, which is why ALT+Q
  // passes on the next line, and having no hot key at all is no clash either.
  EXPECT_EQ(objection("ALT+P", &orders), "");
  EXPECT_EQ(objection("ALT+Q", nullptr), "");
  EXPECT_EQ(objection("", &orders), "");

  // There is no mapping WLS any more.
  EXPECT_EQ(objection("ALT+W", &orders), "");
  ASSERT_EQ(model_.SetLayoutHotKey("Orders", "GBR", CfgTextToKey("ALT+W")), 0);
  // Setting the key drops the layout's old line and the one of the missing mapping. The new line
  // goes to the end, and the others keep their spelling.
  EXPECT_THAT(model_.ReadDefaultKeyList("HotKey"),
              ElementsAre("ALT+Q", "Alt+l [Letter,GBN]", "ALT+W [Orders,GBR]"));
}

TEST_F(Editing, SystemInformationNamesEachDataSetOnce) {
  ASSERT_EQ(editor_.Open(), 0);
  const kernel::List list(kernel::NewTextList());
  model_.AddSystemInfo(list.get());
  const Lines lines = kernel::ListTexts(list.get());
  ASSERT_EQ(lines.size(), 3 * 4);
  EXPECT_THAT(Lines(lines.begin(), lines.begin() + 6),
              ElementsAre("", "United Kingdom Data Info:", "Version:\t15 March 2026",
                          "Copyright:\tSample data", "", "Names Data Info:"));
}

TEST_F(Editing, TheRemoteReadsTheServersFileAndKeepsItsSelection) {
  copy_.Set("KXDefault", "DataMappings", "GBS,All,GBR+GBRNAM+GBRMPS");
  ASSERT_EQ(editor_.Open(), 0);
  CHkcRemote& remote = model_.Remote();
  EXPECT_THAT(remote.ListDataMaps(), ElementsAre("GBS,All,GBR+GBRNAM+GBRMPS"));
  EXPECT_EQ(ListedAdditionalSets(*model_.GetInstalledDataSets().front()).size(), 2);

  copy_.Set("Orders", "GBRNote", "one\ntwo");
  Lines lines;
  // ReadServerKey looks into the server's file as it is now and finds the note written after Open.
  // The private copy does not have it until Reopen.
  ASSERT_EQ(remote.ReadServerKey("Orders", "GBR", "Note", lines), 0);
  EXPECT_THAT(lines, ElementsAre("one", "two"));
  EXPECT_THAT(model_.ReadKeyList("Orders", "GBRNote"), IsEmpty());

  ASSERT_EQ(remote.SelectDataMapByName("gbs"), 0);
  ASSERT_EQ(remote.Reopen(), 0);
  EXPECT_EQ(CfgSettingsSectionOf(remote), "Common");
  EXPECT_EQ(model_.ReadKeyList("Orders", "GBRNote"), lines);
  // Choosing an id that is not listed is no failure, but it leaves no mapping selected.
  ASSERT_EQ(remote.SelectDataMapByName("XXX"), 0);
  EXPECT_EQ(remote.GetSelectedDataMap(), nullptr);
}

TEST_F(Editing, WithoutAFileTheEditorDoesNotStart) {
  std::filesystem::remove(copy_.folder.Path("kxwserve.ini"));
  EXPECT_LT(editor_.Open(), 0);
  EXPECT_EQ(CErrorLog::Instance().GetLastErrorText(), "Cannot initialise Client/Server");
  // Without a file there is no lock to release, and Shutdown must not create one by writing it.
  model_.Shutdown();
  EXPECT_FALSE(copy_.folder.Has("kxwserve.ini"));
}

TEST_F(Editing, AnEmptyOrGarbledFileHasNoCountriesAndLosesNothing) {
  for (const std::string file : {"", "\xFF\xFE rubbish\n[KXDef\n=\n+more\n[Other]\n\x01=\x02\n"}) {
    copy_.SetText(file);
    TestEditor editor;
    // Not a failure: the editor starts without mappings and shows why.
    ASSERT_EQ(editor.Open(), kNoCountries);
    EXPECT_THAT(editor.told,
                ElementsAre(AllOf(StartsWith("Cannot find any configured countries"),
                                  HasSubstr("(InstalledData is incorrect or missing: '')"))));
    EXPECT_EQ(editor.model.Save(), 0);
    // The save may append to the text but has to keep every byte of it in front, unreadable ones
    // included.
    EXPECT_THAT(copy_.Text(), StartsWith(file));
  }
}

TEST_F(Editing, AFileThatTheEngineRefusesGivesTheEnginesReasonAndStaysWhole) {
  const std::string once = copy_.Value("KXDefault", "InstalledData");
  copy_.Set("KXDefault", "InstalledData", (once + "\n" + once).c_str());
  const std::string before = copy_.Text();
  EXPECT_EQ(editor_.Open(), housekeeping::kInvalidConfiguration);
  // Open failed before it took a lock, so Shutdown has nothing to write back.
  model_.Shutdown();
  EXPECT_EQ(copy_.Text(), before);
}

TEST_F(Editing, ASaveReplacesAFileThatHasBecomeOneThatTheEngineRefuses) {
  OpenAndSettle();
  const std::string once = copy_.Value("KXDefault", "InstalledData");
  // The file was accepted when it was opened and became invalid afterwards. The model still has
  // the sound InstalledData, and the save puts it back instead of failing on the text of the
  // others.
  copy_.Set("KXDefault", "InstalledData", (once + "\n" + once).c_str());
  editor_.Layout("GBR", "Orders").comment = "Sound again";
  ASSERT_EQ(model_.Save(), 0);
  EXPECT_EQ(copy_.Value("KXDefault", "InstalledData"), once);
  EXPECT_EQ(copy_.Value("Orders", "GBRComment"), "Sound again");
}

TEST_F(Editing, DamagedLayoutsAreNamedAndSavedAsTheyWere) {
  // One section has no line count, one has counts far beyond any layout, and one asks for form 9.
  // The second [Letter] and the section without a name are not reported, but must survive as well.
  copy_.SetText(copy_.Text() +
                "[No lines]\nGBRConfigured=200\nGBRAddressLine1=W9\n"
                "[Endless]\nGBRConfigured=1\nGBRAddressLineCount=2000000000\n"
                "GBRPasteQueryLen=2000000000\n"
                "[Letter]\nComment=Hidden by the first of that name\n[]\nKey=Without a section\n"
                "[No such form]\nGBRConfigured=200\nGBRAddressLineCount=1\nGBRCDFVariation=9\n");
  const std::string before = copy_.Text();
  OpenAndSettle();
  EXPECT_THAT(editor_.told, ElementsAre("Cannot read layout configuration from server\n\n"
                                        "GBR/No lines\nGBR/Endless\nGBR/No such form"));
  // Unreadable layouts are still in the mapping when the save runs, and their sections must come
  // out unchanged.
  EXPECT_THAT(copy_.ChangesSince(before), testing::Each(StartsWith("+[KXDefault]")));
}

TEST_F(Editing, CountlessLayoutsNeitherStopTheEditorNorAreLost) {
  std::string text = copy_.Text();
  for (int i = 0; i < 1200; ++i) {
    text += "[L" + std::to_string(i) + "]\nGBRConfigured=200\nGBRAddressLineCount=1\n";
  }
  copy_.SetText(text);
  OpenAndSettle();
  // The limit of 1000 counts all of the mapping's layouts, including those of the sample. The
  // sections beyond it are not loaded, and the next check shows that they stay in the file.
  EXPECT_EQ(model_.FindDataMap("GBR")->Layouts().size(), 1000);
  EXPECT_THAT(copy_.ChangesSince(text), testing::Each(StartsWith("+[KXDefault]")));
}

TEST_F(Editing, FiveHundredNewLayoutsComeBackAsTheyWereSaved) {
  ASSERT_EQ(editor_.Open(), 0);
  KXDataMap& mapping = *model_.FindDataMap("GBN");
  for (int i = 0; i < 500; ++i) {
    KXLayout* const layout = mapping.CreateLayout("Layout " + std::to_string(i), i % 2);
    ASSERT_NE(layout, nullptr);
    // Each layout has a width of its own and the two forms alternate, so layouts that were mixed
    // up would be noticed.
    layout->address_lines[0].width = i;
  }
  ASSERT_EQ(model_.Save(), 0);

  TestEditor next;
  next.says_yes = true;
  ASSERT_EQ(next.Open(), 0);
  const KXDataMap& loaded = *next.model.FindDataMap("GBN");
  // The 500 new ones and the default layout, which is why the loop runs to 500 inclusive.
  ASSERT_EQ(loaded.Layouts().size(), 501);
  for (int i = 0; i <= 500; ++i)
    EXPECT_TRUE(loaded.GetLayout(i)->IsSameAs(*mapping.GetLayout(i))) << i;
}

}  // namespace
}  // namespace zelsetup
