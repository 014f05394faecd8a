// Pasting, queries and hot keys against a hook library and a clipboard that only take notes.
#include "gui/framework/paste/paste.h"

#include <gmock/gmock.h>

#include "gui/framework/paste/hook_library.h"
#include "gui/framework/paste/key_parser.h"
#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/text.h"
#include "platform/desktop/testing/fake_desktop.h"

namespace {

using desktop::kAlt;
using desktop::kCtrl;
using desktop::kShift;

constexpr KXWindow kTarget = 5;
constexpr KXWindow kBystander = 6;
constexpr int kQueueSize = 2047;

class PasteTest : public testing::Test {
 protected:
  PasteTest() {
    test = this;
    auto made = std::make_unique<FakeDesktop>();
    fake = made.get();
    fake->windows = {{.id = kTarget, .process = 50, .title = "Grün"}, {.id = kBystander}};
    fake->active = kTarget;
    gui::SetDesktop(std::move(made));
    gui::SetPasteServices(
        {.read_clipboard = [this] { return clipboard; },
         .write_clipboard =
             [this](const std::string& text) {
               if (clipboard) clipboard = text;
               return clipboard.has_value();
             },
         .keep_clipboard = [this] { return [this, before = clipboard] { clipboard = before; }; },
         .answered_questions = [this] { return questions; },
         .run_blocking = {}});
    FillHook(gui::TheHook());
  }
  ~PasteTest() override { gui::TheHook() = {}; }

  static void FillHook(gui::HookLibrary& hook) {
    hook.define = [](const char* name, uint32_t key, const char* layout) {
      test->defined += name + FakeDesktop::NameOf(key) + (layout != nullptr ? layout : "-") + " ";
      return key == (kAlt | 'X') ? 0 : 1;
    };
    hook.section = [](char* out, uint16_t size) { KXStrCopy(out, test->requested, size); };
    hook.sub_section = [](char* out, uint16_t size) { KXStrCopy(out, "GBR", size); };
    hook.replay_begin = [](uint16_t delay, uint32_t key, uint16_t key_delay) {
      test->queue.clear();
      test->speed = kernel::Format("%u %u %u", delay, key, key_delay);
      return 1;
    };
    hook.replay_key = [](uint32_t key) {
      const char32_t character = test->fake->layout.CharacterOf(key);
      return Queue(character != 0 ? std::string(1, character) : FakeDesktop::NameOf(key));
    };
    hook.replay_wait = [](uint16_t time) { return Queue(kernel::Format("(%u)", time)); };
    hook.replay_character = [](uint16_t code) {
      const bool is_ansi = (code & desktop::kAnsiCharacter) != 0;
      return Queue(is_ansi ? std::string(1, code & 0xFF) : kernel::Format("#%u", code));
    };
    hook.replay_target = [](uintptr_t window, int) { test->receiver = window; };
    hook.replay_end = [] {
      if (test->queue.empty()) return;
      if (!test->fake->Activate(test->receiver, 0)) {
        return gui::OnHookLog("no such window", kHookLogError);
      }
      for (const std::string& entry : test->queue) test->typed += entry;
      test->typed += "|";
      if (test->after_batch) test->after_batch();
    };
  }
  static int Queue(const std::string& entry) {
    if (test->queue.size() == kQueueSize) return 0;
    test->queue.push_back(entry);
    return 1;
  }

  // The settings become the section [Orders] of the kernel's configuration.
  void Configure(const std::string& settings) {
    kernel::KernelIniPush(kernel::IniFromText("[Orders]\n" + settings + "\n"),
                          kernel::IniFileName(KXKernelIniFile()));
  }
  KXStatus Paste(const std::string& settings, const std::string& text, KXWindow target = kTarget) {
    typed.clear();
    Configure(settings);
    KXFmxPasteBegin("Orders", "GBR", target);
    KXFmxPasteText(text.c_str());
    const KXStatus status = KXFmxPasteEnd();
    KXKernelIniClose();
    return status;
  }

