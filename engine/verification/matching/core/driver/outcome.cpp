#include "engine/verification/matching/core/driver/outcome.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/protocol/trace_texts.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/driver/known_firms.h"
#include "engine/verification/matching/core/driver/other_firm.h"
#include "engine/verification/matching/core/driver/other_names.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/typed_numbers.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// A match that is no single address must not carry the codes of one. The groups and localities of
// Australia have codes of their own.
void DropCodesOfPartial(SLGInstance& instance) {
  constexpr uint32_t kOwnCodes = ElementFlags::Aus::kGroupMatch | ElementFlags::Aus::kLocalityMatch;
  SLGMatch& best = instance.search.best;
  const bool has_own_codes =
      instance.options.Country().delivers_to_streets && (best.element_flags & kOwnCodes) != 0;
  if (!best.IsWhole() && !has_own_codes) SLHClearAllLevelExtras(best.data);
}

// A building whose flats were not typed is printed without them: "Unit A ... F" is no line of an
// address.
void DropUntypedFlats(SLGMatch& match) {
  LL2Object* ranges = match.data.FindObject(datafiles::kRange);
  if (ranges == nullptr || !match.IsPartial()) return;
  const auto is_untyped_flat = [](const LL2Level& level) {
    return !level.range.empty() && std::ranges::all_of(level.range.items, [](const auto& run) {
      return run.psMatch.empty();
    }) && std::ranges::any_of(level.range.items, [](const auto& run) {
      return run.wObjType == datafiles::kPremise && datafiles::ElementOf(run).level > 0;
    });
  };
  ranges->levels.RemoveIf(is_untyped_flat);
  match.data.objects.RemoveIf([](const LL2Object& object) { return object.levels.empty(); });
}

// An Eircode stands below the flat in the tree, as no other address has it.
bool IsAddressOfPostcode(const SLGMatch& match) {
  const SLGMapEntry* postcode = FindEntryOfObject(match.map, datafiles::kPostcode);
  return postcode != nullptr && postcode->score == kFullScore && postcode->name_number == 0 &&
         SLGGetLevelPosition(match.data, datafiles::kPostcode, 0) == match.position;
}

// Whether the record has a flat or floor of the house, in that level or below, and none was typed.
bool HasUntypedFlat(const SLGMatch& match, uint16_t first_level = 1) {
  const LL2Object* premises = match.data.FindObject(datafiles::kPremise);
  const auto is_flat = [&](const LL2Level& level) { return level.number >= first_level; };
  if (premises == nullptr || std::ranges::none_of(premises->levels, is_flat) ||
      (match.match_flags & MatchFlags::kNameMatched) != 0 || IsAddressOfPostcode(match)) {
    return false;
  }
  return std::ranges::none_of(match.map, [&](const SLGMapEntry& entry) {
    const DDFElementCode& typed = entry.element;
    return typed.object == datafiles::kOrganisation ||
           (typed.object == datafiles::kPremise && typed.level >= first_level);
  });
}

// Whether the record has a firm that nobody typed, not even by its own postcode, and another door
// of its house was.
bool IsFirmBesideDoor(const SLGInstance& instance, const SLGMatch& match) {
  return match.data.FindObject(datafiles::kOrganisation) != nullptr &&
         !IsAddressOfPostcode(match) &&
         FindEntryOfObject(match.map, datafiles::kOrganisation) == nullptr &&
         IsAtOtherDoor(instance, match.data);
}

// Who types another flat or firm than the only one that the data have gets the building.
void LeaveOutOtherFlat(const SLGInstance& instance, SLGMatch& match) {
  const uint16_t first_level = std::max<uint16_t>(instance.options.Country().first_flat_level, 1);
  const uint32_t building = PositionOfBuilding(match.data, first_level);
  const bool has_own_units = instance.options.Country().units_are_houses;
  // An operator has nothing to step into where the house is all of the address.
  const bool ends_there =
      instance.options.verification && !has_own_units && building == SLGGetLastPosition(match.data);
  if (building == 0 || ends_there) return;
  // All doors of a house may lie on its first floor, which then is what they share. Where a person
  // lives, the name tells.
  const bool may_have_flat =
      match.figures.deficit > 0 || (match.IsPartial() && match.figures.name_score == 0);
  const bool has_other_flat =
      may_have_flat && (HasUntypedFlat(match, first_level) || HasOtherUnit(instance, match.data) ||
                        IsFirmBesideDoor(instance, match));
  const bool has_typed_house = std::ranges::any_of(match.map, [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise && entry.element.level < first_level;
  });
  if (!has_other_flat && !(has_typed_house && HasOtherFirm(instance, match))) return;
  if (has_own_units) LL2RemoveElement(match.data, "P12"_element);
  SLGScorePruneItemsAfter(match.data, building);
  // What was typed for the flat is left over now.
  const auto is_left_out = [&](const DDFElementCode& typed) {
    return (typed.object == datafiles::kPremise || typed.object == datafiles::kOrganisation) &&
           !SLGWalkElements(match.data, [&](const DDFElementCode& element, std::string_view) {
             return SameElement(element, typed);
           });
  };
  std::erase_if(match.map, [&](const SLGMapEntry& entry) { return is_left_out(entry.element); });
  std::erase_if(match.letters, [&](const protocol::LetterItem& item) {
    return is_left_out({datafiles::kPremise, item.level, item.tag});
  });
  match.position = building;
  match.result_flags |= ResultFlags::kPartial;
  match.match_flags |= MatchFlags::kPremisePartial;
}

