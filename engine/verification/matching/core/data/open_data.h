// Opens the files of an instance's data map.
#pragma once

#include <memory>

#include "engine/framework/server/cache_choice.h"
#include "engine/transport/housekeeping/data_sets.h"

struct SLGInstance;

// The address tree with its additional sets, and the typedown index. What `chosen` names is read in
// advance; `sizes` receives what there is to choose from. Either may be null.
[[nodiscard]] KXStatus OpenDataAPI(SLGInstance& instance, std::shared_ptr<const HKDataMap_t> map,
                                   const framework::CacheDescription* chosen = nullptr,
                                   framework::CacheDescription* sizes = nullptr);
