/*
 * Tracks the health of servers and puts them in the order in which to try them. BookResult turns
 * the outcome of a call into a failure count and a retry time; the count gives a probability, by
 * which CServerRankList sorts among other keys and, when the load is shared, draws one server for
 * promotion. ServerList keeps one CServer per address, so all who name that address share its
 * state. Ranking works on copies of the state and does not follow later changes.
 */
#include "api/pool/server.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "api/pool/ticks.h"
#include "api/zelcore.h"
#include "engine/transport/transport.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace {

constexpr uint16_t kMostFailures = 10;
constexpr uint16_t kCertain = 100;

bool IsKernelFileError(KXStatus code) {
  constexpr KXStatus kNotAvailable[] = {-1022, -1023};
  constexpr KXStatus kBadFileCodes[] = {
      kFileNotFound,        kConfigurationNotFound, kReadFailed,        kFileInUse,
      kDataDateWrong,       kInvalidFileName,       kNotAvailable[0],   kNotAvailable[1],
      kDirectoryUnreadable, kInvalidDrive,          kDirectoryNotFound, kDataFileDamaged};
  return std::ranges::count(kBadFileCodes, code) != 0;
}

bool ByAddress(const CServer* a, const CServer* b) {
  return kernel::CompareNoCase(a->address, b->address) < 0;
}

}  // namespace

KXStatus MapServerError(KXStatus code) {
  if (code == transport::kTooManyConnections) return KX_ERR_TOO_MANY_CONNECTIONS;
  return transport::IsConnectionLost(code) ? KX_ERR_CONNECTION_LOST : code;
}

bool IsServerError(KXStatus code) {
  return code == KX_ERR_CONNECTION_LOST || code == KX_ERR_TOO_MANY_CONNECTIONS ||
         code == transport::kServerOutOfMemory || code == kOutOfMemory;
}

bool IsDataFileError(KXStatus code) {
  return code == KX_ERR_DATA_UNAVAILABLE || IsKernelFileError(code);
}

// Lower levels rank better in CServerRankList::Sort: a bad file is 3, a lost or refused connection
// 4, and any other error, running out of memory included, 5.
uint16_t DataErrorLevel(KXStatus code) {
  constexpr uint16_t kFiles = 3, kServer = 4, kOther = 5;
  if (code == 0) return 0;
  if (code == KX_ERR_CONNECTION_LOST || code == KX_ERR_TOO_MANY_CONNECTIONS) return kServer;
  return IsKernelFileError(code) ? kFiles : kOther;
}

// A tick that seems further ahead than any wait lies behind.
bool CServer::State::InRetryWait() const {
  constexpr uint32_t kLongestWait = 542000;
  // The unsigned difference wraps once the tick is past: for a tick of 9000 it is 5000 at time
  // 4000, so the wait goes on, but over four thousand million at 9500.
  return retry_tick != 0 && retry_tick - api::Now() <= kLongestWait;
}

uint16_t CServer::State::Probability() const {
  // No failures give 100, one gives 91 and ten give 10. Dividing by one more than the maximum
  // keeps the result above 0, so the sum in PromoteOneByChance is never 0.
  return static_cast<uint16_t>(kCertain - failures * kCertain / (kMostFailures + 1));
}

CServer::State CServer::Read() const {
  std::lock_guard guard(lock_);
  return state_;
}

// The guard must be locked on entry. After a failed refresh the wait is limited to a second, so
// `refreshing` may still be true on return.
void CServer::WaitForRefresh(std::unique_lock<std::mutex>& guard) {
  const auto is_over = [&] { return !state_.refreshing; };
  if (state_.last_refresh_result == 0) {
    changed_.wait(guard, is_over);
  } else {
    changed_.wait_for(guard, std::chrono::seconds(1), is_over);
  }
}

KXStatus CServer::BookResult(KXStatus code) {
  code = MapServerError(code);
  std::lock_guard guard(lock_);
  // An error that is not the server's, such as a missing file, counts as a sign of life. It ends
  // the retry wait at once, but failures fall one at a time, so the rank recovers slowly.
  if (!IsServerError(code)) {
    if (state_.failures > 0) --state_.failures;
    state_.retry_tick = 0;
  } else {
    if (state_.failures < kMostFailures) {
      ++state_.failures;
      if (code == KX_ERR_CONNECTION_LOST) state_.refresh_generation = 0;
    }
    // Between 5 and 10.5 seconds, and on the whole longer with more failures. It never ends for
    // good: callers would each wait in vain for a server that is lost for long.
    state_.retry_tick = api::Now() + ((state_.failures ^ 2u) + 10) * 500;
  }
  return code;
}

void CServer::SetFaults(std::vector<kernel::ReportedError> faults) {
  std::lock_guard guard(lock_);
  faults_.swap(faults);
}

void CServer::ReportFaults() const {
  std::unique_lock guard(lock_);
  const std::vector<kernel::ReportedError> faults = faults_;
  guard.unlock();
  for (const kernel::ReportedError& fault : faults) KXReportError(fault.code, fault.detail);
}

// Of several threads that saw the same generation only the first gets true; the others find the
// number moved on, so one reset is counted once.
bool CServer::NoteIOReset(uint32_t generation_seen) {
  std::lock_guard guard(lock_);
  if (generation_seen != state_.io_reset_generation) return false;
  state_.refresh_generation = 0;
  ++state_.io_reset_generation;
  return true;
}

