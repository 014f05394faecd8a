// Shows what the kernel does, step by step, on a few small files. Without arguments it makes these
// files in a folder of its own; otherwise it takes them from the current directory:
//
//   kernel_demo -INI:kxdemo -SECTION:Demo -LANG:33 first.txt
#include <stdlib.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <latch>
#include <memory>
#include <random>
#include <string>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "kernel/error.h"
#include "kernel/files/append_file.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/ini/ini.h"
#include "kernel/list.h"
#include "kernel/logs/engine_log.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/command_line.h"
#include "kernel/program/exports.h"
#include "kernel/program/language.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/shared_registry.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "kernel/thread.h"
#include "samples/programs/kernel_demo_files.h"

namespace {

constexpr KXStatus kDemoError = -9999;
constexpr const char* kAddedServer = "KXTCPIP:spare:1234";
constexpr std::string_view kTraced = "Searching on: 221b Baker Street";

bool all_well = true;

void Title(const char* title) { std::printf("\n%s\n", title); }

void Show(std::string_view name, std::string_view value) {
  std::printf("  %-20s %s\n", kernel::ToUtf8(name).c_str(), kernel::ToUtf8(value).c_str());
}

// Shows what went wrong; the demonstration goes on with its next step.
bool Failed(KXStatus status, const char* what) {
  if (status >= 0) return false;
  Show(what, std::string("failed: ") + KXErrorText(status));
  all_well = false;
  return true;
}

std::string ReadFile(const std::string& name) {
  std::ifstream file(name, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

void ShowStart(int argc, char** argv) {
  Title("Start");
  std::string option, value;
  KXCmdLineBegin(argc, argv, nullptr);
  while (KXStatus argument = KXCmdLineNextArg(&option, &value)) {
    if (argument == kArgumentPlain) Show("plain argument", value);
  }
  KXCmdLineEnd();
  Show("section", KXKernelSection());
  Show("language", std::to_string(KXCurrentLanguage()));
}

// Texts of a module of its own, in two languages.
const char* EnglishText(KXStatus code) { return code == kDemoError ? "Street not found" : nullptr; }
const char* FrenchText(KXStatus code) {
  return code == kDemoError ? "Rue non trouv\351e" : nullptr;
}

const char* DemoText(KXStatus code, uint16_t language) {
  static constexpr KXLangHandler kTexts[] = {{44, EnglishText}, {33, FrenchText}, {0, nullptr}};
  return KXCallMessageHandler(KXLangPickHandler(kTexts, language), code);
}

void ShowHistory(const char* name, uint32_t all_threads) {
  KXList* lines = nullptr;
  if (Failed(KXErrorHistoryList(all_threads, &lines), name)) return;
  for (const std::string& line : kernel::ListTexts(lines)) Show(name, line);
  KXListDestroy(lines);
}

void ShowErrors() {
  Title("Errors and their texts");
  static KXHookNode<KXTextHandler> texts;
  KXHookRegister(KXChainText(), texts, DemoText);
  Show("in this language", KXErrorText(kDemoError));
  Show("in English", KXErrorTextLang(kDemoError, 44));

  KXReportError(kDemoError, "Baker Street");
  std::thread([] {
    KXThreadAttachment attached;
    KXReportError(kDemoError, "Abbey Road");
    ShowHistory("second thread", 0);
    ShowHistory("all threads", 1);
  }).join();
  ShowHistory("first thread", 0);
}

void ShowServers(KXIni& ini, const char* name) {
  for (const std::string& server : kernel::IniLines(ini, nullptr, "Servers")) Show(name, server);
}

void ShowSettings() {
  Title("Settings");
  KXIni ini;
  if (Failed(KXIniOpen(ini, KXKernelIniFile()), "settings")) return;
  KXIniCurrentSection(ini, KXKernelSection());
  KXIniSetKeyPrefix(ini, "033");
  for (uint32_t mode : {0U, kIniPlainKeysToo}) {
    KXIniSetMode(ini, mode);
    std::string label = "033, mode " + std::to_string(mode);
    Show(label, "Name=" + kernel::IniValue(ini, nullptr, "Name", "(none)") +
                    ", LogFile=" + kernel::IniValue(ini, nullptr, "LogFile", "(none)"));
  }
  KXIniSetKeyPrefix(ini, nullptr);
  ShowServers(ini, "server");

  std::vector<std::string> servers = kernel::IniLines(ini, nullptr, "Servers");
  if (std::find(servers.begin(), servers.end(), kAddedServer) == servers.end() &&
      (Failed(KXIniAddNext(ini, kAddedServer), "add a server") ||
       Failed(KXIniSave(ini, KXKernelIniFile()), "save"))) {
    return;
  }
  if (!Failed(KXIniOpen(ini, KXKernelIniFile()), "settings")) ShowServers(ini, "after saving");
}

void ShowDataFile() {
  Title("A data file and its own settings");
  KXFileHandle handle;
  if (Failed(
          KXFileOpen(nullptr, nullptr, "GBR", "dts", kFileCheckDate | kFileLoadSettings, &handle),
          "GBR.dts")) {
    return;
  }
  kernel::File file(handle);
  char country[80];
  KXKernelIniGetStr("GBR", "CountryName", "", country, sizeof country);
  Show("country", country);
  Show("data of", KXDataVersionText());
  KXKernelIniClose();
  Failed(KXComponentLogConfig(nullptr), "component log");
  if (KXComponentLogLevel(KXUPIDATA, 2)) KXComponentLog(9502, "Data file opened:", country);
}

std::atomic<int> made = 0, destroyed = 0;

KXStatus MakeShared(void** slot_object, uint32_t holders, SHRAcquire&) {
  if (holders > 0) return 0;
  *slot_object = std::make_unique<std::string>("one for all").release();
  ++made;
  return 0;
}

void DestroyShared(void** slot_object, void*, uint32_t holders_left) {
  if (holders_left > 0) return;
  std::unique_ptr<std::string> object(
      static_cast<std::string*>(std::exchange(*slot_object, nullptr)));
  ++destroyed;
}

void ShowSharing() {
  Title("An object shared by eight threads");
  constexpr int kThreads = 8;
  std::latch all_hold_it(kThreads);
  std::atomic<int> served = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < kThreads; ++i) {
    threads.emplace_back([&] {
      KXThreadAttachment attached;
      SHRAcquire acquire;
      acquire.slot = 100;
      acquire.key = "demo";
      acquire.constructor = MakeShared;
      acquire.destructor = DestroyShared;
      const bool got = SHRRequest(acquire) == 0;
      all_hold_it.arrive_and_wait();
      if (!got) return;
      if (*static_cast<std::string*>(acquire.object) == "one for all") ++served;
      SHRRelease release{acquire.slot, acquire.key, acquire.object};
      (void)SHRRequest(release);
    });
  }
  for (std::thread& thread : threads) thread.join();
  Show("threads served", std::to_string(served));
  Show("made, destroyed", std::to_string(made) + ", " + std::to_string(destroyed));
  all_well = all_well && served == kThreads && made == 1 && destroyed == 1;
}

// The key file that the settings name. Made with random digits when it is missing, and kept from
// everybody but its owner: the log takes no other.
std::string KeyDigits(KXIni& ini) {
  std::string name = kernel::IniValue(ini, KXKernelSection(), "EngineLogKey"), full_name, path;
  if (name.empty() || KXFileMakeName(&full_name, "!", name.c_str(), nullptr) < 0 ||
      KXHostPath(full_name.c_str(), &path) < 0) {
    return {};
  }
  if (!std::filesystem::exists(path)) {
    std::random_device random;
    std::string digits;
    while (digits.size() < 64) digits += kernel::Format("%08x", random());
    kernel::AppendFile file;
    if (file.Open(full_name.c_str()) == 0) (void)file.Append(digits);
  }
  std::error_code ignored;
  std::filesystem::permissions(path, std::filesystem::perms{0600}, ignored);
  return ReadFile(path);
}

void ShowEngineTrace() {
  Title("An enciphered trace");
  KXIni ini;
  if (Failed(KXIniOpen(ini, KXKernelIniFile()), "settings")) return;
  const std::string key = KeyDigits(ini);
  KXELGRegister start{&ini};
  (void)KXELG_Request(start);
  if (start.handle == 0) {
    Show("trace", "none is written without a key");
    all_well = false;
    return;
  }
  KXELG_Log(start.handle, std::string(kTraced).c_str());
  KXELGEnd end{start.handle};
  (void)KXELG_Request(end);

  std::string last;
  if (Failed(KXELG_Read("kxelg.enc", key.c_str(), [&](const char* line) { last = line; }),
             "read back")) {
    return;
  }
  Show("read with the key", last);
  const bool hidden = ReadFile("kxelg.enc").find(kTraced) == std::string::npos;
  Show("in the file itself", hidden ? "not to be found" : "READABLE");
  all_well = all_well && hidden;
}

void ShowSystem() {
  Title("System information");
  char line[512];
  for (int i = 0; KXSystemInfo(i, line, sizeof line) == 0; ++i) {
    const std::string_view text = line;
    const size_t tab = std::min(text.find('\t'), text.size() - 1);
    Show(text.substr(0, tab), text.substr(tab + 1));
  }
  KXSystemInfo(-1, nullptr, 0);
}

void Run(int argc, char** argv) {
  const KXStatus status = KXKernelStartArgs("kernel_demo", "1.00", "", 0, argc, argv);
  if (!Failed(status, "start")) {
    ShowStart(argc, argv);
    ShowErrors();
    ShowSettings();
    ShowDataFile();
    ShowSharing();
    ShowEngineTrace();
    ShowSystem();
  }
  KXKernelStop(0);

  Title("Once more, without options");
  if (!Failed(KXKernelStartArgs("kernel_demo", "1.00", "", 0, 1, argv), "start")) {
    Show("section", KXKernelSection());
  }
  KXKernelStop(0);

  Title("What the log holds");
  const std::string log = ReadFile("demo.log");
  std::printf("%s", kernel::ToUtf8(log).c_str());
}

// A folder with the files of the demonstration, as the current directory.
class OwnFolder {
 public:
  OwnFolder() : path_((std::filesystem::temp_directory_path() / "kernel_demo-XXXXXX").string()) {
    if (mkdtemp(path_.data()) == nullptr) {
      throw std::system_error(errno, std::generic_category(), path_);
    }
    std::filesystem::current_path(path_);
    for (const samples::DemoFile& file : samples::KernelDemoFiles()) {
      std::ofstream(std::string(file.name), std::ios::binary) << file.content;
    }
  }
  ~OwnFolder() {
    std::error_code ignored;
    std::filesystem::current_path("/", ignored);
    std::filesystem::remove_all(path_, ignored);
  }
  OwnFolder(const OwnFolder&) = delete;
  OwnFolder& operator=(const OwnFolder&) = delete;

 private:
  std::string path_;
};

}  // namespace

int main(int argc, char** argv) {
  if (argc > 1) {
    Run(argc, argv);
  } else {
    OwnFolder folder;
    std::vector<std::string> texts = {argv[0]};
    texts.insert(texts.end(), samples::kKernelDemoArguments.begin(),
                 samples::kKernelDemoArguments.end());
    std::vector<char*> arguments;
    for (std::string& text : texts) arguments.push_back(text.data());
    Run(static_cast<int>(arguments.size()), arguments.data());
  }
  return all_well ? 0 : 1;
}
