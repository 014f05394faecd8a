/*
 * Carries requests about installed data and the server configuration to a housekeeping server and
 * keeps what comes back. The calls that take a client pass through AtClient into an HKCClient. Get
 * looks first in the client's own list; failing that, Fetch offers the server the ids that the
 * process-wide cache holds, and gets back an id alone or an id with its content. Ask puts together
 * replies that arrive in parts, and Tell splits long requests in the same way. Entries are shared
 * and never edited once they are in the cache, so what a caller was given outlives a refresh.
 */
#include "engine/transport/housekeeping/housekeeping_client.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "engine/transport/housekeeping/client_cache.h"
#include "engine/transport/housekeeping/messages.h"
#include "engine/transport/housekeeping/transfer_form.h"
#include "engine/transport/transport.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/system_info.h"

using namespace housekeeping;
using Kind = HKCCacheEntry::Kind;

namespace {

// A request and the one reply code that ends its answer. Ask passes over messages with other
// codes, except for kPart.
struct Question {
  Message code;
  uint32_t parameter;
  Message reply;
};
constexpr Question kSetsFromPath = {kAskSetsFromPath, kTransferVersion, kSetsFromPathReply};

// What the clients of a process share.
struct Content {
  Kind kind;
  Question question;
  const char* failure;
};
constexpr Content kDataSetSettings = {Kind::kDataSetSettings,
                                      {kAskDataSetSettings, 0, kDataReply},
                                      "Failed to load data environment"};
// Shares its reply code with the data set settings, so it is the kind and not the code that
// decides how a reply is read.
constexpr Content kDataDetails = {Kind::kDataDetails,
                                  {kAskDataDetails, kTransferVersion, kDataReply},
                                  "Failed to load data details"};
constexpr Content kServerConfig = {Kind::kServerConfig,
                                   {kAskServerConfig, 0, kServerConfigReply},
                                   "Failed to load server environment"};

// Writes a 16-bit count and then 32 bits for each id, so two entries take 2 + 2 * 4 = 10 bytes.
// SendContent on the server reads the same layout.
void WriteIds(const std::vector<HKCHeldEntry>& held, ByteWriter& out) {
  out.U16(static_cast<uint16_t>(held.size()));
  for (const HKCHeldEntry& entry : held) out.U32(entry->id);
}

// Reads what follows the id in a reply.
KXStatus ReadContent(ByteReader& in, uint32_t version, HKCCacheEntry& entry) {
  if (entry.kind != Kind::kDataDetails) return HKSReadSettings(in, entry.settings);
  HKCDataDetails& details = entry.details;
  KXStatus status = HKHReadDataSets(in, version, details.sets);
  return status == 0 ? HKHReadDataMaps(in, details.sets, details.maps) : status;
}

}  // namespace

class HKCClient {
 public:
  explicit HKCClient(COMConnection* connection) : connection_(connection) {}

  // Asks the server only for what the client does not hold.
  KXStatus Get(const Content& content, const std::string& name, HKCHeldEntry* entry);
  void Forget() { held_.clear(); }
  // As Get, but always asks the server.
  KXStatus GetAgain(const Content& content, HKCHeldEntry* entry);

  // The result is the server's or, when that is 0, what the reader made of its reply, if any.
  KXStatus Ask(const Question& question, const ByteWriter& request,
               const std::function<KXStatus(const COMMessage& reply)>& read) const;
  KXStatus Tell(Message code, const ByteWriter& request = {}) const;
  std::vector<kernel::ReportedError> Faults(KXStatus result) const;

 private:
  KXStatus Fetch(const Content& content, const std::string& name, HKCHeldEntry* entry) const;

  COMConnection* const connection_;
  // At most one entry for each kind and name, because Get adds one only after its search found
  // none.
  std::vector<HKCHeldEntry> held_;
};

KXStatus HKCClient::Get(const Content& content, const std::string& name, HKCHeldEntry* entry) {
  auto place = std::ranges::find_if(held_, [&](const HKCHeldEntry& held) {
    return held->kind == content.kind && held->name == name;
  });
  if (place != held_.end()) {
    *entry = *place;
    return 0;
  }
  KXStatus status = Fetch(content, name, entry);
  // Ask returns 0 even when the awaited reply never came, and the entry is then still empty. This
  // check needs callers to pass in an empty entry, as an old one would look like an answer.
  if (status == 0 && *entry == nullptr) status = transport::kMalformedMessage;
  if (status != 0) return KXReportError(status, content.failure);
  // Only a complete entry is kept, so the next call after a failure asks the server again.
  held_.push_back(*entry);
  return 0;
}

KXStatus HKCClient::GetAgain(const Content& content, HKCHeldEntry* entry) {
  // Held until the answer is there: the server need not send the same content again.
  const std::vector<HKCHeldEntry> before = held_;
  // With the whole kind gone, the search in Get finds nothing and goes on to Fetch. If that fails,
  // this client holds no such entry until a later Get succeeds.
  std::erase_if(held_, [&](const HKCHeldEntry& held) { return held->kind == content.kind; });
  return Get(content, {}, entry);
}

