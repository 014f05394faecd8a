/*
 * Looks for damage in one data file and answers with a text about the first fault found, or an
 * empty string when there is none. Key listings and record files are only read through from start
 * to end, while other files are mapped and handed to a checker. That checker compares the check
 * sums first, then walks the tree, the words and the links as far as the file's kind calls for
 * them. Later stages build on earlier ones, so the first failure ends the run.
 */
#include "tools/lldbuild/check_file.h"

#include <algorithm>
#include <tuple>

#include "engine/datafiles/tree/links.h"
#include "engine/datafiles/tree/store.h"
#include "engine/datafiles/tree/words.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/addenza/addenza_reader.h"
#include "tools/lldbuild/data_file.h"
#include "tools/lldbuild/indexes/key_listing.h"

namespace lldbuild {

using namespace datafiles;

namespace {

// Each check answers with the section that is wrong, or with null.
class FileChecker {
 public:
  // Keeps a reference to the image and its header, so the image must outlive the checker.
  explicit FileChecker(const FileImage& image)
      : image_(image), header_(image.Header()), store_(image), words_(image) {}

  std::string Check() const {
    if (std::string section = CheckSums(); !section.empty()) return section;
    const char* wrong = nullptr;
    // A kWords file skips the tree and a kTree file skips the words; other kinds get both. Links
    // come after the tree because their walk jumps along the node ends that CheckTree has tested.
    if (header_.kind != FileKind::kWords) wrong = CheckTree();
    if (wrong == nullptr && header_.kind != FileKind::kTree) wrong = CheckWords();
    if (wrong == nullptr && header_.kind == FileKind::kAdditional) wrong = CheckLinks();
    if (wrong == nullptr && !TypedownIsSound()) wrong = "TIXI";
    return wrong != nullptr ? "section " + std::string(wrong) + " is damaged" : "";
  }

 private:
  std::string CheckSums() const {
    for (const SectionEntry& section : image_.Sections()) {
      auto bytes = image_.Bytes().subspan(section.offset, section.length);
      if (kernel::Crc32(bytes.data(), bytes.size()) != section.crc) {
        return "wrong check sum of section " +
               kernel::Printable({section.name, sizeof section.name});
      }
    }
    return {};
  }

  const char* CheckTree() const {
    if (store_.Check() != 0) return "NODE";
    // Used as a stack, outermost node first. An end is exclusive: if node 1 ends at 3, it is
    // popped on reaching position 3, and its parent is on top again.
    std::vector<uint32_t> open;  // the nodes above
    StoredRecord scratch;
    LL2Data levels;
    for (uint32_t position = store_.First(); position < store_.End(); ++position) {
      if (!store_.EndIsSound(position)) return "NODE";
      const NodeEntry& node = store_.Node(position);
      while (!open.empty() && store_.Node(open.back()).end <= position) open.pop_back();
      bool is_root = position == 0 && node.end == store_.End() && node.parent == kNoPosition;
      // In an additional file a subtree may start with no node open; its parent then is a position
      // below the header's limit instead of a node on the stack.
      bool is_grafted = open.empty() && header_.kind == FileKind::kAdditional &&
                        node.parent < header_.position_limit;
      bool is_child =
          !open.empty() && node.parent == open.back() && node.end <= store_.Node(open.back()).end;
      if (!is_root && !is_grafted && !is_child) return "NODE";
      open.push_back(position);
      // The node itself is already counted here, so a root leaves room for kMaxDepth levels below
      // it.
      if (open.size() > kMaxDepth + 1) return "NODE";
      levels.Clear();
      if (!is_root && store_.AddLevels(position, position, 0, scratch, &levels) != 0) return "RECS";
    }
    return nullptr;
  }

  const char* CheckWords() const {
    std::string_view before;
    for (const WordEntry& word : words_.All()) {
      std::string_view text = words_.Text(word);
      // Words must rise strictly, so a duplicate fails as well as a wrong order.
      if (text.empty() || text <= before) return "WORD";
      before = text;
      std::span<const ListEntry> lists;
      if (words_.Lists(word, &lists) != 0 || lists.empty()) return "LIST";
      for (const ListEntry& list : lists) {
        if (!PostingsAreSound(list)) return "POST";
      }
    }
    return nullptr;
  }

