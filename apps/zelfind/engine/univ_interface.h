// The bridge from the window's thread to the engine's. A request returns at once and its effect
// arrives as a new state, unless its comment says that it waits. Failures are COrvoException:
// thrown by the request when there is no engine, else by whichever call next dispatches the
// replies.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"
#include "gui/framework/base/message_switch.h"
#include "kernel/ini/ini.h"

class CUnivCore;
class CUnivTM;

class IUnivEventSink {
 public:
  virtual ~IUnivEventSink() = default;
  // The bridge still holds the old state, and takes this one, changes and all, afterwards.
  virtual void OnStateChanged(CUnivState& state) = 0;
  virtual void OnOneLineAddress(const std::string& text) = 0;
  // Called in the engine's thread: DispatchPending has work.
  virtual void OnMessagePosted() = 0;
};

class CUnivInterface : private ITMReceiver {
 public:
  CUnivInterface();
  ~CUnivInterface() override;

  // Waits.
  bool Open(const std::string& program_file, const std::string& explicit_file,
            const std::string& section, const std::string& country, bool strict_country,
            int engine);
  // False when the engine is still at work after that time, as while its server hangs.
  bool Close(uint32_t longest_wait = CThreadMessageSwitch::kForever);
  // Once this has returned, the sink before is called no more.
  void SetSink(IUnivEventSink* sink);
  const CUnivState& State() const { return state_; }
  int GetOption(int index) const { return State().GetOption(index); }

  void Refresh();
  void BeginDeferRefresh();
  void EndDeferRefresh();
  void CancelAll();
  void DispatchPending();
  // Until the engine has nothing left to do; replies are dispatched meanwhile.
  // False when nothing has happened for the time, in milliseconds.
  bool WaitForCore(uint32_t timeout = CThreadMessageSwitch::kForever);

  void Reset(KXStatus code);
  void EndSearch();
  void ForgetFailure();
  // An empty country and engine 0 keep the present ones.
  void ChangeDatabase(const std::string& country, int engine, const std::string& text);
  // The same, but also while another such change is under way, for which ChangeDatabase is dropped.
  void FollowRequest(const std::string& country, int engine, const std::string& text);
  KXStatus LastDataResult() const { return last_data_result_; }
  void SetInitialEngine();
  void SetLayout(const std::string& name);
  // What the engine has said of the last one: see CUnivCore::SetLayout.
  KXStatus LastLayoutResult() const { return last_layout_result_; }
  const std::string& LayoutObjection() const { return layout_objection_; }
  void NewSearchText(const std::string& text);
  void RedoSearchWithStar();
  void NewPicklistSelection(int index, const std::string& text);
  void SelectFinalAddress(int index, const std::string& text);
  void StepOut(int count);
  void OneLineAddress(int index);
  void NotifyFinalAddressLineChange(int line, const std::string& text);

  // These wait.
  void SetEngineOption(int option, int value);
  std::vector<XLayoutDescription> GetLayouts();
  int GetNumExamples();
  std::vector<XFinalAddressLine> GetExampleAddress(int number, std::string& comment);
  std::vector<XRawElement> GetRawElements(int index);
  // A private copy of the engine's configuration.
  KXIni GetLegacyHandles();
  std::string GetCustomerID();
  // Unless forced, these two change nothing and give false when elements would be truncated.
  bool SplitFinalAddressLine(int line, int position, bool forced);
  bool JoinFinalAddressLines(int line, int& join_position, bool forced);

 private:
  using Message = std::unique_ptr<CUnivTM>;

  bool AcceptRequest(CThreadMessage& message) override;
  void OnMessagePosted() override;

  void Post(Message message);
  // Posts the work and waits for its result.
  template <typename Kind, typename Work>
  auto Ask(const Kind& kind, Work work);
  void TakeState(CUnivState& state);

  std::unique_ptr<CUnivCore> core_;  // only its own thread calls it
  gui::ReceiverHandle handle_ = 0, core_handle_ = 0;
  std::mutex sink_lock_;  // against the engine's thread
  IUnivEventSink* sink_ = nullptr;

  CUnivState state_;
  uint64_t states_taken_ = 0, changes_posted_ = 0;
  bool defer_refresh_ = false, refresh_pending_ = false;
  KXStatus last_data_result_ = 0, last_layout_result_ = 0;
  std::string layout_objection_;
};
