/*
 * Turns a finished StoreTree into the files of a data set. The nodes are walked by ascending
 * position and become sections, joined by words, links and typedown content where they apply;
 * Sections::Write then puts a header and a table with checksums in front. A base set makes two
 * files, an additional set a single one. Texts get their file numbers before the first record is
 * written, since records name texts by those numbers, so the tree must stay unchanged meanwhile.
 */
#include "tools/lldbuild/write_store.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <tuple>

#include "kernel/error.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/sections.h"

namespace lldbuild {

using namespace datafiles;

namespace {

std::string_view BytesOf(const void* data, size_t size) {
  return {static_cast<const char*>(data), size};
}

// Rounds up; an offset already on a boundary stays. Were the alignment 8, 17 would become 24 and
// 16 stay 16.
uint64_t Aligned(uint64_t offset) {
  return (offset + kSectionAlignment - 1) / kSectionAlignment * kSectionAlignment;
}

// Numbers the texts by how often they are used, so that frequent ones take fewer bytes. The empty
// text keeps number 0.
std::vector<uint32_t> NumberTexts(std::span<const StoredTag> tags, size_t text_count) {
  std::vector<uint32_t> uses(text_count), order(text_count), numbers(text_count);
  for (const StoredTag& tag : tags) ++uses[tag.text];
  std::iota(order.begin(), order.end(), 0u);
  // Sorting starts behind text 0, so there must be at least one text. Being stable, it keeps texts
  // of equal use in their old order, and the same tree gives the same numbers.
  std::stable_sort(order.begin() + 1, order.end(),
                   [&](uint32_t a, uint32_t b) { return uses[a] > uses[b]; });
  // Turns the order round into a lookup by old number: uses {0, 1, 3, 2} give order {0, 2, 3, 1}
  // and numbers {0, 3, 1, 2}.
  for (size_t i = 0; i < order.size(); ++i) numbers[order[i]] = static_cast<uint32_t>(i);
  return numbers;
}

}  // namespace

KXStatus Sections::Write(FileHeader header, const std::string& file_name, std::string_view settings,
                         OutputFiles& files) const {
  static constexpr char kPadding[kSectionAlignment] = {};
  std::vector<SectionEntry> table;
  // The table has one entry for each section, so its size, and with it the place of the first
  // section, is known before any entry is filled in.
  uint64_t offset = sizeof(FileHeader) + sections_.size() * sizeof(SectionEntry);
  for (const Section& section : sections_) {
    SectionEntry entry = {};
    std::memcpy(entry.name, section.name, sizeof entry.name);
    entry.entry_size = section.entry_size;
    entry.offset = Aligned(offset);
    entry.length = section.bytes.size();
    entry.crc = kernel::Crc32(section.bytes.data(), section.bytes.size());
    offset = entry.offset + entry.length;
    table.push_back(entry);
  }
  std::memcpy(header.magic, kMagic, sizeof kMagic);
  header.major = kFormatMajor;
  header.minor = kFormatMinor;
  header.section_count = static_cast<uint16_t>(table.size());
  // This is the end of the last section, without padding behind it.
  header.payload_length = offset;
  header.sections_crc = kernel::Crc32(table.data(), table.size() * sizeof(SectionEntry));
  // The checksum covers the bytes in front of header_crc, so the fields there must have their
  // final values by now.
  header.header_crc = kernel::Crc32(&header, offsetof(FileHeader, header_crc));

  // The pieces are only views: header, table and sections must stay as they are until files.Write
  // returns.
  std::vector<std::string_view> pieces = {
      BytesOf(&header, sizeof header), BytesOf(table.data(), table.size() * sizeof(SectionEntry))};
  uint64_t written = pieces[0].size() + pieces[1].size();
  for (size_t i = 0; i < table.size(); ++i) {
    // The gap up to the next aligned offset is always shorter than kSectionAlignment, so kPadding
    // suffices. It may be empty.
    pieces.emplace_back(kPadding, table[i].offset - written);
    pieces.push_back(sections_[i].bytes);
    written = table[i].offset + table[i].length;
  }
  return files.Write(file_name, pieces, settings);
}

// Writes the records of a tree, equal ones of a few bytes only once.
class RecordWriter {
 public:
  explicit RecordWriter(const StoreTree& tree)
      : tree_(tree), numbers_(NumberTexts(tree.tags_, tree.texts_.size())) {}

  // The record's place, in units of kRecordAlignment.
  uint32_t Write(uint32_t position) {
    record_.Clear();
    auto levels = tree_.Levels(position);
    record_.U8(static_cast<uint8_t>(levels.size()));
    for (const StoreTree::Level& level : levels) {
      // Object, number and flags of the first level already stand in the NodeEntry; only further
      // levels repeat them here.
      if (&level != levels.data()) {
        record_.U8(level.object);
        record_.U8(level.number);
        record_.U16(level.flags);
      }
      WriteLevel(level);
    }
    while (record_.Size() % kRecordAlignment != 0) record_.U8(0);
    // The zeros added above count as part of the record. They keep the size of records_ a multiple
    // of kRecordAlignment, without which the division below would lose bytes.
    std::string_view bytes = BytesOf(record_.View().data(), record_.Size());
    auto place = static_cast<uint32_t>(records_.size() / kRecordAlignment);
    if (bytes.size() <= kSharedSize) {
      uint32_t number = shared_.Add(bytes);
      // The numbers of shared_ and the entries of shared_places_ run in step. A number below their
      // count means that the same bytes were written before, and the node takes over that place.
      if (number < shared_places_.size()) return shared_places_[number];
      shared_places_.push_back(place);
    }
    records_.insert(records_.end(), bytes.begin(), bytes.end());
    return place;
  }

