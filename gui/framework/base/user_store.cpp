#include "gui/framework/base/user_store.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "gui/framework/base/app_common.h"
#include "kernel/error.h"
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

// The lock is on the directory, since every save puts a new file in the place of the old one.
class DirectoryLock {
 public:
  explicit DirectoryLock(const std::string& path)
      : descriptor_(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    while (descriptor_ >= 0 && flock(descriptor_, LOCK_EX) != 0 && errno == EINTR) continue;
  }
  ~DirectoryLock() {
    if (descriptor_ >= 0) close(descriptor_);
  }
  DirectoryLock(const DirectoryLock&) = delete;
  DirectoryLock& operator=(const DirectoryLock&) = delete;

  explicit operator bool() const { return descriptor_ >= 0; }

 private:
  int descriptor_;
};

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
  const DirectoryLock lock(StoreDirectory());
  if (!lock) return kCannotCreate;

  KXIni store = ReadUserStore();
  const std::string before = kernel::IniToText(store);
  errno = 0;
  RETURN_IF_ERROR(change(store));
  if (kernel::IniToText(store) == before) return 0;
  return KXIniSave(store, kernel::DocumentPath(UserStorePath()).c_str());
}

}  // namespace gui
