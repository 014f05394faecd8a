/*
 * Maps the code of a data set to a constant row that tells the search how to treat its records. A
 * row joins the passes, with their limits for typing errors, to a function that gives a premise
 * element its role and, for some sets, to one that turns a found record down. The Australian role
 * functions build on each other: RoleInAUE hands over to RoleInAUS, and that to RoleInAUG. The
 * rows are compile-time constants, so a pointer to one stays valid for the whole run.
 */
#include "engine/typing/sagora/engine/profiles.h"

#include <algorithm>
#include <functional>

#include "engine/datafiles/records/code_text.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

// Up to 3 letters must be right, 4 to 10 may have one error, and from 11 on two.
constexpr Tolerance kStrict[] = {{3, 1}, {10, 2}};
constexpr Tolerance kLoose[] = {{2, 1}, {6, 2}, {12, 3}, {20, 4}};
constexpr TQEPass kPasses[] = {kStrict, kLoose};

// Looks for a pair that does not ascend, so equal lengths fail too.
constexpr bool TQECheckPassThresholds(TQEPass pass) {
  return std::ranges::adjacent_find(pass, std::greater_equal(), &Tolerance::length) == pass.end();
}
static_assert(std::ranges::all_of(kPasses, TQECheckPassThresholds), "Lengths must ascend");

Role PlainRole(uint16_t level, uint16_t tag, uint16_t flags) {
  if (level != 0) return {kSubPremise, (flags & (kHasDigit | kLetterAndDigits)) != 0};
  return {tag == 0 || (flags & kHasDigit) != 0 ? kHouseNumber : kBuildingName};
}

// Numbers below the first level and other tags get no mark, and so hold no role.
Role FrenchRole(uint16_t level, uint16_t tag, uint16_t) {
  if (level == 1) return {kSubPremise};
  if (level != 0 || tag > 1) return {};
  return {tag == 0 ? kHouseNumber : kSubPremise};
}

Role RoleInAUG(uint16_t level, uint16_t tag, uint16_t flags) {
  constexpr uint16_t kLot = 2;
  const bool has_digit = (flags & kHasDigit) != 0;
  if (level != 0) return {kSubPremise, has_digit};
  if (tag == 0) return {kHouseNumber};
  // A lot counts as a number even without a digit; other tags need one, else they are names.
  return tag == kLot || has_digit ? Role{kHouseNumber, true} : Role{kBuildingName};
}

Role RoleInAUS(uint16_t level, uint16_t tag, uint16_t flags) {
  return level == 1 ? Role{kBuildingName} : RoleInAUG(level, tag, flags);
}

// Its first level has a second number, name and lot behind the first three tags.
Role RoleInAUE(uint16_t level, uint16_t tag, uint16_t flags) {
  // Tag 3 becomes 0 and 5 becomes 2. Tag 4 can stay, since RoleInAUG treats it like 1.
  const bool is_second_number = level == 0 && (tag == 3 || tag == 5);
  return RoleInAUS(level, is_second_number ? static_cast<uint16_t>(tag - 3) : tag, flags);
}

// A firm is only offered to those who typed one, and a box only when its type is spelt right.
bool AcceptsInUSA(const LL2Data& data, const TQETermList& terms,
                  std::span<const BKSTermMatch> matches) {
  constexpr DDFElementCode kFirm = {datafiles::kOrganisation, 0, 0};
  auto names_firm = [&](const TQETerm& term) {
    return std::ranges::count(term.classifications, kFirm) > 0;
  };
  if (LL2FindTag(data, kFirm) != nullptr && std::ranges::none_of(terms, names_firm)) return false;
  return matches.empty() || matches[0].object != datafiles::kPoBox || matches[0].differences == 0;
}

// The identifiers of whole streets (G) and localities (L) are no addresses.
bool AcceptsInAustralia(const LL2Data& data, const TQETermList&, std::span<const BKSTermMatch>) {
  constexpr uint16_t kLetter = 1;
  std::string kind;
  // A record for which CodeText gives a non-zero status is kept.
  if (CodeText(data, datafiles::CodeScheme::kIdentifier, kLetter, 0, &kind) != 0) return true;
  return !kind.starts_with('G') && !kind.starts_with('L');
}

constexpr TQESearchProfile Australasian(std::string_view code,
                                        decltype(TQESearchProfile::classify) classify,
                                        decltype(TQESearchProfile::accepts) accepts = nullptr) {
  // For "NZL" this gives single_range without states, for "AUS" the reverse.
  return {.code = code,
          .passes = kPasses,
          .classify = classify,
          .accepts = accepts,
          .drops_leading_zeros = true,
          .partial_range = true,
          .single_range = code.starts_with("NZ"),
          .has_states = code.starts_with("AU")};
}

// RoleOf calls classify without a null check, so a row must set it. Codes must differ, since the
// first that agrees is taken.
constexpr TQESearchProfile kProfiles[] = {
    Australasian("AUS", RoleInAUS, AcceptsInAustralia),
    Australasian("AUG", RoleInAUG),
    Australasian("AUE", RoleInAUE, AcceptsInAustralia),
    Australasian("NZL", PlainRole),
    Australasian("NZG", PlainRole),
    {.code = "FRX",
     .passes = kPasses,
     .classify = FrenchRole,
     .unmatched_info = true,
     .has_flats = false,
     .hamlet = {{datafiles::kPlace, 3, 1}}},
    {.code = "USA",
     .passes = std::span(kPasses, 1),
     .classify = PlainRole,
     .accepts = AcceptsInUSA,
     .drops_leading_zeros = true,
     .has_states = true},
};

}  // namespace
}  // namespace tarquesh

const TQESearchProfile* TQESelectProfile(std::string_view code) {
  for (const TQESearchProfile& profile : tarquesh::kProfiles) {
    if (kernel::EqualNoCase(profile.code, code)) return &profile;
  }
  return nullptr;
}
