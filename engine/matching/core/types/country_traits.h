// What differs between countries: a row for each country that differs, a column for each
// difference. Code asks for the trait and never for the country. What takes more than a yes or no
// stands behind `CountryRules`.
#pragma once

#include <array>

#include "engine/tokeniser/data_set_kind.h"

namespace matching {

struct CountryTraits {
  DataSetKind kind = DataSetKind::kUnknown;

  // Certified addresses are another engine's.
  bool certified_elsewhere = false;
  // When certified, places decide before the score does, and are looked up in another way.
  bool places_decide = false;
  // "17A" and "17-A" are the house 17 with the addition A.
  bool additions_stand_apart = false;
  // "3-10 Main St" is apartment 3 of house 10.
  bool apartment_precedes_house = false;
  // "# 5" is a unit with that number.
  bool hash_counts_units = false;
  // Elsewhere "Fl" is a flat.
  bool fl_is_floor = false;
  // Its own stages note the places, and check the types of streets, as each of them needs.
  bool ranks_stages_itself = false;
  // A word goes before no other that means the same: "Flat 2" is as good as "Unit 2".
  bool forms_are_equal = false;
  // Of equal matches the later counts: the city stands behind a street of its name.
  bool last_match_wins = false;
  // What ScoreSkipChars names parts words, and is not passed over.
  bool skip_chars_are_blanks = false;
  // Many firms have a number of their own, which goes before a range that holds it.
  bool ranges_hold_firms = false;
  // A box can be a partial match.
  bool boxes_can_be_partial = false;
  // So the first letters of a street say nothing.
  bool street_type_comes_first = false;
  // Each floor and unit is an address: "#05-12".
  bool lists_floors_and_units = false;
  // No place need be typed.
  bool is_one_city = false;
  // A postcode may hold several localities, and a locality several postcodes.
  bool postcodes_share_localities = false;
  // Cities reach across the borders of their counties.
  bool cities_cross_counties = false;
  // The type is joined to the name: Hauptstrasse.
  bool type_ends_street_word = false;
  // Whoever types only the house may mean another flat than the one that the data have there.
  bool flats_need_typing = false;
  // In batch mode only certified engines may answer.
  bool batch_needs_certified_engine = false;
  // Also below a street that scores worse than the best address.
  bool looks_below_each_step = false;
  // An address that takes more of the input is not worse for elements that were not typed.
  bool coverage_outweighs_mismatches = false;
  // The rules of the country have the last word on a tie.
  bool own_rules_break_ties = false;
  // Of addresses that fit equally well.
  bool longer_street_wins = false;
  // All but exact, whatever the settings say.
  bool hamlets_must_be_exact = false;
  // A letter of a run may stand right behind the digits.
  bool letters_follow_digits = false;
  // A street's key word is one of its names, which says nothing about what was typed.
  bool has_names_for_finding = false;
  // Elsewhere a street's type is tried again as long as its name has not found its token.
  bool street_type_is_tried_once = false;
  // "# 5" stands for any kind of unit with that number.
  bool hash_is_any_unit = false;
  // A longer name of a street beats a shorter one, though it is weighted as an alias.
  bool longer_alias_wins = false;
  // Elsewhere an address that an additional set says more about is searched like a street.
  bool leaves_are_final = false;
  // NSW is one letter from many things, so it is looked up as it stands.
  bool knows_states_by_code = false;
  // Five letters of a word are looked up, and not three.
  bool has_many_streets = false;
  // A whole postcode is for the stage TDS.
  bool postcode_is_a_street = false;
  // By each dictionary search, and one place alone is not enough.
  bool all_places_must_be_met = false;
  // Or with a French type.
  bool street_begins_with_direction = false;
  // As partial matches, on the way.
  bool boxes_are_noted = false;
};

inline constexpr auto kCountries = [] {
  using enum DataSetKind;
  constexpr CountryTraits kRows[] = {
      {.kind = kApr, .postcode_is_a_street = true},
      {.kind = kAus,
       .ranks_stages_itself = true,
       .forms_are_equal = true,
       .postcodes_share_localities = true,
       .knows_states_by_code = true,
       .has_many_streets = true},
      {.kind = kAug,
       .postcodes_share_localities = true,
       .own_rules_break_ties = true,
       .has_many_streets = true},
      {.kind = kCan,
       .apartment_precedes_house = true,
       .hash_counts_units = true,
       .fl_is_floor = true,
       .last_match_wins = true,
       .batch_needs_certified_engine = true,
       .looks_below_each_step = true,
       .longer_street_wins = true,
       .leaves_are_final = true,
       .street_begins_with_direction = true,
       .boxes_are_noted = true},
      {.kind = kDeu, .type_ends_street_word = true},
      {.kind = kEsp, .street_type_comes_first = true},
      {.kind = kFra, .street_type_comes_first = true},
      {.kind = kFrp, .street_type_comes_first = true},
      {.kind = kFrx,
       .places_decide = true,
       .street_type_comes_first = true,
       .own_rules_break_ties = true,
       .hamlets_must_be_exact = true,
       .has_names_for_finding = true,
       .has_many_streets = true},
      {.kind = kGbr,
       .ranges_hold_firms = true,
       .boxes_can_be_partial = true,
       .flats_need_typing = true,
       .looks_below_each_step = true,
       .own_rules_break_ties = true,
       .has_many_streets = true,
       .postcode_is_a_street = true,
       .all_places_must_be_met = true,
       .boxes_are_noted = true},
      {.kind = kIrl, .skip_chars_are_blanks = true, .coverage_outweighs_mismatches = true},
      {.kind = kLpg,
       .flats_need_typing = true,
       .own_rules_break_ties = true,
       .has_many_streets = true,
       .postcode_is_a_street = true,
       .all_places_must_be_met = true},
      {.kind = kNld, .additions_stand_apart = true},
      {.kind = kNzl,
       .own_rules_break_ties = true,
       .letters_follow_digits = true,
       .has_many_streets = true},
      {.kind = kSgp, .lists_floors_and_units = true, .is_one_city = true},
      {.kind = kSgf, .lists_floors_and_units = true, .is_one_city = true},
      {.kind = kUsa,
       .certified_elsewhere = true,
       .hash_counts_units = true,
       .fl_is_floor = true,
       .cities_cross_counties = true,
       .batch_needs_certified_engine = true,
       .looks_below_each_step = true,
       .own_rules_break_ties = true,
       .has_names_for_finding = true,
       .street_type_is_tried_once = true,
       .hash_is_any_unit = true,
       .longer_alias_wins = true,
       .leaves_are_final = true,
       .has_many_streets = true,
       .street_begins_with_direction = true},
  };
  std::array<CountryTraits, static_cast<size_t>(kUsa) + 1> by_kind = {};
  for (const CountryTraits& row : kRows) by_kind[static_cast<size_t>(row.kind)] = row;
  return by_kind;
}();

constexpr const CountryTraits& TraitsOf(DataSetKind kind) {
  return kCountries[static_cast<size_t>(kind)];
}

}  // namespace matching
