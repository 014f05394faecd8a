// The indexes through which an instance finds positions, and the memory that the stages and the
// descent keep so that they need not allocate. Only the ZIP cache carries anything from one search
// to the next.
#pragma once

#include <string>
#include <vector>

#include "engine/datafiles/scans/scan.h"
#include "engine/indexes/typedown/typedown_index.h"
#include "engine/settings/lists.h"

// For a file of United States addresses in the order of their ZIP codes.
struct SLGTypedownCache {
  std::string zip;  // empty: nothing is kept
  std::vector<TIXStageResult> lookup;
  std::string add_on;  // empty: no positions are kept
  std::vector<uint32_t> positions;
  std::string street;
  uint32_t street_position = 0;
};

namespace matching {

struct Dictionaries;   // core/stages/dictionaries.h
class SiblingStreets;  // scoring/position/sibling_streets.h

// What every scan below a step is told about the data set.
struct ScanSettings {
  settings::ElementList abbreviation_elements;
  std::vector<std::string> abbreviation_words;  // normalised; the views below point into them
  std::vector<datafiles::Abbreviation> abbreviations;
};

struct Finders {
  typedown::OwnedIndex typedown;
  bool boxes_are_scanned = false;  // the typedown index does not list them
  SLGTypedownCache zip_cache;
  std::shared_ptr<Dictionaries> dictionaries;
  ScanSettings scan_settings;

  // Each is filled anew by its user.
  LL2Data step_record, scan_base, candidate;
  std::vector<LL2ScanText> scan_texts;
  settings::ElementList scan_elements;
  std::vector<uint32_t> positions, scored_positions;
  std::shared_ptr<SiblingStreets>
      sibling_streets;  // null until a stage scans all streets of a place
  std::string progress;
};

}  // namespace matching
