// Where a row's house lies: its town, village, postcode, county and country, wherever they stand.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/lldbuild/list/building_reader.h"
#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

class ListNames;
struct ListedAddress;

class PlaceReader {
 public:
  // All of them are the caller's, who reads the row.
  PlaceReader(const CountryWords& words, const ListNames& list, std::vector<ListPart>& parts,
              ListedAddress& address)
      : country_(words.Country()), words_(words), list_(list), parts_(parts), address_(address) {}

  void Read(bool has_town_column);
  // "Bristol VOID" and "Southville Bristol", where other rows have a Bristol.
  void TakeDistrictOffTown();
  void TakeOthersOffTown(bool has_town_column);
  void TakeNumberOffTown();

 private:
  void TakeTownOffLines(bool has_town_column);
  bool MayEndWithTown() const;
  std::string& Last();
  void LoseNotesBehindPlace();
  void TakeOthersOffPostcode();
  void FindPostcode();
  void TakePlaceOffParts();
  void LoseNotesBehindTown();
  bool KnowsTown(std::string_view name) const;
  bool EndsWithStreet(std::string_view line) const;
  void TakeTownOfVillage();
  void TakeRepeatedPlace();
  void PartOneLine();
  void TakeStreetOffTown();
  bool IsVillage(std::string_view name) const;
  bool MayBeOtherCode(std::string_view number) const;
  bool MayBeTown(std::string_view name) const;

  // row_regions.cpp
  void ReadCountryOfPostcode();
  bool EndsWithOtherState(std::string_view text) const;
  bool IsCountry(std::string_view text, bool may_be_town = true);
  bool HasOtherLetters(std::string_view town) const;
  void TakeCountryOffTown();
  void TakeRegionForTown();
  size_t StartOfCounty(std::string_view town) const;
  void TakeCountyOffTown();
  bool TakeCountyOffLines();
  void ReadProvince(bool has_town_column);

  const ListCountry& country_;
  const CountryWords& words_;
  const ListNames& list_;
  std::vector<ListPart>& parts_;
  ListedAddress& address_;
  std::string nothing_;
};

}  // namespace lldbuild
