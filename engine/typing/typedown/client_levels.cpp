// How the typedown client moves among its levels: typing, stepping in and out, and coming back from
// a moniker. A request that fails leaves the levels as they were. To each list it adds entries of
// its own, one for the PO Box types and one that tells the person what to do next.
#include <algorithm>

#include "engine/framework/base/address_questions.h"
#include "engine/framework/base/po_box_entry.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/typing/typedown/client_instance.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"

namespace {

using Position = UFStepLevel::Position;

// Stands in for a list index after a restore. UTDStepIn reads it as entry 0, so it is still
// refused when the list is empty.
constexpr int32_t kRestoredPlace = -2;  // as the index of a step

KXStatus OutcomeOf(const UTDLevel& level) { return level.was_cancelled ? typedown::kCancelled : 0; }

// "12" waits for its street, "high street f" for a flat, "i" for Ivy Cottage and "flat" for its
// number, but "xyz" is no name that anybody knows.
bool HasFound(const settings::Habits& habits, const UTDLevel& level) {
  // "i" passes by its single letter, "12" by its digits and "high street f" by its spaces. "xyz"
  // has three letters and neither digit nor space, which leaves the decision to MayNameNumber.
  const bool may_go_on =
      std::ranges::count_if(level.text, kernel::IsAnyLetter) == 1 ||
      std::ranges::any_of(level.text, [](char c) { return kernel::IsDigit(c) || c == ' '; }) ||
      house_numbers::MayNameNumber(habits, level.text);
  // Matches that are too many to list still count as found, because total is above zero although
  // nothing is listed.
  return level.listed > 0 || (level.needs_more_text ? may_go_on : level.total > 0);
}

}  // namespace

KXStatus UTDInstance::Dispatch(UFEngineRefine& request) {
  bHandling = true;
  request.text.resize(std::min(request.text.size(), typedown::kLongestKey));
  const KXStatus status = UTDRefine(request, request.show_all ? show_all_threshold_ : dwThreshold);
  if (status == framework::kFrameworkHandles) request.text.clear();
  UTDDump("Refine");
  return status;
}

KXStatus UTDInstance::UTDRefine(UFEngineRefine& request, uint32_t threshold) {
  const std::string& text = request.text;
  if (!levels_.empty() && levels_.back().is_frameworks) return framework::kFrameworkHandles;
  // The new level is built beside the top one and replaces it after the search has worked, so a
  // failure leaves the old list in place.
  UTDLevel level = levels_.empty() ? UTDLevel() : Continuation(levels_.back().position);
  level.text = text;
  level.mode = dwInternalMode;
  level.threshold = threshold;
  if (!levels_.empty()) level.all_shown_for = levels_.back().all_shown_for;
  // Once everything for "ab" was shown, "ab1" still gets the larger threshold but "a" does not.
  // all_shown_for is carried along either way, so typing "ab" again brings the larger threshold
  // back.
  if (level.all_shown_for && text.starts_with(*level.all_shown_for)) {
    level.threshold = std::max(threshold, show_all_threshold_);
  }

  const bool is_restored = !IsSecondStage() && !kept_state_.empty();
  // A list made with a larger threshold serves a smaller one: one made for 25 is used again for 5,
  // but not the other way round. After a cancelled search, or on a list restored from a place's
  // state, even the same text is sent again.
  const bool is_known =
      !levels_.empty() && levels_.back().text == text && levels_.back().mode == level.mode &&
      levels_.back().threshold >= level.threshold && !levels_.back().was_cancelled && !is_restored;
  if (!is_known) {
    RETURN_IF_ERROR(UTDSendSearch(level, true));
    if (is_restored) kept_state_.clear();
    if (levels_.empty()) levels_.emplace_back();
    levels_.back() = std::move(level);
  }
  request.found = HasFound(*habits_, levels_.back());
  has_begun_ = true;
  if (UFStepLevel* step = UFStepLevelCurrent(steps_)) step->text = text;
  UTDPostSearch();
  return OutcomeOf(levels_.back());
}

// A level that searches where the top one does, with its text, mode and threshold.
UTDLevel UTDInstance::Continuation(Position position) const {
  const UTDLevel& top = levels_.back();
  return {.is_second_stage = top.is_second_stage,
          .place = top.place,
          .position = position,
          .mode = top.mode,
          .threshold = top.threshold,
          .text = top.text};
}

