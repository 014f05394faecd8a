#include "engine/transport/served_connection.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "engine/transport/end_point.h"
#include "engine/transport/failure.h"
#include "kernel/date.h"
#include "kernel/error.h"

namespace transport {

namespace {

// What may wait for a handler. A client that sends more does not wait for its answers.
constexpr size_t kWaitingLimit = 0x200000;

// Few searches take as long, and for a while after one its client counts as somebody who asks for
// much. In milliseconds.
constexpr int64_t kDearWork = 20;
constexpr int64_t kRemembered = 1000;

// Whoever sends more may work for long without looking for its client otherwise.
constexpr uint32_t kFewReplies = 16;

// How long the thread has worked, in milliseconds. On a busy machine a clock would count how long
// it was kept from that.
int64_t ProcessorTime() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1000 + time.tv_nsec / 1000000;
}

// Up to which time the thread's work has been counted.
thread_local int64_t counted_until = 0;

}  // namespace

ServedConnection::ServedConnection(std::shared_ptr<EndPoint> end_point,
                                   std::unique_ptr<ServerLink> link, std::string_view prefix,
                                   std::string address, uint32_t number,
                                   std::shared_ptr<RecentWork> work_of_host,
                                   std::shared_ptr<Handler> text_handler)
    : COMConnection(prefix, std::move(address), number),
      end_point_(std::move(end_point)),
      link_(std::move(link)),
      text_handler_(std::move(text_handler)),
      work_of_host_(std::move(work_of_host)) {}

ServedConnection::~ServedConnection() { ClearUserData(); }

int64_t ServedConnection::AskedAt() const {
  const int64_t asked_at = asked_at_;
  return asked_at != 0 ? asked_at : kernel::SteadyMilliseconds();
}

bool ServedConnection::AsksForMuch() const {
  return sends_ahead_ || asked_at_ < was_dear_until_ ||
         end_point_->KeepsOthersWaiting(*work_of_host_);
}

size_t ServedConnection::Held() const {
  std::lock_guard guard(lock_);
  return store_.Bytes();
}

KXStatus ServedConnection::Arrived(const COMMessage& message) {
  uint32_t code;
  {
    std::lock_guard guard(lock_);
    if (closed_) return last_error_;
    // A continuation that comes after the handler's end has lost its purpose.
    if (message.code == 0 && state_ == State::kIdle && store_.Next() == nullptr) return 0;
    if (store_.Bytes() + message.bytes.size() > kWaitingLimit) return kMessageTooLong;
    if (message.code != 0) sends_ahead_ = store_.Next() != nullptr;
    store_.Append(message);
    received_ += message.bytes.size();
    code = QueueNext();
  }
  if (code != 0) end_point_->Queue(shared_from_this(), code);
  return 0;
}

void ServedConnection::OutputLeft() {
  std::unique_lock guard(lock_);
  const uint32_t code = QueueNext();
  guard.unlock();
  if (code != 0) end_point_->Queue(shared_from_this(), code);
}

uint32_t ServedConnection::QueueNext() {
  if (closed_ || state_ != State::kIdle || store_.Next() == nullptr || link_->Backlogged())
    return 0;
  state_ = State::kQueued;
  asked_at_ = kernel::SteadyMilliseconds();
  due_at_ = asked_at_ + Delay();
  end_point_->NoteHost(*work_of_host_, asked_at_);
  return store_.Next()->code;
}

KXStatus ServedConnection::Serve(const COMMessage& message) {
  {
    std::lock_guard guard(lock_);
    if (closed_) return last_error_;
    store_.Clear();
    received_ += message.bytes.size();
    state_ = State::kBusy;
  }
  Answer(Handle(message));
  return 0;
}

void ServedConnection::ServeNext(KXStatus refusal) {
  bool found = false;
  {
    std::lock_guard guard(lock_);
    state_ = State::kBusy;
    while (!closed_ && !found && store_.Next() != nullptr) {
      store_.Take(request_);
      found = request_.code != 0;
    }
  }
  if (!found) return EndWork();
  const int64_t begun = kernel::SteadyMilliseconds();
  turn_ends_ = 0;
  replies_ = 0;
  const KXStatus status = refusal != 0 ? refusal : Handle(request_.View());
  const int64_t ended = kernel::SteadyMilliseconds();
  // The thread's own time is known from where the handler first looked for its client.
  const bool was_dear =
      ended - begun > kDearWork && (turn_ends_ == 0 || ProcessorTime() > turn_ends_);
  if (was_dear) was_dear_until_ = ended + kRemembered;
  // Of several small requests one is found to have taken a millisecond, and pays for all.
  if (ended > begun) CountWork(ended - begun);
  Answer(status);
}

