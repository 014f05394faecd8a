/*
 * Merges addresses into a tree in which equal beginnings share nodes, then writes it to a store
 * with siblings in order. Child packs the elements to bytes, numbers the bytes in elements_ and
 * finds a node by its parent and that number. Write ranks each distinct set of elements once,
 * sorts the children by rank and walks depth first, so a parent gets its position before what
 * hangs below it. Ends, marks and ancillary bytes have to be set before Write, which derives flags
 * and placeholders from them. In an additional set the root's children only say below which base
 * position the rest hangs.
 */
#include "tools/lldbuild/address_tree.h"

#include <algorithm>
#include <cassert>
#include <numeric>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/transfer.h"
#include "kernel/text/characters.h"
#include "tools/lldbuild/input/element_text.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

using namespace datafiles;

namespace {

// Puts numbers before letters and 9 before 10 when compared byte by byte; case and accents do not
// count.
void AppendSortKey(std::string_view name, std::string* key) {
  // 'A' is 65 and '0' is 48, so lengths are capped at 16 and the length character is at most '@',
  // which still sorts before 'A'.
  constexpr size_t kMaxDigits = 'A' - '0' - 1;
  for (size_t i = 0; i < name.size();) {
    if (!kernel::IsDigit(name[i])) {
      // Punctuation counts as a space, so a hyphen and a blank between words give the same key.
      char letter = kernel::FoldUpper(name[i++]);
      *key += kernel::IsAnyLetter(letter) ? letter : ' ';
      continue;
    }
    // The digits are preceded by their count without leading zeros: 9 gives "19" and 10 gives
    // "210", so 9 comes first. The last digit stays even if it is a zero, so 0 gives "10".
    size_t end = i;
    while (end < name.size() && kernel::IsDigit(name[end])) ++end;
    while (i + 1 < end && name[i] == '0') ++i;
    *key += static_cast<char>('0' + std::min(end - i, kMaxDigits));
    key->append(name.substr(i, end - i));
    i = end;
  }
  *key += '\0';
}

// A run stands where its first member would.
std::string SortKey(LL2Data& elements) {
  if (const LL2Range* range = LL2GetRangeOfData(elements); range != nullptr) {
    // The item is copied because ExpandRange is given the very elements into which range points.
    // {1..9/2} thus gets the key of 1 and stands before 2.
    LL2RangeItem first = range->items.front();
    first.psMatch = MemberText(first, 0).View();
    ExpandRange(elements, first);
    SortElements(elements);
  }
  std::string key;
  for (const LL2Object& object : elements.objects) {
    // Only the first name of each text counts. Its key ends in a zero byte, which puts 12 before
    // 12A.
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) AppendSortKey(FirstName(tag.sTagData), &key);
    }
  }
  return key;
}

// Nodes of these kinds hang below an address without being further addresses. A node that holds
// nothing else therefore remains a delivery point itself.
constexpr bool IsAddressObject(uint16_t object) {
  return object != kName && object != kPlaceholder && object != kTelephoneKey && object != kKey;
}

// A base node in an additional set has no elements, only its position.
LL2Data BaseNodeElements(uint32_t base_position) {
  LL2Data elements;
  elements.position_base = base_position;
  return elements;
}

}  // namespace

AddressTree::AddressTree(const StoreTree* base)
    : base_(base), end_flag_(base != nullptr ? kLevelAdditionalEnd : kLevelBaseEnd) {
  // The root has no elements and so counts as a placeholder. That keeps Child from touching
  // nodes_[kNoNumber], which does not exist.
  Child(kNoNumber, LL2Data());
}

uint32_t AddressTree::Find(uint32_t parent, uint32_t elements) const {
  return index_.Find(uint64_t{parent} << 32 | elements, [&](uint32_t known) {
    return nodes_[known].parent == parent && nodes_[known].elements == elements;
  });
}

