#include "apps/zelsetup/model/options.h"

#include <algorithm>

#include "apps/zelsetup/model/section_keys.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

// By Engine.
constexpr const char* kEngineNames[] = {"", "Singleline", "Typedown", "Keyfinder", "Verification"};

constexpr char kLegacyModeKey[] = "TDLegacyMode";

// Calls `visit` with each key that holds one member, in the order in which they are written.
template <typename Options, typename Visit>
void ForEachOption(Options& options, Visit visit) {
  visit("UIShowMenu", options.show_menu);
  visit("UIShowToolBar", options.show_toolbar);
  visit("UIShowPartialAddress", options.show_partial_address);
  visit(kLegacyModeKey, options.typedown_legacy_mode);
  visit("UISelectMenu", options.select_menu);
  visit("UISelectToolbar", options.select_toolbar);
  visit("UISelectPartialAddress", options.select_partial_address);
  visit("UISelectLayout", options.select_layout);
  visit("UISelectLanguage", options.select_language);
  visit("UISelectDatabase", options.select_database);
  visit("UIAllowTypedown", options.allow_typedown);
  visit("UIAllowSingleLine", options.allow_single_line);
  visit("UIAllowKeyfinder", options.allow_key_finder);
  visit("UIAllowVerification", options.allow_verification);
  visit("DirectSearch", options.popup.direct_search);
  visit("DirectAccept", options.popup.direct_accept);
  visit("PasteQuery", options.popup.paste_query);
  visit("Language", options.language);
  visit("InitialEngine", options.popup.initial_engine);
  visit("MailServer", options.mail_server);
  visit("ServerEmail", options.server_email);
  visit("AutoLogDiscrepancy", options.auto_log_discrepancy);
  visit("DiscrepancyLog", options.discrepancy_log);
  visit("AutoEmailDiscrepancy", options.auto_email_discrepancy);
  visit("DiscrepancyEmail", options.discrepancy_email);
}

void ParseOption(const std::string& value, bool& member) { member = kernel::IsTrue(value); }
void ParseOption(const std::string& value, std::string& member) { member = value; }
void ParseOption(const std::string& value, Engine& member) { member = EngineNamed(value); }
void ParseOption(const std::string& value, uint16_t& member) {
  member = static_cast<uint16_t>(kernel::ToLong(value));
}

std::string OptionText(bool member) { return member ? "Yes" : "No"; }
std::string OptionText(const std::string& member) { return member; }
std::string OptionText(Engine member) { return EngineName(member); }
std::string OptionText(uint16_t member) { return std::to_string(member); }

std::vector<std::pair<std::string, std::string>> OptionTexts(const GeneralOptions& options) {
  std::vector<std::pair<std::string, std::string>> texts;
  ForEachOption(options, [&](const char* key, const auto& member) {
    texts.emplace_back(key, OptionText(member));
  });
  return texts;
}

KXStatus WriteQueryLines(const Lines& lines, SectionKeys& keys) {
  RETURN_IF_ERROR(keys.Set(kQueryCountKey, {std::to_string(lines.size())}));
  for (size_t i = 0; i < lines.size(); ++i) {
    RETURN_IF_ERROR(keys.Set(QueryLineKey(i), {ValueOfKeys(lines[i])}));
  }
  return 0;
}

}  // namespace

const char* EngineName(Engine engine) {
  const auto index = static_cast<size_t>(engine);
  return index < std::size(kEngineNames) ? kEngineNames[index] : "";
}

Engine EngineNamed(std::string_view name) {
  for (size_t index = 1; index < std::size(kEngineNames); ++index) {
    if (kernel::StartsWithNoCase(name, {kEngineNames[index], 1})) return static_cast<Engine>(index);
  }
  return Engine::kNone;
}

std::string QueryLineKey(size_t index) { return "PasteQueryLine" + std::to_string(index + 1); }

Lines ReadQueryLines(const std::function<std::string(const std::string& key)>& value_of) {
  // More lines than this are taken for damage, and not looked for.
  constexpr int32_t kMostQueryLines = 1000;
  const int32_t count = std::min(kernel::ToLong(value_of(kQueryCountKey)), kMostQueryLines);
  Lines lines;
  for (int32_t i = 0; i < count; ++i) {
    std::string line = KeysOfValue(value_of(QueryLineKey(i)));
    if (!line.empty()) lines.push_back(std::move(line));
  }
  return lines;
}

GeneralOptions ReadOptions(const KXIni& configuration) {
  SectionKeys keys(configuration, kDefaultSection);
  GeneralOptions options;
  ForEachOption(options, [&](const char* key, auto& member) {
    if (const std::string value = keys.Text(key); !value.empty()) ParseOption(value, member);
  });
  if (options.popup.paste_query) {
    options.popup.query_lines =
        ReadQueryLines([&](const std::string& key) { return keys.Text(key); });
  }
  options.hot_key = ReadHotKey(configuration, {}, {});
  return options;
}

KXStatus WriteOptions(const GeneralOptions& options, const KXIni& configuration) {
  SectionKeys keys(configuration, kDefaultSection);
  const GeneralOptions before = ReadOptions(configuration);
  if (options.hot_key != before.hot_key) {
    RETURN_IF_ERROR(WriteHotKey(configuration, {}, {}, options.hot_key));
  }

  const auto texts = OptionTexts(options), texts_before = OptionTexts(before);
  for (size_t i = 0; i < texts.size(); ++i) {
    const auto& [key, value] = texts[i];
    const bool goes = key == kLegacyModeKey && !options.typedown_legacy_mode;
    if (texts[i] == texts_before[i] && (goes || keys.Has(key))) continue;
    RETURN_IF_ERROR(keys.Set(key, goes ? Lines() : Lines{value}));
  }

  // The lines of a query that is switched off were not read. They stay until others replace them.
  const bool query_differs = options.popup.query_lines != before.popup.query_lines ||
                             (options.popup.paste_query && !before.popup.paste_query);
  if (!query_differs && keys.Has(kQueryCountKey)) return 0;
  return WriteQueryLines(options.popup.query_lines, keys);
}

}  // namespace zelsetup
