// Gives a partial match the postcode that its own record lacks: the one that was typed when it lies
// below the match, else the only one there.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "kernel/types.h"

class LL2Search;
struct SLGInstance;

// `level` is the object of the partial's level: premise, street or place.
[[nodiscard]] KXStatus SLGTextFillPartial(SLGInstance& instance, LL2Data& record, uint32_t position,
                                          uint16_t level);

// Whether the text is a former postcode of the record, and not its present one. Without a text:
// whether scoring has matched a former one.
bool SLGTextPostcodeValueFlag(const LL2Data& data, std::optional<std::string_view> text);

namespace matching {

struct UniqueElementSearch {
  bool descend = true;      // also below children that do not have the element
  bool only_child = false;  // nothing is found below a node with several children
};

}  // namespace matching

// The text that the element has wherever it is found below the position; none when there are
// several.
[[nodiscard]] KXStatus SLGFindUniqueElementInSubtree(LL2Search& tree, uint32_t position,
                                                     const DDFElementCode& element,
                                                     matching::UniqueElementSearch search,
                                                     std::optional<std::string>* text);
// Adds that text to the record.
[[nodiscard]] KXStatus SLGCopyElementFromChild(LL2Search& tree, uint32_t position, LL2Data& record,
                                               const DDFElementCode& element,
                                               matching::UniqueElementSearch search,
                                               bool* added = nullptr);
