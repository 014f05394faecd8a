#include "tools/lldbuild/dump_file.h"

#include <algorithm>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/tree/file_image.h"
#include "engine/datafiles/tree/store.h"
#include "engine/datafiles/tree/words.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/addenza/addenza_reader.h"
#include "tools/lldbuild/data_file.h"
#include "tools/lldbuild/indexes/key_listing.h"

namespace lldbuild {

using namespace datafiles;

namespace {

struct FlagText {
  uint16_t flag;
  const char* text;
};
constexpr FlagText kFlagTexts[] = {
    {kLevelBaseEnd | kLevelAdditionalEnd, "address"},
    {kLevelDeliveryPoint, "delivery point"},
    {kLevelAlternative, "alternative record"},
    {kLevelKnownPremise, "known premise"},
    {0x1, "mark 1"},
    {0x2, "mark 2"},
};

// "[address, code 01]" and the like; nothing for a node that only holds others.
std::string Remarks(const LL2Level& level) {
  std::string text;
  auto add = [&](const std::string& remark) { text += (text.empty() ? " [" : ", ") + remark; };
  for (const FlagText& known : kFlagTexts) {
    if ((level.wAdsFlags & known.flag) != 0) add(known.text);
  }
  if ((level.wAdsFlags & kLevelMerged) != 0) {
    std::string merged = "stands for " + std::to_string(level.dwMergedDplPos);
    if (level.dwMergedRangeOffset != kNoMember) {
      merged += " member " + std::to_string(level.dwMergedRangeOffset);
    }
    add(merged);
  }
  if (!level.ancillary.empty()) {
    std::string code = "code ";
    for (uint8_t byte : level.ancillary) code += kernel::Format("%02x", byte);
    add(code);
  }
  return text.empty() ? text : text + "]";
}

// "P11:25; P12:Rose House [address]"
std::string Elements(const LL2Data& levels) {
  std::string text;
  auto add = [&](const std::string& element) { text += (text.empty() ? "" : "; ") + element; };
  for (const LL2Object& object : levels.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2RangeItem& run : level.range.items) add(DescribeRun(level.range, run));
      for (const LL2Tag& tag : level.tags) {
        add(DDFElementToText({object.type, level.number, tag.number}) + ":" +
            DisplayText(tag.sTagData));
      }
      if (object.type == kPlaceholder) add("(the address above)");
    }
  }
  return text + Remarks(levels.objects[0].levels[0]);
}

class TreePrinter {
 public:
  TreePrinter(const Store& store, std::ostream& out) : store_(store), out_(out) {}

  KXStatus PrintAll() {
    std::vector<uint32_t> ends;  // of the nodes above
    for (uint32_t position = store_.First(); position < store_.End(); ++position) {
      if (!store_.EndIsSound(position)) return store_.Damaged("NODE");
      while (!ends.empty() && ends.back() <= position) ends.pop_back();
      RETURN_IF_ERROR(Print(position, ends.size()));
      if (position != 0) ends.push_back(store_.Node(position).end);
    }
    return 0;
  }

  KXStatus PrintPath(uint32_t position) {
    std::vector<uint32_t> path;
    for (; position != 0 && store_.Has(position); position = store_.Node(position).parent) {
      if (path.size() == kMaxDepth) return store_.Damaged("NODE");
      path.push_back(position);
    }
    if (path.empty()) return KXReportError(kNoSuchPosition);
    for (size_t depth = 0; depth < path.size(); ++depth) {
      RETURN_IF_ERROR(Print(path[path.size() - 1 - depth], depth));
    }
    return 0;
  }

 private:
  KXStatus Print(uint32_t position, size_t depth) {
    if (position == 0) return 0;
    LL2Data levels;
    RETURN_IF_ERROR(store_.AddLevels(position, position, 0, scratch_, &levels));
    uint32_t parent = store_.Node(position).parent;
    if (depth == 0 && parent < store_.First() && parent != anchor_) {
      out_ << kernel::Format("below %u of the base data:\n", parent);
      anchor_ = parent;
    }
    out_ << kernel::Format("%8u ", position) << std::string(2 * depth, ' ')
         << kernel::ToUtf8(Elements(levels)) << '\n';
    return 0;
  }

