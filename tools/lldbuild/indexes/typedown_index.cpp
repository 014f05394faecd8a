#include "tools/lldbuild/indexes/typedown_index.h"

#include <algorithm>
#include <numeric>
#include <tuple>

#include "kernel/text/text.h"
#include "tools/lldbuild/indexes/element_names.h"

namespace lldbuild {

using namespace datafiles;

namespace {

constexpr size_t kNoKind = 3;

size_t KindOf(uint16_t object) {
  return object == kStreet ? 0 : object == kOrganisation ? 1 : object == kPoBox ? 2 : kNoKind;
}

bool IsKey(uint16_t object) { return object == kPlace || object == kPostcode; }

bool EndsAddress(const NodeEntry& node) {
  return (node.flags & (kLevelBaseEnd | kLevelAdditionalEnd)) != 0;
}

}  // namespace

// Calls visit(name) for each name under which a node of this or the main tree is a key.
template <typename Visit>
void TypedownIndex::ForEachKeyName(uint32_t position, Visit visit) const {
  TreeOf(position).ForEachElement(position, [&](const DDFElementCode& code, std::string_view text) {
    // A +4 code means nothing without its ZIP Code, below which the engine scans for it.
    const NodeEntry& node = TreeOf(position).Node(position);
    const bool is_extension = node.object == kPostcode && node.level > 0;
    if (!IsKey(code.object) || is_extension || DDFElementInList(rules_.omitted, code)) return;
    ForEachName(text, visit, indexes::kMaxKeyLength);
  });
}

// Calls visit(kind, name) for each name under which such a node stands in a table.
template <typename Visit>
void TypedownIndex::ForEachChoice(uint32_t position, Visit visit) const {
  TreeOf(position).ForEachElement(position, [&](const DDFElementCode& code, std::string_view text) {
    const size_t kind = KindOf(code.object);
    if (kind == kNoKind) return;
    auto visit_forms = [&](std::string_view name) {
      visit(kind, name);
      const std::string_view rest = rules_.WithoutLeadingWords(name);
      if (kind != typedown::kBoxes && rest.size() < name.size()) visit(kind, rest);
    };
    ForEachName(text, visit_forms, indexes::kMaxKeyLength);
  });
}

TypedownIndex::TypedownIndex(const StoreTree& tree, const TypedownRules& rules,
                             const TypedownIndex* main)
    : tree_(tree), rules_(rules), main_(main) {
  MarkAddresses();
  Gather();
  if (main_ != nullptr) NameMainKeys();
  RankTexts();
  SortKeys();
  TypedownArea area({SortTable(kinds_[0]), SortTable(kinds_[1]), SortTable(kinds_[2])},
                    lists_boxes_);
  WriteKeys(area);
  content_ = area.Finish(main_ != nullptr);
}

// From the leaves up: which nodes have addresses.
void TypedownIndex::MarkAddresses() {
  size_t count = tree_.End() - tree_.First();
  has_addresses_.resize(count);
  for (size_t i = count; i-- > 0;) {
    const NodeEntry& node = tree_.Node(tree_.First() + static_cast<uint32_t>(i));
    if (EndsAddress(node)) has_addresses_[i] = true;
    size_t parent = node.parent - tree_.First();
    if (has_addresses_[i] && parent < count) has_addresses_[parent] = true;
  }
}

void TypedownIndex::Gather() {
  uint64_t boxes = 0;
  std::unordered_set<uint32_t> streetless;
  for (uint32_t position = tree_.First(); position < tree_.End(); ++position) {
    uint32_t members = tree_.RunMembers(position, kPoBox);
    if (members > 0) lists_boxes_ = false;
    if (members == 0 && tree_.Node(position).object == kPoBox) members = 1;
    if (members > 0) boxes_.push_back({position, boxes});
    boxes += members;
    // What stands for a base node is in the main index.
    if ((tree_.Node(position).flags & kLevelMerged) != 0) continue;
    GatherNode(position);
    GatherStreetless(position, streetless);
  }
  boxes_.push_back({tree_.End(), boxes});
  if (main_ != nullptr) {
    lists_boxes_ = main_->lists_boxes_;
    GatherBaseNodesAbove();
  }
  if (!lists_boxes_) kinds_[2].names.clear();
}

void TypedownIndex::AddName(std::string_view name, uint32_t position, std::vector<Name>& names) {
  names.push_back({texts_.Add(name), position});
  const std::string written = rules_.WrittenOut(name);
  if (!written.empty()) names.push_back({texts_.Add(written), position});
}

void TypedownIndex::GatherNode(uint32_t position) {
  ForEachChoice(position, [&](size_t kind, std::string_view name) {
    AddName(name, position, kinds_[kind].names);
  });
  if (!has_addresses_[position - tree_.First()]) return;
  ForEachKeyName(position, [&](std::string_view name) { AddName(name, position, key_names_); });
}

// `known` holds the places and postcodes that have their entry without a name.
void TypedownIndex::GatherStreetless(uint32_t position, std::unordered_set<uint32_t>& known) {
  const NodeEntry& node = tree_.Node(position);
  const bool is_premise = node.object == kPremise ||
                          (node.object == kRange && tree_.RunMembers(position, kPremise) > 0);
  // Mail to a large firm or an office may need no more than a postcode.
  const bool is_bare_key = IsKey(node.object) && EndsAddress(node);
  if (!is_bare_key && !(is_premise && IsKey(TreeOf(node.parent).Node(node.parent).object))) return;
  for (uint32_t above = node.parent; above != 0; above = ParentOf(above)) {
    const uint16_t object = TreeOf(above).Node(above).object;
    const bool is_house = object == kPremise || object == kRange || object == kOrganisation;
    if (object == kStreet || object == kPoBox || (is_bare_key && is_house)) return;
  }
  if (known.insert(StreetlessNode(position)).second) {
    kinds_[typedown::kStreets].names.push_back({texts_.Add(""), position});
  }
}

// The place or postcode that an entry without a name stands for: that of the house, or the one that
// is an address itself.
uint32_t TypedownIndex::StreetlessNode(uint32_t position) const {
  return IsKey(TreeOf(position).Node(position).object) ? position : ParentOf(position);
}

// New postcodes lead to the streets of the base data that they are hung below.
void TypedownIndex::GatherBaseNodesAbove() {
  std::vector<uint32_t> above;
  for (const Name& name : key_names_) {
    for (uint32_t node = AnchorOf(name.position); node != 0; node = ParentOf(node)) {
      if (KindOf(main_->tree_.Node(node).object) != kNoKind) above.push_back(node);
    }
  }
  std::sort(above.begin(), above.end());
  above.erase(std::unique(above.begin(), above.end()), above.end());
  std::array<std::vector<Name>, kKinds> names;
  for (uint32_t node : above) {
    ForEachChoice(node,
                  [&](size_t kind, std::string_view name) { AddName(name, node, names[kind]); });
  }
  for (size_t kind = 0; kind < kKinds; ++kind) {
    auto& own = kinds_[kind].names;
    own.insert(own.begin(), names[kind].begin(), names[kind].end());
  }
}

// Below which keys of the base data this set has something to choose.
void TypedownIndex::NameMainKeys() {
  std::vector<uint32_t> anchors;
  for (const Kind& kind : kinds_) {
    for (const Name& name : kind.names) {
      if (name.position >= tree_.First()) anchors.push_back(AnchorOf(name.position));
    }
  }
  for (const Box& box : boxes_) {
    if (box.position < tree_.End()) anchors.push_back(AnchorOf(box.position));
  }
  std::sort(anchors.begin(), anchors.end());
  anchors.erase(std::unique(anchors.begin(), anchors.end()), anchors.end());
  for (uint32_t anchor : anchors) {
    for (uint32_t node = anchor; node != 0; node = ParentOf(node)) {
      ForEachKeyName(node, [&](std::string_view name) {
        NameMainKey(name);
        if (const std::string written = rules_.WrittenOut(name); !written.empty())
          NameMainKey(written);
      });
    }
  }
}

void TypedownIndex::NameMainKey(std::string_view name) {
  const uint32_t number = texts_.Add(name);
  main_keys_.resize(texts_.size());
  main_keys_[number] = main_->FindKey(name);
}

void TypedownIndex::RankTexts() {
  std::vector<std::string> sort_keys(texts_.size());
  for (size_t text = 0; text < texts_.size(); ++text)
    sort_keys[text] = indexes::SortKey(texts_[text]);
  order_.resize(texts_.size());
  std::iota(order_.begin(), order_.end(), 0u);
  std::sort(order_.begin(), order_.end(), [&](uint32_t a, uint32_t b) {
    int difference = sort_keys[a].compare(sort_keys[b]);
    return difference != 0 ? difference < 0 : texts_[a] < texts_[b];
  });
  ranks_.resize(texts_.size());
  for (uint32_t rank = 0; rank < order_.size(); ++rank) ranks_[order_[rank]] = rank;
}

TypedownArea::Table TypedownIndex::SortTable(Kind& kind) const {
  std::vector<uint32_t> order(kind.names.size());
  std::iota(order.begin(), order.end(), 0u);
  std::stable_sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) {
    return ranks_[kind.names[a].text] < ranks_[kind.names[b].text];
  });
  kind.places.resize(order.size());
  TypedownArea::Table table;
  table.reserve(order.size());
  for (uint32_t name : order) {
    kind.places[name] = static_cast<uint32_t>(table.size());
    const std::string_view text = texts_[kind.names[name].text];
    const uint32_t position = kind.names[name].position;
    table.push_back({text, text.empty() ? StreetlessNode(position) : position});
  }
  return table;
}

