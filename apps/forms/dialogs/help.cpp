/*
 * Opens context help for a control of a form. FRMHelp looks up a number in the program's help map,
 * first for the control and then for its form, and ShowHelpPage passes it to the one help window
 * that the process keeps. That window is built anew only when another help file is asked for.
 * CloseHelp closes it but keeps the object, and DestroyHelp frees it.
 */
#include "apps/forms/dialogs/help.h"

#include <optional>

#include "apps/forms/focus.h"
#include "gui/framework/qt/help.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/program/start.h"

namespace forms {
namespace {

struct OpenHelp {
  std::string file, page;
  gui::HelpTopic topic = {};  // the window's table has only the page that was last asked for
  std::optional<gui::Help> window;
};

bool ReadHelpMap(KXIni& map) {
  const KXErrorSuppression quiet;
  std::string name;
  return KXFileMakeName(&name, KXProgramDir(), KXGetProgramInfo().name.c_str(), "!hcm") == 0 &&
         KXIniOpen(map, name.c_str()) == 0;
}

void ShowHelpPage(const std::string& file, int32_t context) {
  OpenHelp& help = kernel::OfProcess<OpenHelp>();
  help.page = std::to_string(context) + ".md";
  // Set anew after page on each call, because assigning to page may move the characters that the
  // topic is made from.
  help.topic = {context, help.page.c_str()};
  if (!help.window || help.file != file) {
    help.file = file;
    help.window.emplace(":/" + gui::ToQt(file) + "/help", std::span(&help.topic, 1));
  }
  context != 0 ? help.window->Show(context) : help.window->ShowContents();
}

}  // namespace

void CloseHelp() {
  if (auto& window = kernel::OfProcess<OpenHelp>().window) window->Close();
}

void DestroyHelp() { kernel::OfProcess<OpenHelp>().window.reset(); }

}  // namespace forms

void FRMHelp(std::string_view form_name, std::string_view control_name) {
  KXIni map;
  if (forms::TheFocus().last_active == nullptr || !forms::ReadHelpMap(map)) return;

  const std::string section(form_name.empty() ? "KXDefault" : form_name);
  int32_t context = 0;
  if (!form_name.empty()) {
    if (!control_name.empty())
      context = KXIniGetLong(map, section.c_str(), std::string(control_name).c_str(), 0);
    // With Dialog=7 and Town=8, Town gives 8 and a control that is not in the map gives 7. A
    // number that is still 0 opens the contents.
    if (context == 0) context = KXIniGetLong(map, section.c_str(), "Dialog", 0);
  }
  char file[256] = {};
  KXIniGetStr(map, section.c_str(), "HelpFile", "", file, sizeof file);
  forms::ShowHelpPage(file[0] != 0 ? file : KXGetProgramInfo().name, context);
}
