// What the choice between two American addresses needs to know of each, and what is noted on the
// way for the partial matches.
#include <algorithm>

#include "engine/datafiles/scans/match.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/rules/countries/usa.h"
#include "engine/verification/matching/rules/partials/postcode_completion.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "engine/verification/matching/scoring/position/rule_tests.h"
#include "kernel/error.h"

namespace matching {
namespace {

namespace usa_checks {

// These codes name an element by object, level and tag. The helpers below test records and match
// items against them.
constexpr DDFElementCode kNumber = "P11"_element, kUnit = "P21"_element, kFirm = "O11"_element,
                         kPlusFour = "C21"_element;
// Lets an element count when it is held as a range, so a house listed only within a run still has
// a number.
constexpr ElementSearch kWithRuns = {.ranges = true};

// Only level and tag are passed, because the range test takes no object. The answer ends up in
// premise_range, which later lets a house's own record beat a run.
bool SLGCountryUSAPremiseIsRange(const LL2Data& record) {
  return LL2HasRangeFor(record, kNumber.level, kNumber.tag);
}

// An address that ends at the position and is no flat.
bool IsHouseItself(const LL2Data& record, uint32_t position) {
  // A flat also carries its building's number, so having a number is not enough; the unit has to
  // be ruled out as well.
  return !SLGHasElement(record, kUnit, kWithRuns) && SLGHasElement(record, kNumber, kWithRuns) &&
         SLGIsPositionFlag4000(record, position);
}

// The position becomes 0 when there is neither a premise nor a firm up to the step being scanned.
KXStatus SLGCountryUSAClimbToPremise(const SLGInstance& instance, uint32_t* position) {
  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  // The loop stops on reaching scan_root without testing that position. With scan_root 40, a start
  // at 57 that is neither premise nor firm and has 40 as its parent ends as 0.
  while (*position > instance.search.scan_root) {
    const uint16_t object = tree.Object(*position);
    if (object == datafiles::kPremise || object == datafiles::kOrganisation) return 0;
    RETURN_IF_ERROR(tree.Parent(*position, position));
  }
  *position = 0;
  return 0;
}

// Walks depth first and stops at the first flat. The caller must set found to false beforehand,
// since the loop tests it before anything here writes it. The recursion shares one node, which
// each loaded premise or range overwrites; the place in the walk is kept in each call's own child.
KXStatus SLGCountryUSAFindRangeBelow(SLGInstance& instance, uint32_t position, LL2Data& node,
                                     bool* found) {
  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  uint32_t child = 0;
  KXStatus moved = tree.FirstChild(position, &child);
  for (; moved == 0 && !*found; moved = tree.NextSibling(child, &child)) {
    // Only premises and ranges are loaded and tested for a unit. Other children are still
    // descended into, as a flat may lie deeper.
    const uint16_t object = tree.Object(child);
    if (object == datafiles::kPremise || object == datafiles::kRange) {
      RETURN_IF_ERROR(instance.data.tree->GetDataAt(child, &node, position));
      *found = SLGHasElement(node, kUnit, kWithRuns);
    }
    if (!*found) RETURN_IF_ERROR(SLGCountryUSAFindRangeBelow(instance, child, node, found));
  }
  // The step to the next sibling also runs once after a hit, so moved can be non-zero although
  // found is true.
  return EndOfWalk(moved);
}

// Whether the record is a house that also has flats.
KXStatus SLGCountryUSAPremiseRangeBelow(SLGInstance& instance, const LL2Data& record,
                                        uint32_t position, bool* found) {
  *found = false;
  // Without a tree, or for a record that is no house itself, the answer stays false and the status
  // is good.
  if (instance.data.tree == nullptr || !IsHouseItself(record, position)) return 0;
  // The record may end below its premise, so the search for flats has to start from the premise.
  // Position is a copy, and the caller's value does not move.
  const KXStatus climbed = SLGCountryUSAClimbToPremise(instance, &position);
  if (climbed != 0 || position == 0) return EndOfWalk(climbed);
  // The walk loads into the instance's scratch node, so nothing that is still needed may be held
  // there across this call.
  return SLGCountryUSAFindRangeBelow(instance, position, instance.scratch.node, found);
}

// Null when none has been noted.
const NotedPlusFour* FindPlusFour(const SearchState& search, uint32_t zip, uint32_t street) {
  // Zip and street must both agree. The result points into the list itself and should be used
  // before another code is noted.
  const auto found = std::ranges::find_if(search.plus_fours, [&](const NotedPlusFour& noted) {
    return noted.zip == zip && noted.street == street;
  });
  return found != search.plus_fours.end() ? &*found : nullptr;
}

// Keeps at most one code for each pair of zip and street, taken from a house within a run, for
// SLGCountryUSAFillPlusFour to look up.
void SLGCountryUSANotePlusFour(SLGInstance& instance, const LL2Data& record, uint32_t position) {
  constexpr size_t kPlusFourLength = 4;
  const uint32_t zip = SLGGetLevelPosition(record, datafiles::kPostcode, 0),
                 street = SLGGetLevelPosition(record, datafiles::kStreet, 0);
  const bool is_member = SLGCountryUSAPremiseIsRange(record) && IsHouseItself(record, position) &&
                         SLGHasElement(record, kNumber, {.ranges = true, .non_empty = true});
  // The first code noted for a street stays; later houses of the same street do not replace it.
  if (!is_member || zip == 0 || street == 0 || FindPlusFour(instance.search, zip, street)) return;

  std::string code;
  SLHGetElementText(record, kPlusFour, code);
  // Leaving without a note keeps the street free for a later house that does have a code.
  if (code.empty()) return;
  // Longer texts are cut to their first four characters: "12345678" is noted as "1234".
  instance.search.plus_fours.push_back({zip, street, code.substr(0, kPlusFourLength)});
}

// Both length and ending count: "01ND" qualifies, while "0123" and a bare "ND" do not.
bool IsNotDeliverable(const LL2Data& record) {
  const std::string_view code = datafiles::ElementName(record, kPlusFour);
  return code.size() == 4 && code.ends_with("ND");
}

bool Stands(const LL2MatchItem& item, const DDFElementCode& element) {
  return SameElement({item.object, item.level, item.tag}, element);
}

// Used as a mask, so either of the two flags is enough.
constexpr uint32_t kTyped = datafiles::kMatchWhole | datafiles::kMatchWords;

// One doubt outweighs a typed match: an item flagged both kMatchWhole and kMatchInexact does not
// qualify.
bool IsTypedBuilding(const LL2MatchItem& item) {
  constexpr uint32_t kDoubts =
      datafiles::kMatchPart | datafiles::kMatchInexact | datafiles::kMatchDeliveryPoint;
  return Stands(item, kNumber) && (item.flags & kTyped) != 0 && (item.flags & kDoubts) == 0;
}

bool IsUntypedFlat(const LL2MatchItem& item) {
  return Stands(item, kUnit) && (item.flags & kTyped) == 0 &&
         (item.flags & datafiles::kMatchDeliveryPoint) != 0;
}

}  // namespace usa_checks
}  // namespace
}  // namespace matching

