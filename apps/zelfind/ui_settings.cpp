#include "apps/zelfind/ui_settings.h"

#include <algorithm>

#include "api/zelcore.h"
#include "apps/zelfind/texts.h"
#include "gui/framework/base/ini_env.h"

namespace zelfind {
namespace {

constexpr uint32_t kShortestDelay = 150, kLongestDelay = 1000;
constexpr IniEnumRow kParentChoices[] = {{0, "None"}, {1, "Current"}, {0, nullptr}};

// Older settings gave the least and the greatest distance of spelling in the place of an intensity.
int32_t IntensityOfDistances(CIniEnv& chain) {
  int32_t least = 0, greatest = 0;
  chain.ExchangeInt("SLMinDist", 0, least);
  chain.ExchangeInt("SLMaxDist", 2, greatest);
  if (greatest == 0) return 0;
  return least < 1 ? 1 : 2;
}

}  // namespace

void UiSettings::Read(CIniEnv& chain, CIniEnv& engine) {
  chain.ExchangeBool("UISelectToolbar", true, select_toolbar);
  chain.ExchangeBool("UISelectMenu", true, select_menu);
  chain.ExchangeBool("UISelectPartialAddress", true, select_partial_address);
  chain.ExchangeBool("UISelectDatabase", true, select_database);
  chain.ExchangeBool("UISelectLayout", true, select_layout);
  chain.ExchangeBool("UISelectLanguage", true, select_language);
  chain.ExchangeBool("UIAllowSingleLine", true, allow_single_line);
  chain.ExchangeBool("UIAllowTypedown", true, allow_typedown);
  chain.ExchangeBool("UIAllowKeyfinder", true, allow_key_finder);
  chain.ExchangeBool("UIAllowVerification", true, allow_verification);
  chain.ExchangeInt("TDThreshold", 25, threshold);
  chain.ExchangeInt("UPISearchIntensity", IntensityOfDistances(chain), search_intensity);

  // What the user may not choose is not taken from the user's earlier choices either.
  (select_toolbar ? chain : engine).ExchangeBool("UIShowToolBar", true, show_toolbar);
  (select_menu ? chain : engine).ExchangeBool("UIShowMenu", true, show_menu);
  (select_partial_address ? chain : engine)
      .ExchangeBool("UIShowPartialAddress", true, show_partial_address);
  chain.ExchangeBool("EnableInformationalPrompts", true, informational_prompts);
  chain.ExchangeBool("UIShowBranding", true, show_branding);
  chain.ExchangeString("UIAppTitle", gui::Text(text::kProgramTitle), title);
  engine.ExchangeShort("Language", 0, language);

  chain.ExchangeStringList("HotKey", {}, hot_keys);
  chain.ExchangeULong("TDSearchDelay", 300, search_delay);
  search_delay = std::clamp(search_delay, kShortestDelay, kLongestDelay);
  chain.ExchangeBool("ReadOnlyAddress", false, read_only_address);
  chain.ExchangeBool("InvalidateAncillary", false, invalidate_ancillary);
  chain.ExchangeBool("MinimiseOnTop", false, minimise_on_top);
  chain.ExchangeEnum("DisableParents", kParentChoices, disable_parents);
  chain.ExchangeBool("SuppressBadConfigFlagsError", false, suppress_bad_flags_error);
  chain.ExchangeBool("AllowAcceptUnknownEasily", false, accept_unknown_easily);
}

bool UiSettings::AllowsEngine(int engine) const {
  switch (engine) {
    case KX_ENGINE_SINGLE_LINE:
      return allow_single_line;
    case KX_ENGINE_TYPEDOWN:
      return allow_typedown;
    case KX_ENGINE_VERIFICATION:
      return allow_verification;
    case KX_ENGINE_KEY_FINDER:
      return allow_key_finder;
    default:
      return false;
  }
}

bool UiSettings::AllowsAnyEngine() const {
  return allow_single_line || allow_typedown || allow_verification || allow_key_finder;
}

int UiSettings::InitialEngineFor(int engine) const {
  if (allow_single_line && allow_typedown && allow_verification && allow_key_finder) return 0;
  constexpr int kInOrderOfPreference[] = {KX_ENGINE_SINGLE_LINE, KX_ENGINE_TYPEDOWN,
                                          KX_ENGINE_KEY_FINDER, KX_ENGINE_VERIFICATION};
  if (std::ranges::count(kInOrderOfPreference, engine) == 0) return 0;
  if (AllowsEngine(engine)) return engine;
  for (const int other : kInOrderOfPreference) {
    if (AllowsEngine(other)) return other;
  }
  return 0;
}

}  // namespace zelfind
