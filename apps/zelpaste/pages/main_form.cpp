// The program's first window: which lines of a layout paste into list boxes, and the commands that
// change and save that.
#include <algorithm>

#include "apps/zelpaste/logic/line_settings.h"
#include "apps/zelpaste/logic/lists.h"
#include "apps/zelpaste/logic/mappings.h"
#include "apps/zelpaste/pages/session.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

class MainForm : public Window {
 public:
  explicit MainForm(Session& session)
      : Window({.name = "MainForm",
                .title = "Listbox pasting configuration - " +
                         kernel::Upper(KXFileNamePart(session.state.serverPath.c_str())),
                .rows = 16,
                .columns = 60,
                .style = forms::kMainForm | forms::kCentred}),
        session_(session) {
    LSTBuildCountryList(state_);
    SetListButtons({.activate = kConfigure, .insert = kNew, .remove = kDelete});
  }

 private:
  enum : ControlId {
    kCountries = 7,
    kLayouts,
    kLines = 10,
    kNew,
    kConfigure,
    kDelete,
    kSave,
    kExit,
    kHelp
  };

  void AddControls() override {
    Paragraph(0, 2, 56,
              {"Welcome to the Orvo Listbox configuration utility. This utility",
               "enables Orvo products to automatically select the correct",
               "entry from any existing listboxes or combo boxes within your",
               "application's address fields during the paste sequence."},
              forms::kAlignCentre);
    Label(Above(4), 2, "&Country:");
    ComboBox(kCountries, Above(4), 12, 46, countries_);
    Label(Above(5), 2, "&Layout:");
    ComboBox(kLayouts, Above(5), 12, 46, layouts_);

    Group(6, 2, 8, 56, "Listbox &pasting defined");
    ListBox(kLines, 7, 4, 6, 38, lines_);
    Button(kNew, 7, 44, 12, "&New...");
    Button(kConfigure, 8, 44, 12, "&Configure...");
    Button(kDelete, 9, 44, 12, "&Delete");

    Button(kHelp, 14, 2, 12, "&Help");
    Button(kSave, 14, 33, 12, "&Save...");
    Button(kExit, 14, 46, 12, "E&xit", forms::kEscapeButton);
  }

  // With the first country that has layouts, if any has.
  int32_t OnShown() override {
    for (size_t country = 0; country < state_.ghCountryList.size(); ++country) {
      state_.country = state_.ghCountryList[country];
      LSTBuildLayoutList(state_);
      if (!state_.hasLayouts) continue;
      Show(kCountries, countries_, country);
      break;
    }
    return LSTSelectCountry();
  }
  void OnHelp() override { session_.help.LSTShowHelp(); }

  int32_t OnChanged(ControlId control) override {
    if (control == kCountries) {
      state_.layout.clear();
      return LSTSelectCountry();
    }
    if (control == kLayouts) return LSTSelectLayout();
    state_.selectedLine = ghMainPaste[Selected(kLines)];
    return 0;
  }

  int32_t OnPressed(ControlId control) override {
    if (control == kNew) return RunWizard(Mode::kNew, "Add configuration");
    if (control == kConfigure) return RunWizard(Mode::kConfigure, "Edit configuration");
    if (control == kDelete) return Delete();
    if (control == kSave) return Save();
    if (control == kHelp) OnHelp();
    // Not a result: a program with a hot key would only be put away by one.
    if (control == kExit && MayExit()) forms::ReleaseFocus();
    return 0;
  }

  int32_t OnEvent(ControlId control, forms::Event event, intptr_t parameter) override {
    // Posted, since the window also comes back in the middle of a command that has asked something.
    if (event == forms::kFormActivated) FRMPostEvent(form_, control, forms::kOwnEvent, 0);
    if (event == forms::kOwnEvent) return ShowWhatOthersSaved();
    return Window::OnEvent(control, event, parameter);
  }

  // With a hot key the program runs for days beside the editor. What is not saved here stays, and
  // is joined with the file by Save.
  KXStatus ShowWhatOthersSaved() {
    const bool is_idle =
        !state_.layout.empty() && state_.mode == Mode::kNoWizard && state_.unsaved.empty();
    const KXErrorSuppression a_file_that_cannot_be_read_shows_when_saving;
    KXIni file;
    if (!is_idle || KXIniOpen(file, state_.serverPath.c_str()) != 0 ||
        kernel::IniFingerprint(file) == kernel::IniFingerprint(state_.server)) {
      return 0;
    }
    state_.server = file;
    state_.serverAsRead = kernel::IniCopy(file);
    return ShowFiles();
  }

