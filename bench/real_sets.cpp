/*
 * Installs sets of real addresses, reads their rows and queries, and decides whether an entry of
 * the library is one of these addresses. InstallRealSets builds the data and writes the ini files
 * that the library is opened with; RealSet reads the tables and points each query to the row that
 * it should find. IsAddress and LeadsTo compare words instead of whole texts, after WordsOf,
 * Pieces and sorting have evened out spelling and order. The first wants the address itself, the
 * second an entry that does not contradict it.
 */
#include "bench/real_sets.h"

#include <algorithm>
#include <fstream>

#include "bench/large_sets.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace bench {
namespace {

namespace fs = std::filesystem;
using Words = std::vector<std::string>;

// Gives at least one field, even for an empty line. Quotes have a meaning with commas alone;
// between tabs they are plain text.
std::vector<std::string> SplitFields(std::string_view line, char separator) {
  std::vector<std::string> fields(1);
  bool is_quoted = false;
  for (size_t at = 0; at < line.size(); ++at) {
    const bool is_quote = line[at] == '"' && separator == ',';
    // A doubled quote within quotes stands for one, so "a ""b"", c" is the single field a "b", c.
    // The first of the two is stored here, and the loop steps over the second.
    if (is_quote && is_quoted && kernel::CharAt(line, at + 1) == '"') {
      fields.back() += line[at++];
    } else if (is_quote) {
      is_quoted = !is_quoted;
    } else if (line[at] == separator && !is_quoted) {
      fields.emplace_back();
    } else if (line[at] != '\r') {
      fields.back() += line[at];
    }
  }
  return fields;
}

std::vector<std::vector<std::string>> ReadTable(const fs::path& packed, char separator,
                                                const fs::path& work) {
  const fs::path plain = work / packed.stem();
  RunProgram({"gzip", "-dc", packed}, plain);
  std::vector<std::vector<std::string>> table;
  std::ifstream file(plain);
  for (std::string line; std::getline(file, line);) {
    table.push_back(SplitFields(kernel::FromUtf8(line), separator));
  }
  fs::remove(plain);
  // Callers take table[0] as the header without asking, so a table that is returned has at least
  // that line.
  if (table.empty()) Fail("reading " + packed.string());
  return table;
}

// O'Neill 17-a gives O, NEILL and 17-A: the hyphen stays in the word, for Pieces to split.
Words WordsOf(std::string_view text) {
  Words words;
  for (size_t at = 0; at < text.size();) {
    const size_t end =
        kernel::SkipWhile(text, at, [](char c) { return kernel::IsAlnum(c) || c == '-'; });
    if (end > at) words.push_back(kernel::Upper(kernel::Fold(0, 0, text.substr(at, end - at))));
    at = end + 1;
  }
  return words;
}

// Of all keys that begin with one of the texts.
Words WordsOf(const std::map<std::string, std::string>& texts,
              std::initializer_list<std::string_view> keys) {
  std::string joined;
  for (const std::string_view key : keys) {
    for (const auto& [name, text] : texts) {
      if (name.starts_with(key)) (joined += text) += ' ';
    }
  }
  return WordsOf(joined);
}

// American data have "N Main St" for North Main Street, and "Xing" and "Xrd" for what crosses.
bool IsShortFor(std::string_view brief, std::string_view full) {
  constexpr std::string_view kCross = "CROSS";
  // XING fits CROSSING, as ING is left of both, and XRD fits CROSSROAD, as RD is short for ROAD.
  // The tests leave a letter on either side, which front() needs.
  if (brief.front() == 'X' && brief.size() > 1 && full.starts_with(kCross) && full != kCross) {
    return IsShortFor(brief.substr(1), full.substr(kCross.size()));
  }
  if (brief.front() != full.front() || !kernel::IsLetter(brief.front())) return brief == full;
  // Takes the letters of the short word in their order, so ST is found in STREET and in SAINT.
  for (const char c : full) {
    if (!brief.empty() && brief.front() == c) brief.remove_prefix(1);
  }
  return brief.empty();
}

Words Sorted(Words words) {
  std::ranges::sort(words);
  return words;
}

// In the order of their levels; a country that turns them around has 5e Avenue for Avenue 5e.
bool IsSameStreet(const Elements& entry, const Row& address) {
  const Words shown = WordsOf(entry, {"S"}),
              wanted = WordsOf(address, {"route", "street", "alias"});
  const auto country = entry.find("X12");
  const bool is_american = country != entry.end() && country->second.starts_with("USA");
  // Of an American street each word has to be in its place, and the entry may have the short form,
  // not the address.
  return is_american ? std::ranges::equal(shown, wanted, IsShortFor)
                     : Sorted(shown) == Sorted(wanted);
}

// Without the +4 of a ZIP Code, which the data may keep apart.
std::string PostcodeOf(const std::map<std::string, std::string>& texts, const char* key) {
  const auto found = texts.find(key);
  if (found == texts.end()) return {};
  return std::string(
      kernel::Trim(std::string_view(found->second).substr(0, found->second.find('-'))));
}

// Sorted, with "17-A" and "17A" in two: data may keep an addition apart.
Words Pieces(const Words& words) {
  Words pieces;
  for (const std::string& word : words) {
    for (size_t at = 0, end; at < word.size(); at = end) {
      const bool is_number = kernel::IsDigit(word[at]);
      end = kernel::SkipWhile(word, at,
                              [&](char c) { return c != '-' && kernel::IsDigit(c) == is_number; });
      if (end > at) pieces.push_back(word.substr(at, end - at));
      // Steps over a hyphen, at which no piece begins. Without this `at` would stay there and the
      // loop would not end.
      end += kernel::CharAt(word, end) == '-';
    }
  }
  return Sorted(std::move(pieces));
}

// Beside a house a box is what was typed, and no part of the data.
Words PremiseOf(const Elements& entry, const Row& address) {
  return Pieces(address.contains("box") ? WordsOf(entry, {"P", "O", "B"})
                                        : WordsOf(entry, {"P", "O"}));
}
Words PremiseOfRow(const Row& address) {
  return Pieces(WordsOf(address, {"organisation", "unit", "building", "box", "number"}));
}

}  // namespace

