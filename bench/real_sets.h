// A folder of real addresses, or of invented ones from generate_towns, for measuring how well the
// engines find them. For each set, say gbr, it holds three files in UTF-8:
//
//   gbr.set.gz           the input of lldbuild; it takes its settings from settings/ beside it
//   gbr.csv.gz           a heading, and a row for each address: id, and some of organisation, unit,
//                        building, box (PO Box), number, route (a rural delivery), street, alias
//                        (its other name), locality, town, state, postcode
//   gbr-queries.tsv.gz   a heading, then kind, text and the id expected; none: there is no such
//                        address
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace bench {

// Texts are Windows-1252.
using Row = std::map<std::string, std::string>;  // by column

struct Query {
  std::string kind, text;
  const Row* expected;  // or none
};

struct RealSet {
  RealSet(const std::filesystem::path& folder, const std::string& set_name,
          const std::filesystem::path& work);

  std::vector<Row> rows;
  std::vector<Query> queries;
};

// "aus", "gbr", ...
std::vector<std::string> RealSetsIn(const std::filesystem::path& folder);

// Builds the sets that are not yet in `work` with the samples' settings, and writes the
// configuration by which the library opens them, zelcore.ini with the section Real.
void InstallRealSets(const std::filesystem::path& folder, const std::vector<std::string>& names,
                     const std::filesystem::path& work);

// The elements of a pick-list entry, by their codes.
using Elements = std::map<std::string, std::string>;

// Whether the entry is that address, and whether it is on the way to it.
bool IsAddress(const Elements& entry, const Row& address);
bool LeadsTo(const Elements& entry, const Row& address);

}  // namespace bench
