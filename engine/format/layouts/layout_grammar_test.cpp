/*
 * Loads small layouts through a whole formatter and checks which items the line grammar makes of
 * them, how it names and sizes lines, and what it refuses. The fixture adds an element order and
 * two sets of extra data to the test elements before it creates the formatter. A test then calls
 * Load, which puts a new layout in place of the last one, and reads it through the FMTGet
 * functions or, as text, through Items.
 */
#include "engine/format/layouts/layout_grammar.h"

#include <gtest/gtest.h>

#include "engine/format/testing/test_address.h"
#include "engine/format/testing/test_formatter.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace format {
namespace {

// Building stands for two elements, so a line that names it gets both. GS12Rest has an element
// code within its name and must still give C11 alone.
constexpr char kRules[] = R"(ElementDefinitions=Nothing
+Building,P12,P11
+GS12Rest,C11
[Variation1]
DefaultItemOrder=O11,P12,P11&S11,L11,C11
)";

AddenzaFieldDef Field(const char* name, const char* description, const char* group = "",
                      uint32_t flags = 0) {
  AddenzaFieldDef field;
  field.name = name;
  field.description = description;
  field.group = group;
  field.flags = flags;
  return field;
}

class LineGrammar : public testing::Test {
 protected:
  LineGrammar() : formatter_(TestElements() + kRules) {
    AddenzaSetDef& grid = formatter_.addenza->sets.emplace_back();
    grid.code = "GBRGRD";
    // The text is in two pieces because a hex escape takes every hex digit that follows it: in one
    // piece the f of "font" would become part of the \x01.
    grid.description =
        "Grid\x01"
        "font=Narrow";
    grid.fields = {Field("East", "Easting", "G1"), Field("North", "", "G2"),
                   Field("Old", "", "", AddenzaFieldDef::kNotAvailable)};
    // A second set with the code of the first. Lookups stop at the first one, so GBRGRD.Later is
    // refused below although this set has the field.
    AddenzaSetDef& other = formatter_.addenza->sets.emplace_back();
    other.code = "GBRGRD";
    other.fields = {Field("Later", "")};
    EXPECT_EQ(formatter_.Create(), 0);
  }

  KXStatus Load(const std::vector<std::string>& lines, const std::string& keys = "") {
    // Each key in `keys` must bring its own line break, as AddressLine1 follows directly.
    std::string text = "AddressLineCount=" + std::to_string(lines.size()) + "\n" + keys;
    for (size_t i = 0; i < lines.size(); ++i) {
      text += "AddressLine" + std::to_string(i + 1) + "=" + lines[i] + "\n";
    }
    return formatter_.Load(text);
  }

  // "S11@1 L11@2-3": the items in their order with their lines, from 1; "=S11" when a line named
  // it.
  std::string Items() const {
    std::string text;
    for (const FMTLayoutItem& item : FMTGetLayoutItems(*formatter_.layout)) {
      if (!text.empty()) text += ' ';
      if ((item.flags & FMTLayoutItem::kNamed) != 0) text += '=';
      text += item.element.object == kLiteral ? '"' + item.literal + '"'
                                              : DDFElementToText(item.element);
      text += "@" + std::to_string(item.first_line + 1);
      if (!item.IsFixed()) text += "-" + std::to_string(item.last_line + 1);
    }
    return text;
  }

  const FMTLayoutLine& FirstLine() const { return formatter_.layout->lines[0]; }

  const TestKernel kernel_;
  TestFormatter formatter_;
};

