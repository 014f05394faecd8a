/*
 * Turns configuration lines into entries of a caller's list of data sets. A line is parsed to a
 * file and a directory, the base set is read from there, and the sets its settings name are added
 * behind it and linked by plain pointers into the same list. One loader object serves one base
 * set, and LoadBase must have given that set before the other steps run, since they read its
 * settings and its section. A wrong list of names stops the load at once, while an unreadable
 * companion is only remembered until the end; both take the base set out again.
 */
#include "engine/transport/housekeeping/data_set_loader.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>

#include "engine/transport/housekeeping/descriptor.h"
#include "engine/transport/housekeeping/environment.h"
#include "kernel/error.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/ini/server_keys.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

using namespace housekeeping;

namespace {

// One base set and all that belongs to it. The base set's settings describe its companions too.
class BaseSetLoader {
 public:
  BaseSetLoader(HKHDataSets& sets, bool allow_duplicates)
      : sets_(sets), allow_duplicates_(allow_duplicates) {}

  // The base set alone; a file that does not exist gives none, and that is no error.
  KXStatus LoadBase(const std::string& file, const std::string& directory);
  // LoadBase may return 0 without a set, for a missing file, so callers ask this before they go
  // on, and not the status.
  bool HasBase() const { return base_ != nullptr; }
  KXStatus LoadCompanions();
  KXStatus HKSCheckDualSearchFiles();
  KXStatus HKSLoadAddressBooks(const std::vector<std::string>& directories);
  // Of the first companion that is there but could not be read.
  KXStatus Unreadable() const { return unreadable_; }
  void TakeOut();

 private:
  KXStatus Add(HKHDataSets& set);
  KXStatus Noted(KXStatus status, const std::string& file, const std::string& directory);
  // The set just added, or none when it cannot be used.
  HKHDataSet* AddCompanion(HKHSetKind kind, const std::string& file, const std::string& directory,
                           const HKHDataSet& owner);
  HKHDataSet* AddPseudoSet(const std::string& name, const HKHDataSet& owner);
  KXStatus HKSLoadAddenzaSets(HKHDataSet& owner);
  KXStatus HKSLoadSdpSets(HKHDataSet& owner);
  KXStatus LoadSearchSets(const char* key, HKHSetKind kind, HKHSetList& list);

