// The changes that the ways to read a line name. WaysToRead() has an example of each.
#pragma once

#include "engine/typing/single_line/readings.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {

inline constexpr dictionary::FilterElement kAnyPlace = {datafiles::kPlace},
                                           kAnyPostcode = {datafiles::kPostcode};

inline bool HasLetter(const Item& term) { return kernel::HasLetter(term.text); }
inline bool HasDigit(const Item& term) { return kernel::HasDigit(term.text); }

using ReadingOf = Reading(const Source& source);  // without terms where it does not apply

// A word may only be begun: begun_readings.cpp
ReadingOf WithNameBegun, WithNameBegunToo, WithLoneNameBegun, WithDirectionBegun,
    WithLaterNamesBegun, WithPlaceBegun, WithPostcodeBegun, WithLastLetterApart, WithTownBegun,
    WithTownMisspelt;

// The data may write it otherwise: rewritten_readings.cpp
ReadingOf WithPostOfficeBox, WithBoxInOne, WithFloorAsAddition, WithUnitFirst, WithOtherNumber,
    WithOtherEnding, WithPlainNumbers, WithDirectionMoved, WithZeroOfPostcode, WithHyphensParted,
    WithNameJoined;

// A part is left out, or looked for only below the others: partial_readings.cpp
ReadingOf WithoutCountry, WithoutCounty, WithoutDoubtedTerm, WithoutDoubtedTown, WithUnitBelow,
    WithCedexBelow, WithNamesBesideBelow, WithNamesBelow, WithNamesLeft, WithForenameBelow,
    OnlyAsTyped;

}  // namespace single_line