TEST_F(LineGrammar, SpreadsElementsThatNoLineNames) {
  const struct {
    std::vector<std::string> lines;
    const char* items;
  } kCases[] = {
      {{"S11", "W20,L11"}, "=S11@1 =L11@2"},
      {{"", "", "L11", ""}, "O11@1-2 P12@1-2 P11@1-2 S11@1-2 =L11@3 C11@4"},
      {{"O11", "W30", "L11"}, "=O11@1 P12@2 P11@2 S11@2 =L11@3"},
      {{"O11", "", "...,S11", "L11"}, "=O11@1 P12@2-3 P11@2-3 =S11@3 =L11@4"},
      {{"W160,..."}, "O11@1 P12@1 P11@1 S11@1 L11@1 C11@1"},
      {{"O11", "", ">", "\"end\""}, "\"end\"@4 =O11@1 P12@2-3 P11@2-3 S11@2-3 L11@2-3 C11@2-3"},
      {{"C11", "<,...,P11"}, "=C11@1 O11@2 P12@2 =P11@2"},
      {{"C11", "<,P12"}, "=C11@1 O11@2 =P12@2"},
      {{"Building", "S11"}, "=P12@1 =P11@1 =S11@2"},
      {{"Nothing", "", "P12"}, "O11@2 =P12@3"},
      {{"S11", "", "GS12Rest"}, "=S11@1 O11@2 P12@2 P11@2 L11@2 =C11@3"},
      // The order has the postcode last.
      {{"", "C11", "L11"}, "O11@1 P12@1 P11@1 S11@1 =C11@2 =L11@3"},
      {{"", "C11", "", "S11", ""}, "O11@1 P12@1 P11@1 L11@1 =C11@2 =S11@4"},
      {{"P11", "", "C11", "<,>"}, "=P11@1 S11@2 L11@2 =C11@3 O11@4 P12@4 P11@4 S11@4 L11@4 C11@4"},
      {{"\"c/o \",N11"}, "\"c/o \"@1 =N11@1"},
      {{"P11", "", "\"in \",L11"}, "\"in \"@3 =P11@1 S11@2 =L11@3"},
      // A line of constant text is for nothing else.
      {{"S11", "\"in\"", "", "\"UK\""}, "\"in\"@2 \"UK\"@4 =S11@1 L11@3 C11@3"},
      {{"S11", "\"UK\""}, "\"UK\"@2 =S11@1"},
      {{"O11,...,\"in \",L11"}, "=O11@1 P12@1 P11@1 S11@1 \"in \"@1 =L11@1"},
      {{"GBRGRD.East", "U11,A11"}, "=D11@1 =U11@2 =A11@2"},
      // What is not in the order sends the rest above it, or else lets it go on below.
      {{"GBRGRD.East", "", "L11"}, "=D11@1 O11@2 P12@2 P11@2 S11@2 =L11@3"},
      {{"O11", "U11", "", ""}, "=O11@1 =U11@2 P12@3-4 P11@3-4 S11@3-4 L11@3-4 C11@3-4"},
      {{"", "U11", "", ""}, "O11@1 P12@1 P11@1 S11@1 L11@1 C11@1 =U11@2"},
      {{"", "S112", ""}, "O11@1 P12@1 P11@1 S11@1 L11@1 C11@1 =S112@2"},
      {{"S111", "S112", ""}, "=S111@1 =S112@2 L11@3 C11@3"},
  };
  for (const auto& test : kCases) {
    EXPECT_EQ(Load(test.lines), 0) << test.items;
    EXPECT_EQ(Items(), test.items);
  }
}

TEST(LineGrammarOfPostcodes, LeavesNoPartOfOneAlone) {
  TestFormatter formatter(TestElements() + "[Variation1]\nDefaultItemOrder=S11,L21&C11&C21,L11\n");
  const UFElementData data = TestAddress("S11=High^St; L21=Lea; C11=12395; C21=1022; L11=Ayr");
  // L21, C11 and C21 are joined in the order. Where a line names two of them, the third does not
  // go on to the empty line below by itself, so 1022 is missing; "..." brings it onto the same
  // line. Where only L21 is named, the other two move down together.
  EXPECT_EQ(formatter.Show("|L21,C11|", data), "High St|Lea 12395|Ayr");
  EXPECT_EQ(formatter.Show("|L21,C11,...", data), "High St|Lea 12395 1022 Ayr");
  EXPECT_EQ(formatter.Show("|L21|", data), "High St|Lea|12395 1022 Ayr");
}

TEST_F(LineGrammar, KeepsGroupsOfTheOrderTogether) {
  ASSERT_EQ(Load({""}), 0);
  const auto items = FMTGetLayoutItems(*formatter_.layout);
  // An empty line takes the whole order, so items 2 and 3 are P11 and S11, the pair that "&"
  // joins.
  EXPECT_EQ(items[2].flags, settings::kJoinsNext | FMTLayoutItem::kInPicklist);
  EXPECT_EQ(items[3].flags, settings::kJoinsPrevious | FMTLayoutItem::kInPicklist);
  ASSERT_EQ(Load({"S11#"}), 0);
  EXPECT_EQ(FMTGetLayoutItems(*formatter_.layout)[0].flags,
            kSubmittedElement | FMTLayoutItem::kNamed | FMTLayoutItem::kInPicklist);
}

