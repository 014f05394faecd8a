// The words by which the classifier finds its way in an address, country by country.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/settings/records/habits.h"
#include "engine/typing/sagora/classifier_api.h"

namespace classifier {

enum class Country { kAustralia, kNewZealand, kFrance, kUsa };

// The form in which words are looked up: capitals without accents or full stops.
std::string KeyOf(std::string_view text);

// Words and phrases by their keys, each with its usual spelling.
class Table {
 public:
  static constexpr size_t kMostWords = 4;  // of a phrase

  Table() = default;
  // Entries stand between commas; "P O Box=PO Box" gives one another spelling.
  Table(const char* entries);  // NOLINT: tables are written as texts

  void Add(std::string_view entry);
  const std::string* Find(const std::string& key) const;
  bool Has(const std::string& key) const { return Find(key) != nullptr; }

 private:
  std::unordered_map<std::string, std::string> spellings_;
};

struct Tables {
  std::shared_ptr<const settings::Habits> habits = {};  // of the data set
  Country country = Country::kUsa;
  Table names = {};  // of the country itself
  Table street_types = {};
  Table lone_streets = {};  // types that are whole names too: "10 Esplanade"
  Table directions = {};
  Table quarters = {};  // begin the name of a quarter behind the street
  Table links = {};     // never end a street's name
  Table units = {};
  Table boxes = {};
  Table rural = {};
  Table states = {};
  Table suffixes = {};  // of a house number
  Table leading = {};   // begins a text that is no part of the postal address
};

// Null for an unknown data set.
std::shared_ptr<const Tables> TablesOf(std::string_view data_set);

// Replaces what the library knows of a data set by what its settings say.
void SetHabits(std::string_view data_set, std::shared_ptr<const settings::Habits> habits);
// Replaces what was added before to that list of the USA.
void SetAddedWords(Type list, std::vector<std::string> words);

}  // namespace classifier
