// Searches, refinements and steps. Each is a move on the connection followed by the reading of the
// new pick list, in the caller's thread or in one of the instance.
#include "api/instance/api_instance.h"
#include "api/instance/system_commands.h"
#include "api/pool/uf_status.h"
#include "kernel/thread.h"

namespace {

constexpr const char* kUnrecoverable = "Unrecoverable error occurred, unable to continue search";
constexpr char kNoCountryMatchType = 'C';

// The answer of the batch engine to an address for which there are no data.
CUfInstance::XResult MakeNoSpotResult() {
  constexpr uint32_t kPostcodeType = 0, kMatchType = 1, kLastType = 7;
  CUfInstance::XResult result{
      .text = kernel::Format("Match type '%c', confidence '0'", kNoCountryMatchType),
      .flags = api::ResultFlags(0),
      .information = {{kPostcodeType, std::string()}, {kMatchType, uint32_t{kNoCountryMatchType}}}};
  for (uint32_t type = kMatchType + 1; type <= kLastType; ++type) {
    result.information.push_back({type, 0u});
  }
  return result;
}

}  // namespace

KXStatus CApiInstance::Search(std::string_view text) {
  if (IsSpotting()) {
    RETURN_IF_ERROR(SpotData(text));
    if (spotted_data_.empty()) {
      ShowOwnList(ListSource::kNoSpot, {MakeNoSpotResult()});
      return 0;
    }
  }
  if (list_source_ == ListSource::kSystemCommand) return 0;
  RETURN_IF_ERROR(EnsureConnection(Need::kOwnEngine));

  if (list_source_ == ListSource::kFramework) {
    refined_text_ = text;
    return Start(options_.async_refine, [this] { return connection_->Refine(refined_text_); });
  }
  // Commands stay in the caller's thread, whose errors one of them lists.
  if (const auto word = api::CommandWord(text, system_prefix_, connection_->Delimiter())) {
    return ShowSystemCommand(*word);
  }
  return Start(options_.async_search,
               [this, own_text = std::string(text)] { return SearchWorker(own_text); });
}

KXStatus CApiInstance::SearchWorker(const std::string& text) {
  CUfInstance::XSearchParameters parameters = options_.SearchParameters(informational_prompts_);
  if (parameters.constraint.empty()) RETURN_IF_ERROR(ReadConstraint(&parameters.constraint));
  return connection_->Search(text, parameters);
}

// The settings stay as they were when the instance was opened, but the data have one each.
KXStatus CApiInstance::ReadConstraint(std::string* constraint) {
  if (constrained_data_ == GetResultData()) {
    *constraint = constraint_;
    return 0;
  }
  CConfig settings = config_;
  KXIniSetKeyPrefix(settings.ini, GetResultData().c_str());
  KXIniSetMode(settings.ini, kIniPlainKeysToo);
  const std::string value = settings.Text("Constraint");
  if (!value.empty() && !KXStrMatch("???,*", value.c_str())) {
    return KXReportError(
        KX_ERR_BAD_PARAMETER,
        "Constraint incorrect. Expecting 'ElementCode,Constraint' e.g. L11,NY,MA: '" + value + "'");
  }
  constraint_ = value.empty() ? "" : GetResultData() + "," + value;
  constrained_data_ = GetResultData();
  *constraint = constraint_;
  return 0;
}

// Ends the last search. The spotted data stay empty when none fit.
KXStatus CApiInstance::SpotData(std::string_view text) {
  if (!spotting_.IsOpen()) return api::RefuseWithoutCountryFile();
  RETURN_IF_ERROR(ReleaseConnection());
  ForgetLayouts();
  std::string id;
  RETURN_IF_ERROR(spotting_.Choose(text, data_sets_, &id));
  if (!id.empty()) {
    KXStatus status = CheckData(id);
    if (status == 0) {
      spotted_data_ = id;
      status = EnsureConnection(Need::kOwnEngine);
      // Some countries are verified only while a person is there to answer.
      if (status != KX_ERR_ENGINE_UNAVAILABLE) RETURN_IF_ERROR(status);
    }
    if (status != 0) {
      KXReportError(status, "Unable to switch to spotted data");
      spotted_data_.clear();
    }
  }
  if (KXComponentLogLevel(KXUPISEARCH, api::kLogEvents)) {
    const std::string no_spot = kernel::Format("No Spot - Match success '%c'", kNoCountryMatchType);
    KXComponentLog(api::kSearchTag, "Country Spotting",
                   (spotted_data_.empty() ? no_spot : spotted_data_).c_str());
  }
  return 0;
}

KXStatus CApiInstance::ShowSystemCommand(std::string_view word) {
  constexpr size_t kLongestLine = 255;
  std::vector<std::string> lines;
  RETURN_IF_ERROR(api::RunSystemCommand(word, manager_, servers_.servers, &lines));
  KXAllocating what("allocating system info result");
  std::vector<XResult> entries;
  for (const std::string& line : lines) entries.push_back({line.substr(0, kLongestLine)});
  ShowOwnList(ListSource::kSystemCommand, std::move(entries));
  return 0;
}

