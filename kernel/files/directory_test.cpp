/*
 * Tries the directory functions on real temporary folders: listing, making and removing, and
 * splitting. Shortening needs only text. The tables pair each input with its expected result, and
 * the split test maps drive R to its folder so that the paths look the same wherever that folder
 * lies.
 */
#include "kernel/files/directory.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/testing/test_folder.h"

namespace {

using Names = std::vector<std::string>;

Names List(const std::string& pattern, uint32_t kinds) {
  Names names;
  EXPECT_EQ(kernel::ListDirectory(pattern.c_str(), kinds, &names), 0) << pattern;
  return names;
}

TEST(Directory, ListsByPatternAndKindWithoutCase) {
  TestFolder folder;
  // The mixed case shows that neither matching nor sorting depends on it.
  for (const char* name : {"b.DTS", "A.dts", "plain", ".hidden"}) folder.Write(name, "");
  std::filesystem::create_directory(folder.Path("Sub.dts"));

  EXPECT_EQ(List(folder.Path("*.dts"), kListFiles), (Names{"A.dts", "b.DTS"}));
  EXPECT_EQ(List(folder.Path("*.*"), kListFiles), (Names{"A.dts", "b.DTS", "plain"}));
  EXPECT_EQ(List(folder.Path("*"), kListFiles | kListDirectories | kListHidden),
            (Names{".hidden", "A.dts", "b.DTS", "plain", "Sub.dts"}));
  Names none;
  EXPECT_EQ(kernel::ListDirectory(folder.Path("none/*").c_str(), kListFiles, &none),
            kDirectoryNotFound);
}

TEST(Directory, IsMadeWithItsParentsAndRemovedOnlyWhenEmpty) {
  TestFolder folder;
  const std::string inner = folder.Path("a\\b\\c");
  EXPECT_EQ(KXDirCheck(inner.c_str(), false), kDirectoryNotFound);
  EXPECT_EQ(KXDirCheck(inner.c_str(), true), 0);
  EXPECT_TRUE(folder.Has("a/b/c"));
  // "a" still holds "b", so it is refused, while the innermost folder can go.
  EXPECT_EQ(KXDirRemove(folder.Path("a").c_str()), kDirectoryUnreadable);
  EXPECT_EQ(KXDirRemove(inner.c_str()), 0);
  EXPECT_EQ(KXDirRemove(inner.c_str()), kDirectoryNotFound);
  // A file stands where a parent would have to be made.
  EXPECT_EQ(KXDirCheck(folder.Write("file", "").append("/x").c_str(), true), kCannotCreate);
}

TEST(Directory, SplitsAPathByWhatExists) {
  TestFolder folder;
  std::filesystem::create_directory(folder.Path("data.old"));
  KXMapDrive('R', folder.Path().c_str(), 2);
  struct Case {
    const char* path;
    KXStatus status;
    const char *directory, *name, *extension;
  };
  // "data.old" exists and is all directory despite its dot; "new" does not and becomes a name.
  // Only the last dot of "gbr.v2.dts" splits.
  const Case cases[] = {
      {"R:\\data.old", 0, "R:\\data.old", "", ""},
      {"R:\\data.old\\", 0, "R:\\data.old", "", ""},
      {"R:\\data.old\\gbr.v2.dts", 0, "R:\\data.old", "gbr.v2", "dts"},
      {"R:\\new", 0, "R:\\", "new", ""},
      {"*.ini", 0, "", "*", "ini"},
      {"R:\\none\\gbr.dts", kDirectoryNotFound, "", "", ""},
      {"X:\\gbr.dts", kInvalidDrive, "", "", ""},
  };
  for (const Case& c : cases) {
    // New strings for each case, so the failing ones also show that nothing was filled in.
    std::string directory, name, extension;
    EXPECT_EQ(KXPathSplit(c.path, &directory, &name, &extension), c.status) << c.path;
    EXPECT_EQ(directory + "|" + name + "|" + extension,
              std::string(c.directory) + "|" + c.name + "|" + c.extension)
        << c.path;
  }
  std::string directory, name;
  KXPathSplit("R:\\gbr.dts", &directory, &name, nullptr);
  EXPECT_EQ(name, "gbr.dts");
  EXPECT_EQ(KXDriveType("r:\\x"), 2);
  // The mapping would otherwise outlast the folder and reach other tests.
  KXMapDrive('R', nullptr, 0);
  EXPECT_EQ(KXDriveType("r:\\x"), 0);
}

TEST(Directory, ShortensAPathInTheMiddle) {
  // The path has 24 characters. At 23 it fits exactly once "data" is dropped; 9 is one too few for
  // "C:\...\gbr", so only the last part stays, and 2 cuts even that.
  const std::pair<size_t, const char*> cases[] = {
      {30, "C:\\data\\address sets\\gbr"},
      {23, "C:\\...\\address sets\\gbr"},
      {12, "C:\\...\\gbr"},
      {9, "gbr"},
      {2, "gb"},
  };
  for (const auto& [width, expected] : cases) {
    char out[64];
    KXPathShorten("C:\\data\\address sets\\gbr", out, width);
    EXPECT_STREQ(out, expected);
  }
}

}  // namespace
