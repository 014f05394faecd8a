// Layouts as texts: keys, lines, catalogues and whole sections.
#include <gmock/gmock.h>

#include "apps/zelsetup/model/element_catalogue.h"
#include "apps/zelsetup/model/testing/test_editor.h"
#include "engine/settings/settings.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::StartsWith;

// Joins the codes in order, so one comparison checks both which elements there are and how they
// are arranged.
std::string CodesOf(const KXAddrElemPList& elements) {
  Lines codes;
  for (const KXAddrElem& element : elements) codes.push_back(element.code);
  return kernel::Join(codes, " ");
}

// Elements with a code but no kind or flags, which is enough for looking up codes.
KXAddrElemPList CatalogueOf(const Lines& codes) {
  KXAddrElemPList catalogue;
  for (const std::string& code : codes) catalogue.emplace_back(code, 0, 0);
  return catalogue;
}

TEST(KeyTexts, SequencesKeepTheirBlanksThroughAValue) {
  KXKeySequence sequence{KXKeySequence::kAfterLine, " a 1{Wait 5} b"};
  EXPECT_EQ(sequence.FormatKeyLine(2), "PasteLine3={Space}a{Space}1{Wait 5}{Space}b");
  // Tokens for blanks are read in any case, while {Tab} stays a token in the text.
  sequence.SetFromValue("{space}x{Tab}{SPACE}");
  EXPECT_EQ(sequence.text, " x{Tab} ");
}

TEST(KeyTexts, KeysBecomeTokensAndHotKeysAreReadInAnyCase) {
  const struct {
    uint16_t key;
    bool ctrl, shift, alt;
    std::string written;
  } keys[] = {{13, 0, 0, 0, "{Enter}"}, {9, 0, 1, 0, "{Shift-Tab}"},
              {'A', 0, 1, 0, "A"},      {'K', 1, 1, 1, "{Ctrl-Shift-Alt-K}"},
              {188, 1, 0, 0, ""},       {32, 1, 0, 0, ""}};
  for (const auto& [key, ctrl, shift, alt, written] : keys) {
    std::string out = "old";
    // The result is true only where a token in braces came out. A plain letter gives false with
    // its text, and a key that cannot be written gives false with an empty one. "old" shows that
    // the former text is replaced in each case.
    EXPECT_EQ(CfgKeyToText(key, out, ctrl, shift, alt), written.starts_with('{'));
    EXPECT_EQ(out, written);
  }

  // Shift counts 1, Ctrl 2 and Alt 4, so Shift and Ctrl make 3. The X after the first key is
  // ignored.
  EXPECT_EQ(CfgTextToKey("shift + Ctrl+PageDown+X"), (HotKey{34, 3}));
  EXPECT_EQ(CfgTextToKey("Alt+q"), (HotKey{'Q', 4}));
  // Modifiers alone give key 0 with 2 + 4 = 6.
  EXPECT_EQ(CfgTextToKey("Alt+Ctrl"), (HotKey{0, 6}));
  EXPECT_EQ(CfgFormatHotKey({34, 7}), "ALT+CTRL+SHIFT+PgDn");
  EXPECT_EQ(CfgFormatHotKey(CfgTextToKey("Ctrl+Space")), "CTRL+Space");
}

TEST(AddressLines, AreWrittenBackWithAllThatTheyHeld) {
  // Each case has the value read, the elements shown for it and the value written back. A missing
  // width becomes W60, and of two widths the last counts, so a bare W at the end gives W0. Titles
  // move up behind the width. Quoted texts and unknown codes such as X9 are not shown but keep
  // their places. Where the value has an empty item or stray quotes, no element is shown and the
  // text is kept.
  const struct {
    const char *value, *shown, *written;
  } cases[] = {
      {"", "", "W60"},
      {"l21,w75,tDelivery,P1", "L21 P1", "W75,TDelivery,L21,P1"},
      {"W 75 , L21 ,W", "L21", "W0,L21"},
      {"T21,...,L21,L21", "... L21 L21", "W60,T21,...,L21,L21"},
      {"TA=B,L21", "L21", "W60,TA=B,L21"},
      {"<,\"c/o \",L21,X9,>", "L21", "W60,<,\"c/o \",L21,X9,>"},
      {"\"No\",The \"Tower\"", "", "W60,\"No\",The \"Tower\""},
      {"W40,,L21", "", "W40,,L21"},
  };
  for (const auto& [value, shown, written] : cases) {
    KXAddrLine line;
    line.Read(value, CatalogueOf({"L21", "P1"}));
    EXPECT_EQ(CodesOf(line.Elements()), shown) << value;
    EXPECT_EQ(line.Write(1), std::string("AddressLine2=") + written);
  }

  CAddenzaLine extra;
  // Codes that differ slightly from the catalogue's still find their elements and then appear in
  // its spelling. Unlike in an address line, the dots are not shown.
  extra.Read("...,ausgccd01,AUSGHSE.X", CatalogueOf({"AUSGCD01", "AUSGHS.X"}));
  EXPECT_EQ(CodesOf(extra.Elements()), "AUSGCD01 AUSGHS.X");
}

