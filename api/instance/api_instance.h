// What stands behind a handle: the choices of one caller and what its last search brought. The
// instance does not search itself. It borrows a connection when an operation needs one, and gives
// it back when the search ends.
//
// Whoever holds UseLock() while no search is running may call any operation. An asynchronous search
// takes that right with it to a thread of its own and gives it up by finishing the search state, as
// its last act. Only the first group of operations needs no such right.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "api/instance/country_spotting.h"
#include "api/instance/engine_options.h"
#include "api/instance/search_state.h"
#include "api/pool/resource_manager.h"
#include "api/workers.h"
#include "engine/transport/transport.h"

struct UFMonikerHeader;

class CApiInstance {
 public:
  using XResult = CUfInstance::XResult;

  explicit CApiInstance(CResourceManager& manager) : manager_(manager) {}
  ~CApiInstance();

  // The flags are those of UPIOpen. After a failure the instance is only good for destroying.
  [[nodiscard]] KXStatus Open(uint32_t flags, std::string_view file, std::string_view section);

  // --- For any thread at any time

  std::mutex& UseLock() { return use_lock_; }
  bool IsSearching() const { return state_.CurrentPhase() == Phase::kSearching; }
  void CancelSearch(bool wait) { state_.Cancel(wait); }
  void Abandon() { state_.Abandon(); }
  // While it lives, the calling thread gives up on a server that does not stop when asked.
  transport::Watch WatchServer();
  // Connects first when nothing else is going on, because typedown has a list from the start.
  [[nodiscard]] KXStatus GetSearchState(api::XSearchState* state);
  // Cancels, and waits for its turn.
  [[nodiscard]] KXStatus EndSearch();

  // --- Choices: api_instance.cpp

  // Ends the search if the operation that has just run lost the connection.
  void DropBrokenConnection();

  uint32_t GetEngine() const { return engine_; }
  [[nodiscard]] KXStatus SetEngine(uint32_t engine);
  [[nodiscard]] KXStatus GetEngineStatus(uint32_t engine, bool* available);
  [[nodiscard]] KXStatus SetEngineOption(int32_t option, int32_t value, std::string_view text);
  [[nodiscard]] KXStatus GetEngineOption(int32_t option, int32_t* value);

  [[nodiscard]] KXStatus GetDataCount(int32_t* count);
  [[nodiscard]] KXStatus GetData(int32_t index, const CSimpleDataSet** set) const;
  const std::string& GetActiveData() const { return active_data_; }
  // The data that are searched: under "SPOT" those spotted last, if any.
  const std::string& GetResultData() const { return IsSpotting() ? spotted_data_ : active_data_; }
  [[nodiscard]] KXStatus SetActiveData(std::string id);

  [[nodiscard]] KXStatus GenerateSystemInfo(int32_t* count);
  [[nodiscard]] KXStatus GetSystemInfo(int32_t line, std::string* text) const;

  // --- The connection, its layouts and prompts: connection.cpp

  [[nodiscard]] KXStatus GetInternalHandles(api::InternalHandles* handles);
  [[nodiscard]] KXStatus GetLayouts(std::span<const CUfInstance::XLayoutInfo>* layouts);
  [[nodiscard]] KXStatus GetCurrentLayout(const CUfInstance::XLayout** layout);
  [[nodiscard]] KXStatus GetActiveLayout(std::string* name);
  [[nodiscard]] KXStatus SetActiveLayout(const std::string& name);
  // That of UFSetLayout, for the layout that was last asked for.
  const std::string& LayoutObjection() const { return layout_objection_; }
  [[nodiscard]] KXStatus GetSearched(bool* searched);
  [[nodiscard]] KXStatus GetPromptLineCount(int32_t* count);
  [[nodiscard]] KXStatus GetPrompt(int32_t line, CUfInstance::XPrompt* prompt);

  // --- Searching: searching.cpp and restore.cpp

  [[nodiscard]] KXStatus Search(std::string_view text);
  [[nodiscard]] KXStatus StepIn(int32_t entry);
  [[nodiscard]] KXStatus StepOut();
  [[nodiscard]] KXStatus RestoreState(std::string_view moniker, std::string_view refinement);

  // --- Entries and addresses: results.cpp

  [[nodiscard]] KXStatus GetResult(int32_t entry, const XResult** result) const;
  [[nodiscard]] KXStatus GetPartialAddress(int32_t entry, std::string* text);
  [[nodiscard]] KXStatus GetMoniker(int32_t entry, std::string* moniker);

  [[nodiscard]] KXStatus FormatResult(int32_t entry, std::string_view extra_text);
  [[nodiscard]] KXStatus GetExampleCount(int32_t* count);
  [[nodiscard]] KXStatus FormatExample(int32_t index, std::string* comment);
  const CUfInstance::XAddress& Formatted() const { return formatted_; }
  [[nodiscard]] KXStatus GetFormattedLine(int32_t line, std::string* text, std::string* label,
                                          uint32_t* flags) const;

