/*
 * Opens the DPV library for one directory of tables at a time and puts questions to it. A start
 * goes through the shared registry, which keeps one object per directory, and makes that object
 * current after closing the one before. Searches bypass the registry: they share a lock, translate
 * an OutsideRecord into the library's flat record of bytes, call the lookup and translate the
 * answer back. Opening holds the lock alone, so searches must come after a successful start and
 * keep its handle alive.
 */
#include "engine/format/addenza/resources/delivery_point_library.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <mutex>
#include <shared_mutex>
#include <vector>

#include "engine/format/addenza/messages.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/logs/log.h"
#include "kernel/program/process.h"
#include "kernel/shared_registry.h"
#include "kernel/text/text.h"

namespace addenza {
namespace {

using enum OutsideRecord::Slot;

// Levels of the component log.
constexpr uint32_t kLogConfiguration = 1;
constexpr uint32_t kLogCalls = 3;

// Allocates nothing: the library is also closed when there is no memory left.
void Log(uint32_t level, const char* label, const char* text) {
  // The level is asked first, so that a silent log costs no more than this test.
  if (KXComponentLogLevel(kComponentDeliveryPoint, level)) {
    KXComponentLog(kComponentDeliveryPoint, label, text);
  }
}
void Log(uint32_t level, const char* label, const std::string& text) {
  Log(level, label, text.c_str());
}

constexpr const char* kLibraryNames[] = {"dpv_lookup.dll", "CorrectA32.dll"};

struct Unload {
  void operator()(void* library) const { KXLibraryFree(library); }
};
using LoadedLibrary = std::unique_ptr<void, Unload>;

// Tries a given place as a file, then as a directory with both names, then the bare names. For
// place P the order is P, P/dpv_lookup.dll, P/CorrectA32.dll, dpv_lookup.dll, CorrectA32.dll; the
// first that loads is taken. Null means that none did.
LoadedLibrary LoadLibrary(const std::string& place) {
  std::vector<std::string> names;
  if (!place.empty()) names.push_back(place);
  for (const char* name : kLibraryNames) {
    if (!place.empty()) names.push_back(kernel::JoinPath(place, name));
  }
  names.insert(names.end(), std::begin(kLibraryNames), std::end(kLibraryNames));
  for (const std::string& name : names) {
    void* library = nullptr;
    if (kernel::LoadLibraryIfPresent(name.c_str(), &library)) return LoadedLibrary(library);
  }
  return nullptr;
}

// All of them must be there, also those that are never called.
constexpr const char* kFunctions[] = {
    "z4DpvLoadToMemory", "z4DpvOpencfg", "z4ReloadDpv",  "z4CloseDpv",     "z4DpvAdrInq",
    "dpvLookup",         "z4ver",        "z4DpvGetDate", "SetLogDir_cdecl"};

// Where the tables are, as the library wants it: with a separator at the end.
KXStatus FindTables(const std::string& data_directory, std::string* tables) {
  // Without a directory the tables are sought below the current one. Otherwise "/data" leads to
  // "/data/dpv" in the host's spelling, and then the separator.
  if (data_directory.empty()) {
    *tables = "./dpv/";
    return 0;
  }
  std::string name;
  KXStatus status = KXFileMakeName(&name, data_directory.c_str(), "dpv", nullptr);
  if (status == 0) status = KXHostPath(name.c_str(), tables);
  *tables += '/';
  return status;
}

// What z4DpvOpencfg reads. Everything else is 0.
//
//   offset  field
//   50      u16 2
//   52      pointer to an empty text
//   96      pointer to the directory of the tables
//   228     "NNNY"
//   740     "Y9"
//   743     how much stays in memory: " ", "1" or "2"
using Configuration = std::array<char, 744>;

// The record keeps the pointer to the tables' path, not a copy of the text, so the caller's string
// must stay unchanged while the library may read it.
Configuration MakeConfiguration(const char* tables, BDWStart::Memory memory) {
  Configuration record{};
  const auto put = [&](size_t offset, const void* bytes, size_t size) {
    // Offset 52 is not a multiple of 8, so pointers are copied bytewise instead of being stored
    // through a cast.
    std::memcpy(record.data() + offset, bytes, size);
  };
  const uint16_t kind = 2;
  const char* none = "";
  put(50, &kind, sizeof(kind));
  put(52, &none, sizeof(none));
  put(96, &tables, sizeof(tables));
  put(228, "NNNY", 4);
  put(740, "Y9", 2);
  // The enumerators serve as index: kNone gives " ", kPartial "1" and kFull "2". Their order must
  // therefore not change.
  put(743, &" 12"[static_cast<size_t>(memory)], 1);
  return record;
}

// A text of what dpvLookup reads and writes, which ends in NUL within its field.
struct LookupField {
  OutsideRecord::Slot slot;
  // For the questions the size counts the closing NUL: a field of 6 holds a ZIP Code of five
  // digits.
  size_t offset, size;
  const char* label;  // in the log, if it is there
};
constexpr LookupField kAsked[] = {{kZip, 5, 6, "Input: ZIP:"},
                                  {kAddOn, 11, 5, "Input: +4 (add on):"},
                                  {kDeliveryPoint, 16, 4, "Input: Delivery Point Barcode"},
                                  {kPrimaryNumber, 20, 11, "Input: Matched Primary Number"},
                                  {kSecondaryNumber, 31, 9, "Input: Matched Secondary Number"},
                                  {kSecondaryAbbreviation, 40, 5, "Input: Secondary Abbreviation"}};
// These fields can be full to the last byte and then have no NUL, as the fields of one letter
// show.
constexpr LookupField kAnswered[] = {{kFootnotes, 61, 6, "Output result: Footnotes:"},
                                     {kCmra, 58, 1, "Output result: CMRA:"},
                                     {kConfirmation, 60, 1, "Output result: Confirm Flag:"},
                                     {kPbsa, 69, 1, "Output result: PBSA Ind:"},
                                     {kVacant, 59, 1, nullptr}};

// In front of these texts stand five letters: the record type, Y or N for a unique ZIP Code, for a
// military one and for an address that gets no mail, and Y or NUL for a +4 code that matched.
// Behind those that are asked stands the private mailbox.
class LookupRecord {
 public:
  explicit LookupRecord(const OutsideRecord& asked) {
    constexpr std::string_view kRecordTypes = "FGHPRS";
    constexpr int32_t kAddOnMatched = 31;
    const auto flag = [&](OutsideRecord::Slot slot) {
      return asked.slots[slot] == "Y" ? 'Y' : 'N';
    };
    // For an empty text, index 0 yields NUL, which is not among the letters, so a missing or
    // unknown type becomes H.
    const char type = asked.slots[kRecordType][0];
    bytes_[0] = kRecordTypes.find(type) != std::string_view::npos ? type : 'H';
    bytes_[1] = flag(kUniqueZip);
    bytes_[2] = flag(kMilitaryZip);
    bytes_[3] = flag(kNotDeliverable);
    // A code that did not match is marked with NUL, not with N as in the three flags before.
    bytes_[4] = kernel::ToLong(asked.slots[kReturnCode]) == kAddOnMatched ? 'Y' : '\0';
    for (const LookupField& field : kAsked) Put(field.offset, field.size, asked.slots[field.slot]);
    Put(45, 13, asked.private_mailbox);
    // Comes last because it logs the bytes as they were filled in above.
    LogQuestion(asked);
  }

