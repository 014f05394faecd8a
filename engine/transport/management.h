// How a program that hosts an end point looks into it and adjusts it while it runs: the transport
// answers for itself as API 0, "Comms API", and asks the registered modules that described an API
// of their own. These are calls inside the process; no message reaches them.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/transport/transport.h"
#include "engine/transport/typed_value.h"

// One thing that an API can report or change.
struct COMReportField {
  uint32_t row = 0;
  std::string name = {};
  uint16_t attribute = 0;  // of the values reported, as in ACCValue
  uint16_t type = 0;       // likewise
  uint32_t largest = 0;
  uint32_t smallest = 0;
  uint32_t standard = 0;
  std::string unit = {};  // or the headings of the columns
};

// What a module says of itself: when it is registered, and again whenever its fields are listed.
struct COMApiInfo {
  uint32_t id = 0;  // 0: takes no part
  std::string name = {};
  std::vector<COMReportField> fields = {};
};

// The fields of an API; -2465 when no module has declared it.
struct COMReportFields {
  transport::EndPoint* end_point = nullptr;
  uint32_t api = 0;

  std::vector<COMReportField> fields = {};
};
[[nodiscard]] KXStatus COMDispatch(COMReportFields& request);

// Rows of the transport's own API.
enum COMRow : uint32_t {
  kConnectedClients = 0,
  kRegisteredApis = 1,
  kBytesReceived = 2,
  kBytesSent = 3,
  kBytesReceivedFromClient = 4,
  kBytesSentToClient = 5,
  kMaxWorkerThreads = 6,
  kMaxClients = 7,
  kApiResetFlags = 8,
};

struct COMQuery {
  transport::EndPoint* end_point = nullptr;
  COMConnection* requester = nullptr;  // may be none
  uint32_t api = 0;
  uint32_t row = 0;

  std::vector<ACCValue> values = {};
  uint32_t mark = 0;  // a word of the module's own
};
[[nodiscard]] KXStatus COMDispatch(COMQuery& request);

struct COMChange {
  transport::EndPoint* end_point = nullptr;
  COMConnection* requester = nullptr;  // may be none
  uint32_t api = 0;
  uint32_t row = 0;
  uint32_t item = 0;
  ACCValue value = {};
  bool remove = false;       // the item is to go; nothing is removed without this
  bool with_answer = false;  // a kind of change of its own, which a module may not serve

  uint16_t words[4] = {};  // of the module's own, as is the number
  uint32_t number = 0;
  uint32_t answer[3] = {0, 1, 0};  // filled only for `with_answer`
};
[[nodiscard]] KXStatus COMDispatch(COMChange& request);

// Tells the modules of one API, or all, to reset what they keep for each connection. Only from
// inside a change, else -2473. All are told; the result is the first error.
struct COMReset {
  static constexpr uint32_t kAllApis = 0xFFFFFFFF;
  transport::EndPoint* end_point = nullptr;
  uint32_t api = kAllApis;
};
[[nodiscard]] KXStatus COMDispatch(const COMReset& request);

// Fields left 0 are only read.
struct COMLimits {
  transport::EndPoint* end_point = nullptr;
  uint16_t worker_threads = 0;
  uint16_t connections = 0;
  uint16_t connections_limit = 0;
};
[[nodiscard]] KXStatus COMDispatch(COMLimits& request);

// Asked before every message that is handed to a module; any status but 0 is the
// message's result in place of the module's.
using COMFilter = std::function<KXStatus(COMConnection& client, uint32_t code)>;
struct COMSetFilter {
  transport::EndPoint* end_point = nullptr;
  COMFilter filter = {};  // none removes it
};
[[nodiscard]] KXStatus COMDispatch(const COMSetFilter& request);

// Called with section, key and value when a limit was changed, so that the program can keep it.
using COMSettingsCallback =
    std::function<void(const char* section, const char* key, const char* value)>;
struct COMSetSettingsCallback {
  transport::EndPoint* end_point = nullptr;
  COMSettingsCallback callback = {};
};
[[nodiscard]] KXStatus COMDispatch(const COMSetSettingsCallback& request);
