// Typedown together with the framework: whatever the samples hold, a person can get there.
#include <gmock/gmock.h>

#include <cstdlib>

#include "engine/catalogue/testing/typedown_operator.h"
#include "engine/typing/typedown/client.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/characters.h"

namespace catalogue {
namespace {

class EveryAddress : public testing::TestWithParam<const char*> {};

TEST_P(EveryAddress, IsReachedByItsPostcodeAndByEachOfItsPlaces) {
  const TestKernel kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  TypedownSession session;
  ASSERT_EQ(0, session.Open(GetParam()));
  TypedownOperator person(session.instance.get());
  int attempts = 0, misses = 0;
  ASSERT_EQ(0, ForEachAddress(*session.data, [&](const LL2Data& address) {
              for (const std::string& beginning : TypedownOperator::Beginnings(address)) {
                ++attempts;
                if (person.Reaches(address, beginning) || ++misses > 3) continue;
                ADD_FAILURE() << kernel::ToUtf8(TypedownOperator::Describe(address) + "\n" +
                                                person.Log());
              }
            }));
  EXPECT_GT(attempts, 0);
  EXPECT_EQ(0, misses) << "of " << attempts;
}

INSTANTIATE_TEST_SUITE_P(Samples, EveryAddress,
                         testing::Values("AUE", "AUG", "AUS", "CAN", "DEU", "DNK", "ESP", "FRX",
                                         "GBA", "GBN", "GBR", "GBS", "IRL", "LPG", "LUX", "NLD",
                                         "NZG", "NZL", "SGF", "SGP", "USA", "USN", "WLS"),
                         [](const auto& map) { return std::string(map.param); });

class TypedownWithFramework : public testing::Test {
 protected:
  void Begin(const char* map, uint32_t flags = 0) {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
    ASSERT_EQ(0, session_.Open(map));
    ASSERT_EQ(0, UFDispatch(UFSearch{Instance(), flags}));
  }
  UFInstance* Instance() const { return session_.instance.get(); }

  // The texts of the list, with "|" between them.
  std::string List() {
    UFGetResultCount count{Instance()};
    EXPECT_EQ(0, UFDispatch(count));
    hints_ = count.hints;
    std::string texts;
    for (int32_t i = 0; i < static_cast<int32_t>(count.held); ++i) {
      UFGetItem item{Instance(), i};
      EXPECT_EQ(0, UFDispatch(item));
      (texts += i == 0 ? "" : "|") += item.text;
    }
    return kernel::ToUtf8(texts);
  }
  // Key by key, as each list decides who answers the next one.
  std::string Type(std::string_view text) {
    std::string list;
    for (size_t typed = 1; typed <= text.size(); ++typed) {
      EXPECT_EQ(0, UFDispatch(UFRefine{Instance(), text.substr(0, typed)})) << typed;
      list = List();
    }
    return list;
  }
  std::string StepIn(int32_t entry = 0) {
    EXPECT_EQ(0, UFDispatch(UFStepIn{Instance(), entry}));
    return List();
  }

