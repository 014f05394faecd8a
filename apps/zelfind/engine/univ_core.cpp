// The thread, the choices of data, engine and layout, and how the state is read from the library.
#include "apps/zelfind/engine/univ_core.h"

#include <algorithm>

#include "api/workers.h"
#include "apps/zelfind/engine/status_line.h"
#include "apps/zelfind/texts.h"
#include "gui/framework/base/exception.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace {

constexpr char kAnyCountry[] = "*";
constexpr char kInstallationsLayout[] = "< Default >";

enum TypedownMode { kEverything, kStreets, kOrganisations, kPostBoxes };

int AllowedMode(int mode, int allowed_modes) {
  if (mode < kEverything || mode > kPostBoxes) return kEverything;
  const bool is_allowed = mode <= kStreets || (allowed_modes & (1 << (mode - 1))) != 0;
  return is_allowed ? mode : kStreets;
}

}  // namespace

CUnivCore::CUnivCore() { CThreadMessageSwitch::Instance().StartReceiverThread(*this, handle_); }

CUnivCore::~CUnivCore() {
  CThreadMessageSwitch& messages = CThreadMessageSwitch::Instance();
  messages.FlushMessages(handle_);
  messages.ReleaseReceiver(handle_);
  messages.WaitForRemoval(handle_);
}

void CUnivCore::ThreadMain() {
  gui::LowerThreadPriority();
  while (CThreadMessageSwitch::Instance().DispatchNext(handle_, CThreadMessageSwitch::kForever)) {
  }
}

void CUnivCore::Open(const std::string& program_file, const std::string& explicit_file,
                     const std::string& section, const std::string& country, bool strict,
                     int engine) try {
  if (explicit_file.empty()) {
    uf_.Open(api::kOpenWithFaultyDefault, program_file, section);
  } else {
    uf_.Open(api::kOpenWithProgramSettings | api::kOpenWithFaultyDefault, explicit_file, section);
  }

  // The engine that was asked for is kept with another country, where that has it.
  // Where only its index is missing or damaged, the country is kept: typedown does without.
  const auto choose_with_any_engine = [&](const std::string& wanted) {
    try {
      Choose(wanted, engine);
    } catch (const COrvoException& failure) {
      const bool may_lack_index =
          failure.Code() == KX_ERR_DATA_UNAVAILABLE && engine != KX_ENGINE_TYPEDOWN;
      if (strict || (failure.Code() != KX_ERR_ENGINE_UNAVAILABLE && !may_lack_index)) throw;
      Choose(wanted, KX_ENGINE_TYPEDOWN);
    }
  };
  try {
    choose_with_any_engine(country);
  } catch (const COrvoException& failure) {
    const bool lacks_server =
        failure.Code() == KX_ERR_CONNECTION_LOST || failure.Code() == KX_ERR_TOO_MANY_CONNECTIONS;
    if (strict || (lacks_server && country.empty())) throw;
    // Whatever is wrong with some data, it keeps nobody from the others.
    std::vector<std::string> others = {kAnyCountry};
    if (!lacks_server) {
      for (const std::string& line : uf_.GetCountries()) {
        others.push_back(CTokeniser(line).Field(0));
      }
    }
    for (size_t i = 0;; ++i) {
      try {
        choose_with_any_engine(others[i]);
        break;
      } catch (const COrvoException&) {
        if (i + 1 == others.size()) throw;
      }
    }
  }

  ThrowIf(state_.data_sets.empty(), kNoDataSetsInstalled, text::kNoInstalledCountries);
  Reset(0);
} catch (COrvoException& failure) {
  failure.Reformat(0, text::kCannotStartEngine);
  throw;
}

void CUnivCore::Choose(const std::string& country, int engine) {
  if (!country.empty()) uf_.SetActiveCountry(country == kAnyCountry ? "" : country);
  if (engine != 0) uf_.SetEngine(engine);
  ReadDatabases();
  UpdateState();
}

void CUnivCore::Close() {
  accepting_ = false;
  if (!uf_.IsOpen()) return;
  EndSearch();
  uf_.Close();
  state_ = {};
}

// What an ended search leaves is no state to start from: typedown, for one, begins with a list. It
// is read when somebody wants to see it, and the connection goes back afterwards.
CUnivState CUnivCore::GetState() {
  if (state_is_blank_ && uf_.IsOpen()) {
    try {
      UpdateState();
      uf_.EndSearch();
      search_is_ended_ = true;
    } catch (const COrvoException&) {
      // The status line tells of it.
    }
  }
  return state_;
}

