// Country spotting: tells which country a typed address names, so that a caller can choose the
// data set for it. One thread uses an instance at a time.
#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "engine/tokeniser/country_table.h"
#include "engine/tokeniser/messages.h"
#include "kernel/ini/ini.h"

struct CSPInstance;
struct CSPClose {
  void operator()(CSPInstance* instance) const;
};
using CSPInstancePtr = std::unique_ptr<CSPInstance, CSPClose>;

// Reads the euro postcode settings and the input layout; neither configuration is needed later.
// kNoCountryFile when country.ini is missing or damaged.
struct CSPOpen {
  KXIni* settings;
  KXIni* input_layout;
  const char* settings_section;
  const char* input_layout_section;

  CSPInstancePtr instance = {};  // none after a failure
};

struct CSPSpot {
  CSPInstance* instance;
  std::string_view text;  // the lines of the address, with commas between them
  DataSetKind current;    // of the caller's data set
  bool spot_cities;       // whether a well-known foreign city is enough
  std::span<const TOKCountryRow> installed;

  // The variant of the country that is installed. Of kind kUnknown when no country is named, and
  // of kind kOther, with its own code, when the country has no data set.
  TOKCountryRow country = {};
};

[[nodiscard]] KXStatus CSPHandleRequest(CSPOpen& request);
[[nodiscard]] KXStatus CSPHandleRequest(CSPSpot& request);
