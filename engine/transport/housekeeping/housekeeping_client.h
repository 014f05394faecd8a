// What clients of the engine know of an installation: its data sets and data maps, what the data
// sets say of themselves, and the server configuration. Everything comes over a connection from the
// housekeeping server there, in this process or elsewhere, and is shared by all clients of this
// process that are given the same.
//
//   HKCCreateClient create{.connection = connection};
//   RETURN_IF_ERROR(HKCDispatch(create));
//   housekeeping_ = std::move(create.client);
//
//   HKCGetDataDetails installed{.client = housekeeping_.get()};
//   RETURN_IF_ERROR(HKCDispatch(installed));
//   const HKDataMap_t* map = HKHFindDataMap("GBR", installed.details->maps);
//
// What a client was given never changes. It asks the server again only after a refresh or a reload,
// and sees changes made by others only then.
//
// One thread at a time uses a client.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/transport/connection.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/error_notes.h"
#include "kernel/ini/ini.h"

class HKCClient;

// The records point at each other and live as long as the details do.
struct HKCDataDetails {
  HKHDataSets sets;
  HKHDataMaps maps;
};

namespace housekeeping {

struct CloseClient {
  void operator()(HKCClient* client) const;
};
using OwnedClient = std::unique_ptr<HKCClient, CloseClient>;

}  // namespace housekeeping

struct HKCCreateClient {
  COMConnection* connection = nullptr;  // outlives the client

  housekeeping::OwnedClient client = {};
};
[[nodiscard]] KXStatus HKCDispatch(HKCCreateClient& request);

// Makes the server read its configuration and data sets again. Everything that the client held is
// forgotten; what it handed out stays valid.
struct HKCRefresh {
  HKCClient* client = nullptr;
};
[[nodiscard]] KXStatus HKCDispatch(const HKCRefresh& request);

struct HKCGetDataDetails {
  HKCClient* client = nullptr;

  std::shared_ptr<const HKCDataDetails> details = {};
};
[[nodiscard]] KXStatus HKCDispatch(HKCGetDataDetails& request);

// Asks for the data details again, which costs little while they are the same.
struct HKCReloadDetails {
  HKCClient* client = nullptr;
};
[[nodiscard]] KXStatus HKCDispatch(const HKCReloadDetails& request);

// What a base set says of itself and its companions, but for what is meant for servers. -8504 for
// other sets.
struct HKCGetDataSetSettings {
  HKCClient* client = nullptr;
  std::string name = {};  // "GBR"

  KXIni settings = {};  // a view of one's own: KXIniCopyText before a change
};
[[nodiscard]] KXStatus HKCDispatch(HKCGetDataSetSettings& request);

// kxwserve.ini as the server last read it.
struct HKCGetServerConfig {
  HKCClient* client = nullptr;

  KXIni configuration = {};  // a copy of one's own
};
[[nodiscard]] KXStatus HKCDispatch(HKCGetServerConfig& request);

// Replaces the file. The server reads it at the next refresh. One that is not in this process
// refuses another value for what names its logs, such as `AuditLog`, or code that it runs, and
// keeps its own where that is left out.
struct HKCWriteServerConfig {
  HKCClient* client = nullptr;
  KXIni configuration = {};
  bool refresh = false;
};
[[nodiscard]] KXStatus HKCDispatch(const HKCWriteServerConfig& request);

// Gives this client the data maps of other settings (DataMappings and MappingNames) until its next
// refresh. A server in this process gives them to all its clients, another one only while it has
// none.
struct HKCReplaceDataMaps {
  HKCClient* client = nullptr;
  KXIni mappings = {};
};
[[nodiscard]] KXStatus HKCDispatch(const HKCReplaceDataMaps& request);

// What the server has reported of the request that gave this result, if that was the last one to
// fail. A result is only a code, and does not say which file is damaged. Without one: what is wrong
// with the installed data. Nothing from older servers.
struct HKCGetFaults {
  HKCClient* client = nullptr;
  KXStatus result = 0;

  std::vector<kernel::ReportedError> faults = {};
};
void HKCDispatch(HKCGetFaults& request);

// The base set in a file of the server, installed or not, with its companions. -4895 when there is
// none.
struct HKCInfoFromPath {
  HKCClient* client = nullptr;
  std::string path = {};  // "C:\Data\GBR2\gbr.tpx"

  std::shared_ptr<const HKHDataSet> set = {};  // keeps its companions alive too
};
[[nodiscard]] KXStatus HKCDispatch(HKCInfoFromPath& request);