TEST(AddressLines, HiddenTokensStayBesideTheirElementsThroughEdits) {
  KXAddrLine line;
  line.Read("\"c/o \",O11,\"!\"", CatalogueOf({"O11"}));
  const KXAddrLine before = line.Clone();
  // An index below 0 inserts at the front, and one past the end, like the 7 below, at the back.
  line.InsertElement({"N11", 0, 0}, -1);
  line.InsertElement({"L21", 0, 0}, 7);
  line.InsertElement({"between", 0, KXAddrElem::kSeparator}, 0);
  // The separator is an element of the line but is not written. The quoted texts still enclose
  // O11.
  EXPECT_EQ(line.Value(), "W60,N11,\"c/o \",O11,\"!\",L21");
  EXPECT_FALSE(line.IsEqual(before));

  EXPECT_EQ(line.RemoveElement(-1), -1);
  // There are four elements now, the separator included, so 4 is the first index out of range.
  EXPECT_EQ(line.RemoveElement(4), -1);
  // The last element goes first, while its index still holds. Two removals at 0 then take what was
  // put in front, which leaves O11.
  for (const int index : {3, 0, 0}) EXPECT_EQ(line.RemoveElement(index), 0);
  EXPECT_TRUE(line.IsEqual(before));

  line.title = "Town, \"post\"";
  // In a title a comma becomes a blank and a double quote a single one, since both have a meaning
  // of their own in the value. Hence the two blanks after Town.
  EXPECT_THAT(line.Value(), StartsWith("W60,TTown  'post',\"c/o"));
}

TEST(Catalogues, TheFormOfAddressLeadsAndVariantsFollowTheirElements) {
  DDFCreateInstance create{
      .data = kernel::IniFromText("[Common]\nStreetLevels=1,1\n+-#Street[Name[Type\n"
                                  "PostcodeLevels=1,2\n+Postcode,@Sort key\n"
                                  "OrganisationLevels=1,3\n+Firm,*Further name,*Last name\n"
                                  "[Variation1]\nDefaultItemOrder=C11,S11\n")};
  ASSERT_EQ(DDFDispatch(create), 0);
  DDFGetRecord<DDFElementTable> table{.instance = create.instance.get()};
  DDFGetRecord<DDFLayoutRules> rules{.instance = create.instance.get()};
  ASSERT_EQ(DDFDispatch(table), 0);
  ASSERT_EQ(DDFDispatch(rules), 0);
  const KXAddrElemPList all = ElementCatalogue(*table.record, rules.record->variations[0]);
  // C11 and S11 lead because the form's DefaultItemOrder names them. The variants of S11 come
  // right behind it, before the other elements, and C12 ends the list.
  ASSERT_EQ(CodesOf(all), "C11 S11 S11# S111 S111# S112 S112# O11 O10 O12 O13 C12");
  EXPECT_EQ(all[4].name, "Submitted Street (Name)");
  // Numbers count from 0, so the last of twelve elements has 11.
  EXPECT_EQ(all.back().number, 11);

  // The filter changes the list it is given, so each check works on a fresh copy.
  auto filtered = [&](const ElementFilter& filter) {
    KXAddrElemPList copy = all;
    CfgFilterElements(copy, filter);
    return CodesOf(copy);
  };
  EXPECT_EQ(filtered({.required = KXAddrElem::kStandard}), "C11 S11 S111 S112");
  EXPECT_EQ(filtered({.required = KXAddrElem::kAbbreviable}), "S11");
  EXPECT_EQ(filtered({.refused = KXAddrElem::kFixedCase}), "S11 O11 O10");
  // Dropping type 3 takes the street elements out, and asking for advanced ones lets O12 and O13
  // in.
  EXPECT_EQ(filtered({.refused = KXAddrElem::kNotOffered, .dropped_type = 3, .advanced = true}),
            "C11 O11 O10 O12 O13");
  EXPECT_EQ(filtered({.object_type = 4}), "C11 C12");
}

