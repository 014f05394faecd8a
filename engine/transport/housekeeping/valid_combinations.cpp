#include "engine/transport/housekeeping/valid_combinations.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using namespace housekeeping;

namespace {

// Base sets that may be searched together with a second one, GBR, interactively.
constexpr std::string_view kBesideGbr[] = {"LPG", "LP1", "LP2", "LP3", "LP4",
                                           "LP5", "LP6", "LP7", "LP8", "LP9"};

// With the additional sets of the map that belong to this base set.
bool HKHBaseAllows(const HKHDataSet& base, const HKDataMap_t& map, uint16_t use) {
  if (((UsesOfBase(base.name).uses | base.allowed_uses) & use) == 0) return false;
  return std::ranges::all_of(map.additional, [&](const HKHDataSet* set) {
    return !kernel::EqualNoCase(HKHRootDataSet(*set).name, base.name) ||
           ((UsesBeside(base.name, set->name) | set->allowed_uses) & use) != 0;
  });
}

bool HKHMapAllows(const HKDataMap_t& map, uint16_t use) {
  if (map.base == nullptr || !HKHBaseAllows(*map.base, map, use)) return false;
  if (map.subsidiary.empty()) return true;
  const HKHDataSet& second = *map.subsidiary[0];
  const bool may_be_joined = use == kInteractiveUse && second.name == "GBR" &&
                             std::ranges::count(kBesideGbr, map.base->name);
  return may_be_joined && HKHBaseAllows(second, map, use);
}

bool AllowsCapability(const HKDataMap_t& map, uint16_t use) {
  if (map.base == nullptr) return false;
  const std::string& base = map.base->name;
  return (UsesOfBase(base).uses & use) != 0 &&
         std::ranges::all_of(map.additional, [&](const HKHDataSet* set) {
           return (UsesBeside(base, set->name) & use) != 0;
         });
}

bool NeedsSupplement(const HKDataMap_t& map, uint16_t use) {
  return map.base != nullptr && (UsesOfBase(map.base->name).supplements & use) != 0;
}

}  // namespace

bool HKHAllowsVerification(const HKDataMap_t& map) { return HKHMapAllows(map, kVerificationUse); }
bool HKHAllowsZim(const HKDataMap_t& map) { return HKHMapAllows(map, kInteractiveUse); }
bool HKHAllowsSagora(const HKDataMap_t& map) { return HKHMapAllows(map, kSagoraUse); }
bool HKHAllowsBatch(const HKDataMap_t& map) {
  return map.base != nullptr && (UsesOfBase(map.base->name).uses & kBatchUse) != 0;
}
bool HKHNeedsBatchSupplement(const HKDataMap_t& map) { return NeedsSupplement(map, kBatchUse); }
bool HKHNeedsVerificationSupplement(const HKDataMap_t& map) {
  return NeedsSupplement(map, kVerificationUse);
}
bool HKHAllowsCapability8(const HKDataMap_t& map) { return AllowsCapability(map, kEighthUse); }
bool HKHAllowsCapability16(const HKDataMap_t& map) { return AllowsCapability(map, kSixteenthUse); }

KXStatus HKSReadOverride(const std::vector<std::string>& lines, int16_t* uses) {
  const KXProgramInfo program = KXGetProgramInfo();
  *uses = 0;
  for (const std::string& line : lines) {
    const std::vector<std::string_view> parts = kernel::Split(line, ',');
    if (parts.size() < 2 || !kernel::EqualNoCase(parts[0], program.name) ||
        !kernel::EqualNoCase(parts[1], program.version)) {
      continue;
    }
    if (parts.size() == 2) *uses = -1;
    for (size_t i = 2; i < parts.size(); ++i) {
      const uint16_t use = UseOfWord(parts[i]);
      if (use == 0) return KXReportError(kInvalidSetting, "VCMOverride");
      *uses = static_cast<int16_t>(*uses | use);
    }
  }
  return 0;
}
