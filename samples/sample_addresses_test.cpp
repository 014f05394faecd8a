// What everybody may rely on in the sample data sets: they are sound, and they hold the cases that
// the engines' rules for each country need.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/records/transfer.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/settings.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "samples/sample_settings.h"
#include "tools/lldbuild/check_file.h"
#include "tools/lldbuild/data_file.h"

namespace {

using testing::Contains;
using testing::IsSupersetOf;

// The caller owns the search. Additional sets are added in the order given, after the base set; a
// set that does not open is reported here under its name.
std::unique_ptr<LL2Search> Open(const std::string& set,
                                std::initializer_list<const char*> additional = {}) {
  std::unique_ptr<LL2Search> search;
  EXPECT_EQ(0, LL2Search::Open(set.c_str(), ZEL_SAMPLE_DATA, nullptr, &search)) << set;
  for (const char* name : additional) EXPECT_EQ(0, search->AddSet(name, ZEL_SAMPLE_DATA)) << name;
  return search;
}

// "P11:12" for each element of the record, and for the members that were found in its runs.
std::vector<std::string> Elements(const LL2Data& data) {
  std::vector<std::string> elements;
  // Takes the text by value because it is changed in place. Sub-items become words, so "17" and
  // "B" in one name give "P11:17 B", and Trim removes the blanks that empty sub-items leave at the
  // ends.
  auto add = [&](const DDFElementCode& code, std::string text) {
    std::replace(text.begin(), text.end(), datafiles::kNextItem, ' ');
    elements.push_back(DDFElementToText(code) + ":" + std::string(kernel::Trim(text)));
  };
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        // Only what FirstName returns is listed, so a case that searches by another name of an
        // element still has to expect this one.
        add({object.type, level.number, tag.number},
            std::string(datafiles::FirstName(tag.sTagData)));
      }
      // Runs keep their members outside the tags. What is listed here is the member that matched,
      // such as 12, and not the whole run.
      for (const LL2RangeItem& item : level.range.items) {
        add({item.wObjType, item.wLevelNum, item.wTagNumber}, item.psMatch);
      }
    }
  }
  return elements;
}

std::vector<std::filesystem::path> DataFiles() {
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator(ZEL_SAMPLE_DATA)) {
    if (lldbuild::IsStore(entry) || lldbuild::IsExtraData(entry)) files.push_back(entry);
  }
  // Without this check an empty folder would let each test that loops over the files pass without
  // having looked at anything.
  EXPECT_FALSE(files.empty());
  return files;
}

TEST(SampleAddresses, FilesAreSound) {
  // CheckFile answers with an empty text for a sound file, and otherwise with the text that the
  // failure then shows.
  for (const auto& file : DataFiles()) EXPECT_EQ("", lldbuild::CheckFile(file)) << file;
}

// Each element that the record holds, down to the last sub-item of each name.
void ExpectInTable(const LL2Data& data, const DDFElementTable& table) {
  // The code is a copy, since the item number is set for this one lookup.
  auto expect = [&](DDFElementCode code, std::string_view text) {
    // The number of separators is the number of the last sub-item: "17" and "B" have one separator
    // between them, so item 1 is looked up. A name without separators is looked up by the code as
    // it came.
    const auto separators = std::ranges::count(datafiles::FirstName(text), datafiles::kNextItem);
    if (separators > 0) code.item = static_cast<uint16_t>(separators);
    EXPECT_TRUE(DDFLocateElement(table, code)) << DDFElementToText(code) << ":" << text;
  };
  for (const LL2Object& object : data.objects) {
    // Objects of this type are left out of the comparison with the table.
    if (object.type == datafiles::kDefinedValues) continue;
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        expect({object.type, level.number, tag.number}, tag.sTagData);
      }
      // An item without a tag is looked up with an empty text, which has no separators, so just
      // its element code has to be in the table.
      for (const LL2RangeItem& item : level.range.items) {
        expect({item.wObjType, item.wLevelNum, item.wTagNumber},
               item.ptTag.empty() ? "" : item.ptTag[0].sTagData);
      }
    }
  }
}

