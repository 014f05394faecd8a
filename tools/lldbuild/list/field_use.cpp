#include "tools/lldbuild/list/field_use.h"

#include <algorithm>

#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/place_field.h"
#include "tools/lldbuild/list/place_kind.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {
namespace {

using enum ColumnUse;

// "Mill Road", but "Chester le Street" is a town, and so is what other rows have for one.
bool IsRoadAlone(std::string_view cell, const RowSoFar& row) {
  const CountryWords& words = row.words;
  const ListCountry& country = words.Country();
  const bool has_link = std::ranges::any_of(kernel::Split(cell, ' '), [&](auto word) {
    return country.IsSmallWord(word) && !words.Has(settings::WordKind::kArticle, word);
  });
  return words.Streets().IsRoad(cell) && !has_link && !row.names.IsEmpty() &&
         (row.names.RowsOfTown(cell, "") < 2 || row.names.RowsOfStreet(cell) > 0);
}

// What a field for towns or villages holds. What names no place is lost, and has no use left.
ColumnUse UseOfPlace(std::string_view cell, ColumnUse use, bool is_call, const RowSoFar& row) {
  const CountryWords& words = row.words;
  const ListCountry& country = words.Country();
  if (is_call && row.names.RowsOfTown(cell, "") < 2) {
    row.address.LoseNote(cell);
    return kArea;
  }
  const PlaceKind kind = KindOfPlace(cell, words);
  const bool is_here = !row.postcode.empty() && country.HasLetters() && !words.NamesCountry(cell);
  // The town may be called so, or another field have it.
  if (kind == PlaceKind::kOther || (kind == PlaceKind::kRegion && use == kVillage)) {
    row.address.Lose(cell, "it names no place");
    return kArea;
  }
  if (kind == PlaceKind::kCountry && !is_here) return kCountry;
  return kind == PlaceKind::kPart ? kFlat : use;
}

ColumnUse UseOfAny(std::string_view cell, ColumnUse use, const RowSoFar& row) {
  const CountryWords& words = row.words;
  const ListCountry& country = words.Country();
  // "Mill Hospital | Hauptstr. 5" in the columns for a street and its number
  if (use == kPremise && country.number_follows_street && words.IsHouseInStreet(cell)) return kLine;
  // "Mill Motors Ltd | 14 High Street" and "Villa 31 Mill Court | 14 High Street" in the columns
  // for a street and its village
  const bool is_no_road =
      use == kRoad && !words.Streets().HasType(cell) &&
      (words.NamesFirm(cell) || words.Has(settings::WordKind::kUnit, FirstWord(cell)));
  if (is_no_road) return kLine;
  // "Flat 2" for a customer whose name nobody knows, but pupils have a "Rm 2"
  const std::string_view first = FirstWord(cell);
  const bool begins_with_flat =
      (use == kUnused || use == kFirm) && kernel::IsDigit(kernel::CharAt(cell, first.size() + 1)) &&
      words.Has(settings::WordKind::kUnit, first) && words.UnitType(first) == country.flat;
  if (begins_with_flat && words.IsPart(cell)) return kFlat;
  if (begins_with_flat && row.parts.empty()) return kPremise;  // "Flat 2 Mill Lodge"
  const bool is_code = !country.PostcodeOf(cell).empty();
  const bool may_be_number = !kernel::HasLetter(cell) && use != kRegion && use != kCounty &&
                             (!row.postcode.empty() || row.names.RowsOfCode(cell) < 2);
  if (use == kUnused || use == kNameless || use == kFirm || (is_code && may_be_number)) return use;
  const bool names_house =  // "'The Nook'" among the places, but "'s-Dorp"
      HoldsPlace(use) && cell[0] != '(' && WithoutQuotes(cell).size() < cell.size();
  if (names_house) return kPremise;
  if (is_code && use != kTown) return kCode;  // the town may be in the other's place
  const bool has_street =                     // "14 Mill Road, Nether End"
      (use == kVillage || use == kRound) &&
      std::ranges::any_of(kernel::Split(cell, ','), [&](auto part) {
        part = kernel::Trim(part);
        return (words.IsHouseInStreet(part) || IsRoadAlone(part, row));
      });
  if (has_street) return kLine;
  const bool is_region =
      use == kCode && row.address.county.empty() && !words.RegionOf(cell).empty();
  if (is_region) return kRegion;
  const bool has_code =  // "VIC 3999"
      use == kCounty && row.postcode.empty() &&
      !ReadPlaceField(std::string(cell), words).postcode.empty();
  if (has_code) return kCode;
  if (use != kCode && use != kTown) return use;
  const size_t letter = kernel::SkipWhile(cell, 0, [](char c) { return !kernel::IsAnyLetter(c); });
  if (use == kCode && words.NamesOtherCountry(cell.substr(letter), /*may_be_town=*/false))
    return kCountry;       // "France" and "99999 France"
  const bool has_number =  // "9 Spa Glen", but an American town may be called "100 Mile House"
      kernel::IsDigit(cell[0]) && kernel::HasLetter(cell) && country.postcodes.starts_with('A') &&
      country.PostcodeInColumn(cell).empty() && !words.Habits().has_directions;
  const bool is_house = has_number || words.IsHouseInStreet(cell) ||
                        (!country.village.empty() && IsRoadAlone(cell, row));
  // "108 Mile Ranch" is the town of several rows with a house.
  const bool is_town = use == kTown && row.names.RowsOfTown(cell, "") != 1 &&
                       std::ranges::any_of(row.parts, [&](const ListPart& part) {
                         return words.IsHouseInStreet(part.text);
                       });
  return is_house && !is_town ? kLine : use;
}

}  // namespace

std::string_view WithoutQuotes(std::string_view name) {
  if (name.size() <= 2) return name;
  const bool is_quoted = name.front() == name.back() && kernel::IsAmong(name.front(), "'\"");
  const bool is_in_brackets = name.front() == '(' && name.find(')') == name.size() - 1;
  return is_quoted || is_in_brackets ? name.substr(1, name.size() - 2) : name;
}

ColumnUse UseOfField(std::string_view cell, ColumnUse use, bool is_call, const RowSoFar& row) {
  if (use == kTown && row.words.IsTownOf(row.postcode, cell)) return use;
  use = UseOfAny(cell, use, row);
  return use == kTown || use == kVillage ? UseOfPlace(cell, use, is_call, row) : use;
}

}  // namespace lldbuild
