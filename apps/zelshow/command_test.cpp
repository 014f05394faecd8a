#include "apps/zelshow/command.h"

#include <gtest/gtest.h>

#include <vector>

namespace zelshow {
namespace {

TEST(ShowCommand, TakesModeAndNameInEitherOrder) {
  const std::pair<std::vector<const char*>, Command> cases[] = {
      {{}, {}},
      {{"-quiet"}, {.is_quiet = true}},
      {{"-Q", "zelfind"}, {true, kPopupShow, "zelfind"}},
      {{"3", "zelfind"}, {false, kPopupToggle, "zelfind"}},
      {{"zelfind", "3"}, {false, kPopupToggle, "zelfind"}},
      {{"zelfind", "Main"}, {false, kPopupMinimise, "zelfind"}},
      {{"65540"}, {false, kPopupClose}},
      {{"-Q", "1", "", "One line,DEU", "Grün €", "more"},
       {true, kPopupShow, "", "One line,DEU", "Gr\xFCn \x80"}},
      {{"1", "", "", "Łódź Οδός"},
       {false, kPopupShow, "", "",
        "L\xF3"
        "dz \x90\x90\x90\x90"}},
  };
  for (const auto& [arguments, expected] : cases) {
    EXPECT_TRUE(ReadCommand(arguments) == expected) << testing::PrintToString(arguments);
  }
}

}  // namespace
}  // namespace zelshow
