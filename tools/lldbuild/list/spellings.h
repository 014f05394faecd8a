// How a list writes its names: in capitals, with short forms, or as most rows have them.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>

#include "tools/lldbuild/list/list_country.h"

namespace lldbuild {

// "High Street" for "HIGH STREET". Small words within a name stay small: "Ashby-on-Wold".
std::string WithCapitals(std::string_view text, const ListCountry& country);
// Whether it can only be short for something: "Pb", "MR", but not the Welsh "Cwm"
bool HasNoVowel(std::string_view name);
// Whether a name has both capitals and small letters, and so is written as its owner has it.
bool HasOwnCapitals(std::string_view name);

// How the rows write the names of one kind.
class Spellings {
 public:
  explicit Spellings(uint16_t language = 0) : language_(language) {}

  // South End Road of one place is not the Southend Road of another.
  void Note(const std::string& name, std::string_view place) {
    ++counts_[KeyOf(name, place)][name];
  }
  bool Has(const std::string& name, std::string_view place) const {
    return counts_.contains(KeyOf(name, place));
  }
  // As most rows have it.
  const std::string& Best(const std::string& name, std::string_view place) const;

 private:
  std::string KeyOf(std::string_view name, std::string_view place) const {
    return LettersIn(place) + "|" + LettersIn(name);
  }
  std::string LettersIn(std::string_view name) const;

  uint16_t language_;
  std::unordered_map<std::string, std::map<std::string, int>> counts_;
};

}  // namespace lldbuild