TEST(SampleAddresses, AgreeWithTheElementTablesOfTheirSettings) {
  for (const auto& file : DataFiles()) {
    if (file.extension() != ".dts" && file.extension() != ".ads") continue;
    SCOPED_TRACE(file);
    // The first three letters of a file name are the base set: GBRNAM belongs to GBR, while for
    // GBR itself both names are equal.
    const std::string name = file.stem(), base = name.substr(0, 3);
    DDFCreateInstance settings{.data = SampleSettings(base.c_str())};
    ASSERT_EQ(0, DDFDispatch(settings));
    DDFGetRecord<DDFElementTable> table{.instance = settings.instance.get()};
    auto search = Open(base);
    // Positions count from 1, and the limit is one past the last. These bounds are for a base set
    // and are replaced below for an additional one.
    uint32_t first = 1, last = search->PositionLimit() - 1;
    // An additional set can only be read on top of its base. It gets a range of positions of its
    // own there, and the loop is narrowed to that range so that the records of the base are not
    // gone through again. Index 0 is right because Open added no other set.
    if (name != base) {
      ASSERT_EQ(0, search->AddSet(name.c_str(), ZEL_SAMPLE_DATA));
      first = search->AdditionalSets()[0].first_position;
      last = search->AdditionalSets()[0].last_position;
      // The elements of an additional set are looked up in the table under its own name; for a
      // base set the field keeps its default.
      table.dataMap = name;
    }
    ASSERT_EQ(0, DDFDispatch(table));
    LL2Data data;
    for (uint32_t position = first; position <= last; ++position) {
      // A record that cannot be read ends the test, since data would then not belong to this
      // position.
      ASSERT_EQ(0, search->GetDataAt(position, &data)) << position;
      // The country closes the list of objects in each record, whichever level the position is at.
      EXPECT_EQ(datafiles::kCountry, data.objects.back().type) << position;
      ExpectInTable(data, *table.record);
    }
  }
}

// Installations refuse companions of another day, and each reader takes the settings from the file
// that it opens.
TEST(SampleAddresses, FilesAgreeOnTheirSettings) {
  for (const auto& file : DataFiles()) {
    SCOPED_TRACE(file);
    const std::string name = file.stem(), extension = file.extension();
    // SampleSettings wants the extension without its dot, hence the step of one character.
    KXIni own = SampleSettings(name.c_str(), extension.c_str() + 1);
    KXIni base = SampleSettings(name.substr(0, 3).c_str());
    // A file without a date gives "none", which does not agree with a dated base.
    EXPECT_EQ(kernel::IniValue(own, "KXDefault", "Date", "none"),
              kernel::IniValue(base, "KXDefault", "Date"));
    // Files of this type must carry the same settings as the base, down to the last entry. For the
    // others the date is enough, as their settings may differ.
    if (extension == ".dts") {
      EXPECT_EQ(kernel::IniToText(own), kernel::IniToText(base));
    }
  }
}

// The addresses that fit the text, element by element.
std::vector<std::vector<std::string>> Find(LL2Search& search, std::string_view text) {
  std::vector<std::vector<std::string>> found;
  LL2ScanRequest scan{.search = &search, .kind = datafiles::ScanKind::kAddresses, .text = text};
  scan.callback = [&](const LL2ScanHit& hit) {
    found.push_back(Elements(*hit.data));
    return 0;
  };
  EXPECT_EQ(0, LL2Dispatch(scan));
  return found;
}

