#include "apps/zelfind/status_manager.h"

#include <QCoreApplication>
#include <QScopedValueRollback>
#include <algorithm>
#include <cstdlib>
#include <map>

#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/base/ini_file.h"
#include "gui/framework/base/ini_registry.h"
#include "gui/framework/base/language.h"
#include "gui/framework/paste/forms_extension.h"
#include "gui/framework/paste/key_parser.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/start.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/ini/server_keys.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr char kUserLayer[] = "UserIni";
constexpr KXStatus kNoSearchMode = -3002;
constexpr uint32_t kBetweenEvents = 20;  // milliseconds
constexpr uint32_t kLongestEnd = 2000;

constexpr KXStatus kFirstOwnCode = -3400;
// From that code downwards.
constexpr gui::TextId kOwnCodeTexts[] = {
    text::kCodeCountryIndex,      text::kCodeLayoutIndex,  text::kCodeLayoutName,
    text::kCodeIsoCode,           text::kCodeNoEngines,    text::kCodeCountryChange,
    text::kCodeAlreadyStarted,    text::kCodeNotStarted,   text::kCodeSearchText,
    text::kCodeCountryDefinition, text::kCodeNoDataSets,   text::kCodeLineIndex,
    text::kCodeNoLayout,          text::kCodeNoServer,     text::kCodeFlagCombination,
    text::kCodeEngineChange,      text::kCodeNotConnected, text::kCodeInternalState};

void PrepareToLoad(CIniEnv& top) {
  top.SetMode(IniMode::kLoad);
  top.SetSection(KXKernelSection(), true);
  top.SetIniFlags(kIniPlainKeysToo, true);
}

}  // namespace

// From the top down. They are open only while the program starts, so that the editor can work on
// the files meanwhile.
struct CStatusManager::Layers {
  CIniFile user_file;
  CIniRegistry choices;
  CIniFile program_file;
  CIniEnv engine;

  CIniEnv* top = &choices;
  KXIni engine_text;
};

// Empty when the data are searched here.
std::string CStatusManager::FirstServer(const Layers& layers) {
  CIniEnv::Lines servers;
  layers.top->ExchangeStringList("ServerAddress", {}, servers);
  return servers.empty() ? "" : servers.front();
}

CStatusManager::~CStatusManager() {
  bridge_.SetSink(nullptr);
  try {
    if (started_) SaveUiSettings();
  } catch (COrvoException& error) {
    error.Reformat(0, text::kCannotUpdateConfiguration);
    CErrorLog::Instance().ShowErrorDialog(error.GetErrorMessage());
  }
  // Nothing can be lost any more, and a server that hangs would hold the end up for half a minute.
  if (!bridge_.Close(kLongestEnd)) std::_Exit(EXIT_SUCCESS);
}

std::string CStatusManager::GetErrorText(KXStatus code) {
  const int64_t row = int64_t{kFirstOwnCode} - code;
  return row >= 0 && row < std::ssize(kOwnCodeTexts) ? gui::Text(kOwnCodeTexts[row]) : "";
}

KXStatus CStatusManager::Initialise(const Start& start) {
  const gui::EndsAtOnce until_started;
  CErrorLog& log = CErrorLog::Instance();
  user_file_ = start.user_file;
  Layers layers;
  try {
    std::string database = start.database;
    int engine = 0;
    OpenLayers(layers, database, engine);
    OpenEngine(layers, start, database, engine);
    if (!started_) return log.GetLastErrorCode() != 0 ? log.GetLastErrorCode() : kNotPossible;

    log.Clear();
    layers.program_file.ExchangeBool("ConnectOnDemand", false, settings_.connect_on_demand);
    CAppCommon::Instance().ReadOverrides(*layers.top);
    CAppCommon::Instance().LoadProductStrings();

    bridge_.Reset(0);
    bridge_.SetSink(this);
    bridge_.Refresh();
    bridge_.EndSearch();
  } catch (const COrvoException& error) {
    started_ = false;
    if (error.Code() == KX_ERR_CONNECTION_LOST) {
      log.Report(error.Code(), gui::Text(text::kCheckServer, FirstServer(layers)));
    }
    return error.Code();
  }
  return log.GetLastErrorCode();
}

