/*
 * Checks, through IniFileName and KXFileOpen, that a file in the current folder counts only while
 * nobody else can write it, and that a stranger's link is not written through. The one test
 * changes a single owner or mode at a time and looks again. Its second half gives files away and
 * so runs only as root.
 */
#include "kernel/files/current_folder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/program/start.h"
#include "kernel/testing/test_folder.h"

namespace {

// Has its own folder as the current one.
class CurrentFolder : public testing::Test {
 protected:
  CurrentFolder() { std::filesystem::current_path(folder_.Path()); }
  // The body runs before folder_ is destroyed, so the process has left the folder by then.
  // Emptying the set keeps this test's notes from later ones.
  ~CurrentFolder() override {
    std::filesystem::current_path(before_);
    kernel::TakePassedOver();
  }

  // Must stay the first member: it is set before the constructor's body changes the current
  // folder.
  const std::filesystem::path before_ = std::filesystem::current_path();
  const TestFolder folder_;
};

TEST_F(CurrentFolder, SettingsCountOnlyWhereNobodyElseCanWriteThem) {
  const std::string file = folder_.Write("planted.ini", "[KXDefault]\nProgDir=/elsewhere\n");
  const std::string nowhere = std::string(KXProgramDir()) + "/planted.ini";
  EXPECT_EQ(kernel::IniFileName("planted"), file);
  chmod(file.c_str(), 0666);
  EXPECT_EQ(kernel::IniFileName("planted"), nowhere);
  EXPECT_EQ(kernel::IniFileName("./planted"), folder_.Path("./planted.ini")) << "asked for";
  // With the mode harmless again, the next refusal can only come from the owner.
  chmod(file.c_str(), 0644);
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";

  constexpr uid_t kStranger = 61002;
  ASSERT_EQ(chown(file.c_str(), kStranger, kStranger), 0);
  EXPECT_EQ(kernel::IniFileName("planted"), nowhere);

  // A link to a file of the user's own, which may hold anything.
  folder_.Write("own.txt", "kept");
  const std::string link = folder_.Path("linked.ini");
  std::filesystem::create_symlink("own.txt", link);
  EXPECT_EQ(kernel::IniFileName("linked"), link);
  // Changes the link alone; own.txt still belongs to the user.
  ASSERT_EQ(lchown(link.c_str(), kStranger, kStranger), 0);
  EXPECT_NE(kernel::IniFileName("linked"), link);
  const auto can_write = [](const std::string& name) {
    KXFileHandle handle = -1;
    const bool is_open =
        KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, kFileWrite, &handle) == 0;
    KXFileClose(handle);
    return is_open;
  };
  EXPECT_FALSE(can_write("linked.ini"));
  // Outside the folder the link is no longer in the current one, so now the folder's own mode
  // decides.
  std::filesystem::current_path(before_);
  chmod(folder_.Path().c_str(), 0777);
  EXPECT_FALSE(can_write(link));
  // Must come before the last open, which succeeds and empties the file.
  EXPECT_EQ(folder_.Read("own.txt"), "kept");
  chmod(folder_.Path().c_str(), 0755);
  EXPECT_TRUE(can_write(link)) << "in a folder where only its owner can put links";
}

}  // namespace
