/*
 * Creates search clients and answers the framework's requests on them. SLCDispatch makes a
 * SearchClient, which keeps a copy of its creation request and builds an SLCInstance from that
 * copy. A search clears the state of the one before, rebuilds the instance when another layout
 * name asks for it, and leaves its matches in the instance. Requests for the count, a result or a
 * formatted entry then read those matches. Results and entries carry pointers into them, which
 * hold only until the next search, the end of the search or a change of layout.
 */
#include "engine/verification/client/search/search_client.h"

#include "engine/datafiles/records/walks.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/base/texts.h"
#include "engine/transport/housekeeping/valid_combinations.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/results/building.h"
#include "engine/verification/client/search/search_road.h"
#include "engine/verification/client/search/text_search.h"
#include "engine/verification/client/support/messages.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/scanning.h"

// Handle 0 means that no log was registered, which is the normal case without tracing. A failure
// can only be reported here, since a destructor has no status to return.
SLCInstance::~SLCInstance() {
  KXELGEnd end{log};
  if (log == 0) return;
  if (const KXStatus status = KXELG_Request(end); status != 0) {
    KXReportError(status, "ELG: Logging instance not successfully destroyed.");
  }
}

namespace search_client {
namespace {

constexpr uint32_t kLongestInput = 256;

// In the order of PickListRecord::verificationPrompts.
constexpr protocol::ResultStatus kPromptedStatuses[] = {
    protocol::ResultStatus::kNone, protocol::ResultStatus::kSeveral,
    protocol::ResultStatus::kStreetPartial, protocol::ResultStatus::kPremisePartial,
    protocol::ResultStatus::kToBeConfirmed};

// The status of the last search selects the prompt by its place in kPromptedStatuses:
// kStreetPartial stands at index 2 and so takes verificationPrompts[2]. A status that is not in
// the table, an empty prompt or a search without tokens gives the general text in the current
// language. The prompts are not dereferenced before a search has tokens.
std::string PromptOf(const SLCInstance& instance) {
  for (size_t i = 0; instance.search.has_tokens && i < std::size(kPromptedStatuses); ++i) {
    const std::string& prompt = instance.settings.prompts->verificationPrompts[i];
    if (instance.search.result.status == kPromptedStatuses[i] && !prompt.empty()) return prompt;
  }
  return framework::kEnterSearch.In(KXCurrentLanguage());
}

// Whether the name that matched stands in another group than the official one.
bool IsMatchedByAlias(const LL2Tag& tag) {
  if (tag.wMatchNum == datafiles::kUnmatched) return false;
  uint16_t name = 0;
  for (char c : tag.sTagData) {
    if (c != datafiles::kNextGroup && c != datafiles::kNextName) continue;
    if (++name == tag.wMatchNum) return c == datafiles::kNextGroup;
  }
  // Match number 0, the name before the first separator, ends here, and so does a number beyond
  // the last name.
  return false;
}

// Whether an input that is left over speaks of another street or building. People look for the 99
// of "99 High Street" below that street, but not for the West of "5 West High Street", the Road of
// "99 High Road" or the B of "20B".
bool NamesOther(const protocol::UnusedItem& item) {
  const auto is = [&](uint32_t flag) { return (item.flags & flag) != 0; };
  if (is(UnusedFlags::kSuffixLetter | UnusedFlags::kPartlySpent)) return true;
  // What stands behind the match counts when it has no digit, as the Road of "99 High Road" does.
  if (!is(UnusedFlags::kBeforeMatch))
    return is(UnusedFlags::kAfterMatch) && !kernel::HasDigit(item.text);
  const std::string_view beside = kernel::LastWord(item.text);  // the B of "Flat B High Street"
  // A single letter is let through, so the B of "Flat B High Street" raises no doubt, while a
  // longer word without digits does.
  return is(UnusedFlags::kPartOfToken) && beside.size() > 1 && !kernel::HasDigit(beside);
}

// An entry is a bottom one unless its result is partial. Outside list mode the function returns
// early, so alias matches are looked for and flagged in lists only.
uint32_t EntryFlags(const SLCMatch& match, bool list_mode) {
  namespace entry = framework::entry;
  uint32_t flags = (match.result_flags & ResultFlags::kPartial) == 0 ? entry::kBottom : 0;
  const bool is_doubtful = (match.match_flags & MatchFlags::kFlaggedClose) != 0 ||
                           std::ranges::any_of(match.unused, NamesOther);
  if (is_doubtful) flags |= entry::kDoubtful;
  if (!list_mode) return flags | entry::kAlteredData | entry::kDontFormat;
  datafiles::ForEachLevel(match.data, [&](uint16_t, const LL2Level& level) {
    if (std::ranges::any_of(level.tags, IsMatchedByAlias)) flags |= entry::kAliasMatch;
  });
  return flags;
}

// Call it after the settings are read and the log is registered, because the request takes values
// from both. The instance receives the tokeniser only when the dispatch succeeds.
KXStatus OpenTokeniser(const UFEngineCreate& create, SLCInstance& instance) {
  const ClientSettings& settings = instance.settings;
  TOKOpen open{.data_set = create.data_settings.get(),
               .data_map = settings.map_section,
               .settings = create.settings,
               .settings_section = create.data_map->base->name,
               .input_layout = settings.input_layout,
               .input_layout_section = settings.input_layout.section,
               .kind = settings.kind,
               .log = instance.log,
               .certified = settings.Certification};
  if (const KXStatus status = TOKDispatch(open); status != 0) {
    return KXReportError(status, "Unable to create tokeniser instance");
  }
  instance.tokeniser = std::move(open.instance);
  return 0;
}

// Fills an instance step by step and stops at the first failure. The caller must then discard the
// instance, as MakeInstance does.
KXStatus SLCCreateInstance(const UFEngineCreate& create, SLCInstance& instance) {
  const HKDataMap_t& map = *create.data_map;
  // This is a reference, so it shows the values that SLCReadSettings fills in below, although it
  // is bound before they are read.
  const ClientSettings& settings = instance.settings;
  instance.connection = create.connection;
  instance.formatter = create.formatter;
  instance.layout = create.layout;
  RETURN_IF_ERROR(SLCReadSettings(create, instance.settings));
  instance.agreement = settings.AgreementFor(settings.kind);

  // The log has to exist before OpenTokeniser passes its handle on. Once the handle is in the
  // instance, the destructor ends the log even if a later step fails.
  if (KXTraceFlags != 0) {
    KXIni configuration = create.settings;
    KXELGRegister log{configuration.text != nullptr ? &configuration : nullptr};
    RETURN_IF_ERROR(KXELG_Request(log));
    instance.log = log.handle;
  }
  if (settings.verification && !HKHAllowsVerification(map)) {
    return KXReportError(support::kIncompatibleData, "SLC: Country not supported");
  }
  RETURN_IF_ERROR(OpenTokeniser(create, instance));
  if (settings.search_mode == protocol::SearchMode::kFromPostcode &&
      !StepsOf(settings.kind).cleans_from_postcode) {
    return KXReportError(support::kInvalidCleaningAction,
                         "SLC: Invalid cleaning action for specified country");
  }

  // Batches of North America belong to supplementary engines of third parties, and we have none.
  instance.needs_supplement =
      settings.verification ? HKHNeedsVerificationSupplement(map) : HKHNeedsBatchSupplement(map);
  // Only an instance that needs no supplement sends its settings here. Where one is needed, batch
  // fails if the country's traits demand a certified engine; otherwise creation succeeds without
  // this message.
  if (!instance.needs_supplement) return SendSettings(instance);
  if (!settings.verification && settings.Traits().batch_needs_certified_engine) {
    return KXReportError(support::kSupplementNotLoaded,
                         "SLC: Required supplementary API not loaded");
  }
  return 0;
}

// What a search client is made from, without the client.
UFEngineCreate SourceOf(const UFEngineCreate& create) {
  return {.number = create.number,
          .connection = create.connection,
          .housekeeping = create.housekeeping,
          .data_map = create.data_map,
          .data_settings = create.data_settings,
          .formatter = create.formatter,
          .layout = create.layout,
          .layout_name = create.layout_name,
          .settings = create.settings,
          .section = create.section,
          .server_override = create.server_override,
          .language = create.language};
}

class SearchClient : public UFEngineClient {
 public:
  using UFEngineClient::Dispatch;

