/*
 * Looks for kxwserve.ini in up to three places and opens the first one found. Reading, replacing
 * and naming the file all go through this one search, so they agree on which file is meant.
 * Reading hands the open file to the ini parser, while replacing needs only the full name that the
 * search filled in.
 */
#include "engine/transport/housekeeping/server_config.h"

#include <cstdlib>

#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr char kName[] = "kxwserve";
constexpr char kNameAbove[] = "..\\kxwserve";

}  // namespace

KXStatus HKSOpenServerConfigFile(const char* program_directory, std::string* full_name,
                                 kernel::File* file) {
  // The table below keeps only a pointer to this text, so the string has to live until the loop is
  // over.
  const std::string elsewhere = kernel::DocumentPath(kernel::OrEmpty(std::getenv("KXWSERVE")));
  const struct {
    const char* directory;
    const char* name;
  } places[] = {
      {program_directory, kName}, {program_directory, kNameAbove}, {elsewhere.c_str(), kName}};
  KXStatus status = kFileNotFound;
  for (const auto& [directory, name] : places) {
    // Only kFileNotFound moves the search on. A file that is there but fails to open ends it with
    // that error, so a file in a later place is not used in its stead. Empty directories are
    // passed over.
    if (status != kFileNotFound || *directory == 0) continue;
    // Readers never stand in the way of a writer: he replaces the file and leaves them the old one.
    KXFileHandle handle;
    status =
        KXFileOpen(full_name, directory, name, "ini", kFileShareAll | kFileSequential, &handle);
    *file = kernel::File(handle);
  }
  return status;
}

std::string HKSServerConfigName() {
  std::string full_name;
  kernel::File file;
  (void)HKSOpenServerConfigFile(KXProgramDir(), &full_name, &file);
  return full_name;
}

KXStatus HKSReadServerConfig(KXIni& configuration) {
  return kernel::AtDoor([&] {
    std::string full_name;
    kernel::File file;
    KXStatus status = HKSOpenServerConfigFile(KXProgramDir(), &full_name, &file);
    if (status == 0) status = KXIniRead(configuration, file.Get());
    if (status == 0) return 0;
    // It may lie elsewhere too, but there people look for it.
    if (status == kFileNotFound) full_name = std::string(KXProgramDir()) + "/kxwserve.ini";
    return KXReportError(status, "Error reading server configuration file: " + full_name);
  });
}

KXStatus HKSWriteServerConfig(const KXIni& configuration) {
  return kernel::AtDoor([&] {
    std::string full_name;
    kernel::File file;
    // Opening comes first because it proves that a file exists and yields its name; without it a
    // save could create one.
    KXStatus status = HKSOpenServerConfigFile(KXProgramDir(), &full_name, &file);
    if (status != 0) return KXReportError(status, "kxwserve.ini");
    KXIni view = configuration;
    return KXIniSave(view, full_name.c_str());
  });
}
