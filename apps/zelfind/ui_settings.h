// The settings of the capture program's window, and how they are read from the layers of
// configuration.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CIniEnv;

namespace zelfind {

struct UiSettings {
  // `chain` is the user's layer with all below it, `engine` the engine's configuration alone. Both
  // are in load mode. Throws COrvoException.
  void Read(CIniEnv& chain, CIniEnv& engine);

  bool AllowsEngine(int engine) const;
  bool AllowsAnyEngine() const;
  // The engine to start with in the place of this one; 0 when nothing speaks against it.
  int InitialEngineFor(int engine) const;

  // What the user may choose.
  bool select_toolbar = true, select_menu = true, select_partial_address = true;
  bool select_database = true, select_layout = true, select_language = true;
  bool allow_single_line = true, allow_typedown = true, allow_key_finder = true,
       allow_verification = true;

  // What is shown.
  bool show_help = true, show_toolbar = true, show_menu = true, show_partial_address = true;
  bool show_branding = true, informational_prompts = true;
  std::string title;
  int16_t language = 0;

  // Searching.
  int32_t threshold = 25, search_intensity = 1;
  uint32_t search_delay = 300;  // milliseconds without a key before the text is searched for
  bool accept_unknown_easily = false, connect_on_demand = false;

  std::vector<std::string> hot_keys;
  bool minimise_on_top = false;

  // Read and kept; nothing in this program depends on them.
  bool read_only_address = false, invalidate_ancillary = false, suppress_bad_flags_error = false;
  int disable_parents = 0;
};

}  // namespace zelfind
