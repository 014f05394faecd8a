// How edits leave the editor: all of them by a save, or the keys of the installed data alone.
#include <unistd.h>

#include <algorithm>
#include <set>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/servers.h"
#include "apps/zelsetup/model/texts.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/info_client.h"
#include "gui/framework/base/error_log.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/ini/merging.h"
#include "kernel/ini/section_values.h"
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
  others_have_written_ = lacks_changes_of_others_;
  if (!others_have_written_) return status;
  // The save stands, whether or not the editor can show what others have written.
  (void)Reload();
  WarnOfSharedHotKey();
  return status;
}

// Two people may have chosen the same one.
void CCfgConfiguration::WarnOfSharedHotKey() const {
  for (const auto& mapping : mappings_) {
    for (const auto& layout : mapping->Layouts()) {
      std::string message;
      if (!CheckHotKeyUnique(layout->hot_key, layout.get(), message)) return Warn(message);
    }
  }
}

KXStatus CCfgConfiguration::SaveToServers() {
  KXIni sent = kernel::IniCopy(remote_.PrivateCopy());
  KXIniDeleteSection(sent, kPreviewSection);
  bool has_arrived = false;
  const KXStatus status = Send(common_, sent, renames_, true, has_arrived);
  // What one server has taken is no edit any more, so whoever changes it there has the last word.
  if (has_arrived) {
    common_ = sent;
    renames_.clear();
  }
  return status;
}

KXStatus CCfgConfiguration::FetchCurrentText(KXIni& current) {
  RETURN_IF_ERROR(KeepConnected());
  return remote_.FetchCurrentText(current);
}

KXStatus CCfgConfiguration::ChangeServerKeys(const std::function<KXStatus(KXIni&)>& change) {
  KXIni current;
  RETURN_IF_ERROR(FetchCurrentText(current));
  const KXIni before = kernel::IniCopy(current);
  RETURN_IF_ERROR(change(current));
  bool has_arrived = false;
  const KXStatus status = Send(before, current, {}, false, has_arrived);
  if (!has_arrived) return status;

  SectionKeys now(others_, kDefaultSection);
  for (const KXIni& text : {remote_.PrivateCopy(), common_}) {
    SectionKeys keys(text, kDefaultSection);
    for (const char* key : kKeysOfInstalledData) RETURN_IF_ERROR(keys.Set(key, now.All(key)));
  }
  return status;
}

KXStatus CCfgConfiguration::Send(const KXIni& origin, const KXIni& edited,
                                 const std::vector<LayoutRename>& renames, bool fills_in,
                                 bool& has_arrived) {
  std::vector<KXStatus> results;
  for (SharedFile& file : files_) {
    results.push_back(ReadSharedFile(file, others_, lacks_changes_of_others_));
  }
  if (const std::string name = LayoutMadeTwice(origin, edited); !name.empty()) {
    Warn(gui::Text(text::kLayoutMadeTwice, name));
    return kNotMirrored;
  }
  const KXIni before = kernel::IniCopy(origin);
  KXIni text = kernel::IniCopy(others_);
  if (fills_in) {
    for (const KXIni& one : {before, text}) RETURN_IF_ERROR(FillIn(origin, one));
  }
  // What others have written into a renamed layout belongs to its new name.
  RETURN_IF_ERROR(RenameLayouts(before, renames));
  RETURN_IF_ERROR(RenameLayouts(text, renames));
  // One that they have removed, or renamed too, counts as new and so stays whole.
  for (const auto& [from, to, mapping, ids] : renames) {
    if (!LayoutKeys(text, ids).Of(to, mapping).empty()) continue;
    RETURN_IF_ERROR(SectionKeys(before, to).Delete(LayoutKeys(before, ids).Of(to, mapping)));
  }
  Lines replaced;
  RETURN_IF_ERROR(kernel::ApplyIniEdits(before, edited, text, &replaced));
  // Each editor writes the date.
  std::erase_if(replaced,
                [](const std::string& line) { return line.find("LastEdited=") != line.npos; });
  if (IsClientServer()) RETURN_IF_ERROR(StampMirrorTime(text));

  Lines refused;
  std::vector<SharedFile> files = files_;
  for (size_t i = 0; i < files.size(); ++i) {
    RETURN_IF_ERROR(AddRenames(renames, files[i]));
    if (results[i] == 0) {
      results[i] = WriteSharedFile(files[i], text, refused);
    } else if (!IsClientServer()) {
      // A file that the engine cannot read is replaced.
      results[i] = remote_.SaveToServer(text);
    }
  }
  has_arrived = std::ranges::count(results, 0) > 0;
  if (has_arrived) {
    others_ = text;
    files_ = std::move(files);
    if (!replaced.empty()) {
      Warn(gui::Text(text::kOthersReplaced) + "\r\n\r\n" + kernel::Join(replaced, "\r\n"));
    }
  }
  return IsClientServer() ? ShowWhatFailed(results, refused) : results[0];
}

std::string CCfgConfiguration::LayoutMadeTwice(const KXIni& origin, const KXIni& edited) const {
  const Lines old = kernel::IniSections(origin), now = kernel::IniSections(edited);
  const kernel::NameSet known(old.begin(), old.end()), ours(now.begin(), now.end());
  const Lines ids = MappingIds();
  for (const std::string& section : kernel::IniSections(others_)) {
    if (known.contains(section) || !ours.contains(section)) continue;
    SectionKeys own(edited, section), theirs(others_, section);
    for (const std::string& id : ids) {
      const Lines keys = LayoutKeys(others_, ids).Of(section, id);
      const bool is_ours = !LayoutKeys(edited, ids).Of(section, id).empty();
      const auto differs = [&](const std::string& key) { return own.All(key) != theirs.All(key); };
      if (is_ours && std::ranges::any_of(keys, differs)) return section;
    }
  }
  return {};
}

KXStatus CCfgConfiguration::ShowWhatFailed(const std::vector<KXStatus>& results,
                                           const Lines& refused) const {
  CErrorLog& log = CErrorLog::Instance();
  Lines succeeded, failed, message;
  for (size_t i = 0; i < files_.size(); ++i) {
    const std::string& address = files_[i].address;
    (results[i] == 0 ? succeeded : failed).push_back(address);
    if (results[i] != 0) log.Report(kIniMirrorFailed, gui::Text(text::kCannotMirrorTo, address));
  }
  if (failed.empty() && refused.empty()) return 0;

  if (!succeeded.empty()) message.push_back(AddressList(text::kSavedToServers, succeeded));
  if (!failed.empty()) {
    message.push_back(AddressList(text::kNotSavedToServers, failed));
    message.push_back(gui::Text(text::kTryAgainLater));
  }
  if (!refused.empty()) {
    const std::set<std::string> reasons(refused.begin(), refused.end());
    for (const std::string& reason : reasons) {
      log.Report(housekeeping::kInvalidConfiguration, reason);
    }
    message.push_back(gui::Text(text::kRefusedByServers) + "\r\n" +
                      kernel::Join(Lines(reasons.begin(), reasons.end()), "\r\n"));
  }
  log.ShowErrorDialog(kernel::Join(message, "\r\n\r\n"));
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
