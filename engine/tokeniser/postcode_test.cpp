/*
 * Checks how postcodes and PO boxes are cut out of an address and rewritten. Most tests hand a
 * table of inputs to ExpectPrepared, which tokenises each, looks for boxes and then for the
 * postcode, and compares all tokens as one text. In that text | parts the tokens, C11= or B11=
 * names what was recognised, and brackets mark a consumed token. Tests of errors and of single
 * fields send their requests themselves, since the helper expects each request to succeed.
 */
#include "engine/tokeniser/testing/test_tokeniser.h"

namespace tokeniser {
namespace {

void ExpectPrepared(TestTokeniser&& tokeniser, std::initializer_list<TokenCase> rows) {
  // A failed ASSERT leaves only this function, but that is enough to keep the rows from running on
  // a tokeniser that did not open.
  ASSERT_EQ(tokeniser.status, 0);
  // The rows share one instance, so anything that one input leaves behind would show in the next.
  for (const TokenCase& row : rows) EXPECT_EQ(tokeniser.Prepare(row.input), row.tokens);
}

TEST(Postcode, IsCutOutAndRewritten) {
  // Declared first, here as in the other tests, so that it outlives the tokenisers.
  TestKernel kernel;
  // "AB12CD" also fits AANN?NAA, with the digit before CD missing; the expected "AB1 2CD" needs
  // the exact AAN?NAA to win. "()" is a consumed token whose text went to its neighbour, and "(()"
  // one that holds an opening bracket.
  ExpectPrepared(
      TestTokeniser(),
      {{"12 High Street Anytown AB12CD", "12 High Street Anytown|C11=AB1 2CD"},
       {"High Street,AB1 2CD Anytown", "High Street|C11=AB1 2CD|Anytown"},
       {"High Street,Anytown,(AB1 2CD)", "High Street|Anytown|(()|C11=AB1 2CD"},
       {"High Street,Anytown AB1,2CD", "High Street|Anytown|C11=AB1 2CD|()"},
       {"High Street,Anytown,ABI 2CD", "High Street|Anytown|C11=AB1 2CD"},
       {"High Street,Anytown,AB1", "High Street|Anytown|C11=AB1"},
       {"High Street,AB1 2CD,Unit AB3", "High Street|C11=AB1 2CD|Unit AB3"},
       // What lacks a character cannot be rewritten, even where a blank stands in its place.
       {"High Street,Anytown,AB1 2C", "High Street|Anytown|C11=AB1 2C"},
       {"High Street,Anytown,AB 2CD", "High Street|Anytown|C11=AB 2CD"},
       // The first token must be exact, and in a longer address is not asked.
       {"High Street ABI 2CD", "High Street ABI 2CD"},
       {"AB1 2CD,High Street,Anytown", "AB1 2CD|High Street|Anytown"},
       // Before street and town a postcode must be exact, and not stand between words.
       {"Firm,Flat G2,1st Floor,Anytown", "Firm|Flat G2|1st Floor|Anytown"},
       {"Firm,Anytown AB1 2CD,County,Europe", "Firm|Anytown|C11=AB1 2CD|County|Europe"},
       {"Farm,AB1 Bypass,Anytown", "Farm|AB1 Bypass|Anytown"},
       {"Firm,Unit AB3,Long Drive,Anytown", "Firm|Unit AB3|Long Drive|Anytown"},
       {"Firm,No 2,1st Floor,Anytown,AB1", "Firm|No 2|1st Floor|Anytown|C11=AB1"},
       {"High Street,ABI,2CD,Anytown,UK", "High Street|C11=AB1 2CD|()|Anytown|(UK)"},
       // A floor's number is no half of one.
       {"High Street,Anytown,AB1 3rd Floor 2CD", "High Street|Anytown|C11=AB1|3rd Floor 2CD"},
       {"High Street,Anytown,AB1 ZCD 2nd Floor", "High Street|Anytown|C11=AB1 ZCD|2nd Floor"},
       // A near miss does not hide the postcode behind it.
       {"Flat B2 1st Floor Anytown AB1 2CD", "Flat B2 1st Floor Anytown|C11=AB1 2CD"}});
}

TEST(Postcode, FollowsTheOptionsOfItsFormat) {
  TestKernel kernel;
  const std::string digits = "PostcodeFormats=1\nPostcodeFormat1=PAT:NNNNN\n";
  // The rules follow the line of the first format, so those that begin with + continue that
  // format, while the others are keys of their own.
  auto with = [&](const std::string& rules, DataSetKind kind = DataSetKind::kDeu) {
    return TestTokeniser(kind, digits + rules);
  };
  ExpectPrepared(with(""), {{"Weg,12345Stadt", "Weg|12345Stadt"}});
  ExpectPrepared(with("+MRG:YES"), {{"Weg,12345Stadt", "Weg|C11=12345|Stadt"}});
  ExpectPrepared(with("+CER:NONCERTONLY"), {{"Weg,12345", "Weg|12345"}});
  // Three digits are enough to be cut out here although five are asked for; two are not, and their
  // token stays whole.
  ExpectPrepared(with("+LOC:3"),
                 {{"Weg,123 Stadt", "Weg|123|Stadt"}, {"Weg,12 Stadt", "Weg|12 Stadt"}});
  ExpectPrepared(with("SearchPartialPostcodes=C21,1,2"), {{"Weg,12345", "Weg|C11=12345|C21=12"}});
  ExpectPrepared(with("PostcodeFindMultiples=Yes"),
                 {{"Weg,Ort 11111,22222", "Weg|Ort|C11=11111|C11=22222"}});
  // The number of a house is no end of a Dutch postcode.
  ExpectPrepared(
      TestTokeniser(DataSetKind::kNld, "PostcodeFormats=1\nPostcodeFormat1=PAT:NNNN?AA\n"),
      {{"Plein 1944 nr. 7,Stad", "Plein 1944 nr. 7|Stad"},
       {"Weg 7,1944 NR Stad", "Weg 7|C11=1944 NR|Stad"}});
  // One mistake is allowed, so four digits can pass for five. The lone B makes them a house
  // number, while Y may begin the name of a commune.
  ExpectPrepared(with("+MIS:1", DataSetKind::kFrx),
                 {{"Rue,1200 B", "Rue|1200 B"}, {"Rue,1200 Y", "Rue|C11=1200|Y"}});
  // The word Box keeps the same five digits from being cut that are cut behind Town.
  ExpectPrepared(with("+LOC:3\nPostcodeReject=Box,A", DataSetKind::kUsa),
                 {{"Road,Box 11111,123", "Road|Box 11111|123"},
                  {"Road,Town 11111,123", "Road|Town|C11=11111|123"}});
}

// No character of the text is a digit, so each step needs a repair, and 25 repairs with three
// choices each make 3^25, some 847 billion paths. Remembered states number at most 30 places in
// the pattern by 42 in the text by 25 counts of mistakes, or 31,500, for each count of
// substitutions. There is no match: 25 repairs settle at most 25 of the 30 elements.
TEST(Postcode, ManyAllowedMistakesTakeLittleTime) {
  TestKernel kernel;
  TestTokeniser tokeniser(DataSetKind::kGbr, "PostcodeFormats=1\nPostcodeFormat1=PAT:" +
                                                 std::string(30, 'N') + "\n+MIS:25");
  EXPECT_EQ(tokeniser.Prepare("Road,x" + std::string(40, '?')), "Road|x" + std::string(40, '?'));
}

TEST(Postcode, BadPatternsAreErrors) {
  TestKernel kernel;
  for (const char* format : {"PAT:NX", "PAT:N\\", "PAT:NN\n+OUT:NX"}) {
    TestTokeniser tokeniser(DataSetKind::kGbr,
                            std::string("PostcodeFormats=1\nPostcodeFormat1=") + format);
    tokeniser.Cut("12");
    // Sent without Run, which would report the expected error as a failure.
    TOKLocatePostcode locate{tokeniser.instance.get()};
    EXPECT_EQ(TOKDispatch(locate), kInvalidPostcodeFormat) << format;
  }
}

// An instance made from the data set alone can check a postcode but not tokenise. "ab12cd" is
// found without being changed, and "ZZ1 2CD" fits a pattern but has no area among AB, EH and G.
// "Abbey Road" shows that a known area does not depend on a postcode being found.
TEST(Postcode, IsCheckedByALightInstance) {
  TestKernel kernel;
  const auto data_set = settings::OpenSettings(SampleSettings(kBritishRules));
  TOKCreateInstance create{data_set.get()};
  ASSERT_EQ(TOKDispatch(create), 0);
  for (const TokenCase& row :
       std::initializer_list<TokenCase>{{"ab12cd", "found area ab12cd"},
                                        {"ABI 2CD", "found changed area AB1 2CD"},
                                        {"ZZ1 2CD", "ZZ1 2CD"},
                                        {"Abbey Road", "area Abbey Road"}}) {
    TOKCheckPostcode check{create.instance.get(), std::string(row.input), 1, 1};
    ASSERT_EQ(TOKDispatch(check), 0);
    EXPECT_EQ(std::string(check.found ? "found " : "") + (check.changed ? "changed " : "") +
                  (check.known_area ? "area " : "") + check.postcode,
              row.tokens);
  }
  TOKTokenise tokenise{create.instance.get(), "High Street"};
  EXPECT_EQ(TOKDispatch(tokenise), kNoCountryFile);
}

TEST(PoBox, BecomesItsNumber) {
  TestKernel kernel;
  // The description must begin and end at a word, or "Depo Box" and "PO Boxer" would count. It may
  // run over a comma, and without a number it stays as the text of the box.
  ExpectPrepared(TestTokeniser(), {{"P.O. Box 77", "B11=77"},
                                   {"PO Box 12 345,Anytown", "B11=12345|Anytown"},
                                   {"PO Box 77 12 High Street", "B11=77|12 High Street"},
                                   {"PO Box 7 12395", "B11=7|12395"},
                                   {"Sales pobox77 Anytown", "Sales|B11=77|Anytown"},
                                   {"Sales Post,Office Box 7", "Sales|(Post)|B11=7"},
                                   {"PO Box,Anytown", "B11=PO Box|Anytown"},
                                   {"PO Boxer Road", "PO Boxer Road"},
                                   {"Depo Box 7", "Depo Box 7"}});
}

TEST(PoBox, FollowsTheOptionsOfItsFormat) {
  TestKernel kernel;
  auto with = [](const std::string& rules) {
    return TestTokeniser(DataSetKind::kAus,
                         "POBoxFormats=1\nPOBoxFormat1=DES:Locked Bag\n" + rules);
  };
  ExpectPrepared(with("+PAT:+d\n+ALL:No"), {{"Sales Locked Bag 7", "Sales Locked Bag 7"}});
  ExpectPrepared(with("+PAT:+d\n+OPT:Yes"), {{"Locked Bag", "B11="}});
  // One mistake covers a letter too few, one too many or a wrong one; "Loked Bog" has two and
  // stays uncut.
  ExpectPrepared(with("+PAT:+d\n+MIS:1"), {{"Loked Bag 7", "B11=7"},
                                           {"Lockked Bag 7", "B11=7"},
                                           {"Locked Bog 7", "B11=7"},
                                           {"Locked Bags 7", "B11=7"},
                                           {"Loked Bog 7", "Loked Bog 7"}});
  ExpectPrepared(with("+PAT:++(++a)+d++[a(\\-d)]"),
                 {{"Locked Bag W12-3a Town", "B11=W12-3a|Town"}});

  // The box gets its element from the format, B12 in place of B11, and the second tag sets the
  // second bit, hence 2. The flags are compared whole, so an additional one would fail the test.
  TestTokeniser bags = with("+PAT:+d\n+OLT:B12");
  bags.Prepare("Locked Bag");
  EXPECT_EQ(bags.instance->block.box_types, 2);
  EXPECT_EQ(bags.instance->block.tokens[0].flags,
            0x1000 | TokenFlags::kBox | TokenFlags::kBoxWithoutNumber);
}

}  // namespace
}  // namespace tokeniser