RealSet::RealSet(const fs::path& folder, const std::string& set_name, const fs::path& work) {
  const auto table = ReadTable(folder / (set_name + ".csv.gz"), ',', work);
  std::map<std::string, const Row*> by_id;
  // by_id and the queries point to rows, which must not move while others are added. The header is
  // counted too, so the room suffices.
  rows.reserve(table.size());
  for (const auto& fields : std::span(table).subspan(1)) {
    Row& row = rows.emplace_back();
    for (size_t i = 0; i < std::min(fields.size(), table[0].size()); ++i) {
      // Empty fields are left out, so a column that is present has text. WordsOf goes by how names
      // begin and would take the towncode for part of the town.
      if (!fields[i].empty() && table[0][i] != "towncode") row[table[0][i]] = fields[i];
    }
    by_id[row["id"]] = &row;
  }
  const auto lines = ReadTable(folder / (set_name + "-queries.tsv.gz"), '\t', work);
  for (const auto& fields : std::span(lines).subspan(1)) {
    if (fields.size() < 2) continue;
    const bool has_answer = fields.size() > 2 && !fields[2].empty();
    // A null pointer would turn the query into one for an absent address, so an unknown id ends
    // the run.
    if (has_answer && !by_id.contains(fields[2])) Fail("finding the address " + fields[2]);
    queries.push_back({fields[0], fields[1], has_answer ? by_id[fields[2]] : nullptr});
  }
}

std::vector<std::string> RealSetsIn(const fs::path& folder) {
  std::vector<std::string> names;
  std::error_code none;
  for (const auto& file : fs::directory_iterator(folder, none)) {
    const std::string name = file.path().filename();
    if (name.ends_with(".set.gz")) names.push_back(name.substr(0, name.find('.')));
  }
  std::ranges::sort(names);
  return names;
}

void InstallRealSets(const fs::path& folder, const std::vector<std::string>& names,
                     const fs::path& work) {
  fs::create_directories(work);
  if (!fs::exists(work / "settings"))
    fs::create_directory_symlink(SAMPLE_SETTINGS, work / "settings");
  std::string installed, maps;
  for (const std::string& name : names) {
    // Lines after the first begin with a plus sign: for gbr and usa the second is +usa with the
    // folder.
    const std::string code = kernel::Upper(name), next = installed.empty() ? "" : "+";
    const fs::path input = work / (name + ".set");
    // A set that a kept folder has is not built again, even from a changed input, until its .dts
    // is removed.
    if (!fs::exists(work / (code + ".dts"))) {
      RunProgram({"gzip", "-dc", folder / (name + ".set.gz")}, input);
      RunProgram({LLDBUILD, input, work}, "/dev/null");
      fs::remove(input);
    }
    installed += next + name + "," + work.string() + "\n";
    maps += next + code + "," + code + "," + code + "\n";
  }
  std::ofstream(work / "kxwserve.ini")
      << "[KXDefault]\nInstalledData=" << installed << "DataMappings=" << maps;
  std::ofstream(work / "zelcore.ini")
      << "[KXDefault]\nProgDir=" << work.string() << "\n[Real]\nUseLocalComms=Yes\n";
  for (const char* name : {"country.ini", "Classifier.so"}) {
    // Copied anew each time, so a kept folder has the files that lie beside the lldbuild in use.
    fs::copy_file(fs::path(LLDBUILD).parent_path() / name, work / name,
                  fs::copy_options::overwrite_existing);
  }
}

bool IsAddress(const Elements& entry, const Row& address) {
  // An Irish entry has its Eircode only if that was typed.
  const std::string postcode = PostcodeOf(entry, "C11");
  // The premise has to agree in all its pieces, whereas the entry may name more localities than
  // the address.
  return PremiseOf(entry, address) == PremiseOfRow(address) && IsSameStreet(entry, address) &&
         (postcode.empty() || postcode == PostcodeOf(address, "postcode")) &&
         std::ranges::includes(Sorted(WordsOf(entry, {"L"})),
                               Sorted(WordsOf(address, {"locality", "town"})));
}

bool LeadsTo(const Elements& entry, const Row& address) {
  const Words street = WordsOf(entry, {"S"});
  const std::string postcode = PostcodeOf(entry, "C11");
  // What the entry lacks is no objection, and its premise may be a part: house 12 leads to flat 3
  // at 12. Both lists are sorted, as std::ranges::includes needs.
  return (postcode.empty() || postcode == PostcodeOf(address, "postcode")) &&
         (street.empty() || street == WordsOf(address, {"route"}) ||
          IsSameStreet(entry, address)) &&
         std::ranges::includes(PremiseOfRow(address), PremiseOf(entry, address));
}

}  // namespace bench
