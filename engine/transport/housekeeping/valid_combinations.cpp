#include "engine/transport/housekeeping/valid_combinations.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string_view>

#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using namespace housekeeping;

namespace {

constexpr uint16_t B = kBatchUse;
constexpr uint16_t I = kInteractiveUse;
constexpr uint16_t V = kVerificationUse;
constexpr uint16_t S = kSagoraUse;
constexpr uint16_t k8 = 8;
constexpr uint16_t k16 = 16;

// An additional set that may accompany a base set, and for which uses.
struct VCMSubEntry {
  std::string_view code;
  uint16_t uses;
};

constexpr VCMSubEntry kAustralia[] = {{"AUSMOR", B}};
constexpr VCMSubEntry kFrance[] = {{"FRXHX3", I | S}};
constexpr VCMSubEntry kNewZealand[] = {{"NZLDEL", B}};
constexpr VCMSubEntry kUnitedStates[] = {{"USAENH", V | I | S}, {"USANAM", I}};
constexpr VCMSubEntry kUnitedKingdom[] = {
    {"GBRABS", B},
    {"GBRABC", B},
    {"GBRBUS", B | I | k8 | k16},
    {"GBRBUX", I | k8},
    {"GBRCCR", k8},
    {"GBRCDY", B},
    {"GBRCFR", k8},
    {"GBREFR", k8},
    {"GBRELC", B | V | I | k8},
    {"GBRENC", B | k8},
    {"GBRFER", B | I | k8},
    {"GBRGAS", B | V | I | k8},
    {"GBRGSF", B},
    {"GBRMOR", B},
    {"GBRMPS", B},
    {"GBRMRF", B | V | I},
    {"GBRMSS", B},
    {"GBRNAM", B | I | k8},
    {"GBRNCA", B},
    {"GBRNYB", B | V | I | k8},
    {"GBRPTR", B | V | I | k8},
    {"GBRTBR", B},
    {"GBRUSS", B},
};

// A base set by its code.
struct VCMEntry {
  std::string_view code;
  uint16_t uses;
  std::span<const VCMSubEntry> companions = {};
  uint16_t supplements = 0;  // uses that need a supplementary library
};

constexpr VCMEntry kBases[] = {
    {"APR", B | V | I},
    {"AP1", B | V | I},
    {"AP2", B | V | I},
    {"AP3", B | V | I},
    {"AP4", B | V | I},
    {"AP5", B | V | I},
    {"AP6", B | V | I},
    {"AP7", B | V | I},
    {"AP8", B | V | I},
    {"AP9", B | V | I},
    {"AUE", I | S},
    {"AUG", B | V | I | S},
    {"AUS", B | V | I | S, kAustralia},
    {"BEL", I},
    {"BRA", I},
    {"CAN", B | V | I, {}, B},
    {"CHE", I},
    {"DEU", B | V | I},
    {"DNK", B | V | I},
    {"ESP", I},
    {"FIN", I},
    {"FRA", B | V | I},
    {"FRP", B | V | I},
    {"FRX", I | S, kFrance},
    {"FRI", S},
    {"FRC", 0},
    {"GBA", I},
    {"GBC", 0, kUnitedKingdom},
    {"GBR", B | V | I | k8, kUnitedKingdom},
    {"GBV", I},
    {"IRL", B | I},
    {"LPG", B | V | I},
    {"LP1", B | V | I},
    {"LP2", B | V | I},
    {"LP3", B | V | I},
    {"LP4", B | V | I},
    {"LP5", B | V | I},
    {"LP6", B | V | I},
    {"LP7", B | V | I},
    {"LP8", B | V | I},
    {"LP9", B | V | I},
    {"LUX", B | V | I},
    {"NLD", B | V | I},
    {"NOR", I},
    {"NZG", B | I | S},
    {"NZL", B | V | I | S, kNewZealand},
    {"SGF", B | V | I},
    {"SGP", B | I},
    {"SWE", I},
    {"USA", B | V | I | S, kUnitedStates, B},
    {"WLS", B | V | I},
};

// Base sets that may be searched together with a second one, GBR, interactively.
constexpr std::string_view kBesideGbr[] = {"LPG", "LP1", "LP2", "LP3", "LP4",
                                           "LP5", "LP6", "LP7", "LP8", "LP9"};

// The row whose code begins the set's name; one without any use when there is none.
template <typename Row>
Row FindRow(std::span<const Row> rows, std::string_view name, size_t code_length) {
  name = name.substr(0, code_length);
  auto found = std::find_if(rows.begin(), rows.end(),
                            [&](const Row& row) { return kernel::EqualNoCase(row.code, name); });
  return found != rows.end() ? *found : Row{};
}

VCMEntry FindBase(const HKHDataSet& set) { return FindRow<VCMEntry>(kBases, set.name, 3); }

uint16_t CompanionUses(const VCMEntry& base, const HKHDataSet& set) {
  return FindRow(base.companions, set.name, 6).uses;
}

// With the additional sets of the map that belong to this base set.
bool HKHBaseAllows(const HKHDataSet& base, const HKDataMap_t& map, uint16_t use) {
  const VCMEntry row = FindBase(base);
  if (((row.uses | base.allowed_uses) & use) == 0) return false;
  return std::all_of(map.additional.begin(), map.additional.end(), [&](const HKHDataSet* set) {
    return !kernel::EqualNoCase(HKHRootDataSet(*set).name, base.name) ||
           ((CompanionUses(row, *set) | set->allowed_uses) & use) != 0;
  });
}

bool HKHMapAllows(const HKDataMap_t& map, uint16_t use) {
  if (map.base == nullptr || !HKHBaseAllows(*map.base, map, use)) return false;
  if (map.subsidiary.empty()) return true;
  const HKHDataSet& second = *map.subsidiary[0];
  const bool may_be_joined =
      use == kInteractiveUse && second.name == "GBR" &&
      std::count(std::begin(kBesideGbr), std::end(kBesideGbr), map.base->name);
  return may_be_joined && HKHBaseAllows(second, map, use);
}

bool AllowsCapability(const HKDataMap_t& map, uint16_t use) {
  if (map.base == nullptr) return false;
  const VCMEntry row = FindBase(*map.base);
  return (row.uses & use) != 0 &&
         std::all_of(map.additional.begin(), map.additional.end(),
                     [&](const HKHDataSet* set) { return (CompanionUses(row, *set) & use) != 0; });
}

bool NeedsSupplement(const HKDataMap_t& map, uint16_t use) {
  return map.base != nullptr && (FindBase(*map.base).supplements & use) != 0;
}

}  // namespace

