// The exports that edit any settings file through a pair of handles. A handle is a number that is
// never given out twice, so one that was closed or made up is refused instead of followed.
#include <map>

#include "install-support/frame.h"
#include "install-support/multiline.h"
#include "kernel/files/change_lock.h"
#include "kernel/files/file.h"
#include "kernel/lasting.h"
#include "kernel/memory.h"

using namespace install_support;

namespace {

// In kernel memory, where injected failures reach it.
template <typename T>
using ByHandle =
    std::map<intptr_t, T, std::less<>, kernel::Allocator<std::pair<const intptr_t, T>>>;

constexpr uint32_t kForThisProgramOnly = kFileUpdate | kFileSequential;

struct OpenFile {
  std::string name;
  kernel::File file;
};

struct Handles {
  intptr_t last = 0;  // 0 is no handle
  ByHandle<OpenFile> files;
  ByHandle<KXIni> settings;
};
Handles& OpenHandles() { return kernel::OfProcess<Handles>(); }

template <typename T>
T* Behind(ByHandle<T>& open, intptr_t handle) {
  const auto found = open.find(handle);
  return found != open.end() ? &found->second : nullptr;
}
KXIni* SettingsBehind(intptr_t handle) { return Behind(OpenHandles().settings, handle); }

KXStatus RequireOpen(const void* behind_handle) {
  return Require(behind_handle != nullptr, "The handle is not open");
}

// Adds or removes the lines one by one, until one fails.
template <typename Change>
KXStatus ChangeLines(const char* function, intptr_t handle, const char* keyword, const char* lines,
                     Change change) {
  return TracedAndLogged(function, keyword, [&] {
    Log("%s", kernel::OrEmpty(lines));
    KXIni* settings = SettingsBehind(handle);
    RETURN_IF_ERROR(RequireOpen(settings));
    for (const std::string& line : LinesOf(kernel::OrEmpty(lines))) {
      RETURN_IF_ERROR(change(*settings, line));
    }
    return 0;
  });
}

}  // namespace

int32_t KXIsi_IniOpen(intptr_t* file, intptr_t* settings, const char* path) {
  if (file != nullptr) *file = 0;
  if (settings != nullptr) *settings = 0;
  return TracedAndLogged("KXIsi_IniOpen", path, [&] {
    RETURN_IF_ERROR(Require(file != nullptr && settings != nullptr, "No place for the handles"));
    const KXAllocating what("KXIsi_IniOpen");
    Handles& handles = OpenHandles();
    KXIni& text = handles.settings[++handles.last];
    *settings = handles.last;

    // Whoever is changing the file finishes first; from then on the open file keeps all others out.
    const kernel::ChangeLock lock(kernel::OrEmpty(path));
    RETURN_IF_ERROR(lock.Status());
    std::string name;
    KXFileHandle handle;
    const KXStatus status = KXFileOpen(&name, nullptr, path, nullptr, kForThisProgramOnly, &handle);
    RETURN_IF_ERROR(ReportedIfMissing(status, kernel::OrEmpty(path)));
    OpenFile opened{std::move(name), kernel::File(handle)};
    handles.files[++handles.last] = std::move(opened);
    *file = handles.last;
    return KXIniRead(text, handle);
  });
}

int32_t KXIsi_IniSave(intptr_t file, intptr_t settings) {
  return Traced("KXIsi_IniSave", [&] {
    Log("> KXIsi_IniSave");
    const KXStatus status = kernel::AtDoor([&] {
      OpenFile* opened = Behind(OpenHandles().files, file);
      const KXIni* text = SettingsBehind(settings);
      RETURN_IF_ERROR(RequireOpen(opened));
      RETURN_IF_ERROR(RequireOpen(text));
      // Settings that could not be read must not empty their file.
      if (!text->text) return kFileNotFound;
      return kernel::ReplaceOpenFile(opened->name, kernel::IniFileText(*text), kForThisProgramOnly,
                                     &opened->file);
    });
    Log("< KXIsi_IniSave = %d", status);
    return status;
  });
}

void KXIsi_IniClose(intptr_t file, intptr_t settings) {
  (void)kernel::AtDoor([&] {
    OpenHandles().files.erase(file);
    OpenHandles().settings.erase(settings);
    KXApiTraceFunction("KXIsi_IniClose");
    Log("> KXIsi_IniClose");
    Log("< KXIsi_IniClose");
    KXApiReturnVoid();
    return 0;
  });
}

int32_t KXIsi_IniGetString(intptr_t settings, const char* section, const char* keyword, char* value,
                           uint16_t size) {
  if (value != nullptr && size > 0) *value = '\0';
  return Traced("KXIsi_IniGetString", [&]() -> KXStatus {
    Log("> KXIsi_IniGetString (%s)", kernel::OrEmpty(keyword));
    KXIni* text = SettingsBehind(settings);
    RETURN_IF_ERROR(RequireOpen(text));
    RETURN_IF_ERROR(Require(value != nullptr, "No place for the value"));
    RETURN_IF_ERROR(RequireSection(section));
    const Lines lines = kernel::IniLines(*text, section, keyword);
    if (lines.empty()) return KXISI_ERR_NO_VALUE;

    kernel::CopyText(value, kernel::Join(lines, "\n"), size);
    Log("< KXIsi_IniGetString");
    return 0;
  });
}

int32_t KXIsi_IniSetString(intptr_t settings, const char* section, const char* keyword,
                           const char* value) {
  return kernel::AtDoor(
      [&] { return SetValueText(SettingsBehind(settings), section, keyword, value); });
}

int32_t KXIsi_IniDeleteString(intptr_t settings, const char* section, const char* keyword) {
  return TracedAndLogged("KXIsi_IniDeleteString", keyword, [&] {
    KXIni* text = SettingsBehind(settings);
    RETURN_IF_ERROR(RequireOpen(text));
    RETURN_IF_ERROR(RequireSection(section));
    return KXIniSetStr(*text, section, keyword, nullptr);
  });
}

int32_t KXIsi_IniCopySetting(intptr_t source, intptr_t target, const char* section,
                             const char* keyword) {
  return TracedAndLogged("KXIsi_IniCopySetting", keyword, [&]() -> KXStatus {
    KXIni* from = SettingsBehind(source);
    KXIni* to = SettingsBehind(target);
    RETURN_IF_ERROR(RequireOpen(from));
    RETURN_IF_ERROR(RequireOpen(to));
    RETURN_IF_ERROR(RequireSection(section));
    const Lines lines = kernel::IniLines(*from, section, keyword);
    if (lines.empty()) return KXISI_ERR_NO_VALUE;
    return kernel::IniSetLines(*to, section, keyword, lines);
  });
}

int32_t KXIsi_IniAddString(intptr_t settings, const char* section, const char* keyword,
                           const char* lines) {
  return ChangeLines("KXIsi_IniAddString", settings, keyword, lines,
                     [&](KXIni& text, const std::string& line) {
                       return UpdateMultilineEx(text, section, keyword, nullptr, line, kWholeLine);
                     });
}

int32_t KXIsi_IniRemoveStrings(intptr_t settings, const char* section, const char* keyword,
                               const char* lines) {
  return ChangeLines("KXIsi_IniRemoveStrings", settings, keyword, lines,
                     [&](KXIni& text, const std::string& line) {
                       return RemoveMultiline(text, section, keyword, line, kWholeLine);
                     });
}
