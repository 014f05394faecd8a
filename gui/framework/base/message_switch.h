// Lets the threads of a desktop program talk by messages alone. A message runs Execute in the
// receiver's thread; one that names a sender then travels back and runs OnSuccess or OnFailure, and
// OnComplete, in the sender's. A reply that failed is seen once more, as an error report to the
// error receiver, in whose thread it is thrown. No lock is held while a message or a receiver is
// called.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "kernel/types.h"

class CThreadMessage;

namespace gui {

// Never given twice in a run; 0 is nobody.
using ReceiverHandle = uint32_t;

// For a thread whose work must not slow typing down.
void LowerThreadPriority();

}  // namespace gui

class ITMReceiver {
 public:
  virtual ~ITMReceiver() = default;

  // The body of a thread begun by StartReceiverThread.
  virtual void ThreadMain() {}
  // False drops the message unanswered.
  virtual bool AcceptRequest(CThreadMessage&) { return true; }
  virtual bool AcceptReply(CThreadMessage&) { return true; }

  // These three come in the thread of whoever releases, posts or cancels.
  virtual void OnReleased() {}
  virtual void OnMessagePosted() {}
  virtual void OnCancel() {}
};

class CThreadMessage {
 public:
  // Queued messages of the type are dropped for this one, and a running one is cancelled.
  static constexpr uint32_t kReplace = 1;
  // This one is dropped while another of its type runs.
  static constexpr uint32_t kDropIfRunning = 2;

  CThreadMessage();
  virtual ~CThreadMessage() = default;

  // What the person reads when the message has failed.
  virtual std::string GetDescription() const;
  virtual uint32_t GetFlags() const { return 0; }
  virtual int GetType() const { return 0; }

  // Returns whether to reply. These four fail by throwing.
  virtual bool Execute(ITMReceiver&) { return reply_to_ != 0; }
  virtual void OnSuccess(ITMReceiver&) {}
  virtual void OnFailure(ITMReceiver&) {}
  virtual void OnComplete(ITMReceiver&) {}

  void SetReplyTo(gui::ReceiverHandle sender) { reply_to_ = sender; }
  gui::ReceiverHandle GetReplyTo() const { return reply_to_; }

  // An OnFailure that makes it 0 prevents the error report.
  KXStatus result = 0;

 private:
  friend class CThreadMessageSwitch;

  gui::ReceiverHandle reply_to_ = 0;
  bool is_reply_ = false;
  uint32_t serial_ = 0;
};

class CThreadMessageErrorReport : public CThreadMessage {
 public:
  static constexpr int kType = 1;

  CThreadMessageErrorReport(KXStatus code, std::string text) : text_(std::move(text)) {
    result = code;
  }
  std::string GetDescription() const override { return text_; }
  int GetType() const override { return kType; }

 private:
  std::string text_;
};

// Operations on a handle that is not registered do nothing and give false. Times are milliseconds.
class CThreadMessageSwitch {
 public:
  using XTMHandle = gui::ReceiverHandle;
  static constexpr uint32_t kForever = 0xFFFFFFFF;

  static CThreadMessageSwitch& Instance();

  // The receiver is the caller's until ReleaseReceiver.
  XTMHandle AddReceiver(ITMReceiver& receiver);
  // Sets the handle before the thread runs. The receiver is removed when ThreadMain returns.
  // Throws COrvoException.
  void StartReceiverThread(ITMReceiver& receiver, XTMHandle& handle);
  // Once this has returned, no other thread calls the receiver.
  void RemoveReceiver(XTMHandle handle);
  // Until the receiver's thread has ended, so that the receiver may be destroyed.
  void WaitForRemoval(XTMHandle handle);
  void SetErrorReceiver(XTMHandle handle);
  bool ReleaseReceiver(XTMHandle handle);

  // The message's serial number, or 0 when it was dropped.
  uint32_t PostMessage(XTMHandle target, std::unique_ptr<CThreadMessage> message,
                       XTMHandle reply_to = 0);
  bool FlushMessages(XTMHandle handle);
  bool CancelMessages(XTMHandle handle, int type);
  // A held receiver is given no messages and counts as idle. Holds nest.
  bool HoldReceiver(XTMHandle handle);
  bool ResumeReceiver(XTMHandle handle);
  bool IsBusy(XTMHandle handle);

  // These three belong to the receiver's own thread, and throw the error reports that it is sent.
  // Serves at most one message, the first or that of a serial number. False once the receiver
  // has been released; it then waits no more.
  bool DispatchNext(XTMHandle handle, uint32_t timeout, uint32_t serial = 0);
  void DispatchPending(XTMHandle handle);
  // Serves `own` until neither has anything left to do. False when nothing happened for the time.
  bool WaitForIdle(XTMHandle own, XTMHandle target, uint32_t timeout = kForever);

  // Cancels all work and waits until the owners have removed their receivers.
  void Shutdown();

 private:
  struct XTMReceiver;
  using Entry = std::shared_ptr<XTMReceiver>;
  using Lock = std::unique_lock<std::mutex>;

  Entry Find(XTMHandle handle) const;
  void CallUnlocked(Lock& lock, XTMReceiver& entry, void (ITMReceiver::*call)());
  void Cancel(Lock& lock, XTMReceiver& entry, int type);
  bool ChangeHolds(XTMHandle handle, int change);
  void Dispatch(std::unique_ptr<CThreadMessage> message, ITMReceiver& receiver);
  void DispatchReply(CThreadMessage& reply, ITMReceiver& receiver);

  std::mutex lock_;  // of all below, and of the entries
  std::condition_variable changed_;
  std::map<XTMHandle, Entry> receivers_;
  XTMHandle last_handle_ = 0, error_receiver_ = 0;
};
