/*
 * Completes the record of a partial match with a postcode, then hands it to the rules of the
 * country. The typed postcode comes first, if it is found at or below the position; otherwise a
 * postcode is taken from the children, provided they agree on one. Small subtrees are walked
 * recursively, while a place is normally looked up through the typedown index. Both walks use a
 * private status to stop early, which is turned back into success before it leaves this code.
 */
#include "engine/verification/matching/rules/partials/postcode_completion.h"

#include <array>

#include "engine/datafiles/scans/match.h"
#include "engine/datafiles/search_instance.h"
#include "engine/indexes/typedown/typedown_index.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Travels in the same channel as real errors, because a non-zero status is what ends a walk. Any
// new caller of the walks must pass the result through WithoutEndOfWalk, or a normal end looks
// like a failure.
constexpr KXStatus kWalkIsOver = 1;
constexpr DDFElementCode kOwnPostcode = "C11"_element;
constexpr DDFElementCode kPostcodeArea =
    "L33"_element;  // in Britain the letters that begin a postcode

KXStatus WithoutEndOfWalk(KXStatus status) { return status == kWalkIsOver ? 0 : status; }

// A postcode may be typed in part; any other element must be typed whole.
bool SLGTextRecordMatchesText(std::string_view text, const LL2Data& record,
                              const DDFElementCode& element) {
  std::array<LL2MatchItem, 32> items;
  size_t count = 0;
  if (LL2MatchData(record, text, items, &count) != datafiles::MatchResult::kMatched) return false;
  // The first item for the wanted element decides; later items for it are not looked at.
  for (const LL2MatchItem& item : std::span(items).first(count)) {
    if (!SameElement({item.object, item.level, item.tag}, element)) continue;
    return (item.flags & (element.object == datafiles::kPostcode ? ~datafiles::kMatchInexact
                                                                 : datafiles::kMatchWhole)) != 0;
  }
  return false;
}

// kWalkIsOver when the text is found.
KXStatus SLGTextSearchSubtree(LL2Search& tree, uint32_t position, std::string_view text,
                              const DDFElementCode& element, LL2Data& node) {
  // One node buffer serves the whole recursion, so its content lasts only until the next read.
  return ForEachChild(tree.Tree(), position, [&](uint32_t child, uint16_t object) -> KXStatus {
    if (object == element.object) {
      RETURN_IF_ERROR(tree.GetDataAt(child, &node, position));
      // A child that has the element settles its own branch: if its text differs, nothing below it
      // is searched. A child of the right object without this level is searched further down.
      if (SLGHasElement(node, {element.object, element.level, kAnyElement}))
        return SLGTextRecordMatchesText(text, node, element) ? kWalkIsOver : 0;
    }
    return SLGTextSearchSubtree(tree, child, text, element, node);
  });
}

// A place has too many postcodes to walk through; the index knows where each one lies.
KXStatus SLGSubtreeHasPostcode(SLGInstance& instance, std::string_view text, uint32_t position,
                               bool* found) {
  LL2Search& tree = *instance.data.tree;
  uint32_t end = 0;
  RETURN_IF_ERROR(tree.SubtreeEnd(position, &end));
  std::span<const TIXStageResult> entries;
  RETURN_IF_ERROR(SLGTypedownIndexSearch(instance, text, &entries));
  LL2Data record;
  for (const TIXStageResult& entry : entries) {
    for (const TIXDataObject& hit : entry.objects) {
      // The mark must go before the comparison, as it is not part of the position. With position
      // 100 and end 180, hits from 101 to 179 lie below.
      const uint32_t at = hit.position & ~datafiles::kPositionMark;
      // Once a hit is found the rest are skipped, so a later one cannot overwrite the result. The
      // caller must therefore pass in false.
      if (*found || at <= position || at >= end) continue;
      // The index only proposes: the record's own postcode must equal the whole text, so a
      // postcode typed in part is not found this way, unlike in the walk.
      RETURN_IF_ERROR(tree.GetDataAt(at, &record));
      *found = kernel::EqualNoCase(datafiles::ElementName(record, kOwnPostcode), text);
    }
  }
  return 0;
}

bool ScansPostcodeAreas(const Options& options) {
  return options.Country().postcode_is_a_street && options.PartPostcodeScan;
}

KXStatus TypedPostcodeLiesBelow(SLGInstance& instance, const LL2Data& record, uint32_t position,
                                uint16_t level, std::string_view text, bool* found) {
  const bool is_place = level == datafiles::kPlace;
  if (is_place && !ScansPostcodeAreas(instance.options))
    return SLGSubtreeHasPostcode(instance, text, position, found);
  // A place that names its area itself is decided by that alone, without a walk.
  if (is_place && SLGHasElement(record, kPostcodeArea)) {
    *found = SLGTextRecordMatchesText(text, record, kPostcodeArea);
    return 0;
  }
  LL2Data node;
  // A real error leaves `found` false and is passed on; the end of the walk becomes success.
  const KXStatus status = SLGTextSearchSubtree(*instance.data.tree, position, text,
                                               is_place ? kPostcodeArea : kOwnPostcode, node);
  *found = status == kWalkIsOver;
  return WithoutEndOfWalk(status);
}

