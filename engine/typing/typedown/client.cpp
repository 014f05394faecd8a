// The typedown client's connection with its server, and what it shows of its lists.
#include "engine/typing/typedown/client.h"

#include <algorithm>
#include <atomic>

#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/settings.h"
#include "engine/tokeniser/country_table.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/typing/typedown/client_instance.h"
#include "engine/typing/typedown/texts.h"
#include "kernel/error.h"
#include "kernel/logs/dump.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

// TakeList cuts the text of an object to this length.
constexpr size_t kLongestShortText = 11;
// The moniker of more places without streets would be too long if it named each of them.
constexpr size_t kMostPositionsInMoniker = 20;
constexpr size_t kWholeZipPlusFour = 9;  // characters, without the hyphen
constexpr uint16_t kDumpLevel = 4;

// Runs while the search is still open. The server sends its progress as text, which is turned into
// a number for the callback. If that returns false, the stop goes back over the same connection;
// the 0 in the other case lets the search go on.
KXStatus UTDProgress(COMConnection& server, const COMMessage& message,
                     const UFProgressCallback& progress) {
  const auto value = static_cast<uint32_t>(kernel::ToLong(ByteReader(message.bytes).Text()));
  if (progress(framework::progress::kScanning, nullptr, value)) return 0;
  constexpr uint8_t kStop[] = {'X', 0};
  return COMDispatch(COMContinue{&server, kStop, kVersion});
}

}  // namespace
}  // namespace typedown

// Only takes over what was lent; UTDCreate must follow before the client is used. The connection
// and the step stack stay the property of the caller and must outlive the client, whose destructor
// still clears the stack. steps must not be null.
UTDInstance::UTDInstance(const UFEngineCreate& lent)
    : connection_(lent.connection),
      steps_(*lent.steps),
      progress_(lent.progress),
      relinquish_(lent.relinquish),
      dwStartupFlags(lent.startup_flags),
      show_all_threshold_(lent.show_all_threshold) {}

// The steps on the framework's stack stand for levels of this client, so they go with it.
UTDInstance::~UTDInstance() { UFStepLevelClear(steps_); }

// Loads the settings before it writes to the server, since the request carries the language from
// common_. After an error the client is half set up and must be dropped, as UTDDispatch does.
KXStatus UTDInstance::UTDCreate(const UFEngineCreate& lent) {
  using namespace typedown;
  const DDFInstance* data_set = lent.data_settings.get();
  RETURN_IF_ERROR(settings::Fetch({data_set}, common_));
  RETURN_IF_ERROR(settings::Fetch({data_set}, habits_));
  RETURN_IF_ERROR(settings::Fetch({data_set}, elements_));
  RETURN_IF_ERROR(settings::Fetch({data_set}, prompts_));

  KXAllocating what("allocating send buffer");
  ByteWriter out;
  WriteInitRequest({TOKLookupCountry(lent.data_map->base->name).code,
                    common_->language,
                    {lent.no_show_levels.begin(), lent.no_show_levels.end()},
                    lent.expand_ranges,
                    lent.premise_under_unexpandable_range,
                    {lent.po_box_words.begin(), lent.po_box_words.end()}},
                   out);
  // The server's answer comes back as a plain number through this pointer, and becomes
  // dwCountryFlags only if the transaction succeeded.
  int32_t features = 0;
  RETURN_IF_ERROR(COMDispatch(COMTransact{.connection = connection_,
                                          .code = kInitialise,
                                          .parameter = kVersion,
                                          .bytes = out.View(),
                                          .number = &features}));
  dwCountryFlags = static_cast<TIXFeatureBits>(features);
  return 0;
}

