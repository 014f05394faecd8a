// The program engine_server while it serves the installation that the variable KXWSERVE names.
// Tests that include this say where the program is, as ENGINE_SERVER.
#pragma once

#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

class RunningServer {
 public:
  explicit RunningServer(std::string address) {
    int output[2];
    EXPECT_EQ(pipe2(output, O_CLOEXEC), 0);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
    std::string program = ENGINE_SERVER;
    char* arguments[] = {program.data(), address.data(), nullptr};
    EXPECT_EQ(posix_spawn(&process_, program.c_str(), &actions, nullptr, arguments, environ), 0);
    posix_spawn_file_actions_destroy(&actions);
    close(output[1]);
    char line[100] = {};
    EXPECT_GT(read(output[0], line, sizeof line - 1), 0) << "the server has ended";
    EXPECT_THAT(line, testing::HasSubstr("Serving on " + address));
    close(output[0]);
  }
  ~RunningServer() { Stop(SIGKILL); }
  RunningServer(const RunningServer&) = delete;
  RunningServer& operator=(const RunningServer&) = delete;

  pid_t Process() const { return process_; }
  // Its connections stay, but nothing is answered any more.
  void Freeze() const {
    kill(process_, SIGSTOP);
    waitpid(process_, nullptr, WUNTRACED);
  }
  void Thaw() const { kill(process_, SIGCONT); }
  // What the program returned; -1 when the signal killed it.
  int Stop(int signal) {
    int status = -1;
    if (process_ <= 0) return status;
    kill(process_, signal);
    waitpid(process_, &status, 0);
    process_ = 0;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }

 private:
  pid_t process_ = 0;
};
