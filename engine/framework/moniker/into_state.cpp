// From a moniker back to the list that it stands for.
#include <algorithm>

#include "engine/framework/base/po_box_entry.h"
#include "engine/framework/base/texts.h"
#include "engine/framework/moniker/moniker_address.h"
#include "engine/framework/moniker/state.h"
#include "engine/framework/road/road.h"
#include "engine/transport/housekeeping/valid_combinations.h"
#include "kernel/bytes.h"

namespace framework {
namespace {

// The first byte of typedown's state; its text follows.
constexpr uint8_t kStateShowsAll = 0x1, kStateOfPoBoxes = 0x2, kStateRefines = 0x4,
                  kStateOfFirstStage = 0x8;

KXStatus CheckMoniker(const UFInstance& instance, const UFMonikerHeader& header) {
  const UFCountry& country = instance.data->country;
  // Entries name the single-line engine, also in data that do not allow it.
  const bool any_engine =
      header.engine == kNoEngine || (header.IsOfEntry() && header.engine == kSingleLineEngine &&
                                     !HKHAllowsZim(*country.data_map));
  if (!any_engine && header.engine != instance.dwCurrentEngineID)
    return KXReportError(kMonikerOfOtherEngine);
  if (header.country != MonikerCountry(instance.data->code))
    return KXReportError(kMonikerOfOtherCountry);
  if (header.year != 0 && KXDate{header.day, header.month, header.year} != country.date) {
    return KXReportError(kMonikerOfOtherRelease);
  }
  return 0;
}

// Makes the address the first entry of the current list; null when the data have none there.
KXStatus FetchReferred(UFInstance& instance, const UFMonikerAddress& address, UFMatch** referred) {
  *referred = nullptr;
  if (address.positions.empty()) return 0;
  RETURN_IF_ERROR(FetchEntryWithParents(instance, address.positions, address.parents));
  const Entries& entries = instance.current->entries;
  if (entries.empty() || entries[0]->ptData == nullptr) return 0;
  *referred = entries[0].get();
  MonikerAddressIntoMatch(address, **referred);
  return 0;
}

KXStatus RestoreEntry(UFInstance& instance, const UFMoniker& moniker) {
  UFMatch* referred = nullptr;
  RETURN_IF_ERROR(FetchReferred(instance, moniker.addresses[0], &referred));
  if (referred != nullptr) {
    referred->sPicklist = moniker.text.substr(0, kLongestEntryText);
    // "<Addresses with no street>", in whatever language the moniker was made.
    if (moniker.text.starts_with('<')) referred->dwFlags |= entry::kNoStreet;
    // A run that is not expanded ends the data, but is no address before a number is typed.
    const bool needs_number =
        !instance.data->bExpandRanges && OpenRun(*referred->ptData) != nullptr;
    if (needs_number) {
      referred->dwFlags |= entry::kCantSelect;
    } else if ((moniker.header.flags & UFMonikerHeader::kBottom) != 0) {
      referred->dwFlags |= entry::kBottom;
    } else {
      referred->dwFlags &= ~entry::kBottom;
    }
  }
  return FinishList(instance);
}

// Each address of the moniker takes one of the entries at its positions, and stands for the others.
KXStatus RestoreList(UFInstance& instance, const UFMoniker& moniker) {
  KXAllocating what("reallocating data offset array");
  std::vector<uint32_t> positions;
  for (const UFMonikerAddress& address : moniker.addresses) {
    if (!address.positions.empty()) positions.push_back(address.positions.front());
  }
  std::ranges::sort(positions);
  if (!positions.empty()) RETURN_IF_ERROR(FetchEntriesAt(instance, positions));

  UFPicklist& list = *instance.current;
  Entries fetched = std::exchange(list.entries, {});
  for (const UFMonikerAddress& address : moniker.addresses) {
    const auto own = std::ranges::find_if(fetched, [&](const auto& held) {
      return held != nullptr && held->ptData != nullptr && !address.positions.empty() &&
             held->KeyPosition() == address.positions.front();
    });
    if (own == fetched.end()) continue;
    UFMatch& restored = list.Add(std::move(*own));
    restored.AddPositions(address.positions);
    MonikerAddressIntoMatch(address, restored);
  }
  list.dwMatches = list.dwExactMatches();
  return FinishList(instance);
}

// The list below the address, refined by the text, with only the offer to show all its matches.
KXStatus RestoreInformation(UFInstance& instance, const UFMoniker& moniker) {
  KXAllocating what("allocating match");
  UFMatch* referred = nullptr;
  RETURN_IF_ERROR(FetchReferred(instance, moniker.addresses[0], &referred));
  if (referred != nullptr) {
    referred->dwFlags &= ~entry::kBottom;
    RETURN_IF_ERROR(FinishList(instance));
    RETURN_IF_ERROR(ufout_StepIn(instance, 0));
  }
  UFPicklist& below = *instance.current;
  UFPicklist& list = *(below.ptRefine = std::make_unique<UFPicklist>());
  list.ptCrude = &below;
  list.ptParent = below.ptParent;
  list.ptStepFrom = below.ptStepFrom;
  list.ptMatchedElem = below.ptMatchedElem;
  list.sSearch = moniker.text.substr(0, kLongestEntryText);
  list.dwMatches = 1;

  list.Filled(Extent::kCounted);

  UFMatch& offer = list.Add();
  offer.dwFlags = entry::kInformational;
  offer.sPicklist = list.sSearch;
  if (list.ptStepFrom != nullptr) offer.pdwDataObject = list.ptStepFrom->pdwDataObject;
  instance.current = &list;
  return 0;
}

KXStatus RepeatSearch(UFInstance& instance, const UFMoniker& moniker) {
  instance.search.bHandling = false;
  instance.search.dwSearchFlags = moniker.search_flags & ~search_flag::kFromMoniker;
  return SearchByEngine(
      instance,
      {.instance = &instance, .flags = instance.search.dwSearchFlags, .text = moniker.text});
}

// What tells the person to type on says nothing against a restored list.
KXStatus OnlyErrors(KXStatus status) { return USGMessageLevel(status) != 0 ? 0 : status; }

// Typedown restores the place. The states of its special entries lie one step below that.
KXStatus RestoreTypedown(UFInstance& instance, std::span<const uint8_t> state) {
  ByteReader in(state);
  const uint8_t flags = in.U8();
  const std::string text(in.Text());
  if (!in.Ok()) return KXReportError(kMalformedMoniker);

  instance.search.bHandling = false;
  UFEngineSearch begin{.flags = instance.search.dwSearchFlags & ~search_flag::kFromMoniker,
                       .layout = instance.data->ActiveLayout().layout.get()};
  RETURN_IF_ERROR(OnlyErrors(UFEngineDispatch(instance, begin)));
  RETURN_IF_ERROR(OnlyErrors(UFEngineDispatch(instance, UFEngineRestore{.state = state})));
  if ((flags & kStateOfFirstStage) != 0) return 0;

  // The address of a ZIP+4 stands in the list of places, and leads nowhere.
  UFEngineResult restored{.index = 0};
  RETURN_IF_ERROR(OnlyErrors(UFEngineDispatch(instance, restored)));
  if ((restored.flags & entry::kBottom) != 0) return 0;

  RETURN_IF_ERROR(OnlyErrors(ufout_StepIn(instance, 0)));
  if ((flags & kStateOfPoBoxes) != 0) {
    instance.steps.preferred_po_box_types =
        UFFormatPOBoxEntry(instance.data->Elements(), instance.data->Common(), text,
                           /*exact=*/false)
            .types;
  }
  if ((flags & (kStateRefines | kStateShowsAll)) == 0) return 0;
  instance.search.bShowAll = (flags & kStateShowsAll) != 0;
  return OnlyErrors(Refine(instance, text));
}

KXStatus Restore(UFInstance& instance, const UFMoniker& moniker) {
  switch (moniker.header.type) {
    case UFMonikerHeader::kEntry:
      return RestoreEntry(instance, moniker);
    case UFMonikerHeader::kList:
      return RestoreList(instance, moniker);
    case UFMonikerHeader::kInformation:
      return RestoreInformation(instance, moniker);
    case UFMonikerHeader::kSearch:
      return RepeatSearch(instance, moniker);
    default:
      return RestoreTypedown(instance, moniker.typedown_state);
  }
}

}  // namespace
}  // namespace framework

KXStatus MonikerApply(UFInstance& instance, std::string_view text) {
  using namespace framework;
  UFMoniker moniker;
  RETURN_IF_ERROR(MonikerDecodeFull(text, &moniker));
  RETURN_IF_ERROR(CheckMoniker(instance, moniker.header));
  if (moniker.header.type == UFMonikerHeader::kDataOnly) return 0;

  ReleaseLists(instance);
  const KXStatus status = Restore(instance, moniker);
  if (OnlyErrors(status) != 0) ReleaseLists(instance);
  return status;
}
