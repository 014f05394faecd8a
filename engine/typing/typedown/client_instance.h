// The typedown client at work. Only its own files include this.
//
// It keeps one level for the first list and one for each step from there, so a step out needs no
// search. Typing replaces the list of the top level. Every level but the first has its counterpart
// on the framework's step stack:
//
//   places for "any"           first stage
//   all places for "any"       first stage, a continuation
//   streets of Anytown         second stage
//   boxes of Anytown           second stage, a continuation through the entry for the PO Box types
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/framework/base/flags.h"
#include "engine/settings/records/habits.h"
#include "engine/typing/typedown/client.h"
#include "engine/typing/typedown/typedown_wire.h"

struct DDFCommonRecord;
struct DDFElementTable;
namespace settings {
struct PickListRecord;
}

struct UTDMatch : typedown::PickEntry {
  std::vector<uint32_t> positions = {};
  std::string short_text = {};
};

struct UTDLevel {
  // What is searched.
  bool is_second_stage = false;
  int32_t place = -1;  // in the second stage: the entry of the first that was stepped into
  UFStepLevel::Position position = UFStepLevel::Position::kNew;
  bool is_frameworks = false;  // it has no entries: the framework shows a list of its own
  uint32_t mode = 0;
  uint32_t threshold = 0;
  std::string text = {};
  std::optional<std::string> all_shown_for = {};  // longer texts show all their matches too

  // What was found.
  std::vector<UTDMatch> matches = {};
  size_t listed = 0;  // those that the server sent; the client's own follow
  uint32_t total = 0;
  bool needs_more_text = false;
  bool was_cancelled = false;
  std::vector<DDFElementCode> matched_elements = {};
};

class UTDInstance final : public UFEngineClient {
 public:
  explicit UTDInstance(const UFEngineCreate& lent);
  ~UTDInstance() override;
  [[nodiscard]] KXStatus UTDCreate(const UFEngineCreate& lent);

  using UFEngineClient::Dispatch;

  // client.cpp
  KXStatus Dispatch(UFEngineSearch& request) override;
  KXStatus Dispatch(UFEngineEndSearch& request) override;
  KXStatus Dispatch(UFEngineResultCount& request) override;
  KXStatus Dispatch(UFEngineResult& request) override;
  KXStatus Dispatch(UFEngineFinalAddress& request) override;
  KXStatus Dispatch(UFEngineInfoState& request) override;

  // client_levels.cpp
  KXStatus Dispatch(UFEngineRefine& request) override;
  KXStatus Dispatch(UFEngineStepIn& request) override;
  KXStatus Dispatch(UFEngineStepInWithMode& request) override;
  KXStatus Dispatch(UFEngineStepOut& request) override;
  KXStatus Dispatch(UFEngineRestore& request) override;

  // client_options.cpp
  KXStatus Dispatch(UFEnginePrompt& request) override;
  KXStatus Dispatch(UFEngineGetOptions& request) override;
  KXStatus Dispatch(UFEngineSetOptions& request) override;
  KXStatus Dispatch(UFEngineOptionList& request) override;
  KXStatus Dispatch(UFEngineSetOption& request) override;
  KXStatus Dispatch(UFEngineGetThreshold& request) override;
  KXStatus Dispatch(UFEngineSetThreshold& request) override;

 private:
  // What a step into streets and organisations together asks besides.
  static constexpr uint32_t kQuestionsOfCombinedMode =
      typedown::kProbeBoxes | typedown::kReportManyOrganisations;

  // client.cpp
  KXStatus Transact(uint32_t code, const ByteWriter& request, UTDLevel& level);
  KXStatus UTDSendSearch(UTDLevel& level, bool box_retry);
  void TakeList(TIGReply& reply, UTDLevel& level);
  const UTDLevel* ShownLevel() const;
  const UTDMatch* UTDChainParent(const UTDLevel& level) const;
  bool IsSecondStage() const { return !levels_.empty() && levels_.back().is_second_stage; }
  std::vector<uint8_t> StateWith(const UTDLevel& level, uint8_t flags, std::string_view text) const;
  void UTDDump(const char* caller) const;

  // client_levels.cpp
  KXStatus UTDRefine(UFEngineRefine& request, uint32_t threshold);
  KXStatus UTDStepIn(UFEngineStepIn& request, uint32_t threshold);
  KXStatus StepIntoPlace(int32_t index, const UFEngineStepIn& request, uint32_t threshold);
  KXStatus UTDShowAll();
  KXStatus UTDResearchInMode(uint32_t mode, UFStepLevel::Position position, bool keep_text,
                             uint32_t threshold);
  KXStatus HandOver(int32_t index);
  KXStatus SearchAndPush(UTDLevel level, bool box_retry);
  void UTDPushLevel(UTDLevel level);
  void PopLevel();
  UTDLevel Continuation(UFStepLevel::Position position) const;
  KXStatus UTDStatus() const;
  void UTDPostSearch();
  bool UTDPOBoxEntryAllowed() const;
  void UTDAddPOBoxEntry(bool exact);
  bool UTDWantInfoEntry(KXStatus status) const;
  void UTDAddInfoEntry(KXStatus status);

  // client_options.cpp
  uint32_t AllowedModes() const;
  KXStatus ChangeMode(uint32_t mode);
  void Notify(uint32_t code) const { progress_(code, nullptr, 0); }

  COMConnection* const connection_;
  UFStepStack& steps_;
  const UFProgressCallback progress_;
  const UFRelinquishCallback relinquish_;
  const uint32_t dwStartupFlags;
  const uint32_t show_all_threshold_;
  std::shared_ptr<const DDFCommonRecord> common_;
  std::shared_ptr<const settings::Habits> habits_;
  std::shared_ptr<const DDFElementTable> elements_;
  std::shared_ptr<const settings::PickListRecord> prompts_;
  TIXFeatureBits dwCountryFlags = 0;

  uint32_t dwThreshold = 25;
  uint32_t dwMode = framework::kCombinedMode;
  uint32_t dwInternalMode = framework::kCombinedMode;  // differs only among the PO boxes
  uint32_t dwStage2Exists = kQuestionsOfCombinedMode;  // with the answers of the last step

  bool has_begun_ = false;
  bool bInfoInPicklists = false;
  bool wants_states_ = false;
  std::vector<UTDLevel> levels_;
  bool server_has_other_places_ = false;  // than the first stage shows, after a step out
  std::vector<uint8_t> kept_state_;  // of the place, while the first list is one that was restored

  // Only for the dump.
  KXStatus eCode = 0;
  bool bHandling = true;
  uint32_t dwOptionCount = 0;
};
