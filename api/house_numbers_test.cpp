// How a country prints an address, and how its people write it, leads back to it in every engine
// that people type into.
#include <optional>

#include "api/testing/test_caller.h"
#include "kernel/text/characters.h"

namespace api {
namespace {

using testing::HasSubstr;

struct Printed {
  const char* data;
  const char* town;
  const char* address;          // as the pick list shows it
  Texts also;                   // other ways to write it
  const char* state = nullptr;  // what follows the town in Sagora; null where it has no rules
};

const Printed kAddresses[] = {
    // Flats in a run, and each by itself.
    {"GBR",
     "Anytown",
     "Flat 2, Rose House, 25 High Street",
     {"2/25 high street", "flat 2, 25 high st", "unit 2, 25 high street"}},
    {"USA", "Anytown", "200 Main St Apt 5", {"apt 5, 200 main st", "200 main st #5"}, " NY"},
    {"AUS", "Sampleton", "Unit 2, 14 High Street", {"2/14 high street", "u2, 14 high st"}, " NSW"},
    {"AUS", "Sampleton", "Unit 3, 44 Collins Parade", {"3/44 collins parade"}, " VIC"},
    {"NZL", "Mount Sample", "Flat 3, 15 Hill Road", {"3/15 hill road", "flat 3/15 hill rd"}, ""},
    {"NZL", "Sampleton", "Unit 4, 14 Queen Street", {"4/14 queen street"}, ""},
    {"CAN", "Saint-Exemple", "3-10 Rue de l'Église", {"app 3, 10 rue de l'eglise"}},
    {"DNK", "Prøveby", "Havnegade 7, 1 th", {"havnegade 7, 1. th", "havnegade 7 1. th"}},
    {"LPG", "Anytown", "2A, Rose House, High Street", {"flat 2a, rose house, high street"}},
    // What stands behind a number, in one element with it or in another.
    {"GBR", "Anytown", "12A Station Road", {"12a station rd", "12 A Station Road"}},
    {"NZL", "Sampleton", "16A Queen Street", {"16 A Queen Street", "16a queen st"}, ""},
    {"FRX",
     "Villexemple",
     "12 BIS Rue de l'Église",
     {"12bis rue de l'eglise", "12b rue de l'eglise"},
     ""},
    {"DNK", "Prøveby", "Havnegade 17B", {"havnegade 17 b"}},
    {"NLD", "Voorbeeldstad", "Hoofdstraat 17-A", {"hoofdstraat 17a", "hoofdstraat 17 a"}},
};

TEST(HouseNumbers, LeadBackToTheAddressHoweverTheyAreWritten) {
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  const TestConfiguration configuration;
  for (const Printed& printed : kAddresses) {
    const TestCaller line(configuration, printed.data);
    const TestCaller typedown(configuration, printed.data, KX_ENGINE_TYPEDOWN);
    std::optional<TestCaller> sagora;
    if (printed.state != nullptr) sagora.emplace(configuration, printed.data, KX_ENGINE_SAGORA);

    Texts ways = printed.also;
    ways.emplace_back(printed.address);
    for (const std::string& way : ways) {
      SCOPED_TRACE(std::string(printed.data) + ": " + way);
      auto leads_back = [&](const TestCaller& caller, const std::string& typed) {
        const Texts entries = caller.Type(kernel::FromUtf8(typed));
        ASSERT_FALSE(entries.empty());
        EXPECT_THAT(kernel::ToUtf8(entries.front()), HasSubstr(printed.address));
      };
      leads_back(line, way + ", " + printed.town);
      KX_EndSearch(line);
      typedown.Type(kernel::FromUtf8(printed.town));
      typedown.StepIn();
      leads_back(typedown, way);
      KX_EndSearch(typedown);
      if (!sagora) continue;
      leads_back(*sagora, way + ", " + printed.town + printed.state);
      KX_EndSearch(*sagora);
    }
  }
}

// The list has a run of houses, 2 to 20.
TEST(HouseNumbers, DoNotLeadToTheNeighbourInAList) {
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  const TestConfiguration configuration;
  const TestCaller line(configuration, "GBR");
  line.Type("high street, anytown");
  line.StepIn();
  EXPECT_THAT(line.Type("12"), testing::Contains(testing::StartsWith("12")));
  EXPECT_THAT(line.Type("12a"), testing::Not(testing::Contains(testing::StartsWith("12"))));
}

}  // namespace
}  // namespace api
