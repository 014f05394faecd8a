// Data files with errors in them: every one must give an answer or an error code, soon.
#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "engine/datafiles/testing/read_every_way.h"
#include "engine/datafiles/testing/sample_set.h"

namespace datafiles {
namespace {

// The tests below damage one of these at a time while the other three stay whole.
constexpr const char* kFiles[] = {"GBR.dts", "GBR.tpx", "GBRNAM.ads", "GBRMOR.ads"};

// Each case overwrites a file, reads all the sets and puts the whole file back, so that the next
// case meets a single fault again.
class DamageTest : public testing::Test {
 protected:
  // A complete walk takes two steps for each node, one down and one on, and the helper allows
  // three. kEndless thus means that damaged links lead in a circle, which fails the test whatever
  // status the caller expects.
  KXStatus ReadEveryWay() {
    KXStatus status = sample::ReadEveryWay(sets_.folder.Path());
    EXPECT_NE(sample::kEndless, status);
    return status;
  }

  // The table follows the header directly. The name must be one that the file has, since nothing
  // else ends the loop. The reference points into the string and holds as long as that is not
  // reallocated.
  static SectionEntry& Section(std::string& file, std::string_view name) {
    auto* sections = reinterpret_cast<SectionEntry*>(file.data() + sizeof(FileHeader));
    while (std::string_view(sections->name, 4) != name) ++sections;
    return *sections;
  }
  // The index counts entries of T, not bytes: as NodeEntry, 4 is 64 bytes into NODE; as uint8_t it
  // is the fifth byte.
  template <typename T>
  static T& Entry(std::string& file, std::string_view section, size_t index) {
    return reinterpret_cast<T*>(file.data() + Section(file, section).offset)[index];
  }

