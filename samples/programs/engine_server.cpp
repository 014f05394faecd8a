// Shares one installation with programs on this machine or others, and shows how little a host of
// the engine's servers needs.
//
//   engine_server [host:port]
//
// Without an address it listens on localhost:1777. "*:1777" lets other machines in: only for
// networks where everybody may read the data and change the configuration, since clients need no
// password. They name "KXTCPIP:host:1777" where they would otherwise name "KXLOCAL:".
//
// The installation is that of the kxwserve.ini beside this program. SIGTERM, or Ctrl+C, ends the
// connections at once, and the server when its handlers have returned, or after 10 seconds.
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>
#include <string>

#include "engine/catalogue/everything.h"
#include "engine/datafiles/search_instance.h"
#include "engine/framework/server/map_dictionaries.h"
#include "engine/indexes/keyfinder/key_finder.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/management.h"
#include "engine/transport/server_threads.h"
#include "engine/transport/tcp/sockets.h"
#include "engine/transport/transport.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/logs/log.h"
#include "kernel/program/command_line.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

// More searches at once would only all take longer, and whoever comes new waits for them.
constexpr size_t kWorkersOfProcessor = 4;
constexpr uint32_t kKeepAlive = 60000;  // milliseconds of silence after which clients are probed
constexpr unsigned kPatience = 10;      // seconds that handlers have to return in the end

// Each client's connection keeps some data files open, so the usual 1,024 are gone at 200 clients.
void AllowAllDescriptors() {
  rlimit limit;
  if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return;
  limit.rlim_cur = limit.rlim_max;
  setrlimit(RLIMIT_NOFILE, &limit);
}

enum class Wish { kServe, kHelp, kVersion };

Wish ReadArguments(int argc, char** argv, std::string* address) {
  std::string option, value;
  Wish wish = Wish::kServe;
  kernel::ArgumentReader arguments(argc, argv, nullptr);
  while (const KXStatus argument = arguments.Next(&option, &value)) {
    // "localhost 1777" is an address too.
    if (argument == kArgumentPlain) *address += (address->empty() ? "" : " ") + value;
    if (argument == kArgumentHelp) wish = Wish::kHelp;
    if (argument == kArgumentKernel && option == "VERSION") wish = Wish::kVersion;
  }
  if (address->empty()) *address = "localhost:1777";
  return wish;
}

// Whoever misspells a section would wonder why his settings have no effect.
void NameOtherSections(const KXIni& settings) {
  const std::string own = KXRunTimeSection(), general = KXDefaultSection();
  std::string others;
  bool has_settings = kernel::Trim(kernel::IniToText(settings)).empty();
  for (const std::string& section : kernel::IniSections(settings)) {
    const bool is_read = kernel::EqualNoCase(section, own) || kernel::EqualNoCase(section, general);
    has_settings |= is_read;
    if (!is_read) others += ", not [" + kernel::Printable(section) + "]";
  }
  if (has_settings && others.empty()) return;
  const std::string note = "! " + kernel::Printable(KXKernelIniFile()) + ": only [" + general +
                           "] and [" + own + "] hold for this program" + others;
  kernel::LogLine(note, kernel::kToLog | kernel::kToConsole);
}

// ComponentLog and AppTraceLevel say what goes to the log besides errors.
KXStatus ReadLogSettings() {
  KXIni settings;
  RETURN_IF_ERROR(kernel::LogSettings(nullptr, &settings));
  NameOtherSections(settings);
  KXGenReadTraceLevel(settings);
  return KXComponentLogConfig(&settings);
}

// What to do about an address that cannot be served.
void Advise(KXStatus status, const std::string& address) {
  const char* advice = nullptr;
  if (status == transport::kPortInUse) {
    advice = "another program listens there. End it, or name another port.";
  } else if (status == transport::kBindFailed) {
    advice = "not for this account. Ports below 1024 are root's; name a higher one.";
  } else if (status == transport::kHostNotFound || status == transport::kAddressNotFound) {
    advice = transport::PortIn(address).value_or(0) == 0
                 ? "no port to serve on. It is a number up to 65535, as in \"localhost:1777\"."
                 : "not a name of this machine. \"*\" with the port serves all that it has.";
  }
  if (advice == nullptr) return;
  std::fprintf(stderr, "%s: %s\n", kernel::MessageToUtf8(address).c_str(), advice);
}

bool HasSoundDictionary(const HKHDataSet& set, const char* extension) {
  BKSIndexDescriptor file;
  if (framework::FindDictionary(set, extension, file.file_name) != 0) return false;
  BKSOpenRequest open{.indexes = {&file, 1}};
  return BKSDispatch(open) == 0;
}

// Also where the configuration itself has nothing wrong in any line, such as one whose first
// section is misspelt.
void NameLackOfDataMaps() {
  const auto environment = HKSAcquireDataEnvironment();
  if (environment == nullptr || !environment->maps.empty()) return;
  kernel::LogLine("! Nothing can be searched: no line of DataMappings in " + HKSServerConfigName() +
                      " gives a data map",
                  kernel::kToLog | kernel::kToConsole);
}

