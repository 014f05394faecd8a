// The pages that ask which output selects which entry, and the form that edits one such mapping.
#include <algorithm>

#include "apps/zelpaste/logic/line_settings.h"
#include "apps/zelpaste/logic/mappings.h"
#include "apps/zelpaste/pages/outputs.h"
#include "apps/zelpaste/pages/page.h"
#include "gui/framework/paste/unknown_keys.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

class WizardForm8 : public Page {
 public:
  explicit WizardForm8(PageSetting setting)
      : Page(setting, {"WizardForm8", kNext, kNarrowPicture, {Topic::kMappingType}}) {}

 private:
  enum : ControlId { kCompare = kFirstOwnId };
  static constexpr ControlId kIdentical = kFirstChoice, kDiffer = kSecondChoice;

  void AddContent() override {
    Say(0,
        {"The Orvo application can paste into listboxes",
         "whose entries differ from the paste text output. For",
         "example, the listbox entry is \"NY\" but the Orvo", "application outputs \"New York\"."});
    Say(3, {"If the listbox entries are the same as the Orvo",
            "output, then choose the 'identical' option. If the listbox",
            "entries have any differences or special cases, then choose", "the 'differ' option."});
    Group(6, 17, 3, 51, "Compare entries", forms::kTopDown);
    Paragraph(Below(7), 19, 34, {"Compare Orvo output with entries:"});
    Button(kCompare, Below(7), 54, 12, "&Compare...");
    Group(9, 17, 4, 51, "Output to listbox mapping");
    Choice(kIdentical, 10, "Listbox entries &identical to Orvo output");
    Choice(kDiffer, 11, "Listbox entries &differ from Orvo output");
  }

  void Fill() override { Check(AreAllIdentical(state_) ? kIdentical : kDiffer); }

  int32_t OnCommand(ControlId) override { return LSTRunCompareForm(state_); }

  int32_t OnNext() override {
    if (Chosen() != kIdentical) return kGoOn;
    if (!AreAllIdentical(state_) &&
        !Agrees("There are currently mappings defined that are different\n"
                "to the listbox entries. If you continue then these will be lost.\nAre you sure?",
                "Settings will be lost")) {
      return 0;
    }
    // Also when none differs: entries that were added since have no mapping yet.
    LSTResetMappings(state_);
    return kGoOn;
  }
};

class EditMapForm : public Window {
 public:
  // The position is that of the mapping to edit, or none for a new one. Ok sets it to the place
  // where the mapping then stands.
  EditMapForm(Session& session, std::optional<size_t>& position)
      : Window({"EditMapForm", "Edit mapping", 9, 100}), session_(session), position_(position) {
    SetListButtons({.activate = kSelect});
  }

 private:
  enum : ControlId {
    kOutput = 1,
    kToEntry,
    kToKeys,
    kEntry,
    kKeys,
    kOutputs,
    kSelect,
    kGenerate,
    kHelp
  };
  static constexpr int kLongestOutput = 256;

  void AddControls() override {
    Paragraph(0, 2, 56,
              {"This mapping can contain wildcards, and the keypresses can contain",
               "special characters. Click the help button for more information."});
    Group(2, 2, 6, 58, "Mapping settings");
    Label(3, 4, "&Orvo output:");
    Edit(kOutput, 3, 28, 30, kLongestOutput);
    // Radio buttons belong together only when they follow each other.
    Radio(kToEntry, 5, 4, "Map to &listbox item:");
    Radio(kToKeys, 6, 4, "Map to &keypress:");
    ComboBox(kEntry, 5, 28, 30, entry_rows_);
    Edit(kKeys, 6, 28, 30, kLongestKeyText);

    Group(0, 62, 8, 36, "Orvo output");
    ListBox(kOutputs, 1, 64, 5, 32, output_rows_);
    SayWhenEmpty(kOutputs, kNoOutputsYet);
    Button(kSelect, 6, 64, 12, "<< &Select");
    Button(kGenerate, 6, 84, 12, "&Generate");

    Button(kHelp, 8, 2, 10, "&Help");
    Button(forms::kOk, 8, 77, 10, "&Ok", forms::kEnterButton);
    Button(forms::kCancel, 8, 88, 10, "&Cancel", forms::kEscapeButton);
  }

