// zelfind, the capture program: it waits for its hot key, finds an address with the operator and
// types it into the program that was in use.
#include "apps/zelfind/application.h"
#include "gui/framework/qt/start.h"

int main(int argc, char** argv) {
  if (gui::AnswersOnConsole(CZimV4App::kProduct, argc, argv)) return 0;
  return gui::RunProgram("zelfind", [&] {
    return CZimV4App().Run(argc, argv, [](CZimDlg&) { gui::RunEventLoop(); });
  });
}
