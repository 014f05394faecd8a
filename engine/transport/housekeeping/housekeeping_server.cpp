#include "engine/transport/housekeeping/housekeeping_server.h"

#include <algorithm>
#include <set>
#include <string>
#include <string_view>

#include "engine/transport/housekeeping/data_releases.h"
#include "engine/transport/housekeeping/data_set_loader.h"
#include "engine/transport/housekeeping/messages.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/housekeeping/transfer_form.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/system_info.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using namespace housekeeping;

namespace {

constexpr uint32_t kSettingsForm = 3;  // the parameter of replies that hold settings

// What is kept for each client.
struct HKGConnectionContext {
  std::shared_ptr<const HKSDataEnvironment> environment;
};

HKGConnectionContext& HKGGetContext(COMConnection& client) {
  auto context = client.UserData<HKGConnectionContext>();
  if (context == nullptr) {
    context = std::make_shared<HKGConnectionContext>();
    client.SetUserData(context);
  }
  return *context;
}

uint32_t Id(std::string_view text, uint32_t start = 0xFFFFFFFF) {
  return KXCrc32Update(start, text.data(), text.size());
}

// Sends the id of a content and, unless its receiver holds it already, the content itself.
template <typename Write>
KXStatus SendContent(COMReply reply, uint32_t id, ByteReader& held_ids, Write&& write) {
  bool held = false;
  for (uint16_t left = held_ids.U16(); left > 0 && held_ids.Ok(); --left) {
    held = held_ids.U32() == id || held;
  }
  if (!held_ids.Ok()) return KXReportError(transport::kMalformedMessage, "Ids of held contents");
  ByteWriter content;
  content.U32(id);
  if (!held) write(content);
  reply.bytes = content.View();
  return COMDispatch(reply);
}

KXStatus HKGServeDataSetSettings(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  const std::string name(in.Text().substr(0, kLongestName));
  if (!in.Ok()) return KXReportError(transport::kMalformedMessage, "Name of a data set");
  const auto environment = HKGConnectionEnvironment(client);
  const HKHDataSet* set = environment == nullptr
                              ? nullptr
                              : HKHFindDataSetInList(name, HKHDataSet::kBase, environment->sets);
  if (set == nullptr) {
    const std::string detail = "HKG: Unable to retreive data environment. Set '" +
                               kernel::Printable(name) + "' is not recognised.";
    return KXReportError(kUnknownDataSet, detail.c_str());
  }
  return SendContent({.connection = &client, .code = kDataReply, .parameter = kSettingsForm},
                     Id(set->date_text, Id(set->name)), in,
                     [&](ByteWriter& out) { HKSWriteSettings(set->served_settings, out); });
}

KXStatus HKGServeDataDetails(COMConnection& client, const COMMessage& request) {
  const auto environment = HKGConnectionEnvironment(client);
  if (environment == nullptr) return KXReportError(kNoConfiguration, "No server INI file");
  ByteReader in(request.bytes);
  in.Skip(2);
  return SendContent({.connection = &client, .code = kDataReply, .parameter = request.parameter},
                     Id(environment->key), in, [&](ByteWriter& out) {
                       HKHWriteDataSets(environment->sets, request.parameter, out);
                       HKHWriteDataMaps(environment->maps, out);
                     });
}

KXStatus HKGServeServerConfig(COMConnection& client, const COMMessage& request) {
  const auto environment = HKGConnectionEnvironment(client);
  if (environment == nullptr) {
    return KXReportError(kNoConfiguration, "Missing server configuration file");
  }
  ByteReader in(request.bytes);
  return SendContent(
      {.connection = &client, .code = kServerConfigReply, .parameter = kSettingsForm},
      Id(environment->key), in,
      [&](ByteWriter& out) { HKSWriteSettings(environment->configuration, out); });
}

// Moves the client to the environment that is current after a build, whether that succeeded or not.
KXStatus MoveToCurrent(COMConnection& client, KXStatus build) {
  HKGGetContext(client).environment = HKSAcquireDataEnvironment();
  return build;
}

KXStatus HKGRefresh(COMConnection& client) {
  return MoveToCurrent(client, HKSRefreshDataEnvironment());
}

KXStatus HKGReplaceEnvironment(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  KXIni mappings;
  KXStatus status = HKSReadSettings(in, mappings);
  return status == 0 ? MoveToCurrent(client, HKSReplaceDataEnvironment(mappings)) : status;
}

// The settings that make the server write a file or load code, and those that say where such names
// lead. Layers of settings put prefixes before them, so only the end of a key counts.
constexpr std::string_view kLocalSettings[] = {
    "DPVAPILoc",  "DPVDataLoc", "AuditLog", "AuditMode", "ComponentLog", "LogFile", "EngineLogKey",
    "NetLogging", "ApiFile",    "ApiLog",   "ProgDir",   "HomeDir",      "DataDir"};

bool IsSetting(std::string_view key, std::string_view name) {
  key = kernel::Trim(key);
  return !key.starts_with(';') && key.size() >= name.size() &&
         kernel::EqualNoCase(key.substr(key.size() - name.size()), name);
}

bool IsLocalSetting(std::string_view key) {
  return std::ranges::any_of(kLocalSettings,
                             [key](std::string_view name) { return IsSetting(key, name); });
}

// The files into which layouts have their addresses pasted, by "PasteMode=File +name".
std::vector<std::string> PasteFiles(const KXIni& configuration) {
  const std::string text = kernel::IniToText(configuration);
  std::vector<std::string> files;
  for (const std::string_view line : kernel::Split(text, '\n')) {
    const size_t equals = line.find('=');
    if (equals == line.npos || !IsSetting(line.substr(0, equals), "PasteMode")) continue;
    const std::string_view mode = kernel::Trim(line.substr(equals + 1));
    if (!kernel::StartsWithNoCase(mode, "F")) continue;
    std::string_view name = kernel::Trim(mode.substr(kernel::WordEnd(mode, 0)));
    if (name.starts_with('+')) name.remove_prefix(1);
    files.emplace_back(name);
  }
  return files;
}

// Whether the name can only lead to a text file in the current directory. "!" and "$" stand for
// the home and the data directory.
bool IsPlainTextFile(std::string_view name) {
  const size_t stop = name.find('.');
  return name.find_first_of("/\\:!$") == name.npos &&
         (stop == name.npos || kernel::EqualNoCase(name.substr(stop), ".txt"));
}

// Every capture program that uses a layout overwrites its paste file, with texts that the layout
// chooses too. The editor must be able to set one, but only this machine may aim it anywhere.
KXStatus CheckPasteFiles(const KXIni& current, const KXIni& configuration) {
  const std::vector<std::string> known = PasteFiles(current);
  for (const std::string& name : PasteFiles(configuration)) {
    if (IsPlainTextFile(name) || std::ranges::count(known, name) > 0) continue;
    return KXReportError(kInvalidConfiguration, "The paste file '" + kernel::Printable(name) +
                                                    "' can only be set on the server itself");
  }
  return 0;
}

// One that has lost its closing bracket begins no section.
bool IsHeaderLine(std::string_view line) {
  return line.starts_with('[') && line.find(']') != line.npos;
}

std::string SectionName(std::string_view header) {
  return kernel::Upper(kernel::Trim(header.substr(1, header.rfind(']') - 1)));
}

// Without those that [KXDefault] would lend the section.
std::vector<std::string> OwnLines(KXIni view, const std::string& section, const std::string& key) {
  KXIniSetMode(view, kIniNoDefault);
  return kernel::IniLines(view, section.c_str(), key.c_str());
}

// Replaces what a configuration from another machine says of local settings by what the file says.
// Works on the lines, since a later one of equal keys would count once the first is gone. Each
// setting keeps its place, where a comment may stand before it.
KXStatus KeepLocalSettings(KXIni& current, KXIni& configuration) {
  const std::string text = kernel::IniToText(configuration);
  std::string kept, section;
  std::set<std::string> placed;
  bool dropping = false;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(rest.size(), line.size() + 1));
    if (IsHeaderLine(line)) section = SectionName(line);
    const std::string key(kernel::Trim(line.substr(0, line.find('='))));
    if (!line.starts_with('+')) {
      dropping = IsLocalSetting(key);
      const bool is_first = dropping && placed.insert(section + '=' + kernel::Upper(key)).second;
      const auto lines = is_first ? OwnLines(current, section, key) : std::vector<std::string>();
      if (!lines.empty()) kept.append(key + "=" + kernel::Join(lines, "\n+") + "\n");
    }
    if (!dropping) kept.append(line).append("\n");
  }
  configuration = kernel::IniFromText(kept);

  for (const std::string& name : kernel::IniSections(current)) {
    for (const std::string& key : kernel::IniKeys(current, name.c_str())) {
      if (!IsLocalSetting(key)) continue;
      const auto lines = OwnLines(current, name, key);
      if (OwnLines(configuration, name, key) == lines) continue;
      RETURN_IF_ERROR(kernel::IniSetLines(configuration, name.c_str(), key.c_str(), lines));
    }
  }
  return 0;
}

