#include "apps/zelfind/engine/univ_interface.h"

#include <tuple>
#include <type_traits>
#include <utility>

#include "apps/zelfind/engine/univ_messages.h"
#include "gui/framework/base/exception.h"

namespace {

CThreadMessageSwitch& Messages() { return CThreadMessageSwitch::Instance(); }

std::unique_ptr<CUnivTM> Request(const zelfind::MessageKind& kind,
                                 std::function<void(CUnivCore&)> work) {
  return std::make_unique<CUnivTM>(kind, std::move(work));
}

void RequireEngine(gui::ReceiverHandle core) {
  if (core == 0) throw COrvoException(kEngineNotConnected, false, text::kNotConnectedToServer);
}

}  // namespace

CUnivInterface::CUnivInterface() : handle_(Messages().AddReceiver(*this)) {
  Messages().SetErrorReceiver(handle_);
  Messages().ReleaseReceiver(handle_);
}

CUnivInterface::~CUnivInterface() {
  SetSink(nullptr);
  Close();
  Messages().RemoveReceiver(handle_);
}

void CUnivInterface::SetSink(IUnivEventSink* sink) {
  const std::lock_guard guard(sink_lock_);
  sink_ = sink;
}

void CUnivInterface::OnMessagePosted() {
  const std::lock_guard guard(sink_lock_);
  if (sink_ != nullptr) sink_->OnMessagePosted();
}

// The window is to show what the failure has left.
bool CUnivInterface::AcceptRequest(CThreadMessage& message) {
  if (message.GetType() == CThreadMessageErrorReport::kType) Refresh();
  return true;
}

void CUnivInterface::Post(Message message) {
  if (message->kind.needs_engine) RequireEngine(core_handle_);
  message->refresh = [this] { Refresh(); };
  const zelfind::MessageKind& kind = message->kind;
  const gui::ReceiverHandle reply_to = kind.reply != zelfind::MessageKind::kNone ? handle_ : 0;
  const bool is_queued = Messages().PostMessage(core_handle_, std::move(message), reply_to) != 0;
  // A request that was dropped brings no state, so it must not put the one under way out of date.
  if (is_queued && kind.Refreshes()) ++changes_posted_;
}

// The answer is shared with the message: an error report can end the wait before the work is done.
template <typename Kind, typename Work>
auto CUnivInterface::Ask(const Kind& kind, Work work) {
  const auto answer = std::make_shared<std::invoke_result_t<Work, CUnivCore&>>();
  Post(Request(kind, [answer, work](CUnivCore& core) { *answer = work(core); }));
  WaitForCore();
  return std::move(*answer);
}

bool CUnivInterface::Open(const std::string& program_file, const std::string& explicit_file,
                          const std::string& section, const std::string& country,
                          bool strict_country, int engine) {
  Close();
  core_ = std::make_unique<CUnivCore>();
  core_handle_ = core_->Handle();
  Post(Request(zelfind::CUnivTMOpen, [=](CUnivCore& core) {
    core.Open(program_file, explicit_file, section, country, strict_country, engine);
  }));
  return WaitForCore();
}

bool CUnivInterface::Close(uint32_t longest_wait) {
  const auto wait_past_failures = [&] {
    for (;;) {
      try {
        return WaitForCore(longest_wait);
      } catch (const COrvoException&) {
        // Nobody cares any more for what has failed.
      }
    }
  };
  if (core_ == nullptr) return true;
  CancelAll();
  if (!wait_past_failures()) return false;
  Post(Request(zelfind::CUnivTMClose, &CUnivCore::Close));
  if (!wait_past_failures()) return false;
  core_handle_ = 0;
  core_.reset();
  Messages().FlushMessages(handle_);
  return true;
}

void CUnivInterface::Refresh() {
  if (defer_refresh_) {
    refresh_pending_ = true;
    return;
  }
  const auto state = std::make_shared<CUnivState>();
  Message message =
      Request(zelfind::CUnivTMGetState, [state](CUnivCore& core) { *state = core.GetState(); });
  // A state from before the last request would overwrite what was typed since, and end the wait
  // for that request early. It can be dropped, because the request brings a state of its own.
  message->on_success = [this, state, changes_known = changes_posted_] {
    if (changes_known == changes_posted_) TakeState(*state);
  };
  message->instead_of_report = [] {};
  Post(std::move(message));
}

void CUnivInterface::TakeState(CUnivState& state) {
  const uint64_t number = ++states_taken_;
  if (sink_ != nullptr) sink_->OnStateChanged(state);
  // A sink that waits for the engine may have been given a newer state meanwhile.
  if (number == states_taken_) state_ = std::move(state);
}

void CUnivInterface::BeginDeferRefresh() {
  defer_refresh_ = true;
  refresh_pending_ = false;
}

void CUnivInterface::EndDeferRefresh() {
  defer_refresh_ = false;
  if (std::exchange(refresh_pending_, false)) Refresh();
}

void CUnivInterface::CancelAll() {
  RequireEngine(core_handle_);
  Messages().FlushMessages(core_handle_);
  Refresh();
}

void CUnivInterface::DispatchPending() { Messages().DispatchPending(handle_); }

bool CUnivInterface::WaitForCore(uint32_t timeout) {
  return Messages().WaitForIdle(handle_, core_handle_, timeout);
}

void CUnivInterface::Reset(KXStatus code) {
  Post(Request(zelfind::CUnivTMReset, [code](CUnivCore& core) { core.Reset(code); }));
}

void CUnivInterface::EndSearch() {
  Post(Request(zelfind::CUnivTMEndSearch, &CUnivCore::EndSearch));
}

void CUnivInterface::ForgetFailure() {
  Post(Request(zelfind::CUnivTMForgetFailure, &CUnivCore::ForgetFailure));
}