  // Leaves the writer without records, so it comes after the last Write.
  std::vector<uint8_t> TakeRecords() { return std::move(records_); }
  void WriteTexts(Sections& sections) const {
    std::vector<uint32_t> ordered(numbers_.size());
    for (uint32_t i = 0; i < numbers_.size(); ++i) ordered[numbers_[i]] = i;
    // There is one offset more than texts, so text n runs from offset n to offset n + 1. The texts
    // "", "AB" and "C" give 0, 0, 2, 3.
    std::vector<uint32_t> offsets = {0};
    std::vector<char> texts;
    for (uint32_t number : ordered) {
      std::string_view text = tree_.texts_[number];
      texts.insert(texts.end(), text.begin(), text.end());
      offsets.push_back(static_cast<uint32_t>(texts.size()));
    }
    sections.Add("TOFF", std::move(offsets));
    sections.Add("TEXT", std::move(texts));
  }

 private:
  // Longer records hold ancillary bytes or ranges, which hardly ever repeat.
  static constexpr size_t kSharedSize = 12;

  void WriteTags(uint32_t first, uint32_t count) {
    for (uint32_t i = first; i < first + count; ++i) {
      record_.U8(tree_.tags_[i].number);
      WriteV(record_, numbers_[tree_.tags_[i].text]);
    }
  }
  void WriteLevel(const StoreTree::Level& level) {
    // Without an entry in more_ the defaults hold: an item count of 0, hence no range.
    StoreTree::More more;
    if (level.more != StoreTree::kNoMore) more = tree_.more_[level.more];
    uint8_t form = 0;
    if ((level.flags & kLevelMerged) != 0) form |= kFormMerged;
    if (level.ancillary != 0) form |= kFormAncillary;
    if (more.item_count != 0) form |= kFormRange;
    // The form byte tells which optional parts follow. They stand in a fixed order behind the
    // tags: merged positions, ancillary bytes, range. A new part needs its own bit and a place in
    // that order.
    record_.U8(form);
    record_.U8(level.tag_count);
    WriteTags(level.first_tag, level.tag_count);
    if ((form & kFormMerged) != 0) {
      record_.U32(more.merged);
      record_.U32(more.member);
    }
    if ((form & kFormAncillary) != 0) {
      auto ancillary = tree_.ancillary_[level.ancillary];
      WriteV(record_, static_cast<uint32_t>(ancillary.size()));
      record_.Bytes(ancillary);
    }
    if ((form & kFormRange) != 0) WriteRange(more);
  }
  void WriteRange(const StoreTree::More& more) {
    record_.U8(more.range_kind);
    WriteV(record_, more.range_count);
    record_.U8(static_cast<uint8_t>(more.item_count));
    for (const StoredItem& item :
         std::span(tree_.items_).subspan(more.first_item, more.item_count)) {
      record_.U8(
          static_cast<uint8_t>((item.numeric ? kItemNumeric : 0) | (item.child ? kItemChild : 0)));
      WriteV(record_, item.step);
      WriteV(record_, item.start);
      record_.U8(static_cast<uint8_t>(item.width));
      record_.U8(item.object);
      record_.U8(item.level);
      record_.U8(item.tag);
      record_.U8(static_cast<uint8_t>(item.tags.count));
      WriteTags(item.tags.first, item.tags.count);
      // The kind of the range, written once before the items, decides what ends each item: four
      // fractions, two suffixes or nothing. Suffixes are texts and must go through numbers_, as
      // the file orders texts differently from the tree.
      for (unsigned i = 0; more.range_kind == LL2Range::kHasFractions && i < 4; ++i)
        WriteV(record_, item.extra[i]);
      for (unsigned i = 0; more.range_kind == LL2Range::kHasSuffixes && i < 2; ++i) {
        WriteV(record_, numbers_[item.extra[i]]);
      }
    }
  }

