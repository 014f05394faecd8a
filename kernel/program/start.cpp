#include "kernel/program/start.h"

#include <dlfcn.h>
#include <link.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <optional>
#include <set>
#include <utility>

#include "kernel/error.h"
#include "kernel/files/current_folder.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/files/patience.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/memory.h"
#include "kernel/program/chains.h"
#include "kernel/program/command_line.h"
#include "kernel/program/language.h"
#include "kernel/program/start_notes.h"
#include "kernel/program/system_info.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

constexpr const char* kDefaultSection = "KXDefault";

// How long the last stop waits for other threads: they report their end before they detach. Where
// one remains, an ordinary stop ends the whole program, so that gives a busy machine more time.
constexpr std::chrono::seconds kDetachTime(10), kForcedDetachTime(2);

// What the command line says; it goes before the settings.
struct Options {
  std::string ini_file, section, log_file, data_dir, hot_key, search_text;
  bool log_errors = false;
  uint16_t language = 0;
};

// The directory of the program, or of the library that the kernel is part of. Never empty, which
// would mean the current directory: libraries and programs are loaded from here.
std::string OwnDirectory() {
  Dl_info info = {};
  link_map* module = nullptr;
  void* here = reinterpret_cast<void*>(&KXKernelStart);
  const bool known = dladdr1(here, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP) != 0;
  const bool library = known && module != nullptr && *module->l_name != '\0';
  // The link of a program that an update has replaced still names its directory.
  std::error_code error;
  const auto file = library ? std::filesystem::weakly_canonical(module->l_name, error)
                            : std::filesystem::read_symlink("/proc/self/exe", error);
  return file.is_absolute() ? kernel::DocumentPath(file.parent_path().string()) : "/";
}

// A text that threads read without a lock while another one starts the kernel. Whatever it has been
// stays in memory, so no pointer to it ever dangles; there are only as many as configurations.
class LastingText {
 public:
  const char* Get() const { return current_; }
  // Under the start-up lock.
  void Set(const std::string& text) { current_ = all_.insert(text).first->c_str(); }

 private:
  std::set<std::string> all_;
  std::atomic<const char*> current_ = "";
};

// What the kernel knows of the running program.
struct Values {
  Values() { Reset(); }
  // As before the start.
  void Reset() {
    program_dir.Set(own_directory);
    home_dir.Set(kernel::CurrentDirectory());
    data_dir.Set(home_dir.Get());
    ini_file.Set("");
    section.Set(kDefaultSection);
    run_time_section.Set("");
    build_date.Set("dd MMMM yyyy");
  }

  const std::string own_directory = OwnDirectory();
  LastingText program_dir, home_dir, data_dir, ini_file, section, run_time_section, build_date;
};

struct Kernel {
  // The start-up lock. The numbers may be read without it.
  KXLock lock;
  std::condition_variable_any stopped;
  std::atomic<uint32_t> starts = 0;
  std::atomic<uint32_t> stopping_thread = 0;  // while the last stop runs
  uint32_t holds = 0;                         // see kernel::HoldStarted
  std::atomic<uint32_t> flags = 0;
  std::atomic<uint16_t> trace_level = 0;
  std::atomic<bool> ever_started = false;
  std::atomic<bool> windowed = false;
  std::optional<std::string> base_name;
  std::vector<std::string> notes;  // see kernel::TakeStartNotes
  Values values;

  std::mutex program_lock;  // taken last of all: logs ask for the program's name
  KXProgramInfo program;
};

Kernel& TheKernel() { return kernel::OfProcess<Kernel>(); }

// Settings that name a directory may do it from the current one.
std::string FullDirectory(const std::string& named, const std::string& fallback) {
  std::string full_name;
  const std::string written = kernel::DocumentPath(named);
  if (named.empty() || KXFileMakeName(&full_name, nullptr, written.c_str(), nullptr) != 0) {
    return fallback;
  }
  while (full_name.size() > 1 && kernel::IsSeparator(full_name.back())) full_name.pop_back();
  return full_name;
}

// What the environment says of the configuration: "file" or "file,section".
void ReadEnvironment(Options& options) {
  const char* variable = std::getenv("KXINI");
  if (variable == nullptr) return;
  const std::string text = kernel::DocumentPath(variable);
  const size_t comma = std::min(text.find(','), text.size());
  if (options.ini_file.empty()) options.ini_file = kernel::Trim(text.substr(0, comma));
  if (options.section.empty() && comma < text.size()) {
    options.section = kernel::Trim(text.substr(comma + 1));
  }
}

