// What the library knows of the data on its servers: a record for each release of each data map on
// each server. Connections borrow the record of their data; everybody else gets copies.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "api/pool/resource_store.h"
#include "api/pool/server.h"
#include "api/pool/signature.h"

struct HKCDataDetails;

// A data map as callers see it.
struct CSimpleDataSet {
  void Dump() const;

  std::string id;       // "GBN"
  std::string base_id;  // "GBR"
  std::string name, version_text, country, copyright;
  uint32_t default_engine = 0;
  KXStatus status = 0;  // of its last use

  // What its server is ranked by when these data are wanted.
  CServerRankItem rank;
};

class CDataStore : public CResource<CDataSignature> {
 public:
  // Books how a use of the data went. Only success and errors of their files count.
  void BookDataError(KXStatus code);
  // A newer release is there, or the server no longer has the map.
  bool IsOutdated() const { return outdated_; }
  void LogCreation() const;

 private:
  friend class CDataResourceStore;

  CServerRankItem Rank() const;

  // Borrowers reach these without the lock of the store.
  std::atomic<KXStatus> error_code_ = 0;
  std::atomic<uint16_t> error_count_ = 0;  // 0 to 10
  std::atomic<bool> outdated_ = false;

  CSimpleDataSet description_;
  uint64_t refresh_number_ = 0;  // of the last refresh that reported it
};

class CDataResourceStore : private CResourceStore<CDataStore> {
 public:
  struct GiveBack {
    void operator()(CDataStore* record) const;
    CDataResourceStore* store;
  };
  using Borrowed = std::unique_ptr<CDataStore, GiveBack>;

  // Outdated records stay for that many milliseconds after their last use, for searches that are
  // restored in their release.
  explicit CDataResourceStore(uint32_t old_dataset_timeout);

  // None when there is no such record.
  Borrowed AcquireDataSet(const CDataSignature& signature);
  // The maps on these servers, or only that of the ID. With `newest_only` each ID comes once, and
  // only if a server still has it.
  std::vector<CSimpleDataSet> CollectDataList(const CServerRefList& servers, std::string_view id,
                                              bool newest_only);
  // Only what these servers are ranked by for the map of the ID: each search asks.
  std::vector<CServerRankItem> CollectRanks(const CServerRefList& servers, std::string_view id);
  // Selecting these data has failed on that server.
  void CountFailure(CServer& server, std::string_view id);

  // Takes over what a server has just said of its data; all else of that server is outdated.
  void RefreshDataInfo(CServer& server, const HKCDataDetails& details);

  uint32_t OldDatasetTimeout() const { return old_dataset_timeout_; }

 private:
  template <typename Visit>
  void ForEachRecord(Lock& lock, Visit visit);
  std::vector<const CDataStore*> Find(Lock& lock, const CServerRefList& servers,
                                      std::string_view id, bool newest_only);
  void ExpireOldDatasets(Lock& lock, const CServer& server);
  void DumpRecords(Lock& lock, bool detailed);

  const uint32_t old_dataset_timeout_;
  uint64_t refreshes_ = 0;
};
