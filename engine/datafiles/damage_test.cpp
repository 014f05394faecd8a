// Data files with errors in them: every one must give an answer or an error code, soon.
#include <gtest/gtest.h>

#include <chrono>
#include <random>

#include "engine/datafiles/dispatch.h"
#include "engine/datafiles/sample_set.h"
#include "kernel/text.h"

namespace datafiles {
namespace {

constexpr const char* kFiles[] = {"GBR.dts", "GBR.tpx", "GBRNAM.ads", "GBRMOR.ads"};

class DamageTest : public testing::Test {
 protected:
  // Opens the sets, reads all they hold in every way, and gives the first error.
  KXStatus UseAll() {
    LL2OpenRequest open{"GBR", sets_.folder.Path().c_str()};
    KXStatus status = LL2Dispatch(open);
    if (status != 0) return status;
    for (const char* name : {"GBRNAM", "GBRMOR"}) {
      KXStatus added = open.search->AddSet(name, sets_.folder.Path().c_str());
      if (status == 0) status = added;
    }
    auto keep = [&](KXStatus next) {
      if (status == 0 && next != kNoSuchPosition) status = next;
    };
    keep(WalkAll(*open.search));
    LL2Data data, related;
    bool flag = false;
    std::vector<LL2LinkedSet> linked;
    std::span<const uint32_t> shown;
    for (uint32_t position = 0; position < 30; ++position) {
      keep(open.search->GetDataAt(position, &data));
      keep(open.search->GetRelatedData(data, kRelatedLinkedSets, &related, &flag));
      keep(open.search->IsComplete(position, &flag));
      keep(open.search->GetLinkedSets(position, &linked));
      keep(open.search->CollectItemPositions(position, &shown));
    }
    keep(ScanAll(*open.search));
    return status;
  }

  // Down, on and back up until the walk is over.
  static KXStatus WalkAll(LL2Search& search) {
    uint32_t steps = 0;
    bool down = true;
    for (;;) {
      EXPECT_LT(++steps, 200u) << "the walk does not end";
      if (steps == 200) return 0;
      KXStatus status = down ? search.FirstChild() : search.NextSibling();
      if (status == 0) {
        down = true;
      } else if (status != kNoSuchPosition) {
        return status;
      } else if (down) {
        down = false;
      } else {
        status = search.Parent();
        if (status != 0) return status == kNoSuchPosition ? 0 : status;
      }
    }
  }

  static KXStatus ScanAll(LL2Search& search) {
    KXStatus first = 0;
    for (const char* text : {"", "12 high street", "example"}) {
      for (LL2ScanKind kind :
           {LL2ScanKind::kAddresses, LL2ScanKind::kEntries, LL2ScanKind::kMatches}) {
        LL2ScanRequest scan{&search};
        scan.kind = kind;
        scan.text = text;
        scan.callback = [](const LL2ScanHit&) { return 0; };
        KXStatus status = LL2Dispatch(scan);
        if (first == 0) first = status;
      }
    }
    const LL2ScanText texts[] = {{"rose", {}}, {"12", {}}};
    LL2MultiScanRequest scan{&search};
    scan.texts = texts;
    scan.callback = [](const LL2ScanHit&) { return 0; };
    KXStatus status = LL2Dispatch(scan);
    return first != 0 ? first : status;
  }

  // Gives a file other bytes of the same length. In place: some file systems wait for the disk when
  // a file was cut and written anew.
  void Overwrite(const char* name, const std::string& content) {
    std::fstream(sets_.folder.Path(name), std::ios::in | std::ios::out | std::ios::binary)
        << content;
  }

  // Makes the sums of header and section table right again.
  static void Repair(std::string& file) {
    if (file.size() < sizeof(FileHeader)) return;
    auto* header = reinterpret_cast<FileHeader*>(file.data());
    size_t table = std::min<size_t>(header->section_count * sizeof(SectionEntry),
                                    file.size() - sizeof(FileHeader));
    header->sections_crc = kernel::Crc32(file.data() + sizeof(FileHeader), table);
    header->header_crc = kernel::Crc32(header, offsetof(FileHeader, header_crc));
  }
  static SectionEntry& Section(std::string& file, std::string_view name) {
    auto* sections = reinterpret_cast<SectionEntry*>(file.data() + sizeof(FileHeader));
    while (std::string_view(sections->name, 4) != name) ++sections;
    return *sections;
  }
  template <typename T>
  static T& Entry(std::string& file, std::string_view section, size_t index) {
    return reinterpret_cast<T*>(file.data() + Section(file, section).offset)[index];
  }

  sample::Sets sets_;
};

TEST_F(DamageTest, CutFilesAreRefused) {
  ASSERT_EQ(0, UseAll());
  for (const char* name : kFiles) {
    const std::string whole = sets_.folder.Read(name);
    for (size_t size : {size_t{0}, size_t{31}, size_t{127}, whole.size() / 2}) {
      sets_.folder.Write(name, whole.substr(0, size));
      EXPECT_EQ(kDamaged, UseAll()) << name << " of " << size;
    }
    sets_.folder.Write(name, whole);
  }
}

TEST_F(DamageTest, HeaderFieldsAreChecked) {
  for (const char* name : kFiles) {
    const std::string whole = sets_.folder.Read(name);
    for (size_t field = 0; field < offsetof(FileHeader, zeros); field += 2) {
      for (char value : {'\0', '\xFF'}) {
        std::string changed = whole;
        changed[field] = changed[field + 1] = value;
        Repair(changed);
        Overwrite(name, changed);
        UseAll();
      }
    }
    std::string unrepaired = whole;
    unrepaired[offsetof(FileHeader, date)] ^= 1;
    Overwrite(name, unrepaired);
    EXPECT_EQ(kDamaged, UseAll());
    Overwrite(name, whole);
  }
}

TEST_F(DamageTest, KnownFaultsAreFound) {
  struct Fault {
    const char* file;
    const char* name;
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
         Entry<NodeEntry>(f, "NODE", 6).record =
             static_cast<uint32_t>(Section(f, "RECS").length / kRecordAlignment - 1);
         f[Section(f, "RECS").offset + Section(f, "RECS").length - kRecordAlignment] = 8;
       }},
      {"GBR.dts", "texts out of order",
       [](std::string& f) { Entry<uint32_t>(f, "TOFF", 2) = 0xFFFF; }},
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
    Repair(changed);
    Overwrite(fault.file, changed);
    EXPECT_EQ(kDamaged, UseAll()) << fault.name;
    Overwrite(fault.file, whole);
  }
}

TEST_F(DamageTest, AnyChangedByteGivesAnAnswerSoon) {
  std::mt19937 random(20260315);
  std::string whole[std::size(kFiles)];
  for (size_t i = 0; i < std::size(kFiles); ++i) whole[i] = sets_.folder.Read(kFiles[i]);
  for (int round = 0; round < 10000; ++round) {
    size_t file = random() % std::size(kFiles);
    std::string changed = whole[file];
    size_t place = random() % changed.size();
    auto value = static_cast<char>(random());
    changed[place] = value;
    Repair(changed);
    Overwrite(kFiles[file], changed);
    auto begin = std::chrono::steady_clock::now();
    UseAll();
    auto taken = std::chrono::steady_clock::now() - begin;
    Overwrite(kFiles[file], whole[file]);
    ASSERT_LT(taken, std::chrono::seconds(1))
        << kFiles[file] << ": byte " << place << " as " << static_cast<int>(value);
    if (HasFailure())
      FAIL() << kFiles[file] << ": byte " << place << " as " << static_cast<int>(value);
  }
}

}  // namespace
}  // namespace datafiles
