#include "kernel/program/exports.h"

#include <algorithm>
#include <string>
#include <vector>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/lasting.h"
#include "kernel/list.h"
#include "kernel/logs/api_trace.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

namespace {

constexpr int32_t kSizeLimit = 65534;

// What a thread reads line by line, as it was when it asked for the first one.
struct Readings {
  std::vector<std::string> history, system_info;
};
// Not a plain thread_local: exit handlers may read lines after the thread's own objects are gone.
Readings& OwnReadings() { return kernel::OfThread<Readings>(); }

void GiveText(char* out, const std::string& text, int32_t size) {
  KXApiArgStrOut("Text", out, text.c_str(), std::clamp(size, 0, kSizeLimit));
}

KXStatus GiveLine(const std::vector<std::string>& lines, int32_t line, char* out, int32_t size) {
  // The end of the lines is no error to record: the next history would begin with it.
  const bool exists = line >= 0 && static_cast<size_t>(line) < lines.size();
  GiveText(out, exists ? lines[static_cast<size_t>(line)] : std::string(), size);
  return exists ? 0 : kNoSuchItem;
}

// Takes over the list; the temporary owner frees it once the texts are copied.
std::vector<std::string> TakeTexts(KXList* list) {
  return kernel::ListTexts(kernel::List(list).get());
}

// The name is traced first, because the body traces the arguments as it reads them.
template <typename Body>
KXStatus Traced(const char* function, Body&& body) {
  return kernel::AtDoor([&] {
    KXApiTraceFunction(function);
    return KXApiReturn(body());
  });
}

}  // namespace

// The kernel's locks live as long as the process, so there is nothing to make or to delete. Called
// while the library is loaded: too early for a trace.
KXStatus KXBeginInstance() { return 0; }
KXStatus KXEndInstance() { return 0; }

KXStatus KXInitialise(int32_t keep_open) {
  return Traced("KXInitialise", [&] {
    if (KXApiArgIntIn("Keep open", keep_open) != 0) {
      kernel::HoldStarted();
    } else {
      kernel::ReleaseStarted();
    }
    return 0;
  });
}

KXStatus KXErrorMessage(int32_t code, char* out, int32_t size) {
  return Traced("KXErrorMessage", [&] {
    GiveText(out, KXErrorText(KXApiArgIntIn("Code", code)), size);
    return 0;
  });
}

int32_t KXErrorLevel(int32_t code) {
  return Traced("KXErrorLevel",
                [&] { return int32_t{KXStatusLevel(KXApiArgIntIn("Code", code))}; });
}

KXStatus KXErrorHistory(int32_t all, int32_t line, char* out, int32_t size) {
  return Traced("KXErrorHistory", [&] {
    KXApiArgIntIn("All threads", all);
    KXApiArgIntIn("Line", line);
    // Refused before the history is read, so the thread's copy stays as it was. GiveText alone
    // would cut such a size to the limit.
    if (KXApiArgIntIn("Size", size) > kSizeLimit) return kBufferTooLarge;
    std::vector<std::string>& history = OwnReadings().history;
    if (line == 0) {
      KXList* lines = nullptr;
      RETURN_IF_ERROR(KXErrorHistoryList(all != 0 ? 1 : 0, &lines));
      history = TakeTexts(lines);
    }
    return GiveLine(history, line, out, size);
  });
}

KXStatus KXVersionInfo(char* out, int32_t size) {
  return Traced("KXVersionInfo", [&] {
    GiveText(out, kernel::VersionLine(), size);
    return 0;
  });
}

KXStatus KXDataInfo(char* out, int32_t size) {
  return Traced("KXDataInfo", [&] {
    GiveText(out, KXDataVersionText(), size);
    return 0;
  });
}

KXStatus KXSystemInfo(int32_t line, char* out, int32_t size) {
  return Traced("KXSystemInfo", [&] {
    std::vector<std::string>& system_info = OwnReadings().system_info;
    // Comes before the check for a running kernel, so the copy can be dropped after the stop too.
    // Assigning a new vector gives the memory back, which clear() need not do.
    if (KXApiArgIntIn("Line", line) < 0) {
      system_info = std::vector<std::string>();
      return 0;
    }
    if (KXStartCount() == 0) return kNotPossible;
    // Unlike the history, a missing copy is made for a later line as well.
    if (line == 0 || system_info.empty()) {
      KXList* lines = KXSystemInfoList();
      if (lines == nullptr) return kOutOfMemory;
      system_info = TakeTexts(lines);
    }
    return GiveLine(system_info, line, out, size);
  });
}

KXStatus KXSetStrMode(int32_t mode) {
  return Traced("KXSetStrMode", [&] {
    KXApiArgIntIn("Mode", mode);
    return 0;
  });
}
