// The format, with a file that was worked out by hand and holds what the compiler never writes.
#include "engine/indexes/dictionary/index_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "engine/indexes/dictionary/terms.h"
#include "engine/indexes/dictionary/testing/test_dictionary.h"
#include "kernel/error.h"
#include "kernel/testing/test_hex.h"
#include "kernel/testing/test_kernel.h"
#include "tools/lldbuild/indexes/dictionary_words.h"
#include "tools/lldbuild/indexes/trie_writer.h"

namespace dictionary {
namespace {

// Only a, b and c are in the trie, with the codes 00, 01 and 10.
BKSCharMap ThreeLetters() {
  BKSCharMap map = {' '};
  for (const uint8_t c : {'a', 'b', 'c'}) map[c] = c;
  return map;
}

// The words a, abc and c.
constexpr char kTrie[] =
    "02 20 80 8c"                 // a branch to a and c, 0 and 12 bytes on
    "81 00000000 01 60 09000000"  // a ends; the chain bc ends too
    "ff"                          // a gap
    "80 0c000000";                // c ends

std::string HandMadeFile() {
  ByteWriter file;
  file.Bytes(FromHex("64010000 01  04000000 02 0306 0100 414100 00000000"));
  file.Bytes(ThreeLetters());
  file.Bytes(
      FromHex("0100 07000000 02000000 abcd"                // an entry that means nothing
              "64010000 0200 04000000 11000000 0b00 0400"  // the trie
              "79010000 00000000 09000000"                 // the records
              "0100 18 0200 82010000 00000000"             // streets of abc, in two blocks
              "8a010000 00000000 02000000 8c010000 00010000 01000000"));
  file.Bytes(FromHex(kTrie));
  file.Bytes(
      FromHex("01 71 82 85 8a 40c8 4064"  // a: the places 5 to 15 and 205 to 305
              "01 18 83"                  // abc
              "01 81 81 87 83"            // c: member 2 of the flats at 7
              "87 94  82"));              // the blocks: 7 and 27, 258
  return {file.View().begin(), file.View().end()};
}

TEST(DictionaryFile, IsReadAsItsFormatSays) {
  const TestKernel kernel;
  kernel.folder.Write("HAND.idx", HandMadeFile());
  TestDictionary hand(kernel.folder.Path(), {{"HAND.idx"}});
  ASSERT_EQ(hand.opened, 0);
  EXPECT_EQ(hand.Find("a"), "5 [0] 205 [0]");
  EXPECT_EQ(hand.Find("abc, a"), "7 [0 0] 258 [0 0]");
  EXPECT_EQ(hand.Find("c, ab", 1), "7/2 [0 1]");
  EXPECT_EQ(hand.Find("abcc", 1), "");  // two letters more than the template
}

TEST(DictionaryFile, GivesAnErrorOrAListWhateverIsChanged) {
  const TestKernel kernel;
  const std::string sound = HandMadeFile();
  std::set<std::string> errors;
  for (size_t at = 0; at < sound.size(); ++at) {
    if (at > 30 && at < 270) continue;  // the character map
    std::string zeroed = sound, full = sound;
    zeroed[at] = 0;
    full[at] = '\xFF';
    for (const std::string& file : {sound.substr(0, at), zeroed, full}) {
      kernel.folder.Write("HAND.idx", file);
      TestDictionary hand(kernel.folder.Path(), {{"HAND.idx"}});
      const std::string found = hand.opened != 0 ? std::to_string(hand.opened) : hand.Find("?*, a");
      if (found.starts_with('-')) errors.insert(found);
    }
  }
  EXPECT_EQ(errors, (std::set<std::string>{"-1012", "-8755"}));
  EXPECT_STREQ(KXErrorText(kDamaged), "Data file is damaged");
}

TEST(DictionaryFile, IsNamedWhereALineCannotBeCut) {
  const TestKernel kernel;
  std::string damaged = HandMadeFile();
  damaged[0x179] = '\xFF';  // the first record's number of groups
  kernel.folder.Write("HAND.idx", damaged);
  const TestDictionary hand(kernel.folder.Path(), {{"HAND.idx"}});
  CutText cut{hand.instance.get(), "a abc c", &house_numbers::HabitsOf({})};
  EXPECT_EQ(BKSDispatch(cut), kDamaged);
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("HAND.idx"));
}

TEST(DictionaryFile, IsWrittenAsItsFormatSays) {
  const lldbuild::TrieWord words[] = {{"a", 0}, {"abc", 9}, {"c", 12}};
  const lldbuild::WrittenTrie trie = lldbuild::WriteTrie(words, Alphabet(ThreeLetters()));
  EXPECT_EQ(trie.bytes, FromHex("02 20 80 8b  81 00000000 01 60 09000000  80 0c000000"));
  EXPECT_EQ(trie.level_sizes, (std::vector<uint32_t>{4, 16}));

  const std::pair<uint32_t, const char*> kNumbers[] = {
      {127, "ff"}, {128, "4080"}, {16384, "204000"}, {0xFFFFFFF, "1fffffff"}, {~0u, "08ffffffff"}};
  for (const auto& [number, hex] : kNumbers) {
    ByteWriter bytes;
    lldbuild::CompressNumber(number, bytes);
    EXPECT_EQ(Hex(bytes.View()), hex);
    ByteReader reader(bytes.View());
    EXPECT_EQ(DecompressNumber(reader), number);
  }
}

TEST(DictionaryFile, ItsFlagsDecideHowTermsAreRead) {
  lldbuild::DictionaryRules rules;
  rules.qualifiers = {{"st", "saint", Qualifier::kOnlyFirst},
                      {"st", "street", Qualifier::kNeverFirst},
                      {"the", "", Qualifier::kDropped},
                      {"north east", "ne", 0}};
  const lldbuild::WordMaker maker(rules);
  const struct {
    const char* term;
    BKSDictFlags flags;
    const char* readings;
  } kCases[] = {
      {"St John St", kNumbersStay, "john|saintstreet* "},
      {"the Green", kNumbersStay, "green "},
      {"St the Green", kNumbersStay, "green|saint* "},
      {"St the St", kNumbersStay, "the|saintstreet* "},
      {"North East Way", kNumbersStay, "way|ne* northeastway "},
      {"n Way", kNumbersStay, "way(n) northway "},
      {"Route 66 Way", kNumbersStay, "route66way "},
      {"Route 66 Way", 0, "routeway|66* "},
      {"1 High St 2", kNumbersStay | kNumbersAfterQualifiers,
       "high|street2*(1) highst2(1) 1high|street*(2) 1high|street2* "},
  };
  for (const auto& [term, flags, expected] : kCases) {
    Dictionary dictionary = maker.Form();
    dictionary.flags = flags;
    const TermRules term_rules{.habits = &settings::HabitsOf("USA"), .index_flags = kCompassWords};
    std::vector<BKSDictTerm> readings;
    ASSERT_EQ(BKSPrepareTermWords(dictionary, term, term_rules, &readings), 0);
    std::string shown;
    for (const BKSDictTerm& reading : readings) {
      const std::string aside(reading.non_indexed_word);
      shown += reading.text + (aside.empty() ? " " : "(" + aside + ") ");
    }
    std::ranges::replace(shown, kSeparator, '|');
    EXPECT_EQ(shown, expected);
  }
}

}  // namespace
}  // namespace dictionary
