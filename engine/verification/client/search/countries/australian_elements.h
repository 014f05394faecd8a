// Where the two kinds of Australian data keep the parts of an address, and what their files of this
// folder have for each other.
#pragma once

#include <initializer_list>

#include "engine/verification/client/search/instance.h"

namespace search_client::australia {

inline constexpr DDFElementCode kState = {datafiles::kPlace, 0, 0};
inline constexpr DDFElementCode kStateName = {datafiles::kPlace, 0, 1};
inline constexpr DDFElementCode kLocality = {datafiles::kPlace, 1, 0};
inline constexpr DDFElementCode kOtherLocality = {datafiles::kPlace, 1, 1};
inline constexpr DDFElementCode kBorderingLocality = {datafiles::kPlace, 1, 2};
inline constexpr DDFElementCode kPostcode = {datafiles::kPostcode, 0, 0};
inline constexpr DDFElementCode kBorderingPostcode = {datafiles::kPostcode, 0, 1};
inline constexpr DDFElementCode kHouseNumber = {datafiles::kPremise, 0, 0};
inline constexpr DDFElementCode kLot = {datafiles::kPremise, 0, 2};

struct Elements {
  bool is_postal = false;  // of the post's own data, and not of the geocoded
  std::initializer_list<DDFElementCode> localities, postcodes, streets;
  DDFElementCode flat, level, unit_number;  // the last is a flat's number without its word
};

inline const Elements& ElementsOf(DataSetKind kind) {
  constexpr uint16_t kPremise = datafiles::kPremise, kStreet = datafiles::kStreet;
  static constexpr Elements postal = {true,
                                      {kLocality, kOtherLocality, kBorderingLocality},
                                      {kPostcode, kBorderingPostcode},
                                      {{kStreet, 0, 0}},
                                      {kPremise, 3, 0},
                                      {kPremise, 2, 0},
                                      {kPremise, 3, 1}};
  static constexpr Elements geocoded = {false,
                                        {kLocality, kOtherLocality},
                                        {kPostcode},
                                        {{kStreet, 0, 0}, {kStreet, 0, 1}},
                                        {kPremise, 2, 0},
                                        {kPremise, 1, 0},
                                        {kPremise, 2, 1}};
  return kind == DataSetKind::kAus ? postal : geocoded;
}

}  // namespace search_client::australia

namespace search_client {

// Splits off state, postcode, flat and lot: "2/14 High St, Sampleton NSW 2998" becomes
// 2 | 14 High St | Sampleton | NSW | 2998.
void SLCPrepareAustralianTokens(SLCInstance& instance);
// Writes unused flats and levels into the address, and judges what is still unused then.
void FinishAustralianMatch(const SLCInstance& instance, SLCMatch& match);

}  // namespace search_client
