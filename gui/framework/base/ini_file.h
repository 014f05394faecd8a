// A layer of settings over an ini file. While it is open for writing, other programs may only read
// the file; one that is open for reading hinders nobody.
#pragma once

#include "gui/framework/base/ini_env.h"
#include "kernel/files/file.h"

class CIniFile : public CIniEnv {
 public:
  // Open and Save throw COrvoException. A file that is only to be read, is missing and cannot be
  // created gives an empty layer.
  void Open(const std::string& name, uint32_t flags);
  void Close() override;
  // Replaces the file as a whole, or leaves it as it was.
  void Save();
  // The same for a layer that was opened read-only.
  void SaveReadOnly();
  void SetMode(IniMode mode) override;

 private:
  [[nodiscard]] KXStatus OpenHandle(const std::string& name, bool read_only);
  void Reopen(bool read_only);
  void Write();

  KXIni text_;
  kernel::File file_;
};
