// One instance of the engine library, in the terms of CUnivState. A failure is thrown as a
// COrvoException with the engine's code and a text of this program, unless the function returns a
// status. Only CancelSearch may be called from another thread.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"
#include "kernel/ini/ini.h"

class CUnivUF {
 public:
  struct SearchStatus {
    int count = 0, potential = 0;
    uint32_t flags = 0;
  };

  CUnivUF() = default;
  // Shuts the library down.
  ~CUnivUF();

  // An empty file or section stands for the kernel's. When open already, only ends the search.
  void Open(uint32_t flags, const std::string& file, const std::string& section);
  void Close();
  bool IsOpen() const { return handle_ != 0; }
  // A private copy of the engine's configuration, or an empty one.
  KXIni GetLegacyHandles();

  std::vector<std::string> GetCountries();
  std::string GetActiveCountry();
  void SetActiveCountry(const std::string& id);
  // After a failure the list has typedown and single line only.
  KXStatus GetEngines(std::vector<XEngineInfo>& engines);
  bool HasEngine(int engine);  // for the active data
  int GetEngine();
  // Falls back to typedown.
  void SetEngine(int engine);
  int GetEngineOption(int option);
  void SetEngineOption(int option, int value);
  std::vector<XPromptLine> GetPrompt();

  void Search(const std::string& typed);
  void CancelSearch();
  void EndSearch();
  void StepIn(int index);
  void StepOut();
  SearchStatus GetSearchStatus();
  int GetVerificationLevel();
  CSearchResult GetResult(int index);
  std::string GetPartialAddress(int index);
  std::vector<XRawElement> GetRawElements(int index);

  std::vector<XLayoutDescription> GetLayouts();
  XLayoutInfo GetLayoutInfo();
  // Both give 0 or kInvalidLayoutName. Between searches the library may only note the name; the
  // first waits for its verdict, and for what is wrong in a layout that it refuses (UPITryLayout).
  KXStatus TryLayout(const std::string& name, std::string* objection = nullptr);
  KXStatus SetActiveLayout(const std::string& name);
  std::vector<XFinalAddressLine> FormatResult(int index, const std::string& insert,
                                              uint32_t& flags);
  std::vector<XFullAddenzaLine> GetFullAddenzaLines();
  int GetExampleCount();
  std::vector<XFinalAddressLine> FormatExample(int index, std::string& comment);

 private:
  KXStatus ReadFormattedLines(int count, std::vector<XFinalAddressLine>& lines);
  XLineInfo GetLineInfo(int line);

  std::atomic<int32_t> handle_ = 0;
};