void UTDInstance::UTDPushLevel(UTDLevel level) {
  KXAllocating what("Allocating reference stack");
  // Room is made before the step is pushed, so that the push_back below need not grow the vector
  // when steps_ has already changed.
  levels_.reserve(levels_.size() + 1);
  UFStepLevelPush(steps_, UFStepLevel::kTypedown, level.position).text = level.text;
  dwInternalMode = level.mode;
  levels_.push_back(std::move(level));
  UTDPostSearch();
}

// An error adds neither level nor step. A cancelled search does get its level, and a step out
// leads back from it.
KXStatus UTDInstance::SearchAndPush(UTDLevel level, bool box_retry) {
  RETURN_IF_ERROR(UTDSendSearch(level, box_retry));
  UTDPushLevel(std::move(level));
  return OutcomeOf(levels_.back());
}

KXStatus UTDInstance::Dispatch(UFEngineStepIn& request) {
  request.showed_all = false;
  const KXStatus status = UTDStepIn(request, request.show_all ? show_all_threshold_ : dwThreshold);
  UTDDump("StepIn");
  return status;
}

KXStatus UTDInstance::UTDStepIn(UFEngineStepIn& request, uint32_t threshold) {
  using namespace framework::entry;
  const bool has_list = !levels_.empty() && !levels_.back().is_frameworks;
  const bool asks_for_all = request.index == UFEngineStepIn::kShowAll;
  const int32_t index = request.index == kRestoredPlace ? 0 : request.index;
  if (!has_list || (!asks_for_all && (index < 0 || index >= std::ssize(levels_.back().matches)))) {
    return KXReportError(framework::kItemOutOfRange);
  }
  // A direct request for all matches is treated like choosing the informational entry, and works
  // even when the list has no such entry.
  const uint32_t flags =
      asks_for_all ? kInformational : levels_.back().matches[static_cast<size_t>(index)].flags;

  if ((flags & kDummyPoBox) != 0) {
    const KXStatus status =
        UTDResearchInMode(framework::kPoBoxMode, Position::kPoBox, false, threshold);
    // After an error no step was pushed, and back() would mark the wrong one. A cancelled search
    // has pushed its step, so that one is marked too.
    if (status == 0 || status == typedown::kCancelled) steps_.levels.back().in_po_boxes = true;
    return status;
  }
  // This must come before the informational test: entries that merely ask for more text carry
  // kInformational together with kCantSelect, while those that offer all matches lack kCantSelect
  // and pass.
  if ((flags & (kCantSelect | kBottom)) != 0) {
    return KXReportError(framework::kEngineCannotStepIn, "Hit bottom in step-in");
  }
  if ((flags & kInformational) != 0) {
    request.showed_all = true;
    return UTDShowAll();
  }
  // In the second stage the framework gets the place that the current list belongs to, not the
  // index of the chosen entry.
  return IsSecondStage() ? HandOver(levels_.back().place)
                         : StepIntoPlace(index, request, threshold);
}

// An entry of the first stage goes one of three ways: over to the framework, to an empty level
// without a search, or to a search within the place. The index must already have been checked
// against the list.
KXStatus UTDInstance::StepIntoPlace(int32_t index, const UFEngineStepIn& request,
                                    uint32_t threshold) {
  using namespace typedown;
  const uint32_t flags = levels_.back().matches[static_cast<size_t>(index)].flags;
  auto lacks = [&](uint32_t mode, uint32_t missing) {
    return dwMode == mode && (flags & missing) != 0;
  };
  // In combined mode the flags must equal kNothingBelow exactly, so an entry that is also marked
  // as an alias, for example, goes on to the steps below.
  const bool has_only_addresses = lacks(framework::kStreetMode, kNoStreetsBelow) ||
                                  (dwMode == framework::kCombinedMode && flags == kNothingBelow);
  if ((flags & kIsPlusFour) != 0 || has_only_addresses) return HandOver(index);

  // The server can only step into a place of the last list that it has made.
  if (server_has_other_places_) {
    // The result is thrown away. The search is repeated for its effect on the server, whose last
    // list must be the one that index was taken from; otherwise the same index could open another
    // place.
    UTDLevel places = Continuation(levels_.back().position);
    RETURN_IF_ERROR(UTDSendSearch(places, true));
  }

  UTDLevel level{
      .is_second_stage = true, .place = index, .mode = dwInternalMode, .threshold = threshold};
  // The flags already say that this mode has nothing to list here, so an empty level is pushed
  // without asking the server.
  if (lacks(framework::kOrganisationMode, kNoOrganisationsBelow) ||
      lacks(framework::kPoBoxMode, kNoBoxesBelow)) {
    UTDPushLevel(std::move(level));
    return 0;
  }
  level.text = request.text.substr(0, kLongestKey);
  return SearchAndPush(std::move(level), request.box_retry);
}

