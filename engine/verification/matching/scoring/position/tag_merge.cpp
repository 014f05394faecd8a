/*
 * Joins the texts of several tags of a record into one target tag, and later puts the old text
 * back. The constructor applies the rules in their order, and each rule that finds some text puts
 * the target's former text on a stack. Undoing pops that stack from the back, and turns the name
 * number that scoring left on the target into one of a source. Record and map are changed in
 * place.
 */
#include "engine/verification/matching/scoring/position/tag_merge.h"

#include <algorithm>

#include "engine/verification/matching/core/types/state_table.h"
#include "kernel/error.h"

namespace matching {
namespace {

// The tag, which is added when its level lacks it; null when the record lacks the level.
LL2Tag* TargetTag(LL2Data& record, const DDFElementCode& target) {
  LL2Level* level = record.FindLevel(target.object, target.level);
  if (level == nullptr) return nullptr;
  if (LL2Tag* tag = level->FindTag(target.tag)) return tag;
  LL2Tag& tag = level->tags.Add();
  tag.number = target.tag;
  return &tag;
}

void SLGRemapEntries(Map& map, const DDFElementCode& target, const DDFElementCode& source,
                     uint16_t name) {
  for (SLGMapEntry& entry : map) {
    if (!SameElement(entry.element, target)) continue;
    entry.element = {source.object, source.level, source.tag, entry.element.item};
    entry.name_number = name;
  }
}

}  // namespace

MergedTags::MergedTags(const DDFVelmoraSettings& settings, LL2Data& record, Map& map)
    : record_(record), map_(map) {
  for (const settings::TagMerge& rule : settings.tagMerges) SLGMergeTags(rule);
}

void MergedTags::SLGMergeTags(const settings::TagMerge& rule) {
  KXAllocating what("SLG: Merging tags");
  std::string merged;
  for (const DDFElementCode& source : rule.sources) {
    const LL2Tag* tag = LL2FindTag(record_, source);
    if (tag == nullptr || tag->sTagData.empty()) continue;
    if (!merged.empty()) merged += datafiles::kNextGroup;
    merged += tag->sTagData;
  }
  LL2Tag* target = merged.empty() ? nullptr : TargetTag(record_, rule.target);
  if (target == nullptr) return;

  // The new entry holds the merged text for a moment; the swap then gives it to the target and
  // keeps the former text here.
  saved_.push_back({&rule, std::move(merged)});
  saved_.back().text.swap(target->sTagData);
  target->wMatchNum = 0;
}

void MergedTags::SLGUnmergeTags() {
  // A later rule may have merged what an earlier one made.
  for (; !saved_.empty(); saved_.pop_back()) {
    SavedTag& saved = saved_.back();
    LL2Tag* target = LL2FindTag(record_, saved.rule->target);
    if (target == nullptr) continue;
    target->sTagData.swap(saved.text);
    // The former text must be back and the number cleared before this, as the target may be one of
    // its own sources.
    BookToSource(*saved.rule, std::exchange(target->wMatchNum, 0));
  }
}

// The names of the merged text are those of the sources, one after the other.
void MergedTags::BookToSource(const settings::TagMerge& rule, uint16_t name) {
  for (const DDFElementCode& source : rule.sources) {
    LL2Tag* tag = LL2FindTag(record_, source);
    if (tag == nullptr || tag->sTagData.empty()) continue;
    const auto names = 1 + std::ranges::count(tag->sTagData, datafiles::kNextGroup) +
                       std::ranges::count(tag->sTagData, datafiles::kNextName);
    // With two names in the first source and three in the second, number 3 is not below 2, so 3 -
    // 2 = 1 books name 1 of the second.
    if (name < names) {
      tag->wMatchNum = name;
      return SLGRemapEntries(map_, rule.target, source, name);
    }
    name -= static_cast<uint16_t>(names);
  }
}

}  // namespace matching