  const Store& store_;
  std::ostream& out_;
  uint32_t anchor_ = kNoPosition;
  StoredRecord scratch_;
};

// "HIGH S11 3 16": a word, an element and the positions there; or only the words at one position.
KXStatus PrintWords(const FileImage& image, std::optional<uint32_t> position, std::ostream& out) {
  if (position && *position >= image.Header().node_count) return KXReportError(kNoSuchPosition);
  WordIndex index(image);
  for (const WordEntry& word : index.All()) {
    std::span<const ListEntry> lists;
    RETURN_IF_ERROR(index.Lists(word, &lists));
    for (const ListEntry& list : lists) {
      std::string positions;
      Postings postings(index, list);
      KXStatus status = postings.SkipTo(position.value_or(0));
      for (; status == 0 && postings.Position() <= position.value_or(kNoPosition - 1);
           status = postings.Next()) {
        positions += ' ' + std::to_string(postings.Position());
      }
      if (status != 0) return status;
      if (positions.empty()) continue;
      out << kernel::ToUtf8(index.Text(word)) << ' '
          << DDFElementToText({list.object, list.level, list.tag}) << positions << '\n';
    }
  }
  return 0;
}

KXStatus PrintTypedown(const FileImage& image, std::ostream& out) {
  if (image.FindSection("TIXI") == nullptr) return 0;
  auto print = [&](const std::string& line) { out << kernel::ToUtf8(line) << '\n'; };
  return ListTypedown(image.Entries<uint8_t>("TIXI"), print) ? 0 : image.Damaged("TIXI");
}

KXStatus PrintKeys(const std::filesystem::path& file, std::ostream& out) {
  std::vector<uint8_t> bytes;
  RETURN_IF_ERROR(ReadWholeFile(file, &bytes));
  auto print = [&](const std::string& line) { out << kernel::ToUtf8(line) << '\n'; };
  return ListingOf(file)(bytes, print) ? 0 : kDamaged;
}

KXStatus PrintExtraData(const std::filesystem::path& file, std::optional<uint32_t> position,
                        std::ostream& out) {
  std::vector<uint8_t> bytes;
  RETURN_IF_ERROR(ReadWholeFile(file, &bytes));
  AddenzaReader reader(bytes);
  out << reader.Resource() << ' ' << reader.Key() << '\n';
  auto print = [&](uint32_t where, const std::string& text) {
    out << kernel::Format("%8u ", where) << kernel::ToUtf8(text) << '\n';
  };
  bool sound = position ? reader.FindRecord(*position, print) : reader.ForEachRecord(print);
  return sound ? 0 : kDamaged;
}

}  // namespace

KXStatus DumpFile(const std::filesystem::path& file, std::optional<uint32_t> position,
                  std::ostream& out) {
  if (ListingOf(file) != nullptr) return PrintKeys(file, out);
  if (IsExtraData(file)) return PrintExtraData(file, position, out);
  std::unique_ptr<const FileImage> image;
  KXStatus status = MapStore(file, &image);
  if (status != 0) return status;
  const FileHeader& header = image->Header();
  out << kernel::Format("%s of %02u/%02u/%04u, %u nodes\n", image->DataSet().c_str(),
                        header.date % 100, header.date / 100 % 100, header.date / 10000,
                        header.node_count);
  if (header.kind == FileKind::kWords) {
    status = PrintWords(*image, position, out);
    return status == 0 && !position ? PrintTypedown(*image, out) : status;
  }
  Store store(*image);
  status = store.Check();
  if (status != 0) return status;
  TreePrinter printer(store, out);
  if (position) return printer.PrintPath(*position);
  status = printer.PrintAll();
  return status == 0 ? PrintTypedown(*image, out) : status;
}

}  // namespace lldbuild
