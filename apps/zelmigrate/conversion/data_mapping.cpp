#include "apps/zelmigrate/conversion/data_mapping.h"

#include <algorithm>
#include <initializer_list>
#include <optional>

#include "kernel/ini/server_keys.h"
#include "kernel/program/start.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

constexpr std::pair<DataSet, const char*> kSetNames[] = {
    {kAddresses, "GBR"}, {kBusiness, "GBRBUS"},    {kNames, "GBRNAM"},
    {kGas, "GBRGAS"},    {kElectricity, "GBRELC"},
};

// The sections that name the old data files, with the names that the business edition gave them.
constexpr std::pair<const char*, const char*> kBusinessFiles[] = {
    {"KXPremises", "busprem.dat"}, {"KXIndex", "busindex.dat"}, {"KXStreets", "busstrt.dat"}};

// Stands out in the file, for the user to replace.
constexpr char kNoMapping[] = "zzz";

bool MIGDataSetListed(Layout& layout, std::initializer_list<const char*> codes) {
  return std::ranges::any_of(layout.DataSetLines(), [&](const std::string& line) {
    auto is_named = [&](const char* code) { return line.find(code) != std::string::npos; };
    return is_named("DATASET:") && std::ranges::any_of(codes, is_named);
  });
}

bool MIGIsBusinessFile(KXIni& input, Log& log) {
  for (const auto& [section, name] : kBusinessFiles) {
    if (kernel::EqualNoCase(kernel::IniValue(input, section, "name"), name)) return true;
  }
  KXIni no_output;
  return std::ranges::any_of(kernel::IniSections(input), [&](const std::string& section) {
    Layout layout{input, no_output, log, section};
    return MIGDataSetListed(layout, {"DBDN", "DBEM", "DBFX", "DBLC", "DBPM", "DBQS", "DBS1", "DBS2",
                                     "DBS3", "DBS4", "DBTL"});
  });
}

bool MIGLinesUseNames(Layout& layout) {
  for (int i = 1; i <= layout.address_lines; ++i) {
    const std::string line = layout.Read("Line" + std::to_string(i));
    if (kernel::FindNoCase(line, "PERS") != std::string::npos) return true;
  }
  return false;
}

// Business data comes with nothing else.
uint16_t RequiredSets(Layout& layout, uint16_t input_type) {
  uint16_t sets = input_type;
  if ((sets & kBusiness) != 0) return sets;
  if (MIGLinesUseNames(layout) || MIGDataSetListed(layout, {"NAME", "DTOB", "INSC", "IRES"})) {
    sets |= kNames;
  }
  if (MIGDataSetListed(layout, {"MNUM", "MNAD"})) sets |= kGas;
  if (MIGDataSetListed(layout, {"MPAN", "MPAD"})) sets |= kElectricity;
  return sets;
}

DataSet SetNamed(const std::string& name) {
  for (const auto& [set, known] : kSetNames) {
    if (kernel::EqualNoCase(name, known)) return set;
  }
  return kOtherSet;
}

std::optional<std::string> FindMapping(const std::vector<std::string>& lines, uint16_t wanted) {
  for (const std::string& line : lines) {
    const auto mapping = kernel::DataMappingLine::Parse(line);
    if (!mapping) continue;
    uint16_t sets = 0;
    for (const std::string& name : mapping->sets) sets |= SetNamed(name);
    if (sets == wanted) return mapping->id;
  }
  return std::nullopt;
}

std::optional<kernel::DataMappingLine> NewMapping(const std::vector<std::string>& lines,
                                                  uint16_t sets) {
  for (char digit = '0'; digit <= '9'; ++digit) {
    const std::string id = std::string("GB") + digit;
    auto has_id = [&](const std::string& line) {
      return kernel::StartsWithNoCase(kernel::Trim(line), id);
    };
    if (std::ranges::any_of(lines, has_id)) continue;

    kernel::DataMappingLine mapping{id, std::string("United Kingdom ") + digit, {}};
    for (const auto& [set, name] : kSetNames) {
      if ((sets & set) != 0) mapping.sets.emplace_back(name);
    }
    return mapping;
  }
  return std::nullopt;
}

KXStatus FindOrAddMapping(Layout& layout) {
  auto lines = kernel::DataMappingLines(layout.output);
  if (const auto id = FindMapping(lines, layout.data_sets)) {
    layout.prefix = *id;
    return 0;
  }

  const auto mapping = NewMapping(lines, layout.data_sets);
  layout.prefix = mapping ? mapping->id : kNoMapping;
  if (!mapping) {
    layout.log.Warning("Unable to create data mapping; replace 'zzz' default manually");
    return 0;
  }
  std::erase(lines, "");
  lines.insert(lines.begin(), mapping->Text());
  const KXStatus status =
      kernel::IniSetLines(layout.output, KXDefaultSection(), kernel::kDataMappingsKey, lines);
  if (status != 0) layout.log.Error("*** Unable to write DataMappings key; fix manually");
  return status;
}

}  // namespace

uint16_t DetectInputType(KXIni& input, Log& log) {
  if (MIGIsBusinessFile(input, log)) return kAddresses | kBusiness;
  const bool has_names = !kernel::IniLines(input, "KXNames", "name").empty();
  return has_names ? kAddresses | kNames : kAddresses;
}

KXStatus MIGChooseDataMapping(Layout& layout, uint16_t input_type) {
  layout.data_sets = RequiredSets(layout, input_type);
  RETURN_IF_ERROR(FindOrAddMapping(layout));
  layout.log.Write("\n\nThis layout will be defined for " + layout.prefix + " data mapping\n\n" +
                   kRule);
  return 0;
}

}  // namespace migration
