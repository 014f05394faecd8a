// The pages that ask what the list box holds: the contents as they are, others that are stored, or
// entries that are typed in or imported.
#include <utility>

#include "apps/zelpaste/logic/line_settings.h"
#include "apps/zelpaste/logic/mappings.h"
#include "apps/zelpaste/pages/page.h"
#include "kernel/files/file.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

class WizardForm5 : public Page {
 public:
  explicit WizardForm5(PageSetting setting) : Page(setting, {"WizardForm5", kFirstChoice}) {}

 private:
  enum : ControlId { kEntries = kFirstOwnId };

  void AddContent() override {
    Say(0,
        {"So that this utility can correctly configure your",
         "Orvo product to paste into the listbox,", "you must specify EXACTLY the current contents",
         "of the listbox. Case is unimportant."});
    Group(4, 27, 9, 41, "Current listbox contents");
    ListBox(kEntries, 5, 29, 5, 37, rows_);
    SayWhenEmpty(kEntries, "No contents are stored for this line.");
    Choice(kFirstChoice, 10, "I wish to &continue using these settings");
    Choice(kSecondChoice, 11, "I wish to use &different settings");
  }

  void Fill() override {
    const bool has_entries = !ghWizard5Layout.empty();
    Check(has_entries ? kFirstChoice : kSecondChoice);
    Enable(kFirstChoice, has_entries);
    Enable(kEntries, has_entries);
  }

  int32_t OnNext() override {
    if (Chosen() == kFirstChoice) UpdateMappings(state_);
    return kGoOn;
  }

  const std::vector<std::string> ghWizard5Layout =
      LSTReadListboxLayout(state_, state_.contentsIndex);
  const Rows rows_{ghWizard5Layout};
};

class WizardForm6 : public Page {
 public:
  explicit WizardForm6(PageSetting setting) : Page(setting, {"WizardForm6", forms::kTheForm}) {}

 private:
  enum : ControlId { kEntries = kFirstOwnId, kEarlier, kCounter, kLater };
  static constexpr ControlId kCreate = kFirstChoice, kUse = kSecondChoice, kEdit = kThirdChoice;

  void AddContent() override {
    Say(0, {"So that this utility can correctly configure your",
            "Orvo product to paste into the listbox,",
            "you must specify EXACTLY the current contents."});
    Group(3, 27, 10, 41, "Listbox contents");
    Choice(kCreate, 4, "C&reate new listbox");
    Choice(kUse, 5, "&Use selected listbox contents");
    Choice(kEdit, 6, "&Edit selected listbox contents");
    ListBox(kEntries, 7, 29, 4, 37, rows_);
    SayWhenEmpty(kEntries, "No contents have been stored yet.");
    Button(kEarlier, 11, 29, 10, "<---");
    Text(kCounter, 11, 43, 9, forms::kAlignCentre);
    Button(kLater, 11, 56, 10, "--->");
    FRMFormBindKey(form_, forms::key::kLeft, kEarlier);
    FRMFormBindKey(form_, forms::key::kRight, kLater);
  }

  void Fill() override {
    Check(kUse);
    Refresh();
  }

  int32_t OnCommand(ControlId control) override {
    if (control != kEarlier && control != kLater) return 0;
    state_.contentsIndex += control == kLater ? 1 : -1;
    Refresh();
    FocusInsteadOf(control, control == kLater ? kEarlier : kLater);
    return 0;
  }

  void Refresh() {
    uint32_t& shown = state_.contentsIndex;
    shown = std::min(std::max(shown, 1u), count_);
    ghWizard6Layout = LSTReadListboxLayout(state_, shown);
    Show(kEntries, rows_);
    SetText(kCounter, count_ > 0 ? kernel::Format("%u of %u", shown, count_) : "");

    Enable(kEarlier, shown > 1);
    Enable(kLater, shown < count_);
    Enable(kEntries, !ghWizard6Layout.empty());
    Enable(kUse, !ghWizard6Layout.empty());
    Enable(kEdit, count_ > 0);
    Enable(kCreate, count_ < kMostContents);
    if (!IsEnabled(Chosen())) Check(IsEnabled(kCreate) ? kCreate : kEdit);
  }

  int32_t OnNext() override {
    if (Chosen() == kCreate) state_.contentsIndex = count_ + 1;
    if (Chosen() == kUse) UpdateMappings(state_);
    return kGoOn;
  }

  // The new contents are there then, and others would hide them.
  ControlId ChoiceToKeep() const override {
    return state_.contentsIndex > count_ ? kEdit : Chosen();
  }

  const uint32_t count_ = ContentsCount(state_);
  std::vector<std::string> ghWizard6Layout;  // the contents on show
  const Rows rows_{ghWizard6Layout};
};

class LayoutLineForm : public Window {
 public:
  explicit LayoutLineForm(std::string& entry)
      : Window({"LayoutLineForm", "Enter new entry", 3, 40}), entry_(entry) {}

 private:
  static constexpr ControlId kEntry = 1;
  static constexpr size_t kLongestEntry = 256;

  void AddControls() override {
    Edit(kEntry, 0, 2, 36, static_cast<int>(std::max(kLongestEntry, entry_.size())));
    Button(forms::kOk, Below(1), 17, 10, "&Ok", forms::kEnterButton);
    Button(forms::kCancel, Below(1), 28, 10, "&Cancel", forms::kEscapeButton);
    SetText(kEntry, entry_);
  }

  int32_t OnPressed(ControlId control) override {
    if (control != forms::kOk) return kCancelled;
    entry_ = forms::TextOf(form_, kEntry);
    return kAccepted;
  }

  std::string& entry_;
};

