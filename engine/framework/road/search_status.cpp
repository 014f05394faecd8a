// What a list of the framework's tells the person besides its addresses: that there are none, or
// more than it shows. The caller gets that as a status and, if it wants, as an entry of the list.
#include <algorithm>

#include "engine/framework/base/po_box_entry.h"
#include "engine/framework/base/texts.h"
#include "engine/framework/road/road.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr uint32_t kTellsStatus = entry::kInformational | entry::kErrorMessage;

struct StatusEntry {
  KXStatus status;
  uint32_t flags;
  std::optional<Text> long_text = {};
};
constexpr uint32_t kDeadEnd = entry::kErrorMessage | entry::kCantSelect;
constexpr uint32_t kKeepTyping = entry::kInformational | entry::kCantSelect;
constexpr uint32_t kShowsAll = entry::kInformational;
constexpr StatusEntry kStatusEntries[] = {
    {kNoMatches, kDeadEnd},
    {kNotRecognised, kDeadEnd},
    {kSearchCancelled, kDeadEnd},
    {kCancelledTooMany, kDeadEnd},
    {kSingleLineTimedOut, kDeadEnd},
    {kVerificationTimedOut, kDeadEnd},
    {kContinueTyping, kKeepTyping},
    {kTypeForOrganisations, kKeepTyping},
    {kTypeTooMany, kKeepTyping, Text::kTooManySearchAgain},
    {kTypeForMore, kKeepTyping, Text::kExactShown},
    {kTypeOrShowAll, kShowsAll, Text::kTooManyShowAll},
    {kTypeOrShowAllForMore, kShowsAll, Text::kExactShownShowAll},
    {kTypeOrShowAllForOrganisations, kShowsAll},
    {kNeighboursUnknown, kShowsAll},
};

uint32_t CountEntries(const UFPicklist& list, uint32_t any_of) {
  return static_cast<uint32_t>(
      std::ranges::count_if(list.entries, [&](const auto& held) { return held->Is(any_of); }));
}

bool HoldsAddressWith(const UFPicklist& list, ObjectMask objects) {
  return std::ranges::any_of(list.entries, [&](const auto& held) {
    return IsAddressEntry(*held) && HoldsObject(*held->ptData, objects);
  });
}

// Whether enough of the address is known for an unknown rest to be accepted as typed.
bool MayAcceptUnknown(const UFInstance& instance) {
  if (!instance.data->ActiveLayout().options.AllowPartialAddress) return false;
  const UFPicklist* list = instance.current;
  auto was_listed = [](const UFPicklist* cruder) {
    return cruder != nullptr && cruder->extent() >= Extent::kPart;
  };
  if (!was_listed(list->ptCrude)) {
    return list->ptParent != nullptr &&
           HoldsAddressWith(*list->ptParent, kPremiseLevel | MaskOf({datafiles::kStreet}));
  }
  while (was_listed(list->ptCrude)) list = list->ptCrude;
  return HoldsAddressWith(*list, kPremiseLevel);
}

// Whether what typedown has left out are organisations.
bool LacksOrganisations(const UFInstance& instance) {
  const UFStepLevel* level = UFStepLevelCurrent(instance.steps);
  return level != nullptr && IsTypedown(instance) && instance.options.dwTDMode == kCombinedMode &&
         (level->flag_word & UFStepLevel::kMoreOrganisations) != 0;
}

struct Matches {
  uint32_t found = 0, held = 0;
  bool all_can_be_shown = false;  // however many they are
  bool more_at_server = false;
};

KXStatus SearchStatus(const UFInstance& instance, const Matches& matches) {
  const SearchState& search = instance.search;
  const Entries& held = instance.current->entries;
  const bool organisations = LacksOrganisations(instance);
  if (!held.empty() && held.back()->Is(kTellsStatus)) {
    const bool offers_them =
        organisations && held.size() == 2 && held.back()->Is(entry::kInformational);
    return offers_them ? kTypeOrShowAllForOrganisations : held.back()->list_status;
  }
  if (search.bCancelled) return kSearchCancelled;
  if (search.bTooManyMatches) return kCancelledTooMany;
  if (search.neighbours_unknown) return kNeighboursUnknown;
  if (matches.found == 0 && search.timed_out != 0) return search.timed_out;
  if (matches.found == 0 && !matches.more_at_server) {
    return MayAcceptUnknown(instance) ? kNotRecognised : kNoMatches;
  }
  if (matches.held >= matches.found) return matches.more_at_server ? kContinueTyping : 0;

  if (matches.found > instance.show_all_threshold && !matches.all_can_be_shown) {
    if (matches.held == 0) return kTypeTooMany;
    return organisations ? kTypeForOrganisations : kTypeForMore;
  }
  if (matches.held == 0) return kTypeOrShowAll;
  return organisations ? kTypeOrShowAllForOrganisations : kTypeOrShowAllForMore;
}

