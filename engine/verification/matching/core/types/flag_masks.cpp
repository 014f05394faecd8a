/*
 * Sets flag bits and returns the deficit that remains for them once a mask has been applied: one
 * chosen by the kind of scoring for match flags, a single one for element flags.
 */
#include "engine/verification/matching/core/types/flag_masks.h"

#include "engine/verification/matching/core/types/instance.h"

namespace {

uint32_t ExcusedFlags(const SLGInstance& instance, matching::MaskKind kind) {
  using matching::MaskKind;
  const auto& masks = instance.request.masks;
  switch (kind) {
    case MaskKind::kAddress:
      return masks.whole_address;
    case MaskKind::kPremisePartial:
      return masks.premise_partial;
    case MaskKind::kStreetPartial:
      return masks.street_partial;
    case MaskKind::kPlacePartial:
      return masks.place_partial;
    case MaskKind::kSuppression:
      return masks.whole_address | instance.options.SuppressionTolerance;
  }
  // A kind outside the list excuses every flag, so its deficits come to 0.
  return ~uint32_t{0};
}

}  // namespace

uint16_t SLGAddMatchFlag(const SLGInstance& instance, uint32_t& match_flags, uint32_t bits,
                         uint16_t deficit, matching::MaskKind kind) {
  match_flags |= bits;
  // One shared bit is enough: bits 0x6 against a mask of 0x4 cost nothing, not half.
  return (ExcusedFlags(instance, kind) & bits) != 0 ? 0 : deficit;
}

uint32_t SLGAddMatchFlagExt(const SLGInstance& instance, uint32_t& element_flags, uint32_t bits,
                            uint32_t deficit) {
  element_flags |= bits;
  return (instance.request.masks.element & bits) != 0 ? 0 : deficit;
}
