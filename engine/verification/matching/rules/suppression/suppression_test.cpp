// What the samples cannot show: the tests of all kinds of sets on records made by hand, and moves
// that are damaged or follow each other. Whole searches are in the client's mailing_list_test.cpp.
#include <gmock/gmock.h>

#include <deque>

#include "engine/datafiles/search_instance.h"
#include "engine/datafiles/testing/test_record.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/rules/suppression/redirection.h"
#include "engine/verification/matching/rules/suppression/set_tests.h"
#include "engine/verification/matching/testing/searcher.h"

namespace matching {
namespace {

// Asks for two sets and fixes the day at 10 June 2026 with a period of two months, so that the
// dates in the tests do not depend on the clock.
void AskForSets(protocol::CreateMessage& config) {
  for (const char* name : {"GBRNCA", "GBRABC"}) {
    // Read before the set is added, so GBRNCA gets 1 and GBRABC gets 2.
    const auto priority = static_cast<uint16_t>(config.suppression_sets.size() + 1);
    SLGSuppressionSet& set = config.suppression_sets.emplace_back();
    set.name = name;
    set.number = set.priority = priority;
    set.fields = {"AddressStatus"};
  }
  config.today = {10, 6, 2026};
  config.period = {.month = 2};
  config.NCOATracking = true;
}

class Suppression : public testing::Test {
 protected:
  // "A=1 B=2|A=3;A=4": two records of one person, and one of another.
  SuppressionRecords RecordsOf(std::string_view text) {
    SuppressionRecords records;
    for (const std::string_view person : kernel::Split(text, ';')) {
      SLGSuppCacheItem& item = records.emplace_back();
      for (const std::string_view record : kernel::Split(person, '|')) {
        AddenzaResultLine& line = item.lines.emplace_back();
        for (const std::string_view value : kernel::Split(record, ' ')) {
          // Text without a sign would serve as both name and value, because npos + 1 wraps round
          // to 0.
          const size_t sign = value.find('=');
          fields_.push_back({.name = std::string(value.substr(0, sign))});
          line.values.push_back({&fields_.back(), std::string(value.substr(sign + 1))});
        }
      }
    }
    return records;
  }

  // The level, if the set passes, its items, and where it forwards to.
  std::string Verdict(const char* code, size_t rule, std::string_view records) {
    SLGSuppressionSet set;
    set.name = code;
    set.fields = {"Deceased", "DateOfDeath", "Goneaway", "AddressStatus", "NoMail"};
    SLGSuppressionResult result;
    result.set = &set;
    // Rules are counted from 1 in the table, but from 0 in the result.
    result.rules[rule - 1] = true;
    EXPECT_EQ(TestSuppressionSet(searcher_.instance, result, RecordsOf(records)), 0);

    std::string verdict = result.passed ? std::to_string(result.level) : "no";
    // Items are read by the place of their field in the list above, from tag 1. Empty ones leave
    // no gap, so the text shows their order but not their fields.
    for (uint16_t tag = 1; tag <= set.fields.size(); ++tag) {
      const std::string_view item =
          datafiles::ElementName(result.items, {datafiles::kFinding, 0, tag});
      if (!item.empty()) (verdict += ' ') += item;
    }
    const Forwarding& to = result.forwarding;
    // The position and the stored address are joined without a space: ">0x" is position 0 with the
    // address "x".
    if (to.IsKnown()) verdict += " >" + std::to_string(to.position) + to.stored_address;
    return verdict + (to.foreign ? " abroad" : "");
  }

