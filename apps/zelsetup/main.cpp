// zelsetup, the configuration editor: layouts, installed data and the options of the capture
// program, on this computer or on its servers.
#include "apps/zelsetup/split_app.h"
#include "gui/framework/qt/start.h"

int main(int argc, char** argv) {
  if (gui::AnswersOnConsole(CSplitApp::kProduct, argc, argv)) return 0;
  return gui::RunProgram("zelsetup", [&] {
    return CSplitApp().Run(argc, argv, [](CMainFrame&) { gui::RunEventLoop(); });
  });
}
