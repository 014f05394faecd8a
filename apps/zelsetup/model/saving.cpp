// How edits leave the editor: all of them by a save, or the keys of the installed data alone.
#include <unistd.h>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/servers.h"
#include "apps/zelsetup/model/texts.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/info_client.h"
#include "gui/framework/base/error_log.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/ini/server_keys.h"
#include "kernel/memory.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using namespace zelsetup;

namespace {

std::string SectionText(KXIni configuration, const std::string& section) {
  return kernel::OrEmpty(
      kernel::Block<char>(KXIniGetSectionText(configuration, section.c_str())).get());
}

constexpr const char* kKeysOfInstalledData[] = {
    kernel::kInstalledDataKey, kernel::kAllInstalledDataKey, kernel::kPreviousInstalledDataKey,
    kernel::kDataMappingsKey};

// What a host of the servers is told after default layouts were added.
constexpr uint32_t kHostApi = 1;
constexpr uint32_t kNewLayoutNotices[] = {13, 24};

// Gives `own` what `theirs` has added or changed since the text that both come from, except where
// `own` has changed too. What they have deleted stays, since half a layout would be worse than an
// old one.
KXStatus Merge(const KXIni& common, const KXIni& theirs, const KXIni& own, bool* changed) {
  for (const std::string& section : kernel::IniSections(theirs)) {
    const bool is_same = SectionText(theirs, section) == SectionText(common, section);
    if (is_same || IsDefaultLayoutName(section)) continue;

    SectionKeys before(common, section), their_keys(theirs, section), own_keys(own, section);
    for (const std::string& key : kernel::IniKeys(theirs, section.c_str())) {
      const Lines old_lines = before.All(key), new_lines = their_keys.All(key);
      const bool is_theirs_alone = new_lines != old_lines && own_keys.All(key) == old_lines;
      if (!is_theirs_alone || kernel::EqualNoCase(key, kLockedKey)) continue;
      RETURN_IF_ERROR(own_keys.Set(key, new_lines));
      *changed = true;
    }
  }
  return 0;
}

std::string AddressList(gui::TextId heading, const Lines& addresses) {
  return gui::Text(heading) + " " + kernel::Join(addresses, ", ");
}

}  // namespace

KXStatus CCfgConfiguration::ShowSaveFailure(KXStatus status) {
  CErrorLog::Instance().Report(status);
  CErrorLog::Instance().ShowErrorDialog(gui::Text(text::kSaveFailed));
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
  if (status == 0) status = TakeOverOthersChanges();
  if (status == 0) status = SaveToServers();
  // Which servers failed has been shown already.
  if (status != 0) return status == kNotMirrored ? status : ShowSaveFailure(status);

  if (default_layouts_added_ && IsClientServer()) {
    for (const uint32_t notice : kNewLayoutNotices) status = SendSetInformation(notice);
  }
  MarkSaved();
  return status;
}

KXStatus CCfgConfiguration::TakeOverOthersChanges() {
  KXIni current;
  // A server that cannot be read, or refuses its own file, says so when it is written.
  if (FetchCurrentText(current) != 0) return 0;
  bool changed = false;
  RETURN_IF_ERROR(Merge(known_text_, current, remote_.PrivateCopy(), &changed));
  if (!changed) return 0;
  // What the model still holds of the old keys would undo the change with the next save.
  ReadEditsBack();
  if (hooks.taken_over) hooks.taken_over();
  return 0;
}

// Whether the server that the editor works with is among those that took a mirrored configuration.
bool CCfgConfiguration::HasReached(const KXIni& sent) {
  KXIni current;
  return FetchCurrentText(current) == 0 &&
         SectionKeys(current, kDefaultSection).All(kMirrorTimeKey) ==
             SectionKeys(sent, kDefaultSection).All(kMirrorTimeKey);
}

KXStatus CCfgConfiguration::SaveToServers() {
  KXIni sent = remote_.PrivateCopy();
  RETURN_IF_ERROR(KXIniCopyText(sent));
  KXIniDeleteSection(sent, kPreviewSection);
  const KXStatus status = Send(sent);
  if (status == 0 || (status == kNotMirrored && HasReached(sent))) known_text_ = sent;
  if (status != 0 && !IsClientServer()) WarnOfUnwrittenFile(status, gui::Text(text::kEditsAreKept));
  return status;
}

KXStatus CCfgConfiguration::FetchCurrentText(KXIni& current) {
  const transport::Watch watch = WatchServer();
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
  SectionKeys known(known_text_, kDefaultSection);
  for (const char* key : kKeysOfInstalledData) {
    RETURN_IF_ERROR(own.Set(key, sent.All(key)));
    RETURN_IF_ERROR(known.Set(key, sent.All(key)));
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
