// Finds addresses of the base data by their elements, of which a line may leave out levels that do
// not matter. A text may be any of the names that the base data know for it.
#pragma once

#include <vector>

#include "tools/lldbuild/address_tree.h"
#include "tools/lldbuild/element_order.h"
#include "tools/lldbuild/input/address_line.h"

namespace lldbuild {

// The deepest base node whose elements all stand in a line.
struct BaseMatch {
  std::vector<uint32_t> path;              // down to it, without the levels left out; empty: none
  uint32_t member = datafiles::kNoMember;  // when it is a run, the one that the line names
  bool several = false;                    // another node fits as well
  bool whole = false;                      // the line says no more than this

  uint32_t Last() const { return path.empty() ? 0 : path.back(); }
};

// The level that places elements in an order; for a run that of its first member.
DDFElementCode FirstLevel(const LL2Data& elements);

// Whether the name is one of those in the text of an element, or all of them.
bool IsNameIn(std::string_view name, std::string_view names);

class BaseFinder {
 public:
  // The tree must be written. The order is that of the lines; its first places, as many as given,
  // are those of the base data.
  BaseFinder(const AddressTree& base, const ElementOrder& order, size_t base_places)
      : base_(base), order_(order), base_places_(base_places) {}

  // Valid until the next call.
  const BaseMatch& Find(const AddressLine& line);

 private:
  void Search(const AddressLine& line, uint32_t node, size_t place);
  void Follow(const AddressLine& line, uint32_t child, size_t place, uint32_t member);
  const LL2Tag* FindText(const AddressLine& line, const DDFElementCode& code) const;
  bool Names(const AddressLine& line, size_t place, LL2Data& elements, uint32_t* member) const;

  const AddressTree& base_;
  const ElementOrder& order_;
  const size_t base_places_;
  BaseMatch match_;
  size_t match_place_ = 0;      // in the order, behind the last node of the match
  std::vector<uint32_t> path_;  // of the search
};

// Calls visit(code, text) for each element. A run comes as the elements that it stands for, without
// a text.
template <typename Visit>
void ForEachElement(const LL2Data& elements, Visit visit) {
  for (const LL2Object& object : elements.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        visit(DDFElementCode{object.type, level.number, tag.number}, tag.sTagData);
      }
      for (const LL2RangeItem& item : level.range.items) {
        visit(DDFElementCode{item.wObjType, item.wLevelNum, item.wTagNumber}, std::string());
      }
    }
  }
}

}  // namespace lldbuild
