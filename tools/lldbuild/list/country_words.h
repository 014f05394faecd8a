// What the settings of a country say of its addresses: which words name a street, a flat or a PO
// box, and how the provinces are called.
#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/records/habits.h"
#include "engine/tokeniser/country_file.h"
#include "engine/tokeniser/country_table.h"
#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/list/known_towns.h"
#include "tools/lldbuild/list/list_country.h"
#include "tools/lldbuild/list/street_names.h"

namespace lldbuild {

// In capitals: "POBOX" for "P.O. Box"
std::string LettersOf(std::string_view text);

// The names of PO boxes and their like, of which each kind has an element: "Private Bag".
class BoxNames {
 public:
  struct Box {
    std::string element, number;  // "B11" and "12345"
    std::string_view rest = {};   // of the text: "Station A"
  };

  BoxNames(const ListCountry& country, const SettingsText& settings);

  bool Has(std::string_view name) const {
    return std::ranges::count(names_, LettersOf(name), &Name::letters) > 0;
  }

  // The box that the text begins with: "P.O. Box 12 345"
  std::optional<Box> Read(std::string_view text) const;

 private:
  struct Name {
    std::string letters;  // in capitals: "POBOX"
    std::string element;
  };
  std::vector<Name> names_;
  const bool number_follows_street_;
};

class CountryWords {
 public:
  // Throws InputError for settings that no engine could read.
  CountryWords(const ListCountry& country, const SettingsText& settings, const SettingsText& towns);

  const ListCountry& Country() const { return country_; }
  const settings::Habits& Habits() const { return *record_; }
  const StreetNames& Streets() const { return streets_; }
  const BoxNames& Boxes() const { return boxes_; }
  const KnownTowns& Towns() const { return towns_; }
  const Provinces& AllProvinces() const { return provinces_; }
  // Whether that postcode has such a town, whatever its name looks like: "Bow Street", "Cley next
  // the Sea", "Westward Ho!"
  bool IsTownOf(std::string_view postcode, std::string_view name) const {
    return !postcode.empty() && towns_.Find(std::string(name), postcode) != nullptr;
  }

