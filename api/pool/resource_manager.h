// All that instances share of their servers: the pools, the servers' health and the background
// thread. It exists from the library's start to its shutdown, and every thread may call it.
//
// Locks nest as: connection store, then scheduler or data store, then server. None is held while a
// server is asked.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "api/pool/config.h"
#include "api/pool/connection_store.h"
#include "api/pool/server_refresh.h"

namespace api {

// What the configuration of the first open says of the pools. Times are milliseconds.
struct ManagerSettings {
  // Values out of range are replaced, and the log says so.
  static ManagerSettings Read(CConfig& config, uint32_t maximum_instances);

  std::string file, section;
  StoreSettings connections;
  uint32_t old_dataset_timeout = 0;
  uint32_t grab_timeout = 0;
  uint32_t refresh_cycle_time = 0;
  bool load_sharing = false;
  bool equal_servers = true;  // all have the same data, so one of them speaks for all
  bool background_threads = true;
  bool shutdown_if_inactive = false;
};

// The servers of one instance.
struct ServerChoice {
  CServerRefList servers;
  ServerPreference preferred;  // the one that served it last
};

struct ConnectionRequest {
  std::string_view file, section;
  std::string_view data;       // empty: any that have the engine
  std::optional<KXDate> date;  // none: the current release
  uint32_t engine = 0;
  CConnectionOptions options = {};
};

}  // namespace api

class CResourceManager {
 public:
  explicit CResourceManager(api::ManagerSettings settings);
  // Every connection has been given back.
  ~CResourceManager();

  [[nodiscard]] KXStatus StartBackgroundThread();
  // An instance has been opened, or closed.
  void CountInstance(bool opened);
  uint32_t ConnectionCount() { return connections_.ConnectionCount(); }

  CServerRefList CreateServers(std::span<const std::string> addresses) {
    return servers_.ServersForNames(addresses);
  }

  // Success always comes with a connection.
  [[nodiscard]] KXStatus Connect(const api::ConnectionRequest& request, api::ServerChoice& choice,
                                 CUFResourceStore::Borrowed* connection);

  // The data maps of the best server that answers or, when the load is shared among servers that
  // differ, of all.
  [[nodiscard]] KXStatus GetDataSets(api::ServerChoice& choice, std::vector<CSimpleDataSet>* sets);
  // The ID of a map that works, one of the wanted if possible; empty when there is no map at all.
  std::string ChooseData(api::ServerChoice& choice, std::span<const CSimpleDataSet> wanted);

  // For when the data of the servers were changed behind the library's back: reads them again, so
  // that new searches leave outdated connections alone.
  [[nodiscard]] KXStatus ResetAllServersIO();

  // The library shuts down when its last instance is closed.
  std::atomic<bool> shutdown_if_inactive;

 private:
  [[nodiscard]] KXStatus RefreshServerData(const CServerRefList& servers, uint32_t flags);
  [[nodiscard]] KXStatus GetDataList(const CServerRefList& servers, uint32_t flags,
                                     std::vector<CSimpleDataSet>* sets);
  [[nodiscard]] KXStatus ConnectToOneOf(const CServerRefList& servers,
                                        const CUFSignature& signature,
                                        const CConnectionOptions& options,
                                        CUFResourceStore::Borrowed* connection);
  // Best first. Each list is tried as a whole: a single server, or all.
  std::vector<CServerRefList> Attempts(const api::ServerChoice& choice, bool one_by_one) const;

  const api::ManagerSettings settings_;
  const CUFSignatureFactory signatures_;
  // Each stands on those before it.
  api::ServerList servers_;
  api::Scheduler scheduler_;
  CDataResourceStore data_;
  CUFResourceStore connections_;
  api::ServerRefresh refresh_;
};
