/*
 * Charges a match for a number that was not typed and keeps the flag for the level of a partial
 * match up to date. The level is read from the record and the result flags as they stand, so it
 * has to be set again after either has changed.
 */
#include "engine/verification/matching/rules/partials/partial_level.h"

#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/record_queries.h"

void matching::ChargeUnmatchedNumber(const SLGInstance& instance, SLGMatch& match, MaskKind kind) {
  constexpr uint16_t kDeficit = 10;
  match.figures.deficit +=
      SLGAddMatchFlag(instance, match.match_flags, MatchFlags::kUnmatchedNumber, kDeficit, kind);
}

void SLGTextSetMatchLevel(const SLGInstance& instance, SLGMatch& match) {
  // Old levels go first, so that a record reduced since the last call does not keep a level it no
  // longer reaches.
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
  // A PO box gets no level. Below, the deepest object wins: a record with house, street and place
  // is a premise partial.
  if (names(datafiles::kPoBox)) return;
  if (names(datafiles::kPremise, datafiles::kOrganisation)) {
    match.match_flags |= MatchFlags::kPremisePartial;
  } else if (names(datafiles::kStreet)) {
    match.match_flags |= MatchFlags::kStreetPartial;
  } else if (names(datafiles::kPlace)) {
    match.match_flags |= MatchFlags::kPlacePartial;
  }
}