void TypedownIndex::SortKeys() {
  std::sort(key_names_.begin(), key_names_.end(), [&](const Name& a, const Name& b) {
    return std::tuple(ranks_[a.text], a.position) < std::tuple(ranks_[b.text], b.position);
  });
  auto same = [](const Name& a, const Name& b) {
    return a.text == b.text && a.position == b.position;
  };
  key_names_.erase(std::unique(key_names_.begin(), key_names_.end(), same), key_names_.end());
  keys_.resize(texts_.size());
  main_keys_.resize(texts_.size());
  for (uint32_t i = 0; i < key_names_.size(); ++i) {
    Key& key = keys_[key_names_[i].text];
    if (key.count++ == 0) key.first = i;
  }
}

void TypedownIndex::WriteKeys(TypedownArea& area) {
  for (uint32_t text : order_) {
    std::vector<TypedownArea::Record> records;
    if (main_keys_[text] != nullptr) records.push_back(RecordOf(*main_, *main_keys_[text]));
    if (keys_[text].count > 0) records.push_back(RecordOf(*this, keys_[text]));
    if (records.empty()) continue;
    const Key* main = main_ != nullptr ? main_->FindKey(texts_[text]) : nullptr;
    keys_[text].link =
        main != nullptr ? area.AddMainKey(main->link, records) : area.AddKey(texts_[text], records);
  }
}

