#include "api/instance/system_commands.h"

#include "kernel/list.h"
#include "kernel/program/system_info.h"

namespace api {

std::optional<std::string_view> CommandWord(std::string_view text, std::string_view prefix,
                                            char delimiter) {
  text.remove_prefix(std::min(text.find_first_not_of(delimiter), text.size()));
  if (prefix.empty() || !kernel::StartsWithNoCase(text, prefix)) return {};
  text.remove_prefix(prefix.size());
  if (!text.starts_with(':')) return {};
  text.remove_prefix(1);
  return text.substr(0, text.find(delimiter));
}

KXStatus RunSystemCommand(std::string_view word, CResourceManager& manager,
                          const CServerRefList& servers, std::vector<std::string>* lines) {
  KXAllocating what("Failed to create list");
  const auto abbreviates = [&](const char* command) {
    return kernel::StartsWithNoCase(command, word);
  };
  lines->clear();
  if (abbreviates("ErrorList")) {
    KXList* history = nullptr;
    RETURN_IF_ERROR(KXErrorHistoryList(0, &history));
    *lines = kernel::ListTexts(kernel::List(history).get());
    if (lines->empty()) lines->push_back("No reported errors");
  } else if (abbreviates("SysInfo")) {
    RETURN_IF_ERROR(SystemInfoLines(lines));
    for (std::string& line : *lines) {
      if (const size_t tab = line.find('\t'); tab != std::string::npos) line[tab] = ' ';
    }
  } else if (abbreviates("ShutdownIfInactive")) {
    const bool was_set = manager.shutdown_if_inactive.exchange(true);
    lines->push_back(was_set ? "ShutdownIfInactive already set" : "Setting ShutdownIfInactive");
  } else if (kernel::EqualNoCase(word, "ServerList")) {
    for (const CServer* server : servers) lines->push_back(server->address);
  } else {
    lines->push_back("Unknown command or incorrect command format");
  }
  return 0;
}

KXStatus SystemInfoLines(std::vector<std::string>* lines) {
  const kernel::List list(KXSystemInfoList());
  if (list == nullptr) return KXReportError(kOutOfMemory, "Unable to obtain system information");
  KXAllocating what("Unable to obtain system information line");
  *lines = kernel::ListTexts(list.get());
  return 0;
}

}  // namespace api