void CApiInstance::ShowOwnList(ListSource source, std::vector<XResult> entries) {
  list_source_ = source;
  results_ = std::move(entries);
  const auto count = static_cast<uint32_t>(results_.size());
  state_.Finish({.phase = Phase::kResults,
                 .size = count,
                 .potential = count,
                 .flags = source == ListSource::kSystemCommand ? uint32_t{KX_STATE_REFINING} : 0});
}

KXStatus CApiInstance::StepIn(int32_t entry) {
  const XResult* result = nullptr;
  RETURN_IF_ERROR(GetResult(entry, &result));
  if ((result->flags & KX_RESULT_CAN_STEP) == 0 || list_source_ != ListSource::kFramework) {
    return KXReportError(KX_ERR_BAD_STEP, "Result is not suitable for stepping into");
  }
  refined_text_.clear();
  list_moniker_.clear();
  return Start(options_.async_step_in, [this, entry] { return connection_->StepIn(entry); });
}

KXStatus CApiInstance::StepOut() {
  KXStatus refusal = 0;
  if (list_source_ == ListSource::kNone) {
    refusal = KXReportError(KX_ERR_OUT_OF_SEQUENCE, "Search has not been performed");
  } else if ((state_.Copy().flags & KX_STATE_CAN_STEP_OUT) == 0) {
    refusal = KXReportError(KX_ERR_BAD_STEP, "Unable to step out from this picklist");
  }
  if (refusal != 0) {
    ReleaseConnection();
    return KXReportError(refusal, kUnrecoverable);
  }
  refined_text_.clear();
  list_moniker_.clear();
  return Start(false, [this] { return connection_->StepOut(); });
}

KXStatus CApiInstance::Start(bool asynchronous, Move move) {
  if (search_thread_.joinable()) search_thread_.join();  // it has finished its search
  api::XSearchState before = asynchronous ? state_.Copy() : api::XSearchState();
  state_.Begin(options_.engine.timeout);
  if (!asynchronous) return Complete(move);

  try {
    search_thread_ = std::thread([this, own_move = std::move(move)] {
      const KXThreadAttachment attachment;
      const transport::Watch watch = WatchServer();
      (void)Complete(own_move);  // the state has the result
    });
  } catch (const std::bad_alloc&) {
    state_.Finish(std::move(before));
    throw;
  } catch (const std::exception& error) {
    state_.Finish(std::move(before));
    return KXReportError(kThreadNotStarted, error.what());
  }
  return 0;
}

// The state changes last: from then on other threads may use the instance.
KXStatus CApiInstance::Complete(const Move& move) {
  api::XSearchState outcome;
  const KXStatus status = kernel::AtDoor([&] {
    connection_->TakeStatusFlags();  // those of earlier calls
    RETURN_IF_ERROR(move());
    return BuildResults(&outcome);
  });
  if (status == 0) {
    state_.Finish(std::move(outcome));
  } else {
    KXReportError(status, kUnrecoverable);
    ReleaseConnection(status);
  }
  return status;
}

KXStatus CApiInstance::BuildResults(api::XSearchState* outcome) {
  KXAllocating what("UPI: Unable to create new result");
  CUfInstance::XResultCount counted;
  RETURN_IF_ERROR(
      connection_->GetResultCount(options_.stateless && list_moniker_.empty(), &counted));
  if (!counted.moniker.empty()) list_moniker_ = std::move(counted.moniker);
  const bool is_cut = engine_ == KX_ENGINE_VERIFICATION && options_.flattened &&
                      options_.limit_verification_matches &&
                      counted.count > options_.maximum_matches;

  list_source_ = ListSource::kFramework;
  results_have_monikers_ = options_.stateless;
  results_.clear();
  results_.resize(is_cut ? options_.maximum_matches : counted.count);
  for (size_t i = 0; i < results_.size(); ++i) {
    RETURN_IF_ERROR(connection_->GetResult(static_cast<int32_t>(i), &results_[i]));
    if (engine_ == KX_ENGINE_SAGORA) results_[i].score = 0;
  }

  const bool can_step = !results_.empty() && (results_.front().flags & KX_RESULT_CAN_STEP) != 0;
  *outcome = {.phase = Phase::kResults,
              .size = static_cast<uint32_t>(results_.size()),
              .potential = counted.potential,
              .flags = KX_STATE_REFINING | (is_cut ? KX_STATE_CONTINUE_TYPING : 0) |
                       connection_->TakeStatusFlags() | api::HintFlags(counted.hints, can_step),
              .verify_level = api::VerifyLevel(counted.hints),
              .moniker = list_moniker_};
  return 0;
}

KXStatus CApiInstance::GetSearchState(api::XSearchState* state) {
  // Connecting would wipe out the error of a search before the caller has seen it.
  const auto is_idle = [&] {
    *state = state_.Copy();
    return state->phase == Phase::kNoSearch && state->result == 0;
  };
  if (!is_idle()) return 0;
  const std::unique_lock use(use_lock_, std::try_to_lock);
  if (!use || !is_idle()) return 0;
  RETURN_IF_ERROR(EnsureConnection(Need::kOwnEngine));
  *state = state_.Copy();
  return 0;
}

KXStatus CApiInstance::EndSearch() {
  state_.Cancel(true);
  std::lock_guard use(use_lock_);
  state_.Cancel(true);  // one that was started before the lock was had
  return ReleaseConnection();
}
