/*
 * Finds the places in a set's file that concern an address and reads their records. Places come
 * straight from the address or from its references, which are cut to the positions that count for
 * the set and dropped if the set does not apply. Equal lists of places are merged before reading,
 * to save reads, and equal records afterwards. Failure to read shows as an entry without records,
 * as no status is returned.
 */
#include "engine/format/addenza/reference_entries.h"

#include <algorithm>

#include "kernel/text/text.h"

namespace addenza {
namespace {

using Positions = std::span<const uint32_t>;

// Every bit of the flag must be set, so a mask of several bits asks for all of them.
bool Has(const SetFile& file, uint16_t flag) { return (file.flags & flag) == flag; }

bool HasSameKey(const SetFile& file, const LL2DataRef& reference) {
  return kernel::EqualNoCase(file.key, reference.key);
}

// The positions in the numbering of the set's file. They ascend, and those of an additional set
// stand behind the base data's.
Positions PositionsFor(const SetFile& file, const LL2DataRef& reference) {
  // The result is a view into the reference, which must outlive it. The list ends at its first 0,
  // or at the end of the array if that is full.
  const auto begin = reference.positions.begin();
  const auto end = std::find(begin, reference.positions.end(), 0);
  const bool same = HasSameKey(file, reference);
  if (!file.key.empty() && same) return {begin, end};
  uint32_t limit = reference.position_limit;
  // The two limits count differently: position_limit is the first position left out,
  // alternative_limit the last one kept. Of positions 3, 7 and 12, a position_limit of 7 leaves 3,
  // while an alternative_limit of 7 becomes 8 and leaves 3 and 7.
  if (reference.alternative_limit != 0) {
    const bool of_other_set = !reference.key.empty() && !same && limit != 0;
    if (!of_other_set) limit = reference.alternative_limit + 1;
  } else if (!file.key.empty() && !reference.key.empty() && Has(file, SetFile::kDeepestOnly) &&
             !Has(file, SetFile::kForBaseAddresses)) {
    return {};
  }
  if (limit == 0) return {begin, end};
  return {begin, std::find_if(begin, end, [&](uint32_t position) { return position >= limit; })};
}

// Whether the set says something of such an address at all.
bool Applies(const SetFile& file, const LL2DataRef& reference, const AddressKey& address) {
  const bool for_all = Has(file, SetFile::kForAllAddresses);
  if (file.key.empty()) return for_all || reference.base_end;
  // A matching key without either flag does not end the test: the address may still count as a
  // base address below.
  if (HasSameKey(file, reference) && (for_all || reference.additional_end)) return true;
  return reference.base_end && Has(file, SetFile::kForBaseAddresses) && address.selection.empty();
}

// One look at each place is enough.
void AddDedupeRefArray(Positions positions, int32_t sub_item, WD2RefEntries& entries) {
  // The sub-item is part of the comparison, because the same places with another sub-item are read
  // differently.
  const bool known = std::ranges::any_of(entries, [&](const WD2RefEntry& entry) {
    return entry.sub_item == sub_item && std::ranges::equal(entry.positions, positions);
  });
  if (known) return;
  WD2RefEntry& entry = entries.Add();
  entry.positions.assign(positions.begin(), positions.end());
  entry.sub_item = sub_item;
}

// A record that cannot be read leaves the whole entry empty.
void ReadRecords(const SetFile& file, WD2RefEntry& entry) {
  Positions positions = entry.positions;
  // last(1) needs at least one position. WD2CollectRefs sees to that by adding no empty list.
  if (Has(file, SetFile::kDeepestOnly)) positions = positions.last(1);
  const bool read = std::ranges::all_of(positions, [&](uint32_t position) {
    return WD2ReadRecord(file, position, entry.sub_item, entry.records) == 0;
  });
  if (!read) entry.records.Clear();
}

// Places of one address may lead to the same data.
void WD2DedupeRefs(WD2RefEntries& entries) {
  // The earliest of equal entries stays. After a removal i stands still, as another entry has
  // moved to its place. Entries that could not be read are equally empty, so one of them at most
  // remains.
  for (size_t i = 1; i < entries.size();) {
    const BitWriter& records = entries[i].records;
    const bool known = std::any_of(entries.begin(), &entries[i], [&](const WD2RefEntry& earlier) {
      return earlier.records.Size() == records.Size() &&
             std::ranges::equal(earlier.records.View(), records.View());
    });
    if (known) {
      entries.Remove(&entries[i]);
    } else {
      ++i;
    }
  }
}

}  // namespace
}  // namespace addenza

void WD2CollectRefs(const addenza::SetFile& file, const HKHDataSet& data_set,
                    const addenza::AddressKey& address, WD2RefEntries& entries) {
  using namespace addenza;
  entries.Clear();
  // Positions given by the address itself win: its references are then ignored, and neither limits
  // nor flags are applied.
  if (!address.positions.empty()) {
    AddDedupeRefArray(address.positions, address.sub_item, entries);
  } else {
    for (const LL2DataRef& reference : address.references) {
      if (!kernel::StartsWithNoCase(data_set.name, reference.data_set)) continue;
      const Positions positions = PositionsFor(file, reference);
      if (positions.empty() || !Applies(file, reference, address)) continue;
      // -1 means that the reference has no offset; 0 is a real one and replaces the address's
      // sub-item.
      const bool has_own = reference.range_offset != -1;
      AddDedupeRefArray(positions, has_own ? reference.range_offset : address.sub_item, entries);
    }
  }
  for (WD2RefEntry& entry : entries) ReadRecords(file, entry);
  WD2DedupeRefs(entries);
}
