#include "engine/transport/housekeeping/allowed_uses.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/text/text.h"

namespace housekeeping {

namespace {

constexpr uint16_t B = kBatchUse;
constexpr uint16_t I = kInteractiveUse;
constexpr uint16_t V = kVerificationUse;
constexpr uint16_t S = kSagoraUse;
constexpr uint16_t k8 = kEighthUse;
constexpr uint16_t k16 = kSixteenthUse;

// Additional sets that may accompany a base set, and for which uses.
struct VCMSubEntry {
  std::string_view codes;
  uint16_t uses;
};
constexpr VCMSubEntry kAustralia[] = {{"AUSMOR", B}};
constexpr VCMSubEntry kFrance[] = {{"FRXHX3", I | S}};
constexpr VCMSubEntry kNewZealand[] = {{"NZLDEL", B}};
constexpr VCMSubEntry kUnitedStates[] = {{"USAENH", V | I | S}, {"USANAM", I}};
constexpr VCMSubEntry kUnitedKingdom[] = {
    {"GBRABS GBRABC GBRCDY GBRGSF GBRMOR GBRMPS GBRMSS GBRNCA GBRTBR GBRUSS", B},
    {"GBRBUS", B | I | k8 | k16},
    {"GBRBUX", I | k8},
    {"GBRCCR GBRCFR GBREFR", k8},
    {"GBRELC GBRGAS GBRNYB GBRPTR", B | V | I | k8},
    {"GBRENC", B | k8},
    {"GBRFER GBRNAM", B | I | k8},
    {"GBRMRF", B | V | I},
};

// Base sets by their codes; "AP#" is AP1 to AP9.
struct VCMEntry {
  std::string_view codes;
  uint16_t uses;
  std::span<const VCMSubEntry> companions = {};
  uint16_t supplements = 0;
};
constexpr VCMEntry kBases[] = {
    {"APR AP# DEU DNK FRA FRP LPG LP# LUX NLD SGF WLS", B | V | I},
    {"AUE", I | S},
    {"AUG", B | V | I | S},
    {"BEL BRA CHE ESP FIN GBA GBV NOR SWE", I},
    {"FRI", S},
    {"FRC", 0},
    {"IRL SGP", B | I},
    {"NZG", B | I | S},
    {"AUS", B | V | I | S, kAustralia},
    {"CAN", B | V | I, {}, B},
    {"FRX", I | S, kFrance},
    {"GBC", 0, kUnitedKingdom},
    {"GBR", B | V | I | k8, kUnitedKingdom},
    {"NZL", B | V | I | S, kNewZealand},
    {"USA", B | V | I | S, kUnitedStates, B},
};

// The row with the code that begins the set's name; one without any use when there is none.
template <typename Row>
Row FindRow(std::span<const Row> rows, std::string_view name, size_t code_length) {
  name = name.substr(0, code_length);
  auto found = std::ranges::find_if(rows, [&](const Row& row) {
    return std::ranges::any_of(kernel::Split(row.codes, ' '), [&](std::string_view code) {
      return kernel::EqualNoCase(code, name);
    });
  });
  return found != rows.end() ? *found : Row{};
}

VCMEntry FindBase(std::string_view name) {
  std::string code(name.substr(0, 3));
  if (!code.empty() && code.back() >= '1' && code.back() <= '9') code.back() = '#';
  return FindRow<VCMEntry>(kBases, code, code.size());
}

}  // namespace

BaseUses UsesOfBase(std::string_view base) {
  const VCMEntry row = FindBase(base);
  return {row.uses, row.supplements};
}

uint16_t UsesBeside(std::string_view base, std::string_view additional) {
  return FindRow(FindBase(base).companions, additional, 6).uses;
}

uint16_t UseOfWord(std::string_view word) {
  constexpr struct {
    std::string_view code;
    uint16_t uses;
  } kWords[] = {{"ZIM", I}, {"BATCH", B}, {"VERIFICATION", V}};
  const auto found = std::ranges::find_if(
      kWords, [&](const auto& row) { return kernel::EqualNoCase(row.code, word); });
  return found != std::end(kWords) ? found->uses : 0;
}

bool MayJoinUnasked(std::string_view base, std::string_view additional) {
  const uint16_t typed_into = UsesOfBase(base).uses & (kInteractiveUse | kSagoraUse);
  return kernel::StartsWithNoCase(additional, base) &&
         (UsesBeside(base, additional) & typed_into) == typed_into;
}

void ReportIfMissing(const std::string& set, const std::string& folder) {
  constexpr size_t kBaseCodeLength = 3;
  if (set.size() <= kBaseCodeLength) return;  // a base set has a folder of its own
  for (const char* kind : {"!ads", "!kfx"}) {
    if (KXFileExists(folder.c_str(), set.c_str(), kind)) return;
  }
  KXReportError(kFileNotFound, set + ".ads or .kfx at " + folder);
}

}  // namespace housekeeping
