// Runs the program behind ./run as a newcomer would, and looks at what it prints.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "kernel/testing/test_folder.h"

namespace {

using testing::HasSubstr;

struct Outcome {
  bool succeeded;
  std::string output, complaints;
};

Outcome Show(const std::string& arguments, const std::string& installation = ZEL_SAMPLE_DATA) {
  TestFolder folder;
  const std::string command = "cd '" + folder.Path() + "' && KXWSERVE='" + installation +
                              "' '" SHOW_ADDRESSES "' " + arguments + " >output 2>complaints";
  const bool succeeded = std::system(command.c_str()) == 0;
  return {succeeded, folder.Read("output"), folder.Read("complaints")};
}

TEST(ShowAddresses, WritesAnAddressOfEachCountryAsItsPeopleDo) {
  const Outcome tour = Show("");
  EXPECT_TRUE(tour.succeeded);
  EXPECT_EQ(tour.complaints, "");
  for (const char* line : {"Sampleton NSW 2998", "Saint-Exemple QC J9Z 2E7", "1099 Prøveby",
                           "96100 Villexemple", "Hauptstraße 4", "Dublin 4", "4, Rue de l'Église",
                           "9999 XA Voorbeeldstad", "Sampleton 5998", "Singapore 991010",
                           "Calle Mayor, 2, 1º Izda", "Anytown NY 12395-2005", "Dr Kim Sample"}) {
    EXPECT_THAT(tour.output, HasSubstr(std::string("│ ") + line + " "));
  }
  for (const char* extra : {"9999XA17XB", "123952005058", "TQ3214081230", "4217700303"}) {
    EXPECT_THAT(tour.output, HasSubstr(extra));
  }
}

TEST(ShowAddresses, ShowsOneHouseOfARunWithItsOwnBarcode) {
  const Outcome house = Show("gbr 12 high street anytown");
  EXPECT_TRUE(house.succeeded);
  EXPECT_THAT(house.output, HasSubstr("│ 12 High Street                    │  │ 12 High St    "));
  EXPECT_THAT(house.output, HasSubstr("AB12CD1G"));
}

TEST(ShowAddresses, SaysWhyThereIsNothingToShow) {
  const TestFolder empty;
  const struct {
    Outcome outcome;
    const char* reason;
  } cases[] = {
      {Show("XYZ high street"), "GBR  United Kingdom"},
      {Show("GBR nowhere"), "No address of GBR"},
      {Show("", empty.Path()), "configuration"},
  };
  for (const auto& [outcome, reason] : cases) {
    EXPECT_FALSE(outcome.succeeded) << reason;
    EXPECT_THAT(outcome.output + outcome.complaints, HasSubstr(reason));
  }
}

}  // namespace
