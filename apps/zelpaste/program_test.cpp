// The program as its user meets it, from the command line to the saved files.
#include "apps/zelpaste/testing/wizard_user.h"
#include "kernel/error.h"

namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

// Each test has its own folder with a copy of the sample kxwserve.ini. The script passed to Work
// drives the running program, and Work itself expects exit status 0. Expectations placed after
// Work therefore see what the ended program has left on disk.
class Wizard : public testing::Test, public WizardUser {
 protected:
  std::vector<std::string> SavedMappings(const char* key = "GBRPasteConvert3") const {
    return Saved("kxwserve.ini", "Orders", key);
  }
  // With InstallTownMappings: to the page that asks whether entries and outputs are identical.
  void ConfigureUpToMappingType() {
    Click("Configure...");
    // The four pages left behind are keep line, behaviour, keys and keep contents. The keys page
    // takes part because the installed GBR03ItemIndex=No shows up as User defined; with standard
    // behaviour three steps lead to the same page.
    Next(4);
  }
  // The expected question also proves that the program still held unsaved changes.
  void ExitUnsaved() {
    Click("Exit");
    EXPECT_THAT(Answer(forms::kYes).text, StartsWith("You have not saved your changes."));
  }
};

// The two files are written at different moments: Finish already writes zelpaste.ini, while
// kxwserve.ini waits for Save. Anytown is the first entry, so {home} alone reaches it; the others
// add their first letter, as in {home}G for Glen Example.
TEST_F(Wizard, SetsUpALineAndKeepsWhatTheEditorSavedMeanwhile) {
  const std::string labels = "[Labels]\nGBRConfigured=200\n";
  Work([&] {
    EXPECT_EQ(Title(), kMainTitle);
    EXPECT_THAT(Items("Layout:"), ElementsAre("Orders"));
    EXPECT_THAT(Items(kLines), ElementsAre("<no listbox pasting defined>"));
    EXPECT_FALSE(IsEnabled("Configure...") || IsEnabled("Delete"));

    SetUpTowns();
    EXPECT_THAT(Items(kLines), ElementsAre("Line 3: Town"));
    EXPECT_THAT(Saved("zelpaste.ini", "Orders", "GBR03AddressLine"), ElementsAre("W30,TTown,L21"));
    EXPECT_EQ(folder.Read("kxwserve.ini"), SampleServerText()) << "only Save writes it";
    Click("Exit");
    Answer(forms::kNo);

    // The file changes after the wizard has finished but before Save. Writing back just what was
    // read at the start would lose [Labels]; the mappings must instead be put into the newer text,
    // at the end of Orders and ahead of [Labels].
    folder.Write("kxwserve.ini", SampleServerText() + labels);
    SaveAndExit();
  });
  EXPECT_EQ(folder.Read("kxwserve.ini"),
            kernel::FileLines(SampleServerText() +
                              "GBRPasteConvert3=Yes\n+Anytown = {home}\n+Glen Example = {home}G\n"
                              "+Newport Sample = {home}N\n+Samplebury = {home}S\n" +
                              labels));
}

// The added GBRPasteConvert1 still falls into Orders, because the installed text ends in that
// section, and [Labels] comes after it.
TEST_F(Wizard, WhoComesBackToTheWindowFindsWhatTheEditorHasSavedMeanwhile) {
  InstallTownMappings();
  const std::string labels =
      "[Labels]\nGBRConfigured=200\nGBRAddressLineCount=1\nGBRAddressLine1=L21\n";
  Work([&] {
    folder.Write("kxwserve.ini",
                 folder.Read("kxwserve.ini") + "GBRPasteConvert1=Yes\n+Acme = {home}\n" + labels);
    Press("F1");
    Press("Esc");
    EXPECT_THAT(Items("Layout:"), ElementsAre("Orders", "Labels"));
    EXPECT_THAT(Items(kLines), ElementsAre("Line 1: Organisation", "Line 3: Town"));
    EXPECT_EQ(Text(kLines), "Line 3: Town");
    Click("Exit");
  });
}

