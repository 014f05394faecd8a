// The round trip of the main window: it comes up with another program's request, and goes away to
// type the address into that program. An address that could not be delivered stays on show.
#include <QApplication>
#include <QScopedValueRollback>

#include "apps/zelfind/controls/result_window.h"
#include "apps/zelfind/status_manager.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/dialog_parts.h"
#include "apps/zelfind/window/search_row.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/paste/paste.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/clipboard.h"
#include "gui/framework/qt/placement.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

using gui::PopupReason;
using zelfind::Visit;

constexpr size_t kLongestTitle = 256;

// The paste engine reads the kernel's configuration. While this lives, that is a copy of the
// engine's, in which a key with the data set's code in front goes before the plain one.
class PasteSettings {
 public:
  explicit PasteSettings(const CStatusManager& manager) : ini(manager.EngineConfiguration()) {
    KXIniSetKeyPrefix(ini, manager.CurrentDataSet().code.c_str());
    KXIniSetMode(ini, kIniPlainKeysToo);
    kernel::KernelIniPush(ini, kernel::IniFileName(KXKernelIniFile()));
  }
  ~PasteSettings() { KXKernelIniClose(); }
  PasteSettings(const PasteSettings&) = delete;
  PasteSettings& operator=(const PasteSettings&) = delete;

  // Whether the address is to be typed. It is, unless the section names one of the other ways.
  bool UsesKeys(const std::string& section) {
    const std::string mode = kernel::IniValue(ini, section.c_str(), "PasteMode");
    constexpr std::string_view kOtherWays = "CFN";  // Clipboard, File, None
    const bool is_other_way =
        !mode.empty() && kOtherWays.find(kernel::ToUpper(mode[0])) != kOtherWays.npos;
    if (is_other_way) return false;
    return KXIniSetStr(ini, section.c_str(), "PasteMode", "Keypress") == 0;
  }

  KXIni ini;
};

std::vector<std::string> Padded(std::vector<std::string> lines, const XLayoutInfo& layout) {
  for (size_t i = 0; layout.padding != 0 && i < std::min(lines.size(), layout.lines.size()); ++i) {
    lines[i].resize(std::max<size_t>(lines[i].size(), layout.lines[i].width), layout.padding);
  }
  return lines;
}

KXStatus PasteLines(const std::vector<std::string>& lines, const std::string& section,
                    const std::string& data_set, KXWindow target) {
  KXFmxPasteBegin(section.c_str(), data_set.c_str(), target);
  for (const std::string& line : lines) {
    KXFmxPasteText(line.c_str());
    KXFmxPasteText("\n");
  }
  return KXFmxPasteEnd();
}

QString BrandedText(const std::string& text) {
  return gui::ToQt(CAppCommon::Instance().Branded(text));
}

}  // namespace

// A hot key among the keys that are being typed, or pressed meanwhile, must not pull the focus
// away. One that brings the window up waits until the address has arrived.
void CZimDlg::ConnectPopup() {
  auto unless_typing = [this](auto work) {
    return [this, work](auto... arguments) {
      if (!in_other_program_) (this->*work)(arguments...);
    };
  };
  popup_.on_restore = [this](PopupReason reason) {
    const bool is_early =
        in_other_program_ || (layout_dialog_open_ && reason == PopupReason::kHotKey);
    is_early ? void(next_visit_ = reason) : Restore(reason);
  };
  popup_.answers_question = [this] {
    return layout_dialog_open_ && !gui::WaitingPopupRequest().layout.empty();
  };
  popup_.on_minimise = unless_typing(&CZimDlg::LeaveOrFollowHotKey);
  popup_.on_minimised = unless_typing(&CZimDlg::AfterMinimising);
  popup_.on_close = unless_typing(&CZimDlg::Close);
}

// In this window a hot key puts it away, unless the key belongs to another layout than the one that
// the window came up for. That key does here what it does in the program behind.
void CZimDlg::LeaveOrFollowHotKey() {
  const gui::PopupRequest wanted = gui::WaitingPopupRequest();
  const bool is_known = kernel::EqualNoCase(wanted.layout, request_.layout) &&
                        kernel::EqualNoCase(wanted.data_set, request_.data_set);
  if (!wanted.layout.empty() && !is_known) return Restore(PopupReason::kHotKey);
  KXFmxResetPopupRequest();
  Minimise();
}

void CZimDlg::Minimise() {
  visit_.reason = PopupReason::kOrdinary;
  if (!popup_.IsUp() || !popup_.CanBePutAway()) return;
  PutAway(popup_.Target());
  AfterMinimising();
}

void CZimDlg::PutAway(KXWindow target) {
  gui::SavePlacement(*this);
  if (settings_.minimise_on_top) popup_.Minimise();
  if (target != 0) KXFmxActivateWindow(target);
  if (!settings_.minimise_on_top) popup_.Minimise();
}

