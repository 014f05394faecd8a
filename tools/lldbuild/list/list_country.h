// What differs between countries in lists of addresses, and which elements of their data sets hold
// the parts. A country that is missing here needs a row, and its settings in samples/settings.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/vocabulary.h"
#include "kernel/text/scanning.h"

namespace lldbuild {

struct ListCountry {
  enum class Streets {
    kWhole,     // Hauptstraße
    kTypeLast,  // High^Street and High^Street^North
    kCanadian   // ^Main^St^N and Rue^Principale, with the short forms of English types
  };
  // What has one and the same postcode.
  enum class Postcodes {
    kSides,  // a part of a side of a street
    kStreets,
    kAddresses  // each has its own
  };

  std::string_view data_set;      // "LPG"
  std::string_view name;          // of the country, its element X11
  std::string_view letters = {};  // its element X12, if it has one
  std::string_view dialling_code, order, settings;
  std::string_view towns;      // the file of the settings that has them
  std::string_view postcodes;  // their forms, parted by commas: N is a digit, A a letter
  std::string_view behind_zero = "123456789";  // the second digits of postcodes that begin with 0
  std::string_view postcode_letters = {};      // that may stand before them: " D DE "

  // Elements, as most data have them; empty for what the data have no place for. Postcode, number
  // and firm are C11, P11 and O11 everywhere.
  std::string_view county = "L11", town = "L21", village = {}, house = "P12", unit = "P21",
                   part = {};
  std::string_view street = "S11";
  std::string_view addition = {};  // the A of number 14A, where it stands apart
  std::string_view plot = {};      // "Lot 7"; elsewhere it is the name of the house
  std::string_view round = {};     // of rural deliveries: "RD 2"

  // Where addresses need theirs: the setting that lists them, or the list.
  std::string_view provinces = {};
  // No town is called like a region of the settings but these, nor like the regions that only lists
  // have.
  std::string_view towns_like_regions = {}, regions = {};
  std::string_view flat = {};    // what a unit is called that has only a number
  std::string_view small_words;  // of names in capitals: " of the "
  Streets streets = Streets::kTypeLast;
  bool number_follows_street = false;  // Hauptstraße 5
  Postcodes postcodes_of = Postcodes::kSides;
  std::string_view flats_follow = {};     // where people write 10/23 for flat 23 of number 10
  std::string_view floor_of_number = {};  // what floors are called that end one: "5, 3 hoog" is 5-3
  bool has_plain_streets = false;         // Main Street is one part
  bool may_lack_county = false;           // addresses do without it
  bool streets_join_places = false;       // "Yandina - Coolum Road"
  std::string_view city = {};             // whose districts have numbers, as in "Dublin 4"
  uint16_t language = 44;                 // a dialling code: in 49 "ö" may be written "oe"

  bool IsSmallWord(std::string_view word) const;
  // Whether a text behind names is none, as it is written otherwise: "key under the mat", "Back
  // door" and "BACK DOOR" behind "High Street Wexcombe".
  bool IsRemark(std::string_view text, std::string_view before) const;
  // Whether its postcodes do, so that they are no other country's.
  bool HasLetters() const { return postcodes.find('A') != std::string_view::npos; }
  // Whether a postcode tells that an address lies here.
  bool IsSurelyOwn(std::string_view postcode) const {
    return HasLetters() && !PostcodeOf(postcode).empty();
  }
  // "AB1 2CD" for "ab12cd."; empty for what is none of its postcodes.
  std::string PostcodeOf(std::string_view text) const;
  // "1567" of "1567 KC", and the "0106" of "01067" and "AB1" too
  bool BeginsPostcode(std::string_view text) const;
  // Whether other countries may have it for a whole one: "1567", "0106"
  bool IsHalfPostcode(std::string_view text) const {
    return !kernel::HasLetter(text) && BeginsPostcode(text) && PostcodeInColumn(text).empty();
  }
  // The country that has such postcodes: "Canada" for "M4T 1W1", "CH" for "CH-8001", and "another
  // country" for digits.
  // Empty if this one has them too, or none.
  std::string_view OtherWithPostcode(std::string_view text) const;
  // Also for what a spreadsheet took for a number, "01067" for "1067", and for slips.
  std::string PostcodeInColumn(std::string_view text) const;
  std::string WithNoughts(std::string_view text) const;
  // Whether a telephone number is another country's: "+49 351 1234567"
  bool HasOtherDiallingCode(std::string_view phone) const;
  // Whether the postcode alone tells which house it is.
  bool IsOfAddress(std::string_view postcode) const;
  // "Dublin 4" for "Dublin4", "D4" and "D04"; empty for what is no such district.
  std::string DistrictOf(std::string_view text) const;
  // "Hampshire" for "Hants"; empty for what is no county that addresses may do without.
  std::string CountyOf(const settings::Vocabulary& words, std::string_view text) const;
};

// The provinces of a country with all their names: "ON", "Ontario".
class Provinces {
 public:
  explicit Provinces(std::string_view rows);  // as the settings have them

  bool IsEmpty() const { return provinces_.empty(); }
  // Null for a text that names none.
  const std::vector<std::string>* Find(std::string_view text) const;
  // The same for a text that can only be a province: "Ont." too.
  const std::vector<std::string>* FindAlsoShort(std::string_view text) const;
  // Takes the province that ends the text off it, and returns its code: "ON" of "Sampleville ON".
  // The text may be a town with the name of its province.
  std::string TakeFrom(std::string& text, bool may_be_all) const;

 private:
  std::vector<std::vector<std::string>> provinces_;
};

// Null for a data set that no list can be made into.
const ListCountry* ListCountryOf(std::string_view data_set);
// "LPG (United Kingdom), ..."
std::string ListCountries();

}  // namespace lldbuild