// Also reads what must be known before the engine is opened.
void CStatusManager::OpenLayers(Layers& layers, std::string& database, int& engine) {
  std::string opening;
  try {
    opening = gui::Text(text::kLocalConfiguration, KXKernelIniFile());
    layers.program_file.Open(KXKernelIniFile(), kLayerCreate | kLayerReadOnly);
    opening = gui::Text(text::kUserRegistryKey, kUserLayer);
    layers.choices.Open(kUserLayer, kLayerCreate);
    choices_.Open(kUserLayer, kLayerCreate);
    layers.choices.LinkAbove(layers.program_file);
    PrepareToLoad(layers.choices);

    CIniEnv& chain = layers.choices;
    chain.ExchangeBool("UIShowHelp", true, settings_.show_help);
    if (database.empty()) chain.ExchangeString("UIDatabase", "", database);
    database = kernel::Upper(database);
    CIniEnv::Lines single_line_sets;
    chain.ExchangeStringList("SLPreferredFor", {}, single_line_sets);
    chain.ExchangeInt("UIEngine", KX_ENGINE_TYPEDOWN, engine);
    if (std::ranges::count(single_line_sets, database) != 0) engine = KX_ENGINE_SINGLE_LINE;

    if (user_file_.empty()) return;
    opening = gui::Text(text::kSecondaryConfiguration, user_file_);
    layers.user_file.Open(user_file_, kLayerReadOnly);
    layers.user_file.LinkAbove(layers.choices);
    layers.top = &layers.user_file;
  } catch (const COrvoException& error) {
    ReportError(error.Code(), gui::Text(text::kUnableToOpenConfiguration, opening), true);
    throw;
  }
}

void CStatusManager::OpenEngine(Layers& layers, const Start& start, const std::string& database,
                                int engine) {
  if (start.show_wait) {
    const std::string server = FirstServer(layers);
    start.show_wait(server.empty() ? gui::Text(text::kOpeningData)
                                   : gui::Text(text::kConnectingTo, server));
  }
  bridge_.Open(KXKernelIniFile(), user_file_, KXKernelSection(), database, false, engine);
  if (!TryLayout(start.layout.empty() ? KXKernelSection() : start.layout) &&
      !TryLayout(KXDefaultSection())) {
    TryLayout("");
  }

  const std::string& opened = bridge_.State().active_country;
  if (!database.empty() && !kernel::EqualNoCase(opened, database)) stand_in_ = opened;

  engine_configuration_ = bridge_.GetLegacyHandles();
  layers.engine_text = EngineConfiguration();
  layers.engine.Attach(&layers.engine_text);
  layers.engine.LinkBelow(layers.program_file);
  if (!ReadUiSettings(layers)) return;

  const int allowed = settings_.InitialEngineFor(engine);
  if (allowed != 0 && allowed != engine) bridge_.ChangeDatabase("", allowed, "");
  CAppCommon::Instance().customer_id = bridge_.GetCustomerID();
  started_ = true;
  if (stand_in_.empty()) return;
  const std::string name = CTokeniser(bridge_.State().active_line).Field(1);
  gui::Tell(nullptr, gui::QtText(text::kDataStandIn, database, name));
}

bool CStatusManager::TryLayout(const std::string& name) {
  bridge_.SetLayout(name);
  return Settle() == 0 && bridge_.LastLayoutResult() == 0;
}

bool CStatusManager::ReadUiSettings(Layers& layers) {
  try {
    PrepareToLoad(*layers.top);
    settings_.Read(*layers.top, layers.engine);
    bridge_.SetEngineOption(KX_OPTION_THRESHOLD, settings_.threshold);
    bridge_.SetEngineOption(kOptionTypedownMode, 0);
    bridge_.SetEngineOption(KX_OPTION_INTENSITY, settings_.search_intensity);

    CBabelFish* languages = CAppCommon::Instance().LanguageManager();
    if (languages != nullptr && settings_.language != 0) {
      languages->SetLanguageIfDefaulted(static_cast<uint16_t>(settings_.language));
    }
    if (!settings_.AllowsAnyEngine()) {
      ReportError(kNoSearchMode, gui::Text(text::kAllSearchModesDisabled));
      return false;
    }
    DefineHotKeys();
    SynchroniseServerList(layers);
    return true;
  } catch (const COrvoException& error) {
    gui::Tell(nullptr, gui::ToQt(error.GetErrorMessage()));
    return false;
  }
}