// The town and the postcode change places while the mappings are still unsaved. The mappings
// belong to the definition W30,TTown,L21 and not to the number 3, so Save stores them under
// GBRPasteConvert4 and the program's own key becomes GBR04AddressLine.
TEST_F(Wizard, FollowsALineThatTheEditorHasMovedMeanwhile) {
  Work([&] {
    SetUpTowns();
    // Built from the sample text alone, since the mappings have not reached kxwserve.ini before
    // Save.
    KXIni others = kernel::IniFromText(SampleServerText());
    ASSERT_EQ(KXIniSetStr(others, "Orders", "GBRAddressLine3", "W10,TPostcode,C11"), 0);
    ASSERT_EQ(KXIniSetStr(others, "Orders", "GBRAddressLine4", "W30,TTown,L21"), 0);
    folder.Write("kxwserve.ini", kernel::IniToText(others));
    Click("Save...");
    Answer();
    EXPECT_THAT(Items(kLines), ElementsAre("Line 4: Town"));
    Click("Exit");
  });
  EXPECT_THAT(SavedMappings(), IsEmpty());
  EXPECT_THAT(SavedMappings("GBRPasteConvert4"), Contains("Samplebury = {home}S"));
  EXPECT_THAT(Saved("zelpaste.ini", "Orders", "GBR04AddressLine"), ElementsAre("W30,TTown,L21"));
}

// Switching indexing off opens the field for the down key, and switching it on again closes the
// field with {tab} in it. The text must survive although it is not in use, and choosing User
// defined a second time must not reset it.
TEST_F(Wizard, AKeyThatWasTypedOutlastsBackAndNext) {
  constexpr char indexing[] = "Use first character indexing", down[] = "Down one item:";
  Work([&] {
    BeginNewLine("Line 3: Town");
    Click("User defined");
    Next();
    Click(indexing);
    Fill(down, "{tab}");
    Click(indexing);
    Next();
    Click(kBack);
    Click(kBack);
    Next();
    Click(kBack);
    Click("User defined");
    Next();
    EXPECT_EQ(Text(down), "{tab}");
    CancelWizard();
    Click("Exit");
  });
}

// Going back and forth on the same line keeps the chosen behaviour and keys, whereas choosing
// another line drops them. Nothing is finished here, so zelpaste.ini must not even come into
// being.
TEST_F(Wizard, BackFollowsTheWayTakenAndCancelWritesNothing) {
  Work([&] {
    Click("New...");
    EXPECT_EQ(Title(), "Add configuration");
    EXPECT_FALSE(IsEnabled(kBack));
    Next();
    DoubleClick("Available paste lines", 1);
    EXPECT_EQ(Answer(forms::kNo).title, "Unsuitable paste line");
    DoubleClick("Available paste lines", 2);

    Click("User defined");
    Next();
    Fill("Select first item:", "{ctrl + home}");
    Next();
    // No contents exist yet, so making new ones is the one choice open.
    EXPECT_TRUE(IsChecked("Create new listbox"));
    EXPECT_FALSE(IsEnabled("Use selected listbox contents") || IsEnabled("--->"));
    Click(kBack);
    EXPECT_EQ(Text("Select first item:"), "{ctrl + home}");
    Click(kBack);
    EXPECT_TRUE(IsChecked("User defined"));
    Click(kBack);
    EXPECT_EQ(Text("Available paste lines"), "Line 3: Town");
    Next();
    EXPECT_TRUE(IsChecked("User defined"));
    Click(kBack);
    Choose("Available paste lines", "Line 4: Postcode");
    Next();
    EXPECT_TRUE(IsChecked("Standard Windows behaviour")) << "another line starts afresh";

    // Esc and closing the window both ask first. No keeps the wizard open, which is why the window
    // can be closed afterwards.
    Press("Esc");
    Answer(forms::kNo);
    CloseWindow();
    EXPECT_EQ(Answer(forms::kYes).text, "Do you really wish to exit the wizard?");
    Click("Exit");
  });
  EXPECT_FALSE(folder.Has("zelpaste.ini"));
}

