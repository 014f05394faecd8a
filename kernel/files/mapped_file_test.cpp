/*
 * Checks a mapped file that is cut short and rewritten while it is open: reads must go on, the
 * change must be reported, and another file must stay untouched by it. A second test checks that a
 * SIGBUS from elsewhere still ends the process.
 */
#include "kernel/files/mapped_file.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <numeric>

#include "kernel/testing/test_folder.h"

namespace {

using kernel::FilesInUse;
using kernel::MappedFile;

constexpr size_t kSize = 100'000;

std::shared_ptr<const MappedFile> Open(const std::string& name) {
  auto file = std::make_shared<MappedFile>();
  EXPECT_EQ(MappedFile::Open(nullptr, name.c_str(), nullptr, file.get()), 0);
  EXPECT_EQ(file->Bytes().size(), kSize);
  return file;
}

int SumOf(const MappedFile& file) {
  return std::accumulate(file.Bytes().begin(), file.Bytes().end(), 0);
}

// As cp does when it copies a new release over the old one.
TEST(MappedFile, MayBeOverwrittenWhileItIsRead) {
  const TestFolder folder;
  const std::string name = folder.Write("data.bin", std::string(kSize, 1));
  const std::string other = folder.Write("other.bin", std::string(kSize, 2));
  FilesInUse files;
  const auto old = Open(name), untouched = Open(other);
  {
    const FilesInUse::Noting noting(files);
    FilesInUse::Note(old);
    FilesInUse::Note(untouched);
  }
  EXPECT_EQ(SumOf(*old), kSize);
  EXPECT_EQ(files.FindChanged(), nullptr);

  std::filesystem::resize_file(name, 5000);
  // The first 5000 bytes are still ones and the rest read as zeros. This read also raises the
  // count of losses, without which the next FindChanged could return nothing within its 10
  // milliseconds.
  EXPECT_LT(SumOf(*old), 10'000);
  EXPECT_EQ(files.FindChanged(), old);
  EXPECT_FALSE(untouched->HasChanged());
  EXPECT_EQ(SumOf(*untouched), 2 * kSize);

  folder.Write("data.bin", std::string(kSize, 3));
  // The size is the old one again, but the mark of the loss stays with the old mapping.
  EXPECT_TRUE(old->HasChanged());
  const auto fresh = Open(name);
  EXPECT_EQ(SumOf(*fresh), 3 * kSize);
  EXPECT_FALSE(fresh->HasChanged());
}

TEST(MappedFileDeathTest, LeavesTheProgramItsOwnFaults) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const TestFolder folder;
  const auto file = Open(folder.Write("data.bin", std::string(kSize, 1)));
  EXPECT_DEATH(std::raise(SIGBUS), "");  // a sanitizer ends it in its own way
}

}  // namespace
