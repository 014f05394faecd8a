/*
 * Serves one client of the single-line search, from its creation to the reading of its results.
 * BKCDispatch makes a BKCInstance, and Open reads the settings and rules before it initialises the
 * server over the connection. A search turns the text into line_, sends it with the options, and
 * collects the batches in matches_ through BKCReplyHandler while COMDispatch is still running.
 * Outcome then merges the server's status with the client's own reason to stop, and Tidy orders
 * the list. The requests for counts and results read matches_, which lasts until the next search
 * or the end of this one.
 */
#include "engine/typing/single_line/client.h"

#include <algorithm>
#include <tuple>

#include "engine/format/layouts/layout.h"
#include "engine/framework/base/flags.h"
#include "engine/indexes/book/address_book.h"
#include "engine/settings/records/element_table.h"
#include "engine/tokeniser/country_table.h"
#include "engine/tokeniser/tokeniser.h"
#include "engine/transport/housekeeping/valid_combinations.h"
#include "engine/typing/single_line/client_matches.h"
#include "engine/typing/single_line/texts.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

constexpr uint32_t kLongestInput = 512;
constexpr int32_t kUsualMaxDataBelow = 0x1000000;
constexpr uint32_t kKeepsDataOpen = 0x04;  // a startup flag
constexpr size_t kZipLength = 5;

// The choices of the two options, and the differences that they allow unless the data set says.
enum Grade : uint32_t { kExact, kClose, kNormal, kExtensive, kGrades };
// Indexed by Grade, so the order of the enumerators and of these numbers must agree.
constexpr std::array<uint16_t, kGrades> kUsualDistances = {0, 1, 3, 4};
using GradeRange = std::array<uint32_t, 2>;  // at first, and at most
// Each row is one fuzziness setting. Setting 2 runs from kClose to kExtensive, which is 1 to 4
// differences by the usual distances.
constexpr GradeRange kByFuzziness[] = {{kExact, kExact}, {kExact, kNormal}, {kClose, kExtensive}};

// Bits without a pair are dropped, so a new flag has no effect on the other side until its table
// lists it.
template <typename To, typename From, size_t kCount>
To MapFlags(From flags, const std::pair<From, To> (&pairs)[kCount]) {
  To mapped = 0;
  for (const auto& [from, to] : pairs) {
    if ((flags & from) != 0) mapped |= to;
  }
  return mapped;
}

constexpr std::pair<uint32_t, uint8_t> kSearchFlags[] = {
    {kServerCollects, kCollect},
    {framework::search_flag::kFlattened, kRangeResults},
    {framework::search_flag::kPreferLastTerm, kLastIsExtra},
    {kExactSearch, kExactIntensity}};

constexpr std::pair<uint16_t, uint32_t> kEntryFlags[] = {
    {kFinal, framework::entry::kBottom},
    {kOtherName, framework::entry::kAliasMatch},
    {kNamesBelow, framework::entry::kAddressLeaf},
    {kBaseAddress, framework::entry::kBaseAddress},
    {kMuchBelow, 0x1},
    {kFromBook, 0x2}};

// Gives the server's book errors the client's own codes and texts. Any other status, success
// included, passes through unchanged.
KXStatus ReportCreationFailure(KXStatus status) {
  const std::string start = "BKC: unable to create instance. Address Book ";
  switch (status) {
    case book::kBadSetting:
      return KXReportError(kBadBookSetting, start + "Ini setting Syntax error");
    case book::kNotInitialised:
      return KXReportError(kBookNotInitialised, start + "uninitialised");
    case book::kNoBook:
      return KXReportError(kBookNotFound, start + "file not found");
    default:
      return status;
  }
}

class BKCInstance final : public UFEngineClient {
 public:
  using UFEngineClient::Dispatch;

  ~BKCInstance() override {
    KXELGEnd end{log_};
    if (log_ != 0) std::ignore = KXELG_Request(end);
  }

  KXStatus Open(const UFEngineCreate& create) {
    connection_ = create.connection;
    progress_ = create.progress;
    progress_interval_ = create.progress_interval;
    language_ = static_cast<uint16_t>(kernel::ToLong(create.language));
    KXIni settings = create.settings;
    most_below_ = static_cast<uint32_t>(
        KXIniGetLong(settings, create.section.c_str(), "MaxDataBelow", kUsualMaxDataBelow));
    const auto trace = KXIniGetLong(settings, create.section.c_str(), "BatchTrace", 0);
    // A setting of 0 leaves the global flags alone, so tracing that was switched on elsewhere
    // still opens a log here.
    if (trace != 0) KXTraceFlags = static_cast<uint32_t>(trace);
    if (KXTraceFlags != 0) {
      KXELGRegister log{settings.text != nullptr ? &settings : nullptr};
      RETURN_IF_ERROR(KXELG_Request(log));
      // Kept before the steps that can still fail, so that the destructor ends the log if Open
      // does not succeed.
      log_ = log.handle;
    }
    // Must come before Initialise, which reads the record and the kind of data set from rules_.
    RETURN_IF_ERROR(ReadRules(create));
    return Initialise(create);
  }

