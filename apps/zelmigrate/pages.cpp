#include "apps/zelmigrate/pages.h"

#include <algorithm>

#include "apps/zelmigrate/log_viewer.h"
#include "apps/zelmigrate/old_files.h"
#include "kernel/list.h"

namespace migration {

namespace {

using namespace forms;

constexpr char kPageTitle[] = " UK V3 to V6 Layout Import Utility";
constexpr char kIntroduction[] =
    "This utility extracts the layouts and standard configuration\n"
    "settings from a UK V3 configuration file and recreates them\n"
    "as closely as possible in a Zim V6 configuration file.\n\n"
    "It is recommended that you import any UK files AFTER\n"
    "activating all country databases which you intend to use.\n\n"
    "The utility can also be run entirely from the command line,\n"
    "\"ZELMIGRATE -help\" gives more information.";

constexpr int kPageColumns = 70, kPageRows = 12, kButtonCells = 10;
constexpr int kFileRow = 3;
constexpr int kLongestFileName = 4095;

enum PageControl : ControlId {
  kInputProse = 1,  // three lines
  kInputLabel = 4,
  kInputField,
  kInputBrowse,
  kCandidatesLabel,
  kCandidates,
  kOutputLabel,
  kOutputProse,  // three lines
  kOutputField = 13,
  kOutputBrowse,
  kBackupLabel,
  kBackupProse,  // three lines
  kBackupField = 19,
  kBackupBox,
};

constexpr std::pair<ControlId, const char*> kStatusTexts[] = {
    {kInputLabel, "Name of input UK configuration file"},
    {kInputField, "Name of input UK configuration file"},
    {kInputBrowse, "Choose an input file/directory"},
    {kCandidates, "Select an existing configuration file"},
    {kOutputLabel, "Name of output V6 configuration"},
    {kOutputField, "Name of output V6 configuration"},
    {kOutputBrowse, "Choose an output file/directory"},
    {kBackupLabel, "Output file backup filename"},
    {kBackupField, "Output file backup filename"},
    {kNext, "Proceed to next stage"},
    {kFinish, "Proceed with import of UK configuration file"},
    {kAbandon, "Abandon import"},
};

// What both pages have: a paragraph, rows with a file name, the buttons and the status line.
class Page {
 public:
  Page(Run& run, const char* widest_label)
      : run_(run),
        field_column_(FRMTextWidth(widest_label) + 2),
        field_width_(kPageColumns - field_column_ - kButtonCells - 3) {}
  virtual ~Page() = default;

  // A PageResult or an error. Closing the window abandons the import.
  KXStatus Show(ControlId focus) {
    const Level level;
    form_ = FRMCreateForm(kDialog | kStatusLine | kCentred, 1, 1, kPageRows, kPageColumns,
                          kPageTitle, [this](FormHandle, ControlId control, Event event, intptr_t) {
                            return OnEvent(control, event);
                          });
    if (form_ == nullptr) return kCannotDisplayForm;
    RETURN_IF_ERROR(AddControls());
    const int32_t result = FRMRunForm(form_, focus);
    return result != 0 ? result : kAbandon;
  }

 protected:
  virtual KXStatus AddControls() = 0;
  virtual void OnChanged(ControlId control) = 0;
  // What the page ends with, or 0.
  virtual int32_t OnPressed(ControlId control) = 0;

  KXStatus AddParagraph(ControlId first, int row, const char* const (&lines)[3]) {
    constexpr uint32_t kEvenlySpaced[] = {kTopDown, 0, kTopUp};
    for (int i = 0; i < 3; ++i) {
      RETURN_IF_ERROR(FRMAddText(form_, static_cast<ControlId>(first + i), kEvenlySpaced[i],
                                 row + i, 1, kPageColumns - 2, lines[i]));
    }
    return 0;
  }

  KXStatus AddFileField(ControlId label, const char* caption, ControlId field, int row,
                        const std::string& name) {
    RETURN_IF_ERROR(FRMAddText(form_, label, kLabel, row, 1, field_column_ - 1, caption));
    RETURN_IF_ERROR(FRMAddEdit(form_, field, kRightIn | kFileName, row, field_column_, field_width_,
                               kLongestFileName));
    return FRMSetValue(form_, field, name);
  }

  int ColumnBehindField() const { return field_column_ + field_width_ + 1; }

  KXStatus AddBrowseButton(ControlId id) {
    return FRMAddButton(form_, id, kRightOut, kFileRow, ColumnBehindField(), kButtonCells,
                        "B&rowse");
  }