// Steps back from one page after another and expects the input to be there again, down to single
// mappings that were edited or deleted.
TEST_F(Wizard, WhatWasTypedIsStillThereAfterBackAndNext) {
  const auto back = [this](int pages) {
    for (; pages > 0; --pages) Click(kBack);
  };
  Work([&] {
    Click("New...");
    Next();
    Choose("Available paste lines", "Line 3: Town");
    back(1);
    Next(2);
    Click("User defined");
    Next();
    back(2);
    Next(2);
    // Next would refuse {top}, but Back does not check the keys and keeps them as typed. They must
    // be replaced by {tab} before the script can go on.
    Fill("Select first item:", "{top}");
    back(1);
    Next();
    EXPECT_EQ(Text("Select first item:"), "{top}");
    Fill("Select first item:", "{tab}");
    Next(2);
    AddEntry("AK");
    AddEntry("NY");
    back(1);
    Next();
    EXPECT_THAT(Items(kEntries), ElementsAre("AK", "NY"));
    Next();

    Click("Listbox entries differ from Orvo output");
    Next();
    Choose(kMappings, "NY\t<-\tNY");
    Click("Edit...");
    Fill("Orvo output:", "New York");
    Click("Ok");
    Choose(kMappings, "AK\t<-\tAK");
    Click("Delete");
    // Two pages back lie the contents. The new entry AL gets a mapping of its own on the way
    // forward, NY keeps its edited output, and the deleted AK does not return. AK is still the
    // first entry of the list box, so AL is reached with {tab}A.
    back(2);
    AddEntry("AL");
    Next(2);
    EXPECT_THAT(Items(kMappings), ElementsAre("AL\t<-\tAL", "NY\t<-\tNew York"));
    Next();
    Click("Finish");
    SaveAndExit();
  });
  EXPECT_THAT(SavedMappings(), ElementsAre("Yes", "AL = {tab}A", "New York = {tab}N"));
}

// Each case spoils one field and then puts the valid {tab 2} into it, so the next message can come
// from the next case alone. A refused Next stays on the page and puts the focus on the field at
// fault.
TEST_F(Wizard, KeysThatCannotMoveASelectionAreRefused) {
  const std::tuple<const char*, const char*, const char*> kCases[] = {
      {"Select first item:", "{top}", "first item is not valid.\nBad control name."},
      {"Select first item:", " ", "first item is not valid.\nRequires keypress definition."},
      {"Up one item:", "{up 0}", "up item is not valid.\nRequires character."},
      {"Up one item:", "{=1 up}",
       "up item is not valid.\nCannot use guards on special characters."},
      {"Down one item:", "{down}x", "down item is not valid.\nCannot have multiple characters."}};
  Work([&] {
    BeginNewLine("Line 3: Town");
    Click("User defined");
    Next();
    EXPECT_FALSE(IsEnabled("Up one item:"));
    Click("Use first character indexing");
    for (const auto& [field, keys, message] : kCases) {
      Fill(field, keys);
      Next();
      EXPECT_EQ(Answer().text, std::string("Paste text for ") + message);
      EXPECT_TRUE(HasFocus(field));
      Fill(field, "{tab 2}");
    }

    // With indexing on, the down key is out of use, so even {nonsense} does not stop Next. The
    // entry that begins with blanks is reached with the built-in {down 1} rather than a letter,
    // and its output is stored without the blanks: {tab 2}{down 1}.
    Fill("Down one item:", "{nonsense}");
    Click("Use first character indexing");
    Next();
    EXPECT_FALSE(IsAsked());
    Next();
    AddEntry("Anytown");
    AddEntry("  Old Anytown");
    Next(2);
    Click("Finish");
    SaveAndExit();
  });
  EXPECT_THAT(SavedMappings(), Contains("Old Anytown = {tab 2}{down 1}"));
}

TEST_F(Wizard, MappingsMoveToAnotherLineWithNewKeys) {
  InstallTownMappings();
  Work([&] {
    Click("Configure...");
    EXPECT_EQ(Title(), "Edit configuration");
    Click("I wish to use another pasteline");
    Next();
    // A line that already has mappings is not offered as a target.
    EXPECT_THAT(Items("Available paste lines"), Not(Contains("Line 3: Town")));
    Next();
    EXPECT_TRUE(IsChecked("User defined"));
    Click("Standard Windows behaviour");
    Next(2);
    EXPECT_TRUE(IsChecked("Listbox entries differ from Orvo output"));
    Next(2);
    Click("Finish");
    EXPECT_THAT(Items(kLines), ElementsAre("Line 1: Organisation"));
    SaveAndExit();
  });
  EXPECT_THAT(SavedMappings(), IsEmpty());
  EXPECT_THAT(SavedMappings("GBRPasteConvert1"),
              ElementsAre("Yes", "Anytown = {home}", "Newtown = {home}", "Samplebury = {home}S",
                          "* = {match}"));
  EXPECT_THAT(folder.Read("zelpaste.ini"), Not(HasSubstr("GBR03")));
}

