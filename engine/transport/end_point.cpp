#include "engine/transport/end_point.h"

#include <algorithm>
#include <utility>

#include "engine/transport/served_connection.h"
#include "engine/transport/tcp/frames.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace transport {

namespace {

constexpr uint32_t kFirstConsoleCode = 1701;
constexpr uint32_t kLastConsoleCode = 1800;

constexpr uint16_t kUpkeepThreads = 4;

constexpr uint32_t kTagConnections = 2454;
constexpr uint32_t kTagNoWorker = 2455;
constexpr uint32_t kTagNoConsole = 2456;

// These stand for the calls of the management interface, which no client may make.
bool IsManagementCode(uint32_t code) { return code <= 4 || code == 98 || code == 99; }

// The end points whose handlers the calling thread is in, innermost first.
struct Serving {
  explicit Serving(const EndPoint* serving) : end_point(serving), outer(innermost) {
    innermost = this;
  }
  ~Serving() { innermost = outer; }
  Serving(const Serving&) = delete;
  Serving& operator=(const Serving&) = delete;

  static bool Any(const EndPoint* end_point) {
    const Serving* serving = innermost;
    while (serving != nullptr && serving->end_point != end_point) serving = serving->outer;
    return serving != nullptr;
  }

  const EndPoint* const end_point;
  const Serving* const outer;
  static thread_local const Serving* innermost;
};
thread_local const Serving* Serving::innermost = nullptr;

template <typename Callback>
std::shared_ptr<const Callback> Shared(Callback callback) {
  return callback ? std::make_shared<const Callback>(std::move(callback)) : nullptr;
}

}  // namespace

EndPoint::EndPoint(const COMOpenEndPoint& options, std::string_view prefix)
    : prefix_(prefix),
      in_callers_thread_(options.in_callers_thread),
      keep_alive_(options.keep_alive),
      idle_limit_(options.idle_limit),
      workers_(std::make_shared<ServerThreads>(options.worker_threads, kTagNoWorker,
                                               "KXComms could not create Listen service thread:")),
      // Questions about the server are answered even while all workers are busy.
      console_(std::make_shared<ServerThreads>(1, kTagNoConsole,
                                               "KXComms could not create Console service thread:")),
      upkeep_(std::make_shared<ServerThreads>(kUpkeepThreads, kTagNoWorker,
                                              "KXComms could not create Listen service thread:")),
      connections_max_(options.connections),
      connections_limit_(options.connections_limit) {}

KXStatus EndPoint::Open(COMOpenEndPoint& request) {
  const COMTransport* row = nullptr;
  std::string name;
  RETURN_IF_ERROR(FindTransport(request.address, &row, &name));
  KXAllocating what("Failed to allocate end point");
  auto end_point = std::make_shared<EndPoint>(request, row->prefix);
  KXStatus status = row->transport().Listen(*end_point, name, &end_point->listener_);
  if (status != 0) return status;
  end_point->owned_ = end_point;
  request.end_point.reset(end_point.get());
  if (end_point->listener_->NeedsWatching()) {
    status = end_point->workers_->Watch(end_point->listener_);
    if (status != 0) request.end_point.reset();
  }
  return status;
}

KXStatus EndPoint::Register(const COMRegister& request) {
  if (request.handler == nullptr) return KXReportError(kNoHandler);
  Turn turn(*this);
  auto registration = std::make_shared<Registration>();
  registration->first_code = request.first_code;
  registration->last_code = request.last_code;
  registration->handler = request.handler;
  KXStatus status = kernel::AtDoor([&] { return request.handler->DescribeApi(registration->api); });
  if (status != 0) registration->api = {};

  std::lock_guard guard(lock_);
  registration->older = newest_;
  registrations_.insert(registrations_.begin(), registration);
  newest_ = registration.get();
  return status == kUnknownMessage ? 0 : status;
}

