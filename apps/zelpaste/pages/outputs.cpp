#include "apps/zelpaste/pages/outputs.h"

#include "apps/zelpaste/logic/generate.h"
#include "apps/zelpaste/logic/line_settings.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

constexpr char kCannotGenerateTitle[] = "Cannot generate";

// Stays until the walk has ended or is to stop.
class GenerateStopForm : public Window {
 public:
  explicit GenerateStopForm(Generation& generation)
      : Window({"GenerateStopForm", "Working", 3, 32}), generation_(generation) {}

 private:
  enum : ControlId { kProgress = 1, kStop };
  static constexpr int kPollMilliseconds = 100;

  void AddControls() override {
    Paragraph(0, 2, 28, {"Press stop to cancel"}, forms::kAlignCentre);
    Text(kProgress, Above(1), 2, 28, forms::kAlignCentre);
    Button(kStop, 2, 11, 10, "Stop", forms::kEscapeButton);
  }

  int32_t OnShown() override {
    SetText(kProgress, kernel::Format("%u%% searched, %zu found", generation_.Percent(),
                                      generation_.OutputsSoFar()));
    FRMPostDelayed(form_, kProgress, forms::kOwnEvent, 0, kPollMilliseconds);
    return 0;
  }

  int32_t OnEvent(ControlId control, forms::Event event, intptr_t parameter) override {
    if (event == forms::kOwnEvent) return generation_.IsDone() ? kAccepted : OnShown();
    return Window::OnEvent(control, event, parameter);
  }

  int32_t OnPressed(ControlId) override { return kCancelled; }

  Generation& generation_;
};

class GenerateForm : public Window {
 public:
  explicit GenerateForm(Generation& generation)
      : Window({"GenerateForm", "Generate output", 8, 50}), generation_(generation) {}

 private:
  enum : ControlId { kDepth = 1, kGo };
  static constexpr int32_t kDeepestQuickSearch = 3, kDeepestByKeys = 20;

  void AddControls() override {
    Paragraph(0, 2, 46,
              {"This allows you to generate all possible Orvo",
               "output for the selected line of the address."});
    Paragraph(2, 2, 46,
              {"The given search level is the recommended required to",
               "obtain results. It is never advisable to search at a depth",
               "of 4 or more as it will take a long time to complete."});
    Label(5, 2, "Search level:");
    Edit(kDepth, 5, 15, 6, 3);
    Button(kGo, Below(6), 27, 10, "Go", forms::kEnterButton);
    Button(forms::kCancel, Below(6), 38, 10, "Cancel", forms::kEscapeButton);
    FRMSetLong(form_, kDepth, generation_.RecommendedDepth());
  }

  int32_t OnEvent(ControlId control, forms::Event event, intptr_t parameter) override {
    if (event == forms::kStepKey) {
      FRMStepLong(form_, kDepth, 0, kDeepestByKeys, forms::Argument<ReplayKeyCode>(parameter));
    }
    return Window::OnEvent(control, event, parameter);
  }

  int32_t OnPressed(ControlId control) override {
    if (control != kGo) return kCancelled;
    const int32_t depth = std::max(FRMGetLong(form_, kDepth), 0);
    if (depth > kDeepestQuickSearch &&
        !Agrees(
            "The search level is deep.\nThis will take a very long time to complete.\n\nContinue?",
            "Do you wish to continue?", /*icon=*/0)) {
      FRMSetFocus(form_, kDepth);
      return 0;
    }

    RETURN_IF_ERROR(generation_.Start(static_cast<uint16_t>(depth)));
    const int32_t result = GenerateStopForm(generation_).Run();
    generation_.Stop();
    return result < 0 ? result : kAccepted;
  }

  Generation& generation_;
};

class CompareForm : public Window {
 public:
  explicit CompareForm(LSTState& state)
      : Window({"CompareForm", "Compare", 15, 70}), state_(state) {
    SortWithoutCase(ghCompareLayout);
  }

 private:
  enum : ControlId { kEntries = 1, kOutputs, kCompare, kGenerate };

  void AddControls() override {
    Paragraph(0, 2, 66,
              {"This generates a list of possible Orvo outputs, and compares them to the",
               "defined listbox contents. This will determine whether the listbox is identical or",
               "differs from the Orvo output."});
    Paragraph(Above(3), 2, 66,
              {"You can only generate and compare pastelines that do not have too many possible",
               "outputs. An example of a pasteline that cannot be compared is a street name."});
    Group(5, 2, 8, 32, "Sorted listbox entries");
    ListBox(kEntries, 6, 4, 6, 28, entry_rows_);
    Group(5, 36, 8, 32, "Sorted Orvo output");
    ListBox(kOutputs, 6, 38, 5, 28, output_rows_);
    SayWhenEmpty(kOutputs, kNoOutputsYet);
    Button(kCompare, 11, 38, 12, "&Compare");
    Button(kGenerate, 11, 54, 12, "&Generate...");
    Button(forms::kOk, 13, 58, 10, "&Ok", forms::kEnterButton);
  }

  int32_t OnShown() override {
    outputs_ = state_.ghOutputText;
    SortWithoutCase(outputs_);
    Show(kOutputs, output_rows_);
    Enable(kCompare, !outputs_.empty());
    return 0;
  }

  int32_t OnPressed(ControlId control) override {
    if (control == kGenerate) Generate();
    if (control == kCompare) Compare();
    return control == forms::kOk ? kAccepted : 0;
  }

  void Generate() {
    if (!GenerateOrExplain(state_,
                           "Cannot generate Orvo output information for this pasteline.\n"
                           "This action would generate too many results.")) {
      return;
    }
    OnShown();
    FRMSetFocus(form_, forms::kOk);
    if (!outputs_.empty()) Compare();
  }

  void Compare() {
    const std::optional<size_t> row = FirstDifference(ghCompareLayout, outputs_);
    if (!row) {
      Inform("The listbox entries are identical\nto the Orvo output.", "Equal list elements");
      return;
    }
    Show(kEntries, entry_rows_, *row);
    Show(kOutputs, output_rows_, *row);
    Inform("The listbox entries differ from\nthe Orvo output.", "Different list elements");
  }

  LSTState& state_;
  std::vector<std::string> ghCompareLayout = LSTReadListboxLayout(state_, state_.contentsIndex);
  std::vector<std::string> outputs_;
  const Rows entry_rows_{ghCompareLayout}, output_rows_{outputs_};
};

}  // namespace

bool GenerateOrExplain(LSTState& state, const char* when_too_many) {
  if (state.wizardLine.unsuitable) {
    Inform(kUnsuitableText, kUnsuitableTitle);
    return false;
  }
  const KXStatus status = LSTGenerate(state);
  if (status == kTooManyOutputs) Inform(when_too_many, kCannotGenerateTitle);
  if (status < 0) Inform(kCannotGenerate, kCannotGenerateTitle);
  return status == 0;
}

}  // namespace zelpaste

KXStatus LSTGenerate(LSTState& state) {
  using namespace zelpaste;
  FRMShowWaitCursor();
  Generation generation;
  RETURN_IF_ERROR(generation.Prepare(state));

  const int32_t result = GenerateForm(generation).Run();
  if (result != Window::kAccepted) return result < 0 ? result : Window::kCancelled;

  if (const KXStatus status = generation.Finish(&state.ghOutputText); status != 0) {
    Warn(std::string("The data could not be read to the end, so some outputs may be missing.\n\n") +
             KXErrorText(status),
         "Generation error");
  }
  return 0;
}

KXStatus LSTRunCompareForm(LSTState& state) {
  return std::min(zelpaste::CompareForm(state).Run(), 0);
}
