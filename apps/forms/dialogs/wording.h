// The texts of the library's own dialogs, in German, English, French and Dutch.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

namespace forms {

// In the order of the table.
enum class Word {
  kError,
  kPlainOk,
  kPlainCancel,
  kHelp,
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
  kDirectoryLabel,
  kFolderLabel,
  kDrivesLabel,
  kFileNameTitle,
  kDirectoryTitle,
  kFolderTitle,
  kFile,
  kDirectory,
  kFolder,
  kNoSuchDrive,
  kDriveUnreadable,
  kNoSuchPath,
  kCreateIt,
  kDoesNotExist,
  kReplaceIt,
  kPrevious,
  kNext,
  kContents,
  kHelpContents,
  kHelpNotFound,
};

// In the kernel's current language, else in English. The inserts take the places of "%s" and "%c".
std::string Wording(Word word, std::initializer_list<std::string_view> inserts = {});

}  // namespace forms