// Looks for the configuration file: the one named, else the default one in the home or the program
// directory. False when there is none; the name is then the one under which it can be created.
bool FindConfiguration(const std::string& named, std::string& full_name) {
  const std::string name = named.empty() ? TheKernel().base_name.value_or("") : named;
  if (name.empty()) return false;
  if (named.empty()) {
    const std::string folders[] = {KXHomeDir(), KXProgramDir()};
    if (kernel::FindSettings(folders, name.c_str(), &full_name)) return true;
  } else {
    full_name = kernel::IniFileName(name.c_str());
    const bool has_directory = KXFileNamePart(name.c_str()) != name.c_str();
    if (has_directory || KXFileExists(nullptr, full_name.c_str(), nullptr)) return true;
  }
  (void)KXFileMakeName(&full_name, KXProgramDir(), name.c_str(), "ini");
  return false;
}

// Loads the configuration as the kernel's current settings. Without one the kernel runs on an empty
// text. An error is the caller's to report, once there is a log.
KXStatus OpenConfiguration(const Options& options, uint32_t flags) {
  const KXErrorSuppression no_log_yet;
  std::string full_name;
  const bool found = FindConfiguration(options.ini_file, full_name);
  TheKernel().values.ini_file.Set(full_name);
  const KXStatus status = found ? KXKernelIniOpen(full_name.c_str()) : kFileNotFound;
  if (status == 0) return 0;
  kernel::KernelIniPush(kernel::IniFromText({}), full_name);
  const bool needed = !options.ini_file.empty() && (flags & kStartIniOptional) == 0;
  return status == kFileNotFound && !needed ? 0 : status;
}

void ReadDirectories(KXIni& settings, const Options& options) {
  Values& values = TheKernel().values;
  const char* section = KXKernelSection();
  auto directory = [&](const char* key, const std::string& fallback) {
    return FullDirectory(kernel::IniValue(settings, section, key), fallback);
  };
  values.program_dir.Set(directory("ProgDir", KXProgramDir()));
  values.home_dir.Set(directory("HomeDir", KXHomeDir()));
  values.data_dir.Set(FullDirectory(options.data_dir, directory("DataDir", KXHomeDir())));
}

void OpenLog(KXIni& settings, const Options& options, bool program) {
  Kernel& state = TheKernel();
  const char* section = KXKernelSection();
  auto wanted = [&](const char* key, bool fallback) {
    return KXIniGetBool(settings, section, key, fallback);
  };
  KXLogSettings log;
  log.file =
      options.log_file.empty() ? kernel::IniValue(settings, section, "LogFile") : options.log_file;
  log.console = program && !state.windowed;
  log.errors = options.log_errors || wanted("LogError", true);
  log.trace = wanted("LogTrace", true);
  log.tick = wanted("LogTick", false);
  log.time = wanted("LogTime", false);
  log.thread = wanted("LogThread", false);
  (void)KXLogOpen(log);  // a log that cannot be opened has been reported and stops nothing
}

// Whoever misspells the section would wonder why his settings have no effect.
bool IsSectionMissing(const Options& options) {
  return !options.section.empty() && !KXKernelIniHasSection(KXRunTimeSection()) &&
         KXFileExists(nullptr, KXKernelIniFile(), nullptr);
}

// What the user has to know of the settings that were found.
void WriteNotes(const Options& options, uint32_t routes) {
  std::vector<std::string>& notes = TheKernel().notes;
  notes = kernel::TakePassedOver();
  if (IsSectionMissing(options)) {
    notes.push_back("No section [" + kernel::Printable(KXRunTimeSection()) + "] in " +
                    kernel::Printable(KXKernelIniFile()) +
                    ", so [KXDefault] holds: is its name right?");
  }
  for (const std::string& note : notes) kernel::LogLine("! " + note, routes);
}

KXStatus FirstStart(uint32_t flags, Options options, bool program) {
  Kernel& state = TheKernel();
  state.flags = flags;
  if ((flags & kStartIgnoreEnvironment) == 0) ReadEnvironment(options);
  const KXStatus status = OpenConfiguration(options, flags);

  Values& values = state.values;
  constexpr size_t kSectionLimit = 80;
  const std::string named = options.section.empty() ? KXGetProgramInfo().name : options.section;
  values.run_time_section.Set(named.substr(0, kSectionLimit));
  if (KXKernelIniHasSection(KXRunTimeSection())) values.section.Set(KXRunTimeSection());
  KXIni settings;
  KXIniPushEnv(settings);

  const char* section = KXKernelSection();
  ReadDirectories(settings, options);
  values.build_date.Set(kernel::IniValue(settings, section, "BuildDate", KXBuildDatePicture()));
  OpenLog(settings, options, program);
  const uint32_t routes = program ? kernel::kToLog | kernel::kToConsole : kernel::kToLog;
  WriteNotes(options, routes);
  uint16_t language = options.language;
  if (language == 0) {
    language =
        static_cast<uint16_t>(KXIniGetLong(settings, section, "Language", dialling::kEnglish));
  }
  (void)KXSetLanguage(language != 0 ? language : dialling::kEnglish);
  KXSetHotKey(options.hot_key.c_str());
  KXSetSearchText(options.search_text.c_str());
  KXStressBegin();
  if ((flags & kStartKeepIni) == 0) KXKernelIniClose();
  return status == 0 ? 0 : KXReportError(status, KXKernelIniFile());
}

