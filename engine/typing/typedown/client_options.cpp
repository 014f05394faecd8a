// What can be chosen of the typedown client, its threshold and its search mode, and the prompts
// that follow from the mode.
#include <algorithm>

#include "engine/settings/records/picklist_record.h"
#include "engine/typing/typedown/client_instance.h"
#include "engine/typing/typedown/texts.h"
#include "kernel/error.h"

namespace typedown {
namespace {

constexpr uint32_t kLowestThreshold = 5;
constexpr uint32_t kLongestInput = 120;
constexpr int kModeChoices = 6;  // each mode with and without a first stage
constexpr size_t kModeSlots = 8;

// The three single modes have fixed prompts. Combined mode names what the data hold: with boxes
// but without organisations it asks for a street or box, and with neither for a street.
Text DefaultPrompt(uint32_t mode, TIXFeatureBits features) {
  if (mode == framework::kStreetMode) return Text::kPromptForStreet;
  if (mode == framework::kOrganisationMode) return Text::kPromptForOrganisation;
  if (mode == framework::kPoBoxMode) return Text::kPromptForBox;
  const bool has_boxes = (features & kWithoutBoxes) == 0;
  if ((features & kWithoutOrganisations) != 0) {
    return has_boxes ? Text::kPromptForStreetOrBox : Text::kPromptForStreet;
  }
  return has_boxes ? Text::kPromptForAll : Text::kPromptForStreetOrOrganisation;
}

}  // namespace
}  // namespace typedown

KXStatus UTDInstance::Dispatch(UFEnginePrompt& request) {
  using namespace typedown;
  // The request is emptied first, so before a search has begun the caller gets no prompt lines at
  // all.
  request = {};
  if (!has_begun_) return 0;
  // Slot 0 belongs to the first stage and the later ones to the modes. The internal mode picks the
  // slot, so the list of boxes asks for a box even while combined mode is chosen.
  const std::string& own = prompts_->typedownPrompts[IsSecondStage() ? 1 + dwInternalMode : 0];
  const Text standard =
      IsSecondStage() ? DefaultPrompt(dwInternalMode, dwCountryFlags) : Text::kPromptForPlace;
  request = {{own.empty() ? UTDString(standard) : own}, kLongestInput};
  return 0;
}

uint32_t UTDInstance::AllowedModes() const {
  constexpr uint32_t kBothChoicesOfStreets = 0x09;
  // Each kind owns two bits that lie three apart, and its mode is the shift. Data with
  // organisations but no boxes give 0x09 | 0x12 = 0x1B.
  uint32_t modes = kBothChoicesOfStreets;
  if ((dwCountryFlags & typedown::kWithoutOrganisations) == 0) {
    modes |= kBothChoicesOfStreets << framework::kOrganisationMode;
  }
  if ((dwCountryFlags & typedown::kWithoutBoxes) == 0) {
    modes |= kBothChoicesOfStreets << framework::kPoBoxMode;
  }
  return modes;
}

// The framework is asked to step out and into the same place again, now under the new mode.
KXStatus UTDInstance::ChangeMode(uint32_t mode) {
  KXStatus status = 0;
  if ((AllowedModes() & 1u << mode) == 0) {
    status = KXReportError(framework::kWrongOption, mode == framework::kOrganisationMode
                                                        ? "Organisations not available"
                                                        : "PO Boxes not available");
  } else {
    dwMode = mode;
    dwStage2Exists = mode == framework::kCombinedMode ? dwStage2Exists | kQuestionsOfCombinedMode
                                                      : dwStage2Exists & ~kQuestionsOfCombinedMode;
    const UFStepLevel* step = UFStepLevelCurrent(steps_);
    // Among the boxes the list on show keeps its own mode; the step out then takes up the new
    // dwMode.
    if (step == nullptr || !step->in_po_boxes) dwInternalMode = mode;
    relinquish_(UFRelinquish::kModeChanged, IsSecondStage() ? levels_.back().place : -1);
  }
  // This is sent after a refusal too, because a new threshold in the same UFEngineSetOptions has
  // been stored by then.
  Notify(framework::progress::kOptionsChanged);
  return status;
}