TEST_F(LineGrammar, NamesLines) {
  // Without a T token, a line with a single element or extra data item has the description of that
  // one, two different items of one set have the set's, "Grid", and other mixtures have none. Of
  // two T tokens the first counts. Widths are 60 by default and stop at 32767. In the item list
  // S11 keeps an empty place among the groups but adds no hint.
  const struct {
    const char* line;
    const char* description;
    FMTLayoutLine::Kind kind;
    uint16_t width;
    const char* item_list;
  } kCases[] = {
      {"W30,S11", "Street", FMTLayoutLine::kPlain, 30, ""},
      {"S112,W0", "Street (Type)", FMTLayoutLine::kPlain, 0, ""},
      {"TAddress,S11,L11", "Address", FMTLayoutLine::kPlain, 60, ""},
      {"S11,L11,TPlace,TOther", "Place", FMTLayoutLine::kPlain, 60, ""},
      {"S11,L11,C11", "", FMTLayoutLine::kPlain, 60, ""},
      {"S11,...", "", FMTLayoutLine::kPlain, 60, ""},
      {"N11,W99999", "Surname", FMTLayoutLine::kNames, 32767, ""},
      {"A11", "Sorting code", FMTLayoutLine::kCodeText, 60, ""},
      {"U11", "", FMTLayoutLine::kUnplaced, 60, ""},
      {"GBRGRD.East", "Easting", FMTLayoutLine::kAddenza, 60, "group=G1;font=Narrow;"},
      {"gbrgrd.north", "GBRGRD.North", FMTLayoutLine::kAddenza, 60, "group=G2;font=Narrow;"},
      {"GBRGRD.East,GBRGRD.East.I", "Easting", FMTLayoutLine::kAddenza, 60,
       "group=G1,G1;font=Narrow;font=Narrow;"},
      {"GBRGRD.East,GBRGRD.North.n", "Grid", FMTLayoutLine::kAddenza, 60,
       "group=G1,G2;font=Narrow;font=Narrow;"},
      {"S11,GBRGRD.North", "", FMTLayoutLine::kAddenza, 60, "group=,G2;font=Narrow;"},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.line);
    ASSERT_EQ(Load({test.line}), 0);
    EXPECT_EQ(FMTGetLineDescription(*formatter_.layout, 0), test.description);
    EXPECT_EQ(FMTGetLineKind(*formatter_.layout, 0), test.kind);
    EXPECT_EQ(FMTGetLineWidth(*formatter_.layout, 0), test.width);
    EXPECT_EQ(FMTGetLineItemList(*formatter_.layout, 0), test.item_list);
  }
}

TEST_F(LineGrammar, RefusesWhatTheDataDoesNotHave) {
  for (const char* line :
       {"S11, L11", "Q11", "S91", "S113", "GBRGRD.West", "GBRGRD.Later", ".", "OTHERS.East", "?"}) {
    EXPECT_EQ(Load({line}), kInvalidLayout) << line;
    EXPECT_EQ(formatter_.layout, nullptr);
  }
  EXPECT_NE(kernel_.Log().find("GBRGRD.West"), std::string::npos);
  // A blank behind a comma is part of the token, so the log shows " L11" with it.
  EXPECT_NE(kernel_.Log().find("( L11: take out the blank"), std::string::npos);
}

TEST_F(LineGrammar, LeavesOutExtraDataThatIsNotInstalled) {
  // The set has this field but marks it as not available, so the line loads without an item for
  // it, and only the line's flags still tell that it was named.
  ASSERT_EQ(Load({"GBRGRD.Old,S11"}), 0);
  EXPECT_EQ(Items(), "=S11@1");
  EXPECT_EQ(FirstLine().flags, FMTLayoutLine::kHasAddenza | FMTLayoutLine::kAddenzaNotAvailable |
                                   FMTLayoutLine::kHasElements);
  EXPECT_TRUE(formatter_.layout->sets.empty());
}

TEST_F(LineGrammar, SurvivesEndlessLines) {
  // A line is cut at 255 characters: 63 times "S11," makes 252, and the three that remain are the
  // 64th S11.
  std::string elements;
  for (int i = 0; i < 10000; ++i) elements += "S11,";
  ASSERT_EQ(Load({elements}), 0);
  EXPECT_EQ(FMTGetLayoutItems(*formatter_.layout).size(), 64U);  // of 255 characters

  // 42 pairs make 252 characters, which are not cut. Each pair starts the order of six elements
  // again, so 400 such lines ask for up to 100800 items.
  std::string line;
  while (line.size() < 250) line += "<,C11,";
  EXPECT_EQ(Load(std::vector<std::string>(400, line)), kInvalidLayout);  // repeats all elements
}

}  // namespace
}  // namespace format
