/*
 * Answers the typedown messages of a connection. An initialise message opens the index and ties an
 * instance to the connection; searches and restores work on that instance, and their replies leave
 * through SendList, which bounds their size. A search travels as a Task, which refers to the
 * instance, the request, the progress and the reply. Its scans call back into Progress, which
 * tells the client that work goes on and polls for a cancel.
 */
#include "engine/typing/typedown/server.h"

#include <algorithm>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/transport/management.h"
#include "engine/typing/typedown/server_instance.h"
#include "engine/typing/typedown/spellings.h"
#include "kernel/error.h"
#include "kernel/program/system_info.h"

namespace typedown {
namespace {

constexpr KXStatus kNoInstance = -8400;
constexpr KXStatus kIndexNotOpen = -8409;
constexpr uint32_t kApiNumber = 3;
constexpr size_t kLongestReply = 0x3FFFF;
constexpr uint32_t kScanCallsPerPoll = 4;  // a scan calls after every 256 nodes

// Each step needs the one before: the data are opened from the mapping, and the index on the data.
// An error leaves the instance half filled, so it must not be put to use then.
KXStatus TIGOpenIndex(COMConnection& client, TIGInstance& instance) {
  RETURN_IF_ERROR(USGAcquireMappingData(client, &instance.mapping));
  RETURN_IF_ERROR(USGOpenMappingData(*instance.mapping, &instance.data));
  const framework::MappingView& about = USGGetMappingData(*instance.mapping);
  TIXOpenRequest open{about.base->directory.c_str(), about.base->file.c_str(), instance.data};
  RETURN_IF_ERROR(TIXDispatch(open));
  instance.index = std::move(open.instance);
  instance.features = open.features;

  const DDFInstance* data_set = about.settings.get();
  RETURN_IF_ERROR(settings::Fetch({data_set}, instance.filters));
  RETURN_IF_ERROR(settings::Fetch({data_set}, instance.habits));
  RETURN_IF_ERROR(instance.abbreviations.Read(data_set));
  // The abbreviations draw on the filters and habits, so both have to be fetched first.
  instance.abbreviations.AddStreetTypes(*instance.filters);
  instance.abbreviations.AddShortForms(*instance.habits);
  return 0;
}

// The index that was open stays so when the new one fails.
KXStatus TIGInit(COMConnection& client, const COMMessage& message) {
  KXAllocating what("Failed to allocate typedown glue instance");
  KXRegisterLibrary("KXTIGLD", "5.40", ":128 :1.182-");
  // An empty instance is put in place before anything can fail. After a first initialise that
  // fails, a search therefore gets -8409, index not open, and not -8400, no instance.
  if (client.UserData<TIGInstance>() == nullptr) {
    client.SetUserData(std::make_shared<TIGInstance>());
  }
  auto instance = std::make_shared<TIGInstance>();
  RETURN_IF_ERROR(ReadInitRequest(message, &instance->settings));
  RETURN_IF_ERROR(TIGOpenIndex(client, *instance));
  client.SetUserData(instance);
  // Success is not plain 0 here: the status carries the feature bits to the client.
  return static_cast<KXStatus>(instance->features);
}

// Sends the list, or `empty` in its place when it is too long.
KXStatus SendList(COMConnection& client, const COMMessage& message, const TIGReply& list,
                  const TIGReply& empty) {
  KXAllocating what("allocating return buffer");
  const bool is_step = message.code == kSearchWithin;
  ByteWriter out;
  // The second round comes only when the list is larger than 0x3FFFF bytes or than the client's
  // payload, whichever is less; Clear drops the first attempt.
  for (const TIGReply* reply : {&list, &empty}) {
    out.Clear();
    is_step ? WriteStepList(*reply, out) : WritePlaceList(*reply, message.parameter, out);
    if (out.Size() <= std::min<size_t>(kLongestReply, client.maxPayload())) break;
  }
  return COMDispatch(COMReply{&client, is_step ? kStepList : kPlaceList, kVersion, out.View()});
}

class TIGHandler final : public transport::Handler {
 public:
  explicit TIGHandler(std::chrono::milliseconds progress_interval)
      : progress_interval_(progress_interval) {}

