// The model's options and data mappings, and whether they differ from what was saved.
#include "apps/zelsetup/model/configuration.h"

#include <algorithm>
#include <set>
#include <utility>

#include "apps/zelsetup/model/texts.h"
#include "engine/transport/housekeeping/server_config.h"
#include "gui/framework/base/error_log.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/ini/layout_keys.h"
#include "kernel/ini/server_keys.h"
#include "kernel/list.h"
#include "kernel/memory.h"
#include "kernel/program/language.h"
#include "kernel/text/text.h"

using namespace zelsetup;

namespace {

// Holds the options and the layouts of each mapping in memory, carries them into and out of the
// private copy in remote_, and finds unsaved edits by comparing them with snapshots.
// RefreshDataMaps brings mappings in: AddDataMap loads one, gives it a default layout if it has
// none, reads its layouts and then takes the snapshot, so that what the editor fills in is no
// edit. WriteEdits puts the members into the copy and ReadEditsBack fetches them again. Reload
// runs after the data has changed and keeps or renews the mappings, depending on whether there are
// edits to preserve.
constexpr char kConfiguredKey[] = "Configured";
constexpr size_t kMostNamed = 10;  // in one message

// With -1 as the fallback, Configured=0 still counts as a default layout of the mapping's own,
// while a missing key does not. LoadLayouts is stricter and wants a value above 0.
bool HasOwnDefaultLayout(const KXIni& configuration, const std::string& mapping) {
  return SectionKeys(configuration, kDefaultSection, mapping).Number(kConfiguredKey, -1) >= 0;
}

// Perhaps only those that hold for all mappings.
bool HasDefaultLines(const KXIni& configuration, const std::string& mapping) {
  return SectionKeys(configuration, kDefaultSection, mapping, kIniPlainKeysToo)
      .Has("AddressLineCount");
}

// Makes a layout of KXDefault that was written by hand the mapping's own: the formatter finds
// under the mapping's id what it found without it before.
KXStatus TakeOverDefaultLayout(const KXIni& configuration, const std::string& mapping) {
  SectionKeys plain(configuration, kDefaultSection), own(configuration, kDefaultSection, mapping);
  for (const std::string& key : kernel::IniKeys(configuration, kDefaultSection)) {
    // A key that exists under the mapping's id wins. With AddressLine1 and GBRAddressLine2 in the
    // section, GBRAddressLine1 is copied from the plain key and GBRAddressLine2 stays as it is.
    if (kernel::IsLayoutKey(key) && !own.Has(key)) RETURN_IF_ERROR(own.Set(key, plain.All(key)));
  }
  // Set last, because HasOwnDefaultLayout takes the layout as complete from here on. If a key
  // before it fails, the next attempt starts again.
  return own.Set(kConfiguredKey, {"200"});
}

// What KXDefault says of a mapping's default layout even without having its lines.
std::map<std::string, Lines> SettingsBesideLines(const KXIni& configuration,
                                                 const std::string& mapping) {
  SectionKeys found(configuration, kDefaultSection, mapping, kIniPlainKeysToo);
  std::map<std::string, Lines> settings;
  // The key is a copy because the id is cut off it. GBRPasteSpeed and PasteSpeed thus share the
  // entry PasteSpeed, and `found` reads the same value for both.
  for (std::string key : kernel::IniKeys(configuration, kDefaultSection)) {
    if (!kernel::IsLayoutKey(key) && kernel::StartsWithNoCase(key, mapping))
      key.erase(0, mapping.size());
    // The prefix takes in AddressLineCount too. These keys describe the lines, which come from the
    // data set's layout instead.
    const bool is_of_lines =
        kernel::StartsWithNoCase(key, "AddressLine") || kernel::EqualNoCase(key, "AddenzaLines");
    if (kernel::IsLayoutKey(key) && !is_of_lines) settings[key] = found.All(key);
  }
  return settings;
}

}  // namespace

CCfgConfiguration::CCfgConfiguration(Hooks its_hooks) : hooks(std::move(its_hooks)) {}

CCfgConfiguration::~CCfgConfiguration() { Shutdown(); }

void CCfgConfiguration::Warn(const std::string& message) const {
  // Calling an empty std::function would throw, and a model without windows may have no hooks.
  if (hooks.warn) hooks.warn(message);
}