void CZimDlg::AfterMinimising() {
  KeepOwnChoices();
  visit_.reason = PopupReason::kOrdinary;
  type_ahead_.Drop();
  KXSetSearchText("");
  if (!settings_.connect_on_demand) return;

  RequestQuietly([this] { bridge_.EndSearch(); });
  NewSearch();
}

void CZimDlg::Close() {
  visit_.reason = PopupReason::kOrdinary;
  CancelSearch();
  typing_timer_.stop();
  first_text_.clear();
  search_->ClearSearchText();
  visit_.typed = false;
  RequestQuietly([this] {
    bridge_.EndSearch();
    bridge_.Refresh();
  });
  if (!popup_.CanBePutAway()) return;

  if (isVisible()) gui::SavePlacement(*this);
  popup_.Hide();
}

void CZimDlg::Restore(PopupReason reason) {
  visit_ = {.reason = reason, .shows_earlier_search = true, .shows_earlier_address = true};
  if (std::exchange(is_delivered_, false)) NewSearch();
  std::string section, sub_section;
  ReadPopupRequest(section, sub_section);
  if (manager_.IsEnding()) return;
  if (!sub_section.empty() && IsUnknownDataSet(sub_section)) {
    KXFmxResetPopupRequest();
    popup_.BringUp();
    return Refuse(section, gui::Text(text::kNoSuchData, sub_section));
  }

  bridge_.BeginDeferRefresh();
  FollowRequest(section, kernel::Upper(sub_section));
  Request({}, [this] {
    HandlePopupMode();
    bridge_.ForgetFailure();
    bridge_.Refresh();
  });
  KXFmxResetPopupRequest();

  popup_.BringUp();
  FocusInput();
  bridge_.EndDeferRefresh();
}

// The other program may be made to copy the text to search for.
void CZimDlg::ReadPopupRequest(std::string& section, std::string& sub_section) {
  const QScopedValueRollback querying(in_other_program_, true);
  const PasteSettings paste_settings(manager_);
  KXFmxGetPopupRequestEx(section, sub_section, visit_.reason != PopupReason::kOrdinary,
                         popup_.UsersWindow());
}

// The engine would refuse it and keep what the last visit had asked for.
bool CZimDlg::IsUnknownDataSet(const std::string& code) const {
  const std::vector<std::string>& known =
      bridge_.State().data_sets;  // none before the first answer
  return !known.empty() && std::ranges::none_of(known, [&](const std::string& data_set) {
    return kernel::EqualNoCase(CTokeniser(data_set).Field(0), code);
  });
}

// What a request brings holds for its visit. The next one finds what was there before, or what the
// operator has chosen since.
CZimDlg::Choices CZimDlg::OwnChoices() const {
  const Choices now = ChoicesNow();
  // The engine may not have come to what the last request asked for. `now` is then older than that.
  const bool awaits_data = awaits_choices_ && !request_.data_set.empty();
  const bool has_layout =
      !awaits_choices_ && KXStrMatch(now.layout.c_str(), request_.layout.c_str());
  const bool has_data_set = awaits_data || now.data_set == request_.data_set;
  Choices own = now;
  if (has_layout || awaits_choices_) own.layout = before_request_.layout;
  if (has_data_set) own.data_set = before_request_.data_set;
  // Other data may lack the operator's engine, and a layout may have one of its own.
  const bool brought_engine = awaits_data || own.data_set != now.data_set ||
                              (has_layout && bridge_.State().layout.initial_engine != 0);
  if (brought_engine) own.engine = before_request_.engine;
  return own;
}

// Should they not be saved, the end of the program tries again, and tells the person.
void CZimDlg::KeepOwnChoices() {
  const Choices own = OwnChoices();
  zelfind::AttemptQuietly([&] { manager_.KeepChoices(own.data_set, own.engine); });
}

CZimDlg::Choices CZimDlg::ChoicesNow() const {
  return {bridge_.State().layout.name, manager_.CurrentDataSet().code, bridge_.State().engine};
}

void CZimDlg::FollowRequest(const std::string& layout, const std::string& data_set) {
  const Choices now = ChoicesNow(), own = OwnChoices();
  const bool awaits_layout = std::exchange(awaits_choices_, false);
  const bool awaits_data = awaits_layout && !request_.data_set.empty();
  before_request_ = own;
  request_ = {layout, data_set};
  const bool has_engine = !awaits_data && own.engine == now.engine;
  const bool has_data = WantedDataSet() == now.data_set;
  if (!has_engine || !has_data) {
    // A search that another request began is of no use here.
    if (!has_engine || own.data_set != now.data_set) NewSearch();
    if (!ChooseData()) return;
  }

  // Other data may lack even the layout in use.
  const bool is_there = has_data && KXStrMatch(own.layout.c_str(), layout.c_str());
  if (awaits_layout || own.layout != now.layout) ChooseLayout(own.layout);
  if (layout.empty() || is_there) return;
  if (!gui::WaitingPopupRequest().layout.empty()) {
    visit_.asked_layout = Visit::AskedLayout::kName;
  } else if (visit_.reason != PopupReason::kOrdinary) {
    visit_.asked_layout = Visit::AskedLayout::kTitle;
  }
  ChooseLayout(layout);
}