TEST(Catalogues, AddenzaItemsComeInGroupsWithTheirImputationVariants) {
  HKHDataSet file;
  file.kind = HKHDataSet::kAddenza;
  file.name = "GBRDEM";
  file.description = "Homes & people";
  const AddenzaSetDef sets[] = {
      {.code = "gbrdem",
       .fields = {{.name = "Key", .flags = 8}, {.name = "Age", .description = "Years", .flags = 1}},
       .data_set = &file},
      {.code = "GBRKXL", .fields = {{.name = "Source"}}}};
  KXAddrElemPList items = AddenzaCatalogue(sets, {});
  // The set's code is put in capitals. Age gets its two imputation variants and Key, with other
  // flags, gets none. GBRKXL has no data set here and is left out.
  ASSERT_EQ(CodesOf(items), "GBRDEM.Key GBRDEM.Age GBRDEM.Age.NotImputed GBRDEM.Age.IsImputed");
  // The field's description serves as the name where there is one, and the & of the set's
  // description is doubled.
  EXPECT_EQ(items[3].name, "Years (Is imputed?)");
  EXPECT_EQ(items[3].description, "Homes && people");
  // The same sets with an additional file bring in GBRKXL, at the end.
  EXPECT_EQ(AddenzaCatalogue(sets, {.additional = {&file}}).back().code, "GBRKXL.Source");

  CfgFilterElements(items, {.refused = KXAddrElem::kNotOffered});
  ASSERT_EQ(CodesOf(items), "GBRDEM.Age");
  // GBRDEM.Key came before Age and is filtered out, so the mark for the first of a set has to be
  // on the element that is now first.
  EXPECT_TRUE(items[0].kind & KXAddrElem::kFirstOfSet);
}

// Each test gets its own kernel, sample configuration and open editor. The members are built in
// the order of their declaration, so model_ has to stay after editor_, which it refers to.
class LayoutSections : public testing::Test {
 protected:
  void SetUp() override {
    // Has to happen before Open, so that the editor finds both mappings. LPN joins a base set with
    // GBR and the names of GBRNAM.
    copy_.Set("KXDefault", "DataMappings", "GBR,UK,GBR\nLPN,With names,LPG+GBR+GBRNAM");
    ASSERT_EQ(editor_.Open(), 0);
  }

  // The layout "Test" of GBR, read from these keys.
  KXLayout& Read(const Lines& keys) {
    KXDataMap& mapping = *model_.FindDataMap("GBR");
    // Removes the layout and the section of an earlier call, so that a test can read many sets of
    // keys in turn.
    mapping.RemoveLayout(mapping.FindLayout("Test"));
    model_.DeleteSection("Test");
    std::string section;
    // Keys get the prefix of the mapping. A line that begins with + continues the value before it
    // and must stay without one.
    for (const std::string& key : keys) section += (key.starts_with('+') ? "" : "GBR") + key + "\n";
    // The text goes in as written by hand, past the editor's own writing, so odd values reach the
    // reader unchanged.
    KXIniAddSection(*model_.Remote().GetIni(), "Test", section.c_str());
    KXLayout& layout = *mapping.AddLayout("Test", 0);
    EXPECT_EQ(layout.ReadSection(model_), 0);
    return layout;
  }
  Lines Written(const char* key) { return model_.Keys("Test", "GBR").All(key); }

  const TestKernel kernel_;
  const SampleCopy copy_;
  TestEditor editor_;
  CCfgConfiguration& model_ = editor_.model;
};

