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
#include <string>
#include <string_view>
#include <vector>

#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

class KnownTowns {
 public:
  KnownTowns(const SettingsText& settings, uint16_t language);

  // The town of that region that is called so, in its own spelling: "Moose Jaw" for "MOOSEJAW".
  // Null if none is. Without a postcode and a county it may lie anywhere.
  const std::string* Find(const std::string& name, std::string_view postcode = {},
                          std::string_view county = {}) const;
  // The one that a misspelt or shortened name is meant for: "Guelph" for "Guelf", and "Port
  // Lincoln" for "Pt Lincoln". Null if it may be several, or none.
  const std::string* Meant(const std::string& name, bool may_be_slip, std::string_view postcode,
                           std::string_view county) const;

 private:
  struct Region {
    std::string beginning;  // of postcodes, or a county
    std::vector<std::string> towns;

    bool Has(std::string_view postcode, std::string_view county) const;
  };

  Spellings spellings_;
  std::vector<Region> regions_;
};

}  // namespace lldbuild
