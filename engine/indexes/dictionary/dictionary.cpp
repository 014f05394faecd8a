#include "engine/indexes/dictionary/dictionary.h"

#include <functional>
#include <numeric>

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
  if (status != 0) {
    KXReportError(status, descriptor.file_name);
    return KXReportError(status, "BKS: unable to open index");
  }
  if (!index.file.Open(index.mapping->Bytes())) {
    return KXReportError(kReadFailed, "BKS: unable to open index");
  }
  return 0;
}

}  // namespace

FileParts PartsOf(const BKInstance_t& instance) {
  FileParts parts;
  if (instance.indexes.empty()) return parts;
  const BKSIndexFile& file = instance.indexes.front().file;
  for (const Dictionary& dictionary : file.dictionaries) {
    std::vector<uint64_t>& levels = parts.levels.emplace_back(dictionary.level_sizes.size());
    std::inclusive_scan(dictionary.level_sizes.begin(), dictionary.level_sizes.end(),
                        levels.begin(), std::plus<>(), uint64_t{0});
  }
  parts.area_ends.assign(file.area_ends.begin(), file.area_ends.end());
  return parts;
}

void ReadLevelsAhead(const BKInstance_t& instance, size_t dictionary, size_t levels) {
  const BKSIndex& index = instance.indexes.front();
  const Dictionary& read = index.file.dictionaries.at(dictionary);
  const uint64_t size =
      std::accumulate(read.level_sizes.begin(),
                      read.level_sizes.begin() + static_cast<ptrdiff_t>(levels), uint64_t{0});
  const uint8_t* first = read.words.bytes.data();
  index.mapping->ReadAhead(static_cast<uint64_t>(first - index.file.bytes.data()), size);
}

void ReadAreaAhead(const BKInstance_t& instance, size_t area) {
  const BKSIndex& index = instance.indexes.front();
  const std::array<uint32_t, kDataAreas>& ends = index.file.area_ends;
  const uint32_t start = area == 0 ? 0 : ends[area - 1];
  if (ends[area] > start) {
    index.mapping->ReadAhead(uint64_t{index.file.records} + start, ends[area] - start);
  }
}

void InstanceCloser::operator()(BKInstance_t* instance) const {
  std::default_delete<BKInstance_t>()(instance);
}

}  // namespace dictionary

KXStatus BKSDispatch(BKSOpenRequest& request) {
  request.instance.reset();
  if (KXStartCount() == 0) return dictionary::kNotStarted;
  return kernel::AtDoor([&]() -> KXStatus {
    KXRegisterLibrary("KXBKSLD", "5.40", ":65 :1.136-");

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
