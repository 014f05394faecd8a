// The component log: for each component of the suite a level, which says how much it tells, and
// routes, which say where its lines go. Levels are asked on hot paths and therefore stand in one
// table of bytes; everything else happens only once a line is written.
#include <algorithm>
#include <array>
#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <vector>

#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/audit_log.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr uint32_t kComponents = 10000;  // numbers above share the last place
constexpr uint32_t kAllComponents = UINT32_MAX;

constexpr struct {
  const char* name;
  uint32_t component;
} kComponentNames[] = {
    {"KXTCP", kComponentTcp},
    {"KXTCPSocket", kComponentTcpSocket},
    {"KXTCPSend", kComponentTcpSend},
    {"KXTCPReceive", kComponentTcpReceive},
    {"KXTCPHostNames", kComponentTcpHostNames},
    {"KXCOMCONNSTATUS", KXCOMCONNSTATUS},
    {"KXUPIDATA", KXUPIDATA},
    {"KXUPICONNECTION", KXUPICONNECTION},
    {"KXUPIRESOURCES", KXUPIRESOURCES},
    {"KXUPISERVER", KXUPISERVER},
    {"KXUPISEARCH", KXUPISEARCH},
    {"KXUPIMEMORY", KXUPIMEMORY},
};

// Tags of lines whose component has a number of its own; any other tag is its component.
constexpr struct {
  uint32_t tag, component;
} kTags[] = {
    {2454, KXCOMCONNSTATUS},  {9502, KXUPIDATA},           {9503, KXUPICONNECTION},
    {9504, KXUPIRESOURCES},   {9505, KXUPISERVER},         {9507, KXUPISEARCH},
    {9509, KXUPIMEMORY},      {8850, kComponentKeyFinder}, {8881, kComponentKeyFinder},
    {4550, kComponentSagora}, {4552, kComponentSagora},
};

constexpr struct {
  char letter;
  uint32_t route;
} kRoutes[] = {
    {'L', kernel::kToLog},
    {'C', kernel::kToConsole},
    {'B', kernel::kToCallback},
    {'A', kernel::kToAudit},
};

struct Rule {
  uint8_t level = 0;
  uint32_t routes = kernel::kToLog;
};

struct ComponentLog {
  std::mutex mutex;
  std::map<uint32_t, Rule> configured;     // by the setting ComponentLog
  std::map<uint32_t, uint8_t> programmed;  // by KXComponentSetLevel, which settings do not change

  const Rule& RuleOf(uint32_t component) const;
  void FillTable();
};

std::array<std::atomic<uint8_t>, kComponents> levels;

ComponentLog& TheComponentLog() { return kernel::OfProcess<ComponentLog>(); }

const Rule& ComponentLog::RuleOf(uint32_t component) const {
  static constexpr Rule kSilent;
  auto rule = configured.find(component);
  if (rule == configured.end()) rule = configured.find(kAllComponents);
  return rule == configured.end() ? kSilent : rule->second;
}

void ComponentLog::FillTable() {
  std::vector<uint8_t> fresh(kComponents, RuleOf(kAllComponents).level);
  auto place = [&](uint32_t component) -> uint8_t& {
    return fresh[std::min(component, kComponents - 1)];
  };
  for (const auto& [component, rule] : configured) {
    if (component != kAllComponents) place(component) = rule.level;
  }
  for (const auto& [component, level] : programmed) place(component) = level;
  for (uint32_t i = 0; i < kComponents; ++i) levels[i].store(fresh[i], std::memory_order_relaxed);
}

uint8_t LevelFrom(uint32_t level) { return static_cast<uint8_t>(std::min(level, 255U)); }

std::optional<uint32_t> ComponentNumber(std::string_view name) {
  if (name == "*") return kAllComponents;
  for (const auto& known : kComponentNames) {
    if (kernel::EqualNoCase(known.name, name)) return known.component;
  }
  bool number = !name.empty() && name.find_first_not_of("0123456789") == std::string_view::npos;
  return number ? std::optional<uint32_t>(kernel::ToLong(name)) : std::nullopt;
}

