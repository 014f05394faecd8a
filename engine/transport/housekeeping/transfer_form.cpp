/*
 * Turns data sets, data maps and settings into the bytes of a message and back. Sets refer to each
 * other by name there, so the reader takes in all records before it resolves the lists of names
 * into pointers. Maps are read after that, against the sets so obtained, and point into them: the
 * sets must outlive the maps. Each reader fills a local value and moves it to the caller's only at
 * the end, which is why an error changes nothing.
 */
#include "engine/transport/housekeeping/transfer_form.h"

#include <new>
#include <unordered_map>

#include "engine/transport/transport.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/memory.h"

using housekeeping::kLongestName;
using housekeeping::kLongestText;

namespace {

constexpr KXStatus kSetMissing = -2478;
constexpr uint32_t kWithCoreCountry = 2;  // versions from which on a record has the field
constexpr uint32_t kWithAllowedUses = 3;
constexpr size_t kLongestFile = 254;
constexpr size_t kLongestDirectory = 255;

void WriteNames(const HKHSetList& sets, ByteWriter& out) {
  out.U16(static_cast<uint16_t>(sets.size()));
  for (const HKHDataSet* set : sets) out.Text(set->name);
}

// The fields go out in the order in which HKHReadDataSet takes them. A field newer than the
// version asked for is left out, since an older reader would take its bytes for the next field.
void HKHWriteDataSet(const HKHDataSet& set, uint32_t version, ByteWriter& out) {
  out.U16(set.kind);
  out.U32(set.contents);
  out.U32(set.engines);
  if (version >= kWithAllowedUses) out.I16(set.allowed_uses);
  out.Text(set.file);
  out.Text(set.directory);
  out.Text(set.name);
  if (version >= kWithCoreCountry) out.Text(set.core_country);
  out.Text(set.section);
  out.Text(set.description);
  out.Text(set.copyright);
  out.Text(set.date_text);
  out.U16(set.date.day);
  out.U16(set.date.month);
  out.U16(set.date.year);
  // An empty text is its NUL alone, so this makes 6 + 4 + 1 + 4 + 6 + 3 + 8 = 32 zero bytes.
  constexpr uint8_t kReserved[3 * 2 + 4 + 1 + 4 + 3 * 2 + 3 * 1 + 2 * 4] = {};
  out.Bytes(kReserved);
}

// Names and descriptions stand in lists and logs, where the sender can begin no line of his own.
std::string ReadName(ByteReader& in, size_t longest) { return kernel::Printable(in.Text(longest)); }

// A field that the version lacks is not touched and keeps the value that the caller's set had.
void HKHReadDataSet(ByteReader& in, uint32_t version, HKHDataSet& set) {
  set.kind = in.U16();
  set.contents = in.U32();
  set.engines = in.U32();
  if (version >= kWithAllowedUses) set.allowed_uses = in.I16();
  set.file = ReadName(in, kLongestFile);
  set.directory = ReadName(in, kLongestDirectory);
  set.name = ReadName(in, kLongestName);
  if (version >= kWithCoreCountry) set.core_country = ReadName(in, kLongestName);
  set.section = ReadName(in, kLongestText);
  set.description = ReadName(in, kLongestText);
  set.copyright = ReadName(in, kLongestText);
  set.date_text = ReadName(in, kLongestText);
  set.date.day = in.U16();
  set.date.month = in.U16();
  set.date.year = in.U16();
  // The reserved texts are read up to their NUL instead of being skipped by a fixed count, so the
  // next record is found even if a sender fills them.
  in.Skip(3 * 2 + 4);
  in.Text();
  in.Skip(4 + 3 * 2);
  for (int text = 0; text < 3; ++text) in.Text();
  in.Skip(2 * 4);
}

KXStatus Malformed(const char* what) { return KXReportError(transport::kMalformedMessage, what); }

// Resolves the name that follows among the sets received.
KXStatus HKHResolveDataSet(ByteReader& in, HKHSetKind kinds, const HKHDataSets& sets,
                           const std::string& owner, const HKHDataSet** found) {
  const std::string name = ReadName(in, kLongestName);
  // Checked before the search, so that a message cut off here counts as malformed and not as one
  // that names an unknown set.
  if (!in.Ok()) return Malformed("Name of a data set");
  *found = HKHFindDataSetInList(name, kinds, sets);
  if (*found != nullptr) return 0;
  return KXReportError(kSetMissing, "Data map '" + owner + "' could not locate data set '" + name +
                                        "' in the avaiable sets");
}

KXStatus HKHReadChildList(ByteReader& in, HKHSetKind kinds, const HKHDataSets& sets,
                          const std::string& owner, HKHSetList& list) {
  KXStatus status = 0;
  // The count comes from the sender, but a large one in a short message does no harm to the loop:
  // the first name that cannot be read gives an error and ends it.
  for (uint16_t left = in.U16(); left > 0 && status == 0; --left) {
    const HKHDataSet* set = nullptr;
    status = HKHResolveDataSet(in, kinds, sets, owner, &set);
    if (status == 0) status = HKHAddDataSet(*set, list);
  }
  return status;
}

// Sets own sets of higher ranks only, so a walk through them always ends.
int Rank(const HKHDataSet& set) {
  // A base set has rank 0, additional and key-finder sets have 1, the other kinds 2. A base set
  // may thus own an additional set and that one an Addenza set, but none can own a set of its own
  // rank.
  if (set.kind == HKHDataSet::kBase) return 0;
  return set.kind == HKHDataSet::kAdditional || set.kind == HKHDataSet::kKeyFinder ? 1 : 2;
}

using Owners = std::unordered_map<const HKHDataSet*, const HKHDataSet*>;

// Takes the four lists in the order in which HKHWriteDataSets puts them and notes for each child
// who owns it. A child named by several owners keeps the last one.
KXStatus HKHReadChildLists(ByteReader& in, const HKHDataSets& sets, HKHDataSet& owner,
                           Owners& owners) {
  const struct {
    HKHSetKind kinds;
    HKHSetList& list;
  } lists[] = {{HKHDataSet::kAdditional, owner.additional},
               {HKHDataSet::kKeyFinder, owner.key_finders},
               {HKHDataSet::kAddenza | HKHDataSet::kSuppression, owner.addenza},
               {HKHDataSet::kAddressBook, owner.address_books}};
  for (const auto& [kinds, list] : lists) {
    RETURN_IF_ERROR(HKHReadChildList(in, kinds, sets, owner.name, list));
    for (const HKHDataSet* child : list) {
      // Two additional sets that name each other both have rank 1 and are refused here. Without
      // this the walk up the owners in HKHReadDataSets could go round for ever.
      if (Rank(*child) <= Rank(owner)) return Malformed("Data sets that own each other");
      owners[child] = &owner;
    }
  }
  return 0;
}

}  // namespace