// The stored L11 no longer agrees with the line's L21, so opening the line tells of the change
// from county to town. The file written here also names no contents, which is why the present
// settings cannot be continued.
TEST_F(Wizard, AChangedLineIsPointedOutAndCanBeDeleted) {
  InstallTownMappings();
  folder.Write("zelpaste.ini", "[Orders]\nGBR03AddressLine=L11\n");
  Work([&] {
    DoubleClick(kLines, 0);
    EXPECT_THAT(Answer().text, HasSubstr("From:\tCounty\nTo:\tTown"));
    Next(2);
    EXPECT_FALSE(IsEnabled("I wish to continue using these settings"));
    CancelWizard();

    Click("Delete");
    Answer(forms::kYes);
    // Deleting the last configured line leaves nothing to select, so the focus goes to New...
    // instead.
    EXPECT_TRUE(HasFocus("New..."));
    ExitUnsaved();
  });
  // The deletion was not saved, so kxwserve.ini still has the mappings.
  EXPECT_THAT(SavedMappings(), Not(IsEmpty()));
}

TEST_F(Wizard, ContentsAreChosenEditedAndImported) {
  InstallTownMappings();
  Work([&] {
    BeginNewLine("Line 4: Postcode");
    Next();
    EXPECT_THAT(Prose(), HasSubstr("1 of 2"));
    EXPECT_FALSE(IsEnabled("<---"));
    Press("Right");
    EXPECT_THAT(Prose(), HasSubstr("2 of 2"));
    Press("Left");
    Click("Edit selected listbox contents");
    Next();

    EXPECT_FALSE(IsEnabled("Shift up"));
    // Starting from Yes, No, the shift gives No, Yes with Yes still selected. Insert opens a new
    // row that Esc drops, and Return then opens Yes for editing, which becomes Aye.
    Click("Shift down");
    EXPECT_TRUE(HasFocus(kEntries));
    Press("Insert");
    Press("Esc");
    Press("Return");
    Type("Aye");
    Press("Return");
    EXPECT_THAT(Items(kEntries), ElementsAre("No", "Aye"));

    // The first answer decides between replacing the entries with Yes and appending to them with
    // No; the file is asked for after that. An empty file name stands for cancelling the choice.
    const auto import = [&](forms::ControlId replace, const std::string& file) {
      Click("Import...");
      Answer(replace);
      ChooseFile(file);
    };
    import(forms::kYes, "");
    import(forms::kYes, folder.Write("binary.txt", std::string(4, '\0')));
    EXPECT_THAT(Answer().text, StartsWith("Error while importing file.\n"));
    import(forms::kYes, folder.Write("empty.txt", "\r\n"));
    EXPECT_THAT(Answer().text, StartsWith("This file has no entries"));
    import(forms::kNo, folder.Write("more.txt", "Maybe\r\n\r\n"));
    EXPECT_THAT(Items(kEntries), ElementsAre("No", "Aye", "Maybe"));
    import(forms::kYes, folder.Write("greek.txt", "Αθήνα\r\n"));
    EXPECT_THAT(Answer().text, HasSubstr("\n?????\n"));
    import(forms::kYes, folder.Path("more.txt"));
    Click("Delete line");
    EXPECT_THAT(EmptyText(kEntries), StartsWith("No entries yet."));
    EXPECT_FALSE(IsEnabled(kNext));

    AddEntry("Never");
    Next(2);
    Click("Finish");
    ExitUnsaved();
  });
  // Finish stored the contents at once, so leaving without Save does not undo them.
  EXPECT_THAT(Saved("zelpaste.ini", "ListboxLayout1", "ListboxText"), ElementsAre("Never"));
}

