// The four keys of [KXDefault] that say which data is in use and how it is grouped, and what the
// dataset manager's commands do to them (kernel/ini/server_keys.h has the form of their lines). A
// command touches only the lines that it is about; all others go back as they were read, also those
// that the engine could make nothing of.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/ini/ini.h"
#include "kernel/ini/server_keys.h"

// Whether two sets may be searched together: their first three characters agree, or their first two
// if those are "LP".
bool CfgSameDataFamily(std::string_view a, std::string_view b);

namespace zelsetup {

// Tells files and folders apart however their names are spelt or linked.
struct FileIdentity {
  // Nothing for what does not exist.
  static std::optional<FileIdentity> Of(const std::string& path);
  friend auto operator<=>(const FileIdentity&, const FileIdentity&) = default;

  uint64_t device = 0, number = 0;
};
// Folders that do not exist are compared by their names, without case.
bool IsSameFolder(const std::string& a, const std::string& b);

// What the mapping editor changes of a mapping that exists.
struct MappingEdit {
  std::string id;
  // None while the name is the one shown, which may be a translation of that in the line.
  std::optional<std::string> name = {};
  // The additional sets that the editor offered, and those of them that are wanted.
  std::vector<std::string> offered = {}, chosen = {};
};

struct DataKeys {
  static DataKeys Read(KXIni configuration);
  // Writes the keys that differ; one without lines goes.
  [[nodiscard]] KXStatus Write(KXIni configuration) const;

  // The set takes the place of its old release, whose files may have any name; or without one, of
  // an installed set with the same first three characters.
  void Activate(const HKHDataSet& base, const HKHDataSet* old_release = nullptr);
  // Every mapping that holds the set or one of its companions goes with it.
  void Deactivate(const HKHDataSet& base);

  // Whose files are gone: nobody can go back to it.
  void Forget(const std::string& line);

  bool HasMapping(std::string_view id) const;
  void AddMapping(const kernel::DataMappingLine& mapping);
  // A mapping of the set alone, named by its first three characters or, when that id is taken, by
  // two and a digit. Nothing happens when all of those are taken.
  void AddMappingFor(const HKHDataSet& base);
  // The line moves to the end.
  void EditMapping(const MappingEdit& edit);
  void RemoveMapping(std::string_view id);

  std::vector<std::string> all, installed, previous, mappings;
};

// The innermost folder that the base sets of all the maps have in common, with a separator at its
// end. Empty when there is none.
std::string CommonDataFolder(const std::vector<const HKDataMap_t*>& maps);

}  // namespace zelsetup
