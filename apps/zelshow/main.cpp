// zelshow shows, minimises, toggles or closes the window of a running program of the suite. It ends
// with 0 when that window was found.
#include <QApplication>
#include <QMessageBox>
#include <cstdio>
#include <cstring>

#include "apps/zelshow/command.h"
#include "platform/desktop/desktop.h"

namespace {

constexpr char kCaption[] = "ZELSHOW";
constexpr char kNotFound[] = "Application not found!";
constexpr char kUsage[] =
    R"(zelshow [-Q] [MODE] [PROGRAM] [LAYOUT[,COUNTRY]] [SEARCH]

Brings up the window of a running program, zelfind for example, and ends with 0 when it was found.
  MODE     1 brings it up, 0 minimises it, 3 does what its hot key does, 4 closes it
           A window that is open already gets LAYOUT and SEARCH only with 3.
  LAYOUT   and COUNTRY hold for this visit: "Orders,GBR"
  SEARCH   the text to search for
  -Q       says nothing when there is no such program
)";

void ShowFailure(char* program) {
  // Qt would abort without a display.
  if (!desktop::Open()->HasDisplay()) {
    std::fprintf(stderr, "%s: %s There is no display.\n", kCaption, kNotFound);
    return;
  }
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "xcb");
  int count = 1;
  char* arguments[] = {program, nullptr};
  const QApplication application(count, arguments);
  QMessageBox::critical(nullptr, kCaption, kNotFound);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 1) return 1;
  const auto is_option = [&](const char* option) { return strcasecmp(argv[1], option) == 0; };
  if (argc == 2 && (is_option("--help") || is_option("-help"))) {
    std::fputs(kUsage, stdout);
    return 0;
  }
  const zelshow::Command command = zelshow::ReadCommand({argv + 1, argv + argc});
  if (KXPopupActivateExt(command.application.c_str(), command.mode, command.layout.c_str(),
                         command.search.c_str()) != 0) {
    return 0;
  }
  if (!command.is_quiet) ShowFailure(argv[0]);
  return 1;
}