  // Pointers to its elements are kept in base_ and in the link lists of the sets. Neither adding
  // nor splicing moves an element, so they stay good until the element is removed.
  HKHDataSets& sets_;
  const bool allow_duplicates_;
  HKHDataSet* base_ = nullptr;
  KXStatus unreadable_ = 0;
  std::shared_ptr<const DDFInstance> settings_;
};

// The file's name in the letter case that the disk has. Every search opens the files of its set,
// and each of them would have to be looked for in the whole folder if its name had another case.
std::string AsOnDisk(const std::string& file, const std::string& directory) {
  std::string full_name, host_path;
  KXStatus status = KXFileMakeName(&full_name, directory.c_str(), file.c_str(),
                                   HKHFileKindName(HKHDataSet::kBase));
  if (status == 0) status = KXHostPath(full_name.c_str(), &host_path);
  if (status != 0) return file;
  const std::string found = KXFileNamePart(kernel::DocumentPath(host_path).c_str());
  // Only as many letters as were asked for are taken, which drops the extension: "gbr" against
  // "GBR.tpx" gives "GBR".
  const std::string name = found.substr(0, file.size());
  return kernel::EqualNoCase(name, file) ? name : file;
}

// What data files say is most of what an environment takes, and clients keep old ones for long. So
// all of these share a text as long as one of them has it.
struct SharedSettings {
  struct Known {
    std::weak_ptr<kernel::IniText> settings, served;
  };
  std::mutex lock;
  std::vector<Known> all;
};

// Gives the set the text of an equal file read earlier, if one is still in use, and otherwise
// enters its own pair of texts for later ones. The lock is held throughout, so two threads with
// equal files cannot both enter them.
void TakeSettings(const KXIni& read, HKHDataSet* set) {
  SharedSettings& shared = kernel::OfProcess<SharedSettings>();
  std::lock_guard guard(shared.lock);
  std::erase_if(shared.all, [](const auto& known) {
    return known.settings.expired() || known.served.expired();
  });
  set->settings = read;
  for (const auto& known : shared.all) {
    KXIni same = read;
    same.text = known.settings.lock();
    if (kernel::IniFingerprint(same) != kernel::IniFingerprint(read)) continue;
    set->settings = std::move(same);
    set->served_settings.text = known.served.lock();
  }
  // A served text may have been let go by another thread since the clean-up above, as its holders
  // do not take this lock. Then it is null here and is built anew.
  if (set->served_settings.text != nullptr) return;
  set->served_settings = HKSBuildServedSettings(read);
  shared.all.push_back({set->settings.text, set->served_settings.text});
}

// The set is read into a list of its own and moved to the common one only when every check has
// passed, so a failure leaves nothing to undo.
KXStatus BaseSetLoader::LoadBase(const std::string& file, const std::string& directory) {
  DataFile opened;
  const char* extension = HKHFileKindName(HKHDataSet::kBase);
  KXStatus status = OpenDataFile(file, directory, extension, &opened);
  if (!opened.found) ReportDataFile(status, WithExtension(file, extension), directory);
  // A missing file has been reported and counts as 0, but one that was found or cannot be read
  // passes its status on.
  if (status != 0) return opened.found || IsUnreadable(status) ? status : 0;
  settings_ = opened.instance;

  HKHDataSets added;
  HKHDataSet& set = added.emplace_back();
  set.kind = HKHDataSet::kBase;
  set.file = AsOnDisk(file, directory);
  set.directory = directory;
  TakeSettings(opened.settings, &set);
  status = HKSReadDescriptor(*settings_, *settings_, set, &set);
  if (status == 0) status = HKSCheckSynchronisation(*settings_, opened.settings, set);
  if (status == 0) status = Add(added);
  if (status == 0) base_ = &set;
  return status;
}

KXStatus BaseSetLoader::Add(HKHDataSets& set) {
  if (!allow_duplicates_) return HKHAddDataSet(set, sets_);
  sets_.splice(sets_.end(), set);
  return 0;
}

KXStatus BaseSetLoader::Noted(KXStatus status, const std::string& file,
                              const std::string& directory) {
  // Other faults only leave the companion out. Of several unreadable ones the first is kept.
  if (unreadable_ == 0 && IsUnreadable(status))
    unreadable_ = ReportDataFile(status, file, directory);
  return status;
}

HKHDataSet* BaseSetLoader::AddCompanion(HKHSetKind kind, const std::string& file,
                                        const std::string& directory, const HKHDataSet& owner) {
  DataFile opened;
  const std::string name = WithExtension(file, HKHFileKindName(kind));
  const KXStatus open = OpenDataFile(file, directory, HKHFileKindName(kind), &opened);
  if (Noted(open, name, directory) != 0) return nullptr;
  HKHDataSets added;
  HKHDataSet& set = added.emplace_back();
  set.kind = kind;
  set.file = file;
  set.directory = directory;
  set.base = base_;
  KXStatus status = HKSReadDescriptor(*opened.instance, *settings_, owner, &set);
  if (status == 0) status = HKSCheckSynchronisation(*settings_, opened.settings, set);
  // A set that got no name is left out without an error. The result of Add is not needed: a
  // refused set is still in `added`, which is what the last line asks.
  if (Noted(status, name, directory) == 0 && !set.name.empty()) Add(added);
  return added.empty() ? &set : nullptr;
}

// Items that an engine works out itself: described like a set, but without a file.
HKHDataSet* BaseSetLoader::AddPseudoSet(const std::string& name, const HKHDataSet& owner) {
  Keys keys(*settings_, name);
  const std::vector<std::string> description = keys.Lines("Description");
  if (description.size() > 1) keys.Fail("PseudoDPSetDescription");
  if (keys.Status() != 0) return nullptr;
  HKHDataSet& set = sets_.emplace_back();
  set.kind = HKHDataSet::kAddenza;
  set.contents = owner.contents | HKHDataSet::kPseudo;
  set.allowed_uses = owner.allowed_uses;
  set.name = name.substr(0, kLongestName);
  set.section = name.substr(0, kLongestText);
  set.core_country = owner.core_country;
  set.compatible_set = owner.compatible_set;
  if (!description.empty()) set.description = description[0].substr(0, kLongestText);
  set.copyright = owner.copyright;
  set.date_text = owner.date_text;
  set.date = owner.date;
  set.base = base_;
  return &set;
}

// An Addenza set can have several owners: one that is in the list by that name is linked and not
// read again. Its base pointer stays that of the base set that brought it in, so TakeOut for
// another base set leaves it alone.
KXStatus BaseSetLoader::HKSLoadAddenzaSets(HKHDataSet& owner) {
  Keys keys(*settings_, owner.section);
  for (const std::string& file : keys.Names("DPFiles")) {
    const HKHDataSet* set = HKHFindDataSetInList(file, HKHDataSet::kAddenza, sets_);
    if (set == nullptr) set = AddCompanion(HKHDataSet::kAddenza, file, owner.directory, owner);
    if (set != nullptr) owner.addenza.push_back(set);
  }
  for (const std::string& entry : keys.Names("PseudoDPSets")) {
    const std::string name = kernel::Upper(entry);
    const HKHDataSet* set = HKHFindDataSetInList(name, HKHDataSet::kAddenza, sets_);
    if (set == nullptr) set = AddPseudoSet(name, owner);
    if (set != nullptr) owner.addenza.push_back(set);
  }
  return keys.Status();
}

// Needs the Addenza sets to be there already, because a suppression set marks the Addenza set of
// its own name.
KXStatus BaseSetLoader::HKSLoadSdpSets(HKHDataSet& owner) {
  Keys keys(*settings_, owner.section);
  for (const std::string& file : keys.Names("SDPFiles")) {
    const HKHDataSet* set = AddCompanion(HKHDataSet::kSuppression, file, owner.directory, owner);
    if (set == nullptr) continue;
    owner.suppression.push_back(set);
    auto addenza = std::ranges::find_if(
        sets_, [&](const HKHDataSet& other) { return other.Is(set->name, HKHDataSet::kAddenza); });
    if (addenza != sets_.end()) addenza->contents |= HKHDataSet::kHasSuppressionSet;
  }
  return keys.Status();
}

// Additional or key-finder sets, which have Addenza and suppression sets of their own.
KXStatus BaseSetLoader::LoadSearchSets(const char* key, HKHSetKind kind, HKHSetList& list) {
  Keys keys(*settings_, base_->section);
  for (const std::string& file : keys.Names(key)) {
    HKHDataSet* set = AddCompanion(kind, file, base_->directory, *base_);
    if (set == nullptr) continue;
    list.push_back(set);
    // What is wrong in the lists of such a set does not fail the base set; a wrong Addenza list
    // only skips the suppression list. Unreadable files still count, through Noted.
    if (HKSLoadAddenzaSets(*set) == 0) HKSLoadSdpSets(*set);
  }
  return keys.Status();
}

KXStatus BaseSetLoader::LoadCompanions() {
  KXStatus status = HKSLoadAddenzaSets(*base_);
  if (status == 0) status = HKSLoadSdpSets(*base_);
  if (status == 0) status = LoadSearchSets("ADSFiles", HKHDataSet::kAdditional, base_->additional);
  if (status == 0) status = LoadSearchSets("KFXFiles", HKHDataSet::kKeyFinder, base_->key_finders);
  return status;
}

// The flag needs at least one entry and no failure among them. A file that fails only clears it,
// and the load goes on unless that file is unreadable or the key itself is wrong.
KXStatus BaseSetLoader::HKSCheckDualSearchFiles() {
  Keys keys(*settings_, base_->section);
  const std::vector<std::string> entries = keys.Names("DSFiles");
  base_->dual_search_files =
      !entries.empty() && std::ranges::all_of(entries, [&](const std::string& entry) {
        return Noted(HKSCheckFile(entry, *base_), entry, base_->directory) == 0;
      });
  return keys.Status();
}

// Looks beside the data first and then in the given directories in their order. The first that has
// the file is taken, even if the book there turns out to be of no use.
KXStatus BaseSetLoader::HKSLoadAddressBooks(const std::vector<std::string>& directories) {
  Keys keys(*settings_, base_->section);
  for (const std::string& file : keys.Names("AddressBooks")) {
    std::vector<std::string> places = {base_->directory};
    places.insert(places.end(), directories.begin(), directories.end());
    auto place = std::ranges::find_if(places, [&](const std::string& directory) {
      return KXFileExists(directory.c_str(), file.c_str(),
                          HKHFileKindName(HKHDataSet::kAddressBook));
    });
    const HKHDataSet* set = place != places.end()
                                ? AddCompanion(HKHDataSet::kAddressBook, file, *place, *base_)
                                : nullptr;
    if (set != nullptr) base_->address_books.push_back(set);
  }
  return keys.Status();
}

// What is wrong with a set itself is no reason to take the others from anybody. But data that
// people work with never go in silence: then the whole refresh fails, and they keep what they have.
bool MayBePassedOver(KXStatus status, const InstalledFile& installed) {
  // Another failure says nothing about this one set and must stop the load. Success is not among
  // these either, so it gives false.
  constexpr KXStatus kFaults[] = {kInvalidSetting, kOtherRelease, kDataFileDamaged, kFileInUse};
  const auto current = HKSAcquireDataEnvironment();
  // A second set of one name is a slip of who changes the configuration, and he must hear of it.
  const bool is_second = status == kInvalidConfiguration && current == nullptr;
  if (std::ranges::count(kFaults, status) == 0 && !is_second) return false;
  // The line gives only a file, so the sets in use are compared by file: with "gbr" in use a fault
  // in its new file is returned, while one in a newly listed file is passed over.
  return current == nullptr || std::ranges::none_of(current->sets, [&](const HKHDataSet& set) {
           return set.kind == HKHDataSet::kBase && kernel::EqualNoCase(set.file, installed.file);
         });
}

// The root of a set is its base set, or itself if it is one, so comparing addresses catches the
// base set and all that it brought in. Sets of earlier loads have other roots and stay.
void BaseSetLoader::TakeOut() {
  sets_.remove_if([base = base_](const HKHDataSet& set) { return &HKHRootDataSet(set) == base; });
  base_ = nullptr;
}

}  // namespace

