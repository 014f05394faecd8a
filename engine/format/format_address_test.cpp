// The extra data of a layout: when it is asked for, how its values are written, and what becomes of
// an address when it cannot be had.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/format/testing/test_address.h"
#include "engine/format/testing/test_formatter.h"
#include "kernel/testing/test_kernel.h"

namespace format {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::HasSubstr;

constexpr char kRules[] = "[Variation1]\nElementSeparator={, }\n";
constexpr KXStatus kBrokenFile = -2303, kNoAnswer = -2472;

class ExtraData : public testing::Test {
 protected:
  explicit ExtraData(const std::string& data_set = "TST")
      : formatter_(TestElements(data_set) + kRules) {
    addenza_.sets = {
        {.code = "GBRDEM",
         .fields = {{.name = "Units", .description = "Number of units"},
                    {.name = "Phone", .format = "\"Tel\"x ('RAW')"},
                    {.name = "Built", .flags = AddenzaFieldDef::kDate, .format = "dd/mm/yyyy"},
                    {.name = "Gone", .flags = AddenzaFieldDef::kSuppression}}},
        {.code = "GBRGRD", .fields = {{.name = "East"}}},
        {.code = "USADPV", .fields = {{.name = "CMRAConfInd"}}},
    };
  }

  // One more line of values from a set, in the order of its items.
  AddenzaResultLine& Answer(const AddenzaSetDef& set, std::vector<std::string> texts) {
    // Values for the set of the last result become one more line of it, and another set starts a
    // new result. The returned reference holds only until the next Answer for that set, as the
    // lines may move.
    if (addenza_.results.empty() || addenza_.results.back().set != &set) {
      addenza_.results.push_back({.set = &set});
    }
    AddenzaResultLine& line = addenza_.results.back().lines.emplace_back();
    for (size_t i = 0; i < texts.size(); ++i) line.values.push_back({&set.fields[i], texts[i]});
    return line;
  }
  const AddenzaSetDef& Demo() const { return addenza_.sets[0]; }
  std::string Show(const char* lines, const std::string& keys = "") {
    return formatter_.Show(lines, data_, keys);
  }