  KXStatus AddFoot(bool can_go_back, ControlId forward, const char* caption) {
    constexpr int kRow = kPageRows - 1, kWidth = kButtonCells + 2;
    RETURN_IF_ERROR(
        FRMAddButton(form_, kBack, can_go_back ? 0 : kDisabled, kRow, 1, kWidth, "<&Back"));
    RETURN_IF_ERROR(
        FRMAddButton(form_, forward, kEnterButton, kRow, kButtonCells + 7, kWidth, caption));
    return FRMAddButton(form_, kAbandon, kEscapeButton, kRow, kPageColumns - kButtonCells - 3,
                        kWidth, "Cancel");
  }

  void Browse(const char* title, ControlId field) {
    std::string name;
    const int32_t answer = FRMFileDialog(title, "ini", "Configuration files (*.ini)", kMustExist,
                                         TextOf(form_, field), &name);
    if (answer != kOk) return;
    FRMSetValue(form_, field, name);
    OnChanged(field);
    FRMSetFocus(form_, field);  // where Enter goes on; on the button it would browse again
  }

  Run& run_;
  FormHandle form_ = nullptr;

 private:
  int32_t OnEvent(ControlId control, Event event) {
    if (event == kFocusGained || event == kHover) ShowStatus(control, event == kFocusGained);
    if (event == kChanged) OnChanged(control);
    if (event != kPressed && event != kItemActivated) return 0;
    if (control != kAbandon) return OnPressed(control);
    const bool is_sure =
        FRMMessageBox("Are you sure?", "Quit import utility", kYesNoBox | kQuestionIcon) == kYes;
    return is_sure ? kAbandon : 0;
  }

  // Where the mouse finds no text, that of the control with the focus comes back.
  void ShowStatus(ControlId control, bool has_focus) {
    const auto* row =
        std::ranges::find(kStatusTexts, control, [](auto& text) { return text.first; });
    const char* text = row != std::end(kStatusTexts) ? row->second : focus_text_;
    if (has_focus) focus_text_ = text;
    FRMSetStatusText(form_, kPlainStatus, text);
  }

  const int field_column_, field_width_;
  const char* focus_text_ = "";
};

class MIGInputPage : public Page {
 public:
  MIGInputPage(Run& run, KXList* candidates)
      : Page(run, "Output File: "), candidates_(candidates) {}

 private:
  KXStatus AddControls() override {
    RETURN_IF_ERROR(
        AddParagraph(kInputProse, 0,
                     {"Enter the name of the UK configuration file to be imported.",
                      "You can select one of the automatically detected files from the list",
                      "shown below, or alternatively type or browse for the file manually."}));
    RETURN_IF_ERROR(
        AddFileField(kInputLabel, "&Input File:", kInputField, kFileRow, run_.input_name));
    RETURN_IF_ERROR(AddBrowseButton(kInputBrowse));
    RETURN_IF_ERROR(FRMAddText(form_, kCandidatesLabel, kLabel | kTopUp, 5, 1, kPageColumns - 2,
                               "The following &standard configuration files were found:"));
    RETURN_IF_ERROR(FRMAddListBox(form_, kCandidates, kActivates | kBottomUp, 6, 1, kPageRows - 7,
                                  kPageColumns - 2, candidates_));
    SetEmptyText(form_, kCandidates, "None were found. Type the file's name, or browse for it.");
    return AddFoot(false, kNext, "&Next>");
  }

  void OnChanged(ControlId control) override {
    if (control == kInputField) run_.input_name = TextOf(form_, kInputField);
  }

  int32_t OnPressed(ControlId control) override {
    if (control == kInputBrowse) Browse("UK configuration file to be imported", kInputField);
    if (control == kCandidates) TakeCandidate();
    if (control != kNext) return 0;

    OnChanged(kInputField);
    // As on the command line, a name without its extension will do.
    if (KXFileExists(nullptr, run_.input_name.c_str(), "!ini")) return kNext;
    FRMMessageBox("Could not find input file.", "", kOkBox | kStopIcon);
    FRMSetFocus(form_, kInputField);
    return 0;
  }

  void TakeCandidate() {
    const auto chosen = static_cast<uint32_t>(FRMGetSelection(form_, kCandidates));
    if (chosen >= KXListCount(candidates_)) return;
    run_.input_name = kernel::ListTexts(candidates_)[chosen];
    FRMSetValue(form_, kInputField, run_.input_name);
    FRMSetFocus(form_, kInputField);  // where Enter goes on; in the list it would choose again
  }

  KXList* const candidates_;
};

bool HasOutput(const Run& run) { return KXFileExists(nullptr, run.output_name.c_str(), "ini"); }

class MIGOutputPage : public Page {
 public:
  explicit MIGOutputPage(Run& run) : Page(run, "Target File: ") {}

