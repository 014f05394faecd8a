// Data sets of millions of addresses for measuring, made at first use by the programs that a person
// would run: generate_addresses and lldbuild. They are removed at the end, unless the variable
// ZEL_BENCH_SETS names a folder in which to keep them for the next run.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/search_instance.h"

namespace bench {

// What follows cannot be measured then.
[[noreturn]] void Fail(std::string_view what);

// Returns the most memory that the program had at a time.
uint64_t RunProgram(std::vector<std::string> command, const std::filesystem::path& output);

struct BuildFigures {
  double seconds;
  uint64_t peak_memory, file_bytes;
};
// Builds the set, even if it is there. It is a British one, or that of the country AUS.
BuildFigures BuildLargeSet(int64_t millions, std::string_view country = "GBR");

// The folder of the set, which is built when it is not there.
std::filesystem::path LargeSetFolder(int64_t millions, std::string_view country = "GBR");
// The same, with a configuration in it that installs the set as the data map BIG.
std::filesystem::path InstallLargeSet(int64_t millions, std::string_view country = "GBR");
std::unique_ptr<LL2Search> OpenLargeSet(const std::filesystem::path& folder);

struct Address {
  std::string county, town, postcode, street, number;
};
// Spread over the whole set, the same in every run.
std::vector<Address> SomeAddresses(const std::filesystem::path& folder, size_t count);

}  // namespace bench
