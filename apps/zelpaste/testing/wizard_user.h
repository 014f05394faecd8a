// A person who runs the program on a copy of the sample installation. Only tests include this.
#pragma once

#include <gmock/gmock.h>

#include "apps/forms/testing/form_user.h"
#include "apps/zelpaste/program.h"
#include "apps/zelpaste/testing/sample_state.h"
#include "kernel/files/file.h"

class WizardUser : public FormUser {
 public:
  static constexpr char kMainTitle[] = "Listbox pasting configuration - KXWSERVE.INI";
  static constexpr char kLines[] = "Listbox pasting defined";
  static constexpr char kEntries[] = "Listbox contents";
  static constexpr char kMappings[] = "Listbox mapping from output";
  static constexpr char kHelpTitle[] = "Listbox pasting help";
  // Controls without a caption of their own.
  static constexpr int kHelpLines = 1, kDepthField = 1, kEntryChoice = 4, kKeysField = 5,
                       kGeneratedOutputs = 6;
  static constexpr char kNext[] = "Next >";
  static constexpr char kBack[] = "< Back";

  explicit WizardUser(Look look = Look::kLight) : FormUser(look) {
    folder.Write("kxwserve.ini", SampleServerText());
  }

  // The towns of line 3 are set up, and are stepped to with the down key.
  void InstallTownMappings() const {
    folder.Write("kxwserve.ini",
                 SampleServerText() +
                     "GBRPasteConvert3=Yes\n+Anytown = {home}\n"
                     "+Newtown = {home}\n+Samplebury = {home}{down 2}\n+* = {match}\n");
    folder.Write("zelpaste.ini",
                 "[KXDefault]\nLayoutSections=2\n"
                 "[ListboxLayout1]\nListboxText=Yes\n+No\n"
                 "[ListboxLayout2]\nListboxText=Anytown\n+Newport Sample\n+Samplebury\n"
                 "[Orders]\nGBR03ItemIndex=No\nGBR03ContentsIndex=2\nGBR03AddressLine=L21\n");
  }

  KXStatus Start(std::vector<std::string> options, const std::function<void()>& script) {
    options.insert(options.begin(), {"zelpaste", "-INI:" + folder.Path("zelpaste.ini")});
    std::vector<char*> argv;
    for (std::string& option : options) argv.push_back(option.data());
    return Run([&] { return LSTMain(static_cast<int>(argv.size()), argv.data()); }, script);
  }

  // The script begins in the main form, on the first layout that there is: Orders.
  void Work(const std::function<void()>& script) {
    EXPECT_EQ(0, Start({"-FILE:" + folder.Path("kxwserve.ini")}, script));
  }

  void Next(int pages = 1) {
    for (; pages > 0; --pages) Click(kNext);
  }
  // To the page on the list box's behaviour.
  void BeginNewLine(const std::string& line) {
    Click("New...");
    Next();
    Choose("Available paste lines", line);
    Next();
  }
  void AddEntry(const std::string& entry) {
    Click("Add line...");
    Type(entry);
    Press("Return");
  }
  void Generate(const char* button) {
    const std::string title = Title();
    Click(button);
    Click("Go");
    WaitUntil([&] { return IsAsked() || Title() == title; });
  }
  void CancelWizard() {
    Click("Cancel");
    Answer(forms::kYes);
  }
  void SaveAndExit() {
    Click("Save...");
    EXPECT_EQ(Answer().text, "Listbox pasting configuration saved successfully.");
    Click("Exit");
  }

  // From the main form to the finish.
  void SetUpTowns() {
    BeginNewLine("Line 3: Town");
    Next(2);
    for (const char* town : {"Anytown", "Glen Example", "Newport Sample", "Samplebury"})
      AddEntry(town);
    Next(2);
    Click("Finish");
  }

  std::vector<std::string> Saved(const char* file, const char* section, const char* key) const {
    KXIni ini = kernel::IniFromText(folder.Read(file));
    return kernel::IniLines(ini, section, key);
  }

  const TestFolder folder;
};
