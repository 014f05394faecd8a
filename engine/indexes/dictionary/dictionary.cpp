#include "engine/indexes/dictionary/dictionary.h"

#include <mutex>

#include "engine/indexes/dictionary/instance.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/shared_registry.h"

namespace dictionary {
namespace {

KXStatus OpenIndex(const char* directory, const BKSIndexDescriptor& descriptor, BKSIndex& index) {
  const KXStatus status = indexes::OpenSharedFile(
      kSlotDictionary, directory, descriptor.file_name.c_str(), nullptr, &index.mapping);
  if (status != 0) return KXReportError(status, "BKS: unable to open index");
  if (!index.file.Open(index.mapping->Bytes())) {
    return KXReportError(kReadFailed, "BKS: unable to open index");
  }
  return 0;
}

}  // namespace

void InstanceCloser::operator()(BKInstance_t* instance) const {
  std::default_delete<BKInstance_t>()(instance);
}

}  // namespace dictionary

KXStatus BKSDispatch(BKSOpenRequest& request) {
  request.instance.reset();
  if (KXStartCount() == 0) return dictionary::kNotStarted;
  return kernel::AtDoor([&]() -> KXStatus {
    static std::once_flag once;
    std::call_once(once, [] { KXRegisterLibrary("KXBKSLD", "5.40", ":65 :1.136-"); });

    KXAllocating what("BKS: cannot allocate instance");
    dictionary::OwnedInstance instance(std::make_unique<BKInstance_t>().release());
    instance->number_tests = request.number_tests;
    instance->progress = request.progress;
    instance->match = request.match;
    for (const BKSIndexDescriptor& descriptor : request.indexes) {
      BKSIndex& index = instance->indexes.emplace_back(descriptor.flags);
      RETURN_IF_ERROR(dictionary::OpenIndex(request.directory, descriptor, index));
    }
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus BKSDispatch(KXBKSSearch_t& request) {
  if (request.instance == nullptr) return KXReportError(dictionary::kNotStarted);
  return kernel::AtDoor([&] { return dictionary::BKSSearch(*request.instance, request); });
}