  KXStatus Dispatch(UFEnginePrompt& request) override {
    request = {{TextIn(language_, Text::kPrompt)}, kLongestInput};
    return 0;
  }

  KXStatus Dispatch(UFEngineSearch& request) override {
    matches_ = {};
    is_searching_ = true;
    const KXStatus status = kernel::AtDoor([&] { return BKCSearch(request); });
    is_searching_ = false;
    // A failed search leaves no matches behind, not even those batches that had arrived.
    if (status != 0) matches_ = {};
    return status;
  }

  KXStatus Dispatch(UFEngineEndSearch&) override {
    matches_ = {};
    return 0;
  }

  KXStatus Dispatch(UFEngineResultCount& request) override {
    // During a search the count stays 0, because a batch of higher rank can still replace all that
    // has been received.
    const auto count = static_cast<uint32_t>(is_searching_ ? 0 : matches_.All().size());
    request = {.held = count,
               .found = count,
               .growing = is_searching_,
               .collect = !is_searching_,
               .more_at_server = matches_.MayBeMore()};
    return 0;
  }

  KXStatus Dispatch(UFEngineResult& request) override {
    // Clears all but the index, so an index past the end yields an empty result with status 0.
    request = {request.index};
    if (request.index >= matches_.All().size()) return 0;
    const BKCMatch& match = matches_.All()[request.index];
    request.flags = MapFlags(match.flags, kEntryFlags);
    request.score = match.score;
    // Points into matches_, so it holds only until the next search or the end of this one.
    request.data = &match.data;
    request.unused_input = match.unmatched;
    return 0;
  }

  KXStatus Dispatch(UFEngineGetOptions& request) override {
    // Worked back from the distances, not the grades: 0 and 3 give 1, 1 and 4 give 2. A data set
    // that allows no differences at either grade reports 0 whatever was chosen.
    request.options.dwFuzzyness = Distance(1) == 0 ? 0 : Distance(0) == 0 ? 1 : 2;
    return 0;
  }

  KXStatus Dispatch(UFEngineSetOptions& request) override {
    const uint32_t fuzziness = request.options.dwFuzzyness;
    const bool is_known = fuzziness < std::size(kByFuzziness);
    // An unknown value still sets the grades of setting 1, besides being reported.
    grades_ = kByFuzziness[is_known ? fuzziness : 1];
    return is_known ? 0 : KXReportError(kBadRange, "Bad fuzzyness setting");
  }

  KXStatus Dispatch(UFEngineOptionList& request) override {
    KXAllocating what("BKC: unable to allocate options");
    UFOptionDescriptor option{.kind = UFOptionDescriptor::Kind::kGrade};
    for (const Text grade : {Text::kExact, Text::kClose, Text::kNormal, Text::kExtensive}) {
      option.texts.emplace_back(TextIn(language_, grade));
    }
    request.descriptors = {option, option};
    for (uint16_t number = 0; UFOptionDescriptor & each : request.descriptors) {
      each.name = TextIn(language_, number == 0 ? Text::kMinimumRange : Text::kMaximumRange);
      each.value = grades_[number];
      // The increment comes last, so name, value and number of an option belong together. The two
      // options are numbered 3 and 4.
      each.number = static_cast<uint16_t>(kFirstOptionNumber + number++);
    }
    return 0;
  }

  KXStatus Dispatch(UFEngineSetOption& request) override {
    if (request.selector >= grades_.size()) {
      return KXReportError(framework::kWrongOption, "BKC: unknown option");
    }
    if (request.value >= kGrades) return KXReportError(framework::kWrongOption, "BKC: bad value");
    // The change is tried on a copy, so a refused pair leaves the old one in force. From kExact
    // and kNormal, the minimum can't go to kExtensive until the maximum has been raised.
    GradeRange grades = grades_;
    grades[request.selector] = request.value;
    if (grades[0] > grades[1]) return KXReportError(kBadRange);
    grades_ = grades;
    return 0;
  }

