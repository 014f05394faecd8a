// What can be put on the lines of a layout: the elements of a data mapping and its Addenza items,
// in the order in which the pages list them.
#pragma once

#include <span>

#include "apps/zelsetup/model/addr_line.h"

struct AddenzaSetDef;
struct DDFElementTable;
struct HKDataMap_t;
namespace settings {
struct Variation;
}

namespace zelsetup {

// Those of the form of address come first, in its order, each followed by its sub-items.
KXAddrElemPList ElementCatalogue(const DDFElementTable& table, const settings::Variation& form);
KXAddrElemPList AddenzaCatalogue(std::span<const AddenzaSetDef> sets, const HKDataMap_t& map);

struct ElementFilter {
  uint32_t required = 0, refused = 0;           // bits of KXAddrElem::kind
  int32_t object_type = KXAddrElem::kNoObject;  // the only one to keep
  int32_t dropped_type = KXAddrElem::kNoObject;
  bool advanced = false;  // the editor's advanced mode, without which kAdvanced is refused too
};

}  // namespace zelsetup

// When the first item of an Addenza set goes, the next element that stays opens the group.
void CfgFilterElements(KXAddrElemPList& elements, const zelsetup::ElementFilter& filter);