  bool Has(settings::WordKind kind, std::string_view word) const {
    return record_->words.Has(kind, word);
  }
  // "England", "GB"
  bool NamesCountry(std::string_view text) const;
  // "France", but not the FR that may end a name, nor the Denmark that may be an Australian town
  bool NamesOtherCountry(std::string_view text, bool may_be_town = true) const;
  // So too, but neither Turkey nor India, which in a column without use are what somebody orders or
  // is called.
  bool NamesCountryWithSet(std::string_view text, bool may_be_town = true) const;
  // Whether another country has such a state or county: "NSW", "Maine", "Co. Wexford"
  bool NamesOtherRegion(std::string_view text) const;
  // Whether a town that has no postcode of this country lies in another one, which the state behind
  // it tells, or its fame: "Melbourne VIC" and "Sydney"
  bool LiesAbroad(std::string_view town) const;
  std::string CountyOf(std::string_view text) const {
    return country_.CountyOf(record_->words, text);
  }
  // So too, but "VIC" for "Victoria" where addresses need their province.
  std::string RegionOf(std::string_view text) const;
  // Whether it may be short for a county, behind a town: "Som", "IW"
  bool ShortensCounty(std::string_view text) const;
  // "14 High Street" and "14 High Street Wexcombe", but not "6 miles of bad road", and "Hauptstr.
  // 5" where the number follows the street
  bool IsHouseInStreet(std::string_view text) const;
  // "Rose House" for "Rose Hse", but the "St" of "St Mary" may also be a street's.
  std::string WithWholeWords(std::string_view name, bool is_place = false) const;
  // "Herrnmühle" and "Mill View"
  bool EndsLikeHouse(std::string_view name) const;
  // "Rose Cottage", "George Hotel" and "The Laurels", but not "Nether End"
  bool NamesHouse(std::string_view name) const;
  // "Flat" and "Floor"
  bool IsPartWord(std::string_view word) const;
  // Whether it names a part without a number: "Garden flat" and "Shop", but "front room" is where
  // something stands.
  bool IsPartAlone(std::string_view word) const;
  // Whether a text names a part of a house: "Garden Flat", "2nd Floor" and "Hinterhaus".
  bool NamesPart(std::string_view text) const;
  // Whether it is nothing else, unlike "formerly Flat 2": "Basement" and "1F2" too.
  bool IsPart(std::string_view text) const;
  // Whether a text behind the number of a house may be a part of it: "Hinterhaus", "2. OG links",
  // "Haus Sonne", "II", but neither "verzogen" nor "Klingel 3".
  bool MayBeBehindHouse(std::string_view text) const;
  // Where the house begins in "Lower Ground Floor Flat 14 High Street", whose flat has no number; 0
  // for a text that begins with anything else.
  size_t EndOfFloor(std::string_view text) const;
  // Where the house ends in "Rose House Mill Lane", but "Lodge Farm Road" and "Hill Farm Lane" are
  // streets; 0 if there is none. A flat without a number lies in a building: "Mill Court Bath
  // Road".
  size_t EndOfBuilding(std::string_view text, bool is_of_flat = false) const;
  // Where the name of a house ends that a note follows, "Mill House blue door"; the text's size if
  // there is none.
  size_t EndOfHouse(std::string_view text) const;
  // The "hill" of "Castle hill" and the "farm" of "Mill farm"
  bool MayEndName(std::string_view word) const;
  // "Flat" for "Apt" and for a unit that has only a number, but "Suite" for "Ste".
  std::string UnitType(std::string_view word) const;
  // "Mrs Sample" and "John Sample", but neither "Rose Hill" nor "George Hotel"
  bool BeginsLikePerson(std::string_view text) const;
  // "Mr Orr", but neither "Dr Orr Park" nor "Miss Orr's House"
  bool IsPersonWithTitle(std::string_view text) const;
  // "Maidstone Hospital A&E", but neither "Susan Hall", "J Hall" nor "Bakery"
  bool NamesFirm(std::string_view text) const;
  // Whether it has several words and is not written like a person's name: "Red Lion" too
  bool MayNameFirm(std::string_view text) const;
  // "John Jones", but neither "Lydia Park" nor "Ivy House"
  bool NamesPerson(std::string_view text) const;
  // Where a note begins within a text: at the "no" of "Mill Lane no longer there". Its size if
  // there is none. "Opposite 14" may name a house.
  size_t StartOfNote(std::string_view text) const;
  // "Lock-up 9", "Rear of 14" and "Narrowboat", but not "Boat Inn"
  bool NamesThing(std::string_view text) const;
  // "crates" and "doors", but neither "wants", "bis" nor "des"
  bool NamesThings(std::string_view word) const;
  // Whether the number behind the text is that of another house, which only says where this one is:
  // "Rear of 22 High Street".
  bool PointsToNumber(std::string_view text) const;
  // Whether the text begins with "c/o", and so with a person.
  bool BeginsWithCareOf(std::string_view text) const;
  // Where a "c/o" stands within a text; npos when there is none.
  size_t FindCareOf(std::string_view text) const;

 private:
  bool IsOwn(const tokeniser::Country& country) const {
    return country.kind == kind_ || TOKIsAliasOf(country.kind, kind_);
  }

  std::string_view WholeWordOf(std::string_view word, bool is_first, bool is_place) const;

  const ListCountry& country_;
  const DataSetKind kind_;
  const std::shared_ptr<const settings::Habits> record_;
  const std::shared_ptr<const tokeniser::CountryData> countries_;
  const std::set<std::string> care_of_, titles_, forenames_;  // in capitals
  const StreetNames streets_;
  const BoxNames boxes_;
  const KnownTowns towns_;
  const Provinces provinces_;
};

}  // namespace lldbuild
