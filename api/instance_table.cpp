#include "api/instance_table.h"

#include "kernel/thread.h"

void UPIInstanceTable::SetMaximum(uint32_t maximum) {
  std::lock_guard guard(lock_);
  maximum_ = maximum;
}

UPIInstanceTable::Held UPIInstanceTable::NewEntry(CResourceManager& manager) {
  auto entry = std::make_unique<Entry>(manager);
  {
    std::lock_guard guard(lock_);
    ++alive_;
  }
  return Held(entry.release(), [this](Entry* last) {
    {
      const KXThreadAttachment attachment;
      std::default_delete<Entry>()(last);
    }
    std::lock_guard guard(lock_);
    --alive_;
    destroyed_.notify_all();
  });
}

UPIInstanceTable::Held* UPIInstanceTable::Slot(int32_t handle) {
  if (handle <= 0 || !api::IsWithin(handle - 1, slots_.size())) return nullptr;
  Held& slot = slots_[static_cast<size_t>(handle - 1)];
  return slot != nullptr ? &slot : nullptr;
}

KXStatus UPIInstanceTable::Add(CResourceManager& manager, uint32_t flags, std::string_view file,
                               std::string_view section, int32_t* handle) {
  constexpr const char* kNoSlot = "Unable to allocate slot";
  KXAllocating what(kNoSlot);
  const Held entry = NewEntry(manager);
  RETURN_IF_ERROR(entry->instance.Open(flags, file, section));
  {
    std::lock_guard guard(lock_);
    if (maximum_ != 0 && open_ >= maximum_)
      return KXReportError(KX_ERR_TOO_MANY_INSTANCES, kNoSlot);
    auto slot = std::ranges::find(slots_, nullptr);
    if (slot == slots_.end()) slot = slots_.emplace(slot);
    *slot = entry;
    *handle = static_cast<int32_t>(slot - slots_.begin()) + 1;
    ++open_;
  }
  manager.CountInstance(true);
  return 0;
}

KXStatus UPIInstanceTable::Remove(CResourceManager& manager, int32_t handle) {
  Held entry;
  {
    std::lock_guard guard(lock_);
    Held* slot = Slot(handle);
    if (slot == nullptr) return KXReportError(KX_ERR_BAD_HANDLE, "Instance cannot be released");
    entry = std::move(*slot);
    --open_;
  }
  entry->instance.Abandon();
  entry.reset();
  manager.CountInstance(false);
  return 0;
}

void UPIInstanceTable::RemoveAll() {
  std::unique_lock guard(lock_);
  std::vector<Held> entries = std::exchange(slots_, {});
  open_ = 0;
  guard.unlock();

  // All searches are told to stop before the first is waited for.
  for (const Held& entry : entries) {
    if (entry != nullptr) entry->instance.Abandon();
  }
  entries.clear();
  guard.lock();
  destroyed_.wait(guard, [&] { return alive_ == 0; });
}

uint32_t UPIInstanceTable::OpenCount() {
  std::lock_guard guard(lock_);
  return open_;
}

KXStatus UPIInstanceTable::Find(int32_t handle, Held* held) {
  {
    std::lock_guard guard(lock_);
    if (const Held* slot = Slot(handle)) *held = *slot;
  }
  return *held != nullptr ? 0 : KXReportError(KX_ERR_BAD_HANDLE, "Unable to obtain API instance");
}
