/*
 * Keeps lists of configuration lines that say which data sets are in use, and edits them as text.
 * A caller reads the lists with DataKeys::Read, changes them in memory and hands them to Write,
 * which reads the configuration again and stores only lists that differ. Lines are parsed just to
 * find the one meant, so one that cannot be parsed is normally carried along as it is. Entries
 * match by code without case and by the identity of their folder, so results depend on what is on
 * the disk at that moment.
 */
#include "apps/zelsetup/model/installed_data.h"

#include <sys/stat.h>

#include <algorithm>

#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

// The characters by which a base set and its companions are known as one country.
constexpr size_t kCountryCodeLength = 3;

}  // namespace

bool CfgSameDataFamily(std::string_view a, std::string_view b) {
  constexpr std::string_view kLocalGazetteers = "LP";
  const size_t length = a.starts_with(kLocalGazetteers) || b.starts_with(kLocalGazetteers)
                            ? kLocalGazetteers.size()
                            : kCountryCodeLength;
  // The comparison minds case, and a name shorter than the length counts as it is: "GB" and "GBR"
  // differ, while "LPA" and "LPX" are both cut to "LP".
  return a.substr(0, length) == b.substr(0, length);
}

namespace zelsetup {
namespace {

using kernel::DataMappingLine;
using kernel::InstalledDataLine;
using KeyLines = std::vector<std::string>;

constexpr std::string_view kMappingIdDigits = "012345678";

// In the order in which they are written.
constexpr struct {
  const char* key;
  // The pointer to member lets Read and Write walk the same table, so a key added here is handled
  // by both.
  KeyLines DataKeys::*lines;
} kDataKeyLists[] = {{kernel::kAllInstalledDataKey, &DataKeys::all},
                     {kernel::kInstalledDataKey, &DataKeys::installed},
                     {kernel::kDataMappingsKey, &DataKeys::mappings},
                     {kernel::kPreviousInstalledDataKey, &DataKeys::previous}};

std::string_view CountryCode(std::string_view name) { return name.substr(0, kCountryCodeLength); }

// The engine takes the code for the name of the file, so that counts where the two differ.
InstalledDataLine EntryOf(const HKHDataSet& base) {
  // A set "WLS" with the file "USAGE" is entered as "USAGE", but with the file "wls" it stays
  // "WLS".
  const bool named_alike = base.file.empty() || kernel::EqualNoCase(base.file, base.name);
  return {named_alike ? base.name : base.file, base.directory};
}

bool IsEntry(const std::string& line, const InstalledDataLine& entry) {
  // A line that does not parse matches nothing, so it is neither removed nor taken for a
  // duplicate.
  const auto parsed = InstalledDataLine::Parse(line);
  return parsed && kernel::EqualNoCase(parsed->code, entry.code) &&
         IsSameFolder(parsed->folder, entry.folder);
}

void RemoveEntry(KeyLines& lines, const InstalledDataLine& entry) {
  std::erase_if(lines, [&](const std::string& line) { return IsEntry(line, entry); });
}

// A key that was emptied earlier may hold one empty line, which is no entry.
void AppendLine(KeyLines& lines, std::string line) {
  if (lines == KeyLines{""}) lines.clear();
  lines.push_back(std::move(line));
}

void AppendEntry(KeyLines& lines, const InstalledDataLine& entry) {
  if (std::ranges::none_of(lines, [&](const std::string& line) { return IsEntry(line, entry); })) {
    AppendLine(lines, entry.Text());
  }
}

auto HasId(std::string_view id) {
  // The predicate holds only a view, so the text behind the id must outlive it.
  return
      [id](const std::string& line) { return kernel::EqualNoCase(kernel::FirstField(line), id); };
}

auto IsAmongSets(const std::vector<std::string>& sets) {
  return [&sets](const std::string& name) {
    return std::ranges::any_of(
        sets, [&](const std::string& set) { return kernel::EqualNoCase(set, name); });
  };
}

}  // namespace

std::optional<FileIdentity> FileIdentity::Of(const std::string& path) {
  std::string full_name, host_path;
  struct stat facts;
  // The device is part of the identity because file numbers repeat between devices. As stat
  // follows links, a link and its target are the same.
  const bool exists = KXFileMakeName(&full_name, nullptr, path.c_str(), nullptr) == 0 &&
                      KXHostPath(full_name.c_str(), &host_path) == 0 &&
                      stat(host_path.c_str(), &facts) == 0;
  if (!exists) return std::nullopt;
  return FileIdentity{facts.st_dev, facts.st_ino};
}

bool IsSameFolder(const std::string& a, const std::string& b) {
  const auto first = FileIdentity::Of(a), second = FileIdentity::Of(b);
  // A folder that exists never equals one that does not, since an empty optional differs from a
  // filled one.
  return first || second ? first == second : kernel::EqualNoCase(a, b);
}

DataKeys DataKeys::Read(KXIni configuration) {
  KXIniSetKeyPrefix(configuration, nullptr);
  DataKeys keys;
  for (const auto& [key, lines] : kDataKeyLists) {
    keys.*lines = kernel::IniLines(configuration, KXDefaultSection(), key);
  }
  // Replaces what the loop read for this key, as mappings can also come from a batch section.
  keys.mappings = kernel::DataMappingLines(configuration);
  return keys;
}

KXStatus DataKeys::Write(KXIni configuration) const {
  KXIniSetKeyPrefix(configuration, nullptr);
  // Read in the same way as the lists were, so mappings of a batch section that nobody changed
  // compare equal and are not copied into the default section.
  const DataKeys before = Read(configuration);
  for (const auto& [key, lines] : kDataKeyLists) {
    if (this->*lines == before.*lines) continue;
    RETURN_IF_ERROR(kernel::IniSetLines(configuration, KXDefaultSection(), key, this->*lines));
  }
  // An empty line keeps the mappings of the batch section from counting again.
  const bool others_count = mappings.empty() && !kernel::DataMappingLines(configuration).empty();
  // Asked after the loop, when the emptied key no longer supplies mappings itself.
  if (!others_count) return 0;
  return kernel::IniSetLines(configuration, KXDefaultSection(), kernel::kDataMappingsKey, {""});
}

void DataKeys::Activate(const HKHDataSet& base, const HKHDataSet* old_release) {
  const InstalledDataLine entry = EntryOf(base);
  const auto replaced = std::ranges::find_if(installed, [&](const std::string& line) {
    // The first three characters would mislead here: the file "USAGE" of a set "WLS" looks like
    // one of "USA".
    if (old_release != nullptr) return IsEntry(line, EntryOf(*old_release));
    return kernel::EqualNoCase(CountryCode(kernel::FirstField(line)), CountryCode(base.name));
  });
  if (replaced != installed.end()) {
    // The old line must be read before the erase, which invalidates the iterator.
    if (const auto old = InstalledDataLine::Parse(*replaced)) AppendEntry(previous, *old);
    installed.erase(replaced);
  }
  // Comes after the old entry was added: when a set is activated again in its own folder, both are
  // the same entry, which must not stay among the previous ones.
  RemoveEntry(previous, entry);
  AppendEntry(all, entry);
  AppendEntry(installed, entry);
}

void DataKeys::Deactivate(const HKHDataSet& base) {
  std::erase_if(mappings, [&](const std::string& line) {
    const auto mapping = DataMappingLine::Parse(line);
    return mapping && std::ranges::any_of(mapping->sets, [&](const std::string& set) {
             return kernel::StartsWithNoCase(set, CountryCode(base.name));
           });
  });
  const InstalledDataLine entry = EntryOf(base);
  RemoveEntry(installed, entry);
  AppendEntry(all, entry);
  AppendEntry(previous, entry);
}

void DataKeys::Forget(const std::string& line) {
  // Goes by exact text here but by entry below, where the spelling may differ. The argument must
  // not refer to an element of this list, because it is read again after the erase.
  std::erase(all, line);
  if (const auto entry = InstalledDataLine::Parse(line)) RemoveEntry(previous, *entry);
}

bool DataKeys::HasMapping(std::string_view id) const {
  return std::ranges::any_of(mappings, HasId(id));
}

void DataKeys::AddMapping(const DataMappingLine& mapping) {
  if (!HasMapping(mapping.id)) AppendLine(mappings, mapping.Text());
}

void DataKeys::AddMappingFor(const HKHDataSet& base) {
  DataMappingLine mapping{std::string(CountryCode(base.name)), base.description, {base.name}};
  // A comma separates the fields of a line, so "Land, far away" becomes "Land far away".
  std::erase(mapping.name, ',');

  // A line may have waited for this very set, and works from now on.
  const auto taken = std::ranges::find_if(mappings, HasId(mapping.id));
  const auto waiting = taken != mappings.end() ? DataMappingLine::Parse(*taken) : std::nullopt;
  if (waiting && std::ranges::all_of(waiting->sets, IsAmongSets(mapping.sets))) return;

  for (const char digit : kMappingIdDigits) {
    // With "GBR" and "GB0" taken, the id becomes "GB0", then "GB1", and later rounds leave it
    // alone. The last candidate, "GB8", is checked only by AddMapping.
    if (HasMapping(mapping.id)) mapping.id = mapping.id.substr(0, kCountryCodeLength - 1) + digit;
  }
  AddMapping(mapping);
}

void DataKeys::EditMapping(const MappingEdit& edit) {
  const auto line = std::ranges::find_if(mappings, HasId(edit.id));
  auto mapping = line != mappings.end() ? DataMappingLine::Parse(*line) : std::nullopt;
  if (!mapping) return;

  // The chosen sets stand where the first offered one stood. Further base sets and key finders are
  // not offered, and stay.
  std::vector<std::string>& sets = mapping->sets;
  // An index outlives the erase, and still fits because nothing before it is offered. Without a
  // match it is the end of the list.
  const auto place = std::ranges::find_if(sets, IsAmongSets(edit.offered)) - sets.begin();
  std::erase_if(sets, IsAmongSets(edit.offered));
  sets.insert(sets.begin() + place, edit.chosen.begin(), edit.chosen.end());
  mapping->name = edit.name.value_or(mapping->name);

  mappings.erase(line);
  mappings.push_back(mapping->Text());
}

void DataKeys::RemoveMapping(std::string_view id) { std::erase_if(mappings, HasId(id)); }

std::string CommonDataFolder(const std::vector<const HKDataMap_t*>& maps) {
  if (maps.empty()) return {};
  // The added separator lets "/data/GBR" and "/data/GBR/names" share "/data/GBR/" instead of only
  // "/data/".
  std::string common = maps.front()->base->directory + "/";
  for (const HKDataMap_t* map : maps) {
    common.erase(std::ranges::mismatch(common, map->base->directory + "/").in1, common.end());
  }
  // GBR and GB2 have two letters in common, which are no folder.
  return common.substr(0, common.find_last_of("/\\") + 1);
}

}  // namespace zelsetup
