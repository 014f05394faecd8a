#include "engine/settings/vocabulary.h"

#include <gtest/gtest.h>

#include "engine/settings/records/habits.h"
#include "engine/settings/testing/test_settings.h"
#include "kernel/text/accents.h"
#include "samples/sample_settings.h"

namespace settings {
namespace {

using namespace kernel::literals;

TEST(Vocabulary, KnowsAWordInAllItsForms) {
  Vocabulary words;
  words.Add(WordKind::kType, "Terrace,Terr");
  words.Add(WordKind::kType, u"Chaussée,Ch."_w);
  words.Add(WordKind::kName, "Saint,St");
  words.Add(WordKind::kType, "Terrace,,Ter,");
  words.Add(WordKind::kType, ",");
  ASSERT_NE(words.Find(WordKind::kType, "TERR."), nullptr);
  EXPECT_EQ(words.Find(WordKind::kType, "TERR.")->forms,
            (std::vector<std::string>{"Terrace", "Ter", "Terr"}));
  EXPECT_EQ(words.Rows().size(), 3U);
  EXPECT_TRUE(words.Has(WordKind::kType, "ch"));
  EXPECT_TRUE(words.Has(WordKind::kType, "chaussee"));
  EXPECT_FALSE(words.Has(WordKind::kType, "st"));
  EXPECT_EQ(words.BegunBy(WordKind::kType, "te"), words.Find(WordKind::kType, "terrace"));
  EXPECT_EQ(words.BegunBy(WordKind::kType, "sa"), nullptr);

  // Were all of them moved for each new one, opening a data set would take seconds.
  for (int i = 0; i < 1000; ++i) words.Add(WordKind::kType, "Terrace,T" + std::to_string(i));
  EXPECT_EQ(words.Find(WordKind::kType, "terrace")->forms.size(), 100U);
  EXPECT_TRUE(words.Has(WordKind::kType, "T1"));
}

// "Stock" is a floor in German, and a name in English.
TEST(Habits, HasTheWordsOfItsOwnCountry) {
  const auto german = LoadRecord<Habits>(OpenSettings("[KXDefault]\nSection=DEU\n"));
  DDFCreateInstance create{.data = SampleSettings("GBR")};
  ASSERT_EQ(DDFDispatch(create), 0);
  const auto british = LoadRecord<Habits>(create.instance);
  EXPECT_TRUE(german->words.Has(WordKind::kFloor, "Stock"));
  EXPECT_TRUE(german->number_follows_street);
  EXPECT_FALSE(british->words.Has(WordKind::kFloor, "Stock"));
  EXPECT_TRUE(british->words.Has(WordKind::kFloor, "Floor"));
  EXPECT_EQ(british->codes, (std::vector<std::string>{"GBR", "GB"}));

  const auto older =
      LoadRecord<Habits>(OpenSettings("[KXDefault]\nSection=USA\n[Words]\nType=Way\n"));
  EXPECT_TRUE(older->words.Has(WordKind::kNumberedRoad, "Hwy"));
  EXPECT_TRUE(older->words.Has(WordKind::kRegion, "New York"));
  EXPECT_TRUE(older->words.Has(WordKind::kFormer, "was"));
  EXPECT_TRUE(older->words.Has(WordKind::kLeftOut, "The"));
  const auto austrian =
      LoadRecord<Habits>(OpenSettings("[KXDefault]\nSection=AUT\n[Words]\nType=Weg\n"));
  EXPECT_FALSE(austrian->words.Has(WordKind::kRegion, "SA"));

  const auto misspelt = OpenSettings("[Words]\nHabits=NumberFolowsStreet\n");
  DDFGetRecord<Habits> refused{.instance = misspelt.get()};
  EXPECT_EQ(DDFDispatch(refused), kInvalidSetting);
}

}  // namespace
}  // namespace settings
