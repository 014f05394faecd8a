// Finding elements in a record, and comparing two records. Sub-items of element codes are ignored.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "engine/settings/records/layout_rules.h"

// A bit for each object type of the record; a range counts as what its runs stand for.
uint32_t SLGElementObjectBits(const LL2Data& data);

namespace matching {

struct ElementSearch {
  bool ranges = false;     // runs count too; their text is that of the chosen member
  bool non_empty = false;  // an element without a text counts as absent
};

}  // namespace matching

// The whole text of the first such element, with all its names. Level and tag may be kAnyElement.
std::optional<std::string_view> SLGFindElement(const LL2Data& data, const DDFElementCode& element,
                                               matching::ElementSearch search = {});
inline bool SLGHasElement(const LL2Data& data, const DDFElementCode& element,
                          matching::ElementSearch search = {}) {
  return SLGFindElement(data, element, search).has_value();
}

// Whether two names of the element both have its sub-item `element.item`, and with the same text.
bool SLGElementPartsInOrder(const LL2Data& data, const DDFElementCode& element, uint16_t name_a,
                            uint16_t name_b);

// Whether b has, for those objects of a that the mask names, the very same nodes of the tree.
bool SLGElementsEqualForObjects(const LL2Data& a, const LL2Data& b, uint32_t objects);
// Whether the listed levels have the same official names in both, as far as a has their objects.
bool SLGCompareLevelsFor(const LL2Data& a, const LL2Data& b,
                         std::span<const DDFElementCode> levels);

// Whether the order names both objects, and a first.
bool SLGObjectComesBefore(std::span<const settings::OrderEntry> order, uint16_t a, uint16_t b);

// Whether both are at different house numbers of one street, postcode and place.
bool SLGScoreSameStreetOtherPremise(const LL2Data& a, const LL2Data& b);
