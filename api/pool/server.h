// The servers that configurations name, with what is known of their health, and the order in which
// they are tried.
#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/error_notes.h"
#include "kernel/types.h"

// What the transport says of a lost or full server, as the library's own code; other codes stay.
KXStatus MapServerError(KXStatus code);
// Whether a mapped code speaks against the server and not against the request.
bool IsServerError(KXStatus code);
// Whether a code says that the files of a data set cannot be used.
bool IsDataFileError(KXStatus code);
// How grave a data set's error is: 0 for none, higher for worse.
uint16_t DataErrorLevel(KXStatus code);

// Lives as long as the resource manager. Its lock is the innermost of the library.
class CServer {
 public:
  struct State {
    // Whether the last attempt to reach it failed.
    bool IsLost() const { return retry_tick != 0; }
    // Whether that was so lately that it is left alone.
    bool InRetryWait() const;
    // 100 for a healthy server, 10 for one that always fails.
    uint16_t Probability() const;

    uint16_t failures = 0;    // 0 to 10
    uint32_t retry_tick = 0;  // 0: none
    bool refreshing = false;  // a thread has claimed it to read its data maps
    KXStatus last_refresh_result = 0;
    uint32_t refresh_generation = 0;  // 0: what is known of its data is to be read again
    uint32_t last_refresh_tick = 0;
    bool data_in_error = false;
    uint32_t io_reset_generation = 0;
  };

  explicit CServer(std::string_view server_address) : address(server_address) {}

  State Read() const;
  // Runs the change under the lock. With `after_refresh` it first waits until nobody has a claim,
  // but not for long when the server did not answer the last time either.
  template <typename Change>
  void Update(Change change, bool after_refresh = false) {
    std::unique_lock guard(lock_);
    if (after_refresh) WaitForRefresh(guard);
    change(state_);
    changed_.notify_all();
  }

  // Counts the outcome of an attempt to reach it, and returns that as MapServerError does.
  KXStatus BookResult(KXStatus code);
  // A connection that was opened in that generation has learnt that the server read its data anew.
  // False when another one has said so before.
  bool NoteIOReset(uint32_t generation_seen);

  // What the server had to report of its data when they were last read, for callers who miss some.
  void SetFaults(std::vector<kernel::ReportedError> faults);
  void ReportFaults() const;

  const std::string address;
  std::atomic<uint32_t> clients = 0;  // see ServerPreference

 private:
  void WaitForRefresh(std::unique_lock<std::mutex>& guard);

  mutable std::mutex lock_;
  std::condition_variable changed_;
  State state_;
  std::vector<kernel::ReportedError> faults_;
};

using CServerRefList = std::vector<CServer*>;

namespace api {

// The server that an instance stays with, because its connections there are ready. Servers count
// such clients, which is the load that is shared: connections stay open long after the work.
class ServerPreference {
 public:
  ServerPreference() = default;
  ~ServerPreference() { Set(nullptr); }
  ServerPreference(const ServerPreference&) = delete;
  ServerPreference& operator=(const ServerPreference&) = delete;

  void Set(CServer* server);
  CServer* Get() const { return server_; }

 private:
  CServer* server_ = nullptr;
};

// One server for each address, whatever its case.
class ServerList {
 public:
  CServerRefList ServersForNames(std::span<const std::string> addresses);
  CServerRefList AllServers();  // by address
  size_t Count();

 private:
  std::mutex lock_;
  std::deque<CServer> servers_;
};

}  // namespace api

// What a server is ranked by, in that order.
struct CServerRankItem {
  CServer* server = nullptr;
  bool preferred = false;
  uint16_t probability = 0;  // filled in by the ranking
  uint16_t data_error_level = 0;
  uint16_t position = 0;        // in the configuration
  uint64_t data_refreshed = 0;  // yyyymmddhhmmss, later is better
  uint16_t data_error_count = 0;
  uint32_t load = 0;
  bool drawn = false;  // the first among equals

  // Only for the log.
  uint32_t data_version = 0;
  bool data_in_use = false;
};

class CServerRankList {
 public:
  // The preferred one first, then by health; among equals in the order given or, with load sharing,
  // by their clients. The preferred one gives way to one that can be reached when it is lost, so
  // that no caller waits for it in vain, and with load sharing to one with at least two clients
  // fewer.
  static CServerRankList RankByServers(const CServerRefList& servers, const CServer* preferred,
                                       bool load_sharing);
  // An item for each record of the wanted data; a server stays in at its best one.
  static CServerRankList RankByData(std::vector<CServerRankItem> items, bool load_sharing);

  CServerRefList Servers() const;
  void Dump() const;

 private:
  CServerRankList(std::vector<CServerRankItem> items, bool load_sharing);
  void Sort();
  void PromoteOneByChance();

  std::vector<CServerRankItem> items_;
};
