// The program-wide options of section KXDefault.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "apps/zelsetup/model/key_sequence.h"
#include "kernel/ini/ini.h"

namespace zelsetup {

// These are the editor's own numbers, not those of the library.
enum class Engine : uint16_t {
  kNone = 0,
  kSingleLine = 1,
  kTypedown = 2,
  kKeyFinder = 3,
  kVerification = 4,
};
const char* EngineName(Engine engine);
// Only the first letter counts.
Engine EngineNamed(std::string_view name);

// What happens when a hot key brings the capture program up. Each layout has its own too.
struct PopupOptions {
  bool paste_query = false;
  bool direct_search = false;
  bool direct_accept = false;
  Engine initial_engine = Engine::kNone;
  std::vector<std::string> query_lines;

  friend bool operator==(const PopupOptions&, const PopupOptions&) = default;
};

inline constexpr char kQueryCountKey[] = "PasteQueryLen";
// "PasteQueryLine1" for index 0.
std::string QueryLineKey(size_t index);
// Empty lines are dropped.
std::vector<std::string> ReadQueryLines(
    const std::function<std::string(const std::string& key)>& value_of);

struct GeneralOptions {
  // Whether a setting that the automatic reports need is missing.
  bool LacksLogFile() const { return auto_log_discrepancy && discrepancy_log.empty(); }
  bool LacksMailSettings() const {
    return auto_email_discrepancy &&
           (discrepancy_email.empty() || server_email.empty() || mail_server.empty());
  }

  bool show_menu = true, show_toolbar = true, show_partial_address = true;
  bool typedown_legacy_mode = false;
  bool select_menu = true, select_toolbar = true, select_partial_address = true;
  bool select_layout = true, select_language = true, select_database = true;
  bool allow_typedown = true, allow_single_line = true, allow_key_finder = true;
  bool allow_verification = true;
  PopupOptions popup;
  HotKey hot_key;
  uint16_t language = 44;
  bool auto_log_discrepancy = false, auto_email_discrepancy = false;
  std::string mail_server, server_email, discrepancy_log, discrepancy_email;

  friend bool operator==(const GeneralOptions&, const GeneralOptions&) = default;
};

GeneralOptions ReadOptions(const KXIni& configuration);
// Writes the keys that differ from what the configuration says, and those that it lacks.
[[nodiscard]] KXStatus WriteOptions(const GeneralOptions& options, const KXIni& configuration);

}  // namespace zelsetup
