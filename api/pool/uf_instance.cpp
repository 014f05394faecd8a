// Opening a connection and choosing its data, engine and layout. Searching is in uf_searching.cpp.
#include "api/pool/uf_instance.h"

#include "api/pool/uf_status.h"
#include "engine/catalogue/everything.h"
#include "engine/transport/housekeeping/data_maps.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/transport.h"

namespace {

constexpr uint32_t kProgressInterval = 1000;  // milliseconds
constexpr std::string_view kLineCountKey = "AddressLineCount";

// The key prefixes under which a section has a layout; the empty one stands for all data.
std::vector<std::string> LayoutPrefixes(const KXIni& settings, const std::string& section) {
  std::vector<std::string> prefixes;
  if (kernel::EqualNoCase(section, "KXFormatPreview")) return prefixes;
  for (const std::string& key : kernel::IniKeys(settings, section.c_str())) {
    const size_t prefix = key.size() - std::min(key.size(), kLineCountKey.size());
    if (kernel::EqualNoCase(key.substr(prefix), kLineCountKey)) {
      prefixes.push_back(kernel::Upper(key.substr(0, prefix)));
    }
  }
  return prefixes;
}

bool HasLayouts(const KXIni& settings) {
  return std::ranges::any_of(kernel::IniSections(settings), [&](const std::string& section) {
    return !LayoutPrefixes(settings, section).empty();
  });
}

void LogConnectionEvent(const char* event, const CServer& server, const std::string& outcome,
                        const void* connection) {
  if (!KXComponentLogLevel(KXUPICONNECTION, api::kLogEvents)) return;
  KXComponentLog(
      api::kConnectionTag, event,
      kernel::Format("%.139s%s  %p", server.address.c_str(), outcome.c_str(), connection).c_str());
}

}  // namespace

void CUfInstance::LogCreation() const {
  if (!KXComponentLogLevel(KXUPICONNECTION, api::kLogDumps)) return;
  KXComponentLog(api::kConnectionTag, "---- New UF resource created - signature: ----");
  KXComponentLog(api::kResourceTag, GetSignature().Text().c_str());
}

KXStatus CUfInstance::Open(CServer& server, uint32_t open_value, const std::string& file,
                           const std::string& section) {
  open_value_ = open_value;
  io_reset_generation_ = server.Read().io_reset_generation;
  pending_error_ = 0;
  keeps_state_ = false;
  const KXStatus status =
      api::MapStatus(MapServerError(OpenFramework(server, file, section)), &status_flags_);
  if (status == 0) server_ = &server;
  LogConnectionEvent("Open connection", server,
                     status == 0 ? " OK" : " ERR:" + std::to_string(status), this);
  return status;
}

KXStatus CUfInstance::OpenFramework(const CServer& server, const std::string& file,
                                    const std::string& section) {
  RETURN_IF_ERROR(config_.Open(file, section));
  delimiter_ = config_.Text("SearchTermDelimiter", "|").c_str()[0];
  UFCreateInstance create{.catalogue = &catalogue::Everything(),
                          .server = server.address,
                          .startup_flags = open_value_,
                          .progress = [this](uint32_t code, const char*,
                                             uint32_t) { return !progress_ || progress_(code); },
                          .progress_interval = kProgressInterval,
                          .settings = config_.ini,
                          .section = section,
                          .unmatched_text_format = config_.Text("UnmatchedTextFormat")};
  if ((open_value_ & kProgramSettings) != 0) {
    CConfig program;
    RETURN_IF_ERROR(program.OpenProgramSettings());
    create.settings = program.ini;
    create.server_override = config_.ini;
    if (HasLayouts(config_.ini)) create.layouts = config_.ini;
  }
  RETURN_IF_ERROR(UFDispatch(create));

  UFHandles handles{create.instance.get()};
  RETURN_IF_ERROR(UFDispatch(handles));
  connect_on_demand_ =
      KXIniGetBool(handles.server_configuration, KXDefaultSection(), "ConnectOnDemand", false);
  layout_settings_ = create.layouts.value_or(handles.server_configuration);
  transport_ = handles.connection;
  framework_ = std::move(create.instance);
  return 0;
}

