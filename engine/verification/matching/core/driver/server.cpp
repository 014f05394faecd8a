/*
 * Answers the create, search and lookup messages that arrive on an end point. A create builds a
 * ServedInstance from the client's settings and the connection's data set, and keeps it as the
 * connection's user data; searches and lookups fetch it from there and fail where there is none.
 * One MatchingServer handles the connections of the end point, so they share its caches_, one for
 * each data set kind, each behind its own lock. SLGRegisterModule has to come first, as it puts
 * the handler on the end point.
 */
#include "engine/verification/matching/core/driver/server.h"

#include <array>
#include <mutex>

#include "engine/framework/server/mapping_data.h"
#include "engine/tokeniser/country_table.h"
#include "engine/transport/management.h"
#include "engine/verification/client/protocol/lookup_message.h"
#include "engine/verification/client/support/messages.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/driver/replies.h"
#include "engine/verification/matching/core/driver/search.h"
#include "engine/verification/matching/core/driver/set_up.h"
#include "engine/verification/matching/core/stages/early_warning.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/system_info.h"

namespace matching {
namespace {

constexpr uint32_t kFirstMessageCode = 2801, kLastMessageCode = 2900;
constexpr uint32_t kApiNumber = 13;

// What a connection keeps. The messages are here so that their memory serves search after search.
struct ServedInstance {
  // A destructor's body runs before the members go, so the instance still exists during this call.
  // It happens when the last shared pointer lets go, which may be that of a request still under
  // way.
  ~ServedInstance() { SLGEwsFree(); }

  SLGInstance instance;
  // Made by Build from the create message and the data set kind. Search messages are read with it,
  // so the client has to write them under the same agreement.
  protocol::Agreement agreement;
  protocol::SearchMessage request;
  ByteWriter reply;
};

// What is read in advance of the files of one kind of data set. The first instance that has a
// budget chooses it for all.
class SLGKindCache {
 public:
  // An instance without a budget opens its files without taking the lock and chooses nothing. Once
  // a choice stands, later instances with a budget get it, whatever the size of their own
  // CacheMemory.
  KXStatus OpenData(SLGInstance& instance, const framework::MappingView& mapping) {
    // Points at the data map but shares ownership of the environment, which therefore lives as
    // long as a copy of this pointer does.
    const std::shared_ptr<const HKDataMap_t> map(mapping.environment, mapping.data_map);
    if (instance.options.CacheMemory == 0) return SLGOpenInstanceData(instance, map);

    // Held while the files are opened, so that two first instances cannot both choose.
    const std::lock_guard lock(lock_);
    if (chosen_) return SLGOpenInstanceData(instance, map, &*chosen_);
    // With no choice made yet, this opening also fills the description, from which the files to
    // cache are then selected.
    framework::CacheDescription description;
    RETURN_IF_ERROR(SLGOpenInstanceData(instance, map, nullptr, &description));

    const bool with_dictionaries =
        !instance.options.verification && !instance.options.Country().has_zip_codes;
    // A try that runs out of memory is followed by one with 128 less: a CacheMemory of 300 gives
    // 300, 172 and 44, and then stops because -84 is not above 0. Any other failure ends the
    // attempts at once.
    for (int32_t budget = instance.options.CacheMemory; budget > 0; budget -= kBudgetStep) {
      const KXStatus status = kernel::AtDoor([&] {
        RETURN_IF_ERROR(USGSelectCachedFiles(description, instance.Settings().cacheWeights, budget,
                                             with_dictionaries));
        return SLGOpenInstanceData(instance, map, &description);
      });
      // Kept only once the files have opened with it; after a failure the next instance with a
      // budget chooses anew.
      if (status == 0) chosen_ = std::move(description);
      if (status != kOutOfMemory) return status;
    }
    // Not even the smallest budget fitted. The instance is opened without a choice, and chosen_
    // stays empty.
    KXLogWrite("Out of memory error: Unable to cache data \n");
    return SLGOpenInstanceData(instance, map);
  }

 private:
  static constexpr int32_t kBudgetStep = 128;  // megabytes

