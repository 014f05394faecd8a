// The pool of connections. It lends them open, on the wanted data and with the wanted engine, and
// never holds its lock while it talks to a server.
#pragma once

#include <condition_variable>
#include <memory>

#include "api/pool/data_store.h"
#include "api/pool/resource_store.h"
#include "api/pool/scheduler.h"
#include "api/pool/uf_instance.h"

struct CConnectionOptions {
  uint32_t open_value = CUfInstance::kUsualOpenValue;
  bool state_restore = false;  // the borrower works with monikers
};

class CUFResourceStore : private CResourceStore<CUfInstance> {
 public:
  struct GiveBack {
    void operator()(CUfInstance* connection) const;
    CUFResourceStore* store;
  };
  using Borrowed = std::unique_ptr<CUfInstance, GiveBack>;

  // The grab timeout limits the wait for a connection that has an old release, in milliseconds.
  CUFResourceStore(const api::StoreSettings& settings, uint32_t grab_timeout,
                   CDataResourceStore& data, api::Scheduler& scheduler);

  // A connection for searching, to the first of the servers that can give what is asked for; an
  // idle one that can keeps its server. kPoolFull is not reported.
  [[nodiscard]] KXStatus AcquireConnection(const CUFSignature& request,
                                           const CServerRefList& servers,
                                           const CConnectionOptions& options, Borrowed* connection);
  // A connection for a refresh, without data. It is always opened anew, because a connection sees
  // the installation as it was at its beginning. With `spare_idle_ones` an escalated pool grows
  // instead of giving up an idle connection.
  [[nodiscard]] KXStatus AcquireDedicated(const CUFSignature& request, CServer& server,
                                          bool spare_idle_ones, Borrowed* connection);

  // Frees idle connections beyond the number of instances that could use them, now and whenever one
  // comes back.
  void CountInstance(bool opened);
  // Returns how many connections were freed.
  uint32_t CollectGarbage(bool force, const void* stop_at = nullptr);
  uint32_t ConnectionCount();

  // The servers to which there is a connection, idle or lent.
  CServerRefList ConnectedServers();
  // Makes the idle connections to these servers behave as if their server had read its data anew.
  void ResetServerIO(const CServerRefList& servers);

 private:
  struct Request;

  [[nodiscard]] KXStatus GrabFor(Request& request, bool second_attempt, Loan* loan);
  [[nodiscard]] KXStatus GrabRanked(Lock& lock, Request& request, Loan* loan);
  void WaitForDedicated(Lock& lock);
  void FreeUseless(Lock& lock);
  bool IsLent(Lock& lock, const CUFSignature& signature);

  [[nodiscard]] KXStatus ConnectToServer(CUfInstance& connection, Request& request);
  [[nodiscard]] KXStatus OpenOn(CUfInstance& connection, CServer& server,
                                const CUFSignature& signature, uint32_t open_value);
  [[nodiscard]] KXStatus SecureData(CUfInstance& connection, Request& request);
  [[nodiscard]] KXStatus SelectAnyData(CUfInstance& connection, Request& request,
                                       uint32_t* version);
  [[nodiscard]] KXStatus AttachRecord(CUfInstance& connection, const CDataSignature& signature);
  [[nodiscard]] KXStatus PrepareEngine(CUfInstance& connection, const Request& request);

  void ReleaseConnection(CUfInstance& connection);
  void NoticeIOReset(CUfInstance& connection);
  void ScheduleCollection(const CUfInstance& connection);
  void DumpConnections(Lock& lock, const char* heading, const char* closing,
                       const CUFSignature& signature);

  const uint32_t grab_timeout_;
  CDataResourceStore& data_;
  api::Scheduler& scheduler_;

  // Guarded by the lock of the store.
  std::condition_variable came_back_;
  uint32_t dedicated_ = 0;  // connections that are lent for a refresh
  uint32_t waiters_ = 0;    // threads that wait for one of these
  uint32_t instances_ = 0;
};
