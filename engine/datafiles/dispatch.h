// What can be asked of an opened data set. LL2Dispatch is overloaded: the type of the request says
// which operation is meant, arguments come first and results after them. Scans are in scan.h,
// requests about records alone in requests.h. LL2Search has the same operations as member
// functions, for loops where speed counts; memory that runs out leaves those as std::bad_alloc.
//
// Without an instance every request gives -2401. The end of a walk and positions that do not exist
// are -2404, which is never reported as an error.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/requests.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/datafiles/search_instance.h"

// The name is taken in either case, with or without an extension. An additional set that has no
// base files beside it is opened alone.
struct LL2OpenRequest {
  const char* name;
  const char* directory;
  uint32_t start = 0;
  const LL2CacheChoice* cache = nullptr;

  std::unique_ptr<LL2Search> search = {};
  LL2CacheInfo info = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2OpenRequest& request);

struct LL2CloseRequest {
  std::unique_ptr<LL2Search>* search;  // cleared
};
[[nodiscard]] KXStatus LL2Dispatch(LL2CloseRequest& request);

struct LL2AddSetRequest {
  LL2Search* search;
  const char* name;
  const char* directory;
  uint32_t cached_parts = 0;  // kCache... bits

  LL2CacheInfo info = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2AddSetRequest& request);

struct LL2AdditionalSetsRequest {
  LL2Search* search;

  std::span<const LL2SetInfo> sets = {};  // valid until the next set is added
  uint32_t position_limit = 0;
  uint32_t megabytes = 0;
};
[[nodiscard]] KXStatus LL2Dispatch(LL2AdditionalSetsRequest& request);

// --- Moves of the current position.

struct LL2SetPositionRequest {
  LL2Search* search;
  uint32_t position;  // its top bit does not count

  uint16_t object = 0;  // 0xFFFF for the root
};
[[nodiscard]] KXStatus LL2Dispatch(LL2SetPositionRequest& request);

// One step: -2404 and the old position when there is nowhere to go.
struct LL2Step {
  LL2Search* search;

  uint32_t position = 0;
  uint16_t object = 0;  // 0xFFFF for the root
};
struct LL2NextSiblingRequest : LL2Step {};
struct LL2ParentRequest : LL2Step {};
struct LL2FirstChildRequest : LL2Step {};
[[nodiscard]] KXStatus LL2Dispatch(LL2NextSiblingRequest& request);
[[nodiscard]] KXStatus LL2Dispatch(LL2ParentRequest& request);
[[nodiscard]] KXStatus LL2Dispatch(LL2FirstChildRequest& request);

// --- What is known at a position.

// The record of the current position.
struct LL2GetPositionDataRequest {
  LL2Search* search;
  uint32_t above = 0;  // only levels beyond this position; 0 or kNoPosition: all
  bool merge_ranges = false;

  LL2Data data = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2GetPositionDataRequest& request);

// The positions from below the root to the current one, and a 0.
struct LL2ChainRequest {
  LL2Search* search;

  std::array<uint32_t, datafiles::kMaxDepth + 1> positions = {};
  uint32_t count = 0;  // with the 0
};
[[nodiscard]] KXStatus LL2Dispatch(LL2ChainRequest& request);

struct LL2PositionsToShowRequest {
  LL2Search* search;
  std::span<const uint32_t> positions;

  std::span<const uint32_t> shown = {};  // valid until the next request that gives a list
};
[[nodiscard]] KXStatus LL2Dispatch(LL2PositionsToShowRequest& request);

struct LL2LinkedSetsRequest {
  LL2Search* search;
  uint32_t position;

  std::vector<datafiles::LinkedSet> sets = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2LinkedSetsRequest& request);

struct LL2RelatedDataRequest {
  LL2Search* search;
  const LL2Data* source;
  uint32_t option;  // kRelatedKeys or kRelatedLinkedSets

  bool found = false;
  LL2Data data = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2RelatedDataRequest& request);

struct LL2IsCompleteRequest {
  LL2Search* search;
  uint32_t position;

  bool complete = false;
};
[[nodiscard]] KXStatus LL2Dispatch(LL2IsCompleteRequest& request);

// --- Helpers with the same rules.

[[nodiscard]] KXStatus LL2CurrentDataRef(LL2Search* search, LL2DataRef& reference);
