// What the typedown client says about a list: its status, and the entries that it adds of its own,
// one for the PO Box types and one that tells the person what to do next.
#include "engine/auxiliary/typedown/client_instance.h"
#include "engine/framework/base/po_box_entry.h"
#include "kernel/error.h"

// A cancelled search is reported as such, whatever it found. With a threshold of 100 and 25
// entries listed, a total of 25 gives 0, one of 60 offers to show all, and one of 100 gives
// kTypeForMore, since reaching the threshold is already too many.
KXStatus UTDInstance::UTDStatus() const {
  using namespace framework;
  if (levels_.empty()) return kNoMatches;
  const UTDLevel& level = levels_.back();
  if (level.was_cancelled) return kSearchCancelled;
  if (level.total == 0) return level.needs_more_text ? kContinueTyping : kNoMatches;
  if (level.total <= level.listed) return 0;
  if (level.total >= show_all_threshold_) return level.listed == 0 ? kTypeTooMany : kTypeForMore;
  if (level.listed == 0) return kTypeOrShowAll;
  const bool lacks_organisations = level.is_second_stage && level.mode == kCombinedMode &&
                                   (dwStage2Exists & typedown::kManyOrganisations) != 0;
  return lacks_organisations ? kTypeOrShowAllForOrganisations : kTypeOrShowAllForMore;
}

// It may run again for the same list: the client's own entries are made anew.
void UTDInstance::UTDPostSearch() {
  using namespace framework;
  KXAllocating what("allocating informational match");
  UTDLevel& level = levels_.back();
  // Drops what an earlier run added behind the entries that were found. This relies on listed
  // counting only those, so the client's own entries must not be added to it.
  level.matches.resize(level.listed);
  UFStepLevel* step = UFStepLevelCurrent(steps_);
  if (step != nullptr && step->kind == UFStepLevel::kTypedown) {
    step->internal_mode = dwInternalMode;
    step->flag_word = dwStage2Exists;
  }

  // Depends on listed and total, not on the size of the list, so the entries added below do not
  // change it.
  const KXStatus status = UTDStatus();
  const bool holds_all = status == 0 || status == kNoMatches || status == kContinueTyping ||
                         status == kTypeOrShowAllForOrganisations;
  const bool offers_all = status == kTypeOrShowAll || status == kTypeOrShowAllForMore;
  if (UTDPOBoxEntryAllowed() && (holds_all || (offers_all && !level.text.empty()))) {
    UTDAddPOBoxEntry(status == kTypeOrShowAll);
  }
  // Must come after the PO Box entry, whose presence suppresses the message for no matches.
  if (UTDWantInfoEntry(status)) UTDAddInfoEntry(status);
}

bool UTDInstance::UTDPOBoxEntryAllowed() const {
  const UTDLevel& level = levels_.back();
  // Organisations that have a box do not lead to the other boxes.
  const UTDMatch* first = level.listed > 0 ? &level.matches.front() : nullptr;
  // Only the first listed entry is examined. Where nothing is listed, no boxes are shown and the
  // entry stays possible.
  const bool shows_boxes = first != nullptr && (first->flags & typedown::kIsOrganisation) == 0 &&
                           first->data && LL2HasTag(*first->data, {datafiles::kPoBox});
  return level.is_second_stage && dwMode == framework::kCombinedMode &&
         dwInternalMode != framework::kPoBoxMode && (dwStage2Exists & typedown::kHasBoxes) != 0 &&
         !shows_boxes;
}

void UTDInstance::UTDAddPOBoxEntry(bool exact) {
  UTDLevel& level = levels_.back();
  UFPOBoxEntry entry = UFFormatPOBoxEntry(*elements_, *common_, level.text, exact);
  if (!entry.found) return;
  level.matches.push_back({{.flags = framework::entry::kDummyPoBox,
                            .text = std::move(entry.text),
                            .state = StateWith(level, typedown::kStateOfBoxes, level.text)}});
}

// The framework collects second-stage lists that have entries, and then informs by itself.
bool UTDInstance::UTDWantInfoEntry(KXStatus status) const {
  const UTDLevel& level = levels_.back();
  if (status == 0 || (level.is_second_stage && level.listed > 0)) return false;
  if (status != framework::kNoMatches) return bInfoInPicklists;
  // Nothing is listed for this status and UTDPostSearch has cut the list to that, so whatever it
  // holds now is the PO Box entry.
  const bool offers_boxes = !level.matches.empty();
  // The startup flag asks for this message even where bInfoInPicklists is off.
  return !offers_boxes &&
         (bInfoInPicklists || (dwStartupFlags & framework::startup_flag::kNoMatchEntries) != 0);
}

void UTDInstance::UTDAddInfoEntry(KXStatus status) {
  using namespace framework;
  UTDLevel& level = levels_.back();
  const bool is_error = status == kNoMatches || status == kSearchCancelled;
  // kTypeOrShowAllForOrganisations is not needed here: it arises only for second-stage lists with
  // entries, and UTDWantInfoEntry turns those down.
  const bool offers_all = status == kTypeOrShowAll || status == kTypeOrShowAllForMore;
  UTDMatch& information = level.matches.emplace_back();
  information.flags = (is_error ? entry::kErrorMessage : entry::kInformational) |
                      (offers_all ? 0 : entry::kCantSelect);
  information.text = std::string_view(KXErrorText(status)).substr(0, typedown::kLongestKey);
  // Only the entry that can be selected gets a state. Outside the second stage it carries just the
  // typed text, and only if wants_states_ is set.
  if (offers_all && level.is_second_stage) {
    information.state = StateWith(level, typedown::kStateShowsAll, level.text);
  } else if (offers_all && wants_states_) {
    information.state = typedown::WithClientText({}, typedown::kStateIsTextOnly, level.text);
  }
}
