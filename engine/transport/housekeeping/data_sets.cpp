/*
 * Finds data sets and data maps by name and adds new ones to their lists, refusing a name that is
 * taken. The sets live in an owning list; the link lists hold plain pointers, and so do the
 * results, which are good for as long as the set stays where it is. The finders return the first
 * match, without regard to letter case, and those that start from a set or a map go down through
 * its children. A refused addition leaves the list as it was.
 */
#include "engine/transport/housekeeping/data_sets.h"

#include <algorithm>
#include <mutex>

#include "kernel/error.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"
#include "kernel/text/text.h"

using namespace kernel::literals;
using namespace housekeeping;

namespace {

constexpr kernel::TranslatedMessage kMessages[] = {
    {kNoDataMap, {"No data map", nullptr, u"Pas de référentiel"_w}},
    {kInvalidConfiguration,
     {"Error in Addenza config", nullptr, "Erreur de configuration Addenza"}},
    {kOtherRelease, {"Datasets out of sync", nullptr, u"Référentiels non synchronisés"_w}},
    {kNoDataSets,
     {"No datasets found in location specified", nullptr,
      u"Référentiels introuvables à l’emplacement indiqué"_w}},
    {kNoConfiguration,
     {"There is no kxwserve.ini that can be read", nullptr,
      "Il n'y a pas de kxwserve.ini lisible"}},
    {kUnknownDataSet,
     {"Data set is not installed", nullptr, u"Le référentiel n’est pas installé"_w}},
};

const char* HKHMessageText(KXStatus code, uint16_t language) {
  return kernel::FindMessage(kMessages, code, language);
}

const KXModuleTexts kModuleTexts(HKHMessageText);

const HKHDataSet* HKHFindInChildren(const HKHSetList& sets, std::string_view name,
                                    HKHSetKind kinds) {
  for (const HKHDataSet* set : sets) {
    if (const HKHDataSet* found = HKHFindChildDataSet(*set, name, kinds)) return found;
  }
  return nullptr;
}

// The owners of a set in the order of a walk through all that belongs to one of them; counts down
// to the one wanted.
const HKHDataSet* FindOwner(const HKHDataSet& owner, const HKHDataSet& set, unsigned& number) {
  for (const HKHSetList* list :
       {&owner.additional, &owner.key_finders, &owner.addenza, &owner.suppression}) {
    for (const HKHDataSet* child : *list) {
      // Counted down only where the set is found, and the count goes on through the recursion: 0
      // stops at the first owner, 1 at the second.
      if (child == &set && number-- == 0) return &owner;
      if (const HKHDataSet* found = FindOwner(*child, set, number)) return found;
    }
  }
  return nullptr;
}

KXStatus ReportDuplicate(const char* format, const std::string& name) {
  return KXReportError(kInvalidConfiguration, kernel::Format(format, name.c_str()));
}

template <typename List>
KXStatus CheckNew(const HKHDataSet& set, const List& list) {
  // Addenza sets may share a name. For the others the kind counts too, so a base set and a
  // suppression set can both be GBR.
  const bool is_new =
      set.kind == HKHDataSet::kAddenza || HKHFindDataSetInList(set.name, set.kind, list) == nullptr;
  return is_new ? 0
                : ReportDuplicate("HKH: Duplicate data set (%s) already specified in configuration",
                                  set.name);
}

std::string Names(const HKHSetList& sets) {
  std::string names;
  for (const HKHDataSet* set : sets) names.append(",").append(set->name);
  return names;
}

}  // namespace

// `kinds` may be several kinds joined by or; one of them is enough.
bool HKHDataSet::Is(std::string_view set_name, HKHSetKind kinds) const {
  return (kind & kinds) != 0 && kernel::EqualNoCase(name, set_name);
}

const char* HKHFileKindName(HKHSetKind kind) {
  switch (kind) {
    case HKHDataSet::kBase:
      return "!tpx";
    case HKHDataSet::kAdditional:
      return "!ads";
    case HKHDataSet::kAddenza:
      return "!dap";
    case HKHDataSet::kSuppression:
      return "!sdp";
    case HKHDataSet::kKeyFinder:
      return "!kfx";
    case HKHDataSet::kAddressBook:
      return "!abk";
    default:
      return "";
  }
}

const HKHDataSet* HKHFindDataSetInList(std::string_view name, HKHSetKind kinds,
                                       const HKHSetList& sets) {
  auto found =
      std::ranges::find_if(sets, [&](const HKHDataSet* set) { return set->Is(name, kinds); });
  return found != sets.end() ? *found : nullptr;
}