  KXStatus HandleMessage(COMConnection& client, const COMMessage& message) override {
    // Older versions are served too: the place list is written for the version that the message
    // names.
    if (message.parameter > kVersion) return KXReportError(transport::kVersionNotSupported);
    if (message.code == kInitialise) return TIGInit(client, message);
    const bool is_search = message.code == kSearchPlaces || message.code == kSearchWithin;
    if (!is_search && message.code != kRestorePlace) {
      return KXReportError(transport::kUnknownMessage);
    }
    // Holding a share keeps the instance alive to the end of the call, even if the connection is
    // given another one meanwhile.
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

  KXStatus DescribeApi(COMApiInfo& info) override {
    info = {.id = kApiNumber, .name = "Typedown API"};
    return 0;
  }

 private:
  // A search that is cancelled still gets its list, an empty one.
  KXStatus Search(COMConnection& client, const COMMessage& message, TIGInstance& instance) const {
    KXAllocating what("Couldn't allocate search buffer");
    TIGSearchRequest request;
    RETURN_IF_ERROR(ReadSearchRequest(message, &request));
    const bool is_step = message.code == kSearchWithin;
    // Rewritten before the task is made, since the task sees the request as const and its steps
    // all work from this text.
    request.text = house_numbers::WithNumbersApart(
        *instance.habits, house_numbers::WithPlainPostcode(*instance.habits, request.text));
    Progress progress(client, progress_interval_);
    TIGReply reply;
    Task task{instance, request, progress, reply};
    const KXStatus status = is_step ? TIGConstrainedSearch(task) : TIGSearch(task);
    if (status != 0 && status != kCancelled) return status;

    TIGReply empty{.flags = is_step ? 0 : request.mode, .option_flags = request.option_flags};
    // A list too long to send must not look like a miss. With a threshold of 750 the empty one
    // says 751, which is more than can be shown. A cancelled step does not get this total.
    if (is_step && status == 0) empty.total = request.show_all_threshold + 1;
    RETURN_IF_ERROR(SendList(client, message, status == 0 ? reply : empty, empty));
    return status;
  }

  const std::chrono::milliseconds progress_interval_;
};

}  // namespace

KXStatus Progress::Check() {
  const auto now = std::chrono::steady_clock::now();
  // The time counts from the making of the Progress, so with two seconds a quick search sends no
  // such message. An interval of 0 sends one at each check.
  if (now - last_message_ >= interval_) {
    last_message_ = now;
    constexpr uint8_t kEmptyText[] = {0};
    RETURN_IF_ERROR(COMDispatch(COMReply{&client_, kStillSearching, kVersion, kEmptyText}));
  }
  const KXStatus status = COMDispatch(COMPoll{&client_});
  // No waiting message is the normal case. A poll that gives 0 has found one, and that is taken as
  // the wish to stop; other errors are passed on.
  if (status == transport::kNoMessage) return 0;
  return status != 0 ? status : KXReportError(kCancelled);
}

// The count belongs to the Progress and runs on from scan to scan, so many short scans are polled
// as well. With 256 nodes to a call, a check comes about every 1024 nodes. The callback holds
// `this`, so the Progress must outlive the scan.
LL2Progress Progress::ForScans() {
  return
      [this](uint32_t, uint32_t) { return ++scan_calls_ % kScanCallsPerPoll != 0 ? 0 : Check(); };
}

// Without elements the scan looks for addresses, otherwise for entries of those elements. An error
// from a callback's check, such as a cancel, is meant to reach the caller as the status.
KXStatus Task::Scan(uint32_t start, const LL2ScanCallback& found, std::string_view text,
                    std::span<const DDFElementCode> elements) const {
  using datafiles::ScanKind;
  LL2ScanRequest scan{.search = instance.data,
                      .kind = elements.empty() ? ScanKind::kAddresses : ScanKind::kEntries,
                      .start = start,
                      .text = text,
                      .elements = elements,
                      .callback = found,
                      .progress = progress.ForScans()};
  return LL2Dispatch(scan);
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
