#include "kernel/files/settings_block.h"

#include <gtest/gtest.h>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/testing/test_folder.h"
#include "kernel/text/text.h"

namespace {

constexpr std::string_view kPayload = "payload";
constexpr std::string_view kSettings = "[KXDefault]\r\nDate=15/03/2006\r\n";

std::string DataFile() {
  return std::string(kPayload) + KXMakeSettingsBlock("[KXDefault]\nDate=15/03/2006\r\n", 7);
}

// Overwrites a number of the trailer and makes the trailer's own sum right again.
std::string Lie(std::string file, size_t offset, size_t width, uint64_t value) {
  char* trailer = file.data() + file.size() - kSettingsTrailerSize;
  for (size_t i = 0; i < width; ++i) trailer[offset + i] = static_cast<char>(value >> (8 * i));
  uint32_t sum = kernel::Crc32(trailer, 28);
  for (size_t i = 0; i < 4; ++i) trailer[28 + i] = static_cast<char>(sum >> (8 * i));
  return file;
}

TEST(SettingsBlock, IsFoundBehindThePayloadAndNothingElsePassesForOne) {
  const std::string good = DataFile();
  std::string text_changed = good, trailer_changed = good;
  text_changed[9] ^= 1;
  trailer_changed[good.size() - 1] ^= 1;
  struct Case {
    const char* what;
    std::string file;
    bool found;
  };
  const uint64_t length = kSettings.size();
  const Case cases[] = {
      {"as written", good, true},
      {"same numbers written again", Lie(good, 12, 4, length), true},
      {"empty file", "", false},
      {"shorter than a trailer", good.substr(good.size() - 31), false},
      {"text cut off", good.substr(8), false},
      {"text changed", text_changed, false},
      {"trailer changed", trailer_changed, false},
      {"other mark", Lie(good, 0, 1, 'X'), false},
      {"later version", Lie(good, 8, 4, 2), false},
      {"longer than the file", Lie(good, 12, 4, good.size()), false},
      {"longer than allowed", Lie(good, 12, 4, 0xFFFFFFFF), false},
      {"shorter text", Lie(good, 12, 4, length - 1), false},
      {"place before the text", Lie(good, 16, 8, 0), false},
      {"place and length wrap around", Lie(Lie(good, 12, 4, length + 8), 16, 8, -1), false},
      {"bytes added at the end", good + "\n", false},
  };
  TestFolder folder;
  for (const Case& c : cases) {
    const std::string name = folder.Write("gbr.dts", c.file);
    KXFileHandle handle;
    ASSERT_EQ(KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, 0, &handle), 0);
    kernel::File file(handle);
    std::string text = "before";
    EXPECT_EQ(KXReadSettingsBlock(handle, &text), c.found ? 0 : kDataFileDamaged) << c.what;
    EXPECT_EQ(text, c.found ? kSettings : "") << c.what;
  }
}

TEST(SettingsBlock, RefusesTextsThatNoReaderWouldTake) {
  EXPECT_EQ(KXMakeSettingsBlock(std::string(kSettingsTextLimit + 1, 'x'), 0), "");
  EXPECT_EQ(KXMakeSettingsBlock(std::string(kSettingsTextLimit, 'x'), 0).size(),
            kSettingsTextLimit + kSettingsTrailerSize);
}

}  // namespace
