// What an open typedown index consists of. Only the files of this folder include it.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/search_instance.h"
#include "engine/indexes/typedown/area.h"

// The index of the base set or of one additional set.
struct TIXIndex {
  bool is_present = false;  // an additional set may come without one
  typedown::Area area = {};
  uint32_t first_own_position = 0, shift = 0;

  // From the numbers of the set's files to those of the joined tree.
  uint32_t Shown(uint32_t position) const {
    return position >= first_own_position ? position + shift : position;
  }
};

// A key that the first stage has found.
struct TIXMatch {
  std::string text;
  bool exact;
  uint16_t index;
  uint32_t link;
};

// A list of table entries that has been read. A county's may have a million, so it is kept for the
// keystrokes to come.
struct TIXBitmap {
  uint16_t index = 0;
  uint32_t kind = 0, list = typedown::kNoList;
  std::vector<uint32_t> entries = {};
  uint64_t last_use = 0;  // the number of the step
};

struct TIXInstance {
  datafiles::SharedImage image;
  LL2Search* search = nullptr;
  std::vector<TIXIndex> indexes;  // that of the base set first

  // Of the last search and the last step.
  std::vector<TIXStageResult> results;
  std::vector<TIXReturnMatch> matches;
  std::deque<TIXBitmap> bitmaps;
  std::vector<const TIXBitmap*> active;
  uint64_t steps = 0;

  // Memory that is used again and again.
  indexes::KeyTreeSearch key_search;
  indexes::KeyNode key_node;
  std::vector<TIXMatch> keys;
  std::vector<typedown::TIXStageLink> link_records;
  LL2Data data;
};

namespace typedown {

// Reads the headers of the base set's area and of those that the instance's search has besides.
[[nodiscard]] KXStatus OpenAreas(TIXInstance& instance, std::span<const uint8_t> main_area);

// Reports -1012 with what could not be read.
[[gnu::cold]] KXStatus ReportDamage(const char* what);

[[nodiscard]] KXStatus TestConstraint(TIXInstance& instance, const TIXConstraint& constraint,
                                      uint32_t position, bool* passes);

[[nodiscard]] KXStatus SearchFirstStage(TIXSearchRequest& request);
[[nodiscard]] KXStatus TIXList(TIXListRequest& request);
[[nodiscard]] KXStatus TIXStep(TIXStepRequest& request);

}  // namespace typedown
