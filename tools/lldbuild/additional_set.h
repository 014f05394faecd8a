// The addresses of an additional data set. Each line names an address of the base data by its
// elements, as many as it takes, and then says what the set knows more: names, premises that the
// base data lack. Only that is kept, below the deepest base node whose elements all stand in the
// line. A premise that is a member of a run there becomes a level that stands for the member; a
// line that adds nothing gets a copy of what it repeats.
#pragma once

#include <string_view>
#include <vector>

#include "tools/lldbuild/address_tree.h"
#include "tools/lldbuild/base_finder.h"
#include "tools/lldbuild/element_order.h"
#include "tools/lldbuild/input/address_line.h"

namespace lldbuild {

class AdditionalAddresses {
 public:
  // The base data must outlive this and be written. The set's own levels are ordered as @order says
  // for it.
  AdditionalAddresses(const AddressTree& base, const StoreTree& base_store,
                      const ElementOrder& base_order, std::string_view own_order);

  // In which the set's lines are to be parsed: that of the base data, then what the set adds.
  const ElementOrder& LineOrder() const { return line_order_; }
  // Returns the last of the address's nodes in Tree(). *known is false when the base data hold
  // nothing of the address.
  uint32_t Add(const AddressLine& line, bool* known);

  // Where the line added last leaves the base data.
  const BaseMatch& Anchor() const { return anchor_; }

  AddressTree& Tree() { return tree_; }

 private:
  struct OwnNode {
    size_t place;
    LL2Data elements;
  };

  void ListKnown();
  size_t OwnPlace(size_t line_place, const LL2Data& elements) const;
  std::vector<OwnNode> OwnNodes(const AddressLine& line) const;
  uint32_t AddMember(uint32_t node, LL2Data& premise);
  LL2Data CopyOfLast() const;

  const AddressTree& base_;
  ElementOrder own_order_, line_order_;
  AddressTree tree_;
  BaseFinder finder_;
  BaseMatch anchor_;  // where the line being added leaves the base data
  // What the base data hold above the anchor, but for the premise that is a member of a run.
  std::vector<DDFElementCode> known_;
  DDFElementCode member_level_;  // of that premise
};

}  // namespace lldbuild