std::string CCfgConfiguration::DescribeUnwrittenFile(KXStatus cause,
                                                     gui::TextId consequence) const {
  const std::string place = IsClientServer() ? server_address_ : HKSServerConfigName();
  return gui::Text(text::kCannotSaveSettings) + "\n\n" + gui::Text(consequence) + "\n\n" +
         gui::Text(text::kCauseOfFailure, KXErrorText(cause) + (" (" + place + ")"));
}

KXStatus CCfgConfiguration::LoadGeneralOptions() {
  if (remote_.GetIni() == nullptr) return kIniNoEnvironment;
  // Replaces all options, unsaved ones too, but leaves saved_options_ alone. A difference between
  // the two then counts as an edit, unless the caller copies them as Reload does.
  options = ReadOptions(remote_.PrivateCopy());
  return 0;
}

KXStatus CCfgConfiguration::WriteEdits() {
  RETURN_IF_ERROR(WriteOptions(options, remote_.PrivateCopy()));
  for (const auto& mapping : mappings_) {
    for (const auto& layout : mapping->Layouts()) RETURN_IF_ERROR(layout->WriteSection(*this));
  }
  return 0;
}

void CCfgConfiguration::ReadEditsBack() {
  // The copy may hold an edit that reading does not bring back.
  if (IsModified()) changed_ = true;
  // A layout that cannot be read does not keep the others from being read.
  for (const auto& mapping : mappings_) {
    for (const auto& layout : mapping->Layouts()) (void)layout->ReadSection(*this);
  }
  LoadGeneralOptions();
}

CCfgConfiguration::Snapshot CCfgConfiguration::SnapshotOf(const KXDataMap& mapping) {
  Snapshot snapshot;
  for (const auto& layout : mapping.Layouts()) {
    // The comparison goes by position, name and contents, so a renamed, moved, added or removed
    // layout differs from the snapshot as much as an edited one.
    snapshot.emplace_back(layout->name, layout->Contents());
  }
  return snapshot;
}

bool CCfgConfiguration::HasUnsavedLayouts(const KXDataMap& mapping) const {
  const auto saved = snapshots_.find(mapping.Name());
  // A mapping without a snapshot counts as unsaved.
  return saved == snapshots_.end() || saved->second != SnapshotOf(mapping);
}

bool CCfgConfiguration::IsModified() const {
  return changed_ || options != saved_options_ ||
         std::any_of(mappings_.begin(), mappings_.end(),
                     [&](const auto& mapping) { return HasUnsavedLayouts(*mapping); });
}

void CCfgConfiguration::MarkSaved() {
  // Cleared first so that mappings that are gone leave no snapshots behind.
  snapshots_.clear();
  for (const auto& mapping : mappings_) snapshots_[mapping->Name()] = SnapshotOf(*mapping);
  saved_options_ = options;
  changed_ = default_layouts_added_ = false;
}

KXDataMap* CCfgConfiguration::FindDataMap(const std::string& name) const {
  for (const auto& mapping : mappings_) {
    if (kernel::EqualNoCase(mapping->Name(), name)) return mapping.get();
  }
  return nullptr;
}

KXDataMap* CCfgConfiguration::SetCurrentDataMap(KXDataMap* mapping) {
  return std::exchange(current_mapping_, mapping);
}

KXLayout* CCfgConfiguration::SetCurrentLayout(KXLayout* layout) {
  return std::exchange(current_layout_, layout);
}

void CCfgConfiguration::MakeFirstCurrent() {
  current_mapping_ = mappings_.empty() ? nullptr : mappings_.front().get();
  current_layout_ = mappings_.empty() ? nullptr : current_mapping_->GetLayout(0);
}