// The lines before the first section, which do not travel.
std::string OpeningLines(const KXIni& configuration) {
  const std::string text = kernel::IniToText(configuration);
  for (std::string_view line : kernel::Split(text, '\n')) {
    if (IsHeaderLine(line)) return text.substr(0, line.data() - text.data());
  }
  return text;
}

// Nor does a section without a name travel, or one whose name stood in the file before. Nobody
// reads these, but their lines are somebody's work. One goes with the section that hides it.
std::string HiddenSections(const KXIni& current, KXIni& configuration) {
  const std::string text = kernel::IniToText(current);
  std::set<std::string> seen;
  std::string hidden;
  bool keeping = false;
  for (const std::string_view line : kernel::Split(text, '\n')) {
    if (IsHeaderLine(line)) {
      const std::string name = SectionName(line);
      const bool is_repeat = !seen.insert(name).second;
      keeping = name.empty() || (is_repeat && KXIniHasSection(configuration, name.c_str()));
    }
    if (keeping && !line.empty()) hidden.append(line).append("\n");
  }
  return hidden;
}

KXStatus HKGWriteServerConfig(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  KXIni configuration;
  RETURN_IF_ERROR(HKSReadSettings(in, configuration));
  if (kernel::IniSections(configuration).empty()) {
    return KXReportError(transport::kMalformedMessage, "Empty server configuration");
  }
  KXIni current;
  RETURN_IF_ERROR(HKSReadServerConfig(current));
  if (!client.InProcess()) {
    RETURN_IF_ERROR(CheckPasteFiles(current, configuration));
    RETURN_IF_ERROR(KeepLocalSettings(current, configuration));
  }
  return HKSWriteServerConfig(kernel::IniFromText(OpeningLines(current) +
                                                  kernel::IniToText(configuration) +
                                                  HiddenSections(current, configuration)));
}

