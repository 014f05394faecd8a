/*
 * Gives the search the steps that a data set needs, found by its kind. The countries that need
 * only a line or two have their steps here, and the table joins them with those of the countries'
 * own files. A kind that is not in the table gets steps that do nothing.
 */
#include "engine/verification/client/search/countries/countries.h"

#include "engine/verification/client/search/premises/premise_retention.h"

namespace search_client {
namespace {

// These rules take the separators as well, which a step's signature has no room for. The explicit
// view keeps the template from copying the string.
KXStatus RunBritishRules(SLCInstance& instance) {
  return RunTokeniser<TOKRulesGBR>(instance, std::string_view(instance.settings.separators));
}

constexpr CountrySteps kBritain = {
    .kind = DataSetKind::kGbr, .cleans_from_postcode = true, .last = RunBritishRules};
constexpr CountrySteps kBritishGazetteer = {
    .kind = DataSetKind::kLpg, .last = RunBritishRules, .has_typed_codes = true};
constexpr CountrySteps kDenmark = {.kind = DataSetKind::kDnk, .last = RunTokeniser<TOKRulesDNK>};
constexpr CountrySteps kSpain = {.kind = DataSetKind::kEsp, .unused_input_keeps_its_line = true};
constexpr CountrySteps kSingapore = {.kind = DataSetKind::kSgp,
                                     .last = RunTokeniser<TOKRulesSGP>,
                                     .edit_record = SLCRetainPremiseForSingapore};
constexpr CountrySteps kSingaporeByBuilding = {.kind = DataSetKind::kSgf,
                                               .last = RunTokeniser<TOKRulesSGP>,
                                               .edit_record = SLCRetainPremiseForSingapore};

// Holds addresses, so the steps may be defined in other files. The first entry of a kind wins, so
// each kind may stand here only once.
constexpr const CountrySteps* kCountries[] = {&kAustralia,
                                              &kGeocodedAustralia,
                                              &kBritain,
                                              &kBritishGazetteer,
                                              &kCanada,
                                              &kDenmark,
                                              &kFrance,
                                              &kCertifiedFrance,
                                              &kFrenchTowns,
                                              &kFrenchPostcodes,
                                              &kIreland,
                                              &kNewZealand,
                                              &kGeocodedNewZealand,
                                              &kSingapore,
                                              &kSingaporeByBuilding,
                                              &kSpain,
                                              &kUnitedStates};

}  // namespace

const CountrySteps& StepsOf(DataSetKind kind) {
  // Its functions are the defaults of the struct, so callers need no test for null. Being static,
  // it outlives the call that returns a reference to it.
  static constexpr CountrySteps kNone;
  const auto* steps = std::ranges::find(kCountries, kind, &CountrySteps::kind);
  return steps != std::end(kCountries) ? **steps : kNone;
}

}  // namespace search_client
