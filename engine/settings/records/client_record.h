// What the client of the matching engine needs of a data set: the section VelmoraClient.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/settings/lists.h"

namespace settings {

// Keeps parts of a typed premise that the data does not have.
struct PremiseRetention {
  std::string pattern, output, split, capitals;
  DDFElementCode element;
  bool addLeft = false;
};

struct POBoxName {
  std::string name;
  bool prefix = false;  // the text only begins with the name
  uint16_t match = 0;   // tag mask
};

// Words for levels and flats in front of a number.
struct SecondaryInfo {
  char kind = 0;                   // F flat or L level
  char position = 0;               // N, O or S
  std::vector<std::string> words;  // the name first
};

struct USCounty {
  std::string state;
  uint16_t number = 0;
  std::string name;
};

// How words of United States addresses are capitalised; patterns may end with "*".
struct USCapitals {
  std::vector<std::string> lowerInMiddle, upperAfter, lowerAfter, firstAfter, lowerAfterDigits;
};
struct USDependantCapital {
  DDFElementCode element;
  std::string pattern;
};

struct ClientRecord {
  // Match flags that do not count as a close match: three general words, then for premise, street
  // and place searches.
  std::array<uint32_t, 6> masks = {};
  bool certificationAvailable = false;
  std::array<uint16_t, 4> namesTolerance = {0, 0, 0, 15};  // R, standard, then E last
  std::array<uint32_t, 3> suppressionTolerance = {};       // strict, standard, relaxed
  std::string separators = "-";
  uint16_t matchingValue = 0;
  std::vector<PremiseRetention> retention;
  std::vector<std::string> premisePatterns;
  std::vector<POBoxName> poBoxNames;
  std::vector<SecondaryInfo> secondaryInfo;
  std::vector<std::string> suppressionSets;
  bool typedownFullString = false;
  std::vector<std::string> nzMajorPlaces;
  std::vector<USCounty> usCounties;
  USCapitals usCapitals;
  std::vector<USDependantCapital> dependantCaps;
};

}  // namespace settings