TEST(SampleAddresses, HoldTheCasesThatTheCountriesRulesNeed) {
  // Each row reads: in this set, this text must find at least one address that has this element.
  // Further hits do no harm, so data may be added to a set as long as the named address can still
  // be found.
  const struct {
    const char* set;
    const char* text;
    const char* element;  // of one of the addresses found
  } cases[] = {
      // Two towns have the street, one of them under a second name.
      {"GBR", "12 high street anytown", "P11:12"},
      {"GBR", "12 high street newtown", "P11:12"},
      {"GBR", "12 high street samplebury", "L21:Samplebury"},
      {"GBR", "high street ab1 2ce", "O11:Sample Bakery"},
      {"GBR", "9 high street anytown", "P11:9"},
      {"GBR", "9 chapel row", "P11:9"},
      {"GBR", "b chapel row", "P11:B"},
      {"GBR", "4 meadow way", "P11:4"},
      {"GBR", "rose house flat 3", "P21:3"},
      {"GBR", "unit c old maltings", "P21:C"},
      {"GBR", "anytown dental practice", "P12:Market House"},
      {"GBR", "po box 77 anytown", "O11:Sample Post Shop"},
      {"GBR", "12a station road anytown", "P11:12A"},
      {"GBR", "5 mill lane", "S11:Mill Lane"},
      {"GBR", "5 hill lane", "S11:Hill Lane"},
      {"GBR", "ab2 9np", "C11:AB2 4NP"},
      {"GBR", "mill farm", "L31:Sample Green"},
      {"GBR", "2f1 castle terrace", "P11:9"},

      {"USA", "104 main st anytown", "C21:1003"},
      {"USA", "105 main st anytown", "C21:1013"},
      {"USA", "104 n main st", "S11:N Main St"},
      {"USA", "apt 5 200 main st", "C21:2005"},
      {"USA", "rr 1 box 7", "P12:7"},
      {"USA", "po box 17 12395", "B11:17"},
      {"USA", "12399", "O11:Sample State University"},
      {"USA", "40 hilltop rd", "C21:12ND"},
      {"USA", "24 elm st", "P11:24"},
      {"USA", "calle 1 urb las muestras", "L11:PR"},

      {"CAN", "104 main st n sample falls", "L31:Sampleville"},
      {"CAN", "rue principale 4", "L13:Québec"},
      {"CAN", "church st 2", "L32:Baie-Exemple"},
      {"CAN", "maple tower suite 1200", "O11:Example Insurance"},
      {"CAN", "rr 2 1520", "S12:RR 2"},

      {"AUS", "4 high street exampleton", "L23:Sampleton"},
      {"AUS", "high street sampleton nsw shop 1", "P41:Shop 1"},
      {"AUS", "exchange tower level 2 suite 1", "O11:Sample Accountants"},
      {"AUS", "lot 7 wattle court", "P13:Lot 7"},
      {"AUS", "sampleton shire council", "B14:12"},
      {"AUS", "3 station road south", "S11:Station Road South"},
      {"AUS", "12a station road", "P11:12A"},

      {"NZL", "rd 1 112", "S21:Mill Road"},
      {"NZL", "sample wool company", "B11:77"},
      {"NZL", "sampleton hospital", "B13:4012"},
      {"NZL", "14 queen street unit 3", "P32:3"},
      {"NZL", "te tauira 21", "S21:Pohutukawa Drive"},

      {"FRX", "villexemple cedex", "C11:96109"},
      {"FRX", "résidence les tilleuls entrée b", "P11:25"},
      {"FRX", "12 bis rue de l'église", "P12:BIS"},
      {"FRX", "le petit modèle 4", "P11:4"},

      {"IRL", "dublin 6w sample road 21", "P12:Sample Lodge"},
      {"IRL", "dublin 4 sample road 5", "S12:Bóthar an tSampla"},
      {"IRL", "an tsráid mhór 12", "S11:Main Street"},
      {"IRL", "hillview", "L41:Knocksample"},

      {"SGP", "35 contoh avenue 3 #05-12", "C11:990035"},
      {"SGF", "991010", "P12:Quay Tower"},

      {"AUG", "14 high street 1b", "P32:1B"},
      {"AUE", "old bank flat 2", "P15:Old Bank"},
      {"NZG", "harbour house", "P11:20"},
      {"DEU", "hauptstrasse 2ab", "P11:2ab"},
      {"DEU", "koeln-muster", "L21:Köln-Muster"},
      {"NLD", "hoofdstraat 17 b", "P11:17 B"},
      {"DNK", "havnegade 7 1 tv", "P31:tv"},
      {"ESP", "calle mayor 2 1º izda", "L21:Villaejemplo"},
      {"LUX", "musteréng 2a", "P11:2A"},
      {"LPG", "high street 12 a", "P11:12 A"},
      {"GBA", "the rosery", "P11:25"},
      {"WLS", "high street 5 sampletown", "S11:Stryd Fawr"},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(std::string(row.set) + " " + row.text);
    auto search = Open(row.set);
    // The rows are written in UTF-8 while the search and its data use the engine's code page, so
    // both the text and the expected element are converted. The outer Contains picks an address,
    // the inner one an element within it, which must match in full: "P11:12" is not satisfied by
    // "P11:12A".
    EXPECT_THAT(Find(*search, kernel::FromUtf8(row.text)),
                Contains(Contains(kernel::FromUtf8(row.element))));
  }
}

