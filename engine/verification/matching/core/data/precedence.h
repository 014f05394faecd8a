// Which of two data sets the caller would rather have an address from (DatasetPrecedenceOrder).
#pragma once

#include <cstdint>
#include <string_view>

struct LL2SetInfo;
struct SLGInstance;

// Positive when the set with code a comes before that with code b, negative when behind, and 0 when
// they are the same or neither is listed. Sets that are not listed come last.
int16_t SLGPrecedenceDistance(const SLGInstance& instance, std::string_view a, std::string_view b);

// Whether the data map has an additional set of the name.
bool SLGIsDataSetAvailable(const SLGInstance& instance, std::string_view name);

namespace matching {

// The additional set that holds the position; null for the base data.
const LL2SetInfo* AdditionalSetAt(const SLGInstance& instance, uint32_t position);

}  // namespace matching
