// The editor's model: the server configuration with its options, data mappings and layouts.
//
// An edit passes three places. Pages change `options` and the members of a KXLayout. These are
// written into a private copy of the server's text, for previews and layout commands too. Only Save
// sends that copy. The lock and the keys of installed data do not wait for Save and must not take
// unsaved edits along, so they are changed in the text that the server has at that moment.
//
// Everything here belongs to the thread of the windows. Failures that the person must know of are
// shown by the model itself, through CErrorLog and its Hooks.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "apps/zelsetup/model/data_map.h"
#include "apps/zelsetup/model/layout_keys.h"
#include "apps/zelsetup/model/options.h"
#include "apps/zelsetup/model/section_keys.h"
#include "apps/zelsetup/model/servers.h"
#include "engine/transport/transport.h"
#include "gui/framework/base/ini_file.h"

struct KXList;

namespace zelsetup {

// Results of CCfgConfiguration::Open.
inline constexpr KXStatus kNoCountries = 1;  // shown; the editor starts all the same
inline constexpr KXStatus kGivenUp = -500;   // the person knows why: end without another word
// Of a save that did not reach every server.
inline constexpr KXStatus kNotMirrored = -1;

enum class ReadSource { kConfiguration = 0, kDataSetDefaults = 2 };
inline constexpr size_t kLongestLayoutName = 79;
enum class LayoutName { kInvalid = -1, kUsable = 0, kTaken = 1 };

// What the model needs of the windows.
struct Hooks {
  // A Yes/No question with No as default. Without the hook the answer is No.
  std::function<bool(const std::string& question)> confirm = {};
  // A message box with a warning icon.
  std::function<void(const std::string& message)> warn = {};
  // The tree must drop the mapping's items: it is about to be reloaded or deleted.
  std::function<void(KXDataMap& mapping)> mapping_going = {};
  // After Reload the page on show must update itself.
  std::function<void()> reloaded = {};
};

}  // namespace zelsetup

class CCfgConfiguration {
 public:
  using Lines = zelsetup::Lines;

  explicit CCfgConfiguration(zelsetup::Hooks its_hooks = {});
  ~CCfgConfiguration();
  CCfgConfiguration(const CCfgConfiguration&) = delete;
  CCfgConfiguration& operator=(const CCfgConfiguration&) = delete;

  // --- Servers (start_up.cpp, saving.cpp)

  // Finds the newest configuration among the servers that the program's file names, or takes the
  // local one; locks and loads it. Other negative results than kGivenUp are reported, not shown.
  [[nodiscard]] KXStatus Open(const std::string& program_file);
  // Releases the lock and lets go of everything. The destructor does it too.
  KXStatus Shutdown();
  // Only a lock that this editor took or overrode is released, and nothing else is written.
  KXStatus ReleaseLock();
  // For an editor that goes on after ReleaseLock, as when a log-out is called off. The lock of
  // another that has started meanwhile stays that one's, unless the person overrides it.
  void TakeLockAgain();

  // After a failure, which is shown, all edits are still there and still count as unsaved.
  [[nodiscard]] KXStatus Save();
  // Whether other programs had changed the file before the last save, which then has read
  // everything anew: there are other mappings and layouts now.
  bool OthersHaveWritten() const { return others_have_written_; }
  // Returns `status`.
  static KXStatus ShowSaveFailure(KXStatus status, const std::string& message = {});
  // Sends the private copy with whatever was written into it. What others have written into the
  // files since they were read stays, unless it was edited here too, and goes to all servers.
  [[nodiscard]] KXStatus SaveToServers();
  // A copy of what the server's file says now, without any unsaved edit.
  [[nodiscard]] KXStatus FetchCurrentText(KXIni& current);
  // Runs `change` on such a copy and sends that to the servers. The private copy then takes over
  // InstalledData, AllInstalledData, PreviousInstalledData and DataMappings, which are all that
  // `change` may touch. The caller shows a failure, but for kNotMirrored.
  [[nodiscard]] KXStatus ChangeServerKeys(const std::function<KXStatus(KXIni& current)>& change);
  // After the installed data or the mappings have changed: mappings that the server no longer lists
  // go, new ones come, and the others stay at their addresses with all unsaved edits. While there
  // are none, everything is read anew, and so are the layouts that others have written meanwhile.
  [[nodiscard]] KXStatus Reload();
  // Only adds the new ones.
  [[nodiscard]] KXStatus RefreshDataMaps();