// The choice between addresses reads these flags from the match instead of searching the tree
// again. If the walk for flats fails, the three matched flags below are not set by this call.
KXStatus SLGCountryUSACheckScoredPosition(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                                          SLGElementStateTable& states,
                                          const matching::PositionScoring& scoring) {
  using namespace matching;
  using namespace matching::usa_checks;
  match.usa.premise_range = SLGCountryUSAPremiseIsRange(record);
  match.usa.not_deliverable = IsNotDeliverable(record);
  RETURN_IF_ERROR(SLGCountryUSAPremiseRangeBelow(instance, record, scoring.position,
                                                 &match.usa.highrise_default));
  // Noting happens as positions are scored, so a later fill finds only the codes of houses that
  // were scored before it.
  if (instance.request.search_mode == SearchMode::kDataOnly) {
    SLGCountryUSANotePlusFour(instance, record, scoring.position);
  }

  // A match that also passes the test for closeness does not count, so the three flags below stand
  // for exact matches only.
  const auto is_matched_exactly = [&](const DDFElementCode& element) {
    const SLGScriptContext context = {states, record, match.map};
    return TermHolds(instance, context, element, RuleTest::kMatched, RuleEffects::kNone) &&
           !TermHolds(instance, context, element, RuleTest::kClose, RuleEffects::kNone);
  };
  match.usa.unit_matched = is_matched_exactly(kUnit);
  match.usa.premise_matched = is_matched_exactly(kNumber);
  match.usa.organisation_matched = is_matched_exactly(kFirm);
  return 0;
}

