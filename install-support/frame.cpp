#include "install-support/frame.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

#include "kernel/files/change_lock.h"
#include "kernel/files/file.h"
#include "kernel/ini/server_keys.h"
#include "kernel/program/language.h"
#include "kernel/program/start.h"

namespace install_support {

namespace {

// Without kStartKeepIni the kernel lets go of its own settings once it has started. The bits
// without a name mean nothing to it, but are shown among the system information.
constexpr uint32_t kStartFlags = kStartStress | 0x4810;

}  // namespace

void Log(const char* format, ...) noexcept {
  char* line = nullptr;
  va_list arguments;
  va_start(arguments, format);
  const bool is_made = vasprintf(&line, format, arguments) >= 0;
  va_end(arguments);
  if (!is_made) return;
  KXLogMessage(line);
  std::free(line);
}

std::string TextArgument(const char* name, const char* text) {
  KXApiArgStrIn(name, text, nullptr, 0);
  return kernel::OrEmpty(text);
}

KXStatus Require(bool is_kept, const char* rule) {
  return is_kept ? 0 : KXReportError(kNotPossible, rule);
}

Lines LinesOf(std::string_view text) {
  Lines lines;
  for (size_t end = 0; end != std::string_view::npos; text.remove_prefix(end + 1)) {
    end = text.find('\n');
    lines.emplace_back(text.substr(0, end));
  }
  return lines;
}

KXStatus SelectLanguage(const char* language) {
  const int32_t code = kernel::ToLong(kernel::OrEmpty(language));
  RETURN_IF_ERROR(Require(code > 0 && code <= UINT16_MAX, "A language is a dialling code"));
  return KXSetLanguage(static_cast<uint16_t>(code));
}

KXStatus OpenSettings(const std::string& path, KXIni& settings) {
  RETURN_IF_ERROR(Require(!path.empty(), "The settings file is not named"));
  return ReportedIfMissing(KXIniOpen(settings, path.c_str()), path);
}

KXStatus ConfigurationIn(const std::string& folder, std::string* path) {
  return KXFileMakeName(path, folder.c_str(), kernel::kServerConfigurationFile, nullptr);
}

KXStatus OpenConfiguration(const std::string& path, KXIni& configuration) {
  const bool is_missing =
      !path.empty() && !KXFileExists(nullptr, kernel::IniFileName(path.c_str()).c_str(), nullptr);
  if (is_missing) return KXReportError(kConfigurationNotFound, path);
  return OpenSettings(path, configuration);
}

KXStatus ChangeFile(const std::string& path, OpenFunction open,
                    const std::function<KXStatus(KXIni& settings)>& change) {
  const kernel::ChangeLock lock(kernel::IniFileName(path.c_str()));
  RETURN_IF_ERROR(lock.Status());
  KXIni settings;
  RETURN_IF_ERROR(open(path, settings));
  RETURN_IF_ERROR(change(settings));
  return KXIniSave(settings, path.c_str());
}

}  // namespace install_support

using namespace install_support;

int32_t KXIsi_Startup() {
  return Traced("KXIsi_Startup", [] {
    KXSetIniBaseName("");
    const KXStatus status =
        KXKernelStart("ZELINSTALL", "2.50", ":18", kStartFlags, nullptr, nullptr);
    RETURN_IF_ERROR(RegisterOwnCodes());
    Log("> KXIsi_Startup");
    Log("< KXIsi_Startup = %d", status);
    return status;
  });
}

void KXIsi_Shutdown() {
  (void)kernel::AtDoor([] {
    KXApiTraceFunction("KXIsi_Shutdown");
    KXKernelStop(0);
    KXApiReturnVoid();
    return 0;
  });
}
