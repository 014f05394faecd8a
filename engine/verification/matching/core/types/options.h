// What the client has asked for when it created the instance, and what follows from that and the
// data set. Nothing here changes afterwards.
#pragma once

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/protocol/create_message.h"
#include "engine/verification/client/support/country_traits.h"

namespace matching {

using protocol::SearchMode;
using support::CountryTraits;

struct Options : protocol::CreateMessage {
  DataSetKind kind = DataSetKind::kUnknown;
  const house_numbers::Habits* habits = &house_numbers::HabitsOf({});

  // From the facts of the data set.
  bool ranges_expanded = false;         // ranges are stored as their members
  bool premise_can_be_unknown = false;  // a premise that was not typed costs nothing
  bool premise_words_count = false;     // towards the coverage, although premises can be unknown
  bool marks_place_only = false;        // the data may hold nothing below a place
  bool retains_floor_and_unit = false;  // Singapore with RetainPremises

  // From the kind and the orders.
  bool textual_premises = true;  // left-over text without a digit is looked for below a step
  bool organisation_before_street = false, place_before_street = false;

  const CountryTraits& Country() const { return support::TraitsOf(kind); }
  bool AreCertifiedElsewhere() const { return Country().certified_elsewhere && Certification; }
  bool PlacesDecide() const { return Country().places_decide && Certification; }
  template <typename... Kinds>
  bool Is(Kinds... kinds) const {
    return IsOneOf(kind, kinds...);
  }

  // The data set's elements of an object type; null for a type of which the client sends no list.
  const settings::ElementList* ElementsOf(uint16_t object) const {
    switch (object) {
      case datafiles::kPremise:
        return &elements.premise;
      case datafiles::kOrganisation:
        return &elements.organisation;
      case datafiles::kStreet:
        return &elements.street;
      case datafiles::kPostcode:
        return &elements.postcode;
      case datafiles::kPoBox:
        return &elements.box;
      case datafiles::kPlace:
        return &elements.place;
      default:
        return nullptr;
    }
  }
};

}  // namespace matching
