#include "kernel/logs/audit_log.h"

#include <unistd.h>

#include <algorithm>
#include <climits>
#include <mutex>
#include <string>

#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/files/append_file.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

namespace {

struct Audit {
  std::mutex mutex;
  bool started = false;
  bool keep_open = true;
  std::string full_name;  // none: no audit log
  kernel::AppendFile file;

  bool Ready() const { return started && !full_name.empty(); }
};

Audit& TheAudit() { return kernel::OfProcess<Audit>(); }

KXStatus StopAudit(int) {
  Audit& audit = TheAudit();
  std::lock_guard guard(audit.mutex);
  audit.file.Close();
  audit.full_name.clear();
  audit.keep_open = true;
  audit.started = false;
  return 0;
}

std::string HostName() {
  char name[HOST_NAME_MAX + 1] = "";
  gethostname(name, sizeof name - 1);
  return name;
}

}  // namespace

namespace kernel {

KXStatus ConfigureAudit(KXIni& settings) {
  bool has_name = false, has_mode = false;
  std::string name = IniValue(settings, KXRunTimeSection(), "AuditLog", {}, &has_name);
  std::string mode = IniValue(settings, KXRunTimeSection(), "AuditMode", {}, &has_mode);
  std::string full_name;
  KXStatus status = name.empty() ? 0 : KXFileMakeName(&full_name, "!", name.c_str(), "log");
  if (status < 0) return KXReportError(status, name.c_str());

  {
    Audit& audit = TheAudit();
    std::lock_guard guard(audit.mutex);
    if (has_mode) audit.keep_open = !EqualNoCase(mode, "KeepFileClosed");
    if (has_name && full_name != audit.full_name) {
      audit.file.Close();
      audit.full_name = full_name;
    }
    full_name = audit.full_name;
    // Also tried when it is opened for each line: whoever set a name that cannot work hears of it.
    if (audit.Ready() && !audit.file.IsOpen()) status = audit.file.Open(full_name.c_str());
    if (!audit.keep_open) audit.file.Close();
  }
  return status < 0 ? KXReportError(status, full_name.c_str()) : 0;
}

void AuditLine(std::string_view line) {
  KXDate date;
  KXTime time;
  KXDateToday(&date);
  KXTimeNow(&time);
  std::string text(line);
  std::replace_if(
      text.begin(), text.end(), [](char c) { return c == '\t' || c == '\r' || c == '\n'; }, ' ');
  std::string record =
      Format("%02u/%02u/%04u %02u:%02u:%02u\t%s\t%s\t%ld\t%s\n", date.day, date.month, date.year,
             time.hours, time.minutes, time.seconds, HostName().c_str(),
             KXGetProgramInfo().name.c_str(), static_cast<long>(getpid()), text.c_str());

  Audit& audit = TheAudit();
  std::lock_guard guard(audit.mutex);
  if (!audit.Ready()) return;
  if (!audit.file.IsOpen() && audit.file.Open(audit.full_name.c_str()) < 0) return;
  (void)audit.file.Append(record);
  if (!audit.keep_open) audit.file.Close();
}

}  // namespace kernel

KXStatus KXAuditLogStart(KXIni* ini) {
  Audit& audit = TheAudit();
  {
    std::lock_guard guard(audit.mutex);
    if (audit.started) return 0;
    audit.started = true;
  }
  static KXHookNode<KXStopHandler> stop;
  KXHookRegister(KXChainStop(), stop, StopAudit);
  KXRegisterLibrary("KXALSLD", "2.10", "1.124-");
  KXIni settings;
  KXStatus status = kernel::LogSettings(ini, &settings);
  return status < 0 ? status : kernel::ConfigureAudit(settings);
}