KXStatus EndPoint::Close() {
  bool first;
  {
    std::lock_guard guard(lock_);
    first = !std::exchange(closing_, true);
  }
  if (first) listener_->Stop();
  for (const auto& connection : Connections()) connection->Close();

  // Its own handler cannot wait for itself; what it still uses goes when it has returned.
  const bool inside = Serving::Any(this);
  std::unique_lock guard(lock_);
  if (!inside) changed_.wait(guard, [&] { return connections_.empty(); });
  guard.unlock();
  workers_->Stop(!inside);
  console_->Stop(!inside);
  upkeep_->Stop(!inside);
  if (inside) return KXReportError(kClosedInCallback);

  guard.lock();
  newest_ = nullptr;
  Registrations modules = std::move(registrations_);
  guard.unlock();
  for (auto& module : modules) module.reset();  // newest first: it may stand on older ones
  return 0;
}

void EndPoint::Release() {
  const std::shared_ptr<EndPoint> keep = std::move(owned_);
  (void)Close();
}

KXStatus EndPoint::Accept(std::unique_ptr<ServerLink> link, std::string address,
                          std::shared_ptr<ServedConnection>* connection,
                          std::shared_ptr<Handler> text_handler) {
  if (KXComponentLogLevel(KXCOMCONNSTATUS, 2)) {
    const size_t count = Connections().size();
    KXComponentLog(kTagConnections,
                   kernel::Format("New Connection: # of Connections: %zu", count).c_str());
  }
  std::lock_guard guard(lock_);
  if (closing_) return KXReportError(kNotListening);
  if (connections_.size() >= connections_max_) return KXReportError(kTooManyConnections);
  std::shared_ptr<RecentWork> work = WorkOfHost(address.substr(0, address.find(':')));
  const uint32_t number = last_number_ + 1;
  *connection = std::make_shared<ServedConnection>(shared_from_this(), std::move(link), prefix_,
                                                   std::move(address), number, std::move(work),
                                                   std::move(text_handler));
  connections_.emplace(number, *connection);
  last_number_ = number;
  return 0;
}

// Outlives the host's connections, so that nobody begins anew by connecting again.
std::shared_ptr<RecentWork> EndPoint::WorkOfHost(const std::string& host) {
  constexpr size_t kMany = 1000;
  if (work_of_hosts_.size() >= most_hosts_) {
    std::erase_if(work_of_hosts_, [](const auto& known) {
      return known.second.use_count() == 1 && known.second->Now() < 1;
    });
    most_hosts_ = std::max(kMany, 2 * work_of_hosts_.size());
  }
  std::shared_ptr<RecentWork>& work = work_of_hosts_[host];
  if (work == nullptr) work = std::make_shared<RecentWork>();
  return work;
}

void EndPoint::NoteHost(const RecentWork& host, int64_t now) {
  constexpr int64_t kRemembered = 1000;  // milliseconds
  if (last_host_.load(std::memory_order_relaxed) == &host) return;
  const bool is_first = last_host_.exchange(&host) == nullptr;
  if (!is_first) has_company_until_ = now + kRemembered;
}

bool EndPoint::KeepsOthersWaiting(const RecentWork& host) const {
  constexpr double kBusy = 500;
  return host.Now() > kBusy && kernel::SteadyMilliseconds() < has_company_until_;
}

std::vector<std::shared_ptr<Handler>> EndPoint::TextHandlers() const {
  std::vector<std::shared_ptr<Handler>> handlers;
  for (const auto& module : Modules()) {
    if (module->first_code == kFirstTextCode) handlers.push_back(module->handler);
  }
  std::ranges::reverse(handlers);
  return handlers;
}

KXStatus EndPoint::Handle(ServedConnection& client, const COMMessage& request) {
  const Serving serving(this);
  const KXStatus status = kernel::AtDoor([&] {
    Handler* handler = client.TextHandler();
    if (handler == nullptr) handler = FindHandler(request.code);
    if (handler == nullptr) {
      return KXReportError(kUnknownMessage, std::to_string(request.code));
    }
    const KXStatus refused = filtered_ ? Filter(client, request.code) : 0;
    return refused != 0 ? refused : handler->HandleMessage(client, request);
  });
  return status == kOutOfMemory ? kServerOutOfMemory : status;
}

