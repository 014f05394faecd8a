// A release of the British sample data with further addresses, compiled into a folder, for tests
// and benchmarks. These say where the compiler and the samples' sources are, as LLDBUILD and
// ZEL_SAMPLES.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

namespace api {

// A street of Largeton whose houses are all entries of their own: "Fabed House", "Fabef House", ...
inline std::string LongStreet(const std::string& name, const std::string& postcode, int houses) {
  constexpr std::string_view kConsonants = "bdfgklmnpr";
  std::string lines;
  for (size_t house = 0; house < static_cast<size_t>(houses); ++house) {
    lines += house == 0
                 ? "X11:United Kingdom; X12:GBR; L11:Sampleshire; L21:Largeton; S11:" + name +
                       "^Avenue; C11:" + postcode
                 : "";
    lines += std::string("; P12:F") + 'a' + kConsonants[house / 100 % 10] + 'e' +
             kConsonants[house / 10 % 10] + 'o' + kConsonants[house % 10] + " House; A11:1A\n";
  }
  return lines;
}

// The date is written as "15/03/2026". False when the compiler fails.
inline bool BuildRelease(const std::filesystem::path& folder, const std::string& date,
                         const std::string& further_addresses) {
  std::ostringstream sample;
  sample << std::ifstream(ZEL_SAMPLES "/gbr.set").rdbuf();
  std::string source = sample.str();
  source.replace(source.find("date=") + 5, date.size(), date);
  source.insert(source.find("@data\n") + 6, further_addresses);

  std::filesystem::create_directories(folder);
  std::filesystem::create_directory_symlink(ZEL_SAMPLES "/settings", folder / "settings");
  std::ofstream(folder / "gbr.set") << source;
  const std::string command = "cd '" + folder.string() + "' && '" LLDBUILD "' gbr.set . >built.log";
  return std::system(command.c_str()) == 0;
}

// A kxwserve.ini for that release alone, with a layout of one line.
inline std::string ServerConfiguration(const std::filesystem::path& release) {
  return "[KXDefault]\nInstalledData=gbr," + release.string() +
         "\nDataMappings=GBR,United Kingdom,GBR\nAddressLineCount=1\nAddressLine1=W160,...\n";
}

}  // namespace api
