// What the additional sets of an instance say about addresses of the base data: the part of
// LL2Search that follows links between sets.
#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/search_instance.h"
#include "engine/datafiles/tree/tree_walk.h"

using namespace datafiles;

namespace {

// The base node, and the member of its range, that a record ends at.
struct BasePlace {
  uint32_t position = 0;
  uint32_t member = kNoMember;
};

BasePlace DeepestBasePlace(const LL2Data& data) {
  BasePlace deepest;
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      // A merged level belongs to an additional set but names the base node it stands for, and the
      // range member with it. It also wins at equal positions: a base level at 40 and a merged one
      // for 40 with offset 3 give {40, 3} in either order. Positions from the limit on are left
      // out otherwise, as they are not base nodes.
      if ((level.wAdsFlags & kLevelMerged) != 0 && level.dwMergedDplPos >= deepest.position) {
        deepest = {level.dwMergedDplPos, level.dwMergedRangeOffset};
      } else if (level.dwPos < data.position_limit && level.dwPos > deepest.position) {
        deepest = {level.dwPos, ChosenMember(level.range)};
      }
    }
  }
  return deepest;
}

bool IsKey(uint16_t object) {
  return object == kFinding || object == kTelephoneKey || object == kKey;
}

void AddObjects(LL2Data& data, const LL2Data& source, bool keys_only) {
  for (const LL2Object& object : source.objects) {
    if (keys_only && !IsKey(object.type)) continue;
    for (const LL2Level& level : object.levels) UFAppendLevelCopy(data, level, object.type);
  }
}

}  // namespace

// Calls visit(part, own position) for the nodes by which additional sets say more about a base
// node, until it returns something else than 0. With `merged_only` those that hang below it,
// without standing for it, are left out.
template <typename Visit>
KXStatus LL2Search::VisitLinked(uint32_t position, uint32_t member, bool merged_only,
                                Visit visit) const {
  for (const JoinedTree::Part& part : tree_.AdditionalParts()) {
    for (const MergeEntry& entry : part.links.Merged(position)) {
      // The match is exact: an entry for a single member is not visited when the caller passes
      // kNoMember, nor the other way round.
      if (entry.member != member) continue;
      // The number comes straight from the file, and the visitors use it to read the node.
      if (!part.store.Has(entry.own)) return part.store.Damaged("MERG");
      RETURN_IF_ERROR(visit(part, entry.own));
    }
    if (merged_only || !part.links.HasGraft(position)) continue;
    uint32_t own = 0;
    KXStatus status = part.links.FirstGraft(part.store, position, &own);
    for (; status == 0; status = part.links.NextGraft(part.store, own, &own)) {
      if ((part.store.Node(own).flags & kLevelMerged) != 0) continue;
      RETURN_IF_ERROR(visit(part, own));
    }
    // kNoSuchPosition is the normal end of the grafts and leads on to the next part; anything else
    // is an error.
    if (status != kNoSuchPosition) return status;
  }
  return 0;
}

KXStatus LL2Search::GetLinkedSets(uint32_t position, std::vector<LinkedSet>* sets) const {
  sets->clear();
  for (size_t i = 0; i < tree_.AdditionalParts().size(); ++i) {
    const JoinedTree::Part& part = tree_.AdditionalParts()[i];
    auto merged = part.links.Merged(position);
    // One node is enough to represent the set. A merged node is taken first, whatever its member,
    // but the first graft replaces it if there is one.
    uint32_t own = merged.empty() ? kNoPosition : merged.front().own;
    if (part.links.HasGraft(position)) {
      RETURN_IF_ERROR(part.links.FirstGraft(part.store, position, &own));
    }
    if (own == kNoPosition) continue;
    if (!part.store.Has(own)) return part.store.Damaged("MERG");
    const NodeEntry& node = part.store.Node(own);
    sets->push_back(
        {tree_.Sets()[i].name, node.object, static_cast<uint16_t>(node.flags | part.flags)});
  }
  return 0;
}