 private:
  static constexpr uint16_t kFirstOptionNumber = 3;

  uint16_t Distance(size_t option) const {
    // The data set's own distances replace the usual ones as a whole. This needs the record that
    // ReadRules fetches.
    return rules_.brenvik->distances.value_or(kUsualDistances)[grades_[option]];
  }

  KXStatus ReadRules(const UFEngineCreate& create) {
    const DDFInstance* data_set = create.data_settings.get();
    std::vector<std::string> additional;
    for (const HKHDataSet* set : create.data_map->additional) additional.push_back(set->name);
    std::shared_ptr<const DDFElementTable> table;
    RETURN_IF_ERROR(settings::Fetch({data_set, {}, settings::DataMapSection(additional)}, table));
    RETURN_IF_ERROR(settings::Fetch({data_set}, rules_.common));
    RETURN_IF_ERROR(settings::Fetch({data_set}, rules_.brenvik));
    RETURN_IF_ERROR(settings::Fetch({data_set}, habits_));
    // A plain pointer; habits_ keeps the object alive for as long as the rules refer to it.
    rules_.habits = habits_.get();
    rules_.kind = TOKLookupCountry(create.data_map->base->name).kind;

    KXAllocating what("BKC : reallocating filter element array");
    // Lists every tag at every level of the two objects: an object with 2 levels of 3 tags adds 6
    // elements. FiltersOfTerms works from this list and the records fetched above.
    std::vector<DDFElementCode> elements;
    for (const uint16_t object : {datafiles::kPremise, datafiles::kPoBox}) {
      for (uint16_t level = 0; level < DDFLevelCount(*table, object); ++level) {
        for (uint16_t tag = 0; tag < DDFTagCount(*table, object, level); ++tag) {
          elements.push_back({object, level, tag});
        }
      }
    }
    rules_.filters = FiltersOfTerms(*rules_.brenvik, elements, *rules_.habits);
    return 0;
  }

  KXStatus Initialise(const UFEngineCreate& create) const {
    const DDFBrenvikRecord& record = *rules_.brenvik;
    BKGInitRequest init{.word = (create.startup_flags & kKeepsDataOpen) != 0,
                        .scores_order = record.outOfOrder,
                        .postcode_templates = record.spotPostcode,
                        .low_confidence = record.lowConfidence,
                        .part_paf = record.partPaf};
    if (rules_.kind == DataSetKind::kUsa) {
      // Changes only the copies in the request. A shape of ten characters keeps its first five,
      // and a shorter one stays whole.
      for (std::string& shape : init.postcode_templates) shape = shape.substr(0, kZipLength);
    }
    if (create.layout != nullptr) {
      for (const settings::OrderEntry& entry : create.layout->variation->orders.normal) {
        // Only the premise elements are sent, in the order in which the layout has them.
        if (entry.element.object == datafiles::kPremise)
          init.premise_order.push_back(entry.element);
      }
    }
    KXAllocating what("BKC: resizing comms buffer");
    ByteWriter out;
    Write(init, out);
    return ReportCreationFailure(
        COMDispatch(COMTransact{connection_, kInitialise, kVersion, out.View()}));
  }

  KXStatus BKCSearch(const UFEngineSearch& request) {
    RETURN_IF_ERROR(
        BKCPrepareTerms(rules_, request.text, (request.flags & kFiltersAreCodes) != 0, &line_));
    // Nothing to look for is no error: the server isn't asked, and matches_ is already empty.
    if (line_.items.empty()) return 0;
    // Zero and anything beyond the signed range mean no limit, so 3,000,000,000 goes out as
    // kNoLimit and counts as SIZE_MAX here.
    const bool is_limited = request.most_matches > 0 && request.most_matches <= INT32_MAX;
    BKGSearchRequest search{
        .differences = Distance(0),
        .max_differences = Distance(1),
        .most_results = is_limited ? static_cast<int32_t>(request.most_matches) : search.kNoLimit,
        .progress_interval = progress_interval_,
        .time_limit = request.time_limit,
        .flags = MapFlags(request.flags, kSearchFlags),
        .most_below = most_below_,
        .items = line_.items,
        .ends_with_comma = line_.ends_with_separator};
    // The data set can ask for expanded ranges on its own, whatever flags the request carries.
    if (rules_.common->expandRanges) search.flags |= kExpandRanges;
    ByteWriter out;
    Write(search, out);

    matches_ = {line_, is_limited ? request.most_matches : SIZE_MAX};
    // This and matches_ must be reset before the dispatch, which calls receive. A reason left from
    // an earlier search would make the handler ignore every reply.
    stop_reason_ = 0;
    auto receive = [this](COMConnection&, const COMMessage& reply) {
      return BKCReplyHandler(reply);
    };
    const KXStatus status =
        COMDispatch(COMTransact{connection_, kSearch, kVersion, out.View(), receive});
    // A bound that the server met is forgiven only if matches came as they were found and the
    // client's own limit held. Otherwise Outcome makes it kMatchLimit.
    const bool is_sent_at_once = (search.flags & kCollect) == 0;
    if (status == dictionary::kTooManyMatches && is_sent_at_once && !matches_.HasOverflowed()) {
      // What the search has found before it met a bound is right, though there may be more.
      matches_.NoteBound();
    } else {
      RETURN_IF_ERROR(Outcome(status));
    }
    // Waits for the last batch, as it sorts the matches and weighs them against each other.
    matches_.Tidy();
    return 0;
  }

