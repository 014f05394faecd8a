// The library's life: started by the first open, ended by a shutdown or, if the settings say so, by
// the last close. Its state is never destroyed, because a host may exit at any moment.
#include "api/library.h"

#include "api/messages.h"
#include "api/workers.h"
#include "kernel/lasting.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"

namespace api {
namespace {

enum class UPILibraryState { kIdle, kStarting, kRunning, kShuttingDown };

class Library {
 public:
  KXStatus Open(uint32_t flags, std::string_view file, std::string_view section, int32_t* handle);
  KXStatus Close(int32_t handle);
  void Shutdown();
  bool IsRunning() const { return state_ == UPILibraryState::kRunning; }

  UPIInstanceTable table;

 private:
  using Guard = std::unique_lock<std::mutex>;

  void WaitUntilSettled(Guard& guard);
  KXStatus Start(const std::string& file, const std::string& section);
  KXStatus StartManager(std::string_view file, std::string_view section);
  void Stop(Guard& guard);
  template <typename Change>
  KXStatus ChangeTable(Guard& guard, Change change);
  void SetState(UPILibraryState state) {
    state_ = state;
    changed_.notify_all();
  }

  std::mutex lock_;  // is not held while anything slow is done
  std::condition_variable changed_;
  std::atomic<UPILibraryState> state_ = UPILibraryState::kIdle;
  uint32_t table_changes_ = 0;  // opens and closes in progress
  std::unique_ptr<CResourceManager> manager_;
};

Library& TheLibrary() { return kernel::OfProcess<Library>(); }

const KXModuleTexts kModuleTexts(UPIErrorTextHandler);

std::string_view FileOrKernels(std::string_view file) {
  return file.empty() ? KXKernelIniFile() : file;
}
std::string_view SectionOrKernels(std::string_view section) {
  return section.empty() ? KXKernelSection() : section;
}

// Codes that say what is wrong stay; all others only say that the open failed.
KXStatus ErrorOfOpen(KXStatus status) {
  constexpr KXStatus kFirstBeyondKernel = -1100;
  const bool telling = status > kFirstBeyondKernel || status == KX_ERR_CONNECTION_LOST ||
                       status == KX_ERR_TOO_MANY_CONNECTIONS || status == KX_ERR_SERVER_VERSION;
  return telling ? status : KX_ERR_OPEN_FAILED;
}

void Library::WaitUntilSettled(Guard& guard) {
  changed_.wait(guard, [&] { return state_ == UPILibraryState::kIdle || IsRunning(); });
}

// The library does not stop while the change runs.
template <typename Change>
KXStatus Library::ChangeTable(Guard& guard, Change change) {
  ++table_changes_;
  guard.unlock();
  const KXStatus status = kernel::AtDoor([&] {
    const KXThreadAttachment attachment;
    return attachment.status != 0 ? attachment.status : change();
  });
  guard.lock();
  --table_changes_;
  changed_.notify_all();
  return status;
}

KXStatus Library::Open(uint32_t flags, std::string_view file, std::string_view section,
                       int32_t* handle) {
  Guard guard(lock_);
  WaitUntilSettled(guard);
  if (!IsRunning()) {
    SetState(UPILibraryState::kStarting);
    guard.unlock();
    const KXStatus status =
        kernel::AtDoor([&] { return Start(std::string(file), std::string(section)); });
    guard.lock();
    SetState(status == 0 ? UPILibraryState::kRunning : UPILibraryState::kIdle);
    if (status != 0) return ErrorOfOpen(status);
  }
  return ChangeTable(guard, [&] {
    // A shutdown waits for this open, which must then not wait for a server.
    const transport::Watch until_shutdown([this] { return !IsRunning(); });
    const KXStatus status =
        table.Add(*manager_, flags, FileOrKernels(file), SectionOrKernels(section), handle);
    return status == 0 ? 0 : KXReportError(ErrorOfOpen(status), "Unable to open new instance");
  });
}

// A failure leaves nothing started.
KXStatus Library::Start(const std::string& file, const std::string& section) {
  constexpr uint32_t kStartAsLibrary = 0x4800;
  KXSetIniBaseName("vurived");
  KXSetBuildMarkFiller(UPIInitBuildMarks);
  KXStatus status = KXKernelStart(kLibraryName, kLibraryVersion, kLibraryRevision, kStartAsLibrary,
                                  file.c_str(), section.c_str());
  if (status == 0) status = kernel::AtDoor([&] { return StartManager(file, section); });
  if (status != 0) KXKernelStop(0);
  return status;
}

KXStatus Library::StartManager(std::string_view file, std::string_view section) {
  const KXThreadAttachment attachment;
  RETURN_IF_ERROR(attachment.status);
  CConfig config;
  RETURN_IF_ERROR(config.Open(FileOrKernels(file), SectionOrKernels(section)));

  // A log that cannot be written has been reported and stops nothing.
  KXIniCurrentSection(config.ini, config.section.c_str());
  KXGenRegister();
  KXGenReadTraceLevel(config.ini);
  (void)KXAuditLogStart(&config.ini);
  (void)KXComponentLogConfig(&config.ini);

  KXAllocating what("CResourceManager::Create - Unable to create resource manager");
  const auto maximum = static_cast<uint32_t>(std::max(config.Number("UPIMaxInstances", 0), 0));
  auto manager = std::make_unique<CResourceManager>(ManagerSettings::Read(config, maximum));
  RETURN_IF_ERROR(manager->StartBackgroundThread());
  table.SetMaximum(maximum);
  manager_ = std::move(manager);
  return 0;
}

KXStatus Library::Close(int32_t handle) {
  Guard guard(lock_);
  if (!IsRunning()) return KXReportError(KX_ERR_BAD_HANDLE, "Unable to close instance");
  if (handle == 0) return 0;
  RETURN_IF_ERROR(ChangeTable(guard, [&] { return table.Remove(*manager_, handle); }));

  const bool inactive = IsRunning() && table_changes_ == 0 && table.OpenCount() == 0;
  if (inactive && manager_->shutdown_if_inactive) Stop(guard);
  return 0;
}

void Library::Shutdown() {
  Guard guard(lock_);
  WaitUntilSettled(guard);
  if (IsRunning()) Stop(guard);
}

void Library::Stop(Guard& guard) {
  SetState(UPILibraryState::kShuttingDown);
  changed_.wait(guard, [&] { return table_changes_ == 0; });
  guard.unlock();
  {
    const KXThreadAttachment attachment;
    table.RemoveAll();
    manager_.reset();
  }
  KXKernelStop(0);
  guard.lock();
  SetState(UPILibraryState::kIdle);
}

}  // namespace

KXStatus FindInstance(int32_t handle, const char* gate_text, UPIInstanceTable::Held* held) {
  Library& library = TheLibrary();
  if (!library.IsRunning()) return KXReportError(KX_ERR_BAD_HANDLE, gate_text);
  return library.table.Find(handle, held);
}

}  // namespace api

KXStatus UPIOpen(uint32_t flags, std::string_view file, std::string_view section, int32_t* handle) {
  api::Output opened(handle);
  return Deliver(api::TheLibrary().Open(flags, file, section, &opened.value), opened);
}

KXStatus UPIClose(int32_t handle) { return api::TheLibrary().Close(handle); }

void UPIShutdown() { api::TheLibrary().Shutdown(); }

std::string UPIErrorMessage(KXStatus code) {
  if (code == KX_ERR_BAD_HANDLE && !api::TheLibrary().IsRunning()) return "API is not initialised";
  return KXErrorText(code);
}
