#include "kernel/logs/api_trace.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "kernel/testing/test_folder.h"

namespace {

// The trace is settled once a process, so this runs in one of its own and prints the lines.
void PrintTraceOfCalls() {
  {
    TestFolder folder;
    folder.Write("kxapi.ini", "[KXDefault]\nApiFile=" + folder.Path("api") + "\n");
    setenv("PATH", folder.Path().c_str(), 1);

    char buffer[6];
    int32_t number = 0;
    KXApiTraceFunction("KXSample");
    EXPECT_EQ(KXApiArgIntIn("count", -3), -3);
    KXApiArgStrIn("text", (std::string(150, 'a') + "b").c_str(), buffer, sizeof buffer);
    EXPECT_STREQ(buffer, "aaaaa");
    KXApiArgTextInNull("none", nullptr, buffer, sizeof buffer);
    EXPECT_STREQ(buffer, "");
    KXApiArgIntOut("number", &number, 7);
    EXPECT_EQ(number, 7);
    KXApiArgIntOut("nowhere", nullptr, 8);
    KXApiArgStrOut("out", buffer, "two\r\nlines", sizeof buffer);
    EXPECT_STREQ(buffer, "two\r\n");
    KXApiArgStrOut("none", buffer, "kept out", 0x10000);
    EXPECT_STREQ(buffer, "two\r\n");
    KXApiReturnVoid();
    EXPECT_EQ(KXApiReturn(-1010), -1010);
    fputs(folder.Read("api.log").c_str(), stderr);
  }
  _exit(testing::Test::HasFailure() ? 1 : 0);
}

TEST(ApiTrace, WritesEveryCallAndPassesItsValues) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  std::string expected =
      "! Function: KXSample\n"
      "!     count -> -3\n"
      "!     text -> '" +
      std::string(100, 'a') +
      "'\n"
      "!     none -> <NULL>\n"
      "!     number <- 7\n"
      "!     nowhere <- 8\n"
      "!     out <- 'two  lines'\n"
      "!     none <- 'kept out'\n"
      "!     return\n"
      "!     return -1010\n";
  EXPECT_EXIT(PrintTraceOfCalls(), testing::ExitedWithCode(0), testing::HasSubstr(expected));
}

}  // namespace
