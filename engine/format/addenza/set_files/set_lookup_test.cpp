/*
 * Sends requests through WD2Dispatch and compares what comes back as text. The fixture builds a
 * small data map by hand, writes set files into the folder of a test kernel and keeps one instance
 * over them. Its tests add data sets to the map first, write their files where they have some, and
 * then open, describe or look up. The last test does without the fixture: it takes the map of the
 * sample data and looks for people found through the address tree.
 */
#include "engine/format/addenza/set_files/set_lookup.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/format/addenza/set_files/set_file.h"
#include "engine/format/addenza/testing/test_sample_address.h"
#include "engine/format/addenza/testing/test_set_file.h"
#include "engine/transport/housekeeping/environment.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"
#include "tools/lldbuild/addenza/addenza_file.h"
#include "tools/lldbuild/addenza/addenza_schema.h"

namespace addenza {
namespace {

using testing::ElementsAre;

// The only field of the files that WriteLetters makes. It serves both to write the records and to
// describe them in the schema, so the two must stay the same; a result line then has one value,
// which Text reads.
const lldbuild::SchemaField kLetter = {"Letter", ValueType::kText, 10, 0, {}};

// A base set GBR and files beside it, which hold "a" at 5, "b" at 100, "c" at 2000, and "d" and "e"
// for two members at 200.
class SetLookupTest : public testing::Test {
 protected:
  SetLookupTest() {
    base_.kind = HKHDataSet::kBase;
    base_.name = "GBR";
    base_.additional = {&names_};
    names_.kind = HKHDataSet::kAdditional;
    names_.name = "GBRNAM";
    names_.base = &base_;
    // The empty owner makes this a shared pointer that owns nothing, as map_ is a member of the
    // fixture.
    WD2CreateInstance create{.map = {std::shared_ptr<void>(), &map_}, .language = "044"};
    EXPECT_EQ(WD2Dispatch(create), 0);
    instance_ = std::move(create.instance);
  }

  // Belongs to the base set.
  const HKHDataSet& AddSet(const std::string& name, HKHSetKind kind = HKHDataSet::kAddenza) {
    // The caller keeps the reference and base_ keeps a pointer while more sets are added, so sets_
    // must not move its elements when it grows.
    HKHDataSet& set = sets_.emplace_back();
    set.kind = kind;
    set.name = name;
    // The path has no extension; Write appends the one that goes with the kind of set.
    set.file = kernel_.folder.Path(name);
    set.base = &base_;
    (kind == HKHDataSet::kAddenza ? base_.addenza : base_.suppression).push_back(&set);
    return set;
  }
  void Write(const HKHDataSet& set, std::span<const uint8_t> content) const {
    const std::string extension = set.kind == HKHDataSet::kAddenza ? ".dap" : ".sdp";
    // Another file, as a new release is.
    std::filesystem::remove(set.file + extension);
    kernel_.folder.Write(set.name + extension,
                         {reinterpret_cast<const char*>(content.data()), content.size()});
  }
  // The key names the additional set that the positions belong to, and is empty for the base data;
  // the flags are those of SetFile. The title comes back as the description of the definition,
  // which tells one release from another.
  void WriteLetters(const HKHDataSet& set, const std::string& key = "", uint16_t flags = 0,
                    std::string_view title = "Letters") const {
    const auto letter = [](const char* text) {
      BitWriter record;
      WriteValue(kLetter, text, record);
      return record;
    };
    lldbuild::AddenzaFileWriter file({"GEN-" + set.name, key, flags});
    file.Add(5, letter("a"));
    file.Add(100, letter("b"));
    // The place in the vector is the number of the member: 0 has "d" and 1 has "e".
    file.AddMembers(200, std::vector{letter("d"), letter("e")});
    file.Add(2000, letter("c"));
    Write(set, file.Write(lldbuild::GenericSchema(title, {&kLetter, 1})));
  }

  KXStatus Open(const HKHDataSet& set) {
    // Starts a fresh request each time, so the set and definition of an earlier one are gone from
    // open_. Whoever needs to close that set must do so first.
    open_ = {.instance = instance_.get(), .data_set = &set};
    return WD2Dispatch(open_);
  }
  // What the only open set says: a letter for each line, or the status.
  std::string Look(const AddressKey& address) {
    // Needs exactly one open set in the instance, since only the first result is turned into text.
    WD2Lookup lookup{.instance = instance_.get(), .address = &address};
    EXPECT_EQ(WD2Dispatch(lookup), 0);
    EXPECT_EQ(lookup.results.size(), 1u);
    return lookup.results.empty() ? "nothing open" : Text(lookup.results[0]);
  }
  static std::string Text(const AddenzaSetResult& result) {
    if (result.status != 0) return std::to_string(result.status);
    std::string text;
    for (const AddenzaResultLine& line : result.lines) text += line.values[0].text;
    return text;
  }

