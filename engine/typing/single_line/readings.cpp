#include "engine/typing/single_line/readings.h"

#include "engine/typing/single_line/reading_changes.h"

namespace single_line {
namespace {

constexpr Way kWays[] = {
    // box 5, anytown ny
    {"post office's box", Step::kAsTyped, Cut::kAnew, WithPostOfficeBox, Found::kWhole, true},
    // postfach 12 34, musterstadt
    {"box in groups", Step::kAsTyped, Cut::kAnew, WithBoxInOne, Found::kWhole, true},
    // dijkweg 12 3 hoog, proefdam
    {"floor as addition", Step::kAsTyped, Cut::kAnew, WithFloorAsAddition, Found::kWhole, true},
    // 12 high street, anytown
    {"as typed", Step::kAsTyped, Cut::kCommas, nullptr, Found::kWhole},
    // 108 main s
    {"direction begun", Step::kAsTyped, Cut::kCommas, WithDirectionBegun, Found::kNever},
    // 12 high stre
    {"name begun", Step::kAsTyped, Cut::kCommas, WithLoneNameBegun, Found::kWhole},
    // 3 avenue de la gare 96100 v
    {"last letter apart", Step::kAsTyped, Cut::kAnew, WithLastLetterApart, Found::kAll, true},
    // 12 high street anytown
    {"by names", Step::kAsTyped, Cut::kNames, nullptr, Found::kWhole},
    // 12 high street, anytown, uk
    {"country left out", Step::kAsTyped, Cut::kNames, WithoutCountry, Found::kWhole, true},
    // 12 high street, samplebury, norfolk, ab2 4ja
    {"county left out", Step::kAsTyped, Cut::kNames, WithoutCounty, Found::kWhole, true},
    // 500 fifth ave; a 5th St that is found first lacks the "ave"
    {"other number in a name", Step::kAsTyped, Cut::kAnew, WithOtherNumber, Found::kWhole},
    // 20 w 42 st
    {"other ending of a number", Step::kAsTyped, Cut::kAnew, WithOtherEnding, Found::kNames, true},
    // 200 main st apt 4b anytown, where no flat is called so
    {"unit below the rest", Step::kAsTyped, Cut::kNames, WithUnitBelow, Found::kAll},
    // 25/2 high street anytown; number 27 has no flat 7, and then "7/27" is no number 7
    {"unit first", Step::kAsTyped, Cut::kNames, WithUnitFirst, Found::kAll, true},
    // hauptstr. 5, musterstadt-beispielhausen
    {"hyphen between places", Step::kAsTyped, Cut::kAnew, WithHyphensParted, Found::kWhole, true},
    // hauptstr. 5, 5999 musterstadt
    {"zero of the postcode", Step::kAsTyped, Cut::kNames, WithZeroOfPostcode, Found::kWhole, true},
    // 5 south lake shore dr
    {"direction moved", Step::kAsTyped, Cut::kNames, WithDirectionMoved, Found::kWhole, true},
    // bp 77, villexemple cedex
    {"cedex below", Step::kAsTyped, Cut::kNames, WithCedexBelow, Found::kAll},
    // 12 high street anyt
    {"place begun", Step::kAsTyped, Cut::kNames, WithPlaceBegun, Found::kWhole},
    // 12 high street anytown ab1
    {"postcode begun", Step::kAsTyped, Cut::kNames, WithPostcodeBegun, Found::kWhole},
    // flat 2, 25 high st
    {"name of several begun", Step::kAsTyped, Cut::kCommas, WithNameBegun, Found::kAll},
    // urb las muestras 4 cal
    {"by names, name begun", Step::kAsTyped, Cut::kNames, WithNameBegun, Found::kAll},
    // 104 main st, sam on
    {"streets and places begun", Step::kAsTyped, Cut::kPlaces, WithLaterNamesBegun,
     Found::kSomething},
    // 1 rue paul, jean et luc exemple, villexemple
    {"comma within a name", Step::kAsTyped, Cut::kCommas, WithNameJoined, Found::kSomething, true},
    // 12 high street anytown ab9 9zz
    {"postcode or state wrong", Step::kAsTyped, Cut::kNames, WithoutDoubtedTerm, Found::kWhole},
    // mrs king 5 mount street, testwick
    {"names beside below", Step::kAsTyped, Cut::kNames, WithNamesBesideBelow, Found::kName, false,
     Found::kAddress},

    // 25 hihg stret any
    {"misspelt, town begun", Step::kMisspelt, Cut::kTown, WithTownBegun, Found::kAll},
    // flat one, 25 hihg street
    {"misspelt, number in words", Step::kMisspelt, Cut::kAnew, WithPlainNumbers, Found::kNames},
    // 12 hihg street, ab1 2cd
    {"misspelt", Step::kMisspelt, Cut::kCommas, nullptr, Found::kNames},
    // 12 bolton raod anytown
    {"misspelt before its places", Step::kMisspelt, Cut::kPlaces, nullptr, Found::kNames},
    // 12 hgih stret anytown ab1 2cd
    {"misspelt by names", Step::kMisspelt, Cut::kNames, nullptr, Found::kNames},
    // 25 hihg stret anytwon
    {"town misspelt too", Step::kMisspelt, Cut::kLastWord, WithTownMisspelt, Found::kNames},

    // 45 ocean street banyan 4992
    {"town wrong", Step::kAsTyped, Cut::kNames, WithoutDoubtedTown, Found::kAll, true},
    // 5 rue louis pasteur, villexemple
    {"forename too many", Step::kAsTyped, Cut::kNames, WithForenameBelow, Found::kName},
    // 99 high street xx 2, anytown
    {"by names, in part", Step::kMissing, Cut::kNames, nullptr, Found::kAddress},
    // maple tower, 400 king st w u 3, sample bay
    {"in part", Step::kMissing, Cut::kCommas, nullptr, Found::kAddress},
    // 12 xyz street, anytown
    {"names below the rest", Step::kAsTyped, Cut::kNames, WithNamesBelow, Found::kSomething},
    // 3 mill lane, samplebury
    {"anything", Step::kAnything, Cut::kNames, OnlyAsTyped, Found::kName},
    // 8 market pllace, eh
    {"misspelt and begun", Step::kMisspelt, Cut::kNames, WithNameBegunToo, Found::kSomething},
    // 3e otterstraat 5, dassendam
    {"names left", Step::kAsTyped, Cut::kNames, WithNamesLeft, Found::kSomething},
};

}  // namespace

std::span<const Way> WaysToRead() { return kWays; }

}  // namespace single_line