void HKHWriteDataSets(const HKHDataSets& sets, uint32_t version, ByteWriter& out) {
  // Collected first, so that the count fits the records written and the lists of names follow in
  // the same order as the records.
  std::vector<const HKHDataSet*> served;
  for (const HKHDataSet& set : sets) {
    if (set.kind != HKHDataSet::kSuppression) served.push_back(&set);
  }
  out.U16(static_cast<uint16_t>(served.size()));
  for (const HKHDataSet* set : served) HKHWriteDataSet(*set, version, out);
  for (const HKHDataSet* set : served) {
    WriteNames(set->additional, out);
    WriteNames(set->key_finders, out);
    WriteNames(set->addenza, out);
    WriteNames(set->address_books, out);
  }
}

KXStatus HKHReadDataSets(ByteReader& in, uint32_t version, HKHDataSets& sets) {
  HKHDataSets received;
  for (uint16_t left = in.U16(); left > 0; --left) {
    // HKHAddDataSet takes a list, so each record is read into a list of its own. Adding it also
    // refuses a name that was already received.
    HKHDataSets record;
    HKHReadDataSet(in, version, record.emplace_back());
    if (!in.Ok()) return Malformed("Data set");
    RETURN_IF_ERROR(HKHAddDataSet(record, received));
  }
  Owners owners;
  // Needs all the records, because a set may name a child whose record comes after its own.
  for (HKHDataSet& set : received) {
    RETURN_IF_ERROR(HKHReadChildLists(in, received, set, owners));
  }
  // The lists check the reader only when they take a name; a message that ends within a count is
  // caught here.
  if (!in.Ok()) return Malformed("Data sets");
  for (HKHDataSet& set : received) {
    // Climbs from owner to owner, and the last one found stays as the base. For an Addenza set
    // owned by an additional set of GBR, base is first the additional set and then GBR. The rank
    // falls with each step, so the climb ends; a set without an owner is left as it is.
    for (auto owner = owners.find(&set); owner != owners.end(); owner = owners.find(set.base)) {
      set.base = owner->second;
    }
  }
  sets = std::move(received);
  return 0;
}

