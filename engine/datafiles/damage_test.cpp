// Data files with errors in them: every one must give an answer or an error code, soon.
#include <gtest/gtest.h>

#include <chrono>
#include <random>

#include "engine/datafiles/sample_set.h"
#include "engine/datafiles/use_all.h"

namespace datafiles {
namespace {

// DamageTest's random test picks a file by its index here, so another order or number of entries
// makes the same seed damage other places.
constexpr const char* kFiles[] = {"GBR.dts", "GBR.tpx", "GBRNAM.ads", "GBRMOR.ads"};

class DamageTest : public testing::Test {
 protected:
  // The status goes back to the caller, but kEndless fails the test here, so even callers that
  // drop the status notice a walk that does not end.
  KXStatus UseAll() {
    KXStatus status = sample::UseAll(sets_.folder.Path());
    EXPECT_NE(sample::kEndless, status);
    return status;
  }

  // Walks the table that begins right behind the header and compares four characters of each name.
  // The loop has no other end, so the file must hold the section asked for. The reference points
  // into the string and lasts only while its buffer stays where it is.
  static SectionEntry& Section(std::string& file, std::string_view name) {
    auto* sections = reinterpret_cast<SectionEntry*>(file.data() + sizeof(FileHeader));
    while (std::string_view(sections->name, 4) != name) ++sections;
    return *sections;
  }
  // The index counts entries of T, while the section's offset counts bytes from the start of the
  // file. It is not compared with the section's length.
  template <typename T>
  static T& Entry(std::string& file, std::string_view section, size_t index) {
    return reinterpret_cast<T*>(file.data() + Section(file, section).offset)[index];
  }

  // GoogleTest makes a new fixture object for each test, so damage never passes from one test to
  // the next. Within a test each changed file has to be written back.
  sample::Sets sets_;
};

TEST_F(DamageTest, CutFilesAreRefused) {
  // The unharmed files must pass first; otherwise a kDamaged below would prove nothing about the
  // cut.
  ASSERT_EQ(0, UseAll());
  for (const char* name : kFiles) {
    const std::string whole = sets_.folder.Read(name);
    for (size_t size : {size_t{0}, size_t{31}, size_t{127}, whole.size() / 2}) {
      sets_.Overwrite(name, whole.substr(0, size));
      EXPECT_EQ(kDamaged, UseAll()) << name << " of " << size;
    }
    sets_.Overwrite(name, whole);
  }
}

TEST_F(DamageTest, HeaderFieldsAreChecked) {
  for (const char* name : kFiles) {
    const std::string whole = sets_.folder.Read(name);
    // Goes through the header two bytes at a time and sets each pair to 0x0000, then to 0xFFFF. No
    // status is expected, because a pair may have held that value already; what counts is that
    // UseAll comes to an end.
    for (size_t field = 0; field < offsetof(FileHeader, zeros); field += 2) {
      for (char value : {'\0', '\xFF'}) {
        std::string changed = whole;
        changed[field] = changed[field + 1] = value;
        sample::RepairSums(changed);
        sets_.Overwrite(name, changed);
        UseAll();
      }
    }
    // One flipped bit, this time without repaired sums, must be enough for a refusal.
    std::string unrepaired = whole;
    unrepaired[offsetof(FileHeader, date)] ^= 1;
    sets_.Overwrite(name, unrepaired);
    EXPECT_EQ(kDamaged, UseAll());
    sets_.Overwrite(name, whole);
  }
}

TEST_F(DamageTest, KnownFaultsAreFound) {
  struct Fault {
    const char* file;
    const char* name;
    // A plain function pointer suffices because the lambdas in the table capture nothing.
    void (*make)(std::string& file);
  };
  const Fault faults[] = {
      {"GBR.dts", "section behind the end",
       [](std::string& f) { Section(f, "TEXT").length = f.size(); }},
      {"GBR.dts", "overlapping sections",
       [](std::string& f) { Section(f, "RECS").offset = Section(f, "NODE").offset; }},
      {"GBR.dts", "missing section", [](std::string& f) { Section(f, "TOFF").name[0] = 'X'; }},
      {"GBR.dts", "node its own parent",
       [](std::string& f) { Entry<NodeEntry>(f, "NODE", 4).parent = 4; }},
      {"GBR.dts", "end before the start",
       [](std::string& f) { Entry<NodeEntry>(f, "NODE", 3).end = 2; }},
      {"GBR.dts", "end behind the parent's",
       [](std::string& f) { Entry<NodeEntry>(f, "NODE", 4).end = 13; }},
      {"GBR.dts", "record at the last byte",
       [](std::string& f) {
         // Record numbers count in steps of kRecordAlignment. In a section of ten such steps the
         // last one has number 9, so the record starts there with a single step left before the
         // section's end.
         Entry<NodeEntry>(f, "NODE", 6).record =
             static_cast<uint32_t>(Section(f, "RECS").length / kRecordAlignment - 1);
         f[Section(f, "RECS").offset + Section(f, "RECS").length - kRecordAlignment] = 8;
       }},
      {"GBR.dts", "texts out of order",
       [](std::string& f) { Entry<uint32_t>(f, "TOFF", 2) = 0xFFFF; }},
      {"GBR.tpx", "postings out of order",
       [](std::string& f) { Entry<SkipEntry>(f, "SKIP", 0).position = 0xFFFF0000; }},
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
    // The sums are repaired after the fault is made; otherwise the files could be refused for
    // their sums, and the check meant by the fault would not be reached.
    sample::RepairSums(changed);
    sets_.Overwrite(fault.file, changed);
    EXPECT_EQ(kDamaged, UseAll()) << fault.name;
    sets_.Overwrite(fault.file, whole);
  }
}

TEST_F(DamageTest, AnyChangedByteGivesAnAnswerSoon) {
  // The fixed seed gives the same series of changes in each run, so a failure can be repeated.
  std::mt19937 random(20260315);
  std::string whole[std::size(kFiles)];
  for (size_t i = 0; i < std::size(kFiles); ++i) whole[i] = sets_.folder.Read(kFiles[i]);
  for (int round = 0; round < 10000; ++round) {
    size_t file = random() % std::size(kFiles);
    std::string changed = whole[file];
    size_t place = random() % changed.size();
    auto value = static_cast<char>(random());
    changed[place] = value;
    sample::RepairSums(changed);
    sets_.Overwrite(kFiles[file], changed);
    auto begin = std::chrono::steady_clock::now();
    UseAll();
    auto taken = std::chrono::steady_clock::now() - begin;
    // Written back after the clock has stopped, so that only UseAll counts towards the limit.
    sets_.Overwrite(kFiles[file], whole[file]);
    ASSERT_LT(taken, std::chrono::seconds(1))
        << kFiles[file] << ": byte " << place << " as " << static_cast<int>(value);
    // Catches a kEndless noted inside UseAll, which does not know the changed byte, and ends the
    // test with the file, place and value.
    if (HasFailure())
      FAIL() << kFiles[file] << ": byte " << place << " as " << static_cast<int>(value);
  }
}

}  // namespace
}  // namespace datafiles
