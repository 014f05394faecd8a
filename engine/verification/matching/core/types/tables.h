// What an instance has made of its data set's settings. Nothing here changes after set-up.
#pragma once

#include <memory>
#include <vector>

#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/verification/matching/core/types/stage.h"

namespace matching {

class EquivalenceTable;

struct Tables {
  std::shared_ptr<const DDFVelmoraSettings> settings;
  std::shared_ptr<const DDFVelmoraSharedSettings> shared;
  std::shared_ptr<const DDFCommonRecord> common;
  std::shared_ptr<const settings::Habits> habits;
  std::shared_ptr<const DDFElementTable> elements;
  std::shared_ptr<const EquivalenceTable> equivalences;

  // Of the element table. A map holds at most one entry more than there are tags.
  uint16_t tag_count = 0, item_count = 0;

  std::vector<Stage> stages;  // those of the instance's search level
  PlaceSearchStages place_searches;
  // A term for which no filter holds is limited to its token's own items (BF), or not at all (NF).
  bool filter_by_own_items = false;

  bool HasStage(SLGStageEngine::Kind kind) const {
    for (const Stage& stage : stages) {
      if (stage.engine.kind == kind) return true;
    }
    return false;
  }
};

}  // namespace matching
