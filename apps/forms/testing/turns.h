// Lets a test's script and a program with windows take turns. The program keeps the thread of Qt
// and the script gets one of its own, so that it reads from top to bottom however deeply the
// program's runs nest. Only one of the two is ever at work. Only tests include this.
#pragma once

#include <QObject>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>

class Turns {
 public:
  // Thrown by a job that cannot be done. It fails the test and ends the script.
  struct Problem {
    std::string text;
  };
  using Job = std::function<void()>;

  // Both are called on the program's thread: whether it waits for the user, and a step towards
  // ending a program that the script has left waiting.
  Turns(std::function<bool()> is_waiting, Job cancel);

  int32_t Run(const std::function<int32_t()>& program, const Job& script);

  // For the script. An action may still be under way on return, when it has opened a box, so it
  // must hold its own copies of what it needs. A look has ended by then, and lets the program do
  // nothing.
  void Act(Job action) { HandOver(std::move(action), false); }
  void Look(Job look) { HandOver(std::move(look), true); }
  bool HasEnded() const { return has_ended_; }

 private:
  void RunScript(const Job& script);
  void HandOver(Job job, bool only_looks);
  void PollLater(int quiet_passes);
  void Poll(int quiet_passes);
  void GiveTurn(bool to_script);
  void AwaitTurn(bool as_script);

  const std::function<bool()> is_waiting_;
  const Job cancel_;
  QObject context_;

  std::mutex lock_;
  std::condition_variable turned_;
  bool is_scripts_turn_ = false;

  // Whoever has the turn has these.
  Job job_;
  bool job_only_looks_ = false;
  std::string problem_;
  bool has_ended_ = false, script_is_over_ = false;
  int cancellations_ = 0;
};