KXStatus UTDInstance::Dispatch(UFEngineGetOptions& request) {
  request.options.dwThreshold = dwThreshold;
  request.options.dwTDMode = dwMode;
  request.options.allowed_modes = AllowedModes();
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineSetOptions& request) {
  UFEngineOptions& options = request.options;
  // The limits are written back, so the caller sees what was granted: 2 becomes 5. The lower limit
  // is applied last and wins if the two should ever cross.
  options.dwThreshold =
      std::max(std::min(options.dwThreshold, show_all_threshold_), typedown::kLowestThreshold);
  // exchange stores the new threshold and returns the old one for the comparison.
  const bool has_new_threshold =
      std::exchange(dwThreshold, options.dwThreshold) != options.dwThreshold;
  options.allowed_modes = AllowedModes();
  const uint32_t mode = options.dwTDMode & typedown::kKindMask;
  if (mode == dwMode) {
    if (has_new_threshold) Notify(framework::progress::kOptionsChanged);
    return 0;
  }

  // Further down than the first list of a place the way back is not known.
  const UFStepLevel* step = IsSecondStage() ? UFStepLevelCurrent(steps_) : nullptr;
  // A list of boxes, a show-all list or a level of the framework keeps the mode it has. The status
  // is still 0, so the caller learns this from dwTDMode, which is set to the mode in force below.
  const bool is_too_deep =
      step != nullptr && (step->kind != UFStepLevel::kTypedown || step->in_po_boxes ||
                          step->position == UFStepLevel::Position::kContinuation);
  const KXStatus status = is_too_deep ? 0 : ChangeMode(mode);
  options.dwTDMode = dwMode;
  return status;
}

KXStatus UTDInstance::Dispatch(UFEngineOptionList& request) {
  using namespace typedown;
  KXAllocating what("Can't allocate options block");
  // Six of the eight slots are filled and the last two stay empty.
  std::vector<std::string> modes(kModeSlots);
  for (int i = 0; i < kModeChoices; ++i) {
    // This relies on the six mode texts following one another from kFirstMode on.
    modes[static_cast<size_t>(i)] = UTDString(Text{static_cast<int>(Text::kFirstMode) + i});
  }
  request.descriptors = {{.kind = UFOptionDescriptor::Kind::kNumber,
                          .name = "Threshold",
                          .texts = {UTDString(Text::kThreshold)},
                          .minimum = kLowestThreshold,
                          .maximum = show_all_threshold_,
                          .value = dwThreshold,
                          .number = 1},
                         {.kind = UFOptionDescriptor::Kind::kChoice,
                          .name = framework::kModeOptionName,
                          .texts = std::move(modes),
                          .allowed = AllowedModes(),
                          .value = dwMode,
                          .number = 2}};
  dwOptionCount = static_cast<uint32_t>(request.descriptors.size());
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineSetOption& request) {
  if (request.selector == framework::kModeOption) {
    const uint32_t mode = request.value & typedown::kKindMask;
    return mode == dwMode ? 0 : ChangeMode(mode);
  }
  if (request.selector != framework::kThresholdOption) {
    return KXReportError(framework::kWrongOption, "Option unknown");
  }
  dwThreshold = request.value;
  // The framework is told the value as well as that options have changed, whereas
  // UFEngineSetThreshold below just stores it.
  relinquish_(UFRelinquish::kThresholdChanged, static_cast<int32_t>(request.value));
  Notify(framework::progress::kOptionsChanged);
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineGetThreshold& request) {
  request.threshold = dwThreshold;
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineSetThreshold& request) {
  // The value is stored without limits, so it can go below the 5 that UFEngineSetOptions insists
  // on.
  dwThreshold = request.threshold;
  return 0;
}
