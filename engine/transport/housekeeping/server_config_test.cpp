/*
 * Checks the order of the places searched and the way the file is replaced. The first test adds
 * files from the last place to the first, so each step shows that the nearer one wins. Both tests
 * unset KXWSERVE at their end, because the environment belongs to the whole process.
 */
#include "engine/transport/housekeeping/server_config.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>

#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace {

constexpr char kFile[] = "kxwserve.ini";

TEST(ServerConfig, IsFoundBesideTheProgramThenAboveThenElsewhere) {
  TestKernel kernel;
  const TestFolder& folder = kernel.folder;
  const std::string program = folder.Path("above/program"), elsewhere = folder.Path("elsewhere");
  std::filesystem::create_directories(program);
  std::filesystem::create_directories(elsewhere);
  // Gives the value of Place from the file found, or the status as text, so one comparison covers
  // success and failure.
  const auto find = [&] {
    std::string full_name;
    kernel::File file;
    KXIni configuration;
    KXStatus status = HKSOpenServerConfigFile(program.c_str(), &full_name, &file);
    if (status == 0) status = KXIniRead(configuration, file.Get());
    return status == 0 ? kernel::IniValue(configuration, "KXDefault", "Place")
                       : std::to_string(status);
  };
  EXPECT_EQ(find(), "-1010");
  folder.Write("elsewhere/kxwserve.ini", "[KXDefault]\nPlace=elsewhere\n");
  // The file is there, but KXWSERVE does not name its directory yet.
  EXPECT_EQ(find(), "-1010");
  setenv("KXWSERVE", elsewhere.c_str(), 1);
  EXPECT_EQ(find(), "elsewhere");
  // The name in capitals must be found as well, though the search asks for it in small letters.
  folder.Write("above/KXWSERVE.INI", "[KXDefault]\nPlace=above\n");
  EXPECT_EQ(find(), "above");
  folder.Write("above/program/kxwserve.ini", "[KXDefault]\nPlace=beside\n");
  EXPECT_EQ(find(), "beside");
  unsetenv("KXWSERVE");
}

TEST(ServerConfig, IsReplacedButNeverCreated) {
  TestKernel kernel;
  const TestFolder& folder = kernel.folder;
  setenv("KXWSERVE", folder.Path().c_str(), 1);
  const KXIni changed = kernel::IniFromText("[KXDefault]\nA=2\n");
  EXPECT_EQ(HKSWriteServerConfig(changed), kFileNotFound);
  EXPECT_FALSE(folder.Has(kFile));

  folder.Write(kFile, "[KXDefault]\nA=1\nB=a longer text than the new one\n");
  // The second link keeps the old file reachable. Writing into the file in place would change the
  // text under both names.
  std::filesystem::create_hard_link(folder.Path(kFile), folder.Path("old"));
  ASSERT_EQ(HKSWriteServerConfig(changed), 0);
  EXPECT_EQ(folder.Read(kFile), "[KXDefault]\r\nA=2\r\n");
  // Whoever has the old file open goes on reading the old text.
  EXPECT_EQ(folder.Read("old"), "[KXDefault]\nA=1\nB=a longer text than the new one\n");
  unsetenv("KXWSERVE");
}

}  // namespace
