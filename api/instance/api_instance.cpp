// Opening an instance, and the caller's choices of engine, options and data.
#include "api/instance/api_instance.h"

#include <cstdlib>

#include "api/instance/system_commands.h"
#include "kernel/files/file.h"

namespace {

// Addresses come from the first source that has any: the settings, then the KXServerList variable.
// Local communication skips both. The local prefix fills an empty list, so the result has at least
// one address.
std::vector<std::string> ServerAddresses(CConfig& settings, bool local_by_default) {
  std::vector<std::string> addresses;
  if (!settings.Switch("UseLocalComms", local_by_default)) {
    addresses = kernel::IniLines(settings.ini, settings.section.c_str(), "ServerAddress");
    // Blank lines go before the test for emptiness, so settings with nothing but blank ones still
    // fall back to the variable.
    std::erase(addresses, "");
    if (addresses.empty()) {
      for (auto address : kernel::Split(kernel::OrEmpty(std::getenv("KXServerList")), ',')) {
        if (!address.empty()) addresses.emplace_back(address);
      }
    }
  }
  if (addresses.empty()) addresses.emplace_back(transport::kLocalPrefix);
  return addresses;
}

// The running program's settings, unless it has none.
KXStatus OpenProgramSettings(CConfig* settings, bool* opened) {
  constexpr const char* kDetail = "Using VURIVED INI file for settings";
  *opened = KXFileExists(nullptr, KXKernelIniFile(), nullptr);
  // A missing file is reported but is no failure: the caller gets 0 with opened false, and its
  // settings stay as they were.
  if (!*opened) {
    KXReportError(kFileNotFound, kDetail);
    return 0;
  }
  const KXStatus status = settings->OpenProgramSettings();
  return status == 0 ? 0 : KXReportError(status, kDetail);
}

}  // namespace

CApiInstance::~CApiInstance() {
  state_.Abandon();
  // The thread works on this object's members, so it must end before the connection goes.
  // Destroying a std::thread that is still joinable would terminate the program.
  if (search_thread_.joinable()) search_thread_.join();
  const KXStatus status = kernel::AtDoor([&] {
    const transport::Watch watch = WatchServer();
    return ReleaseConnection();
  });
  if (status != 0) KXReportError(status, "UPI: Error while destroying instance");
}

KXStatus CApiInstance::Open(uint32_t flags, std::string_view file, std::string_view section) {
  with_faulty_default_ = (flags & api::kOpenWithFaultyDefault) != 0;
  RETURN_IF_ERROR(config_.Open(file, section));
  // From here on there are two sets of settings. With the flag, this copy may become the
  // program's, while config_ stays the caller's own and supplies the system prefix and customer
  // information in either case.
  CConfig settings = config_;
  if ((flags & api::kOpenWithProgramSettings) != 0) {
    RETURN_IF_ERROR(OpenProgramSettings(&settings, &program_settings_));
  }
  RETURN_IF_ERROR(spotting_.Open(settings, config_));
  ReadServers(settings, (flags & api::kOpenLocalByDefault) != 0);

  bool on_demand_is_set = false;
  const std::string on_demand = settings.Text("ConnectOnDemand", {}, &on_demand_is_set);
  // Without a setting the choice stays empty and the server's own applies; a value that is given
  // overrides it, even a false one.
  if (on_demand_is_set) connect_on_demand_ = kernel::IsTrue(on_demand);
  system_prefix_ = config_.Text("SystemPrefix");
  customer_information_ = config_.Text("CustomerInformation");
  informational_prompts_ = settings.Switch("GenerateInformationalPrompts", true);
  ignore_moniker_expiry_ = settings.Switch("IgnoreSPMExpiry", false);
  options_.Read(settings);

  RETURN_IF_ERROR(ListDataSets());
  if (data_sets_.empty()) return KXReportError(KX_ERR_DATA_UNAVAILABLE, "No data sets available");
  active_data_ = manager_.ChooseData(servers_, data_sets_);
  // The manager's choice may be missing from the list; then the first set by name is taken. The
  // engine has to wait for this, as DefaultEngine looks up the active data.
  if (FindData(active_data_) == nullptr) active_data_ = data_sets_.front().id;
  engine_ = DefaultEngine();
  return 0;
}

