// What the client does for a single country: its steps and exceptions, in the order in which a
// search comes to them. They stand in the country's own file, or in countries.cpp when a line says
// it all. What several countries share is a column of client/support/country_traits.h, and how
// people write an address is told by the data set. So a further country needs settings, and nothing
// here.
#pragma once

#include "engine/verification/client/search/instance.h"

namespace search_client {

struct CountrySteps {
  DataSetKind kind = DataSetKind::kUnknown;

  // --- The client is created.

  // An element of the data that is no part of an address, such as the code of a commune.
  std::optional<DDFElementCode> code_of_town = {};
  // The caller's keys that no other country has.
  void (*read_keys)(KeySources&, ClientSettings&) = [](KeySources&, ClientSettings&) {};
  // CleaningAction=U: the postcode that was typed gives the address.
  bool cleans_from_postcode = false;

  // --- The input. The tokeniser looks for boxes first, and then for the postcode.

  void (*before_boxes)(SLCInstance&) = [](SLCInstance&) {};
  void (*before_postcode)(SLCInstance&) = [](SLCInstance&) {};
  void (*behind_postcode)(SLCInstance&) = [](SLCInstance&) {};
  KXStatus (*last)(SLCInstance&) = [](SLCInstance&) { return KXStatus{0}; };
  // The data have no boxes: an input that is one is not searched.
  bool lacks_boxes = false;

  // --- A match.

  // The customer's text for a barcode, if it is fit for one. The match says what is wrong with it.
  std::string (*read_barcode)(const TOKTokenBlock&, SLCMatch&) =
      [](const TOKTokenBlock&, SLCMatch&) { return std::string(); };
  // Whether a match that is no whole address has extra data of its own, beside those of its
  // supplements.
  bool (*has_extra_data)(const SLCMatch&) = [](const SLCMatch&) { return false; };
  // The record is about to become the lines of the address.
  void (*edit_record)(const SLCInstance&, SLCMatch&) = [](const SLCInstance&, SLCMatch&) {};
  // A key that was typed beside the address may be the code of its delivery point.
  bool has_typed_codes = false;
  // Unused input goes back to the line on which it was typed, if that one is free.
  bool unused_input_keeps_its_line = false;
  // The match is whole, but for the comparison with the input.
  void (*judge)(const SLCInstance&, SLCMatch&) = [](const SLCInstance&, SLCMatch&) {};
};

const CountrySteps& StepsOf(DataSetKind kind);

extern const CountrySteps kAustralia, kGeocodedAustralia, kCanada, kUnitedStates;
extern const CountrySteps kFrance, kCertifiedFrance, kFrenchTowns, kFrenchPostcodes;
extern const CountrySteps kIreland, kNewZealand, kGeocodedNewZealand;

// What a part of the address before its town may be, by its place among the parts. Firms stand
// first, before or behind the flat.
inline uint32_t ObjectsBeforeTown(size_t position) {
  constexpr size_t kPartsWithOrganisation = 2;
  constexpr uint32_t kObjects =
      ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox);
  return position < kPartsWithOrganisation ? kObjects | ObjectBit(datafiles::kOrganisation)
                                           : kObjects;
}

template <typename Request, typename... Arguments>
KXStatus RunTokeniser(SLCInstance& instance, Arguments... arguments) {
  Request request{instance.tokeniser.get(), arguments...};
  return TOKDispatch(request);
}

}  // namespace search_client
