#include "kernel/program/process.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <libxml/parser.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>

#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace {

class ProcessTest : public testing::Test {
 protected:
  ProcessTest() {
    std::filesystem::create_directory(kernel_.folder.Path("bin"));
    std::string program =
        "#!/bin/sh\nfor each; do echo \"$each\"; done > '" + kernel_.folder.Path("out") + "'\n";
    std::filesystem::permissions(kernel_.folder.Write("bin/zelsample", program),
                                 std::filesystem::perms{0700});
  }
  ~ProcessTest() override { std::filesystem::current_path("/"); }

  std::string OutputOf(tagTASKINFO task) {
    while (KXTaskActive(&task) != 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(task.bActive, 0);
    return kernel_.folder.Read("out");
  }

  TestKernel kernel_;
};

TEST_F(ProcessTest, ArgumentsReachTheProgramAsText) {
  tagTASKINFO task;
  ASSERT_EQ(0, KXTaskCreate(kernel_.folder.Path("bin/ZELSAMPLE.EXE").c_str(),
                            "a;b \"$(echo x) `y`\" 'z' *", &task));
  EXPECT_EQ(OutputOf(task), "a;b\n$(echo x) `y`\n'z'\n*\n");
}

TEST_F(ProcessTest, PlainNamesAreFoundAlongThePathButNotInTheCurrentDirectory) {
  std::filesystem::current_path(kernel_.folder.Path("bin"));
  tagTASKINFO task;
  setenv("PATH", ":.:/nowhere", 1);
  EXPECT_EQ(KXTaskCreate("zelsample", "", &task), kFileNotFound);
  EXPECT_EQ(KXTaskActive(&task), 0);
  setenv("PATH", (":.:" + kernel_.folder.Path("bin")).c_str(), 1);
  ASSERT_EQ(0, KXTaskCreate("zelsample", "found", &task));
  EXPECT_EQ(OutputOf(task), "found\n");
}

TEST_F(ProcessTest, AFileThatIsNoProgramIsNotGivenToAShell) {
  const std::string text = kernel_.folder.Write("text", "echo run\n");
  std::filesystem::permissions(text, std::filesystem::perms{0700});
  tagTASKINFO task;
  EXPECT_EQ(KXTaskCreate(text.c_str(), "", &task), kProgramNotStarted);
  EXPECT_EQ(KXTaskActive(&task), 0);
}

TEST_F(ProcessTest, LibrariesAreNeverTakenFromTheCurrentDirectory) {
  Dl_info library;
  ASSERT_NE(0, dladdr(reinterpret_cast<void*>(&xmlInitParser), &library));
  std::filesystem::copy_file(library.dli_fname, kernel_.folder.Path("bin/libsample.so"));
  std::filesystem::current_path(kernel_.folder.Path("bin"));

  void* handle;
  EXPECT_FALSE(KXLoadLibrary("SAMPLE.DLL", &handle));
  EXPECT_EQ(handle, nullptr);
  EXPECT_EQ(KXLastError(), kLibraryNotLoaded);
  ASSERT_TRUE(KXLoadLibrary(kernel_.folder.Path("bin/SAMPLE.DLL").c_str(), &handle));
  EXPECT_NE(KXLibraryBind(handle, "xmlInitParser"), nullptr);
  EXPECT_EQ(KXLibraryBind(handle, "nothing"), nullptr);
  KXLibraryFree(handle);

  // The name of a directory is no extension.
  std::filesystem::rename(kernel_.folder.Path("bin"), kernel_.folder.Path("zel.software"));
  ASSERT_TRUE(KXLoadLibrary(kernel_.folder.Path("zel.software/sample.dll").c_str(), &handle));
  KXLibraryFree(handle);
}

TEST_F(ProcessTest, LibrariesOfOthersAreOnlyLoadedFromKnownPlaces) {
  Dl_info library;
  ASSERT_NE(0, dladdr(reinterpret_cast<void*>(&xmlInitParser), &library));
  const std::filesystem::path file = library.dli_fname;
  void* handle;
  ASSERT_TRUE(kernel::LoadLibraryIfPresent(file.c_str(), &handle));
  KXLibraryFree(handle);
  kernel::ResetThreadErrors();
  // The system would find it, and it is loaded already.
  EXPECT_FALSE(kernel::LoadLibraryIfPresent(file.filename().c_str(), &handle));
  EXPECT_EQ(KXLastError(), 0);
  EXPECT_FALSE(
      kernel::LoadLibraryIfPresent(kernel_.folder.Write("broken.so", "none").c_str(), &handle));
  EXPECT_EQ(KXLastError(), kLibraryNotLoaded);
}

}  // namespace
