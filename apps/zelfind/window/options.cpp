#include "apps/zelfind/window/options.h"

#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/status_manager.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/dialog_parts.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/help.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"

namespace zelfind {
namespace {

constexpr int kLeastThreshold = 5, kGreatestThreshold = 750;

// Takes any number, so that one out of range is refused with a sentence and not silently changed.
// Only the arrows stop at the ends.
class ThresholdBox : public QSpinBox {
 public:
  ThresholdBox() { setRange(0, 9999); }
  void stepBy(int steps) override {
    setValue(std::clamp(value() + steps, kLeastThreshold, kGreatestThreshold));
  }
};

class CSearchOptions : public QDialog {
 public:
  CSearchOptions(QWidget* parent, CStatusManager& manager, gui::Help* help)
      : QDialog(parent), bridge_(manager.Bridge()) {
    setWindowTitle(gui::QtText(text::kOptionsTitle));
    QDialogButtonBox* buttons = gui::DialogButtons(this, true);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(pages_);
    layout->addWidget(buttons);

    if (manager.IsEngineSelectable(KX_ENGINE_SINGLE_LINE)) AddSingleLinePage();
    if (manager.IsEngineSelectable(KX_ENGINE_TYPEDOWN)) AddTypedownPage();
    if (help == nullptr) return;
    QPushButton* button =
        buttons->addButton(gui::QtText(text::kHelpButton), QDialogButtonBox::HelpRole);
    button->setShortcut(Qt::Key_F1);
    connect(button, &QPushButton::clicked, [help] { help->Show(control::kOptionsHelp); });
  }

  bool HasPages() const { return pages_->count() > 0; }

  void accept() override {
    if (threshold_ != nullptr && !ThresholdIsInRange()) return;
    // An intensity that the box does not offer stays until the user chooses another.
    if (distance_ != nullptr && distance_->currentIndex() != DistanceShown()) {
      Set(KX_OPTION_INTENSITY, distance_->currentIndex() + 1, text::kSingleLineOptionsNotSet);
    }
    if (threshold_ != nullptr)
      Set(KX_OPTION_THRESHOLD, threshold_->value(), text::kTypedownOptionsNotSet);
    QDialog::accept();
  }

 private:
  struct Page {
    int id;
    gui::TextId title, heading, explanation, label;
  };

  int DistanceShown() const { return std::clamp(bridge_.GetOption(KX_OPTION_INTENSITY) - 1, 0, 1); }

  void AddSingleLinePage() {
    distance_ = new QComboBox;
    distance_->addItems(
        {gui::QtText(text::kDistanceStandard), gui::QtText(text::kDistanceIntensive)});
    distance_->setCurrentIndex(DistanceShown());
    gui::SetControlId(distance_, control::kDistance);
    AddPage({control::kSingleLinePage, text::kSingleLinePage, text::kDistanceGroup,
             text::kDistanceExplained, text::kDistanceLabel},
            distance_);
  }

  void AddTypedownPage() {
    threshold_ = new ThresholdBox;
    threshold_->setValue(bridge_.GetOption(KX_OPTION_THRESHOLD));
    gui::SetControlId(threshold_, control::kThreshold);
    AddPage({control::kTypedownPage, text::kThresholdPage, text::kThresholdGroup,
             text::kThresholdExplained, text::kThresholdLabel},
            threshold_);
  }

  void AddPage(const Page& texts, QWidget* field) {
    QLabel* heading = gui::PlainLabel(gui::QtText(texts.heading));
    heading->setFont(gui::Scaled(font(), 1.1, true));
    QLabel* explanation = gui::PlainLabel(gui::QtText(texts.explanation));
    explanation->setWordWrap(true);
    explanation->setAlignment(Qt::AlignTop);
    explanation->setMinimumSize(gui::Characters(this, 56), gui::Lines(this, 2.6));
    field->setMinimumWidth(gui::Characters(this, 16));

    auto* page = new QWidget;
    gui::SetControlId(page, texts.id);
    auto* form = new QFormLayout(page);
    form->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    form->addRow(heading);
    form->addRow(explanation);
    form->addRow(gui::QtText(texts.label), field);
    pages_->addTab(page, gui::QtText(texts.title));
    if (pages_->count() == 1) field->setFocus();
  }

  bool ThresholdIsInRange() {
    threshold_->interpretText();
    if (threshold_->value() >= kLeastThreshold && threshold_->value() <= kGreatestThreshold)
      return true;
    gui::Tell(this, gui::QtText(text::kThresholdOutOfRange, kLeastThreshold, kGreatestThreshold));
    pages_->setCurrentWidget(threshold_->parentWidget());
    threshold_->setFocus();
    threshold_->selectAll();
    return false;
  }

  void Set(int option, int value, gui::TextId failure) {
    Attempt(failure, [&] {
      bridge_.SetEngineOption(option, value);
      bridge_.WaitForCore();
    });
  }

  CUnivInterface& bridge_;
  QTabWidget* pages_ = new QTabWidget;
  QComboBox* distance_ = nullptr;
  QSpinBox* threshold_ = nullptr;
};

}  // namespace

void RunSearchOptions(QWidget* parent, CStatusManager& manager, gui::Help* help) {
  CSearchOptions dialog(parent, manager, help);
  if (dialog.HasPages()) gui::RunModal(dialog);
}

}  // namespace zelfind