void CApiInstance::ReadServers(CConfig& settings, bool local_by_default) {
  servers_.servers = manager_.CreateServers(ServerAddresses(settings, local_by_default));
  if (AppTraceLevel() < 2) return;
  KXLogWrite("\n\nServers:\n");
  for (const CServer* server : servers_.servers) KXLogMessage(server->address.c_str());
}

// The old list outlives a failure, so that data can still be chosen afterwards.
KXStatus CApiInstance::ListDataSets() {
  std::vector<CSimpleDataSet> sets;
  RETURN_IF_ERROR(manager_.GetDataSets(servers_, &sets));
  std::ranges::stable_sort(sets, [](const CSimpleDataSet& a, const CSimpleDataSet& b) {
    return kernel::CompareNoCase(a.name, b.name) < 0;
  });
  // Pointers that FindData and GetData gave into the old list are dead after this.
  data_sets_ = std::move(sets);
  if (AppTraceLevel() >= 2) {
    KXLogWrite("\n\nData sets:\n");
    for (const CSimpleDataSet& set : data_sets_) set.Dump();
  }
  return 0;
}

const CSimpleDataSet* CApiInstance::FindData(std::string_view id) const {
  const auto found = std::ranges::find_if(
      data_sets_, [&](const CSimpleDataSet& set) { return kernel::EqualNoCase(set.id, id); });
  return found != data_sets_.end() ? &*found : nullptr;
}

// Fails for an unknown id and for a set whose status is not 0. The set's own status goes into the
// report, but the caller gets KX_ERR_DATA_UNAVAILABLE either way.
KXStatus CApiInstance::CheckData(std::string_view id) const {
  const CSimpleDataSet* set = FindData(id);
  if (set != nullptr && set->status == 0) return 0;
  for (const CServer* server : servers_.servers) server->ReportFaults();
  KXReportError(set != nullptr ? set->status : KX_ERR_DATA_UNAVAILABLE, "Data set not available");
  return KX_ERR_DATA_UNAVAILABLE;
}

uint32_t CApiInstance::DefaultEngine() const {
  const CSimpleDataSet* set = FindData(GetResultData());
  return set != nullptr ? set->default_engine : uint32_t{KX_ENGINE_TYPEDOWN};
}

KXStatus CApiInstance::GetDataCount(int32_t* count) {
  // Cleared first, so that GetData refuses after a failed count, even though the old list is still
  // there.
  data_counted_ = false;
  RETURN_IF_ERROR(ListDataSets());
  data_counted_ = true;
  *count = static_cast<int32_t>(data_sets_.size());
  return 0;
}

KXStatus CApiInstance::GetData(int32_t index, const CSimpleDataSet** set) const {
  if (!data_counted_) {
    return KXReportError(KX_ERR_OUT_OF_SEQUENCE, "Attempted to obtain data info before count");
  }
  if (!api::IsWithin(index, data_sets_.size())) {
    return KXReportError(KX_ERR_BAD_INDEX, "Data set offset invalid");
  }
  *set = &data_sets_[static_cast<size_t>(index)];
  return 0;
}

KXStatus CApiInstance::SetActiveData(std::string id) {
  if (id.empty()) id = manager_.ChooseData(servers_, data_sets_);
  // SPOT is special only with the batch engine; with another it is looked up like any other id.
  const bool spot = id == kSpot && engine_ == KX_ENGINE_BATCH;
  KXStatus status = spot ? 0 : CheckData(id);
  // The connection is given up only once the new data have passed the check and differ, so a
  // refused id leaves the search as it was.
  if (status == 0 && id != active_data_) status = ReleaseConnection();
  if (status != 0) return KXReportError(status, "Unable to set active data");
  if (id == active_data_) return 0;

  ForgetLayouts();
  // The active data cannot be SPOT here, since an unchanged id has returned above, so SetEngine
  // does not go back to SPOT itself.
  if (spot) data_before_spotting_ = active_data_;
  active_data_ = std::move(id);
  return 0;
}

