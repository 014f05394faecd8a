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

}  // namespace

std::string UserStorePath() { return StoreDirectory() + "/settings.ini"; }

KXIni ReadUserStore() {
  const KXErrorSuppression a_first_start_has_none;
  KXIni store;
  if (KXIniOpen(store, kernel::DocumentPath(UserStorePath()).c_str()) != 0) {
    store = kernel::IniFromText("");
  }
  KXIniSetMode(store, kIniNoDefault | kIniExactSections);
  return store;
}

KXStatus ChangeUserStore(const std::function<KXStatus(KXIni& store)>& change) {
  std::error_code shows_when_locking;
  std::filesystem::create_directories(StoreDirectory(), shows_when_locking);
  const std::string file = kernel::DocumentPath(UserStorePath());
  const kernel::ChangeLock lock(file);
  if (!lock) return kCannotCreate;

  KXIni store = ReadUserStore();
  const std::string before = kernel::IniToText(store);
  errno = 0;
  RETURN_IF_ERROR(change(store));
  if (kernel::IniToText(store) == before) return 0;
  return KXIniSave(store, file.c_str());
}

}  // namespace gui
