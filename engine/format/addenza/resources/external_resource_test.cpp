// The sample set USADPV with the stand-in for the post office's library, which stands beside the
// program of these tests.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/format/addenza/addenza_client.h"
#include "engine/format/addenza/addenza_server.h"
#include "engine/format/addenza/resources/outside_lookup.h"
#include "engine/format/addenza/set_files/set_lookup.h"
#include "engine/format/addenza/testing/test_sample_address.h"
#include "engine/format/addenza/testing/test_tables.h"
#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/transport/testing/transport_fixture.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"
#include "tools/lldbuild/addenza/addenza_file.h"
#include "tools/lldbuild/addenza/addenza_schema.h"

namespace addenza {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Fills only the references and no positions, which makes ReadAddress go by the first reference.
AddressKey KeyOf(std::string_view text, const char* additional = nullptr) {
  AddressKey key;
  LL2BuildDataRef(FindAddress(text, "USA", additional), key.references.emplace_back());
  return key;
}

// The values of the first line with its flags, or the status.
std::string Text(const AddenzaSetResult& result) {
  // A result without lines shows its status, so "0" means that nothing was found and nothing
  // failed.
  if (result.lines.empty()) return std::to_string(result.status);
  std::string text;
  for (const AddenzaFieldValue& value : result.lines[0].values) text += value.text + ",";
  // Each value ends with a comma and the flags follow in hexadecimal: "Y,, 14" is a Y, an empty
  // value and the flags 0x14.
  return text + kernel::Format(" %X", result.lines[0].flags);
}

// One set of the sample's base set USA.
class Validator {
 public:
  explicit Validator(const std::string& settings, const std::string& directory = ZEL_SAMPLE_DATA,
                     const std::string& file = "USADPV") {
    base_.kind = HKHDataSet::kBase;
    base_.name = base_.file = "USA";
    // The additional set stands in the list of the base set, where OpenTree looks up the name that
    // a reference brings.
    base_.directory = more_.directory = ZEL_SAMPLE_DATA;
    base_.addenza = {&set_};
    base_.additional = {&more_};
    more_.kind = HKHDataSet::kAdditional;
    more_.name = more_.file = "USAENH";
    set_.kind = HKHDataSet::kAddenza;
    set_.name = set_.file = file;
    set_.directory = directory;
    set_.base = more_.base = &base_;
    // The shared pointer has an empty owner and the address of map_, so the instance never deletes
    // this member.
    WD2CreateInstance create{.map = {std::shared_ptr<void>(), &map_},
                             .configuration = kernel::IniFromText("[KXDefault]\n" + settings)};
    EXPECT_EQ(WD2Dispatch(create), 0);
    instance_ = std::move(create.instance);
    WD2OpenSet open{.instance = instance_.get(), .data_set = &set_};
    // Kept instead of checked, because some tests expect the opening to fail.
    opened = WD2Dispatch(open);
  }

  std::string Look(const AddressKey& address) {
    WD2Lookup lookup{.instance = instance_.get(), .address = &address};
    // The request itself must succeed; a failure with the address is in the status of its result.
    EXPECT_EQ(WD2Dispatch(lookup), 0);
    return lookup.results.empty() ? "nothing open" : Text(lookup.results[0]);
  }

  KXStatus opened = 0;

