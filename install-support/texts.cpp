// The exports that give out the texts of the library's language file.
#include "install-support/frame.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"

using namespace install_support;

namespace {

constexpr kernel::MessageText kOwnCodes[] = {
    {KXISI_ERR_BAD_LINE, "The line lacks what it must hold"},
    {KXISI_ERR_NO_INTERCEPT, "No window intercept is active"},
    {KXISI_ERR_NO_VALUE, "The keyword has no value"},
};

const char* OwnMessageText(KXStatus code, uint16_t) { return kernel::FindMessage(kOwnCodes, code); }

}  // namespace

KXStatus install_support::RegisterOwnCodes() {
  static KXHookNode<KXTextHandler> texts;
  static const KXStatus status = KXHookRegister(KXChainText(), texts, OwnMessageText);
  return status;
}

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
