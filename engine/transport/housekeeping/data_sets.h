// The installed data as all engines see it: a record for each data file, linked with the sets that
// belong to it, and data maps, the groups of sets that are searched together.
//
//   const HKDataMap_t* map = HKHFindDataMap("GBR", environment->maps);
//   const HKHDataSet* demo = HKHFindDataSet("GBRDEM", HKHDataSet::kAddenza, *map);
//
// The records point at each other and live as long as the environment, or the client's data
// details, that holds them. Whoever keeps one keeps its owner too:
//
//   std::shared_ptr<const HKDataMap_t> map_(environment, map);
//
// Names are compared without case. Nothing here reads files or changes what is installed.
#pragma once

#include <list>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/date.h"
#include "kernel/ini/ini.h"
#include "kernel/types.h"

struct HKHDataSet;
using HKHSetKind = uint16_t;
using HKHSetList = std::vector<const HKHDataSet*>;  // refers to sets, never owns them

// One data file, or a pseudo Addenza set, which has none.
struct HKHDataSet {
  // Kinds; a mask joins several of them.
  static constexpr HKHSetKind kBase = 1;         // addresses, .tpx
  static constexpr HKHSetKind kAdditional = 2;   // what goes with the addresses of a base set, .ads
  static constexpr HKHSetKind kAddenza = 4;      // extra data items, .dap
  static constexpr HKHSetKind kSuppression = 8;  // .sdp
  static constexpr HKHSetKind kKeyFinder = 16;   // .kfx
  static constexpr HKHSetKind kAddressBook = 64;  // .abk

  // Bits of `contents`.
  static constexpr uint32_t kNames = 0x2;
  static constexpr uint32_t kSuppressionData = 0x4;
  static constexpr uint32_t kPseudo = 0x8;
  static constexpr uint32_t kRestrictOnlyCoreADS = 0x10;
  static constexpr uint32_t kRestrictOnlyADS = 0x20;
  static constexpr uint32_t kKeyFinderData = 0x40;
  static constexpr uint32_t kHasSuppressionSet = 0x80;  // an Addenza set with one of its name

  // Bits of `engines`.
  static constexpr uint32_t kAllowVerification = 1;
  static constexpr uint32_t kAllowBatch = 2;

  HKHDataSet() = default;
  HKHDataSet(const HKHDataSet&) = delete;  // others point at it
  HKHDataSet& operator=(const HKHDataSet&) = delete;

  // Whether it has the name and one of the kinds.
  bool Is(std::string_view set_name, HKHSetKind kinds) const;

  HKHSetKind kind = 0;
  uint32_t contents = 0;
  uint32_t engines = 0;
  // Uses that its file allows the running program beyond those of valid_combinations.h.
  int16_t allowed_uses = 0;
  std::string name;            // "GBRNAM"
  std::string file;            // without its directory; of base sets as the disk spells it
  std::string directory;       // as configured
  std::string section;         // describes the set in the settings of its base set
  std::string core_country;    // of base sets
  std::string compatible_set;  // another name by which data maps may ask for a key-finder set
  std::string description;
  std::string copyright;
  std::string date_text;  // of the release, as the file has it
  KXDate date;
  bool dual_search_files = false;  // a base set that may be searched beside another one

  const HKHDataSet* base = nullptr;  // the base set it belongs to; none for a base set
  HKHSetList additional, key_finders, addenza, suppression, address_books;

  // Views for copying, of base sets in an environment only: nobody writes through them.
  KXIni settings;         // what the file says of the set and its companions
  KXIni served_settings;  // the same without what is meant for servers
};

// Owns sets; a set keeps its place in memory while others are added and removed.
using HKHDataSets = std::list<HKHDataSet>;

struct HKDataMap_t {
  std::string name = {};  // in upper case
  std::string description = {};
  const HKHDataSet* base = nullptr;
  HKHSetList subsidiary = {};  // further base sets
  HKHSetList additional = {}, key_finders = {};
};
using HKHDataMaps = std::vector<HKDataMap_t>;

namespace housekeeping {

inline constexpr KXStatus kNoDataMap = -4885;
inline constexpr KXStatus kInvalidConfiguration = -4886;
inline constexpr KXStatus kOtherRelease = -4887;
inline constexpr KXStatus kNoDataSets = -4895;
inline constexpr KXStatus kNoConfiguration = -8503;
inline constexpr KXStatus kUnknownDataSet = -8504;

// Longer texts are cut.
inline constexpr size_t kLongestName = 31;
inline constexpr size_t kLongestText = 79;

}  // namespace housekeeping

// The extension that the files of a kind must have, in the form that KXFileOpen takes ("!tpx");
// empty for other kinds.
const char* HKHFileKindName(HKHSetKind kind);

// Lookups give the first set of that name and one of the kinds, or none. In a data map they look at
// the base set and its Addenza and suppression sets first, then at the additional, key-finder and
// subsidiary sets, each with its own.
const HKHDataSet* HKHFindDataSet(std::string_view name, HKHSetKind kinds, const HKDataMap_t& map);
// The set itself or one of its Addenza and suppression sets.
const HKHDataSet* HKHFindChildDataSet(const HKHDataSet& set, std::string_view name,
                                      HKHSetKind kinds);
// Only what stands in the list.
const HKHDataSet* HKHFindDataSetInList(std::string_view name, HKHSetKind kinds,
                                       const HKHSetList& sets);
const HKHDataSet* HKHFindDataSetInList(std::string_view name, HKHSetKind kinds,
                                       const HKHDataSets& sets);

// The map with the text as its name. The text may go on with the name of the map's first subsidiary
// set, and *with_subsidiary then becomes true.
const HKDataMap_t* HKHFindDataMap(std::string_view text, const HKHDataMaps& maps,
                                  bool* with_subsidiary = nullptr);

const HKHDataSet& HKHRootDataSet(const HKHDataSet& set);
// A set may belong to several others of one base set: its owner number `number`, from 0, or none.
const HKHDataSet* HKHGetParentDataSet(const HKHDataSet& set, unsigned number);

// "GBR,01/06/2026", and the same with the names of the additional and key-finder sets.
std::string HKHDataMapBaseText(const HKDataMap_t& map);
std::string HKHDataMapSetNames(const HKDataMap_t& map);

// These add at the end. -4886 for a second set of the same name and kind, which only Addenza sets
// may have, and for a second map of the same name.
[[nodiscard]] KXStatus HKHAddDataSet(const HKHDataSet& set, HKHSetList& list);
// Takes the only record of `set`, which keeps its place in memory.
[[nodiscard]] KXStatus HKHAddDataSet(HKHDataSets& set, HKHDataSets& sets);
[[nodiscard]] KXStatus HKHAddDataMap(HKDataMap_t map, HKHDataMaps& maps);

// Makes the module and its texts known to the kernel, once however often it is called. Servers and
// clients do it themselves.
void HKHRegisterModule();