  TestKernel kernel_;
  TypedownSession session_;
  uint32_t hints_ = 0;
};

TEST_F(TypedownWithFramework, AnswersWhatIsTypedKeyByKey) {
  const struct {
    const char *map, *place, *text, *list;
  } cases[] = {
      {"GBR", "anytown", "12 hi", "12 High Street"},
      {"GBR", "anytown", "sample b", "Sample Bakery"},
      {"GBR", "anytown", "po box 77", "PO Box 77"},
      {"GBR", "samplebury", "red", "The Red Lion"},
      {"USA", "12396", "RR 1 Box 17", "Box 17"},
      {"USA", "12395", "po box 47", "PO Box 47"},
      {"USA", "12395", "po box 100", "PO Box 100"},
      {"USA", "12395", "111 n main", "111 N Main St"},
      {"GBR", "anytown, ab1 2ce", "sample b", "Sample Bakery"},
      {"GBR", "samplebury", "station rd.", "Station Road"},
      {"USA", "anytown", "111 north main street", "111 N Main St"},
      {"FRX", "st modele", "moulin", "Chemin du Moulin"},
      {"DEU", "musterstadt", "hauptstr. 7", "Hauptstraße 7"},
      {"NLD", "voorbeeldstad", "hoofdstr 17 a", "Hoofdstraat 17-A"},
      {"ESP", "villaejemplo", "c/ mayor, 4", "Calle Mayor, 4"},
      {"DEU", "k\xF6ln",
       "hauptstra\xDF"
       "e",
       "Hauptstraße"},
  };
  for (const auto& one : cases) {
    Begin(one.map);
    Type(one.place);
    StepIn();
    EXPECT_THAT(Type(one.text), testing::AllOf(testing::HasSubstr(one.list),
                                               testing::Not(testing::HasSubstr("|"))));
  }
  // What may still become a place, like St Albans, leaves Hill Lane in the list, but another street
  // does not.
  Begin("GBR");
  Type("anytown");
  StepIn();
  EXPECT_EQ("Hill Lane", Type("hill a"));
  EXPECT_EQ("Hill Lane", Type("hill lane, st"));
  EXPECT_THAT(Type("hill rd"), testing::Not(testing::HasSubstr("Hill")));
  Begin("IRL");
  Type("examplestown");
  EXPECT_EQ("Railway Cottages|Station Road", StepIn());
  EXPECT_EQ("Station Road", Type(kernel::FromUtf8("bóthar an stáis")));
  for (const auto& [code, house] : {std::pair("12395-1003", "104"), {"123951022", "125"}}) {
    Begin("USA");
    EXPECT_THAT(Type(code), testing::MatchesRegex("12395-10.., Anytown[^|]*"));
    UFFinalAddress found{Instance(), 0};
    ASSERT_EQ(0, UFDispatch(found));
    EXPECT_EQ(house, datafiles::ElementName(datafiles::WithChosenMembers(found.address->data),
                                            {datafiles::kPremise, 0, 0}));
  }
}

TEST_F(TypedownWithFramework, LeadsOnByItselfFromAPostcodeToItsStreet) {
  Begin("GBR");
  Type("ab1 2cd");
  EXPECT_THAT(StepIn(), testing::StartsWith("High Street|"));
  EXPECT_NE(0u, hints_ & framework::hint::kTakeFirst);
}

TEST_F(TypedownWithFramework, ARunOfPlusFourCodesIsNotItsOwnMember) {
  Begin("USN");
  Type("93998");
  StepIn();
  Type("main");
  StepIn();
  EXPECT_THAT(StepIn(), testing::Not(testing::HasSubstr("...")));
}

TEST_F(TypedownWithFramework, AMonikerBringsAPlaceBack) {
  Begin("GBR", typedown::kWantsStates);
  Type("anyt");
  UFEntryMoniker place{Instance(), 0, 1000};
  ASSERT_EQ(0, UFDispatch(place));
  const std::string streets = StepIn();

  Begin("GBR");
  ASSERT_EQ(0,
            UFDispatch(UFSearch{Instance(), framework::search_flag::kFromMoniker, place.moniker}));
  EXPECT_EQ(streets, List());
  EXPECT_THAT(Type("hi"), testing::StartsWith("High Street|Hill Lane"));

  // One that is an address itself is not stepped into.
  Begin("USA", typedown::kWantsStates);
  const std::string address = Type("12395-1021");
  UFEntryMoniker whole{Instance(), 0, 1000};
  ASSERT_EQ(0, UFDispatch(whole));
  Begin("USA");
  ASSERT_EQ(0,
            UFDispatch(UFSearch{Instance(), framework::search_flag::kFromMoniker, whole.moniker}));
  EXPECT_EQ(address, List());
}

}  // namespace
}  // namespace catalogue