// Most titles are the name of no layout, and nobody has asked for one then.
bool CZimDlg::RefusesLayout(const XLayoutInfo& active) {
  const Visit::AskedLayout asked = std::exchange(visit_.asked_layout, Visit::AskedLayout::kNone);
  const bool lacks_it = asked != Visit::AskedLayout::kNone && bridge_.LastLayoutResult() != 0;
  std::string layout = request_.layout, why = lacks_it ? bridge_.LayoutObjection() : "";
  // Then other data are still active, and what they say of the layout is beside the point.
  if (std::exchange(visit_.asked_data, false) && bridge_.LastDataResult() != 0) {
    why = request_.data_set + ": " + KXErrorText(bridge_.LastDataResult());
    request_.data_set = ChoicesNow().data_set;  // nor has the operator chosen these
  }
  if (lacks_it && why.empty() && asked == Visit::AskedLayout::kName) {
    why = gui::Text(text::kNoSuchLayout, manager_.CurrentDataSet().name);
  }
  // Who asks for none means the installation's own.
  if (why.empty() && visit_.reason != PopupReason::kOrdinary) {
    layout = active.name;
    why = active.objection;
  }
  if (why.empty() || !popup_.IsUp()) return false;
  Refuse(layout, why);
  return true;
}

// Nothing may be pasted in another layout than the one that was asked for, nor may what the
// operator has typed for it reach the program behind.
void CZimDlg::Refuse(const std::string& layout, const std::string& why) {
  visit_ = {.is_refused = true};
  type_ahead_.Drop();
  // Not from here: the bridge may be about to take a state.
  QTimer::singleShot(0, this, [this, layout, why] {
    if (!visit_.is_refused) return;
    NewSearch();
    gui::Tell(this, gui::QtText(text::kLayoutRefused, layout, why), gui::Tone::kError);
    // The hot key closes a message, and has then begun another visit.
    if (!std::exchange(visit_.is_refused, false)) return;
    type_ahead_.Drop();
    Minimise();
  });
}

const std::string& CZimDlg::WantedDataSet() const {
  return request_.data_set.empty() ? before_request_.data_set : request_.data_set;
}

bool CZimDlg::ChooseData() {
  awaits_choices_ = true;
  visit_.asked_data = !request_.data_set.empty();
  return Request(gui::Text(text::kFailedToSwitchCountry, WantedDataSet()), [this] {
    bridge_.FollowRequest(WantedDataSet(), before_request_.engine, search_->GetSearchText());
  });
}

void CZimDlg::ChooseLayout(const std::string& name) {
  awaits_choices_ = true;
  Request(gui::Text(text::kFailedToFollowLayout, name), [&] { bridge_.SetLayout(name); });
}

// Chooses between the search that was left and the text of the request.
void CZimDlg::HandlePopupMode() {
  const std::string offered =
      visit_.reason != PopupReason::kOrdinary ? KXGetProgramInfo().search_text : "";
  KXSetSearchText("");
  visit_.is_request_from_outside = !offered.empty();
  if (visit_.is_request_from_outside || visit_.reason == PopupReason::kRequest) {
    bridge_.EndSearch();
    search_->ClearSearchText();
    visit_.shows_earlier_search = false;
  }
  visit_.requested_text = visit_.is_request_from_outside ? offered : search_->GetSearchText();

  const CUnivState& state = bridge_.State();
  const bool is_under_way =
      (!state.history.empty() && (state.search_flags & KX_STATE_NO_SEARCH) == 0) ||
      !search_->GetSearchText().empty();
  if (visit_.reason != PopupReason::kOrdinary || !is_under_way) bridge_.SetInitialEngine();
}

// Only an address about which there is nothing to say is pasted unseen.
bool CZimDlg::MayAcceptDirectly(const CUnivState& state) const {
  constexpr uint32_t kNeedsALook =
      kStatusNotVerified | kStatusSteppedInUnasked | kStatusPostcodeRecoded | kStatusBordering;
  constexpr uint32_t kIsIncomplete = KX_FORMAT_OVERFLOW | KX_FORMAT_TRUNCATED;
  const bool is_certain =
      (state.status_flags & kNeedsALook) == 0 && (state.result_flags & kIsIncomplete) == 0 &&
      (state.engine != KX_ENGINE_VERIFICATION || state.verification_level == KX_VERIFY_VERIFIED);
  const bool accepts = state.layout.paste_query && state.layout.direct_accept;
  return accepts && !layout_dialog_open_ && visit_.reason != PopupReason::kOrdinary &&
         state.HasFinalAddress() && is_certain && !visit_.shows_earlier_search &&
         !visit_.shows_earlier_address;
}

