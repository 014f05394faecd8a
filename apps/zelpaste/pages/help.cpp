#include "apps/zelpaste/pages/help.h"

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

constexpr ControlId kHelpLines = 1;
// The list's width, less its scroll bar.
constexpr int kHelpLineCells = 51;
constexpr size_t kLongestHelpLine = 256;
constexpr forms::Column kHelpTable[] = {{11}, {39}};

}  // namespace

HelpForm::HelpForm()
    : Window({.name = "HelpForm",
              .title = "Listbox pasting help",
              .rows = 15,
              .columns = 60,
              .style = forms::kSideForm | forms::kIndependent,
              .top_row = 2,
              .left_column = 5}) {}

void HelpForm::AddControls() {
  Paragraph(0, 2, 56,
            {"This contains help on using this utility.",
             "The help is context-sensitive and will change with the wizard."});
  ListBox(kHelpLines, 2, 2, 12, 56, rows_, forms::kHidesSelection | forms::kBottomUp);
  FRMSetListColumns(form_, kHelpLines, kHelpTable);
  Button(forms::kOk, 14, 48, 10, "&Ok", forms::kEnterButton | forms::kEscapeButton);
}

int32_t HelpForm::OnPressed(ControlId control) {
  if (control == forms::kOk) FRMDestroyForm(form_);
  return 0;
}

void HelpForm::SetTopics(std::vector<Topic> topics) {
  if (topics == ghHelpTopics) return;
  ghHelpTopics = std::move(topics);
  if (form_ != nullptr) LSTFillHelp();
}

void HelpForm::LSTShowHelp() {
  if (form_ != nullptr) return;
  if (Create() != 0) {
    FRMDestroyForm(form_);
    return;
  }
  LSTFillHelp();
  FRMShowForm(form_);
  FRMSetFocus(form_, forms::kOk);
}

void HelpForm::LSTFillHelp() {
  const KXAllocating what("Cannot create list ghHelpText");
  ghHelpText.clear();
  for (const Topic topic : ghHelpTopics) {
    for (const std::string_view paragraph : kernel::Split(TextOfTopic(topic), '\n')) {
      std::string rest(paragraph);
      while (FRMWrapText(ghHelpText.emplace_back(), kLongestHelpLine, rest, kHelpLineCells)) {
      }
    }
    ghHelpText.insert(ghHelpText.end(), 2, "");
  }
  if (ghHelpTopics.empty()) ghHelpText = {"No help exists for this form."};
  Show(kHelpLines, rows_);
}

}  // namespace zelpaste
