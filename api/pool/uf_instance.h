// A connection of the pool: one instance of the search framework, and the library's only way into
// it. Results come back as the codes and flags of zelcore.h. A failure of the server makes the
// connection useless: it is booked there, and every later call gives the same code.
//
// Only its borrower uses it. What stays the same from one borrower to the next (data, engine,
// layouts) is remembered, so that asking for it again costs nothing.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "api/pool/config.h"
#include "api/pool/data_store.h"
#include "api/pool/resource.h"
#include "api/pool/signature.h"
#include "engine/framework/framework.h"

class CUfInstance : public CResource<CUFSignature> {
 public:
  // Bits of the open value, which the framework takes as its startup flags.
  static constexpr uint32_t kUsualOpenValue = framework::startup_flag::kNoStandardLayout;
  static constexpr uint32_t kProgramSettings = framework::startup_flag::kForHousekeeping;
  static constexpr uint32_t kBatchWork = 0x8;

  // One entry of a pick list.
  struct XResult {
    std::string text;
    uint32_t flags = 0;  // KX_RESULT_
    uint32_t value = 0;
    uint16_t score = 0;
    std::vector<UFMatchInformation> information = {};
    std::vector<UFUnusedInput> unmatched = {};
    // Made when they are first read: most entries are only looked at.
    std::optional<std::string> partial_address = {}, moniker = {};
  };
  struct XResultCount {
    uint32_t count = 0, potential = 0;
    uint32_t hints = 0;  // framework::hint
    std::string moniker;
  };
  struct XPrompt {
    std::string text, example;
    uint32_t length = 0;
  };
  struct XSearchParameters {
    uint32_t flags = 0;  // framework::search_flag
    uint32_t most_matches = 0, timeout = 0;
    uint16_t prompt_selector = 0;
    std::string constraint = {};
  };
  // As callers number them.
  struct XEngineSettings {
    uint32_t threshold = 25, timeout = 10000, intensity = 1, typedown_mode = 0;
    uint32_t engine_value = 0;  // only comes back
  };
  struct XAddress {
    std::vector<KXFAddr::Line> lines;  // with KX_LINE_ flags
    std::vector<KXFAddr::AddenzaLine> addenza_lines;
    uint32_t flags = 0;  // KX_FORMAT_
  };
  using XLayout = UFActiveLayout;
  using XLayoutInfo = UFListLayouts::Layout;
  using XRawElement = UFRawElements::Element;
  // An entry of the pick list or framework::kSteppedFrom; none stands for an empty address.
  using Entry = std::optional<int32_t>;

  ~CUfInstance() { Close(); }

  // --- For the pool

  [[nodiscard]] KXStatus Open(CServer& server, uint32_t open_value, const std::string& file,
                              const std::string& section);
  void Close();
  bool IsOpen() const { return framework_ != nullptr; }
  // Open, without an error, and its server has not hung up meanwhile.
  bool IsAlive() const;
  void LogCreation() const;

  CServer* Server() const { return server_; }  // any thread may ask
  uint32_t OpenValue() const { return open_value_; }
  KXStatus PendingError() const { return pending_error_; }

  [[nodiscard]] KXStatus GetCountries(std::shared_ptr<const HKCDataDetails>* details);
  // Gives a server without data maps those of the configuration, if it has any, and asks again.
  [[nodiscard]] KXStatus OfferDataMaps(std::shared_ptr<const HKCDataDetails>* details);
  // What the server has reported of the request with this result; 0: of its data.
  std::vector<kernel::ReportedError> Faults(KXStatus result);
  // The version is that of the data's release.
  [[nodiscard]] KXStatus SetCountry(const std::string& id, uint32_t* version);
  bool HasEngine(uint32_t engine) const;
  [[nodiscard]] KXStatus SetEngine(uint32_t engine);
  uint32_t Engine() const { return selection_.engine; }
  bool GetServerConnectOnDemand() const { return connect_on_demand_; }

  // The mark that the server has read its data anew since the connection was opened.
  void IoReset();
  bool IoResetReported();
  uint32_t IoResetGeneration() const { return io_reset_generation_; }
  // Whether entries were read or restored, whose monikers may come back.
  bool KeepsState() const { return keeps_state_; }

  CDataResourceStore::Borrowed record;  // of the selected data
  bool dedicated = false;               // lent for a refresh
  bool collection_scheduled = false;

  // --- For the borrower