void CUfInstance::Close() {
  record.reset();
  selection_ = {};
  transport_ = nullptr;
  framework_.reset();
  if (CServer* server = server_.exchange(nullptr)) {
    (void)kernel::AtDoor([&] {
      LogConnectionEvent("Close connection", *server, {}, this);
      return 0;
    });
  }
}

bool CUfInstance::IsAlive() const {
  return IsOpen() && pending_error_ == 0 && COMDispatch(COMCheckIdle{transport_}) == 0;
}

KXStatus CUfInstance::NoteCallResult(KXStatus code, const char* failure) {
  // An engine may pass over the loss of its server, or call it a cancelled search.
  if (!transport_->Connected()) code = transport_->LastError();
  if (code == 0) return 0;
  const KXStatus result = code;
  code = MapServerError(code);
  if (IsServerError(code)) {
    pending_error_ = Server()->BookResult(code);
    valid = false;
  }
  code = api::MapStatus(code, &status_flags_);
  if (code == 0) return 0;
  // Of errors found on this side the server knows nothing.
  if (result == transport_->LastError()) {
    for (const auto& fault : Faults(result)) KXReportError(fault.code, fault.detail);
  }
  return KXReportError(code, failure);
}

KXStatus CUfInstance::GetInternalHandles(UFHandles* handles) {
  *handles = {Framework()};
  return Call(*handles, "UPI: Unable to get internal handles");
}

void CUfInstance::IoReset() { (void)UFDispatch(UFSetReplyStatus{Framework(), 1}); }

bool CUfInstance::IoResetReported() {
  UFReplyStatus reply{Framework()};
  return UFDispatch(reply) == 0 && reply.mark != 0;
}

KXStatus CUfInstance::GetCountries(std::shared_ptr<const HKCDataDetails>* details) {
  UFListDataSets list{Framework()};
  if (const KXStatus status = Call(list, "UPI: Unable to get list of countries")) {
    return KXReportError(status, "Retrieve data list");
  }
  *details = std::move(list.details);
  return 0;
}

KXStatus CUfInstance::OfferDataMaps(std::shared_ptr<const HKCDataDetails>* details) {
  if (!HKSHasDataMappings(config_.ini)) return 0;
  UFHandles handles{};
  RETURN_IF_ERROR(GetInternalHandles(&handles));
  KXStatus status = HKCDispatch(HKCReplaceDataMaps{handles.housekeeping, config_.ini});
  if (status == 0) status = HKCDispatch(HKCReloadDetails{handles.housekeeping});
  RETURN_IF_ERROR(NoteCallResult(status, nullptr));
  return GetCountries(details);
}

std::vector<kernel::ReportedError> CUfInstance::Faults(KXStatus result) {
  if (transport_->InProcess()) return {};  // it has reported them to the caller's own log
  UFHandles handles{Framework()};
  if (UFDispatch(handles) != 0) return {};
  HKCGetFaults request{handles.housekeeping, result};
  HKCDispatch(request);
  return request.faults;
}

KXStatus CUfInstance::SetCountry(const std::string& id, uint32_t* version) {
  constexpr KXStatus kUnknownToServer = -1;
  UFSelectCountry select{Framework(), id};
  const KXStatus status = UFDispatch(select);
  RETURN_IF_ERROR(NoteCallResult(status == kUnknownToServer ? KX_ERR_DATA_UNAVAILABLE : status,
                                 "UPI: Unable to set current country"));
  selection_ = {};
  *version = api::DateNumber(select.country.date);

  UFListEngines list{Framework()};
  RETURN_IF_ERROR(Call(list, "UPI: Unable to obtain the engine list"));
  selection_.engines = std::move(list.engines);
  return 0;
}

