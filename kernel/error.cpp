#include "kernel/error.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <exception>
#include <mutex>
#include <utility>

#include "kernel/error_notes.h"
#include "kernel/list.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/shortages.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

constexpr kernel::MessageText kKernelTexts[] = {
    {0, "No error"},
    {kNotPossible, "Operation not possible"},
    {kOutOfMemory, "Out of memory"},
    {kFileNotFound, "File not found"},
    {kConfigurationNotFound, "Configuration file not found"},
    {kReadFailed, "File read failed"},
    {kWriteFailed, "File write failed"},
    {kFileInUse, "File is in use or access is denied"},
    {kDataDateWrong, "Data file has no date or another date"},
    {kTooManyFiles, "Too many open files"},
    {kCannotCreate, "File cannot be created"},
    {kInvalidFileName, "Invalid file name"},
    {-1022, "File not available"},
    {-1023, "File not available"},
    {kDirectoryUnreadable, "Read failure on drive or directory"},
    {kInvalidDrive, "Invalid drive"},
    {kDirectoryNotFound, "Directory not found"},
    {kUnknownOption, "Unknown option"},
    {kConfigurationUnreadable, "Configuration file cannot be read"},
    {kUnknownHotKey, "Unknown hot key"},
    {kDataFileDamaged, "Data file is damaged"},
    {kNoSuchItem, "No such list item"},
    {kNoTextResource, "Text resource not available"},
    {kThreadNotStarted, "Thread cannot be started"},
    {kThreadStateFailed, "Thread state cannot be created"},
    {kProgramNotStarted, "Program cannot be started"},
    {kLibraryNotLoaded, "Library cannot be loaded"},
    {kBufferTooLarge, "Buffer size too large"},
    {-3450, "SHR: Unknown operation"},
    {-3452, "SHR: Unable to find key when expected"},
    {-4610, "XML operation failed"},
    {-4611, "XML document cannot be read"},
    {-4612, "No such XML document"},
    {-4613, "XML parser is not initialised"},
    {-4614, "XML stylesheet failed"},
    {-13001, "ELG: Bad function number"},
    {-13002, "ELG: Log file cannot be opened"},
    {-13003, "ELG: No key for the engine log"},
    {-13004, "ELG: Communications Error"},
    {-13005, "ELG: Bad handle"},
};

constexpr kernel::MessageText kGeneralTexts[] = {
    {-2900, "Bad function number at API entry"},
    {-2901, "Kernel is not initialised"},
    {-2902, "Function number not recognised by server glue"},
    {-2903, "Can't create server instance"},
    {-2904, "No initialisation instance found for this client"},
    {-2905, "Bad client addenza handle specified"},
    {-2906, "Error at server"},
    {-2907, "Addenza handle invalid"},
    {-2908, "Bad format for addenza set code"},
    {-2909, "Addenza set could not be opened"},
    {-2910, "Error with client Addenza plugin"},
    {-2911, "Bad Addenza syntax specified"},
    {-2912, "Unable to load shared library"},
    {-2913, "Unable to bind function"},
    {-2914, "Error returned from external function call"},
};

// Flags of a thread.
constexpr uint32_t kRecord = 1;
constexpr uint32_t kKeepHistory = 2 | 4;
constexpr uint32_t kWriteToLog = 4 | 8;
constexpr uint32_t kDefaultFlags = 7;

// What every report looks at: plain numbers, so that one which is not recorded costs next to
// nothing.
struct KXThreadState {
  uint32_t flags = kDefaultFlags;
  uint32_t suppressed = 0;
  KXStatus last = 0;
  bool history_gone = false;  // the thread is ending
  const char* not_allocated = nullptr;
  uint32_t shortages = 0;
  kernel::ErrorNotes* notes = nullptr;  // the innermost
};
constinit thread_local KXThreadState errors;

using Line = std::array<char, 256>;

class History;
constinit std::mutex histories_lock;
constinit History* histories = nullptr;

// The last 200 lines of a thread. The first few have their place here, so that running out of
// memory can be recorded without taking any.
class History {
 public:
  History() {
    std::lock_guard guard(histories_lock);
    next_ = histories;
    histories = this;
  }
  ~History() {
    errors.history_gone = true;
    std::lock_guard guard(histories_lock);
    History** place = &histories;
    while (*place != this) place = &(*place)->next_;
    *place = next_;
  }
  History(const History&) = delete;
  History& operator=(const History&) = delete;