// Mappings follow their entry and not its position. With Abbey in front, Samplebury moves from
// {down 2} to {down 3}; had the cancelled Mistake stayed in the list, it would be {down 4}.
TEST_F(Wizard, AnEditOfTheContentsMovesTheMappingsAlongUnlessItIsCancelled) {
  InstallTownMappings();
  const auto add_in_front = [this](const char* entry) {
    Click("Configure...");
    Next(3);
    Click("I wish to use different settings");
    Next();
    Click("Edit selected listbox contents");
    Next();
    // A new entry goes below the selected one, here the first, so a single shift up brings it to
    // the front.
    AddEntry(entry);
    Click("Shift up");
    Next();
  };
  Work([&] {
    add_in_front("Mistake");
    CancelWizard();
    add_in_front("Abbey");
    Next(2);
    Click("Finish");
    SaveAndExit();
  });
  EXPECT_THAT(Saved("zelpaste.ini", "ListboxLayout2", "ListboxText"),
              ElementsAre("Abbey", "Anytown", "Newport Sample", "Samplebury"));
  EXPECT_THAT(SavedMappings(), ElementsAre("Yes", "Abbey = {home}", "Anytown = {home}{down 1}",
                                           "Newtown = {home}{down 1}",
                                           "Samplebury = {home}{down 3}", "* = {match}"));
}

// Of the 40 sections announced, 32 can be chosen from. At that limit creating another is closed
// and editing becomes the choice.
TEST_F(Wizard, NoMoreContentsAreMadeThanCanBeChosenFrom) {
  folder.Write("zelpaste.ini", "[KXDefault]\nLayoutSections=40\n");
  Work([&] {
    BeginNewLine("Line 3: Town");
    Next();
    EXPECT_THAT(Prose(), HasSubstr("1 of 32"));
    EXPECT_FALSE(IsEnabled("Create new listbox"));
    EXPECT_TRUE(IsChecked("Edit selected listbox contents"));
    CancelWizard();
    Click("Exit");
  });
}

// Covers the refusals first, in one dialog that stays open, then a wildcard, an unchanged edit and
// a deletion. NEWTOWN collides with Newtown because case does not count. The last case is too long
// by its sum: 252 for the output, 3 for the equals sign with its blanks and 1 for the key make
// 256.
TEST_F(Wizard, AMappingIsCheckedBeforeItIsStored) {
  const std::tuple<std::string, const char*, const char*> kCases[] = {
      {"a=b", "x", "You cannot use the = character"},
      {" ", "x", "You must specify text in the Orvo output field."},
      {"a*b", "x", "You can only use the * character"},
      {"Glen*", " ", "You must specify text in the mapping field."},
      {"Glen*", "{ctrl + pgdn}{shift + a}{alt + 1}{wait 9}{match}{entr}",
       "There is no key {entr}.\nPlease correct it."},
      {"NEWTOWN", "x", "Entry already exists."},
      {std::string(252, 'a'), "x", "The output and its keypresses are too long"}};
  InstallTownMappings();
  Work([&] {
    ConfigureUpToMappingType();
    Next();
    Click("Add...");
    for (const auto& [output, keys, message] : kCases) {
      Fill("Orvo output:", output);
      Fill(kKeysField, keys);
      Press("Return");
      EXPECT_THAT(Answer().text, StartsWith(message));
      // The cases with x as keys are at fault in the output, the others in the keys. The
      // comparison goes through std::string because comparing two const char pointers would
      // compare addresses.
      EXPECT_TRUE(keys == std::string("x") ? HasFocus("Orvo output:") : HasFocus(kKeysField));
    }
    // A star at the end of the output is accepted. Choosing an entry fills in its keys,
    // {home}{down 1} for the second one.
    Fill("Orvo output:", "New*");
    Click("Map to listbox item:");
    Choose(kEntryChoice, "Newport Sample");
    EXPECT_EQ(Text(kKeysField), "{home}{down 1}");
    Click("Ok");
    EXPECT_EQ(Text(kMappings), "Newport Sample\t<-\tNew*");

    // The rows are now Anytown, Newtown, New*, Samplebury and *, so row 3 is Samplebury. Its keys
    // {home}{down 2} are traced back to the entry, and Ok without a change must not report the
    // mapping as its own duplicate.
    DoubleClick(kMappings, 3);
    EXPECT_EQ(Text(kEntryChoice), "Samplebury");
    Click("Ok");
    Choose(kMappings, 0);
    Press("Delete");
    Next();
    Click("Finish");
    SaveAndExit();
  });
  EXPECT_THAT(SavedMappings(), ElementsAre("Yes", "Newtown = {home}", "New* = {home}{down 1}",
                                           "Samplebury = {home}{down 2}", "* = {match}"));
}

