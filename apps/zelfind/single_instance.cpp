#include "apps/zelfind/single_instance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "kernel/text/text.h"

namespace zelfind {
namespace {

std::string Variable(const char* name, const std::string& fallback) {
  const std::string value = kernel::OrEmpty(std::getenv(name));
  return value.empty() ? fallback : value;
}

std::string LockFile(const std::string& name) {
  // ":0.0" is a screen of the display ":0".
  std::string display = Variable("DISPLAY", Variable("WAYLAND_DISPLAY", ""));
  display = display.substr(0, display.find('.', display.rfind(':')));
  std::ranges::replace(display, '/', '_');
  return Variable("XDG_RUNTIME_DIR", "/tmp") + "/" + name + "-" + std::to_string(getuid()) + "-" +
         display;
}

}  // namespace

SingleInstance::SingleInstance(const std::string& name)
    : descriptor_(open(LockFile(name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600)) {
  // In a shared directory another user could hold a file of this name for ever.
  struct stat file = {};
  const bool is_own = descriptor_ >= 0 && fstat(descriptor_, &file) == 0 && file.st_uid == getuid();
  another_runs_ = is_own && flock(descriptor_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
}

SingleInstance::~SingleInstance() {
  if (descriptor_ >= 0) close(descriptor_);
}

}  // namespace zelfind
