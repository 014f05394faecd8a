#include "tools/lldbuild/indexes/key_listing.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/keyfinder/key_file.h"
#include "engine/indexes/typedown/area.h"

namespace lldbuild {

namespace {

// Visits the keys of a tree in ascending order, and requires of it what searches rely on.
class KeyLister {
 public:
  using Visitor = std::function<bool(const indexes::KeyRecord& key)>;
  KeyLister(const indexes::KeyTree& tree, Visitor visit) : tree_(tree), visit_(std::move(visit)) {}

  bool List() { return ListNode(0, tree_.levels, true); }

 private:
  bool Visit(const indexes::KeyRecord& key) {
    if (key.Text() == indexes::kNoKey) return true;
    const int order = indexes::CompareKeys(before_, key.Text());
    if (count_++ > 0 && (order > 0 || (order == 0 && before_ >= key.Text()))) return false;
    before_ = key.Text();
    return visit_(key);
  }

  // Only along the last children may there be fewer keys than the levels can hold.
  bool ListNode(uint32_t offset, size_t levels, bool is_last) {
    indexes::KeyNode node;
    if (levels == 0 || !node.Read(tree_, offset)) return false;
    bytes_read_ += node.Size();
    if (bytes_read_ > tree_.bytes.size()) return false;
    size_t full = 0;
    for (size_t level = 1; level < levels; ++level) full = tree_.fan_out * (full + 1);
    for (size_t i = node.Records().size(); i-- > 0;) {
      const indexes::KeyRecord& key = node.Records()[i];
      if (!Visit(key)) return false;
      const size_t before = count_;
      const bool last = is_last && i == 0;
      if (key.has_child && !ListNode(key.child, levels - 1, last)) return false;
      if (!last && count_ - before != full) return false;
    }
    return true;
  }

  const indexes::KeyTree& tree_;
  Visitor visit_;
  std::string before_;
  size_t count_ = 0, bytes_read_ = 0;
};

bool DescribeList(const typedown::Area& area, size_t kind, uint32_t list, std::string& line) {
  line += " |";
  if (list == typedown::kNoList) return true;
  std::vector<uint32_t> entries;
  if (!area.ReadList(kind, list, &entries) || entries.empty()) return false;
  indexes::KeyNode node;
  const char* separator = " ";
  for (const uint32_t number : entries) {
    const typedown::TableEntry entry = area.Entry(kind, number);
    std::string_view text;
    if (!area.ReadText(entry, node, &text)) return false;
    line.append(std::exchange(separator, ", ")).append(text.empty() ? "(no street)" : text);
    line += " " + std::to_string(entry.position) + ((number & typedown::kIsMarked) != 0 ? "*" : "");
  }
  return true;
}

bool DescribeLink(const typedown::Area& area, uint32_t link, std::string& line) {
  std::vector<typedown::TIXStageLink> records;
  if (!area.ReadLink(link, &records) || records.empty()) return false;
  const char* separator = " at";
  for (const typedown::TIXStageLink& record : records) {
    line += std::exchange(separator, " & at");
    for (const TIXDataObject& object : record.objects) {
      line += " " + std::to_string(object.position) + (object.is_target ? "*" : "");
      if (object.box_range != object.boxes) return false;
      if (object.boxes == 0) continue;
      line += " (" + std::to_string(object.boxes) + " boxes from " +
              std::to_string(object.first_box) + ")";
    }
    for (size_t kind = 0; kind < typedown::kKinds; ++kind) {
      if (!DescribeList(area, kind, record.lists[kind], line)) return false;
    }
  }
  return true;
}

}  // namespace

bool ListTypedown(std::span<const uint8_t> bytes, const LineSink& print) {
  typedown::Area area;
  auto print_link = [&](std::string line, uint32_t link) {
    if (!DescribeLink(area, link, line)) return false;
    print(line);
    return true;
  };
  auto print_key = [&](const auto& key) { return print_link(std::string(key.Text()), key.value); };
  std::vector<typedown::LinkPair> pairs;
  if (!area.Open(bytes) || !KeyLister(area.Keys(), print_key).List() ||
      !area.Extension().ReadAll(&pairs)) {
    return false;
  }
  // Each must be found the way that searches go, which trusts the distances in inner nodes.
  return std::ranges::all_of(pairs, [&](const typedown::LinkPair& pair) {
    std::optional<uint32_t> own;
    return area.Extension().Find(pair.main, &own) && own == pair.own &&
           print_link("(in the base data)", pair.own);
  });
}

bool ListKeyFile(std::span<const uint8_t> file, const LineSink& print) {
  std::vector<keyfinder::SubIndex> sub_indexes;
  if (keyfinder::ReadKeyFile(file, "key file", &sub_indexes) != 0) return false;
  return std::ranges::all_of(sub_indexes, [&](const keyfinder::SubIndex& index) {
    print(index.name);
    auto print_key = [&](const indexes::KeyRecord& key) {
      std::vector<uint32_t> positions, members;
      if (index.keys.has_values && !KFSGetPositions(index, key.value, &positions, &members)) {
        return false;
      }
      std::string line(key.Text());
      for (size_t i = 0; i < positions.size(); ++i) {
        line += " " + std::to_string(positions[i]);
        if (members[i] != datafiles::kNoMember)
          line += " (member " + std::to_string(members[i]) + ")";
      }
      print(line);
      return true;
    };
    return KeyLister(index.keys, print_key).List();
  });
}

}  // namespace lldbuild
