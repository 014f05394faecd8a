/*
 * Receives a client's search messages, finds the state kept for its connection and hands the
 * request to USGSearch or USGGetData. A client first selects a data map, which attaches a
 * UFGlueInstance to the connection and makes an opened mapping current; without one, searches and
 * data requests are refused. One SearchServer is registered for an end point, so what belongs to a
 * single client lives in its instance and not in the handler. The same handler answers the
 * management interface, which reads the search count and sets reset marks. Other servers borrow
 * the current mapping through USGAcquireMappingData.
 */
#include "engine/framework/server/glue.h"

#include <algorithm>

#include "engine/framework/base/messages.h"
#include "engine/framework/server/glue_instance.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/transport/management.h"
#include "kernel/error.h"
#include "kernel/program/system_info.h"

namespace framework {
namespace {

constexpr uint32_t kServerApi = 8;
constexpr uint32_t kSearchCountRow = 0;
constexpr uint16_t kCounterAttribute = 1;
constexpr uint32_t kLeastShowAll = 5, kMostShowAll = 1000;

std::atomic<bool> module_registered = false;

// A mapping that was made from an older environment would show data that the client knows no more.
KXStatus USGFindOrCreateMappingData(UFGlueInstance& glue, const std::string& name,
                                    std::shared_ptr<UFMappingData>* mapping) {
  auto environment = HKGConnectionEnvironment(*glue.connection);
  // This takes them off the list and no more: the current mapping, and those that other servers
  // borrowed, live on through their own shared pointers.
  std::erase_if(glue.mappings, [&](auto& known) { return known->view.environment != environment; });
  // Names that differ behind their comma mean one map, whose files are not opened for each of them.
  const HKDataMap_t* map = environment != nullptr ? DataMapOf(*environment, name) : nullptr;
  const auto known = std::ranges::find_if(
      glue.mappings, [&](const auto& candidate) { return candidate->view.data_map == map; });
  if (known != glue.mappings.end()) {
    *mapping = *known;
    return 0;
  }
  RETURN_IF_ERROR(CreateMapping(std::move(environment), name, mapping));
  // It joins the list before it is opened. After a failed opening, the next selection in the same
  // environment finds it here and USGOpenMappingData is tried again.
  glue.mappings.push_back(*mapping);
  return 0;
}

class SearchServer : public transport::Handler {
 public:
  explicit SearchServer(std::chrono::milliseconds progress_interval)
      : progress_interval_(progress_interval) {}

  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    return kernel::AtDoor([&] { return USGHandleTransaction(client, request); });
  }

  KXStatus DescribeApi(COMApiInfo& info) override {
    info = {.id = kServerApi,
            .name = "Reruzuded Arezudere API",
            .fields = {{.row = kSearchCountRow,
                        .name = "Number of searches",
                        .attribute = kCounterAttribute,
                        .type = ACCValue::kNumber,
                        .smallest = UINT32_MAX,
                        .standard = UINT32_MAX}}};
    return 0;
  }
  KXStatus Query(COMQuery& query) override {
    query.values.clear();
    query.mark = query.row == kSearchCountRow;
    // Another row is answered with no values and without an error.
    if (query.row == kSearchCountRow) {
      query.values.push_back(ACCValue::Number(SearchCount(), 0, 0, kCounterAttribute));
    }
    return 0;
  }
  KXStatus Change(COMChange&) override { return 0; }
  // The truth value serves as the status: 1 once a reset has marked this connection, 0 before that
  // or while it has no instance.
  KXStatus Scan(COMConnection& client) override {
    const auto glue = client.UserData<UFGlueInstance>();
    return glue != nullptr && glue->reset_mark;
  }
  KXStatus Reset(COMConnection& client) override {
    if (const auto glue = client.UserData<UFGlueInstance>()) glue->reset_mark = true;
    return 0;
  }

 private:
  KXStatus USGHandleTransaction(COMConnection& client, const COMMessage& request) const;
  KXStatus USGSelectMapping(COMConnection& client, const COMMessage& request) const;

