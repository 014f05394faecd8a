/*
 * Answers the typedown messages of client connections and registers the handler that receives
 * them. An initialise message opens an index and keeps it in an instance stored as the
 * connection's user data; the searches and the restore message work on that instance and are
 * refused until it has an index. Serve picks the path by message code, and the lists go back
 * through SendList. During a search, Progress tells the client that work goes on and looks for a
 * message that cancels it.
 */
#include "engine/auxiliary/typedown/server.h"

#include <algorithm>
#include <mutex>

#include "engine/auxiliary/typedown/server_instance.h"
#include "engine/auxiliary/typedown/spellings.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/transport/management.h"
#include "kernel/error.h"
#include "kernel/program/system_info.h"

namespace typedown {
namespace {

constexpr KXStatus kNoInstance = -8400;
constexpr KXStatus kIndexNotOpen = -8409;
constexpr uint32_t kApiNumber = 3;
constexpr size_t kLongestReply = 0x3FFFF;
constexpr uint32_t kScanCallsPerPoll = 4;  // a scan calls after every 256 nodes

// The index that was open stays so when the new one fails.
KXStatus TIGOpenIndex(COMConnection& client, TIGInstance& instance) {
  std::shared_ptr<UFMappingData> mapping;
  RETURN_IF_ERROR(USGAcquireMappingData(client, &mapping));
  LL2Search* data = nullptr;
  RETURN_IF_ERROR(USGOpenMappingData(*mapping, &data));
  const HKHDataSet& base = *USGGetMappingData(*mapping).base;
  // The request borrows the path strings and the raw data pointer, so the local mapping has to be
  // held while the index is opened.
  TIXOpenRequest open{base.directory.c_str(), base.file.c_str(), data};
  RETURN_IF_ERROR(TIXDispatch(open));

  DDFGetRecord<DDFBrenvikRecord> filters{USGGetMappingData(*mapping).settings.get()};
  RETURN_IF_ERROR(DDFDispatch(filters));
  framework::AbbreviatedWords abbreviations;
  RETURN_IF_ERROR(abbreviations.Read(USGGetMappingData(*mapping).settings.get()));
  abbreviations.AddStreetTypes(*filters.record);
  DDFGetRecord<settings::Habits> habits{USGGetMappingData(*mapping).settings.get()};
  RETURN_IF_ERROR(DDFDispatch(habits));
  abbreviations.AddShortForms(*habits.record);

  // No step from here on returns an error, so the instance never mixes an old index with new
  // settings records. Clearing the places makes a search within a place fail until a new place
  // list exists. The mapping is replaced last, so the old one is still held while the index opened
  // on its data is let go.
  instance.places = nullptr;
  instance.filters = std::move(filters.record);
  instance.habits = std::move(habits.record);
  instance.abbreviations = std::move(abbreviations);
  instance.index = std::move(open.instance);
  instance.features = open.features;
  instance.data = data;
  instance.mapping = std::move(mapping);
  return 0;
}

KXStatus TIGInit(COMConnection& client, const COMMessage& message) {
  KXAllocating what("Failed to allocate typedown glue instance");
  std::shared_ptr<TIGInstance> instance = client.UserData<TIGInstance>();
  if (instance == nullptr) {
    static std::once_flag once;
    std::call_once(once, [] { KXRegisterLibrary("KXTIGLD", "5.40", ":128 :1.182-"); });
    instance = std::make_shared<TIGInstance>();
    // Stored before anything can fail: after a failed first initialise the connection has an
    // instance without an index, which Serve answers with kIndexNotOpen. A later initialise uses
    // the same instance again.
    client.SetUserData(instance);
  }
  TIGInitRequest settings;
  RETURN_IF_ERROR(ReadInitRequest(message, &settings));
  RETURN_IF_ERROR(TIGOpenIndex(client, *instance));
  instance->settings = std::move(settings);
  // Success returns the feature bits, so a status other than 0 is not by itself an error here.
  return static_cast<KXStatus>(instance->features);
}

// Sends the list, or `empty` in its place when it is too long.
KXStatus SendList(COMConnection& client, const COMMessage& message, const TIGReply& list,
                  const TIGReply& empty) {
  KXAllocating what("allocating return buffer");
  const bool is_step = message.code == kSearchWithin;
  ByteWriter out;
  // The first reply that fits is sent. The limit is 262143 bytes or the client's own maximum,
  // whichever is smaller; `empty` goes out even if it exceeds that, as nothing shorter is left to
  // try.
  for (const TIGReply* reply : {&list, &empty}) {
    out.Clear();
    is_step ? WriteStepList(*reply, out) : WritePlaceList(*reply, message.parameter, out);
    if (out.Size() <= std::min<size_t>(kLongestReply, client.maxPayload())) break;
  }
  return COMDispatch(COMReply{&client, is_step ? kStepList : kPlaceList, kVersion, out.View()});
}

// One handler serves all connections, so it holds only the constant interval; what belongs to a
// client is in its TIGInstance.
class TIGHandler final : public transport::Handler {
 public:
  explicit TIGHandler(std::chrono::milliseconds progress_interval)
      : progress_interval_(progress_interval) {}

