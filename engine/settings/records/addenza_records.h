// Extra data of a data set as its settings describe it: sets of data items, rules of suppression
// sets, and how telephone numbers are looked up.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/settings/rule_script.h"

namespace settings {

struct AddenzaField {
  std::string name, group, code, format;
  uint32_t attributes = 0;
  uint32_t maxLength = 0;
  uint16_t level = 0, tag = 0;  // from 1; only in sets that the settings define
};

// A set that has a file: one field for each value in it.
struct AddenzaSet {
  std::string setCode, setName, adsSet;
  std::vector<AddenzaField> fields;
};

// A set without a file, computed from elements of the address.
struct DefinedAddenzaSet : AddenzaSet {};

struct SuppressionRules {
  std::vector<SLGRuleScript> rules;
  std::vector<std::string> subsets;
};

struct AddenzaDataSet {
  std::string description;
  std::vector<std::string> engineDPSets;
};

struct TelephonePattern {
  std::string prefix;
  uint16_t digits = 0;  // expected; 0 any number
  uint16_t split = 0;
  std::string rewrite;
  uint16_t rewriteSplit = 0;
  std::string description;
};

struct KeyFinderRecord {
  std::vector<TelephonePattern> patterns;
  std::optional<std::vector<std::string>> dialCodes;  // none: the key finder's own
};

}  // namespace settings
