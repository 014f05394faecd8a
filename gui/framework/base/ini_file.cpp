/*
 * Holds an ini file's text in memory and, beside it, an open handle that keeps other writers out
 * while the layer is writable. Changes stay in the text until a save, which gives up the handle,
 * writes the whole text and opens the file again under its stored name. Without a handle, SetMode
 * picks another mode for the layer, so that it stores nothing.
 */
#include "gui/framework/base/ini_file.h"

#include "gui/framework/base/exception.h"
#include "kernel/error.h"

namespace {

bool CreateEmptyIniFile(const std::string& name) {
  const KXErrorSuppression opening_says_what_is_wrong;
  KXIni empty = kernel::IniFromText("");
  return KXIniSave(empty, name.c_str()) == 0;
}

}  // namespace

KXStatus CIniFile::OpenHandle(const std::string& name, bool read_only) {
  const uint32_t access = read_only ? kFileRead | kFileShareAll : kFileUpdate | kFileShareRead;
  std::string full_name;
  KXFileHandle handle = -1;
  // The old handle goes first, as it could stand in the way of the new one.
  file_ = kernel::File();
  RETURN_IF_ERROR(
      KXFileOpen(&full_name, nullptr, name.c_str(), nullptr, access | kFileSequential, &handle));
  file_ = kernel::File(handle);
  name_ = full_name;
  return 0;
}

void CIniFile::Open(const std::string& name, uint32_t flags) {
  Close();
  const bool read_only = (flags & kLayerReadOnly) != 0;
  const bool is_to_create =
      (flags & kLayerCreate) != 0 && !KXFileExists(nullptr, name.c_str(), nullptr);
  // When writing was asked for, a failed creation goes on to OpenHandle, whose status then says
  // why.
  if (is_to_create && !CreateEmptyIniFile(name) && read_only) {
    name_ = name;
    text_ = kernel::IniFromText("");
    Attach(&text_);
    read_only_ = true;
    return;
  }

  const KXStatus status = OpenHandle(name, read_only);
  // Singled out, so that callers can tell a locked file from other failures by kIniLocked.
  if (status == kFileInUse) {
    throw COrvoException(kIniLocked, false, text::kNamedConfigurationInUse, name);
  }
  ThrowIfNegative(status, text::kCannotOpenConfiguration, name);

  if (KXIniRead(text_, file_.Get()) == 0) {
    Attach(&text_);
    read_only_ = read_only;
  } else {
    KXIniClose(text_);
  }
}

void CIniFile::Close() {
  Detach();
  KXIniClose(text_);
  file_ = kernel::File();
  read_only_ = false;
}

void CIniFile::Reopen(bool read_only) {
  const KXStatus status = OpenHandle(name_, read_only);
  if (status == kFileInUse) throw COrvoException(kIniLocked, false, text::kConfigurationInUse);
  ThrowIfNegative(status, text::kCannotReopenConfiguration);
}

// The layer's own handle would keep the file from being replaced, so it is given up for the moment.
void CIniFile::Write() {
  file_ = kernel::File();
  const KXStatus status = KXIniSave(*GetIni(), name_.c_str());
  // Before the status is looked at, so that the layer gets its handle back even after a failed
  // save.
  Reopen(read_only_);
  if (status == kFileInUse) throw COrvoException(kIniLocked, false, text::kConfigurationInUse);
  ThrowIfNegative(status, text::kConfigurationWriteFailed);
}

void CIniFile::Save() {
  if (GetIni() == nullptr) throw COrvoException(kIniNotOpen, false, text::kSavingUnopenedFile);
  if (read_only_) throw COrvoException(kIniNotOpen, false, text::kSavingReadOnlyFile);
  Write();
}

void CIniFile::SaveReadOnly() {
  // Read-only without a handle is the empty layer that Open makes for a missing file; it is not to
  // be saved.
  const bool is_open = GetIni() != nullptr && (file_ || !read_only_);
  if (!is_open) throw COrvoException(kIniNotOpen, false, text::kSavingUnopenedFile);
  Write();
}

void CIniFile::SetMode(IniMode mode) {
  CIniEnv::SetMode(mode);
  if (file_) return;
  if (mode_ == IniMode::kLoad) {
    mode_ = upper_ != nullptr ? IniMode::kLoadFromLower : IniMode::kDefaults;
  } else if (mode_ == IniMode::kStore) {
    mode_ = IniMode::kNothing;
  }
}
