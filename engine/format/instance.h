// What the files of this module share: the formatting instance of one data set. Callers outside use
// formatter.h.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/format/extra_data.h"
#include "engine/format/formatter.h"
#include "engine/format/line_builder.h"
#include "engine/format/values/abbreviations.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/format_record.h"
#include "engine/settings/records/layout_rules.h"
#include "kernel/ini/ini.h"

struct FMTInstance {
  std::shared_ptr<AddenzaClient> addenza;  // may be null
  std::shared_ptr<const HKDataMap_t> data_map;
  std::string language;  // "044"
  KXIni definition;      // what the data set says of itself: a view for reading only

  std::shared_ptr<const DDFCommonRecord> common;
  std::shared_ptr<const DDFLayoutRules> rules;
  std::shared_ptr<const settings::FormatRecord> format;
  std::unique_ptr<DDFElementTable> elements;  // with the extra data items in its row 14
  std::shared_ptr<const format::Abbreviations> abbreviations;
  std::vector<FMTExample> examples;  // the first one is empty

  format::LineBuilder builder;  // with the memory of the last call
};
