// Stepping into entries and out again. A step of the framework's pushes one step level and a step
// out pops it; the levels of typedown's steps are typedown's to pop.
#include "engine/datafiles/records/merge.h"
#include "engine/framework/base/po_box_entry.h"
#include "engine/framework/picklist/premise_ranges.h"
#include "engine/framework/road/road.h"
#include "engine/framework/trace_dump.h"

namespace framework {
namespace {

using Position = UFStepLevel::Position;

// The entries below an address learn which of its names were typed, and what the data do not say.
void CarryDown(UFPicklist& list, const LL2Data* above) {
  LL2Data carried = above != nullptr ? datafiles::CarriedLevels(*above) : LL2Data{};
  for (LL2Object& object : carried.objects) {
    object.levels.RemoveIf([&](const LL2Level& level) { return IsTypedHouse(object.type, level); });
  }
  for (const auto& below : list.entries) {
    if (!IsAddressEntry(*below)) continue;
    CarryMatchNumbers(*below, *below->ptData);
    if (!carried.objects.empty()) datafiles::MergeData(*below->ptData, carried);
  }
}

KXStatus StepByEngine(UFInstance& instance, int32_t index) {
  UFEngineStepIn step{.index = index};
  const KXStatus status = UFEngineDispatch(instance, step);
  instance.search.bShowAll = step.showed_all;
  return status;
}

// The engine lists the boxes. Its entries are collected below this one, whose list waits meanwhile.
KXStatus StepIntoPoBoxTypes(UFInstance& instance, UFPicklist& list, UFMatch& types) {
  const KXStatus status = UFEngineDispatch(
      instance, UFEngineStepInWithMode{.mode = kPoBoxMode, .position = Position::kPoBox});
  if (IsFailure(status)) return status;

  UFPicklist& boxes = types.children;
  boxes.Release();
  boxes.ptStepFrom = &types;
  boxes.ptParent = &list;
  instance.crude = instance.current = &boxes;
  instance.search.left_for_po_boxes = &list;
  instance.search.bHandling = false;
  if (UFStepLevel* level = UFStepLevelCurrent(instance.steps)) level->in_po_boxes = true;
  if (!list.sSearch.empty()) {
    const Selection& data = *instance.data;
    instance.steps.preferred_po_box_types =
        UFFormatPOBoxEntry(data.Elements(), data.Common(), list.sSearch, false).types;
  }
  return status;
}

KXStatus ShowAll(UFInstance& instance, UFPicklist& list, UFMatch& offer, uint32_t under_step) {
  if (list.dwMatches > instance.show_all_threshold) return 0;
  if (TypedownHasMore(instance, list)) {
    ReturnToEngine(instance);
    return StepByEngine(instance, UFEngineStepIn::kShowAll);
  }

  UFPicklist& all = BeginRefinement(instance, list, list.sSearch);
  const uint32_t usual = std::exchange(instance.options.dwThreshold, instance.show_all_threshold);
  const KXStatus status =
      kernel::AtDoor([&] { return ufin_SendSearchToServer(instance, under_step); });
  instance.options.dwThreshold = usual;
  if (status != 0) {
    instance.current = &list;
    list.ptRefine.reset();
    return status;
  }
  all.bShowAll = true;
  all.ptStepFrom = &offer;
  all.ptParent = &list;
  UFStepLevelPush(instance.steps, UFStepLevel::kFramework, Position::kContinuation);
  UFStepLevelInheritText(instance.steps);
  CarryDown(all, NearestStepFromAddress(all));
  return 0;
}

KXStatus StepIntoAddress(UFInstance& instance, UFPicklist& list, UFMatch& address) {
  RETURN_IF_ERROR(OpenChildList(instance, list, address));
  UFPicklist& below = address.children;
  CarryDown(below, address.ptData.get());
  instance.current = &below;
  UFStepLevelPush(instance.steps, UFStepLevel::kFramework, Position::kNew);
  return 0;
}

KXStatus StepInOwnList(UFInstance& instance, int32_t index, uint32_t under_step) {
  UFPicklist& list = *instance.current;
  if (static_cast<uint32_t>(index) >= list.dwExactMatches()) {
    return KXReportError(kItemOutOfRange, "During step-in");
  }
  UFMatch& chosen = *list.entries[static_cast<size_t>(index)];
  if (chosen.Is(entry::kBottom | entry::kCantSelect)) {
    return KXReportError(kCannotStepIn, "Reruzuded Arezudere Step-in");
  }
  if (chosen.Is(entry::kDummyPoBox)) return StepIntoPoBoxTypes(instance, list, chosen);
  if (chosen.Is(entry::kInformational)) return ShowAll(instance, list, chosen, under_step);
  return StepIntoAddress(instance, list, chosen);
}

KXStatus FetchBelowEngineEntry(UFInstance& instance, uint32_t index) {
  UFEngineResult chosen{.index = index};
  RETURN_IF_ERROR(UFEngineDispatch(instance, chosen));
  UFPicklist& list = *instance.current;
  list.sSearch.clear();
  list.sRangeMatch = chosen.short_text;
  if (list.ptStepFrom == nullptr) list.dwStepFromOffset = index;
  return FetchList(instance, {.positions = chosen.positions,
                              .address = chosen.data,
                              .is_final = (chosen.flags & entry::kBottom) != 0,
                              .plus_four = chosen.short_text});
}

// The engine has stepped, but leaves the list below its entry to the framework.
KXStatus TakeStepOver(UFInstance& instance, int32_t index) {
  ReturnToEngine(instance);
  const KXStatus status = FetchBelowEngineEntry(instance, static_cast<uint32_t>(index));
  instance.search.bHandling = true;
  UFStepLevelPush(instance.steps, static_cast<uint16_t>(instance.dwCurrentEngineID),
                  Position::kNew);
  if (status == 0) return 0;

  ReturnToEngine(instance);
  UFEngineStepOut undo;
  (void)instance.engine->Dispatch(undo);  // the first failure is the one to tell
  return status;
}

KXStatus StepInEngineList(UFInstance& instance, int32_t index) {
  if (InitialList* initial = instance.search.initial.AtLevel(instance.steps.top())) {
    initial->step_in_offset = index;
  }
  const KXStatus status = StepByEngine(instance, index);
  return status == kFrameworkHandles ? TakeStepOver(instance, index) : status;
}

// A list that was made for the step alone is made anew for the next one.
void LeaveList(UFPicklist& list) {
  list.ptRefine.reset();
  if (list.ptStepFrom->heads_group) {
    // A refinement of the list above may show these entries, with less known than here.
    for (const auto& held : list.entries) ForgetText(*held);
    return;
  }
  const bool is_made_up = std::ranges::any_of(list.entries, [](const auto& held) {
    return held->Is(entry::kExpandedRange | (entry::kSpecial & ~entry::kNoStreet));
  });
  if (is_made_up && !list.ptStepFrom->Is(entry::kPerson)) list.Release();
}

// Back to the list that has the entry for the PO Box types, or else to the engine's.
void LeaveCrudeList(UFInstance& instance) {
  const UFStepLevel* level = UFStepLevelCurrent(instance.steps);
  const bool leaves_boxes = level != nullptr && level->position == Position::kPoBox;
  ReturnToEngine(instance);
  if (!leaves_boxes) return;

  instance.steps.preferred_po_box_types.clear();
  UFPicklist* waiting = instance.search.left_for_po_boxes;
  if (waiting == nullptr || waiting == &instance.tBase) return ReleaseLists(instance);
  instance.current = waiting;
  instance.crude = &instance.tBase;
  instance.search.left_for_po_boxes = nullptr;
  instance.search.bHandling = true;
}

// The text that made the list on which a step out has ended.
void RecallSearchText(UFInstance& instance) {
  const UFStepLevel* level = UFStepLevelCurrent(instance.steps);
  if (instance.search.bHandling) {
    instance.search.sSearch = instance.current->sSearch;
  } else {
    instance.search.sSearch = level != nullptr ? level->text : instance.crude->sSearch;
  }
}

KXStatus StepOut(UFInstance& instance) {
  SearchState& search = instance.search;
  search.last_move = Move::kStepOut;
  search.auto_select = search.neighbours_unknown = false;
  search.prompt.clear();
  if (InitialList* initial = search.initial.AtLevel(instance.steps.top())) initial->Reset();

  UFPicklist* list = &ListToRefineFrom(*instance.current);
  if (list != instance.crude) {
    instance.current = list->ptParent;
    LeaveList(*list);
    UFStepLevelPop(instance.steps);
    search.bShowAll = instance.current->bShowAll;
    RecallSearchText(instance);
    return 0;
  }

  const bool had_own_lists = search.bHandling || instance.crude != &instance.tBase;
  LeaveCrudeList(instance);
  const KXStatus status = UFEngineDispatch(instance, UFEngineStepOut{});
  const UFStepLevel* level = UFStepLevelCurrent(instance.steps);
  search.bShowAll = level != nullptr && level->position == Position::kContinuation;
  RecallSearchText(instance);
  return status == kCannotStepOut && had_own_lists ? 0 : status;
}

// Steps the engine out until it is above the PO Box types. False when it cannot step out.
bool LeaveEngineSteps(UFInstance& instance, uint32_t* steps) {
  while (!IsFailure(UFEngineDispatch(instance, UFEngineStepOut{}))) {
    const UFStepLevel* level = UFStepLevelCurrent(instance.steps);
    if (level == nullptr || !level->in_po_boxes) return true;
    ++*steps;
  }
  return false;
}

}  // namespace

KXStatus ufout_StepIn(UFInstance& instance, int32_t index, uint32_t under_step) {
  SearchState& search = instance.search;
  search.last_move = Move::kStepIn;
  search.neighbours_unknown = false;
  if (IsTypedown(instance) && instance.steps.top() < 0) {
    // What is wrong with the index is told by the step itself.
    const KXErrorSuppression quiet;
    std::string text;
    if (ResultText(instance, index, &text) == 0) search.stepped_in_text = EntryText(text);
  }

  std::string typed = std::exchange(search.sSearch, {});
  search.prompt.clear();
  const KXStatus status = search.bHandling ? StepInOwnList(instance, index, under_step)
                                           : StepInEngineList(instance, index);
  if (IsFailure(status)) search.sSearch = std::move(typed);
  TraceDump(instance, "ufout_StepIn");
  return status;
}

void GiveStepsBack(UFInstance& instance, int32_t index) {
  uint32_t steps = 0;
  for (; instance.steps.top() >= 0 && instance.steps.levels.back().kind == UFStepLevel::kFramework;
       ++steps) {
    UFStepLevelPop(instance.steps);
  }
  // So is one that typedown has made for a list of the framework's, to show it all or its PO Boxes.
  const UFStepLevel* level = UFStepLevelCurrent(instance.steps);
  const bool shows_all = level != nullptr && level->position == Position::kContinuation;
  if (shows_all || instance.crude != &instance.tBase) ++steps;
  ReleaseLists(instance);
  instance.search.bHandling = false;

  if (index >= 0 && LeaveEngineSteps(instance, &steps)) {
    UFEngineResult place{.index = static_cast<uint32_t>(index)};
    const bool is_address = UFEngineDispatch(instance, place) == 0 &&
                            (place.flags & (entry::kDummyPoBox | entry::kInformational)) == 0;
    const KXStatus status = is_address ? ufout_StepIn(instance, index) : 0;
    if (IsFailure(status)) KXReportError(status, "UFW: Relinquish callback");
  }
  instance.progress(progress::kStepsGivenBack, "", steps);
}

}  // namespace framework

KXStatus UFDispatch(const UFStepIn& request) {
  return WithInstance(request.instance, framework::Needs::kEngine, [&](UFInstance& instance) {
    return framework::ufout_StepIn(instance, request.entry, request.under_step);
  });
}

KXStatus UFDispatch(const UFStepOut& request) {
  return WithInstance(request.instance, framework::Needs::kEngine, framework::StepOut);
}