// The second round walks through the mappings page without touching it. That page must not fill in
// a mapping for Samplebury again merely because the entry has none.
TEST_F(Wizard, AMappingThatWasDeletedStaysAwayWhenTheLineIsConfiguredAgain) {
  Work([&] {
    SetUpTowns();
    Click("Configure...");
    Next(3);
    Click("Listbox entries differ from Orvo output");
    Next();
    Choose(kMappings, "Samplebury\t<-\tSamplebury");
    Click("Delete");
    Next();
    Click("Finish");
    Click("Configure...");
    Next(5);
    Click("Finish");
    SaveAndExit();
  });
  EXPECT_THAT(SavedMappings(), Not(Contains(StartsWith("Samplebury"))));
}

// Going over to identical outputs would drop Newtown and *, so it needs a Yes. The later addition
// of Upton raises no such question, since the mappings already equal the entries, and the new
// entry is mapped without being asked for.
TEST_F(Wizard, IdenticalMapsEveryEntryButAsksBeforeMappingsAreLost) {
  InstallTownMappings();
  Work([&] {
    ConfigureUpToMappingType();
    Click("Listbox entries identical to Orvo output");
    Next();
    EXPECT_EQ(Answer(forms::kNo).title, "Settings will be lost");
    Next();
    Answer(forms::kYes);
    Click("Finish");

    Click("Configure...");
    Next(3);
    Click("I wish to use different settings");
    Next();
    Click("Edit selected listbox contents");
    Next();
    Choose(kEntries, "Samplebury");
    AddEntry("Upton");
    Next(2);
    Click("Finish");
    SaveAndExit();
  });
  EXPECT_THAT(SavedMappings(),
              ElementsAre("Yes", "Anytown = {home}", "Newport Sample = {home}{down 1}",
                          "Samplebury = {home}{down 2}", "Upton = {home}{down 3}"));
}

// Generated outputs are kept for the line being set up, so the mapping dialog can offer them, but
// another line starts with none.
TEST_F(Wizard, GeneratedOutputsAreComparedAndOffered) {
  InstallTownMappings();
  Work([&] {
    ConfigureUpToMappingType();
    Press("Alt+C");
    EXPECT_FALSE(IsEnabled("Compare"));
    Click("Generate...");
    EXPECT_EQ(Text(kDepthField), "3");
    // Up raises the depth from 3 to 4, which brings the warning. After No the focus returns to the
    // depth so that it can be changed.
    Press("Up");
    Press("Return");
    EXPECT_THAT(Answer(forms::kNo).text, StartsWith("The search level is deep."));
    EXPECT_TRUE(HasFocus(kDepthField));
    Click("Cancel");
    EXPECT_THAT(EmptyText("Sorted Orvo output"), HasSubstr("Generate"));

    Generate("Generate...");
    EXPECT_EQ(Answer().title, "Different list elements");
    // The comparison stops at the first difference: both lists begin with Anytown, and the second
    // rows differ.
    EXPECT_EQ(Text("Sorted listbox entries"), "Newport Sample");
    EXPECT_EQ(Text("Sorted Orvo output"), "Glen Example");
    Press("Return");

    Next();
    Click("Add...");
    DoubleClick(kGeneratedOutputs, 0);
    EXPECT_EQ(Text("Orvo output:"), "Anytown");
    Generate("Generate");
    Press("Down");
    Press("Return");
    EXPECT_EQ(Text("Orvo output:"), "Glen Example");
    Click("Cancel");
    CancelWizard();

    BeginNewLine("Line 4: Postcode");
    Next(2);
    Click("Compare...");
    EXPECT_THAT(Items("Sorted Orvo output"), IsEmpty());
    // Here the refusal comes straight from Generate..., before a depth is asked for.
    Click("Generate...");
    EXPECT_THAT(Answer().text, EndsWith("too many results."));
    Click("Ok");
    CancelWizard();
    Click("Exit");
  });
}

// Entry A0 is reached with {home}, and each later one needs another A. For A242 the line has 4 + 3
// + 6 + 242 = 255 characters and still fits; A243 needs 256 and is left out whole, because
// shortened keys would select the wrong entry.
TEST_F(Wizard, MappingsThatAreTooLongAreNamedAndNeverCut) {
  std::string entries = "[KXDefault]\nLayoutSections=1\n[ListboxLayout1]\nListboxText=A0\n";
  for (int i = 1; i <= 243; ++i) entries += "+A" + std::to_string(i) + "\n";
  folder.Write("zelpaste.ini", entries);
  Work([&] {
    BeginNewLine("Line 3: Town");
    Next(3);
    Click("Finish");
    // No returns to the last page with nothing lost, so Finish can be clicked again.
    EXPECT_THAT(Answer(forms::kNo).text, HasSubstr(":\n\nA243\n\n"));
    Click("Finish");
    Answer(forms::kYes);
    SaveAndExit();
  });
  EXPECT_THAT(SavedMappings(), Contains("A242 = {home}" + std::string(242, 'A')));
  EXPECT_THAT(SavedMappings(), Not(Contains(StartsWith("A243"))));
}

