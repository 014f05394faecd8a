/*
 * Turns a record's objects into scoring entries, split by sub-item, and gives each entry's element
 * its first state. BuildScoreEntries empties the working lists, brings the objects into the order
 * of the settings, then walks objects, levels and tags. Ordinary texts go straight to AddEntries;
 * the runs of a range pass through AddRunEntries, which adds the template, the run and the
 * member's own text. The entries hold pointers and views into the record, so it must neither move
 * nor change while they are in use.
 */
#include "engine/verification/matching/scoring/elements/score_entries.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/scoring/elements/value_rules.h"
#include "kernel/text/characters.h"

namespace matching {
namespace {

constexpr size_t kLongestOwnText = 200;

// For a listed type, the first such object from `next` on is rotated to the front of the unsorted
// rest, which keeps its order: A B C with the order C, A becomes C A B. A type that the record
// lacks is passed over, and objects of unlisted types end up behind.
void SLGScoreOrderObjects(const std::vector<uint16_t>& order, LL2Data& record) {
  LL2Object* next = record.objects.begin();
  for (uint16_t type : order) {
    LL2Object* object = std::ranges::find(next, record.objects.end(), type, &LL2Object::type);
    if (object != record.objects.end()) std::rotate(next++, object, object + 1);
  }
}

// The chosen member of a run, if it reads as one: "12", "12A" and "12 1/2", or "C".
std::string_view SLGScoreRangeText(const LL2RangeItem& run) {
  const std::string_view text = std::string_view(run.psMatch).substr(0, kLongestOwnText);
  if (!run.bIsNumeric) return text.size() == 1 && kernel::IsAnyLetter(text[0]) ? text : "";

  // Digits must come first: of "12A" the A is behind them, while of "Flat 12" everything is, which
  // yields an empty text, as an empty member does.
  const std::string_view behind = text.substr(LeadingDigits(text).size());
  const bool is_letter = behind.size() == 1 && kernel::IsAnyLetter(behind[0]);
  const bool is_fraction = behind.find_first_not_of(" /0123456789") == std::string_view::npos;
  return behind.size() < text.size() && (is_letter || is_fraction) ? text : "";
}

bool IsLeftOut(const MatrixScoring& scoring, const DDFElementCode& element,
               const ElementTraits& traits) {
  const ElementScoring& request = scoring.request;
  const StageFilter& filter = scoring.instance.search.stage_filter;
  return (traits.not_scored >> static_cast<int>(request.type) & 1) != 0 ||
         (request.type == SearchType::kWhole && request.is_step && traits.not_scored_in_steps) ||
         DDFElementInList(filter.excluded, element);
}

// A run of houses that an entry stands for, and the member that the record came with.
struct OfRun {
  const LL2Range* range = nullptr;
  const LL2RangeItem* run = nullptr;
  MemberTextRef own_text = {};
};

// One entry for each sub-item: the name and the type of "High^Street" are matched apart.
void AddEntries(const MatrixScoring& scoring, const DDFElementCode& element, std::string_view text,
                SLGElementStateTable& states, const OfRun& of = {}) {
  if (!IsScoredElement(element)) return;
  const DDFVelmoraSettings& settings = scoring.instance.Settings();
  const ElementTraits& traits = TraitsOf(scoring.instance, element);
  const bool is_left_out = IsLeftOut(scoring, element, traits);
  const bool is_combined = (settings.combinedMask & ObjectBit(element.object)) != 0;
  const uint16_t count = is_combined ? 1 : std::min(SLGCountTextWords(text), kScoredItems);
  const uint16_t member_item = of.run == nullptr ? 0 : MemberItem(settings, *of.run);
  const uint8_t state =
      datafiles::HasOnlyAliases(text) ? ElementState::kNotInRecord : ElementState::kNoMatch;

  for (uint16_t item = 0; item < count; ++item) {
    SLGScoreEntry& entry = scoring.work.entries.emplace_back();
    // A text that is not split is entered under kAnyElement, the parts of a split one under their
    // own numbers.
    entry.element = {element.object, element.level, element.tag, count > 1 ? item : kAnyElement};
    entry.item = item;
    entry.item_count = count;
    entry.text = text;
    entry.traits = &traits;
    entry.range = of.range;
    entry.run = of.run;
    entry.own_text = of.own_text;
    entry.holds_member = of.run != nullptr && item == member_item;
    entry.skipped = is_left_out;
    states.SetItem(entry.element, state);
  }
}

void AddRunEntries(const MatrixScoring& scoring, LL2Range& range, SLGElementStateTable& states) {
  for (LL2RangeItem& run : range.items) {
    OfRun of = {&range, &run};
    if (!scoring.request.keep_range_texts) {
      // Copied before psMatch is cleared, since the text is a view into it. With keep_range_texts
      // the record keeps its text and own_text stays empty.
      of.own_text = scoring.instance.scratch.Keep(SLGScoreRangeText(run));
      run.psMatch.clear();
    }
    AddEntries(scoring, datafiles::ElementOf(run), datafiles::TemplateOf(run), states, of);
  }
}

}  // namespace

bool ScoresRanges(const LL2Data& record) {
  for (const LL2Object& object : record.objects) {
    for (const LL2Level& level : object.levels) {
      // One merged level anywhere rules out the ranges of the whole record.
      if ((level.wAdsFlags & datafiles::kLevelMerged) != 0) return false;
    }
  }
  return true;
}

uint16_t MemberItem(const DDFVelmoraSettings& settings, const LL2RangeItem& run) {
  if ((settings.combinedMask & ObjectBit(run.wObjType)) != 0) return 0;
  const std::string_view pattern = datafiles::FirstName(datafiles::TemplateOf(run));
  // One separator before the placeholder yields 1. Without a placeholder the whole pattern is
  // counted, which yields its last sub-item.
  const std::string_view before = pattern.substr(0, pattern.find(datafiles::kMemberNumber));
  return static_cast<uint16_t>(std::ranges::count(before, datafiles::kNextItem));
}

void BuildScoreEntries(const MatrixScoring& scoring, LL2Data& record,
                       SLGElementStateTable& states) {
  scoring.work.entries.clear();
  scoring.instance.scratch.member_texts.clear();
  // Must precede the first entry, because the entries point into the objects and a later rotation
  // could leave them pointing at others.
  SLGScoreOrderObjects(scoring.instance.Settings().objectOrder, record);

  for (LL2Object& object : record.objects) {
    if (object.type == datafiles::kCountry) continue;
    for (LL2Level& level : object.levels) {
      if (object.type == datafiles::kRange) {
        if (ScoresRanges(record)) AddRunEntries(scoring, level.range, states);
        continue;
      }
      for (const LL2Tag& tag : level.tags) {
        // Empty texts are passed over, but that of a post office box still goes to AddEntries.
        if (tag.sTagData.empty() && object.type != datafiles::kPoBox) continue;
        AddEntries(scoring, {object.type, level.number, tag.number}, tag.sTagData, states);
      }
    }
  }
}

}  // namespace matching
