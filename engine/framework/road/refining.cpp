// The framework's own refinement: which list a text is refined from, and whether that is done at
// the client, by the server, or by accepting the text as it is typed.
#include <algorithm>

#include "engine/datafiles/scans/charmap.h"
#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/picklist/entry_text.h"
#include "engine/framework/picklist/grouping.h"
#include "engine/framework/picklist/refinement.h"
#include "engine/framework/road/road.h"
#include "engine/framework/trace_dump.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

// Typedown's list holds only what begins with its text, and perhaps not all of that.
bool NeedsTypedown(const UFInstance& instance, const UFPicklist& list, std::string_view text) {
  if (!IsTypedown(instance)) return false;
  if (&list == instance.crude && !text.starts_with(list.sSearch)) return true;
  if (list.bMoreAtServer && !list.all_fetched) return true;

  // Only the engine finds "12 hi", "PO Box 7" and "RR 1 Box 7", however few the streets are.
  const size_t digit = text.find_first_of("0123456789");
  const bool names_number = digit != text.npos && (digit > 0 || text.find(' ') != text.npos);
  return names_number && RefinesTypedownsList(instance);
}

// No entry of the list fits "12", "Rue St-Georges" or "rd": typedown knows what is meant. If it
// does not, the person is told so by the framework where it holds all of the place, else by
// typedown.
KXStatus AskTypedown(UFInstance& instance, std::string_view text) {
  UFEngineRefine refine{.text = std::string(text),
                        .only_if_found = instance.crude->sSearch.empty()};
  RETURN_IF_ERROR(UFEngineDispatch(instance, refine));
  if (refine.found || !refine.only_if_found) ReturnToEngine(instance);
  return 0;
}

// The first list of other engines lies below no position that the server could search.
bool NeedsServer(const UFInstance& instance, const UFPicklist& list) {
  const bool lacks_matches = list.bMoreAtServer || !list.bDataAtClient || !HoldsAllMatches(list);
  return lacks_matches && (IsTypedown(instance) || list.ptStepFrom != nullptr);
}

bool IsWorthRefining(const UFInstance& instance, const UFPicklist& list, std::string_view text) {
  const bool shows_all = instance.options.dwThreshold == instance.show_all_threshold;
  const bool says_something = std::ranges::any_of(
      text, [](char c) { return kernel::IsAnyLetter(c) || kernel::IsDigit(c); });
  const bool has_addresses = !list.entries.empty() && !list.entries[0]->pdwDataObject.empty();
  const bool has_source = instance.steps.top() >= 0 || has_addresses;
  return has_source && (says_something || (shows_all && NeedsServer(instance, list)) ||
                        (shows_all && !text.empty()));
}

// "11#" is to be accepted as typed; in "35 #02-01" the mark is part of a unit's number.
bool IsForced(const UFInstance& instance, std::string_view text) {
  return instance.cForceAccept != 0 && kernel::Trim(text).ends_with(instance.cForceAccept) &&
         instance.data->ActiveLayout().options.AllowPartialAddress;
}

// An entry of the text as it was typed, below all that is known of the address. The list's own text
// has lost its accents, and in some data its hyphens.
KXStatus AddForcedEntry(UFInstance& instance, UFPicklist& list) {
  const std::string_view typed = instance.search.sSearch;
  const std::string text(kernel::Trim(typed.substr(0, typed.rfind(instance.cForceAccept))));
  list.bDataAtClient = true;
  if (text.empty()) return 0;

  KXAllocating what("allocating forced match");
  auto forced = std::make_unique<UFMatch>();
  forced->dwFlags = entry::kBottom | entry::kForced;
  forced->sPicklist = forced->sExtraText = text;
  RETURN_IF_ERROR(TakeAddressSteppedInto(instance, *forced));
  list.Add(std::move(forced));
  list.dwMatches = 1;
  return 0;
}

// A text may also mean what lies below the members of a range, such as their flats or residents.
KXStatus FetchBelowRanges(UFInstance& instance, UFPicklist& list) {
  for (const auto& range : list.entries) {
    const bool is_open =
        range->Is(entry::kRange) && !range->Is(entry::kBottom | entry::kCantSelect);
    const bool is_known =
        range->nothing_below || range->heads_group || range->children.bDataAtClient;
    if (!is_open || is_known) continue;
    range->children.ptStepFrom = range.get();
    range->children.ptParent = &list;
    const VisitingList visit(instance, range->children);
    RETURN_IF_ERROR(
        ufin_GetDataFromServer(instance, wire::DataMode::kStepIn, range->pdwDataObject, true));
    if (!instance.search.Has(search_flag::kFlattened)) {
      GroupPicklist(ListContextOf(instance), range->children);
    }
  }
  return 0;
}

