/*
 * Checks how layouts are built from keys, by loading small sections against the rules in kRules
 * and looking at the spec that comes out. LayoutKeysTest has a fresh formatter for each test, and
 * its tests find items by element code through Item. The data set's own layouts are tested apart
 * from it, because their additional sets are named when the formatter is constructed. Refusals are
 * checked by their status, by the missing layout and by the text in the kernel's log.
 */
#include "engine/format/layouts/layout_loader.h"

#include <gtest/gtest.h>

#include "engine/format/testing/test_formatter.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace format {
namespace {

// The first variation has different texts where a test must tell which key was used: ", " between
// elements, "; " with retention, "." at line ends. [TSTNAM] and [TSTORG] have the same number of
// lines, so that neither wins by length.
constexpr char kRules[] = R"(VariationCount=2
Abbreviations=S11,E,Street,St
ElementDefinitions=Building,P12,P11
[Variation1]
Comment=Usual
LocalCountryName=Testland
DefaultItemOrder=O11,P12,P11&S11,L11,C11,C21
ElementSeparator={, }P11{, ^ }
RetentionElementSeparator={; }
LineTerminator={.}
EvenFill=Yes
ConditionalFormats=P12;LONG;P11?;O11;0
+L11;;;C11;0
BaseLayout=Plain
[Plain]
AddressLineCount=2
AddressLine2=L11
[TSTNAM]
AddressLineCount=3
AddressLine1=N11
AddressLine2=P11,S11
[TSTORG]
AddressLineCount=3
AddressLine1=O11
AddressLine2=S11,P11
[Variation2]
Comment=Short
AddressLineCount=1
AddressLine1=S11
)";

std::string Joined(std::string_view first, std::string_view second) {
  return std::string(first).append(second);
}

class LayoutKeysTest : public testing::Test {
 protected:
  LayoutKeysTest() : formatter_(TestElements() + kRules) { EXPECT_EQ(formatter_.Create(), 0); }

  KXStatus Load(const std::string& keys, FMTPurpose purpose = FMTPurpose::kAddress,
                const std::string& prefix = "") {
    return formatter_.Load(keys, purpose, prefix);
  }
  const FMTLayoutSpec& Layout() const { return *formatter_.layout; }
  // The item that shows the element.
  const FMTLayoutItem& Item(const char* code) const {
    // The lookup leaves conditions aside. EXPECT_TRUE does not end the test, so for a missing
    // element index stays 0 and the first item is returned; later failures of that test then say
    // little.
    DDFElementCode element;
    DDFParseElement(code, element);
    uint16_t index = 0;
    EXPECT_TRUE(FMTLayoutShowsElement(Layout(), element, false, &index)) << code;
    return Layout().items.at(index);
  }

  // Declared before the formatter, hence constructed before it and destroyed after it.
  const TestKernel kernel_;
  TestFormatter formatter_;
};

TEST_F(LayoutKeysTest, ReadsSingleValues) {
  ASSERT_EQ(Load("AddressLineCount=1\nAddressLine1=S11\n"), 0);
  EXPECT_EQ(FMTGetLayoutComment(Layout()), "Usual");
  EXPECT_EQ(Layout().LocalCountryName, "Testland");
  EXPECT_EQ(Layout().VerifyInputRetain, 'E');
  EXPECT_EQ(Layout().MultiValueDPSeparator, '|');
  EXPECT_FALSE(Layout().retention);
  // "St" comes from Abbreviations at the head of kRules, which serves a layout that has none of
  // its own.
  ASSERT_NE(Layout().abbreviations, nullptr);
  EXPECT_EQ(Layout().abbreviations->at(0).shortText, "St");

  ASSERT_EQ(Load("AddressLineCount=1\nCDFVariation=2\nMultiValueDPSeparator=A\n"
                 "SubPremiseFormat=separate\nConditionalFormat=long\nVerifyInputRetain=No\n"
                 "Abbreviations=S11,,Rd,Road\n+S11,M,The Avenue,Av\n"
                 "CharacterSubstitutions=#,No.\n"),
            0);
  EXPECT_EQ(FMTGetLayoutComment(Layout()), "Short");
  EXPECT_EQ(FMTGetLayoutVariation(Layout()), 1);
  EXPECT_EQ(Layout().VerifyInputRetain, 'A');
  EXPECT_EQ(Layout().MultiValueDPSeparator, '|');
  // No key asks for retention by name here; SubPremiseFormat=separate brings it.
  EXPECT_TRUE(Layout().retention);
  EXPECT_EQ(Layout().ConditionalFormat, "LONG");
  // The entry from the second line comes first, so the list does not keep the order of the keys.
  EXPECT_EQ(Layout().abbreviations->at(0).longText, "The Avenue");
  EXPECT_EQ(Layout().abbreviations->at(1).shortText, "Rd");
  EXPECT_EQ(Layout().substitutions->at('#'), "No.");
}

