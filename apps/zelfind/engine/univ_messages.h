// The messages of the bridge. They differ in the few facts of the table below and in their work,
// which CUnivInterface gives them as functions, so one class carries them all.
#pragma once

#include <functional>
#include <string>
#include <utility>

#include "apps/zelfind/engine/univ_core.h"
#include "apps/zelfind/texts.h"

namespace zelfind {

struct MessageKind {
  enum Reply { kNone, kQuiet, kRefreshOnSuccess, kRefreshAlways };

  bool Refreshes() const { return reply == kRefreshOnSuccess || reply == kRefreshAlways; }

  int type;
  gui::TextId description;   // the step that failed, as the operator reads it
  Reply reply;               // with none, a failure is not reported either
  bool needs_engine = true;  // without one the post throws; otherwise it does nothing
  uint32_t flags = 0;
};

inline constexpr gui::TextId kUndescribed{0, ""}, kLegacyHandles{0, "GetLegacyHandles"};

// clang-format off
inline constexpr MessageKind
  CUnivTMOpen                        {10, text::kAttemptingOpen,         MessageKind::kRefreshOnSuccess, false},
  CUnivTMClose                       {11, text::kAttemptingClose,        MessageKind::kNone, false},
  CUnivTMReset                       {12, text::kAttemptingReset,        MessageKind::kRefreshAlways},
  CUnivTMChangeDatabase              {15, text::kAttemptingChange,       MessageKind::kRefreshAlways, false, CThreadMessage::kDropIfRunning},
  CUnivTMFollowRequest               {15, text::kAttemptingChange,       MessageKind::kRefreshAlways, false},
  CUnivTMGetState                    {16, text::kAttemptingRefresh,      MessageKind::kQuiet, false},
  CUnivTMSetEngineOption             {18, text::kAttemptingOption,       MessageKind::kRefreshOnSuccess, false},
  CUnivTMNewSearchText               {19, text::kAttemptingSearch,       MessageKind::kRefreshOnSuccess},
  CUnivTMSelectFinalAddress          {20, text::kAttemptingFinalAddress, MessageKind::kRefreshOnSuccess},
  CUnivTMNewPicklistSelection        {21, text::kAttemptingSelection,    MessageKind::kRefreshOnSuccess},
  CUnivTMOneLineAddress              {22, text::kAttemptingOneLine,      MessageKind::kQuiet, true, CThreadMessage::kReplace},
  CUnivTMStepOut                     {23, text::kAttemptingStepOut,      MessageKind::kRefreshOnSuccess},
  CUnivTMSetLayout                   {24, text::kAttemptingLayout,       MessageKind::kRefreshOnSuccess},
  CUnivTMGetLayouts                  {26, text::kAttemptingLayoutNames,  MessageKind::kNone},
  CUnivTMGetNumExamples              {27, text::kAttemptingExampleCount, MessageKind::kNone},
  CUnivTMGetExampleAddress           {28, text::kAttemptingExample,      MessageKind::kNone},
  CUnivTMGetRawElements              {29, text::kAttemptingRawElements,  MessageKind::kNone},
  CUnivTMGetLegacyHandles            {31, kLegacyHandles,                MessageKind::kNone, false},
  CUnivTMSplitFinalAddressLine       {33, kUndescribed,                  MessageKind::kRefreshOnSuccess},
  CUnivTMJoinFinalAddressLines       {34, kUndescribed,                  MessageKind::kRefreshOnSuccess},
  CUnivTMNotifyFinalAddressLineChange{35, kUndescribed,                  MessageKind::kRefreshOnSuccess},
  CUnivTMRedoSearchWithStar          {37, text::kAttemptingShowAll,      MessageKind::kRefreshOnSuccess},
  CUnivTMGetCustomerID               {40, kUndescribed,                  MessageKind::kQuiet},
  CUnivTMSetInitialEngine            {42, kUndescribed,                  MessageKind::kRefreshOnSuccess, false},
  CUnivTMEndSearch                   {43, text::kAttemptingReset,        MessageKind::kQuiet},
  CUnivTMForgetFailure               {44, kUndescribed,                  MessageKind::kQuiet, false};
// clang-format on

}  // namespace zelfind

class CUnivTM : public CThreadMessage {
 public:
  // The work runs in the engine's thread, perhaps after the poster has given up waiting: it must
  // own or share all that it touches.
  CUnivTM(const zelfind::MessageKind& of_kind, std::function<void(CUnivCore&)> work)
      : kind(of_kind), work_(std::move(work)) {}

  std::string GetDescription() const override {
    return *kind.description.english != '\0' ? gui::Text(kind.description, subject)
                                             : CThreadMessage::GetDescription();
  }
  uint32_t GetFlags() const override { return kind.flags; }
  int GetType() const override { return kind.type; }

  bool Execute(ITMReceiver& core) override {
    work_(static_cast<CUnivCore&>(core));
    return true;
  }
  void OnSuccess(ITMReceiver&) override {
    if (on_success) on_success();
    if (kind.Refreshes()) refresh();
  }
  void OnFailure(ITMReceiver&) override {
    if (kind.reply == zelfind::MessageKind::kRefreshAlways) refresh();
    if (!instead_of_report) return;
    result = 0;
    instead_of_report();
  }

  const zelfind::MessageKind& kind;
  std::string subject;  // for the description
  // These run in the window's thread.
  std::function<void()> on_success, instead_of_report, refresh;

 private:
  std::function<void(CUnivCore&)> work_;
};