TEST_F(LayoutSections, ANewLayoutIsWrittenWholeAndInOrder) {
  KXLayout& layout = *model_.FindDataMap("GBR")->CreateLayout("Abroad", 1);
  // One address line and one addenza line make the AddressLineCount=2 and AddenzaLines=1 below.
  layout.address_lines.resize(1);
  layout.addenza_lines.emplace_back().Read("gbrgrd.easting", layout.addenza_elements);
  layout.addenza_lines[0].after.text = "{Tab} ";
  layout.hot_key = CfgTextToKey("Ctrl+F3");
  Lines lines = layout.GetSectionLines();
  // Only the start of this line is compared, and it is taken out before the whole text is checked.
  EXPECT_THAT(lines[1], StartsWith("LastEdited="));
  lines.erase(lines.begin() + 1);
  EXPECT_EQ(kernel::Join(lines, "|"),
            "Comment=From abroad|Configured=200|HotKey=CTRL+F3|DirectSearch=FALSE|"
            "DirectAccept=FALSE|PasteQuery=FALSE|InitialEngine=|AddressLineCount=2|AddenzaLines=1|"
            "AddressLine1=W60|AddressLine2=W60,GBRGRD.EASTING|CDFVariation=2|CapitaliseItem=X11|"
            "AbbreviateItem=|ExcludeItem=|SeparateElements=Yes|"
            "ElementSeparator={, }P11{, ^ }N21{ ^ }N22{ ^ }N11{ ^, }|RetentionElementSeparator=|"
            "PrependElementSeparator=|SeparateElementSeparator=|ConditionalFormat=|"
            "TerminateLines=No|LineTerminator={,}C11{^}|FlattenDiacritics=No|ElementExtras=|"
            "UseSecondaryPostcode=Never|PaddingCharacter=|MultiValueDPSeparator=||"
            "ReadOnlyAddress=No|AllowPartialAddress=Yes|InvalidateAncillary=Yes|"
            "UseExtendedRetention=No|PasteMode=Keypress|PasteSpeed=0|PasteKeyBegin=|PasteKeyEnd=|"
            "PasteHeader=|PasteFooter=|PasteSelect=|PasteLine={Enter}|PasteSelect1=|PasteLine1=|"
            "PasteSelect2=|PasteLine2={Tab}{Space}");

  ASSERT_EQ(layout.WriteSection(model_), 0);
  EXPECT_EQ(kernel::IniKeys(model_.Remote().PrivateCopy(), "Abroad").size(), lines.size());
  // The hot key is kept as a line of KXDefault that names the section and the mapping.
  EXPECT_THAT(model_.ReadDefaultKeyList("HotKey"), Contains("CTRL+F3 [Abroad,GBR]"));
  // GBR has forms 0 and 1 here, so asking for a third gives no layout.
  EXPECT_EQ(model_.FindDataMap("GBR")->CreateLayout("No such form", 2), nullptr);
}

TEST_F(LayoutSections, OddValuesAreReadAsTheirNearestMeaning) {
  // Each pair has the keys read and the lines expected of them. For 60 lines with 70 addenza
  // lines, 70 is cut to 50, which leaves 10 address lines and 50 addenza lines.
  const std::pair<Lines, Lines> cases[] = {
      {{"AddressLineCount=0", "AddressLine1=W7"}, {"AddressLineCount=1", "AddressLine1=W7"}},
      {{"AddressLineCount=60", "AddenzaLines=70"}, {"AddressLineCount=60", "AddenzaLines=50"}},
      {{"AddressLineCount=10", "AddenzaLines=20"}, {"AddressLineCount=10", "AddenzaLines=9"}},
      {{"PasteSpeed=-5", "PasteMode=file  + a b"}, {"PasteSpeed=2000", "PasteMode=File +a b"}},
      {{"PasteSpeed=3000", "PasteMode=File out"}, {"PasteSpeed=2000", "PasteMode=File out"}},
      {{"PasteMode=Files", "InitialEngine=v"},
       {"PasteMode=Keypress", "InitialEngine=Verification"}},
      {{"PasteMode=NONE", "InitialEngine=None"}, {"PasteMode=None", "InitialEngine="}},
      {{"ExcludeItem=S112 L11"}, {"ExcludeItem=S11 S112 L11"}},
      {{"UseExtendedRetention=Yes"},
       {"UseExtendedRetention=No", "SeparateElements=Yes", "InvalidateAncillary=No"}},
      {{"PaddingCharacter=46", "ReadOnlyAddress=1"},
       {"PaddingCharacter=0x20", "ReadOnlyAddress=Yes"}},
  };
  for (auto [keys, expected] : cases) {
    // ReadLines fails without a count, so the cases that name none need this one.
    keys.push_back("AddressLineCount=1");  // Of equal keys the first counts.
    EXPECT_THAT(Read(keys).GetSectionLines(), IsSupersetOf(expected));
  }
}