KXStatus HKCClient::Fetch(const Content& content, const std::string& name,
                          HKCHeldEntry* entry) const {
  // These references last until the reply has been read, so an entry whose id was offered is still
  // there when the server answers with that id alone.
  const std::vector<HKCHeldEntry> known = HKCCacheCollect(content.kind, name);
  ByteWriter request;
  // The server reads the name, or the word that tells details from faults, before the ids, so this
  // order is fixed.
  if (content.kind == Kind::kDataSetSettings) request.Text(name);
  if (content.kind == Kind::kDataDetails) request.U16(kDetails);
  WriteIds(known, request);

  return Ask(content.question, request, [&](const COMMessage& reply) {
    ByteReader in(reply.bytes);
    const uint32_t id = in.U32();
    // The check of in.Ok() keeps an id that could not be read from matching an entry by chance.
    auto same = std::ranges::find_if(
        known, [&](const HKCHeldEntry& held) { return in.Ok() && held->id == id; });
    if (same != known.end()) {
      *entry = *same;
      return 0;
    }
    auto received = std::make_shared<HKCCacheEntry>();
    received->kind = content.kind;
    received->name = name;
    received->id = id;
    KXStatus status = ReadContent(in, reply.parameter, *received);
    // An entry gets into the cache only after it was read completely, so a damaged reply leaves
    // nothing behind for other clients.
    if (status == 0) *entry = HKCCacheAdd(std::move(received));
    return status;
  });
}

KXStatus HKCClient::Ask(const Question& question, const ByteWriter& request,
                        const std::function<KXStatus(const COMMessage& reply)>& read) const {
  // More than any installation has. A server that sends it has lost its way.
  constexpr size_t kLongestReply = 64'000'000;
  KXStatus received = 0;
  std::vector<uint8_t> parts;
  // Called for each message of the transaction. Two kPart messages of 1000 bytes and a last one of
  // 200 reach read as a single reply of 2200 bytes, with the code and parameter of the last, since
  // parts carry only bytes. A reply in one piece is read without a copy.
  const auto take = [&](COMConnection&, const COMMessage& reply) {
    const bool is_last = reply.code == question.reply;
    if (!is_last && reply.code != kPart) return 0;
    if (is_last && parts.empty()) {
      received = read(reply);
      return 0;
    }
    // Checked before the insert, so the collected parts never exceed the limit. Exactly 64,000,000
    // bytes still pass.
    if (parts.size() + reply.bytes.size() > kLongestReply) {
      received = KXReportError(transport::kMessageTooLong);
      return transport::kEndTransaction;
    }
    parts.insert(parts.end(), reply.bytes.begin(), reply.bytes.end());
    if (is_last) received = read({reply.code, reply.parameter, parts});
    return 0;
  };
  const KXStatus status = COMDispatch(COMTransact{.connection = connection_,
                                                  .code = question.code,
                                                  .parameter = question.parameter,
                                                  .bytes = request.View(),
                                                  .reply = take});
  return status != 0 ? status : received;
}

KXStatus HKCClient::Tell(Message code, const ByteWriter& request) const {
  const auto send = [&](Message part_code, std::span<const uint8_t> bytes) {
    return COMDispatch(COMTransact{.connection = connection_, .code = part_code, .bytes = bytes});
  };
  const size_t longest = connection_->maxPayload();
  std::span<const uint8_t> rest = request.View();
  // With a payload limit of 1000, a request of 2500 bytes goes out as two parts of 1000 and a last
  // message of 500. One of exactly 1000 needs no part. The real code comes last because it is what
  // makes the server act, so after a failed part nothing is carried out.
  for (; rest.size() > longest; rest = rest.subspan(longest)) {
    RETURN_IF_ERROR(send(kPart, rest.first(longest)));
  }
  return send(code, rest);
}

std::vector<kernel::ReportedError> HKCClient::Faults(KXStatus result) const {
  std::vector<kernel::ReportedError> faults;
  if (!connection_->Connected()) return faults;
  const KXErrorSuppression the_caller_has_an_error_to_report;
  ByteWriter request;
  request.U16(kFaults);
  // ServeFaults skips the ids, but they must stand here because it expects the result behind them.
  // A server that answers with kDataReply instead gives no faults, as Ask waits for kFaultsReply.
  WriteIds(HKCCacheCollect(Kind::kDataDetails, {}), request);
  request.I32(result);
  (void)Ask({kAskDataDetails, kTransferVersion, kFaultsReply}, request,
            [&](const COMMessage& reply) {
              ByteReader in(reply.bytes);
              while (in.Remaining() > 0 && faults.size() < kernel::ErrorNotes::kMost) {
                const KXStatus code = in.I32();
                const std::string detail = kernel::Printable(in.Text());
                // Stops at the first fault that is cut short or whose code is not negative. Those
                // read before it are kept.
                if (!in.Ok() || code >= 0) break;
                faults.push_back({code, detail});
              }
              return 0;
            });
  return faults;
}