  char* Bytes() { return bytes_.data(); }

  void Answer(OutsideRecord& record) const {
    for (const LookupField& field : kAnswered) {
      const std::string_view text(bytes_.data() + field.offset, field.size);
      std::string& answer = record.slots[field.slot];
      // If there is no NUL, find returns npos and substr takes the whole field. A blank answer
      // becomes an empty text.
      answer = kernel::Trim(text.substr(0, text.find('\0')));
      if (field.label != nullptr) Log(kLogSearchTexts, field.label, answer);
    }
    const std::string& confirmation = record.slots[kConfirmation];
    // Assigned, not added, so that flags of an earlier search disappear. Confirmation D with a
    // mail agency gives 0x4 + 0x100 + 0x400 = 0x504; confirmation N alone leaves 0x4.
    record.flags = OutsideRecord::kLookedUp;
    if (confirmation == "Y") record.flags |= OutsideRecord::kConfirmed;
    if (confirmation == "D" || confirmation == "S") {
      record.flags |= OutsideRecord::kConfirmedWithoutUnit;
    }
    if (record.slots[kVacant] == "Y") record.flags |= OutsideRecord::kIsVacant;
    if (record.slots[kCmra] == "Y") record.flags |= OutsideRecord::kIsMailAgency;
  }

 private:
  void Put(size_t offset, size_t size, std::string_view text) {
    kernel::CopyText(bytes_.data() + offset, text, size);
  }
  void LogQuestion(const OutsideRecord& asked) const {
    // Log would test the level too, but by then the strings for single letters would have been
    // built.
    if (!KXComponentLogLevel(kComponentDeliveryPoint, kLogSearchTexts)) return;
    Log(kLogSearchTexts, "Input: Record Type:", {bytes_[0]});
    Log(kLogSearchTexts, "Input: Unique Zip flag:", {bytes_[1]});
    Log(kLogSearchTexts, "Input: NonDeliverableFlag:", {bytes_[3]});
    Log(kLogSearchTexts, "Input: ISZip4 match", bytes_[4] == 'Y' ? "Y" : "N");
    for (const LookupField& field : kAsked) {
      Log(kLogSearchTexts, field.label, asked.slots[field.slot]);
    }
    Log(kLogSearchTexts, "Input: PMB", asked.private_mailbox);
  }