TEST_F(LayoutKeysTest, PrefersKeysWithThePrefix) {
  const std::string keys =
      "AddressLineCount=2\nAddressLine1=S11\nPicklistAddressLine1=W160,...\nComment=Both\n"
      "PicklistUseExtendedRetention=Yes\n";
  ASSERT_EQ(Load(keys, FMTPurpose::kPicklist, "Picklist"), 0);
  EXPECT_EQ(FMTGetLineWidth(Layout(), 0), 160);
  EXPECT_EQ(FMTGetLayoutComment(Layout()), "Both");
  EXPECT_FALSE(Layout().retention);  // the variation has none in pick lists
  ASSERT_EQ(Load(keys), 0);
  EXPECT_EQ(FMTGetLineWidth(Layout(), 0), 60);
}

TEST_F(LayoutKeysTest, JoinsElementsAsTheLayoutOrTheDataSetSays) {
  // The second row has no braces, so the data set's text stays. In the fourth the layout's general
  // key beats the data set's text for retention, which the fifth shows by itself.
  // SubPremiseFormat=S finds no text for its form and falls back to the one for retention. In the
  // last, a terminator of nine characters comes out with seven.
  const struct {
    const char* keys;
    const char* separator;
    const char* terminator;
  } kCases[] = {
      {"", ", ", ""},
      {"ElementSeparator=, \n", ", ", ""},
      {"ElementSeparator={ - }\nTerminateLines=Yes\n", " - ", "."},
      {"UseExtendedRetention=Yes\nElementSeparator={ - }\n", " - ", ""},
      {"UseExtendedRetention=Yes\n", "; ", ""},
      {"SubPremiseFormat=P\nPrependElementSeparator={/}\n", "/", ""},
      {"SubPremiseFormat=S\n", "; ", ""},
      {"SeparateElements=No\nTerminateLines=Yes\nLineTerminator={123456789}\n", "", "1234567"},
  };
  for (const auto& test : kCases) {
    ASSERT_EQ(Load(std::string("AddressLineCount=1\nAddressLine1=P11,S11\n") + test.keys), 0);
    EXPECT_EQ(FMTGetLayoutElementSeparator(Layout()), test.separator) << test.keys;
    EXPECT_EQ(FMTGetLayoutLineTerminator(Layout()), test.terminator) << test.keys;
  }
}

TEST_F(LayoutKeysTest, ChangesTheItemsThatAreMeant) {
  ASSERT_EQ(Load("AddressLineCount=4\nAddressLine4=C11,S112\nCapitaliseItem=Building L\n"
                 "LowerCaseItem=S112\nAbbreviateItem=S11,O\nExcludeItem=C11,L11,S112\n"
                 "TerminateLines=Yes\nLineTerminator={,}C{.*;} S112{^!}\n"
                 "ElementExtras=C11{(\xAC)} O{@@[^]}\n"),
            0);
  // The order's first entries flow over three lines; L11 is left out, because no line names it.
  EXPECT_EQ(Layout().items.size(), 6U);
  EXPECT_TRUE(Item("P12").flags & FMTLayoutItem::kCapitals);
  EXPECT_FALSE(Item("O11").flags & FMTLayoutItem::kCapitals);
  EXPECT_TRUE(Item("O11").flags & FMTLayoutItem::kAbbreviate);
  EXPECT_EQ(Item("O11").repeat, 2);
  EXPECT_EQ(Joined(Item("O11").prefix, Item("O11").suffix), "[]");
  // P11{, ^ } in the data set's ElementSeparator gives ", " before and a blank after, hence two
  // blanks in the joined text.
  EXPECT_EQ(Joined(Item("P11").separator_before, Item("P11").separator_after), ",  ");
  EXPECT_EQ(Joined(Item("C11").terminator_before, Item("C11").terminator_after), ".;");
  EXPECT_EQ(Joined(Item("C11").prefix, Item("C11").suffix), "()");
  const FMTLayoutItem& type = Layout().items.back();
  EXPECT_EQ(type.element.item, 1);
  EXPECT_TRUE(type.flags & FMTLayoutItem::kSmallLetters);
  EXPECT_FALSE(Item("S11").flags & FMTLayoutItem::kSmallLetters);  // meant was the type alone
  EXPECT_EQ(type.terminator_after, "!");

  ASSERT_EQ(Load("AddressLineCount=1\nAddressLine1=C11\nElementExtras=C11{(^)}\n"), 0);
  EXPECT_EQ(Joined(Item("C11").prefix, Item("C11").suffix), "");  // nothing stands beside it
}

