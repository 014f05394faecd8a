#include "engine/indexes/keyfinder/key_finder.h"

#include <gmock/gmock.h>

#include <set>

#include "engine/datafiles/records/range.h"
#include "engine/indexes/keyfinder/key_search.h"
#include "kernel/error.h"
#include "kernel/testing/test_folder.h"
#include "kernel/testing/test_hex.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/build.h"
#include "tools/lldbuild/check_file.h"

namespace keyfinder {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The texts of the given elements that the record has.
std::string Describe(const LL2Data& found) {
  const LL2Data data = datafiles::WithChosenMembers(found);
  std::string text;
  for (const DDFElementCode code : {DDFElementCode{datafiles::kName, 1},
                                    {datafiles::kOrganisation},
                                    {datafiles::kPremise, 0, 0},
                                    {datafiles::kTelephoneKey}}) {
    if (LL2FindTag(data, code) != nullptr) (text += datafiles::ElementName(data, code)) += "; ";
  }
  for (const LL2Tag& tag : data.FindObject(datafiles::kFinding)->levels[0].tags) {
    text += "[" + tag.sTagData + "]";
  }
  return text;
}

class KeyFinderTest : public testing::Test {
 protected:
  void OpenData(const char* directory = ZEL_SAMPLE_DATA, const char* name = "GBR") {
    std::unique_ptr<LL2Search> data;
    ASSERT_EQ(0, LL2Search::Open(name, directory, nullptr, &data));
    data_ = std::move(data);
  }

  KXStatus Open(std::vector<KeySet> sets, uint32_t flags = 0) {
    KFSOpenIndexes open{data_, sets, flags};
    const KXStatus status = KFSDispatch(open);
    keys_ = std::move(open.instance);
    return status;
  }

  void OpenSamples(uint32_t flags = 0) {
    ASSERT_EQ(0, Open({{ZEL_SAMPLE_DATA, "GBRTEL"},
                       {ZEL_SAMPLE_DATA, "GBRTPS", true},
                       {ZEL_SAMPLE_DATA, "GBRFPS", true}},
                      flags));
  }

  std::vector<std::string> Matches(KFSGetMatches request = {}) {
    request.instance = keys_.get();
    EXPECT_EQ(0, KFSDispatch(request));
    std::vector<std::string> texts;
    for (const KFSReturnItem& item : request.items) texts.push_back(Describe(*item.data));
    return texts;
  }

  std::vector<std::string> Find(std::string_view text, KFSSearch request = {}) {
    KFSReset reset{keys_.get()};
    EXPECT_EQ(0, request.no_reset ? 0 : KFSDispatch(reset));
    request.instance = keys_.get();
    request.text = text;
    EXPECT_EQ(0, KFSDispatch(request));
    return Matches();
  }

