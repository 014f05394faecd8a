/*
 * Turns the name that a client sends into a mapping, in two stages. CreateMapping finds the data
 * map and reads the settings but opens no data files; USGOpenMappingData opens them at its first
 * successful call and hands out the same search afterwards. If a cache budget is set, the sizes
 * noted by a plain opening decide what a second opening holds in memory. The process-wide count of
 * searches is independent of all this.
 */
#include "engine/framework/server/mapping_data.h"

#include <atomic>

#include "engine/settings/records/habits.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr size_t kLongestBudgetKey = 15;

// Relaxed order is enough: the count is a lone total, and no other data is published through it.
std::atomic<uint32_t> search_count = 0;

// Only kInvalidSetting is forgiven. Default weights then stand in, so that OpenWithinBudget still
// has something to dereference; other errors fail the mapping.
KXStatus ReadCacheWeights(MappingView& view) {
  DDFGetRecord<DDFVelmoraSettings> matching{.instance = view.settings.get()};
  const KXStatus status = DDFDispatch(matching);
  if (status == kInvalidSetting) {
    KXLogWrite("Ignoring Velmora DDF error, no caching will occur\n");
    view.cache_weights = std::make_shared<settings::CacheWeights>();
    return 0;
  }
  RETURN_IF_ERROR(status);
  // Shares ownership of the whole record while pointing at one part of it, so the weights stay
  // valid once matching is gone.
  view.cache_weights = {matching.record, &matching.record->cacheWeights};
  return 0;
}

int32_t CacheBudget(KXIni configuration, const HKDataMap_t& map) {
  // GBR gives GBRCacheMemory, which is 14 characters and stays whole, but a map called ABCDE is
  // looked up as ABCDECacheMemor.
  const std::string key = (map.name + "CacheMemory").substr(0, kLongestBudgetKey);
  return KXIniGetLong(configuration, nullptr, key.c_str(), 0);
}

// Opens the files, with what was chosen of them or without, and notes their sizes.
KXStatus USGOpenDataFiles(UFMappingData& mapping, bool cached, std::unique_ptr<LL2Search>* opened) {
  const HKHDataSet& base = *mapping.view.base;
  CacheDescription& cache = mapping.cache;
  // Filled here and handed over only at the end, so a failure halfway leaves the caller's search
  // as it was.
  std::unique_ptr<LL2Search> search;
  LL2CacheInfo info;
  const KXStatus status = LL2Search::Open(base.file.c_str(), base.directory.c_str(),
                                          cached ? &cache.chosen_base : nullptr, &search, &info);
  if (status != 0) return KXReportError(status, "SLG: Unable to open data files");
  cache.words = info.dictionary;
  cache.postings = info.postings;
  cache.description_levels = info.description_levels;

  // Counts only the sets that pass the filter below. The second opening thus meets the entries of
  // cache.additional_sets at the same indexes as the first, and finds the parts chosen for each.
  size_t number = 0;
  for (const HKHDataSet* set : mapping.view.data_map->additional) {
    // Whoever has died or moved must not be offered in a pick list. The matching engine opens those
    // sets behind all others, so that its positions are the same as these.
    const bool is_suppression = (set->contents & HKHDataSet::kSuppressionData) != 0;
    if (&HKHRootDataSet(*set) != &base || is_suppression) continue;
    if (number == cache.additional_sets.size()) cache.additional_sets.emplace_back();
    CacheDescription::AdditionalSet& described = cache.additional_sets[number++];
    RETURN_IF_ERROR(search->AddSet(set->file.c_str(), set->directory.c_str(),
                                   cached ? described.chosen_parts : 0, &info));
    described.name = set->name;
    if (!info.additional_sets.empty()) described.sizes = info.additional_sets.back();
  }
  *opened = std::move(search);
  return 0;
}

// The sizes of the parts are known only once the files are open, so caching opens them twice.
KXStatus OpenWithinBudget(UFMappingData& mapping) {
  const MappingView& view = mapping.view;
  std::unique_ptr<LL2Search> search;
  RETURN_IF_ERROR(USGOpenDataFiles(mapping, /*cached=*/false, &search));
  if (view.cache_budget != 0 &&
      USGSelectCachedFiles(mapping.cache, *view.cache_weights, view.cache_budget, false) == 0) {
    // The plain search is still held in search. If memory runs out here it is untouched and serves
    // uncached; any other error fails the whole opening.
    const KXStatus status = USGOpenDataFiles(mapping, /*cached=*/true, &search);
    if (status == kOutOfMemory) {
      KXLogWrite("Out of memory error: Unable to cache data \n");
    } else {
      RETURN_IF_ERROR(status);
    }
  }
  mapping.opened = std::move(search);
  return 0;
}

}  // namespace

const HKDataMap_t* DataMapOf(const HKSDataEnvironment& environment, std::string_view name) {
  // Without a comma, find gives npos and the whole name is used. Trimming comes before the cut, so
  // that surrounding blanks do not count towards kLongestName.
  const std::string_view map_name =
      kernel::Trim(name.substr(0, name.find(','))).substr(0, housekeeping::kLongestName);
  return HKHFindDataMap(map_name, environment.maps);
}

KXStatus CreateMapping(std::shared_ptr<const HKSDataEnvironment> environment, std::string_view name,
                       std::shared_ptr<UFMappingData>* mapping) {
  if (environment == nullptr) return kUnknownDataMap;
  const HKDataMap_t* map = DataMapOf(*environment, name);
  if (map == nullptr || map->base == nullptr) return kUnknownDataMap;

  auto made = std::make_shared<UFMappingData>();
  MappingView& view = made->view;
  view.name = name;
  view.data_map = map;
  view.base = map->base;
  view.base_settings = map->base->settings;
  view.server_configuration = environment->configuration;
  view.usa = map->base->name == "USA";
  view.cache_budget = CacheBudget(environment->configuration, *map);
  // Moved only now, because the lines above still read through it. The view holds it from here on,
  // for data_map and base were found in it.
  view.environment = std::move(environment);

  DDFCreateInstance create{.data = view.base_settings,
                           .overrides = view.server_configuration,
                           .overrideText = view.base->name};
  RETURN_IF_ERROR(DDFDispatch(create));
  view.settings = create.instance;
  RETURN_IF_ERROR(ReadCacheWeights(view));

  DDFGetRecord<settings::PickListRecord> pick_lists{.instance = view.settings.get()};
  RETURN_IF_ERROR(DDFDispatch(pick_lists));
  made->hierarchical = pick_lists.record->config == settings::PickListRecord::kHierarchical;
  made->pick_lists = std::move(pick_lists.record);
  RETURN_IF_ERROR(settings::Fetch({view.settings.get()}, made->habits));
  *mapping = std::move(made);
  return 0;
}

uint32_t SearchCount() { return search_count.load(std::memory_order_relaxed); }

}  // namespace framework

KXStatus USGOpenMappingData(UFMappingData& mapping, LL2Search** search) {
  // opened is set only once everything has succeeded, so after a failure it is still null and the
  // next call tries again.
  if (mapping.opened == nullptr) {
    RETURN_IF_ERROR(kernel::AtDoor([&] { return framework::OpenWithinBudget(mapping); }));
  }
  if (search != nullptr) *search = mapping.opened.get();
  return 0;
}

void USGCountSearch() { framework::search_count.fetch_add(1, std::memory_order_relaxed); }
