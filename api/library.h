// How a worker gets at its instance. The library's start and end (UPIOpen, UPIClose, UPIShutdown)
// are in library.cpp too, because these decide whether it may.
#pragma once

#include "api/instance_table.h"
#include "kernel/thread.h"

namespace api {

// -4552, with the gate text as its detail, while the library is not running.
[[nodiscard]] KXStatus FindInstance(int32_t handle, const char* gate_text,
                                    UPIInstanceTable::Held* held);

// Runs an operation that may come while others use the instance.
template <typename Operation>
[[nodiscard]] KXStatus WithSharedInstance(int32_t handle, const char* gate_text,
                                          Operation operation) {
  return kernel::AtDoor([&] {
    // The thread detaches before it lets go: a shutdown may be waiting for nothing else.
    UPIInstanceTable::Held held;
    RETURN_IF_ERROR(FindInstance(handle, gate_text, &held));
    const KXThreadAttachment attachment;
    RETURN_IF_ERROR(attachment.status);
    const transport::Watch watch = held->instance.WatchServer();
    return operation(*held);
  });
}

// Runs an operation with the instance all to itself.
template <typename Operation>
[[nodiscard]] KXStatus WithInstance(int32_t handle, const char* gate_text, Operation operation) {
  return WithSharedInstance(handle, gate_text, [&](UPIInstanceTable::Entry& entry) -> KXStatus {
    if (entry.busy.exchange(true)) {
      return KXReportError(KX_ERR_HANDLE_IN_USE, "Instance already being used");
    }
    const std::unique_ptr<std::atomic<bool>, decltype([](auto* busy) { *busy = false; })> claim(
        &entry.busy);

    // The lock is only ever waited for while a status call connects or a search is being ended.
    CApiInstance& instance = entry.instance;
    std::lock_guard use(instance.UseLock());
    if (instance.IsSearching())
      return KXReportError(KX_ERR_OUT_OF_SEQUENCE, "Search is in progress");
    const KXStatus status = operation(instance);
    if (status != 0 && !instance.IsSearching()) instance.DropBrokenConnection();
    return status;
  });
}

// One output of a worker. It reaches the caller's variable, if there is one, when the worker ends;
// after a failure it does so empty.
template <typename T>
class Output {
 public:
  explicit Output(T* target) : target_(target) {}
  void Deliver(KXStatus status) {
    if (target_ != nullptr) *target_ = status == 0 ? std::move(value) : T();
  }

  T value = {};

 private:
  T* target_;
};

template <typename... Outputs>
[[nodiscard]] KXStatus Deliver(KXStatus status, Outputs&... outputs) {
  (outputs.Deliver(status), ...);
  return status;
}

}  // namespace api