namespace housekeeping {

bool ParseInstalledFile(std::string_view line, InstalledFile* installed) {
  const auto parsed = kernel::InstalledDataLine::Parse(line);
  if (parsed) *installed = {kernel::Lower(parsed->code), parsed->folder};
  return parsed.has_value();
}

}  // namespace housekeeping

// A failed step skips the later ones, and the set then goes even when errors are ignored:
// `ignore_errors` changes the result and admits duplicates, but keeps no faulty set.
KXStatus HKSLoadBaseSet(const InstalledFile& installed,
                        const std::vector<std::string>& address_book_directories,
                        bool ignore_errors, HKHDataSets& sets) {
  BaseSetLoader loader(sets, ignore_errors);
  KXStatus status = loader.LoadBase(installed.file, installed.directory);
  if (loader.HasBase()) {
    status = loader.LoadCompanions();
    if (status == 0) status = loader.HKSCheckDualSearchFiles();
    if (status == 0) status = loader.HKSLoadAddressBooks(address_book_directories);
    // Asked last, so that the companions have all been tried and their errors are in the log
    // before the set is given up.
    if (status == 0) status = loader.Unreadable();
    if (status != 0) loader.TakeOut();
  }
  return ignore_errors || status == kFileNotFound ? 0 : status;
}

