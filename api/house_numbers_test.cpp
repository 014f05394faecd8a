// How a country prints an address, and how its people write it, leads back to it in every engine
// that people type into.
#include <optional>

#include "api/testing/test_caller.h"
#include "kernel/text/characters.h"

namespace api {
namespace {

using testing::HasSubstr;

// One row of the first test: an address and the texts that have to lead to it, all in UTF-8, which
// the test converts before typing.
struct Printed {
  const char* data;
  const char* town;
  const char* address;          // as the pick list shows it
  Texts also;                   // other ways to write it
  const char* state = nullptr;  // what follows the town in Sagora; null where it has no rules
};

// A state carries its own leading space, because the test adds none: " NY" after Anytown gives
// "Anytown NY". An empty one, as for NZL, still has Sagora tried, with nothing after the town; the
// British and Danish rows leave it null and skip Sagora.
const Printed kAddresses[] = {
    // Flats in a run, and each by itself.
    {"GBR",
     "Anytown",
     "Flat 2, Rose House, 25 High Street",
     {"2/25 high street", "flat 2, 25 high st", "unit 2, 25 high street"}},
    {"GBR", "Newport Sample", "1F2, 9 Castle Terrace", {"9/1f2 castle terrace"}},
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

// The callers are made once for a row and serve all its ways, so each search has to be ended
// before the next way is typed.
TEST(HouseNumbers, LeadBackToTheAddressHoweverTheyAreWritten) {
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  const TestConfiguration configuration;
  for (const Printed& printed : kAddresses) {
    const TestCaller line(configuration, printed.data);
    const TestCaller typedown(configuration, printed.data, KX_ENGINE_TYPEDOWN);
    std::optional<TestCaller> sagora;
    if (printed.state != nullptr) sagora.emplace(configuration, printed.data, KX_ENGINE_SAGORA);

    Texts ways = printed.also;
    // The printed form has to lead back to itself too: the first row lists three other ways and is
    // tried with four.
    ways.emplace_back(printed.address);
    for (const std::string& way : ways) {
      SCOPED_TRACE(std::string(printed.data) + ": " + way);
      // A fatal assertion only returns from the function it stands in, here the lambda. After a
      // way without entries the loop still ends the search and goes on to the next.
      auto leads_back = [&](const TestCaller& caller, const std::string& typed) {
        const Texts entries = caller.Type(kernel::FromUtf8(typed));
        ASSERT_FALSE(entries.empty());
        // The entry may say more than the address, but case and accents count: "app 3, 10 rue de
        // l'eglise" has to bring "3-10 Rue de l'Église".
        EXPECT_THAT(kernel::ToUtf8(entries.front()), HasSubstr(printed.address));
      };
      leads_back(line, way + ", " + printed.town);
      KX_EndSearch(line);
      // Typedown goes from the town downwards, so the town is typed and stepped into first, and
      // the way follows without it.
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

// What is typed into the list of a street, and the first entry that comes; null for none.
const struct {
  const char* data;
  const char* street;
  std::vector<std::pair<const char*, const char*>> found;
} kLists[] = {
    {"GBR",
     "high street, anytown",
     {{"12", "12"},
      {"12a", nullptr},
      {"25 flat 2", "Flat 2, Rose House"},
      {"2/25", "Flat 2"},
      {"12 high street", "12"},
      {"flat 2, 25 high street", "Flat 2, Rose House"}}},
    {"LPG",
     "high street, anytown",
     {{"12a", "12A"},
      {"12 a", "12A"},
      {"flat 2a", "2A, Rose House"},
      {"1, rose house", "1, Rose"}}},
    {"USA",
     "main st, anytown ny",
     {{"200 apt 5", "200 Apt 5"}, {"200 #5", "200 Apt 5"}, {"200 main st apt 5", "200 Apt 5"}}},
    {"CAN", "rue de l'eglise, saint-exemple", {{"3-10", "3-10"}, {"10 apt 3", "3-10"}}},
    {"CAN", "lakeshore dr, sampleville", {{"b-9", "B-9"}, {"7 a", "7A"}}},
    {"AUS", "collins parade, sampleton", {{"3/44", "Unit 3, 44"}, {"44 u3", "Unit 3, 44"}}},
    {"SGP", "contoh avenue 3", {{"#05-12", "35, #05-12"}, {"05-12", "35, #05-12"}}},
    {"DNK", "havnegade, prøveby", {{"7, 1. th", "7, 1 th"}, {"1.th", "7, 1 th"}, {"17 b", "17B"}}},
    {"NLD",
     "hoofdstraat, voorbeeldstad",
     {{"17a", "17-A"}, {"19 hs", "19-hs"}, {"hoofdstraat 17a", "17-A"}}},
    {"ESP", "calle mayor, villaejemplo", {{"2, 2º a", "2, 2º A"}}},
    {"FRX", "rue de l'eglise, villexemple", {{"12b", "12 BIS"}, {"12 ter", "12 TER"}}},
};

// Each street is typed and stepped into once; its texts are then tried one after another in that
// list, without a new search.
TEST(HouseNumbers, FindTheirEntryInAList) {
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  const TestConfiguration configuration;
  for (const auto& list : kLists) {
    const TestCaller line(configuration, list.data);
    line.Type(kernel::FromUtf8(list.street));
    line.StepIn();
    for (const auto& [typed, found] : list.found) {
      SCOPED_TRACE(std::string(list.data) + ": " + typed);
      const Texts entries = line.Type(kernel::FromUtf8(typed));
      // Here the assertion stands in the test itself, so a failure leaves the remaining texts and
      // streets untried.
      ASSERT_FALSE(entries.empty());
      // A text that matches nothing still has to bring an entry, the refusal: "12a" in the British
      // High Street expects it, while the same text in LPG finds "12A".
      const char* const start = found != nullptr ? found : "Address not recognised";
      EXPECT_THAT(kernel::ToUtf8(entries.front()), testing::StartsWith(start));
    }
  }
}

}  // namespace
}  // namespace api