std::string_view TypedPostcode(const SLGInstance& instance) {
  std::string_view text;
  // If several tokens are recognised as postcodes, the last one counts.
  for (const SLGToken& token : instance.request.tokens) {
    if (token.postcode == PostcodeMark::kRecognised) text = token.text;
  }
  // When areas are scanned, only the leading letters remain: "AB1 2CD" becomes "AB". A text that
  // starts with a digit becomes empty and is treated as not typed.
  return ScansPostcodeAreas(instance.options)
             ? text.substr(0, SkipWhile(text, 0, kernel::IsAnyLetter))
             : text;
}

// kWalkIsOver when there is no unique text.
KXStatus CollectUniqueElement(LL2Search& tree, uint32_t position, const DDFElementCode& element,
                              UniqueElementSearch search, LL2Data& node,
                              std::optional<std::string>& text) {
  // Counted afresh for each node, and children of every object count, not just those that could
  // hold the element.
  int children = 0;
  return ForEachChild(tree.Tree(), position, [&](uint32_t child, uint16_t object) -> KXStatus {
    if (search.only_child && ++children > 1) return kWalkIsOver;
    std::optional<std::string_view> own;
    if (object == element.object) {
      RETURN_IF_ERROR(tree.GetDataAt(child, &node, position));
      own = SLGFindElement(node, element);
    }
    if (!own)
      return search.descend ? CollectUniqueElement(tree, child, element, search, node, text) : 0;
    // Repeats of the same text are fine: "AB1 2CD" under ten children is still unique, but one
    // "AB1 2CE" ends the walk. The comparison is exact, including case.
    if (text && *text != *own) return kWalkIsOver;
    text = *own;
    return 0;
  });
}

KXStatus CompletePostcode(SLGInstance& instance, LL2Data& record, uint32_t position,
                          uint16_t level) {
  const Options& options = instance.options;
  // A record that already has such an element keeps it, even if something else was typed.
  if (SLGHasElement(record, "C00"_element, {.ranges = true})) return 0;

  const std::string_view typed = TypedPostcode(instance);
  bool found = false;
  if (!typed.empty())
    RETURN_IF_ERROR(TypedPostcodeLiesBelow(instance, record, position, level, typed, &found));
  if (found) {
    // The record gets the text as typed, in upper case, not the one stored below: "ab1" that
    // matched in part is added as "AB1".
    SLHAddElementText(
        record, false,
        options.elements.postcode.empty() ? kOwnPostcode : options.elements.postcode.front(),
        kernel::Upper(typed));
    return 0;
  }
  // Without a typed postcode to confirm, a place is completed only in countries that gather
  // postcodes, and nothing is when areas are scanned. A place is searched to any depth; a street
  // or premise looks only at its direct children and gets nothing if it has more than one.
  const bool is_place = level == datafiles::kPlace;
  if ((is_place && !options.Country().gathers_postcodes) || ScansPostcodeAreas(options)) return 0;
  return SLGCopyElementFromChild(*instance.data.tree, position, record, kOwnPostcode,
                                 {.descend = is_place, .only_child = !is_place});
}

}  // namespace
}  // namespace matching

KXStatus SLGFindUniqueElementInSubtree(LL2Search& tree, uint32_t position,
                                       const DDFElementCode& element,
                                       matching::UniqueElementSearch search,
                                       std::optional<std::string>* text) {
  LL2Data node;
  text->reset();
  const KXStatus status =
      matching::CollectUniqueElement(tree, position, element, search, node, *text);
  // The walk may stop with a first text already stored, so it is dropped both for a conflict and
  // for an error. A conflict then returns success with no text.
  if (status != 0) text->reset();
  return matching::WithoutEndOfWalk(status);
}

// Finding no unique text is not an error: the record stays unchanged and `added` becomes false. On
// an error `added` is not written.
KXStatus SLGCopyElementFromChild(LL2Search& tree, uint32_t position, LL2Data& record,
                                 const DDFElementCode& element,
                                 matching::UniqueElementSearch search, bool* added) {
  std::optional<std::string> text;
  RETURN_IF_ERROR(SLGFindUniqueElementInSubtree(tree, position, element, search, &text));
  if (text) SLHAddElementText(record, false, element, *text);
  if (added != nullptr) *added = text.has_value();
  return 0;
}

KXStatus SLGTextFillPartial(SLGInstance& instance, LL2Data& record, uint32_t position,
                            uint16_t level) {
  // Both steps below need the bare position. The country's rules run second, so they see the
  // record with any postcode just added, and they run even if none was.
  position &= ~datafiles::kPositionMark;
  RETURN_IF_ERROR(matching::CompletePostcode(instance, record, position, level));
  return matching::RulesOfCountry(instance.options.kind)
      .CompletePartial(instance, record, position, level);
}

bool SLGTextPostcodeValueFlag(const LL2Data& data, std::optional<std::string_view> text) {
  const LL2Object* postcodes = data.FindObject(datafiles::kPostcode);
  if (postcodes == nullptr) return false;
  for (const LL2Level& level : postcodes->levels) {
    for (const LL2Tag& tag : level.tags) {
      // Without a text, the first tag that has a match number other than the unmatched one is
      // enough.
      if (!text && tag.wMatchNum != 0 && tag.wMatchNum != datafiles::kUnmatched) return true;
      matching::ValuePart name;
      for (std::string_view rest = tag.sTagData; text && !rest.empty();) {
        SLGTextNextValuePart(rest, name);
        // The first part equal to the text decides, so a present postcode listed before an equal
        // alias gives false.
        if (kernel::EqualNoCase(name.text, *text)) return name.IsAlias();
      }
    }
  }
  return false;
}
