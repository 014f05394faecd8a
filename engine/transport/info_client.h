// Asks a server about itself and changes its settings: the management interface (management.h) as a
// client sees it. The answers come from a handler for the codes 1701 to 1800, which is the hosting
// program's own; the suite registers none, and a server without one answers -2465.
//
//   ACGOpenSession open{.connection = connection};
//   RETURN_IF_ERROR(ACGDispatch(open));
//   ACGQuery clients{.session = open.session.get(), .row = kConnectedClients};
//   RETURN_IF_ERROR(ACGDispatch(clients));
//
// Results are those of the call's own replies; after an error they are as they were. One thread at
// a time uses a session.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/transport/management.h"
#include "engine/transport/typed_value.h"

namespace transport {

inline constexpr KXStatus kInfoKernelNotStarted = -3900;
inline constexpr KXStatus kNoInfoValues = -3901;

}  // namespace transport

// Closed by letting it go; the server is not told.
struct ACGSession {
  COMConnection* connection = nullptr;  // outlives the session
  // Values are sent in the form in which the server last answered.
  ACCValue::Form form = ACCValue::Form::kCompact;
};

struct ACGOpenSession {
  COMConnection* connection = nullptr;

  std::unique_ptr<ACGSession> session = {};
};
[[nodiscard]] KXStatus ACGDispatch(ACGOpenSession& request);

struct ACGListApis {
  struct Api {
    uint32_t id = 0;
    std::string name = {};
  };

  ACGSession* session = nullptr;

  std::vector<Api> apis = {};
};
[[nodiscard]] KXStatus ACGDispatch(ACGListApis& request);

struct ACGReportFields {
  ACGSession* session = nullptr;
  uint32_t api = 0;

  std::vector<COMReportField> fields = {};
};
[[nodiscard]] KXStatus ACGDispatch(ACGReportFields& request);

// -3901 when the server sends no list, not even an empty one.
struct ACGQuery {
  ACGSession* session = nullptr;
  uint32_t api = 0;
  uint32_t row = 0;

  std::vector<ACCValue> values = {};
};
[[nodiscard]] KXStatus ACGDispatch(ACGQuery& request);

// The same about one item.
struct ACGQueryItem {
  ACGSession* session = nullptr;
  uint32_t api = 0;
  uint32_t row = 0;
  uint32_t item = 0;
  ACCValue argument = {};

  std::vector<ACCValue> values = {};
};
[[nodiscard]] KXStatus ACGDispatch(ACGQueryItem& request);

// Several queries in one transaction.
struct ACGQueries {
  struct Query {
    uint32_t api = 0;
    uint32_t row = 0;
  };

  ACGSession* session = nullptr;
  std::vector<Query> queries = {};

  std::vector<std::vector<ACCValue>> lists = {};  // as many as the server sent
};
[[nodiscard]] KXStatus ACGDispatch(ACGQueries& request);

struct ACGChange {
  ACGSession* session = nullptr;
  uint32_t api = 0;
  uint32_t row = 0;
  uint32_t item = 0;
  ACCValue value = {};
};
[[nodiscard]] KXStatus ACGDispatch(const ACGChange& request);

// A change with an answer. What the words mean is agreed between the API and its clients.
struct ACGSetInfo {
  struct Answer {
    std::array<uint16_t, 4> words = {};  // first word 0: the server has nothing to say
    std::string text = {};
  };

  ACGSession* session = nullptr;
  uint32_t api = 0;
  uint32_t row = 0;
  uint32_t item = 0;
  ACCValue value = {};
  std::array<uint16_t, 2> words = {};

  Answer answer = {};
};
[[nodiscard]] KXStatus ACGDispatch(ACGSetInfo& request);

// Three words for the hosting program.
struct ACGCommand {
  ACGSession* session = nullptr;
  std::array<uint32_t, 3> words = {};
};
[[nodiscard]] KXStatus ACGDispatch(const ACGCommand& request);