const HKHDataSet* HKHFindDataSetInList(std::string_view name, HKHSetKind kinds,
                                       const HKHDataSets& sets) {
  auto found =
      std::ranges::find_if(sets, [&](const HKHDataSet& set) { return set.Is(name, kinds); });
  return found != sets.end() ? &*found : nullptr;
}

// Looks at the set itself, then at its Addenza and its suppression sets. Additional sets and key
// finders are not reached from here; HKHFindDataSet takes those from the map.
const HKHDataSet* HKHFindChildDataSet(const HKHDataSet& set, std::string_view name,
                                      HKHSetKind kinds) {
  if (set.Is(name, kinds)) return &set;
  const HKHDataSet* found = HKHFindInChildren(set.addenza, name, kinds);
  return found != nullptr ? found : HKHFindInChildren(set.suppression, name, kinds);
}

const HKHDataSet* HKHFindDataSet(std::string_view name, HKHSetKind kinds, const HKDataMap_t& map) {
  const HKHDataSet* found =
      map.base != nullptr ? HKHFindChildDataSet(*map.base, name, kinds) : nullptr;
  for (const HKHSetList* list : {&map.additional, &map.key_finders, &map.subsidiary}) {
    if (found == nullptr) found = HKHFindInChildren(*list, name, kinds);
  }
  return found;
}

// The text is a map's name, alone or with the name of its first subsidiary set behind it. With a
// map GBR whose first subsidiary is NAM, "gbr" gives the map, "gbrnam" gives it with the flag set,
// and "gbrx" goes on to the next map.
const HKDataMap_t* HKHFindDataMap(std::string_view text, const HKHDataMaps& maps,
                                  bool* with_subsidiary) {
  if (with_subsidiary != nullptr) *with_subsidiary = false;
  for (const HKDataMap_t& map : maps) {
    if (!kernel::StartsWithNoCase(text, map.name)) continue;
    std::string_view rest = text.substr(map.name.size());
    if (rest.empty()) return &map;
    if (map.subsidiary.empty() || !kernel::EqualNoCase(rest, map.subsidiary[0]->name)) continue;
    if (with_subsidiary != nullptr) *with_subsidiary = true;
    return &map;
  }
  return nullptr;
}

const HKHDataSet& HKHRootDataSet(const HKHDataSet& set) {
  return set.base != nullptr ? *set.base : set;
}

// Null when the set has fewer owners than asked for: with one owner, 0 gives it and 1 gives null.
const HKHDataSet* HKHGetParentDataSet(const HKHDataSet& set, unsigned number) {
  return FindOwner(HKHRootDataSet(set), set, number);
}

std::string HKHDataMapBaseText(const HKDataMap_t& map) {
  if (map.base == nullptr) return {};
  return map.base->name + "," + kernel::DateText("dd/mm/yyyy", map.base->date);
}

// For example GBR,01/06/2026,GBRNAM,GBRTEL; Addenza and suppression sets are not named.
std::string HKHDataMapSetNames(const HKDataMap_t& map) {
  return HKHDataMapBaseText(map) + Names(map.additional) + Names(map.key_finders);
}

KXStatus HKHAddDataSet(const HKHDataSet& set, HKHSetList& list) {
  RETURN_IF_ERROR(CheckNew(set, list));
  list.push_back(&set);
  return 0;
}

// `set` must not be empty, as its front is read. The element moves over without a copy, so
// pointers to it stay good, and after a refusal it is still the caller's.
KXStatus HKHAddDataSet(HKHDataSets& set, HKHDataSets& sets) {
  RETURN_IF_ERROR(CheckNew(set.front(), sets));
  sets.splice(sets.end(), set);
  return 0;
}

KXStatus HKHAddDataMap(HKDataMap_t map, HKHDataMaps& maps) {
  // The search also matches a name with a subsidiary behind it. After GBR with NAM, a map GBRNAM
  // is refused too, for a text of that name could mean either.
  if (HKHFindDataMap(map.name, maps) != nullptr) {
    return ReportDuplicate("HKS: Duplicate data map (%s) already specified in configuration",
                           map.name);
  }
  maps.push_back(std::move(map));
  return 0;
}

void HKHRegisterModule() {
  static std::once_flag once;
  // Later calls do nothing, and a thread that comes during the first waits for it.
  std::call_once(once, [] {
    KXRegisterLibrary("KXHKHLD", "1.00", ":1 :1.77-");
    KXRegisterLibrary("KXVCMLD", "1.00", "1.39-");
  });
}
