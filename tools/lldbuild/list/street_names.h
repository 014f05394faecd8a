// How the names of streets are written in full, and of which parts they are made.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/vocabulary.h"
#include "tools/lldbuild/list/list_country.h"

namespace lldbuild {

class StreetNames {
 public:
  // The vocabulary is the caller's and must live as long.
  StreetNames(const ListCountry& country, const settings::Vocabulary& words);

  // Whether a name can be none but a street's.
  bool HasType(std::string_view street) const;
  // Whether it can be no village or building either: "Mill Road", but neither "Mill Grove" nor
  // "Walpole Highway"
  bool IsRoad(std::string_view name) const;
  // Whether a street is nothing but a type, which a number names: "Straße 12"
  bool IsMereType(std::string_view street) const;
  // Whether it has several streets or buildings: "Mill Way, Industrial Estate" lies in Mill Way,
  // and "Mill Gardens Industrial Estate" is one name.
  bool IsEstate(std::string_view name) const {
    return InFull(std::string(name)).ends_with(" Estate");
  }
  // The same for what follows the number: "67 Avenue NW". In North America more may follow, as in
  // "48 Street Close".
  bool BeginsWithType(std::string_view behind_number) const;
  // Whether the type ends the word, as in "Hauptstr."
  bool IsOneWord(std::string_view word) const {
    return country_.streets == ListCountry::Streets::kWhole && HasType(word);
  }
  // Where the name of a street ends within a line that goes on: behind the "St" of "22 High St
  // Wexcombe". Its size when it does not go on, or cannot be told.
  size_t EndWithin(std::string_view line) const;
  // Whether a number may end the name of a North American street: that of "Grey Road 25", but not
  // of "Mill St 2".
  bool MayHaveNumber(std::string_view street) const;
  // Whether a number may be a street's own: "Plein 1944", "Straße 12", "Q 7" and "Range Road 210".
  bool MayBeCalled(std::string_view street, std::string_view number) const;
  // Whether the name goes on behind the text, with a number too: "Rue 8", "rue du 24 Juin" and
  // "Platz des 8 Mai"
  bool GoesOn(std::string_view begun) const;
  // Whether a day of the month begins the name: "4 Meiplein"
  bool IsOfMonth(std::string_view name) const;
  // "N" for "North" and "N."; empty for what is no direction.
  std::string DirectionOf(std::string_view word) const;
  // "High Street" for "High St.", and for Canada "Main St" for "Main Street"
  std::string InFull(const std::string& street) const;
  // "Berg straße" for "Bergstraße"
  std::string WithTypeApart(const std::string& street) const;
  // The parts of a name in full: "High" and "Street"
  std::vector<std::string> Parts(const std::string& street) const;

 private:
  struct Ending {
    std::string full, abbreviated;  // "straße" and "str"
  };
  static bool EndsShort(std::string_view small, const Ending& ending);

  // The form that the data have of a type behind another word; empty for a name without one.
  std::string TypeBehind(std::string_view street) const;
  bool IsFrench(std::string_view street) const;
  bool IsFrenchOrdinal(std::string_view word) const;
  std::vector<std::string> CanadianParts(std::string_view street) const;
  // "State Highway 3" for "SH 3"; empty for any other street.
  std::string NumberedRoad(std::string_view street) const;
  std::string WithWholeEnding(const std::string& street) const;

  const ListCountry& country_;
  const settings::Vocabulary& words_;
  std::vector<Ending> endings_;  // of names in one word
};

}  // namespace lldbuild