TEST_F(LayoutKeysTest, KeepsTheRulesOfOtherLayouts) {
  ASSERT_EQ(Load("AddressLineCount=2\nSeparateElements=No\nTerminateLines=Yes\n"), 0);
  EXPECT_FALSE(Layout().variation->evenFill);  // no line has a fixed item
  ASSERT_EQ(Load("AddressLineCount=2\nAddressLine2=C11\n"), 0);
  // This value would show a shared variation: the loader clears evenFill but does not set it, so
  // the first layout's false would still be here. The other two are written afresh for each
  // layout.
  EXPECT_TRUE(Layout().variation->evenFill);
  EXPECT_TRUE(Layout().variation->separateElements);
  EXPECT_FALSE(Layout().variation->terminateLines);
}

TEST_F(LayoutKeysTest, FindsWhatConditionsShowInstead) {
  const DDFElementCode house_name{datafiles::kPremise, 0, 1}, place{datafiles::kPlace, 0, 0};
  DDFElementCode target;
  // Without ConditionalFormat the entry for P12 is dropped, as its word is LONG, and no mapping is
  // found. The entry for L11 has no word and stays, so L11 counts as shown by C11, the item at 0,
  // once conditions are followed.
  ASSERT_EQ(Load("AddressLineCount=1\nAddressLine1=C11,O11\n"), 0);
  EXPECT_FALSE(FMTFindConditionalMapping(Layout(), house_name, &target));
  EXPECT_FALSE(FMTLayoutShowsElement(Layout(), place, false));
  uint16_t index = kAnyElement;
  EXPECT_TRUE(FMTLayoutShowsElement(Layout(), place, true, &index));
  EXPECT_EQ(index, 0);
  ASSERT_EQ(Load("AddressLineCount=1\nConditionalFormat=x long\n"), 0);
  ASSERT_TRUE(FMTFindConditionalMapping(Layout(), house_name, &target));
  EXPECT_EQ(target.object, datafiles::kOrganisation);
}

TEST_F(LayoutKeysTest, CopiesForPickListsWithoutThePickedElements) {
  ASSERT_EQ(Load("AddressLineCount=1\nAddressLine1=...\n"), 0);
  // Gives the codes of the items still in the pick list, in the layout's order, as one text.
  auto shown = [&](std::vector<DDFElementCode> picked, bool mappings) {
    FMTCopyLayout copy{.layout = &Layout(), .picked = picked, .apply_mappings = mappings};
    EXPECT_EQ(FMTDispatch(copy), 0);
    std::string text;
    for (const FMTLayoutItem& item : copy.copy->items) {
      if ((item.flags & FMTLayoutItem::kInPicklist) != 0) text += DDFElementToText(item.element);
    }
    return text;
  };
  const DDFElementCode street{datafiles::kStreet, 0, 0}, place{datafiles::kPlace, 0, 0};
  const DDFElementCode postcode{datafiles::kPostcode, 0, 0}, route{datafiles::kPostcode, 1, 0};
  EXPECT_EQ(shown({street}, true), "O11P12P11L11C11C21");
  EXPECT_EQ(shown({postcode}, false), "O11P12P11S11L11C11C21");  // its route needs it
  EXPECT_EQ(shown({route, place}, true), "O11P12P11S11");        // a condition shows C11 for L11
  EXPECT_EQ(shown({route, place}, false), "O11P12P11S11C11");
}

TEST_F(LayoutKeysTest, SwitchesElementsOnAndOff) {
  ASSERT_EQ(Load("AddressLineCount=1\nAddressLine1=...\n"), 0);
  FMTLayoutSpec* layout = formatter_.layout.get();
  FMTDispatch(FMTUseInPicklist{.layout = layout, .object = datafiles::kStreet, .use = false});
  EXPECT_FALSE(Item("S11").flags & FMTLayoutItem::kInPicklist);
  // With use left out, the object is switched on again.
  FMTDispatch(FMTUseInPicklist{.layout = layout, .object = datafiles::kStreet});
  EXPECT_TRUE(Item("S11").flags & FMTLayoutItem::kInPicklist);
  // Levels count from 0: from first_level 1 on, C21 is hidden, while C11 at level 0 stays.
  FMTDispatch(FMTHideLevels{.layout = layout, .object = datafiles::kPostcode, .first_level = 1});
  EXPECT_FALSE(Item("C11").flags & FMTLayoutItem::kHidden);
  EXPECT_TRUE(Item("C21").flags & FMTLayoutItem::kHidden);
  FMTDispatch(FMTShowObject{.layout = layout, .object = datafiles::kPostcode});
  EXPECT_FALSE(Item("C21").flags & FMTLayoutItem::kHidden);
}

