// Flags record what is imperfect about a match, and most of them cost it a deficit. The client may
// excuse some through its masks (SuppressCloseMatches): such a flag is still set and reported, but
// costs nothing.
#pragma once

#include <cstdint>

struct SLGInstance;

namespace matching {

// What a candidate is being scored as, which chooses the mask.
enum class MaskKind : uint16_t {
  kAddress = 0,
  kPremisePartial = 1,
  kStreetPartial = 2,
  kPlacePartial = 3,
  kSuppression = 4,  // the mask of addresses together with the suppression tolerance
};

}  // namespace matching

// Both set the bits and give the deficit, or 0 when the mask holds any of the bits. A caller that
// only wants to know whether the flag is excused passes a deficit of 1.
uint16_t SLGAddMatchFlag(const SLGInstance& instance, uint32_t& match_flags, uint32_t bits,
                         uint16_t deficit, matching::MaskKind kind = matching::MaskKind::kAddress);
uint32_t SLGAddMatchFlagExt(const SLGInstance& instance, uint32_t& element_flags, uint32_t bits,
                            uint32_t deficit);
