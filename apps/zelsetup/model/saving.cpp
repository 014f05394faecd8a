// How edits leave the editor: all of them by a save, or the keys of the installed data alone.
#include <unistd.h>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/merging.h"
#include "apps/zelsetup/model/servers.h"
#include "apps/zelsetup/model/texts.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/info_client.h"
#include "gui/framework/base/error_log.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/ini/server_keys.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using namespace zelsetup;

namespace {

constexpr const char* kKeysOfInstalledData[] = {
    kernel::kInstalledDataKey, kernel::kAllInstalledDataKey, kernel::kPreviousInstalledDataKey,
    kernel::kDataMappingsKey};

// What a host of the servers is told after default layouts were added.
constexpr uint32_t kHostApi = 1;
constexpr uint32_t kNewLayoutNotices[] = {13, 24};

std::string AddressList(gui::TextId heading, const Lines& addresses) {
  return gui::Text(heading) + " " + kernel::Join(addresses, ", ");
}

}  // namespace

KXStatus CCfgConfiguration::ShowSaveFailure(KXStatus status, const std::string& message) {
  CErrorLog::Instance().Report(status);
  CErrorLog::Instance().ShowErrorDialog(message.empty() ? gui::Text(text::kSaveFailed) : message);
  return status;
}

bool CCfgConfiguration::IsReadOnly() const {
  std::string name, host_name;
  kernel::File file;
  return IsClientServer() || HKSOpenServerConfigFile(KXProgramDir(), &name, &file) != 0 ||
         KXHostPath(name.c_str(), &host_name) != 0 || access(host_name.c_str(), W_OK) != 0;
}

KXStatus CCfgConfiguration::CheckNotifications() const {
  if (options.LacksLogFile()) Warn(gui::Text(text::kSaveNeedsLogFile));
  if (options.LacksMailSettings()) Warn(gui::Text(text::kSaveNeedsMailSettings));
  return options.LacksLogFile() || options.LacksMailSettings() ? kNotPossible : 0;
}

KXStatus CCfgConfiguration::Save() {
  KXStatus status = CheckNotifications();
  if (status == 0) status = WriteEdits();
  if (status != 0) return ShowSaveFailure(status);
  status = SaveToServers();
  // Which servers failed has been shown already.
  if (status == kNotMirrored) return status;
  if (status != 0 && IsClientServer()) return ShowSaveFailure(status);
  if (status != 0) {
    return ShowSaveFailure(status, DescribeUnwrittenFile(status, text::kEditsAreKept));
  }

  if (default_layouts_added_ && IsClientServer()) {
    for (const uint32_t notice : kNewLayoutNotices) status = SendSetInformation(notice);
  }
  MarkSaved();
  // The save stands, whether or not the editor can show what others have written.
  if (others_have_written_) (void)Reload();
  return status;
}

KXStatus CCfgConfiguration::SaveToServers() {
  KXIni sent = remote_.PrivateCopy();
  RETURN_IF_ERROR(KXIniCopyText(sent));
  KXIniDeleteSection(sent, kPreviewSection);
  others_have_written_ = false;
  if (IsClientServer()) return Send(sent);

  if (KXIni current; FetchCurrentText(current) == 0) {
    RETURN_IF_ERROR(AddWhatOthersHaveWritten(current, sent));
  }
  const KXStatus status = Send(sent);
  if (status == 0 && !others_have_written_) remote_.SetCommonText(sent);
  return status;
}

KXStatus CCfgConfiguration::AddWhatOthersHaveWritten(KXIni& current, KXIni& sent) {
  // Who has let go of the lock must not release that of the next editor.
  const Lines lock = SectionKeys(lock_held_ ? sent : current, kDefaultSection).All(kLockedKey);
  // A file that somebody has emptied gets everything back.
  others_have_written_ = !kernel::IniSections(current).empty() &&
                         kernel::IniToText(current) != kernel::IniToText(remote_.CommonText());
  if (others_have_written_) {
    RETURN_IF_ERROR(KXIniCopyText(current));
    RETURN_IF_ERROR(ApplyEdits(remote_.CommonText(), sent, current));
    sent = current;
  }
  return SectionKeys(sent, kDefaultSection).Set(kLockedKey, lock);
}

KXStatus CCfgConfiguration::FetchCurrentText(KXIni& current) {
  RETURN_IF_ERROR(KeepConnected());
  return remote_.FetchCurrentText(current);
}

KXStatus CCfgConfiguration::ChangeServerKeys(const std::function<KXStatus(KXIni&)>& change) {
  KXIni current;
  RETURN_IF_ERROR(FetchCurrentText(current));
  RETURN_IF_ERROR(change(current));
  const KXStatus status = Send(current);
  // What some servers have taken must not be undone by the next save.
  if (status != 0 && status != kNotMirrored) return status;

  SectionKeys sent(current, kDefaultSection), own = Keys(kDefaultSection);
  SectionKeys common(remote_.CommonText(), kDefaultSection);
  for (const char* key : kKeysOfInstalledData) {
    RETURN_IF_ERROR(own.Set(key, sent.All(key)));
    RETURN_IF_ERROR(common.Set(key, sent.All(key)));
  }
  return status;
}

KXStatus CCfgConfiguration::Send(const KXIni& configuration) {
  if (!IsClientServer()) return remote_.SaveToServer(configuration);
  RETURN_IF_ERROR(StampMirrorTime(configuration));
  const Lines stamp = SectionKeys(configuration, kDefaultSection).All(kMirrorTimeKey);
  RETURN_IF_ERROR(Keys(kDefaultSection).Set(kMirrorTimeKey, stamp));
  return MirrorToServers(configuration);
}

KXStatus CCfgConfiguration::MirrorToServers(const KXIni& configuration) {
  CErrorLog& log = CErrorLog::Instance();
  Lines succeeded, failed;
  for (const std::string& address : servers_) {
    const bool written = MirrorTo(address, configuration) == 0;
    (written ? succeeded : failed).push_back(address);
    if (!written) log.Report(kIniMirrorFailed, gui::Text(text::kCannotMirrorTo, address));
  }
  if (failed.empty()) return 0;

  const std::string good_news =
      succeeded.empty() ? "" : AddressList(text::kSavedToServers, succeeded) + "\r\n\r\n";
  log.ShowErrorDialog(good_news + AddressList(text::kNotSavedToServers, failed));
  return kNotMirrored;
}

KXStatus CCfgConfiguration::SendSetInformation(uint32_t selector) {
  KXStatus status = KeepConnected();
  ACGOpenSession open{.connection = Connection()};
  if (status == 0) status = ACGDispatch(open);
  // A host that does not listen for notices has missed nothing, and the save has succeeded.
  if (status == transport::kUnknownMessage) return 0;
  if (status != 0) return ShowSaveFailure(status);

  ACGSetInfo notice{.session = open.session.get(), .api = kHostApi, .row = selector};
  if (status = ACGDispatch(notice); status != 0) ShowSaveFailure(status);
  return 0;
}
