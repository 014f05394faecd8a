/*
 * Answers what clients ask about installed data and the server configuration. HKGInit loads the
 * data environment and then registers HKGHandler, which joins requests that come in parts and
 * passes each complete one to the function for its code. Contents are served from the environment
 * tied to the client's connection, which stays the same while others refresh. The ClientContext of
 * a connection holds that environment, the configuration last seen and the parts of an unfinished
 * request.
 */
#include "engine/transport/housekeeping/housekeeping_server.h"

#include <atomic>
#include <string>
#include <string_view>

#include "engine/transport/failure.h"
#include "engine/transport/housekeeping/client_context.h"
#include "engine/transport/housekeeping/data_maps.h"
#include "engine/transport/housekeeping/data_releases.h"
#include "engine/transport/housekeeping/data_set_loader.h"
#include "engine/transport/housekeeping/edited_config.h"
#include "engine/transport/housekeeping/messages.h"
#include "engine/transport/housekeeping/transfer_form.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

using namespace housekeeping;

namespace {

constexpr uint32_t kSettingsForm = 3;  // the parameter of replies that hold settings

// An id is a checksum of a text, so the same text gives the same id each time. Passing an earlier
// result as the start covers several texts with one id.
uint32_t Id(std::string_view text, uint32_t start = 0xFFFFFFFF) {
  return KXCrc32Update(start, text.data(), text.size());
}

KXStatus SendReply(COMReply reply) {
  const size_t longest = reply.connection->maxPayload();
  // With a payload limit of 1000, a reply of 2000 bytes goes out as one part of 1000 and a last
  // message of 1000. Only the last has the reply's own code and parameter, by which the client
  // knows that it is complete.
  while (reply.bytes.size() > longest) {
    RETURN_IF_ERROR(COMDispatch(COMReply{
        .connection = reply.connection, .code = kPart, .bytes = reply.bytes.first(longest)}));
    reply.bytes = reply.bytes.subspan(longest);
  }
  return COMDispatch(reply);
}

// Sends the id of a content and, unless its receiver holds it already, the content itself.
template <typename Write>
KXStatus SendContent(COMReply reply, uint32_t id, ByteReader& held_ids, Write&& write) {
  bool held = false;
  for (uint16_t left = held_ids.U16(); left > 0 && held_ids.Ok(); --left) {
    // The id is read first and held comes second, because the other order would stop reading after
    // a match. Every id has to be consumed for a list that is cut short to be noticed.
    held = held_ids.U32() == id || held;
  }
  // Checked before anything is sent, so a malformed request gets no reply.
  if (!held_ids.Ok()) return KXReportError(transport::kMalformedMessage, "Ids of held contents");
  ByteWriter content;
  content.U32(id);
  if (!held) write(content);
  reply.bytes = content.View();
  return SendReply(reply);
}

KXStatus HKGServeDataSetSettings(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  // Cutting the name also bounds what a client can put into the error text below.
  const std::string name(in.Text().substr(0, kLongestName));
  if (!in.Ok()) return KXReportError(transport::kMalformedMessage, "Name of a data set");
  const auto environment = HKGConnectionEnvironment(client);
  const HKHDataSet* set = environment == nullptr
                              ? nullptr
                              : HKHFindDataSetInList(name, HKHDataSet::kBase, environment->sets);
  if (set == nullptr) {
    return KXReportError(kUnknownDataSet, "HKG: Unable to retreive data environment. Set '" +
                                              kernel::Printable(name) + "' is not recognised.");
  }
  // The id covers name and date, so that a new release under the same name is not taken for the
  // one that the client holds.
  return SendContent({.connection = &client, .code = kDataReply, .parameter = kSettingsForm},
                     Id(set->date_text, Id(set->name)), in,
                     [&](ByteWriter& out) { HKSWriteSettings(set->served_settings, out); });
}

// Result 0 asks what is wrong with the installed data and is answered from the environment. Any
// other result is answered from the last failure on this connection, if that had the same status,
// and otherwise with an empty reply.
KXStatus ServeFaults(COMConnection& client, ByteReader& in) {
  in.Skip(in.U16() * sizeof(uint32_t));  // ids
  const KXStatus result = in.I32();
  if (!in.Ok()) return KXReportError(transport::kMalformedMessage, "Result of a request");
  std::vector<kernel::ReportedError> faults;
  const auto environment = result == 0 ? HKGConnectionEnvironment(client) : nullptr;
  if (environment != nullptr) faults = environment->faults;
  const auto failure = client.UserData<transport::Failure>();
  if (failure != nullptr && failure->status == result) faults = failure->errors;
  ByteWriter reply;
  for (const kernel::ReportedError& fault : faults) {
    reply.I32(fault.code);
    reply.Text(fault.detail);
  }
  return SendReply({.connection = &client, .code = kFaultsReply, .bytes = reply.View()});
}

KXStatus HKGServeDataDetails(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  // Faults are answered ahead of the check for an environment, so a client can ask why there is
  // none.
  if (in.U16() == kFaults) return ServeFaults(client, in);
  const auto environment = HKGConnectionEnvironment(client);
  if (environment == nullptr) return KXReportError(kNoConfiguration, "No server INI file");
  // Returns the parameter of the request because the sets are written in the form that it names,
  // and the client reads them by it.
  return SendContent({.connection = &client, .code = kDataReply, .parameter = request.parameter},
                     Id(environment->key), in, [&](ByteWriter& out) {
                       HKHWriteDataSets(environment->sets, request.parameter, out);
                       HKHWriteDataMaps(environment->maps, out);
                     });
}

KXStatus HKGServeServerConfig(COMConnection& client, const COMMessage& request) {
  const auto environment = HKGConnectionEnvironment(client);
  if (environment == nullptr) {
    return KXReportError(kNoConfiguration, "Missing server configuration file");
  }
  // Noted even if only the id goes out, since the client then holds the same configuration
  // already. A later write from this client is saved against it.
  ClientContext::Of(client).TakeSeen(client, environment->configuration);
  ByteReader in(request.bytes);
  return SendContent(
      {.connection = &client, .code = kServerConfigReply, .parameter = kSettingsForm},
      Id(environment->key), in,
      [&](ByteWriter& out) { HKSWriteSettings(environment->configuration, out); });
}

// The client gets the environment that is current then, whether the refresh succeeded or not.
KXStatus HKGRefresh(COMConnection& client) {
  const KXStatus status = HKSRefreshDataEnvironment(client.AskedAt());
  ClientContext::Of(client).TakeEnvironment(client, HKSAcquireDataEnvironment());
  return status;
}

KXStatus HKGReplaceEnvironment(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  KXIni mappings;
  RETURN_IF_ERROR(HKSReadSettings(in, mappings));
  // Begins as the current environment, so that the connection has one to be tied to even when the
  // replacement fails.
  std::shared_ptr<const HKSDataEnvironment> own = HKSAcquireDataEnvironment();
  const KXStatus status = HKSReplaceDataEnvironment(mappings, client.InProcess(), own);
  ClientContext::Of(client).TakeEnvironment(client, std::move(own));
  return status;
}

// A save gives up after some seconds when somebody keeps the file locked. Those that have waited
// for their turn meanwhile would find the same, one after the other, and keep refreshes waiting.
KXStatus HKGWriteServerConfig(COMConnection& client, const COMMessage& request) {
  // When a save last found the file in use, for all connections together. If that was at 5000 ms,
  // a request made at 4000 is refused at once, while one made at 5000 or later tries for itself.
  static std::atomic<int64_t> found_locked = 0;
  ByteReader in(request.bytes);
  KXIni edited;
  RETURN_IF_ERROR(HKSReadSettings(in, edited));
  if (client.AskedAt() < found_locked) return KXReportError(kFileInUse, "kxwserve.ini");
  ClientContext& context = ClientContext::Of(client);
  // A copy, so that a failed save leaves what the context has noted as seen.
  KXIni seen = context.seen_configuration;
  const KXStatus status = SaveEditedConfig(std::move(edited), client.InProcess(), seen);
  if (status == 0) context.TakeSeen(client, seen);
  // Taken after the save has given up, which puts the requests made during its wait before this
  // time.
  if (status == kFileInUse) found_locked = kernel::SteadyMilliseconds();
  return status;
}

KXStatus HKGServeSetsFromPath(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  const std::string path(in.Text());
  // The path may get into the log, where a line end would begin a line of the sender's own.
  const bool is_one_line = path.find_first_of("\r\n") == std::string::npos;
  if (!in.Ok() || !is_one_line)
    return KXReportError(transport::kMalformedMessage, "Path of a data set");
  HKHDataSets sets;
  // Reads the sets from the path anew. The environment of the connection plays no part and is not
  // changed.
  RETURN_IF_ERROR(HKSLoadSetsFromPath(path, sets));
  ByteWriter reply;
  HKHWriteDataSets(sets, request.parameter, reply);
  return SendReply({.connection = &client,
                    .code = kSetsFromPathReply,
                    .parameter = request.parameter,
                    .bytes = reply.View()});
}

class HKGHandler final : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    RequestParts& parts = ClientContext::Of(client).parts;
    // A request in one message is handled without a copy. Once a part has come, the next message
    // with another code is taken as the end of that request.
    if (request.code != kPart && !parts.HasBegun()) return Handle(client, request);
    const std::string_view address = client.NumericAddress();
    const bool is_last = request.code != kPart;
    // Passes the address without what follows the first colon, or all of it when there is no
    // colon. Connections that differ only in that ending count as one sender here.
    KXStatus status = parts.Add(address.substr(0, address.find(':')), request.bytes, is_last);
    if (status == 0 && !is_last) return 0;
    if (status == 0) status = Handle(client, {request.code, request.parameter, parts.Bytes()});
    // Has to follow Handle, which still reads the joined bytes. It also runs after a failed part,
    // so the next request begins with nothing left over.
    parts.Clear();
    return status;
  }
  // The codes that change the server's state or make it load files, as kAskSetsFromPath does. The
  // others are answered from the environment at hand.
  bool IsUpkeep(uint32_t code) const override {
    return code == kRefresh || code == kWriteServerConfig || code == kAskSetsFromPath ||
           code == kReplaceDataMaps;
  }
  KXStatus DescribeApi(COMApiInfo& info) override { return GlueReportFields(info); }
  KXStatus Query(COMQuery& query) override { return HKGReport(query); }
  KXStatus Change(COMChange& change) override { return HKGAct(change); }

 private:
  static KXStatus Handle(COMConnection& client, const COMMessage& request) {
    switch (request.code) {
      case kAskDataSetSettings:
        return HKGServeDataSetSettings(client, request);
      case kAskDataDetails:
        return HKGServeDataDetails(client, request);
      case kRefresh:
        return HKGRefresh(client);
      case kAskServerConfig:
        return HKGServeServerConfig(client, request);
      case kWriteServerConfig:
        return HKGWriteServerConfig(client, request);
      case kAskSetsFromPath:
        return HKGServeSetsFromPath(client, request);
      case kReplaceDataMaps:
        return HKGReplaceEnvironment(client, request);
      // A part never gets here, as HandleMessage passes on only complete requests.
      default:
        return KXReportError(transport::kUnknownMessage);
    }
  }
};

}  // namespace

