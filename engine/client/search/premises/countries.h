// What the client does for single countries, before the search and after it.
#pragma once

#include "engine/client/search/instance.h"

namespace search_client {

// What a part of the address before its town may be, by its place among the parts. Firms stand
// first, before or behind the flat.
inline uint32_t ObjectsBeforeTown(size_t position) {
  constexpr size_t kPartsWithOrganisation = 2;
  constexpr uint32_t kObjects =
      ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox);
  return position < kPartsWithOrganisation ? kObjects | ObjectBit(datafiles::kOrganisation)
                                           : kObjects;
}

// Splits off state, postcode, flat and lot: "2/14 High St, Sampleton NSW 2998" becomes
// 2 | 14 High St | Sampleton | NSW | 2998.
void SLCPrepareAustralianTokens(SLCInstance& instance);
// Geocoded data have no boxes.
bool IsSearchableInAustralia(const SLCInstance& instance);
// Writes unused flats and levels into the address, and judges what is still unused then.
void FinishAustralianMatch(const SLCInstance& instance, SLCMatch& match);

// Splits off postcode, town, flat, floor and rural delivery number.
void SLCPrepareNzTokens(SLCInstance& instance);

// Splits off the county or the district of Dublin.
void SLCPrepareIrlTokens(SLCInstance& instance);

}  // namespace search_client