  // Members are built in this order and destroyed in reverse, so the kernel outlives the
  // formatter, and addenza_ can refer to what formatter_ already holds.
  const TestKernel kernel_;
  TestFormatter formatter_;
  TestAddenza& addenza_ = *formatter_.addenza;
  UFElementData data_ = TestAddress("L11=Ayr");
};

TEST_F(ExtraData, StandsOnLinesAndIsListedBesideThem) {
  Answer(Demo(), {"007", "", "20260601", "Y"}).flags = 4;
  // ElementExtras wraps the units as {#^.}, with ^ as their place. The empty phone has no value,
  // whereas GBRGRD did not answer at all and so shows as failed.
  EXPECT_EQ(Show("L11|gbrdem.units,GBRDEM.Built|GBRDEM.Phone|GBRDEM.Phone,GBRDEM.Gone|GBRGRD.East",
                 "ElementExtras=GBRDEM.Units{#^.}\n"),
            "Ayr|#007., 01/06/2026|<no value>|\x13Y\x14<no value>|<failed>");
  const KXFAddr& address = formatter_.address;
  EXPECT_THAT(address.addenza_lines, ElementsAre(FieldsAre("#007.\x12"
                                                           "01/06/2026",
                                                           1),
                                                 FieldsAre("\x12\x13Y\x14", 3)));
  EXPECT_THAT(address.addenza_items,
              ElementsAre(FieldsAre("gbrdem.units", true), FieldsAre("GBRDEM.Built", true),
                          FieldsAre("GBRDEM.Phone", false), FieldsAre("GBRDEM.Phone", false),
                          FieldsAre("GBRDEM.Gone", false), FieldsAre("GBRGRD.East", false)));
  EXPECT_EQ(address.addenza_flags, 4U);

  ASSERT_EQ(formatter_.Format(data_), 0);
  // The layout names two sets, GBRDEM several times and in two spellings. Each is opened once and
  // stays open for the second address.
  EXPECT_EQ(addenza_.opened, 2);
}

TEST_F(ExtraData, IsWrittenByItsPictureAndJoinedOverSeveralLines) {
  // Only the 1 is marked, so NotImputed shows 2 alone and IsImputed gives Y;N. The second phone is
  // empty, so not even Tel follows its separator, and 2023 is too short for a date and comes out
  // as zeros.
  Answer(Demo(), {"1", "0123", "2023"}).values[0].flags = AddenzaFieldDef::kMarked;
  Answer(Demo(), {"2", "", "19991231"});
  EXPECT_EQ(
      Show("GBRDEM.Units|GBRDEM.Units.NotImputed|GBRDEM.Units.IsImputed|GBRDEM.Phone|GBRDEM.Built",
           "MultiValueDPSeparator=;\n"),
      "1;2|2|Y;N|Tel (0123);|00/00/0000;31/12/1999");
}

TEST_F(ExtraData, LeavesBarcodesAsTheyAre) {
  // Added before Answer is called, which keeps the address of its set: growing the vector
  // afterwards could move it.
  addenza_.sets.push_back(
      {.code = "GBRBAR", .fields = {{.name = "Bars", .flags = AddenzaFieldDef::kBarcode}}});
  Answer(addenza_.sets.back(), {"(KA7)"});
  const std::string keys = "TerminateLines=Yes\nLineTerminator={,}\n";
  data_ = TestAddress("S11=High^Street; L11=Ayr");
  // Address lines but the last end in a comma. The barcode gets none and does not count as a line
  // after Ayr, so Ayr has none in either order.
  EXPECT_EQ(Show("GBRBAR.Bars|S11|L11", keys), "(KA7)|High Street,|Ayr");
  EXPECT_EQ(Show("S11|L11|GBRBAR.Bars", keys), "High Street,|Ayr|(KA7)");
}

TEST_F(ExtraData, IsNotAskedForWithoutNeed) {
  Answer(Demo(), {"007"});
  EXPECT_EQ(Show("L11"), "Ayr");
  ASSERT_EQ(formatter_.Load(TestLines("L11,GBRDEM.Units")), 0);
  FMTFormatAddress format{.instance = formatter_.instance.get(),
                          .layout = formatter_.layout.get(),
                          .data = &data_,
                          .address = &formatter_.address};
  // Neither references nor keys are given, so the sets are not even opened.
  ASSERT_EQ(FMTDispatch(format), 0);
  EXPECT_EQ(Shown(formatter_.address), "Ayr");
  EXPECT_EQ(addenza_.opened + addenza_.lookups, 0);

  const AddenzaLookupKey key{.data = &data_};
  format.keys = {&key, 1};
  ASSERT_EQ(FMTDispatch(format), 0);
  EXPECT_EQ(Shown(formatter_.address), "Ayr, 007");
}

TEST_F(ExtraData, ThatFailsLeavesTheAddressAsItIs) {
  Answer(Demo(), {"007"});
  // A status of the set alone marks the item and leaves addenza_failed unset. A lookup that fails
  // as a whole, further down, drops the item and sets it.
  addenza_.results[0].status = -11550;
  EXPECT_EQ(Show("L11,GBRDEM.Units"), "Ayr<lookup failed>");
  addenza_.results[0].status = kBrokenFile;
  EXPECT_EQ(Show("L11,GBRDEM.Units"), "Ayr<failed>");
  EXPECT_FALSE(formatter_.address.addenza_failed);
  addenza_.results[0].status = -3485;
  EXPECT_EQ(Show("L11,GBRDEM.Units"), "Ayr<failed>");
  EXPECT_EQ(formatter_.address.addenza_flags, KXFAddr::kValidationUpdating);
  addenza_.lookup_status = kBrokenFile;
  EXPECT_EQ(Show("L11,GBRDEM.Units"), "Ayr");
  EXPECT_TRUE(formatter_.address.addenza_failed);
  EXPECT_THAT(kernel_.Log(), HasSubstr("FMT: Error while retrieving Addenza"));

  addenza_.open_status = kBrokenFile;
  addenza_.opened = addenza_.lookups = 0;
  EXPECT_EQ(Show("L11,GBRDEM.Units,GBRGRD.East"), "Ayr");
  ASSERT_EQ(formatter_.Format(data_), 0);
  EXPECT_TRUE(formatter_.address.addenza_failed);
  EXPECT_EQ(addenza_.opened, 2);  // each set was tried once
  EXPECT_EQ(addenza_.lookups, 0);
  EXPECT_THAT(kernel_.Log(), HasSubstr("FMT: Error while opening Addenza set. Removing"));
}

TEST_F(ExtraData, OfALostConnectionIsAnError) {
  for (KXStatus* status : {&addenza_.lookup_status, &addenza_.open_status}) {
    // Fills the address first, so that the empty lines checked below show that an error clears it.
    // This layout names no set and so works even while lookup_status still holds the error of the
    // first round.
    ASSERT_EQ(Show("L11"), "Ayr");
    *status = kNoAnswer;
    EXPECT_EQ(Show("L11,GBRDEM.Units"), "error -2472");
    EXPECT_TRUE(formatter_.address.lines.empty());
  }
}

TEST_F(ExtraData, IsListedWithOrWithoutValues) {
  Answer(Demo(), {"1"}).flags = 1;
  Answer(Demo(), {std::string(150, 'x')}).flags = 2;
  ASSERT_EQ(formatter_.Create(), 0);
  ASSERT_EQ(formatter_.Load(TestLines(""), FMTPurpose::kAddenza), 0);
  FMTListAddenzaItems list{
      .instance = formatter_.instance.get(), .layout = formatter_.layout.get(), .data = &data_};
  ASSERT_EQ(FMTDispatch(list), 0);
  // Four items of GBRDEM, one of GBRGRD and one of USADPV, so index 4 is the first behind GBRDEM.
  ASSERT_EQ(list.items.size(), 6U);
  EXPECT_THAT(list.items[4], FieldsAre("GBRGRD.East", "", "GBRGRD.East"));

  const AddenzaLookupKey key{.data = &data_};
  list.key = &key;
  ASSERT_EQ(FMTDispatch(list), 0);
  // Two lines with one value each give two entries, the second cut from 150 to 99 characters, and
  // their flags 1 and 2 merge to 3.
  EXPECT_THAT(list.items,
              ElementsAre(FieldsAre("Number of units", "1", "GBRDEM.Units"),
                          FieldsAre("Number of units", std::string(99, 'x'), "GBRDEM.Units")));
  EXPECT_EQ(list.flags, 3U);
  EXPECT_EQ(addenza_.opened, 3);
}

TEST_F(ExtraData, IsRetrievedFromTheSetsOfTheBaseData) {
  HKHDataSet grid;
  grid.name = "GBRGRD";
  formatter_.base.addenza = {&grid};
  Answer(addenza_.sets[1], {"5321"});
  // This layout shows no item of a set, so GBRGRD can only be opened through the list of the base
  // data.
  Show("L11");
  const AddenzaLookupKey key{.data = &data_};
  FMTRetrieveAddenza retrieve{
      .instance = formatter_.instance.get(), .layout = formatter_.layout.get(), .keys = {&key, 1}};
  ASSERT_EQ(FMTDispatch(retrieve), 0);
  EXPECT_TRUE(formatter_.layout->addenza->IsOpen("GBRGRD"));
  ASSERT_EQ(retrieve.results.size(), 1U);
  EXPECT_EQ(retrieve.results[0].lines[0].values[0].text, "5321");
}

class UnitedStates : public ExtraData {
 protected:
  UnitedStates() : ExtraData("USA") {}
};

TEST_F(UnitedStates, MailboxesAtAnAgencyBecomeBoxes) {
  // The parts of shown are the private box, what is left of the unit, and the agency's value. PMB
  // without a number stays in the unit, as does PMB 12 in U21, and a B13 that is already filled
  // keeps its 4 while #5 stays where it was.
  const struct {
    const char* agency;
    const char* address;
    const char* shown;
  } kCases[] = {
      {"Y", "U11=PMB 12", "12||Y"},
      {"Y", "U31=p.m.b. 7A", "7A||Y"},
      {"Y", "U11=#5", "5||Y"},
      {"Y", "U11=PMB", "|PMB|Y"},
      {"Y", "U21=PMB 12", "|PMB 12|Y"},
      {"N", "U11=PMB 12", "|PMB 12|N"},
      {"Y", "U11=Rear; U31=#5", "5|Rear|Y"},
      {"Y", "B13=4; U11=#5", "4|#5|Y"},
  };
  for (const auto& test : kCases) {
    // Answer would otherwise add a line to the result of the case before, as the set is the same.
    addenza_.results.clear();
    Answer(addenza_.sets[2], {test.agency});
    data_ = TestAddress(test.address);
    EXPECT_EQ(Show("B13|U|USADPV.CMRAConfInd"), test.shown) << test.address;
  }
  data_ = TestAddress("U11=PMB 12");
  addenza_.results[0].lines[0].values[0].text = "Y";
  EXPECT_EQ(Show("B11|U|USADPV.CMRAConfInd"), "|PMB 12|Y");  // shows no such boxes
}

class Canada : public ExtraData {
 protected:
  Canada() : ExtraData("CAN") {}
};

TEST_F(Canada, KnowsRuralDeliveryOfAddressesWithoutAUnit) {
  // Not among addenza_.sets, since suppression sets come without a definition. Its one blank field
  // is there for Answer to point at.
  const AddenzaSetDef rural{.code = "CANRDI", .fields = {{}}};
  const struct {
    const char* address;
    const char* value;
    uint32_t flags;
  } kCases[] = {
      {"P11=12", "x3", KXFAddr::kRuralDelivery},
      {"P11=12", "32", 0},
      {"P11=12", "", 0},
      {"P11=12; P22=Rear", "x3", 0},
  };
  for (const auto& test : kCases) {
    addenza_.results.clear();
    Answer(Demo(), {"007"});  // an open set of the layout answers first
    Answer(rural, {test.value});
    data_ = TestAddress(test.address);
    EXPECT_EQ(Show("GBRDEM.Units"), "007");
    EXPECT_EQ(formatter_.address.addenza_flags, test.flags) << test.address << test.value;
  }
}

TEST_F(Canada, AsksOnlyOnceForRuralDeliveryThatIsNotInstalled) {
  // The rural lookup for the first address fails, and the layout remembers that the set is
  // lacking, so the second address makes no lookup.
  addenza_.lookup_status = -2906;
  EXPECT_EQ(Show("L11"), "Ayr");
  ASSERT_EQ(formatter_.Format(data_), 0);
  EXPECT_EQ(addenza_.lookups, 1);
}

}  // namespace
}  // namespace format
