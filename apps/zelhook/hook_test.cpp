// The pop-up table and the replay on a desktop made by hand.
#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "apps/zelhook/log.h"
#include "apps/zelhook/popup.h"
#include "apps/zelhook/replay.h"
#include "platform/desktop/rest.h"
#include "platform/desktop/testing/fake_desktop.h"
#include "platform/desktop/x11/held_typing.h"

namespace hook {
namespace {

using desktop::kAlt;
using desktop::kShift;
using desktop::PopupCommand;
using desktop::PopupMessage;
using desktop::PopupReason;

class PopupTest : public testing::Test {
 protected:
  PopupTest() { fake.windows = {{.id = 7, .minimised = true}}; }

  SharedMemory memory;
  PopupTable table{memory};
  FakeDesktop fake;
};

TEST_F(PopupTest, ModesPostWhatTheWindowsStateCallsFor) {
  const desktop::Window up = {.id = 7}, minimised = {.id = 7, .minimised = true},
                        hidden = {.id = 7, .visible = false};
  const struct {
    desktop::Window window;
    uint16_t mode;
    std::optional<PopupMessage> message;
    const char* request;
    desktop::WindowId active = 7;
  } cases[] = {
      {up, kPopupMinimise, {{PopupCommand::kMinimise}}, ""},
      {minimised, kPopupMinimise, {}, ""},
      {up, kPopupShow, {{PopupCommand::kRestore, PopupReason::kActivateOnly}}, ""},
      {minimised, kPopupShow, {{PopupCommand::kRestore, PopupReason::kRequest}}, "Orders"},
      {up, kPopupToggle, {{PopupCommand::kMinimise, PopupReason::kHotKey}}, "Orders"},
      {up, kPopupToggle, {{PopupCommand::kRestore, PopupReason::kHotKey}}, "Orders", 8},
      {hidden, kPopupToggle, {{PopupCommand::kRestore, PopupReason::kHotKey}}, "Orders"},
      {hidden, kPopupClose, {{PopupCommand::kClose}}, ""},
      {minimised, 2, {}, ""},
  };
  table.Define("finder", 0, "Orders,GBR");
  table.SetOwnWindow(7);
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    fake.windows = {c.window};
    fake.active = c.active;
    fake.posted.clear();
    table.ResetRequest();
    EXPECT_EQ(7u, table.Activate(fake, "FINDER", c.mode, nullptr, nullptr));
    EXPECT_TRUE(c.message ==
                (fake.posted.empty() ? std::nullopt : std::optional(fake.posted.back().second)));
    EXPECT_EQ(c.request, table.RequestedLayout());
  }
}

TEST_F(PopupTest, RefusesUnknownNamesAndBlockedWindows) {
  const std::string long_name(32, 'n');
  table.Define(long_name.c_str(), 0, nullptr);
  EXPECT_EQ(0u, table.Activate(fake, "", kPopupShow, nullptr, nullptr)) << "no window yet";
  table.SetOwnWindow(7);
  EXPECT_EQ(0u, table.Activate(fake, long_name.c_str(), kPopupShow, nullptr, nullptr));
  EXPECT_EQ(7u, table.Activate(fake, nullptr, kPopupShow, "A", std::string(2000, 's').c_str()));
  EXPECT_EQ("", table.RequestedCountry());
  EXPECT_EQ(1023u, table.RequestedSearch().size());

  fake.windows[0].enabled = false;
  fake.posted.clear();
  EXPECT_EQ(0u, table.Activate(fake, "", kPopupShow, nullptr, nullptr));
  const PopupMessage forward = {PopupCommand::kRestore, PopupReason::kActivateOnly};
  EXPECT_TRUE(fake.posted.size() == 1 && fake.posted.back().second == forward);
}

TEST_F(PopupTest, KeysMatchExactlyAndPunctuationByPlace) {
  table.Define("finder", 0, "none");
  table.Define("finder", kAlt | 'Q', "old");
  table.Define("finder", kAlt | 'Q', "new");
  table.Define("finder", kAlt | 0xBA, "semicolon");
  table.SetOwnWindow(7);

  EXPECT_FALSE(table.ToggleFor(fake, {0, 0, 0}));
  EXPECT_FALSE(table.ToggleFor(fake, {kAlt | kShift | 'Q', 16, 0}));
  EXPECT_FALSE(table.ToggleFor(fake, {kAlt | 0xBA, 26, 0}));
  EXPECT_TRUE(table.ToggleFor(fake, {kAlt | 'Q', 16, 1234}));
  EXPECT_EQ("new", table.RequestedLayout());
  EXPECT_EQ(1234u, fake.posted.back().second.time);
  EXPECT_TRUE(table.ToggleFor(fake, {kAlt | 0xC0, 39, 0}));
  EXPECT_EQ("semicolon", table.RequestedLayout());
}

TEST(SharedArea, SurvivesAProcessThatDiesWithAFullTableAndTheLock) {
  const std::string name = "/zelhook-test-" + std::to_string(getpid());
  {
    SharedMemory memory(name);
    const pid_t child = fork();
    if (child == 0) {
      SharedMemory childs(name);
      int defined = 0;
      while (PopupTable(childs).Define("child", 'A', nullptr)) ++defined;
      const auto area = childs.Lock();
      area->search.Set("left behind");
      _exit(defined);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(64, WEXITSTATUS(status));

    PopupTable table(memory);
    EXPECT_EQ("left behind", table.RequestedSearch());
    EXPECT_TRUE(table.Define("parent", 'A', nullptr));
    EXPECT_EQ(1u, table.EntriesWithKey('A'));
  }
  SharedMemory alone(name);
  EXPECT_EQ("", PopupTable(alone).RequestedSearch());
  shm_unlink(name.c_str());
}

std::vector<std::string> logged_errors;

class ReplayTest : public testing::Test {
 protected:
  ReplayTest() {
    fake.windows = {{.id = 1, .process = static_cast<uint32_t>(getpid())},
                    {.id = 2, .process = 20, .above = true},
                    {.id = 3, .process = 30, .minimised = true},
                    {.id = 4, .process = 40, .enabled = false},
                    {.id = 5, .process = 50},
                    {.id = 6, .process = 50},
                    {.id = 7, .process = 70, .kind = desktop::WindowKind::kDesktop}};
    fake.active = 1;
    logged_errors.clear();
    SetLogCallback([](const char* text, int level) {
      if (level == kHookLogError) logged_errors.push_back(text);
    });
  }

  // What is typed after the pause in which the target settles.
  std::string Play(const std::vector<ReplayKeyCode>& entries) {
    for (ReplayKeyCode entry : entries) EXPECT_TRUE(replay.Queue(entry));
    fake.typed.clear();
    replay.End();
    EXPECT_FALSE(fake.is_typing);
    return fake.typed.substr(fake.typed.find(')') + 1);
  }

  SharedMemory memory;
  FakeDesktop fake;
  Replay replay{memory, fake};
};

TEST_F(ReplayTest, TypesKeysAndCharactersWithTheirDelays) {
  using desktop::kCharacterEntry;
  using desktop::kWaitEntry;
  replay.Begin(5, desktop::kTabKey, 300);
  replay.QueueWait(100);
  EXPECT_EQ("(100)A(5)<Tab>(300)<Shift+Tab>(5)(14464)\xE9(5)\xFC(5)<Ctrl+C>(5)",
            Play({kShift | 'A', desktop::kTabKey, kShift | desktop::kTabKey, kWaitEntry | 40000,
                  kWaitEntry | 40000, kCharacterEntry | desktop::kAnsiCharacter | 233,
                  kCharacterEntry | 0x81, desktop::kCtrl | 'C'}));
  EXPECT_EQ(5u, fake.active);
  EXPECT_THAT(logged_errors, testing::IsEmpty());
}

TEST_F(ReplayTest, OnlyTheDetailsOfTheLogTellWhatIsSearchedForAndTyped) {
  PopupTable table(memory);
  table.Define("finder", 0, "Orders");
  table.SetOwnWindow(5);
  static std::string log;
  SetLogCallback([](const char* text, int level) {
    if (level != kHookLogDetail) log.append(text).append("\n");
  });
  const auto log_of = [&](const char* name, const char* search, ReplayKeyCode key) {
    log.clear();
    table.Activate(fake, name, kPopupShow, nullptr, search);
    replay.Begin(0, 0, 0);
    Play({key});
    return log;
  };
  for (const char* name : {"finder", "unknown"}) {
    EXPECT_EQ(log_of(name, "12 high street", 'A'), log_of(name, "3 mill lane", 'B'));
  }
}

TEST_F(ReplayTest, KeysMeanWhatTheyDidInTheCallersLayout) {
  fake.layout.entries = {{kShift | '2', '@'}};
  replay.Begin(0, 0, 0);
  fake.layout.entries = {{kShift | '2', '"'}};
  EXPECT_EQ("@", Play({kShift | '2'}));
}

TEST_F(ReplayTest, TypesNothingWithoutAWillingTarget) {
  fake.refuses_activation = true;
  replay.Begin(0, 0, 0);
  EXPECT_EQ("", Play({'A'}));

  fake.refuses_activation = false;
  std::erase_if(fake.windows, [](const desktop::Window& window) { return window.process == 50; });
  replay.Begin(0, 0, 0);
  EXPECT_EQ("", Play({'A'}));
  EXPECT_EQ(2u, logged_errors.size());
}

TEST_F(ReplayTest, FollowsTheTargetsDialogButNoOtherProgram) {
  fake.windows[5].visible = false;
  fake.after_key = [&] { fake.windows[++fake.active - 1].visible = true; };
  replay.Begin(0, 0, 0);
  const std::string typed = Play({'A', 'B', 'C'});
  EXPECT_THAT(typed, testing::StartsWith("ab("));
  EXPECT_THAT(typed, testing::Not(testing::HasSubstr("c")));
  EXPECT_EQ(1u, logged_errors.size());
}

// Window 6 is the same program's, and was there before.
TEST_F(ReplayTest, WhoGoesToAnotherWindowInTheMiddleStaysThere) {
  fake.after_key = [&] { fake.active = 6; };
  replay.Begin(0, 0, 0);
  EXPECT_THAT(Play({'A', 'B'}), testing::StartsWith("a("));

  fake.active = 7;
  fake.after_key = {};
  replay.Begin(0, 0, 0);
  replay.SetTarget(5, true);
  EXPECT_THAT(Play({'C'}), testing::Not(testing::HasSubstr("c")));
  EXPECT_EQ(7u, fake.active);
  EXPECT_EQ(2u, logged_errors.size());
}

TEST_F(ReplayTest, BehindATabAWindowThatIsSlowToMoveTheFocusFirstComesToIt) {
  int looks = 0;
  fake.catches_up = [&] {
    fake.typed += '.';
    return ++looks % 2 == 0;
  };
  fake.slow_window = 5;
  replay.Begin(0, 0, 0);
  EXPECT_EQ("..ab<Tab>..c", Play({'A', 'B', desktop::kTabKey, 'C'}));

  fake.after_key = [&] { fake.catches_up = [] { return false; }; };
  replay.Begin(0, 0, 0);
  EXPECT_EQ("..<Tab>", Play({desktop::kTabKey, 'C'}));
  EXPECT_EQ(1u, logged_errors.size());
}

// The threads that a program starts for its windows count like this one.
TEST(Rest, AProgramThatWakesInBetweenHasMoreToDo) {
  int line[2];
  ASSERT_EQ(0, pipe(line));
  const pid_t program = fork();
  if (program == 0) {
    close(line[1]);
    char letter = 0;
    while (read(line[0], &letter, 1) == 1) continue;
    _exit(0);
  }
  const auto is_at_rest = [&](auto during) {
    return desktop::HasDone(desktop::Work::kAll, static_cast<uint32_t>(program), during);
  };
  while (!is_at_rest([] {})) continue;
  EXPECT_FALSE(is_at_rest([&] { EXPECT_EQ(1, write(line[1], "a", 1)); }));
  while (!is_at_rest([] {})) continue;

  kill(program, SIGSTOP);
  waitpid(program, nullptr, WUNTRACED);
  EXPECT_FALSE(is_at_rest([] {}));
  kill(program, SIGKILL);
  waitpid(program, nullptr, 0);
  for (const int end : line) close(end);
}

// Each key is its own code, and a capital says that it comes again in no time. "\n" is Enter, "^"
// is Shift, and the text begins at "|".
TEST(HeldTyping, HasWhatIsMeantForTheTextsWindow) {
  const struct {
    std::string_view early, typed, meant;
  } cases[] = {
      {"", "|ab", "ab"},
      {"s", "ee y|ou", "see you"},
      {"l^L", "LxX|X", "lllxxx"},      // as quickly as a scanner
      {"\n", "\n^s\nt|\n", "s\nt\n"},  // the first two also accept the address
      {"", "|\na", "\na"},             // it was there by then
      {"X", "X|Xa", "a"},              // the key has been down since before
      {"\n", "", ""},
  };
  for (const auto& [early, typed, meant] : cases) {
    desktop::x11::HeldTyping typing(true);
    const auto code_of = [](char c) -> xcb_keycode_t { return c >= 'A' && c <= 'Z' ? c + 32 : c; };
    for (const char c : early) typing.TakeEarly({code_of(c), 0, code_of(c) != c});

    xcb_generic_event_t event = {};
    auto& key = reinterpret_cast<xcb_key_press_event_t&>(event);
    const auto take = [&](uint8_t type) {
      key.response_type = type;
      typing.Take(event);
    };
    for (const char c : typed) {
      if (c == '|') {
        typing.BeginText();
        continue;
      }
      key.detail = code_of(c);
      code_of(c) == c ? void(++key.time) : take(XCB_KEY_RELEASE);
      take(XCB_KEY_PRESS);
      take(XCB_KEY_RELEASE);
    }
    std::string released;
    const auto symbol_of = [](xcb_keycode_t code) -> xkb_keysym_t {
      return code == '\n' ? XKB_KEY_Return : code == '^' ? XKB_KEY_Shift_L : code;
    };
    for (const auto& held : typing.Release(symbol_of)) released += static_cast<char>(held.key);
    EXPECT_EQ(released, meant);
  }
}

TEST_F(ReplayTest, TypesNothingMoreOnceTheProgramIsToldToEnd) {
  std::stop_source end;
  Replay ending(memory, fake, end.get_token());
  fake.after_key = [&] { end.request_stop(); };
  for (const char* typed : {"a", ""}) {
    ending.Begin(0, 0, 0);
    ending.Queue('A');
    ending.Queue('B');
    fake.typed.clear();
    ending.End();
    EXPECT_THAT(fake.typed, testing::EndsWith(std::string(")") + typed));
  }
}

TEST_F(ReplayTest, SparesTheProgramsOtherWindowWhenTheTargetCloses) {
  fake.after_key = [&] {
    std::erase_if(fake.windows, [](const desktop::Window& window) { return window.id == 5; });
    fake.active = 6;
  };
  replay.Begin(0, 0, 0);
  EXPECT_THAT(Play({'A', 'B'}), testing::Not(testing::HasSubstr("b")));
  EXPECT_EQ(1u, logged_errors.size());
}

TEST_F(ReplayTest, AWindowThatComesToTheFrontAtTheLastMomentGetsNothing) {
  const auto comes_forward = [this](desktop::WindowId window) {
    return [this, window] { fake.active = window; };
  };
  const struct {
    desktop::WindowId chosen;
    bool follows_keys;
    desktop::WindowId newcomer;
    const char* typed;
  } cases[] = {
      {0, true, 8, ""},   {5, false, 8, ""},   {5, false, 6, ""},
      {5, true, 6, "ab"}, {8, false, 8, "ab"},
  };
  fake.windows.insert(fake.windows.begin(), {.id = 8, .process = 80});
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    logged_errors.clear();
    fake.active = 5;
    fake.before_key = comes_forward(c.newcomer);
    replay.Begin(0, 0, 0);
    if (c.chosen != 0) replay.SetTarget(c.chosen, c.follows_keys);
    EXPECT_THAT(Play({'A', 'B'}), testing::StartsWith(c.typed));
    EXPECT_EQ(*c.typed == '\0', !logged_errors.empty());
  }
}

TEST_F(ReplayTest, TheQueueIsBoundedAndHasOneOwner) {
  EXPECT_FALSE(replay.Queue('A')) << "not begun";
  replay.Begin(0, 0, 0);
  int queued = 0;
  while (replay.Queue('A')) ++queued;
  EXPECT_EQ(2047, queued);

  // The same process id with another start time is a process that has died.
  memory.Lock()->replay_owner.start_time += 1;
  EXPECT_FALSE(replay.Queue('A'));
  EXPECT_TRUE(replay.Begin(0, 0, 0));
  EXPECT_EQ("b", Play({'B'}));
}

TEST(SharedArea, AReplayOfAnotherProcessIsNotDisturbed) {
  const std::string name = "/zelhook-test-" + std::to_string(getpid());
  SharedMemory memory(name);
  FakeDesktop fake;
  Replay replay(memory, fake);
  ASSERT_TRUE(replay.Begin(0, 0, 0));

  const pid_t child = fork();
  if (child == 0) {
    Replay intruder(memory, fake);
    _exit(intruder.Begin(0, 0, 0) || intruder.Queue('B'));
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(0, status);
  EXPECT_TRUE(replay.Queue('A'));
  shm_unlink(name.c_str());
}

}  // namespace
}  // namespace hook
