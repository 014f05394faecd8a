#include "engine/transport/housekeeping/server_config.h"

#include <cstdlib>

#include "kernel/error.h"
#include "kernel/file.h"
#include "kernel/path.h"
#include "kernel/start.h"
#include "kernel/text.h"

namespace {

constexpr char kName[] = "kxwserve";
constexpr char kNameAbove[] = "..\\kxwserve";

// Readers never stand in the way of a writer: he replaces the file and leaves them the old one.
KXStatus Open(const std::string& directory, const char* name, std::string* full_name,
              kernel::File* file) {
  KXFileHandle handle;
  KXStatus status = KXFileOpen(full_name, directory.c_str(), name, "ini",
                               kFileShareAll | kFileSequential, &handle);
  *file = kernel::File(handle);
  return status;
}

}  // namespace

namespace housekeeping {

KXStatus FindServerConfig(const char* program_directory, std::string* full_name,
                          KXIni* configuration) {
  kernel::File file;
  KXStatus status = Open(program_directory, kName, full_name, &file);
  if (status == kFileNotFound) status = Open(program_directory, kNameAbove, full_name, &file);
  const std::string elsewhere = kernel::DocumentPath(kernel::OrEmpty(std::getenv("KXWSERVE")));
  if (status == kFileNotFound && !elsewhere.empty()) {
    status = Open(elsewhere, kName, full_name, &file);
  }
  if (status == 0 && configuration != nullptr) status = KXIniRead(*configuration, file.Get());
  return status;
}

}  // namespace housekeeping

KXStatus HKSReadServerConfig(KXIni& configuration) {
  return kernel::AtDoor([&] {
    std::string full_name;
    KXStatus status = housekeeping::FindServerConfig(KXProgramDir(), &full_name, &configuration);
    return status == 0 ? 0 : KXReportError(status, "Error reading server configuration file");
  });
}

KXStatus HKSWriteServerConfig(const KXIni& configuration) {
  return kernel::AtDoor([&] {
    std::string full_name;
    KXStatus status = housekeeping::FindServerConfig(KXProgramDir(), &full_name, nullptr);
    if (status != 0) return KXReportError(status, "kxwserve.ini");
    KXIni view = configuration;
    return KXIniSave(view, full_name.c_str());
  });
}