void DiscardMatches(SearchState& search) {
  SLGMatchClear(search.best);
  search.alternatives.clear();
}

void LowerConfidenceByCountry(const SLGInstance& instance, SLGMatch& best) {
  constexpr uint16_t kUnmatchedNumberDeficit = 10;
  uint16_t& confidence = best.figures.confidence;
  if (best.aus.downgrade_level < kHighConfidence && best.IsWhole()) {
    confidence = std::min(confidence, best.aus.downgrade_level);
    best.figures.deficit += SLGAddMatchFlag(instance, best.match_flags,
                                            MatchFlags::kUnmatchedNumber, kUnmatchedNumberDeficit);
  }
  if (best.frx.ambiguous) {
    if (confidence == kHighConfidence) confidence = kAverageConfidence;
    best.element_flags |= ElementFlags::Frx::kDowngraded;
  }
}

// --- What makes a match doubtful that fits all that was typed.

// "20 High Street" where two streets of the town are called so, or "Unit 1, High Street" where two
// buildings have one. A street has each house once, so who types all of an address there means it,
// and none of which this is only a part. A typed postcode says which street it is.
bool FitsOtherHouse(const SearchState& search) {
  const SLGMatch& best = search.best;
  const uint32_t own = PositionOfHouse(best.data), road = PositionOfRoad(best.data);
  const bool has_postcode = FindEntryOfObject(best.map, datafiles::kPostcode) != nullptr;
  const bool is_part = SLGWalkElements(best.data, [&](const DDFElementCode& element,
                                                      std::string_view) {
    return (element.object == datafiles::kPremise || element.object == datafiles::kOrganisation) &&
           !SLGMapHasElement(best.map, element);
  });
  return std::ranges::any_of(search.fitting_houses, [&](const auto& house) {
    const bool is_other =
        house.position != 0 && house.position != own && house.parts <= best.map.size();
    return is_other && (is_part || (house.road != road && !has_postcode));
  });
}

bool FitsElsewhere(SLGInstance& instance) {
  const SearchState& search = instance.search;
  // As Suite 2 and Shop 2 for "2/16 High Street".
  const bool has_namesake =
      search.fitting_unit.has_namesake &&
      SLGGetLevelPosition(search.best.data, datafiles::kPremise, 0) == search.fitting_unit.house;
  if (search.best.IsWhole() && (has_namesake || !search.alternatives.empty())) return true;
  return search.best.figures.name_score == 0 && (search.fits_elsewhere || FitsOtherHouse(search));
}

bool IsUntypedFlat(SLGInstance& instance) {
  const SLGMatch& best = instance.search.best;
  const uint16_t first_level = instance.options.Country().first_flat_level;
  // Where floors have doors, "Havnegade 11, 1." names none of them.
  const bool has_doors = instance.options.habits->has_sides;
  return first_level != 0 && best.IsWhole() &&
         (HasUntypedFlat(best, first_level) ||
          (has_doors && HasUntypedFlat(best, first_level + 1)));
}

// "2-4 Huia Place" may be a range as well as unit 2 of number 4. But "2-119" is none, nor is "2-7",
// whose houses face each other.
bool IsPerhapsRange(SLGInstance& instance) {
  constexpr int32_t kLongestRange = 10;
  const Map& map = instance.search.best.map;
  const auto number_of = [&](const SLGMapEntry& entry) {
    return kernel::ToLong(instance.request.tokens[entry.token].text);
  };
  const auto may_be_range = [&](const SLGMapEntry& unit, const SLGMapEntry& house) {
    const int32_t first = number_of(unit), length = number_of(house) - first;
    return unit.element.level > 0 && EntryIs(house, kHouseNumber) && first > 0 && length > 0 &&
           length <= kLongestRange && length % 2 == 0;
  };
  return instance.request.hyphen_seen && std::ranges::adjacent_find(map, may_be_range) != map.end();
}