  // Starts as zeros, so places that no field covers reach the library as NUL.
  std::array<char, 99> bytes_{};
};

// Searches share the tables; whoever opens or closes them has them alone.
std::shared_mutex tables_lock;
// Lets a search fail at once while tables are being loaded, instead of waiting for the lock.
std::atomic<bool> updating = false;

// Waits for running searches and refuses new ones while it lives.
class Update {
 public:
  Update() {
    // The flag comes before the lock: new searches turn away while this waits for the running
    // ones. A plain flag suffices because starts run under the registry's lock, so two updates do
    // not overlap.
    updating = true;
    tables_lock.lock();
  }
  ~Update() {
    tables_lock.unlock();
    updating = false;
  }
  Update(const Update&) = delete;
  Update& operator=(const Update&) = delete;
};

}  // namespace

// The library with the tables of one directory.
class DeliveryPointLibrary {
 public:
  DeliveryPointLibrary() = default;
  // Closing here, before the members go, keeps the path and the configuration alive until the
  // library has been unloaded.
  ~DeliveryPointLibrary() { Close(); }
  // current_ holds the address of an object, so a copy would not count as the one whose tables are
  // open.
  DeliveryPointLibrary(const DeliveryPointLibrary&) = delete;
  DeliveryPointLibrary& operator=(const DeliveryPointLibrary&) = delete;

  KXStatus Start(BDWStart& request);
  KXStatus Search(OutsideRecord& asked) const;

 private:
  KXStatus Open(const BDWStart& request);
  KXStatus OpenTables(const BDWStart& request);
  void Close();
  template <typename Signature>
  Signature* Function(const char* name) const {
    // The signature is the caller's word; nothing checks it. Names listed in kFunctions are known
    // to exist once Open has gone through them.
    return reinterpret_cast<Signature*>(KXLibraryBind(library_.get(), name));
  }

  // Whose tables are open. The registry's lock guards it: all but searches runs under it.
  static DeliveryPointLibrary* current_;

