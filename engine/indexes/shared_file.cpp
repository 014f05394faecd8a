#include "engine/indexes/shared_file.h"

#include <string>

#include "kernel/shared_registry.h"

namespace indexes {
namespace {

using kernel::MappedFile;

// The first holder's file becomes everybody's.
KXStatus AdoptFile(void** slot_object, uint32_t holders, SHRAcquire& request) {
  auto& opened = *static_cast<MappedFile*>(request.argument);
  if (holders == 0) *slot_object = std::make_unique<MappedFile>(std::move(opened)).release();
  return 0;
}

void DropFile(void** slot_object, void*, uint32_t remaining) {
  if (remaining != 0) return;
  std::unique_ptr<MappedFile>(static_cast<MappedFile*>(*slot_object)).reset();
  *slot_object = nullptr;
}

}  // namespace

KXStatus OpenSharedFile(uint16_t slot, const char* directory, const char* name,
                        const char* extension, SharedFile* file) {
  const uint32_t losses = MappedFile::Losses();  // before the file is opened
  MappedFile opened;
  RETURN_IF_ERROR(MappedFile::Open(directory, name, extension, &opened));
  const MappedFile::Identity id = opened.Id();
  SHRAcquire acquire{.slot = slot,
                     .key = std::to_string(id.device) + ":" + std::to_string(id.number) + ":" +
                            std::to_string(id.changed) + ":" + std::to_string(losses),
                     .constructor = AdoptFile,
                     .destructor = DropFile,
                     .argument = &opened};
  RETURN_IF_ERROR(SHRRequest(acquire));
  SHRRelease release{slot, acquire.key, acquire.object};
  *file = SharedFile(static_cast<const MappedFile*>(acquire.object),
                     [release](const MappedFile*) mutable { (void)SHRRequest(release); });
  kernel::FilesInUse::Note(*file);
  return 0;
}

}  // namespace indexes
