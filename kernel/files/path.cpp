#include "kernel/files/path.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <map>
#include <mutex>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "kernel/error.h"
#include "kernel/files/folder_memory.h"
#include "kernel/files/host_directory.h"
#include "kernel/lasting.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

using kernel::Drive;

namespace {

struct DriveMap {
  std::mutex lock;
  std::array<std::optional<Drive>, 26> drives;
  DriveMap() { drives['C' - 'A'] = Drive{"", 2}; }
};

DriveMap& Drives() { return kernel::OfProcess<DriveMap>(); }

size_t DriveNumber(char letter) { return static_cast<size_t>(kernel::ToUpper(letter) - 'A'); }

bool Exists(const std::string& host_path) {
  struct stat info;
  return lstat(host_path.c_str(), &info) == 0;
}

// The names in a folder, by what they are in upper case.
class Spellings {
 public:
  explicit Spellings(const std::string& directory) {
    std::vector<std::string> names;
    kernel::ReadHostDirectory(directory.empty() ? "." : directory, &names);
    for (std::string& name : names) {
      std::string& first = by_text_[kernel::Upper(kernel::FromUtf8(name))];
      if (first.empty() || name < first) first = name;
      as_they_are_.insert(std::move(name));
    }
  }
  // How the disk spells a name that is not there as written: in other letter case, or in bytes that
  // are no Windows-1252 text. The first by byte value, so that every call finds the same.
  std::string Find(const std::string& name) const {
    if (as_they_are_.contains(name)) return name;
    const auto found = by_text_.find(kernel::Upper(name));
    return found == by_text_.end() ? "" : found->second;
  }

 private:
  std::unordered_map<std::string, std::string> by_text_;
  std::unordered_set<std::string> as_they_are_;
};

}  // namespace

struct kernel::FolderMemory::Folders {
  std::map<std::string, Spellings> read;
  Folders* outer = nullptr;
  static thread_local Folders* innermost;
};
thread_local kernel::FolderMemory::Folders* kernel::FolderMemory::Folders::innermost = nullptr;

namespace {

std::string SpellingOnDisk(const std::string& directory, std::string_view name) {
  auto* const memory = kernel::FolderMemory::Folders::innermost;
  if (memory == nullptr) return Spellings(directory).Find(std::string(name));
  return memory->read.try_emplace(directory, directory).first->second.Find(std::string(name));
}

// Appends the path's components to `host`, each as the disk spells it; from the first one on that
// does not exist all are taken as written, and without `look` every one.
void AppendComponents(std::string_view path, bool look, std::string* host) {
  bool exists = look;
  while (!path.empty()) {
    size_t length = std::min(path.find_first_of("/\\"), path.size());
    std::string_view name = path.substr(0, length);
    path.remove_prefix(std::min(length + 1, path.size()));
    if (name.empty()) continue;
    // No name in Windows-1252 is UTF-8 too, except by a rare chance and in plain ASCII.
    std::string spelling = kernel::IsUtf8(name) ? std::string(name) : kernel::ToUtf8(name);
    if (exists && !Exists(*host + spelling)) {
      std::string on_disk = SpellingOnDisk(*host, name);
      exists = !on_disk.empty();
      if (exists) spelling = on_disk;
    }
    *host += spelling;
    if (!path.empty()) *host += '/';
  }
}

// The same with a single look at the disk where the whole path exists as written, as most do.
void AppendPath(std::string_view path, std::string* host) {
  std::string as_written = *host;
  AppendComponents(path, false, &as_written);
  if (Exists(as_written)) {
    *host = std::move(as_written);
  } else {
    AppendComponents(path, true, host);
  }
}

}  // namespace

KXStatus KXHostPath(const char* document_path, std::string* host_path) {
  std::string_view path = document_path != nullptr ? document_path : "";
  auto is_control = [](char c) { return (kernel::CharClass(c) & kCharControl) != 0; };
  if (path.empty() || std::any_of(path.begin(), path.end(), is_control)) return kInvalidFileName;
  if (kernel::IsDeviceName(path)) {
    if (!kernel::EqualNoCase(path, "NUL")) return kInvalidFileName;
    *host_path = "/dev/null";
    return 0;
  }
  std::string host;
  if (kernel::HasDriveLetter(path)) {
    std::optional<Drive> drive = kernel::FindDrive(path);
    if (!drive) return kInvalidDrive;
    host = drive->host_directory + "/";
    path.remove_prefix(2);
  } else if (kernel::IsSeparator(path[0])) {
    host = "/";
  }
  AppendPath(path, &host);
  *host_path = std::move(host);
  return 0;
}

void KXMapDrive(char letter, const char* host_directory, int type) {
  if (!kernel::IsLetter(letter)) return;
  std::optional<Drive> drive;
  if (host_directory != nullptr) {
    drive = Drive{host_directory, type};
    while (drive->host_directory.ends_with('/')) drive->host_directory.pop_back();
  }
  DriveMap& map = Drives();
  std::lock_guard guard(map.lock);
  map.drives[DriveNumber(letter)] = drive;
}

namespace kernel {

FolderMemory::FolderMemory() : folders_(std::make_unique<Folders>()) {
  folders_->outer = std::exchange(Folders::innermost, folders_.get());
}
FolderMemory::~FolderMemory() { Folders::innermost = folders_->outer; }

std::optional<Drive> FindDrive(std::string_view path) {
  if (!HasDriveLetter(path)) return std::nullopt;
  DriveMap& map = Drives();
  std::lock_guard guard(map.lock);
  return map.drives[DriveNumber(path[0])];
}

bool HasDriveLetter(std::string_view path) {
  return path.size() >= 2 && IsLetter(path[0]) && path[1] == ':';
}

bool IsDeviceName(std::string_view name) {
  if (name.size() == 4 && name[3] >= '1' && name[3] <= '9') {
    return StartsWithNoCase(name, "COM") || StartsWithNoCase(name, "LPT");
  }
  return EqualNoCase(name, "NUL") || EqualNoCase(name, "CON") || EqualNoCase(name, "PRN") ||
         EqualNoCase(name, "AUX");
}

std::string DocumentPath(std::string_view host_path) {
  std::string text;
  return FromUtf8Exactly(host_path, &text) ? text : std::string(host_path);
}

std::string CurrentDirectory() {
  std::error_code error;
  std::filesystem::path directory = std::filesystem::current_path(error);
  return error ? "." : DocumentPath(directory.string());
}

std::string JoinPath(std::string_view directory, std::string_view name) {
  std::string path(directory);
  if (!path.empty() && !IsSeparator(path.back())) {
    size_t used = path.find_last_of("/\\");
    path += used != std::string::npos ? path[used] : '\\';
  }
  return path += name;
}

bool IsAbsolutePath(std::string_view path) {
  return HasDriveLetter(path) || (!path.empty() && IsSeparator(path[0]));
}

}  // namespace kernel
