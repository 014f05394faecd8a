// The texts of the library's own dialogs, in German, English, French and Dutch.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

namespace forms {

// In the order of the table.
enum class Word {
  kOkCaption,
  kCancelCaption,
  kRetryCaption,
  kYesCaption,
  kNoCaption,
  kAllFiles,
  kFileNameLabel,
  kTypeLabel,
  kDirectoriesLabel,
  kFoldersLabel,
  kDrivesLabel,
  kFile,
  kNoSuchDrive,
  kDriveUnreadable,
  kNoSuchPath,
  kCreateIt,
  kDoesNotExist,
  kReplaceIt,
};

// In the kernel's current language, else in English. The inserts take the places of "%s" and "%c".
std::string Wording(Word word, std::initializer_list<std::string_view> inserts = {});

}  // namespace forms
