#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/format/test_address.h"
#include "engine/format/test_formatter.h"
#include "kernel/test_kernel.h"

namespace format {
namespace {

using testing::ElementsAre;

constexpr char kSettings[] = R"([KXDefault]
Section=GBR
[GBR]
OrganisationLevels=1,1
+Organisation
PremiseLevels=1,2
+Building number,Building name
StreetLevels=1,1
+Street[Name[Type
PlaceLevels=1,1
+Town
PostcodeLevels=1,1
+Postcode
[Common]
PersonLevels=1,1
+Surname
VariationCount=1
Abbreviations=S11,E,Street,St
[Variation1]
DefaultItemOrder=N11,O11,P12,P11&S11,L11,C11
)";

constexpr char kLetter[] =
    "CountryBase=GBR GBN\n"
    "AddressLineCount=6\n"
    "AddressLine1=TName,N11\n"
    "AddressLine2=W30,O11\n"
    "AddressLine3=W20,...,S11\n"
    "AddressLine4=W30,L11\n"
    "AddressLine5=W10,C11\n"
    "AddressLine6=W20,GBRDEM.Units,GBRDEM.Area\n"
    "CapitaliseItem=L11\n"
    "AbbreviateItem=S11\n"
    "ElementSeparator={, }P11{, ^ }\n"
    "TerminateLines=Y\n"
    "LineTerminator={,}\n";

class LetterTest : public testing::Test {
 protected:
  LetterTest() : formatter_(kSettings) {
    AddenzaSetDef& set = formatter_.addenza->sets.emplace_back();
    set.code = "GBRDEM";
    set.fields = {{.name = "Units", .description = "Units"},
                  {.name = "Area", .description = "Area"}};
    AddenzaSetResult& result = formatter_.addenza->results.emplace_back();
    result.set = &set;
    result.lines = {{.values = {{&set.fields[0], "007"}, {&set.fields[1], "Rural"}}, .flags = 4}};
    EXPECT_EQ(formatter_.Create(), 0);
  }

  KXFAddr Format() {
    UFElementData data = TestAddress(
        "N11=Lopez; O11=Acme Ltd; P11=12; S11=High^Street; L11=Anytown; C11=AB1 2CD pos=100");
    const LL2DataRef reference;
    KXFAddr address;
    EXPECT_EQ(FMTDispatch(FMTFormatAddress{.instance = formatter_.instance.get(),
                                           .layout = formatter_.layout.get(),
                                           .data = &data,
                                           .references = {&reference, 1},
                                           .address = &address}),
              0);
    return address;
  }

  const TestKernel kernel_;
  TestFormatter formatter_;
};

std::vector<std::string> Texts(const KXFAddr& address) {
  std::vector<std::string> texts;
  for (const KXFAddr::Line& line : address.lines) texts.push_back(line.text);
  return texts;
}

TEST_F(LetterTest, HasSixLines) {
  ASSERT_EQ(formatter_.Load(kLetter), 0);
  const KXFAddr address = Format();
  EXPECT_THAT(Texts(address), ElementsAre("Lopez,", "Acme Ltd,", "12 High St,", "ANYTOWN,",
                                          "AB1 2CD,", "007, Rural"));
  EXPECT_EQ(address.warning, 0);
  ASSERT_EQ(address.addenza_lines.size(), 1U);
  EXPECT_EQ(address.addenza_lines[0].text, "007\x12Rural");
  EXPECT_EQ(address.addenza_lines[0].line, 5);
  EXPECT_EQ(address.addenza_flags, 4U);
}

TEST_F(LetterTest, SaysWhichLineIsCut) {
  ASSERT_EQ(formatter_.Load("044AddressLine4=W5\n" + std::string(kLetter), {}, "044"), 0);
  const KXFAddr address = Format();
  EXPECT_EQ(address.lines[3].text, "ANYTO");
  for (size_t line = 0; line < address.lines.size(); ++line) {
    EXPECT_EQ((address.lines[line].flags & KXFAddr::kTruncated) != 0, line == 3) << line;
  }
  EXPECT_EQ(address.warning, kTruncated);
}

}  // namespace
}  // namespace format
