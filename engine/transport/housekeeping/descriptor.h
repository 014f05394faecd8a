// What is said about one data set: by its own file, the date of its release; by the settings of its
// base set, all the rest. How sets belong together is the loader's business.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/settings/settings.h"
#include "engine/transport/housekeeping/data_sets.h"

namespace housekeeping {

// The section in which a data file speaks of itself alone.
inline constexpr char kFileSection[] = "KXDefault";

struct DataFile {
  bool found = false;  // it could be opened
  KXIni settings;      // the block at its end
  std::shared_ptr<const DDFInstance> instance;
};
// The extension may have the "!" in front that forces it.
std::string WithExtension(const std::string& name, std::string_view extension);
// A file that cannot be opened is not reported: most companions are extras that not everybody has.
[[nodiscard]] KXStatus OpenDataFile(const std::string& name, const std::string& directory,
                                    const char* extension, DataFile* file);
// Whether the file is there but could not be read just now. Leaving its set out would hide the
// trouble and take data from everybody who works with them.
bool IsUnreadable(KXStatus status);
KXStatus ReportDataFile(KXStatus status, const std::string& name, const std::string& directory);

// Bits of HKHDataSet::contents for a word of the key Contents.
std::optional<uint32_t> ContentsOfWord(std::string_view word);

// The keys of one section. The first that breaks its rule is reported; all read after it are empty.
class Keys {
 public:
  Keys(const DDFInstance& settings, std::string section)
      : settings_(settings), section_(std::move(section)) {}

  [[nodiscard]] KXStatus Status() const { return status_; }
  void Fail(const char* key);

  std::vector<std::string> Lines(const char* key);
  std::string First(const char* key, size_t longest);
  // Exactly one line.
  std::string Required(const char* key, size_t longest);
  // The parts between the commas of at most one line.
  std::vector<std::string> Names(const char* key);

 private:
  const DDFInstance& settings_;
  const std::string section_;
  KXStatus status_ = 0;
};

}  // namespace housekeeping

// Fills the record of a set whose kind, file and base set are known. The owner is the set whose
// settings name it, for a base set the set itself.
[[nodiscard]] KXStatus HKSReadDescriptor(const DDFInstance& own, const DDFInstance& base_settings,
                                         const HKHDataSet& owner, HKHDataSet* set);

// -4887 unless the set, whose file has its own settings, was made with its base set, and the files
// that it names (SynchroniseFiles) with the set.
[[nodiscard]] KXStatus HKSCheckSynchronisation(const DDFInstance& base_settings, const KXIni& own,
                                               const HKHDataSet& set);

// The same for one file beside the set: "gbr:dts" or "gbr.dts".
[[nodiscard]] KXStatus HKSCheckFile(const std::string& entry, const HKHDataSet& set);

// The settings without the sections that have "Server" among the parts of their name.
KXIni HKSBuildServedSettings(const KXIni& settings);