Handler* EndPoint::FindHandler(uint32_t code) const {
  if (IsManagementCode(code)) return nullptr;
  const Registration* found = newest_;
  while (found != nullptr && (code < found->first_code || code > found->last_code)) {
    found = found->older;
  }
  return found == nullptr ? nullptr : found->handler.get();
}

KXStatus EndPoint::Filter(ServedConnection& client, uint32_t code) const {
  std::unique_lock guard(lock_);
  const std::shared_ptr<const COMFilter> filter = filter_;
  guard.unlock();
  return filter == nullptr ? 0 : (*filter)(client, code);
}

void EndPoint::Queue(std::shared_ptr<ServedConnection> client, uint32_t code) {
  const bool is_console = code >= kFirstConsoleCode && code <= kLastConsoleCode;
  const Handler* handler = is_console ? nullptr : FindHandler(code);
  const bool is_upkeep = handler != nullptr && handler->IsUpkeep(code);
  (is_console ? console_ : is_upkeep ? upkeep_ : workers_)->Add(std::move(client));
}

void EndPoint::Forget(const ServedConnection& client) {
  std::shared_ptr<ServedConnection> gone;  // goes after the lock
  std::lock_guard guard(lock_);
  auto place = connections_.find(client.Number());
  if (place == connections_.end()) return;
  gone = std::move(place->second);
  connections_.erase(place);
  past_received_ += client.BytesReceived();
  past_sent_ += client.BytesSent();
  changed_.notify_all();
}

std::vector<std::shared_ptr<ServedConnection>> EndPoint::Connections() const {
  std::lock_guard guard(lock_);
  std::vector<std::shared_ptr<ServedConnection>> connections;
  connections.reserve(connections_.size());
  for (auto i = connections_.rbegin(); i != connections_.rend(); ++i) {
    connections.push_back(i->second);
  }
  return connections;
}

Registrations EndPoint::Modules() const {
  std::lock_guard guard(lock_);
  return registrations_;
}

void EndPoint::CountBytes(uint64_t* received, uint64_t* sent) const {
  std::lock_guard guard(lock_);
  *received = past_received_;
  *sent = past_sent_;
  for (const auto& [number, connection] : connections_) {
    *received += connection->BytesReceived();
    *sent += connection->BytesSent();
  }
}

void EndPoint::Limits(COMLimits& limits) {
  if (limits.worker_threads != 0) workers_->SetLimit(limits.worker_threads);
  limits.worker_threads = workers_->Limit();
  std::lock_guard guard(lock_);
  if (limits.connections != 0) connections_max_ = limits.connections;
  if (limits.connections_limit != 0) connections_limit_ = limits.connections_limit;
  limits.connections = connections_max_;
  limits.connections_limit = connections_limit_;
}

void EndPoint::SetFilter(COMFilter filter) {
  auto shared = Shared(std::move(filter));
  std::lock_guard guard(lock_);
  filter_.swap(shared);
  filtered_ = filter_ != nullptr;
}

void EndPoint::SetSettingsCallback(COMSettingsCallback callback) {
  auto shared = Shared(std::move(callback));
  std::lock_guard guard(lock_);
  settings_callback_.swap(shared);
}

void EndPoint::TellSetting(const char* key, uint16_t value) const {
  std::unique_lock guard(lock_);
  const auto callback = settings_callback_;
  guard.unlock();
  if (callback != nullptr) (*callback)(KXKernelSection(), key, std::to_string(value).c_str());
}

EndPoint::Turn::Turn(EndPoint& end_point) : end_point_(end_point) {
  const std::thread::id self = std::this_thread::get_id();
  std::unique_lock guard(end_point.lock_);
  end_point.changed_.wait(guard,
                          [&] { return end_point_.turns_ == 0 || end_point_.manager_ == self; });
  end_point.manager_ = self;
  ++end_point.turns_;
}

EndPoint::Turn::~Turn() {
  std::lock_guard guard(end_point_.lock_);
  --end_point_.turns_;
  end_point_.changed_.notify_all();
}

bool EndPoint::HasTurn() const {
  std::lock_guard guard(lock_);
  return turns_ > 0 && manager_ == std::this_thread::get_id();
}

}  // namespace transport
