// An index file that is mapped once for the whole process, however many instances read it.
#pragma once

#include <memory>

#include "kernel/files/mapped_file.h"

namespace indexes {

using SharedFile = std::shared_ptr<const kernel::MappedFile>;

// The slot is one of the shared registry, the names are those of KXFileOpen. A file that has
// replaced another one is mapped anew; those who have the old one keep it.
[[nodiscard]] KXStatus OpenSharedFile(uint16_t slot, const char* directory, const char* name,
                                      const char* extension, SharedFile* file);

}  // namespace indexes