  KXStatus BKCReplyHandler(const COMMessage& reply) {
    // Replies that were under way when the search was stopped are ignored, so the first reason
    // stands and the stop is sent only once.
    if (stop_reason_ != 0) return 0;
    // Comes first, so that a message of a newer version is refused before its contents are read.
    if (reply.parameter > kVersion) {
      stop_reason_ = transport::kVersionNotSupported;
    } else if (reply.code == kResults) {
      stop_reason_ = kernel::AtDoor([&] { return matches_.BKCReceiveMatches(reply); });
    } else if (reply.code == kTraceMessage) {
      KXELG_Log(log_, std::string(ByteReader(reply.bytes).Text()).c_str());
    } else if (reply.code == kProgress && progress_) {
      // The callback ends the search by returning false. Without a callback, progress messages are
      // passed over.
      if (!progress_(framework::progress::kSearching, "", 0)) stop_reason_ = kCancelled;
    }
    static constexpr uint8_t kStopText[] = {'X', 0};
    return stop_reason_ != 0 ? COMDispatch(COMContinue{connection_, kStopText, kVersion}) : 0;
  }

  // The server may have ended before it heard that it should stop.
  KXStatus Outcome(KXStatus of_server) const {
    // The client's own reason counts before the overflow of its list. A stop for which it has no
    // reason is reported as cancelled.
    if (of_server == 0 || of_server == dictionary::kStopped) {
      if (stop_reason_ != 0) return KXReportError(stop_reason_);
      if (of_server != 0) return KXReportError(kCancelled);
      return matches_.HasOverflowed() ? KXReportError(kMatchLimit) : 0;
    }
    if (of_server == dictionary::kTimedOut) return KXReportError(kTimedOut);
    if (of_server == book::kNoBook) return KXReportError(kBookNotFound);
    if (of_server == dictionary::kTooManyMatches) return KXReportError(kMatchLimit);
    // The codes above are translated to those of this engine; whatever is left goes to the caller
    // as the server gave it.
    return of_server == kClientOutOfMemory ? KXReportError(kOutOfMemory) : of_server;
  }

  COMConnection* connection_ = nullptr;
  UFProgressCallback progress_;
  uint32_t progress_interval_ = 0;
  uint16_t language_ = 0;
  uint32_t most_below_ = 0;
  uint32_t log_ = 0;  // of the engine's decisions; 0: none
  std::shared_ptr<const settings::Habits> habits_;
  LineRules rules_;
  // Until an option is set, a search starts with exact matches and goes up to kNormal, 0 to 3
  // differences by the usual distances.
  GradeRange grades_ = kByFuzziness[1];

  Line line_;
  Matches matches_;
  bool is_searching_ = false;
  KXStatus stop_reason_ = 0;
};

}  // namespace
}  // namespace single_line

KXStatus BKCDispatch(UFEngineInformation& request) {
  request.usable = request.data_map != nullptr && HKHAllowsZim(*request.data_map);
  request.name = "Single line";
  return 0;
}

KXStatus BKCDispatch(UFEngineCreate& request) {
  // Emptied first, so a creation that fails leaves no earlier client in the request.
  request.client.reset();
  single_line::RegisterClient();
  if (KXStartCount() == 0) {
    return KXReportError(single_line::kKernelNotStarted, "BKC: Kernel not initialised");
  }
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("BKC: unable to create instance");
    auto client = std::make_unique<single_line::BKCInstance>();
    RETURN_IF_ERROR(client->Open(request));
    // Handed over only once Open has succeeded. Before that the local pointer owns the instance
    // and destroys it on an early return.
    request.client = std::move(client);
    return 0;
  });
}
