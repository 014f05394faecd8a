// Decides whose data maps are read again, and reads them. Callers ask before every use of what the
// data store knows, so in the usual case, that nothing is due, this costs next to nothing.
#pragma once

#include <mutex>

#include "api/pool/connection_store.h"
#include "api/pool/server.h"

namespace api {

namespace refresh {

inline constexpr uint32_t kForced = 0x1;
inline constexpr uint32_t kStopAtFirst = 0x2;     // that counts as refreshed
inline constexpr uint32_t kLeaveUnvisited = 0x8;  // servers that nobody has needed yet
inline constexpr uint32_t kRevisitBad = 0x10;     // as soon as their retry wait is over
// Bad and busy servers are put off to a second pass, and connections are not pooled.
inline constexpr uint32_t kTwoPasses = 0x20;
inline constexpr uint32_t kSpareIdleConnections = 0x100;

// Milliseconds between generations, and between visits of a server that is in trouble.
inline constexpr uint32_t kRevisitInterval = 20000;

}  // namespace refresh

class ServerRefresh {
 public:
  // Connections are opened with the signature; data are good for the cycle time, in milliseconds.
  ServerRefresh(CUFSignature signature, uint32_t cycle_time, ServerList& servers,
                CUFResourceStore& connections, CDataResourceStore& data);

  // 0 when the data of at least one server are good, or when no error is known.
  [[nodiscard]] KXStatus RefreshServerData(const CServerRefList& servers, uint32_t flags);

 private:
  struct Walk;
  struct Verdict;

  uint32_t BeginGeneration(const CServerRefList& servers);
  void Visit(CServer& server, Walk& walk, bool second_pass);
  Verdict Decide(const CServer& server, const CServer::State& state, const Walk& walk,
                 bool second_pass) const;
  uint32_t GoodFor(const CServer& server, const CServer::State& state) const;
  [[nodiscard]] KXStatus ReadDataMaps(CServer& server, uint32_t flags);

  const CUFSignature signature_;
  const uint32_t cycle_time_;
  ServerList& servers_;
  CUFResourceStore& connections_;
  CDataResourceStore& data_;

  // A generation is one round over all servers; none is read twice in it without a reason.
  std::mutex lock_;
  uint32_t generation_ = 1;
  std::optional<uint32_t> generation_tick_;
};

}  // namespace api
