// The capture program as its operator feels it, on a display of its own (Xvfb with openbox). The
// argument of each measurement is the number of millions of addresses.
//
// Times are milliseconds on the clock; "cpu" figures are processor time, which other work on the
// machine changes far less. Where a measurement must see what the window shows, the program runs in
// this process; its start and its waiting are measured on the real one.
#include <QtTest/qtestkeyboard.h>
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QListView>
#include <QTimer>
#include <algorithm>
#include <fstream>
#include <set>
#include <thread>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/controls/pick_list.h"
#include "apps/zelfind/testing/operator.h"
#include "apps/zelfind/window/zim_dialog.h"
#include "bench/large_sets.h"
#include "bench/require.h"
#include "gui/framework/base/testing/test_user.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/start.h"
#include "platform/desktop/testing/test_display.h"

namespace {

using namespace std::chrono_literals;
using bench::Address;
using benchmark::State;

constexpr double kPatience = 60'000;  // milliseconds

double Milliseconds(clockid_t clock) {
  timespec now = {};
  clock_gettime(clock, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

// A moment or a duration.
struct Times {
  static Times Now(clockid_t processor = CLOCK_PROCESS_CPUTIME_ID) {
    return {Milliseconds(CLOCK_MONOTONIC), Milliseconds(processor)};
  }
  Times operator-(Times other) const { return {clock - other.clock, cpu - other.cpu}; }
  Times operator+(Times other) const { return {clock + other.clock, cpu + other.cpu}; }

  double clock = 0, cpu = 0;
};

// The targets are for every key, so the worst case is told beside the usual one.
class Samples {
 public:
  explicit Samples(State& state) : state_(state) {}
  ~Samples() {
    Tell("", &Times::clock);
    Tell("cpu_", &Times::cpu);
  }

  // One for each iteration.
  void Add(Times taken) {
    state_.SetIterationTime(taken.clock / 1e3);
    all_.push_back(taken);
  }

 private:
  void Tell(const std::string& prefix, double Times::*figure) {
    std::ranges::sort(all_, {}, figure);
    state_.counters[prefix + "median"] = all_[all_.size() / 2].*figure;
    state_.counters[prefix + "worst"] = all_.back().*figure;
  }

  State& state_;
  std::vector<Times> all_;
};

// The large set as the only data of a new user's installation.
class LargeInstallation {
 public:
  explicit LargeInstallation(const State& state, const std::string& settings = {})
      : data(bench::InstallLargeSet(state.range(0))),
        files("UIDatabase=BIG\nHotKey=ALT+Q\n" + settings) {
    std::filesystem::copy_file(data / "kxwserve.ini", files.folder.Path("kxwserve.ini"),
                               std::filesystem::copy_options::overwrite_existing);
  }

  const std::filesystem::path data;
  const TestUser user;
  const TestInstallation files;
};

// Sleeps between events, as the program's own loop does.
void TurnEventsUntil(const std::function<bool()>& condition) {
  QTimer alarm;
  alarm.start(50ms);
  for (const Times begin = Times::Now(); !condition();) {
    if ((Times::Now() - begin).clock > kPatience) bench::Fail("waiting for the window");
    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
}

// Presses keys in the window, and watches for the end of the typing pause and for the new list.
class Typist : private QObject {
 public:
  explicit Typist(Operator& person)
      : person_(person), list_(*gui::FindControl<CPickList>(&person.window, control::kPickList)) {
    qApp->installEventFilter(this);
  }

  // Each key has a turn of the event loop to itself, as it has from a keyboard.
  void Type(const std::string& text) {
    for (const char letter : text) {
      QTest::keyClick(person_.window.focusWidget(), letter);
      QCoreApplication::processEvents();
    }
  }
  void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(person_.window.focusWidget(), key, modifiers);
    AwaitAnswer();
  }
  void Search(const std::string& text) {
    Type(text);
    AwaitAnswer();
  }
  void NewSearch() {
    Press(Qt::Key_N, Qt::ControlModifier);
    TurnEventsUntil([this] { return person_.IsReadyForTyping() && list_.ResultCount() <= 1; });
  }
  void StepInto(const std::string& place) {
    Search(place);
    Press(Qt::Key_Return);
  }
  int Entries() const { return list_.ResultCount(); }

  // From the key until the display has its letter, and from the end of the pause until it has the
  // new list.
  Times TimeOfKey(char letter) {
    const Times pressed = Times::Now();
    Type({letter});
    QGuiApplication::sync();
    const Times echo = Times::Now() - pressed;

    AwaitAnswer();
    TurnEventsUntil([this] { return list_is_painted_; });
    QGuiApplication::sync();
    return echo + (Times::Now() - end_of_pause_);
  }

 private:
  void AwaitAnswer() {
    TurnEventsUntil([this] { return !person_.window.AwaitsPause() && !person_.window.IsBusy(); });
  }

  // The last timer that fires during the pause is the one that ends it.
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() == QEvent::Timer && person_.window.AwaitsPause()) {
      end_of_pause_ = Times::Now();
    }
    if (person_.window.AwaitsPause() || person_.window.IsBusy()) {
      list_is_painted_ = false;
    } else if (event->type() == QEvent::Paint && qobject_cast<QListView*>(receiver->parent())) {
      list_is_painted_ = true;
    }
    return false;
  }

  Operator& person_;
  const CPickList& list_;
  Times end_of_pause_;
  bool list_is_painted_ = false;
};

void InTheWindow(const LargeInstallation& installation,
                 const std::function<void(Operator&, Typist&)>& work) {
  bench::RequireSuccess(Operator::Session(installation.files, [&](Operator& person) {
    person.window.Restore(gui::PopupReason::kOrdinary);
    TurnEventsUntil([&] { return person.IsReadyForTyping(); });
    person.AwaitRest();
    Typist typist(person);
    work(person, typist);
  }));
}

// The first letters of a town, and then of a street in that town.
void KeyUntilPainted(State& state) {
  constexpr size_t kLetters = 4;
  const LargeInstallation installation(state);
  const std::vector<Address> addresses = bench::SomeAddresses(installation.data, 100);
  InTheWindow(installation, [&](Operator&, Typist& typist) {
    Samples samples(state);
    size_t keys = 0;
    for (auto _ : state) {
      const Address& address = addresses[keys / (2 * kLetters) % addresses.size()];
      const size_t place = keys++ % (2 * kLetters);
      if (place == 0) typist.NewSearch();
      if (place == kLetters) typist.StepInto(address.town.substr(kLetters));
      const std::string& name = place < kLetters ? address.town : address.street;
      samples.Add(typist.TimeOfKey(name[place % kLetters]));
    }
  });
}

// The second of the two letters that list most of the streets and firms in a county. The
// engine lists up to 1,000 records, and those of one street become one entry.
void KeyUntilLongListIsPainted(State& state) {
  const LargeInstallation installation(state, "TDThreshold=1000\nShowAllThreshold=1000\n");
  const std::vector<Address> addresses = bench::SomeAddresses(installation.data, 300);
  std::set<std::string> beginnings;
  for (const Address& address : addresses) beginnings.insert(address.street.substr(0, 2));
  InTheWindow(installation, [&](Operator&, Typist& typist) {
    typist.StepInto(addresses.front().county);
    std::pair<int, std::string> longest;
    for (const std::string& letters : beginnings) {
      typist.Search("\b\b" + letters);
      longest = std::max(longest, {typist.Entries(), letters});
    }

    Samples samples(state);
    for (auto _ : state) {
      typist.Search("\b\b" + longest.second.substr(0, 1));
      samples.Add(typist.TimeOfKey(longest.second[1]));
      state.counters["entries"] = typist.Entries();
    }
  });
}

// A timer asks for a turn every millisecond; the longest time between two turns is the longest that
// a key or a click would have waited. The processor time is that of the window's thread.
Times LongestStallOf(const std::function<void()>& work) {
  Times last = Times::Now(CLOCK_THREAD_CPUTIME_ID), longest;
  const auto beat = [&] {
    const Times now = Times::Now(CLOCK_THREAD_CPUTIME_ID), gap = now - std::exchange(last, now);
    longest = {std::max(longest.clock, gap.clock), std::max(longest.cpu, gap.cpu)};
  };
  QTimer pulse;
  pulse.setTimerType(Qt::PreciseTimer);
  QObject::connect(&pulse, &QTimer::timeout, beat);
  pulse.start(1ms);
  work();
  QCoreApplication::processEvents();
  beat();
  return longest;
}

void ByTypedown(Typist& typist, const Address& address) {
  for (const std::string* text : {&address.town, &address.street, &address.number}) {
    typist.StepInto(*text);
  }
}

void ByWholeLine(Typist& typist, const Address& address) {
  typist.StepInto(address.number + " " + address.street + ", " + address.town);
}

// These are the slowest searches, with the longest lists.
void ByVagueLine(Typist& typist, const Address& address) {
  typist.StepInto(address.number + " " + address.street.substr(0, 2) + "*, " + address.county);
}

// Each iteration is one search, from its first key on.
void LongestStall(State& state, Qt::Key engine, void (*search)(Typist&, const Address&)) {
  const LargeInstallation installation(state, "TDThreshold=750\n");
  const std::vector<Address> addresses = bench::SomeAddresses(installation.data, 100);
  InTheWindow(installation, [&](Operator& person, Typist& typist) {
    typist.Press(engine, Qt::ControlModifier);
    Samples samples(state);
    size_t next = 0;
    for (auto _ : state) {
      typist.NewSearch();
      samples.Add(LongestStallOf([&] { search(typist, addresses[next++ % addresses.size()]); }));
      state.counters["addresses"] += !person.Address().empty();
    }
  });
}

// The key is pressed in another program, and goes the whole way through the display.
void HotKeyUntilFocus(State& state) {
  const LargeInstallation installation(state);
  const std::unique_ptr<desktop::Desktop> screen = desktop::Open();
  const TestForm other;
  InTheWindow(installation, [&](Operator& person, Typist&) {
    const desktop::WindowId window = person.window.winId();
    Samples samples(state);
    for (auto _ : state) {
      person.window.Minimise();
      TurnEventsUntil([&] {
        return screen->Describe(window)->minimised && !person.window.isActiveWindow() &&
               screen->ActiveWindow() == other.Window();
      });
      if (!screen->BeginTyping({})) bench::Fail("pressing a key");

      const Times pressed = Times::Now();
      screen->SendKey(desktop::kAnyWindow, desktop::kAlt | 'Q');
      TurnEventsUntil([&] { return person.window.IsUp() && person.IsReadyForTyping(); });
      samples.Add(Times::Now() - pressed);
      screen->EndTyping();
    }
  });
}

// The real program, from its start until its window is up with the data set and has the focus.
class Started {
 public:
  explicit Started(const LargeInstallation& installation) : program_(installation.files.Command()) {
    if (clock_getcpuclockid(program_.Id(), &processor_) != 0) bench::Fail("starting zelfind");
    Await([this] { return FindWindow(); });
    screen->Post(window, {desktop::PopupCommand::kRestore});
    Await([this] { return screen->ActiveWindow() == window; });
    taken = Now() - Times{begin_, 0};
  }