// The framework pushes the step for this level itself.
KXStatus UTDInstance::HandOver(int32_t place) {
  levels_.push_back(
      {.is_second_stage = true, .place = place, .is_frameworks = true, .mode = dwInternalMode});
  Notify(framework::progress::kFrameworkTookOver);
  return framework::kFrameworkHandles;
}

// The list is searched the way that it was typed, so that houses and boxes which were found by
// their numbers are found again.
KXStatus UTDInstance::UTDShowAll() {
  UTDLevel level = Continuation(Position::kContinuation);
  level.threshold = show_all_threshold_;
  level.all_shown_for = level.text;
  // Both answers are worked out before SearchAndPush, because level is moved into that call and
  // its push may relocate the levels that matches refers into.
  const std::vector<UTDMatch>& matches = levels_.back().matches;
  const bool shows_boxes =
      !matches.empty() && matches.front().data &&
      framework::HoldsOrRangesOver(*matches.front().data, framework::MaskOf({datafiles::kPoBox}));
  const bool may_hold_number = level.text.find_first_of("0123456789") != std::string::npos;
  return SearchAndPush(std::move(level), shows_boxes || may_hold_number);
}

// The same place is opened under another kind of search as a level of its own, so a step out
// returns to the list it was asked from.
KXStatus UTDInstance::UTDResearchInMode(uint32_t mode, Position position, bool keep_text,
                                        uint32_t threshold) {
  UTDLevel level = Continuation(position);
  level.mode = mode & typedown::kKindMask;
  level.threshold = threshold;
  if (!keep_text) level.text.clear();
  return SearchAndPush(std::move(level), false);
}

KXStatus UTDInstance::Dispatch(UFEngineStepInWithMode& request) {
  if (levels_.size() < 2 || levels_.back().is_frameworks) {
    return KXReportError(framework::kEngineCannotStepIn);
  }
  const KXStatus status =
      UTDResearchInMode(request.mode, request.position, request.keep_text, dwThreshold);
  // After an error the top step still belongs to the earlier list and must not be given a text
  // here.
  const bool has_stepped = status == 0 || status == typedown::kCancelled;
  if (has_stepped && request.position == Position::kPoBox) UFStepLevelInheritText(steps_);
  return status;
}

// The framework's step is missing when it could not get the list that was handed over to it.
void UTDInstance::PopLevel() {
  // The server may have listed other places for the level that is dropped, so StepIntoPlace has to
  // repeat the search of the level beneath before it uses an index.
  if (!IsSecondStage()) server_has_other_places_ = true;
  levels_.pop_back();
  // The first level has no step, so n levels go with n - 1 typedown steps. Dropping the client's
  // own level from three leaves two levels and two such steps, and one is popped. Dropping the
  // framework's level leaves two levels and one typedown step, and nothing is popped here.
  const auto own_steps =
      std::ranges::count(steps_.levels, UFStepLevel::kTypedown, &UFStepLevel::kind);
  if (own_steps >= std::ssize(levels_)) UFStepLevelPop(steps_);
}

KXStatus UTDInstance::Dispatch(UFEngineStepOut&) {
  if (levels_.size() < 2) return KXReportError(framework::kCannotStepOut);
  // Showing all matches several times in a row counts as one step.
  auto shows_all = [&] { return levels_.back().position == Position::kContinuation; };
  // With two show-all levels above a first list, the first round drops the upper one, finds
  // another beneath and goes on; the second lands on the first list and stops.
  bool goes_on = true;
  while (goes_on) {
    const bool showed_all = shows_all();
    PopLevel();
    goes_on = showed_all && shows_all() && steps_.levels.back().kind == UFStepLevel::kTypedown;
  }

  const UFStepLevel* step = UFStepLevelCurrent(steps_);
  // Among the boxes the mode is the one that the level was searched with. Elsewhere dwMode counts,
  // since it may have changed while the upper level was open.
  dwInternalMode = step != nullptr && step->in_po_boxes ? levels_.back().mode : dwMode;
  if (step != nullptr && IsSecondStage()) dwStage2Exists = step->flag_word;
  levels_.back().was_cancelled = false;
  UTDPostSearch();
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineRestore& request) {
  using namespace typedown;
  ByteReader state(request.state);
  const uint8_t flags = state.U8();
  UTDLevel level{.threshold = dwThreshold};
  // Such a state holds just the typed text, as the first-stage entry that offers all matches
  // writes it, so the larger threshold applies at once.
  if ((flags & kStateIsTextOnly) != 0) {
    level.text = state.Text().substr(0, kLongestKey);
    level.all_shown_for = level.text;
    level.threshold = show_all_threshold_;
    level.mode = dwMode;
    RETURN_IF_ERROR(UTDSendSearch(level, true));
    kept_state_.clear();
  } else {
    ByteWriter out;
    WriteRestoreRequest(request.state, out);
    RETURN_IF_ERROR(Transact(kRestorePlace, out, level));
    level.mode = (flags & kStateOfBoxes) != 0      ? framework::kPoBoxMode
                 : (flags & kStateOfNoStreet) != 0 ? framework::kStreetMode
                                                   : framework::kCombinedMode;
    kept_state_ = std::vector(request.state.begin(), request.state.end());
  }

  // The steps that can return an error lie above, so a malformed state leaves the old levels and
  // steps alone.
  has_begun_ = true;
  dwInternalMode = level.mode;
  UFStepLevelClear(steps_);
  levels_.clear();
  levels_.push_back(std::move(level));
  UTDPostSearch();
  return OutcomeOf(levels_.back());
}

