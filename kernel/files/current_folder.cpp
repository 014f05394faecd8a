/*
 * Keeps files that strangers may have left in the current folder from steering the program.
 * FindSettings tests the owner and mode of settings files, and IsPlantedLink uses the same helpers
 * on links that are about to be written through. Names that FindSettings refuses gather in one set
 * for the process, which TakePassedOver hands out and empties.
 */
#include "kernel/files/current_folder.h"

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <mutex>
#include <set>
#include <utility>

#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace kernel {

namespace {

// One for the process, so `files` is touched only with `lock` held.
struct PassedOver {
  std::mutex lock;
  std::set<std::string> files;
};

std::string NoteOn(const std::string& file) {
  return "Settings passed over, since others can write them: " + Printable(file);
}

// Device and inode decide, so two spellings of one folder match. A folder that cannot be looked at
// matches none.
bool IsSameFolder(const std::string& a, const std::string& b) {
  struct stat one, other;
  return stat(a.c_str(), &one) == 0 && stat(b.c_str(), &other) == 0 && one.st_dev == other.st_dev &&
         one.st_ino == other.st_ino;
}

// A bare "planted.ini" has an empty parent, and stat fails on an empty name.
std::string FolderOf(const std::string& host_path) {
  const std::string folder = std::filesystem::path(host_path).parent_path();
  return folder.empty() ? "." : folder;
}

// The program's own folder counts as such also when it is the current one: whoever can write there
// can replace the program.
bool IsInCurrentFolder(const std::string& host_path) {
  const std::string folder = FolderOf(host_path);
  std::string program_folder;
  return IsSameFolder(folder, ".") && (KXHostPath(KXProgramDir(), &program_folder) != 0 ||
                                       !IsSameFolder(folder, program_folder));
}

bool IsOfUserOrSystem(const struct stat& file) {
  return file.st_uid == geteuid() || file.st_uid == 0;
}

// Many systems give each user a group of his own, and let it write all his files.
bool IsGroupOfUserAlone(gid_t id) {
  // The entries point into these buffers, which must live until the names are compared. When a
  // lookup fails or an entry does not fit, its pointer stays null and the group counts as shared.
  std::array<char, 4096> group_text, user_text;
  group group_entry, *found_group = nullptr;
  passwd user_entry, *found_user = nullptr;
  getgrgid_r(id, &group_entry, group_text.data(), group_text.size(), &found_group);
  getpwuid_r(geteuid(), &user_entry, user_text.data(), user_text.size(), &found_user);
  return found_group != nullptr && found_user != nullptr && *found_group->gr_mem == nullptr &&
         std::string_view(found_group->gr_name) == found_user->pw_name;
}

// Whether more people than its owner may write it.
bool IsShared(const struct stat& file) {
  return (file.st_mode & S_IWOTH) != 0 ||
         ((file.st_mode & S_IWGRP) != 0 && !IsGroupOfUserAlone(file.st_gid));
}

bool CanOthersWrite(const std::string& host_path) {
  // A link has an owner of its own, who chose where it leads, so both it and its target are looked
  // at. What cannot be looked at counts as writable by others.
  struct stat link, file;
  if (lstat(host_path.c_str(), &link) != 0 || stat(host_path.c_str(), &file) != 0) return true;
  return !IsOfUserOrSystem(link) || !IsOfUserOrSystem(file) || IsShared(file);
}

}  // namespace

bool FindSettings(std::span<const std::string> folders, const char* name, std::string* full_name) {
  for (const std::string& folder : folders) {
    std::string host_path;
    if (!KXFileExists(full_name, folder.c_str(), name, "ini")) continue;
    if (KXHostPath(full_name->c_str(), &host_path) != 0) continue;
    if (!IsInCurrentFolder(host_path) || !CanOthersWrite(host_path)) return true;

    PassedOver& passed_over = OfProcess<PassedOver>();
    std::lock_guard guard(passed_over.lock);
    // The insertion succeeds once for each name, so repeated searches log it again only after
    // TakePassedOver has emptied the set.
    if (passed_over.files.insert(*full_name).second) LogLine("! " + NoteOn(*full_name), kToLog);
  }
  // KXFileExists leaves the names it tried here, even those of files that it did not find.
  full_name->clear();
  return false;
}

std::vector<std::string> TakePassedOver() {
  PassedOver& passed_over = OfProcess<PassedOver>();
  std::lock_guard guard(passed_over.lock);
  std::vector<std::string> notes;
  for (const std::string& file : std::exchange(passed_over.files, {})) {
    notes.push_back(NoteOn(file));
  }
  return notes;
}

bool IsPlantedLink(const std::string& host_path) {
  struct stat link, folder;
  const bool is_link = lstat(host_path.c_str(), &link) == 0 && S_ISLNK(link.st_mode);
  // A name that does not exist yet is no link, so new files can be created.
  if (!is_link || IsOfUserOrSystem(link)) return false;
  return IsInCurrentFolder(host_path) ||
         (stat(FolderOf(host_path).c_str(), &folder) == 0 && IsShared(folder));
}

}  // namespace kernel
