#include "tools/lldbuild/output_files.h"

#include <fstream>

#include "kernel/error.h"
#include "kernel/settings_block.h"

namespace lldbuild {

OutputFiles::OutputFiles(std::filesystem::path directory) : directory_(std::move(directory)) {}

OutputFiles::~OutputFiles() {
  std::error_code ignored;
  for (const auto& [temporary, name] : files_) std::filesystem::remove(temporary, ignored);
}

KXStatus OutputFiles::Write(const std::string& name, std::span<const std::string_view> payload,
                            std::string_view settings) {
  std::error_code error;
  std::filesystem::create_directories(directory_, error);
  std::filesystem::path temporary = directory_ / (name + ".new");
  files_.emplace_back(temporary, directory_ / name);
  std::ofstream file(temporary, std::ios::binary | std::ios::trunc);
  uint64_t length = 0;
  for (std::string_view piece : payload) {
    file.write(piece.data(), static_cast<std::streamsize>(piece.size()));
    length += piece.size();
  }
  file << KXMakeSettingsBlock(settings, length);
  file.close();
  return file ? 0 : KXReportError(kWriteFailed, temporary.c_str());
}

KXStatus OutputFiles::Commit() {
  while (!files_.empty()) {
    const auto& [temporary, name] = files_.back();
    std::error_code error;
    std::filesystem::rename(temporary, name, error);
    if (error) return KXReportError(kCannotCreate, name.c_str());
    files_.pop_back();
  }
  return 0;
}

}  // namespace lldbuild
