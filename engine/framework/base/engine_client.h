// What the framework asks of an engine. An engine's door takes the two requests that need no
// instance; its client is a UFEngineClient that overrides the requests which it answers:
//
//   KXStatus BKCDispatch(UFEngineInformation& request);
//   KXStatus BKCDispatch(UFEngineCreate& request);
//
//   class Client : public UFEngineClient {
//     using UFEngineClient::Dispatch;
//     KXStatus Dispatch(UFEngineSearch& request) override;
//     ...
//
// An engine searches, and its result count says "collect": the framework then copies the entries
// and refines and steps by itself. Only typedown keeps lists of its own; it hands a step over with
// kFrameworkHandles. The framework's door catches std::bad_alloc for its engines.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/framework/base/engine_options.h"
#include "engine/framework/base/entry_details.h"
#include "engine/framework/base/messages.h"
#include "engine/framework/base/step_levels.h"
#include "kernel/element_code.h"
#include "kernel/ini/ini.h"

class COMConnection;
class HKCClient;
struct DDFInstance;
struct FMTInstance;
struct FMTLayoutSpec;
struct HKDataMap_t;
struct KXFAddr;
struct LL2Data;
struct UFPromptView;

namespace framework {

// Results of engines' searches that the framework turns into statuses of its own.
inline constexpr KXStatus kTypedownCancelled = -8408;
inline constexpr KXStatus kEngineFoundTooMany = -8655;
inline constexpr KXStatus kEngineCancelled = -8660;
// These two stay as they are, since each engine has its text for them.
inline constexpr KXStatus kSingleLineTimedOut = -8661;
inline constexpr KXStatus kVerificationTimedOut = -8711;

// Types of match information that the framework reads.
inline constexpr uint32_t kKeyPositionInformation = 11;
inline constexpr uint32_t kVerifyLevelInformation = 21;  // from 1 to 5

}  // namespace framework

// --- Searching

struct UFEnginePrompt {
  std::vector<std::string> lines = {};  // none: no search has begun
  uint32_t longest_input = 0;
};

// Typedown only begins here: its texts come as refinements.
struct UFEngineSearch {
  uint32_t flags = 0;  // framework::search_flag, and the engine's own
  std::string_view text = {};
  uint32_t time_limit = 0;    // milliseconds; 0: none
  uint32_t most_matches = 0;  // 0: any number
  FMTLayoutSpec* layout = nullptr;
  std::string_view layout_name = {};  // empty: the one for which the client was created
  std::string_view constraint = {};
  bool no_unused_input = false;
};

struct UFEngineEndSearch {};

// A status of level 1 ("No matches") belongs into `status`; it may be the result too.
struct UFEngineResultCount {
  uint32_t held = 0, found = 0;
  bool growing = false;  // the search still runs
  bool collect = false;  // the framework is to take the entries over
  KXStatus status = 0;
  std::span<const DDFElementCode> matched_elements = {};
  bool more_at_server = false;
};

// The engine keeps owning what it shows here, until it searches, refines or steps again.
struct UFEngineResult {
  uint32_t index = 0;

  uint32_t flags = 0;  // framework::entry
  uint16_t score = 0;
  uint32_t value = 0;
  const LL2Data* data = nullptr;
  std::span<const uint32_t> positions = {};  // none: the deepest one of the data
  std::string_view text = {};                // empty: the framework makes it from the data
  std::string_view short_text = {};          // typedown: the member of a range that the entry names
  std::span<const UFUnusedInput> unused_input = {};
  std::span<const UFMatchInformation> match_information = {};
  std::span<const uint8_t> state = {};  // typedown: what UFEngineRestore needs to come back here
};

// Makes a typed line fit for the search. Without an answer the text stays as it is.
struct UFEnginePrepareInput {
  std::string_view text = {};
  bool base_is_usa = false;

  std::string prepared = {};
  bool answered = false;
};

// --- Options

// In and out, both ways: the engine corrects what it cannot take.
struct UFEngineGetOptions {
  UFEngineOptions& options;
};
struct UFEngineSetOptions {
  UFEngineOptions& options;
};

struct UFEngineOptionList {
  std::vector<UFOptionDescriptor> descriptors = {};
};
struct UFEngineSetOption {
  uint32_t selector = 0;
  uint32_t value = 0;
};

// --- The lists that typedown keeps itself

struct UFEngineRefine {
  std::string text = {};  // in and out
  bool show_all = false;

  bool found = true;  // or the text may still become something that is there
};

struct UFEngineStepIn {
  static constexpr int32_t kShowAll = -1;

  int32_t index = 0;
  std::string_view text = {};
  bool box_retry = false;
  bool show_all = false;  // the list below comes with all its matches

  bool showed_all = false;  // the step was one to all matches of the same list
};

struct UFEngineStepOut {};