TEST_F(LayoutKeysTest, RefusesWhatBreaksTheRules) {
  // An empty CountryBase serves no country. "XYZ tst" passes that check, and the variation is
  // refused next. 65537 must not be cut to 16 bits before it is checked, since its index 65536
  // would become 0, which is known. A negative count is answered like a section without lines.
  const struct {
    const char* keys;
    KXStatus status;
    const char* detail;
  } kCases[] = {
      {"CountryBase=\n", kOtherCountry, "FMT: Unable to load layout (Test)"},
      {"CountryBase=XYZ tst\nCDFVariation=3\n", kInvalidLayout, "Supplied variation invalid"},
      {"AddressLineCount=1\nCDFVariation=65537\n", kInvalidLayout, "Supplied variation invalid"},
      {"AddressLineCount=-1\n", kNoLines, "The 'Test' section in kxwserve.ini"},
      {"AddressLineCount=70000\n", kTooManyLines, "Test"},
      {"AddressLineCount=1\nExcludeItem=S91\n", kInvalidLayout, "ExcludeItem"},
      {"AddressLineCount=1\nAbbreviateItem=Q\n", kInvalidLayout, "AbbreviateItem"},
      {"AddressLineCount=1\nCapitaliseItem=S11 ?\n", kInvalidLayout, "CapitaliseI"},
      {"AddressLineCount=1\nElementExtras=S11\n", kInvalidLayout, "ElementExtras"},
      {"AddressLineCount=1\nElementSeparator={, }Q{^}\n", kInvalidLayout, "ElementSeparator: Q{^}"},
      {"AddressLineCount=1\nTerminateLines=Y\nLineTerminator={}S11\n", kInvalidLayout,
       "LineTerminator"},
      {"AddressLineCount=1\nAbbreviations=S11,E,Street\n", kInvalidLayout, "Abbreviations"},
      {"AddressLineCount=1\nCharacterSubstitutions=a,b\n+a,c\n", kInvalidLayout,
       "CharacterSubstitutions"},
      {"AddressLineCount=1\nSpecialAbbreviations=Y\n", kInvalidLayout, "Cannot enable AFNOR"},
      {"AddressLineCount=1\nSpecialAbbreviations32=Y\n", kInvalidLayout, "Cannot enable 32-char"},
  };
  for (const auto& test : kCases) {
    EXPECT_EQ(Load(test.keys), test.status) << test.keys;
    EXPECT_EQ(formatter_.layout, nullptr);
    EXPECT_NE(kernel_.Log().find(test.detail), std::string::npos) << test.detail;
  }
  // A wrong SubPremiseFormat is reported, yet the layout loads.
  EXPECT_EQ(Load("AddressLineCount=1\nSubPremiseFormat=x\n"), 0);
  EXPECT_NE(kernel_.Log().find("Invalid SubPremiseFormat: x"), std::string::npos);
}

// The data set's own layouts, with the lines of additional data sets.
TEST(DataSetLayouts, TakeTheLinesOfAdditionalData) {
  // Without additional sets the lines are those of [Plain], the first one empty. With both sets
  // the first line is N11,O11 whichever is named first, and a set named twice adds its text once.
  // The second line is that of the set named last.
  const struct {
    std::vector<std::string> additional;
    std::vector<std::string> lines;
  } kCases[] = {
      {{}, {"", "L11"}},
      {{"TSTNAM"}, {"N11", "P11,S11", ""}},
      {{"TSTNAM", "TSTORG"}, {"N11,O11", "S11,P11", ""}},
      {{"TSTORG", "TSTNAM", "TSTNAM"}, {"N11,O11", "P11,S11", ""}},
  };
  for (const auto& test : kCases) {
    TestFormatter formatter(TestElements() + kRules, test.additional);
    ASSERT_EQ(formatter.Create(), 0);
    FMTLoadVariationLayout load{.instance = formatter.instance.get(), .prefix = ""};
    ASSERT_EQ(FMTDispatch(load), 0);
    std::vector<std::string> lines;
    for (const FMTLayoutLine& line : load.layout->lines) lines.push_back(line.text);
    EXPECT_EQ(lines, test.lines);
  }
}

}  // namespace
}  // namespace format
