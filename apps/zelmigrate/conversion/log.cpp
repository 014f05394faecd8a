#include "apps/zelmigrate/conversion/log.h"

namespace migration {

KXStatus Log::Open() {
  KXFileHandle handle;
  const KXStatus status =
      KXFileOpenEx(&file_name_, nullptr, "kwimport", "!log", kFileCreate | kFileShareRead, &handle);
  file_ = kernel::File(handle);
  return status;
}

KXStatus Log::ReadBack(std::string* text) const { return kernel::ReadWholeFile(file_.Get(), text); }

void Log::Write(const std::string& text) const {
  if (IsOpen()) (void)KXFilePrint(file_.Get(), text.c_str());
}

void Log::Extended(const std::string& text) const {
  if (is_extended) Write(text);
}

void Log::MIGLogMessage(Entry kind, const std::string& text) {
  if (!IsOpen()) return;
  const bool is_error = kind == Entry::kError;
  Write((is_error ? "\n****  ERROR:   " : "\n****  WARNING: ") + text);
  ++(is_error ? errors_ : warnings_);
}

}  // namespace migration