  KXStatus HandleMessage(COMConnection& client, const COMMessage& message) override {
    return kernel::AtDoor([&] { return Serve(client, message); });
  }

  KXStatus DescribeApi(COMApiInfo& info) override {
    info = {.id = kApiNumber, .name = "Typedown API"};
    return 0;
  }

 private:
  KXStatus Serve(COMConnection& client, const COMMessage& message) const {
    // Older versions are accepted, and WritePlaceList is given the client's number.
    if (message.parameter > kVersion) return KXReportError(transport::kVersionNotSupported);
    if (message.code == kInitialise) return TIGInit(client, message);
    const bool is_search = message.code == kSearchPlaces || message.code == kSearchWithin;
    if (!is_search && message.code != kRestorePlace) {
      return KXReportError(transport::kUnknownMessage);
    }
    const std::shared_ptr<TIGInstance> instance = client.UserData<TIGInstance>();
    if (instance == nullptr) return KXReportError(kNoInstance);
    if (instance->index == nullptr) return KXReportError(kIndexNotOpen);
    if (is_search) return Search(client, message, *instance);

    KXAllocating what("Couldn't allocate match items from moniker");
    PlaceState state;
    RETURN_IF_ERROR(ReadRestoreRequest(message, &state));
    TIGReply reply;
    RETURN_IF_ERROR(TIGMonikerItems(*instance, state, reply));
    return SendList(client, message, reply, {});
  }

  // A search that is cancelled still gets its list, an empty one.
  KXStatus Search(COMConnection& client, const COMMessage& message, TIGInstance& instance) const {
    KXAllocating what("Couldn't allocate search buffer");
    TIGSearchRequest request;
    RETURN_IF_ERROR(ReadSearchRequest(message, &request));
    const bool is_step = message.code == kSearchWithin;
    request.text = house_numbers::WithoutCountryOfPostcode(*instance.habits, request.text);
    Progress progress(client, progress_interval_);
    TIGReply reply;
    Task task{instance, request, progress, reply};
    const KXStatus status = is_step ? TIGConstrainedSearch(task) : TIGSearch(task);
    // Other errors return without a list. A cancelled search goes on to send the empty one and
    // still returns kCancelled.
    if (status != 0 && status != kCancelled) return status;

    TIGReply empty{.flags = is_step ? 0 : request.mode, .option_flags = request.option_flags};
    // A finished list that is too long to send is reported as just over the threshold: with a
    // threshold of 50 the total is 51, with no entries.
    if (is_step && status == 0) empty.total = request.show_all_threshold + 1;
    RETURN_IF_ERROR(SendList(client, message, status == 0 ? reply : empty, empty));
    return status;
  }

  const std::chrono::milliseconds progress_interval_;
};

}  // namespace

// Any waiting message counts as a cancel, whatever it says. Having none is the normal case and
// gives 0.
KXStatus Progress::Poll() {
  const KXStatus status = COMDispatch(COMPoll{&client_});
  if (status == transport::kNoMessage) return 0;
  return status != 0 ? status : KXReportError(kCancelled);
}

// Between two notices this returns at once without polling, so it is cheap to call often.
KXStatus Progress::Check() {
  const auto now = std::chrono::steady_clock::now();
  if (now - last_message_ < interval_) return 0;
  last_message_ = now;
  constexpr uint8_t kEmptyText[] = {0};
  RETURN_IF_ERROR(COMDispatch(COMReply{&client_, kStillSearching, kVersion, kEmptyText}));
  return Poll();
}

// The callback keeps a pointer to this Progress, which must outlive the scan. Every fourth call
// polls, so a cancel is noticed about every 1024 nodes even when no notice is due.
LL2Progress Progress::ForScans() {
  return [this](uint32_t, uint32_t) -> KXStatus {
    if (++scan_calls_ % kScanCallsPerPoll != 0) return 0;
    RETURN_IF_ERROR(Poll());
    return Check();
  };
}

KXStatus RegisterServer(transport::EndPoint& end_point,
                        std::chrono::milliseconds progress_interval) {
  return kernel::AtDoor([&] {
    return COMDispatch(COMRegister{&end_point, kFirstCode, kLastCode,
                                   std::make_shared<TIGHandler>(progress_interval)});
  });
}

}  // namespace typedown

KXStatus TIGRegister(transport::EndPoint& end_point) {
  return typedown::RegisterServer(end_point, std::chrono::seconds(2));
}