void CUnivCore::ForgetFailure() {
  const bool is_connected = !state_.prompts.empty() && !state_.prompts.front().prompt.empty();
  if (is_connected) SetStatus(0);
}

KXStatus CUnivCore::ChangeDatabase(const std::string& country, int engine,
                                   const std::string& typed) {
  const std::string country_before = state_.active_country;
  const int engine_before = state_.engine;
  const bool is_other_country = !country.empty() && !kernel::EqualNoCase(country, country_before);
  if (!is_other_country && (engine == 0 || engine == engine_before)) return 0;

  const std::string new_country = is_other_country ? country : "";
  const size_t levels_to_ignore = engine_before == KX_ENGINE_TYPEDOWN ? 1 : 0;
  const std::string search = history_texts_.size() > levels_to_ignore ? history_texts_[0] : typed;
  try {
    SwitchTo(new_country, engine, search);
  } catch (const COrvoException& failure) {
    try {
      if (failure.Code() == KX_ERR_BAD_LAYOUT) {
        uf_.SetActiveLayout(kInstallationsLayout);
        SwitchTo(new_country, engine, search);
      } else {
        SwitchTo(country_before, engine_before, {});
        SetStatus(failure.Code());
        return failure.Code();
      }
    } catch (const COrvoException&) {
      SwitchTo(kAnyCountry, KX_ENGINE_TYPEDOWN, {});
      throw;
    }
  }
  return 0;
}

void CUnivCore::SwitchTo(const std::string& country, int engine, const std::string& typed) {
  EndSearch();
  if (!country.empty()) engine = SwitchCountry(country, engine);
  if (engine != 0) {
    if (!OffersEngine(engine) && !state_.engines.empty()) engine = state_.engines.front().number;
    uf_.SetEngine(engine);
    ThrowIf(uf_.GetEngine() == 0, kCannotChangeEngine, text::kEngineNotFound, engine);
  }
  ReadDatabases();
  UpdateState();

  state_.search_text = typed;
  if (!typed.empty() && IsRefining()) NewSearchText(typed);
}

// One that the country lacks comes back with the next country that has it.
void CUnivCore::ChooseLayout() {
  if (uf_.TryLayout(chosen_layout_) != 0) uf_.SetActiveLayout(kInstallationsLayout);
}

// Engine and layout give way when the new data lack them. Returns the engine to go on with.
int CUnivCore::SwitchCountry(const std::string& country, int engine) {
  uf_.SetActiveCountry(country == kAnyCountry ? "" : country);
  ChooseLayout();
  const KXStatus status = uf_.GetEngines(state_.engines);
  const bool lacks_engine = status == 0 && !uf_.HasEngine(uf_.GetEngine());
  if (lacks_engine || status == KX_ERR_ENGINE_UNAVAILABLE) {
    uf_.SetEngine(KX_ENGINE_TYPEDOWN);
    uf_.GetEngines(state_.engines);
  }
  return engine != 0 ? engine : uf_.GetLayoutInfo().initial_engine;
}

bool CUnivCore::OffersEngine(int engine) const {
  return std::ranges::count(state_.engines, engine, &XEngineInfo::number) != 0;
}

void CUnivCore::SetInitialEngine() {
  ReadDatabases();
  const int engine = state_.layout.initial_engine;
  if (engine == 0 || engine == state_.engine || !OffersEngine(engine)) return;

  const int engine_before = state_.engine;
  try {
    SwitchTo({}, engine, {});
  } catch (const COrvoException& failure) {
    KXReportError(failure.Code(), "Unable to set the InitialEngine");
    SwitchTo({}, engine_before, {});
  }
}

void CUnivCore::SetEngineOption(int option, int value) {
  uf_.SetEngineOption(option, value);
  // Typedown refuses a mode that the level stepped into does not have.
  const bool is_mode = state_.engine == KX_ENGINE_TYPEDOWN && option == kOptionTypedownMode;
  while (is_mode && uf_.GetEngineOption(option) != value && !state_.history.empty()) {
    StepOut(1);
    uf_.SetEngineOption(option, value);
  }
  UpdateState();
}