  int32_t OnShown() override {
    const LSTMapping mapping = position_ ? state_.ghListMapping[*position_] : LSTMapping();
    SetText(kOutput, mapping.output);
    SetText(kKeys, mapping.keys);

    const auto entry = std::ranges::find_if(
        hLayout, [&](const std::string& text) { return kernel::EqualNoCase(text, mapping.entry); });
    const bool is_to_entry = !mapping.entry.empty() && entry != hLayout.end();
    Show(kEntry, entry_rows_, is_to_entry ? entry - hLayout.begin() : 0);
    Check(is_to_entry ? kToEntry : kToKeys);
    Enable(kToEntry, !hLayout.empty());
    EnableChosenField();

    ShowOutputs();
    session_.help.SetTopics({Topic::kEditingMappings, Topic::kKeypresses, Topic::kWildcards});
    return 0;
  }

  int32_t OnChanged(ControlId control) override {
    if (control == kToEntry || control == kToKeys) EnableChosenField();
    if (control == kToEntry || control == kEntry) {
      SetText(kKeys, LSTMakeKeys(hLayout, state_.workKeys, Selected(kEntry)));
    }
    return 0;
  }

  int32_t OnPressed(ControlId control) override {
    if (control == kSelect) SetText(kOutput, state_.ghOutputText[Selected(kOutputs)]);
    if (control == kGenerate && GenerateOrExplain(state_)) {
      ShowOutputs();
      FRMSetFocus(form_, kOutputs);
    }
    if (control == kHelp) OnHelp();
    if (control == forms::kOk && Store()) return kAccepted;
    return control == forms::kCancel ? kCancelled : 0;
  }

  void OnHelp() override { session_.help.LSTShowHelp(); }

  void EnableChosenField() {
    Enable(kEntry, IsChecked(kToEntry));
    Enable(kKeys, IsChecked(kToKeys));
  }

  void ShowOutputs() {
    Show(kOutputs, output_rows_);
    Enable(kSelect, !state_.ghOutputText.empty());
  }

  // The keyboard goes to the field that has to be changed.
  bool Refuse(ControlId field, const char* text, const char* title) const {
    Warn(text, title);
    if (IsEnabled(field)) FRMSetFocus(form_, field);
    return false;
  }

  bool IsUsable(const LSTMapping& mapping) const {
    if (mapping.output.find('=') != std::string::npos) {
      return Refuse(kOutput, "You cannot use the = character in the Orvo output.\nPlease remove.",
                    "Illegal character");
    }
    if (mapping.output.empty()) {
      return Refuse(kOutput, "You must specify text in the Orvo output field.", "Empty field");
    }
    if (HasMisplacedWildcard(mapping.output)) {
      return Refuse(
          kOutput,
          "You can only use the * character at the end of the Orvo output.\nPlease remove.",
          "Illegal character");
    }
    if (mapping.keys.empty()) {
      return Refuse(kKeys, "You must specify text in the mapping field.", "Empty field");
    }
    uint32_t flags = 0;
    const std::vector<std::string> unknown = LSTCheckKeyText(mapping.keys, &flags)
                                                 ? std::vector<std::string>()
                                                 : gui::UnknownKeysIn(mapping.keys);
    if (!unknown.empty()) {
      const std::string text = "There is no key {" + unknown.front() + "}.\nPlease correct it.";
      return Refuse(kKeys, text.c_str(), "Unknown key");
    }
    return FitsItsLine(mapping) ||
           Refuse(kOutput, "The output and its keypresses are too long to be stored.",
                  "Mapping too long");
  }