const TypedownIndex::Key* TypedownIndex::FindKey(std::string_view text) const {
  uint32_t number = texts_.Find(text);
  return number != kNoNumber && keys_[number].count > 0 ? &keys_[number] : nullptr;
}

const StoreTree& TypedownIndex::TreeOf(uint32_t position) const {
  return position < tree_.First() ? main_->tree_ : tree_;
}

uint32_t TypedownIndex::ParentOf(uint32_t position) const {
  return TreeOf(position).Node(position).parent;
}

// Whether the node is an address that none of the tables leads to.
bool TypedownIndex::IsTarget(uint32_t position) const {
  if (!EndsAddress(TreeOf(position).Node(position))) return false;
  for (uint32_t above = ParentOf(position); above != 0; above = ParentOf(above)) {
    if (KindOf(TreeOf(above).Node(above).object) != kNoKind) return false;
  }
  return true;
}

// The base node below which a node of an additional set hangs.
uint32_t TypedownIndex::AnchorOf(uint32_t position) const {
  while (position >= tree_.First()) position = tree_.Node(position).parent;
  return position;
}

// The entries of this set, which are sorted by position, that lie below a node of this or of the
// main tree.
template <typename Entry>
std::span<const Entry> TypedownIndex::Below(const std::vector<Entry>& entries,
                                            const TypedownIndex& owner, uint32_t position) const {
  bool is_own = &owner == this;
  auto own = std::partition_point(entries.begin(), entries.end(), [&](const Entry& entry) {
    return entry.position < tree_.First();
  });
  auto first_from = [&](uint32_t wanted) {
    return std::partition_point(own, entries.end(), [&](const Entry& entry) {
      if (entry.position == tree_.End()) return false;
      return (is_own ? entry.position : AnchorOf(entry.position)) < wanted;
    });
  };
  uint32_t begin = is_own ? position + 1 : position;
  return {first_from(begin), first_from(owner.tree_.Node(position).end)};
}

TypedownArea::Record TypedownIndex::RecordOf(const TypedownIndex& owner, const Key& key) const {
  TypedownArea::Record record;
  auto add = [&](size_t kind, std::span<const Name> names, bool is_marked) {
    size_t first = static_cast<size_t>(names.data() - kinds_[kind].names.data());
    for (size_t i = 0; i < names.size(); ++i) {
      record.lists[kind].push_back({kinds_[kind].places[first + i], is_marked});
    }
  };
  for (const Name& node : std::span(owner.key_names_).subspan(key.first, key.count)) {
    uint32_t position = node.position;
    TypedownArea::KeyPosition& entry = record.positions.emplace_back();
    entry.position = position | (IsTarget(position) ? typedown::kIsTarget : 0);
    for (size_t kind = 0; kind < kKinds; ++kind) {
      add(kind, Below(kinds_[kind].names, owner, position), false);
    }
    std::span<const Box> boxes = Below(boxes_, owner, position);
    if (!boxes.empty()) {
      entry.first_box = boxes[0].position;
      entry.boxes = static_cast<uint32_t>(boxes.data()[boxes.size()].before - boxes[0].before);
    }
    if (&owner != this) continue;
    for (uint32_t above = ParentOf(position); above != 0; above = ParentOf(above)) {
      size_t kind = KindOf(TreeOf(above).Node(above).object);
      if (kind == kNoKind) continue;
      const auto& names = kinds_[kind].names;
      auto [begin, end] =
          std::equal_range(names.begin(), names.end(), Name{0, above},
                           [](const Name& a, const Name& b) { return a.position < b.position; });
      add(kind, {begin, end}, true);
    }
  }
  for (auto& list : record.lists) {
    std::sort(list.begin(), list.end(), [](const auto& a, const auto& b) {
      return std::tuple(a.place, a.is_marked) < std::tuple(b.place, b.is_marked);
    });
    auto same = [](const auto& a, const auto& b) { return a.place == b.place; };
    list.erase(std::unique(list.begin(), list.end(), same), list.end());
  }
  return record;
}

}  // namespace lldbuild
