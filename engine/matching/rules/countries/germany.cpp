// The rules of Germany.
#include "engine/client/protocol/element_flags.h"
#include "engine/matching/core/types/element_literal.h"
#include "engine/matching/rules/countries/by_postcode.h"
#include "engine/matching/rules/countries/countries.h"
#include "engine/matching/rules/results/element_flags.h"

namespace matching {
namespace {

const FlagRule kGermany[] = {{ElementFlags::Deu::kHasOtherTown, FlagTest::kHeld, {"L22"_element}}};

class Germany final : public CountryRules {
  // The span points into a constant array that lives as long as the program, so it stays valid
  // after the call.
  std::span<const FlagRule> ElementFlagRules() const override { return kGermany; }
  void Choose(Contest& contest) const override { CompareByPostcode(contest, true); }
};

}  // namespace

// The object is built on the first call and shared by later ones, so a caller may keep the
// reference.
const CountryRules& RulesOfGermany() {
  static const Germany kRules;
  return kRules;
}

}  // namespace matching