  // With the country, the layout and the line that were chosen, if they are still there.
  KXStatus ShowFiles() {
    (void)ReadOwnFile(state_);  // a failure shows when saving
    const uint32_t line = state_.selectedLine.number;
    LSTBuildCountryList(state_);
    const auto chosen = std::ranges::find(state_.ghCountryList, state_.country.id, &LSTCountry::id);
    Show(kCountries, countries_,
         chosen == state_.ghCountryList.end() ? 0 : chosen - state_.ghCountryList.begin());
    RETURN_IF_ERROR(LSTSelectCountry());

    const auto selected = std::ranges::find(ghMainPaste, line, &LSTPasteLine::number);
    if (selected == ghMainPaste.end()) return 0;
    Show(kLines, lines_, selected - ghMainPaste.begin());
    state_.selectedLine = *selected;
    return 0;
  }

  KXStatus LSTSelectCountry() {
    state_.country = state_.ghCountryList[Selected(kCountries)];
    Enable(kCountries, state_.hasCountries);
    Enable(kSave, state_.hasCountries);
    LoadDataSetSettings(state_);

    LSTBuildLayoutList(state_);
    const auto chosen = std::ranges::find(state_.ghLayoutList, state_.layout);
    Enable(kLayouts, state_.hasLayouts);
    Show(kLayouts, layouts_,
         chosen == state_.ghLayoutList.end() ? 0 : chosen - state_.ghLayoutList.begin());
    return LSTSelectLayout();
  }

  KXStatus LSTSelectLayout() {
    state_.layout = state_.ghLayoutList[Selected(kLayouts)];
    LSTBuildPasteLineList(state_);
    RETURN_IF_ERROR(LSTPruneLineKeys(state_));

    ghMainPaste = PasteLinesWhere(state_, true);
    Enable(kNew, ghMainPaste.size() < state_.ghListPastelines.size());
    for (const ControlId id : {kLines, kConfigure, kDelete}) Enable(id, !ghMainPaste.empty());
    if (ghMainPaste.empty()) ghMainPaste.push_back({.text = "<no listbox pasting defined>"});
    Show(kLines, lines_);

    state_.selectedLine = ghMainPaste.front();
    state_.ghOutputText.clear();
    session_.help.SetTopics({Topic::kConfiguration});
    return 0;
  }

  KXStatus RunWizard(Mode mode, const char* title) {
    state_.mode = mode;
    state_.pageTitle = title;
    if (mode == Mode::kNew) state_.selectedLine = {};
    LSTRunWizard(session_);
    state_.mode = Mode::kNoWizard;

    RETURN_IF_ERROR(LSTSelectLayout());
    FocusInsteadOf(kNew, kLines);
    return 0;
  }

  KXStatus Delete() {
    if (!IsSure("Do you really want to remove the listbox pasting settings?")) return 0;
    RETURN_IF_ERROR(LSTDeleteMappings(state_));
    RETURN_IF_ERROR(LSTSelectLayout());
    FocusInsteadOf(kDelete, kNew);
    return 0;
  }

  // The mappings are worth having without the program's own file, which may lie where its user
  // must not write.
  KXStatus Save() {
    const uint64_t shown = kernel::IniFingerprint(state_.server);
    std::vector<std::string> missing;
    const KXStatus status = SaveServerFile(state_, &missing);
    // Before the own file is saved: what it says of a line moves with the line.
    if (kernel::IniFingerprint(state_.server) != shown) RETURN_IF_ERROR(ShowFiles());
    const KXStatus own_status = SaveOwnFile(state_);

    if (status != 0) {
      Warn("Listbox pasting configuration save failed.\n\n" +
               DescribeFailure(state_.serverPath, status) +
               "\n\nThe file is as it was, and your changes are still here.\n"
               "Remove the cause and save again.",
           "Save error");
    } else if (!missing.empty()) {
      Warn(
          "Another program has removed or renamed these, so their\n"
          "listbox pasting could not be saved:\n\n" +
              kernel::Join(missing, "\n") + "\n\nEverything else has been saved.",
          "Save error");
    } else if (own_status != 0) {
      Warn(
          "The listbox pasting has been saved, but not the listbox\n"
          "contents and traversal keys for changing it later:\n\n" +
              DescribeFailure(state_.ownPath, own_status),
          "Save error");
    } else {
      Inform("Listbox pasting configuration saved successfully.", "Save");
    }
    return 0;
  }

  static std::string DescribeFailure(const std::string& file, KXStatus status) {
    std::string text = file + "\n" + LogFailure("Main save failed.", status);
    if (status == kWriteFailed) text += ". The disk may be full.";
    if (status == kCannotCreate) text += ". You may not be allowed to write in its folder.";
    return text;
  }

  bool MayExit() const {
    return state_.unsaved.empty() ||
           IsSure("You have not saved your changes.\nAre you sure you want to quit?");
  }

  Session& session_;
  LSTState& state_ = session_.state;
  std::vector<LSTPasteLine> ghMainPaste;
  const Rows countries_{state_.ghCountryList, &LSTCountry::name};
  const Rows layouts_{state_.ghLayoutList};
  const Rows lines_{ghMainPaste, &LSTPasteLine::text};
};

}  // namespace
}  // namespace zelpaste

KXStatus LSTRunMainForm(zelpaste::Session& session) {
  return std::min(zelpaste::MainForm(session).Run(), 0);
}