void CUnivInterface::ChangeDatabase(const std::string& country, int engine,
                                    const std::string& text) {
  Post(Request(zelfind::CUnivTMChangeDatabase,
               [=](CUnivCore& core) { core.ChangeDatabase(country, engine, text); }));
}

void CUnivInterface::FollowRequest(const std::string& country, int engine,
                                   const std::string& text) {
  const auto answer = std::make_shared<KXStatus>();
  Message message = Request(zelfind::CUnivTMFollowRequest, [=](CUnivCore& core) {
    *answer = core.ChangeDatabase(country, engine, text);
  });
  last_data_result_ = 0;
  message->on_success = [this, answer] { last_data_result_ = *answer; };
  Post(std::move(message));
}

void CUnivInterface::SetInitialEngine() {
  Post(Request(zelfind::CUnivTMSetInitialEngine, &CUnivCore::SetInitialEngine));
}

void CUnivInterface::SetLayout(const std::string& name) {
  const auto answer = std::make_shared<std::pair<KXStatus, std::string>>(kInvalidLayoutName, "");
  Message message = Request(zelfind::CUnivTMSetLayout, [=](CUnivCore& core) {
    answer->first = core.SetLayout(name, &answer->second);
  });
  message->subject = name;
  last_layout_result_ = 0;
  layout_objection_.clear();
  message->on_success = [this, answer] {
    std::tie(last_layout_result_, layout_objection_) = *answer;
  };
  Post(std::move(message));
}

void CUnivInterface::NewSearchText(const std::string& text) {
  RequireEngine(core_handle_);
  state_.search_text = text;
  state_.search_flags |= KX_STATE_SEARCHING;
  Messages().CancelMessages(core_handle_, zelfind::CUnivTMNewSearchText.type);
  Post(Request(zelfind::CUnivTMNewSearchText, [=](CUnivCore& core) { core.NewSearchText(text); }));
}

void CUnivInterface::RedoSearchWithStar() {
  Post(Request(zelfind::CUnivTMRedoSearchWithStar, &CUnivCore::RedoSearchWithStar));
}

void CUnivInterface::NewPicklistSelection(int index, const std::string& text) {
  Post(Request(zelfind::CUnivTMNewPicklistSelection,
               [=](CUnivCore& core) { core.NewPicklistSelection(index, text); }));
}

void CUnivInterface::SelectFinalAddress(int index, const std::string& text) {
  Post(Request(zelfind::CUnivTMSelectFinalAddress,
               [=](CUnivCore& core) { core.SelectFinalAddress(index, text); }));
}

void CUnivInterface::StepOut(int count) {
  Post(Request(zelfind::CUnivTMStepOut, [count](CUnivCore& core) { core.StepOut(count); }));
}

void CUnivInterface::OneLineAddress(int index) {
  const auto address = std::make_shared<std::string>();
  Message message = Request(zelfind::CUnivTMOneLineAddress,
                            [=](CUnivCore& core) { *address = core.OneLineAddress(index); });
  message->on_success = message->instead_of_report = [this, address] {
    if (sink_ != nullptr) sink_->OnOneLineAddress(*address);
  };
  Post(std::move(message));
}

void CUnivInterface::NotifyFinalAddressLineChange(int line, const std::string& text) {
  Post(Request(zelfind::CUnivTMNotifyFinalAddressLineChange,
               [=](CUnivCore& core) { core.NotifyLineChange(line, text); }));
}

void CUnivInterface::SetEngineOption(int option, int value) {
  Post(Request(zelfind::CUnivTMSetEngineOption,
               [=](CUnivCore& core) { core.SetEngineOption(option, value); }));
  WaitForCore();
}

std::vector<XLayoutDescription> CUnivInterface::GetLayouts() {
  return Ask(zelfind::CUnivTMGetLayouts,
             [](CUnivCore& core) { return core.Engine().GetLayouts(); });
}

int CUnivInterface::GetNumExamples() {
  return Ask(zelfind::CUnivTMGetNumExamples,
             [](CUnivCore& core) { return core.Engine().GetExampleCount(); });
}

std::vector<XFinalAddressLine> CUnivInterface::GetExampleAddress(int number, std::string& comment) {
  auto [lines, about] = Ask(zelfind::CUnivTMGetExampleAddress, [number](CUnivCore& core) {
    std::pair<std::vector<XFinalAddressLine>, std::string> example;
    example.first = core.Engine().FormatExample(number, example.second);
    return example;
  });
  comment = about;
  return lines;
}

std::vector<XRawElement> CUnivInterface::GetRawElements(int index) {
  return Ask(zelfind::CUnivTMGetRawElements,
             [index](CUnivCore& core) { return core.GetRawElements(index); });
}

KXIni CUnivInterface::GetLegacyHandles() {
  return Ask(zelfind::CUnivTMGetLegacyHandles,
             [](CUnivCore& core) { return core.Engine().GetLegacyHandles(); });
}

// The engine knows of no customers.
std::string CUnivInterface::GetCustomerID() {
  return Ask(zelfind::CUnivTMGetCustomerID, [](CUnivCore&) { return std::string(); });
}

bool CUnivInterface::SplitFinalAddressLine(int line, int position, bool forced) {
  return !Ask(zelfind::CUnivTMSplitFinalAddressLine,
              [=](CUnivCore& core) { return core.SplitLine(line, position, forced); });
}

bool CUnivInterface::JoinFinalAddressLines(int line, int& join_position, bool forced) {
  const auto [would_cut, caret] = Ask(zelfind::CUnivTMJoinFinalAddressLines, [=](CUnivCore& core) {
    std::pair join(false, join_position);
    join.first = core.JoinLines(line, join.second, forced);
    return join;
  });
  join_position = caret;
  return !would_cut;
}