// --- What the client says about a list.

KXStatus UTDInstance::UTDStatus() const {
  using namespace framework;
  if (levels_.empty()) return kNoMatches;
  const UTDLevel& level = levels_.back();
  if (level.was_cancelled) return kSearchCancelled;
  if (level.total == 0) return level.needs_more_text ? kContinueTyping : kNoMatches;
  if (level.total <= level.listed) return 0;
  // Suppose the show-all threshold is 100. A total of 30 gives kTypeOrShowAll with none listed,
  // and one of the two messages below with 10 listed. A total of 100 could not be shown whole, so
  // showing all is not offered.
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
  // The client's entries stand behind those of the search, so cutting the list to listed removes
  // them and leaves the other indexes as they were.
  level.matches.resize(level.listed);
  UFStepLevel* step = UFStepLevelCurrent(steps_);
  if (step != nullptr && step->kind == UFStepLevel::kTypedown) {
    step->internal_mode = dwInternalMode;
    step->flag_word = dwStage2Exists;
  }

  const KXStatus status = UTDStatus();
  const bool holds_all = status == 0 || status == kNoMatches || status == kContinueTyping ||
                         status == kTypeOrShowAllForOrganisations;
  const bool offers_all = status == kTypeOrShowAll || status == kTypeOrShowAllForMore;
  const bool shows_most = status == kTypeForMore && level.threshold >= show_all_threshold_;
  if (UTDPOBoxEntryAllowed() && (holds_all || shows_most || (offers_all && !level.text.empty()))) {
    UTDAddPOBoxEntry(status == kTypeOrShowAll);
  }
  // The box entry has to be in the list by now: when nothing matches, UTDWantInfoEntry says so
  // only if there is no such entry.
  if (UTDWantInfoEntry(status)) UTDAddInfoEntry(status);
}

bool UTDInstance::UTDPOBoxEntryAllowed() const {
  const UTDLevel& level = levels_.back();
  // Organisations that have a box do not lead to the other boxes.
  const UTDMatch* first = level.listed > 0 ? &level.matches.front() : nullptr;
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
  const bool offers_boxes = !level.matches.empty();
  return !offers_boxes &&
         (bInfoInPicklists || (dwStartupFlags & framework::startup_flag::kNoMatchEntries) != 0);
}

void UTDInstance::UTDAddInfoEntry(KXStatus status) {
  using namespace framework;
  UTDLevel& level = levels_.back();
  const bool is_error = status == kNoMatches || status == kSearchCancelled;
  const bool offers_all = status == kTypeOrShowAll || status == kTypeOrShowAllForMore;
  UTDMatch& information = level.matches.emplace_back();
  // An entry that offers all matches stays selectable, and UTDStepIn turns choosing it into
  // UTDShowAll.
  information.flags = (is_error ? entry::kErrorMessage : entry::kInformational) |
                      (offers_all ? 0 : entry::kCantSelect);
  information.text = std::string_view(KXErrorText(status)).substr(0, typedown::kLongestKey);
  if (offers_all && level.is_second_stage) {
    // Within a place the state must lead back to that place as well; in the first stage the text
    // is enough.
    information.state = StateWith(level, typedown::kStateShowsAll, level.text);
  } else if (offers_all && wants_states_) {
    information.state = typedown::WithClientText({}, typedown::kStateIsTextOnly, level.text);
  }
}