bool HKHAllowsVerification(const HKDataMap_t& map) { return HKHMapAllows(map, kVerificationUse); }
bool HKHAllowsZim(const HKDataMap_t& map) { return HKHMapAllows(map, kInteractiveUse); }
bool HKHAllowsSagora(const HKDataMap_t& map) { return HKHMapAllows(map, kSagoraUse); }
bool HKHAllowsBatch(const HKDataMap_t& map) {
  return map.base != nullptr && (FindBase(*map.base).uses & kBatchUse) != 0;
}
bool HKHNeedsBatchSupplement(const HKDataMap_t& map) { return NeedsSupplement(map, kBatchUse); }
bool HKHNeedsVerificationSupplement(const HKDataMap_t& map) {
  return NeedsSupplement(map, kVerificationUse);
}
bool HKHAllowsCapability8(const HKDataMap_t& map) { return AllowsCapability(map, k8); }
bool HKHAllowsCapability16(const HKDataMap_t& map) { return AllowsCapability(map, k16); }

KXStatus HKSReadOverride(const std::vector<std::string>& lines, int16_t* uses) {
  constexpr struct {
    std::string_view word;
    uint16_t use;
  } kWords[] = {{"ZIM", I}, {"BATCH", B}, {"VERIFICATION", V}};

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
      auto found = std::find_if(std::begin(kWords), std::end(kWords), [&](const auto& row) {
        return kernel::EqualNoCase(row.word, parts[i]);
      });
      if (found == std::end(kWords)) return KXReportError(kInvalidSetting, "VCMOverride");
      *uses = static_cast<int16_t>(*uses | found->use);
    }
  }
  return 0;
}
