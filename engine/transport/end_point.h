// Where servers are reached: the registered modules, the connections of their clients and the
// threads that serve them.
#pragma once

#include <atomic>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <vector>

#include "engine/transport/link.h"
#include "engine/transport/management.h"
#include "engine/transport/recent_work.h"
#include "engine/transport/server_threads.h"
#include "kernel/error.h"
#include "kernel/program/start.h"

namespace transport {

class ServedConnection;

struct Registration {
  uint32_t first_code = 0;
  uint32_t last_code = 0;
  std::shared_ptr<Handler> handler;
  COMApiInfo api;
  const Registration* older = nullptr;
};
using Registrations = std::vector<std::shared_ptr<const Registration>>;

class EndPoint : public std::enable_shared_from_this<EndPoint> {
 public:
  [[nodiscard]] static KXStatus Open(COMOpenEndPoint& request);

  EndPoint(const COMOpenEndPoint& options, std::string_view prefix);

  [[nodiscard]] KXStatus Register(const COMRegister& request);
  [[nodiscard]] KXStatus Close();
  void Release();

  bool InCallersThread() const { return in_callers_thread_; }
  uint32_t KeepAlive() const { return keep_alive_; }  // milliseconds
  uint32_t IdleLimit() const { return idle_limit_; }  // milliseconds

  // For transports: a client has come. -2470 when there are as many as may be. The address comes
  // without the prefix; a text handler as in ServedConnection.
  [[nodiscard]] KXStatus Accept(std::unique_ptr<ServerLink> link, std::string address,
                                std::shared_ptr<ServedConnection>* connection,
                                std::shared_ptr<Handler> text_handler = nullptr);
  // The handlers to which plain text is offered, first registered first.
  std::vector<std::shared_ptr<Handler>> TextHandlers() const;

  // For its connections.
  [[nodiscard]] KXStatus Handle(ServedConnection& client, const COMMessage& request);
  void Queue(std::shared_ptr<ServedConnection> client, uint32_t code);
  void Forget(const ServedConnection& client);
  void NoteHost(const RecentWork& host, int64_t now);  // which has just asked
  // Whether the host has lately kept a third of a processor busy, and others ask too.
  bool KeepsOthersWaiting(const RecentWork& host) const;

  // For the management interface; lists are newest first, and outlive the end point's close.
  std::vector<std::shared_ptr<ServedConnection>> Connections() const;
  Registrations Modules() const;
  // Bytes of all connections that there are and were.
  void CountBytes(uint64_t* received, uint64_t* sent) const;
  void Limits(COMLimits& limits);
  void SetFilter(COMFilter filter);
  void SetSettingsCallback(COMSettingsCallback callback);
  void TellSetting(const char* key, uint16_t value) const;

  // Management calls and registrations come one at a time; the thread whose turn it is may nest
  // further ones.
  class Turn {
   public:
    explicit Turn(EndPoint& end_point);
    ~Turn();
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

   private:
    EndPoint& end_point_;
  };
  bool HasTurn() const;
  std::atomic<bool> scanning = false;

 private:
  Handler* FindHandler(uint32_t code) const;
  std::shared_ptr<RecentWork> WorkOfHost(const std::string& host);
  [[nodiscard]] KXStatus Filter(ServedConnection& client, uint32_t code) const;

  const std::string_view prefix_;
  const bool in_callers_thread_;
  const uint32_t keep_alive_;
  const uint32_t idle_limit_;
  const std::shared_ptr<ServerThreads> workers_;
  const std::shared_ptr<ServerThreads> console_;
  const std::shared_ptr<ServerThreads> upkeep_;
  std::shared_ptr<Listener> listener_;
  std::shared_ptr<EndPoint> owned_;  // itself, until released

  std::atomic<const RecentWork*> last_host_ = nullptr;  // only to be compared
  std::atomic<int64_t> has_company_until_ = 0;

  mutable std::mutex lock_;  // guards all below
  std::condition_variable changed_;
  bool closing_ = false;
  std::map<uint32_t, std::shared_ptr<ServedConnection>> connections_;  // by number
  uint32_t last_number_ = 0;
  std::unordered_map<std::string, std::shared_ptr<RecentWork>> work_of_hosts_;
  size_t most_hosts_ = 0;  // from there on, those who are forgotten are looked for
  uint16_t connections_max_;
  uint16_t connections_limit_;
  uint64_t past_received_ = 0;
  uint64_t past_sent_ = 0;

  // Only added to while clients are served, so that finding a handler takes no lock.
  Registrations registrations_;
  std::atomic<const Registration*> newest_ = nullptr;
  std::shared_ptr<const COMFilter> filter_;
  std::atomic<bool> filtered_ = false;  // whether to look for a filter at all
  std::shared_ptr<const COMSettingsCallback> settings_callback_;

  std::thread::id manager_;  // whose turn it is
  uint32_t turns_ = 0;
};

// How requests come to the end point that they name.
template <typename Body>
[[nodiscard]] KXStatus AtEndPoint(EndPoint* end_point, Body&& body) {
  if (KXStartCount() == 0) return KXReportError(kKernelNotStarted);
  if (end_point == nullptr) return KXReportError(kInvalidHandle);
  return kernel::AtDoor([&]() -> KXStatus { return body(*end_point); });
}

}  // namespace transport
