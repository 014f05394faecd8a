// Lookups in the extra data sets of a layout. Extra data is a help, never a hindrance: a set that
// fails leaves the layout, and an address is formatted without data that cannot be had. Only a lost
// connection is the caller's business.
#pragma once

#include <span>

#include "engine/format/formatter.h"

namespace format {

using ExtraData = std::span<const AddenzaSetResult>;  // valid until the layout's next lookup

// In all sets of the layout, which are opened first.
[[nodiscard]] KXStatus LookUpExtraData(const FMTInstance& instance, FMTLayoutSpec& layout,
                                       std::span<const AddenzaLookupKey> keys, ExtraData* results);

// Whether a Canadian address has rural delivery. Only addresses without a unit are looked up.
[[nodiscard]] KXStatus LookUpRuralDelivery(const FMTInstance& instance, FMTLayoutSpec& layout,
                                           const UFElementData& data, const LL2DataRef& reference,
                                           bool* rural);

// What a set that gave no line tells by its status, as bits of KXFAddr::addenza_flags.
uint32_t StatusFlags(const AddenzaSetResult& result);

}  // namespace format
