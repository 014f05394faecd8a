// How the names of streets are written in full, and of which parts they are made. The types and
// their short forms are those of the country's settings.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kernel/text/text.h"
#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/list/list_country.h"

namespace lldbuild {

// "N" for "North" and "N."; empty for what is no direction.
std::string_view DirectionOf(std::string_view word);

class StreetNames {
 public:
  StreetNames(const ListCountry& country, const SettingsText& settings);

  // Whether a name can be none but a street's.
  bool HasType(std::string_view street) const;
  // Whether a word is nothing but the type of streets that are named by one word: "Straße"
  bool IsType(std::string_view word) const;
  // "High Street" for "High St.", and for Canada "Main St" for "Main Street"
  std::string InFull(const std::string& street) const;
  // The parts of a name in full: "High" and "Street"
  std::vector<std::string> Parts(const std::string& street) const;

 private:
  struct Type {
    std::string full, abbreviated;  // in small letters
  };
  struct Ending {
    std::string full, abbreviated;  // "straße" and "str"
  };

  // Null for a name of one word, or without a type at its end.
  const Type* TypeBehind(std::string_view street) const;
  const Type* TypeOf(std::string_view word) const;
  std::vector<std::string> CanadianParts(std::string_view street) const;
  std::string WithWholeEnding(const std::string& street) const;

  const ListCountry& country_;
  std::unordered_map<std::string, Type, kernel::HashNoCase, kernel::SameNoCase> types_;
  std::vector<Ending> endings_;  // of names in one word
};

}  // namespace lldbuild