void HKHWriteDataMaps(const HKHDataMaps& maps, ByteWriter& out) {
  out.U16(static_cast<uint16_t>(maps.size()));
  for (const HKDataMap_t& map : maps) {
    out.Text(map.name);
    out.Text(map.description);
    // Each map must have its base set by now, since the pointer is followed unchecked.
    out.Text(map.base->name);
    WriteNames(map.additional, out);
    WriteNames(map.key_finders, out);
    WriteNames(map.subsidiary, out);
  }
}

KXStatus HKHReadDataMaps(ByteReader& in, const HKHDataSets& sets, HKHDataMaps& maps) {
  HKHDataMaps received;
  for (uint16_t left = in.U16(); left > 0; --left) {
    HKDataMap_t map;
    map.name = ReadName(in, kLongestName);
    map.description = ReadName(in, kLongestText);
    KXStatus status = HKHResolveDataSet(in, HKHDataSet::kBase, sets, map.name, &map.base);
    const struct {
      HKHSetKind kinds;
      HKHSetList& list;
    } lists[] = {{HKHDataSet::kAdditional, map.additional},
                 {HKHDataSet::kKeyFinder, map.key_finders},
                 {HKHDataSet::kBase, map.subsidiary}};
    // After an error the remaining lists are left unread. The reader then stands in the middle of
    // a map, so the function returns before it would take the next one.
    for (const auto& [kinds, list] : lists) {
      if (status == 0) status = HKHReadChildList(in, kinds, sets, map.name, list);
    }
    if (status == 0) status = HKHAddDataMap(std::move(map), received);
    if (status != 0) return status;
  }
  if (!in.Ok()) return Malformed("Data maps");
  maps = std::move(received);
  return 0;
}

void HKSWriteSettings(const KXIni& settings, ByteWriter& out) {
  KXIni view = settings;
  const std::vector<std::string> sections = kernel::IniSections(view);
  out.U32(static_cast<uint32_t>(sections.size()));
  for (const std::string& section : sections) {
    kernel::Block<char> lines(KXIniGetSectionText(view, section.c_str()));
    // A null block means that memory ran out, not that the section is empty; writing on would
    // leave out a section already counted.
    if (lines == nullptr) throw std::bad_alloc();
    out.Text(section);
    out.Text(lines.get());
  }
}

KXStatus HKSReadSettings(ByteReader& in, KXIni& settings) {
  KXIni received = kernel::IniFromText("");
  // Also ends when the bytes run out, as the 32-bit count may promise far more sections than the
  // message holds.
  for (uint32_t left = in.U32(); left > 0 && in.Ok(); --left) {
    // Two names that begin alike would become one if they were cut.
    const std::string section(in.Text());
    // Also lines that end in CR alone stay lines.
    const std::string lines = kernel::IniToText(kernel::IniFromText(in.Text()));
    // A section that was cut off is not added. The 0 only lets the loop come to its own end, and
    // the check below it reports the error.
    RETURN_IF_ERROR(in.Ok() ? KXIniAddSection(received, section.c_str(), lines.c_str()) : 0);
  }
  if (!in.Ok()) return Malformed("Settings");
  settings = std::move(received);
  return 0;
}
