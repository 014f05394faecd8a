#include "engine/indexes/keyfinder/key_finder.h"

#include <algorithm>

#include "engine/indexes/keyfinder/key_search.h"
#include "kernel/error.h"
#include "kernel/shared_registry.h"
#include "kernel/text/text.h"

struct KFSInstance {
  KFSInstance(std::shared_ptr<LL2Search> addresses, uint32_t flags)
      : data(std::move(addresses)), search(*data, (flags & keyfinder::kExpandResults) != 0) {}

  std::shared_ptr<LL2Search> data;
  keyfinder::KeySearch search;
  std::vector<KFSIndexEntry> entries;
};

namespace keyfinder {
namespace {

// Nothing is copied: the system is asked to read the granted part of the keys now.
void KFSCacheIndex(const KFSIndexEntry& entry, KFSOpenIndexes& request) {
  auto is_named = [&](const auto& item) {
    return kernel::EqualNoCase(item.name, entry.index.name);
  };
  const auto wish = std::ranges::find_if(request.cache_requests, is_named);
  const uint32_t wanted = wish != request.cache_requests.end() ? wish->size : 0;
  const uint32_t granted = std::min(wanted, entry.index.keys_size);
  if (granted != 0) entry.file->ReadAhead(entry.index.keys_offset, granted);
  std::erase_if(request.cache_results, is_named);
  request.cache_results.push_back({entry.index.name, entry.index.keys_size, granted});
}

KXStatus KFSOpenFile(KFSInstance& instance, const KeySet& set, KFSOpenIndexes& request) {
  indexes::SharedFile file;
  if (const KXStatus status = indexes::OpenSharedFile(kSlotKeyFinder, set.directory.c_str(),
                                                      set.name.c_str(), "!kfx", &file);
      status != 0) {
    return KXReportError(status, "KFS: Unable to open file " + set.name);
  }
  std::vector<SubIndex> sub_indexes;
  RETURN_IF_ERROR(ReadKeyFile(file->Bytes(), file->FullName(), &sub_indexes));

  KXAllocating what("Resize KeyFinder Index handles list");
  for (size_t i = 0; i < sub_indexes.size(); ++i) {
    const uint16_t tag_value =
        i < request.tag_values.size() ? request.tag_values[i] : static_cast<uint16_t>(i);
    instance.entries.push_back({file, std::move(sub_indexes[i]), set.suppression, tag_value});
    KFSCacheIndex(instance.entries.back(), request);
  }
  return 0;
}

bool KFSApplies(const SubIndex& index, const KFSSearch& request) {
  const bool has_address = request.data != nullptr;
  if ((request.flags & kAnyReturnKind) == 0 && index.keys.has_values == has_address) return false;
  if (!index.restriction || (request.flags & kIgnoreRestrictions) != 0) return true;
  return request.elements.empty() ||
         std::ranges::any_of(*index.restriction, [&](const DDFElementCode& code) {
           return DDFElementInList(request.elements, code);
         });
}

bool IsSelected(const KFSIndexEntry& entry, std::span<const std::string_view> names,
                int32_t selector) {
  if ((selector & (entry.suppression ? kSuppressionSets : kOtherSets)) == 0) return false;
  return names.empty() || std::ranges::any_of(names, [&](std::string_view name) {
           return kernel::EqualNoCase(name, entry.index.name);
         });
}

}  // namespace

void InstanceCloser::operator()(KFSInstance* instance) const {
  std::default_delete<KFSInstance>()(instance);
}

}  // namespace keyfinder

KXStatus KFSDispatch(KFSOpenIndexes& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("Failed to allocate key finder server instance");
    request.instance.reset();
    request.cache_results.clear();
    keyfinder::OwnedInstance instance(
        std::make_unique<KFSInstance>(request.search, request.flags).release());
    for (const keyfinder::KeySet& set : request.sets) {
      RETURN_IF_ERROR(keyfinder::KFSOpenFile(*instance, set, request));
    }
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus KFSDispatch(KFSSearch& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    for (KFSIndexEntry& entry : request.instance->entries) {
      if (!keyfinder::KFSApplies(entry.index, request)) continue;
      if (!request.no_reset) entry.Reset();
      RETURN_IF_ERROR(request.instance->search.KFSTreeSearch(entry, request.text));
      request.blocks += static_cast<uint32_t>(entry.blocks.size());
      request.exact += entry.exact;
      request.total += entry.total;
    }
    return 0;
  });
}

KXStatus KFSDispatch(KFSReset& request) {
  for (KFSIndexEntry& entry : request.instance->entries) {
    entry.Reset();
    entry.result_count = 0;
  }
  return 0;
}

KXStatus KFSDispatch(KFSGetMatches& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("KFS: Allocate return match array");
    request.items.clear();
    request.exact = request.total = 0;
    const std::vector<std::string_view> names = kernel::Split(request.names, ',');
    const std::vector<KFSIndexEntry>& entries = request.instance->entries;
    for (uint32_t i = 0; i < entries.size(); ++i) {
      const KFSIndexEntry& entry = entries[i];
      if (!keyfinder::IsSelected(entry, names, request.selector)) continue;
      for (const KFSMatchBlock& block : entry.blocks) {
        request.items.push_back(
            {entry.index.return_kind, &block.data, block.exact, entry.result_count, i});
        if (block.exact) ++request.exact;
      }
      request.total += entry.total;
    }
    return 0;
  });
}
