/*
 * Reads arguments through the calling thread's pass and compares kind, option and value of each.
 * Read puts a program name in front, because the pass skips the first entry, and gathers
 * everything up to kArgumentEnd. Errors thus become entries of the result, which also shows that
 * reading goes on behind them. Only the test with an argument file starts a kernel, whose folder
 * holds that file.
 */
#include "kernel/program/command_line.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::ElementsAre;

struct Argument {
  KXStatus kind;
  std::string option, value;
  bool operator==(const Argument&) const = default;
};
// GoogleTest finds this by its name and prints a failed comparison with it.
void PrintTo(const Argument& argument, std::ostream* out) {
  *out << argument.kind << " '" << argument.option << "' '" << argument.value << "'";
}

std::vector<Argument> Read(std::vector<const char*> arguments, const char* own_options) {
  arguments.insert(arguments.begin(), "program");
  KXCmdLineBegin(static_cast<int>(arguments.size()), arguments.data(), own_options);
  std::vector<Argument> read;
  Argument argument;
  while ((argument.kind = KXCmdLineNextArg(&argument.option, &argument.value)) != kArgumentEnd) {
    read.push_back(argument);
  }
  KXCmdLineEnd();
  return read;
}

TEST(CommandLine, TellsOptionsFromArguments) {
  // A program's own "-S" goes before SECTION. "-q:x" loses its value because Q stands in the list
  // without a colon, and "-QUIET" is longer than Q and fits nothing.
  const struct {
    const char* argument;
    const char* own_options;
    Argument expected;
  } kCases[] = {
      {"-LANG:31", "", {kArgumentKernel, "LANGUAGE", "31"}},
      {"/ini:x", "", {kArgumentKernel, "INI", "x"}},
      {"/INI:/srv/x.ini", "", {kArgumentKernel, "INI", "/srv/x.ini"}},
      {"/srv/a/b.ini", "", {kArgumentPlain, "", "/srv/a/b.ini"}},
      {"-", "", {kArgumentPlain, "", "-"}},
      {"a-b", "", {kArgumentPlain, "", "a-b"}},
      {"-S", "-Q-F-S", {kArgumentOwn, "S", ""}},
      {"-S", "-Q-F", {kArgumentKernel, "SECTION", ""}},
      {"-q:x", "-Q-F-S", {kArgumentOwn, "Q", ""}},
      {"-file:a:b", "-Q-FILE:", {kArgumentOwn, "FILE", "a:b"}},
      {"-l:x", "", {kArgumentKernel, "LOG", "x"}},
      {"-?", "-Q", {kArgumentHelp, "?", ""}},
      {"/h", "-Q", {kArgumentHelp, "HELP", ""}},
      {"--help", "-Q", {kArgumentHelp, "HELP", ""}},
      {"-X", "-Q", {kUnknownOption, "", "-X"}},
      {"-QUIET", "-Q", {kUnknownOption, "", "-QUIET"}},
      {"-RUN:Z\xC3\xBCrich", "", {kArgumentKernel, "RUN", "Z\xFCrich"}},
      {"-RUN:Łódź", "", {kArgumentKernel, "RUN", "L\363dz"}},
      {"-INI:Łódź", "", {kArgumentKernel, "INI", "Łódź"}},
      {"-:x", "-Q", {kUnknownOption, "", "-:x"}},
  };
  for (const auto& test : kCases) {
    EXPECT_THAT(Read({test.argument}, test.own_options), ElementsAre(test.expected));
  }
}

TEST(CommandLine, PutsTheArgumentsOfAFileInItsPlace) {
  TestKernel kernel;
  // The file names itself: that argument is refused, and "three" behind it is still read.
  const std::string file =
      "@" + kernel.folder.Write("args", "\xEF\xBB\xBF-Q \"one two\"\r\n@args three");
  EXPECT_THAT(
      Read({file.c_str(), "last", "@absent"}, "-Q"),
      ElementsAre(Argument{kArgumentOwn, "Q", ""}, Argument{kArgumentPlain, "", "one two"},
                  Argument{kNotPossible, "", "@args"}, Argument{kArgumentPlain, "", "three"},
                  Argument{kArgumentPlain, "", "last"}, Argument{kFileNotFound, "", "@absent"}));
}

TEST(CommandLine, SplitsTheTextOfAWindowedProgram) {
  // Quotes join the parts on both sides, and one left open runs to the end.
  EXPECT_THAT(kernel::SplitArguments("  a \"b  c\"d \"\" -INI:\"x y\"\t\"open end"),
              ElementsAre("a", "b  cd", "", "-INI:x y", "open end"));
}

}  // namespace
