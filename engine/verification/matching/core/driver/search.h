// Runs one search: the stages in their order until one leaves a match that the data set lets the
// search stop at, then the partial matches if need be, then what the country does with the result.
#pragma once

#include <memory>

#include "engine/verification/matching/core/data/open_data.h"
#include "kernel/bytes.h"

// Opens all that the stages of a set-up instance search in; see OpenDataAPI. The instance must stay
// where it is from then on.
[[nodiscard]] KXStatus SLGOpenInstanceData(SLGInstance& instance,
                                           std::shared_ptr<const HKDataMap_t> map,
                                           const framework::CacheDescription* chosen = nullptr,
                                           framework::CacheDescription* sizes = nullptr);

// Searches for the request that the instance has taken, with the clock running from
// `search.start_tick`. The matches stay in `search` until the next request is taken.
[[nodiscard]] KXStatus SLGFindMatches(SLGInstance& instance);
// The same, and appends the result block for the client.
[[nodiscard]] KXStatus SLGRunSearch(SLGInstance& instance, ByteWriter& reply);

// Ends the count of the running stage's steps.
void SLGTraceStageCounts(SLGInstance& instance);
