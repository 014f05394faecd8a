#include "apps/zelmigrate/conversion/settings.h"

#include <algorithm>

#include "gui/framework/paste/key_parser.h"
#include "gui/framework/paste/unknown_keys.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

// With what is written for an empty or missing one; null: nothing is.
constexpr std::pair<const char*, const char*> kPasteKeys[] = {
    {"PasteMode", "Keypress"}, {"PasteAnsi", nullptr}, {"PasteQuery", nullptr}, {"PasteSpeed", "0"},
    {"PasteKeyBegin", ""},     {"PasteKeyEnd", ""},    {"PasteHeader", ""},     {"PasteFooter", ""},
    {"PasteLine", ""},         {"PasteSelect", ""},
};

// The old programs counted one line of their own before the address, and two more behind it.
constexpr int kOldLinesBeforeAddress = 1;
constexpr int kOldLinesBeforeAddenza = 3;

constexpr std::pair<const char*, const char*> MIGSettingsRenameTable[] = {
    {"MinimiseOnTop", "MinimiseOnTop"},
    {"PasteServer", "PasteServer"},
    {"LayoutButton", "UISelectLayout"},
    {"HelpButton", "UIShowHelp"},
    {"MaxPostcodes", "SLMaxMatches"},
    {"SearchTimeout", "EngineTimeout"},
    {"SessionConnectTimeout", "ConnectionTimeout"},
    {"SessionTimeLimit", "TransactionTimeout"},
};

// Its first line is the program's own key; each further one brings a layout: "ALT+U [Main,GBR]".
constexpr char kHotKey[] = "Hotkey";
constexpr char kUsualHotKey[] = "ALT+Q";

void MIGAddHotKey(Layout& layout, const std::string& key, std::vector<std::string>& hot_keys) {
  const std::string entry = key + " [" + layout.new_section + "," + layout.prefix + "]";
  if (hot_keys.empty()) hot_keys.emplace_back();
  // A file that is imported again has left its entry already.
  if (std::ranges::count(hot_keys, entry) == 0) hot_keys.push_back(entry);
  layout.log.Write("\n\nNOTE: Layout specific hotkey added -- \"" + key + "\"");

  for (const std::string& other : hot_keys) {
    if (other == entry || !kernel::StartsWithNoCase(other, key + " ")) continue;
    layout.log.Warning("This hotkey belongs to another layout too: \"" + other +
                       "\"\n               The last one in the list of hotkeys gets it.");
  }
}

KXStatus ConvertHotKey(Layout& layout) {
  const std::vector<std::string> before =
      kernel::IniLines(layout.output, KXDefaultSection(), kHotKey);
  std::vector<std::string> hot_keys = before;
  const bool is_default_layout = layout.new_section == KXDefaultSection();
  if (is_default_layout && hot_keys.empty()) hot_keys.emplace_back(kUsualHotKey);

  std::string key = layout.Read(kHotKey);
  const ReplayKeyCode code = gui::KeyParser::OfAnyKeyboard().Parse(key);
  if (!key.empty() && code == 0) {
    layout.log.Error("This hotkey is not known, and has been left out: \"" + key + "\"");
    key.clear();
  }
  const bool is_new = !key.empty() && (hot_keys.empty() || !kernel::EqualNoCase(key, hot_keys[0]));
  if (is_new && is_default_layout) {
    layout.log.Warning("A new default hotkey has been set in the output file: \"" + key +
                       "\" (old key: \"" + hot_keys[0] + "\")");
    hot_keys[0] = key;
  } else if (is_new) {
    MIGAddHotKey(layout, key, hot_keys);
  }

  if (is_new && desktop::IsNeededInPrograms(code)) {
    layout.log.Warning("Other programs need this hotkey, and no longer get it: \"" + key + "\"");
  }

  if (hot_keys == before) return 0;
  const KXStatus status = kernel::IniSetLines(layout.output, KXDefaultSection(), kHotKey, hot_keys);
  if (status != 0) {
    layout.log.Error(
        "Internal error trying to create Hotkey list.\n"
        "               These will need to be set manually.");
  }
  return status;
}

void CopyKeys(Layout& layout, const std::string& old_key, const std::string& key,
              const char* fallback) {
  layout.Copy(old_key, key, fallback);
  for (const std::string& line :
       kernel::IniLines(layout.input, layout.old_section.c_str(), old_key.c_str())) {
    for (const std::string& name : gui::UnknownNamesIn(line)) {
      layout.log.Warning("There is no key {" + name + "}, so nothing will be pressed for it: \"" +
                         key + "=" + line + "\"");
    }
  }
}

}  // namespace

void MIGConvertPasteKeys(Layout& layout) {
  for (const auto& [key, fallback] : kPasteKeys) CopyKeys(layout, key, key, fallback);

  for (int line = 1; line <= layout.address_lines + layout.addenza_lines; ++line) {
    const int old_line =
        line + (line <= layout.address_lines ? kOldLinesBeforeAddress : kOldLinesBeforeAddenza);
    for (const char* key : {"PasteSelect", "PasteLine", "PasteIgnore"}) {
      CopyKeys(layout, key + std::to_string(old_line), key + std::to_string(line), "");
    }
  }
}

KXStatus MIGConvertSettings(Layout& layout) {
  for (const auto& [old_key, new_key] : MIGSettingsRenameTable) {
    const std::string value = layout.Read(old_key);
    if (!value.empty()) layout.WriteSetting(new_key, {value});
  }
  if (layout.Has("SessionNagle")) {
    layout.WriteSetting("SocketTCPNoDelay", {layout.IsOn("SessionNagle") ? "No" : "Yes"});
  }
  return ConvertHotKey(layout);
}

}  // namespace migration
