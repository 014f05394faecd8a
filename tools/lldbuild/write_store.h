// Writes the files that the engine searches: CODE.dts with CODE.tpx, and NAME.ads. The address tree
// is given node by node in its final order; sorting, flags and placeholders are the caller's work.
// The formats stand in engine/datafiles/file_format.h.
//
//   StoreTree tree;
//   tree.Add(1, town);      // a record with the node's own levels only
//   tree.Add(2, street);
//   tree.Add(3, premise);
//   WriteBaseSet(tree, {.name = "GBR", .date = 20260315, .build = 1, .settings = text}, files);
//
// A tree takes about 60 bytes a node and every distinct text once.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/datafiles/element_data.h"
#include "engine/datafiles/file_format.h"
#include "tools/lldbuild/output_files.h"

namespace lldbuild {

class StoreTree {
 public:
  // A base tree; its root is there.
  StoreTree();
  // The tree of an additional set, which hangs below nodes of the base tree. That must stay
  // unchanged.
  explicit StoreTree(const StoreTree& base);

  // Adds the next node, depth first: below the last one of the depth before, the root having depth
  // 0. In an additional tree depth 1 hangs below the base node last named. The record holds the
  // levels of this node: numbers, flags, tags, ranges, ancillary bytes and merged positions are
  // written, the rest of it is not looked at. Returns the node's position.
  uint32_t Add(unsigned depth, const LL2Data& levels);
  // Names the base node for depth 1; base nodes come in ascending order.
  void HangBelow(uint32_t base_position);

  uint32_t First() const { return first_; }
  uint32_t End() const { return first_ + static_cast<uint32_t>(nodes_.size()); }
  // End, parent, object, level number and flags of a node; its record is not yet placed.
  const datafiles::NodeEntry& Node(uint32_t position) const { return nodes_[position - first_]; }
  // What was given to Add that no file can hold; empty: nothing. Such a tree is not written.
  const std::string& Error() const { return error_; }
};

struct SetDescription {
  std::string name;  // at most 8 characters; also the name of the files
  std::string key;   // of an additional set, at most 3 characters
  bool suppression = false;
  uint32_t date = 0;   // year x 10000 + month x 100 + day
  uint64_t build = 0;  // the same for a base set and its additional sets, new for each release
  std::string_view settings;  // ini text
  std::string_view typedown;  // content of section TIXI; none: no section
};

KXStatus WriteBaseSet(const StoreTree& tree, const SetDescription& set, OutputFiles& files);
KXStatus WriteAdditionalSet(const StoreTree& tree, const SetDescription& set, OutputFiles& files);

}  // namespace lldbuild
