// What a row of a list says. Its columns are known by their names; flats, houses and streets are
// found in whatever fields they stand:
//
//   Flat 2, 14    | High Street     flat 2, house 14         2/14   | High Street      the same
//   14 Flat 2     | High Street     the same                 12/14  | High Street      houses 12-14
//   Rose House, 14| High Street     a house with both        Flat 7 | 48 High Street   flat 7, 48
//   2/1, 14       | High Street     flat 2/1, house 14       Basement Flat 14 High Street   house
//   14
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/lldbuild/list/list_country.h"
#include "tools/lldbuild/list/list_rows.h"
#include "tools/lldbuild/list/street_names.h"

namespace lldbuild {

struct ListedAddress {
  std::string firm;
  std::string unit_type, unit;  // "Flat" and "2"
  std::string part;             // of a house, by name: "Garden Flat"
  std::string house, number;    // "Rose House" and "14"
  std::string box, round, street, locality, town, county, postcode;
  // How a field was read that may mean something else, or is not kept: "12/14 to houses 12-14".
  std::vector<std::string> doubts;
};

class ListColumns {
 public:
  // What a column holds; a line is any part of an address above the town.
  enum Use {
    kNameless,
    kUnused,
    kFirm,
    kFlat,
    kPremise,
    kLine,
    kRoad,
    kRoadPart,  // its type or direction
    kVillage,
    kTown,
    kCounty,
    kCode
  };

  // From the names in the first row. Without names that row must be an address itself, its last
  // fields the town and the postcode. Throws InputError when it is neither.
  ListColumns(const ListRow& first, const ListCountry& country);

  bool HasNames() const { return has_names_; }
  const std::vector<std::string>& Unused() const { return unused_; }
  ListedAddress Read(const ListRow& row, const StreetNames& streets,
                     const Provinces& provinces) const;

 private:
  const ListCountry& country_;
  std::vector<Use> uses_;            // by column
  std::vector<std::string> units_;   // by column, what a mere number in it counts: "Flat"
  std::vector<std::string> unused_;  // names of the others
  bool has_names_ = true;
};

}  // namespace lldbuild