  const StoreTree& tree_;
  std::vector<uint32_t> numbers_;  // of the texts in the file
  ByteWriter record_;
  std::vector<uint8_t> records_;
  TextTable shared_;  // records that others may use too, and their places
  std::vector<uint32_t> shared_places_;
};

void AddTreeSections(const StoreTree& tree, Sections& sections) {
  RecordWriter records(tree);
  std::vector<NodeEntry> nodes;
  nodes.reserve(tree.End() - tree.First());
  for (uint32_t position = tree.First(); position < tree.End(); ++position) {
    NodeEntry node = tree.Node(position);
    // In the tree, record is the index of the node's first level; in the file it becomes the place
    // of its record. The root has no record, and its 0 is also the place of the first real one, so
    // only the object tells them apart.
    node.record = node.object == kRootObject ? 0 : records.Write(position);
    nodes.push_back(node);
  }
  sections.Add("NODE", std::move(nodes));
  sections.Add("RECS", records.TakeRecords());
  records.WriteTexts(sections);
}

// Bit n of GBIT says that something hangs below base position n, and the number of set bits before
// it is the index into GRFT. With first nodes below 3 and 17, byte 0 is 0x08 and byte 2 is 0x02;
// position 17 has one bit before it and so finds grafts[1].
void AddLinkSections(const StoreTree& tree, Sections& sections) {
  uint32_t limit = tree.First();
  std::vector<uint8_t> bits((limit + 7) / 8);
  std::vector<uint32_t> ranks, grafts;
  std::vector<MergeEntry> merged;
  for (uint32_t position = tree.First(); position < tree.End(); ++position) {
    uint32_t anchor = tree.Node(position).parent;
    if (anchor < limit && (bits[anchor / 8] >> (anchor % 8) & 1) == 0) {
      bits[anchor / 8] = static_cast<uint8_t>(bits[anchor / 8] | 1u << (anchor % 8));
      // Only the first node below an anchor is listed. The index by rank holds because HangBelow
      // takes base positions in ascending order; otherwise a bit would lead to another anchor's
      // node.
      grafts.push_back(position);
    }
    for (const StoreTree::Level& level : tree.Levels(position)) {
      if ((level.flags & kLevelMerged) == 0) continue;
      const StoreTree::More& more = tree.more_[level.more];
      merged.push_back({more.merged, more.member, position});
    }
  }
  uint32_t before = 0;
  for (size_t byte = 0; byte < bits.size(); ++byte) {
    // A running count at each interval spares counting the bits from the start.
    if (byte % (kRankInterval / 8) == 0) ranks.push_back(before);
    before += static_cast<uint32_t>(std::popcount(bits[byte]));
  }
  // The nodes were visited by their own positions, while lookups start from the merged one.
  // Sorting brings all entries of a merged position together.
  std::sort(merged.begin(), merged.end(), [](const MergeEntry& a, const MergeEntry& b) {
    return std::tie(a.merged, a.member, a.own) < std::tie(b.merged, b.member, b.own);
  });
  sections.Add("GBIT", std::move(bits));
  sections.Add("GRNK", std::move(ranks));
  sections.Add("GRFT", std::move(grafts));
  sections.Add("MERG", std::move(merged));
}

namespace {

FileHeader HeaderOf(const StoreTree& tree, const SetDescription& set, FileKind kind) {
  FileHeader header = {};
  header.kind = kind;
  header.flags = set.suppression ? kFileSuppression : 0;
  header.build = header.base_build = set.build;
  // The header was zeroed, so shorter names and keys end in zeros. Their lengths are not looked at
  // here: CheckInput has to come first.
  std::copy(set.name.begin(), set.name.end(), header.name);
  std::copy(set.key.begin(), set.key.end(), header.key);
  bool additional = kind == FileKind::kAdditional;
  header.first_position = tree.First();
  // For an additional set this is where the base tree ends and its own positions begin.
  header.position_limit = additional ? tree.First() : tree.End();
  header.node_count = tree.End() - tree.First();
  header.date = set.date;
  return header;
}

KXStatus CheckInput(const StoreTree& tree, const SetDescription& set) {
  if (!tree.Error().empty()) return KXReportError(kNotPossible, tree.Error().c_str());
  // The name also becomes the file name and may not be empty; an empty key is accepted.
  if (set.name.empty() || set.name.size() > 8 || set.key.size() > 3) {
    return KXReportError(kNotPossible, "name or key of a data set is too long");
  }
  return 0;
}

}  // namespace

KXStatus WriteBaseSet(const StoreTree& tree, const SetDescription& set, OutputFiles& files) {
  RETURN_IF_ERROR(CheckInput(tree, set));
  {
    // The inner block frees the tree sections before those of the words are built, so that both
    // are never in memory together. If the second file fails, the first has already been handed to
    // files.
    Sections sections;
    AddTreeSections(tree, sections);
    RETURN_IF_ERROR(sections.Write(HeaderOf(tree, set, FileKind::kTree), set.name + ".dts",
                                   set.settings, files));
  }
  Sections sections;
  AddWordSections(tree, sections);
  if (!set.typedown.empty()) sections.AddBytes("TIXI", set.typedown);
  return sections.Write(HeaderOf(tree, set, FileKind::kWords), set.name + ".tpx", set.settings,
                        files);
}

KXStatus WriteAdditionalSet(const StoreTree& tree, const SetDescription& set, OutputFiles& files) {
  RETURN_IF_ERROR(CheckInput(tree, set));
  Sections sections;
  AddTreeSections(tree, sections);
  AddWordSections(tree, sections);
  AddLinkSections(tree, sections);
  if (!set.typedown.empty()) sections.AddBytes("TIXI", set.typedown);
  return sections.Write(HeaderOf(tree, set, FileKind::kAdditional), set.name + ".ads", set.settings,
                        files);
}

}  // namespace lldbuild
