// Which sets of extra data the server offers with a data map: those that have a file, as the file
// and the settings of the data set describe them, and those that only the settings know.
#pragma once

#include <string>
#include <vector>

#include "engine/format/addenza/set_files/set_lookup.h"
#include "engine/format/extra_data.h"
#include "engine/transport/housekeeping/data_sets.h"

// A set that cannot be used is reported and left out. The language, three digits, chooses among the
// texts of the settings.
[[nodiscard]] KXStatus DS2BuildSetList(const HKDataMap_t& map, const std::string& language,
                                       WD2Instance& files, std::vector<AddenzaSetDef>* sets);
