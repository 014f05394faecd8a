/*
 * Runs the layers against files in test folders, mostly as a program would: a Start links the
 * user's layer over the file and loads, choices are written and saved, and a further Start shows
 * what the next run would see. Other tests let two layers or two processes write at once, or
 * damage the store. The last ones attach a plain text to a CIniEnv and need no settings file.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/base/ini_file.h"
#include "gui/framework/base/ini_registry.h"
#include "gui/framework/base/testing/test_user.h"
#include "kernel/memory.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::ElementsAre;

// The code of the COrvoException that the work throws, or 0 when it throws nothing; any other
// exception passes through.
KXStatus ThrownBy(const std::function<void()>& work) {
  try {
    work();
  } catch (const COrvoException& error) {
    return error.Code();
  }
  return 0;
}

class Layers : public testing::Test {
 protected:
  // One start of a program: the user's choices over the program's file.
  struct Start {
    explicit Start(const std::string& file_name) {
      file.Open(file_name, kLayerCreate | kLayerReadOnly);
      user.Open("UserIni", kLayerCreate);
      // Linking comes before the mode and the section, which reach the file's layer only through
      // the chain.
      user.LinkAbove(file);
      user.SetMode(IniMode::kLoad);
      user.SetSection("KXDefault", true);
    }
    std::string Database() {
      std::string code;
      user.ExchangeString("UIDatabase", "none", code);
      return code;
    }
    CIniFile file;
    CIniRegistry user;
  };

  Layers() { CAppCommon::Instance().program_name = "finder"; }
  std::string File(std::string_view text) { return kernel_.folder.Write("program.ini", text); }

  const TestUser user_;
  const TestKernel kernel_;
};

TEST_F(Layers, CopiesThatEndTogetherKeepEachOthersSettings) {
  const std::string file = File("");
  // Both read the store before either saves, so the second knows nothing of GBR and must not
  // remove it when it saves UIEngine.
  Start first(file), second(file);
  EXPECT_EQ(first.user.WriteString("UIDatabase", "GBR"), 0);
  EXPECT_EQ(second.user.WriteString("UIEngine", "2"), 0);
  first.user.Save();
  second.user.Save();

  Start next(file);
  std::string engine;
  next.user.ExchangeString("UIEngine", "", engine);
  EXPECT_EQ(next.Database() + engine, "GBR2");
}

TEST_F(Layers, TheUsersChoiceWinsAtTheNextStartUnlessTheFileOverridesIt) {
  const std::string file = File("[KXDefault]\nUIDatabase=GBR\n");
  Start first(file);
  EXPECT_EQ(first.Database(), "GBR");
  first.user.SetFallThrough(false);
  EXPECT_EQ(first.Database(), "none");

  std::string chosen = "DEU";
  CIniEnv::Lines list = {"one", std::string(3000, 'x'), "three"}, read;
  first.user.SetMode(IniMode::kStore);
  first.user.ExchangeString("UIDatabase", "", chosen);
  first.user.ExchangeStringList("List", {}, list);
  first.user.Save();
  EXPECT_THAT(user_.Settings(), testing::HasSubstr("[finder\\UserIni\\KXDefault]"));

  Start second(file);
  EXPECT_EQ(second.Database(), "DEU");
  second.user.ExchangeStringList("List", {}, read);
  EXPECT_EQ(read, list);
  // DEU is still in the store, but the file's override puts the user's layer in kLoadFromLower, so
  // the read goes on to the file.
  EXPECT_EQ(Start(File("[KXDefault]\nUIDatabase=GBR\nOverrideIniLoadChain=Yes\n")).Database(),
            "GBR");
}

TEST_F(Layers, AMissingFileThatCannotBeMadeAndADamagedStoreAreEmpty) {
  std::filesystem::create_directory(user_.folder.Path("Orvo Systems"));
  // The length is given because of the NUL, the sixth of the 14 bytes, at which a C string would
  // end.
  user_.folder.Write("Orvo Systems/settings.ini", std::string("\xFF[fin\0der\n=\n+x", 14));
  Start start(kernel_.folder.Path("no/such/folder.ini"));
  EXPECT_EQ(start.Database(), "none");
  EXPECT_EQ(start.user.WriteString("UIDatabase", "DEU"), 0);
  start.user.Save();
  EXPECT_EQ(Start(File("")).Database(), "DEU");
}

TEST_F(Layers, AStoreThatCannotBeReadIsNotReplacedByAnEmptyOne) {
  CAppCommon& common = CAppCommon::Instance();
  common.WriteRegistryDWORD("Settings", "Kept", 1);
  gwStressLevel = 0;
  gtStressFileRead.dwChance = 1;
  // If the store failed to load and were taken as empty, this would save Lost alone and Kept would
  // read as 0.
  common.WriteRegistryDWORD("Settings", "Lost", 2);
  gtStressFileRead.dwChance = 0;
  gwStressLevel = 1;
  EXPECT_EQ(common.ReadRegistryDWORD("Settings", "Kept", 0), 1);
}

TEST_F(Layers, TwoProgramsSaveAtOnceAndBothStay) {
  constexpr int kSaves = 20;
  // Both processes run the loop, each with keys of its own. A save that overlooked the other's
  // would show up as a 0 below.
  const pid_t child = fork();
  const std::string own = child == 0 ? "child" : "parent";
  CAppCommon& common = CAppCommon::Instance();
  for (int i = 1; i <= kSaves; ++i) common.WriteRegistryDWORD(own, std::to_string(i).c_str(), i);
  // Leaves without destructors, so the child neither cleans up the shared fixture nor runs the
  // checks.
  if (child == 0) _exit(0);

  waitpid(child, nullptr, 0);
  for (uint32_t i = 1; i <= kSaves; ++i) {
    EXPECT_EQ(common.ReadRegistryDWORD("child", std::to_string(i).c_str(), 0), i);
    EXPECT_EQ(common.ReadRegistryDWORD("parent", std::to_string(i).c_str(), 0), i);
  }
}

TEST_F(Layers, AWriterKeepsOtherWritersOutButNoReader) {
  const std::string name = File("[A]\nLong=a value that is going to go away\n");
  CIniFile writer, other;
  writer.Open(name, 0);
  writer.SetSection("A");
  // Shorter than before, so remains of the old text would show in the file.
  EXPECT_EQ(writer.WriteString("Long", "x"), 0);
  writer.Save();
  EXPECT_EQ(kernel_.folder.Read("program.ini"), "[A]\r\nLong=x\r\n");

  EXPECT_EQ(ThrownBy([&] { other.Open(name, 0); }), kIniLocked);
  other.Open(name, kLayerReadOnly);
  EXPECT_EQ(ThrownBy([&] { other.Save(); }), kIniNotOpen);
  // Gets past the check for an open layer, but the writer's handle keeps the file from being
  // replaced.
  EXPECT_EQ(ThrownBy([&] { other.SaveReadOnly(); }), kIniLocked);
  writer.Save();

  // The failed save took its handle back; without one, SetMode would choose kNothing and the
  // exchange would not throw.
  other.SetMode(IniMode::kStore);
  bool flag = true;
  EXPECT_EQ(ThrownBy([&] { other.ExchangeBool("Flag", false, flag); }), kIniReadOnly);
}

TEST_F(Layers, EveryKindOfMemberComesBack) {
  constexpr IniEnumRow kSizes[] = {{1, "Small"}, {2, "Large"}, {9, nullptr}};
  struct Members {
    int size = 0, unknown = 0;
    uint32_t big = 0;
  };
  KXIni text = kernel::IniFromText("[KXDefault]\nUnknown=Small\n");
  CIniEnv layer;
  layer.Attach(&text);
  layer.SetSection("KXDefault");
  auto exchange = [&](IniMode mode, Members members) {
    layer.SetMode(mode);
    layer.ExchangeEnum("Size", kSizes, members.size);
    layer.ExchangeEnum("Unknown", kSizes, members.unknown);
    layer.ExchangeULong("Big", 5, members.big);
    return std::tuple(members.size, members.unknown, members.big);
  };

  // 3 has no row, so the Unknown=Small already in the text is deleted, and loading gives the 9 of
  // the last row.
  exchange(IniMode::kStore, {2, 3, 4000000000});
  EXPECT_THAT(exchange(IniMode::kLoad, {}), testing::FieldsAre(2, 9, 4000000000));
  EXPECT_THAT(exchange(IniMode::kDefaults, {}), testing::FieldsAre(9, 9, 5));
}

TEST_F(Layers, SectionsAreCopiedAndRenamed) {
  KXIni text = kernel::IniFromText("[A]\nLine=1\n+2\n");
  CIniEnv layer;
  layer.Attach(&text);
  EXPECT_EQ(layer.CopySection("A", "B"), 0);
  // Only the case changes, so the section is deleted before it is added again.
  EXPECT_EQ(layer.RenameSection("B", "b"), 0);
  EXPECT_EQ(layer.RenameSection("A", "C"), 0);
  EXPECT_THAT(kernel::IniSections(text), testing::UnorderedElementsAre("b", "C"));
  EXPECT_THAT(kernel::IniLines(text, "b", "Line"), ElementsAre("1", "2"));

  EXPECT_EQ(layer.RenameSection("A", "D"), kIniSectionNotFound);
  EXPECT_EQ(CErrorLog::Instance().GetLastErrorText(), "Unable to find section 'A' for renaming");
}

}  // namespace