  // Whether servers are configured.
  bool IsClientServer() const { return !servers_.empty(); }
  // Whether the installed data is out of reach: with servers, or when the local file is protected.
  bool IsReadOnly() const;
  const std::string& ServerAddress() const { return server_address_; }
  COMConnection* Connection() const { return remote_.Connection(); }
  // Null when the servers of this process could not be started.
  transport::EndPoint* LocalServers() const { return local_servers_.get(); }
  CHkcRemote& Remote() { return remote_; }

  // --- Options and unsaved changes (configuration.cpp)

  KXStatus LoadGeneralOptions();
  // Changes of the options and layouts are noticed without SetChanged.
  bool IsModified() const;
  void SetChanged() { changed_ = true; }
  // Before keywords are edited in the private copy: puts the options and all layouts into it.
  [[nodiscard]] KXStatus WriteEdits();
  // Afterwards: reads them all back. Layouts keep their addresses.
  void ReadEditsBack();

  // --- Data mappings and data sets (configuration.cpp)

  const std::vector<std::unique_ptr<KXDataMap>>& DataMaps() const { return mappings_; }
  // By id, without case; or null.
  KXDataMap* FindDataMap(const std::string& name) const;
  // These two return what was current before.
  KXDataMap* SetCurrentDataMap(KXDataMap* mapping);
  KXLayout* SetCurrentLayout(KXLayout* layout);
  KXDataMap* CurrentDataMap() const { return current_mapping_; }
  KXLayout* CurrentLayout() const { return current_layout_; }
  // The base sets, as of the last Open or Reload.
  const std::vector<zelsetup::SharedDataSet>& GetInstalledDataSets() const { return data_sets_; }
  [[nodiscard]] KXStatus GetDataSetInfo(const std::string& path, zelsetup::SharedDataSet& set) {
    return remote_.GetDataSetInfo(path, set);
  }
  void AddSystemInfo(KXList* lines) const;

  // --- Keys of the private copy (layout_sections.cpp). A layout's name may stand for its section.

  zelsetup::ReadSource SetReadSource(zelsetup::ReadSource source);
  zelsetup::ReadSource GetReadSource() const { return read_source_; }
  std::string ReadLayoutKey(const KXLayout& layout, const std::string& key,
                            const std::string& fallback = {}) const;
  bool ReadLayoutBool(const KXLayout& layout, const std::string& key, bool fallback) const;
  int32_t ReadLayoutLong(const KXLayout& layout, const std::string& key, int32_t fallback) const;
  // A value without lines deletes the key.
  [[nodiscard]] KXStatus WriteLayoutKey(const KXLayout& layout, const std::string& key,
                                        const Lines& value);
  // Any key of a section under a mapping's id, as the keyword editor needs them.
  zelsetup::SectionKeys Keys(const std::string& section, const std::string& mapping = {}) const;
  Lines ReadKeyList(const std::string& section, const std::string& key) const;
  Lines ReadDefaultKeyList(const std::string& key) const;
  [[nodiscard]] KXStatus WriteKeyList(const std::string& section, const std::string& key,
                                      const Lines& lines);

  zelsetup::HotKey GetLayoutHotKey(const std::string& section, const std::string& mapping) const;
  [[nodiscard]] KXStatus SetLayoutHotKey(const std::string& section, const std::string& mapping,
                                         zelsetup::HotKey hot_key);
  // `edited` is null for the program's own hot key. The caller shows the message.
  bool CheckHotKeyUnique(zelsetup::HotKey hot_key, const KXLayout* edited,
                         std::string& message) const;
  // A name is also taken by a layout that was written by hand, and by one in another case.
  zelsetup::LayoutName CheckLayoutName(const std::string& name, const std::string& mapping) const;
  // `configured`: -1 asks only for the section, 0 for any Configured in it, else for that value.
  bool IsLayoutSection(const std::string& name, const std::string& mapping,
                       int32_t configured) const;
  // Without a mapping these are about whole sections.
  [[nodiscard]] KXStatus RenameLayoutSection(const std::string& old_name,
                                             const std::string& new_name,
                                             const std::string& mapping);
  [[nodiscard]] KXStatus CopyLayoutSection(const std::string& from, const std::string& to,
                                           const std::string& mapping);
  KXStatus DeleteSection(const std::string& section, const std::string& mapping = {});
  KXStatus DeleteLayoutSection(const KXLayout& layout);

  // --- The preview of the current mapping (layout_sections.cpp)