// One line of the setting: component,level[,routes], e.g. "KXUPIDATA,2,LA".
void AddRule(std::string_view line, std::map<uint32_t, Rule>* rules) {
  std::vector<std::string_view> parts = kernel::Split(line, ',');
  if (parts.empty()) return;
  std::optional<uint32_t> component = ComponentNumber(parts[0]);
  if (!component || parts.size() < 2) {
    KXLogMessage(kernel::Format("! ComponentLog: '%s' is no component with its level",
                                kernel::Printable(line).c_str())
                     .c_str());
    return;
  }
  Rule rule;
  rule.level = LevelFrom(static_cast<uint32_t>(std::max(kernel::ToLong(parts[1]), 0)));
  if (parts.size() > 2) {
    rule.routes = 0;
    for (const auto& known : kRoutes) {
      if (kernel::Upper(parts[2]).find(known.letter) != std::string::npos) {
        rule.routes |= known.route;
      }
    }
  }
  (*rules)[*component] = rule;
}

uint32_t ComponentOfTag(uint32_t tag) {
  for (const auto& known : kTags) {
    if (known.tag == tag) return known.component;
  }
  return tag;
}

KXStatus ForgetLevels(int) {
  ComponentLog& log = TheComponentLog();
  std::lock_guard guard(log.mutex);
  log.configured.clear();
  log.programmed.clear();
  log.FillTable();
  return 0;
}

// All levels end with the kernel's run, or its next one would go on tracing what this one did.
void ForgetLevelsAtStop() {
  static KXHookNode<KXStopHandler> stop;
  KXHookRegister(KXChainStop(), stop, ForgetLevels);
}

}  // namespace

KXStatus kernel::LogSettings(const KXIni* given, KXIni* view) {
  KXStatus status = 0;
  if (given != nullptr) {
    *view = *given;
  } else if (*KXKernelIniFile() != '\0') {
    status = KXIniOpen(*view, KXKernelIniFile());
  }
  KXIniSetMode(*view, 0);
  KXIniSetKeyPrefix(*view, nullptr);
  return status == kFileNotFound ? 0 : status;
}

bool KXComponentLogLevel(uint32_t component, uint32_t level) {
  return levels[std::min(component, kComponents - 1)].load(std::memory_order_relaxed) >= level;
}

KXStatus KXComponentSetLevel(uint32_t component, uint32_t level) {
  ForgetLevelsAtStop();
  ComponentLog& log = TheComponentLog();
  std::lock_guard guard(log.mutex);
  log.programmed[component] = LevelFrom(level);
  log.FillTable();
  return 0;
}

KXStatus KXComponentLogConfig(KXIni* ini) {
  KXIni settings;
  KXStatus status = kernel::LogSettings(ini, &settings);
  if (status < 0) return status;

  bool found = false;
  kernel::IniValue(settings, KXRunTimeSection(), "ComponentLog", {}, &found);
  if (found) {
    std::map<uint32_t, Rule> rules;
    for (const std::string& line : kernel::IniLines(settings, KXRunTimeSection(), "ComponentLog")) {
      AddRule(line, &rules);
    }
    ForgetLevelsAtStop();
    ComponentLog& log = TheComponentLog();
    std::lock_guard guard(log.mutex);
    log.configured = std::move(rules);
    log.FillTable();
  }
  return kernel::ConfigureAudit(settings);
}

void KXComponentLog(uint32_t tag, const char* text, const char* detail) try {
  uint32_t component = ComponentOfTag(tag);
  uint32_t routes;
  {
    ComponentLog& log = TheComponentLog();
    std::lock_guard guard(log.mutex);
    routes = log.RuleOf(component).routes;
  }
  if (component == 0) routes |= kernel::kToLog;
  std::string line = kernel::OrEmpty(text);
  if (detail != nullptr) line.append(" ").append(kernel::Printable(detail));
  if ((routes & kernel::kToAudit) != 0) kernel::AuditLine(line);
  if ((routes & ~kernel::kToAudit) != 0) kernel::LogLine(line, routes);
} catch (const std::bad_alloc&) {
  // The work that logs goes on.
}
