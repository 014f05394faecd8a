// The rules of the Netherlands.
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/matching/rules/countries/by_postcode.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/results/element_flags.h"

namespace matching {
namespace {

using enum FlagTest;

using Nld = ElementFlags::Nld;
// Town and street each have a row for the unmatched element and then one for each of three tags,
// which lets a client see which of the names was supplied. The number has a single row that covers
// two elements.
const FlagRule kNetherlands[] = {
    {Nld::kTown, kUnmatched, {"L20"_element}},
    {Nld::kTown1Supplied, kSupplied, {"L21"_element}},
    {Nld::kTown2Supplied, kSupplied, {"L22"_element}},
    {Nld::kTown3Supplied, kSupplied, {"L23"_element}},
    {Nld::kStreet, kUnmatched, {"S10"_element}},
    {Nld::kStreet1Supplied, kSupplied, {"S11"_element}},
    {Nld::kStreet2Supplied, kSupplied, {"S12"_element}},
    {Nld::kStreet3Supplied, kSupplied, {"S13"_element}},
    {Nld::kNumber, kUnmatched, {"P111"_element, "P112"_element}},
};

}  // namespace

// Hooks that are not named here keep their defaults. With constinit the table is filled before any
// dynamic initialisation runs, so static objects elsewhere can already read it.
constinit const CountryRules kRulesOfNetherlands = {
    .Choose = [](Contest& contest) { CompareByStreetAndPostcode(contest, false); },
    .ElementFlagRules = []() -> std::span<const FlagRule> { return kNetherlands; },
};

}  // namespace matching
