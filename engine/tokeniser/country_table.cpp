/*
 * Holds two constant tables and answers from them by scanning from the top. One lists country
 * codes with their kinds; rows of the same kind form a group, in table order. The other ties the
 * kind of a variant to the kind of its country. A code or position that is not there yields an
 * empty row, which callers see as row 0.
 */
#include "engine/tokeniser/country_table.h"

#include <algorithm>

#include "kernel/text/text.h"

namespace {

using Kind = DataSetKind;

struct CodeAndKind {
  const char* code;
  DataSetKind kind;
};

// Callers keep the numbers of rows, so new codes go to the end.
constexpr CodeAndKind kCountryRows[] = {
    {"^_^", Kind::kUnknown}, {"NUL", Kind::kOther}, {"APR", Kind::kApr}, {"AP1", Kind::kApr},
    {"AP2", Kind::kApr},     {"AP3", Kind::kApr},   {"AP4", Kind::kApr}, {"AP5", Kind::kApr},
    {"AP6", Kind::kApr},     {"AP7", Kind::kApr},   {"AP8", Kind::kApr}, {"AP9", Kind::kApr},
    {"AUS", Kind::kAus},     {"AUG", Kind::kAug},   {"AUE", Kind::kAue}, {"CAN", Kind::kCan},
    {"DEU", Kind::kDeu},     {"DNK", Kind::kDnk},   {"ESP", Kind::kEsp}, {"FRA", Kind::kFra},
    {"FRP", Kind::kFrp},     {"FRX", Kind::kFrx},   {"FRC", Kind::kFrc}, {"GBA", Kind::kGbr},
    {"GBR", Kind::kGbr},     {"GBN", Kind::kGbr},   {"GBB", Kind::kGbr}, {"GBP", Kind::kGbr},
    {"IRL", Kind::kIrl},     {"LPG", Kind::kLpg},   {"LP0", Kind::kLpg}, {"LP1", Kind::kLpg},
    {"LP2", Kind::kLpg},     {"LP3", Kind::kLpg},   {"LP4", Kind::kLpg}, {"LP5", Kind::kLpg},
    {"LP6", Kind::kLpg},     {"LP7", Kind::kLpg},   {"LP8", Kind::kLpg}, {"LP9", Kind::kLpg},
    {"LUX", Kind::kLux},     {"NLD", Kind::kNld},   {"NZL", Kind::kNzl}, {"NZG", Kind::kNzg},
    {"SGP", Kind::kSgp},     {"SGF", Kind::kSgf},   {"USA", Kind::kUsa}, {"USE", Kind::kUsa},
    {"WLS", Kind::kGbr},
};

struct TOKGroupAlias {
  DataSetKind variant, country;
};

// Where several variants are installed, the first of these is preferred.
constexpr TOKGroupAlias kGroupAliases[] = {
    {Kind::kSgf, Kind::kSgp}, {Kind::kFrp, Kind::kFra}, {Kind::kFrx, Kind::kFra},
    {Kind::kFrc, Kind::kFra}, {Kind::kAug, Kind::kAus}, {Kind::kAue, Kind::kAus},
    {Kind::kNzg, Kind::kNzl}, {Kind::kApr, Kind::kGbr}, {Kind::kGbrVariant, Kind::kGbr},
    {Kind::kLpg, Kind::kGbr},
};

// The index is not checked; it must lie inside the table.
TOKCountryRow CountryRowAt(size_t index) {
  return {static_cast<uint16_t>(index), kCountryRows[index].code, kCountryRows[index].kind};
}

}  // namespace

// Case is ignored but the length is not: "gbr" finds GBR, "GBRX" finds nothing.
TOKCountryRow TOKLookupCountry(std::string_view code) {
  for (size_t i = 0; i < std::size(kCountryRows); ++i) {
    if (kernel::EqualNoCase(code, kCountryRows[i].code)) return CountryRowAt(i);
  }
  return {};
}

size_t TOKCountryGroupSize(DataSetKind kind) {
  return static_cast<size_t>(std::ranges::count(kCountryRows, kind, &CodeAndKind::kind));
}

TOKCountryRow TOKCountryRowOfGroup(DataSetKind kind, size_t n) {
  for (size_t i = 0; i < std::size(kCountryRows); ++i) {
    // n counts down only on rows of the right kind, as && skips the decrement elsewhere. For kUsa
    // and 1, USA lowers n to 0 and USE is returned.
    if (kCountryRows[i].kind == kind && n-- == 0) return CountryRowAt(i);
  }
  return {};
}

// A kind is no alias of itself: kGbr with kGbr gives false.
bool TOKIsAliasOf(DataSetKind country, DataSetKind variant) {
  return std::ranges::any_of(kGroupAliases, [&](const TOKGroupAlias& alias) {
    return alias.country == country && alias.variant == variant;
  });
}

std::optional<TOKCountryRow> TOKAliasRow(DataSetKind country, std::span<const TOKCountryRow> rows) {
  // The order of the alias table decides, not that of rows: with FRX listed before FRP, kFra still
  // gives FRP.
  for (const TOKGroupAlias& alias : kGroupAliases) {
    const bool installed = std::ranges::count(rows, alias.variant, &TOKCountryRow::kind) > 0;
    // The row is the group's first, whichever was passed in: with only LP3 installed, kGbr gives
    // LPG.
    if (alias.country == country && installed) return TOKCountryRowOfGroup(alias.variant, 0);
  }
  return std::nullopt;
}
