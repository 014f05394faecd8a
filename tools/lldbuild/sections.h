// The sections of one data file on their way to the disk. Internal to the writer of stores.
#pragma once

#include <cstring>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/datafiles/tree/file_format.h"
#include "tools/lldbuild/output_files.h"
#include "tools/lldbuild/write_store.h"

namespace lldbuild {

class Sections {
 public:
  template <typename T>
  void Add(const char* name, std::vector<T> entries) {
    auto owner = std::make_shared<std::vector<T>>(std::move(entries));
    std::string_view bytes(reinterpret_cast<const char*>(owner->data()), owner->size() * sizeof(T));
    sections_.push_back({name, sizeof(T), bytes, std::move(owner)});
  }
  // The bytes must outlive the sections.
  void AddBytes(const char* name, std::string_view bytes) {
    sections_.push_back({name, 1, bytes, nullptr});
  }

  // Completes the header and writes the file.
  [[nodiscard]] KXStatus Write(datafiles::FileHeader header, const std::string& file_name,
                               std::string_view settings, OutputFiles& files) const;

 private:
  struct Section {
    const char* name;
    uint32_t entry_size;
    std::string_view bytes;
    std::shared_ptr<void> owner;
  };
  std::vector<Section> sections_;
};

void AddTreeSections(const StoreTree& tree, Sections& sections);
void AddWordSections(const StoreTree& tree, Sections& sections);
void AddLinkSections(const StoreTree& tree, Sections& sections);

}  // namespace lldbuild