void CStatusManager::DefineHotKeys() {
  std::vector<std::string> lines = settings_.hot_keys;
  if (std::string option = KXGetProgramInfo().hot_key; !option.empty()) {
    lines.push_back(std::move(option));
  }
  KXFmxRemoveHotKeys();
  KXFmxDefineProgram();

  // The newest entry wins a key.
  std::map<ReplayKeyCode, const std::string*> winners;
  const gui::KeyParser keys{gui::TheDesktop().ActiveLayout()};
  const auto key_of = [&](const std::string& line) {
    return keys.Parse(kernel::HotKeyLine::Parse(line).key);
  };
  for (const std::string& line : lines) winners[key_of(line)] = &line;
  winners.erase(0);  // no key

  // Somebody may have saved thousands of wrong ones on the server, and to try each on the desktop
  // takes long.
  constexpr size_t kMostFailures = 100;
  std::vector<std::string> failures;
  for (const std::string& line : lines) {
    const auto place = winners.find(key_of(line));
    const std::string* winner = place != winners.end() ? place->second : nullptr;
    if (winner != &line && failures.size() >= kMostFailures) continue;
    KXStatus status = KXFmxDefineHotKey(line.c_str());
    const bool is_beaten = status == 0 && winner != nullptr && !kernel::EqualNoCase(line, *winner);
    if (is_beaten) status = kUnknownHotKey;
    if (status == 0) continue;
    KXLogMessage(KXErrorText(status));
    const std::string why = is_beaten           ? gui::Text(text::kSameHotKey, *winner)
                            : key_of(line) != 0 ? gui::Text(text::kHeldHotKey)
                                                : gui::Text(text::kNoSuchHotKey);
    failures.push_back(gui::Text(text::kCannotDefineHotKey, line) + ": " + why);
    CErrorLog::Instance().Report(status, failures.back());
  }
  if (!failures.empty()) {
    CErrorLog::Instance().ShowErrorDialog(gui::Text(text::kCannotDefineHotKeys, failures.size()) +
                                          "\r\n\r\n" + kernel::Join(failures, "\r\n"));
  }
}

// The server may hand its clients the list of servers to use from their next start on.
void CStatusManager::SynchroniseServerList(Layers& layers) {
  CIniEnv::Lines wanted, present;
  layers.top->ExchangeStringList("Sync_ServerList", {}, wanted);
  layers.top->ExchangeStringList("ServerAddress", {}, present);
  if (wanted.empty() || wanted == present) return;

  CIniFile& file = layers.program_file;
  ThrowIfError(file.WriteStringList("ServerAddress", wanted), text::kCannotUpdateConfiguration);
  file.SaveReadOnly();
}

void CStatusManager::KeepChoices(const std::string& data_set, int engine) {
  if (!data_set.empty() && !kernel::EqualNoCase(data_set, stand_in_)) {
    own_data_set_ = data_set;
    own_engine_ = engine;
    stand_in_.clear();
  }
  if (started_) SaveUiSettings();
}

void CStatusManager::SaveUiSettings() {
  const CUnivState& state = bridge_.State();
  choices_.SetMode(IniMode::kStore);
  choices_.SetSection(KXKernelSection());
  choices_.SetIniFlags(kIniPlainKeysToo);
  auto store = [&](const char* key, int32_t value) { choices_.ExchangeInt(key, 0, value); };

  // An engine that has lost its server knows none of these; the last choices then stay.
  if (!data_set_.code.empty() && state.engine != 0) {
    store("TDThreshold", state.GetOption(KX_OPTION_THRESHOLD));
    store("TDMode", std::max(state.GetOption(kOptionTypedownMode), 1));
    store("UPISearchIntensity", state.GetOption(KX_OPTION_INTENSITY));
    if (!own_data_set_.empty()) {
      choices_.ExchangeString("UIDatabase", "", own_data_set_);
      store("UIEngine", own_engine_);
    }
  }
  for (const char* key : {"TDPreferredFor", "SLPreferredFor"}) {
    ThrowIfError(choices_.WriteString(key, nullptr), text::kCannotUpdateConfiguration);
  }
  choices_.ExchangeBool("UIShowToolBar", true, settings_.show_toolbar);
  choices_.ExchangeBool("UIShowPartialAddress", true, settings_.show_partial_address);
  choices_.ExchangeBool("UIShowMenu", true, settings_.show_menu);
  choices_.Save();
}

