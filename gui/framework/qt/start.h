// What `main` of a program with windows does around its own work.
#pragma once

#include <functional>
#include <memory>

#include "kernel/types.h"

namespace gui {

// Starts Qt, runs the program and gives its exit status: 255 for a negative result. Without a
// display it says so in one line and ends the process with status 1. Qt sees none of the arguments,
// since the options are the kernel's.
int RunProgram(const char* name, const std::function<KXStatus()>& program);

// The start of Qt alone, for a program that may never need a window. Qt runs while the result
// lives. Signals keep their usual effect.
std::shared_ptr<void> StartQt(const char* name);

// What a program with windows does once it has started, until it is told to end. That may have
// happened during its start already.
void RunEventLoop();

// Called from the event loop on SIGTERM, SIGINT, SIGHUP and at the end of the desktop session,
// which without it quit that loop. It must end the loop by QCoreApplication::exit, since quit would
// call it again, or give false: the program goes on.
void SetExitCommand(std::function<bool()> exit);
// Whether the program ends for one of these reasons. Nobody may be there to answer a question or
// to read a message, so none is shown any more.
bool IsToldToEnd();
// While it lives, a signal ends the program at once: it may wait for a server that hangs, and has
// nothing to lose yet.
class EndsAtOnce {
 public:
  EndsAtOnce();
  ~EndsAtOnce();
  EndsAtOnce(const EndsAtOnce&) = delete;
  EndsAtOnce& operator=(const EndsAtOnce&) = delete;
};
// Asked at log-out, if the desktop allows questions. False calls the log-out off; true ends the
// event loop at once, without the exit command.
void SetLogOutQuestion(std::function<bool()> may_end);

// Whether the windows are those of an X display, where hot keys and typing into others can work.
bool RunsOnX();
// Whether the desktop is a Wayland one, where these reach only its X programs.
bool RunsUnderWayland();

}  // namespace gui