// Nothing that was found in data files counts when somebody has written over them meanwhile. The
// client gets a new connection, whose servers open the files as they are now.
KXStatus ServedConnection::Handle(const COMMessage& request) {
  const kernel::FilesInUse::Noting noting(files_);
  kernel::ErrorNotes notes;
  const KXStatus status = end_point_->Handle(*this, request);
  if (status < 0 && !InProcess()) Note(status, notes.Take());
  const std::shared_ptr<const kernel::MappedFile> changed = files_.FindChanged();
  if (changed == nullptr) return status;
  return KXReportError(kConnectionLost, "Overwritten: " + changed->FullName());
}

void ServedConnection::Note(KXStatus failure, std::vector<kernel::ReportedError> errors) {
  if (errors.empty()) return;
  (void)kernel::AtDoor([&] {
    SetUserData(std::make_shared<Failure>(Failure{failure, std::move(errors)}));
    return 0;
  });
}

void ServedConnection::CountWork(int64_t longest) {
  const int64_t now = ProcessorTime();
  const auto work = static_cast<double>(std::min(now - counted_until, longest));
  counted_until = now;
  work_.Add(work);
  work_of_host_->Add(work);
}

// The work of the host parts people from programs that keep the server busy over many connections.
// Within a host, where hundreds may work on one terminal server, that of the connection counts, and
// for more, since it is so much less. But nobody waits for ever.
int64_t ServedConnection::Delay() const {
  constexpr double kLongest = 5000, kWeight = 100;  // milliseconds
  return static_cast<int64_t>(std::min(work_of_host_->Now(), kLongest) +
                              std::min(kWeight * work_.Now(), kLongest));
}

void ServedConnection::Answer(KXStatus status) {
  {
    std::lock_guard guard(lock_);
    if (!closed_) last_error_ = status;
  }
  // A client that cannot be told its result must not wait for it.
  const KXStatus told = kernel::AtDoor([&] { return link_->Finish(status); });
  if (told != 0 || text_handler_ != nullptr || status == kConnectionLost) Close();
  EndWork();
}

void ServedConnection::EndWork() {
  bool gone;
  uint32_t next_code = 0;
  {
    std::lock_guard guard(lock_);
    MessageStore::Recycle(request_);
    MessageStore::Recycle(continuation_);
    while (store_.Next() != nullptr && store_.Next()->code == 0) store_.Drop();
    gone = closed_;
    state_ = State::kIdle;
    next_code = QueueNext();
  }
  if (gone) {
    Leave();
  } else if (next_code != 0) {
    end_point_->Queue(shared_from_this(), next_code);
  }
}

void ServedConnection::Close(KXStatus reason) {
  const std::shared_ptr<ServedConnection> keep = shared_from_this();
  bool idle;
  {
    std::lock_guard guard(lock_);
    if (closed_) return;
    last_error_ = reason;
    closed_ = true;
    store_.Clear();
    idle = state_ == State::kIdle;
  }
  link_->Close();
  if (idle) Leave();
}

void ServedConnection::Leave() {
  ClearUserData();
  end_point_->Forget(*this);
}

KXStatus ServedConnection::Reply(const COMMessage& reply) {
  if (reply.bytes.size() > maxPayload()) return KXReportError(kMessageTooLong);
  {
    std::lock_guard guard(lock_);
    if (closed_) return last_error_;
    if (state_ != State::kBusy) return KXReportError(kNoTransaction);
  }
  sent_ += reply.bytes.size();
  if (++replies_ % kFewReplies == 0) LetOthersGoFirst();
  return link_->Send(reply);
}

// The first turn begins with the first call: most requests are done before. Only the system knows
// the processor's time, and takes a tenth of a small search to tell it. So it is asked only when
// the clock, which needs no system, says that the turn may be over.
void ServedConnection::LetOthersGoFirst() {
  const bool is_in_callers_thread = asked_at_ == 0;
  if (is_in_callers_thread) return;  // which serves nobody else
  const auto begin_turn = [this] {
    turn_ends_ = ProcessorTime() + kDearWork;
    turn_may_end_ = kernel::SteadyMilliseconds() + kDearWork;
  };
  if (turn_ends_ == 0) return begin_turn();
  if (!Connected() || kernel::SteadyMilliseconds() < turn_may_end_) return;
  if (ProcessorTime() <= turn_ends_) return;
  CountWork(kernel::SteadyMilliseconds() - turn_may_end_ + kDearWork);
  ServerThreads::TakeTurns(kernel::SteadyMilliseconds() + Delay());
  begin_turn();
  was_dear_until_ = kernel::SteadyMilliseconds() + kRemembered;
}

KXStatus ServedConnection::Poll() {
  LetOthersGoFirst();
  std::lock_guard guard(lock_);
  if (closed_) return last_error_;
  return store_.Next() != nullptr ? 0 : kNoMessage;
}

KXStatus ServedConnection::Receive(COMMessage* message) {
  std::lock_guard guard(lock_);
  if (closed_) return last_error_;
  // A further request waits for a handler of its own.
  if (store_.Next() == nullptr || store_.Next()->code != 0) return kNoMessage;
  store_.Take(continuation_);
  *message = continuation_.View();
  return 0;
}

}  // namespace transport