KXStatus LL2Search::GetRelatedData(const LL2Data& data, uint32_t option, LL2Data* related,
                                   bool* found) {
  LL2Data result, node;
  bool keys_only = option == kRelatedKeys;
  // For keys the result starts with those the record already has, and the sets' keys are added
  // behind them.
  if (keys_only) AddObjects(result, data, true);
  BasePlace place = DeepestBasePlace(data);
  auto add = [&](const JoinedTree::Part& part, uint32_t own) {
    node.Clear();
    KXStatus status = part.store.AddLevels(own, own + part.shift, part.flags, scratch_, &node);
    if (status == 0) AddObjects(result, node, keys_only);
    return status;
  };
  KXStatus status = 0;
  // Keys are also collected from nodes that hang below the place; otherwise only nodes that stand
  // for it count. Position 0 means that the record has no base node to start from.
  if (place.position != 0) status = VisitLinked(place.position, place.member, !keys_only, add);
  if (status != 0) return status;
  // The result is built aside and handed over at the end, so an error leaves *related and *found
  // unchanged.
  result.position_limit = tree_.PositionLimit();
  *found = !result.objects.empty();
  *related = std::move(result);
  return 0;
}

KXStatus LL2Search::IsComplete(uint32_t position, bool* complete) const {
  *complete = false;
  const JoinedTree::Part* part = tree_.PartOf(position);
  if (part == nullptr) return kNoSuchPosition;
  const NodeEntry& node = JoinedTree::Node(*part, position);
  // A copy of the node in an additional set is no further step; a member of a range is one.
  uint16_t copy = node.object == kRange ? 0 : kLevelMerged;
  // The root starts with a further step and so is never complete.
  bool leaf = true, further_steps = position == 0;
  KXStatus status =
      VisitStretchesBelow(tree_, position, [&](const Stretch& stretch, const Anchors&) {
        leaf = leaf && stretch.begin == stretch.end;
        // Names and placeholders are not steps. For a range the mask is 0, so even nodes flagged
        // as merged count; for other nodes those are skipped. The loop stops at the first step
        // found.
        for (uint32_t own = stretch.begin; own < stretch.end && !further_steps; ++own) {
          const NodeEntry& below = stretch.part->store.Node(own);
          further_steps =
              below.object != kName && below.object != kPlaceholder && (below.flags & copy) == 0;
        }
        return KXStatus{0};
      });
  // A node with nothing below it needs no end flag. One with only names below is complete only if
  // it carries one of the two flags.
  bool end = (node.flags & (kLevelBaseEnd | kLevelAdditionalEnd)) != 0;
  *complete = status == 0 && !further_steps && (leaf || end);
  return status;
}

KXStatus LL2Search::HasMoreAtMember(uint32_t position, uint32_t member, bool* more) const {
  *more = false;
  // Nodes hanging below the base node are left out; what counts is whether a node standing for
  // this member has children itself. They are looked up in the joined tree, hence the shift.
  return VisitLinked(position, member, true, [&](const JoinedTree::Part& part, uint32_t own) {
    uint32_t child = 0;
    *more = *more || tree_.FirstChild(own + part.shift, &child) == 0;
    return 0;
  });
}

KXStatus LL2Search::ExpandResultPositions(std::vector<uint32_t>* positions,
                                          std::vector<uint32_t>* members) const {
  std::vector<std::pair<uint32_t, uint32_t>> results;
  for (size_t i = 0; i < positions->size(); ++i) {
    // The list of members may be shorter than that of positions; the missing ones count as
    // kNoMember.
    uint32_t position = (*positions)[i], member = i < members->size() ? (*members)[i] : kNoMember;
    results.emplace_back(position, member);
    KXStatus status =
        VisitLinked(position, member, false, [&](const JoinedTree::Part& part, uint32_t own) {
          // The visitor gets the set's own number, but results are in joined numbers: own node
          // 1005 of a set with shift 50 is added as 1055.
          results.emplace_back(own + part.shift, kNoMember);
          return 0;
        });
    if (status != 0) return status;
  }
  // Sorting brings equal pairs together for unique, so the caller's order is lost. One position
  // with two different members stays as two results.
  std::ranges::sort(results);
  results.erase(std::unique(results.begin(), results.end()), results.end());
  // Both lists are rewritten only now, after every lookup has succeeded, and end up equally long.
  positions->clear();
  members->clear();
  for (auto [position, member] : results) {
    positions->push_back(position);
    members->push_back(member);
  }
  return 0;
}