class WizardForm7 : public Page {
 public:
  explicit WizardForm7(PageSetting setting)
      : Page(setting, {"WizardForm7", kEntries, kNarrowPicture}) {
    SetListButtons({.activate = kEdit, .insert = kAdd, .remove = kDelete});
  }

 private:
  enum : ControlId { kEntries = kFirstOwnId, kShiftUp, kShiftDown, kAdd, kEdit, kDelete, kImport };

  void AddContent() override {
    Say(0, {"So that this utility can correctly configure your Orvo",
            "product to paste into the listbox, you must specify EXACTLY",
            "the current contents of the listbox. Case is unimportant."});
    Group(3, 17, 10, 51, "Listbox conten&ts");
    ListBox(kEntries, 4, 19, 8, 33, rows_);
    SayWhenEmpty(
        kEntries,
        "No entries yet. Add them one by one, or import a text file that has one on each line.");
    Button(kShiftUp, 4, 54, 12, "Shift &up");
    Button(kShiftDown, 5, 54, 12, "Shift &down");
    Button(kAdd, 7, 54, 12, "&Add line...");
    Button(kEdit, 8, 54, 12, "&Edit line...");
    Button(kDelete, 9, 54, 12, "Delete &line");
    Button(kImport, 13, 0, 10, "&Import...");
  }

  void Fill() override { OnChanged(kEntries); }

  int32_t OnChanged(ControlId) override {
    const size_t selected = Selected(kEntries);
    Enable(kShiftUp, selected > 0);
    Enable(kShiftDown, selected + 1 < ghWizard7Layout.size());
    for (const ControlId id : {+kEdit, +kDelete, +kNext}) Enable(id, !ghWizard7Layout.empty());
    return 0;
  }

  int32_t OnCommand(ControlId control) override {
    size_t selected = Selected(kEntries);
    int32_t result = 0;
    switch (control) {
      case kShiftUp:
      case kShiftDown: {
        const size_t from = std::exchange(selected, selected + (control == kShiftUp ? -1 : 1));
        std::swap(ghWizard7Layout[from], ghWizard7Layout[selected]);
        break;
      }
      case kAdd:
        result = AddLine(selected);
        break;
      case kEdit:
        result = LSTEditLine(ghWizard7Layout[selected]);
        break;
      case kDelete:
        ghWizard7Layout.erase(ghWizard7Layout.begin() + selected);
        break;
      case kImport:
        if (Import()) selected = 0;
        break;
      default:
        return 0;
    }
    Show(kEntries, rows_, selected);
    OnChanged(kEntries);
    FocusInsteadOf(control, kEntries);
    return std::min(result, 0);
  }

  static int32_t LSTEditLine(std::string& entry) { return LayoutLineForm(entry).Run(); }

  // Below the selected one: entries that are typed one after another keep their order.
  int32_t AddLine(size_t& selected) {
    std::string entry;
    const int32_t result = LSTEditLine(entry);
    if (result != kAccepted) return result;
    if (!ghWizard7Layout.empty()) ++selected;
    ghWizard7Layout.insert(ghWizard7Layout.begin() + selected, entry);
    return result;
  }

  // The list changes only when the whole file could be read.
  bool Import() {
    const bool replaces =
        !ghWizard7Layout.empty() && Agrees(
                                        "There are listbox entries defined.\n"
                                        "Do you wish to delete them before performing the import?",
                                        "Import");
    std::string& name = session_.import_file;
    if (FRMFileDialog("Please select the plain text import file", "", "Plain text files (*.txt)",
                      forms::kMustExist, name, &name) != forms::kOk) {
      return false;
    }

    KXFileHandle handle = -1;
    KXStatus status = KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, kFileShareAll, &handle);
    if (status != 0) {
      Warn("Cannot open file.\n" + LogFailure("Error opening file.", status), "Error");
      return false;
    }

    const kernel::File file(handle);
    FRMShowWaitCursor();
    std::vector<std::string> entries = replaces ? std::vector<std::string>() : ghWizard7Layout;
    std::vector<std::string> changed;
    const size_t count_before = entries.size();
    status = ImportEntries(handle, entries, changed);
    if (status != 0) {
      Warn("Error while importing file.\n" + LogFailure("Error importing file.", status) +
               "\n\nIt must be a plain text file, in UTF-8 for example.",
           "Error");
      return false;
    }
    if (entries.size() == count_before) {
      Warn("This file has no entries, so the list is as it was.", "Import");
      return false;
    }
    ghWizard7Layout = std::move(entries);
    if (!changed.empty()) {
      Show(kEntries, rows_);
      Warn(
          "Only letters and signs of Western European languages can be kept.\n"
          "These entries have others, and have been changed:\n\n" +
              FirstOf(changed) + "\nOne with a question mark is never selected. Please edit it.",
          "Import");
    }
    return true;
  }

  void OnBack() override {
    if (LSTWriteListboxLayout(state_, ghWizard7Layout, state_.contentsIndex) != 0) {
      KXLogWrite("Error while saving layout to INI envrironment.\nContinuing.\n\n");
    }
  }

  int32_t OnNext() override {
    OnBack();
    UpdateMappings(state_);
    return kGoOn;
  }

  std::vector<std::string> ghWizard7Layout = LSTReadListboxLayout(state_, state_.contentsIndex);
  const Rows rows_{ghWizard7Layout};
};

}  // namespace

std::unique_ptr<Page> NewKeepContentsPage(PageSetting setting) {
  return std::make_unique<WizardForm5>(setting);
}
std::unique_ptr<Page> NewChooseContentsPage(PageSetting setting) {
  return std::make_unique<WizardForm6>(setting);
}
std::unique_ptr<Page> NewEditContentsPage(PageSetting setting) {
  return std::make_unique<WizardForm7>(setting);
}

}  // namespace zelpaste