TEST_F(LayoutSections, AnEditLeavesWhatTheEditorCannotShow) {
  // Much longer than usual, to show that a long value is not cut on its way through the editor.
  const std::string long_line = "W40,\"" + std::string(600, 'x') + "\",L21";
  KXLayout& layout =
      Read({"AddressLineCount=3", "AddenzaLines=20", "AddressLine1=" + long_line,
            "LineTerminator={;}", "PaddingCharacter=46", "PasteLine={Tab}", "+{Tab}",
            "CapitaliseItem=S,C11", "PasteQuery=Yes", "PasteQueryLen=2", "PasteQueryLine2=a"});
  layout.address_lines[0].title = "Town";
  layout.InsertAddressLine({}, 0);
  layout.elements.FindByCode("L21")->flags |= KXAddrElem::kCapitalise;
  layout.popup.query_lines.push_back("{Ctrl+C} ");
  // Taken before writing, as the state that reading the section again has to give.
  const std::unique_ptr<KXLayout> wanted = layout.Clone();
  ASSERT_EQ(layout.WriteSection(model_), 0);

  // Skipping three characters drops the W40, which is put back in front with the title behind it.
  EXPECT_THAT(Written("AddressLine1"), ElementsAre("W40,TTown" + long_line.substr(3)));
  // Known elements come first, and the S that the catalogue does not know follows at the end.
  EXPECT_THAT(Written("CapitaliseItem"), ElementsAre("L21 C11 S"));
  EXPECT_THAT(Written("LineTerminator"), ElementsAre("{;}"));
  // The editor knows only that there is padding, but since that did not change, the character that
  // was there stays.
  EXPECT_THAT(Written("PaddingCharacter"), ElementsAre("46"));
  EXPECT_THAT(Written("PasteLine"), ElementsAre("{Tab}", "{Tab}"));
  ASSERT_EQ(layout.ReadSection(model_), 0);
  EXPECT_EQ(layout.GetSectionLines(), wanted->GetSectionLines());
}

TEST_F(LayoutSections, RestoredDefaultsReplaceEverythingButNameAndComment) {
  // The name shown for the default layout stands for the section KXDefault, as the last check of
  // this test shows.
  ASSERT_EQ(model_.SetLayoutHotKey("< Default >", "GBR", CfgTextToKey("ALT+D")), 0);
  KXLayout& orders = editor_.Layout("GBR", "Orders");
  orders.comment = "Mine";
  ASSERT_EQ(orders.RestoreDefaults(model_), 0);
  EXPECT_EQ(editor_.Preview(), "12 High Street||||Anytown|AB1 2CD");
  EXPECT_EQ(model_.ReadLayoutKey(orders, "Comment"), "Mine");
  EXPECT_EQ(model_.ReadLayoutKey(orders, "PasteLine"), "{Enter}");
  // The program's hot key and that of the default layout are both still there, and none is left
  // for Orders.
  EXPECT_THAT(model_.ReadDefaultKeyList("HotKey"), ElementsAre("ALT+Q", "ALT+D [KXDefault,GBR]"));
}

TEST_F(LayoutSections, TheBritishSampleOffersConditionalFormatsAndAbbreviations) {
  const KXLayout& layout = editor_.Layout("GBR");
  EXPECT_THAT(layout.owner->ReadDataSetList("", "UIConditionalFormatsv2"),
              Contains("OTHERLOCALITY"));
  EXPECT_TRUE(layout.elements.FindByCode("S11")->kind & KXAddrElem::kAbbreviable);
}

TEST_F(LayoutSections, NamesInASubsidiarySetAreElementsOfTheMapping) {
  KXLayout& layout = editor_.Layout("LPN");
  ASSERT_TRUE(layout.owner->HasSubsidiaryDataSet());
  EXPECT_NE(layout.elements.FindByCode("N11"), nullptr);
  // This comes from the list of the name set, as the base set has no separator for names.
  EXPECT_EQ(layout.element_separator, "{, }P11{, ^ }");
  EXPECT_THAT(layout.GetSectionLines(), Contains("SecondaryResultDisplay=Smart"));

  // A separator of the section's own has to win over the one that the name set offers, also after
  // reading again.
  layout.element_separator = "{ }";
  ASSERT_EQ(layout.WriteSection(model_), 0);
  ASSERT_EQ(layout.ReadSection(model_), 0);
  EXPECT_EQ(layout.element_separator, "{ }");

  KXIni served;
  ASSERT_EQ(model_.Remote().GetDataSetSettings(*layout.owner->GetDataMapRecord()->base, served), 0);
  // The base set lists no N among its elements, so N11 above can only have come from a subsidiary
  // set.
  EXPECT_EQ(SectionKeys(served, "Base").Text("ValidDataElements"), "P,O,S,C,B,L,X,A");
}

}  // namespace
}  // namespace zelsetup