KXStatus Start(const char* name, const char* version, const char* revision, uint32_t flags,
               Options options, bool program) {
  Kernel& state = TheKernel();
  // A stop handler may come here: what it starts ends with the stop.
  if (state.stopping_thread == kernel::ThreadId()) return 0;
  std::unique_lock lock(state.lock);
  if (state.stopping_thread != 0) {
    const kernel::ThreadSteppedAside aside;
    state.stopped.wait(lock, [&] { return state.stopping_thread == 0; });
  }
  if (state.starts > 0) {
    ++state.starts;
    return 0;
  }
  KXKernelReset();
  KXKernelIdentify(name, version, revision);
  state.starts = 1 + state.holds;
  state.ever_started = true;
  return FirstStart(flags, std::move(options), program);
}

void ApplyOption(const std::string& name, const std::string& value, uint32_t& flags,
                 Options& options) {
  constexpr std::pair<std::string_view, std::string Options::*> kTexts[] = {
      {"INI", &Options::ini_file},
      {"SECTION", &Options::section},
      {"LOG", &Options::log_file},
      {"DATADIR", &Options::data_dir},
  };
  for (const auto& [option, text] : kTexts) {
    if (name == option) options.*text = value;
  }
  if (name == "ERRORS") options.log_errors = true;
  if (name == "LANGUAGE") options.language = static_cast<uint16_t>(kernel::ToLong(value));
  if (name == "HOTKEY") {
    flags |= kStartHotKey;
    options.hot_key = value;
  }
  if (name == "RUN" && (flags & kStartNoRun) == 0) {
    flags &= ~kStartHotKey;
    options.hot_key.clear();
    options.search_text = value;
  }
}

void ShowVersion() {
  const std::string line = kernel::VersionLine();
  if (KXMessageHook hook = KXGetMessageHook()) {
    hook(line.c_str());
  } else {
    std::printf("%s\n", kernel::ToUtf8(line).c_str());
  }
}

// Shown even by a program that fails before it has a window, or after.
void ShowFailure(KXStatus status) {
  const std::string name = KXGetProgramInfo().name;
  const std::string text = (name.empty() ? "Application error" : name) + "\n" + KXErrorText(status);
  kernel::LogAndShow(text.c_str());
}

// Threads report their end before they detach, so they get a moment. In a forced stop those that
// remain are only named: the caller may be one of several servers. True when none remains.
bool WaitForThreads(bool forced) {
  // One that had stepped aside may come back between two looks, so the list that ends the wait is
  // also the one that is judged.
  std::vector<uint32_t> active;
  if (kernel::TryFor(forced ? kForcedDetachTime : kDetachTime,
                     [&] { return (active = kernel::ThreadsActive()).empty(); }))
    return true;
  if (!forced) KXFatalError("SHUTDOWN WHILST THREADS ACTIVE");
  std::string line = "Stopped with threads active:";
  for (uint32_t thread : active) line += " #" + std::to_string(thread);
  KXLogMessage(line.c_str());
  return false;
}

void Stop(KXStatus status, bool forced) {
  Kernel& state = TheKernel();
  if (state.starts == 0) return;
  if (status < 0) ShowFailure(status);
  {
    std::lock_guard guard(state.lock);
    if (state.starts == 0 || state.stopping_thread != 0) return;
    if (state.starts > 1 && !forced) {
      --state.starts;
      return;
    }
    state.starts = 1;
    state.stopping_thread = kernel::ThreadId();
  }
  for (KXStopHandler handler : KXChainStop().Handlers()) handler(1);
  const bool alone = WaitForThreads(forced);
  std::lock_guard guard(state.lock);
  KXKernelIniReset();
  kernel::CloseResources();
  KXDataVersionReset();
  KXStressEnd();
  if (alone) KXLogClose();  // otherwise it stays for the last words of the others
  state.starts = 0;
  state.stopping_thread = 0;
  state.stopped.notify_all();
}

std::string Shortened(const char* text, size_t limit = std::string::npos) {
  return std::string(kernel::OrEmpty(text)).substr(0, limit);
}

}  // namespace

void KXSetIniBaseName(const char* text) {
  constexpr size_t kNameLimit = 256;
  Kernel& state = TheKernel();
  std::lock_guard guard(state.lock);
  const std::string name = Shortened(text, kNameLimit);
  if (!state.base_name) state.base_name = name.substr(0, name.find('.'));
}

void KXSetWindowedProgram() { TheKernel().windowed = true; }

