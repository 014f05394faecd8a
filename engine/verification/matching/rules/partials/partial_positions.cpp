/*
 * Collects positions for partial matches during the search and marks finished partial matches with
 * their level. A position goes into one of three lists in the search state, each sorted from high
 * to low without duplicates, which the binary search on insertion relies on. The level is set
 * separately, from the elements a match's record names rather than from the list its position came
 * from.
 */
#include "engine/verification/matching/rules/partials/partials.h"

#include <algorithm>

#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "kernel/error.h"

namespace {

// The deepest object wins, so the order of the tests matters: bits for premise and street together
// give the premises. Null means that the position is not noted.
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
  // With 90 and 40 in the list, 60 goes between them and a second 40 is dropped.
  const auto place = std::ranges::lower_bound(*list, position, std::greater());
  if (place != list->end() && *place == position) return 0;

  if (!force && instance.data.tree != nullptr) {
    using matching::FirstChild;
    FirstChild child = FirstChild::kOther;
    RETURN_IF_ERROR(SLGDataProbeFirstChild(*instance.data.tree, position, &child));
    // A childless position counts only if the settings allow null matches, one with a placeholder
    // child only if the options mark places alone.
    if ((child == FirstChild::kNone && !instance.Settings().AllowNullMatches) ||
        (child == FirstChild::kPlaceholder && !instance.options.marks_place_only)) {
      return 0;
    }
  }
  KXAllocating what("SLG: Failed to resize partial match array");
  list->insert(place, position);
  return 0;
}

void matching::ChargeUnmatchedNumber(const SLGInstance& instance, SLGMatch& match, MaskKind kind) {
  constexpr uint16_t kDeficit = 10;
  match.figures.deficit +=
      SLGAddMatchFlag(instance, match.match_flags, MatchFlags::kUnmatchedNumber, kDeficit, kind);
}

void SLGTextSetMatchLevel(const SLGInstance& instance, SLGMatch& match) {
  // Cleared before the early return, so a match that has become ambiguous or is no longer partial
  // loses its old level.
  match.match_flags &= ~matching::kPartialLevels;
  if ((match.result_flags & (ResultFlags::kPartial | ResultFlags::kAmbiguous)) !=
      ResultFlags::kPartial)
    return;

  uint32_t named = 0;
  SLGWalkElements(match.data, [&](const DDFElementCode& element, std::string_view text) {
    if (!text.empty() && !DDFElementInList(instance.Settings().DontScore, element))
      named |= ObjectBit(element.object);
    return false;
  });
  const auto names = [&](auto... objects) { return (named & ObjectBits(objects...)) != 0; };
  // A PO box rules out every level, even when a premise or street is named too.
  if (names(datafiles::kPoBox)) return;
  if (names(datafiles::kPremise, datafiles::kOrganisation)) {
    match.match_flags |= MatchFlags::kPremisePartial;
  } else if (names(datafiles::kStreet)) {
    match.match_flags |= MatchFlags::kStreetPartial;
  } else if (names(datafiles::kPlace)) {
    match.match_flags |= MatchFlags::kPlacePartial;
  }
}
