/*
 * Decides which of the typed tokens name the address's place and postcode. SLGAddDataInfo collects
 * the position ranges that a token may stand for, grouped by object and level. The built-in rules
 * then compare the groups of different tokens, copy those that support each other to
 * chosen_groups, set the status bits and pass the positions to the country's NotePlace. A range is
 * nested in another if it starts after the other's start and ends no later than its end. Where
 * tokens name different places of one level, the level rules choose none of them.
 */
#include "engine/verification/matching/core/stages/place_groups.h"

#include <algorithm>

#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Chosen places count as well as hits, so a token chosen as the inner place of one level can serve
// as the outer place of the next.
constexpr uint32_t kPlaceFound = PlaceStatus::kPlaceHit | PlaceStatus::kPlaceChosen;

// The tokens that name the same places of one level.
struct NamedPlaces {
  // Null exactly when there are no tokens. It points into a token's place_groups, so no group may
  // be added there while this is in use.
  const PlaceGroup* group = nullptr;
  std::vector<SLGToken*> tokens;
};

const PlaceGroup* PlacesOfToken(const SLGToken& token, uint16_t level) {
  if ((token.place_status & kPlaceFound) == 0) return nullptr;
  return SLGFindDataGroup(token, datafiles::kPlace, level);
}

bool SLGSameDataGroup(const PlaceGroup& a, const PlaceGroup& b) {
  // Only the starts are compared, and in their stored order; the ends play no part.
  return a.object == b.object && a.level == b.level &&
         std::ranges::equal(a.ranges, b.ranges, {}, &PositionRange::start, &PositionRange::start);
}

// False when the token names other places than those before it.
bool AddNamingToken(NamedPlaces& named, SLGToken& token, const PlaceGroup& group) {
  if (named.group != nullptr && !SLGSameDataGroup(*named.group, group)) return false;
  named.group = &group;
  named.tokens.push_back(&token);
  return true;
}

// A town that was typed twice is one place, and so is one that is called like its county: there the
// inner place is meant.
bool NamesSamePlace(const SLGToken& a, const PlaceGroup& group_a, const SLGToken& b,
                    const PlaceGroup& group_b) {
  if (SLGSameDataGroup(group_a, group_b)) return true;
  if (group_a.level == group_b.level || !kernel::EqualNoCase(a.term_text, b.term_text))
    return false;
  // The lower level number is the outer place, such as a county at level 1 and a town at level 2.
  const bool a_is_outer = group_a.level < group_b.level;
  const PlaceGroup &outer = a_is_outer ? group_a : group_b, &inner = a_is_outer ? group_b : group_a;
  // All ranges of the inner place must lie in the outer one. With an outer range of 100 to 200, an
  // inner 120 to 130 is the same place, but a second inner range of 300 to 310 makes them two.
  return std::ranges::all_of(inner.ranges, [&](const PositionRange& narrow) {
    return std::ranges::any_of(outer.ranges, [&](const PositionRange& wide) {
      return wide.start < narrow.start && wide.end >= narrow.end;
    });
  });
}

void SLGStoreDataGroup(SLGToken& token, const PlaceGroup& group) {
  const auto is_same = [&](const PlaceGroup& stored) { return SLGSameDataGroup(stored, group); };
  // Several rules or levels may choose the same group, so it is stored only if it is not there
  // yet.
  if (std::ranges::none_of(token.chosen_groups, is_same)) token.chosen_groups.push_back(group);
}

void ChooseGroup(SLGToken& token, const PlaceGroup& group) {
  const bool is_place = group.object == datafiles::kPlace;
  // The hit bit gives way to the chosen bit, so a later search for hits passes the token over. Any
  // object but a place is treated as a postcode.
  token.place_status &= ~(is_place ? PlaceStatus::kPlaceHit : PlaceStatus::kPostcodeHit);
  token.place_status |= is_place ? PlaceStatus::kPlaceChosen : PlaceStatus::kPostcodeChosen;
  SLGStoreDataGroup(token, group);
}

