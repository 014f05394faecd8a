// The shared library as other programs meet it.
#include <gmock/gmock.h>

#include <fstream>
#include <regex>
#include <set>
#include <sstream>

#include "kernel/testing/test_folder.h"

namespace {

std::string OutputOf(const std::string& command) {
  const TestFolder folder;
  EXPECT_EQ(std::system(("cd '" + folder.Path() + "' && " + command + " >output").c_str()), 0);
  return folder.Read("output");
}

std::set<std::string> Names(const std::string& text, const char* pattern) {
  const std::regex name(pattern);
  return {std::sregex_token_iterator(text.begin(), text.end(), name, 1), {}};
}

TEST(Zelcore, ShowsExactlyTheFunctionsOfItsHeader) {
  std::ostringstream header;
  header << std::ifstream(ZELCORE_HEADER).rdbuf();
  const auto declared = Names(header.str(), "\n(?:int32_t|void) (\\w+)\\(");
  EXPECT_EQ(declared.size(), 53u);
  EXPECT_EQ(Names(OutputOf("nm -D --defined-only '" ZELCORE "'"), " (\\S+)\n"), declared);
}

// A search may still run when its host exits: what it reads must outlive the exit handlers.
TEST(Zelcore, HasNoStaticObjectThatIsDestroyedAtTheExit) {
  EXPECT_THAT(OutputOf("nm -D --undefined-only '" ZELCORE "'"),
              testing::AllOf(testing::HasSubstr("malloc"),
                             testing::Not(testing::HasSubstr("__cxa_atexit"))));
}

TEST(ZelcoreThreads, ACProgramRestoresAnAddressAfterAShutdownAndExitsInMidSearch) {
  // The host leaves the thread of its search behind on purpose; races are still reported.
  const std::string host = "TSAN_OPTIONS=\"$TSAN_OPTIONS report_thread_leaks=0\" '" C_HOST "'";
  for (int run = 0; run < 10; ++run) {
    EXPECT_EQ(OutputOf(host), "||12 High St,||ANYTOWN,|AB1 2CD|");
  }
}

TEST(Zelcore, PythonUsesItThroughCtypes) {
  if (std::string(PYTHON).empty()) GTEST_SKIP() << "needs python3, and a build without sanitizers";
  EXPECT_THAT(
      OutputOf("'" PYTHON "' '" PYTHON_HOST "' '" ZELCORE "' '" ZEL_SAMPLE_DATA "/zelcore.ini'"),
      testing::HasSubstr("Hauptstraße 4"));
}

}  // namespace