struct UFEngineStepInWithMode {
  uint32_t mode = 0;
  UFStepLevel::Position position = UFStepLevel::Position::kNew;
  bool keep_text = false;
};

struct UFEngineFinalAddress {
  int32_t index = -1;  // -1: the place that was stepped into

  const LL2Data* data = nullptr;
};

struct UFEngineGetThreshold {
  uint32_t threshold = 0;
};
struct UFEngineSetThreshold {
  uint32_t threshold = 0;
};

struct UFEngineRestore {
  std::span<const uint8_t> state = {};
};

// The state of a special entry that the framework adds to one of typedown's lists.
struct UFEngineInfoState {
  static constexpr uint8_t kShowAll = 1, kPoBox = 2;

  std::string_view text = {};
  uint8_t flag = 0;

  std::vector<uint8_t> state = {};  // empty: none is wanted
};

// --- Engines that format their entries themselves

struct UFEngineFormatEntry {
  uint32_t index = 0;
  bool redirected = false;

  const KXFAddr* address = nullptr;  // the engine's, until its next request
};
struct UFEngineSetLayout {
  FMTLayoutSpec* layout = nullptr;
};

// --- Engines that ask for their input field by field

struct UFEngineTemplateSearch {
  UFEngineSearch search = {};
  const UFPromptView* view = nullptr;
};
struct UFEnginePromptCount {
  uint32_t count = 0;
  bool changed = false;  // views made before are void
};
struct UFEngineFillPromptView {
  UFPromptView* view = nullptr;
  uint32_t line = 0;
};

class UFEngineClient {
 public:
  virtual ~UFEngineClient() = default;

  [[nodiscard]] virtual KXStatus Dispatch(UFEnginePrompt&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineSearch&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineEndSearch&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineResultCount&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineResult&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEnginePrepareInput&) { return kUnsupported; }

  [[nodiscard]] virtual KXStatus Dispatch(UFEngineGetOptions&) { return 0; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineSetOptions&) { return 0; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineOptionList&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineSetOption&) { return kUnsupported; }

  [[nodiscard]] virtual KXStatus Dispatch(UFEngineRefine&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineStepIn&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineStepOut&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineStepInWithMode&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineFinalAddress&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineGetThreshold&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineSetThreshold&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineRestore&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineInfoState&) { return kUnsupported; }

  [[nodiscard]] virtual KXStatus Dispatch(UFEngineFormatEntry&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineSetLayout&) { return 0; }

  [[nodiscard]] virtual KXStatus Dispatch(UFEngineTemplateSearch&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEnginePromptCount&) { return kUnsupported; }
  [[nodiscard]] virtual KXStatus Dispatch(UFEngineFillPromptView&) { return kUnsupported; }

 private:
  // An answer that the framework often expects, so it is never reported.
  static constexpr KXStatus kUnsupported = framework::kNotSupported;
};

// --- The engine's door

struct UFEngineInformation {
  uint32_t number = 0;
  const HKDataMap_t* data_map = nullptr;
  COMConnection* connection = nullptr;  // has this map selected
  HKCClient* housekeeping = nullptr;

  bool usable = false;
  std::string name = {};
};

// Why typedown calls the framework back.
enum class UFRelinquish {
  kThresholdChanged,  // "TCH", with the threshold
  kModeChanged,       // "RLQ", with the entry to step into again, or -1
};
// It enters the engine again: call it last, with the engine's state whole.
using UFRelinquishCallback = std::function<void(UFRelinquish reason, int32_t value)>;

// Everything that is lent here outlives the client.
struct UFEngineCreate {
  uint32_t number = 0;
  COMConnection* connection = nullptr;
  HKCClient* housekeeping = nullptr;
  std::shared_ptr<const HKDataMap_t> data_map = {};
  std::shared_ptr<const DDFInstance> data_settings = {};
  FMTInstance* formatter = nullptr;
  FMTLayoutSpec* layout = nullptr;  // the active one
  std::string layout_name = {};

  KXIni settings = {};  // the caller's
  std::string section = {};
  KXIni server_override = {};  // without a text: none
  std::string language = {};   // "044"
  uint32_t startup_flags = 0;
  uint32_t engine_word = 0;  // of UFSetEngine

  std::span<const std::string> po_box_words = {};  // normalised for matching
  std::span<const uint16_t> no_show_levels = {};
  bool expand_ranges = false;
  bool premise_under_unexpandable_range = false;
  uint32_t show_all_threshold = 0;  // the setting ShowAllThreshold, within its bounds

  UFStepStack* steps = nullptr;
  UFProgressCallback progress = {};  // never empty when the framework asks
  uint32_t progress_interval = 0;    // milliseconds
  UFRelinquishCallback relinquish = {};

  std::unique_ptr<UFEngineClient> client = {};  // none after a failure
};
