#include "gui/framework/qt/start.h"

#include <fcntl.h>
#include <unistd.h>

#include <QApplication>
#include <QSessionManager>
#include <QSocketNotifier>
#include <cerrno>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "gui/framework/base/error_log.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/event_fixes.h"
#include "gui/framework/qt/icons.h"
#include "kernel/lasting.h"

namespace gui {
namespace {

constexpr int kFailedStatus = 255;

const char* starting_program = "";
int signal_pipe[2] = {-1, -1};
volatile std::sig_atomic_t ends_at_once = 0;

struct ExitCommand {
  std::function<bool()> run;
  std::function<bool()> may_log_out;
  bool can_run = false;  // the event loop runs
  bool is_due = false;   // asked for before it did
  bool is_done = false;
};

// Qt's way to say that it has no display is a page of warnings and an abort.
void EndWithoutDisplay(QtMsgType type, const QMessageLogContext&, const QString&) {
  if (type != QtFatalMsg) return;
  std::fprintf(stderr, "%s: cannot open a display; please start it from a desktop session\n",
               starting_program);
  _exit(1);
}

void NoteSignal(int) {
  if (ends_at_once != 0) _exit(EXIT_SUCCESS);
  const int error = errno;
  [[maybe_unused]] const ssize_t written = write(signal_pipe[1], "", 1);
  errno = error;
}

// What is still to be told goes to the console.
void NoteEnd() {
  kernel::OfProcess<ExitCommand>().is_done = true;
  SetErrorPresenter({});
}

void RunExitCommand() {
  ExitCommand& exit = kernel::OfProcess<ExitCommand>();
  exit.is_due = !exit.can_run;
  if (exit.can_run && exit.run) {
    return Guarded([run = exit.run] {
      if (run()) NoteEnd();
    });
  }
  // While the program starts, this ends the dialog that may be open, but Qt forgets it as soon as
  // the event loop begins.
  if (exit.can_run) NoteEnd();
  QCoreApplication::exit();
}

// A desktop that only saves its session asks the same, but allows no question. Programs go on then,
// and end when it tells them to: see SessionEnd.
void AnswerLogOut(QSessionManager& desktop) {
  const std::function<bool()> question = kernel::OfProcess<ExitCommand>().may_log_out;
  if (!question || !desktop.allowsInteraction()) return;

  bool may_end = false;
  Guarded([&] { may_end = question(); });
  if (!may_end) return desktop.cancel();
  desktop.release();
  NoteEnd();
  QMetaObject::invokeMethod(
      qApp, [] { QCoreApplication::exit(); }, Qt::QueuedConnection);
}

// A desktop that restores its last session would start the program without its options and with one
// of Qt's, which it does not know.
void AskForNoRestart(QSessionManager& desktop) {
  desktop.setRestartHint(QSessionManager::RestartNever);
}

// The desktop ends a program by an event that closes its windows, which some windows survive.
class SessionEnd : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* receiver, QEvent* event) override {
    const bool is_end = receiver == qApp && event->type() == QEvent::Quit;
    if (is_end) RunExitCommand();
    return is_end;
  }
};

// A second signal ends even a program that hangs. SIGHUP comes when a terminal closes, which nohup
// has programs ignore, and right behind SIGTERM when a session ends.
void CatchNextSignal() {
  struct sigaction action = {}, before = {};
  action.sa_handler = NoteSignal;
  action.sa_flags = static_cast<int>(SA_RESTART | SA_RESETHAND);
  sigaction(SIGHUP, nullptr, &before);
  if (before.sa_handler != SIG_IGN) sigaction(SIGHUP, &action, nullptr);
  for (const int number : {SIGTERM, SIGINT}) sigaction(number, &action, nullptr);
}

void ListenForExit(QApplication& application) {
  QObject::connect(&application, &QGuiApplication::commitDataRequest, AnswerLogOut);
  application.installEventFilter(new SessionEnd(&application));
  if (pipe2(signal_pipe, O_CLOEXEC | O_NONBLOCK) != 0) return;

  auto* notifier = new QSocketNotifier(signal_pipe[0], QSocketNotifier::Read, &application);
  QObject::connect(notifier, &QSocketNotifier::activated, [] {
    char note = 0;
    if (read(signal_pipe[0], &note, 1) != 1) return;
    RunExitCommand();
    CatchNextSignal();  // the person may have chosen to go on
  });
  CatchNextSignal();
}

// X is preferred even on a Wayland desktop: only there can other programs' windows be reached.
std::vector<std::string> QtArguments(const char* name) {
  const bool may_choose = qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
  if (may_choose && !qEnvironmentVariableIsEmpty("DISPLAY")) return {name, "-platform", "xcb"};
  if (may_choose && RunsUnderWayland()) return {name, "-platform", "wayland"};
  return {name};
}

// Qt goes on using the arguments that it was started with.
struct RunningQt {
  std::vector<std::string> arguments;
  std::vector<char*> argv;
  int argc = 0;
  std::optional<QApplication> application;
};

}  // namespace

std::shared_ptr<void> StartQt(const char* name) {
  auto qt = std::make_shared<RunningQt>();
  qt->arguments = QtArguments(name);
  for (std::string& argument : qt->arguments) qt->argv.push_back(argument.data());
  qt->argc = static_cast<int>(qt->argv.size());
  qt->argv.push_back(nullptr);

  starting_program = name;
  const QtMessageHandler usual = qInstallMessageHandler(EndWithoutDisplay);
  qt->application.emplace(qt->argc, qt->argv.data());
  qInstallMessageHandler(usual);

  // Qt has taken the user's locale, but files and messages write numbers in one way only.
  std::setlocale(LC_NUMERIC, "C");
  QApplication::setWindowIcon(ProgramIcon());
  QObject::connect(qApp, &QGuiApplication::saveStateRequest, AskForNoRestart);
  FixEvents(*qApp);
  return qt;
}

int RunProgram(const char* name, const std::function<KXStatus()>& program) {
  const std::shared_ptr<void> qt = StartQt(name);
  ListenForExit(*qApp);

  const KXStatus status = program();
  kernel::OfProcess<ExitCommand>() = {};
  return status < 0 ? kFailedStatus : status;
}

void RunEventLoop() {
  ExitCommand& exit = kernel::OfProcess<ExitCommand>();
  exit.can_run = true;
  if (exit.is_due) QMetaObject::invokeMethod(qApp, RunExitCommand, Qt::QueuedConnection);
  QCoreApplication::exec();
  exit.can_run = false;
}

void SetExitCommand(std::function<bool()> exit) {
  kernel::OfProcess<ExitCommand>().run = std::move(exit);
}

bool IsToldToEnd() {
  const ExitCommand& exit = kernel::OfProcess<ExitCommand>();
  return exit.is_due || exit.is_done;
}

EndsAtOnce::EndsAtOnce() { ends_at_once = 1; }

EndsAtOnce::~EndsAtOnce() { ends_at_once = 0; }

void SetLogOutQuestion(std::function<bool()> may_end) {
  kernel::OfProcess<ExitCommand>().may_log_out = std::move(may_end);
}

bool RunsOnX() { return QGuiApplication::platformName() == u"xcb"; }

bool RunsUnderWayland() { return !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"); }

}  // namespace gui
