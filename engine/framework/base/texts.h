// The words that the framework shows in pick lists, prompts and the list of layouts.
#pragma once

#include "kernel/program/translation.h"

namespace framework {

enum class Text {
  kEnterSelection,
  kStandardLayout,
  kEnterBuildingDetails,
  kDefaultLayout,
  kOdd,
  kEven,
  kTooManySearchAgain,
  kTooManyShowAll,
  kExactShown,
  kExactShownShowAll,
  kPoBox,
  kPoBoxTypes,
  kOtherPoBoxTypes,
  kNoStreet,
  kLocality,  // from here to kPlusFour: pieces of prompts
  kStreet,
  kBuildingNumber,
  kBuildingNumberOrName,
  kApartment,
  kApartmentOrSuite,
  kFlat,
  kSubBuilding,
  kOrganisation,
  kDepartment,
  kBox,
  kPerson,
  kOrPerson,
  kZipCode,
  kPlusFour,
  kEnterBox,
  kEnterBuildingNumber,
  kEnterApartment,
  kEnterFlat,
  kEnterPoBox,
  kPromptStart,
  kPromptEnd,  // the verb, where it ends the sentence
  kComma,
  kOr,
  kNotApplicable,
};

// In the current language.
const char* TextOf(Text text);

// The prompt of the engines that take all of an address at once.
inline constexpr kernel::Translation kEnterSearch = {
    "Enter search", "Suche eingeben", "Entrez la recherche", nullptr, "Breng zoekgegevens in"};

}  // namespace framework