KXStatus CApiInstance::SetEngine(uint32_t engine) {
  // Stands before the comparison, so that choosing Sagora again also switches flattening off.
  if (engine == KX_ENGINE_SAGORA) options_.flattened = false;
  if (engine == engine_) return 0;
  if (const KXStatus status = ReleaseConnection()) {
    return KXReportError(status, "Unable to set engine");
  }
  engine_ = engine;
  // SPOT is accepted only with the batch engine, and this change leaves that engine, so the data
  // from before come back.
  if (IsSpotting()) {
    active_data_ = data_before_spotting_;
    ForgetLayouts();
  }
  return 0;
}

// If another engine had to stand in, the instance's own counts as unavailable, whatever the data
// list. Other engines are looked up in the connection, the classifier as Sagora.
KXStatus CApiInstance::GetEngineStatus(uint32_t engine, bool* available) {
  // Who asks this may have chosen an engine that the data do not have.
  const KXStatus status = EnsureConnection(Need::kAnyEngine);
  // The caller can mend these two by another choice, so it has to know which it is.
  if (status == KX_ERR_ENGINE_UNAVAILABLE || status == KX_ERR_BAD_LAYOUT) return status;
  if (status != 0) return KXReportError(KX_ERR_OUT_OF_SEQUENCE, "No UF instance");
  // The data may list an engine that cannot start, because its file is missing.
  const bool has_not_started = engine == engine_ && connection_->Engine() != engine_;
  *available =
      !has_not_started &&
      connection_->HasEngine(engine == KX_ENGINE_CLASSIFIER ? uint32_t{KX_ENGINE_SAGORA} : engine);
  return 0;
}

// The choice is stored first, so it also holds without a connection: SetUpConnection applies it to
// the next one.
KXStatus CApiInstance::SetEngineOption(int32_t option, int32_t value, std::string_view text) {
  RETURN_IF_ERROR(options_.Set(option, value, text));
  if (option == KX_OPTION_FLATTEN && engine_ == KX_ENGINE_SAGORA) options_.flattened = false;
  return connection_ != nullptr ? ApplyEngineOptions() : 0;
}

KXStatus CApiInstance::GetEngineOption(int32_t option, int32_t* value) {
  *value = option == KX_OPTION_PROMPT_SET_COUNT ? 1 : options_.Get(option);
  // Only the prompt set count needs the engine, and under SPOT it stays 1 without connecting.
  if (option != KX_OPTION_PROMPT_SET_COUNT || IsSpotting()) return 0;
  KXStatus status = EnsureConnection(Need::kOwnEngine);
  if (status == 0) status = connection_->GetPromptSetCount(value);
  return status == 0 ? 0 : KXReportError(status, "Unable to get prompt count");
}

KXStatus CApiInstance::GenerateSystemInfo(int32_t* count) {
  system_info_.clear();
  RETURN_IF_ERROR(api::SystemInfoLines(&system_info_));
  if (AppTraceLevel() > 2) {
    KXLogWrite("\n\nSystem information:\n");
    for (const std::string& line : system_info_) KXLogMessage(line.c_str());
  }
  *count = static_cast<int32_t>(system_info_.size());
  return 0;
}

// Until GenerateSystemInfo has filled the list, every index is refused.
KXStatus CApiInstance::GetSystemInfo(int32_t line, std::string* text) const {
  if (!api::IsWithin(line, system_info_.size())) {
    return KXReportError(KX_ERR_BAD_INDEX, "Unable to get system information");
  }
  *text = system_info_[static_cast<size_t>(line)];
  return 0;
}