KXStatus NotePlacePartials(SLGInstance& instance, std::span<const uint32_t> positions) {
  for (const uint32_t position : positions) {
    RETURN_IF_ERROR(RulesOfCountry(instance.options.kind).NotePlace(instance, position));
  }
  return 0;
}

NamedPlaces CollectOuterTokens(Tokens& tokens, uint16_t level) {
  constexpr size_t kMostTokensOfLevel = 10;
  NamedPlaces named;
  for (SLGToken& token : tokens) {
    const PlaceGroup* group = PlacesOfToken(token, level);
    // One token that disagrees makes the whole level useless, and the caller takes the empty
    // result as "no outer place".
    if (group != nullptr && !AddNamingToken(named, token, *group)) return {};
  }
  // Ten tokens are still accepted, eleven give an empty result.
  return named.tokens.size() <= kMostTokensOfLevel ? named : NamedPlaces();
}

NamedPlaces SLGCollectNestedPlaceTokens(SLGInstance& instance, const NamedPlaces& outer,
                                        uint16_t level, std::vector<uint32_t>& positions) {
  Tokens& tokens = instance.request.tokens;
  NamedPlaces nested;
  std::vector<uint32_t> within;
  for (SLGToken& token : tokens) {
    const PlaceGroup* group = PlacesOfToken(token, level);
    // A token that already names the outer place must not confirm itself as the inner one.
    if (group == nullptr || std::ranges::count(outer.tokens, &token) != 0) continue;
    // SLGIntersectDataGroups appends and answers by whether the list is empty, so starts left from
    // the last token would make this one look nested.
    within.clear();
    if (!SLGIntersectDataGroups(*outer.group, *group, within)) continue;
    // Only tokens that lie within the outer place can disagree. One that names a place elsewhere
    // has been skipped above.
    if (!AddNamingToken(nested, token, *group)) return {};
    positions = within;
  }
  return nested;
}

// Needs an outer place with a group. It goes through the deeper levels and chooses each place
// found there, as long as it also lies within the one found before it.
KXStatus ChooseWithinLevel(SLGInstance& instance, const NamedPlaces& outer, uint16_t level_count) {
  const PlaceGroup* previous = nullptr;
  std::vector<uint32_t> positions, unused;
  for (uint16_t level = outer.group->level + 1; level < level_count; ++level) {
    const NamedPlaces nested = SLGCollectNestedPlaceTokens(instance, outer, level, positions);
    if (nested.group == nullptr) continue;
    // The outer place is chosen only now that an inner one supports it. Doing so again at a deeper
    // level changes nothing.
    for (SLGToken* token : outer.tokens) {
      token->place_status |= PlaceStatus::kPlaceChosen;
      SLGStoreDataGroup(*token, *outer.group);
    }

    unused.clear();
    // With a level 1 place chosen inside level 0, a level 2 place must lie inside that level 1
    // place too. If not, the descent ends and the earlier choices stay.
    if (previous != nullptr && !SLGIntersectDataGroups(*previous, *nested.group, unused)) break;
    previous = nested.group;

    for (SLGToken* token : nested.tokens) {
      // Text that begins with a digit may belong to the street. Its group is stored, but the token
      // is not marked as chosen.
      const bool may_be_street = kernel::IsDigit(CharAt(token->filtered_text, 0));
      if (!may_be_street) token->place_status |= PlaceStatus::kPlaceChosen;
      SLGStoreDataGroup(*token, *nested.group);
    }
    RETURN_IF_ERROR(NotePlacePartials(instance, positions));
  }
  return 0;
}

