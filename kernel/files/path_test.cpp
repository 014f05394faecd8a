/*
 * Checks how document paths become host paths and how names are joined. The first test builds a
 * folder with mixed letter case and names outside Windows-1252, maps a drive to it and compares
 * results with the real spelling; the others need no files of their own.
 */
#include "kernel/files/path.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "kernel/error.h"
#include "kernel/testing/test_folder.h"
#include "kernel/text/characters.h"

namespace {

// Gives a failure as its number in text, so that one comparison covers path and status.
std::string HostPath(const std::string& path) {
  std::string host;
  KXStatus status = KXHostPath(path.c_str(), &host);
  return status == 0 ? host : std::to_string(status);
}

TEST(Path, FindsWhatTheDiskSpellsDifferently) {
  TestFolder folder;
  std::filesystem::create_directories(folder.Path("Data Sets/Größe"));
  folder.Write("Data Sets/Größe/Vurived.INI", "");
  folder.Write("Data Sets/Łódź.txt", "");  // no Windows-1252 text
  KXMapDrive('q', folder.Path().c_str(), 3);

  const std::string found = folder.Path("Data Sets/Größe/Vurived.INI");
  // The ".." is kept as a component and not resolved, so it shows up in the result.
  EXPECT_EQ(HostPath(kernel::FromUtf8("q:\\DATA SETS\\..\\data sets\\GRÖßE\\vurived.ini")),
            folder.Path("Data Sets/../Data Sets/Größe/Vurived.INI"));
  EXPECT_EQ(HostPath(kernel::DocumentPath(found)), found);
  const std::string foreign = folder.Path("Data Sets/Łódź.txt");
  EXPECT_EQ(HostPath(kernel::DocumentPath(foreign)), foreign);
  // What does not exist yet keeps the spelling given.
  EXPECT_EQ(HostPath(kernel::FromUtf8("Q:\\data sets\\Neu\\Öl.ini")),
            folder.Path("Data Sets/Neu/Öl.ini"));
  // Only "Łódź.txt" exists, so this folder and what follows it are taken as written.
  const std::string backup = folder.Path("Data Sets/Łódź/Öl.bak");
  EXPECT_EQ(HostPath(kernel::DocumentPath(backup)), backup);
  KXMapDrive('Q', nullptr, 0);
  EXPECT_EQ(HostPath("Q:\\data sets"), std::to_string(kInvalidDrive));
}

TEST(Path, RefusesWhatIsNoPathHere) {
  const std::pair<const char*, std::string> cases[] = {
      {"", std::to_string(kInvalidFileName)},
      {"a\nb", std::to_string(kInvalidFileName)},
      {"lpt1", std::to_string(kInvalidFileName)},
      {"nul", "/dev/null"},
      {"C:", "/"},
      {"\\", "/"},
  };
  for (const auto& [path, expected] : cases) EXPECT_EQ(HostPath(path), expected) << path;
}

TEST(Path, JoinsWithTheSeparatorInUse) {
  EXPECT_EQ(kernel::JoinPath("/srv/data", "x.ini"), "/srv/data/x.ini");
  EXPECT_EQ(kernel::JoinPath("C:\\data\\", "x.ini"), "C:\\data\\x.ini");
  // With no separator to copy, the backslash is used; an empty directory gets none.
  EXPECT_EQ(kernel::JoinPath("data", "x.ini"), "data\\x.ini");
  EXPECT_EQ(kernel::JoinPath("", "x.ini"), "x.ini");
}

}  // namespace
