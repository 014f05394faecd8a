// The library and zelshow on a real display, with real keys and other processes.
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "kernel/text/characters.h"
#include "platform/desktop/hook_exports.h"
#include "platform/desktop/testing/test_display.h"
#include "platform/desktop/x11/key_map.h"

namespace {

using desktop::kAlt;
using desktop::kCtrl;

class PopupProgram {
 public:
  PopupProgram(const std::string& name, ReplayKeyCode key, const std::string& layout = {})
      : process({ZEL_TEST_POPUP, name, std::to_string(key), layout}, folder_.Path("lines")) {}

  // Waits for the next line that it prints.
  std::string Next() {
    if (!Eventually([&] { return HasNext(); })) return "(nothing)";
    const std::string unread = folder_.Read("lines").substr(read_);
    read_ += unread.find('\n') + 1;
    return unread.substr(0, unread.find('\n'));
  }
  bool HasNext() const { return folder_.Read("lines").find('\n', read_) != std::string::npos; }

 private:
  TestFolder folder_;
  size_t read_ = 0;

 public:
  TestProcess process;
};

int RunProgram(std::vector<std::string> arguments) { return TestProcess(arguments).Wait(); }

std::atomic<int> replay_errors = 0;

// Types as the paste engine does: by key where the layout has one. Says whether all went well.
bool Replay(const TestDisplay& display, const std::string& utf8,
            const std::vector<ReplayKeyCode>& more_keys = {}) {
  KXConfigureLogging([](const char*, int level) { replay_errors += level == kHookLogError; });
  replay_errors = 0;
  const desktop::Layout layout = display.Desktop().ActiveLayout();
  KXReplayBegin(0, 0, 0);
  for (const unsigned char c : kernel::FromUtf8(utf8)) {
    const ReplayKeyCode key = c == '\t' ? desktop::kTabKey : c <= INT8_MAX ? layout.KeyFor(c) : 0;
    key != 0 ? KXReplayKey(key) : KXReplayAltNumPad(desktop::kAnsiCharacter | c);
  }
  for (ReplayKeyCode key : more_keys) KXReplayKey(key);
  KXReplayEnd();
  return replay_errors == 0;
}

TEST(HotKey, PopsUpAndIsSwallowed) {
  const TestDisplay display;
  TestForm editor;
  PopupProgram program("Finder", kAlt | 'Q', "Orders,GBR");
  ASSERT_EQ("ready 1", program.Next());

  display.Press("alt+q");
  EXPECT_EQ("restore 1 Orders/GBR/", program.Next());
  EXPECT_EQ(0, RunProgram({ZEL_SHOW, "-Q", "3", "finder"}));
  EXPECT_EQ("minimise", program.Next());

  ASSERT_TRUE(Eventually([&] { return display.Desktop().ActiveWindow() == editor.Window(); }));
  EXPECT_TRUE(Replay(display, "Gärtnerei Grün\tDorfstraße 12"));
  EXPECT_EQ("Gärtnerei Grün\tDorfstraße 12", editor.TextOnceItIs("Gärtnerei Grün\tDorfstraße 12"));

  EXPECT_EQ(0, RunProgram({ZEL_SHOW, "Finder", "1", "One line", "ab1 2cd"}));
  EXPECT_EQ("restore 2 One line//ab1 2cd", program.Next());
  EXPECT_EQ(1, RunProgram({ZEL_SHOW, "-Q", "stranger"}));
  EXPECT_EQ(1, RunProgram({"env", "-u", "DISPLAY", ZEL_SHOW, "Finder"}));
  EXPECT_EQ(0, RunProgram({ZEL_SHOW, "4"}));
  EXPECT_EQ(0, program.process.Wait());
}

// As with a macro key: all is over before the program has seen the press.
TEST(HotKey, ReleasedAtOnceDoesNotSendTheTargetIntoItsMenuBar) {
  const TestDisplay display;
  TestForm editor;
  PopupProgram program("Finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());

  program.process.Signal(SIGSTOP);
  EXPECT_EQ(0, RunProgram({"xdotool", "keydown", "alt", "key", "q", "keyup", "alt"}));
  program.process.Signal(SIGCONT);
  EXPECT_THAT(program.Next(), testing::StartsWith("restore"));
  EXPECT_EQ(0, RunProgram({ZEL_SHOW, "-Q", "3", "finder"}));
  EXPECT_EQ("minimise", program.Next());

  ASSERT_TRUE(Eventually([&] { return display.Desktop().ActiveWindow() == editor.Window(); }));
  EXPECT_TRUE(Replay(display, "12 High Street"));
  EXPECT_EQ("12 High Street", editor.TextOnceItIs("12 High Street"));
}

TEST(HotKey, CountsOnceHoweverLongItIsHeldDown) {
  const TestDisplay display;
  display.RepeatHeldKeys();
  PopupProgram program("Finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());
  EXPECT_EQ(0, RunProgram({"xdotool", "keydown", "alt", "keydown", "q", "sleep", "1", "keyup", "q",
                           "keyup", "alt"}));
  EXPECT_THAT(program.Next(), testing::StartsWith("restore"));
  EXPECT_FALSE(program.HasNext());
}

TEST(HotKey, WhatIsTypedWaitsForTheWindowAlsoWhileTheWindowManagerIsSlow) {
  TestDisplay display;
  TestForm editor;
  PopupProgram program("Finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());

  display.WindowManager().Signal(SIGSTOP);
  EXPECT_EQ(0, RunProgram({"xdotool", "key", "alt+q", "type", "12 high"}));
  display.WindowManager().Signal(SIGCONT);
  EXPECT_THAT(program.Next(), testing::StartsWith("restore"));
  EXPECT_EQ(0, RunProgram({ZEL_SHOW, "-Q", "3", "finder"}));
  EXPECT_EQ("minimise", program.Next());

  ASSERT_TRUE(Eventually([&] { return display.Desktop().ActiveWindow() == editor.Window(); }));
  display.Type("a");
  EXPECT_EQ("a", editor.TextOnceItIs("a"));
}

// As on a machine that is too busy for them.
TEST(HotKey, WhatIsTypedWaitsForAProgramWithThreadsThatCannotRun) {
  const TestDisplay display;
  TestForm editor;
  PopupProgram program("Finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());

  const std::string main_thread = std::to_string(program.process.Id());
  std::vector<pid_t> held;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/" + main_thread + "/task")) {
    if (thread.path().filename() == main_thread) continue;
    held.push_back(std::stoi(thread.path().filename()));
    ASSERT_EQ(0, ptrace(PTRACE_SEIZE, held.back(), 0, 0));
    ASSERT_EQ(0, ptrace(PTRACE_INTERRUPT, held.back(), 0, 0));
    ASSERT_EQ(held.back(), waitpid(held.back(), nullptr, __WALL));
  }
  EXPECT_EQ(0, RunProgram({"xdotool", "key", "alt+q", "type", "12"}));
  std::this_thread::sleep_for(std::chrono::seconds(2));
  for (const pid_t thread : held) EXPECT_EQ(0, ptrace(PTRACE_DETACH, thread, 0, 0));
  EXPECT_THAT(program.Next(), testing::StartsWith("restore"));
  EXPECT_EQ("", editor.Text());
}

TEST(HotKey, GivesTheKeyboardBackWhenTheWindowDoesNotCome) {
  const TestDisplay display;
  TestForm editor;
  PopupProgram stopped("stopped", kAlt | 'Q');
  ASSERT_EQ("ready 1", stopped.Next());

  stopped.process.Signal(SIGSTOP);
  display.Press("alt+q");
  display.Type("a");
  EXPECT_EQ("a", editor.TextOnceItIs("a"));
}

TEST(HotKey, GoesToTheNewestEntryAndOutlivesItsHolder) {
  const TestDisplay display;
  PopupProgram first("first", kAlt | 'Q');
  ASSERT_EQ("ready 1", first.Next());
  PopupProgram second("second", kAlt | 'Q');
  ASSERT_EQ("ready 1", second.Next());
  display.Press("alt+q");
  EXPECT_EQ("restore 1 //", second.Next());

  first.process.Signal(SIGKILL);
  first.process.Wait();
  EXPECT_TRUE(Eventually([&] {
    display.Press("alt+q");
    return second.HasNext();
  }));
  EXPECT_EQ(1, RunProgram({ZEL_SHOW, "-Q", "first"}));
}

TEST(HotKey, OutlivesItsListener) {
  const TestDisplay display;
  PopupProgram program("finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());

  const std::string id = std::to_string(program.process.Id());
  pid_t listener = 0;
  std::ifstream("/proc/" + id + "/task/" + id + "/children") >> listener;
  ASSERT_GT(listener, 0);
  kill(listener, SIGKILL);
  EXPECT_TRUE(Eventually([&] {
    display.Press("alt+q");
    return program.HasNext();
  }));
}

TEST(HotKey, HeldByAStrangerIsReportedAndWorksOnceFree) {
  // A program of an earlier test may still be ending on a display with the same number. None has
  // this key, which it would otherwise seem to share.
  constexpr ReplayKeyCode kRareKey = kAlt | kCtrl | 'K';
  const TestDisplay display(TestDisplay::kBare);
  ASSERT_TRUE(display.Desktop().Grab(kRareKey));
  PopupProgram program("finder", kRareKey);
  EXPECT_EQ("ready 0", program.Next());

  display.Desktop().ReleaseGrabs();
  EXPECT_TRUE(Eventually([&] {
    display.Press("ctrl+alt+k");
    return program.HasNext();
  }));
}

TEST(HotKey, FollowsLettersButNotPunctuationIntoAnotherLayout) {
  constexpr ReplayKeyCode kSemicolonKey = 0xBA;
  const TestDisplay display;
  PopupProgram letter("letter", kAlt | 'Q');
  PopupProgram punctuation("punctuation", kCtrl | kSemicolonKey);
  ASSERT_EQ("ready 1", letter.Next());
  ASSERT_EQ("ready 1", punctuation.Next());

  ASSERT_EQ(0, RunProgram({"setxkbmap", "fr"}));
  display.Press("ctrl+m");  // where the American keyboard has its semicolon
  EXPECT_EQ("restore 1 //", punctuation.Next());
  EXPECT_TRUE(Eventually([&] {
    display.Press("alt+q");
    return letter.HasNext();
  }));
}

TEST(HotKeyThreads, ListenerStartsAndStopsWhileKeysArePressed) {
  const TestDisplay display(TestDisplay::kBare);
  for (int round = 0; round < 3; ++round) {
    EXPECT_EQ(1, KXPopupDefine("own", kAlt | 'Q', nullptr));
    TestProcess presses({"xdotool", "key", "alt+q", "alt+p", "alt+q"});
    EXPECT_EQ(1, KXPopupDefine("own", kAlt | 'P', "Orders"));
    EXPECT_FALSE(display.Desktop().Grab(kAlt | 'Q'));
    presses.Wait();
    // A host may fork workers, which get copies of all its files.
    const pid_t worker = fork();
    if (worker == 0) {
      pause();
      _exit(0);
    }
    KXPopupRemove();
    kill(worker, SIGKILL);
    waitpid(worker, nullptr, 0);
  }
  EXPECT_TRUE(Eventually([&] { return display.Desktop().Grab(kAlt | 'Q'); }));
}

struct KeyboardCase {
  const char* name;
  std::vector<std::vector<std::string>> set_up;
};

class TypingWith : public testing::TestWithParam<KeyboardCase> {};

TEST_P(TypingWith, TheTextArrivesAndTheKeyboardIsAsBefore) {
  const TestDisplay display;
  for (const auto& command : GetParam().set_up) ASSERT_EQ(0, RunProgram(command));
  TestForm form(3);
  desktop::x11::Connection x;
  const desktop::x11::KeyboardState before = desktop::x11::ReadKeyboardState(x);

  const std::string text = "Gärtnerei Ölz, Caretaker's \"Lazy\" Flat @ 12^ {€} a.m/q~";
  EXPECT_TRUE(Replay(display, text + "\tcopied",
                     {kCtrl | 'A', kCtrl | 'C', desktop::kTabKey, kCtrl | 'V'}));
  EXPECT_EQ(text + "|copied|copied", form.TextOnceItIs(text + "|copied|copied"));

  const desktop::x11::KeyboardState after = desktop::x11::ReadKeyboardState(x);
  EXPECT_EQ(0, after.held);
  EXPECT_EQ(before.locked, after.locked);
  EXPECT_EQ(before.group, after.group);

  // The key is named by its code, since xdotool would switch the layout to find a "q".
  PopupProgram program("finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());
  display.Press("64+" + std::to_string(desktop::x11::KeyMap(x).StrokeForKey('Q')->key));
  EXPECT_EQ("restore 1 //", program.Next());
}

INSTANTIATE_TEST_SUITE_P(
    Keyboards, TypingWith,
    testing::Values(KeyboardCase{"German", {{"setxkbmap", "de"}}},
                    KeyboardCase{"French", {{"setxkbmap", "fr"}}},
                    KeyboardCase{"DeadKeys", {{"setxkbmap", "us", "intl"}}},
                    KeyboardCase{"RussianActive", {{"setxkbmap", "ru,us"}}},
                    KeyboardCase{"Locks", {{"xdotool", "key", "Caps_Lock", "Num_Lock"}}},
                    KeyboardCase{"AltHeld", {{"xdotool", "keydown", "Alt_L"}}}),
    [](const auto& keyboard) { return keyboard.param.name; });

TEST(Typing, NeedsNoLatinLayoutAndLeavesTheHotKeyInItsPlace) {
  const TestDisplay display(TestDisplay::kBare);
  ASSERT_EQ(0, RunProgram({"setxkbmap", "ru"}));
  TestForm form(2);
  // More letters than such a keyboard has room for. The first small ones come behind Shift.
  const std::string text = "Xa Yc Zv the quick brown fox jumps over a lazy DOG, WHICH VEXES";
  EXPECT_TRUE(Replay(display, text, {kCtrl | 'A', kCtrl | 'C', desktop::kTabKey, kCtrl | 'V'}));
  EXPECT_EQ(text + "|" + text, form.TextOnceItIs(text + "|" + text));

  PopupProgram program("finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());
  display.Press("64+24");  // the codes of Alt and of the American Q
  EXPECT_EQ("restore 1 //", program.Next());
}

TEST(Typing, FollowsAnotherLayoutThatIsSetMeanwhile) {
  const TestDisplay display;
  TestForm form(1);
  static int keys_left = 10;
  KXConfigureLogging([](const char* text, int) {
    const bool is_key = std::string_view(text).starts_with("Keypress");
    if (is_key && --keys_left == 0) RunProgram({"setxkbmap", "fr"});
  });
  const std::string text = "12 Quay Way, 12 Quay Way";
  const desktop::Layout layout = display.Desktop().ActiveLayout();
  KXReplayBegin(0, 0, 0);
  for (const char letter : text) KXReplayKey(layout.KeyFor(letter));
  KXReplayEnd();
  EXPECT_EQ(text, form.TextOnceItIs(text));
}

TEST(Typing, ReachesAStoppedTargetWithoutAWindowManager) {
  const TestDisplay display(TestDisplay::kBare);
  TestForm form(1);
  form.Process().Signal(SIGSTOP);
  EXPECT_TRUE(Replay(display, "Gärtnerei Grün"));
  form.Process().Signal(SIGCONT);
  EXPECT_EQ("Gärtnerei Grün", form.TextOnceItIs("Gärtnerei Grün"));
}

TEST(Typing, IsKnownToHaveArrivedOnceTheProgramAnswers) {
  const TestDisplay display;
  TestForm form(1);
  const desktop::Window window = *display.Desktop().Describe(form.Window());
  const auto catches_up = [&] {
    return display.Desktop().CatchesUp(window, std::chrono::milliseconds(50));
  };
  EXPECT_TRUE(Eventually(catches_up));
  form.Process().Signal(SIGSTOP);
  EXPECT_TRUE(Eventually([&] { return !catches_up(); }));
  form.Process().Signal(SIGCONT);
  EXPECT_TRUE(Eventually(catches_up));
}

TEST(Typing, LosesNoLetterToAWindowThatKeepsTakingTheFocus) {
  const TestDisplay display(TestDisplay::kBare);
  TestForm other(1);
  TestForm target(1);
  std::atomic<bool> is_over = false;
  // A window that does not get the focus back for a third of a second gets no more.
  constexpr std::chrono::milliseconds kBetweenThefts(5);
  std::thread thief([&] {
    const std::unique_ptr<desktop::Desktop> desktop = desktop::Open();
    while (!is_over) {
      desktop->Activate(other.Window());
      desktop->Activate(target.Window());
      std::this_thread::sleep_for(kBetweenThefts);
    }
  });

  const std::string text(300, 'a');
  const desktop::Layout layout = display.Desktop().ActiveLayout();
  KXReplayBegin(0, 0, 0);
  for (const char letter : text) KXReplayKey(layout.KeyFor(letter));
  KXReplayTarget(target.Window(), false);
  KXReplayEnd();
  is_over = true;
  thief.join();

  EXPECT_EQ(text, target.TextOnceItIs(text));
  EXPECT_EQ("", other.Text());
}

TEST(Typing, WaitsWhileAHotKeyIsPressed) {
  const TestDisplay display;
  PopupProgram holder("holder", kAlt | 'Q');
  ASSERT_EQ("ready 1", holder.Next());
  PopupProgram stopped("stopped", kAlt | 'Q');  // so that nothing takes the focus away
  ASSERT_EQ("ready 1", stopped.Next());
  stopped.process.Signal(SIGSTOP);
  TestForm form(1);

  // Once in the middle of the text, and once just before it, when the window is in front already.
  static std::string_view moment = "Keypress";
  static const char* delay = "0";
  static std::optional<TestProcess> hot_key;
  KXConfigureLogging([](const char* text, int) {
    if (!std::string_view(text).starts_with(moment) || hot_key) return;
    hot_key.emplace(std::vector<std::string>{"xdotool", "sleep", delay, "keydown", "alt", "keydown",
                                             "q", "sleep", "0.1", "keyup", "alt", "sleep", "0.1",
                                             "keyup", "q"});
  });
  std::string text;
  for (const auto& [line, wait] : {std::pair("Keypress", "0"), std::pair("Pasting into", "0.02")}) {
    moment = line;
    delay = wait;
    text += std::string(100, 'q');  // the letter of the hot key
    KXReplayBegin(1, 0, 0);
    for (int i = 0; i < 100; ++i) KXReplayKey('Q');
    KXReplayEnd();
    hot_key.reset();
    EXPECT_EQ(text, form.TextOnceItIs(text)) << moment;
  }
}

TEST(Typing, WhatIsStruckMeanwhileFollowsAndTheWindowOfAHotKeyGetsItsPart) {
  const TestDisplay display;
  TestForm form(2);
  PopupProgram program("finder", kAlt | 'Q');
  ASSERT_EQ("ready 1", program.Next());

  // The person begins with the first key of the text, and has struck all of them before the last.
  static std::optional<TestProcess> person;
  static int keys_left = 100;
  KXConfigureLogging([](const char* text, int) {
    if (!std::string_view(text).starts_with("Keypress")) return;
    if (!person) {
      person.emplace(std::vector<std::string>{"xdotool", "key", "--delay", "2", "Num_Lock", "Tab",
                                              "shift+x", "y", "alt+q", "alt+q", "1", "2"});
    }
    if (--keys_left == 0) person->Wait();
  });
  const std::string text(100, 'q');
  KXReplayBegin(3, 0, 0);
  for (int i = 0; i < 100; ++i) KXReplayKey('Q');
  KXReplayEnd();
  ASSERT_TRUE(person) << "nothing was typed";
  EXPECT_EQ(0, person->Wait());
  person.reset();
  EXPECT_THAT(program.Next(), testing::StartsWith("restore"));
  EXPECT_EQ(text + "|Xy", form.TextOnceItIs(text + "|Xy"));
  desktop::x11::Connection x;
  EXPECT_EQ(desktop::x11::kNumLockMask, desktop::x11::ReadKeyboardState(x).locked);
  EXPECT_EQ(0, RunProgram({ZEL_SHOW, "-Q", "3", "finder"}));
  EXPECT_EQ("minimise", program.Next());
  EXPECT_EQ(text + "|Xy", form.Text());
}

// The Enter that accepts an address may still be down, and struck again would submit the form.
TEST(Typing, AKeyThatStaysDownFromBeforeIsNotStruckAgain) {
  const TestDisplay display;
  display.RepeatHeldKeys();
  TestForm form(1);
  TestProcess person({"xdotool", "keydown", "x", "sleep", "1", "keyup", "x"});
  ASSERT_TRUE(Eventually([&] { return form.Text().starts_with("x"); }));
  EXPECT_TRUE(Replay(display, "abc"));
  display.Press("z");
  EXPECT_TRUE(Eventually([&] { return form.Text().ends_with("z"); }));
  EXPECT_THAT(form.Text(), testing::MatchesRegex("x+abcz"));
}

// A program that hangs between the Enter and the typing must not keep the keyboard for good.
TEST(Typing, WhatWaitsForAProgramThatDoesNotTypeWaitsForAFewSecondsAtMost) {
  const TestDisplay display;
  TestForm form(1);
  KXReplayHoldTyping(form.Window());
  display.Press("a");
  EXPECT_TRUE(Eventually([&] {
    display.Press("b");
    return !form.Text().empty();
  }));
  EXPECT_TRUE(Replay(display, "xyz"));
  display.Press("c");
  KXReplayPassOnTyping();
  EXPECT_TRUE(Eventually([&] { return form.Text().ends_with("c"); }));
  EXPECT_THAT(form.Text(), testing::MatchesRegex("b+xyzc"));
}

TEST(Typing, StopsWhenTheTargetClosesAndSparesTheWindowBehind) {
  const TestDisplay display;
  TestForm behind(1);
  TestForm target(1);

  // The replay logs each key after it has looked at the focus. The first is a key that does not
  // exist, and takes the target with it.
  static std::function<void()> close_target;
  close_target = [&] {
    target.Process().Signal(SIGKILL);
    Eventually([&] { return display.Desktop().ActiveWindow() == behind.Window(); });
  };
  KXConfigureLogging([](const char* text, int) {
    if (std::string_view(text).starts_with("Keypress")) close_target();
    replay_errors += std::string_view(text).starts_with("The target has lost the focus");
  });
  KXReplayBegin(0, 0, 0);
  for (ReplayKeyCode key : {0xFFu, 0u + 'A', 0u + 'B'}) KXReplayKey(key);
  KXReplayEnd();

  EXPECT_EQ(1, replay_errors);
  display.Type("x");
  EXPECT_EQ("x", behind.TextOnceItIs("x"));
}

}  // namespace