uint32_t AddressTree::Child(uint32_t parent, const LL2Data& elements) {
  packed_.Clear();
  PackData(packed_, &elements);
  uint32_t number =
      elements_.Add({reinterpret_cast<const char*>(packed_.View().data()), packed_.Size()});
  uint32_t node = Find(parent, number);
  if (node != kNoNumber) return node;
  uint16_t object = elements.objects.empty() ? kPlaceholder : elements.objects[0].type;
  // The check comes before the new node is added, and SetAncillary makes the same check, so codes
  // and further addresses exclude each other whichever comes first.
  if (IsAddressObject(object)) {
    nodes_[parent].holds_addresses = true;
    CheckCodesOfRun(parent);
  }
  nodes_.push_back({parent, number, 0, 0, object == kRange, false, false});
  // This must give the same key as Find computes, parent in the upper half and elements in the
  // lower, or known nodes would be added again.
  index_.Add([this](uint32_t known) {
    return uint64_t{nodes_[known].parent} << 32 | nodes_[known].elements;
  });
  return static_cast<uint32_t>(nodes_.size() - 1);
}

uint32_t AddressTree::BaseNode(uint32_t base_position) {
  return Child(0, BaseNodeElements(base_position));
}

// Unknown elements are looked up without being added, so the tree keeps its size. The buffer
// packed_ is overwritten although the method is const, so two threads cannot call this on one tree
// at once.
uint32_t AddressTree::FindChild(uint32_t parent, const LL2Data& elements) const {
  packed_.Clear();
  PackData(packed_, &elements);
  uint32_t number =
      elements_.Find({reinterpret_cast<const char*>(packed_.View().data()), packed_.Size()});
  return number == kNoNumber ? kNoNumber : Find(parent, number);
}

void AddressTree::GetElements(uint32_t node, LL2Data* elements) const {
  std::string_view packed = elements_[nodes_[node].elements];
  ByteReader reader(packed.data(), packed.size());
  [[maybe_unused]] const KXStatus unpacked = LLDUnpackData(reader, *elements);
  assert(unpacked == 0);  // the bytes are our own
}

// Bytes equal to those already there are accepted, and empty ones change nothing; only different
// bytes give false.
bool AddressTree::SetAncillary(uint32_t node, std::span<const uint8_t> ancillary) {
  if (ancillary.empty()) return true;
  std::span<const uint8_t> known = Ancillary(node);
  if (!known.empty()) return std::ranges::equal(known, ancillary);
  nodes_[node].ancillary = ancillary_.Add(ancillary);
  CheckCodesOfRun(node);
  return true;
}

// The codes would go to the placeholder, where no reader can tell which member has which.
void AddressTree::CheckCodesOfRun(uint32_t node) const {
  if (nodes_[node].is_run && nodes_[node].holds_addresses && !Ancillary(node).empty()) {
    throw InputError("a run with codes can hold no further addresses: give each member a line");
  }
}

void AddressTree::RankElements() {
  std::vector<std::string> keys(elements_.size());
  std::vector<uint32_t> order(elements_.size());
  std::iota(order.begin(), order.end(), 0u);
  traits_.resize(elements_.size());
  for (uint32_t number = 0; number < elements_.size(); ++number) {
    std::string_view packed = elements_[number];
    ByteReader reader(packed.data(), packed.size());
    [[maybe_unused]] const KXStatus unpacked = LLDUnpackData(reader, scratch_);
    assert(unpacked == 0);  // the bytes are our own
    if (scratch_.objects.empty()) {
      // The position goes in with its highest byte first, as strings compare from the front: 258
      // becomes 0, 0, 1, 2 and sorts behind 3, which is 0, 0, 0, 3.
      uint32_t position = scratch_.position_base;
      for (int shift = 24; shift >= 0; shift -= 8) {
        keys[number] += static_cast<char>(position >> shift);
      }
      continue;
    }
    // Both traits are read before SortKey, which replaces a run in scratch_ by its first member.
    traits_[number].object = static_cast<uint8_t>(scratch_.objects[0].type);
    traits_[number].is_merged = (scratch_.objects[0].levels[0].wAdsFlags & kLevelMerged) != 0;
    keys[number] = SortKey(scratch_);
  }
  // Equal keys, as of Kent and KENT, are told apart by their packed bytes. The order then depends
  // neither on the input's order nor on std::sort, which is not stable.
  std::sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) {
    int difference = keys[a].compare(keys[b]);
    return difference != 0 ? difference < 0 : elements_[a] < elements_[b];
  });
  for (uint32_t rank = 0; rank < order.size(); ++rank) traits_[order[rank]].rank = rank;
}