KXIni CStatusManager::EngineConfiguration() const {
  return kernel::IniFromText(engine_configuration_.text ? kernel::IniToText(engine_configuration_)
                                                        : "");
}

void CStatusManager::AttachDialog(CZimDlg* dialog) {
  {
    std::lock_guard guard(dialog_lock_);
    dialog_ = dialog;
  }
  if (dialog == nullptr) return;
  CUnivState known = bridge_.State();
  OnStateChanged(known);
  bridge_.Refresh();
  bridge_.DispatchPending();
}

void CStatusManager::OnStateChanged(CUnivState& state) {
  CTokeniser active(state.active_line);
  data_set_ = {active.Field(0), active.Field(1), active.Field(2)};
  std::erase_if(state.engines,
                [&](const XEngineInfo& engine) { return !IsEngineSelectable(engine.number); });
  if (state.engine == KX_ENGINE_TYPEDOWN) state.ClearOptionBits(~0);

  if (dialog_ != nullptr) dialog_->OnStateChanged(state);
}

void CStatusManager::OnOneLineAddress(const std::string& text) {
  if (dialog_ != nullptr) dialog_->ShowOneLineAddress(text);
}

void CStatusManager::OnMessagePosted() {
  std::lock_guard guard(dialog_lock_);
  if (dialog_ != nullptr) dialog_->OnMessagePosted();
}

void CStatusManager::ReportError(KXStatus code, const std::string& text, bool show) {
  CErrorLog::Instance().Report(code, text, show);
  if (code != kOutOfMemory) return;
  gui::Tell(dialog_, gui::QtText(text::kOutOfMemoryShuttingDown), gui::Tone::kError);
  if (dialog_ != nullptr) dialog_->Exit();
}

// Waits until the engine is idle and every report of it is taken, so that none of them is blamed on
// a later request. Gives the code of the last.
KXStatus CStatusManager::Settle() {
  for (KXStatus last = 0;;) {
    try {
      // A server that hangs takes half a minute to give up.
      const uint32_t pause = reconnecting_ ? kBetweenEvents : CThreadMessageSwitch::kForever;
      while (!bridge_.WaitForCore(pause)) {
        QCoreApplication::processEvents();
        if (is_ending_) return last;
      }
      bridge_.DispatchPending();
      return last;
    } catch (const COrvoException& error) {
      last = error.Code();
    }
  }
}

// The code is what the status bar will show.
KXStatus CStatusManager::Reconnect(KXStatus code) {
  try {
    bridge_.Reset(code);
  } catch (const COrvoException& error) {
    return error.Code();
  }
  return Settle();
}

void CStatusManager::ConnectionLost(KXStatus code, const std::string& text) {
  if (reconnecting_ || is_ending_ || dialog_ == nullptr) return;
  const QScopedValueRollback only_once(reconnecting_, true);
  if (code == kOutOfMemory) return ReportError(code);
  if (!text.empty()) CErrorLog::Instance().ShowErrorDialog(text);

  const gui::Question again = {.text = gui::QtText(text::kTryToConnectAgain),
                               .answers = {gui::Answer::kYes, gui::Answer::kNo}};
  const auto is_on_show = [this] { return dialog_->isVisible() && !dialog_->isMinimized(); };
  const bool was_on_show = is_on_show();
  Settle();
  for (;;) {
    {
      const gui::WaitCursor waiting;
      dialog_->repaint();
      code = Reconnect(code);
    }
    const bool is_put_away = was_on_show && !is_on_show();
    if (code == 0 || is_put_away || is_ending_) break;
    if (gui::Ask(dialog_, again) == gui::Answer::kNo) {
      dialog_->Close();
      Settle();
      break;
    }
  }
  CErrorLog::Instance().Clear();
}
