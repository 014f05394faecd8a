/*
 * Drives a whole tokeniser through its test helpers: Cut or Prepare takes a text and returns the
 * tokens as one string with "|" between them, and requests then read the block that this left
 * behind. The first tests cover cutting, its limits and the rebuilding of lines; the later ones
 * cover the input layout and the failures at start. A TestKernel has to exist before the
 * tokeniser, as the last test shows by leaving it out.
 */
#include <gmock/gmock.h>

#include "engine/tokeniser/testing/test_tokeniser.h"
#include "kernel/error.h"

namespace tokeniser {
namespace {

using testing::ElementsAre;

constexpr char kThreeLines[] =
    "InputLineCount=3\nInputLine1=P11,S00,#House\nInputLine2=L31,C11\nInputLine3=X11\n";

TEST(Cutting, MakesTokensOfWhatHasLettersOrDigits) {
  TestKernel kernel;
  TestTokeniser tokeniser;
  for (const TokenCase& row : std::initializer_list<TokenCase>{
           {"", ""},
           {" , - ", ""},
           {" 12 High Street ,-, Anytown,", "12 High Street|Anytown"},
           {"\"Rose House, High Street\",'The Green'", "Rose House|High Street|The Green"},
           {"12, A, High Street, B", "12 A|High Street|B"}}) {
    EXPECT_EQ(tokeniser.Cut(row.input), row.tokens);
  }
  // Here the letter joins a word without a digit, which the default tokeniser above refuses to do
  // with "High Street, B".
  EXPECT_EQ(TestTokeniser(DataSetKind::kGbr, "").Cut("Block, B"), "Block B");
}

TEST(Cutting, StopsAtItsLimits) {
  TestKernel kernel;
  TestTokeniser tokeniser;
  const TOKTokenBlock& block = tokeniser.instance->block;
  // A single word has no earlier place to be cut at, so its excess is lost and makes no second
  // token.
  EXPECT_EQ(tokeniser.Cut(std::string(10000, 'x')), std::string(kLongestText, 'x'));
  const std::string long_part = std::string(90, 'a') + " long note";
  EXPECT_EQ(tokeniser.Cut(long_part + ",Anytown"), std::string(90, 'a') + "|long note|Anytown");
  // Three tokens but two lines: the part that went on stays on the line it began on.
  EXPECT_EQ(block.line_count, 2);

  std::string text = "-,";
  for (int i = 0; i < 40; ++i) text += "two words,";
  tokeniser.Cut(text);
  // The dash is a filler and takes one of the places. The first split below brings the tokens to
  // the limit, so the second is refused and has to leave its token whole.
  EXPECT_EQ(block.tokens.size(), kMostTokens - 1);
  EXPECT_TRUE(TOKSplitToken(tokeniser.instance->block, {0, 3}));
  EXPECT_FALSE(TOKSplitToken(tokeniser.instance->block, {2, 3}));
  EXPECT_EQ(block.tokens[2].text, "two words");
}

TEST(Cutting, SplitsAndMovesKeepThePostcodeAndTheRawText) {
  TestKernel kernel;
  TestTokeniser tokeniser;
  TOKTokenBlock& block = tokeniser.instance->block;
  tokeniser.Prepare("\"Rose\" House,Anytown,AB1 2CD,Last");

  // "Anytown" has seven characters, so a split at 7 would leave nothing for the second token.
  EXPECT_FALSE(TOKSplitToken(block, {1, 7}));
  // The 4 counts in the text without quotes, yet the raw text has to be divided behind the closing
  // quote.
  ASSERT_TRUE(TOKSplitToken(block, {0, 4}));
  EXPECT_EQ(block.tokens[0].raw + "|" + block.tokens[1].raw, "\"Rose\"|House");
  EXPECT_EQ(block.postcode.token, 3u);
  TOKMoveTokenToEnd(block, 2);
  // Moving "Anytown" away from before the postcode shifts its index from 3 to 2; moving the
  // postcode itself then makes it the last of five, index 4.
  EXPECT_EQ(block.postcode.token, 2u);
  TOKMoveTokenToEnd(block, 2);
  EXPECT_EQ(block.postcode.token, 4u);
  EXPECT_THAT(tokeniser.Run<TOKBuildAddressLines>().lines,
              ElementsAre("Rose House", "Anytown", "AB1 2CD", "Last"));
}

TEST(Cutting, RebuildsTheLinesWithAnotherPostcode) {
  TestKernel kernel;
  TestTokeniser tokeniser;
  auto lines = [&](const char* postcode, bool replace, bool place) {
    return tokeniser.Run<TOKBuildAddressLines>(postcode, replace, place).lines;
  };
  tokeniser.Prepare("\"Rose House, -, High Street\",-,,Anytown AB1 2CE");
  // The commas in quotes come back as text, and the dashes and the empty line keep their places.
  EXPECT_THAT(lines("AB1 2CD", true, true),
              ElementsAre("Rose House,-,High Street", "-", "", "Anytown AB1 2CD"));
  EXPECT_EQ(lines("AB1 2CD", true, false).back(), "Anytown");
  EXPECT_EQ(lines("AB1 2CD", false, true).back(), "Anytown AB1 2CE");

  tokeniser.Prepare("High Street,Anytown,,");
  EXPECT_THAT(lines("AB1 2CD", true, true), ElementsAre("High Street", "Anytown", "AB1 2CD", ""));
  // Putting the same postcode back has to give the line exactly as typed, wherever brackets or a
  // dash stand.
  for (const char* line : {"Anytown (AB1 2CE)", "(AB1 2CE) Anytown", "Anytown - AB1 2CE"}) {
    tokeniser.Prepare(line);
    EXPECT_THAT(lines("AB1 2CE", true, true), ElementsAre(line));
  }
}

TEST(InputLayout, GivesEachLineItsElements) {
  TestKernel kernel;
  TestTokeniser tokeniser(DataSetKind::kGbr, kBritishRules, kThreeLines);
  const TOKTokenBlock& block = tokeniser.instance->block;

  EXPECT_EQ(tokeniser.Prepare("\"12,High Street\",Anytown AB12CD,GBR"),
            "P11,S11=12|P11,S11=High Street|C11,L31=Anytown|C11=AB1 2CD|(GBR)");
  EXPECT_TRUE(block.all_lines_in_layout);
  EXPECT_FALSE(block.layout_mismatch);
  const auto summary = tokeniser.Run<TOKSummariseLayout>();
  EXPECT_EQ(summary.before_premise, std::nullopt);
  EXPECT_EQ(summary.after_premise, 2u);
  EXPECT_EQ(summary.before_postcode_or_town, 1u);
  // A remark replaces the labels; without one they follow each other with nothing between, in
  // DescribeLine's order and not the layout's.
  EXPECT_THAT(tokeniser.Run<TOKDescribeInputLines>().descriptions,
              ElementsAre("House", "PostcodeTown or Country", "Country"));

  EXPECT_EQ(tokeniser.Prepare("PO Box 77,Anytown"), "B11=77|C11,L31=Anytown");
  // Four lines against a layout of three: "More" falls beyond it and may hold anything.
  EXPECT_EQ(tokeniser.Cut("12,,,More"), "P11,S11=12|More");
  EXPECT_FALSE(block.all_lines_in_layout);
  EXPECT_TRUE(block.layout_mismatch);
}

TEST(InputLayout, KeepsTheBarcodeLineOutOfTheSearch) {
  TestKernel kernel;
  TestTokeniser tokeniser(DataSetKind::kAus, "", "InputLineCount=2\nInputLine1=ausbar.ext52\n");
  // Both pieces in quotes belong to the barcode line, so the barcode gets its comma back and
  // neither piece reaches the tokens or the joined input.
  EXPECT_EQ(tokeniser.Cut("\"AB,12\",High Street"), "High Street");
  EXPECT_EQ(tokeniser.instance->block.barcode, "AB,12");
  EXPECT_EQ(tokeniser.instance->block.barcode_item, "AUSBAR.Ext52");
  EXPECT_EQ(tokeniser.instance->block.joined, "High Street");
}

TEST(InputLayout, RefusesWhatBreaksARule) {
  TestKernel kernel("LogErrors=Yes\n");
  // O11 has to stand alone on its line, and P11 shuts out P12 from there on. S11 needs no rule to
  // be refused twice, since a field used on one line is closed to later ones.
  const std::string rules = "SingleInputLineElement=O11\nInputElementRestriction=P11,P12\n";
  for (const TokenCase& row : std::initializer_list<TokenCase>{
           {"InputLine1=Q11", "invalid field: Q11"},
           {"InputLine1=S111", "'S111', input line 1, invalid format"},
           {"InputLine1=S21", "level doesn't exist"},
           {"InputLine1=S12", "item doesn't exist"},
           {"InputLine1=O11,S11", "may only appear on a line by itself"},
           {"InputLine1=S11\nInputLine2=S11", "'S11' cannot be configured on input line 2"},
           {"InputLine1=P11\nInputLine2=P12", "'P12' cannot be configured on input line 2"},
           {"InputLine1=AUSBAR.,S11", "must appear on a line by itself"},
           {"InputLine1=AUSBAR.\nInputLine2=AUSBAR.Ext67", "already specified"}}) {
    TestTokeniser tokeniser(DataSetKind::kGbr, rules,
                            "InputLineCount=2\n" + std::string(row.input));
    EXPECT_EQ(tokeniser.status, kInvalidInputItem) << row.input;
    EXPECT_THAT(kernel.Log(), testing::HasSubstr(std::string(row.tokens)));
  }
  EXPECT_EQ(TestTokeniser(DataSetKind::kGbr, "", "InputLineCount=100").status, 0);
  EXPECT_EQ(TestTokeniser(DataSetKind::kGbr, "", "InputLineCount=101").status, kTooManyInputLines);
}

TEST(Tokeniser, NeedsTheKernelAndItsCountryFile) {
  EXPECT_EQ(TestTokeniser().status, kKernelNotInitialised);
  const TestFolder empty;
  TestKernel kernel("ProgDir=" + empty.Path() + "\n");
  EXPECT_EQ(TestTokeniser().status, kNoCountryFile);
  EXPECT_STREQ(KXErrorText(kNoCountryFile), "Cannot find country.ini");

  empty.Write("country.ini", "[Euro postcodes]\nEuroPostcodeList=DEU\nDEUEuroPostcode=D\n");
  EXPECT_EQ(TestTokeniser().status, kBadCountryFile);
}

}  // namespace
}  // namespace tokeniser