TEST_F(Wizard, AFileThatCannotBeWrittenIsNamedAndTheOtherOneIsSaved) {
  Work([&] {
    // A folder under the file's name makes writing it fail. It is made after the start, so that
    // the program begins without it.
    std::filesystem::create_directory(folder.Path("zelpaste.ini"));
    SetUpTowns();
    EXPECT_EQ(Answer().title, "INI save error");
    Click("Save...");
    EXPECT_THAT(Answer().text, AllOf(StartsWith("The listbox pasting has been saved, but"),
                                     HasSubstr("zelpaste.ini\nFile cannot be created")));

    // With kxwserve.ini gone, Save must report a failure and keep the deletion as unsaved.
    std::filesystem::rename(folder.Path("kxwserve.ini"), folder.Path("moved.ini"));
    Click("Delete");
    Answer(forms::kYes);
    Click("Save...");
    EXPECT_THAT(Answer().text, AllOf(HasSubstr("save failed"), HasSubstr("kxwserve.ini\nFile")));
    // The name has to be back before the end, since the last expectation reads the file. It still
    // holds the mappings of the first Save.
    std::filesystem::rename(folder.Path("moved.ini"), folder.Path("kxwserve.ini"));
    ExitUnsaved();
  });
  EXPECT_THAT(SavedMappings(), Contains("Samplebury = {home}S"));
}

TEST_F(Wizard, HelpStaysOpenAndFollowsThePages) {
  // Returns to the given window before it hands over the line, because the clicks that follow act
  // on the current window.
  const auto first_help_line = [this](const char* back_to) {
    SwitchTo(kHelpTitle);
    const std::string line = Items(kHelpLines).front();
    SwitchTo(back_to);
    return line;
  };
  Work([&] {
    Press("F1");
    EXPECT_EQ(first_help_line(kMainTitle), "---- List box configuration ------");
    Click("New...");
    EXPECT_EQ(first_help_line("Add configuration"), "No help exists for this form.");
    Next(2);
    EXPECT_EQ(first_help_line("Add configuration"), "---- Choosing list box behaviour -");

    SwitchTo(kHelpTitle);
    Click("Ok");
    EXPECT_THAT(Windows(), ElementsAre(kMainTitle, "Add configuration"));
    // The help is opened again and left open, so that cancelling the wizard and leaving the
    // program are tried with it on the screen.
    Click("Help");
    SwitchTo("Add configuration");
    CancelWizard();
    Click("Exit");
  });
}

TEST_F(Wizard, WhatItCannotUseOnTheCommandLineBringsTheUsage) {
  for (const auto& [argument, status] :
       {std::pair{"-HELP", 0}, {"orders", 0}, {"-NOSUCH", kUnknownOption}}) {
    // Uses Start and not Work, since Work names a server file and expects status 0. The main form
    // does not appear here; the script just answers the usage box.
    EXPECT_EQ(Start({argument}, [&] { EXPECT_EQ(Answer().title, "Valid command-line options"); }),
              status);
  }
}

TEST_F(Wizard, AMissingServerFileIsAskedFor) {
  const std::string missing = "-FILE:" + folder.Path("none");
  // Cancelling the file choice ends the program with an error status, while choosing a file lets
  // it start, even on an empty one with no countries.
  EXPECT_EQ(Start({missing}, [&] { EXPECT_EQ(ChooseFile(""), "Select INI file"); }),
            kConfigurationUnreadable);
  EXPECT_EQ(0, Start({missing}, [&] {
              ChooseFile(folder.Write("empty.ini", ""));
              EXPECT_THAT(Title(), EndsWith(" - EMPTY.INI"));
              EXPECT_EQ(Text("Country:"), "<no countries defined>");
              EXPECT_FALSE(IsEnabled("New...") || IsEnabled("Save...") || IsEnabled("Layout:"));
              Press("Esc");
            }));
}

}  // namespace