KXStatus KXKernelStart(const char* name, const char* version, const char* revision, uint32_t flags,
                       const char* ini_file, const char* section) {
  return kernel::AtDoor([&] {
    Options options;
    options.ini_file = Shortened(ini_file);
    options.section = Shortened(section);
    return Start(name, version, revision, flags, std::move(options), false);
  });
}

KXStatus KXKernelStartArgs(const char* name, const char* version, const char* revision,
                           uint32_t flags, int argc, char** argv, const char* own_options,
                           const char* section) {
  return kernel::AtDoor([&] {
    Options options;
    options.section = Shortened(section);
    kernel::ArgumentReader arguments(argc, argv, own_options);
    bool version_wanted = false;
    KXStatus problem = 0;
    std::string option, value, blamed;
    while (KXStatus argument = arguments.Next(&option, &value)) {
      if (argument == kArgumentKernel) ApplyOption(option, value, flags, options);
      if (argument == kArgumentKernel && option == "VERSION") version_wanted = true;
      if (argument < 0 && problem == 0) {
        problem = argument;
        blamed = value;
      }
    }
    const KXStatus status = Start(name, version, revision, flags, std::move(options), true);
    KXInstallCrashRecord();
    if (version_wanted) ShowVersion();
    return problem == 0 ? status : KXReportError(problem, blamed.c_str());
  });
}

void KXKernelStop(KXStatus status) { Stop(status, false); }

void KXKernelAbort(KXStatus status) { Stop(status, true); }

void KXKernelReset() {
  Kernel& state = TheKernel();
  std::lock_guard guard(state.lock);
  state.values.Reset();
  state.flags = 0;
  state.trace_level = 0;
  {
    std::lock_guard program_guard(state.program_lock);
    state.program = {};
  }
  kernel::FillBuildMarks();
}

void KXKernelIdentify(const char* name, const char* version, const char* revision) {
  Kernel& state = TheKernel();
  std::lock_guard guard(state.program_lock);
  state.program.name = Shortened(name);
  state.program.version = Shortened(version);
  state.program.revision = Shortened(revision);
}

bool KXKernelMemoryReady() { return TheKernel().ever_started; }

KXProgramInfo KXGetProgramInfo() {
  Kernel& state = TheKernel();
  std::lock_guard guard(state.program_lock);
  return state.program;
}

void KXSetHotKey(const char* text) {
  constexpr size_t kHotKeyLimit = 20;
  Kernel& state = TheKernel();
  std::lock_guard guard(state.program_lock);
  state.program.hot_key = Shortened(text, kHotKeyLimit);
}

void KXSetSearchText(const char* text) {
  constexpr size_t kSearchLimit = 1000;
  Kernel& state = TheKernel();
  std::lock_guard guard(state.program_lock);
  state.program.search_text = Shortened(text, kSearchLimit);
}

uint32_t KXStartCount() { return TheKernel().starts; }
uint32_t KXStartFlags() { return TheKernel().flags; }

void KXSetStartFlag(uint32_t bit, bool on) {
  if (on) {
    TheKernel().flags |= bit;
  } else {
    TheKernel().flags &= ~bit;
  }
}

const char* KXProgramDir() { return TheKernel().values.program_dir.Get(); }
const char* KXHomeDir() { return TheKernel().values.home_dir.Get(); }
const char* KXDataDir() { return TheKernel().values.data_dir.Get(); }
const char* KXKernelIniFile() { return TheKernel().values.ini_file.Get(); }
const char* KXKernelSection() { return TheKernel().values.section.Get(); }
const char* KXRunTimeSection() { return TheKernel().values.run_time_section.Get(); }
const char* KXDefaultSection() { return kDefaultSection; }
const char* KXBuildDatePicture() { return TheKernel().values.build_date.Get(); }

uint16_t AppTraceLevel() { return TheKernel().trace_level; }
void KXSetAppTraceLevel(uint16_t level) { TheKernel().trace_level = level; }

void KXGenReadTraceLevel(KXIni& ini) {
  const char* section = ini.section.empty() ? KXKernelSection() : ini.section.c_str();
  KXSetAppTraceLevel(static_cast<uint16_t>(KXIniGetLong(ini, section, "AppTraceLevel", 0)));
}

namespace kernel {

std::vector<std::string> TakeStartNotes() {
  Kernel& state = TheKernel();
  const std::lock_guard guard(state.lock);
  return std::exchange(state.notes, {});
}

void HoldStarted() {
  Kernel& state = TheKernel();
  std::lock_guard guard(state.lock);
  ++state.holds;
  if (state.starts > 0) ++state.starts;
}

void ReleaseStarted() {
  Kernel& state = TheKernel();
  {
    std::lock_guard guard(state.lock);
    if (state.holds == 0) return;  // the starts that there are belong to others
    --state.holds;
  }
  KXKernelStop(0);
}

}  // namespace kernel
