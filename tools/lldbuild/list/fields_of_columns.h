// What the fields of the columns are like, whatever the columns are called.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_rows.h"

namespace lldbuild {

// Whether a row has a number or a postcode, as addresses do and few names of columns: "911 #".
bool HasFields(const ListRow& row, const CountryWords& words);
// Whether most rows have something there.
bool IsMostlyFilled(std::span<const ListRow> rows, size_t column);
// "Where" of "Where 2", and nothing of "(2)"
std::string LettersIn(std::string_view name);

// A column holds something if most of its filled fields do.
class ColumnFields {
 public:
  using Sign = std::function<bool(std::string_view)>;

  ColumnFields(std::span<const ListRow> rows, const CountryWords& words)
      : rows_(rows), words_(words) {}

  bool MostHold(size_t column, const Sign& sign) const;
  std::ptrdiff_t Count(size_t column, const Sign& sign) const;
  std::ptrdiff_t CountFilled(size_t column) const {
    return Count(column, [](std::string_view text) { return !text.empty(); });
  }

  bool HoldsCodes(size_t column) const;
  // "14 High Street", with or without its town
  bool HoldsHouses(size_t column) const;
  // Not all streets have a type: beside "14 High Street" a "28 Welch Gate" is a house, too.
  bool MayHoldHouses(size_t column) const;
  bool HoldsNumberedHouses(size_t column) const;
  // "High Street"
  bool HoldsRoads(size_t column) const;
  // Whether any field is a street or has one.
  bool HasStreets(size_t column) const;
  // Whether a column has the streets that a line lacks, perhaps among notes: "Rose Cottage | Mill
  // Road". Beside "14 High Street" it may be somebody's round.
  bool HasStreetsFor(size_t line, size_t column) const;
  // Texts that may be names, unlike "1st", "12.5" and "Y"
  bool HoldsNames(size_t column) const;
  // "14 High Street, Wexcombe AB1 2CD"
  bool HoldsAll(size_t column) const;
  // "14 High Street, Wexcombe", but not "14, rue Haute"
  bool EndsWithPlaces(size_t column) const;
  // Names of places, the same for each street or village in the other column
  bool MayHoldTowns(size_t column, size_t other) const;
  // Those of few places, most of which sound like towns
  bool HoldsClearTowns(size_t column) const;
  // Numbers of houses, which differ more than what else is counted, or names. In British streets
  // most are small, unlike the numbers of pupils.
  bool HoldsNumbers(size_t column) const;
  // Names that recur in several streets, as those of teams and of kinds of houses do: "Drake",
  // "Bungalow". A street with two spellings may seem to be two.
  bool HoldsKinds(size_t column, size_t street) const;
  // Numbers that rise from row to row, as those of houses do only within a street.
  bool CountsRows(size_t column, size_t street) const;

 private:
  std::string TownOf(std::string_view text) const;
  // "Wexcombe" and "Dublin 4", but neither "Side gate" nor "2 + dog"
  bool MayBeTown(std::string_view text, std::string_view street) const;

  const std::span<const ListRow> rows_;
  const CountryWords& words_;
};

}  // namespace lldbuild
