/*
 * Finishes the chosen matches in two stages. SLGPostProcessByCountry applies the country's rules,
 * keeps unused text and completes the record from an additional set; SLGPostProcessResults then
 * flattens on request, applies the retention rules and has the country lower the confidence. The
 * second stage relies on the first, and errors end either stage at once.
 */
#include "engine/verification/matching/rules/results/results.h"

#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/leftovers/retention_rules.h"
#include "engine/verification/matching/rules/leftovers/unused_text.h"

namespace matching {
namespace {

// Gives the first such level in the order of the objects, or null. The pointer leads into the
// record, so it must not be used after a merge has changed that record.
const LL2Level* FindLevelWithFlag(const LL2Data& record, uint16_t flag) {
  for (const LL2Object& object : record.objects) {
    const auto level = std::ranges::find_if(
        object.levels, [&](const LL2Level& own) { return (own.wAdsFlags & flag) != 0; });
    if (level != object.levels.end()) return &*level;
  }
  return nullptr;
}

// Adds what the one additional set holds for the matched member of a run; of any other address, the
// set's code.
KXStatus SLGDescendToRangeMember(LL2Search& tree, LL2Data& record) {
  // A private code by which the callbacks end the walk over the children. It becomes 0 at the end,
  // while other codes, such as errors, are passed on.
  constexpr KXStatus kDone = 1;
  const LL2Object* ranges = record.FindObject(datafiles::kRange);
  const bool has_member = ranges != nullptr &&
                          SLGRangeMemberIndex(ranges->levels.front().range) != datafiles::kNoMember;
  LL2Data below;
  KXStatus status = 0;
  if (has_member && FindLevelWithFlag(record, datafiles::kLevelMerged) == nullptr) {
    // Copied as plain numbers before the walk, because MergeData changes the record to which
    // `ranges` points.
    const uint32_t range = ranges->levels.front().dwPos,
                   member = SLGRangeMemberIndex(ranges->levels.front().range);
    status = ForEachChild(tree.Tree(), range, [&](uint32_t child, uint16_t) -> KXStatus {
      RETURN_IF_ERROR(tree.GetDataAt(child, &below, range));
      const LL2Level* level = FindLevelWithFlag(below, datafiles::kLevelMerged);
      // Children without a member of their own, or with a lower one, are passed over. For member
      // 4, children at 2 and 4 lead to a merge with the second; children at 2 and 7 end the walk
      // at 7 with nothing merged. This counts on children in ascending order.
      if (level == nullptr || level->dwMergedRangeOffset == datafiles::kNoMember ||
          level->dwMergedRangeOffset < member)
        return 0;
      if (level->dwMergedRangeOffset == member) datafiles::MergeData(record, below);
      return kDone;
    });
  } else if (const LL2Level* end = FindLevelWithFlag(record, datafiles::kLevelBaseEnd);
             end != nullptr && record.data_set.empty()) {
    // The first child is enough, as only the code of its set is wanted. Its other data are not
    // merged.
    status = ForEachChild(tree.Tree(), end->dwPos, [&](uint32_t child, uint16_t) -> KXStatus {
      RETURN_IF_ERROR(tree.GetDataAt(child, &below));
      record.data_set = below.data_set;
      return kDone;
    });
  }
  return status == kDone ? 0 : status;
}

// The rules serve a caller who takes no unused input, and would otherwise lose it.
KXStatus RetainByRules(SLGInstance& instance) {
  const bool is_wanted = instance.request.search_mode == SearchMode::kAddress &&
                         instance.request.no_unused_input &&
                         !instance.Settings().retention.rules.empty();
  return is_wanted ? SLGTextApplyRetentionRules(instance) : 0;
}

}  // namespace
}  // namespace matching

KXStatus SLGPostProcessByCountry(SLGInstance& instance) {
  RETURN_IF_ERROR(matching::RulesOfCountry(instance.options.kind).PostProcess(instance));
  SLGTextRetainUnusedAll(instance);
  // With several additional sets it would be open which one to descend into, so exactly one is
  // required.
  if (instance.options.RetainPremises && instance.data.additional_sets == 1) {
    RETURN_IF_ERROR(
        matching::SLGDescendToRangeMember(*instance.data.tree, instance.search.best.data));
  }
  if (instance.request.search_mode == matching::SearchMode::kEnhanced) {
    SLGTextInsertUnmatchedAll(instance);
  }
  // When flattening is asked for, the rules wait for SLGPostProcessResults, since the matches of
  // this moment may still be replaced.
  return instance.request.flatten ? 0 : matching::RetainByRules(instance);
}

KXStatus SLGPostProcessResults(SLGInstance& instance) {
  if (instance.request.flatten) RETURN_IF_ERROR(SLGFlattenMatches(instance));
  // Without flattening this is their second run, in which what the first has kept is a neighbour.
  RETURN_IF_ERROR(matching::RetainByRules(instance));
  matching::RulesOfCountry(instance.options.kind).LowerConfidence(instance);
  return 0;
}
