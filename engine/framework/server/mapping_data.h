// The data that a connection searches: the data map that its client selected, with its settings and
// its opened files. The framework's server makes it; the servers of all engines borrow it.
//
//   std::shared_ptr<UFMappingData> mapping;
//   RETURN_IF_ERROR(USGAcquireMappingData(client, &mapping));
//   const framework::MappingView& about = USGGetMappingData(*mapping);
//   LL2Search* data = nullptr;
//   RETURN_IF_ERROR(USGOpenMappingData(*mapping, &data));
//
// A pooled connection changes its data map, so a server acquires anew at its own opening message.
// All servers of a connection share one LL2Search and its current position: set it before use. A
// mapping belongs to the thread that serves the connection.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/datafiles/search_instance.h"
#include "engine/framework/server/cache_choice.h"
#include "engine/settings/settings.h"
#include "engine/transport/connection.h"
#include "engine/transport/housekeeping/environment.h"

namespace settings {
struct Habits;
struct PickListRecord;
}  // namespace settings

using UFDataSetDetails = HKHDataSet;

namespace framework {

// What is known of a mapping without opening its data. It lives as long as the mapping.
struct MappingView {
  std::string name;  // as the client sent it
  std::shared_ptr<const HKSDataEnvironment> environment;
  const HKDataMap_t* data_map = nullptr;
  const HKHDataSet* base = nullptr;
  KXIni base_settings;         // a view: read through a copy of your own
  KXIni server_configuration;  // likewise
  std::shared_ptr<const DDFInstance> settings;
  bool usa = false;          // the base set is USA, whatever the map is called
  int32_t cache_budget = 0;  // megabytes to hold in memory; 0: none
  // The part of the matching settings; all weights are 0 for a set that has none.
  std::shared_ptr<const settings::CacheWeights> cache_weights;
};

}  // namespace framework

struct UFMappingData {
  framework::MappingView view;
  std::unique_ptr<LL2Search> opened;  // none before USGOpenMappingData
  bool hierarchical = false;          // its pick lists count premises, not matches
  // Holds what says so: the next connection then need not read it again.
  std::shared_ptr<const settings::PickListRecord> pick_lists;
  std::shared_ptr<const settings::Habits> habits;  // which short forms a text may have
  framework::CacheDescription cache;  // sizes of the opened files, and what was chosen of them
};

// The mapping that the client selected last; -4302 before its first selection.
[[nodiscard]] KXStatus USGAcquireMappingData(COMConnection& client,
                                             std::shared_ptr<UFMappingData>* mapping);

inline const framework::MappingView& USGGetMappingData(const UFMappingData& mapping) {
  return mapping.view;
}

// The base set with the map's additional sets, opened at the first call. The mapping owns it.
[[nodiscard]] KXStatus USGOpenMappingData(UFMappingData& mapping, LL2Search** search = nullptr);

// Adds one to the process's "Number of searches". Any thread may call it.
void USGCountSearch();

namespace framework {

inline constexpr KXStatus kUnknownDataMap = -1;

// The data map that a client means by "GBR" or "GBR,15/03/2026"; null for none.
const HKDataMap_t* DataMapOf(const HKSDataEnvironment& environment, std::string_view name);
// A mapping, not yet opened, for a name such as "GBR" or "GBR,01/06/2026".
[[nodiscard]] KXStatus CreateMapping(std::shared_ptr<const HKSDataEnvironment> environment,
                                     std::string_view name,
                                     std::shared_ptr<UFMappingData>* mapping);
uint32_t SearchCount();

}  // namespace framework