// The name may be any window's title. One that stayed with the library unchecked would make every
// later call fail.
KXStatus CUnivCore::SetLayout(const std::string& name, std::string* objection) {
  const std::string before = state_.layout.name;
  const KXStatus result = uf_.TryLayout(name, objection);
  if (result != 0) {
    uf_.SetActiveLayout(before);
  } else if (state_.HasFinalAddress()) {
    if (editor_.LinesChanged()) edited_in_[before] = editor_;
    FormatFinalAddress();
    const auto edited = edited_in_.extract(editor_.Layout().name);
    if (!edited.empty()) editor_ = edited.mapped();
  }
  UpdateState();
  if (result == 0) chosen_layout_ = state_.layout.name;
  return result;
}

void CUnivCore::ReadDatabases() {
  state_.data_sets = uf_.GetCountries();
  state_.active_country = uf_.GetActiveCountry();
  const auto active = std::ranges::find_if(state_.data_sets, [this](const std::string& line) {
    return kernel::EqualNoCase(CTokeniser(line).Field(0), state_.active_country);
  });
  state_.active_line = active != state_.data_sets.end() ? *active : "";
  state_.engines.clear();
  if (!state_.active_country.empty()) uf_.GetEngines(state_.engines);
}

void CUnivCore::UpdateState() {
  try {
    state_.engine = uf_.GetEngine();
    // The prompt comes first: asking for it connects, and begins typedown's search.
    state_.prompts = uf_.GetPrompt();
    state_is_blank_ = search_is_ended_ = false;
    ReadOptions();
    ReadSearch();
    ReadAddress();
  } catch (const COrvoException& failure) {
    ShowFailure(failure.Code());
    uf_.EndSearch();
    throw;
  }
  SetStatus(0);
}

void CUnivCore::ReadOptions() {
  for (const int option : {int{KX_OPTION_THRESHOLD}, int{KX_OPTION_TIMEOUT},
                           int{KX_OPTION_INTENSITY}, kOptionTypedownMode, kOptionTypedownModes}) {
    state_.options[static_cast<size_t>(option)] = uf_.GetEngineOption(option);
  }
  int& mode = state_.options[kOptionTypedownMode];
  const int allowed = AllowedMode(mode, state_.options[kOptionTypedownModes]);
  if (allowed != mode) uf_.SetEngineOption(kOptionTypedownMode, mode = allowed);
}

void CUnivCore::ReadSearch() {
  const CUnivUF::SearchStatus status = uf_.GetSearchStatus();
  state_.potential_count = status.potential;
  state_.search_flags = status.flags;
  state_.verification_level = uf_.GetVerificationLevel();
  state_.pick_list.clear();
  for (int i = 0; i < status.count; ++i) state_.pick_list.push_back(uf_.GetResult(i));
  const bool is_chosen = state_.selected_index >= 0 && state_.selected_index < status.count;
  if (!is_chosen) state_.selected_index = state_.MeantEntry(refine_text_);
  zelfind::SayIfTimeWasShort(state_);
}

void CUnivCore::ReadAddress() {
  if (!state_.HasFinalAddress()) editor_.LoadLayout(uf_.GetLayoutInfo());
  // The confirmation is said once. Whatever follows it may be an edit, for which it does not hold.
  if (state_.status_text.find(gui::Text(text::kSayDpvValidated)) != std::string::npos) {
    editor_.ClearResultFlags(KX_FORMAT_DPV_CHECKED | KX_FORMAT_DPV_CONFIRMED);
  }
  editor_.ExportLines(state_.final_address, state_.result_flags);
  state_.layout = editor_.Layout();
  state_.edits = editor_.LinesChanged() ? CUnivState::Edits::kShown
                 : edited_in_.empty()   ? CUnivState::Edits::kNone
                                        : CUnivState::Edits::kInOtherLayout;
  state_.status_flags &= ~kStatusEdited;
  if (editor_.WordsChanged()) state_.status_flags |= kStatusEdited;
}

void CUnivCore::SetStatus(KXStatus code) {
  const zelfind::StatusLine line = code != 0
                                       ? zelfind::StatusLine{KXErrorText(code), kStatusWarning}
                                       : zelfind::StatusLineOf(state_);
  state_.status_text = line.text;
  state_.status_flags = (state_.status_flags & ~kStatusSeverity) | line.severity;
}

// An empty prompt tells the window that there is no engine to type for.
void CUnivCore::ShowFailure(KXStatus code) {
  ClearSearchState();
  state_is_blank_ = false;
  state_.prompts = {XPromptLine()};
  SetStatus(code);
}
