#include "kernel/program/system_info.h"

#include <sys/utsname.h>

#include <algorithm>
#include <array>
#include <mutex>
#include <string_view>
#include <utility>
#include <vector>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/lasting.h"
#include "kernel/list.h"
#include "kernel/memory.h"
#include "kernel/program/start.h"
#include "kernel/program/version_line.h"
#include "kernel/text/text.h"

namespace {

constexpr std::string_view kKernelMark = "KXKRNLF 2.30(1.363-)";
constexpr std::string_view kClassLibraryMark = "KXCPPLF 1.00(1.85-)";

struct Libraries {
  std::mutex lock;
  std::vector<std::string> marks;  // "NAME version(revision)"
  std::array<const char*, 128> build_marks = {};
};

Libraries& KnownLibraries() { return kernel::OfProcess<Libraries>(); }

std::atomic<KXBuildMarkFiller> build_mark_filler;

constinit KXHookChain<KXCounterNode*> counters;

std::string_view NameOf(std::string_view mark) { return mark.substr(0, mark.find(' ')); }

// The text of a build mark behind its tag, without its line end; empty for another text.
std::string_view MarkText(std::string_view mark) {
  constexpr std::string_view kTag = ":RESDEFMARK:";
  const size_t tag = mark.find(kTag);
  if (tag == std::string_view::npos) return {};
  mark.remove_prefix(tag + kTag.size());
  return mark.substr(0, mark.find_last_not_of("\r\n") + 1);
}

// The build marks of the program first, its own among them, then the libraries registered, each
// name once.
std::vector<std::string> LibraryLines(const std::string& program) {
  Libraries& known = KnownLibraries();
  std::lock_guard guard(known.lock);
  std::vector<std::string> lines;
  auto add = [&](std::string_view mark) {
    const std::string_view name = NameOf(mark);
    const bool listed = std::any_of(lines.begin(), lines.end(), [&](const std::string& line) {
      return kernel::EqualNoCase(NameOf(line), name);
    });
    if (!name.empty() && !listed) lines.emplace_back(mark);
  };
  for (const char* mark : known.build_marks) {
    if (mark != nullptr) add(MarkText(mark));
  }
  add(kKernelMark);
  add(kClassLibraryMark);
  for (const std::string& mark : known.marks) {
    if (!kernel::EqualNoCase(NameOf(mark), program)) add(mark);
  }
  return lines;
}

std::string Platform() {
  utsname system = {};
  if (uname(&system) != 0) return {};
  return kernel::Format("%s %s %s", system.sysname, system.release, system.machine);
}

std::string Configuration() {
  return *KXKernelIniFile() != '\0'
             ? kernel::Format("%s [%s]", KXKernelIniFile(), KXKernelSection())
             : std::string();
}

std::string Memory() {
  const KXMemoryStats stats = KXMemStats();
  return kernel::Format("%llu bytes in use, %llu free",
                        static_cast<unsigned long long>(stats.in_use),
                        static_cast<unsigned long long>(stats.free));
}

// Without a name the line goes on with that of the one before.
void Add(KXList* lines, const std::string& name, const std::string& value) {
  const std::string line = name + (name.empty() ? "\t" : ":\t") + value;
  if (KXListAdd(lines, line.c_str()) != 0) throw std::bad_alloc();
}

void AddAll(KXList* lines) {
  const KXProgramInfo program = KXGetProgramInfo();
  Add(lines, "Program", program.name);
  Add(lines, "Release", program.version + program.revision);
  Add(lines, "Platform", Platform());
  const char* name = "Libraries";
  for (const std::string& library : LibraryLines(program.name)) {
    Add(lines, std::exchange(name, ""), library);
  }
  Add(lines, "Data", KXDataVersionText());
  Add(lines, "Configuration", Configuration());
  Add(lines, "Program directory", KXProgramDir());
  Add(lines, "Home directory", KXHomeDir());
  Add(lines, "Data directory", KXDataDir());
  Add(lines, "Memory", Memory());
  if (!program.hot_key.empty()) Add(lines, "Hot key", program.hot_key);
  for (KXSystemInfoHandler handler : KXChainSystemInfo().Handlers()) handler(lines);
  for (const KXCounterNode* counter : counters.Handlers()) {
    // Another thread may register it anew or unlink it meanwhile.
    const char* const own_name = counter->name;
    const auto callback = counter->callback.load();
    if (callback != nullptr) {
      callback(lines);
    } else if (own_name != nullptr) {
      Add(lines, own_name, std::to_string(counter->value));
    }
  }
}

}  // namespace

KXStatus KXRegisterLibrary(const char* name, const char* version, const char* revision) {
  return kernel::AtDoor([&] {
    using kernel::OrEmpty;
    Libraries& known = KnownLibraries();
    std::lock_guard guard(known.lock);
    const bool registered = std::ranges::any_of(known.marks, [&](std::string_view other) {
      return kernel::EqualNoCase(NameOf(other), OrEmpty(name));
    });
    if (registered) return 0;
    known.marks.push_back(kernel::Format("%s %s(%s)", kernel::Upper(OrEmpty(name)).c_str(),
                                         OrEmpty(version), OrEmpty(revision)));
    return 0;
  });
}

void KXSetBuildMarkFiller(KXBuildMarkFiller filler) { build_mark_filler = filler; }

void KXCounterRegister(KXCounterNode& node, const char* name, void (*callback)(KXList* lines)) {
  std::lock_guard guard(KXChainLock());
  node.name = name;
  node.callback = callback;
  counters.Register(node.link, name != nullptr ? &node : nullptr);
}

KXList* KXSystemInfoList() {
  kernel::List lines(kernel::NewTextList());
  const KXStatus status = kernel::AtDoor([&] {
    if (lines == nullptr) throw std::bad_alloc();
    AddAll(lines.get());
    return 0;
  });
  return status == 0 ? lines.release() : nullptr;
}

namespace kernel {

std::string VersionLine() {
  return KXStartCount() != 0 ? VersionLineOf(KXGetProgramInfo()) : std::string();
}

std::string VersionLineOf(const KXProgramInfo& program) {
  return Format("%s %s%s, %s", program.name.c_str(), program.version.c_str(),
                program.revision.c_str(), std::string(kKernelMark).c_str());
}

void FillBuildMarks() {
  decltype(Libraries::build_marks) marks = {};
  if (KXBuildMarkFiller filler = build_mark_filler) filler(marks.data());
  Libraries& known = KnownLibraries();
  std::lock_guard guard(known.lock);
  known.build_marks = marks;
}

}  // namespace kernel
