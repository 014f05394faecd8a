// The matching engine of one client. Its members differ in how long they hold: the options, tables
// and data for the instance's life, the request and the search state for one search, the scratch
// for one position. An instance belongs to one thread at a time.
#pragma once

#include <memory>

#include "engine/verification/matching/core/types/options.h"
#include "engine/verification/matching/core/types/request.h"
#include "engine/verification/matching/core/types/scratch.h"
#include "engine/verification/matching/core/types/search_state.h"
#include "engine/verification/matching/core/types/tables.h"
#include "engine/verification/matching/core/types/trace.h"

class COMConnection;
class LL2Search;
class WD2Instance;
struct HKDataMap_t;
struct KFSInstance;

namespace matching {

struct Finders;  // core/data/finders.h

// The files of the data map. Without them, as in tests of the scoring, all are null.
struct Data {
  std::shared_ptr<const HKDataMap_t> map;
  // The address tree. Everyone shares its cursor: read with GetDataAt, or put the cursor back.
  std::shared_ptr<LL2Search> tree;
  std::shared_ptr<Finders> finders;
  size_t additional_sets = 0;
  // Null without key-finder sets, and without suppression sets.
  std::shared_ptr<KFSInstance> key_finder;
  std::shared_ptr<WD2Instance> suppression_files;
};

}  // namespace matching

struct SLGInstance {
  COMConnection* connection = nullptr;  // of the client; null: nobody follows the search

  matching::Options options;
  matching::Tables tables;
  matching::Data data;
  matching::Request request;
  matching::SearchState search;
  matching::Scratch scratch;
  matching::Trace trace;
  ByteWriter status;  // the last progress text, as it was sent

  const DDFVelmoraSettings& Settings() const { return *tables.settings; }
  const matching::Stage& CurrentStage() const { return tables.stages[search.stage]; }
  const settings::ScoreThresholds& Thresholds() const {
    return tables.settings->thresholdSets[search.threshold_set];
  }
};
