// The ways from page to page. Back follows the way that was taken.
#include "apps/zelpaste/logic/item_analysis.h"
#include "apps/zelpaste/logic/line_settings.h"
#include "apps/zelpaste/pages/page.h"
#include "kernel/error.h"

namespace zelpaste {
namespace {

constexpr PageMaker kWizardsEnd = nullptr;

struct Move {
  PageMaker from;
  ControlId choice;
  PageMaker to;
};
constexpr Move kMoves[] = {
    {NewIntroPage, kNoChoice, NewChooseLinePage},
    {NewChooseLinePage, kNoChoice, NewBehaviourPage},
    {NewKeepLinePage, kFirstChoice, NewBehaviourPage},
    {NewKeepLinePage, kSecondChoice, NewChooseLinePage},
    {NewBehaviourPage, kFirstChoice, NewKeepContentsPage},
    {NewBehaviourPage, kSecondChoice, NewKeysPage},
    {NewKeysPage, kNoChoice, NewKeepContentsPage},
    {NewKeepContentsPage, kFirstChoice, NewMappingTypePage},
    {NewKeepContentsPage, kSecondChoice, NewChooseContentsPage},
    {NewChooseContentsPage, kFirstChoice, NewEditContentsPage},
    {NewChooseContentsPage, kSecondChoice, NewMappingTypePage},
    {NewChooseContentsPage, kThirdChoice, NewEditContentsPage},
    {NewEditContentsPage, kNoChoice, NewMappingTypePage},
    {NewMappingTypePage, kFirstChoice, NewFinishPage},
    {NewMappingTypePage, kSecondChoice, NewMappingListPage},
    {NewMappingListPage, kNoChoice, NewFinishPage},
    {NewFinishPage, kNoChoice, kWizardsEnd},
};

std::optional<PageMaker> PageAfter(PageMaker page, int32_t result, Mode mode) {
  for (const Move& move : kMoves) {
    if (move.from != page || result != (kGoOn | move.choice)) continue;
    // A new line has no contents to keep.
    const bool is_skipped = move.to == NewKeepContentsPage && mode == Mode::kNew;
    return is_skipped ? NewChooseContentsPage : move.to;
  }
  return std::nullopt;
}

KXStatus RunPages(Session& session) {
  LSTState& state = session.state;
  (void)ReadNewContents(state);  // a failure shows at the finish
  RememberContents(state);
  LSTReadLineKeys(state);
  state.wizardLine = {};
  state.madeFor.reset();
  session.choices.clear();
  if (state.mode == Mode::kConfigure) {
    if (const auto warning = LSTCheckAddressLine(state)) Warn(*warning, "Inconsistency detected");
  }
  std::vector<PageMaker> ghWizardTrail = {state.mode == Mode::kNew ? NewIntroPage
                                                                   : NewKeepLinePage};

  while (ghWizardTrail.back() != kWizardsEnd) {
    const PageMaker maker = ghWizardTrail.back();
    FRMShowWaitCursor();
    const std::unique_ptr<Page> page = maker({session, ghWizardTrail.size() == 1});
    const int32_t result = page->Run();

    if (result < 0) return result;
    // A run ends without an answer when the whole program is told to end.
    if (result == Window::kCancelled || result == 0) return RestoreContents(state);
    if ((result & kGoBack) != 0) {
      ghWizardTrail.pop_back();
    } else if (const std::optional<PageMaker> next = PageAfter(maker, result, state.mode)) {
      ghWizardTrail.push_back(*next);
    } else {
      return KXReportError(kNotPossible, std::string("Invalid return from ") + page->Name());
    }
  }
  return 0;
}

}  // namespace
}  // namespace zelpaste

void LSTRunWizard(zelpaste::Session& session) {
  const KXStatus status = kernel::AtDoor([&] { return zelpaste::RunPages(session); });
  if (status == 0) return;
  FRMMessageBox(zelpaste::LogFailure("Error caught in wizard.", status), "Error caught in wizard",
                forms::kOkBox | forms::kStopIcon);
}