  void SetProgressCallback(std::function<bool(uint32_t code)> progress) {
    progress_ = std::move(progress);
  }
  // The KX_STATE_ flags that have come up since the last time.
  uint32_t TakeStatusFlags() { return std::exchange(status_flags_, 0); }
  char Delimiter() const { return delimiter_; }
  [[nodiscard]] KXStatus GetInternalHandles(UFHandles* handles);
  [[nodiscard]] KXStatus SetCustomerInfo(std::string_view text);
  // Gives back what the engine made of them.
  [[nodiscard]] KXStatus SetEngineOptions(XEngineSettings& settings);

  [[nodiscard]] KXStatus GetLayouts(std::shared_ptr<const std::vector<XLayoutInfo>>* layouts);
  // Those that the configuration has for any of these data, without loading them.
  std::vector<XLayoutInfo> GetConfiguredLayouts(std::span<const CSimpleDataSet> data);
  // The objection is that of UFSetLayout.
  [[nodiscard]] KXStatus SetLayoutName(const std::string& name,
                                       std::shared_ptr<const XLayout>* layout,
                                       std::string* objection);

  // Empty while the engine waits for a search to be begun.
  [[nodiscard]] KXStatus GetPrompt(XPrompt* prompt);
  [[nodiscard]] KXStatus GetPromptLinesFor(uint16_t selector, std::vector<XPrompt>* lines);
  [[nodiscard]] KXStatus GetPromptSetCount(int32_t* count);

  [[nodiscard]] KXStatus Search(std::string_view text, const XSearchParameters& parameters);
  [[nodiscard]] KXStatus RestoreState(std::string_view moniker, std::string_view refinement,
                                      const XSearchParameters& parameters);
  [[nodiscard]] KXStatus Refine(std::string_view text);
  [[nodiscard]] KXStatus StepIn(int32_t entry);
  [[nodiscard]] KXStatus StepOut();
  [[nodiscard]] KXStatus EndSearch();

  [[nodiscard]] KXStatus GetResultCount(bool with_moniker, XResultCount* count);
  [[nodiscard]] KXStatus GetResult(int32_t entry, XResult* result);
  [[nodiscard]] KXStatus GetPartialAddress(int32_t entry, std::string* text);
  [[nodiscard]] KXStatus GetMoniker(int32_t entry, std::string* moniker);

  [[nodiscard]] KXStatus FormatResult(Entry entry, std::string_view extra_text, XAddress* address);
  [[nodiscard]] KXStatus GetExampleCount(uint32_t* count);
  [[nodiscard]] KXStatus FormatExample(uint32_t index, std::string* comment, XAddress* address);
  [[nodiscard]] KXStatus GetRawElements(Entry entry, bool with_addenza,
                                        std::vector<XRawElement>* elements, uint32_t* information);

 private:
  // What goes with the selected data.
  struct Selection {
    std::vector<UFListEngines::Engine> engines;
    uint32_t engine = framework::kNoEngine;
    std::shared_ptr<const std::vector<XLayoutInfo>> layouts;
    std::shared_ptr<const XLayout> layout;
    std::string layout_asked_for;
  };

  [[nodiscard]] KXStatus OpenFramework(const CServer& server, const std::string& file,
                                       const std::string& section);
  // Runs a request of the framework; an error is reported with the text, if there is one.
  template <typename Request>
  [[nodiscard]] KXStatus Call(Request&& request, const char* failure = nullptr) {
    return pending_error_ != 0 ? pending_error_ : NoteCallResult(UFDispatch(request), failure);
  }
  [[nodiscard]] KXStatus NoteCallResult(KXStatus code, const char* failure);
  [[nodiscard]] KXStatus SelectEntry(Entry entry, const char* failure, const UFAddress** address);
  [[nodiscard]] KXStatus FormatAddress(const UFAddress* address, std::string_view extra_text,
                                       const char* failure, XAddress* formatted);
  UFInstance* Framework() const { return framework_.get(); }

  std::function<bool(uint32_t code)> progress_;
  framework::OwnedInstance framework_;
  COMConnection* transport_ = nullptr;
  std::atomic<CServer*> server_ = nullptr;
  CConfig config_;
  KXIni layout_settings_;
  Selection selection_;

  uint32_t open_value_ = kUsualOpenValue;
  uint32_t io_reset_generation_ = 0;
  char delimiter_ = '|';
  bool connect_on_demand_ = false;

  KXStatus pending_error_ = 0;
  uint32_t status_flags_ = 0;
  bool keeps_state_ = false;
};