  KXStatus CopyLayoutToPreview(KXLayout& layout);
  // Loads that copy into the mapping's `preview_formatter`, which has no layout after a failure.
  KXStatus PreparePreview();

  zelsetup::Hooks hooks;
  zelsetup::GeneralOptions options;
  int current_example = 0;  // of the preview, from one page to the next

 private:
  // The names and contents of a mapping's layouts.
  using Snapshot = std::vector<std::pair<std::string, zelsetup::SectionLines>>;

  KXStatus StartLocalServers();
  void ReadProgramSettings(const std::string& program_file);
  [[nodiscard]] KXStatus ChooseServer(zelsetup::SharedConnection& connection);
  [[nodiscard]] KXStatus ConnectServer(zelsetup::SharedConnection& connection) const;
  [[nodiscard]] KXStatus KeepConnected();
  [[nodiscard]] KXStatus AcquireLock();
  [[nodiscard]] KXStatus WriteLock(bool locked);
  bool MayOverrideLock() const;

  [[nodiscard]] KXStatus CheckNotifications() const;
  // Makes the changes that lead from `origin` to `edited` in all files, where layouts are renamed
  // first, and what a save fills in is added. Says whether any file has them now.
  [[nodiscard]] KXStatus Send(const KXIni& origin, const KXIni& edited,
                              const std::vector<zelsetup::LayoutRename>& renames, bool fills_in,
                              bool& has_arrived);
  // The name of a new layout that others have made too, with other settings. Empty without one.
  std::string LayoutMadeTwice(const KXIni& origin, const KXIni& edited) const;
  [[nodiscard]] KXStatus ShowWhatFailed(const std::vector<KXStatus>& results,
                                        const Lines& refused) const;
  [[nodiscard]] KXStatus JoinConfigurations(const std::vector<KXIni>& texts);
  zelsetup::SharedFile& ServedFile();
  [[nodiscard]] KXStatus BeginWithServedText();
  KXStatus SendSetInformation(uint32_t selector);
  void Warn(const std::string& message) const;
  void WarnOfSharedHotKey() const;
  std::string DescribeUnwrittenFile(KXStatus cause, gui::TextId consequence) const;

  void AddDataMap(const std::string& name, Lines& unreadable);
  [[nodiscard]] KXStatus ReloadDataMap(KXDataMap& mapping);
  KXStatus AddDefaultLayoutIfNone(KXDataMap& mapping);
  // What the editor fills in by itself is no edit, and gives way to what others have written. Where
  // a text lacks it, these two put it there; `source` has the default layouts.
  [[nodiscard]] KXStatus FillInDefaultLayout(const std::string& mapping, const KXIni& source,
                                             const KXIni& text) const;
  [[nodiscard]] KXStatus FillIn(const KXIni& source, const KXIni& text) const;
  void WarnOfMissingData();
  void LoadLayouts(KXDataMap& mapping, Lines& unreadable);
  void MakeFirstCurrent();
  static Snapshot SnapshotOf(const KXDataMap& mapping);
  bool HasUnsavedLayouts(const KXDataMap& mapping) const;
  void MarkSaved();
  Lines MappingIds() const;

  transport::OwnedEndPoint local_servers_;
  Lines servers_;
  Lines reached_servers_;  // at the start; they hold the lock
  std::string server_address_;
  CHkcRemote remote_;
  // The configuration from which the private copy was made, with the edits that have been saved
  // since, and the same with all that others have written too. Neither holds an unsaved edit. The
  // first has the default layouts that were added to the private copy.
  KXIni common_, others_;
  bool lacks_changes_of_others_ = false;  // the private copy
  // How layouts have been renamed in the private copy since.
  std::vector<zelsetup::LayoutRename> renames_;
  std::vector<zelsetup::SharedFile> files_;  // of all servers, or the one of this computer
  CIniFile program_settings_;
  bool lock_held_ = false;

  std::vector<std::unique_ptr<KXDataMap>> mappings_;
  std::vector<zelsetup::SharedDataSet> data_sets_;
  Lines missing_data_;  // as the person has been told
  KXDataMap* current_mapping_ = nullptr;
  KXLayout* current_layout_ = nullptr;
  zelsetup::ReadSource read_source_ = zelsetup::ReadSource::kConfiguration;

  // As last loaded or saved.
  std::map<std::string, Snapshot> snapshots_;
  zelsetup::GeneralOptions saved_options_;
  bool changed_ = false;
  bool default_layouts_added_ = false;
  bool others_have_written_ = false;
};
