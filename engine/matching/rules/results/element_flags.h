// Notes in the flag words of a match which of its elements the input supplied, missed or
// contradicted. The client makes its match-quality codes of them. Each country has bits of its own.
#pragma once

#include "engine/matching/core/types/instance.h"

namespace matching {

// By the match's maps, for the record that is about to become its own.
void SetCountryFlags(const SLGInstance& instance, const LL2Data& record, SLGMatch& match);

}  // namespace matching

// Takes back what the flags say of an element, or of one sub-item, that has left the match.
void SLGResultClearElementFlags(const SLGInstance& instance, SLGMatch& match,
                                const DDFElementCode& element);
