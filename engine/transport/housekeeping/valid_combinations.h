// Which engines may search which data, alone and together. The search clients ask before they
// search. A data file can allow more for one program and version through its VCMOverride.
#pragma once

#include <string>
#include <vector>

#include "engine/transport/housekeeping/allowed_uses.h"
#include "engine/transport/housekeeping/data_sets.h"

// The base set, the first subsidiary set and their additional sets must all allow the use. All
// answers are false for a map without a base set.
bool HKHAllowsVerification(const HKDataMap_t& map);
bool HKHAllowsZim(const HKDataMap_t& map);
bool HKHAllowsSagora(const HKDataMap_t& map);
// Only the base set's code counts.
bool HKHAllowsBatch(const HKDataMap_t& map);
bool HKHNeedsBatchSupplement(const HKDataMap_t& map);
bool HKHNeedsVerificationSupplement(const HKDataMap_t& map);
// Uses that no engine has yet.
bool HKHAllowsCapability8(const HKDataMap_t& map);
bool HKHAllowsCapability16(const HKDataMap_t& map);

// The uses that the lines of a VCMOverride allow the running program, -1 for all:
// "zelfind,1.00,VERIFICATION". -4785 for an unknown word.
[[nodiscard]] KXStatus HKSReadOverride(const std::vector<std::string>& lines, int16_t* uses);