// The record lists its bordering localities and, in the same order, their postcodes.
bool SLGCheckAlternativeNames(const SLGInstance& instance, const LL2Data& record,
                              const SLGToken& place, const SLGToken& postcode, uint16_t distance) {
  const LL2Tag* names = LL2FindTag(record, {datafiles::kPlace, 1, 2});
  const LL2Tag* codes = LL2FindTag(record, {datafiles::kPostcode, 0, 1});
  if (names == nullptr || codes == nullptr) return false;

  std::string typed = kernel::Upper(place.term_text);
  // The typed name and the listed names are normalised alike, so that differences in form do not
  // use up the allowed distance.
  SLGScoreNormaliseText(instance.options.Certification, typed);
  ValuePart part;
  for (std::string_view rest = names->sTagData; !rest.empty();) {
    SLGTextNextValuePart(rest, part);
    std::string name = kernel::Upper(part.text);
    SLGScoreNormaliseText(instance.options.Certification, name);
    // The name may differ by up to the distance, but the postcode must be equal, and it must be
    // the one with the same number in its list: the third name goes with the third code.
    if (SLGScoreEditDistance(name, typed) <= distance &&
        SLGCopyTextPart(codes->sTagData, part.number) == postcode.term_text) {
      return true;
    }
  }
  return false;
}

KXStatus ConfirmBordering(SLGInstance& instance, std::span<const uint32_t> positions,
                          SLGToken& place, SLGToken& postcode, uint16_t distance) {
  // One record serves all positions, and each GetDataAt fills it anew.
  LL2Data& record = instance.data.finders->step_record;
  for (const uint32_t position : positions) {
    RETURN_IF_ERROR(instance.data.tree->GetDataAt(position, &record));
    // A single record that lists the pair is enough to let both choices stand.
    if (SLGCheckAlternativeNames(instance, record, place, postcode, distance)) return 0;
  }
  // No record lists the pair, so both choices are withdrawn. ChooseGroup has already cleared the
  // hit bits, so neither token counts as found from here on.
  postcode.place_status &= ~PlaceStatus::kPostcodeChosen;
  postcode.chosen_groups.clear();
  place.place_status &= ~PlaceStatus::kPlaceChosen;
  place.chosen_groups.clear();
  return 0;
}

}  // namespace
}  // namespace matching

void SLGAddDataInfo(SLGToken& token, uint16_t object, uint16_t level,
                    matching::PositionRange range) {
  for (matching::PlaceGroup& group : token.place_groups) {
    if (group.object != object || group.level != level) continue;
    // A range with a known start is dropped and the first end stays: after 100 to 200, adding 100
    // to 150 changes nothing. The status bits are not touched here.
    if (std::ranges::count(group.ranges, range.start, &matching::PositionRange::start) == 0) {
      group.ranges.push_back(range);
    }
    return;
  }
  token.place_groups.push_back({object, level, {range}});
}

void SLGClearDataGroups(SLGToken& token) {
  token.place_status = 0;
  token.place_groups.clear();
  token.chosen_groups.clear();
}

// Appends the starts of the inner ranges that lie within an outer one. For an outer 100 to 200 and
// inner ranges 100 to 150, 120 to 130 and 190 to 210, it adds only 120. The answer is also true if
// the list already held something, so pass an empty one unless earlier finds are to count.
bool SLGIntersectDataGroups(const matching::PlaceGroup& outer, const matching::PlaceGroup& inner,
                            std::vector<uint32_t>& inner_starts) {
  constexpr size_t kMostStarts = 32;
  for (const matching::PositionRange& wide : outer.ranges) {
    for (const matching::PositionRange& narrow : inner.ranges) {
      const bool is_within = wide.start < narrow.start && wide.end >= narrow.end;
      // Starts beyond the 32nd are dropped without a sign; the answer is still true.
      if (is_within && inner_starts.size() < kMostStarts) inner_starts.push_back(narrow.start);
    }
  }
  return !inner_starts.empty();
}

