// For tests that compile a data set of their own and want the settings of a sample. Only tests
// include this.
#pragma once

#include <string>

namespace samples {

// The line "@settings file=..." of a set: SettingsLine("british", "gbr").
inline std::string SettingsLine(const std::string& country, const std::string& set) {
  std::string line = "@settings file=";
  // The folder of this tree may have blanks in its name.
  for (const std::string& name : {std::string("common"), country, set}) {
    line += "\"" SAMPLE_SETTINGS "/" + name + ".ini\" ";
  }
  return line + "\n";
}

}  // namespace samples
