// The engine's thread: it does what the bridge asks, keeps the master of CUnivState up to date and
// composes the status line. Choices of data, engine and layout are in univ_core.cpp, the steps of a
// search in univ_steps.cpp. Failures are COrvoException.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "apps/zelfind/engine/addr_editor.h"
#include "apps/zelfind/engine/univ_uf.h"
#include "gui/framework/base/message_switch.h"

class CUnivCore : public ITMReceiver {
 public:
  // Starts the thread. The destructor ends it; all else but Handle is for that thread to call.
  CUnivCore();
  ~CUnivCore() override;
  gui::ReceiverHandle Handle() const { return handle_; }

  // Unless the country is strict, any other will do when it cannot be had.
  void Open(const std::string& program_file, const std::string& explicit_file,
            const std::string& section, const std::string& country, bool strict, int engine);
  void Close();
  CUnivState GetState();
  // The status line no longer tells of a failure that is over.
  void ForgetFailure();
  CUnivUF& Engine() { return uf_; }

  // An empty country and engine 0 keep the present ones; the country "*" is any that works. When
  // the change fails, the choices before it return and the status line says why.
  // What is wrong with the new data, if the present ones stay for that.
  KXStatus ChangeDatabase(const std::string& country, int engine, const std::string& typed);
  void SetInitialEngine();
  void SetEngineOption(int option, int value);
  // 0, or kInvalidLayoutName with the layout as it was and what is wrong in that one, if there is
  // such a layout.
  KXStatus SetLayout(const std::string& name, std::string* objection);

  // Ready for a new search. The code is that of the failure which has ended the last one, or 0; the
  // status line then tells of it.
  void Reset(KXStatus code);
  // Gives the connection back too.
  void EndSearch();
  void NewSearchText(const std::string& typed);
  void RedoSearchWithStar();
  void NewPicklistSelection(int index, const std::string& typed);
  // kCurrentLevel makes an address of the typed text.
  void SelectFinalAddress(int index, const std::string& typed);
  // Undoes the edits of a final address, if there are any, and nothing else.
  void StepOut(int count);
  std::string OneLineAddress(int index);
  std::vector<XRawElement> GetRawElements(int index);

  // As those of CUnivAddrEditor.
  bool SplitLine(int line, int position, bool allow_truncate);
  bool JoinLines(int line, int& caret, bool allow_truncate);
  void NotifyLineChange(int line, const std::string& typed);

 private:
  void ThreadMain() override;
  bool AcceptRequest(CThreadMessage&) override { return accepting_; }
  void OnCancel() override { uf_.CancelSearch(); }

  void Choose(const std::string& country, int engine);
  void SwitchTo(const std::string& country, int engine, const std::string& typed);
  void ChooseLayout();
  int SwitchCountry(const std::string& country, int engine);
  bool OffersEngine(int engine) const;

  void ReadDatabases();
  void UpdateState();
  void ReadOptions();
  void ReadSearch();
  void ReadAddress();
  void SetStatus(KXStatus code);
  void ShowFailure(KXStatus code);

  void ClearSearchState();
  void Reconnect();
  bool IsRefining() const { return (state_.search_flags & KX_STATE_REFINING) != 0; }
  bool IsEntry(int index) const;
  void PushLevel(CSearchResult level, const std::string& typed);
  void PopLevel();
  void StepIn(int index, const std::string& typed);
  void StepInUnasked();
  void StepOutOnce();
  void FormatFinalAddress();
  void ForgetFinalAddress();
  void ShowEdits();

  gui::ReceiverHandle handle_ = 0;
  bool accepting_ = true;
  CUnivUF uf_;
  CUnivAddrEditor editor_;
  // By layout, the address on show with the edits made there: they come back with the layout.
  std::map<std::string, CUnivAddrEditor> edited_in_;
  CUnivState state_;

  // For each level of the history, what had been typed when it was stepped into.
  std::vector<std::string> history_texts_;
  std::string refine_text_;  // by which the present list is narrowed down
  int final_index_ = kNoSelection;
  std::string final_text_;
  std::string chosen_layout_;  // perhaps one that the present country lacks
  // The state has been cleared and not read since; the library's instance has no search.
  bool state_is_blank_ = false, search_is_ended_ = false;
};