  const std::chrono::milliseconds progress_interval_;
};

KXStatus SearchServer::USGHandleTransaction(COMConnection& client,
                                            const COMMessage& request) const {
  // Selection is handled ahead of the check for an instance, since it is what creates one.
  if (request.code == wire::kSelectMapping) return USGSelectMapping(client, request);
  if (request.code == wire::kIgnored) return 0;
  const bool asks_for_data =
      request.code == wire::kGetData || request.code == wire::kGetDataWithParents;
  if (!asks_for_data && request.code != wire::kSearch) {
    return KXReportError(transport::kUnknownMessage, "Reruzuded Arezudere");
  }

  const auto glue = client.UserData<UFGlueInstance>();
  // An instance without a mapping is what a connection has after its first selection failed.
  if (glue == nullptr || glue->mapping == nullptr) return KXReportError(kNoServerGlue);
  KXAllocating what("Couldn't allocate data buffers");
  // Within the lambda RETURN_IF_ERROR leaves the lambda alone, so EndRequest runs after a
  // malformed message or a failed search too.
  const auto serve = [&] {
    if (asks_for_data) {
      wire::GetData get;
      RETURN_IF_ERROR(wire::Read(request.bytes, request.code, &get));
      return USGGetData(*glue, get);
    }
    wire::Search search;
    RETURN_IF_ERROR(wire::Read(request.bytes, &search));
    return USGSearch(*glue, search, request.parameter);
  };
  const KXStatus status = serve();
  EndRequest(*glue);
  return status;
}

// A selection that fails leaves the connection with the mapping that it had.
KXStatus SearchServer::USGSelectMapping(COMConnection& client, const COMMessage& request) const {
  wire::SelectMapping select;
  RETURN_IF_ERROR(wire::Read(request.bytes, &select));
  auto glue = client.UserData<UFGlueInstance>();
  if (glue == nullptr) {
    KXAllocating what("Failed to allocate uf glue instance");
    glue = std::make_shared<UFGlueInstance>();
    // The connection holds the instance, so the way back is a plain pointer; a shared one would
    // keep both alive in a circle.
    glue->connection = &client;
    glue->progress_interval = progress_interval_;
    client.SetUserData(glue);
  }

  std::shared_ptr<UFMappingData> mapping;
  RETURN_IF_ERROR(USGFindOrCreateMappingData(*glue, select.name, &mapping));
  if (const KXStatus status = USGOpenMappingData(*mapping); status != 0) {
    return KXReportError(status, "Creating UF Glue");
  }
  // This has to be read before the next line moves the mapping away and leaves the local pointer
  // null.
  glue->bHierarchical = mapping->hierarchical;
  glue->mapping = std::move(mapping);
  // A client that sends 0 gets 5, and one that sends 5000 gets 1000.
  glue->show_all_threshold = std::clamp(select.show_all_threshold, kLeastShowAll, kMostShowAll);
  glue->premise_under_unexpandable_range = select.premise_under_unexpandable_range;
  return 0;
}

}  // namespace

KXStatus RegisterServer(transport::EndPoint& end_point,
                        std::chrono::milliseconds progress_interval) {
  return kernel::AtDoor([&] {
    const KXStatus status =
        COMDispatch(COMRegister{.end_point = &end_point,
                                .first_code = wire::kFirstMessage,
                                .last_code = wire::kLastMessage,
                                .handler = std::make_shared<SearchServer>(progress_interval)});
    // The module is registered whatever came of the dispatch, whose status is kept for the caller.
    USGRegisterModule();
    return status;
  });
}

}  // namespace framework

KXStatus USGRegister(transport::EndPoint& end_point) {
  return framework::RegisterServer(end_point, std::chrono::seconds(1));
}

void USGRegisterModule() {
  // The exchange sets the flag and returns its old value in one step, so when several threads
  // arrive together one registers and the others return.
  if (framework::module_registered.exchange(true)) return;
  KXRegisterLibrary("KXUSGLD", "4.00", ":146 :1.192.1.14-");
}

// The borrower gets a share of its own, so the mapping stays alive when the client selects
// another. Without a selection the result is set to null and the call fails.
KXStatus USGAcquireMappingData(COMConnection& client, std::shared_ptr<UFMappingData>* mapping) {
  const auto glue = client.UserData<UFGlueInstance>();
  *mapping = glue != nullptr ? glue->mapping : nullptr;
  return *mapping != nullptr ? 0 : KXReportError(framework::kNoServerGlue);
}
