// The tests of rule scripts that compare an element's text with what was typed for it.
#pragma once

#include "engine/verification/matching/core/text/spans.h"
#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// An element with the record, map and tokens that hold for it: a name's own, or the address's.
struct RuleTerm {
  const SLGInstance& instance;
  DDFElementCode element;
  const LL2Data& record;
  MapView map;
  TokensView tokens;
  // Null where the test is to have no effects.
  SLGMatch* match;
  uint16_t* confidence;
};

// Whether every element that the term names was typed with the very letters and digits that it has.
bool SLGScriptTermExactText(const RuleTerm& term);
// The same without the little words of a street: "Impasse Lylas" is how people write Impasse des
// Lylas.
bool IsNameWithoutLinks(const RuleTerm& term);
// What was typed for the element, in upper case and with the short forms of the record: "GREAT
// HARTON" for Gt Harton, where that has gone to Great Horton. It lasts until the next test.
std::string_view TypedInFormsOfData(const RuleTerm& term);

// Whether the element is within the edit distance of each of its ItemConstraints. One that it is
// not within caps the confidence. In all its forms "Mt Eden" is Mount Eden.
bool SLGScriptTermItemConstraints(const RuleTerm& term, bool in_all_forms);

// Whether the typed number or range may stand for the premise's. Letters that were typed behind the
// premise's numbers join the match's letter items.
bool SLGScriptTermPremiseRange(const RuleTerm& term);

}  // namespace matching