  void Add(const Line& line, bool may_allocate) {
    std::lock_guard guard(histories_lock);
    if (may_allocate && all_ == nullptr) MakeRoom();
    if (count_ == size_) {
      first_ = (first_ + 1) % size_;
      --count_;
    }
    lines_[(first_ + count_++) % size_] = line;
  }

  // Those of this thread, then, when asked, those of all others.
  std::vector<std::string> Texts(bool of_all) const {
    std::lock_guard guard(histories_lock);
    std::vector<std::string> texts;
    AppendTo(texts);
    for (const History* other = histories; of_all && other != nullptr; other = other->next_) {
      if (other != this) other->AppendTo(texts);
    }
    return texts;
  }

 private:
  static constexpr uint32_t kReserved = 8;
  static constexpr uint32_t kKept = 200;

  void MakeRoom() {
    try {
      all_ = std::make_unique_for_overwrite<Line[]>(kKept);
    } catch (const std::bad_alloc&) {
      return;
    }
    for (uint32_t i = 0; i < count_; ++i) all_[i] = lines_[(first_ + i) % size_];
    lines_ = all_.get();
    size_ = kKept;
    first_ = 0;
  }
  void AppendTo(std::vector<std::string>& texts) const {
    for (uint32_t i = 0; i < count_; ++i) {
      texts.emplace_back(lines_[(first_ + i) % size_].data());
    }
  }

  std::array<Line, kReserved> reserved_;
  std::unique_ptr<Line[]> all_;
  Line* lines_ = reserved_.data();
  uint32_t size_ = kReserved;
  uint32_t first_ = 0;
  uint32_t count_ = 0;
  History* next_;
};

// Null while the thread ends.
History* OwnHistory() {
  if (errors.history_gone) return nullptr;
  thread_local History history;
  return &history;
}

std::atomic<KXFatalExitHook> fatal_exit_hook;
std::atomic<KXMessageHook> message_hook;
std::atomic<KXInputHook> input_hook;

// What the first module that knows the code says of it; nothing when none does. An error must be
// reportable without memory too.
template <typename Answer, typename... Arguments>
Answer FirstAnswer(const KXHookChain<Answer (*)(Arguments...)>& chain,
                   std::type_identity_t<Arguments>... arguments) {
  try {
    for (auto handler : chain.Handlers()) {
      if (Answer answer = handler(arguments...)) return answer;
    }
  } catch (const std::bad_alloc&) {
  }
  return {};
}

// "> text (detail)"; when it is too long the detail is cut first.
Line ErrorLine(KXStatus code, const char* detail) {
  Line line;
  const char* text = KXErrorText(code);
  if (detail == nullptr) {
    std::snprintf(line.data(), line.size(), "> %s", text);
    return line;
  }
  const size_t around = std::strlen(text) + std::strlen(">  ()") + 1;
  const size_t room = around < line.size() ? line.size() - around : 0;
  std::snprintf(line.data(), line.size(), "> %s (%.*s)", text, static_cast<int>(room), detail);
  return line;
}

// Details quote what peers have sent, and no peer may begin a line of the log, nor move the cursor
// of the window where it is read.
Line AsOneLine(Line line) {
  const auto end = std::ranges::find(line, '\0');
  std::replace_if(
      line.begin(), end, [](char c) { return (kernel::CharClass(c) & kCharControl) != 0; }, ' ');
  return line;
}

// Without a hook that will show the text, the log shows it on standard error.
void LogForUser(const char* text) {
  const bool console = message_hook.load() == nullptr;
  kernel::LogLine(text, kernel::kToLog | (console ? kernel::kToConsole : 0));
}

void Record(KXStatus code, const char* detail, uint32_t flags) {
  const uint32_t wanted = errors.flags;
  errors.last = code;
  if (errors.notes != nullptr && detail != nullptr) errors.notes->Add(code, detail);
  const Line line = ErrorLine(code, detail);
  History* history = OwnHistory();
  if ((wanted & kKeepHistory) != 0 && history != nullptr) {
    history->Add(line, code != kOutOfMemory);
  }
  if ((wanted & kWriteToLog) != 0 && KXLogErrors()) KXLogMessage(AsOneLine(line).data());
  KXMessageHook show = message_hook;
  if ((flags & kShowToUser) != 0 && code != 0 && show != nullptr) show(line.data());
}

const char* GeneralText(KXStatus code, uint16_t) {
  return kernel::FindMessage(kGeneralTexts, code);
}
const KXModuleTexts kModuleTexts(GeneralText);

}  // namespace

