// The monikers of what an instance shows.
#include "engine/framework/instance.h"
#include "engine/framework/moniker/moniker_address.h"
#include "engine/framework/moniker/state.h"

namespace framework {
namespace {

UFMoniker MonikerOfType(const UFInstance& instance, char type, uint32_t engine) {
  const KXDate& date = instance.data->country.date;
  const bool flattened = instance.search.Has(search_flag::kFlattened);
  return {.header = {.type = type,
                     .country = instance.data->code,
                     .day = static_cast<uint8_t>(date.day),
                     .month = static_cast<uint8_t>(date.month),
                     .year = date.year,
                     .engine = static_cast<uint8_t>(engine),
                     .flags = flattened ? UFMonikerHeader::kFlattened : uint8_t{0}}};
}

UFMonikerAddress RecordOf(const UFInstance& instance, const UFMatch& held) {
  return MonikerAddressFromMatch(held, instance.data->premise_under_unexpandable_range,
                                 instance.search.Has(search_flag::kFlattened));
}

// The engine has made this address up: no position of the data leads back to it.
bool IsEnginesOwn(const UFMatch& held) {
  return held.Is(entry::kAlteredData) && held.Is(entry::kDontFormat);
}

// The classifier's addresses have no positions: the search has to be made again.
bool LooksNothingUp(const UFInstance& instance) {
  return instance.dwCurrentEngineID == kClassifyingEngine;
}

// These lie below a place that only typedown knows: they have no position to come back by.
bool NeedsTypedownsState(const UFMatch& held) {
  return held.Is(entry::kDummyPoBox) ||
         (held.Is(entry::kInformational) && NearestStepFrom(*held.ptHead) == nullptr);
}

// Entries need no engine to come back, so theirs name the one that every data map has.
UFMoniker MonikerOfEntry(const UFInstance& instance, const UFMatch& held) {
  const bool informs = held.Is(entry::kInformational);
  UFMoniker moniker =
      MonikerOfType(instance, informs ? UFMonikerHeader::kInformation : UFMonikerHeader::kEntry,
                    kSingleLineEngine);
  if (informs && instance.search.Has(search_flag::kInformationEntries)) {
    moniker.header.flags |= UFMonikerHeader::kInformationEntries;
  }
  if (!informs && held.Is(entry::kBottom)) moniker.header.flags |= UFMonikerHeader::kBottom;
  moniker.text = informs ? instance.current->sSearch : held.sPicklist;

  // An information entry stands for the matches below the entry stepped from.
  const UFMatch* place =
      informs && held.pdwDataObject.empty() ? NearestStepFrom(*instance.current) : &held;
  if (place != nullptr) {
    moniker.addresses = {RecordOf(instance, *place)};
  }
  return moniker;
}

// The list below an entry comes back by a step into it, however long the list is, and with all that
// its own entries lead to. Null for a first list, and below entries that have no way back.
const UFMatch* EntrySteppedInto(const UFPicklist& list) {
  const UFMatch* from = list.ptStepFrom;
  const bool has_way_back = from != nullptr && NearestStepFrom(list) != nullptr &&
                            (!from->Is(entry::kSpecial) || from->Is(entry::kInformational));
  return has_way_back ? from : nullptr;
}

UFMoniker MonikerOfStep(const UFInstance& instance, const UFMatch& place) {
  UFMoniker moniker = MonikerOfEntry(instance, place);
  moniker.header.engine = static_cast<uint8_t>(instance.dwCurrentEngineID);
  return moniker;
}

UFMoniker MonikerOfEntries(const UFInstance& instance) {
  constexpr size_t kMostEntries = 64;  // no moniker has room for more
  UFMoniker moniker = MonikerOfType(instance, UFMonikerHeader::kList, instance.dwCurrentEngineID);
  for (const auto& held : instance.current->entries) {
    if (moniker.addresses.size() == kMostEntries) break;
    moniker.addresses.push_back(RecordOf(instance, *held));
  }
  return moniker;
}

UFMoniker MonikerOfSearchText(const UFInstance& instance) {
  constexpr size_t kLongestSearch = 500;  // the payload has room for little more
  UFMoniker moniker = MonikerOfType(instance, UFMonikerHeader::kSearch, instance.dwCurrentEngineID);
  moniker.text = ShortenedSearchText(instance.search.search_text, kLongestSearch);
  moniker.search_flags = instance.search.dwSearchFlags & ~search_flag::kFromMoniker;
  return moniker;
}

KXStatus EncodeOrReport(const UFMoniker& moniker, size_t room, std::string* text) {
  const KXStatus status = MonikerEncode(moniker, room, text);
  return status == kMonikerTooLong ? KXReportError(status) : status;
}

}  // namespace
}  // namespace framework

KXStatus MonikerForEntry(const UFInstance& instance, int32_t index,
                         std::span<const uint8_t> typedown_state, size_t room, std::string* text) {
  using namespace framework;
  text->clear();
  if (index < 0) return MonikerForSearch(instance, room, text);
  if (IsTypedown(instance) && !typedown_state.empty()) {
    UFMoniker moniker = MonikerOfType(instance, UFMonikerHeader::kTypedown, kTypedownEngine);
    moniker.typedown_state.assign(typedown_state.begin(), typedown_state.end());
    return EncodeOrReport(moniker, room, text);
  }
  const Entries& entries = instance.current->entries;
  if (!instance.search.bHandling || static_cast<size_t>(index) >= entries.size()) return 0;
  const UFMatch& held = *entries[static_cast<size_t>(index)];
  if (Verifies(instance.dwCurrentEngineID) && IsEnginesOwn(held)) return 0;
  if (LooksNothingUp(instance)) return 0;
  if (IsTypedown(instance) && NeedsTypedownsState(held)) return 0;
  return EncodeOrReport(MonikerOfEntry(instance, held), room, text);
}

KXStatus MonikerForSearch(const UFInstance& instance, size_t room, std::string* text) {
  using namespace framework;
  text->clear();
  const UFPicklist& list = *instance.current;
  const Entries& entries = list.entries;
  if (IsTypedown(instance) || entries.empty() || (entries.size() == 1 && IsEnginesOwn(*entries[0])))
    return 0;

  const UFMatch* place = EntrySteppedInto(list);
  const bool is_refined = RefinedFrom(list) != nullptr;
  // The entries of an address book have no positions: only the search brings them back.
  const bool is_of_book = !entries[0]->Is(entry::kSpecial) && entries[0]->KeyPosition() == 0 &&
                          instance.dwCurrentEngineID == kSingleLineEngine;
  if ((place == nullptr || is_refined) && !is_of_book && !LooksNothingUp(instance)) {
    const KXStatus status = MonikerEncode(MonikerOfEntries(instance), room, text);
    if (status != kMonikerTooLong) return status;
    if (instance.restrict_initial_picklist)
      return KXReportError(kCancelledTooMany, "Moniker does not fit into buffer");
  }
  if (place == nullptr) return EncodeOrReport(MonikerOfSearchText(instance), room, text);
  // A street that was merged out of hundreds of pieces has none, but can be stepped into.
  const KXStatus status = MonikerEncode(MonikerOfStep(instance, *place), room, text);
  return status == kMonikerTooLong ? 0 : status;
}