  static inline PasteTest* test = nullptr;
  TestKernel started;
  FakeDesktop* fake;
  std::optional<std::string> clipboard = "old";
  int questions = 0;  // of programs that paste
  const char* requested = "";
  std::vector<std::string> queue;
  KXWindow receiver = 0;
  std::string typed;  // each batch ends with "|"
  std::string speed, defined;
  std::function<void()> after_batch;
};

TEST_F(PasteTest, KeyNames) {
  const std::pair<const char*, ReplayKeyCode> cases[] = {{"alt+p", kAlt | 'P'},
                                                         {"Alt-P", kAlt | 'P'},
                                                         {"Control+Shift+a", kCtrl | kShift | 'A'},
                                                         {"A", kShift | 'A'},
                                                         {"{PgDn}x", 0x22},
                                                         {"Shift+tab", kShift | desktop::kTabKey},
                                                         {"ALT+CTRL+F12", kAlt | kCtrl | 0x7B},
                                                         {"Shift+{Tab}", 0},
                                                         {"Alt", 0},
                                                         {"Alt+", 0},
                                                         {"Alt P", 0},
                                                         {"Alt+Foo", 0},
                                                         {"Alt+@", 0},
                                                         {"", 0}};
  for (const auto& [text, key] : cases) EXPECT_EQ(key, KXFmxParseKey(text)) << text;
}

TEST_F(PasteTest, SettingsShapeTheKeys) {
  const struct {
    const char *settings, *text, *typed;
  } cases[] = {
      {"", "A\n\nb\n\n  \n", "A<Enter><Enter>b<Enter>|"},
      {"PasteFooter=f", "a\n\n", "a<Enter><Enter>f|"},
      {"PasteLine={Tab}", "a\n\n", "a<Tab><Tab>|"},
      {"PasteLine={Down}\nGBRPasteLine={Tab}", "a\nb\n", "a<Tab>b<Tab>|"},
      {"PasteIgnore2=Y\nPasteSelect=s\nPasteLine={Tab}\nPasteLine3=x\n+y", "A\nB\nC\n",
       "sA<Tab>sCxy|"},
      {"PasteKeyBegin={F2}\nPasteHeader=h\nPasteFooter=f\nPasteKeyEnd={Ctrl-S}", "a",
       "<F2>|haf|<Ctrl+S>|"},
      {"PasteLine={<3 Tab 2}{>2 Up}{=3 Home}{!3 End}", "ab\nabc\n",
       "ab<Tab><Tab><End>abc<Up><Home>|"},
      {"PasteLine={shift + tab 2}{wait 40}{'= 2}{Nonsense}{Return 2}{x", "\n",
       "<Shift+Tab><Shift+Tab>(40)==<Enter><Enter>{x|"},
      {"", "{Tab}", "{Tab}|"},
      {"PasteConvert1=Yes\n+Any* =\n+any*\t= {home}{down 2}", "Anytown\nb",
       "<Home><Down><Down><Enter>b|"},
      {"PasteConvert1=Yes\n+Anytown={end}", "Anytown  ", "<End>|"},
      {"PasteConvert1=Yes\n+*Ltd*=Co {match}{=11 Tab}", "Ab ltd 1", "Co Ab ltd 1<Tab>|"},
      {"PasteConvert1=Yes\n+*Ltd*=Co", "Bakery\n", "<Enter>|"},
      {"[KXDefault]\nPasteConvert1=Yes\n+*=Co", "Bakery", "Co|"},
      {"[KXDefault]\nGBRPasteConvert1=Yes\n+*=Co", "Bakery", "Bakery|"},
      {"PasteInvertCase=Yes", "aB1", "Ab1|"},
      {"", "\xFC@", "\xFC@|"},
      {"PasteAnsi=No", "\xFC@", "#129@|"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(0, Paste(std::string("PasteMode=Keypress\n") + c.settings, c.text)) << c.settings;
    EXPECT_EQ(c.typed, typed) << c.settings;
  }
  EXPECT_EQ(0, Paste("PasteMode=None", "a\n"));
  EXPECT_EQ("", typed);
}

TEST_F(PasteTest, AnOpenLineGoesOnInTheNextCall) {
  Configure("PasteMode=K\nPasteSelect=s\nPasteLine={=4 Tab}");
  KXFmxPasteBegin("Orders", nullptr, kTarget);
  for (const char* text : {"ab", "cd", "\n", "", "\n"}) KXFmxPasteText(text);
  EXPECT_EQ(0, KXFmxPasteEnd());
  EXPECT_EQ("sabcd<Tab>s|", typed);
}

TEST_F(PasteTest, TheSpecialKeyCountsOnlyWithItsDelay) {
  Paste("PasteMode=K\nPasteSpeed=50 Tab", "a");
  EXPECT_EQ("50 0 0", speed);
  Paste("PasteMode=K\nPasteSpeed=50 Tab 300", "a");
  EXPECT_EQ("50 9 300", speed);
}

TEST_F(PasteTest, ALongTextArrivesWhole) {
  EXPECT_EQ(0, Paste("PasteMode=K", std::string(3000, 'a')));
  EXPECT_EQ(std::string(kQueueSize, 'a') + "|" + std::string(3000 - kQueueSize, 'a') + "|", typed);
}

TEST_F(PasteTest, NothingIsTypedOnceTheTargetIsLost) {
  const std::string settings = "PasteMode=K\nPasteKeyBegin=b\nPasteKeyEnd=e";
  EXPECT_EQ(kPasteTargetLost, Paste(settings, "a", 0));
  EXPECT_EQ("", typed);

  after_batch = [] { gui::OnHookLog("lost the focus", kHookLogError); };
  EXPECT_EQ(kPasteTargetLost, Paste(settings, "a"));
  EXPECT_EQ("b|", typed);

  after_batch = [this] {
    fake->windows.erase(fake->windows.begin());
    fake->active = kBystander;
  };
  EXPECT_EQ(kPasteTargetLost, Paste(settings, "a"));
  EXPECT_EQ("b|", typed);

  gui::TheHook() = {};
  EXPECT_EQ(kPasteTargetLost, Paste(settings, "a", kBystander));
}

TEST_F(PasteTest, AnotherLayoutMayBeSetJustBeforeTheKeys) {
  static FakeDesktop* desktop;
  desktop = fake;
  desktop->layout = {{{'1', U'1'}}};
  gui::TheHook().replay_begin = [](uint16_t, uint32_t, uint16_t) {
    desktop->layout = {{{'1', U'&'}, {kShift | '1', U'1'}}};
    return 1;
  };
  EXPECT_EQ(0, Paste("PasteMode=K", "1"));
  EXPECT_EQ("1|", typed);
}

// A program may have a window for each customer.
TEST_F(PasteTest, OnlyAWindowThatKeysHaveOpenedGetsTheRestOfTheText) {
  constexpr KXWindow kOther = 7;
  fake->windows.insert(fake->windows.begin(), {.id = kOther, .process = 50});
  fake->active = kOther;
  after_batch = [&] { typed += fake->active == kTarget ? "target " : "other "; };
  EXPECT_EQ(0, Paste("PasteMode=K", "a"));
  EXPECT_EQ("a|target ", typed);

  after_batch = [&] {
    typed += fake->active == kTarget ? "target " : "other ";
    fake->active = kOther;
  };
  EXPECT_EQ(0, Paste("PasteMode=K\nPasteKeyBegin=b", "a"));
  EXPECT_EQ("b|target a|other ", typed);
}

TEST_F(PasteTest, TheEndWaitsForAProgramThatFetchesTheClipboardStepByStep) {
  constexpr int kSteps = 3;
  fake->catches_up = [&] {
    questions += questions < kSteps;
    return true;
  };
  EXPECT_EQ(Paste("PasteMode=Clipboard\nPasteKeyEnd={Ctrl+V}", "12 High Street"), 0);
  EXPECT_EQ(questions, kSteps);
}

TEST_F(PasteTest, TheClipboardNeedsNoTarget) {
  const std::string settings =
      "PasteMode=Clipboard\nPasteKeyEnd={Ctrl+V}\nPasteLine={Space -5}{124}{Tab}{. 2}{Home}{Enter}";
  EXPECT_EQ(0, Paste(settings, "ab\nabcdef\n", 0));
  EXPECT_EQ("ab   |\t..\nabcdef|\t..\n", clipboard);
  EXPECT_EQ("", typed);

  EXPECT_EQ(0, Paste(settings, std::string(3000, 'a')));
  EXPECT_EQ(std::string(2047, 'a'), clipboard);
  EXPECT_EQ("<Ctrl+V>|", typed);

  clipboard.reset();
  EXPECT_NE(0, Paste(settings, "a"));
  EXPECT_EQ("", typed);
}

TEST_F(PasteTest, AFileIsReplacedOrAddedTo) {
  const auto folder_before = std::filesystem::current_path();
  std::filesystem::current_path(started.folder.Path());
  for (const char* text : {"Gr\xFCn\n", "b\n\n"}) {
    EXPECT_EQ(0, Paste("PasteMode=File +out", text, 0));
    EXPECT_EQ(0, Paste("PasteMode=F", text, 0));
  }
  EXPECT_EQ("Grün\r\nb\r\n\r\n", started.folder.Read("out.txt"));
  EXPECT_EQ("b\r\n\r\n", started.folder.Read("kxpaste.txt"));
  EXPECT_LT(Paste("PasteMode=F missing/out", "a"), 0);
  std::filesystem::current_path(folder_before);
}

TEST_F(PasteTest, ARequestFetchesItsTextFromTheTarget) {
  std::vector<std::string> fields = {" anytown\n", "", " bakery "};
  after_batch = [&] {
    EXPECT_EQ("", clipboard);
    clipboard = fields.back();
    fields.pop_back();
  };
  requested = "Orders";
  Configure(
      "PasteSpeed=50\nGBRPasteQuery=TRUE\nGBRPasteQueryLen=3\nGBRPasteQueryLine1={Ctrl+C}\n"
      "GBRPasteQueryLine2=x\nGBRPasteQueryLine3=y");
  std::string section, country;
  KXFmxGetPopupRequestEx(section, country, false);
  EXPECT_EQ("Orders GBR ", section + " " + country + " " + typed);

  clipboard = "note";
  KXFmxGetPopupRequest(section, country);
  EXPECT_EQ("<Ctrl+C>|x|y|", typed);
  EXPECT_EQ("bakery,anytown", KXGetProgramInfo().search_text);
  EXPECT_EQ("note", clipboard);
  EXPECT_EQ("0 0 0", speed);
  KXIni kernels;
  KXIniPushEnv(kernels);
  EXPECT_EQ("", kernels.prefix);
}

TEST_F(PasteTest, WithoutARequestTheTitleNamesTheSectionAndPlainKeysServe) {
  int looks = 0;  // the target stands still, and copies after a while
  fake->catches_up = [&] {
    if (++looks == 7) clipboard = "text";
    return looks >= 7;
  };
  Configure("[Gr\xFCn]\nPasteQuery=Yes\n+{Home}");
  std::string section, country;
  clipboard = "note";
  KXFmxGetPopupRequest(section, country);
  EXPECT_EQ("Gr\xFCn", section);
  EXPECT_EQ("<Home>|", typed);
  EXPECT_EQ("text", KXGetProgramInfo().search_text);
}

TEST_F(PasteTest, HotKeysComeFromTheSettingsOrTheRememberedKey) {
  EXPECT_EQ(0, KXFmxDefineHotKeys());
  EXPECT_EQ("kerneltest<Alt+Q>- ", std::exchange(defined, ""));
  KXFmxRemoveHotKeys();

  Configure("[KXDefault]\nHotKey=Alt+P [One line,GBR]\n+Ctrl+F2 Orders\n+Alt+Foo\n+Alt+Z");
  EXPECT_EQ(kUnknownHotKey, KXFmxDefineHotKeys());
  EXPECT_EQ("kerneltest<Alt+P>One line,GBR kerneltest<Ctrl+F2>Orders ", std::exchange(defined, ""));

  EXPECT_EQ(0, KXFmxDefineHotKeys());
  EXPECT_EQ("kerneltest<Alt+P>- ", defined);
  EXPECT_EQ(kUnknownHotKey, KXFmxDefineHotKey("Alt+X")) << "another program holds it";
}

// The test program stands beside the real library.
TEST(FormsExtension, LoadsTheHookLibraryOnlyWhenAskedTo) {
  const TestFolder folder;
  std::string program = "test";
  std::string ini =
      "-INI:" + folder.Write("test.ini", "[KXDefault]\nHomeDir=" + folder.Path() + "\n");
  char* arguments[] = {program.data(), ini.data(), nullptr};
  for (const uint32_t flag : {0u, kStartHotKey}) {
    ASSERT_EQ(
        0, KXFmxStartApp("test", "1.00", "(1)", flag | kStartIgnoreEnvironment, 2, arguments, ""));
    EXPECT_EQ(flag != 0, KXFmxHasHookLibrary());
    EXPECT_EQ(flag != 0, gui::TheHook().replay_end != nullptr);
    KXFmxStopApp(0);
    EXPECT_FALSE(KXFmxHasHookLibrary());
    EXPECT_EQ(0u, KXStartCount());
  }
}

}  // namespace