// The way of a search: find a house, refer to it, send it, and see who lives there.
void VisitNumber12() {
  // GBRNAM supplies the residents; the base set alone ends at the houses, as the last lines show.
  auto search = Open("GBR", {"GBRNAM"});
  uint32_t run = 0;
  LL2Data house;
  LL2ScanRequest scan{.search = search.get(), .text = "12 high street anytown"};
  scan.callback = [&](const LL2ScanHit& hit) {
    // Later hits are passed over without ending the scan, because a value other than 0 would
    // become the result of LL2Dispatch and fail the check below.
    if (run != 0) return 0;  // the base data come first
    // This is the position of the whole run. The house number is not part of it and has to be kept
    // separately, as the match.
    run = hit.items[0].position;
    EXPECT_EQ("12", hit.text);
    EXPECT_EQ(0, search->SetPosition(run));
    EXPECT_EQ(0, search->GetData(&house, 0, true));
    LL2Range& range = house.FindObject(datafiles::kRange)->levels[0].range;
    // The record still describes the run: the even numbers from 2 to 20.
    EXPECT_EQ("P11:{2..20/2}", datafiles::DescribeRun(range, range.items[0]));
    // Chooses one house of the run. LL2BuildDataRef works out the offset from this member, so
    // without it the reference could not tell number 12 from its neighbours.
    range.items[0].psMatch = hit.text;
    return 0;
  };
  ASSERT_EQ(0, LL2Dispatch(scan));
  ASSERT_NE(0u, run);

  std::span<const uint32_t> chain;
  // Sets the position anew, since the scan and its callback have used the same search. The steps
  // to the children below start from here as well.
  ASSERT_EQ(0, search->SetPosition(run));
  ASSERT_EQ(0, search->Chain(&chain));
  LL2DataRef reference;
  LL2BuildDataRef(house, reference);
  // The reference has to begin with the positions of the chain, in the same order.
  EXPECT_TRUE(std::equal(chain.begin(), chain.end(), reference.positions.begin()));
  // The run counts 2, 4, 6, 8, 10, 12 from offset 0, so number 12 is at (12 - 2) / 2 = 5.
  EXPECT_EQ(5, reference.range_offset);
  EXPECT_EQ(search->PositionLimit(), reference.position_limit);

  ByteWriter sent, again;
  // Packs, unpacks and packs again. Equal bytes show that nothing that is sent gets lost on the
  // way, without comparing the structures field by field.
  datafiles::PackData(sent, &house, 0);
  ByteReader reader(sent.View());
  LL2Data received;
  ASSERT_EQ(0, LLDUnpackData(reader, received));
  datafiles::PackData(again, &received, 0);
  EXPECT_TRUE(std::ranges::equal(sent.View(), again.View()));

  LL2Data resident;
  // The resident is two steps below the run, so both must succeed before the data are read.
  ASSERT_EQ(0, search->FirstChild());
  ASSERT_EQ(0, search->FirstChild());
  ASSERT_EQ(0, search->GetData(&resident));
  EXPECT_THAT(Elements(resident), IsSupersetOf({"P11:12", "N11:Sample", "N21:Alex"}));
  // The record merged from both sets names the same offset as the reference above, which ties the
  // resident to number 12 and not to the run as a whole.
  EXPECT_EQ(5u, resident.FindObject(datafiles::kPremise)->levels[0].dwMergedRangeOffset);

  // The same position is valid without the additional set, but has nothing below it. The residents
  // therefore come from GBRNAM alone.
  auto base = Open("GBR");
  ASSERT_EQ(0, base->SetPosition(run));
  EXPECT_EQ(datafiles::kNoSuchPosition, base->FirstChild());
}

TEST(SampleAddresses, LeadFromAHouseToItsResident) { VisitNumber12(); }

TEST(SampleAddressesThreads, LeadFromAHouseToItsResidentForEverybodyAtOnce) {
  std::vector<std::thread> visitors;
  // Each visitor opens searches of its own, so the threads meet only in what the engine shares
  // beneath them. Eight at once make it likely that they overlap.
  for (int i = 0; i < 8; ++i) visitors.emplace_back(VisitNumber12);
  // All must be joined before the vector goes, as destroying a running std::thread ends the
  // process.
  for (std::thread& visitor : visitors) visitor.join();
}

}  // namespace