  LoadedLibrary library_;                  // null while the tables are closed
  // Keeps its old value after Close, so library_ must be tested before it is called.
  int (*lookup_)(char* record) = nullptr;  // bound once: the system's loader has one lock for all
  // The library may go on reading these two.
  std::string tables_;
  Configuration configuration_{};
  KXDate date_;
  std::string version_;
};

DeliveryPointLibrary* DeliveryPointLibrary::current_ = nullptr;

KXStatus DeliveryPointLibrary::Start(BDWStart& request) {
  // If the tables are already open here, the request's library and memory setting have no effect;
  // it just receives the date and version.
  if (current_ != this) {
    Update update;
    // The old tables must go first, as the library holds one directory at a time. Their object
    // lives on without a library, and its searches fail until it is started again.
    if (current_ != nullptr) current_->Close();
    if (KXStatus status = kernel::AtDoor([&] { return Open(request); }); status != 0) {
      // An empty library_ makes searches refuse, and current_ is still null, so the next start
      // tries everything again.
      library_.reset();
      return status;
    }
    current_ = this;
  }
  request.data_date = date_;
  request.library_version = version_;
  return 0;
}

KXStatus DeliveryPointLibrary::Open(const BDWStart& request) {
  library_ = LoadLibrary(request.library);
  if (library_ == nullptr) {
    return KXReportError(kLibraryMissing, "CorrectA32.dll or dpv_lookup.dll");
  }
  // Testing all names before the first call means that later calls through Function need no test
  // for null, and that an unsuitable library fails before it touches any tables.
  for (const char* function : kFunctions) {
    if (KXLibraryBind(library_.get(), function) == nullptr) {
      return KXReportError(kFunctionMissing, function);
    }
  }
  lookup_ = Function<int(char*)>("dpvLookup");
  Log(kLogCalls, "DPV DLL:", "Opened and Bound Functions");
  RETURN_IF_ERROR(FindTables(request.data_directory, &tables_));
  Log(kLogConfiguration, "DPV Data Directory:", tables_);
  RETURN_IF_ERROR(OpenTables(request));

  std::array<char, 256> version{};
  Function<void(char*)>("z4ver")(version.data());
  // Takes the text up to the first NUL, or the whole buffer if there is none.
  version_.assign(version.begin(), std::ranges::find(version, '\0'));
  // The date may be null or unreadable; neither makes the start fail.
  const char* date = Function<const char*()>("z4DpvGetDate")();
  (void)KXDateParse(kernel::OrEmpty(date), "yyyymmdd", &date_);
  Log(kLogConfiguration, "DPV Data date:", kernel::DateText("dd/mm/yyyy", date_));
  Log(kLogConfiguration, "DPV Version Info: ", version_);
  return 0;
}

KXStatus DeliveryPointLibrary::OpenTables(const BDWStart& request) {
  constexpr const char* kMemoryNames[] = {"None", "Partial", "Full"};
  const BDWStart::Memory memory = request.memory;
  Log(kLogConfiguration, "DPV Data path:", request.data_directory);
  Log(kLogConfiguration, "DPV Caching set to:", kMemoryNames[static_cast<size_t>(memory)]);
  // Success is told differently here: SetLogDir_cdecl returns 0 when it fails, z4DpvOpencfg below
  // when it succeeds.
  if (KXComponentLogLevel(kComponentDeliveryPointLibrary, 1) &&
      Function<int(const char*)>("SetLogDir_cdecl")(tables_.c_str()) == 0) {
    return KXReportError(kFunctionFailed, "fn_z4SetLogDirectory");
  }
  // Knows only full or not: kPartial passes 0 here and reaches the library through the last byte
  // of the configuration.
  Function<int(int)>("z4DpvLoadToMemory")(memory == BDWStart::Memory::kFull ? 1 : 0);
  // Kept in a member because the library may read it after the call. It points into tables_, which
  // must not change while the tables are open.
  configuration_ = MakeConfiguration(tables_.c_str(), memory);
  if (Function<int(const char*)>("z4DpvOpencfg")(configuration_.data()) != 0) {
    return KXReportError(kFunctionFailed, "DPV startup error - failed to open data files in " +
                                              request.data_directory);
  }
  Log(kLogCalls, "Startup3rdPartyLib:", "z4DpvOpencfg() called");
  return 0;
}

// Takes no lock itself. Start calls it under an Update; the destructor runs when the last handle
// has gone, so no search may still be using the object then.
void DeliveryPointLibrary::Close() {
  // An object that lost its tables to another, or whose start failed, has nothing to close; going
  // on would close the tables of the current one.
  if (current_ != this) return;
  current_ = nullptr;
  // Must precede the unloading, since the function lives in the library. A failure is reported but
  // does not stop the unloading.
  if (int failure = Function<int()>("z4CloseDpv")(); failure != 0) {
    (void)kernel::AtDoor([failure] {
      return KXReportError(
          kFunctionFailed,
          kernel::Format("BBH API returned error: %i on call to z4CloseDpv()", failure));
    });
  }
  Log(kLogCalls, "CloseDownBBHAPI:", "z4CloseDpv() called");
  library_.reset();
  Log(kLogCalls, "Unloaded DLL:", tables_);
}

KXStatus DeliveryPointLibrary::Search(OutsideRecord& asked) const {
  // Held until the return, so an Update cannot unload the library during a lookup.
  std::shared_lock searching(tables_lock, std::defer_lock);
  if (!updating) searching.lock();
  // Two cases give the same error: the tables are changing right now, or another directory has
  // taken them and this object was not started again.
  if (!searching || library_ == nullptr) {
    return KXReportError(kDeliveryPointsUpdating, "BBHDPVSearch()");
  }
  LookupRecord record(asked);
  // Only 1 counts as failure, and then the caller's record is left as it was.
  if (lookup_(record.Bytes()) == 1) {
    const auto text = [&](OutsideRecord::Slot slot) { return asked.slots[slot].c_str(); };
    const std::string question = kernel::Format(
        "Search: ZIP: %s, +4: %s, Primary: %s Secondary: %s Abbrev: %s", text(kZip), text(kAddOn),
        text(kPrimaryNumber), text(kSecondaryNumber), text(kSecondaryAbbreviation));
    Log(kLogConfiguration, "Error in DPV lookup", question);
    return KXReportError(kLookupFailed, question.c_str());
  }
  record.Answer(asked);
  return 0;
}

namespace {

KXStatus StartLibrary(void** slot_object, uint32_t, SHRAcquire& acquire) {
  auto& request = *static_cast<BDWStart*>(acquire.argument);
  // The registry already has an object for this directory. Starting it again does little if it is
  // current and takes the tables back if another has them.
  if (*slot_object != nullptr) {
    return static_cast<DeliveryPointLibrary*>(*slot_object)->Start(request);
  }
  KXAllocating what("Allocating instance for DPV engine");
  auto library = std::make_unique<DeliveryPointLibrary>();
  const KXStatus status = library->Start(request);
  // The registry gets the object after success only. On failure the unique_ptr deletes it, and the
  // slot stays empty.
  if (status == 0) *slot_object = library.release();
  return status;
}

void ReleaseLibrary(void** slot_object, void*, uint32_t remaining) {
  if (remaining == 0) {
    // The temporary takes over the object and deletes it at the end of the statement, which closes
    // the tables if they are still its own.
    std::unique_ptr<DeliveryPointLibrary>(static_cast<DeliveryPointLibrary*>(*slot_object));
  }
}

KXStatus Acquire(BDWStart& request) {
  SHRAcquire acquire{.slot = kSlotDeliveryPoint,
                     .key = request.data_directory,
                     .constructor = StartLibrary,
                     .destructor = ReleaseLibrary,
                     .argument = &request};
  SHRRelease release{acquire.slot, acquire.key};
  RETURN_IF_ERROR(SHRRequest(acquire));
  release.object = acquire.object;
  // The pointer does not own the object: its deleter gives the registry's reference back. The
  // handle the request held before is released after the new one exists, so restarting with the
  // same directory does not close the tables in between. If reset runs out of memory, it calls the
  // deleter, and the reference is not lost.
  request.opened.reset(
      static_cast<DeliveryPointLibrary*>(acquire.object),
      [release = std::move(release)](auto*) mutable { (void)SHRRequest(release); });
  return 0;
}

// Adds a second report that names this module to the one made where the failure arose.
KXStatus Reported(KXStatus status) {
  return status == 0 ? 0 : KXReportError(status, "In DPV Wrapper library");
}

}  // namespace
}  // namespace addenza

KXStatus BDWDispatch(BDWStart& request) {
  // Comes first, so that errors of the start itself already find the module registered.
  addenza::RegisterOutsideLookup();
  return addenza::Reported(kernel::AtDoor([&] { return addenza::Acquire(request); }));
}

// Neither pointer is tested for null. Searches may run in parallel, but each needs a record of its
// own because the answer is written into it.
KXStatus BDWDispatch(const BDWSearch& request) {
  return addenza::Reported(
      kernel::AtDoor([&] { return request.library->Search(*request.record); }));
}