  TestFolder folder_;
  std::shared_ptr<LL2Search> data_;
  OwnedInstance keys_;
};

TEST_F(KeyFinderTest, FindsTheAddressesOfANumber) {
  OpenData();
  OpenSamples();
  EXPECT_THAT(Find("01632 960-040"), ElementsAre("Sample Bakery; 40; 01632960040; [GBRTEL]"));
  EXPECT_EQ(2u, Find("01632960044").size());
  EXPECT_THAT(Find("0163296004"), IsEmpty());
  EXPECT_THAT(Find("01632960012"), ElementsAre("12; 01632960012; [GBRTEL]"));

  ASSERT_EQ(0, data_->AddSet("GBRNAM", ZEL_SAMPLE_DATA));
  OpenSamples(kExpandResults);
  EXPECT_THAT(Find("01632960012"),
              ElementsAre("12; 01632960012; [GBRTEL]", "Alex; 12; 01632960012; [GBRTEL]"));
}

TEST_F(KeyFinderTest, SaysOfAnAddressWhetherItsNumberIsListed) {
  OpenData();
  OpenSamples();
  const LL2Data address;
  EXPECT_THAT(Find("01632960107", {.data = &address}),
              ElementsAre("[GBRTPS][Y][01632960107]", "[GBRFPS][]"));
  EXPECT_THAT(Matches({.names = "ABC,gbrfps"}), ElementsAre("[GBRFPS][]"));
  EXPECT_EQ(3u, Find("01632960044", {.no_reset = true, .data = &address}).size());

  EXPECT_EQ(3u, Find("01632960040", {.flags = kAnyReturnKind}).size());
  EXPECT_EQ(2u, Matches({.selector = kSuppressionSets}).size());
  EXPECT_EQ(1u, Matches({.selector = kOtherSets}).size());

  const DDFElementCode meter = {datafiles::kKey}, telephone = {datafiles::kTelephoneKey};
  EXPECT_THAT(Find("01632960040", {.elements = {&meter, 1}}), IsEmpty());
  EXPECT_EQ(1u, Find("01632960040", {.elements = {&telephone, 1}}).size());
  EXPECT_EQ(1u,
            Find("01632960040", {.flags = kIgnoreRestrictions, .elements = {&meter, 1}}).size());
}

TEST_F(KeyFinderTest, FindsEveryKeyOfALargeFileAndLongListsOfAddresses) {
  std::string input = "@set TST date=15/03/2026\n@order\nS1 P1\n@data\n";
  for (int i = 0; i < 5000; ++i) {
    input += kernel::Format("S11:High; P11:%d +TEL=%d%s\n", i, i * 7, i < 129 ? " +TEL=1" : "");
  }
  input += "S11:Low; P11:{1..999}\n@keys TEL return=address element=T11\n";
  input += "@ads NAM\n@order\nP1 N1\nS11:Low; P11:300; N11:Sample +TEL=2\n";
  ASSERT_EQ("", lldbuild::BuildDataSet(folder_.Write("t.set", input), folder_.Path()).error);
  EXPECT_EQ("", lldbuild::CheckFile(folder_.Path("TEL.kfx")));
  OpenData(folder_.Path().c_str(), "TST");
  ASSERT_EQ(0, Open({{folder_.Path(), "TEL"}}));
  for (int i = 0; i < 5000; ++i) {
    ASSERT_THAT(Find(std::to_string(i * 7)),
                ElementsAre(kernel::Format("%d; %d; [TEL]", i, i * 7)));
  }
  EXPECT_EQ(129u, Find("1").size());
  EXPECT_THAT(Find("2"), ElementsAre("300; 2; [TEL]"));
  EXPECT_THAT(Find("3"), IsEmpty());
}

// Derived by hand: version 1, strategy 2, positions as answers, scrambled keys.
std::vector<uint8_t> OldFile() {
  std::vector<uint8_t> bytes;
  auto put = [&](size_t offset, std::string_view hex) {
    bytes.resize(offset);
    for (const uint8_t byte : FromHex(hex)) bytes.push_back(byte);
  };
  put(0, "0100 0100 01000000 40000000 07000000");
  put(64,
      "4f4c440000000000 0200 b0000000 0100 0000 0300 0000 10000000 80000000 a6000000 16000000"
      "d0000000");
  put(128, "00000000 01000000");
  put(156, "06000000 0100 0000014b  03000000 02000000 4100");  // K1; positions; a name
  // "13" with value 0, "12" with the list at 0, "11" with position 16. The masks are 1, 1 and 12,
  // and each record's scrambling runs on into the head of the next.
  put(176, "07 01 00000000 32  07 02 02 05 0080 33  08 83 12 05 0000 3d3c");
  put(208, "82 42 09000000 0100  00 0a000000");
  return bytes;
}

TEST_F(KeyFinderTest, ReadsOlderAndScrambledFiles) {
  OpenData();
  const std::vector<uint8_t> bytes = OldFile();
  KeySearch search(*data_, false);
  std::vector<SubIndex> sub_indexes;
  ASSERT_EQ(0, ReadKeyFile(bytes, "old", &sub_indexes));
  KFSIndexEntry entry{.index = sub_indexes.at(0)};
  EXPECT_THAT(*entry.index.restriction,
              ElementsAre(DDFElementCode{datafiles::kKey, 0, kAnyElement, 0}));
  for (const char* key : {"11", "12", "13"}) ASSERT_EQ(0, search.KFSTreeSearch(entry, key));
  ASSERT_EQ(2u, entry.blocks.size());
  EXPECT_EQ("[OLD][16]", Describe(entry.blocks[0].data));
  EXPECT_EQ("[OLD][9]", Describe(entry.blocks[1].data));
}

TEST_F(KeyFinderTest, RefusesFilesThatItCannotUse) {
  const struct {
    size_t place;
    uint8_t value;
    KXStatus status;
  } cases[] = {{2, 2, kUnusableIndex}, {72, 3, kUnusableIndex}, {132, 2, kUnusableIndex},
               {7, 0x7F, kReadFailed}, {160, 9, kReadFailed},   {76, 1, kReadFailed},
               {4, 0, kReadFailed}};
  for (const auto& one : cases) {
    std::vector<uint8_t> bytes = OldFile();
    bytes[one.place] = one.value;
    std::vector<SubIndex> sub_indexes;
    EXPECT_EQ(one.status, ReadKeyFile(bytes, "old", &sub_indexes)) << one.place;
    EXPECT_THAT(KXErrorText(one.status), testing::HasSubstr("ile "));  // and no mere number
  }
  OpenData();
  EXPECT_EQ(kFileNotFound, Open({{ZEL_SAMPLE_DATA, "GBRTEL"}, {ZEL_SAMPLE_DATA, "NONE"}}));
  EXPECT_EQ(nullptr, keys_);
}

}  // namespace
}  // namespace keyfinder