  Times Now() const { return Times::Now(processor_); }

  // A line of the system's account of its memory.
  double Megabytes(const std::string& label) const {
    std::ifstream account("/proc/" + std::to_string(program_.Id()) + "/smaps_rollup");
    std::string word;
    while (account >> word && word != label) continue;
    double kilobytes = 0;
    if (!(account >> kilobytes)) bench::Fail("reading " + label);
    return kilobytes / 1024;
  }

  void Await(const std::function<bool()>& condition) const {
    for (const double begin = Milliseconds(CLOCK_MONOTONIC); !condition();) {
      if (Milliseconds(CLOCK_MONOTONIC) - begin > kPatience) bench::Fail("waiting for zelfind");
      std::this_thread::sleep_for(2ms);
    }
  }

  const std::unique_ptr<desktop::Desktop> screen = desktop::Open();
  desktop::WindowId window = 0;
  Times taken;

 private:
  // The title names the layout once the engine's first state is on show.
  bool FindWindow() {
    for (const desktop::Window& seen : screen->Windows()) {
      const bool is_its_own = static_cast<pid_t>(seen.process) == program_.Id();
      if (is_its_own && seen.title.find(" - ") != std::string::npos) window = seen.id;
    }
    return window != 0;
  }

  const double begin_ = Milliseconds(CLOCK_MONOTONIC);
  TestProcess program_;
  clockid_t processor_ = {};
};

void StartUntilReady(State& state) {
  const LargeInstallation installation(state);
  Samples samples(state);
  for (auto _ : state) samples.Add(Started(installation).taken);
}

// Each iteration is one second, after some searches. Its own memory is what no file backs.
void Waiting(State& state) {
  const LargeInstallation installation(state);
  const Started program(installation);
  desktop::Desktop& screen = *program.screen;
  if (!screen.BeginTyping({})) bench::Fail("pressing a key");
  for (const Address& address : bench::SomeAddresses(installation.data, 5)) {
    screen.SendKey(program.window, desktop::kCtrl | 'N');
    screen.Pause(200ms);
    for (const std::string* text : {&address.town, &address.street}) {
      for (const char letter : *text) {
        screen.SendCharacter(program.window, static_cast<char32_t>(letter));
        screen.Pause(5ms);
      }
      screen.SendKey(program.window, desktop::kEnterKey);
      screen.Pause(200ms);
    }
  }
  screen.EndTyping();
  screen.Post(program.window, {desktop::PopupCommand::kMinimise});
  program.Await([&] { return screen.Describe(program.window)->minimised; });
  std::this_thread::sleep_for(1s);

  for (auto _ : state) {
    const Times begin = program.Now();
    std::this_thread::sleep_for(1s);
    const Times taken = program.Now() - begin;
    state.SetIterationTime(taken.clock / 1e3);
    state.counters["cpu_in_all"] += taken.cpu;
  }
  state.counters["own_MB"] = program.Megabytes("Anonymous:");
  state.counters["resident_MB"] = program.Megabytes("Rss:");
}

void OfBothSizes(benchmark::internal::Benchmark* measurement) {
  measurement->Arg(1)->Arg(5)->UseManualTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK(KeyUntilPainted)->Apply(OfBothSizes)->Iterations(80);
BENCHMARK(KeyUntilLongListIsPainted)->Apply(OfBothSizes)->Iterations(20);
BENCHMARK_CAPTURE(LongestStall, typedown, Qt::Key_T, ByTypedown)
    ->Apply(OfBothSizes)
    ->Iterations(10);
BENCHMARK_CAPTURE(LongestStall, single_line, Qt::Key_S, ByWholeLine)
    ->Apply(OfBothSizes)
    ->Iterations(20);
BENCHMARK_CAPTURE(LongestStall, vague_line, Qt::Key_S, ByVagueLine)
    ->Apply(OfBothSizes)
    ->Iterations(10);
BENCHMARK_CAPTURE(LongestStall, verification, Qt::Key_F, ByWholeLine)
    ->Apply(OfBothSizes)
    ->Iterations(20);
BENCHMARK(HotKeyUntilFocus)->Apply(OfBothSizes)->Iterations(20);
BENCHMARK(StartUntilReady)->Apply(OfBothSizes)->Iterations(10);
BENCHMARK(Waiting)->Apply(OfBothSizes)->Iterations(20);

}  // namespace

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  const TestDisplay display;
  const std::shared_ptr<void> qt = gui::StartQt("zelfind");
  benchmark::RunSpecifiedBenchmarks();
}