KXStatus SLGCountryUSAFillPlusFour(SLGInstance& instance, LL2Data& record, uint32_t position) {
  using namespace matching;
  using namespace matching::usa_checks;
  constexpr ElementSearch kWithText = {.ranges = true, .non_empty = true};
  const uint32_t zip = SLGGetLevelPosition(record, datafiles::kPostcode, 0),
                 street = SLGGetLevelPosition(record, datafiles::kStreet, 0);
  // A code that is already there is never replaced. Without a zip, a street or a number with text
  // the record stays as it is, and that is no error.
  if (SLGHasElement(record, kPlusFour, kWithText) || zip == 0 || street == 0 ||
      !SLGHasElement(record, kNumber, kWithText)) {
    return 0;
  }

  bool added = false;
  // The child's own code comes first because it belongs to this very house; the noted one is only
  // known to come from the same zip and street.
  RETURN_IF_ERROR(SLGCopyElementFromChild(*instance.data.tree, position, record, kPlusFour,
                                          {.descend = false, .only_child = true}, &added));
  const NotedPlusFour* noted = added ? nullptr : FindPlusFour(instance.search, zip, street);
  if (noted != nullptr) SLHAddElementText(record, false, kPlusFour, noted->code);
  return 0;
}

void SLGCountryUSAAddHighriseDefault(SLGInstance& instance, std::span<const LL2MatchItem> path) {
  using namespace matching::usa_checks;
  matching::SearchState& search = instance.search;
  // After a first default was seen, further ones are noted only while the best match is a flat
  // whose unit was matched.
  const bool best_is_flat =
      search.best.usa.unit_matched && search.best.data.FindObject(datafiles::kPlaceholder);
  if (search.usa.highrise_default_seen && !best_is_flat) return;
  // Both must occur on the path. A number flagged kMatchWhole with a unit flagged only
  // kMatchDeliveryPoint passes; had the unit been typed, nothing would be noted.
  if (std::ranges::none_of(path, IsTypedBuilding) || std::ranges::none_of(path, IsUntypedFlat)) {
    return;
  }

  search.usa.highrise_default_seen = true;
  instance.trace.Tell("\nPartial matches may be considered later for this poor leaf match\n");
  KXAllocating what("SLG: Failed to resize HD match array");
  std::vector<uint32_t>& noted = search.highrise_positions;
  // The list runs from high to low without duplicates, so the search needs the same descending
  // order. With 90, 50, 20 noted, 60 goes in before 50, while a second 50 is dropped.
  const auto place = std::ranges::lower_bound(noted, search.scan_root, std::greater());
  if (place == noted.end() || *place != search.scan_root) noted.insert(place, search.scan_root);
}

bool SLGTextMatchesRetainedPositions(const SLGInstance& instance, const SLGMatch& match) {
  // With nothing noted the answer is false.
  return std::ranges::any_of(instance.search.highrise_positions, [&](uint32_t position) {
    return SLGHasPosition(match.data, position);
  });
}