  [[nodiscard]] KXStatus GetRawElementCount(int32_t entry, int32_t* count);
  [[nodiscard]] KXStatus GetRawElement(int32_t index, std::string* name, std::string* value) const;
  [[nodiscard]] KXStatus GetRawElementXml(int32_t entry, std::string* xml, uint32_t* information);

 private:
  using Phase = api::XSearchState::Phase;
  // Talks to the connection; the new pick list is read after it.
  using Move = std::function<KXStatus()>;

  enum class Need {
    kOwnEngine,
    kAnyEngine,  // for what is the same with all: the data's default engine may stand in
  };
  // Who made the entries of the pick list.
  enum class ListSource { kNone, kFramework, kSystemCommand, kNoSpot };

  static constexpr std::string_view kSpot = "SPOT";
  bool IsSpotting() const { return active_data_ == kSpot; }

  void ReadServers(CConfig& settings, bool local_by_default);
  [[nodiscard]] KXStatus ListDataSets();
  const CSimpleDataSet* FindData(std::string_view id) const;
  [[nodiscard]] KXStatus CheckData(std::string_view id) const;
  uint32_t DefaultEngine() const;

  [[nodiscard]] KXStatus EnsureConnection(Need need);
  [[nodiscard]] KXStatus ConnectAnother(KXStatus status);
  [[nodiscard]] KXStatus Connect(uint32_t engine, std::optional<KXDate> release = {});
  [[nodiscard]] KXStatus SetUpConnection();
  [[nodiscard]] KXStatus ReadLayouts();
  [[nodiscard]] KXStatus ApplyLayout(const std::string& name);
  [[nodiscard]] KXStatus RenewDetails();
  void ForgetLayouts();
  [[nodiscard]] KXStatus MakeInitialList();
  [[nodiscard]] KXStatus ApplyEngineOptions();
  [[nodiscard]] KXStatus ReadPrompts(std::vector<CUfInstance::XPrompt>* lines);
  bool OnProgress(uint32_t code);
  // Also ends the search, whose state then has that result.
  KXStatus ReleaseConnection(KXStatus result = 0);

  [[nodiscard]] KXStatus Start(bool asynchronous, Move move);
  [[nodiscard]] KXStatus Complete(const Move& move);
  [[nodiscard]] KXStatus BuildResults(api::XSearchState* outcome);
  [[nodiscard]] KXStatus SearchWorker(const std::string& text);
  [[nodiscard]] KXStatus ReadConstraint(std::string* constraint);
  [[nodiscard]] KXStatus SpotData(std::string_view text);
  [[nodiscard]] KXStatus ShowSystemCommand(std::string_view word);
  void ShowOwnList(ListSource source, std::vector<XResult> entries);
  std::string DataOfMoniker(std::string_view code) const;
  [[nodiscard]] KXStatus ConnectForMoniker(const UFMonikerHeader& header);

  // -1 passes too. The entry is none where the framework does not know it.
  [[nodiscard]] KXStatus ChooseEntry(int32_t index, const char* refusal, CUfInstance::Entry* entry);

  CResourceManager& manager_;
  std::mutex use_lock_;
  api::SearchState state_;
  std::thread search_thread_;

  // Settings.
  CConfig config_;
  std::optional<std::string> constrained_data_;  // those that `constraint_` was read for
  std::string constraint_;
  bool program_settings_ = false;
  bool with_faulty_default_ = false;
  std::string system_prefix_;
  bool informational_prompts_ = true;
  bool ignore_moniker_expiry_ = false;
  std::optional<bool> connect_on_demand_;  // none: as the server says
  api::CountrySpotting spotting_;
  api::ServerChoice servers_;

  // Choices.
  uint32_t engine_ = KX_ENGINE_SINGLE_LINE;
  api::XEngineOption options_;
  std::string active_data_, data_before_spotting_;
  std::string layout_name_;     // empty until a connection has told the default
  bool layout_chosen_ = false;  // by the caller
  std::string layout_objection_;
  std::string customer_information_;

  // Lists that callers read by index.
  std::vector<CSimpleDataSet> data_sets_;  // by name
  bool data_counted_ = false;
  std::shared_ptr<const std::vector<CUfInstance::XLayoutInfo>> layouts_;
  std::vector<std::string> system_info_;

  // The search. All of it goes with the connection.
  CUFResourceStore::Borrowed connection_;
  std::shared_ptr<const CUfInstance::XLayout> layout_;
  std::string spotted_data_;
  ListSource list_source_ = ListSource::kNone;
  std::vector<XResult> results_;
  bool results_have_monikers_ = false;
  std::string list_moniker_;  // refining does not change it: the text goes beside it
  std::string refined_text_;
  bool refresh_pending_ = false;  // new options have changed the engine's list
  CUfInstance::XAddress formatted_;
  // Has the labels of its lines, also when the caller has chosen another layout since.
  std::shared_ptr<const CUfInstance::XLayout> formatted_layout_;
  std::vector<CUfInstance::XRawElement> raw_elements_;
};

namespace api {

// Whether an index of a caller names an item of a list.
constexpr bool IsWithin(int32_t index, size_t count) {
  return index >= 0 && static_cast<size_t>(index) < count;
}

}  // namespace api
