/*
 * Moves a typed floor and unit out of left-over text into the match, and has matches compared by
 * postcode.
 */
#include "engine/verification/matching/rules/countries/singapore.h"

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/rules/countries/by_postcode.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/results/results.h"
#include "kernel/error.h"

void SLGCountrySGPInsertFloorUnit(const SLGInstance& instance, SLGMatch& match, std::string& text) {
  using namespace matching;
  const size_t floor_end = SkipWhile(text, 0, kernel::IsDigit), unit = floor_end + 1;
  const char separator = CharAt(text, floor_end);
  // At least one digit must come before the separator, so an empty text or "-12" is left alone.
  if (floor_end == 0 || (separator != '-' && separator != '/' && !kernel::IsSpace(separator))) {
    return;
  }
  const size_t unit_end = SkipWhile(text, unit, kernel::IsDigit);
  // A unit that runs on, as in "05/12A", is no plain number, and the text stays whole.
  if (unit_end == unit || !kernel::IsBlankOrEnd(text, unit_end)) return;

  KXAllocating what("Couldn't store SGP floor-unit input");
  const std::string floor_and_unit =
      "#" + text.substr(0, floor_end) + "-" + text.substr(unit, unit_end - unit);
  SLGResultSetElementText(match.data, "P12"_element, floor_and_unit, /*before=*/true);
  // Cut only now, as floor_and_unit is built from these characters. The blanks behind the unit go
  // too.
  text.erase(0, SkipBlanks(text, unit_end));
  SLGAddMatchFlagExt(instance, match.element_flags, ElementFlags::Sgp::kPremiseRetained, 0);
}

namespace matching {

constinit const CountryRules kRulesOfSingaporeByBuilding = {.Choose = [](Contest& contest) {
  const Figures& candidate = contest.candidate.figures;
  const bool names_its_building =
      (candidate.premise.total > 100 || candidate.postcode.total != 0) &&
      NoWorseIn(candidate, contest.Interim(), kPostcodeClass);
  // The second argument is true when the candidate has neither a premise above 100 nor any
  // postcode score, or is worse than the interim match in the postcode class.
  CompareByPostcode(contest, !names_its_building);
}};

}  // namespace matching