 private:
  // The data sets, the map and the instance point to one another's members, so a Validator must
  // stay where it was made. The instance is declared last and thus destroyed first, while its sets
  // still exist.
  HKHDataSet base_, more_, set_;
  const HKDataMap_t map_ = {.name = "USA", .base = &base_};
  OwnedInstance instance_;
};

// Ends with a line break so that a test can append further settings.
std::string In(const TestTables& tables) { return "DPVDataLoc=" + tables.Path() + "\n"; }

TEST(ExternalResource, ValidatesEachKindOfAddress) {
  TestKernel kernel;
  TestTables tables;
  Validator validator(In(tables));
  // The first five values come from the file, the next ones from the address tree, and those after
  // the delivery point from the library. In the first case 231 is delivery point 23 with check
  // digit 1: the digits of 12395, 1021 and 23 add up to 29, and 1 makes it 30. At 200 main st the
  // apartment turns the answer D into Y.
  const std::pair<const char*, const char*> cases[] = {
      {"123 main st 12395", "S,N,,,31,12395,1021,123,,,231,N,,Y,AABB,,,Y,, 14"},
      {"104 main st 12395 1003", "S,N,,,31,12395,1003,104,,,042,N,,Y,AABB,,,Y,, 14"},
      {"200 main st 12395 2000", "H,N,,,32,12395,2000,200,,,008,N,,D,AAN1,,,Y,, 104"},
      {"200 main st apt 5 12395", "H,N,,,31,12395,2005,200,Apt,5,058,N,,Y,AABB,,,Y,, 14"},
      {"rr 1 box 7", "R,N,,,31,12396,3207,7,,,070,N,Y,Y,AABB,,,Y,, 34"},
      {"sample seed company", "P,N,,,31,12395,0100,100,,,009,N,,Y,AABB,,,Y,, 14"},
      {"sample state university", "F,Y,,,31,12399,0001,,,,997,N,,Y,AABB,,,Y,, 14"},
  };
  for (const auto& [address, answer] : cases) {
    EXPECT_EQ(validator.Look(KeyOf(address)), answer) << address;
  }
  EXPECT_THAT(tables.Calls(),
              testing::Contains("HNNNY12395.2005.058.200........5........Apt..............."));
  // This address has a ZIP Code of its own and no number, so only ZIP, add-on and delivery point
  // are sent.
  EXPECT_THAT(tables.Calls(),
              testing::Contains("FYNNY12399.0001.997......................................."));

  // Where the file has nothing, the library is not asked.
  const size_t calls = tables.Calls().size();
  EXPECT_EQ(validator.Look(KeyOf("anytown hardware")), "0");
  EXPECT_EQ(tables.Calls().size(), calls);
}

TEST(ExternalResource, FindsTheAddressHoweverItIsNamed) {
  TestKernel kernel;
  TestTables tables;
  Validator validator(In(tables));
  const auto house = HasSubstr(",12395,1003,104,,,042,");
  // The instance knows USAENH but not USANAM, so OpenTree has only the base tree. ReadAddress then
  // passes over positions beyond the limit of that tree until it comes to the house.
  EXPECT_THAT(validator.Look(KeyOf("robin example main st", "USANAM")), house);

  const AddressKey key = KeyOf("104 main st 12395 1003");
  const auto& all = key.references[0].positions;
  // The positions of a reference end at the first zero, which must not go into the key.
  const std::vector<uint32_t> positions(all.begin(), std::ranges::find(all, 0));
  // The same house by its index in the range, by its number, and by a text that says more. "104A"
  // still chooses member 104 with add-on 1003 and code 042, but goes out as the primary number
  // itself.
  EXPECT_THAT(validator.Look({.positions = positions, .sub_item = 2}), house);
  EXPECT_THAT(validator.Look({.positions = positions, .selection = "104"}), house);
  EXPECT_THAT(validator.Look({.positions = positions, .selection = "104A"}),
              HasSubstr(",12395,1003,104A,,,042,"));
  // Only a member has a +4 code.
  EXPECT_EQ(validator.Look({.positions = positions}), "-2302");
  // Neither 105 nor index 10 chooses a member, so no delivery point code can be built and the
  // library is not asked.
  EXPECT_EQ(validator.Look({.positions = positions, .selection = "105"}), "-2302");
  EXPECT_EQ(validator.Look({.positions = positions, .sub_item = 10}), "-2302");

  // The first reference says which address it is, even one that the base data lack.
  AddressKey two = KeyOf("8 oak ct", "USAENH");
  // The second reference is the house at 104 main st, which must have no influence on the answer.
  two.references.push_back(key.references[0]);
  EXPECT_THAT(validator.Look(two), HasSubstr(",12395,1328,8,,,"));
  // The tree kept from the lookup before includes USAENH, so OpenTree has to replace it for this
  // reference.
  EXPECT_THAT(validator.Look(key), house);
}

TEST(ExternalResource, GoesByTheServersSettings) {
  TestKernel kernel;
  // A setting may end plainly, with a slash, or with the dpv folder in either case, with either
  // kind of slash and with blanks behind it; each must lead to the same tables.
  for (const char* ending : {"", "/", "/dpv", "\\DPV\\  "}) {
    TestTables tables;
    // The validator lives only for this statement, which is why "close" is already among the calls
    // below.
    EXPECT_EQ(Validator("DPVCaching=Yes\nDPVDataLoc=" + tables.Path() + ending + "\n").opened, 0);
    EXPECT_THAT(tables.Calls(), ElementsAre("open 2 NNNY. .Y9.2", "close")) << ending;
  }
  EXPECT_EQ(Validator("DPVAPILoc=" INCOMPLETE_DPV_DIRECTORY "\n").opened, kFunctionMissing);

  TestTables tables;
  Validator(In(tables) + "ComponentLog=81,3\n").Look(KeyOf("123 main st 12395"));
  EXPECT_THAT(kernel.Log(), HasSubstr("Input: Matched Primary Number"));
}

TEST(ExternalResource, TakesItsTablesBackFromAnotherRelease) {
  TestKernel kernel;
  TestTables old_tables, new_tables;
  Validator before(In(old_tables)), after(In(new_tables));
  const AddressKey address = KeyOf("123 main st 12395");
  // Opening `after` took the tables from `before`, so this lookup succeeds only if the engine
  // starts its own directory again.
  EXPECT_THAT(before.Look(address), HasSubstr("AABB"));
  EXPECT_THAT(after.Look(address), HasSubstr("AABB"));
  // Once only: the lookup was not repeated on the old tables, and that of `after` did not go to
  // them.
  EXPECT_THAT(old_tables.Calls(), testing::Contains(HasSubstr("12395")).Times(1));
}

// A file of six fields, the last one the ZIP Code, that asks nothing of the address tree.
void WriteShortSet(const TestFolder& folder, const std::string& name, const std::string& resource) {
  const std::vector<lldbuild::SchemaField> fields(6, {"Field", ValueType::kText, 5, 0, {}});
  lldbuild::AddenzaFileWriter file({resource, ""});
  // The records differ in the ZIP Code alone: the library answers for 54321 and fails for 00000.
  for (const auto& [position, zip] : {std::pair(1U, "54321"), {2, "00000"}}) {
    BitWriter record;
    // The values follow one another without gaps in the order of the fields, as the reader accepts
    // a record only if its lines use it up to the last bit.
    for (const char* value : {"X", "N", "Y", "Y", "30", zip}) WriteValue(fields[0], value, record);
    file.Add(position, record);
  }
  const std::vector<uint8_t> bytes = file.Write(lldbuild::GenericSchema("Short", fields));
  folder.Write(name + ".dap", std::string(bytes.begin(), bytes.end()));
}

TEST(ExternalResource, ServesSetsOfOtherShapes) {
  TestKernel kernel;
  TestTables tables;
  WriteShortSet(kernel.folder, "USADPV", "3PT-usadpv");
  Validator validator(In(tables), kernel.folder.Path());
  // The set ends with the ZIP Code and has no place for the answers, so only the flags show that
  // the library was asked.
  EXPECT_EQ(validator.Look({.positions = {1}}), "X,N,Y,Y,30,54321, 104");
  EXPECT_THAT(tables.Calls().back(), testing::StartsWith("HNYY.54321......"));
  EXPECT_EQ(validator.Look({.positions = {2}}), std::to_string(kLookupFailed));

  // The lookup names the engine by the file of the data set, so the same content under another
  // file name ends with an error.
  WriteShortSet(kernel.folder, "RENAMED", "3PT-usadpv");
  EXPECT_EQ(Validator(In(tables), kernel.folder.Path(), "RENAMED").Look({.positions = {1}}),
            "-5600");
  WriteShortSet(kernel.folder, "OTHER", "3PT-other");
  // An engine that is not known is refused at opening, before any lookup.
  EXPECT_EQ(Validator(In(tables), kernel.folder.Path(), "OTHER").opened, kUnknownEngine);
  EXPECT_STREQ(KXErrorText(kUnknownEngine), "3rd party Engine not found");
}

class ExternalResourceThreads : public transport::TransportTest {
 protected:
  ExternalResourceThreads() : TransportTest(transport::TcpAddress()) {}
};

TEST_F(ExternalResourceThreads, AnswersAClientOfTheSampleInstallation) {
  // Without the samples' own library, so that the stand-in shows what has been asked.
  const TestFolder folder;
  folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=usa," ZEL_SAMPLE_DATA
                               "\nDataMappings=USA,United States,USA\nDPVDataLoc=" +
                                   folder.Path() + "\n");
  // Must be set before HKGInit, so that the server takes its settings from this folder.
  setenv("KXWSERVE", folder.Path().c_str(), 1);
  Open({});
  ASSERT_EQ(HKGInit(*end_point_), 0);
  ASSERT_EQ(DS2RegisterServer(*end_point_), 0);
  // Held to the end of the test, because the map given to CreateSets belongs to it.
  const auto environment = HKSAcquireDataEnvironment();
  const transport::OwnedConnection connection = Connect();
  DC2CreateClient create{.connection = connection.get()};
  ASSERT_EQ(DC2Dispatch(create), 0);
  std::unique_ptr<AddenzaSets> sets;
  ASSERT_EQ(create.client->CreateSets(*HKHFindDataMap("USA", environment->maps), "044", &sets), 0);
  ASSERT_EQ(sets->Open("USADPV"), 0);

  UFElementData data = FindAddress("123 main st 12395", "USA");
  // The mailbox has no place in the address and travels as an unplaced element. It turns the N
  // after the delivery point, seen for this address without a mailbox, into Y, and the flags from
  // 14 into 414.
  UFAddElement(data, {datafiles::kUnplaced, 0, 0}, "PMB 7");
  LL2DataRef reference;
  LL2BuildDataRef(data, reference);
  const AddenzaLookupKey key{.data = &data, .reference = &reference};
  std::span<const AddenzaSetResult> results;
  ASSERT_EQ(sets->Lookup({&key, 1}, false, &results), 0);
  ASSERT_EQ(results.size(), 1U);
  EXPECT_EQ(Text(results[0]), "S,N,,,31,12395,1021,123,,,231,Y,,Y,AABB,,,Y,, 414");
  // The definitions of the fields must reach the client along with the values.
  EXPECT_EQ(results[0].lines.at(0).values.at(OutsideRecord::kCmra).field->name, "CMRAConfInd");
}

}  // namespace
}  // namespace addenza
