#include "engine/verification/matching/scoring/choice/set_merge.h"

#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/walks.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/data/address_place.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"

namespace matching {
namespace {

using Positions = std::vector<uint32_t>;

KXStatus ScoreByPrecedence(SLGInstance& instance, LL2Data& record, const SLGMatch& earlier,
                           uint32_t position) {
  return GenericScoreResult(instance, record,
                            {.position = position,
                             .name_matched = (earlier.match_flags & MatchFlags::kNameMatched) != 0,
                             .compare_records = true,
                             .by_precedence = true});
}

KXStatus LetBestOfSetCompete(SLGInstance& instance, const SLGMatch& of_set) {
  SLGMatch& best = instance.search.best;
  LL2Data record;
  RETURN_IF_ERROR(instance.data.tree->GetDataAt(of_set.position, &record));
  LL2MergeRangeLevels(record);
  RETURN_IF_ERROR(ScoreByPrecedence(instance, record, of_set, of_set.position));

  // The record was read anew, and does not know of the equals that it has within its set.
  if (!of_set.IsWhole() && best.position == of_set.position) best = of_set;
  return 0;
}

// --- What the sets hold for the best match.

// The placeholders of additional sets below the position, which carry those sets' extra data.
KXStatus SLGCollectSubtreePositions(const datafiles::JoinedTree& tree, uint32_t position,
                                    Positions& positions) {
  return ForEachChild(tree, position, [&](uint32_t child, uint16_t object) -> KXStatus {
    if (object != datafiles::kPlaceholder) return 0;
    positions.push_back(child);
    return SLGCollectSubtreePositions(tree, child, positions);
  });
}

// The nodes of additional sets that stand for the address, and the address itself.
KXStatus SLGCollectRangeMemberPositions(const LL2Search& data, AddressPlace place,
                                        Positions& positions) {
  const datafiles::JoinedTree& tree = data.Tree();
  Positions members = {place.member};
  positions = {place.position};
  RETURN_IF_ERROR(data.ExpandResultPositions(&positions, &members));
  std::erase_if(positions, [&](uint32_t position) {
    return position != place.position &&
           (tree.Node(*tree.PartOf(position), position).flags & datafiles::kLevelMerged) == 0;
  });
  return 0;
}

// Ascending. Residents whom nobody has typed are not among them, nor is any suppression data.
KXStatus SLGCollectMarkedPositions(const SLGInstance& instance, const LL2Data& record,
                                   Positions& positions) {
  KXAllocating what("Allocate position array");
  const LL2Search& data = *instance.data.tree;
  RETURN_IF_ERROR(SLGCollectRangeMemberPositions(data, PlaceOfAddress(record), positions));
  for (const uint32_t address : Positions(positions)) {
    RETURN_IF_ERROR(SLGCollectSubtreePositions(data.Tree(), address, positions));
  }
  std::erase_if(positions, [&](uint32_t position) {
    const LL2SetInfo* set = AdditionalSetAt(instance, position);
    return set == nullptr || set->suppression;
  });
  std::ranges::sort(positions);
  return 0;
}

// Two sets that both stand for "Rose House" would have it printed twice.
void SLGDropDuplicatePremiseTexts(LL2Data& record) {
  LL2Object* premise = record.FindObject(datafiles::kPremise);
  if (premise == nullptr) return;
  std::vector<std::string_view> seen;
  for (LL2Level& level : premise->levels) {
    for (LL2Tag& tag : level.tags) {
      if (tag.sTagData.empty() || !kernel::IsAnyLetter(tag.sTagData.front())) continue;
      if (std::ranges::count(seen, tag.sTagData) != 0) return tag.sTagData.clear();
      seen.push_back(tag.sTagData);
    }
  }
}

void SLGClearLevelMarks(LL2Data& record) {
  datafiles::ForEachLevel(record, [](uint16_t, LL2Level& level) {
    level.wAdsFlags &= static_cast<uint16_t>(~datafiles::kLevelAdditional);
  });
}

// Each position's record becomes a supplement of the match, and is merged into its record.
KXStatus GatherRecords(SLGInstance& instance, const Positions& positions, SLGMatch& whole) {
  const std::vector<SLGMatch>& of_sets = instance.search.set_bests;
  for (const uint32_t position : positions) {
    LL2Data record;
    const auto scored = std::ranges::find(of_sets, position, &SLGMatch::position);
    if (scored != of_sets.end()) {
      record = scored->data;
    } else {
      RETURN_IF_ERROR(instance.data.tree->GetDataAt(position, &record));
    }
    whole.supplements.push_back(record);

    // The name is chosen again when the whole is scored.
    SLGRecordRemoveObjects(record, ObjectBit(datafiles::kName));
    datafiles::MergeData(whole.data, record);
    SLGDropDuplicatePremiseTexts(whole.data);
  }
  return 0;
}

KXStatus WidenBestMatch(SLGInstance& instance) {
  SLGMatch& best = instance.search.best;
  Positions positions;
  RETURN_IF_ERROR(SLGCollectMarkedPositions(instance, best.data, positions));
  if (positions.empty() || positions == Positions{best.position}) return 0;

  SLGMatch whole;
  RETURN_IF_ERROR(GatherRecords(instance, positions, whole));
  SLGClearLevelMarks(whole.data);
  const SLGMatch before = std::exchange(best, {});
  const bool considered_partials = instance.search.consider_partials;
  RETURN_IF_ERROR(ScoreByPrecedence(instance, whole.data, before, before.position));

  // Saying more about an address must not make it a worse match.
  if (best.figures.score < before.figures.score ||
      best.figures.confidence < before.figures.confidence) {
    best = before;
    instance.search.consider_partials = considered_partials;
  }
  best.supplements = std::move(whole.supplements);
  return 0;
}

}  // namespace
}  // namespace matching

KXStatus SLGMergeKeyFinderMatches(SLGInstance& instance) {
  matching::SearchState& search = instance.search;
  for (const SLGMatch& of_set : search.set_bests) {
    RETURN_IF_ERROR(matching::LetBestOfSetCompete(instance, of_set));
  }

  const bool is_one_address =
      search.best.HasRecord() && search.alternatives.empty() && search.best.IsWhole();
  const bool partials_follow = search.consider_partials && instance.data.additional_sets == 1;
  if (!search.key_found || !is_one_address || partials_follow) return 0;
  return matching::WidenBestMatch(instance);
}
