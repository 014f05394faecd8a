// One run of the migrator: what was asked for, and the three steps that the command line and the
// pages have in common.
#pragma once

#include <string>

#include "apps/zelmigrate/conversion/log.h"
#include "kernel/ini/ini.h"

namespace migration {

struct Run {
  bool is_quiet = false;   // no boxes: problems only go to the log
  bool is_forced = false;  // go on without a log or a backup
  bool wants_backup = true;
  uint16_t input_type = 0;  // DataSet bits; 0: the file decides
  bool is_interactive = false;
  bool is_default_output = false;
  std::string input_name, output_name, backup_name;
  Log log;

  // Set by MIGOpenFiles.
  std::string old_file;
  bool has_backup = false;
  std::string earlier_backup;  // what was in the way of this one; empty: nothing
};

// These two tell the user of a problem, and ask whether to go on where that is possible.
[[nodiscard]] KXStatus MIGOpenLog(Run& run);
// Reads both files and makes the backup.
[[nodiscard]] KXStatus MIGOpenFiles(Run& run);

// Converts and replaces the output file, with the log around it. After a failure the file is as it
// was.
[[nodiscard]] KXStatus MIGConvertFile(Run& run);

// The full name with this extension in place of its own; a name that cannot be stays as it is.
std::string WithExtension(const std::string& name, const std::string& extension);

}  // namespace migration
