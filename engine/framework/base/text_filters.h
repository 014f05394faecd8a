// The setting Filters rewrites what people type: "S0,E,Street,St" or "B0,S,PO Box #,P.O. Box #". In
// a pattern "#" is a number and "$" a word, and a replacement gets them back in the same places.
// The letters in front say where in a text the pattern may stand.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/scans/match.h"
#include "engine/settings/records/brenvik_record.h"

namespace framework {

void ApplyTextFilter(const DDFBrenvikRecord& record, const settings::TextFilter& rule,
                     std::string& text);

// Whether the rule writes out the end of a word that names a street. The dictionary knows "Street"
// as a word by itself, but not the end of "Hauptstr.". So short an end as the g of "Vesterg." must
// be marked by a full stop, or Viborg would be a street.
bool ShortensEndOfStreet(const settings::TextFilter& rule);

// Whether the rule writes out the type of a street, "Street" for "St" or for itself.
bool WritesOutStreetType(const settings::TextFilter& rule);
// Whether a word is such a type, in full or short.
bool NamesStreetType(const DDFBrenvikRecord& record, std::string_view word);
// Whether a text that is still being typed may become a box: "post off", "c.p.", "box".
bool MayNameBox(const DDFBrenvikRecord& record, std::string_view begun);

// The name of a street, place or flat as the data have it: "12 Station Road" for "12 station rd.".
// Empty when no filter applies. Filters for the places that are left out, flags of TextFilter, do
// not act there: West Hill is "W Hl" in American data, but may also be "W Hill" or "West Hl".
std::string SpeltLikeData(const DDFBrenvikRecord& record, std::string_view typed,
                          uint32_t left_out = 0);

}  // namespace framework