  sample::Sets sets_;
};

TEST_F(DamageTest, CutFilesAreRefused) {
  // Undamaged files must read without error, or the codes expected below would prove nothing.
  ASSERT_EQ(0, ReadEveryWay());
  for (const char* name : kFiles) {
    const std::string whole = sets_.folder.Read(name);
    // 127 is one byte less than a FileHeader. The sums are left as they are, since only the size
    // is at fault.
    for (size_t size : {size_t{0}, size_t{31}, size_t{127}, whole.size() / 2}) {
      sets_.Overwrite(name, whole.substr(0, size));
      EXPECT_EQ(kDamaged, ReadEveryWay()) << name << " of " << size;
    }
    sets_.Overwrite(name, whole);
  }
}

TEST_F(DamageTest, HeaderFieldsAreChecked) {
  // What all zeros and what all ones in a field give; of the fields that only some files fill, an
  // error or an answer.
  constexpr KXStatus kEither = 1;
  // Build and base_build are adjacent, so the row with 16 bytes changes both alike: they agree
  // with each other but not with the other files. A first_position of 0 is right in base files and
  // wrong in an .ads, hence kEither.
  const struct {
    size_t offset, size;
    KXStatus zeros, ones;
  } fields[] = {
      {offsetof(FileHeader, magic), 8, kOtherFormat, kOtherFormat},
      {offsetof(FileHeader, major), 2, kOtherFormat, kOtherFormat},
      {offsetof(FileHeader, minor), 2, 0, 0},
      {offsetof(FileHeader, kind), 1, kOtherFormat, kOtherFormat},
      {offsetof(FileHeader, flags), 1, 0, 0},
      {offsetof(FileHeader, section_count), 2, kDamaged, kDamaged},
      {offsetof(FileHeader, payload_length), 8, kDamaged, kDamaged},
      {offsetof(FileHeader, build), 8, kEither, kEither},
      {offsetof(FileHeader, base_build), 8, kEither, kEither},
      {offsetof(FileHeader, build), 16, kOtherRelease, kOtherRelease},
      {offsetof(FileHeader, name), 12, 0, 0},
      {offsetof(FileHeader, key), 4, 0, 0},
      {offsetof(FileHeader, first_position), 4, kEither, kDamaged},
      {offsetof(FileHeader, position_limit), 4, kDamaged, kDamaged},
      {offsetof(FileHeader, node_count), 4, kDamaged, kDamaged},
      {offsetof(FileHeader, date), 4, 0, 0},
      {offsetof(FileHeader, zeros), 48, 0, 0},
      {offsetof(FileHeader, sections_crc), 4, kDamaged, kDamaged},
      {offsetof(FileHeader, header_crc), 4, kDamaged, kDamaged},
  };
  for (const char* name : kFiles) {
    const std::string whole = sets_.folder.Read(name);
    for (const auto& field : fields) {
      for (auto [value, expected] : {std::pair('\0', field.zeros), std::pair('\xFF', field.ones)}) {
        std::string changed = whole;
        // As many bytes go in as come out, so everything behind the field keeps its offset.
        changed.replace(field.offset, field.size, field.size, value);
        // Without new sums every change would end as kDamaged at the checksum and the check of the
        // field itself would not be reached. The two sums are left wrong, as they are what is
        // tested there.
        if (field.offset < offsetof(FileHeader, sections_crc)) sample::RepairSums(changed);
        sets_.Overwrite(name, changed);
        KXStatus status = ReadEveryWay();
        EXPECT_TRUE(status == expected || expected == kEither)
            << name << " at " << field.offset << " as " << int{value} << ": " << status;
      }
    }
    std::string unrepaired = whole;
    // The table above shows that any date is accepted once the sums are right, so here only the
    // header's sum can refuse the file.
    unrepaired[offsetof(FileHeader, date)] ^= 1;
    sets_.Overwrite(name, unrepaired);
    EXPECT_EQ(kDamaged, ReadEveryWay());
    sets_.Overwrite(name, whole);
  }
}

TEST_F(DamageTest, KnownFaultsAreFound) {
  struct Fault {
    const char* file;
    const char* name;
    // A plain function pointer is enough because the lambdas capture nothing.
    void (*make)(std::string& file);
  };
  // Node numbers are those of the sample base: node 3 spans 3 to 11 and has end 12, its child 4
  // spans 4 to 8 and has end 9. An end of 13 for node 4 therefore reaches past its parent, and an
  // end of 2 for node 3 lies before the node itself.
  const Fault faults[] = {
      {"GBR.dts", "section behind the end",
       [](std::string& f) { Section(f, "TEXT").length = f.size(); }},
      {"GBR.dts", "overlapping sections",
       [](std::string& f) { Section(f, "RECS").offset = Section(f, "NODE").offset; }},
      {"GBR.dts", "missing section", [](std::string& f) { Section(f, "TOFF").name[0] = 'X'; }},
      {"GBR.dts", "node its own parent",
       [](std::string& f) { Entry<NodeEntry>(f, "NODE", 4).parent = 4; }},
      {"GBR.dts", "parent that is the node's child",
       [](std::string& f) { Entry<NodeEntry>(f, "NODE", 3).parent = 4; }},
      {"GBR.dts", "end before the start",
       [](std::string& f) { Entry<NodeEntry>(f, "NODE", 3).end = 2; }},
      {"GBR.dts", "end behind the parent's",
       [](std::string& f) { Entry<NodeEntry>(f, "NODE", 4).end = 13; }},
      {"GBR.dts", "record at the last byte",
       [](std::string& f) {
         // The record moves to the last unit of 4 bytes in the section.
         Entry<NodeEntry>(f, "NODE", 6).record =
             static_cast<uint32_t>(Section(f, "RECS").length / kRecordAlignment - 1);
         // Eight levels are still allowed, so the count passes; what must be noticed is that the 3
         // bytes behind it cannot hold them.
         f[Section(f, "RECS").offset + Section(f, "RECS").length - kRecordAlignment] = 8;
       }},
      {"GBR.dts", "texts out of order",
       [](std::string& f) { Entry<uint32_t>(f, "TOFF", 2) = 0xFFFF; }},
      {"GBR.dts", "text number that is the count of texts",
       [](std::string& f) {
         // Behind the count of levels, the form, the count of tags and the tag's number.
         size_t number = Entry<NodeEntry>(f, "NODE", 3).record * kRecordAlignment + 4;
         // TOFF has one entry more than there are texts, so length / 4 - 1 is their count and the
         // first number that is not valid. It fits a V of one byte while the count is below 128.
         Entry<uint8_t>(f, "RECS", number) =
             static_cast<uint8_t>(Section(f, "TOFF").length / 4 - 1);
       }},
      {"GBR.tpx", "postings that descend",
       [](std::string& f) {
         // A second position is needed to make the list descend. The first difference is 0 and
         // takes one byte, so the second begins at offset + 1; the five bytes written there are
         // the V of 0xFFFFFFFF, which adds up to one less in 32 bits.
         auto* list = &Entry<ListEntry>(f, "LIST", 0);
         while (list->position_count < 2) ++list;
         // The second one, as the first less 1.
         f.replace(Section(f, "POST").offset + list->offset + 1, 5, "\xFF\xFF\xFF\xFF\x0F");
       }},
      {"GBR.tpx", "position with the top bit",
       [](std::string& f) { Entry<SkipEntry>(f, "SKIP", 0).position = 0xFFFF0000; }},
      {"GBR.tpx", "subtree without its own top",
       [](std::string& f) { Entry<uint8_t>(f, "SPAN", 0) = 0; }},
      {"GBR.tpx", "word with lists behind the last one",
       [](std::string& f) { Entry<WordEntry>(f, "WORD", 0).list_count = 1000; }},
      {"GBR.tpx", "list without postings",
       [](std::string& f) { Entry<ListEntry>(f, "LIST", 3).offset = Section(f, "POST").length; }},
      {"GBRNAM.ads", "graft below another node",
       [](std::string& f) { Entry<uint32_t>(f, "GRFT", 0) = 20; }},
      {"GBRNAM.ads", "wrong count of grafts",
       [](std::string& f) { Entry<uint8_t>(f, "GBIT", 0) = 0xFF; }},
      {"GBRNAM.ads", "merged node that does not exist",
       [](std::string& f) { Entry<MergeEntry>(f, "MERG", 0).own = 3; }},
  };
  for (const Fault& fault : faults) {
    const std::string whole = sets_.folder.Read(fault.file);
    std::string changed = whole;
    fault.make(changed);
    // Changes to the section table, such as a moved offset, would otherwise be stopped by its sum.
    sample::RepairSums(changed);
    sets_.Overwrite(fault.file, changed);
    EXPECT_EQ(kDamaged, ReadEveryWay()) << fault.name;
    sets_.Overwrite(fault.file, whole);
  }
}

// Ten thousand changes take minutes under the sanitizers, so they run as ten tests side by side.
class RandomDamageTest : public DamageTest, public testing::WithParamInterface<unsigned> {};
// Ten seeds with 1000 rounds each.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomDamageTest, testing::Range(0U, 10U));

TEST_P(RandomDamageTest, AnyChangedByteGivesAnAnswerSoon) {
  // The seed is fixed for each parameter, so a failing round comes again in the next run. Adding
  // or reordering draws below changes all rounds after it.
  std::mt19937 random(20260315 + GetParam());
  std::string whole[std::size(kFiles)];
  for (size_t i = 0; i < std::size(kFiles); ++i) whole[i] = sets_.folder.Read(kFiles[i]);
  for (int round = 0; round < 1000; ++round) {
    size_t file = random() % std::size(kFiles);
    std::string changed = whole[file];
    size_t place = random() % changed.size();
    // The value can equal the old byte, and a change to one of the two header sums is undone by
    // RepairSums; such rounds read whole files.
    auto value = static_cast<char>(random());
    changed[place] = value;
    sample::RepairSums(changed);
    sets_.Overwrite(kFiles[file], changed);
    // Standard clock() counts processor time, so waiting for the disk should not use up the limit.
    const std::clock_t begin = std::clock();
    // The status is free here: an error and an answer are both fine, and an endless walk is
    // reported inside.
    ReadEveryWay();
    const std::clock_t taken = std::clock() - begin;
    sets_.Overwrite(kFiles[file], whole[file]);
    ASSERT_LT(taken, 10 * CLOCKS_PER_SEC)
        << kFiles[file] << ": byte " << place << " as " << static_cast<int>(value);
    // A failure inside ReadEveryWay does not say which byte was changed, so the test stops here
    // and names it.
    if (HasFailure())
      FAIL() << kFiles[file] << ": byte " << place << " as " << static_cast<int>(value);
  }
}

}  // namespace
}  // namespace datafiles
