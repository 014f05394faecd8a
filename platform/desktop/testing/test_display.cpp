#include "platform/desktop/testing/test_display.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/desktop/x11/connection.h"

namespace {

constexpr int kCannotRun = 127;

// Waits until the process has such a window. What it shows while it starts does not count.
desktop::WindowId AwaitWindow(desktop::Desktop& desktop, pid_t process,
                              const std::function<bool(const desktop::Window&)>& is_wanted) {
  desktop::WindowId id = 0;
  Eventually([&] {
    for (const desktop::Window& window : desktop.Windows()) {
      const bool is_its_own = window.process == static_cast<uint32_t>(process) &&
                              window.kind == desktop::WindowKind::kNormal;
      if (is_its_own && is_wanted(window)) id = window.id;
    }
    return id != 0;
  });
  return id;
}

desktop::WindowId ShownWindowOf(desktop::Desktop& desktop, pid_t process) {
  return AwaitWindow(desktop, process, &desktop::Window::visible);
}

}  // namespace

TestProcess::TestProcess(std::vector<std::string> arguments, const std::string& output) {
  std::vector<char*> argv;
  for (std::string& argument : arguments) argv.push_back(argument.data());
  argv.push_back(nullptr);

  id_ = fork();
  if (id_ < 0) status_ = kCannotRun;
  if (id_ != 0) return;
  prctl(PR_SET_PDEATHSIG, SIGTERM);
  if (!output.empty()) dup2(creat(output.c_str(), S_IRUSR | S_IWUSR), STDOUT_FILENO);
  execvp(argv[0], argv.data());
  _exit(kCannotRun);
}

TestProcess::~TestProcess() {
  Signal(SIGTERM);
  Signal(SIGCONT);
  Wait();
}

void TestProcess::Signal(int signal) const {
  if (!status_) kill(id_, signal);
}

int TestProcess::Wait() {
  if (status_) return *status_;
  int status = 0;
  if (!Eventually([&] { return waitpid(id_, &status, WNOHANG) != 0; })) {
    kill(id_, SIGKILL);
    waitpid(id_, &status, 0);
  }
  status_ = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  return *status_;
}

// The server picks a free number and prints it once it is ready. It repeats no key that stays down:
// on a busy machine xdotool may be held up between a key's press and its release.
TestDisplay::TestDisplay(Kind kind)
    : server_({"Xvfb", "-displayfd", "1", "-screen", "0", "1280x1024x24", "-nolisten", "tcp",
               "-noreset", "-r"},
              folder_.Path("number")) {
  EXPECT_TRUE(Eventually([&] { return folder_.Read("number").ends_with('\n'); })) << "no Xvfb";
  const std::string number = folder_.Read("number");
  setenv("DISPLAY", (":" + number.substr(0, number.find('\n'))).c_str(), 1);
  unsetenv("WAYLAND_DISPLAY");
  unsetenv("QT_QPA_PLATFORM");
  desktop_ = desktop::Open();
  if (kind == kWithWindowManager) StartWindowManager();
}

// Openbox announces itself before it attends to windows, but runs its start-up command after.
void TestDisplay::StartWindowManager() {
  window_manager_.emplace(std::vector<std::string>{
      "env", "XDG_CONFIG_HOME=" + folder_.Path(), "XDG_CACHE_HOME=" + folder_.Path(), "openbox",
      "--sm-disable", "--startup", "touch " + folder_.Path("managed")});
  EXPECT_TRUE(Eventually([&] { return folder_.Has("managed"); })) << "no openbox";
}

void TestDisplay::Press(const std::string& keys) const {
  EXPECT_EQ(0, TestProcess({"xdotool", "key", keys}).Wait());
}

void TestDisplay::Type(const std::string& text) const {
  EXPECT_EQ(0, TestProcess({"xdotool", "type", "--", text}).Wait());
}

void TestDisplay::RepeatHeldKeys() const {
  desktop::x11::Connection x;
  const uint32_t on = XCB_AUTO_REPEAT_MODE_ON;
  EXPECT_TRUE(
      x.Succeeded(xcb_change_keyboard_control_checked(x.Get(), XCB_KB_AUTO_REPEAT_MODE, &on)));
}

desktop::WindowId TestDisplay::WindowOf(pid_t process) const {
  return ShownWindowOf(*desktop_, process);
}

bool TestDisplay::GoesAway(desktop::WindowId window) const {
  return Eventually([&] {
    const std::optional<desktop::Window> seen = desktop_->Describe(window);
    return seen && (seen->minimised || !seen->visible);
  });
}

bool TestDisplay::PutsWindowAway(pid_t process) const {
  const desktop::WindowId id = AwaitWindow(*desktop_, process, [](const desktop::Window& window) {
    return window.visible || window.minimised;
  });
  return id != 0 && GoesAway(id);
}

TestForm::TestForm(int fields, const std::string& first_text, const std::string& third_choices)
    : process_({ZEL_TEST_FORM, folder_.Path("text"), std::to_string(fields), first_text,
                third_choices}) {
  const std::unique_ptr<desktop::Desktop> desktop = desktop::Open();
  window_ = ShownWindowOf(*desktop, process_.Id());
  // The form writes its text for the first time when it knows that it has the focus.
  EXPECT_TRUE(Eventually([&] { return desktop->Activate(window_) && folder_.Has("text"); }));
}

std::string TestForm::TextOnceItIs(const std::string& expected) const {
  Eventually([&] { return Text() == expected; });
  return Text();
}
