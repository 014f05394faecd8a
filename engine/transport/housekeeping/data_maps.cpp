#include "engine/transport/housekeeping/data_maps.h"

#include <algorithm>
#include <utility>

#include "engine/transport/housekeeping/allowed_uses.h"
#include "kernel/error.h"
#include "kernel/ini/server_keys.h"
#include "kernel/program/language.h"
#include "kernel/program/start.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using namespace housekeeping;

namespace {

constexpr size_t kMostMaps = 1000;

KXStatus Refuse(const std::string& detail, KXStatus status = kInvalidConfiguration) {
  return KXReportError(status, detail.c_str());
}

// The line as the engine takes it: the id in capitals, and every field cut to what travels.
std::optional<kernel::DataMappingLine> ParseMappingLine(std::string_view text) {
  auto line = kernel::DataMappingLine::Parse(text);
  if (!line) return line;
  line->id = kernel::Upper(line->id.substr(0, kLongestName));
  kernel::CutAt(line->name, kLongestText);
  for (std::string& set : line->sets) kernel::CutAt(set, kLongestName);
  return line;
}

KXStatus AddMember(const HKHDataSet& set, HKDataMap_t* map) {
  const std::string where = "'" + set.name + "' to data mapping '" + map->name + "'";
  switch (set.kind) {
    case HKHDataSet::kBase:
      if (map->base == nullptr) {
        map->base = &set;
        return 0;
      }
      if (set.dual_search_files) return HKHAddDataSet(set, map->subsidiary);
      return Refuse("Unable to add Subsidiary set " + where +
                        " (Dual Search Files out of sync or unavailable)",
                    kOtherRelease);
    case HKHDataSet::kAdditional: {
      KXStatus status = HKHAddDataSet(set, map->additional);
      return status == 0 ? 0 : Refuse("Unable to add ADS set " + where, status);
    }
    case HKHDataSet::kAddenza:
      return Refuse("Addenza set '" + set.name + "' is not valid to be added to data mapping '" +
                    map->name + "'");
    default:
      return 0;  // key-finder sets come with their base sets
  }
}

// The key-finder sets of a base set that the line names, by either of their names.
KXStatus AddKeyFinders(const HKHDataSet& base, const std::vector<std::string>& members,
                       HKDataMap_t* map) {
  for (const HKHDataSet* set : base.key_finders) {
    const bool named = std::ranges::any_of(members, [&](const std::string& member) {
      return kernel::EqualNoCase(member, set->name) ||
             kernel::EqualNoCase(member, set->compatible_set);
    });
    KXStatus status = named ? HKHAddDataSet(*set, map->key_finders) : 0;
    if (status != 0) {
      return Refuse(
          "Unable to add Keyfinder set '" + set->name + "' to data mapping '" + map->name + "'",
          status);
    }
  }
  return 0;
}

KXStatus HKSBuildDataMap(const HKHDataSets& sets, const kernel::DataMappingLine& line,
                         HKHDataMaps& maps) {
  constexpr HKHSetKind kMembers =
      HKHDataSet::kBase | HKHDataSet::kAdditional | HKHDataSet::kAddenza | HKHDataSet::kKeyFinder;
  HKDataMap_t map{.name = line.id, .description = line.name};
  for (const std::string& member : line.sets) {
    const HKHDataSet* set = HKHFindDataSetInList(member, kMembers, sets);
    if (set == nullptr) {
      if (map.base != nullptr) ReportIfMissing(member, map.base->directory);
      return Refuse("Unable to locate data set '" + member + "' for data map '" + map.name + "'");
    }
    RETURN_IF_ERROR(AddMember(*set, &map));
  }
  if (map.base == nullptr) {
    return Refuse("Data mapping '" + map.name + "' does not include a base data set");
  }
  KXStatus status = AddKeyFinders(*map.base, line.sets, &map);
  for (const HKHDataSet* set : map.subsidiary) {
    if (status == 0) status = AddKeyFinders(*set, line.sets, &map);
  }
  return status == 0 ? HKHAddDataMap(std::move(map), maps) : status;
}

// Only lines for the current language count.
void HKSApplyMappingNames(KXIni settings, HKHDataMaps& maps) {
  KXIniSetKeyPrefix(settings, kernel::Format("%03u", KXCurrentLanguage()).c_str());
  const auto lines = kernel::IniLines(settings, KXDefaultSection(), "MappingNames");
  if (lines.size() > kMostMaps) {
    Refuse("Too many MappingNames lines");
    return;
  }
  for (std::string_view line : lines) {
    const std::string name(kernel::FirstField(line).substr(0, kLongestName));
    const size_t comma = line.find(',');
    const bool complete = comma != std::string_view::npos;
    const HKDataMap_t* map = complete ? HKHFindDataMap(name, maps) : nullptr;
    if (map != nullptr) {
      maps[static_cast<size_t>(map - maps.data())].description =
          line.substr(comma + 1, kLongestText);
      continue;
    }
    if (complete) Refuse("Unable to locate mapping '" + name + "' for a language override");
    Refuse("Invalid MappingNames line in configuration");
  }
}

}  // namespace

bool HKSHasDataMappings(const KXIni& settings) {
  KXIni view = settings;
  return !kernel::Join(kernel::DataMappingLines(view), "").empty();
}

KXStatus HKSBuildDataMaps(const HKHDataSets& sets, const KXIni& settings, HKHDataMaps& maps) {
  KXIni view = settings;
  const std::vector<std::string> lines = kernel::DataMappingLines(view);
  if (lines.size() > kMostMaps) return Refuse("Too many DataMappings lines");
  for (const std::string& text : lines) {
    if (text.empty()) continue;  // what is left of a key whose last mapping was removed
    const auto line = ParseMappingLine(text);
    if (!line) {
      Refuse("Invalid DataMappings line '" + text + "'");
      continue;
    }
    KXStatus status = HKSBuildDataMap(sets, *line, maps);
    if (status == 0) continue;
    Refuse("Error while processing 'DataMappings' configuration setting", status);
    Refuse("Unable to create data map '" + line->id + "'", status);
  }
  HKSApplyMappingNames(settings, maps);
  return 0;
}
