// The data environment: everything that is installed, and how it is grouped, as it was when
// kxwserve.ini was last read. One environment is current at a time and shared by the whole process;
// it never changes. A refresh builds a new one, and whoever holds the old one keeps it until he
// acquires again.
//
//   std::shared_ptr<const HKSDataEnvironment> environment = HKSAcquireDataEnvironment();
//   if (environment == nullptr) ...  // there is no configuration
//   KXIni configuration = environment->configuration;  // a view of one's own, for reading only
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/error_notes.h"

struct HKSDataEnvironment {
  std::string key;  // no other environment has the same
  HKHDataSets sets;
  HKHDataMaps maps;
  KXIni configuration;
  // A line of DataMappings gave no map. The disk with its data may be away.
  bool lacks_maps = false;
  // What was reported of the data while it was built.
  std::vector<kernel::ReportedError> faults;
};

// Builds the first environment, unless there is one. -1010 without a configuration file; a later
// refresh finds the file should it appear.
[[nodiscard]] KXStatus HKSInit();
// Drops the current environment; the kernel's last stop does it too.
void HKSStop();

// The current environment, or null.
std::shared_ptr<const HKSDataEnvironment> HKSAcquireDataEnvironment();

// Read everything again and make the result current, if anything has changed. When that fails the
// current environment stays, and the error is the result. Those who wait for a refresh share the
// next one: `asked_at`, in milliseconds of the steady clock, says since when; none: from now on.
[[nodiscard]] KXStatus HKSRefreshDataEnvironment(std::optional<int64_t> asked_at = {});
// The same when the current environment lacks maps, but so seldom that it takes little of the time.
void HKSLookForMissingMaps();
// The same with the data maps of other settings (DataMappings, MappingNames), for whoever brings
// them along. They become current only `for_all`, or as long as everybody would have none.
[[nodiscard]] KXStatus HKSReplaceDataEnvironment(const KXIni& mappings, bool for_all,
                                                 std::shared_ptr<const HKSDataEnvironment>& own);

// 0 for a configuration that a refresh could use. -4885 for one that would leave everybody without
// data maps, while there are some.
[[nodiscard]] KXStatus HKSTryRefresh(const KXIni& configuration);
// The same, and -4886 for one whose own values for a data set would newly keep an engine from
// searching it.
[[nodiscard]] KXStatus HKSTryConfiguration(const KXIni& configuration);
