#include "kernel/program/process.h"

#include <dlfcn.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <string>
#include <system_error>
#include <vector>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/lasting.h"
#include "kernel/program/command_line.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

bool HasDirectory(std::string_view name) {
  return std::any_of(name.begin(), name.end(), kernel::IsSeparator);
}

std::string WithoutExtension(std::string_view name, std::string_view extension) {
  size_t length = name.size() - std::min(name.size(), extension.size());
  if (kernel::EqualNoCase(name.substr(length), extension)) name = name.substr(0, length);
  return std::string(name);
}

// The path on this system of the first name that is a file in the directory; empty when none is.
// An absolute name stands for itself.
std::string FindFile(const char* directory, const std::vector<std::string>& names) {
  for (const std::string& name : names) {
    std::string full_name, host_path;
    std::error_code ignored;
    if (KXFileMakeName(&full_name, directory, name.c_str(), nullptr) == 0 &&
        KXHostPath(full_name.c_str(), &host_path) == 0 &&
        std::filesystem::is_regular_file(host_path, ignored)) {
      return host_path;
    }
  }
  return {};
}

// "dpv_lookup.dll" may be installed as dpv_lookup.so or libdpv_lookup.so.
std::vector<std::string> LibraryNames(const std::string& name) {
  std::string base = WithoutExtension(name, ".dll");
  const size_t start = static_cast<size_t>(KXFileNamePart(base.c_str()) - base.c_str());
  if (!base.ends_with(".so") && base.find(".so.", start) == std::string::npos) base += ".so";
  return {base, base.substr(0, start) + "lib" + base.substr(start)};
}

// Null when the system cannot load it; its first reason is kept, since later names are only
// guesses.
void* Load(const std::string& host_name, std::string* reason) {
  void* handle = dlopen(host_name.c_str(), RTLD_NOW | RTLD_LOCAL);
  const char* why = handle == nullptr ? dlerror() : nullptr;
  if (why != nullptr && reason->empty()) *reason = kernel::FromUtf8(why);
  return handle;
}

// False, for the caller to return.
bool ReportNotLoaded(const char* name, const std::string& reason) {
  const std::string detail = kernel::Format("Failed to load '%s': %s", name,
                                            reason.empty() ? "no such file" : reason.c_str());
  KXReportError(kLibraryNotLoaded, detail.c_str(), kShowToUser);
  return false;
}

std::string FindProgram(const std::string& name) {
  std::string base = WithoutExtension(name, ".exe");
  std::vector<std::string> names = {base, base + ".exe"};
  std::string found = FindFile(KXProgramDir(), names);
  if (!found.empty() || HasDirectory(name)) return found;
  const char* path = getenv("PATH");
  for (std::string_view directory : kernel::Split(kernel::OrEmpty(path), ':')) {
    if (!directory.starts_with('/')) continue;  // it would depend on the current directory
    found = FindFile(kernel::DocumentPath(directory).c_str(), names);
    if (!found.empty()) return found;
  }
  return {};
}

// Programs that were started and not yet collected from the system.
struct Running {
  std::mutex mutex;
  std::vector<pid_t> programs;
};

Running& TheRunning() { return kernel::OfProcess<Running>(); }

// Collects the program when it has ended.
bool Runs(pid_t program) {
  pid_t ended;
  do {
    ended = waitpid(program, nullptr, WNOHANG);
  } while (ended == -1 && errno == EINTR);
  return ended == 0;
}

}  // namespace

bool KXLoadLibrary(const char* name, void** handle) {
  name = kernel::OrEmpty(name);
  std::vector<std::string> names = LibraryNames(name);
  std::string path = FindFile(KXProgramDir(), names), reason;
  *handle = path.empty() ? nullptr : Load(path, &reason);
  if (path.empty() && !HasDirectory(name)) {
    names.push_back(kernel::Lower(names[0]));
    names.push_back(kernel::Lower(names[1]));
    for (size_t i = 0; i < names.size() && *handle == nullptr; ++i) {
      *handle = Load(kernel::ToUtf8(names[i]), &reason);
    }
  }
  return *handle != nullptr || ReportNotLoaded(name, reason);
}

void* KXLibraryBind(void* handle, const char* function) {
  return handle == nullptr ? nullptr : dlsym(handle, function);
}

void KXLibraryFree(void* handle) {
  if (handle != nullptr) dlclose(handle);
}

KXStatus KXTaskCreate(const char* program, const char* arguments, tagTASKINFO* task) {
  *task = {};
  std::string path = FindProgram(kernel::OrEmpty(program));
  if (path.empty()) return KXReportError(kFileNotFound, program);

  std::vector<std::string> texts = {path};
  for (const std::string& argument : kernel::SplitArguments(kernel::OrEmpty(arguments))) {
    texts.push_back(kernel::ToUtf8(argument));
  }
  std::vector<char*> vector;
  for (std::string& text : texts) vector.push_back(text.data());
  vector.push_back(nullptr);

  pid_t started = 0;
  int failure = posix_spawn(&started, path.c_str(), nullptr, nullptr, vector.data(), environ);
  if (failure != 0) {
    std::string reason = std::generic_category().message(failure);
    return KXReportError(kProgramNotStarted,
                         kernel::Format("%s: %s", program, reason.c_str()).c_str());
  }
  *task = {1, started};
  Running& running = TheRunning();
  std::lock_guard guard(running.mutex);
  std::erase_if(running.programs, [](pid_t earlier) { return !Runs(earlier); });
  running.programs.push_back(started);
  return 0;
}

int KXTaskActive(tagTASKINFO* task) {
  if (task->bActive == 0) return 0;
  Running& running = TheRunning();
  std::lock_guard guard(running.mutex);
  auto place = std::find(running.programs.begin(), running.programs.end(), task->hProcess);
  if (place != running.programs.end() && Runs(*place)) return 1;
  if (place != running.programs.end()) running.programs.erase(place);
  task->bActive = 0;
  return 0;
}

namespace kernel {

bool LoadLibraryIfPresent(const char* name, void** handle) {
  std::string path = FindFile(KXProgramDir(), LibraryNames(name)), reason;
  *handle = path.empty() ? nullptr : Load(path, &reason);
  return *handle != nullptr || (!path.empty() && ReportNotLoaded(name, reason));
}

}  // namespace kernel
