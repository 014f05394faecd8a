// How an instance borrows a connection, makes it its own, and gives it back; and what callers ask
// of it before they search.
#include "api/instance/api_instance.h"
#include "api/pool/uf_status.h"

transport::Watch CApiInstance::WatchServer() {
  return transport::Watch([this] { return state_.IsOverdue(); });
}

KXStatus CApiInstance::EnsureConnection(Need need) {
  if (connection_ != nullptr) {
    if (need == Need::kAnyEngine || connection_->Engine() == engine_) return 0;
    RETURN_IF_ERROR(ReleaseConnection());
  }
  const KXStatus status = Connect(engine_);
  if (need == Need::kAnyEngine && status != 0) return ConnectAnother(status);
  RETURN_IF_ERROR(status);
  if (list_source_ != ListSource::kNone) return 0;

  state_.Finish({});  // the error of an earlier search is past
  const KXStatus listed = kernel::AtDoor([&] { return MakeInitialList(); });
  if (listed != 0) ReleaseConnection();
  return listed;
}

// When the instance's engine fails with the status.
KXStatus CApiInstance::ConnectAnother(KXStatus status) {
  if (api::LacksEngine(status)) status = Connect(DefaultEngine());
  // Typedown needs nothing but the addresses: it starts also where a file of the others is missing.
  return status == KX_ERR_DATA_UNAVAILABLE ? Connect(KX_ENGINE_TYPEDOWN) : status;
}

KXStatus CApiInstance::Connect(uint32_t engine, std::optional<KXDate> release) {
  api::ConnectionRequest request{config_.file, config_.section, GetResultData(), release, engine};
  request.options.state_restore = options_.stateless;
  if (with_faulty_default_) request.options.open_value &= ~CUfInstance::kUsualOpenValue;
  if (program_settings_) request.options.open_value |= CUfInstance::kProgramSettings;
  if (engine == KX_ENGINE_BATCH) {
    if (!spotting_.IsOpen()) return api::RefuseWithoutCountryFile();
    if (!program_settings_) request.options.open_value |= CUfInstance::kBatchWork;
  }
  RETURN_IF_ERROR(manager_.Connect(request, servers_, &connection_));

  const KXStatus status = kernel::AtDoor([&] { return SetUpConnection(); });
  if (status != 0) ReleaseConnection();
  return status;
}

// Everything that the last borrower may have chosen is chosen anew.
KXStatus CApiInstance::SetUpConnection() {
  if (connect_on_demand_) connection_->persistent = !*connect_on_demand_;
  connection_->SetProgressCallback([this](uint32_t code) { return OnProgress(code); });
  RETURN_IF_ERROR(ReadLayouts());
  if (GetResultData().empty()) {
    // The connection's data are arbitrary and need not have the caller's layout.
    RETURN_IF_ERROR(connection_->SetLayoutName({}, &layout_, &layout_objection_));
  } else {
    RETURN_IF_ERROR(ApplyLayout(layout_name_));
  }
  RETURN_IF_ERROR(ApplyEngineOptions());
  return connection_->SetCustomerInfo(customer_information_);
}

KXStatus CApiInstance::ReadLayouts() {
  layouts_.reset();
  if (GetResultData().empty()) {
    layouts_ = std::make_shared<std::vector<CUfInstance::XLayoutInfo>>(
        connection_->GetConfiguredLayouts(data_sets_));
  } else {
    RETURN_IF_ERROR(connection_->GetLayouts(&layouts_));
  }
  if (AppTraceLevel() < 2) return 0;
  KXLogWrite("\n\nLayouts:\n");
  for (const auto& [name, comment] : *layouts_) {
    KXLogWrite(("\nName:      " + name + "\nComment:  " + comment + "\n\n").c_str());
  }
  return 0;
}

// An engine without a prompt, as typedown is, has to begin its search before the first key comes.
KXStatus CApiInstance::MakeInitialList() {
  CUfInstance::XPrompt prompt;
  RETURN_IF_ERROR(connection_->GetPrompt(&prompt));
  if (!prompt.text.empty()) return 0;
  return Start(false, [&] {
    RETURN_IF_ERROR(SearchWorker({}));
    return connection_->Refine({});
  });
}

KXStatus CApiInstance::ApplyEngineOptions() {
  constexpr uint32_t kStreetsOnly = 1;  // the typedown mode that all data have
  CUfInstance::XEngineSettings& settings = options_.engine;
  KXStatus status = connection_->SetEngineOptions(settings);
  if (status == framework::kWrongOption && settings.typedown_mode != kStreetsOnly) {
    settings.typedown_mode = kStreetsOnly;
    status = connection_->SetEngineOptions(settings);
  }
  RETURN_IF_ERROR(status);

  if (!std::exchange(refresh_pending_, false) || list_source_ != ListSource::kFramework) return 0;
  list_moniker_.clear();
  return Start(false, [&] { return connection_->Refine(refined_text_); });
}

bool CApiInstance::OnProgress(uint32_t code) {
  namespace progress = framework::progress;
  if (code == progress::kOptionsChanged) refresh_pending_ = true;
  return (code != progress::kSearching && code != progress::kScanning) || state_.MayGoOn();
}

