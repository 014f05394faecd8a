// Where the two kinds of Australian data keep the parts of an address.
#pragma once

#include <initializer_list>

#include "engine/datafiles/records/element_data.h"
#include "engine/tokeniser/data_set_kind.h"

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
  std::initializer_list<DDFElementCode> localities, postcodes, streets;
  DDFElementCode flat, level, unit_number;  // the last is a flat's number without its word
};

inline const Elements& ElementsOf(DataSetKind kind) {
  constexpr uint16_t kPremise = datafiles::kPremise, kStreet = datafiles::kStreet;
  static constexpr Elements postal = {{kLocality, kOtherLocality, kBorderingLocality},
                                      {kPostcode, kBorderingPostcode},
                                      {{kStreet, 0, 0}},
                                      {kPremise, 3, 0},
                                      {kPremise, 2, 0},
                                      {kPremise, 3, 1}};
  static constexpr Elements geocoded = {{kLocality, kOtherLocality},
                                        {kPostcode},
                                        {{kStreet, 0, 0}, {kStreet, 0, 1}},
                                        {kPremise, 2, 0},
                                        {kPremise, 1, 0},
                                        {kPremise, 2, 1}};
  return kind == DataSetKind::kAus ? postal : geocoded;
}

}  // namespace search_client::australia