 private:
  KXStatus AddControls() override {
    RETURN_IF_ERROR(HasOutput(run_) ? ProposeOutput() : AskForOutput());
    RETURN_IF_ERROR(
        AddFileField(kOutputLabel, "&Target File:", kOutputField, kFileRow, run_.output_name));
    RETURN_IF_ERROR(AddBrowseButton(kOutputBrowse));

    constexpr int kBackupRow = 8;
    RETURN_IF_ERROR(AddParagraph(kBackupProse, 5,
                                 {"The output file will automatically be backed up to the filename",
                                  "shown.  You may manually edit this, or cancel the backup",
                                  "operation entirely by unchecking the \"Yes\" box."}));
    RETURN_IF_ERROR(
        AddFileField(kBackupLabel, "Bac&kup:", kBackupField, kBackupRow, run_.backup_name));
    RETURN_IF_ERROR(FRMAddCheckBox(form_, kBackupBox, run_.wants_backup ? kChecked : 0, kBackupRow,
                                   ColumnBehindField(), "&Yes"));
    Enable(form_, kBackupField, run_.wants_backup);
    return AddFoot(true, kFinish, "&Finish");
  }

  KXStatus ProposeOutput() {
    if (run_.backup_name.empty()) run_.backup_name = WithExtension(run_.output_name, "bak");
    return AddParagraph(
        kOutputProse, 0,
        {run_.is_default_output
             ? "The imported layouts will be added to the default V4 configuration file below."
             : "The imported layouts will be added to the V6 configuration file below.",
         "To change this just manually type or browse for the V6 configuration file",
         "that you wish to update instead."});
  }

  KXStatus AskForOutput() {
    return AddParagraph(kOutputProse, 0,
                        {"", "Type or browse for the V6 configuration file to which the new",
                         "layouts will be added."});
  }

  void OnChanged(ControlId control) override {
    if (control == kOutputField) {
      run_.output_name = TextOf(form_, kOutputField);
      run_.is_default_output = false;
      run_.backup_name = WithExtension(run_.output_name, "bak");
      FRMSetValue(form_, kBackupField, run_.backup_name);
    }
    if (control == kBackupField) run_.backup_name = TextOf(form_, kBackupField);
    if (control == kBackupBox) {
      run_.wants_backup = FRMGetNumber(form_, kBackupBox) != 0;
      Enable(form_, kBackupField, run_.wants_backup);
    }
  }

  int32_t OnPressed(ControlId control) override {
    if (control == kOutputBrowse) Browse("V6 configuration file to be written to", kOutputField);
    if (control == kBackupBox) OnChanged(kBackupBox);
    if (control == kFinish) return Import() ? kFinish : 0;
    return control == kBack ? kBack : 0;
  }

  // False when the files could not be opened, which the user can still mend on this page.
  bool Import() {
    FRMSetStatusText(form_, kQuestionStatus, "Proceeding with import...");
    FRMShowWaitCursor();
    // The log comes last: who leaves without an import keeps the log of the one before.
    if (MIGOpenFiles(run_) != 0 || MIGOpenLog(run_) != 0) {
      FRMSetStatusText(form_, kLastingStatus | kWarningStatus, "Problem opening files");
      FRMSetFocus(form_, kOutputField);
      return false;
    }

    const std::string& log_name = run_.log.FileName();
    if (MIGConvertFile(run_) == 0) {
      FRMMessageBox("Import process completed.\nPress OK to view log file.\n" + log_name,
                    "Finished", kOkBox | kInformationIcon);
    } else {
      FRMMessageBox(
          "A problem occurred whilst processing the input file.\nPress OK to view the log file:\n" +
              log_name,
          "", kOkBox | kWarningIcon);
    }
    MIGShowLog(run_.log);
    return true;
  }
};

}  // namespace

KXStatus MIGRunInteractive(Run& run) {
  FRMMessageBox(kIntroduction, kPageTitle, kOkBox | kInformationIcon);
  const kernel::List candidates(kernel::NewTextList(MIGFindOldConfigFiles()));
  if (!candidates) return kOutOfMemory;

  // Only once: what is typed there later stays when somebody goes back to the first page.
  if (!HasOutput(run)) {
    run.output_name = "(no file selected)";
    run.backup_name.clear();
  }
  KXStatus result = kBack;
  while (result == kBack) {
    result = MIGInputPage(run, candidates.get()).Show(kInputField);
    if (result != kNext) break;
    run.input_name = WithExtension(run.input_name, "ini");
    result = MIGOutputPage(run).Show(kOutputField);
  }
  return result;
}

}  // namespace migration