// Without lines in KXDefault the data set's default layout is made, written to its section and
// removed from memory again. Both cases then pass through FillInDefaultLayout, which marks plain
// lines as the mapping's own.
KXStatus CCfgConfiguration::AddDefaultLayoutIfNone(KXDataMap& mapping) {
  const KXIni& configuration = remote_.PrivateCopy();
  if (HasOwnDefaultLayout(configuration, mapping.Name())) return 0;

  if (!HasDefaultLines(configuration, mapping.Name())) {
    KXLayout* const layout = mapping.CreateDefaultLayout();
    if (layout == nullptr) {
      return CErrorLog::Instance().Report(kOutOfMemory,
                                          gui::Text(text::kCannotCreateDefaultLayout));
    }
    // It is loaded from its section with the others.
    layout->hot_key = GetLayoutHotKey(layout->name, mapping.Name());
    // Read before WriteSection, since afterwards the values of the new layout could be found in
    // place of these. They are put back on top of it below.
    const auto kept = SettingsBesideLines(configuration, mapping.Name());
    const KXStatus status = layout->WriteSection(*this);
    // Comes before the check of the status so that a failed write leaves no extra layout in the
    // mapping.
    mapping.RemoveLayout(layout);
    RETURN_IF_ERROR(status);
    SectionKeys own = Keys(kDefaultSection, mapping.Name());
    for (const auto& [key, value] : kept) RETURN_IF_ERROR(own.Set(key, value));
  }
  default_layouts_added_ = true;
  RETURN_IF_ERROR(FillInDefaultLayout(mapping.Name(), configuration, configuration));
  // The same goes into common_, from which changes are reckoned, so that the added layout does not
  // look like an edit.
  return FillInDefaultLayout(mapping.Name(), configuration, common_);
}

// There are three cases: a text with its own default layout is left alone, one with plain lines
// has these taken over, and another gets from `source` the keys that it lacks.
KXStatus CCfgConfiguration::FillInDefaultLayout(const std::string& mapping, const KXIni& source,
                                                const KXIni& text) const {
  if (HasOwnDefaultLayout(text, mapping)) return 0;
  if (HasDefaultLines(text, mapping)) return TakeOverDefaultLayout(text, mapping);
  SectionKeys made(source, kDefaultSection), own(text, kDefaultSection);
  for (const std::string& key : LayoutKeys(source, MappingIds()).Of(kDefaultSection, mapping)) {
    if (!own.Has(key)) RETURN_IF_ERROR(own.Set(key, made.All(key)));
  }
  return 0;
}

KXStatus CCfgConfiguration::FillIn(const KXIni& source, const KXIni& text) const {
  for (const auto& mapping : mappings_) {
    RETURN_IF_ERROR(FillInDefaultLayout(mapping->Name(), source, text));
  }
  // Reading and writing back fills in the options that the text lacks and keeps those that others
  // have set.
  return WriteOptions(ReadOptions(text), text);
}

void CCfgConfiguration::LoadLayouts(KXDataMap& mapping, Lines& unreadable) {
  for (const std::string& section : kernel::IniSections(remote_.PrivateCopy())) {
    // Sections beyond the limit are not loaded, but they stay in the text.
    if (mapping.Layouts().size() >= kernel::kMostLayouts) break;
    // A section whose name begins with "<" would be taken for the default layout.
    if (IsDefaultLayoutName(section)) continue;
    SectionKeys keys = Keys(section, mapping.Name());
    if (keys.Number(kConfiguredKey, 0) <= 0) continue;

    // The file counts variations from 1 and AddLayout from 0. A missing, zero or negative
    // CDFVariation gives 0, and 9 gives 8.
    KXLayout* const layout =
        mapping.AddLayout(section, std::max(keys.Number("CDFVariation", 1), 1) - 1);
    if (layout == nullptr || layout->ReadSection(*this) != 0) {
      unreadable.push_back(mapping.Name() + "/" + section);
    }
  }
}

void CCfgConfiguration::AddDataMap(const std::string& name, Lines& unreadable) {
  auto mapping = std::make_unique<KXDataMap>(*this);
  if (mapping->Load(name, kernel::Format("%03d", KXCurrentLanguage())) != 0) return;
  AddDefaultLayoutIfNone(*mapping);
  // The default layout must be in its section by now, because this is what loads it. The snapshot
  // follows, and must come before the move empties `mapping`.
  LoadLayouts(*mapping, unreadable);
  snapshots_[mapping->Name()] = SnapshotOf(*mapping);
  mappings_.push_back(std::move(mapping));
}

