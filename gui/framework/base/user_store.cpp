#include "gui/framework/base/user_store.h"

#include <pwd.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "gui/framework/base/app_common.h"
#include "kernel/error.h"
#include "kernel/files/change_lock.h"
#include "kernel/files/path.h"

namespace gui {
namespace {

std::string ConfigurationDirectory() {
  const char* chosen = std::getenv("XDG_CONFIG_HOME");
  if (chosen != nullptr && chosen[0] == '/') return chosen;
  const char* home = std::getenv("HOME");
  if (home == nullptr || *home == 0) {
    const passwd* user = getpwuid(getuid());
    home = user != nullptr ? user->pw_dir : "";
  }
  return std::string(home) + "/.config";
}

std::string StoreDirectory() {
  return ConfigurationDirectory() + "/" + CAppCommon::Instance().registry_key;
}

// Leaves an empty store where there is none yet, and after a failure.
KXStatus OpenUserStore(KXIni& store) {
  const KXErrorSuppression a_first_start_has_none;
  const KXStatus status = KXIniOpen(store, kernel::DocumentPath(UserStorePath()).c_str());
  if (status != 0) store = kernel::IniFromText("");
  KXIniSetMode(store, kIniNoDefault | kIniExactSections);
  return status == kFileNotFound ? 0 : status;
}

}  // namespace

std::string UserStorePath() { return StoreDirectory() + "/settings.ini"; }

KXIni ReadUserStore() {
  KXIni store;
  (void)OpenUserStore(store);
  return store;
}

KXStatus ChangeUserStore(const std::function<KXStatus(KXIni& store)>& change) {
  std::error_code shows_when_locking;
  std::filesystem::create_directories(StoreDirectory(), shows_when_locking);
  const std::string file = kernel::DocumentPath(UserStorePath());
  const kernel::ChangeLock lock(file);
  if (!lock) return kCannotCreate;
  RETURN_IF_ERROR(lock.Status());

  // One that is there but cannot be read now must not be replaced by an empty one.
  KXIni store;
  RETURN_IF_ERROR(OpenUserStore(store));
  const std::string before = kernel::IniToText(store);
  errno = 0;
  RETURN_IF_ERROR(change(store));
  if (kernel::IniToText(store) == before) return 0;
  return KXIniSave(store, file.c_str());
}

}  // namespace gui