KXStatus CApiInstance::ReleaseConnection(KXStatus result) {
  KXStatus status = 0;
  if (connection_ != nullptr) {
    // Nothing is lost with a connection that broke while its search was ended.
    status = connection_->EndSearch();
    if (connection_->PendingError() != 0) status = 0;
    connection_->SetProgressCallback(nullptr);
    connection_.reset();
  }
  layout_.reset();
  spotted_data_.clear();
  list_source_ = ListSource::kNone;
  results_.clear();
  list_moniker_.clear();
  refined_text_.clear();
  refresh_pending_ = false;
  formatted_ = {};
  raw_elements_.clear();
  if (status != 0) KXReportError(status, "Unable to end search successfully");
  state_.Finish({.result = result});
  return status;
}

void CApiInstance::DropBrokenConnection() {
  if (connection_ == nullptr || connection_->PendingError() == 0) return;
  KXReportError(connection_->PendingError(),
                "Unrecoverable error occurred, unable to continue search");
  ReleaseConnection();
}

KXStatus CApiInstance::GetInternalHandles(api::InternalHandles* handles) {
  RETURN_IF_ERROR(EnsureConnection(Need::kOwnEngine));
  UFHandles found{};
  RETURN_IF_ERROR(connection_->GetInternalHandles(&found));
  *handles = {found.connection, found.server_configuration, found.housekeeping};
  return 0;
}

// A caller whose layout is wrong needs the list most.
KXStatus CApiInstance::GetLayouts(std::span<const CUfInstance::XLayoutInfo>* layouts) {
  if (layouts_ == nullptr) {
    const KXStatus status = EnsureConnection(Need::kAnyEngine);
    if (status != 0 && (status != KX_ERR_BAD_LAYOUT || layouts_ == nullptr)) return status;
  }
  *layouts = *layouts_;
  return 0;
}

KXStatus CApiInstance::GetCurrentLayout(const CUfInstance::XLayout** layout) {
  RETURN_IF_ERROR(EnsureConnection(Need::kAnyEngine));
  *layout = layout_.get();
  return 0;
}

KXStatus CApiInstance::GetActiveLayout(std::string* name) {
  if (layout_name_.empty()) RETURN_IF_ERROR(EnsureConnection(Need::kAnyEngine));
  *name = layout_name_;
  return 0;
}

KXStatus CApiInstance::SetActiveLayout(const std::string& name) {
  layout_objection_.clear();
  if (connection_ == nullptr || GetResultData().empty()) {
    layout_name_ = name;
  } else {
    RETURN_IF_ERROR(ApplyLayout(name));
    RETURN_IF_ERROR(RenewDetails());
  }
  layout_chosen_ = true;
  return 0;
}

// Of a verified address, what its lines have no room for is unused input.
KXStatus CApiInstance::RenewDetails() {
  const bool verifies = engine_ == KX_ENGINE_BATCH || engine_ == KX_ENGINE_VERIFICATION;
  if (!verifies || list_source_ != ListSource::kFramework) return 0;
  for (size_t i = 0; i < results_.size(); ++i) {
    XResult renewed;
    RETURN_IF_ERROR(connection_->GetResult(static_cast<int32_t>(i), &renewed));
    results_[i].unmatched = std::move(renewed.unmatched);
    results_[i].information = std::move(renewed.information);
  }
  return 0;
}

KXStatus CApiInstance::ApplyLayout(const std::string& name) {
  RETURN_IF_ERROR(connection_->SetLayoutName(name, &layout_, &layout_objection_));
  layout_name_ = layout_->name;
  return 0;
}

// The next data have layouts of their own, and perhaps another default.
void CApiInstance::ForgetLayouts() {
  layouts_.reset();
  if (!layout_chosen_) layout_name_.clear();
}

KXStatus CApiInstance::GetSearched(bool* searched) {
  RETURN_IF_ERROR(EnsureConnection(Need::kOwnEngine));
  *searched = (state_.Copy().flags & KX_STATE_REFINING) != 0;
  return 0;
}

// They are asked for each time, because every step changes them. A pick list has a single line.
KXStatus CApiInstance::ReadPrompts(std::vector<CUfInstance::XPrompt>* lines) {
  if (!IsSpotting()) RETURN_IF_ERROR(EnsureConnection(Need::kOwnEngine));
  if (connection_ == nullptr) return api::RefuseWithoutCountryFile();
  if (list_source_ != ListSource::kNone) return connection_->GetPrompt(&lines->emplace_back());
  return connection_->GetPromptLinesFor(options_.PromptSelector(), lines);
}

KXStatus CApiInstance::GetPromptLineCount(int32_t* count) {
  std::vector<CUfInstance::XPrompt> lines;
  const KXStatus status = IsSpotting() ? api::RefuseWithoutCountryFile() : ReadPrompts(&lines);
  if (status != 0) return KXReportError(status, "Unable to get prompt count");
  *count = static_cast<int32_t>(lines.size());
  return 0;
}

KXStatus CApiInstance::GetPrompt(int32_t line, CUfInstance::XPrompt* prompt) {
  std::vector<CUfInstance::XPrompt> lines;
  KXStatus status = ReadPrompts(&lines);
  if (status == 0 && !api::IsWithin(line, lines.size())) {
    status = KXReportError(KX_ERR_BAD_INDEX, "Prompt index exceeds range");
  }
  if (status != 0) return KXReportError(status, "Unable to get prompt");
  *prompt = std::move(lines[static_cast<size_t>(line)]);
  return 0;
}