  KXStatus Open(const UFEngineCreate& create) {
    source_ = SourceOf(create);
    return MakeInstance();
  }

  // The prompt follows the last search, and falls back to the general text once that search has
  // been ended.
  KXStatus Dispatch(UFEnginePrompt& request) override {
    request.lines = {PromptOf(*instance_)};
    request.longest_input = kLongestInput;
    return 0;
  }

  // The active layout may have changed since the client was created, also because a pooled
  // connection has another borrower now, and its settings rule the search.
  KXStatus Dispatch(UFEngineSearch& request) override {
    return kernel::AtDoor([&]() -> KXStatus {
      // An empty name means no change. Another name only marks the instance as outdated; the
      // rebuild waits until the layout pointer is stored too, since MakeInstance reads both from
      // source_.
      if (!request.layout_name.empty() && request.layout_name != source_.layout_name) {
        source_.layout_name = request.layout_name;
        is_ready_ = false;
      }
      if (request.layout != nullptr) source_.layout = request.layout;
      // Cleared before the rebuild, so that a search that fails there leaves no matches of the
      // previous one. is_ready_ then stays false, and the next search tries the rebuild again.
      instance_->search = {};
      if (!is_ready_) RETURN_IF_ERROR(MakeInstance());
      return SLCSearch(*instance_, request);
    });
  }

  KXStatus Dispatch(UFEngineEndSearch&) override {
    instance_->search = {};
    return 0;
  }

  KXStatus Dispatch(UFEngineResultCount& request) override {
    const auto count = static_cast<uint32_t>(instance_->search.matches.size());
    // Held and found are the same number, as all matches lie in the instance already.
    request = {.held = count, .found = count, .collect = true};
    return 0;
  }