// Handles requests that name just one place, or a single ZIP code and no place. The first loop
// counts the different places and keeps the last, the second chooses it in all tokens that name
// it.
KXStatus SLGBuiltInSinglePlace(SLGInstance& instance, const matching::PlaceLevels& levels,
                               bool* handled) {
  struct Finds {
    size_t count = 0;
    SLGToken* token = nullptr;
    const matching::PlaceGroup* group = nullptr;
  } places, zips;
  for (SLGToken& token : instance.request.tokens) {
    for (const matching::PlaceGroup& group : token.place_groups) {
      if (group.object == datafiles::kPlace) {
        const bool is_same = places.count > 0 &&
                             matching::NamesSamePlace(*places.token, *places.group, token, group);
        // A place known already is not counted again, and it replaces the one kept only if it is
        // further in. A name that fits a county and a town within it counts once, as the town.
        if (is_same && group.level <= places.group->level) continue;
        places = {places.count + (is_same ? 0 : 1), &token, &group};
      } else if (group.object == datafiles::kPostcode && instance.options.Country().has_zip_codes) {
        zips = {zips.count + 1, &token, &group};
      }
    }
  }

  const bool is_zip_alone = places.count == 0 && zips.count == 1;
  *handled = places.count == 1 || is_zip_alone;
  // The group is stored, but the token's status bits stay as they were.
  if (is_zip_alone) matching::SLGStoreDataGroup(*zips.token, *zips.group);
  // A single place too deep to count alone is still reported as handled, though nothing is chosen.
  // If count_alone is 2, levels 0 and 1 are chosen and level 2 is not.
  if (places.count != 1 || places.group->level >= levels.count_alone) return 0;

  // This refers into a token's place_groups. It stays valid below because ChooseGroup adds to
  // chosen_groups only.
  const matching::PlaceGroup& place = *places.group;
  for (SLGToken& token : instance.request.tokens) {
    const bool names_it = std::ranges::any_of(token.place_groups, [&](const auto& group) {
      return matching::SLGSameDataGroup(group, place);
    });
    if (names_it) matching::ChooseGroup(token, place);
  }
  for (const matching::PositionRange& range : place.ranges) {
    RETURN_IF_ERROR(matching::NotePlacePartials(instance, {&range.start, 1}));
  }
  return 0;
}

KXStatus SLGBuiltInPlaceLevels(SLGInstance& instance, const matching::PlaceLevels& levels) {
  // The last level has nothing deeper to support it, so it is never the outer one: with three
  // levels, only 0 and 1 are tried.
  for (uint16_t level = 0; level + 1 < levels.count; ++level) {
    const matching::NamedPlaces outer =
        matching::CollectOuterTokens(instance.request.tokens, level);
    if (outer.group != nullptr) RETURN_IF_ERROR(ChooseWithinLevel(instance, outer, levels.count));
  }
  return 0;
}

KXStatus SLGBuiltInPostcodePlace(SLGInstance& instance, uint16_t place_level,
                                 std::optional<uint16_t> bordering_distance) {
  matching::Tokens& tokens = instance.request.tokens;
  const auto names_place = [&](const SLGToken& token) {
    return matching::PlacesOfToken(token, place_level) != nullptr;
  };
  SLGToken* postcode = std::ranges::find_if(tokens, [](const SLGToken& token) {
    return (token.place_status & matching::PlaceStatus::kPostcodeHit) != 0;
  });
  // The place must be named by exactly one token; a town typed twice is left to the other rules.
  if (postcode == tokens.end() || std::ranges::count_if(tokens, names_place) != 1) return 0;
  SLGToken* place = std::ranges::find_if(tokens, names_place);
  const matching::PlaceGroup* codes = SLGFindDataGroup(*postcode, datafiles::kPostcode, 0);
  const matching::PlaceGroup& places = *matching::PlacesOfToken(*place, place_level);
  if (codes == nullptr) return 0;

  const bool may_overlap = instance.options.Country().postcodes_share_localities;
  std::vector<uint32_t> positions;
  // Where postcodes share localities, either may enclose the other. Places within the postcode are
  // gathered first, and the next call adds to the same list, so it succeeds if either direction
  // has given a position.
  if (may_overlap) SLGIntersectDataGroups(*codes, places, positions);
  if (!SLGIntersectDataGroups(places, *codes, positions)) return 0;

  matching::ChooseGroup(*place, places);
  // Without shared localities only the place is chosen, and the postcode keeps its hit bit.
  if (!may_overlap) return 0;
  matching::ChooseGroup(*postcode, *codes);
  RETURN_IF_ERROR(matching::NotePlacePartials(instance, positions));
  // Without a distance the choice is final. With one, ConfirmBordering may still take back both.
  if (!bordering_distance) return 0;
  return matching::ConfirmBordering(instance, positions, *place, *postcode, *bordering_distance);
}
