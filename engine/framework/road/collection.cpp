// Taking an engine's entries over into the current list: their flags are derived from their
// addresses, and the list is grouped, sorted and given its texts. The order of these steps shows.
#include <algorithm>

#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/picklist/entry_text.h"
#include "engine/framework/picklist/grouping.h"
#include "engine/framework/road/road.h"
#include "engine/framework/road/unused_input.h"
#include "engine/framework/trace_dump.h"

namespace framework {
namespace {

constexpr size_t kLongestPrompt = 100;
constexpr ObjectMask kPremiseOrName =
    MaskOf({datafiles::kPremise, datafiles::kOrganisation, datafiles::kPoBox, datafiles::kName});

// A premise that was typed but that the data lack stays with the entry.
void KeepUnusedInput(const UFInstance& instance, UFMatch& match) {
  const SearchState& search = instance.search;
  if (!search.Has(search_flag::kKeepUnusedInput) || !match.Is(entry::kBottom)) return;
  const bool is_usa = instance.data->code == "USA";
  // With American data and a format for unmatched text, input is kept even beside a premise;
  // otherwise an entry that already has a premise or a name keeps none.
  const bool keeps_beside_premise = is_usa && !instance.sUnmatchedTextFormat.empty();
  if (!keeps_beside_premise && HoldsObject(*match.ptData, kPremiseOrName | kPremiseLevel)) return;

  const KeptInput kept =
      ChooseUnusedInput(match.unused_input,
                        {.text = search.sSearch,
                         .terms = search.dwNumSearchTerms,
                         .prefers_last_term = search.Has(search_flag::kPreferLastTerm),
                         .is_usa = is_usa},
                        match.wScore);
  if (kept.text.empty()) return;
  match.sExtraText = kept.text;
  // wUnadjustedScore stays as the engine gave it, because AddPlainTwins goes back to it.
  match.wScore = kept.score;
  if (is_usa) match.dwFlags |= entry::kIncludesUserData;
}

uint32_t FlagsOfRange(const Selection& data, const LL2Data& address, uint32_t flags) {
  flags |= entry::kRange;
  // A run that was already chosen settles the matter, whatever the data set says about expanding
  // ranges.
  if (ChosenRun(address) != nullptr) return flags | entry::kResolvedRange;
  const LL2Level* deepest = LevelBelow(address).level;
  const bool has_more_below =
      deepest != nullptr && (deepest->wAdsFlags & datafiles::kLevelHasAdditional) != 0;
  // With bExpandRanges off, a range stays open only if its deepest level has more below and
  // premise_under_unexpandable_range is off. A closed range cannot be selected; an open one loses
  // kBottom, so it does not pass for a final address.
  const bool is_closed =
      !data.bExpandRanges && (!has_more_below || data.premise_under_unexpandable_range);
  return is_closed ? flags | entry::kCantSelect : flags & ~entry::kBottom;
}

// Australian data give each address the neighbouring localities and their postcodes too.
bool MatchedBorderingLocality(const LL2Data& address) {
  constexpr DDFElementCode kBordering[] = {{datafiles::kPlace, 1, 2}, {datafiles::kPostcode, 0, 1}};
  return std::ranges::any_of(kBordering, [&](const DDFElementCode& element) {
    const LL2Tag* tag = LL2FindTag(address, element);
    // One matched element of the two is enough; an element that is absent or unmatched does not
    // count.
    return tag != nullptr && tag->wMatchNum != datafiles::kUnmatched;
  });
}

void DeriveFlags(const UFInstance& instance, UFMatch& match) {
  const Selection& data = *instance.data;
  const LL2Data& address = *match.ptData;
  if (IsPrimaryPoint(address)) match.dwFlags |= entry::kArtificialRange | entry::kCantSelect;
  if (IsRangeEntry(address)) {
    // This has to come before the test for a missing premise, since an open range loses kBottom
    // here and that test asks for it.
    match.dwFlags = FlagsOfRange(data, address, match.dwFlags);
  }

  // Kept input counts as the premise, which is why KeepUnusedInput must have run before.
  const bool lacks_premise =
      data.bDataIncomplete && match.Is(entry::kBottom) && match.sExtraText.empty() &&
      instance.dwCurrentEngineID != kBatchEngine && FMTIsPremiseUnknown(data.Common(), address);
  // A flattened search shows the entry as a dummy that cannot be selected; elsewhere it merely
  // stops being a final one.
  if (lacks_premise && instance.search.Has(search_flag::kFlattened)) {
    match.dwFlags |= entry::kDummy | entry::kCantSelect;
  } else if (lacks_premise) {
    match.dwFlags &= ~entry::kBottom;
  }

  if (data.code == "AUS" && MatchedBorderingLocality(address)) {
    match.dwFlags |= entry::kBorderingLocality;
  }
  match.dwFlags |= LeafFlags(address);
}

std::vector<uint32_t> PositionsOf(const UFEngineResult& result) {
  // Several positions are taken as they are. A single one is raised to the deepest in the data: 5
  // with data reaching 9 gives 9, and no position without data gives 0.
  if (result.positions.size() > 1) return {result.positions.begin(), result.positions.end()};
  const uint32_t deepest = result.data != nullptr ? GreatestPosition(*result.data) : 0;
  return {result.positions.empty() ? deepest : std::max(deepest, result.positions[0])};
}

// Assigning replaces what the entry held, so RenewDetails can call this again without doubling the
// details.
void TakeDetails(const UFEngineResult& result, UFMatch& match) {
  match.unused_input.assign(result.unused_input.begin(), result.unused_input.end());
  match.match_information.assign(result.match_information.begin(), result.match_information.end());
}

KXStatus AddEngineEntry(UFInstance& instance, uint32_t index) {
  UFEngineResult result{.index = index};
  // The engine is asked before the list grows, so a failure here leaves no half-made entry behind.
  RETURN_IF_ERROR(UFEngineDispatch(instance, result));
  KXAllocating what("Building UF picklist");
  UFMatch& added = instance.current->Add();
  added.dwFlags = result.flags;
  added.value = result.value;
  added.engine_index = index;
  added.wScore = added.wUnadjustedScore = result.score;
  added.sPicklist = EntryText(result.text);
  added.pdwDataObject = PositionsOf(result);
  TakeDetails(result, added);
  added.state.assign(result.state.begin(), result.state.end());
  if (result.data != nullptr) {
    // The entry owns a copy of the address, and the two calls below work on that copy's entry in
    // this order: kept input first, then the flags that depend on it.
    added.ptData = std::make_unique<LL2Data>(*result.data);
    KeepUnusedInput(instance, added);
    DeriveFlags(instance, added);
  }
  if (added.Is(entry::kDummyPoBox)) {
    added.state = StateOfSpecialEntry(instance, "", UFEngineInfoState::kPoBox);
  }
  return 0;
}

void GroupEngineEntries(UFInstance& instance) {
  UFPicklist& list = *instance.current;
  const uint32_t engine = instance.dwCurrentEngineID;
  if (Verifies(engine) || engine == kClassifyingEngine) return;
  if (!ListHoldsObjects(list, kPremiseOrName)) return;
  // This stands before the test for kSagoraEngine, so a flattened search has its names grouped
  // with that engine too.
  if (instance.search.Has(search_flag::kFlattened)) return GroupNamesOfList(instance);
  if (engine == kSagoraEngine) return;

  const ListContext context = ListContextOf(instance);
  GroupPicklist(context, list);
  SortPicklist(context, list, {.merge = true});
  // The engine has found only some of what lies below a head: a step asks the server for all.
  if (instance.data->has_additional_sets || instance.data->IsHierarchical()) {
    for (const auto& head : list.entries) ReleaseChildren(*head);
  }
}

// An entry that keeps typed input is offered without it too.
void AddPlainTwins(UFPicklist& list) {
  // The count is taken before twins are added, so the loop does not go on to visit the twins
  // themselves.
  for (size_t i = 0, count = list.entries.size(); i < count; ++i) {
    if (list.entries[i]->sExtraText.empty()) continue;
    UFMatch& twin = list.Add(CopyEntry(*list.entries[i], Children::kCopy));
    twin.dwFlags &= ~(entry::kIncludesUserData | entry::kDontFormat);
    // The twin lost the text for which the score was adjusted, so it returns to the engine's own
    // score.
    twin.wScore = twin.wUnadjustedScore;
    twin.sExtraText.clear();
  }
}

KXStatus ArrangeEngineEntries(UFInstance& instance) {
  UFPicklist& list = *instance.current;
  const ListContext context = ListContextOf(instance);
  GroupEngineEntries(instance);
  TraceDump(instance, "ufin_GetAllResults");
  SortPicklist(context, list, {.merge = true});
  // Twins are made after the merging sort and before FormatTexts, so that they get texts of their
  // own, without the kept input.
  if (!Verifies(instance.dwCurrentEngineID)) AddPlainTwins(list);
  CompleteMatchedElements(instance, NearestStepFromAddress(list));
  RETURN_IF_ERROR(FormatTexts(context, list));
  RETURN_IF_ERROR(MergeNeighbours(instance));
  // Twins were added and neighbours merged since the last sort, so the order is made anew.
  SortPicklist(context, list, {.second_pass = true});
  ClearScoresBelowFirstList(instance);
  return 0;
}

KXStatus ufin_GetAllResults(UFInstance& instance, const UFEngineResultCount& count) {
  SearchState& search = instance.search;
  UFPicklist& list = *instance.current;
  search.ptMatchedByEngine.assign(count.matched_elements.begin(), count.matched_elements.end());
  list.sSearch = search.sSearch;
  list.entries.reserve(count.held);
  for (uint32_t index = 0; index < count.held; ++index) {
    RETURN_IF_ERROR(AddEngineEntry(instance, index));
  }
  // The last one may tell the person the status.
  if (!list.entries.empty()) list.entries.back()->list_status = count.status;
  // Matches the engine counted but did not hand over. With 10 found and 7 held, 3 are left behind;
  // if the list holds more than were found, the minimum keeps the unsigned result at 0.
  const uint32_t left_behind = count.found - std::min(count.found, HeldAddresses(list));
  list.dwMatches = HeldAddresses(list) + left_behind;

  RETURN_IF_ERROR(ArrangeEngineEntries(instance));
  // Arranging may have merged entries, so the held ones are counted again while the number left
  // behind stays: 5 held and 3 left behind make 8.
  list.dwMatches = HeldAddresses(list) + left_behind;
  list.Filled(count.more_at_server || left_behind > 0 ? Extent::kPart : Extent::kWhole);
  // Set only after everything has succeeded: from now on AddressAt looks in this list instead of
  // asking the engine first.
  search.bHandling = true;
  search.bShowAll = search.bShowAll && HeldAddresses(list) == 0;
  return 0;
}

void TakeEnginePrompt(UFInstance& instance) {
  UFEnginePrompt prompt;
  const bool has_one = instance.engine->Dispatch(prompt) == 0 && !prompt.lines.empty();
  // An engine without a prompt, or one that fails, clears the override, so the prompt of an
  // earlier search does not linger.
  instance.search.prompt_override = has_one ? prompt.lines[0].substr(0, kLongestPrompt) : "";
}

}  // namespace

KXStatus CollectResults(UFInstance& instance) {
  UFEngineResultCount count;
  const KXStatus status = UFEngineDispatch(instance, count);
  // A status that is not zero but no failure does not stop the collecting.
  return IsFailure(status) ? status : ufin_GetAllResults(instance, count);
}

KXStatus BringResults(UFInstance& instance, ListCount* count) {
  UFEngineResultCount engine;
  KXStatus status = UFEngineDispatch(instance, engine);
  if (IsFailure(status)) return KXReportError(status, "UF: Error bringing results to UF");
  if (instance.dwCurrentEngineID == kVerificationEngine) TakeEnginePrompt(instance);
  // The entries stay with the engine here: its counts are passed on, the current list is left
  // alone, and the engine's own status goes before that of the call.
  if (!engine.collect) {
    *count = {engine.held, engine.found, engine.growing,
              engine.status != 0 ? engine.status : status};
    return 0;
  }

  status = kernel::AtDoor([&] { return ufin_GetAllResults(instance, engine); });
  if (status != 0) {
    // A failure may come when some entries are already in, so the partly filled list is given up.
    instance.current->Release();
    return status;
  }
  *count = CountWithStatus(instance);
  return 0;
}

KXStatus RenewDetails(UFInstance& instance) {
  for (const auto& entry : instance.tBase.entries) {
    if (!entry->Is(entry::kDontFormat)) continue;
    // Sorting has moved the entries, so the engine is asked by the index it gave, not by the place
    // in the list.
    UFEngineResult result{.index = entry->engine_index};
    RETURN_IF_ERROR(UFEngineDispatch(instance, result));
    TakeDetails(result, *entry);
  }
  return 0;
}

}  // namespace framework