  const TestKernel kernel_;
  HKHDataSets sets_;
  HKHDataSet base_, names_;
  HKDataMap_t map_ = {.name = "GBR", .base = &base_, .additional = {&names_}};
  // Declared after the data sets and the map, and so destroyed before them. The instance does not
  // keep the map alive itself.
  OwnedInstance instance_;
  WD2OpenSet open_;
};

TEST_F(SetLookupTest, ReadsAFileKnownByItsBytes) {
  const HKHDataSet& set = AddSet("GBRDEM");
  Write(set, TestSetFile());
  ASSERT_EQ(Open(set), 0);
  EXPECT_EQ(open_.definition->code, "GBRDEM");
  EXPECT_EQ(open_.definition->description, "Demo set");
  // Three values make a line, so position 250 has two lines, the first of them with an empty third
  // value. The last three positions are not in the file and must give kNothingFound with no lines.
  const std::pair<uint32_t, std::vector<std::string>> positions[] = {
      {100, {"007", "Rural", "20260601"}},
      {250, {"128", "Urban", "", "009", "None", "19991231"}},
      {0, {}},
      {101, {}},
      {999, {}}};
  for (const auto& [position, values] : positions) {
    const AddressKey address{.positions = {position}};
    WD2Lookup lookup{.instance = instance_.get(), .address = &address};
    ASSERT_EQ(WD2Dispatch(lookup), 0);
    std::vector<std::string> found;
    for (const AddenzaResultLine& line : lookup.results[0].lines) {
      for (const AddenzaFieldValue& value : line.values) found.push_back(value.text);
    }
    EXPECT_EQ(found, values) << position;
    EXPECT_EQ(lookup.results[0].status, values.empty() ? kNothingFound : 0) << position;
  }
}

TEST_F(SetLookupTest, RefusesFilesThatItCannotUnderstand) {
  struct Case {
    const char* fault;
    size_t offset;
    std::vector<uint8_t> bytes;
    KXStatus status;
  };
  // Each case overwrites a few bytes of a good file. 20 and 23 are the lowest and the highest byte
  // of the schema's offset: the first change makes it 0, which means none, the second at least
  // 0x7F000000. 33 is the first byte behind the header, where the name of the resource begins.
  const Case cases[] = {
      {"no schema", 20, {0}, kResourceFailed},
      {"schema behind the end", 23, {0x7F}, kReadFailed},
      {"unknown resource", 33, {'X'}, kUnknownResource},
      {"count of length codes", 61, {0xFF, 0xFF, 0xFF, 0xFF}, kDamaged},
      {"size of the schema", 158, {0x7F}, kReadFailed},
      {"count of strings", 155, {0xFF, 0xFF, 0xFF, 0xFF}, kReadFailed},
      {"count of sections", 179, {0xFF, 0xFF}, kDamaged},
      {"count of tables", 194, {0xFF, 0xFF}, kDamaged},
      {"count of fields", 201, {0xFF, 0xFF}, kDamaged},
      {"too few fields", 201, {2}, kDamaged},
      {"count of value texts", 215, {0xFF, 0xFF}, kDamaged},
  };
  const HKHDataSet& set = AddSet("GBRDEM");
  for (const Case& test : cases) {
    std::vector<uint8_t> file = TestSetFile();
    // at() throws if the sample file ever becomes too short for an offset, where [] would write
    // outside it.
    std::ranges::copy(test.bytes, &file.at(test.offset));
    Write(set, file);
    EXPECT_EQ(Open(set), test.status) << test.fault;
  }
  // A set that fails in Add is closed and not entered, so the same instance can take the good file
  // afterwards.
  Write(set, TestSetFile());
  ASSERT_EQ(Open(set), 0);
  EXPECT_EQ(Look({.positions = {100}}), "007");
}

TEST_F(SetLookupTest, TakesFromAReferenceWhatBelongsToTheSet) {
  // The first 1000 positions are those of the base data.
  const LL2DataRef place = {.base_end = true, .positions = {5, 100}, .position_limit = 1000};
  // The key is in small letters here and in capitals in the files below; the two must still match.
  const LL2DataRef person = {.base_end = true,
                             .additional_end = true,
                             .positions = {5, 100, 2000},
                             .position_limit = 1000,
                             .key = "nam",
                             .alternative_limit = 2000};
  // Takes the reference by value, so each variant is a changed copy and `person` stays as it is.
  const auto with = [](LL2DataRef reference, auto change) {
    change(reference);
    return reference;
  };
  const LL2DataRef no_end =
      with(person, [](auto& ref) { ref.base_end = ref.additional_end = false; });
  const LL2DataRef of_names = with(person, [](auto& ref) { ref.data_set = "GBRNAM"; });
  const LL2DataRef without_name = with(person, [](auto& ref) { ref.alternative_limit = 0; });
  struct Case {
    std::string key;
    uint16_t flags;
    const LL2DataRef& reference;
    std::string found;
  };
  // Position 2000 is not below the limit of 1000, so a file without a key finds only "ab" for the
  // person, while one with the key NAM finds "abc". With kDeepestOnly just the last position that
  // counts for the file is left: "b" or "c". A foreign key finds nothing, unless kForBaseAddresses
  // lets the base positions count. A reference without an end needs kForAllAddresses.
  const Case cases[] = {
      {"", 0, place, "ab"},
      {"", 0, person, "ab"},
      {"", 0, without_name, "ab"},
      {"", 0, no_end, "-2302"},
      {"", SetFile::kForAllAddresses, no_end, "ab"},
      {"", 0, of_names, "-2302"},
      {"", SetFile::kDeepestOnly, place, "b"},
      {"NAM", 0, person, "abc"},
      {"NAM", SetFile::kDeepestOnly, person, "c"},
      {"NAM", 0, no_end, "-2302"},
      {"OTH", 0, person, "-2302"},
      {"OTH", SetFile::kForBaseAddresses, person, "ab"},
      {"OTH", SetFile::kForBaseAddresses | SetFile::kDeepestOnly, without_name, "b"},
  };
  const HKHDataSet& set = AddSet("GBRLET");
  for (const Case& test : cases) {
    WriteLetters(set, test.key, test.flags);
    ASSERT_EQ(Open(set), 0);
    // The difference of the pointers is the index of the case, for the message.
    EXPECT_EQ(Look({.references = {test.reference}}), test.found)
        << test.key << " " << test.flags << " case " << &test - cases;
    if (test.flags == SetFile::kForBaseAddresses) {
      // The same reference that has just found "ab" must find nothing once the address has a
      // selection.
      EXPECT_EQ(Look({.references = {test.reference}, .selection = "12"}), "-2302");
    }
    // Without this the next Open would return kAlreadyOpen, and the file of the next case would
    // not be read.
    WD2Dispatch(WD2CloseSet{open_.set});
  }
}

TEST_F(SetLookupTest, LooksOnceAtEachPlaceAndMember) {
  const HKHDataSet& set = AddSet("GBRLET");
  WriteLetters(set);
  ASSERT_EQ(Open(set), 0);
  const LL2DataRef first = {.base_end = true, .positions = {5}};
  LL2DataRef member = {.base_end = true, .positions = {200}, .range_offset = 1};
  // The place of `first` comes twice but gives its "a" once; member 1 at 200 gives "e".
  EXPECT_EQ(Look({.references = {first, member, first}}), "ae");
  LL2DataRef other = member;
  other.range_offset = 0;
  // The same position with another member is another place to look, so both records come, in the
  // order of the references.
  EXPECT_EQ(Look({.references = {member, other}}), "ed");
  other.range_offset = -1;
  // A reference without a member of its own takes the one from the address, here 0, and finds "d".
  // In the next check neither names one, and position 200 holds nothing for the run as a whole.
  EXPECT_EQ(Look({.references = {member, other}, .sub_item = 0}), "ed");
  EXPECT_EQ(Look({.references = {other}}), "-2302");
}

TEST_F(SetLookupTest, OpensSuppressionSetsOnlyToLookSomethingUp) {
  const AddressKey address{.positions = {5}};
  WD2SuppressionLookup lookup{.instance = instance_.get(), .address = &address};
  // No suppression set is known yet, which is an error and not an empty result.
  EXPECT_EQ(WD2Dispatch(lookup), kDamaged);

  const HKHDataSet& away = AddSet("GBRGSF", HKHDataSet::kSuppression);
  const HKHDataSet& dead = AddSet("GBRMOR", HKHDataSet::kSuppression);
  WriteLetters(away);
  WriteLetters(dead);
  // The sets were added after the instance was made. It sees them because it reads the lists of
  // the map only now.
  ASSERT_EQ(WD2Dispatch(WD2RegisterSets{instance_.get()}), 0);
  ASSERT_EQ(WD2Dispatch(lookup), 0);
  ASSERT_EQ(lookup.results.size(), 2u);
  EXPECT_EQ(Text(lookup.results[1]), "a");

  // A set that fails leaves none open behind it.
  Write(away, {});
  EXPECT_EQ(WD2Dispatch(lookup), kReadFailed);
  WriteLetters(away);
  EXPECT_EQ(WD2Dispatch(lookup), 0);
  // Would be kAlreadyOpen if a lookup had left the set open.
  EXPECT_EQ(Open(away), 0);
}

TEST_F(SetLookupTest, DescribesSetsWithoutDisturbingThem) {
  const HKHDataSet& set = AddSet("GBRLET");
  WriteLetters(set);
  WD2DescribeSet describe{.instance = instance_.get(), .data_set = &set};
  ASSERT_EQ(WD2Dispatch(describe), 0);
  // Succeeds only because describing has closed the set again. The lookup further down shows the
  // reverse: a set that was open stays open.
  ASSERT_EQ(Open(set), 0);
  EXPECT_EQ(Open(set), kAlreadyOpen);
  ASSERT_EQ(WD2Dispatch(describe), 0);
  EXPECT_EQ(Look({.positions = {5}}), "a");
  // The second Open failed but had already filled in the set, so open_ can still be used to close
  // it.
  WD2Dispatch(WD2CloseSet{open_.set});

  WriteLetters(set, "", 0, "New release");
  // The set is closed now, so describing it reads the new file, and the definition has the new
  // title.
  ASSERT_EQ(WD2Dispatch(describe), 0);
  EXPECT_EQ(describe.definition->description, "New release");
}

TEST_F(SetLookupTest, KnowsAPseudoSetByTheSetsThatItBelongsTo) {
  HKHDataSet& set = const_cast<HKHDataSet&>(AddSet("GBRPSE"));
  set.contents = HKHDataSet::kPseudo;
  // Now the set hangs on two owners, the base set and the names, and becomes known once for each.
  // It has no file, so only its owners make it known at all.
  names_.addenza = {&set};
  ASSERT_EQ(Open(set), 0);
  EXPECT_EQ(open_.definition->data_key, "GBR");
  // Takes the other of the two entries, which is still closed; hence 0 and not kAlreadyOpen, and a
  // different data key.
  ASSERT_EQ(Open(set), 0);
  EXPECT_EQ(open_.definition->data_key, "GBRNAM");
}

TEST_F(SetLookupTest, GoesOnWithAnotherMap) {
  const HKHDataSet& kept = AddSet("GBRLET");
  const HKHDataSet& ended = AddSet("GBROLD");
  for (const HKHDataSet* set : {&kept, &ended}) {
    WriteLetters(*set);
    ASSERT_EQ(Open(*set), 0);
  }
  HKHDataSet base;
  base.name = "GBR";
  HKHDataSet renewed;
  renewed.kind = kept.kind;
  renewed.name = kept.name;
  // Same name and kind as `kept` but the path of another file, so the set has to be opened anew
  // from there.
  renewed.file = ended.file;
  base.addenza = {&renewed};
  const HKDataMap_t map = {.name = "GBR", .base = &base};
  WD2ChangeMap change{.instance = instance_.get(), .map = {std::shared_ptr<void>(), &map}};
  ASSERT_EQ(WD2Dispatch(change), 0);
  // Look expects a single result, so this also shows that GBROLD, which the new map lacks, has
  // ended.
  EXPECT_EQ(Look({.positions = {100}}), "b");
  // The new map and its data sets are local and the instance does not own them, so it has to go
  // before they do.
  instance_.reset();
}

// The compiler, the address tree and the files must agree on keys and positions.
TEST(SampleSuppression, SpeaksOfThePersonThatWasFound) {
  const TestKernel kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  ASSERT_EQ(HKSInit(), 0);
  const auto environment = HKSAcquireDataEnvironment();
  // The pointer leads to one map but shares the ownership of the whole environment, which
  // therefore stays as long as the instance holds the map.
  WD2CreateInstance create{.map = {environment, HKHFindDataMap("GBS", environment->maps)}};
  ASSERT_EQ(WD2Dispatch(create), 0);
  ASSERT_EQ(WD2Dispatch(WD2RegisterSets{create.instance.get()}), 0);
  const auto look = [&](const char* text, const char* additional) {
    AddressKey address;
    // The positions come from the address tree and not from this test; they find a record only if
    // the set files were built with the same ones.
    LL2BuildDataRef(FindAddress(text, "GBR", additional), address.references.emplace_back());
    WD2SuppressionLookup lookup{.instance = create.instance.get(), .address = &address};
    EXPECT_EQ(WD2Dispatch(lookup), 0);
    std::string found;
    for (const AddenzaSetResult& result : lookup.results) {
      // Sets that know nothing about the address are passed over, so the text also shows that no
      // other set has answered.
      if (result.status == 0) found += result.set->code + "=" + result.lines[0].values[0].text;
    }
    return found;
  };
  EXPECT_EQ(look("john specimen station road", "GBRMOR"), "GBRMOR=90");
  EXPECT_EQ(look("terry gone mill lane", "GBRGSF"), "GBRGSF=Y");
  // Without an additional set no person is found, only the address, and so neither set may answer.
  EXPECT_EQ(look("7 station road anytown", nullptr), "");
}

}  // namespace
}  // namespace addenza