  // Walks the whole list. With first position 100 and 20 nodes, positions 100 to 119 pass. A read
  // error ends the loop and fails through the status, and the number walked must equal the count
  // the entry states.
  bool PostingsAreSound(const ListEntry& list) const {
    Postings postings(words_, list);
    uint32_t count = 0, end = header_.first_position + header_.node_count;
    KXStatus status = postings.SkipTo(0);
    for (; status == 0 && postings.Position() != kNoPosition; status = postings.Next()) {
      if (postings.Position() < header_.first_position || postings.Position() >= end) return false;
      ++count;
    }
    return status == 0 && count == list.position_count;
  }

  bool TypedownIsSound() const {
    // The section is optional.
    if (image_.FindSection("TIXI") == nullptr) return true;
    return ListTypedown(image_.Entries<uint8_t>("TIXI"), [](const std::string&) {});
  }

  const char* CheckLinks() const {
    Links links(image_, false);
    if (links.Check() != 0) return "GBIT";
    uint32_t anchor = kNoPosition, grafts = 0;
    // Steps from one top-level subtree to the next by jumping to each end. Neighbours with the
    // same parent form one graft, and parents must ascend: 5, 5, 9 makes two grafts, while 5, 9, 5
    // fails at the third.
    for (uint32_t own = store_.First(); own < store_.End(); own = store_.Node(own).end) {
      if (store_.Node(own).parent == anchor) continue;
      bool ascends = anchor == kNoPosition || store_.Node(own).parent > anchor;
      anchor = store_.Node(own).parent;
      uint32_t first = 0;
      if (!ascends || !links.HasGraft(anchor) || links.FirstGraft(store_, anchor, &first) != 0 ||
          first != own) {
        return "GRFT";
      }
      ++grafts;
    }
    // Catches entries in the section that no subtree in the walk accounts for.
    if (grafts != image_.Entries<uint32_t>("GRFT").size()) return "GRFT";
    auto merged = image_.Entries<MergeEntry>("MERG");
    bool sound = std::is_sorted(merged.begin(), merged.end(), [](const auto& a, const auto& b) {
      return std::tie(a.merged, a.member, a.own) < std::tie(b.merged, b.member, b.own);
    });
    for (const MergeEntry& entry : merged) {
      sound = sound && entry.merged < header_.position_limit && store_.Has(entry.own);
    }
    return sound ? nullptr : "MERG";
  }

  const FileImage& image_;
  const FileHeader& header_;
  Store store_;
  WordIndex words_;
};

}  // namespace

std::string CheckFile(const std::filesystem::path& file) {
  KXFileHandle handle = -1;
  KXDataFileInfo info;
  KXStatus status = KXFileOpen(nullptr, file.parent_path().c_str(), file.filename().c_str(),
                               nullptr, kFileRead, &handle, &info);
  if (status == kDataFileDamaged) return "the settings at its end are damaged, or it is cut short";
  if (status != 0) return KXErrorText(status);
  // The open served only to have its status tested; the contents are read or mapped separately
  // below.
  KXFileClose(handle);
  if (IsExtraData(file) || ListingOf(file) != nullptr) {
    std::vector<uint8_t> bytes;
    status = ReadWholeFile(file, &bytes);
    if (status != 0) return KXErrorText(status);
    // The callback drops each key, since only the result of the walk matters.
    if (const ListIndex list = ListingOf(file)) {
      return list(bytes, [](const std::string&) {}) ? "" : "its keys are damaged";
    }
    return AddenzaReader(bytes).ForEachRecord([](uint32_t, const std::string&) {})
               ? ""
               : "its records are damaged";
  }
  std::unique_ptr<const FileImage> image;
  status = MapStore(file, &image);
  return status != 0 ? KXErrorText(status) : FileChecker(*image).Check();
}

}  // namespace lldbuild
