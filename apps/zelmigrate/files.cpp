// Opens the log, the two configurations and the backup, and decides with the user what a problem
// with one of them means for the run.
#include <filesystem>

#include "apps/forms/forms.h"
#include "apps/zelmigrate/run.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/text/plain_text.h"

namespace migration {

namespace {

std::string Problem(const char* headline, const std::string& file, KXStatus status) {
  return std::string(headline) + ":\n\n  " + file + "\n  " + KXErrorText(status) + "\n";
}

bool UserGoesOn(const std::string& question) {
  return FRMMessageBox(question, "", forms::kYesNoBox | forms::kWarningIcon) == forms::kYes;
}

KXStatus Abort(Run& run, const char* headline, const std::string& file, KXStatus status,
               uint32_t icon) {
  const std::string message = Problem(headline, file, status) + "\nAborting import.";
  // A command ends with a look at the log; on the pages the name can still be mended.
  if (!run.is_interactive) run.log.Error(message);
  if (!run.is_quiet) FRMMessageBox(message, "", forms::kOkBox | icon);
  return status;
}

// The name becomes the full one.
KXStatus ReadFile(std::string* name, const char* extension, uint32_t flags, std::string* content) {
  KXFileHandle handle;
  const std::string given = *name;
  const KXStatus status = KXFileOpen(name, nullptr, given.c_str(), extension, flags, &handle);
  if (status == kFileNotFound) return KXReportError(status, given);  // nobody else names the file
  RETURN_IF_ERROR(status);
  const kernel::File file(handle);
  return kernel::ReadWholeFile(handle, content);
}

bool IsSameFile(const std::string& a, const std::string& b) {
  std::string host_a, host_b;
  std::error_code missing;
  return KXHostPath(a.c_str(), &host_a) == 0 && KXHostPath(b.c_str(), &host_b) == 0 &&
         std::filesystem::equivalent(host_a, host_b, missing);
}

// A file of that name may be all that is left of the configuration before another import.
KXStatus KeepEarlierBackup(Run& run) {
  std::string name;
  std::error_code error;
  RETURN_IF_ERROR(KXHostPath(run.backup_name.c_str(), &name));
  if (!std::filesystem::is_regular_file(name, error)) return 0;

  std::string number;
  for (int i = 1; number.empty() || std::filesystem::exists(name + number, error); ++i) {
    number = "." + std::to_string(i);
  }
  std::filesystem::rename(name, name + number, error);
  if (error) return KXReportError(kFileInUse, run.backup_name);
  run.earlier_backup = run.backup_name + number;
  return 0;
}

KXStatus WriteBackup(Run& run, const std::string& content) {
  if (run.backup_name.empty()) run.backup_name = WithExtension(run.output_name, "bak");
  RETURN_IF_ERROR(KXFileMakeName(&run.backup_name, nullptr, run.backup_name.c_str(), nullptr));
  const bool is_one_of_the_two =
      IsSameFile(run.backup_name, run.output_name) || IsSameFile(run.backup_name, run.input_name);
  if (is_one_of_the_two) return KXReportError(kFileInUse, run.backup_name);
  RETURN_IF_ERROR(KeepEarlierBackup(run));
  return kernel::ReplaceFile(run.backup_name, content);
}

// 0 also when the run is to go on without the backup.
KXStatus BackUp(Run& run, const std::string& content) {
  const KXStatus status = WriteBackup(run, content);
  run.has_backup = status == 0;
  if (run.has_backup) return 0;

  const std::string message =
      Problem("Unable to open backup file", run.backup_name, status) + "No backup made.";
  if (run.is_forced) {
    run.log.Error(message + "\n");
    return 0;
  }
  if (run.is_quiet) {
    run.log.Error(message);
    return status;
  }
  return UserGoesOn(message + "\n\nContinue with import anyway?") ? 0 : status;
}

}  // namespace

std::string WithExtension(const std::string& name, const std::string& extension) {
  std::string full_name;
  const bool can_be =
      KXFileMakeName(&full_name, nullptr, name.c_str(), ("!" + extension).c_str()) == 0;
  return can_be ? full_name : name;
}

KXStatus MIGOpenLog(Run& run) {
  const KXStatus status = run.log.Open();
  if (status == 0) return 0;
  const bool goes_on = !run.is_quiet && UserGoesOn(Problem("Unable to open log file for writing",
                                                           run.log.FileName(), status) +
                                                   "\ncontinue with import anyway?");
  return goes_on || run.is_forced ? 0 : status;
}

KXStatus MIGOpenFiles(Run& run) {
  // Opened for writing, to learn now that it could not be saved later.
  std::string configuration;
  if (const KXStatus status = ReadFile(&run.output_name, "ini", kFileUpdate, &configuration)) {
    return Abort(run, "Unable to open output file for writing", run.output_name, status,
                 forms::kWarningIcon);
  }
  run.input_name = WithExtension(run.input_name, "ini");
  if (const KXStatus status = ReadFile(&run.input_name, nullptr, kFileShareAll, &run.old_file)) {
    return Abort(run, "Unable to open input file for reading", run.input_name, status,
                 forms::kStopIcon);
  }
  if (IsSameFile(run.input_name, run.output_name)) {
    return Abort(run, "The output file is the input file", run.output_name,
                 KXReportError(kFileInUse, run.output_name), forms::kStopIcon);
  }
  run.old_file = kernel::PlainText(run.old_file);

  // Last, so that a mistyped input does not cost the backup of the import before.
  run.has_backup = false;
  if (run.wants_backup) RETURN_IF_ERROR(BackUp(run, configuration));
  return 0;
}

}  // namespace migration
