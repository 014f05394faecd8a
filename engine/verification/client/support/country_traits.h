// What differs between countries in verification: a row for each country that differs, a column for
// each difference. The engine and its client ask for the trait and never for the country.
#pragma once

#include <array>

#include "engine/tokeniser/data_set_kind.h"

namespace support {

struct CountryTraits {
  DataSetKind kind = DataSetKind::kUnknown;

  // --- What the data know.

  // Certified addresses are another engine's.
  bool certified_elsewhere = false;
  // In batch mode only certified engines may answer.
  bool batch_needs_certified_engine = false;
  // A postcode takes the place of the town.
  bool knows_only_postcodes = false;
  // An address has a floor and a unit: "#05-12".
  bool has_floors_and_units = false;
  // And that is a text of the house: the building has no node of its own. Else the data know only
  // the building.
  bool units_are_houses = false;
  // Additional sets say who lives at an address.
  bool has_sets_of_people = false;
  // Which text of a locality names those next to it, as people often type; 0 for none.
  uint16_t neighbours_tag = 0;
  // Houses have names, and many villages no streets.
  bool villages_are_addresses = false;
  // The post delivers to a street or a locality as such.
  bool delivers_to_streets = false;
  // A building is an address beside its flats, and may be the answer when none of them is.
  bool buildings_are_addresses = false;
  // Many firms have a number of their own, which goes before a range that holds it.
  bool ranges_hold_firms = false;

  // --- Places and postcodes.

  // When certified, places decide before the score does. They are looked up in another way.
  bool places_decide = false;
  // No place need be typed.
  bool is_one_city = false;
  // A postcode may hold several localities, and a locality several postcodes.
  bool postcodes_share_localities = false;
  // Each dictionary search must meet all places that were typed, and one place alone is not enough.
  bool all_places_must_be_met = false;
  // Virginia is not West Virginia, though Sussex is East Sussex.
  bool regions_are_states = false;
  // A hamlet with its town is an address. "Les Essarts" is no slip for Les Essais, whatever the
  // settings say.
  bool has_hamlets = false;
  // "Paris, Cedex 08" is one place.
  bool towns_have_cedex = false;
  // A whole postcode is for the stage TDS.
  bool postcode_is_a_street = false;
  // A ZIP code leads to the streets in it, and may have a +4 code behind it.
  bool has_zip_codes = false;
  // A street or town has the postcode of all that lies below it.
  bool gathers_postcodes = false;

  // --- Streets.

  // N, SW and NY are directions and states, whole words on either side of a name.
  bool short_words_are_codes = false;
  // "123 Street".
  bool numbers_name_streets = false;
  // "Highway 12": the number of a term may be the street's.
  bool terms_keep_numbers = false;
  // In the place of the street stands a rural route: "RR 2".
  bool routes_are_streets = false;
  // "Main Road" is looked up for "Rose Cottage 5 Main Road".
  bool streets_follow_names = false;
  // Of equal matches the later counts: the city stands behind a street of its name.
  bool last_match_wins = false;
  // Street names are compared with their blanks and punctuation.
  bool names_are_compared_as_written = false;

  // --- Houses and flats.

  // The usual order is that of Flat 3, 12 High Street: nothing behind the street is a unit.
  bool units_precede_house = false;
  // "# 5" is a unit with that number.
  bool hash_counts_units = false;
  // And stands for any kind of unit.
  bool hash_is_any_unit = false;
  // A number is no unit's without a word such as Apt.
  bool units_are_named = false;
  // Whoever types only the house may mean another flat than the one that the data have there. From
  // this level of premises on they are flats, and above it buildings; 0: the house is enough.
  uint16_t first_flat_level = 0;
  // Left-over words without a digit are not looked for below a street when certified.
  bool certified_premises_are_numbered = false;

  // --- How a search runs.

  // Its own stages note the places, and check the types of streets, as each of them needs.
  bool ranks_stages_itself = false;
  // Also below a street that scores worse than the best address.
  bool looks_below_each_step = false;

  // --- What a match earns, and which wins.

  // An address that takes more of the input is not worse for elements that were not typed.
  bool coverage_outweighs_mismatches = false;
  // A house in a street that was not typed is no match.
  bool wrong_streets_are_withdrawn = false;
  // In batch the first of equal matches stays the answer, and is marked as ambiguous.
  bool keeps_first_of_equals = false;
  // Equal matches in several streets have no level in common.
  bool equals_share_a_street = false;
  // The flags of a match say what had to be corrected, also for the only house of a street.
  bool notes_corrections = false;
  // Left-over input is kept in levels of its own up to this one; 0: it is not.
  uint16_t last_retained_level = 0;