KXStatus KXReportError(KXStatus code, const char* detail, uint32_t flags) {
  if (detail != nullptr && *detail == '\0') detail = nullptr;
  if (code == kOutOfMemory) ++errors.shortages;
  const bool news = code != errors.last || detail != nullptr || (flags & kShowToUser) != 0;
  if (news && errors.suppressed == 0 && (errors.flags & kRecord) != 0 && KXStartCount() > 0) {
    Record(code, detail, flags);
  }
  return code;
}

void KXErrorSuppress() { ++errors.suppressed; }

void KXErrorRestore() {
  if (errors.suppressed > 0) --errors.suppressed;
}

void KXSetThreadErrorFlags(uint32_t flags) { errors.flags = flags; }

KXStatus KXLastError() { return errors.last; }

KXStatus KXErrorHistoryList(uint32_t flags, KXList** list) {
  if (list == nullptr) return 0;
  *list = nullptr;
  return kernel::AtDoor([&] {
    const History* history = OwnHistory();
    *list = kernel::NewTextList(history != nullptr ? history->Texts(flags != 0)
                                                   : std::vector<std::string>());
    return *list != nullptr ? 0 : kernel::ReportOutOfMemory();
  });
}

const char* KXErrorText(KXStatus code) { return KXErrorTextLang(code, KXCurrentLanguage()); }

const char* KXErrorTextLang(KXStatus code, uint16_t language) {
  const char* text = kernel::FindMessage(kKernelTexts, code);
  if (text == nullptr) text = FirstAnswer(KXChainText(), code, language);
  if (text != nullptr) return text;
  thread_local std::array<char, 20> unknown;
  std::snprintf(unknown.data(), unknown.size(), "Error %d", code);
  return unknown.data();
}

uint16_t KXStatusLevel(KXStatus code) {
  const uint16_t level = FirstAnswer(KXChainLevel(), code);
  if (level != 0) return level;
  return code >= 0 ? 1 : 0;
}

void KXFatalError(const char* text) {
  constexpr int kExitCode = 3;
  static std::atomic<bool> dying = false;
  if (dying.exchange(true)) _exit(kExitCode);
  KXLogFlushForExit();
  // On standard error too, since the window that is to show it may fail.
  kernel::LogLine(text, kernel::kToLog | kernel::kToConsole);
  if (KXFatalExitHook hook = fatal_exit_hook) hook();
  if (KXMessageHook show = message_hook) show(text);
  _exit(kExitCode);
}

void KXSetFatalExitHook(KXFatalExitHook hook) { fatal_exit_hook = hook; }
void KXSetMessageHook(KXMessageHook hook) { message_hook = hook; }
void KXSetInputHook(KXInputHook hook) { input_hook = hook; }
KXMessageHook KXGetMessageHook() { return message_hook; }
KXInputHook KXGetInputHook() { return input_hook; }

KXStatus KXGenRegister() { return KXRegisterLibrary("KXGENLD", "1.00", "1.120-"); }

KXAllocating::KXAllocating(const char* what)
    : what_(what), exceptions_(std::uncaught_exceptions()) {
  errors.not_allocated = nullptr;
}

// An exception passes the innermost scope first.
KXAllocating::~KXAllocating() {
  const bool passed = std::uncaught_exceptions() > exceptions_;
  if (passed && errors.not_allocated == nullptr) errors.not_allocated = what_;
}

namespace kernel {

ErrorNotes::ErrorNotes() : outer_(std::exchange(errors.notes, this)) {}

ErrorNotes::~ErrorNotes() { errors.notes = outer_; }

void ErrorNotes::Add(KXStatus code, const char* detail) {
  if (outer_ != nullptr) outer_->Add(code, detail);
  // A detail may quote all that a peer has sent, of which the log too has only the beginning.
  const size_t length = strnlen(detail, sizeof(Line));
  try {
    if (noted_.size() < kMost) noted_.push_back({code, std::string(detail, length)});
  } catch (const std::bad_alloc&) {
  }
}

void LogAndShow(const char* text) {
  LogForUser(text);
  if (KXMessageHook show = message_hook) show(text);
}

void ResetThreadErrors() {
  errors.flags = kDefaultFlags;
  errors.suppressed = 0;
  errors.last = 0;
}

uint32_t MemoryShortages() { return errors.shortages; }

KXStatus ReportOutOfMemory() {
  return KXReportError(kOutOfMemory, std::exchange(errors.not_allocated, nullptr));
}

}  // namespace kernel