// Opens a set as searches do, all but its words.
KXStatus TryToOpen(const HKHDataSet& set) {
  const HKHDataSet& base = HKHRootDataSet(set);
  std::unique_ptr<LL2Search> data;
  RETURN_IF_ERROR(LL2Search::Open(base.file.c_str(), base.directory.c_str(), nullptr, &data));
  if (set.kind == HKHDataSet::kAdditional) {
    return data->AddSet(set.file.c_str(), set.directory.c_str());
  }
  if (set.kind != HKHDataSet::kKeyFinder) return 0;
  const keyfinder::KeySet keys = {set.directory, set.file,
                                  (set.contents & HKHDataSet::kSuppressionData) != 0};
  KFSOpenIndexes open{.search = std::move(data), .sets = {&keys, 1}};
  return KFSDispatch(open);
}

bool HasSoundWords(const HKHDataSet& set) {
  const bool has_words =
      set.kind != HKHDataSet::kKeyFinder && (set.contents & HKHDataSet::kSuppressionData) == 0;
  if (!has_words) return true;
  // Not every set has the second one, a dictionary of its places.
  const bool has_places = KXFileExists(set.directory.c_str(), set.file.c_str(), "!bkb");
  return HasSoundDictionary(set, "bkx") && (!has_places || HasSoundDictionary(set, "bkb"));
}

// Searches need more than what makes a data set known. One that lacks it is listed and served all
// the same, and only whoever searches it would learn that there is something wrong.
void NameDataThatCannotBeSearched() {
  constexpr HKHSetKind kSearched =
      HKHDataSet::kBase | HKHDataSet::kAdditional | HKHDataSet::kKeyFinder;
  const auto environment = HKSAcquireDataEnvironment();
  if (environment == nullptr) return;
  for (const HKHDataSet& set : environment->sets) {
    if ((set.kind & kSearched) == 0) continue;
    const char* lack = nullptr;
    if (TryToOpen(set) != 0) {
      lack = " cannot be searched, ";
    } else if (!HasSoundWords(set)) {
      lack = " has no sound word index: only typedown can search it, ";
    }
    if (lack == nullptr) continue;
    kernel::LogLine("! " + set.name + lack + "until all its files are installed again",
                    kernel::kToLog | kernel::kToConsole);
  }
}

KXStatus Serve(const std::string& address, const sigset_t& stop_signals) {
  // Until all modules are there, clients learn that the server is full and try again or elsewhere.
  const size_t workers = kWorkersOfProcessor * transport::Processors();
  COMOpenEndPoint open{.address = "KXTCPIP:" + address,
                       .worker_threads = static_cast<uint16_t>(workers),
                       .connections = 0,
                       .keep_alive = kKeepAlive};
  KXStatus status = COMDispatch(open);
  if (status == 0) status = UFRegisterServers(catalogue::Everything(), *open.end_point);
  COMLimits limits{.end_point = open.end_point.get(), .connections = open.connections_limit};
  if (status == 0) status = COMDispatch(limits);
  if (status != 0) return status;
  NameLackOfDataMaps();
  NameDataThatCannotBeSearched();

  std::printf("Serving on %s\n", kernel::MessageToUtf8(address).c_str());
  std::fflush(stdout);
  int received;
  sigwait(&stop_signals, &received);
  alarm(kPatience);
  return COMDispatch(COMCloseEndPoint{open.end_point.get()});
}

}  // namespace

int main(int argc, char** argv) {
  // Blocked before there are other threads, so that only the wait in Serve takes them.
  sigset_t stop_signals;
  sigemptyset(&stop_signals);
  sigaddset(&stop_signals, SIGTERM);
  sigaddset(&stop_signals, SIGINT);
  pthread_sigmask(SIG_BLOCK, &stop_signals, nullptr);
  // A save or a log that may not grow any more (ulimit -f) fails, and the searches of others go on.
  signal(SIGXFSZ, SIG_IGN);
  AllowAllDescriptors();

  KXStatus status = KXKernelStartArgs("engine_server", "1.00", "(1)", 0, argc, argv);
  std::string address;
  const Wish wish = ReadArguments(argc, argv, &address);
  if (wish == Wish::kServe) {
    if (status == 0) status = ReadLogSettings();
    const bool has_port = transport::PortIn(address).value_or(0) != 0;
    if (status == 0 && !has_port) status = KXReportError(transport::kAddressNotFound, address);
    if (status == 0) status = Serve(address, stop_signals);
    Advise(status, address);
  } else if (wish == Wish::kHelp) {  // the kernel's start has printed the version
    std::puts(
        "engine_server [-INI:FILE] [host:port]\n"
        "  Without an address: localhost:1777. \"*:1777\" lets other machines in.\n"
        "  -INI:FILE    what it writes to a log: LogFile, LogTime, ComponentLog");
  }
  KXKernelStop(status);
  return status == 0 ? 0 : 1;
}