KXStatus HKGInit(transport::EndPoint& end_point) {
  return kernel::AtDoor([&] {
    KXRegisterLibrary("KXHKGLD", "1.00", ":1 :1.183-");
    KXStatus status = HKSInit();
    // A missing file or folder does not keep the server from starting. It answers kNoConfiguration
    // until a refresh finds the file. Other failures return before the handler is registered.
    if (status != 0 && status != kFileNotFound && status != kDirectoryNotFound) return status;
    return COMDispatch(COMRegister{.end_point = &end_point,
                                   .first_code = kFirstMessage,
                                   .last_code = kLastMessage,
                                   .handler = std::make_shared<HKGHandler>()});
  });
}

std::shared_ptr<const HKSDataEnvironment> HKGConnectionEnvironment(COMConnection& client) {
  ClientContext& context = ClientContext::Of(client);
  // A reference on purpose: after TakeEnvironment it shows the new environment, which is what gets
  // returned. That may still be null, so callers check.
  const auto& held = context.environment;
  // An environment without maps counts as none, so each request on such a connection searches
  // again. One that has maps is kept until the client itself asks for a change.
  const bool can_search = held != nullptr && !held->maps.empty();
  if (!can_search) {
    // A disk with data may have been away when the server started, or at the last refresh.
    HKSLookForMissingMaps();
    context.TakeEnvironment(client, HKSAcquireDataEnvironment());
  }
  return held;
}
