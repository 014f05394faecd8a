// The towns of a country, which tell how one is spelt that only one row of a list has. They stand
// in a file of the settings by the beginnings of their postcodes, or by county where those tell
// nothing:
//
//   [Towns]
//   N1=Guelph,Cambridge
//   +Waterloo
//   N1H=Guelph
//
// Where a postcode has but one town, more may be misspelt.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

class KnownTowns {
 public:
  KnownTowns(const SettingsText& settings, uint16_t language);

  // The town of that region that is called so, in its own spelling: "Moose Jaw" for "MOOSEJAW".
  // Null if none is. The postcode may be but the beginning of one, "E", and without it and a county
  // the town may lie anywhere.
  const std::string* Find(const std::string& name, std::string_view postcode = {},
                          std::string_view county = {}) const;
  // The one that a misspelt or shortened name is meant for: "Guelph" for "Guelf", and "Port
  // Lincoln" for "Pt Lincoln". Null if it may be several, or none.
  const std::string* Meant(const std::string& name, bool may_be_slip, std::string_view postcode,
                           std::string_view county) const;

 private:
  using Region = std::pair<const std::string, std::vector<std::string>>;

  std::vector<const Region*> RegionsOf(std::string_view postcode, std::string_view county) const;

  Spellings spellings_;
  // The towns by the beginnings of their postcodes, or by county.
  std::map<std::string, std::vector<std::string>> regions_;
};

}  // namespace lldbuild
