#include "engine/matching/rules/results/post_processing.h"

#include <algorithm>
#include <bit>

#include "engine/client/protocol/check_flags.h"
#include "engine/client/protocol/result_flags.h"
#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/search_instance.h"
#include "engine/matching/core/data/record_queries.h"
#include "engine/matching/core/types/element_literal.h"
#include "engine/matching/core/types/instance.h"
#include "engine/matching/rules/partials/postcode_completion.h"
#include "engine/matching/rules/results/flattening.h"
#include "engine/matching/scoring/elements/thresholds.h"

namespace matching {
namespace {

// --- Down to the additional set.

const LL2Level* FindLevelWithFlag(const LL2Data& record, uint16_t flag) {
  for (const LL2Object& object : record.objects) {
    const auto level = std::ranges::find_if(
        object.levels, [&](const LL2Level& own) { return (own.wAdsFlags & flag) != 0; });
    if (level != object.levels.end()) return &*level;
  }
  return nullptr;
}

// Adds what the one additional set holds for the matched member of a run; of any other address, the
// set's code. A match is good without either, so nothing here fails.
void SLGDescendToRangeMember(LL2Search& tree, LL2Data& record) {
  constexpr KXStatus kDone = 1;
  const LL2Object* ranges = record.FindObject(datafiles::kRange);
  const bool has_member = ranges != nullptr &&
                          SLGRangeMemberIndex(ranges->levels.front().range) != datafiles::kNoMember;
  LL2Data below;
  if (has_member && FindLevelWithFlag(record, datafiles::kLevelMerged) == nullptr) {
    const uint32_t range = ranges->levels.front().dwPos,
                   member = SLGRangeMemberIndex(ranges->levels.front().range);
    (void)ForEachChild(tree, range, [&](uint32_t child, uint16_t) -> KXStatus {
      RETURN_IF_ERROR(tree.GetDataAt(child, &below, range));
      const LL2Level* level = FindLevelWithFlag(below, datafiles::kLevelMerged);
      if (level == nullptr || level->dwMergedRangeOffset == datafiles::kNoMember ||
          level->dwMergedRangeOffset < member)
        return 0;
      if (level->dwMergedRangeOffset == member) datafiles::MergeData(record, below);
      return kDone;
    });
  } else if (const LL2Level* end = FindLevelWithFlag(record, datafiles::kLevelBaseEnd);
             end != nullptr && record.data_set.empty()) {
    (void)ForEachChild(tree, end->dwPos, [&](uint32_t child, uint16_t) {
      if (tree.GetDataAt(child, &below) == 0) record.data_set = below.data_set;
      return kDone;
    });
  }
}

// --- North America: a match for which too much had to be corrected wants confirming.

// Lowers a whole, sure match that has at least so many of the bits.
bool SLGDowngradeByFlags(SLGMatch& match, uint32_t mask, int least, uint32_t excepted = 0) {
  const uint32_t flags = match.check_flags & mask;
  const bool is_whole =
      match.HasRecord() &&
      (match.result_flags & (ResultFlags::kPartial | ResultFlags::kAmbiguous)) == 0;
  if (!is_whole || match.figures.confidence <= kAverageConfidence || flags == excepted ||
      std::popcount(flags) < least)
    return false;
  match.figures.confidence = kAverageConfidence;
  return true;
}

// Only the best match has been checked against the input; its equals share what was found.
template <typename Lower>
void LowerEachMatch(SearchState& search, Lower lower) {
  constexpr uint32_t kOwnBits = 0xFF;
  lower(search.best);
  for (SLGMatch& match : search.alternatives) {
    if ((match.check_flags & ~kOwnBits) == 0)
      match.check_flags |= search.best.check_flags & ~kOwnBits;
    lower(match);
  }
}

void SLGCountryCANDowngrade(SLGInstance& instance) {
  constexpr uint32_t kTownAndProvince = CheckFlags::kCity | CheckFlags::kState;
  constexpr uint32_t kCorrections = kTownAndProvince | CheckFlags::kStreet |
                                    CheckFlags::kOrganisation | CheckFlags::kNumber |
                                    CheckFlags::kPostalCode;
  LowerEachMatch(instance.search, [](SLGMatch& match) {
    SLGDowngradeByFlags(match, kCorrections, 2, kTownAndProvince);
  });
}

void SLGCountryUSADowngrade(SLGInstance& instance) {
  constexpr uint32_t kRetainedText =
      0x1E * CheckFlags::kRetained;  // of the four levels that there are
  const settings::ScoreThresholds::Table& exact = instance.Thresholds().exact;
  const uint16_t exact_street = exact[datafiles::kStreet].front().threshold,
                 exact_box = exact[datafiles::kPoBox].front().threshold;
  const bool street_is_close = SLGScoreReachesThreshold(
      instance, "S11"_element, instance.search.best.figures.street.total, /*close=*/true);

  LowerEachMatch(instance.search, [&](SLGMatch& match) {
    const Figures& figures = match.figures;
    if (match.usa.not_deliverable) {
      match.figures.confidence = kAverageConfidence;
      return;
    }
    const auto has = [&](uint32_t flag) { return (match.check_flags & flag) != 0; };
    if (has(CheckFlags::kStreet))
      SLGDowngradeByFlags(match, CheckFlags::kNumber | CheckFlags::kZip | kRetainedText, 1);
    const bool rest_is_sure = figures.premise.total >= 100 && figures.postcode.total >= 90 &&
                              figures.place.Cell(2, 0) >= 80 && street_is_close;
    if (figures.street.total < exact_street && figures.box.total < exact_box && !rest_is_sure)
      SLGDowngradeByFlags(match, CheckFlags::kPlusFour, 1);
    if (!has(CheckFlags::kOtherCityMatched))
      SLGDowngradeByFlags(match, CheckFlags::kStreet | CheckFlags::kCity, 2);
  });
}

}  // namespace
}  // namespace matching

KXStatus SLGPostProcessByCountry(SLGInstance& instance) {
  if (instance.options.RetainPremises && instance.data.additional_sets == 1) {
    matching::SLGDescendToRangeMember(*instance.data.tree, instance.search.best.data);
  }
  return 0;
}

KXStatus SLGPostProcessResults(SLGInstance& instance) {
  if (instance.request.flatten) RETURN_IF_ERROR(SLGFlattenMatches(instance));
  if (instance.options.Is(DataSetKind::kCan)) matching::SLGCountryCANDowngrade(instance);
  if (instance.options.Is(DataSetKind::kUsa)) matching::SLGCountryUSADowngrade(instance);
  return 0;
}