  KXStatus Dispatch(UFEngineResult& request) override {
    RETURN_IF_ERROR(CheckIndex(request.index));
    const SLCMatch& match = instance_->search.matches[request.index];
    // The new value is complete before it is assigned, so reading request.index inside it is
    // sound. Fields not named here go back to their defaults.
    request = {.index = request.index,
               .flags = EntryFlags(match, instance_->search.list_mode),
               .score = match.word_score,
               .value = match.check_flags,
               .data = &match.data,
               .text = match.text,
               .unused_input = match.unused_input,
               .match_information = match.information};
    return 0;
  }

  KXStatus Dispatch(UFEngineFormatEntry& request) override {
    RETURN_IF_ERROR(CheckIndex(request.index));
    const SLCMatch& match = instance_->search.matches[request.index];
    // The forwarding address is used only if the caller asks for it and the match has its lines.
    // Otherwise the match's own lines serve, and a match without lines yields a null address.
    const bool forwards = request.redirected && match.forwarding.lines;
    const std::optional<KXFAddr>& lines = forwards ? match.forwarding.lines : match.address.lines;
    request.address = lines ? &*lines : nullptr;
    return 0;
  }

  // A new layout may stand at the address of one that is gone, so the matches are always made anew.
  KXStatus Dispatch(UFEngineSetLayout& request) override {
    instance_->layout = request.layout;
    // Without matches there is nothing to lay out again, and storing the layout is enough.
    if (instance_->search.matches.empty()) return 0;
    return kernel::AtDoor([&] { return MakeMatches(*instance_); });
  }

  KXStatus Dispatch(UFEngineGetOptions& request) override {
    // Until the caller has chosen a level, the one from the settings is reported.
    const protocol::SearchLevel level = level_.value_or(instance_->settings.search_level);
    request.options.dwFuzzyness = static_cast<uint32_t>(level);
    return 0;
  }

  // The engine keeps the level with which it was created, and the caller is told the chosen one.
  KXStatus Dispatch(UFEngineSetOptions& request) override {
    const uint32_t level = request.options.dwFuzzyness;
    // A number above kExtensive is ignored without an error, and the earlier choice stays.
    if (level <= static_cast<uint32_t>(protocol::SearchLevel::kExtensive)) {
      level_ = static_cast<protocol::SearchLevel>(level);
    }
    return 0;
  }

  KXStatus Dispatch(UFEngineOptionList& request) override {
    request.descriptors.clear();
    return 0;
  }

  KXStatus Dispatch(UFEngineSetOption&) override {
    return KXReportError(framework::kWrongOption, "SLC: Options are not supported");
  }

 private:
  // Every request that takes an index passes through here first. With no matches, even index 0 is
  // refused.
  KXStatus CheckIndex(uint32_t index) const {
    return index < instance_->search.matches.size() ? 0 : KXReportError(framework::kItemOutOfRange);
  }

  // Builds the new instance aside and swaps it in only when it is complete. After a failure the
  // old one is still in place, so instance_ is never null.
  KXStatus MakeInstance() {
    auto instance = std::make_unique<SLCInstance>();
    RETURN_IF_ERROR(SLCCreateInstance(source_, *instance));
    instance_ = std::move(instance);
    is_ready_ = true;
    return 0;
  }

  UFEngineCreate source_;
  std::unique_ptr<SLCInstance> instance_ = std::make_unique<SLCInstance>();
  // Kept in the client and not in the instance, so that a rebuild for another layout does not lose
  // it.
  std::optional<protocol::SearchLevel> level_;  // once the caller has chosen one
  bool is_ready_ = false;  // the instance is that of the source; otherwise the next search makes it
};

KXStatus EnterModule() {
  SLHRegisterModule();
  if (KXStartCount() > 0) return 0;
  return KXReportError(support::kKernelNotStarted, "SLC: Kernel not initialised");
}

}  // namespace
}  // namespace search_client

// An unknown engine number is no error: it gets a general name and is marked unusable. A null data
// map also makes an engine unusable. Batch must be allowed by the data and need no supplement,
// while verification is only asked whether the data allow it.
KXStatus SLCDispatch(UFEngineInformation& request) {
  RETURN_IF_ERROR(search_client::EnterModule());
  const HKDataMap_t* map = request.data_map;
  if (request.number == framework::kBatchEngine) {
    request.name = "Batch";
    request.usable = map != nullptr && HKHAllowsBatch(*map) && !HKHNeedsBatchSupplement(*map);
  } else if (request.number == framework::kVerificationEngine) {
    request.name = "Verification";
    request.usable = map != nullptr && HKHAllowsVerification(*map);
  } else {
    request.name = "Velmora";
    request.usable = false;
  }
  return 0;
}

KXStatus SLCDispatch(UFEngineCreate& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    RETURN_IF_ERROR(search_client::EnterModule());
    KXRegisterLibrary("KXSLCLD", "6.40", "");

    KXAllocating what("SLC: Unable to allocate instance");
    auto client = std::make_unique<search_client::SearchClient>();
    RETURN_IF_ERROR(client->Open(request));
    // Handed over last, so a failed creation leaves request.client as it was.
    request.client = std::move(client);
    return 0;
  });
}
