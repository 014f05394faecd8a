#include "engine/format/formatter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/format/instance.h"
#include "engine/format/testing/test_formatter.h"
#include "engine/transport/housekeeping/testing/test_housekeeping.h"
#include "kernel/error.h"
#include "kernel/program/language.h"

namespace format {
namespace {

using testing::HasSubstr;

// Settings of a data set; what follows them belongs to its section Common.
std::string Minimal(const std::string& name) {
  return "[KXDefault]\nSection=" + name + "\n[" + name + "]\n[Variation1]\n[Common]\n";
}

TEST(Formatter, AsksForTheSettingsOfTheDataSetThatIsMeant) {
  const TestHousekeeping housekeeping;
  const TestHousekeeping::Program program = housekeeping.Start();
  const auto details = program.Details();
  const HKDataMap_t* map = HKHFindDataMap("LPG", details->maps);
  ASSERT_NE(map, nullptr);
  TestFormatter other(Minimal("LP1"));
  ASSERT_EQ(other.Create(), 0);
  for (uint16_t data_set : {0, 1}) {
    DDFCreateInstance settings{.data = other.definition};
    ASSERT_EQ(DDFDispatch(settings), 0);
    FMTCreateInstance create{.housekeeping = program.client.get(),
                             .settings = settings.instance,
                             .data_map = {details, map},
                             .language = "044",
                             .data_set = data_set};
    ASSERT_EQ(FMTDispatch(create), 0);
    EXPECT_EQ(kernel::IniValue(create.instance->definition, "KXDefault", "Section"),
              data_set == 0 ? "LP1" : "GBR");
  }
}

TEST(Formatter, SaysWhichDataItCannotFormat) {
  const TestKernel kernel;
  TestFormatter formatter(Minimal("TST") + "Abbreviations=nonsense\n");
  EXPECT_EQ(formatter.Create(), kInvalidLayout);
  EXPECT_EQ(formatter.instance, nullptr);
  EXPECT_THAT(kernel.Log(), HasSubstr("Unable to initialise formatting for 'TST'"));
}

TEST(Formatter, ListsExtraDataAmongTheElements) {
  TestFormatter formatter(Minimal("TST"));
  AddenzaSetDef& set = formatter.addenza->sets.emplace_back();
  set.code = "TSTDAY";
  set.description = "Days";
  AddenzaFieldDef field;
  field.name = "First";
  field.flags = AddenzaFieldDef::kDate | AddenzaFieldDef::kMarked | AddenzaFieldDef::kNotAvailable;
  field.format = "dd/mm";
  set.fields.push_back(field);
  ASSERT_EQ(formatter.Create(), 0);
  DDFElementPlace place;
  ASSERT_TRUE(
      DDFLocateElement(FMTGetElementTable(*formatter.instance), {kAddenzaItem, 0, 0}, &place));
  EXPECT_EQ(place.level->description, "Days");
  EXPECT_EQ(place.tag->name, "TSTDAY.First");
  EXPECT_EQ(place.tag->flags,
            AddenzaFieldDef::kDate | 0x200 | uint32_t{DDFElementTable::kNotAvailable});
  EXPECT_EQ(place.tag->formatPicture, "dd/mm");
}

TEST(Formatter, KnowsWhenThePremiseIsMissing) {
  DDFCommonRecord common;
  UFElementData street, house, range;
  for (UFElementData* data : {&street, &house, &range}) {
    UFAddElement(*data, {datafiles::kStreet, 0, 0}, "High Street");
  }
  UFAddElement(house, {datafiles::kPremise, 0, 1}, "Rose Cottage");
  LL2Level& level = *UFFindOrAddElementSlot(range, {datafiles::kRange, 0, 0}).level;
  level.range.items.Add().wTagNumber = 1;
  EXPECT_FALSE(FMTIsPremiseUnknown(common, street));
  common.unknownPremise = {{datafiles::kPremise, 0, 1}, {datafiles::kPoBox}};
  EXPECT_TRUE(FMTIsPremiseUnknown(common, street));
  EXPECT_FALSE(FMTIsPremiseUnknown(common, house));
  EXPECT_FALSE(FMTIsPremiseUnknown(common, range));
  EXPECT_FALSE(FMTIsPremiseUnknown(common, {}));
}

TEST(Formatter, CopiesWhatAnAddressShows) {
  KXFAddr address;
  address.lines = {{"12 High Street", KXFAddr::kTruncated}};
  address.values = {{{datafiles::kStreet, 0, 0}, "High Street"}};
  address.addenza_lines = {{"007", 1}};
  address.warning = kTruncated;
  FMTCopyAddress copy{.address = &address};
  ASSERT_EQ(FMTDispatch(copy), 0);
  EXPECT_EQ(copy.copy->lines[0].flags, KXFAddr::kTruncated);
  EXPECT_EQ(copy.copy->values[0].text, "High Street");
  EXPECT_TRUE(copy.copy->addenza_lines.empty());
  EXPECT_EQ(copy.copy->warning, 0);
  copy.address = nullptr;
  EXPECT_EQ(FMTDispatch(copy), 0);
  EXPECT_EQ(copy.copy, nullptr);
}

TEST(Formatter, TellsWarningsFromErrorsInEveryLanguage) {
  const TestKernel kernel;
  TestFormatter formatter(Minimal("TST"));
  ASSERT_EQ(formatter.Create(), 0);
  EXPECT_EQ(KXStatusLevel(kOverflowed), 1);
  EXPECT_EQ(KXStatusLevel(kInvalidLayout), 0);
  EXPECT_STREQ(KXErrorText(kTruncated), "Element(s) truncated");
  EXPECT_STREQ(KXErrorTextLang(kTruncated, 31), "Element(en) afgekapt");
  EXPECT_STREQ(KXErrorTextLang(kOtherCountry, 49),
               "No DataMappings match supplied countrybase setting");
  EXPECT_STREQ(KXErrorText(-3705), "Error -3705");
}

TEST(Formatter, ChecksDeliveryPointsWhereTheyAreInstalled) {
  const TestKernel kernel;
  TestFormatter formatter(Minimal("USA"));
  formatter.base.directory = kernel.folder.Path();
  ASSERT_EQ(formatter.Create(), 0);
  ASSERT_EQ(formatter.Load("AddressLineCount=1\n"), 0);
  EXPECT_TRUE(formatter.layout->sets.empty());
  EXPECT_THAT(kernel.Log(), HasSubstr("usadpv.dap not found in"));

  kernel.folder.Write("usadpv.dap", "");
  ASSERT_EQ(formatter.Load("AddressLineCount=1\n"), 0);
  EXPECT_EQ(formatter.layout->sets, std::vector<std::string>{"USADPV"});
  EXPECT_EQ(formatter.layout->item_names, std::vector<std::string>{"USADPV."});
  ASSERT_EQ(formatter.Load("AddressLineCount=1\nDPVEnabled=No\n"), 0);
  EXPECT_TRUE(formatter.layout->sets.empty());

  formatter.addenza->open_status = -2909;
  ASSERT_EQ(formatter.Load("AddressLineCount=1\n"), 0);
  EXPECT_TRUE(formatter.layout->sets.empty());
  EXPECT_THAT(kernel.Log(), HasSubstr("FMT: Unable to activate DPV"));
}

}  // namespace
}  // namespace format
