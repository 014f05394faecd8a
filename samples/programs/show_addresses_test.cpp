// Runs the program behind ./run as a newcomer would, and looks at what it prints.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "kernel/testing/test_folder.h"

namespace {

using testing::HasSubstr;

// What one run of the program left behind: whether it returned 0, and what it wrote to standard
// output and to standard error.
struct Outcome {
  bool succeeded;
  std::string output, complaints;
};

// Goes through the shell, so arguments are split and unquoted as on a command line. A case can
// therefore carry quotes of its own, such as --layout 'One line', and an empty string runs the
// program without arguments.
Outcome Show(const std::string& arguments) {
  TestFolder folder;
  // The cd comes first because the two redirections use relative names, which then land in the
  // folder where Read looks for them.
  const std::string command =
      "cd '" + folder.Path() + "' && '" SHOW_ADDRESSES "' " + arguments + " >output 2>complaints";
  // The result is 0 only if both the cd and the program succeed, so a program that could not be
  // started counts as a failure too.
  const bool succeeded = std::system(command.c_str()) == 0;
  return {succeeded, folder.Read("output"), folder.Read("complaints")};
}

TEST(ShowAddresses, TheTourStepsDownVerifiesForgivesTypingErrorsAndShowsTheLayouts) {
  const Outcome tour = Show("");
  EXPECT_TRUE(tour.succeeded);
  EXPECT_EQ(tour.complaints, "");
  // The texts are looked for one by one and in no order, so the tour may gain steps or move them
  // without breaking this test.
  for (const char* text :
       {"+ Anytown", "    12 High Street\n", "    Sample Bakery\n", ": verified\n    Flat 2\n",
        ": to be confirmed\n", ": not verified", "In the layout Letter", "ANYTOWN,", "0532140 "}) {
    EXPECT_THAT(tour.output, HasSubstr(text));
  }
}

TEST(ShowAddresses, PrintsTheOneAddressThatIsMeant) {
  const std::pair<const char*, const char*> cases[] = {
      {"gbr 12 high street, anytown", "    12 High Street\n    Anytown\n"},
      {"LUX boulangerie exemple", "    L-9991 Modelange\n"},
      {"--engine typedown GBR anyt, high, 12", "    12 High Street\n    Anytown\n"},
      {"--engine typedown USA anyt, main, 123", "    Anytown NY 12395-1021\n"},
      {"--engine verification GBR 12 high st, anytown", "    12 High Street\n"},
      {"--engine sagora USA 123 main st anytown", "    123 Main St\n"},
      {"--engine keyfinder GBR 01632 960040", "    Sample Bakery\n"},
      {"--layout 'One line' GBR sample bakery", "Sample Bakery, 40 High Street, Anytown"},
      {"DEU bäckerei beispiel", "    Hauptstraße 4\n"},
  };
  for (const auto& [arguments, address] : cases) {
    const Outcome outcome = Show(arguments);
    // The complaints are added to the message because standard error went to a file and would
    // otherwise not be seen.
    EXPECT_TRUE(outcome.succeeded) << arguments << outcome.complaints;
    EXPECT_THAT(outcome.output, HasSubstr(address));
  }
}

TEST(ShowAddresses, PrintsThePickListWhenSeveralFit) {
  const Outcome streets = Show("GBR high street");
  EXPECT_TRUE(streets.succeeded);
  EXPECT_THAT(streets.output, HasSubstr("+ High Street, Anytown"));
  EXPECT_THAT(streets.output, HasSubstr("+ High Street, Samplebury"));
}

TEST(ShowAddresses, SaysWhyThereIsNothingToShow) {
  // Each case pairs a command line that must fail with a part of the explanation.
  const std::pair<const char*, const char*> cases[] = {
      {"XYZ high street", "GBR  United Kingdom"},
      {"GBR qqqqqq", "No matches"},
      {"--engine batch GBR qqqqqq", "No matches"},
      {"GBR Łódź", "outside the code page"},
      {"--layout none GBR high street", "The active layout is invalid"},
      {"--engine steam GBR high street", "no engine"},
      {"--config missing.ini", "(-1010)"},
      {"--config нет.ini", "/нет.ini)\n"},
      {"--what", "--engine NAME"},
  };
  for (const auto& [arguments, reason] : cases) {
    const Outcome outcome = Show(arguments);
    EXPECT_FALSE(outcome.succeeded) << reason;
    // The two streams are joined since a reason may be on either of them.
    EXPECT_THAT(outcome.output + outcome.complaints, HasSubstr(reason));
  }
}

}  // namespace
