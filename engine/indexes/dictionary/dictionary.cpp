#include "engine/indexes/dictionary/dictionary.h"

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <numeric>

#include "engine/indexes/dictionary/instance.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/shared_registry.h"

namespace dictionary {
namespace {

struct KnownHeaders {
  std::mutex lock;
  std::map<const kernel::MappedFile*, std::weak_ptr<const BKSIndexFile>> by_file;
};

// The header of a mapped dictionary, which is read once for all instances; null when it is damaged.
std::shared_ptr<const BKSIndexFile> HeaderOf(const kernel::MappedFile& mapping) {
  KnownHeaders& known = kernel::OfProcess<KnownHeaders>();
  std::lock_guard guard(known.lock);
  std::erase_if(known.by_file, [](const auto& entry) { return entry.second.expired(); });
  std::weak_ptr<const BKSIndexFile>& entry = known.by_file[&mapping];
  // Another thread may drop the last one at any moment.
  if (std::shared_ptr<const BKSIndexFile> header = entry.lock()) return header;
  const auto header = std::make_shared<BKSIndexFile>();
  if (!header->Open(mapping.Bytes())) return nullptr;
  entry = header;
  return header;
}

KXStatus OpenIndex(const char* directory, const BKSIndexDescriptor& descriptor,
                   std::deque<BKSIndex>& indexes) {
  indexes::SharedFile mapping;
  std::shared_ptr<const BKSIndexFile> header;
  KXStatus status = indexes::OpenSharedFile(kSlotDictionary, directory,
                                            descriptor.file_name.c_str(), nullptr, &mapping);
  if (status == 0 && (header = HeaderOf(*mapping)) == nullptr) status = kReadFailed;
  if (status != 0) {
    KXReportError(status, descriptor.file_name);
    return KXReportError(status, "BKS: unable to open index");
  }
  indexes.emplace_back(descriptor.flags, std::move(mapping), std::move(header));
  return 0;
}

}  // namespace

FileParts PartsOf(const BKInstance_t& instance) {
  FileParts parts;
  if (instance.indexes.empty()) return parts;
  const BKSIndexFile& file = *instance.indexes.front().file;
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
  const Dictionary& read = index.file->dictionaries.at(dictionary);
  const uint64_t size =
      std::accumulate(read.level_sizes.begin(),
                      read.level_sizes.begin() + static_cast<ptrdiff_t>(levels), uint64_t{0});
  const uint8_t* first = read.words.bytes.data();
  index.mapping->ReadAhead(static_cast<uint64_t>(first - index.file->bytes.data()), size);
}

void ReadAreaAhead(const BKInstance_t& instance, size_t area) {
  const BKSIndex& index = instance.indexes.front();
  const std::array<uint32_t, kDataAreas>& ends = index.file->area_ends;
  const uint32_t start = area == 0 ? 0 : ends[area - 1];
  if (ends[area] > start) {
    index.mapping->ReadAhead(uint64_t{index.file->records} + start, ends[area] - start);
  }
}

KXStatus NamingFiles(const BKInstance_t& instance, KXStatus status) {
  if (status != kDamaged) return status;
  std::string files;
  for (const BKSIndex& index : instance.indexes) {
    files.append(files.empty() ? "" : " or ").append(index.mapping->FullName());
  }
  return KXReportError(status, files);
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
    instance->habits = request.habits;
    instance->progress = request.progress;
    instance->match = request.match;
    for (const BKSIndexDescriptor& descriptor : request.indexes) {
      RETURN_IF_ERROR(dictionary::OpenIndex(request.directory, descriptor, instance->indexes));
    }
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus BKSDispatch(KXBKSSearch_t& request) {
  if (request.instance == nullptr) return KXReportError(dictionary::kNotStarted);
  return kernel::AtDoor([&] {
    return dictionary::NamingFiles(*request.instance,
                                   dictionary::BKSSearch(*request.instance, request));
  });
}
