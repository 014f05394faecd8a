#include "apps/zelmigrate/old_files.h"

#include <algorithm>
#include <cstdlib>

#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

using Names = std::vector<std::string>;

constexpr int kFixedDrive = 2, kNetworkDrive = 3;

// The folder of the batch edition, whose files cannot be converted.
constexpr char kBatchMarker[] = "batch.id";
// Settings of other programs, which hold no old layouts.
constexpr const char* kOtherSettings[] = {"country.ini", "kxapi.ini",   "kxwserve.ini",
                                          "vurived.ini", "zelcore.ini", "zelpaste.ini"};

Names SearchedRoots() {
  Names roots;
  for (char letter = 'A'; letter <= 'Z'; ++letter) {
    const std::string root = kernel::Format("%c:\\", letter);
    const int type = KXDriveType(root.c_str());
    if (type == kFixedDrive || type == kNetworkDrive) roots.push_back(root);
  }
  const char* home = kernel::OrEmpty(std::getenv("HOME"));
  if (*home == '/') roots.push_back(kernel::DocumentPath(home));
  return roots;
}

// Full names; none for a folder that is missing or cannot be read.
Names Entries(const std::string& folder, const char* pattern, uint32_t kind) {
  Names names;
  (void)kernel::ListDirectory(kernel::JoinPath(folder, pattern).c_str(), kind, &names);
  for (std::string& name : names) name = kernel::JoinPath(folder, name);
  return names;
}

void AddSettingsFiles(const std::string& folder, Names* found) {
  for (const std::string& file : Entries(folder, "*.ini", kListFiles)) {
    auto has_name = [&](const char* name) {
      return kernel::EqualNoCase(KXFileNamePart(file.c_str()), name);
    };
    if (std::ranges::none_of(kOtherSettings, has_name)) found->push_back(file);
  }
}

}  // namespace

Names MIGFindOldConfigFiles() {
  using kernel::JoinPath;
  Names found;
  for (const std::string& root : SearchedRoots()) {
    for (const std::string& base :
         {JoinPath(JoinPath(root, "Program Files"), "Orvo"), JoinPath(root, "TAVELIN")}) {
      AddSettingsFiles(base, &found);
      for (const std::string& folder : Entries(base, "*", kListDirectories)) {
        if (!KXFileExists(folder.c_str(), kBatchMarker, nullptr)) AddSettingsFiles(folder, &found);
      }
    }
  }
  return found;
}

}  // namespace migration
