// One data file, mapped read-only and shared by everybody in the process who reads it. Opening
// checks the container (see file_format.h) and costs the same whatever the file's size; what stands
// in the sections is not looked at, and every value read from them must be checked by whoever reads
// it.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/tree/file_format.h"
#include "kernel/files/mapped_file.h"
#include "kernel/types.h"

namespace datafiles {

// The end of a walk, or a position that the data do not have. Never reported.
inline constexpr KXStatus kNoSuchPosition = -2404;
inline constexpr KXStatus kDamaged = -2405;
inline constexpr KXStatus kOtherFormat = -2406;
inline constexpr KXStatus kOtherRelease = -2407;

class FileImage {
 public:
  // Maps and checks the file. The engine uses OpenImage below, which shares images.
  [[nodiscard]] static KXStatus Map(const char* directory, const char* name, FileKind kind,
                                    std::unique_ptr<const FileImage>* image);
  FileImage(const FileImage&) = delete;
  FileImage& operator=(const FileImage&) = delete;

  const FileHeader& Header() const { return header_; }
  const std::string& FullName() const { return file_.FullName(); }
  std::string DataSet() const;  // name and key of the header
  std::string Key() const;

  std::span<const uint8_t> Bytes() const { return file_.Bytes(); }
  std::span<const SectionEntry> Sections() const { return sections_; }
  // Null when the file has no such section.
  const SectionEntry* FindSection(const char* name) const;
  // The section's entries; none when it is absent. T is the type that file_format.h gives it.
  template <typename T>
  std::span<const T> Entries(const char* name) const {
    const SectionEntry* section = FindSection(name);
    if (section == nullptr) return {};
    return {reinterpret_cast<const T*>(Bytes().data() + section->offset),
            static_cast<size_t>(section->length / sizeof(T))};
  }
  // Asks the system to read a section now, because it will be searched often.
  void ReadAhead(const char* section) const;

  // Reports kDamaged with the file and the section, and returns it.
  [[gnu::cold]] KXStatus Damaged(const char* section) const;

 private:
  FileImage() = default;
  [[nodiscard]] KXStatus Check(FileKind kind);
  [[nodiscard]] KXStatus CheckSections() const;

  friend KXStatus OpenImage(const char*, const char*, FileKind, std::shared_ptr<const FileImage>*);

  kernel::MappedFile file_;
  // As they were when they were checked: somebody may overwrite the file.
  FileHeader header_ = {};
  std::vector<SectionEntry> sections_;
};

using SharedImage = std::shared_ptr<const FileImage>;

// The image of a set's file, shared with all others who opened the same file. The name is taken in
// either case, with or without an extension. -1010 is not reported.
[[nodiscard]] KXStatus OpenImage(const char* directory, const char* name, FileKind kind,
                                 SharedImage* image);

}  // namespace datafiles

// Under which the registry keeps a file's image: the same for every way of writing the file's name,
// another one for a file that has replaced it. Empty when there is no such file.
std::string LL2ImageKey(const char* directory, const char* name, datafiles::FileKind kind);