  // --- The client.

  // The data set's filters know each of hundreds of street types, and a misspelt one is mended.
  bool filters_know_every_type = false;
  // "K9Z 4A1" is as right as "K9Z4A1".
  bool postcodes_have_two_parts = false;
  // By the words of both, so they stay together in an input without commas.
  bool streets_are_found_with_towns = false;
  // The engine says what left-over input is, and puts it where it belongs.
  bool leftovers_are_classified = false;
};

inline constexpr auto kCountries = [] {
  using enum DataSetKind;
  constexpr CountryTraits kRows[] = {
      {.kind = kApr, .postcode_is_a_street = true},
      {.kind = kAus,
       .neighbours_tag = 2,
       .delivers_to_streets = true,
       .postcodes_share_localities = true,
       .regions_are_states = true,
       .names_are_compared_as_written = true,
       .units_precede_house = true,
       .certified_premises_are_numbered = true,
       .ranks_stages_itself = true},
      {.kind = kAue, .neighbours_tag = 1, .regions_are_states = true},
      {.kind = kAug,
       .neighbours_tag = 1,
       .postcodes_share_localities = true,
       .regions_are_states = true,
       .units_precede_house = true,
       .first_flat_level = 2},
      {.kind = kCan,
       .batch_needs_certified_engine = true,
       .regions_are_states = true,
       .numbers_name_streets = true,
       .routes_are_streets = true,
       .last_match_wins = true,
       .hash_counts_units = true,
       .first_flat_level = 1,
       .looks_below_each_step = true,
       .notes_corrections = true,
       .last_retained_level = 4,
       .filters_know_every_type = true,
       .postcodes_have_two_parts = true},
      {.kind = kDeu, .first_flat_level = 1},
      {.kind = kDnk, .first_flat_level = 1},
      {.kind = kEsp, .first_flat_level = 1},
      {.kind = kFra, .towns_have_cedex = true},
      {.kind = kFrp, .knows_only_postcodes = true, .towns_have_cedex = true},
      {.kind = kFrc, .streets_are_found_with_towns = true, .leftovers_are_classified = true},
      {.kind = kFrx,
       .places_decide = true,
       .has_hamlets = true,
       .towns_have_cedex = true,
       .gathers_postcodes = true,
       .terms_keep_numbers = true,
       .wrong_streets_are_withdrawn = true,
       .keeps_first_of_equals = true,
       .streets_are_found_with_towns = true,
       .leftovers_are_classified = true},
      {.kind = kGbr,
       .has_sets_of_people = true,
       .ranges_hold_firms = true,
       .all_places_must_be_met = true,
       .postcode_is_a_street = true,
       .streets_follow_names = true,
       .first_flat_level = 1,
       .looks_below_each_step = true},
      {.kind = kIrl,
       .villages_are_addresses = true,
       .first_flat_level = 1,
       .coverage_outweighs_mismatches = true,
       .wrong_streets_are_withdrawn = true},
      {.kind = kLpg,
       .all_places_must_be_met = true,
       .postcode_is_a_street = true,
       .streets_follow_names = true,
       .first_flat_level = 1},
      {.kind = kLux, .first_flat_level = 1},
      {.kind = kNld, .postcodes_have_two_parts = true},
      {.kind = kNzg, .first_flat_level = 1},
      {.kind = kNzl,
       .streets_follow_names = true,
       .units_precede_house = true,
       .first_flat_level = 2},
      {.kind = kSgp,
       .has_floors_and_units = true,
       .units_are_houses = true,
       .is_one_city = true,
       .streets_follow_names = true},
      {.kind = kSgf,
       .has_floors_and_units = true,
       .is_one_city = true,
       .streets_follow_names = true},
      {.kind = kUsa,
       .certified_elsewhere = true,
       .batch_needs_certified_engine = true,
       .buildings_are_addresses = true,
       .regions_are_states = true,
       .has_zip_codes = true,
       .short_words_are_codes = true,
       .terms_keep_numbers = true,
       .hash_counts_units = true,
       .hash_is_any_unit = true,
       .units_are_named = true,
       .first_flat_level = 1,
       .looks_below_each_step = true,
       .equals_share_a_street = true,
       .notes_corrections = true,
       .last_retained_level = 3,
       .filters_know_every_type = true},
  };
  std::array<CountryTraits, static_cast<size_t>(kUsa) + 1> by_kind = {};
  for (const CountryTraits& row : kRows) by_kind[static_cast<size_t>(row.kind)] = row;
  return by_kind;
}();

constexpr const CountryTraits& TraitsOf(DataSetKind kind) {
  return kCountries[static_cast<size_t>(kind)];
}

}  // namespace support