// Puts the list that answers the request into the level, which an error leaves as it was. A search
// that was cancelled gives an empty list and 0; the level says so.
KXStatus UTDInstance::Transact(uint32_t code, const ByteWriter& request, UTDLevel& level) {
  using namespace typedown;
  // The kind of search decides which reply is the list. The callback passes over replies with any
  // other code, apart from progress.
  const uint32_t list_code = code == kSearchWithin ? kStepList : kPlaceList;
  std::optional<TIGReply> list;
  // Holds the error of reading the list, set inside the callback. Without the reset, a transaction
  // that brings no list would report an earlier failure instead of kMalformedMessage.
  eCode = 0;
  auto UTDReplyCallback = [&](COMConnection& server, const COMMessage& reply) {
    if (reply.code == kStillSearching) return UTDProgress(server, reply, progress_);
    if (reply.code != list_code) return 0;
    // The list exists from here on even if reading it fails, so eCode has to be checked before the
    // list is used.
    return eCode = kernel::AtDoor([&] { return ReadList(reply, &list.emplace()); });
  };
  const KXStatus status = COMDispatch(
      COMTransact{connection_, code, kVersion, request.View(), std::ref(UTDReplyCallback)});
  // A cancelled search goes on, because it too must bring a list, if an empty one. Up to TakeList
  // nothing in the level has changed.
  if (status != 0 && status != kCancelled) return status;
  RETURN_IF_ERROR(eCode);
  if (!list) return KXReportError(transport::kMalformedMessage, "Typedown");

  // UTDSendSearch sends these flags with the next search, so the answers from one step go along
  // with the searches that follow it.
  if (list_code == kStepList) dwStage2Exists = list->option_flags;
  // Only searches for places touch this: a finished one clears it, a cancelled one sets it, and a
  // search within a place leaves it alone.
  if (list_code == kPlaceList) server_has_other_places_ = status == kCancelled;
  TakeList(*list, level);
  level.was_cancelled = status == kCancelled;
  return 0;
}

// Replaces the level's list and moves the contents out of the reply, which is of no use
// afterwards.
void UTDInstance::TakeList(TIGReply& reply, UTDLevel& level) {
  using namespace typedown;
  level.total = reply.total;
  level.needs_more_text = reply.needs_more_text;
  level.matched_elements = std::move(reply.matched_elements);
  level.matches.clear();
  level.matches.reserve(reply.entries.size());
  for (PickEntry& entry : reply.entries) {
    // Objects at position 0 are dropped, and an entry that has no others goes with them. A total
    // of 5 with three entries, one of them such, becomes 4 with two matches. The min keeps a total
    // of 0 from wrapping round.
    std::erase_if(entry.objects, [](const EntryObject& object) { return object.position == 0; });
    if (entry.objects.empty()) {
      level.total -= std::min(level.total, 1u);
      continue;
    }
    // The entry has been moved from after this line, so the rest works on match.
    UTDMatch& match = level.matches.emplace_back(UTDMatch{std::move(entry)});
    for (const EntryObject& object : match.objects) {
      match.positions.push_back(object.position);
      // Each object with a text overwrites the one before, so the last such text is kept.
      if (!object.text.empty()) match.short_text = object.text.substr(0, kLongestShortText);
    }
    // Entries without a key show the client's own words. Up to 20 positions they keep the state
    // that the server sent; from 21 on they get one built from the place's state and a flag, which
    // does not name the positions.
    if ((match.flags & kWithoutKey) == 0) continue;
    match.text = UTDString(Text::kNoStreet);
    if (match.positions.size() > kMostPositionsInMoniker) {
      match.state = StateWith(level, kStateOfNoStreet, "");
    }
  }
  level.listed = level.matches.size();
}

KXStatus UTDInstance::UTDSendSearch(UTDLevel& level, bool box_retry) {
  KXAllocating what("Couldn't allocate client search buffer");
  // The limit has only 16 bits. A threshold of 70000 is sent as 65535; a bare cast would make it
  // 4464.
  TIGSearchRequest request{
      .limit = static_cast<uint16_t>(std::min<uint32_t>(level.threshold, UINT16_MAX)),
      .mode = level.mode,
      .option_flags = dwStage2Exists,
      .wants_states = wants_states_,
      .show_all_threshold = show_all_threshold_,
      .text = level.text,
      .index = level.place,
      .box_retry = box_retry};
  // A search for places has no parent and goes out without any. Within a place, its objects tell
  // the server where to look.
  if (const UTDMatch* place = UTDChainParent(level)) request.parents = place->objects;
  const uint32_t code = level.is_second_stage ? typedown::kSearchWithin : typedown::kSearchPlaces;
  ByteWriter out;
  typedown::WriteSearchRequest(code, request, out);
  return Transact(code, out, level);
}

