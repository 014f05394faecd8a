/*
 * Lets a street take over the outcome of an earlier one below the same parent when both give the
 * same key, kind_. Recall builds the key and, on a match, copies the stored outcome into the
 * match, the state table, the record and the scoring. Otherwise the caller scores the street and
 * hands the result to Keep, which files it under the key that Recall left behind. So the order is
 * Begin, SetParent, then Recall for each street, with Keep where Recall returned false.
 */
#include "engine/verification/matching/scoring/position/sibling_streets.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/position_score.h"

namespace matching {
namespace {

// The name of the street at the position, when that is all that the position adds to the record.
const LL2Tag* OnlyNameOfStreet(const LL2Data& record, uint32_t position) {
  const LL2Object& object = record.objects.front();
  const LL2Level& street = object.levels.front();
  const bool has_other_levels = std::ranges::any_of(record.objects, [&](const LL2Object& other) {
    return std::ranges::any_of(other.levels, [&](const LL2Level& level) {
      // Compared by address, since the street's own level is at this position too.
      return level.dwPos == position && &level != &street;
    });
  });
  if (object.type != datafiles::kStreet || street.dwPos != position || has_other_levels ||
      street.tags.size() != 1) {
    return nullptr;
  }
  const LL2Tag& tag = street.tags.front();
  // A tag that holds several names is longer than its first one and is turned down.
  const bool has_one_name = datafiles::FirstName(tag.sTagData).size() == tag.sTagData.size();
  return has_one_name && !tag.sTagData.empty() ? &tag : nullptr;
}

}  // namespace

// With applies_ false no street gets a kind, so Recall returns false and Keep stores nothing.
void SiblingStreets::Begin(const SLGInstance& instance) {
  const DDFVelmoraSettings& settings = instance.Settings();
  // Additional sets may say more of one street than of the next. The stage TD narrows the masks of
  // the tokens after each position. And a trace is to explain the score of every street.
  applies_ = instance.data.additional_sets == 0 && instance.search.phase != Phase::kTypedownStep &&
             !instance.trace.Any() && settings.objectOrder.empty() && settings.tagMerges.empty() &&
             (settings.combinedMask & ObjectBit(datafiles::kStreet)) == 0;
  // The outcomes of the last scan stay in the list until SetParent brings a real position, which
  // differs from this one.
  parent_ = datafiles::kNoPosition;
  untyped_.Forget();
}

void SiblingStreets::SetParent(uint32_t parent) {
  if (parent == parent_) return;
  parent_ = parent;
  // outcome_ is reset only by the next FindKind, so Fails and KeepFails count only after a Recall.
  outcomes_.Clear();
}

void SiblingStreets::FindKind(SLGInstance& instance, const LL2Data& record, uint32_t position) {
  constexpr char kUntyped = '?';
  // Emptied first, so that each early return leaves a street without a kind.
  kind_.clear();
  outcome_ = nullptr;
  const LL2Tag* tag = applies_ ? OnlyNameOfStreet(record, position) : nullptr;
  if (tag == nullptr) return;
  const LL2Level& street = record.objects.front().levels.front();
  const DDFElementCode element = {datafiles::kStreet, street.number, tag->number};
  const uint16_t item_count = SLGCountTextWords(tag->sTagData);
  if (!IsScoredElement(element) || item_count > kScoredItems) return;

  // The flags go in as two characters, low byte first: 0x0102 gives 2, then 1.
  kind_ = {static_cast<char>(element.level), static_cast<char>(element.tag),
           static_cast<char>(street.wAdsFlags), static_cast<char>(street.wAdsFlags >> 8)};
  for (uint16_t item = 0; item < item_count; ++item) {
    if (untyped_.Contain(instance, element, tag->sTagData, item, item_count)) {
      kind_ += kUntyped;
    } else {
      kind_ += datafiles::SubItem(tag->sTagData, item);
    }
    // Ends each item, so that names with different numbers of words get different keys.
    kind_ += datafiles::kNextItem;
  }
}

bool SiblingStreets::Recall(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                            SLGElementStateTable& states, PositionScoring& scoring) {
  FindKind(instance, record, scoring.position);
  const auto outcome = std::ranges::find(outcomes_, kind_, &Outcome::kind);
  if (kind_.empty() || outcome == outcomes_.end()) return false;

  outcome_ = &*outcome;
  match.figures = outcome->figures;
  match.map = outcome->map;
  states.Restore(outcome->states);
  // Only matched tags are listed; the others keep the wMatchNum they came with.
  for (const auto& [element, name] : outcome->names) LL2FindTag(record, element)->wMatchNum = name;
  scoring.matched_objects = outcome->matched_objects;
  scoring.dropped_ranges = outcome->dropped_ranges;
  scoring.unmatched_number = outcome->unmatched_number;
  // Joined, not overwritten: a box tried before this street stays tried.
  scoring.box_tried |= outcome->box_tried;
  return true;
}

void SiblingStreets::Keep(const LL2Data& record, const SLGMatch& match,
                          const SLGElementStateTable& states, const PositionScoring& scoring) {
  constexpr size_t kMostOutcomes = 16;
  // A seventeenth kind is not stored; outcome_ then stays null and KeepFails does nothing.
  if (kind_.empty() || outcomes_.size() == kMostOutcomes) return;
  // Outcome::Clear resets only names and fails, so every other field must be assigned below.
  Outcome& outcome = outcomes_.Add();
  outcome_ = &outcome;
  outcome.kind = kind_;
  outcome.figures = match.figures;
  outcome.map = match.map;
  states.SaveTo(outcome.states);
  datafiles::ForEachTag(record, [&](const DDFElementCode& element, const LL2Tag& tag) {
    if (tag.wMatchNum != datafiles::kUnmatched) outcome.names.push_back({element, tag.wMatchNum});
  });
  outcome.matched_objects = scoring.matched_objects;
  outcome.dropped_ranges = scoring.dropped_ranges;
  outcome.unmatched_number = scoring.unmatched_number;
  outcome.box_tried = scoring.box_tried;
}

}  // namespace matching
