/*
 * Checks matching on small records written as element strings, with ranges added by first number,
 * step and count. Most tests go through Match, which calls LL2MatchDataWithOptions and keeps the
 * result with its items; they then look at the flags of an element, at single items, or only at
 * whether every word was covered. The tests of duplicates, score and order pass such items on to
 * the other functions of match.h. One test drives SearchText directly.
 */
#include "engine/datafiles/scans/match.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/datafiles/scans/search_text.h"
#include "engine/datafiles/testing/test_record.h"
#include "kernel/text/characters.h"

namespace {

using namespace datafiles;
using testing::ElementsAre;

struct Matching {
  MatchResult result;
  std::vector<LL2MatchItem> items;

  bool Matched() const { return result == MatchResult::kMatched; }
  // Flags of the item for an element, 0 without one.
  uint32_t Flags(std::string_view element) const {
    DDFElementCode code;
    DDFParseElement(element, code);
    for (const LL2MatchItem& item : items) {
      // The first agreeing item answers, so a second item of the same element would go unnoticed.
      if (kernel::ElementsAgree(code, {item.object, item.level, item.tag})) return item.flags;
    }
    return 0;
  }
};

Matching Match(const LL2Data& data, std::string_view text, const MatchOptions& options = {},
               size_t room = 32) {
  Matching matching;
  // The items must exist before the call, because the function writes into a span and cannot grow
  // the vector. Afterwards the vector is cut to the count, which also drops the end mark.
  matching.items.resize(room);
  size_t count = 0;
  matching.result = LL2MatchDataWithOptions(data, text, matching.items, &count, options);
  matching.items.resize(count);
  return matching;
}

TEST(Match, FlagsSayHowWellATextFitsAnElement) {
  // The typed number fits, but the data's word goes on, as with 12 typed for 12A or for 12-14.
  constexpr uint32_t kNumberPart = kMatchNumber | kMatchNumberOnly | kMatchPart;
  // Where the text begins in the name decides the kind: at the front it is a whole name or a
  // beginning, at a later word kMatchWords, and inside a word nothing, so neither "igh" fits High
  // nor 12 fits 112. The relation is one-sided for suffixes: 12 fits the house 12A, but 12A does
  // not fit the house 12.
  struct {
    const char* element;
    const char* text;
    uint32_t flags;
  } cases[] = {
      {"S11:High Street", "high street", kMatchWhole},
      {"S11:High Street", "High", kMatchBeginning | kMatchPart},
      {"S11:High Street", "hig", kMatchBeginning | kMatchPart},
      {"S11:High Street", "high str", kMatchBeginning | kMatchPart},
      {"S11:High Street", "street", kMatchWords | kMatchPart},
      {"S11:High Street", "igh", 0},
      {"S11:High^Street", "HIGH STREET", kMatchWhole},
      {"S11:High Street", "hi*", kMatchBeginning | kMatchPart | kMatchInexact},
      {"S11:High Street", "h?gh street", kMatchWhole | kMatchInexact},
      {"S11:High Street", "high st", kMatchWhole | kMatchInexact},  // a known abbreviation
      {"L21:Anytown\\Newtown", "newtown", kMatchWhole | kMatchOtherName},
      {"L21:K\xF6ln", "K\xF6ln", kMatchWhole},
      {"L21:K\xF6ln", "koln", kMatchWhole},
      {"L21:K\xF6ln", "koeln", kMatchWhole},
      {"S11:Hauptstra\xDF"
       "e",
       "hauptstra\xDF"
       "e",
       kMatchWhole},
      {"P11:12", "12", kMatchWhole},
      {"P11:12", "012", kMatchWhole | kMatchNumber},
      {"P11:12", "1", kMatchBeginning | kMatchPart},
      {"P11:12", "12A", 0},
      {"P11:120", "12", kMatchBeginning | kMatchPart},
      {"P11:12A", "12", kMatchBeginning | kNumberPart},
      {"P11:12-14", "12", kMatchBeginning | kNumberPart},
      {"P11:1-12", "12", kMatchWords | kNumberPart},
      {"P11:112", "12", 0},
      {"P21:Flat^3", "3", kMatchWords | kMatchPart},
      {"C11:AB1 2CD", "ab1 2", kMatchBeginning | kMatchPart},
      {"C11:AB1 2CD", "2cd", kMatchWords | kMatchPart},
      {"C11:AB1 2CD", "2", 0},  // typed for a house number
      {"C11:00501", "00", kMatchBeginning | kMatchPart},
      {"B11:77", "77", kMatchWhole},
      {"B11:77", "P.O. Box 77", kMatchWhole},
      {"B12:77", "Locked Bag 77", kMatchWhole},
      {"B11:77", "Locked Bag 77", kMatchWhole},  // but "LOCKED BAG" stays uncovered, see below
      {"B11:PO Box 77", "pobox 77", kMatchWhole},
  };
  const std::string types[] = {"PO Box", "Locked Bag"};
  // One brief form may have several full ones; "high st" has to find STREET although SAINT is
  // listed as well.
  const Abbreviation abbreviations[] = {{"ST", "STREET"}, {"ST", "SAINT"}};
  MatchOptions options{.po_box_types = types, .abbreviations = abbreviations};
  for (const auto& test : cases) {
    EXPECT_EQ(Match(TestRecord(test.element), test.text, options).Flags(""), test.flags)
        << test.element << " | " << test.text;
  }
  // The flags in the table are the same for both records, since 77 is the whole box number in
  // each. Only the result shows whether the words before it belong to the record's own box type.
  EXPECT_TRUE(Match(TestRecord("B12:77"), "Locked Bag 77", options).Matched());
  EXPECT_FALSE(Match(TestRecord("B11:77"), "Locked Bag 77", options).Matched());
}

TEST(Match, EveryWordMustBelongToAnElement) {
  // Order, commas and elements left out do not matter, and an empty text has no word that could
  // stay uncovered. "high high" fails because the street has only one High, "hig street" because
  // only the last word may be unfinished.
  LL2Data data = TestRecord("P21:Flat^3; P11:12; S11:High Street; L21:Anytown");
  for (const char* text : {"12 high street anytown", "anytown", "flat 3 12 high", "12, High St",
                           "Anytown, High Street 12", ""}) {
    EXPECT_TRUE(Match(data, text).Matched()) << text;
  }
  for (const char* text : {"14 high street", "12 high street newtown", "high high", "hig street"}) {
    EXPECT_FALSE(Match(data, text).Matched()) << text;
  }
  // With whole_words even the last word must be complete, so "str" no longer begins Street.
  EXPECT_FALSE(Match(data, "high str", {.whole_words = true}).Matched());
  // "hihg" differs from High in two letters. The same tolerance must not turn house 13 into 12,
  // though only one digit differs.
  EXPECT_TRUE(Match(data, "hihg street", {.word_tolerance = 2}).Matched());
  EXPECT_FALSE(Match(data, "13 high", {.word_tolerance = 2}).Matched());

  // What a longer text leaves over can be told from the items.
  Matching longer = Match(data, "care of Smith, 12 High Street");
  EXPECT_FALSE(longer.Matched());
  ASSERT_EQ(longer.items.size(), 2u);
  // Offsets count in the text as passed, with its blanks and comma: "care of Smith, " is 15
  // characters long. The street's item spans both of its words, 4 + 1 + 5 = 11.
  EXPECT_EQ(longer.items[0].start, 15u);
  EXPECT_EQ(longer.items[0].length, 2u);
  EXPECT_EQ(longer.items[1].start, 18u);
  EXPECT_EQ(longer.items[1].length, 11u);

  // The text needs two items, one for the house and one for the street, and there is room for one.
  EXPECT_EQ(Match(data, "12 high", {}, 1).result, MatchResult::kTooManyItems);
  // Forty words are more than the 32 bits in which covered words are returned. Such a text gives
  // kNoMatch, not kTooManyItems.
  std::string many;
  for (int i = 0; i < 40; ++i) many += "high ";
  EXPECT_EQ(Match(data, many).result, MatchResult::kNoMatch);
}

TEST(Match, AWordMayStandInSeveralElements) {
  LL2Data data = TestRecord("P21:Flat^1; P11:1; S11:Anytown Road; L21:Anytown");
  for (const char* text : {"flat 1 1 anytown road anytown", "anytown road any", "1 1"}) {
    EXPECT_TRUE(Match(data, text).Matched()) << text;
  }
  // Flat and house take one 1 each, so the third has no element left.
  EXPECT_FALSE(Match(data, "1 1 1").Matched());

  // The run of flats leaves the 3 to the house, whichever is typed first.
  data = TestRecord("P11:3; S11:High Street");
  // Flats 1 to 8 beside house 3. In "3 high street 5" both numbers could be flats, but only the 3
  // can be the house, so the flat has to take the 5. In "5 5" the house fits neither.
  AddTestRange(data, {kPremise, 1, 0}, 1, 1, 8);
  for (const char* text : {"3 high street 5", "5 3 high street", "3 3"}) {
    EXPECT_TRUE(Match(data, text).Matched()) << text;
  }
  EXPECT_FALSE(Match(data, "5 5").Matched());
}

TEST(Match, OnlyTheElementsAskedFor) {
  LL2Data data = TestRecord("P11:12; S11:High Street");
  AddTestRange(data, {kPremise, 1, 0}, 1, 1, 8);
  // The restriction holds for ranges as well as for plain elements: flat 3 exists in the run, yet
  // is not found while only streets are asked for.
  const DDFElementCode street[] = {{kStreet}};
  EXPECT_FALSE(Match(data, "12", {.elements = street}).Matched());
  EXPECT_FALSE(Match(data, "3", {.elements = street}).Matched());
  const DDFElementCode flats[] = {{kPremise, 1}};
  EXPECT_TRUE(Match(data, "3", {.elements = flats}).Matched());
}

TEST(Match, MembersOfARange) {
  constexpr uint32_t kExact = kMatchMember | kMatchWhole;
  // `member` counts from 0: in 2, 4 ... 20 the 12 is member (12 - 2) / 2 = 5. The 13 falls between
  // two steps, and 22 would be member 10 of 10. Typing 2 also begins 20, but with nine members the
  // run ends at 18 and that flag goes. In 10 to 14 the 1 begins members without being one. The
  // last text exceeds 64 bits and must not wrap round to a valid member.
  struct {
    uint32_t first;
    int32_t step;
    uint32_t count;
    const char* text;
    uint32_t flags, member;
  } cases[] = {
      {2, 2, 10, "12", kExact, 5},
      {2, 2, 10, "12A", kExact | kMatchSuffix, 5},
      {2, 2, 10, "13", 0, 0},
      {2, 2, 10, "22", 0, 0},
      {2, 2, 10, "2", kExact | kMatchBeginning, 0},  // and 20
      {2, 2, 9, "2", kExact, 0},
      {2, 2, 10, "2 High", kExact, 0},  // the number is finished
      {10, 1, 5, "1", kMatchBeginning | kMatchPart, kNoMember},
      {1, 1, 0, "4000000", kExact | kMatchBeginning, 3999999},  // open
      {1, 1, 100, "99999999999999999999", 0, 0},
  };
  for (const auto& test : cases) {
    LL2Data data = TestRecord("S11:High Street");
    AddTestRange(data, {kPremise, 0, 0}, test.first, test.step, test.count);
    Matching matching = Match(data, test.text);
    EXPECT_EQ(matching.Flags("P11"), test.flags) << test.first << " " << test.text;
    // Each text that fits the run at all is covered completely, as High in "2 High" belongs to the
    // street.
    EXPECT_EQ(matching.Matched(), test.flags != 0) << test.text;
    // Without an item there is no member to compare; the 0 in those rows is a filler.
    if (matching.items.empty()) continue;
    EXPECT_EQ(matching.items[0].member, test.member) << test.text;
  }
}

TEST(Match, RangesOfFlatsAndLetters) {
  LL2Data data = TestRecord("P11:12; S11:High Street");
  AddTestRange(data, {kPremise, 1, 0}, 1, 1, 8, "Flat\x11");
  EXPECT_TRUE(Match(data, "Flat 3 12 High Street").Matched());
  EXPECT_TRUE(Match(data, "3rd 12 High Street").Matched());
  // Flat 9 lies behind the last member, 8. A letter behind the number is refused here, while the
  // run of houses in the test above accepts 12A with kMatchSuffix.
  for (const char* another : {"Flat 9 12 High Street", "Flat 3B 12 High Street"})
    EXPECT_FALSE(Match(data, another).Matched()) << another;
  // One range is only one flat.
  EXPECT_FALSE(Match(data, "3 4 High Street").Matched());

  LL2Data units = TestRecord("S11:High Street");
  // The B belongs to the name of each unit, so "b3" is read as that letter and member 3, and
  // another letter must fail.
  AddTestRange(units, {kPremise, 1, 0}, 1, 1, 8, "Unit B");
  EXPECT_EQ(Match(units, "unit b3").Flags("P21"), kMatchMember | kMatchWhole);
  EXPECT_FALSE(Match(units, "unit c3").Matched());

  LL2Level& letters = AddTestRange(data, {kPremise, 2, 0}, 'A', 1, 3);
  // The numbers now stand for characters: A, B and C, so "d" is one past the end. `letters` refers
  // into `data`, and changes made through it count for the next Match.
  letters.range.items[0].bIsNumeric = false;
  EXPECT_EQ(Match(data, "c").Flags("P31"), kMatchMember | kMatchWhole);
  EXPECT_EQ(Match(data, "d").Flags("P31"), 0u);
  letters.range.items[0].psMatch = "B";
  EXPECT_EQ(Match(data, "c").Flags("P31"), 0u);
}

TEST(Match, ParallelRunsFitByOneMember) {
  LL2Data data = TestRecord("S11:High Street");
  // Both runs lie in the same range and advance together. House 6 is member (6 - 2) / 2 = 2, to
  // which postcode 1001 + 2 = 1003 belongs; 1004 goes with house 8.
  LL2RangeItem& postcodes = AddTestRange(data, {kPremise, 0, 0}, 2, 2, 10).range.items.Add();
  postcodes.dwNum = 1001;
  postcodes.wObjType = kPostcode;
  EXPECT_TRUE(Match(data, "6 high street 1003").Matched());
  EXPECT_FALSE(Match(data, "6 high street 1004").Matched());
}

TEST(Match, EveryAccentedLetterFitsItselfAndItsPlainForms) {
  // The counter is an int, since an 8-bit one could never pass 0xFF and the loop would not end.
  for (int code = 0x80; code <= 0xFF; ++code) {
    auto letter = static_cast<char>(code);
    if (!kernel::IsAnyLetter(letter)) continue;
    // The letter is tried at the front and inside the word.
    for (std::string name : {std::string{letter, 'b', 'y'}, std::string{'B', letter, 'y'}}) {
      LL2Data data = TestRecord("L21:" + name);
      for (std::string text : {name, kernel::Fold(0, 44, name), kernel::Fold(0, 49, name)}) {
        EXPECT_EQ(Match(data, text).Flags("L21"), kMatchWhole) << code << " " << text;
      }
    }
  }
}

TEST(Match, BetterItemsTakeTheWords) {
  // "Station" is the whole town and the beginning of the street.
  Matching matching = Match(TestRecord("S11:Station Road; L21:Station"), "station");
  EXPECT_EQ(matching.Flags("L21"), kMatchWhole);
  // The weaker item is marked but keeps its kind bits; LL2ResolveDuplicateMatches is what removes
  // them.
  EXPECT_EQ(matching.Flags("S11"), kMatchBeginning | kMatchPart | kMatchRepeated);

  // Starts as true, so that the check below proves that the function writes false.
  bool member = true;
  EXPECT_TRUE(LL2ResolveDuplicateMatches(matching.items, &member));
  EXPECT_FALSE(member);
  EXPECT_EQ(matching.Flags("S11") & kMatchKinds, 0u);
  EXPECT_EQ(matching.Flags("L21") & kMatchKinds, kMatchWhole);
  // The loser has no kind bits any more, so a second call finds no pair.
  EXPECT_FALSE(LL2ResolveDuplicateMatches(matching.items, &member));
}

TEST(Match, TermsLoseTheirZerosOnBothSides) {
  LL2MatchItem items[1];
  MatchItems found(items);
  // Called directly because Match has no parameter for the kind of text. Were the zero dropped on
  // one side only, 1067 would be compared with 01067.
  SearchText("01067", {}, TextKind::kTerms).MatchElement({kPostcode, 0, 0}, "01067", found);
  EXPECT_NE(items[0].flags & kMatchWhole, 0u);
}

TEST(MatchItems, FirstFullMatch) {
  // Each of the first two items lacks one of the three bits, so neither may be found; 3 is the
  // number of items.
  std::vector<LL2MatchItem> items(3);
  items[0].flags = kMatchMember | kMatchWhole;
  items[1].flags = kMatchWhole | kMatchBeginning;
  EXPECT_EQ(LL2FirstFullMatch(items), 3u);
  items[2].flags = kMatchMember | kMatchWhole | kMatchBeginning;
  EXPECT_EQ(LL2FirstFullMatch(items), 2u);
}

TEST(MatchItems, ScoreAndOrder) {
  const DDFElementCode order[] = {{kPremise}, {kStreet}};
  LL2Data data = TestRecord("P11:12; S11:High Street; L21:Anytown");
  auto score = [&](const char* text, std::span<const uint16_t> weights = {}) {
    return LL2ScoreMatchItems(Match(data, text).items, order, weights);
  };
  // Grade times place: 8 for a whole name, 4 for a beginning, 2 for words inside; 64 for the
  // premise and 63 for the street. The town is not in the order and counts 16.
  EXPECT_EQ(score("12"), 8 * 64);
  EXPECT_EQ(score("high"), 4 * 63);
  EXPECT_EQ(score("street"), 2 * 63);
  EXPECT_EQ(score("anytown"), 8 * 16);
  EXPECT_EQ(score("12 high street"), 8 * 64 + 8 * 63);
  const uint16_t weights[] = {1, 60000};
  // 8 * 1 + 8 * 60000 = 480008 is cut to the largest 16-bit value.
  EXPECT_EQ(score("high street 12", weights), 65535);

  // The house 12A itself fits better than the run in which there is a 12.
  LL2Data own = TestRecord("P11:12A; S11:High Street"), run = TestRecord("S11:High Street");
  AddTestRange(run, {kPremise, 0, 0}, 2, 2, 10);
  // The house scores 8 * 64 = 512; the run loses one grade for the typed letter and has 7 * 64 =
  // 448.
  EXPECT_GT(LL2ScoreMatchItems(Match(own, "12a").items, order),
            LL2ScoreMatchItems(Match(run, "12a").items, order));

  EXPECT_TRUE(LL2MatchItemsInOrder(Match(data, "12 high street").items, order));
  // The premise is reached at 12, but the street begins at 0.
  EXPECT_FALSE(LL2MatchItemsInOrder(Match(data, "high street 12").items, order));
  data = TestRecord("P21:Flat 3; P11:12; S11:High Street");
  // The single premise code stands for flat and house alike, so the house may come first, against
  // the order in the record. The street at 10 lies behind both.
  EXPECT_TRUE(LL2MatchItemsInOrder(Match(data, "12 flat 3 high street").items, order));
}

}  // namespace