// The list that the framework's entry numbers refer to.
const UTDLevel* UTDInstance::ShownLevel() const {
  if (levels_.empty()) return nullptr;
  // A level of the framework's has no entries of its own, so the one beneath counts. Such a level
  // must therefore never be the only one.
  return levels_.back().is_frameworks ? &levels_[levels_.size() - 2] : &levels_.back();
}

// The place within which a level of the second stage searches.
const UTDMatch* UTDInstance::UTDChainParent(const UTDLevel& level) const {
  if (!level.is_second_stage) return nullptr;
  // Finds the last level of the first stage, as the one before the first of the second. It also
  // works for a level that is not pushed yet: if none of the second stage is there, the search
  // ends behind the last level, and [-1] is that one. A level of the first stage must exist, and
  // place must be a valid index in it, not -1.
  const auto second = std::ranges::find(levels_, true, &UTDLevel::is_second_stage);
  return &second[-1].matches[static_cast<size_t>(level.place)];
}

// The state of an entry of the second stage is that of its place, however the person came there.
std::vector<uint8_t> UTDInstance::StateWith(const UTDLevel& level, uint8_t flags,
                                            std::string_view text) const {
  const UTDMatch* place = UTDChainParent(level);
  // A kept state goes before that of the place. If there is neither, or the search did not ask for
  // states, the result is empty, which callers store as it is.
  const auto& state = kept_state_.empty() && place != nullptr ? place->state : kept_state_;
  if (!wants_states_ || state.empty()) return {};
  KXAllocating what("Allocating moniker data");
  return typedown::WithClientText(state, flags, text);
}

// Sends nothing to the server; it only clears the ground for the first list. Levels and framework
// steps are cleared together because they match each other, and a kept state left behind would
// override those of the new places. The internal mode returns to the chosen one in case the last
// search ended among PO boxes.
KXStatus UTDInstance::Dispatch(UFEngineSearch& request) {
  levels_.clear();
  kept_state_.clear();
  UFStepLevelClear(steps_);
  has_begun_ = true;
  bInfoInPicklists = (request.flags & framework::search_flag::kInformationEntries) != 0;
  wants_states_ = (request.flags & typedown::kWantsStates) != 0;
  dwInternalMode = dwMode;
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineEndSearch&) {
  levels_.clear();
  kept_state_.clear();
  UFStepLevelClear(steps_);
  has_begun_ = false;
  bHandling = true;
  // The callback's answer is ignored, as no search is running that it could stop.
  Notify(framework::progress::kFrameworkTookOver);
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineResultCount& request) {
  using namespace framework::entry;
  // Resets every field, so a caller without levels gets the status and defaults, not numbers from
  // an earlier call.
  request = {.status = UTDStatus()};
  if (levels_.empty()) return request.status;
  const UTDLevel& level = levels_.back();
  request.held = static_cast<uint32_t>(level.matches.size());
  request.found = level.total;
  request.matched_elements = level.matched_elements;
  // Without a text the server only says that one would narrow the list, which is whole.
  request.more_at_server = level.needs_more_text && !level.text.empty();

  const uint32_t first = level.matches.empty() ? 0 : level.matches.front().flags;
  const bool begins_with_information = (first & kInformational) != 0;
  // The flags must be exactly these two; an entry with one more is not taken for an address. An
  // empty list has 0 here and so counts as neither address nor information.
  const bool is_address = first == (typedown::kIsPlusFour | kBottom);
  request.collect = level.is_second_stage || is_address;
  // The framework cannot narrow a list of +4 codes, so their last digits must come here too.
  if (is_address && indexes::SortKey(level.text).size() < typedown::kWholeZipPlusFour) {
    // Overrides what needs_more_text gave above: a key of 7 characters always asks for more, while
    // with 9 the earlier value stands.
    request.more_at_server = true;
  }
  bHandling = !request.collect;
  UTDDump("GetResultCount");
  // A list of just one informational entry can be shown, so the call succeeds, while
  // request.status still tells what happened.
  return request.held == 1 && begins_with_information ? 0 : request.status;
}