  std::mutex lock_;
  std::optional<framework::CacheDescription> chosen_;
};

std::string DataMapSectionOf(const HKDataMap_t& map) {
  std::vector<std::string> names;
  for (const HKHDataSet* set : map.additional) names.push_back(set->name);
  return settings::DataMapSection(names);
}

// The caller gets a shared pointer of its own, so the instance lasts for the whole request even if
// the connection's user data is replaced meanwhile.
KXStatus SLGGetInstance(COMConnection& client, std::shared_ptr<ServedInstance>* served) {
  *served = client.UserData<ServedInstance>();
  if (*served != nullptr) return 0;
  return KXReportError(support::kNoServerInstance, "SLG: Instance not created");
}

// A search that its client has stopped is not answered; one that ran out of time is.
bool IsAwaited(const SearchState& search) { return !search.stopped || search.timed_out; }

KXStatus SearchAndAnswer(COMConnection& client, ServedInstance& served) {
  SLGInstance& instance = served.instance;
  SLGTakeSearchRequest(instance, served.request);
  SendStatus(instance, protocol::kStart, protocol::kStartText);
  // Has to follow SLGTakeSearchRequest, which resets the search state.
  instance.search.start_tick = KXTickCount();

  served.reply.Clear();
  RETURN_IF_ERROR(SLGRunSearch(instance, served.reply));
  return IsAwaited(instance.search) ? SLGSendResults(client, served.reply.View()) : 0;
}

// A message that cannot be read ends the request but leaves the instance on the connection, so the
// next search can go on without a new create.
KXStatus SLGSearch(COMConnection& client, ByteReader message) {
  std::shared_ptr<ServedInstance> served;
  RETURN_IF_ERROR(SLGGetInstance(client, &served));
  RETURN_IF_ERROR(served->request.Read(message, served->agreement));
  const KXStatus status = SearchAndAnswer(client, *served);
  // Comes before the status is returned, so that a failed search sends its trace too. After a good
  // search the trace follows the results.
  served->instance.trace.Flush();
  return status;
}

KXStatus SLGLookup(COMConnection& client, ByteReader message) {
  std::shared_ptr<ServedInstance> served;
  RETURN_IF_ERROR(SLGGetInstance(client, &served));
  protocol::LookupMessage request;
  RETURN_IF_ERROR(request.Read(message));
  protocol::LookupReply reply;
  RETURN_IF_ERROR(SLGLookupFindPositions(served->instance, request.postcode, request.extension,
                                         reply.positions));
  if (!IsAwaited(served->instance.search)) return 0;

  // Searches write to the same buffer, so what the last answer left in it has to go first.
  served->reply.Clear();
  reply.Write(served->reply);
  return COMDispatch(COMReply{
      .connection = &client, .code = protocol::kLookupReply, .bytes = served->reply.View()});
}

class MatchingServer final : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    return kernel::AtDoor([&] { return SLGHandleRequest(client, request); });
  }

  KXStatus DescribeApi(COMApiInfo& info) override {
    info.id = kApiNumber;
    info.name = "Velmora API";
    return 0;
  }

 private:
  KXStatus SLGHandleRequest(COMConnection& client, const COMMessage& request) {
    const ByteReader message(request.bytes);
    switch (request.code) {
      case protocol::kCreate:
        return SLGCreateInstance(client, message);
      case protocol::kSearch:
        return SLGSearch(client, message);
      case protocol::kLookup:
        return SLGLookup(client, message);
      default:
        return transport::kUnknownMessage;
    }
  }

  // The connection has no instance unless this succeeds: no search may run with the settings of
  // before.
  KXStatus SLGCreateInstance(COMConnection& client, ByteReader message) {
    // Callers who take turns on a connection mostly search the same data: the instance of before
    // keeps its files open until the new one has them too.
    const std::shared_ptr<ServedInstance> before = client.UserData<ServedInstance>();
    client.SetUserData(std::shared_ptr<ServedInstance>());
    KXAllocating what("SLG: Failed to allocate new instance");
    protocol::CreateMessage config;
    RETURN_IF_ERROR(config.Read(message));
    std::shared_ptr<UFMappingData> mapping;
    RETURN_IF_ERROR(USGAcquireMappingData(client, &mapping));

    auto served = std::make_shared<ServedInstance>();
    served->instance.connection = &client;
    // Set before Build, so that the trace of the set-up has somewhere to go. The flush below does
    // not wait for a good status, so a failed build sends its trace as well.
    served->instance.trace.SendTo(&client);
    const KXStatus status = Build(*served, std::move(config), USGGetMappingData(*mapping));
    served->instance.trace.Flush();
    if (status == 0) client.SetUserData(std::move(served));
    return status;
  }

  // The steps depend on each other: the config fills the options, the settings records fill the
  // tables, SLGSetupSearch reads both, and the data files are opened last.
  KXStatus Build(ServedInstance& served, protocol::CreateMessage config,
                 const framework::MappingView& mapping) {
    SLGInstance& instance = served.instance;
    const DataSetKind kind = TOKLookupCountry(mapping.base->name).kind;
    // Has to come before config is moved into the instance on the next line.
    served.agreement = config.AgreementFor(kind);
    SLGTakeInstanceConfig(instance, std::move(config), kind);
    // This engine scores no address that is to be certified for the United States. It says so now,
    // or every search would find nothing.
    if (instance.options.verification && instance.options.AreCertifiedElsewhere()) {
      return KXReportError(support::kSupplementNotLoaded,
                           "SLG: Required supplementary API not loaded");
    }
    RETURN_IF_ERROR(
        SLGOpenSettingsRecords(instance, *mapping.settings, DataMapSectionOf(*mapping.data_map)));
    RETURN_IF_ERROR(SLGSetupSearch(instance));
    return caches_[static_cast<size_t>(kind)].OpenData(instance, mapping);
  }

  // Indexed by the number of the DataSetKind, which therefore has to stay below the size of
  // kCountries.
  std::array<SLGKindCache, support::kCountries.size()> caches_;
};

}  // namespace
}  // namespace matching

KXStatus SLGRegisterModule(transport::EndPoint& end_point) {
  return kernel::AtDoor([&] {
    KXRegisterLibrary("KXSLGLD", "5.40", ":62 :1.126.1.28-");
    SLHRegisterModule();
    return COMDispatch(COMRegister{.end_point = &end_point,
                                   .first_code = matching::kFirstMessageCode,
                                   .last_code = matching::kLastMessageCode,
                                   .handler = std::make_shared<matching::MatchingServer>()});
  });
}
