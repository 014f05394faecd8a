/*
 * Checks the early-warning table against files written to a test folder, with the data's date
 * fixed at 15 March 2026. The fixture points the kernel's EwsDirectory at the folder, and each
 * test writes its files before the first look-up, since that is when they are read. Besides the
 * answers, some tests check the log for the files that were passed over.
 */
#include "engine/verification/matching/core/stages/early_warning.h"

#include <gmock/gmock.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "kernel/testing/test_kernel.h"

namespace matching {
namespace {

class EarlyWarningTest : public testing::Test {
 protected:
  bool IsListed(std::string_view zip, std::string_view street) {
    return warnings.Lookup({15, 3, 2026}, zip, street);
  }

  // Dated one day after the data, the least that counts. The punctuation in the street shows that
  // it plays no part in the comparison.
  static constexpr char kNewFile[] = "COPYRIGHT(C) 03-16-2026\r\n12395ST. ANNE'S CT\r\n";
  // The folder must stand before the kernel, whose settings are built from its path.
  const TestFolder folder;
  const TestKernel kernel{"LogErrors=Yes\nEwsDirectory=" + folder.Path() + "\n"};
  EarlyWarnings warnings;
};
using EarlyWarningThreads = EarlyWarningTest;

TEST_F(EarlyWarningTest, OnlyFilesThatAreNewerThanTheDataCount) {
  // The 36 letters fill the street field, so IGNORED lies beyond it. The second carriage return
  // makes an empty line, and ELM ST after it is not read.
  folder.Write("a.ews",
               std::string(kNewFile) + "12396" + std::string(36, 'A') + "IGNORED\r\r12395ELM ST");
  folder.Write("old.ews", "COPYRIGHT(C) 03-15-2026\n12395OLD RD\n");
  folder.Write("undated.ews", "COPYRIGHT(C)\n12395NO RD\n");
  folder.Write("other.txt", "COPYRIGHT(C) 04-01-2026\n12395OTHER RD\n");

  EXPECT_TRUE(IsListed("12395", "St Annes Ct"));
  EXPECT_TRUE(IsListed("12395", "12b st annes ct"));
  EXPECT_TRUE(IsListed("12396", std::string(36, 'a')));
  EXPECT_FALSE(IsListed("12396", "St Annes Ct"));
  // "Annes Ct" is only a part of a listed street, and "12" has nothing left once the house number
  // is dropped.
  for (const char* street : {"Elm St", "Old Rd", "No Rd", "Other Rd", "Annes Ct", "", "12"}) {
    EXPECT_FALSE(IsListed("12395", street)) << street;
  }
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("Did not load old EWS file (old.ews)"));
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("Did not load EWS file (undated.ews)"));
}

TEST_F(EarlyWarningTest, DamagedFilesListNothing) {
  folder.Write("empty.ews", "");
  folder.Write("binary.ews", std::string(100'000, '\xFF') + std::string(100, '\0'));
  folder.Write("date.ews", "COPYRIGHT(C) 99-99-99999999999\n12395ELM ST\n");
  // The header is good here, but the lines hold too little for a ZIP, a ZIP alone, and a street of
  // punctuation only.
  folder.Write("short.ews", "COPYRIGHT(C) 04-01-2026\n1\n12395\n12395 - \n");
  EXPECT_FALSE(IsListed("12395", "Elm St"));
  EXPECT_FALSE(IsListed("12395", "-"));
}

TEST_F(EarlyWarningTest, AFileThatCannotBeOpenedIsPassedOver) {
  // The link has no target, so it is listed in the folder but fails to open.
  std::filesystem::create_symlink("nowhere", folder.Path() + "/a.ews");
  folder.Write("b.ews", kNewFile);
  EXPECT_TRUE(IsListed("12395", "St Annes Ct"));
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("Did not load EWS file (a.ews)"));
}

TEST_F(EarlyWarningTest, FilesAreReadAgainUnlessThereWereNone) {
  folder.Write("a.ews", kNewFile);
  EXPECT_FALSE(IsListed("12395", "Elm St"));
  folder.Write("a.ews", std::string(kNewFile) + "12395ELM ST");
  // The list of the first look-up is still in use, so the added street is unknown until Free.
  EXPECT_FALSE(IsListed("12395", "Elm St"));
  warnings.Free();
  EXPECT_TRUE(IsListed("12395", "Elm St"));

  // This reading finds no record and turns the table off, so restoring the file and calling Free
  // no longer helps.
  folder.Write("a.ews", "");
  warnings.Free();
  EXPECT_FALSE(IsListed("12395", "St Annes Ct"));
  folder.Write("a.ews", kNewFile);
  warnings.Free();
  EXPECT_FALSE(IsListed("12395", "St Annes Ct"));
}

TEST_F(EarlyWarningThreads, TheTableIsFreedWhileItIsRead) {
  folder.Write("a.ews", kNewFile);
  std::atomic<bool> is_over = false;
  std::thread freeing([&] {
    while (!is_over) {
      warnings.Free();
      std::this_thread::yield();
    }
  });
  // Each look-up must succeed however often the list is dropped: it either holds its own share or
  // reads the files again.
  for (int i = 0; i < 200; ++i) EXPECT_TRUE(IsListed("12395", "St Annes Ct"));
  is_over = true;
  freeing.join();
}

}  // namespace
}  // namespace matching