bool CUfInstance::HasEngine(uint32_t engine) const {
  return std::ranges::count(selection_.engines, engine, &UFListEngines::Engine::number) != 0;
}

KXStatus CUfInstance::SetEngine(uint32_t engine) {
  if (engine == selection_.engine) return 0;
  selection_.engine = framework::kNoEngine;
  RETURN_IF_ERROR(Call(UFSetEngine{Framework(), engine}, "UPI: Unable to set search engine"));
  selection_.engine = engine;
  return 0;
}

// Callers have "all" as the first typedown mode, the framework as the last.
KXStatus CUfInstance::SetEngineOptions(XEngineSettings& settings) {
  constexpr uint32_t kModes = 4;
  UFSetOptions set{Framework(),
                   {.dwThreshold = settings.threshold,
                    .dwTimeout = settings.timeout,
                    .dwFuzzyness = settings.intensity,
                    .dwTDMode = (settings.typedown_mode + kModes - 1) % kModes}};
  RETURN_IF_ERROR(Call(set, "UPI: Unable to set engine options"));
  UFGetOptions get{Framework()};
  RETURN_IF_ERROR(Call(get));
  settings = {.threshold = get.options.dwThreshold,
              .timeout = get.options.dwTimeout,
              .intensity = get.options.dwFuzzyness,
              .typedown_mode = (get.options.dwTDMode + 1) % kModes,
              .engine_value = get.options.allowed_modes};
  return 0;
}

KXStatus CUfInstance::SetCustomerInfo(std::string_view text) {
  return Call(UFSetCustomerInfo{Framework(), text}, "UPI: Unable to set the customer information");
}

KXStatus CUfInstance::GetLayouts(std::shared_ptr<const std::vector<XLayoutInfo>>* layouts) {
  if (selection_.layouts == nullptr) {
    KXAllocating what("UPI: Unable to allocate layout information");
    UFListLayouts list{Framework()};
    RETURN_IF_ERROR(Call(list, "UPI: Unable to obtain layout names"));
    selection_.layouts = std::make_shared<std::vector<XLayoutInfo>>(std::move(list.layouts));
  }
  *layouts = selection_.layouts;
  return 0;
}

std::vector<CUfInstance::XLayoutInfo> CUfInstance::GetConfiguredLayouts(
    std::span<const CSimpleDataSet> data) {
  KXIni settings = layout_settings_;
  KXIniSetKeyPrefix(settings, nullptr);
  KXIniSetMode(settings, kIniNoDefault);
  std::vector<XLayoutInfo> layouts = {{"( Orvo standard layout )", ""}};
  for (const std::string& section : kernel::IniSections(settings)) {
    for (const std::string& prefix : LayoutPrefixes(settings, section)) {
      if (!prefix.empty() && std::ranges::count(data, prefix, &CSimpleDataSet::id) == 0) continue;
      const std::string key = prefix + "Comment";
      layouts.push_back({section, kernel::IniValue(settings, section.c_str(), key.c_str())});
      break;
    }
  }
  return layouts;
}

KXStatus CUfInstance::SetLayoutName(const std::string& name, std::shared_ptr<const XLayout>* layout,
                                    std::string* objection) {
  objection->clear();
  const bool is_active = selection_.layout != nullptr &&
                         (name == selection_.layout_asked_for || name == selection_.layout->name);
  if (!is_active) {
    KXAllocating what("UPI: Unable to create new layout line");
    selection_.layout.reset();
    const std::string failure = "UPI: Unable to set the layout: " + name;
    UFSetLayout set{Framework(), name};
    const KXStatus status = Call(set, failure.c_str());
    *objection = std::move(set.objection);
    RETURN_IF_ERROR(status);
    auto active = std::make_shared<XLayout>(XLayout{Framework()});
    RETURN_IF_ERROR(Call(*active, "UPI: Unable to obtain current layout"));
    selection_.layout_asked_for = name;
    selection_.layout = std::move(active);
  }
  *layout = selection_.layout;
  return 0;
}