// The extension of base sets replaces the one given, so "gbr1/gbr.dts" reads "gbr1/gbr.tpx". A
// path that cannot be split is reported and gives 0.
KXStatus HKSLoadSetsFromPath(const std::string& path, HKHDataSets& sets) {
  std::string full_name, directory, file, extension;
  KXStatus status =
      KXFileMakeName(&full_name, nullptr, path.c_str(), HKHFileKindName(HKHDataSet::kBase));
  if (status == 0) status = KXPathSplit(full_name.c_str(), &directory, &file, &extension);
  if (status != 0) {
    KXReportError(status, path.c_str());
    return 0;
  }
  // What follows a full stop of the name would be taken for the extension, and replaced.
  if (file.find('.') != std::string::npos) file = KXFileNamePart(full_name.c_str());
  BaseSetLoader loader(sets, false);
  status = loader.LoadBase(file, directory);
  if (!loader.HasBase()) return status;
  status = loader.LoadCompanions();
  if (status == 0) status = loader.Unreadable();
  if (status != 0) loader.TakeOut();
  return status;
}

// On a failure the sets read so far stay in `sets`, and the lines after it are not looked at.
KXStatus HKSLoadInstalledData(const KXIni& configuration, const char* key, bool ignore_errors,
                              HKHDataSets& sets) {
  constexpr size_t kMostLines = 1000;  // each may have something to complain of, at every refresh
  KXIni view = configuration;
  std::vector<std::string> lines = kernel::IniLines(view, KXDefaultSection(), key);
  if (lines.size() > kMostLines) {
    return KXReportError(kInvalidConfiguration, "Too many " + std::string(key) + " lines");
  }
  // Without data the others may be missing, but not what is installed.
  if (lines.empty() && !ignore_errors) lines.emplace_back();
  std::vector<std::string> books = kernel::IniLines(view, KXDefaultSection(), "AddressBookData");
  if (books.empty()) books.emplace_back();  // the current directory

  KXStatus status = 0;
  for (size_t i = 0; i < lines.size() && status == 0; ++i) {
    InstalledFile installed;
    if (ParseInstalledFile(lines[i], &installed)) {
      status = HKSLoadBaseSet(installed, books, ignore_errors, sets);
      if (MayBePassedOver(status, installed)) {
        KXLogMessage(kernel::Format("! Data set %s in %s is left out", installed.file.c_str(),
                                    installed.directory.c_str())
                         .c_str());
        status = 0;
      }
    } else {
      // A wrong line costs only itself. The empty line put in for a missing key ends here too, and
      // the message then shows ''.
      KXReportError(kInvalidConfiguration,
                    std::string(key) + " is incorrect or missing: '" + lines[i] + "'");
    }
  }
  return status;
}