namespace api {

void ServerPreference::Set(CServer* server) {
  if (server == server_) return;
  if (server != nullptr) ++server->clients;
  if (server_ != nullptr) --server_->clients;
  server_ = server;
}

CServerRefList ServerList::ServersForNames(std::span<const std::string> addresses) {
  KXAllocating what("Unable to create server");
  std::lock_guard guard(lock_);
  CServerRefList named;
  for (const std::string& address : addresses) {
    const auto known = std::ranges::find_if(servers_, [&](const CServer& server) {
      return kernel::EqualNoCase(server.address, address);
    });
    CServer* server = known != servers_.end() ? &*known : &servers_.emplace_back(address);
    // Addresses that differ only in case yield one entry, at the place of the first. RankByServers
    // ranks by this order when the load is not shared.
    if (std::ranges::count(named, server) == 0) named.push_back(server);
  }
  return named;
}

CServerRefList ServerList::AllServers() {
  std::lock_guard guard(lock_);
  CServerRefList all;
  for (CServer& server : servers_) all.push_back(&server);
  std::ranges::sort(all, ByAddress);
  return all;
}

size_t ServerList::Count() {
  std::lock_guard guard(lock_);
  return servers_.size();
}

}  // namespace api

CServerRankList CServerRankList::RankByServers(const CServerRefList& servers,
                                               const CServer* preferred, bool load_sharing) {
  KXAllocating what("Create server rank object");
  const bool is_lost = preferred != nullptr && preferred->Read().IsLost();
  const bool gives_way = std::ranges::any_of(servers, [&](const CServer* other) {
    // The margin of two keeps instances from swapping to and fro: against 5 clients on the
    // preferred server, another with 4 changes nothing, but one with 3 does.
    const bool is_freer =
        load_sharing && preferred != nullptr && other->clients + 1 < preferred->clients;
    return (is_lost || is_freer) && !other->Read().IsLost();
  });
  std::vector<CServerRankItem> items;
  for (CServer* server : servers) {
    CServerRankItem item{.server = server};
    item.preferred = server == preferred && !gives_way;
    if (load_sharing) {
      item.load = server->clients;
    } else {
      item.position = static_cast<uint16_t>(items.size());
    }
    items.push_back(item);
  }
  return {std::move(items), load_sharing};
}

CServerRankList CServerRankList::RankByData(std::vector<CServerRankItem> items, bool load_sharing) {
  return {std::move(items), load_sharing};
}

CServerRankList::CServerRankList(std::vector<CServerRankItem> items, bool load_sharing)
    : items_(std::move(items)) {
  for (CServerRankItem& item : items_) item.probability = item.server->Read().Probability();
  if (items_.size() <= 1) return;
  Sort();
  // After the sort the first item of a server is its best, and that one stays. Dropping the others
  // before the draw keeps a server with several items from having a greater chance.
  std::set<const CServer*> seen;
  std::erase_if(items_,
                [&](const CServerRankItem& item) { return !seen.insert(item.server).second; });
  if (load_sharing) PromoteOneByChance();
}

void CServerRankList::Sort() {
  // Lower is better in each.
  const auto keys = [](const CServerRankItem& item) {
    // Earlier keys win outright: a preferred server leads whatever its probability, and `drawn`
    // matters only when all else is equal.
    return std::tuple(!item.preferred, -item.probability, item.data_error_level, item.position,
                      ~item.data_refreshed, item.data_error_count, item.load, !item.drawn);
  };
  std::ranges::sort(items_, [&](const CServerRankItem& a, const CServerRankItem& b) {
    return keys(a) != keys(b) ? keys(a) < keys(b) : ByAddress(a.server, b.server);
  });
}

// This is how a server that has failed gets work again: the healthier, the sooner. Among healthy
// ones the draw spreads programs that have a single instance each.
void CServerRankList::PromoteOneByChance() {
  uint32_t sum = 0;
  for (const CServerRankItem& item : items_) sum += item.probability;
  // With probabilities 100, 91 and 10 the sum is 201; a draw of 150 passes the first, leaves 50
  // and falls on the second.
  uint32_t draw = api::RandomNumber() % sum;
  for (CServerRankItem& item : items_) {
    if (draw < item.probability) {
      item.drawn = true;
      // Lifted to 100, the server ties with healthy ones and the later keys decide. During its
      // retry wait it keeps its low probability.
      if (!item.server->Read().InRetryWait()) item.probability = kCertain;
      break;
    }
    draw -= item.probability;
  }
  Sort();
}

CServerRefList CServerRankList::Servers() const {
  CServerRefList servers;
  for (const CServerRankItem& item : items_) servers.push_back(item.server);
  return servers;
}

void CServerRankList::Dump() const {
  std::string text =
      "\nServer ranking:\nRANK |Server Address            |Server Prob |Data Errlvl |Data Ver.   "
      "|Server Load|Data In Use\n";
  for (size_t rank = 0; rank < items_.size(); ++rank) {
    const CServerRankItem& item = items_[rank];
    text += kernel::Format("%-4zu  %-25.24s  %-12d %-13d %-12u %-12u %s\n", rank,
                           item.server->address.c_str(), item.probability, item.data_error_level,
                           item.data_version, item.load, item.data_in_use ? "TRUE " : "FALSE");
  }
  KXLogWrite(text.c_str());
}
