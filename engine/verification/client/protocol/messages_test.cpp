// Each message is written out by hand once, so that its two directions cannot share a mistake.
#include <gtest/gtest.h>

#include "engine/transport/transport.h"
#include "engine/verification/client/protocol/create_message.h"
#include "engine/verification/client/protocol/lookup_message.h"
#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/client/protocol/search_message.h"
#include "kernel/testing/test_hex.h"

namespace protocol {
namespace {

// Numbers stand low byte first: ea07 is 0x07ea, the year 2026. A set has to be present, because
// the tolerance, the dates and the tracking flags travel only with one.
const std::string kCreateHex =
    "4700 47425200 0400 0200 0400 0100 0000"             // sets, code, cache, level, mode, flags
    "0100 00000010 4d00 6d00 0300 0200 0500 0100"        // one set, tolerance, its head
    "0100 0500 030000ff00 0100 4400"                     // its rule S11M, its field
    "1a00 0c00 ea07 0000 0200 0000 0100 0000"            // today, period, tracking
    "0200 2d00 2f00 0100 0000 0100 0000 0100 0000 5500"  // RuleEval to the flat types
    "0000 0100 0000 0100 0000 0100 0300 0700 0100"       // New Zealand to restricted set
    "0100 0300 0000 0000 0100 02000000 0000"             // default order, batch order
    "0100 0000 0100 0000 0600 0000 ffff 0100 4100"       // an element word
    "0100 0400 0000 0000 0000 0000 0000 0000 0100 0300 0100 0000"  // six lists
    "01000000 504f00 01000000 464e5500 01000000 3020205500 0100";

// The token that comes first in these bytes, with the text 42 ("B"), is tokens[1] after reading.
// The time limit is 88130000, which is 0x1388 or 5000.
const std::string kSearchHex =
    "01000000 01000000 00000000 88130000 14000000 0100 0300"
    "4200 0800 0100 0200 0100 0000 0100 10000000 0100 0400 0000 0000 00000000 0000"
    "0100 0300 0200 535400 6200 6300"
    "4100 0000 0000 0000 0000 0100 0000 00000000 0000 00080000 0100 0b00 ffff ffff 0000 00 00"
    "01000000 02000000 03000000 04000000 05000000 06000000 0500 0100"
    "0000 0100 0100 0000 0100 0100 474200 0200";
const Agreement kNewZealand = {DataSetKind::kNzl, false, {}};

// An empty record takes 1 + 4 + 4 + 2 = 11 bytes, the kEmptyRecordSize of fields.h.
const std::string kNoRecord = "00 00000000 00000000 0000";
const std::string kResultHex =
    "01000000 0200 0000 0100"
    "0100 0100 0100 0110 0300 5200 0100 0c00 42 0000 0100 0000"
    "01000000 0500 02000000 03000000 04000000 05000000 5a00" +
    kNoRecord + kNoRecord + "0100" + kNoRecord + "0100" +  // France
    kNoRecord + kNoRecord + "0000 0100 0100 0200" +        // a set
    "0100 0000" + kNoRecord +                              // forwarded
    kNoRecord + kNoRecord + "0000 0000 0000 0000" + "01000000" + kNoRecord + "0700";
// The list {2} stands for one suppression set that has two rules.
const Agreement kFrance = {DataSetKind::kFrx, true, {2}};

// The further arguments go to Read unchanged: none for a CreateMessage, an Agreement for a search,
// an Agreement and a size for a result. The bytes are gone on return, so what a test looks at
// afterwards must be held by the message.
template <typename Message, typename... Arguments>
KXStatus ReadHex(const std::string& hex, Message& message, const Arguments&... arguments) {
  const std::vector<uint8_t> bytes = FromHex(hex);
  ByteReader reader(bytes);
  return message.Read(reader, arguments...);
}

template <typename Message, typename... Arguments>
void ExpectWrittenAs(const std::string& hex, const Message& message,
                     const Arguments&... arguments) {
  ByteWriter writer;
  message.Write(writer, arguments...);
  // The expected text goes through FromHex and Hex as well, which drops the spaces that group its
  // fields and leaves both sides in one form.
  EXPECT_EQ(Hex(writer.View()), Hex(FromHex(hex)));
}

// Replaces the first occurrence only, and the spaces in the pattern must be those of the sample. A
// pattern that is not found makes replace throw std::out_of_range, so a test cannot go on with an
// unchanged message.
std::string Changed(std::string hex, std::string_view from, std::string_view to) {
  return hex.replace(hex.find(from), from.size(), to);
}

TEST(Messages, Create) {
  CreateMessage message;
  ASSERT_EQ(ReadHex(kCreateHex, message), 0);
  EXPECT_EQ(message.search_level, SearchLevel::kExtensive);
  EXPECT_EQ(message.search_mode, SearchMode::kEnhanced);
  // The sample sets these flags to 1 and the flags beside them to 0, so exchanging two neighbours
  // would show here.
  EXPECT_TRUE(message.EnhancePartSpent && message.NCOATracking && message.Certification &&
              message.PartPostcodeScan && message.DIDMatchesFull && message.RetainUnitFormat &&
              message.SplitCareOf && message.FormatCareOf && message.restricted_set &&
              message.SpecialOrgMatching);
  const SuppressionSet& set = message.suppression_sets.at(0);
  EXPECT_EQ(std::tuple(set.number, set.level, set.min_confidence, set.priority),
            std::tuple(3, 2, 5, 1));
  EXPECT_EQ(message.today, (KXDate{26, 12, 2026}));
  EXPECT_EQ(message.NamesTolerance, 3);
  EXPECT_EQ(message.default_order.at(0).element, (DDFElementCode{3, 0, 0, 1}));
  EXPECT_EQ(message.elements.street.at(0), (DDFElementCode{3, 1, 0}));
  EXPECT_EQ(message.secondary_info.Name(0), "U");
  ExpectWrittenAs(kCreateHex, message);
}

TEST(Messages, SearchWithItsLastTokenFirst) {
  SearchMessage message;
  ASSERT_EQ(ReadHex(kSearchHex, message, kNewZealand), 0);
  ASSERT_EQ(message.tokens.size(), 2u);
  EXPECT_EQ(message.tokens[0].Class(), TokenClass::kName);
  EXPECT_TRUE(message.tokens[0].marker_match);
  const Token& token = message.tokens[1];
  // Joins four fields in one check: text "B", filtered "b", bare "c" and the first word "ST". In
  // the bytes the word comes before the filtered and bare texts.
  EXPECT_EQ(token.text + token.filtered_text + token.bare_text + token.words.at(0).text, "BbcST");
  EXPECT_EQ(std::tuple(token.flags, token.index, token.line), std::tuple(8, 1, 2));
  EXPECT_EQ(token.postcode, PostcodeMark::kRecognised);
  EXPECT_EQ(std::tuple(message.time_limit, message.masks.premise_partial, message.box_types),
            std::tuple(5000u, 4u, 5));
  EXPECT_TRUE(message.no_unused_input && message.UniqueZipFormatOnly && message.hyphen_seen &&
              message.hyphen_removed);
  ExpectWrittenAs(kSearchHex, message, kNewZealand);

  // Makes a text of 120 letters B with its NUL. The reader must consume all of it and keep 95; if
  // it stopped at the 95th, the rest would be taken for the fields that follow.
  std::string long_text;
  for (int i = 0; i < 120; ++i) long_text += "42";
  ASSERT_EQ(ReadHex(Changed(kSearchHex, "4200", long_text + "00"), message, kNewZealand), 0);
  EXPECT_EQ(message.tokens[1].text, std::string(kLongestTokenText, 'B'));
}

TEST(Messages, Result) {
  ResultMessage message;
  ASSERT_EQ(ReadHex(kResultHex, message, kFrance, size_t{2}), 0);
  const Match& match = message.matches.at(0);
  EXPECT_EQ(message.status, ResultStatus::kToBeConfirmed);
  EXPECT_TRUE(message.flattened && message.redirected && match.needs_no_street);
  // The bytes 0110 0300 are 0x1001 and 3.
  EXPECT_EQ(std::tuple(match.unused.at(0).flags, match.unused[0].line), std::tuple(0x1001, 3));
  EXPECT_EQ(std::tuple(match.letters.at(0).number, match.letters[0].tag), std::tuple(12, 1));
  EXPECT_EQ(std::tuple(match.confidence, match.match_flags, match.check_flags, match.word_score),
            std::tuple(5, 2u, 5u, 90));
  EXPECT_EQ(message.suppression.at(0).value, 2);
  EXPECT_EQ(message.keys.at(0).value, 7);
  // The list is emptied, yet the whole of kResultHex is still expected, so Write must not depend
  // on finding entries in it.
  message.redirected_suppression.clear();
  ExpectWrittenAs(kResultHex, message, kFrance);
}

TEST(Messages, Lookup) {
  ExpectWrittenAs("313200 3300", LookupMessage{"12", "3"});
  ExpectWrittenAs("0200 07000000 00000000", LookupReply{{7, 0}});
}

TEST(Messages, ThatAreCutOrFalseAreRefused) {
  constexpr KXStatus kBad = transport::kMalformedMessage;
  CreateMessage create;
  SearchMessage search;
  ResultMessage result;
  // Tries each length from no bytes to one byte short of the whole. The spaces are removed first,
  // so that two digits are one byte and each cut falls between bytes. The message objects are used
  // again, so a refusal must not depend on a fresh one.
  auto each_cut = [&](const std::string& hex, auto read) {
    const std::string digits = Hex(FromHex(hex));
    for (size_t size = 0; size < digits.size(); size += 2)
      EXPECT_EQ(read(digits.substr(0, size)), kBad);
  };
  each_cut(kCreateHex, [&](const std::string& hex) { return ReadHex(hex, create); });
  each_cut(kSearchHex, [&](const std::string& hex) { return ReadHex(hex, search, kNewZealand); });
  each_cut(kResultHex,
           [&](const std::string& hex) { return ReadHex(hex, result, kFrance, size_t{2}); });

  // Each variant has a length that agrees with its bytes, 5 or 6, so the fields after the rule
  // stay in place and it is the rule itself that must be refused.
  for (const char* rule :
       {"0500 140000ff00", "0500 030000ff63", "0600 64030000ff00", "0600 030000ff0067"}) {
    EXPECT_EQ(ReadHex(Changed(kCreateHex, "0500 030000ff00", rule), create), kBad) << rule;
  }
  // The count becomes 0xffffffff. An entry needs at least one byte, so the few bytes left cannot
  // hold that many, and the reader must find this out before it makes room for them.
  EXPECT_EQ(ReadHex(Changed(kCreateHex, "01000000 504f00", "ffffffff 504f00"), create), kBad);
  EXPECT_EQ(
      ReadHex(Changed(kSearchHex, "01000000 01000000", "02000000 00000000"), search, kNewZealand),
      kBad);
  // Only one number changes, from 4 to 0x63 = 99, in the same two bytes.
  EXPECT_EQ(ReadHex(Changed(kSearchHex, "0100 0400 0000", "0100 6300 0000"), search, kNewZealand),
            kBad);
  // These are the bytes that Result reads without error; only the size passed to Read differs, 1
  // instead of 2, so the refusal comes from that argument.
  EXPECT_EQ(ReadHex(kResultHex, result, kFrance, size_t{1}), kBad);
}

}  // namespace
}  // namespace protocol