KXStatus UTDInstance::Dispatch(UFEngineResult& request) {
  const UTDLevel* level = ShownLevel();
  if (level == nullptr || request.index >= level->matches.size()) {
    return KXReportError(framework::kOnlyExactMatches);
  }
  const UTDMatch& match = level->matches[request.index];
  // The new value is built in full before it is assigned, so the index can be read from the old
  // one. data points into the level and holds only until its list changes.
  request = {.index = request.index,
             .flags = match.flags,
             .score = match.weight,
             .data = match.data ? &*match.data : nullptr,
             .positions = match.positions,
             .text = match.text,
             .short_text = match.short_text,
             .state = match.state};
  UTDDump("GetResult");
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineFinalAddress& request) {
  const UTDLevel* level = ShownLevel();
  const UTDMatch* match = nullptr;
  if (level != nullptr && request.index < 0) {
    // A negative index means the place that was stepped into. In the first stage there is none,
    // which ends in kItemOutOfRange. Success does not promise data: it is null if the entry came
    // without.
    match = UTDChainParent(levels_.back());
  } else if (level != nullptr && request.index < std::ssize(level->matches)) {
    match = &level->matches[static_cast<size_t>(request.index)];
  }
  if (match == nullptr) return KXReportError(framework::kItemOutOfRange);
  request.data = match->data ? &*match->data : nullptr;
  return 0;
}

KXStatus UTDInstance::Dispatch(UFEngineInfoState& request) {
  // An empty state with status 0 is a regular answer, given when there is no level or no state to
  // build on.
  request.state.clear();
  if (!levels_.empty()) request.state = StateWith(levels_.back(), request.flag, request.text);
  return 0;
}

void UTDInstance::UTDDump(const char* caller) const {
  static std::atomic<uint32_t> pages = 0;
  KXFileHandle page = -1;
  // The level is tested first, so without tracing no page is opened and no number used up. The
  // counter is shared by all clients, hence atomic.
  if (AppTraceLevel() < typedown::kDumpLevel ||
      KXDumpOpen("UTD", typedown::kDumpLevel, "UTD", caller, pages++, &page) != 0) {
    return;
  }
  constexpr int kNoStage = 255;
  constexpr uint32_t kCompatibleWithAllModes = 0x1000000;
  auto letter = [](bool holds) { return holds ? 'T' : 'F'; };
  // The country code and bSkipStage1 are fixed text, not values of this client. wStage is 0 or 1
  // for the two stages, and 255 outside a search.
  const std::string state = kernel::Format(
      "<b>ptInst:</b><br>\n"
      "sCountryCode: '', dwCountryFlags: %d, dwStartupFlags: %d, dwCompatibilityMode: %d, "
      "wStage: %d,<br>\n"
      "dwThreshold: %d, dwMode: %d, dwInternalMode: %d, dwStage2Exists: %d, bSkipStage1: F,<br>\n"
      "eCode: %d, bHandling: %c, bInfoInPicklists: %c, bCancelled: %c, \n"
      "dwOptionCount: %d,<br>\n"
      "***** SEARCH STATE NOW MAINTAINED IN UFR ***********",
      dwCountryFlags, dwStartupFlags,
      dwMode == framework::kCombinedMode ? kCompatibleWithAllModes : 0,
      has_begun_ ? IsSecondStage() : kNoStage, dwThreshold, dwMode, dwInternalMode, dwStage2Exists,
      eCode, letter(bHandling), letter(bInfoInPicklists),
      letter(!levels_.empty() && levels_.back().was_cancelled), dwOptionCount);
  KXDumpText(page, state.c_str());
  KXDumpPageEnd(page);
}

KXStatus UTDDispatch(UFEngineInformation& request) {
  // Done here and at creation, since either may come first; it can thus run more than once.
  typedown::RegisterClient();
  request.usable = true;
  request.name = typedown::UTDString(typedown::Text::kEngineName);
  return 0;
}

KXStatus UTDDispatch(UFEngineCreate& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("cannot allocate initialisation instance");
    typedown::RegisterClient();
    auto client = std::make_unique<UTDInstance>(request);
    RETURN_IF_ERROR(client->UTDCreate(request));
    // The caller gets the client only once the server has accepted it. After an earlier error the
    // request's client is untouched, and the new one is destroyed, which clears the step stack.
    request.client = std::move(client);
    return 0;
  });
}
