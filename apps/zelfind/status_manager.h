// Stands between the engine's bridge and the main window: reads the settings and opens the engine
// with them, passes on the engine's states as far as the settings allow, saves the user's choices
// at the end, and talks with the user when the connection is lost.
#pragma once

#include <functional>
#include <mutex>
#include <string>

#include "apps/zelfind/engine/univ_interface.h"
#include "apps/zelfind/ui_settings.h"
#include "gui/framework/base/ini_registry.h"

class CIniFile;
class COrvoException;
class CZimDlg;

inline constexpr KXStatus kBadConfigurationFlags = -3414;

class CStatusManager : public IUnivEventSink {
 public:
  // What is left empty comes from the settings.
  struct Start {
    std::string layout = {}, database = {}, user_file = {};
    std::function<void(const std::string& what)> show_wait = {};  // for the data, or for a server
  };
  struct DataSet {
    std::string code, name, country;
  };

  ~CStatusManager() override;

  // The text of one of the capture program's own codes; empty for any other.
  static std::string GetErrorText(KXStatus code);

  [[nodiscard]] KXStatus Initialise(const Start& start);
  // None detaches it.
  void AttachDialog(CZimDlg* dialog);

  CUnivInterface& Bridge() { return bridge_; }
  zelfind::UiSettings& Settings() { return settings_; }
  const DataSet& CurrentDataSet() const { return data_set_; }
  bool HasUserFile() const { return !user_file_.empty(); }
  bool IsEngineSelectable(int engine) const { return !started_ || settings_.AllowsEngine(engine); }
  // The engine's configuration, in a copy that is the caller's own.
  KXIni EngineConfiguration() const;

  // Want of memory ends the program.
  void ReportError(KXStatus code, const std::string& text = {}, bool show = false);
  // After a failed request. The text says what was being done, and may be empty. Returns once there
  // is a connection again or the person has given up.
  void ConnectionLost(KXStatus code, const std::string& text);
  // The window then stays alive, but makes no requests.
  bool IsReconnecting() const { return reconnecting_; }
  // What the program is to begin with the next time. It is saved at once: at the end of a session
  // the display may go first, and take the program with it.
  void KeepChoices(const std::string& data_set, int engine);
  // From now on nothing waits for the server.
  void PrepareToEnd() { is_ending_ = true; }
  bool IsEnding() const { return is_ending_; }

  void OnStateChanged(CUnivState& state) override;
  void OnOneLineAddress(const std::string& text) override;
  void OnMessagePosted() override;

 private:
  struct Layers;

  void OpenLayers(Layers& layers, std::string& database, int& engine);
  static std::string FirstServer(const Layers& layers);
  void OpenEngine(Layers& layers, const Start& start, const std::string& database, int engine);
  bool TryLayout(const std::string& name);
  bool ReadUiSettings(Layers& layers);
  void DefineHotKeys();
  void SynchroniseServerList(Layers& layers);
  void SaveUiSettings();
  KXStatus Settle();
  KXStatus Reconnect(KXStatus code);

  CUnivInterface bridge_;
  zelfind::UiSettings settings_;
  KXIni engine_configuration_;
  std::string user_file_;
  CIniRegistry choices_;  // as the program found them: another copy may have saved its own since
  DataSet data_set_;
  std::string own_data_set_;  // as the user has chosen it, perhaps before the present visit
  int own_engine_ = 0;
  // The data that took the place of the user's, which could not be had at the start. Nobody has
  // chosen them before others.
  std::string stand_in_;
  bool started_ = false, reconnecting_ = false, is_ending_ = false;

  std::mutex dialog_lock_;  // held to change the pointer, and by the engine's thread to use it
  CZimDlg* dialog_ = nullptr;
};
