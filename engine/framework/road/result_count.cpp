// The result count: how many entries the current list has, its status, and hints for a caller that
// wants to spare the person a choice where there is none.
#include <algorithm>

#include "engine/framework/moniker/state.h"
#include "engine/framework/road/road.h"

namespace framework {
namespace {

constexpr uint16_t kFullScore = 100;

// What the verification engine says of an entry. 0: nothing, as of entries that were stepped to.
constexpr uint32_t kVerified = 1, kLastVerifyLevel = 5;
uint32_t VerifyLevelOf(const UFMatch& match) {
  const auto& items = match.match_information;
  const auto item = std::ranges::find(items, kVerifyLevelInformation, &UFMatchInformation::type);
  const uint32_t* level = item != items.end() ? std::get_if<uint32_t>(&item->value) : nullptr;
  return level != nullptr && *level <= kLastVerifyLevel ? *level : 0;
}

bool HoldsAny(const UFMatch& match, uint16_t object) {
  return match.ptData != nullptr && UFFindObject(*match.ptData, object) != nullptr;
}

bool NamesStreet(const UFMatch& match) {
  return match.ptData != nullptr && LL2HasTag(*match.ptData, {datafiles::kStreet});
}

// Whether the first entry leads to all the others, which are organisations that were listed early.
bool FirstLeadsToOthers(const UFInstance& instance) {
  const Entries& held = instance.current->entries;
  const UFMatch& first = *held[0];
  const bool typedown = IsTypedown(instance);
  auto others_are_organisations_that = [&](auto fits) {
    return std::all_of(held.begin() + 1, held.end(), [&](const auto& other) {
      const bool is_organisation = typedown ? other->Is(entry::kMatchedOrganisation)
                                            : HoldsAny(*other, datafiles::kOrganisation);
      return other->Is(entry::kBottom) && is_organisation && fits(*other);
    });
  };

  if (first.Is(entry::kDummyPoBox)) {
    return others_are_organisations_that(
        [](const UFMatch& other) { return HoldsAny(other, datafiles::kPoBox); });
  }
  const bool is_street = !first.Is(entry::kNoStreet);
  if (is_street && !(typedown && first.Is(entry::kMatchedStreet))) return false;
  return others_are_organisations_that(
      [&](const UFMatch& other) { return NamesStreet(other) == is_street; });
}

bool OnlyFirstIsExact(const Entries& held) {
  return held[0]->wScore == kFullScore &&
         std::all_of(held.begin() + 1, held.end(),
                     [](const auto& other) { return other->wScore < kFullScore; });
}

uint32_t SelectionHints(const UFInstance& instance, const ListCount& count) {
  const Entries& held = instance.current->entries;
  const bool may_have_others = instance.search.bTooManyMatches || count.status == kContinueTyping;
  if (held.empty() || may_have_others) return 0;
  const UFMatch& first = *held[0];
  const bool is_whole_range = first.Is(entry::kRange) && !first.Is(entry::kResolvedRange);
  if (is_whole_range || first.Is(entry::kCantSelect)) return 0;
  // A street or building is only a step on the way to the address, but it must be the right one.
  const bool is_verification = instance.dwCurrentEngineID == kVerificationEngine;
  const bool is_doubted = first.Is(entry::kBottom) || first.Is(entry::kDoubtful);
  if (is_verification && is_doubted && VerifyLevelOf(first) != kVerified) return 0;

  if (held.size() == 1) {
    // Batch gives 0 to what it refuses, others to all entries.
    const bool has_no_score = first.wScore == 0 && instance.dwCurrentEngineID != kBatchEngine;
    const bool is_sure = is_verification || has_no_score || first.wScore >= kFullScore;
    return count.total == 1 && is_sure ? hint::kTakeFirst : 0;
  }
  return (FirstLeadsToOthers(instance) ? hint::kTakeFirst : 0) |
         (!IsTypedown(instance) && OnlyFirstIsExact(held) ? hint::kOneExactMatch : 0);
}

// The person is spared choices only until one had to be made.
uint32_t AutoSelection(UFInstance& instance, const ListCount& count) {
  SearchState& search = instance.search;
  const bool typedown = IsTypedown(instance);
  if (typedown && instance.steps.top() < 0) search.auto_select = true;
  const bool searched =
      search.last_move == Move::kSearch || search.last_move == Move::kTemplateSearch;
  const bool is_new_list = search.last_move == Move::kStepIn || (searched && !typedown);
  if (!is_new_list || !search.auto_select) return 0;

  const uint32_t hints = SelectionHints(instance, count);
  search.auto_select = hints != 0;
  return hints;
}

uint32_t VerifyLevelHint(const UFInstance& instance) {
  const Entries& held = instance.current->entries;
  if (instance.dwCurrentEngineID != kVerificationEngine || held.empty()) return 0;
  const uint32_t level = VerifyLevelOf(*held[0]);
  return level != 0 ? hint::kFirstVerifyLevel << (level - 1) : 0;
}

// The entries of the engine's own list are recorded when they are read.
void RenewInitialList(UFInstance& instance, const UFGetResultCount& count) {
  InitialList* initial = instance.search.initial.AtLevel(instance.steps.top());
  if (initial == nullptr) return;
  initial->Renew(count.held, count.hints);
  uint32_t index = 0;
  for (const auto& held : instance.current->entries) {
    initial->RecordEntry(index++, held->dwFlags, held->sPicklist, held->wScore);
  }
}

KXStatus CountResults(UFInstance& instance, UFGetResultCount& request) {
  ListCount count;
  if (instance.search.bHandling) {
    count = CountWithStatus(instance);
  } else {
    RETURN_IF_ERROR(BringResults(instance, &count));
  }
  if (count.status == kTypeOrShowAllForOrganisations) count.status = kTypeOrShowAll;
  if (count.status == kTypeForOrganisations) count.status = kTypeTooMany;
  request.held = count.held;
  request.total = count.total;
  request.growing = count.growing;
  request.hints = (instance.steps.top() >= 0 ? hint::kCanStepOut : 0) |
                  AutoSelection(instance, count) | VerifyLevelHint(instance);
  request.status = count.status;
  instance.search.bCancelled = false;
  RenewInitialList(instance, request);

  if (request.moniker_room > 0) {
    RETURN_IF_ERROR(MonikerForSearch(instance, request.moniker_room, &request.moniker));
  }
  // Who has asked for all matches and cannot have them is told so.
  return count.status == kTypeTooMany && instance.search.bShowAll ? kTypeTooMany : 0;
}

}  // namespace
}  // namespace framework

KXStatus UFDispatch(UFGetResultCount& request) {
  request = {.instance = request.instance, .moniker_room = request.moniker_room};
  return WithInstance(request, framework::Needs::kEngine, framework::CountResults);
}