// "pob12" and "p.o. box 12" are "PO Box 12"; "Poble Nou 12" is not.
std::string WithPoBoxSpeltOut(std::string_view typed) {
  std::string text(typed);
  LL2NormaliseText(text, datafiles::TextKind::kSearch);
  const size_t number = std::min(text.find_first_of("0123456789"), text.size());
  std::string word = text.substr(0, number);
  std::erase(word, ' ');
  const bool is_box = word.starts_with("POB") && std::string_view("POBOX").starts_with(word);
  return is_box ? "PO Box " + text.substr(number) : std::string(kernel::Trim(typed));
}

KXStatus RefineAtClient(UFInstance& instance, UFPicklist& list, UFPicklist& refined) {
  RETURN_IF_ERROR(FetchBelowRanges(instance, list));
  const ListContext context = ListContextOf(instance);
  RETURN_IF_ERROR(RefineEntries(context, list, WithPoBoxSpeltOut(refined.sSearch), refined));
  refined.bDataAtClient = true;
  refined.dwMatches = HeldAddresses(refined);

  SortPicklist(context, refined);
  RETURN_IF_ERROR(MergeNeighbours(instance));
  SortPicklist(context, refined, {.merge = true});
  ClearScoresBelowFirstList(instance);
  refined.dwMatches = HeldAddresses(refined);
  return FormatTexts(context, refined);
}

// Whether a step into an entry would show what the client does not have yet: the flats of a house.
bool HasMoreBelow(const UFPicklist& list) {
  return list.ptStepFrom != nullptr && std::ranges::any_of(list.entries, [](const auto& held) {
           return !held->Is(entry::kBottom | entry::kCantSelect | entry::kSpecial) &&
                  !held->children.bDataAtClient;
         });
}

KXStatus RefineList(UFInstance& instance, UFPicklist& list, std::string_view text) {
  const bool by_server = NeedsServer(instance, list);
  UFPicklist& refined = BeginRefinement(instance, list, text);
  if (IsForced(instance, text)) return AddForcedEntry(instance, refined);
  if (by_server) return ufin_SendSearchToServer(instance);
  RETURN_IF_ERROR(RefineAtClient(instance, list, refined));

  // The server stops at what a text fits: "1" finds a town's ZIP Codes, "16" a box below one.
  const bool was_found_by_server =
      list.ptCrude != nullptr && !list.bFakedStepIn && NeedsServer(instance, *list.ptCrude);
  const bool may_lie_deeper = was_found_by_server || HasMoreBelow(list);
  return refined.entries.empty() && may_lie_deeper ? ufin_SendSearchToServer(instance) : 0;
}

}  // namespace

bool RefinesTypedownsList(const UFInstance& instance) {
  return IsTypedown(instance) && AtCrudeList(instance) && !instance.crude->all_fetched;
}

KXStatus TakeAddressSteppedInto(UFInstance& instance, UFMatch& accepted) {
  accepted.ptData = std::make_unique<LL2Data>();
  if (const UFMatch* above = NearestStepFrom(*instance.current)) {
    accepted.pdwDataObject = above->pdwDataObject;
    if (above->ptData != nullptr) *accepted.ptData = *above->ptData;
  } else if (IsTypedown(instance)) {
    UFEngineFinalAddress place;
    RETURN_IF_ERROR(UFEngineDispatch(instance, place));
    if (place.data != nullptr) *accepted.ptData = *place.data;
    accepted.pdwDataObject = {GreatestPosition(*accepted.ptData)};
  }
  ForgetOpenRange(accepted);
  return 0;
}

UFPicklist& BeginRefinement(UFInstance& instance, UFPicklist& list, std::string_view text) {
  KXAllocating what("Refining matches");
  auto refined = std::make_unique<UFPicklist>();
  refined->ptCrude = &list;
  refined->ptParent = list.ptParent;
  refined->ptStepFrom = list.ptStepFrom;
  refined->dwStepFromOffset = list.dwStepFromOffset;
  refined->sSearch = EntryText(text);
  refined->ptMatchedElem = list.ptMatchedElem;
  list.ptRefine = std::move(refined);
  instance.current = list.ptRefine.get();
  return *instance.current;
}

KXStatus ufout_UFRefine(UFInstance& instance, std::string_view text) {
  UFPicklist& list = ListToRefineFrom(*instance.current, text);
  instance.current = &list;
  const bool is_same_text = !instance.search.Has(search_flag::kFromMoniker) && !text.empty() &&
                            text == list.sSearch &&
                            instance.options.dwThreshold != instance.show_all_threshold;
  if (!is_same_text && NeedsTypedown(instance, list, text)) {
    ReturnToEngine(instance);
    return kEngineHandles;
  }

  list.ptRefine.reset();
  const bool refines = !is_same_text && IsWorthRefining(instance, list, text);
  KXStatus status = refines ? RefineList(instance, list, text) : 0;
  const bool found_nothing = refines && status == 0 && instance.current->entries.empty();
  if (found_nothing && RefinesTypedownsList(instance)) status = AskTypedown(instance, text);
  TraceDump(instance, "ufout_UFRefine");
  return status;
}

}  // namespace framework
