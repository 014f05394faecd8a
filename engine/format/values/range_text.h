// What a run of premises or other elements is called in an address: one member of it ("12"), or as
// long as none is chosen the whole run ("2 ... 10").
#pragma once

#include <string>
#include <string_view>

#include "engine/datafiles/records/range.h"
#include "engine/format/formatter.h"

namespace format {

// The chosen member is what the run's texts say without a number: the building itself, in the run
// of its flats. As a member, datafiles::kNoMember stands for the whole run.
inline constexpr uint32_t kWithoutNumber = 0xFFFFFFFE;

uint32_t ChosenMember(const LL2Range& range);

// `pattern` is a text of the item, with datafiles::kMemberNumber or its end as the place of the
// number. With `hide_run` the whole run is called nothing.
std::string RangeText(const FMTInstance& instance, const LL2Range& range, const LL2RangeItem& item,
                      std::string_view pattern, uint32_t member, bool hide_run = false);

// The text of an element that only a range of the address stands for; empty when there is none.
// An open tag of the element becomes the one found.
std::string RangeElementText(const FMTInstance& instance, const UFElementData& data,
                             DDFElementCode& element);

}  // namespace format
