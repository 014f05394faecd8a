/*
 * Checks the bars or characters that the Australian, British, Singaporean and Dutch sets give for
 * an address. Addresses are written as short texts that TestAddress turns into element data, and
 * some get a run of house numbers added by hand; AnswerOf then answers one set and returns its
 * status and values. Two outcomes are kept apart: an address that lacks a needed part may give an
 * empty value with status 0, while content that can't be encoded gives kBuiltinSetFailed.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "engine/format/addenza/testing/test_builtin_set.h"
#include "engine/format/testing/test_address.h"

namespace {

using addenza::kAUSBAR;
using addenza::kBuiltinSetFailed;
using addenza::kGBRBAR;
using addenza::kNLDBAR;
using addenza::kSGFBAR;
using format::TestAddress;
using testing::ElementsAre;
using testing::IsEmpty;

// An address with the delivery point identifier and what the customer wants to find in the barcode.
UFElementData AustralianAddress(uint32_t identifier, const std::string& information = {}) {
  const std::string code = kernel::Format("%08X", identifier);
  // Byte 50 is the letter P, and the identifier follows it as eight hex digits: 56439111 becomes
  // 50035D3147.
  UFElementData data =
      TestAddress("P11=14 pos=3 anc=50" + code + "; C11=2998 pos=1 anc=4C00000001");
  UFAddElement(data, {datafiles::kFinding, 0, 0}, information);
  return data;
}

// A symbol is three bars read as a number in base 4. Behind the opening 13, the bars 010 110 301
// are 4, 16 + 4 = 20 and 48 + 1 = 49; the parity is 312 101 311 322, just before the closing 13.
TEST(AustralianBarcode, HasTheBarsOfThePostOffice) {
  // Its worked example: the symbols 4 20 49 37 49 38 23 get the parity 54 17 53 58.
  EXPECT_EQ(AnswerOf(kAUSBAR, AustralianAddress(39549554)).values[0],
            "1301011030121130121211331210131132213");
}

// Not published: these bars were drawn by an independent encoder.
TEST(AustralianBarcode, HasBarsForEveryCharacter) {
  EXPECT_EQ(AnswerOf(kAUSBAR, AustralianAddress(96184209)).values[0],
            "1301013020012211020030320032121231213");
  EXPECT_EQ(AnswerOf(kAUSBAR, AustralianAddress(56439111, "ABA 9")).values[1],
            "1312301220111030010101000001000003322331012100033113");
  // Each text has ten characters of three bars, which start at the 23rd bar: A is 000, B is 001, C
  // is 002. Together the texts cover both cases of the letters, the digits, the space and #; the
  // row of x only fills up the last one.
  const std::pair<const char*, const char*> cases[] = {
      {"ABCDEFGHIJ", "1320021220111030010101000001002010011012020021022100323111222021313"},
      {"KLMNOPQRST", "1320021220111030010101101102110111112120121122200201303031333321013"},
      {"UVWXYZ0123", "1320021220111030010101202210211212220221222300301302303231012301213"},
      {"456789abcd", "1320021220111030010101310311312320321322023030031032310312020000213"},
      {"efghijklmn", "1320021220111030010101033103113123130131132133203213331121330233113"},
      {"opqrstuvwx", "1320021220111030010101223230231232233303313323330331321021130011213"},
      {"yz #xxxxxx", "1320021220111030010101332333003013331331331331331331302311120121113"},
  };
  for (const auto& [information, bars] : cases) {
    EXPECT_EQ(AnswerOf(kAUSBAR, AustralianAddress(56439111, information)).values[2], bars);
  }
}

TEST(AustralianBarcode, LeavesOutInformationThatIsTooLong) {
  // Eight characters are too many for the second value, which stays as it is without information,
  // but they fit into the third. Fifteen fit into neither, so they are left out before the ! could
  // make the answer fail.
  const BuiltinAnswer without = AnswerOf(kAUSBAR, AustralianAddress(56439111));
  const BuiltinAnswer with_8 = AnswerOf(kAUSBAR, AustralianAddress(56439111, "ABCD1234"));
  EXPECT_THAT(with_8.values,
              ElementsAre(without.values[0], without.values[1], testing::SizeIs(67)));
  EXPECT_NE(with_8.values[2], without.values[2]);
  EXPECT_EQ(AnswerOf(kAUSBAR, AustralianAddress(56439111, "!much too long!")), without);
}

TEST(AustralianBarcode, NeedsAnIdentifierAndCharactersWithBars) {
  // In order: no identifier, one of seven digits, one of nine, then a hyphen in information that
  // fits the second value and in information that only the third has room for.
  for (const UFElementData& address :
       {TestAddress("P11=14; C11=2998"), AustralianAddress(1234567), AustralianAddress(123456789),
        AustralianAddress(56439111, "A-B"), AustralianAddress(56439111, "A-B-C-D")}) {
    EXPECT_EQ(AnswerOf(kAUSBAR, address).status, kBuiltinSetFailed);
  }
}

TEST(AustralianBarcode, TakesTheIdentifierOfTheChosenMemberOfARun) {
  UFElementData data = TestAddress("C11=2998 pos=1");
  LL2Level& run = datafiles::AddTestRange(data, {datafiles::kPremise, 0, 0}, 2, 2, 2);
  // There is one P entry for each member of the run 2, 4, in the same order: 0x035D34C7 is
  // 56440007 and 0x05BB9F11 is 96182033. Until psMatch names a member, nothing says which entry
  // applies.
  run.ancillary = {'P', 0x03, 0x5D, 0x34, 0xC7, 'P', 0x05, 0xBB, 0x9F, 0x11};
  EXPECT_EQ(AnswerOf(kAUSBAR, data).status, kBuiltinSetFailed);
  run.range.items[0].psMatch = "4";
  EXPECT_EQ(AnswerOf(kAUSBAR, data), AnswerOf(kAUSBAR, AustralianAddress(96182033)));
}

// Gives the value, or the status as text if it isn't 0, so that one comparison of strings covers
// both. An expected empty string therefore also means status 0.
std::string BritishValue(const std::string& postcode, int suffix) {
  const BuiltinAnswer answer = AnswerOf(
      kGBRBAR,
      TestAddress("P11=1 pos=2 anc=" + kernel::Format("%02X", suffix) + "; C11=" + postcode));
  return answer.status == 0 ? answer.values[0] : std::to_string(answer.status);
}

TEST(BritishBarcode, EndsInTheCheckCharacterOfThePostOffice) {
  EXPECT_EQ(BritishValue("SN3 4RD", 1), "SN34RD1AK");  // its worked example
  // Checked with an independent encoder.
  EXPECT_EQ(BritishValue("SW1A 1AA", 27), "SW1A1AA2AM");
  // Each digit goes with 26 letters: 1 is 1A, 27 is 2A, and 234 = 9 * 26 is 9Z, the last suffix
  // there is.
  EXPECT_EQ(BritishValue("LE2 8HS", 234), "LE28HS9Z9");
  EXPECT_EQ(BritishValue("BX1 1LT", 1), "BX11LT1AI");
}

TEST(BritishBarcode, NeedsPostcodeAndSuffix) {
  EXPECT_EQ(BritishValue("", 1), "");
  EXPECT_EQ(BritishValue("SW1A 1AA", 0), "");
  EXPECT_EQ(BritishValue("SW1\xC0 1AA", 1), std::to_string(kBuiltinSetFailed));
  EXPECT_EQ(BritishValue("SW1A 1AA", 235), std::to_string(kBuiltinSetFailed));  // behind 9Z
  EXPECT_THAT(AnswerOf(kGBRBAR, TestAddress("C11=SW1A 1AA")).values, ElementsAre(IsEmpty()));
}

// With 0-9 and A-Z laid out in six rows of six, the rows of the digits 1 to 6 add up to 7 and
// their columns to 21. Modulo 6 this leaves row 1 and column 3, where the 2 stands.
TEST(SingaporeanBarcode, IsThePostcodeWithItsCheckCharacter) {
  EXPECT_THAT(AnswerOf(kSGFBAR, TestAddress("C11=123456")).values, ElementsAre("1234562"));
  EXPECT_THAT(AnswerOf(kSGFBAR, TestAddress("C11=1234")).values, ElementsAre(IsEmpty()));
  EXPECT_THAT(AnswerOf(kSGFBAR, TestAddress("P11=1")).values, ElementsAre(IsEmpty()));
}

TEST(DutchBarcode, JoinsPostcodeAndHouse) {
  // An addition follows the house number behind an X and is cut to six characters, so zijhuis
  // becomes zijhui. A lone hyphen is passed over, and the second number of 12/14 is dropped. Level
  // 2 of the premise plays no part.
  const std::pair<const char*, const char*> cases[] = {
      // Examples of the post office.
      {"B11=30250; C11=2500 GG", "2500GG30250"},
      {"B11=80430; C11=2130 VA", "2130VA80430"},
      {"P11=156^2; C11=1231 GF", "1231GF156X2"},
      {"P11=13^hs; C11=1231 FZ", "1231FZ13Xhs"},
      // Our own.
      {"P21=Kamer^3; P11=12; C11=1234 AB", "1234AB12"},
      {"P11=12345^zijhuis; C11=1234 AB", "1234AB12345Xzijhui"},
      {"P11=12a; C11=1234 AB", "1234AB12Xa"},
      {"P11=12/14; C11=1234 AB", "1234AB12"},
      {"P11=12^-^bis; C11=1234 AB", "1234AB12Xbis"},
      {"P11=AB^7; C11=1234 AB", "1234ABABX7"},
      {"P11=12; C11=1234", ""},
      {"C11=1234 AB", ""},
  };
  for (const auto& [address, value] : cases) {
    EXPECT_THAT(AnswerOf(kNLDBAR, TestAddress(address)).values, ElementsAre(value)) << address;
  }
  EXPECT_EQ(AnswerOf(kNLDBAR, TestAddress("P11=12; C11=1234ABC")).status, kBuiltinSetFailed);
}

TEST(DutchBarcode, KeepsAnAdditionTypedForAMemberOfARun) {
  UFElementData data = TestAddress("C11=1234 AB pos=1");
  LL2Range& run = datafiles::AddTestRange(data, {datafiles::kPremise, 0, 0}, 2, 2, 9).range;
  EXPECT_THAT(AnswerOf(kNLDBAR, data).values, ElementsAre(IsEmpty()));
  // The run goes from 2 to 18 in steps of 2. The typed text counts, not just the member 12 that it
  // falls on, or the a would be lost.
  run.items[0].psMatch = "12a";
  EXPECT_THAT(AnswerOf(kNLDBAR, data).values, ElementsAre("1234AB12Xa"));
  run.items[0].psMatch = "12";
  run.items[0].ptTag.Add().sTagData = datafiles::TestText("\a^bis");  // all members have it
  EXPECT_THAT(AnswerOf(kNLDBAR, data).values, ElementsAre("1234AB12Xbis"));
}

}  // namespace
