// ScoreCombinedTags lets several texts of a record be scored as the names of one element, so that
// only one of them can match. Afterwards the match is booked to the text that it came from.
#pragma once

#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/settings/records/matching_record.h"
#include "engine/verification/matching/core/types/match_map.h"

namespace matching {

// The record is merged from construction until SLGUnmergeTags or the end of the scope, and gets its
// own texts back on every way out. Record and map must outlive it.
class MergedTags {
 public:
  MergedTags(const DDFVelmoraSettings& settings, LL2Data& record, Map& map);
  ~MergedTags() { SLGUnmergeTags(); }
  MergedTags(const MergedTags&) = delete;
  MergedTags& operator=(const MergedTags&) = delete;

  // Also moves the map's entries from each target to the source whose name matched.
  void SLGUnmergeTags();

 private:
  struct SavedTag {
    const settings::TagMerge* rule;
    std::string text;  // of the target
  };

  void SLGMergeTags(const settings::TagMerge& rule);
  void BookToSource(const settings::TagMerge& rule, uint16_t name);

  LL2Data& record_;
  Map& map_;
  std::vector<SavedTag> saved_;
};

}  // namespace matching