constexpr struct {
  const char* reason;
  bool (*holds)(SLGInstance&);
  bool of_several = false;  // also when several addresses fit equally well
} kDoubts[] = {
    {"another address fits as well", FitsElsewhere, true},
    {"it is a flat, and none was typed", IsUntypedFlat},
    {"a firm of nearly that name may be meant", MayNameOtherFirm},
    {"the data have a firm or building that is called like the person", HasFirmAsPerson, true},
    {"the number need not be a flat's", MayNotNameFlat},
    {"the number need not be a floor's", MayNotNameFloor},
    {"the numbers may be a range", IsPerhapsRange},
    {"another street, place or postcode is called as it was typed", SLGBestHasOtherName},
};

bool IsDoubtful(SLGInstance& instance) {
  const SLGMatch& best = instance.search.best;
  if (best.figures.confidence != kHighConfidence) return false;
  const bool is_one = (best.result_flags & ResultFlags::kAmbiguous) == 0;
  const auto doubt = std::ranges::find_if(
      kDoubts, [&](const auto& row) { return (is_one || row.of_several) && row.holds(instance); });
  if (doubt == std::end(kDoubts)) return false;
  if (instance.trace.Detail()) {
    instance.trace.Flush();
    instance.trace.Write(std::string(protocol::kDoubtText).append(doubt->reason).append("\n"));
    instance.trace.Flush();
  }
  return true;
}

// Whether the town of the record has a longer name than that, which is no other place's.
bool IsBeginningOfTown(SLGInstance& instance, const LL2Data& record, std::string_view typed) {
  const auto begins_name = [&](std::string_view name) {
    return kernel::StartsWithNoCase(name, typed) &&
           !kernel::IsAlnum(kernel::CharAt(name, typed.size()));
  };
  const uint16_t language = instance.tables.common->language;
  const auto is_town = [&](const DDFElementCode& element, std::string_view names) {
    return element.object == datafiles::kPlace && element.level > 0 &&
           datafiles::AnyName(names, [&](std::string_view name) {
             return begins_name(name) || begins_name(kernel::Fold(0, language, name));
           });
  };
  std::span<const TIXStageResult> places;
  return SLGWalkElements(record, is_town) &&
         SLGTypedownIndexSearch(instance, typed, &places) == 0 &&
         std::ranges::none_of(places, &TIXStageResult::exact);
}

// "11 Castle Terrace, Newport" in the town of Newport Sample, where the data have no Newport. House
// and street must be there: many towns have a Castle Terrace.
bool LacksEndOfTown(SLGInstance& instance) {
  const SLGMatch& best = instance.search.best;
  const auto has = [&](uint16_t object) { return FindEntryOfObject(best.map, object) != nullptr; };
  const bool has_address = best.IsWhole() && has(datafiles::kStreet) &&
                           (has(datafiles::kPremise) || has(datafiles::kOrganisation));
  if (best.figures.confidence != 0 || !has_address) return false;

  const TokensView tokens = instance.request.tokens;
  return std::ranges::any_of(
      ListGaps(tokens, best.map, instance.scratch.gaps), [&](const Gap& gap) {
        const std::string_view text = TextOf(tokens, gap);
        return gap.HasLeft() && text.size() == tokens[gap.token].text.size() &&
               kernel::HasAlnum(text) && IsBeginningOfTown(instance, best.data, kernel::Trim(text));
      });
}

void AdjustOutcome(SLGInstance& instance) {
  SearchState& search = instance.search;
  SLGMatch& best = search.best;
  const bool is_refused_as_ambiguous =
      search.aus.ambiguous && search.candidates > 1 && !best.aus.perfect_secondary;
  if (search.timed_out) {
    search.suppression.Reset();
    return DiscardMatches(search);
  }
  if (search.aus.no_result || is_refused_as_ambiguous) {
    DiscardMatches(search);
    best.element_flags |=
        search.aus.ambiguous ? ElementFlags::Aus::kAmbiguous : ElementFlags::Aus::kNoResult;
    return;
  }

  if (search.best_is_ambiguous &&
      SLGAddMatchFlagExt(instance, best.element_flags, ElementFlags::kStreetAmbiguous, 1) != 0) {
    best.figures.confidence = std::min(best.figures.confidence, kAverageConfidence);
  }
  LowerConfidenceByCountry(instance, best);
  if (LacksEndOfTown(instance)) best.figures.confidence = kAverageConfidence;
  if (best.HasRecord()) LeaveOutOtherFlat(instance, best);
  if (IsDoubtful(instance)) {
    best.match_flags |= MatchFlags::kFlaggedClose;
    best.figures.confidence = kAverageConfidence;
  }
  // None of several that fit equally well is surer than the others.
  for (SLGMatch& equal : search.alternatives) {
    equal.match_flags |= best.match_flags & MatchFlags::kFlaggedClose;
    equal.figures.confidence = std::min(equal.figures.confidence, best.figures.confidence);
  }
}

}  // namespace

void SettleOutcome(SLGInstance& instance) {
  DropCodesOfPartial(instance);
  AdjustOutcome(instance);
  DropUntypedFlats(instance.search.best);
}

}  // namespace matching