bool WantsStatusEntry(const UFInstance& instance, KXStatus status) {
  const UFPicklist& list = *instance.current;
  if (status == 0 || CountEntries(list, kTellsStatus) > 0) return false;
  if (status == kNoMatches || status == instance.search.timed_out) {
    return CountEntries(list, entry::kDummyPoBox) == 0;
  }
  const bool is_asked_at_start = (instance.dwStartupFlags & startup_flag::kNoMatchEntries) != 0 &&
                                 (status == kNeighboursUnknown || status == kNotRecognised);
  return is_asked_at_start || status == kCancelledTooMany ||
         instance.search.Has(search_flag::kInformationEntries);
}

// Makes the entry for "not recognised" a final address: what is known, and the rest as typed.
void AcceptAsTyped(UFInstance& instance, UFMatch& accepted) {
  KXAllocating what("Allocating data offset array");
  const Entries& first_list = instance.crude->entries;
  const bool is_in_building = NearestStepFrom(*instance.current) == nullptr &&
                              !first_list.empty() && first_list[0]->Is(entry::kArtificialRange);
  if (is_in_building) {
    accepted.pdwDataObject = first_list[0]->pdwDataObject;
    accepted.ptData = std::make_unique<LL2Data>(*first_list[0]->ptData);
  } else if (TakeAddressSteppedInto(instance, accepted) != 0) {
    return;  // it stays the dead end that it is without the option
  }
  accepted.dwFlags = (accepted.dwFlags | entry::kBottom) & ~entry::kCantSelect;
  accepted.sExtraText = kernel::Trim(instance.search.sSearch);
}

std::string TextOfStatus(const UFInstance& instance, const StatusEntry& kind) {
  if (kind.status == kNotRecognised && !instance.sNoMatchesMessage.empty()) {
    return instance.sNoMatchesMessage;
  }
  const bool wants_long = (instance.dwStartupFlags & startup_flag::kLongStatusTexts) != 0;
  return EntryText(wants_long && kind.long_text ? TextOf(*kind.long_text)
                                                : KXErrorText(kind.status));
}

void AddStatusEntry(UFInstance& instance, KXStatus status) {
  KXAllocating what("allocating info picklist entry");
  UFPicklist& list = *instance.current;
  const StatusEntry& kind = *std::ranges::find(kStatusEntries, status, &StatusEntry::status);
  auto added = std::make_unique<UFMatch>();
  added->dwFlags = kind.flags;
  added->list_status = status;
  added->sPicklist = TextOfStatus(instance, kind);
  if (kind.flags == kShowsAll) {
    added->state = StateOfSpecialEntry(instance, list.sSearch, UFEngineInfoState::kShowAll);
  }
  if (status == kNotRecognised && instance.search.Has(search_flag::kAcceptAsTyped)) {
    AcceptAsTyped(instance, *added);
  }
  list.Add(std::move(added));
}

}  // namespace

ListCount CountWithStatus(UFInstance& instance) {
  const UFPicklist& list = *instance.current;
  // The entry for the PO Box types is something found, but takes the place of no match.
  const uint32_t offers = CountEntries(list, entry::kDummyPoBox);
  const Matches matches{.found = list.dwMatches + offers,
                        .held = HeldAddresses(list) + offers,
                        .all_can_be_shown = !IsTypedown(instance) && AtCrudeList(instance),
                        .more_at_server = list.extent() == Extent::kPart};
  const bool shows_only_the_best =
      instance.dwCurrentEngineID == kSagoraEngine && matches.held < matches.found;
  const KXStatus status = shows_only_the_best ? 0 : SearchStatus(instance, matches);
  if (WantsStatusEntry(instance, status)) AddStatusEntry(instance, status);
  return {.held = list.dwExactMatches(), .total = matches.found, .status = status};
}

std::vector<uint8_t> StateOfSpecialEntry(UFInstance& instance, std::string_view text,
                                         uint8_t flag) {
  UFEngineInfoState special{.text = text, .flag = flag};
  // Typedown's state leads to the list of a place, not to one that the framework made below it.
  const UFStepLevel* step = UFStepLevelCurrent(instance.steps);
  const bool is_typedowns_list =
      IsTypedown(instance) && (step == nullptr || step->kind == UFStepLevel::kTypedown);
  if (!is_typedowns_list || instance.engine->Dispatch(special) != 0) return {};
  return std::move(special.state);
}

}  // namespace framework