void CZimDlg::AcceptDirectly() {
  if (!MayAcceptDirectly(bridge_.State()) || !WaitForEngine()) return;
  if (MayAcceptDirectly(bridge_.State())) AcceptFinalAddress();
}

void CZimDlg::AcceptFinalAddress() {
  // A second Enter or click waits out the paste, and arrives while the address is still on show.
  if (in_other_program_ || is_delivered_) return;
  const XLayoutInfo& layout = bridge_.State().layout;
  if (!layout.objection.empty()) return Refuse(layout.name, layout.objection);
  visit_.reason = PopupReason::kOrdinary;
  if (PasteToApplication()) {
    is_delivered_ = !popup_.IsUp();
    AfterMinimising();
    if (!manager_.HasUserFile()) RequestQuietly([this] { bridge_.EndSearch(); });
    // The next pop-up must not begin with a glimpse of this address.
    RequestQuietly([this] { bridge_.Refresh(); });
  }
  if (!next_visit_ || manager_.IsEnding()) return;
  // What is typed after that hot key is not for an address that could not be delivered. But nobody
  // has read yet that it was not.
  const bool undelivered = visit_.undelivered;
  Restore(*next_visit_);
  visit_.undelivered = undelivered;
}

// False when the address stays: on show, or for the next pop-up if it was not to be pasted here.
bool CZimDlg::PasteToApplication() {
  const QScopedValueRollback pasting(in_other_program_, true);
  next_visit_.reset();
  const XLayoutInfo layout = bridge_.State().layout;
  const std::string section = layout.name.starts_with('<') ? KXDefaultSection() : layout.name;
  const std::vector<std::string> lines = Padded(result_->GetLineTexts(), layout);
  PasteSettings paste_settings(manager_);

  const KXWindow target = popup_.TargetOfPaste();
  if (paste_settings.UsesKeys(section) && target == 0) {
    ShowPasteFailure(kPasteTargetLost, target);
    return false;
  }
  const bool warns = KXIniGetBool(paste_settings.ini, section.c_str(), "PasteWarning", false);
  const bool wanted = !warns || target == 0 || ConfirmPaste(target);

  KXStatus status = 0;
  if (wanted) {
    std::optional<gui::TypingHold> hold;
    if (target != 0) {
      hold.emplace(target);
    } else {
      popup_.WaitUntilKeysAreUp();
    }
    const QScopedValueRollback holding(typing_hold_, hold ? &*hold : nullptr);
    if (popup_.CanBePutAway()) PutAway(target);
    status = PasteLines(lines, section, manager_.CurrentDataSet().code, target);
    if (hold) gui::CatchUpWithDisplay();
  } else {
    popup_.WaitUntilKeysAreUp();
    Minimise();
  }
  if (status != 0) {
    if (!manager_.IsEnding()) ShowPasteFailure(status, target);
    return false;
  }
  if (warns) {
    gui::Ask(nullptr, {.text = BrandedText(gui::Text(text::kPasteReminder)),
                       .tone = gui::Tone::kInformation,
                       .on_top = true});
  }
  return wanted;
}

bool CZimDlg::ConfirmPaste(KXWindow target) {
  std::string title = KXFmxWindowTitle(target).substr(0, kLongestTitle);
  if (title.empty()) title = gui::Text(text::kUnknownWindow);
  const std::string warning = CAppCommon::Instance().Branded(gui::Pattern(text::kPasteWarning));
  return gui::Ask(this, {.text = gui::ToQt(gui::FillIn(warning, {title})),
                         .answers = {gui::Answer::kYes, gui::Answer::kNo},
                         .preferred = 1}) == gui::Answer::kYes;
}

void CZimDlg::ShowPasteFailure(KXStatus status, KXWindow target) {
  popup_.BringBackFrom(target);
  FocusInput();
  if (status != kPasteTargetLost) {
    CErrorLog& log = CErrorLog::Instance();
    // The text of the code alone would not say which file could not be written.
    std::vector<std::string> newest_first;
    log.GetErrorHistory(false, newest_first);
    log.Report(status);
    log.ShowErrorDialog(newest_first.empty() ? "" : newest_first.front());
    return;
  }
  KXComponentLog(0, text::kNoTargetApplication.english);
  visit_.undelivered = true;
  ShowUndelivered();
  QApplication::beep();
}
