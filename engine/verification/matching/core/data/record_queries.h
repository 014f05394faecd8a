// Questions about the levels of a record and about the tree below a position. Positions may carry
// the callers' mark only where a tree is asked.
#pragma once

#include <span>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/records/range.h"

class LL2Search;
struct SLGMatch;

// --- Levels by their position.

// Null when no level has the position. *object becomes the type of the level's object.
const LL2Level* SLGFindLevelByPosition(const LL2Data& data, uint32_t position,
                                       uint16_t* object = nullptr);
// The deepest level; null for an empty record.
const LL2Level* SLGFindLastLevel(const LL2Data& data, uint16_t* object = nullptr);
inline bool SLGHasPosition(const LL2Data& data, uint32_t position) {
  return SLGFindLevelByPosition(data, position) != nullptr;
}
// Both give 0 when there is none.
uint32_t SLGGetLevelPosition(const LL2Data& data, uint16_t object, uint16_t level);
uint32_t SLGGetLastPosition(const LL2Data& data);
// That of the house or building in which the flats of these levels are; 0 also for one without.
uint32_t PositionOfBuilding(const LL2Data& data, uint16_t first_flat_level);
// Of the house, or of a firm or flat that stands in none.
uint32_t PositionOfHouse(const LL2Data& data);
// Of what that stands in: the street, or its part that has a postcode of its own.
uint32_t PositionOfRoad(const LL2Data& data);

bool SLGPositionHasFlags(const LL2Data& data, uint32_t position, uint16_t flags);
inline bool SLGIsPositionFlag4000(const LL2Data& data, uint32_t position) {
  return SLGPositionHasFlags(data, position, datafiles::kLevelDeliveryPoint);
}
// Whether an address ends at the position.
bool SLGIsPositionSpecial(const LL2Data& data, uint32_t position);
// The same; for such a position also whether it is a range, and whether a member of it is chosen.
bool SLGIsPositionRangeMember(const LL2Data& data, uint32_t position, bool* is_range,
                              bool* has_member);

// --- Ranges and elements.

// The member that the last run with a member text names; kNoMember when there is none. With
// skip_blank a text that is a single blank counts as none.
uint32_t SLGRangeMemberIndex(const LL2Range& range, bool skip_blank = false);

// Calls visit(element, text) for every tag and, with the member text, for every run of a range,
// until a call gives true. The result says whether one did.
template <typename Visit>
bool SLGWalkElements(const LL2Data& data, Visit visit) {
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2RangeItem& run : level.range.items) {
        if (visit(datafiles::ElementOf(run), std::string_view(run.psMatch))) return true;
      }
      if (object.type == datafiles::kRange) continue;
      for (const LL2Tag& tag : level.tags) {
        const DDFElementCode element{object.type, level.number, tag.number};
        if (visit(element, std::string_view(tag.sTagData))) return true;
      }
    }
  }
  return false;
}

// --- Cutting.

// Removes the objects of the types that the bits name, and the ranges that stand for them.
void SLGRecordRemoveObjects(LL2Data& data, uint32_t objects);
// Removes the levels that lie deeper than the position.
void SLGScorePruneItemsAfter(LL2Data& data, uint32_t position);
// Removes the levels that come from suppression data, and with them the record's data set. Gives
// the deepest position that is left, or that of the base when nothing is.
uint32_t SLGScorePruneFlaggedItems(LL2Data& data, const LL2Data& base);

// --- The tree.

namespace matching {

enum class FirstChild { kNone, kPlaceholder, kOther };

// Whether the level is that of the element, or a range that stands for it.
bool LevelHolds(uint16_t object, const LL2Level& level, const DDFElementCode& element);
// A walk that finds no further node is over, and has not failed.
KXStatus EndOfWalk(KXStatus status);

// Calls visit(position, object) for each child in a JoinedTree until a call gives other than 0,
// which is the result.
template <typename Tree, typename Visit>
[[nodiscard]] KXStatus ForEachChild(const Tree& tree, uint32_t parent, Visit visit) {
  uint32_t child = 0;
  KXStatus moved = tree.FirstChild(parent, &child);
  for (; moved == 0; moved = tree.NextSibling(child, &child)) {
    RETURN_IF_ERROR(visit(child, tree.Object(child)));
  }
  return EndOfWalk(moved);
}

}  // namespace matching

// What lies directly below the position; kOther for one that does not exist. The cursor stays.
[[nodiscard]] KXStatus SLGDataProbeFirstChild(const LL2Search& tree, uint32_t position,
                                              matching::FirstChild* child);
