// The addresses of one tree on their way from the input to the files. They come in any order, equal
// beginnings become one node; Write then brings siblings into the order in which people expect them
// and sets what follows from the tree's shape: level flags, and the placeholders that stand for
// buildings which are addresses themselves and hold others.
//
// Nodes have numbers in the order in which they came, the root's being 0. A node takes about 40
// bytes, and equal elements are kept once.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "kernel/bytes.h"
#include "tools/lldbuild/text_table.h"
#include "tools/lldbuild/write_store.h"

namespace lldbuild {

inline constexpr const char kTooDeep[] = "an address of more than 16 levels";

class AddressTree {
 public:
  // The tree of the base data, or of an additional set over base data that are written.
  explicit AddressTree(const StoreTree* base = nullptr);

  // The child with these elements, which is added when it is not there: then its number is the size
  // of the tree before the call.
  uint32_t Child(uint32_t parent, const LL2Data& elements);
  uint32_t Size() const { return static_cast<uint32_t>(nodes_.size()); }
  // In an additional set: what stands for a base node, to hang children below.
  uint32_t BaseNode(uint32_t base_position);
  void EndAddress(uint32_t node) { nodes_[node].is_end = true; }
  // False when the node has other ones already.
  bool SetAncillary(uint32_t node, std::span<const uint8_t> ancillary);
  void Mark(uint32_t node, uint16_t flags) { nodes_[node].marks |= flags; }

  // Nothing is added afterwards.
  void Write(StoreTree& store);

  // All that follows is known once the tree is written.

  uint32_t Position(uint32_t node) const { return positions_[node]; }
  // Of the address that ends at the node: its own or that of its placeholder.
  uint32_t AddressPosition(uint32_t node) const {
    return positions_[node] + (nodes_[node].HasPlaceholder() ? 1 : 0);
  }
  uint32_t Parent(uint32_t node) const { return nodes_[node].parent; }
  std::span<const uint32_t> Children(uint32_t node) const {
    return std::span(children_).subspan(first_child_[node], ChildCount(node));
  }
  // The child with exactly these elements, or kNoNumber.
  uint32_t FindChild(uint32_t parent, const LL2Data& elements) const;
  void GetElements(uint32_t node, LL2Data* elements) const;
  std::span<const uint8_t> Ancillary(uint32_t node) const {
    return ancillary_[nodes_[node].ancillary];
  }

 private:
  struct Node {
    uint32_t parent, elements;  // the latter by number
    uint32_t ancillary;         // in ancillary_
    uint16_t marks;
    bool is_run : 1, is_end : 1, holds_addresses : 1;

    bool HasPlaceholder() const { return is_end && holds_addresses; }
  };
  // What the order and the flags depend on, for each number of elements.
  struct Traits {
    uint32_t rank;  // places siblings
    uint8_t object;
    bool is_merged;  // stands for a base node
  };

  size_t ChildCount(uint32_t node) const { return first_child_[node + 1] - first_child_[node]; }
  uint32_t Find(uint32_t parent, uint32_t elements) const;
  const Traits& TraitsOf(uint32_t node) const { return traits_[nodes_[node].elements]; }
  void CheckCodesOfRun(uint32_t node) const;
  void RankElements();
  void SortChildren();
  void WriteBelow(uint32_t node, unsigned depth, StoreTree& store);
  void WriteNode(uint32_t node, unsigned depth, StoreTree& store);
  void WritePlaceholder(unsigned depth, std::span<const uint8_t> ancillary, StoreTree& store);
  bool NeedsPlaceholder(const datafiles::NodeEntry& base_node, uint32_t node) const;

  const StoreTree* base_;
  uint16_t end_flag_;
  TextTable elements_;  // in transfer form
  std::vector<Node> nodes_;
  NumberIndex index_;  // of the nodes, by parent and elements
  ByteRuns ancillary_;
  mutable ByteWriter packed_;

  std::vector<Traits> traits_;
  std::vector<uint32_t> first_child_, children_, positions_;
  LL2Data scratch_;
};

}  // namespace lldbuild