KXStatus HKGServeSetsFromPath(COMConnection& client, const COMMessage& request) {
  ByteReader in(request.bytes);
  const std::string path(in.Text());
  // The path may get into the log, where a line end would begin a line of the sender's own.
  const bool is_one_line = path.find_first_of("\r\n") == std::string::npos;
  if (!in.Ok() || !is_one_line)
    return KXReportError(transport::kMalformedMessage, "Path of a data set");
  HKHDataSets sets;
  RETURN_IF_ERROR(HKSLoadSetsFromPath(path, sets));
  ByteWriter reply;
  HKHWriteDataSets(sets, request.parameter, reply);
  return COMDispatch(COMReply{.connection = &client,
                              .code = kSetsFromPathReply,
                              .parameter = request.parameter,
                              .bytes = reply.View()});
}

class HKGHandler final : public transport::Handler {
 public:
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    switch (request.code) {
      case kAskDataSetSettings:
        return HKGServeDataSetSettings(client, request);
      case kAskDataDetails:
        return HKGServeDataDetails(client, request);
      case kRefresh:
        return HKGRefresh(client);
      case kAskServerConfig:
        return HKGServeServerConfig(client, request);
      case kWriteServerConfig:
        return HKGWriteServerConfig(client, request);
      case kAskSetsFromPath:
        return HKGServeSetsFromPath(client, request);
      case kReplaceDataMaps:
        return HKGReplaceEnvironment(client, request);
      default:
        return KXReportError(transport::kUnknownMessage);
    }
  }
  KXStatus DescribeApi(COMApiInfo& info) override { return GlueReportFields(info); }
  KXStatus Query(COMQuery& query) override { return HKGReport(query); }
  KXStatus Change(COMChange& change) override { return HKGAct(change); }
};

}  // namespace

KXStatus HKGInit(transport::EndPoint& end_point) {
  return kernel::AtDoor([&] {
    KXRegisterLibrary("KXHKGLD", "1.00", ":1 :1.183-");
    KXStatus status = HKSInit();
    if (status != 0 && status != kFileNotFound && status != kDirectoryNotFound) return status;
    return COMDispatch(COMRegister{.end_point = &end_point,
                                   .first_code = kFirstMessage,
                                   .last_code = kLastMessage,
                                   .handler = std::make_shared<HKGHandler>()});
  });
}

std::shared_ptr<const HKSDataEnvironment> HKGConnectionEnvironment(COMConnection& client) {
  HKGConnectionContext& context = HKGGetContext(client);
  if (context.environment == nullptr) context.environment = HKSAcquireDataEnvironment();
  return context.environment;
}