  Searcher searcher_{"GBS", {}, AskForSets};
  // A deque, because the values made by RecordsOf point to these definitions, and adding to its
  // end does not move the earlier ones. A vector would leave those pointers dangling.
  std::deque<AddenzaFieldDef> fields_;
};

// The period reaches back from 10 June to 10 April 2026: rule 3 of GBRMOR accepts 20260410, but
// neither 20260409 nor 20260611. For GBRNCA the later start decides among the records of one
// person, so 20260201 wins over 20260101 in whichever order they come. Two persons with different
// destinations give no verdict.
TEST_F(Suppression, EachKindOfSetJudgesItsRecords) {
  struct Case {
    const char* code;
    size_t rule;
    const char *records, *verdict;
  };
  for (const Case& row : std::initializer_list<Case>{
           {"GBRXYZ", 1, "", "no"},
           {"GBRMPS", 1, "", "1 Y"},
           {"GBRMPS", 2, "", "3 Y"},
           {"GBRMPS", 3, "", "2 Y"},
           {"GBRABS", 1, "", "2 Y"},
           {"GBRUSS", 2, "", "1"},
           {"GBRUSS", 2, "GoneawayDeceasedFlag=G", "1 N Y"},
           {"GBRUSS", 1, "GoneawayDeceasedFlag=G;GoneawayDeceasedFlag=D", "2 Y N"},

           {"GBRMOR", 1, "ConfidLev=5 DeathDate=19990101|ConfidLev=9 DeathDate=19980101",
            "1 Y 19980101"},
           {"GBRMOR", 1, "ConfidLev=5", "no"},
           {"GBRMOR", 3, "ConfidLev=5 DeathDate=20260410", "3 Y 20260410"},
           {"GBRMOR", 3, "ConfidLev=5 DeathDate=20260409;ConfidLev=5 DeathDate=20260611", "no"},
           {"GBRMOR", 2,
            "ConfidLev=5 DeathDate=20260501;ConfidLev=5 DeathDate=20260601;"
            "ConfidLev=5 DeathDate=20260610",
            "2 Y 20260601"},
           {"GBRMOR", 2, "ConfidLev=5 DeathDate=99999999", "no"},
           {"GBRMSS", 1, "DateOfDeath=19990101|DateOfDeath=19980101", "1 Y 19980101"},
           {"GBRMSS", 2, "DateOfDeath=20260601;DateOfDeath=20260501", "2 Y 20260601"},
           {"GBRMSS", 2, "DateOfDeath=19990101", "no"},
           {"GBRMSS", 2, "Other=1", "2 Y"},

           {"GBRNCA", 2, "Start=20260201 End=1 DTSPos=7|Start=20260101 End=1 DTSPos=8", "1 ! >7"},
           {"GBRNCA", 2, "Start=20260101 End=1 DTSPos=7|Start=20260201 End=1 Addr=x", "1 ! >0x"},
           {"GBRNCA", 2, "Start=20260611 End=1 DTSPos=7|Start=20260101 DTSPos=8", "no"},
           {"GBRNCA", 2, "Start=20260101 End=1 DTSPos=7|Start=20260201 End=1 Foreign=Y",
            "1 G >0 abroad"},
           {"GBRNCA", 2, "Start=20260201 End=1 Foreign=Y|Start=20260101 End=1 DTSPos=7",
            "1 G >0 abroad"},
           {"GBRNCA", 2, "Start=20260101 End=1 DTSPos=7;Start=20260101 End=1 DTSPos=8", "no"},
           {"GBRNCA", 1, "Start=20260101 End=1 DTSPos=7", "no"},
           {"GBRNCA", 1, "Start=20260101 End=1 DTSPos=7 Family=Y", "2 ! >7"},
           {"GBRABC", 1, "Addr=x|DTSPos=7|DTSPos=8", "1 G >7"},
           {"GBRABC", 2, "DTSPos=7", "no"},
       }) {
    // An expectation rather than an assertion, so one wrong row does not hide those after it; the
    // code and records say which row it was.
    EXPECT_EQ(Verdict(row.code, row.rule, row.records), row.verdict)
        << row.code << ": " << row.records;
  }
}

TEST_F(Suppression, AMoveToAnyPositionEndsWithAnAddressOrAnError) {
  SLGInstance& instance = searcher_.instance;
  const uint32_t last = instance.data.tree->AdditionalSets().back().last_position;
  // Tries every position up to the last, then two that must be refused. If the last were 100, the
  // loop would use 1 to 100, then 101, and kNoPosition in place of 102.
  for (uint32_t position = 1; position <= last + 2; ++position) {
    searcher_.Type("N:Chris Mover, 3 Mill Lane, Anytown");
    const uint32_t target = position <= last + 1 ? position : datafiles::kNoPosition;
    // Put straight into the first set's result, so that the redirection is tested without a record
    // that leads to it.
    instance.search.suppression.current[0].forwarding = {target, "999", {}};
    EXPECT_EQ(SLGRedirectionSuppression(instance) == 0, position <= last) << position;
    // Must hold after a refused move too. If the flag stayed set, CountsAsAddress would turn down
    // every later candidate; the plain search at the end shows that addresses are still found.
    EXPECT_FALSE(instance.search.suppression.redirecting);
  }
  EXPECT_EQ(Verdict("GBRABC", 1, "DTSPos=2000000000"), "1 G >4294967295");
  EXPECT_EQ(searcher_.Find("3 Mill Lane, Anytown"), "9 3|Mill Lane|AB1 3HJ");
}

// Two moves in a row: the first is set by hand, the second has to come from the set that is still
// open.
TEST_F(Suppression, ALaterSetForwardsOnFromTheNewAddress) {
  Searcher searcher("GBS", {}, [](protocol::CreateMessage& config) {
    AskForSets(config);
    // GBRABC now has priority 1 and GBRNCA 2. Without the swap, a move by GBRABC would close
    // GBRNCA, whose priority would be the lower one, and there would be no second move.
    std::swap(config.suppression_sets[0].priority, config.suppression_sets[1].priority);
    config.suppression_sets[0].rules.resize(2);  // an empty rule holds
  });
  SearchState& search = searcher.instance.search;
  // This search serves only to learn the position of the run to which the first move will lead.
  searcher.Find("3 Mill Lane, Anytown");
  const uint32_t run = SLGGetLevelPosition(search.best.data, datafiles::kRange, 0);
  ASSERT_NE(run, 0u);

  searcher.Type("N:Chris Mover, 14 High Street, Anytown");
  // Index 1 is GBRABC, since results keep the order of the sets whatever their priorities. The
  // move names member 3 of the run.
  search.suppression.current[1].forwarding = {run, "3", {}};
  ASSERT_EQ(SLGRedirectionSuppression(searcher.instance), 0);
  const LL2Data address = datafiles::WithChosenMembers(search.suppression.forwarding_address);
  // The first move leads to Mill Lane in Anytown, so number 10 in Samplebury can only be reached
  // by moving on from there.
  EXPECT_EQ(datafiles::ElementName(address, "P11"_element), "10");
  EXPECT_EQ(datafiles::ElementName(address, "L21"_element), "Samplebury");
}

// The same record is scored twice and only the typed key differs. The key that equals the record's
// K11 gives confidence 9 and a filled key map; 555 gives 5 and an empty one.
TEST(KeyScoring, RulesCanAskWhetherTheKeyOfAnAddressWasTyped) {
  Searcher searcher("GBR", "[Override.Velmora]\nPreferred=K11M");
  for (const auto& [key, confidence] : {std::pair("4217700301", 9), std::pair("555", 5)}) {
    searcher.Type(std::string("7 Station Road, Anytown, K:") + key);
    LL2Data record = datafiles::TestRecord("K11:4217700301; P11:7; S11:Station^Road; L21:Anytown");
    // No suppression result is passed, so the candidate competes as the address and is found in
    // search.best.
    ASSERT_EQ(GenericScoreResult(searcher.instance, record, {}), 0);
    EXPECT_EQ(searcher.instance.search.best.figures.confidence, confidence);
    EXPECT_EQ(searcher.instance.search.best.key_map.empty(), confidence == 5);
  }
}

}  // namespace
}  // namespace matching
