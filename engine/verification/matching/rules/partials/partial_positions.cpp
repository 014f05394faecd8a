#include "engine/verification/matching/rules/partials/partial_positions.h"

#include <algorithm>

#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/error.h"

namespace {

std::vector<uint32_t>* PartialListFor(SLGInstance& instance, uint32_t objects) {
  auto holds = [&](uint16_t object) { return (objects & ObjectBit(object)) != 0; };
  if (holds(datafiles::kOrganisation) || holds(datafiles::kPoBox)) return nullptr;

  matching::PartialPositions& partials = instance.search.partials;
  if (holds(datafiles::kPremise)) return &partials.premises;
  if (holds(datafiles::kStreet)) return &partials.streets;
  return holds(datafiles::kPlace) ? &partials.places : nullptr;
}

}  // namespace

KXStatus SLGPartialAddPosition(SLGInstance& instance, uint32_t objects, uint32_t position,
                               bool force) {
  std::vector<uint32_t>* list = PartialListFor(instance, objects);
  if (list == nullptr) return 0;
  const auto place = std::ranges::lower_bound(*list, position, std::greater());
  if (place != list->end() && *place == position) return 0;

  if (!force && instance.data.tree != nullptr) {
    using matching::FirstChild;
    FirstChild child = FirstChild::kOther;
    RETURN_IF_ERROR(SLGDataProbeFirstChild(*instance.data.tree, position, &child));
    if ((child == FirstChild::kNone && !instance.Settings().AllowNullMatches) ||
        (child == FirstChild::kPlaceholder && !instance.options.marks_place_only)) {
      return 0;
    }
  }
  KXAllocating what("SLG: Failed to resize partial match array");
  list->insert(place, position);
  return 0;
}
