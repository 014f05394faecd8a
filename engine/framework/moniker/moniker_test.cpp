/*
 * Checks the text form of monikers in both directions: encoding must give the very text that
 * callers hold, and decoding must give an equal value or a definite status. Cases that go both
 * ways start from OfType, pass through Encoded and come back through MonikerDecodeFull, so a field
 * lost on either way shows as a difference. Texts that the encoder would not write are built with
 * WithCheck. The shortening of search texts is tested by itself, without a moniker.
 */
#include "engine/framework/moniker/moniker.h"

#include <gtest/gtest.h>

#include "engine/framework/base/messages.h"
#include "engine/framework/moniker/moniker_address.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr size_t kRoom = 1024;

UFMoniker OfType(char type) {
  return {.header = {type, "GBR", 15, 3, 2026, 1, UFMonikerHeader::kBottom}};
}

std::string Encoded(const UFMoniker& moniker) {
  std::string text;
  EXPECT_EQ(MonikerEncode(moniker, kRoom, &text), 0);
  return text;
}

// The first character stands for the low six bits of the CRC over all that follows. With a
// matching one in front, a malformed body gets past the check and the case reaches the error it is
// about.
std::string WithCheck(const std::string& body) {
  const uint32_t sum = KXCrc32Update(0xFFFFFFFF, body.data(), body.size());
  return "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_."[sum & 63] + body;
}

// Callers keep monikers: these texts must never change.
TEST(Moniker, HasAFixedForm) {
  UFMoniker moniker = OfType('O');
  moniker.addresses = {{.positions = {131071 + 131072, 131071},
                        .range_text = "12",
                        .aliases = {{6, 1, 0, 15}, {4, 0, 0, 16}},
                        .entry_byte = 7}};
  moniker.text = "A";
  EXPECT_EQ(Encoded(moniker), "VOGBRDwPqBwECAgD..9IAALCD9AAABAAAAAAAMTIAB0EA");

  UFMonikerHeader header;
  ASSERT_EQ(MonikerDecode("3GBR", &header), 0);
  EXPECT_EQ(header, (UFMonikerHeader{.type = 'D', .country = "GBR"}));
}

TEST(Moniker, EveryTypeComesBack) {
  const UFMonikerAddress address{.positions = {5, 1 << 20, 0xFFFFFFF0},
                                 .range_text = "7a\x05",
                                 .aliases = {{3, 1, 2, 300}},
                                 .retained = {{1, 31, "c/o M\xFCller"}},
                                 .entry_byte = 200,
                                 .parents = {3, 4}};
  std::vector<UFMoniker> monikers = {OfType('O'), OfType('I'), OfType('M'), OfType('S'),
                                     OfType('T')};
  monikers[0].addresses = monikers[1].addresses = {address};
  monikers[0].text = monikers[3].text = "12 High Street";
  monikers[2].addresses = {address, {}, address};
  monikers[3].search_flags = 0x282;
  monikers[4].typedown_state = {8, 'a', 0, 0xFF};
  for (const UFMoniker& moniker : monikers) {
    UFMoniker back;
    ASSERT_EQ(MonikerDecodeFull(Encoded(moniker), &back), 0);
    EXPECT_EQ(back, moniker) << moniker.header.type;
  }
}

TEST(Moniker, LeavesOutWhatWouldComeBackAsSomethingElse) {
  UFMoniker moniker = OfType('O'), back;
  // Both aliases vanish without an error, while the retained text of 300 characters comes back cut
  // to 255.
  moniker.addresses = {{.positions = {1},
                        .aliases = {{19, 0, 0, 1}, {3, 0, 32, 1}},
                        .retained = {{0, 0, std::string(300, 'x')}}}};
  ASSERT_EQ(MonikerDecodeFull(Encoded(moniker), &back), 0);
  EXPECT_TRUE(back.addresses[0].aliases.empty());
  EXPECT_EQ(back.addresses[0].retained.at(0).text, std::string(255, 'x'));
}

TEST(Moniker, FitsItsRoomOrIsEmpty) {
  UFMoniker moniker = OfType('S');
  const size_t length = Encoded(moniker).size();
  std::string text;
  // The room must exceed the length of the text by one, and a failure leaves the text empty.
  EXPECT_EQ(MonikerEncode(moniker, length + 1, &text), 0);
  EXPECT_EQ(MonikerEncode(moniker, length, &text), kMonikerTooLong);
  EXPECT_EQ(text, "");
  // So long a search text is refused even with a room of 1024.
  moniker.text.assign(510, 'x');
  EXPECT_EQ(MonikerEncode(moniker, kRoom, &text), kMonikerTooLong);
  EXPECT_EQ(MonikerEncode(OfType('D'), kRoom, &text), kNotPossible);
}

TEST(Moniker, RefusesWhatIsNone) {
  // 4GBR differs from the accepted 3GBR only in its check character. The last case is read in
  // spite of a blank and a line break inside.
  const std::pair<std::string, KXStatus> cases[] = {
      {"", kBlankMoniker},
      {"4GBR", kMonikerCheckFailed},
      {".", kUnknownMonikerType},
      {WithCheck("XGBRAAAA"), kUnknownMonikerType},
      {WithCheck("OGBRAAAAAAAA..8-"), kMalformedMoniker},        // 65535 positions
      {WithCheck("MGBRAAAAAAAA..8-"), kMalformedMoniker},        // as many addresses
      {WithCheck("OGBRAAAAAAAAAAAA......"), kMalformedMoniker},  // parents
      {WithCheck("OGBR AA\nAA"), 0},
  };
  for (const auto& [text, status] : cases) {
    UFMoniker moniker;
    EXPECT_EQ(MonikerDecodeFull(text, &moniker), status) << text;
  }
}

TEST(Moniker, ShortensTheLongestTermsOfASearch) {
  const std::string a(100, 'a'), b(398, 'b');
  auto shorten = [](const std::string& text) { return ShortenedSearchText(text, 511); };
  // Three terms and two commas make 600 characters, 89 too many. Only the longest term is cut, to
  // 308 letters and a star: 100 + 1 + 309 + 1 + 100 = 511.
  EXPECT_EQ(shorten(a + "," + b + "," + a), a + "," + b.substr(0, 308) + "*," + a);
  // Here 685 of 1196 characters must go. Emptying the first term saves 398, and the second gives
  // the other 287 by shrinking to 110 letters and a star.
  EXPECT_EQ(shorten(b + "," + b + "," + b), "," + b.substr(0, 110) + "*," + b);
  EXPECT_EQ(shorten(std::string(600, ',')).size(), 511U);
}

}  // namespace
}  // namespace framework