  bool Store() {
    const LSTMapping mapping = {.output = TrimmedText(kOutput),
                                .keys = TrimmedText(kKeys),
                                .entry = IsChecked(kToEntry) ? hLayout[Selected(kEntry)] : ""};
    if (!IsUsable(mapping)) return false;

    std::vector<LSTMapping> mappings = state_.ghListMapping;
    if (position_) mappings.erase(mappings.begin() + *position_);
    const std::optional<size_t> added = AddMapping(mappings, mapping);
    if (!added)
      return Refuse(kOutput, "Entry already exists.\nPlease change Orvo output.",
                    "Duplicate entry");

    state_.ghListMapping = std::move(mappings);
    position_ = added;
    return true;
  }

  Session& session_;
  LSTState& state_ = session_.state;
  std::optional<size_t>& position_;
  const std::vector<std::string> hLayout = LSTReadListboxLayout(state_, state_.contentsIndex);
  const Rows entry_rows_{hLayout}, output_rows_{state_.ghOutputText};
};

class WizardForm9 : public Page {
 public:
  explicit WizardForm9(PageSetting setting)
      : Page(setting, {"WizardForm9",
                       kMappings,
                       kNarrowPicture,
                       {Topic::kMappingList, Topic::kKeypresses, Topic::kWildcards}}) {
    SetListButtons({.activate = kEdit, .insert = kAdd, .remove = kDelete});
  }

 private:
  enum : ControlId { kMappings = kFirstOwnId, kAdd, kEdit, kDelete, kReset };
  static constexpr forms::Column kColumns[] = {
      {19, forms::kColumnEllipsis}, {3}, {19, forms::kColumnEllipsis | forms::kColumnStretches}};

  void AddContent() override {
    Say(0, {"This screen enables you to identify what a particular",
            "output element from Orvo will map to in the",
            "listbox. The current expected values from Orvo are shown",
            "in the right-hand column - you may generate the actual",
            "values by selecting an item and pressing edit."});
    Group(4, 17, 9, 51, "Listbox mapping from output");
    ListBox(kMappings, 5, 19, 6, 47, rows_);
    SayWhenEmpty(kMappings, "No mappings. Add one, or reset all.");
    FRMSetListColumns(form_, kMappings, kColumns);
    Button(kAdd, 11, 19, 10, "&Add...");
    Button(kEdit, 11, 30, 10, "&Edit...");
    Button(kDelete, 11, 41, 10, "&Delete");
    Button(kReset, 11, 54, 12, "&Reset All...");
  }

  void Fill() override { ShowMappings(0); }

  void ShowMappings(size_t selected) {
    Show(kMappings, rows_, selected);
    for (const ControlId id : {+kEdit, +kDelete, +kNext}) Enable(id, !state_.ghListMapping.empty());
  }

  int32_t OnCommand(ControlId control) override {
    const size_t selected = Selected(kMappings);
    if (control == kAdd) return LSTEditMapping(std::nullopt);
    if (control == kEdit) return LSTEditMapping(selected);

    if (control == kDelete) {
      state_.ghListMapping.erase(state_.ghListMapping.begin() + selected);
      ShowMappings(selected);
      FocusInsteadOf(kDelete, kAdd);
    } else if (control == kReset &&
               IsSure("This will reset all mappings to their default values\n\n"
                      "Do you want to continue?")) {
      LSTResetMappings(state_);
      ShowMappings(0);
    }
    return 0;
  }

  KXStatus LSTEditMapping(std::optional<size_t> position) {
    const int32_t result = EditMapForm(session_, position).Run();
    ShowMappings(position.value_or(Selected(kMappings)));
    ShowOwnTopics();
    return std::min(result, 0);
  }

  const Rows rows_{state_.ghListMapping, LSTMappingText};
};

}  // namespace

std::unique_ptr<Page> NewMappingTypePage(PageSetting setting) {
  return std::make_unique<WizardForm8>(setting);
}
std::unique_ptr<Page> NewMappingListPage(PageSetting setting) {
  return std::make_unique<WizardForm9>(setting);
}

}  // namespace zelpaste
