// The conversion as its log tells it: the header, a word on how to read it, the sections, the
// counts.
#include <cstdlib>
#include <filesystem>

#include "api/workers.h"
#include "apps/zelmigrate/conversion/sections.h"
#include "apps/zelmigrate/run.h"
#include "engine/transport/housekeeping/server_config.h"
#include "kernel/date.h"
#include "kernel/files/change_lock.h"
#include "kernel/files/path.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

constexpr char kPreamble[] =
    R"(======================================================================

  IMPORTANT: PLEASE READ
  ======================

  Utility purpose
  ---------------
  This utility imports the layouts and standard configuration
  settings from an existing UK V3 layout configuration file,
  recreating them as closely as possible in an existing Zim V6
  configuration file.
  The configuration file of any edition of the UK V3 products, or of
  any variation on them, can be converted.
  Batch configuration files cannot be converted using this utility.

  This log file gives full details of the import process.

  Errors and Warnings
  -------------------
  ****
  **** A count of the number of Errors and Warnings appears at
  **** the end of this log file.
  ****
  **** Errors are settings or features which could not be
  **** reproduced in the new layout.  You will need to consider
  **** whether the new layout still meets your requirements.
  ****
  **** Warnings are scenarios where an approximation to the old
  **** layout has been used.  This may be satisfactory for your
  **** needs, but you should check this carefully.
  ****

  When to run this utility
  ------------------------
  It is recommended that you import the UK file AFTER activating
  any databases which you intend to use.
  If you have not yet activated your required databases, you should
  restore the backed up output file, and then activate the relevant
  databases via the normal configuration process (please see manual),
  before repeating this import process.

  General Proviso
  ---------------
  Note that not all UK V3 settings and fields can be mapped exactly,
  but, wherever possible, the closest equivalent is produced.
  All exceptions and problems are noted in the log.

  Although this utility is intended to make moving from a UK V3
  product to Zim V6 as simple as possible, Zim V6 operates in a
  significantly different manner to UK those products.
  Thus even where an exact layout reproduction has been achieved,
  for example, there may still be slight differences in behaviour
  between the Zim V6 and UK V3 products, and these may result in
  the actual text returned varying slightly between the original
  UK product and the new V6 configuration.

  Consequently, although the vast majority of layout features and
  settings are handled, you should inspect this log file in detail
  to ensure that you are aware of any possible variations.

  The new layouts generated during the import process may still
  require some manual fine-tuning, and you should test them
  carefully to ensure that they are as you require.

======================================================================)";

void WriteHeader(const Run& run) {
  char now[32];
  KXTimeStampText(now);
  const Log& log = run.log;
  log.Write(kRule + "\n");
  log.Write(" Import of UK configuration file:  " + run.input_name + "\n");
  log.Write("               to V6 output file:  " + run.output_name + "\n");
  log.Write(run.has_backup ? "         outputfile backed up to:  " + run.backup_name + "\n"
                           : "     (output file not backed up)\n");
  if (!run.earlier_backup.empty()) {
    log.Write("     earlier backup now called:  " + run.earlier_backup + "\n");
  }
  log.Write(kernel::Format("                      started at:  %s\n", now));
  log.Write(run.is_interactive ? "\n (Utility run interactively.)\n"
                               : "\n (Utility run from the command line.)\n");
  log.Extended(" (Extended logging enabled.)\n");
  log.Write(kPreamble);
}

KXStatus ReportSaved(Run& run, KXStatus status) {
  if (status == 0) {
    run.log.Write(
        "\n\nFinished processing input file.\n\nSucceeded in writing configuration file: \"" +
        run.output_name + "\"\n");
  } else {
    run.log.Error("Failed to write configuration file:  \"" + run.output_name +
                  "\"\n\n"
                  "               **********************\n"
                  "               IMPORT PROCESS FAILED.\n"
                  "               **********************\n\n");
  }
  return status;
}

// Whether the library searches by that file once KXWSERVE names its folder.
bool IsOfThisInstallation(const std::string& configuration) {
  std::string file, used;
  if (KXHostPath(configuration.c_str(), &file) != 0) return false;
  setenv("KXWSERVE", std::filesystem::absolute(file).parent_path().c_str(), 1);
  std::error_code unknown;
  return KXHostPath(HKSServerConfigName().c_str(), &used) == 0 &&
         std::filesystem::equivalent(file, used, unknown);
}

// As the capture program will use them.
void TryLayouts(Run& run, const std::vector<NewLayout>& made) {
  int32_t library = 0;
  if (!IsOfThisInstallation(run.output_name) ||
      UPIOpen(api::kOpenLocalByDefault, run.output_name, "", &library) != 0) {
    run.log.Warning(
        "The new layouts could not be tried: there are no data beside the output file.");
    return;
  }
  const std::string indent(15, ' ');
  for (const auto& [name, data_map] : made) {
    std::string objection;
    KXStatus status = UPISetActiveData(library, data_map);
    if (status == 0) status = UPITryLayout(library, name, &objection);
    if (status == 0) continue;
    const std::string subject = "The new layout [" + name + "] for " + data_map;
    if (objection.empty()) {
      run.log.Warning(subject + " could not be tried:\n" + indent + UPIErrorMessage(status));
    } else {
      run.log.Error(subject + " cannot be used:\n" + indent + objection);
    }
  }
  (void)UPIClose(library);
  UPIShutdown();
}

// Into the file as it is now: a question about the backup may have taken its time.
KXStatus AddLayouts(Run& run, std::vector<NewLayout>& made) {
  const kernel::ChangeLock lock(run.output_name);
  if (lock.Status() != 0) return ReportSaved(run, lock.Status());
  KXIni output;
  const char* name = run.output_name.c_str();
  if (const KXStatus status = KXIniOpen(output, name)) return ReportSaved(run, status);
  RETURN_IF_ERROR(MIGConvertSections(run.old_file, run.input_type, output, run.log, made));
  if (made.empty()) return 0;  // the two files may have been named in the wrong order
  return ReportSaved(run, KXIniSave(output, name));
}

void WriteFooter(const Log& log) {
  const std::string dashes(kRule.size(), '-');
  log.Write("\n" + dashes + "\n");
  log.Write(kernel::Format("\n ERRORS  : %i\n Warnings: %i\n", log.Errors(), log.Warnings()));
  log.Write("\n" + dashes + "\n Finished processing\n" + kRule + "\n");
}

}  // namespace

KXStatus MIGConvertFile(Run& run) {
  WriteHeader(run);
  std::vector<NewLayout> made;
  const KXStatus status = AddLayouts(run, made);
  if (status == 0 && made.empty()) run.log.Warning("The input file has no layout to import.");
  if (status == 0 && !made.empty()) TryLayouts(run, made);
  WriteFooter(run.log);
  return status;
}

}  // namespace migration
