#include "apps/zelpaste/pages/page.h"

namespace zelpaste {
namespace {

constexpr int kPageRows = 15, kPageColumns = 70;
constexpr int kButtonRow = 13, kButtonWidth = 10;
constexpr int kWideColumns = 25, kNarrowColumns = 15;
constexpr int kPictureGap = 2;

}  // namespace

Page::Page(PageSetting setting, Design design)
    : Window({.name = design.name,
              .title = setting.session.state.pageTitle,
              .rows = kPageRows,
              .columns = kPageColumns,
              .focus = design.focus}),
      session_(setting.session),
      state_(setting.session.state),
      design_(std::move(design)),
      is_first_(setting.is_first) {}

int Page::TextColumn() const {
  return (design_.side == kWidePicture ? kWideColumns : kNarrowColumns) + kPictureGap;
}

void Page::Say(Row first, std::initializer_list<const char*> lines) {
  Paragraph(first, TextColumn(), kPageColumns - kPictureGap - TextColumn(), lines);
}

void Page::Choice(ControlId choice, int row, const char* caption) {
  Radio(choice, row, TextColumn() + 2, caption);
  choices_.push_back(choice);
}

ControlId Page::Chosen() const {
  for (const ControlId choice : choices_) {
    if (IsChecked(choice)) return choice;
  }
  return kNoChoice;
}

void Page::AddControls() {
  Picture(design_.side == kWidePicture ? "wizard" : "wizard2", kButtonRow,
          TextColumn() - kPictureGap);
  AddContent();

  if (!design_.topics.empty()) Button(kHelp, kButtonRow, 0, kButtonWidth, "&Help");
  Button(kBack, kButtonRow, 27, kButtonWidth, "< &Back", is_first_ ? forms::kDisabled : 0);
  Button(kNext, kButtonRow, 38, kButtonWidth, design_.next, forms::kEnterButton);
  Button(kCancel, kButtonRow, 58, kButtonWidth, "&Cancel", forms::kEscapeButton);
}

int32_t Page::OnShown() {
  ShowOwnTopics();
  Fill();
  if (const auto kept = session_.choices.find(design_.name); kept != session_.choices.end()) {
    if (IsEnabled(kept->second)) Check(kept->second);
  }
  // The arrow keys move on from the radio button with the focus, so that must be the checked one.
  if (design_.focus == kFirstChoice) FRMSetFocus(form_, Chosen());
  return 0;
}

int32_t Page::OnPressed(ControlId control) {
  switch (control) {
    case kBack:
      OnBack();
      KeepChoice();
      return kGoBack | Chosen();
    case kNext: {
      const int32_t result = OnNext();
      if (result != kGoOn) return result;
      KeepChoice();
      return kGoOn | Chosen();
    }
    case kCancel:
      return IsSure("Do you really wish to exit the wizard?") ? kCancelled : 0;
    case kHelp:
      OnHelp();
      return 0;
    default:
      return OnCommand(control);
  }
}

void Page::KeepChoice() {
  if (!choices_.empty()) session_.choices[design_.name] = ChoiceToKeep();
}

void Page::OnHelp() {
  if (!design_.topics.empty()) session_.help.LSTShowHelp();
}

}  // namespace zelpaste
