// The exports that give out the texts of the library's language file.
#include "install-support/frame.h"
#include "kernel/program/language.h"

using namespace install_support;

int32_t KXIsi_ResSelectLang(const char* language) {
  return kernel::AtDoor([&] {
    KXApiTraceFunction("KXIsi_ResSelectLang");
    Log("> KXIsi_ResSelectLang (%s)", kernel::OrEmpty(language));
    const KXStatus status = SelectLanguage(language);
    KXApiReturnVoid();
    return status;
  });
}

int32_t KXIsi_ResGetString(const char* group, uint16_t id, char* text, uint16_t size) {
  return kernel::AtDoor([&] {
    constexpr char kGroupVersion[] = "1";
    const bool is_copied =
        text != nullptr && KXResString(_ResModule(group, kGroupVersion), id, text, size) != 0;
    KXApiReturnVoid();
    return is_copied ? 0 : kNoTextResource;
  });
}
