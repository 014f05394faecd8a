// The pages at the two ends of the wizard: which paste line is set up, and storing it at the
// finish.
#include <algorithm>

#include "apps/zelpaste/logic/item_analysis.h"
#include "apps/zelpaste/logic/line_settings.h"
#include "apps/zelpaste/logic/lists.h"
#include "apps/zelpaste/logic/mappings.h"
#include "apps/zelpaste/pages/page.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

class WizardIntro : public Page {
 public:
  explicit WizardIntro(PageSetting setting) : Page(setting, {"WizardIntro", kNext}) {}

 private:
  void AddContent() override {
    Say(0, {"You will be taken through a series of steps in",
            "order to provide the information required to", "set-up list box pasting."});
    Say(Above(3),
        {"This should be performed only after running the", "main configuration program."});
    Say(Above(5),
        {"This utility requires you to specify the exact",
         "format of the list box to be pasted into, and",
         "then will calculate the mappings between the", "Orvo output and the list box items."});
  }
};

class LinePage : public Page {
 protected:
  using Page::Page;

  void AddIntroduction(const char* caption) {
    Say(0, {"You can configure any line of the currently", "selected Orvo layout to paste into a",
            "listbox or combo box."});
    Say(Above(3),
        {"Please choose the line within the currently",
         "selected layout that will be configured to paste", "into a listbox or combo box."});
    Group(6, 27, 7, 41, caption);
  }

  // A new line starts afresh. One that is moved takes its keys and mappings along.
  void Take(const LSTPasteLine& line) {
    const bool is_another = line.number != state_.wizardLine.number;
    if (is_another) state_.ghOutputText.clear();
    if (is_another && state_.mode == Mode::kNew) {
      LSTReadLineKeys(state_);
      state_.madeFor.reset();
      session_.choices.clear();
    }
    state_.wizardLine = line;
    state_.addressLine = CurrentAddressLine(state_, line.number);
  }
};

class WizardForm1 : public LinePage {
 public:
  explicit WizardForm1(PageSetting setting) : LinePage(setting, {"WizardForm1", kLines}) {
    SetListButtons({.activate = kNext});
  }

 private:
  enum : ControlId { kLines = kFirstOwnId };

  void AddContent() override {
    AddIntroduction("Available paste lines");
    ListBox(kLines, 7, 29, 5, 37, rows_);
  }

  void Fill() override {
    const auto chosen =
        std::ranges::find(ghWizard1Paste, state_.wizardLine.number, &LSTPasteLine::number);
    if (chosen != ghWizard1Paste.end()) Show(kLines, rows_, chosen - ghWizard1Paste.begin());
  }

  int32_t OnNext() override {
    const LSTPasteLine& line = ghWizard1Paste[Selected(kLines)];
    const std::string question = std::string(kUnsuitableText) +
                                 "\n\nIt is advisable to have only a single fixed object on\n"
                                 "the pasteline for listbox pasting. This is set in the\n"
                                 "main configuration program.\n\nDo you want to continue?";
    if (line.unsuitable && !IsSure(question, kUnsuitableTitle)) return 0;
    Take(line);
    return kGoOn;
  }

  void OnBack() override { Take(ghWizard1Paste[Selected(kLines)]); }

  // No way leads here when there is no such line.
  const std::vector<LSTPasteLine> ghWizard1Paste = PasteLinesWhere(state_, false);
  const Rows rows_{ghWizard1Paste, &LSTPasteLine::text};
};

class WizardForm2 : public LinePage {
 public:
  explicit WizardForm2(PageSetting setting) : LinePage(setting, {"WizardForm2", kFirstChoice}) {}

 private:
  enum : ControlId { kLine = kFirstOwnId };
  static constexpr int kLongestLineText = 256;

  void AddContent() override {
    AddIntroduction("Chosen paste line");
    Edit(kLine, 7, 29, 37, kLongestLineText, forms::kReadOnly);
    Choice(kFirstChoice, 9, "&I wish to continue using this pasteline");
    Choice(kSecondChoice, 10, "I &wish to use another pasteline");
  }

  void Fill() override {
    const uint32_t chosen = state_.wizardLine.number;
    Check(chosen == 0 || chosen == state_.selectedLine.number ? kFirstChoice : kSecondChoice);
    Enable(kSecondChoice, !PasteLinesWhere(state_, false).empty());
    SetText(kLine, state_.selectedLine.text);
  }

  int32_t OnNext() override {
    if (Chosen() == kFirstChoice) Take(state_.selectedLine);
    return kGoOn;
  }
};

class WizardForm10 : public Page {
 public:
  explicit WizardForm10(PageSetting setting)
      : Page(setting, {.name = "WizardForm10", .focus = kNext, .next = "&Finish"}) {}

 private:
  void AddContent() override {
    Say(0, {"The configuration of the pasteline", "is now complete. The changes will not",
            "be saved until you click the", "save button in the main window."});
    Say(Below(3), {"Click the finish button to continue, or", "the back button to readjust the",
                   "current configuration."});
  }

  int32_t OnNext() override {
    if (!MayLeaveOutLongMappings()) return 0;
    SaveLineKeys();

    // The mappings may be moving to another line.
    const bool has_moved =
        state_.mode == Mode::kConfigure && state_.selectedLine.number != state_.wizardLine.number;
    KXStatus status = LSTWriteMappings(state_);
    if (status == 0 && has_moved) status = LSTDeleteMappings(state_);
    if (status == 0) status = MoveMappingsOfOthers(state_);
    if (status == 0) return kGoOn;
    LogFailure("Error while saving settings to INI environment.", status);
    return status;
  }

  bool MayLeaveOutLongMappings() const {
    std::vector<std::string> outputs;
    for (const LSTMapping& mapping : state_.ghListMapping) {
      if (!FitsItsLine(mapping)) outputs.push_back(mapping.output);
    }
    return outputs.empty() ||
           IsSure("The mappings of these outputs are too long to be stored:\n\n" +
                      FirstOf(outputs) +
                      "\nA down key such as {down}, without first character indexing,\n"
                      "gives shorter ones. Do you want to finish without them?",
                  "Mappings too long");
  }

  // The mappings are worth having without it, so a failure stops nothing.
  void SaveLineKeys() {
    KXStatus status = LSTWriteLineKeys(state_);
    if (status == 0) status = SaveOwnFile(state_);
    if (status == 0) return;
    Warn("Error while saving settings to INI file.   \"" + state_.ownPath +
             "\"\n\nError: " + LogFailure("Error while saving to INI.", status) +
             "\n\nChanges made to listbox contents and traversal keys will be lost upon exit.",
         "INI save error");
  }
};

}  // namespace

std::unique_ptr<Page> NewIntroPage(PageSetting setting) {
  return std::make_unique<WizardIntro>(setting);
}
std::unique_ptr<Page> NewChooseLinePage(PageSetting setting) {
  return std::make_unique<WizardForm1>(setting);
}
std::unique_ptr<Page> NewKeepLinePage(PageSetting setting) {
  return std::make_unique<WizardForm2>(setting);
}
std::unique_ptr<Page> NewFinishPage(PageSetting setting) {
  return std::make_unique<WizardForm10>(setting);
}

}  // namespace zelpaste