void CCfgConfiguration::WarnOfMissingData() {
  Lines missing;
  KXIni view = remote_.PrivateCopy();
  for (const std::string& line :
       kernel::IniLines(view, kDefaultSection, kernel::kInstalledDataKey)) {
    const auto entry = kernel::InstalledDataLine::Parse(line);
    // Looks into `entry` without a test, which the check of `!entry` before any call makes
    // possible.
    const auto is_it = [&](const SharedDataSet& set) {
      return kernel::EqualNoCase(set->file, entry->code) ||
             kernel::EqualNoCase(set->name, entry->code);
    };
    if (!entry || std::ranges::any_of(data_sets_, is_it)) continue;
    if (missing.size() == kMostNamed) {
      missing.push_back("...");
      break;
    }
    const std::string path = kernel::JoinPath(entry->folder, entry->code);
    SharedDataSet found;
    const KXStatus status = GetDataSetInfo(path, found);
    if (status != 0) missing.push_back(path + ": " + KXErrorText(status));
  }
  // Compared before missing_data_ is replaced. The same list is not shown twice in a row, but data
  // that returns and goes missing again is reported anew.
  const bool is_news = missing != missing_data_ && !missing.empty();
  missing_data_ = std::move(missing);
  if (is_news) Warn(gui::Text(text::kMissingData) + "\n\n" + kernel::Join(missing_data_, "\n"));
}

KXStatus CCfgConfiguration::RefreshDataMaps() {
  data_sets_.clear();
  RETURN_IF_ERROR(remote_.CollectBaseDataSets(data_sets_));
  WarnOfMissingData();
  Lines unreadable;
  for (const HKDataMap_t& record : remote_.GetDataDetails()->maps) {
    // Mappings that are already there are skipped, which keeps their addresses and edits through a
    // Reload.
    if (FindDataMap(record.name) == nullptr) AddDataMap(record.name, unreadable);
  }
  MakeFirstCurrent();

  if (unreadable.empty()) return 0;
  std::string message = gui::Text(text::kCannotReadLayout) + "\n";
  for (size_t i = 0; i < std::min(unreadable.size(), kMostNamed); ++i) {
    message += "\n" + unreadable[i];
  }
  Warn(unreadable.size() > kMostNamed ? message + "\n..." : message);
  return 0;
}

KXStatus CCfgConfiguration::ReloadDataMap(KXDataMap& mapping) {
  // Other data may make the same section read otherwise, which is no edit.
  if (HasUnsavedLayouts(mapping)) changed_ = true;
  RETURN_IF_ERROR(mapping.Reload());
  snapshots_[mapping.Name()] = SnapshotOf(mapping);
  return 0;
}

KXStatus CCfgConfiguration::Reload() {
  // Asked before anything is reloaded, as the answer decides below whether the mappings are kept.
  // A failure to connect returns while they are all still in place.
  const bool has_edits = IsModified();
  SharedConnection connection;
  RETURN_IF_ERROR(ConnectServer(connection));
  RETURN_IF_ERROR(remote_.Reconnect(std::move(connection)));

  for (const auto& mapping : mappings_) {
    // Called while the mappings still exist, and for those that will stay as well.
    if (hooks.mapping_going) hooks.mapping_going(*mapping);
  }
  current_mapping_ = nullptr;
  current_layout_ = nullptr;
  if (!has_edits) {
    mappings_.clear();
    RETURN_IF_ERROR(BeginWithServedText());
    RETURN_IF_ERROR(LoadGeneralOptions());
    saved_options_ = options;
  }
  // The edits of a mapping that goes are in the private copy by then, should it come back.
  for (auto& mapping : mappings_) {
    // A mapping that does not load becomes null here and is erased after the loop, since erasing
    // inside it would upset the iteration.
    if (ReloadDataMap(*mapping) != 0) mapping.reset();
  }
  std::erase(mappings_, nullptr);

  const KXStatus status = RefreshDataMaps();
  if (hooks.reloaded) hooks.reloaded();
  return status;
}

void CCfgConfiguration::AddSystemInfo(KXList* lines) const {
  std::set<std::string> listed;
  for (const auto& mapping : mappings_) {
    const HKDataMap_t& record = *mapping->GetDataMapRecord();
    HKHSetList sets = record.additional;
    sets.insert(sets.begin(), record.base);
    for (const HKHDataSet* set : sets) {
      // Upper case makes the names comparable without case, so a set that several mappings share
      // is listed once.
      if (!listed.insert(kernel::Upper(set->name)).second) continue;
      for (const std::string& line :
           {std::string(), gui::Text(text::kDataInfoHeading, set->description),
            gui::Text(text::kDataInfoVersion, kernel::DateText("d mmmm yyyy", set->date)),
            gui::Text(text::kDataInfoCopyright, set->copyright)}) {
        if (KXListAdd(lines, line.c_str()) != 0) return;
      }
    }
  }
}