void AddressTree::SortChildren() {
  // The counts go in two places further on, so that filling can advance the entry at parent + 1
  // and leave it as the start of the next node's children. With nodes 1 and 2 below 0 and node 3
  // below 1, the sums 0, 0, 2, 3 end as 0, 2, 3, 3.
  first_child_.assign(nodes_.size() + 2, 0);
  for (const Node& node : nodes_) {
    if (node.parent != kNoNumber) ++first_child_[node.parent + 2];
  }
  std::partial_sum(first_child_.begin(), first_child_.end(), first_child_.begin());
  children_.resize(nodes_.size() - 1);
  for (uint32_t node = 1; node < nodes_.size(); ++node) {
    children_[first_child_[nodes_[node].parent + 1]++] = node;
  }
  for (uint32_t node = 0; node < nodes_.size(); ++node) {
    std::sort(children_.begin() + first_child_[node], children_.begin() + first_child_[node + 1],
              [&](uint32_t a, uint32_t b) { return TraitsOf(a).rank < TraitsOf(b).rank; });
  }
}

// Whether the additional set hangs addresses below a base address that had none. That one can then
// be chosen only by a placeholder.
bool AddressTree::NeedsPlaceholder(const NodeEntry& base_node, uint32_t node) const {
  // A base node that lacks one of these flags either ends no address or has addresses below it
  // already, and then its placeholder is in the base data.
  constexpr uint16_t kWhole = kLevelBaseEnd | kLevelDeliveryPoint;
  if ((base_node.flags & kWhole) != kWhole || base_node.object == kRange) return false;
  auto children = Children(node);
  return std::any_of(children.begin(), children.end(), [&](uint32_t child) {
    return IsAddressObject(TraitsOf(child).object) && !TraitsOf(child).is_merged;
  });
}

void AddressTree::Write(StoreTree& store) {
  RankElements();
  SortChildren();
  positions_.resize(nodes_.size());
  store.Reserve(nodes_.size());
  if (base_ == nullptr) {
    WriteBelow(0, 1, store);
    return;
  }
  for (uint32_t node : Children(0)) {
    GetElements(node, &scratch_);
    uint32_t base_position = positions_[node] = scratch_.position_base;
    store.HangBelow(base_position);
    if (NeedsPlaceholder(base_->Node(base_position), node)) WritePlaceholder(1, {}, store);
    WriteBelow(node, 1, store);
  }
}

void AddressTree::WriteBelow(uint32_t node, unsigned depth, StoreTree& store) {
  for (uint32_t child : Children(node)) WriteNode(child, depth, store);
}

void AddressTree::WriteNode(uint32_t node, unsigned depth, StoreTree& store) {
  const Node& entry = nodes_[node];
  uint8_t object = TraitsOf(node).object;
  uint16_t flags = entry.marks;
  if (entry.is_end) flags |= end_flag_;
  if (!entry.holds_addresses && (IsAddressObject(object) || object == kPlaceholder)) {
    flags |= kLevelDeliveryPoint;
  }
  GetElements(node, &scratch_);
  for (LL2Object& stored : scratch_.objects) {
    // The flags go to all levels of the node, also where it consists of several elements.
    for (LL2Level& level : stored.levels) level.wAdsFlags |= flags;
  }
  auto ancillary = Ancillary(node);
  // A node that holds further addresses passes its bytes on to the placeholder instead.
  if (!ancillary.empty() && !entry.holds_addresses) {
    scratch_.objects[0].levels[0].ancillary.assign(ancillary.begin(), ancillary.end());
  }
  positions_[node] = store.Add(depth, scratch_);
  // The placeholder must follow at once, before any child, because AddressPosition takes it to be
  // one position behind its node.
  if (entry.HasPlaceholder()) WritePlaceholder(depth + 1, ancillary, store);
  WriteBelow(node, depth + 1, store);
}

void AddressTree::WritePlaceholder(unsigned depth, std::span<const uint8_t> ancillary,
                                   StoreTree& store) {
  // This overwrites scratch_, so a caller must have stored its own elements by then.
  scratch_.Clear();
  LL2Object& object = scratch_.objects.Add();
  object.type = kPlaceholder;
  LL2Level& level = object.levels.Add();
  level.wAdsFlags = end_flag_ | kLevelDeliveryPoint;
  level.ancillary.assign(ancillary.begin(), ancillary.end());
  store.Add(depth, scratch_);
}

}  // namespace lldbuild