namespace {

template <typename Body>
KXStatus AtClient(HKCClient* client, Body&& body) {
  if (client == nullptr) return KXReportError(transport::kInvalidHandle);
  return kernel::AtDoor([&]() -> KXStatus { return body(*client); });
}

// Forgets before it tells, so that even after a failed refresh the next Get asks the server what
// is current.
KXStatus Refresh(HKCClient& client) {
  client.Forget();
  return client.Tell(kRefresh);
}

KXStatus SendSettings(const HKCClient& client, Message code, const KXIni& settings) {
  ByteWriter request;
  HKSWriteSettings(settings, request);
  return client.Tell(code, request);
}

}  // namespace

// Defined here because the header knows HKCClient only by name, and deleting it needs the complete
// type.
void housekeeping::CloseClient::operator()(HKCClient* client) const {
  const std::unique_ptr<HKCClient> owner(client);
}

KXStatus HKCDispatch(HKCCreateClient& request) {
  return kernel::AtDoor([&] {
    KXRegisterLibrary("KXHKCLD", "1.00", "1.155-");
    HKHRegisterModule();  // for the texts of what a server elsewhere answers
    auto client = std::make_unique<HKCClient>(request.connection);
    // The two pointers have different deleters, so ownership is handed over by release and reset.
    request.client.reset(client.release());
    return 0;
  });
}

KXStatus HKCDispatch(const HKCRefresh& request) { return AtClient(request.client, Refresh); }

KXStatus HKCDispatch(HKCGetDataDetails& request) {
  return AtClient(request.client, [&](HKCClient& client) {
    HKCHeldEntry entry;
    KXStatus status = client.Get(kDataDetails, {}, &entry);
    // Points at the details but owns the whole entry, which keeps the records valid after the
    // client has been refreshed or closed.
    if (status == 0) request.details = {entry, &entry->details};
    return status;
  });
}

KXStatus HKCDispatch(const HKCReloadDetails& request) {
  return AtClient(request.client, [](HKCClient& client) {
    HKCHeldEntry entry;
    return client.GetAgain(kDataDetails, &entry);
  });
}

KXStatus HKCDispatch(HKCGetDataSetSettings& request) {
  return AtClient(request.client, [&](HKCClient& client) {
    HKCHeldEntry entry;
    KXStatus status = client.Get(kDataSetSettings, request.name, &entry);
    if (status == 0) request.settings = entry->settings;
    return status;
  });
}

KXStatus HKCDispatch(HKCGetServerConfig& request) {
  return AtClient(request.client, [&](HKCClient& client) {
    HKCHeldEntry entry;
    RETURN_IF_ERROR(client.Get(kServerConfig, {}, &entry));
    // All clients of the process share the entry, and must not see each other's edits.
    KXIni own = entry->settings;
    RETURN_IF_ERROR(KXIniCopyText(own));
    request.configuration = std::move(own);
    return 0;
  });
}

KXStatus HKCDispatch(const HKCWriteServerConfig& request) {
  return AtClient(request.client, [&](HKCClient& client) {
    KXStatus status = SendSettings(client, kWriteServerConfig, request.configuration);
    // The refresh follows only a successful write, so a refused configuration leaves the client
    // with the entries it holds.
    return status == 0 && request.refresh ? Refresh(client) : status;
  });
}

KXStatus HKCDispatch(const HKCReplaceDataMaps& request) {
  return AtClient(request.client, [&](HKCClient& client) {
    return SendSettings(client, kReplaceDataMaps, request.mappings);
  });
}

void HKCDispatch(HKCGetFaults& request) {
  (void)AtClient(request.client, [&](const HKCClient& client) {
    request.faults = client.Faults(request.result);
    return 0;
  });
}

KXStatus HKCDispatch(HKCInfoFromPath& request) {
  return AtClient(request.client, [&](HKCClient& client) {
    ByteWriter path;
    path.Text(request.path);
    auto sets = std::make_shared<HKHDataSets>();
    KXStatus status = client.Ask(kSetsFromPath, path, [&](const COMMessage& reply) {
      ByteReader in(reply.bytes);
      // An empty reply is no error here. It leaves the list empty, as does a reply that never
      // came, and the check below turns both into kNoDataSets.
      return reply.bytes.empty() ? 0 : HKHReadDataSets(in, reply.parameter, *sets);
    });
    if (status != 0) return status;
    if (sets->empty()) {
      return KXReportError(kNoDataSets, "HKC: getting data set info from path");
    }
    // Points at the first set but owns the whole list, so the other sets in it live as long as the
    // caller keeps this one.
    request.set = {sets, &sets->front()};
    return 0;
  });
}
