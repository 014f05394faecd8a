/*
 * Settles a tie between a candidate and the best match. Without verification the best is cut down
 * to what both records share, or merely marked ambiguous where the country keeps the first. With
 * verification the position paths of both records are compared, and either the candidate joins the
 * alternatives or the best is cut back to the last common position. Both ways walk HeldElements, a
 * flat copy, so that the record can change meanwhile. An element that is taken out is also cleared
 * from the map and the element flags. AddEquivalent sets the partial levels last, because they
 * depend on result flags set here.
 */
#include "engine/verification/matching/rules/partials/partials.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// An element with all its names; of a run, the chosen member with the words around it.
struct HeldElement {
  DDFElementCode element;
  std::string text;
  // The position of the level that holds the element; SLGResultDropDeeperItems and
  // SLGResultJoinItemTexts select by it.
  uint32_t position = 0;
  uint16_t matched_name = 0;
  bool is_member = false;
};

std::vector<HeldElement> HeldElements(const LL2Data& record) {
  std::vector<HeldElement> held;
  for (const LL2Object& object : record.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2RangeItem& run : level.range.items) {
        const std::string_view around = datafiles::FirstName(datafiles::TemplateOf(run));
        // A run without a chosen member is held with an empty text. Two such runs then agree,
        // while one against a chosen number counts as a difference.
        const std::string member =
            run.psMatch.empty() ? std::string() : datafiles::FillTemplate(around, run.psMatch);
        held.push_back({datafiles::ElementOf(run), member, level.dwPos, 0, true});
      }
      for (const LL2Tag& tag : level.tags) {
        const uint16_t name = tag.wMatchNum == datafiles::kUnmatched ? uint16_t{0} : tag.wMatchNum;
        held.push_back({{object.type, level.number, tag.number}, tag.sTagData, level.dwPos, name});
      }
    }
  }
  return held;
}

// The result points into the list and is good just as long as the list is; null means that the
// record lacks the element.
const HeldElement* FindHeld(const std::vector<HeldElement>& held, const DDFElementCode& element) {
  const auto found = std::ranges::find_if(
      held, [&](const HeldElement& own) { return SameElement(own.element, element); });
  return found != held.end() ? &*found : nullptr;
}

// Clears the element from the map and the flags but leaves the record alone; the callers change
// that themselves.
void ForgetElement(const SLGInstance& instance, SLGMatch& match, const DDFElementCode& element) {
  SLGMapRemoveElement(match.map, element);
  SLGResultClearElementFlags(instance, match, element);
}

// --- Batch: the common part, element by element.

class CommonPart {
 public:
  CommonPart(const SLGInstance& instance, SLGMatch& best) : instance_(instance), best_(best) {}

  void ReduceTo(const LL2Data& other) {
    const std::vector<HeldElement> others = HeldElements(other);
    // The loop walks the best match's own elements, so what the other record has in addition is
    // never brought in.
    for (const HeldElement& own : HeldElements(best_.data)) {
      if (const HeldElement* theirs = FindHeld(others, own.element)) {
        SLGResultPartialiseElement(own, *theirs);
      } else if (!IsCountyOfBoth(own.element, others)) {
        TakeOut(own.element);
      }
    }
  }

 private:
  // The data name a county or state by either of two elements.
  bool IsCountyOfBoth(const DDFElementCode& element, const std::vector<HeldElement>& others) const {
    const auto is_county = [](const DDFElementCode& code) {
      return SameElement(code, "L11"_element) || SameElement(code, "L12"_element);
    };
    // One of the two elements on each side is enough, and the texts are not compared: a best with
    // L11 keeps it when the other record has L12 instead.
    return is_county(element) && std::ranges::any_of(others, [&](const HeldElement& held) {
             return is_county(held.element);
           });
  }

  // Half a house number or half a firm's name would be another address.
  static bool IsIndivisible(uint16_t object) {
    return (ObjectBit(object) & ObjectBits(datafiles::kPremise, datafiles::kOrganisation,
                                           datafiles::kPostcode, datafiles::kPoBox)) != 0;
  }

  // Whether some name of the element has the word as that sub-item.
  static bool SLGResultKeepMatchingValue(const HeldElement& own, const HeldElement& theirs,
                                         uint16_t item, std::string_view word) {
    // Each name of the own element is tried in turn, since the other record may have been matched
    // by a different one of them.
    ValuePart name;
    for (std::string_view rest = own.text; !rest.empty();) {
      SLGTextNextValuePart(rest, name);
      const std::string_view value = datafiles::SubItem(name.text, item);
      if (own.element.object == datafiles::kName) {
        // Names are compared by their letters and digits alone and without regard to case, so
        // "O'Neil" agrees with "ONEIL".
        if (kernel::EqualNoCase(SLGKeepAlnum(value), SLGKeepAlnum(word))) return true;
      } else if (own.is_member || theirs.is_member ? kernel::EqualNoCase(value, word)
                                                   : value == word) {
        return true;
      }
    }
    // An element without text on both sides is common to both, though the loop had no name to try.
    return own.text.empty() && word.empty();
  }

  void SLGResultPartialiseElement(const HeldElement& own, const HeldElement& theirs) {
    const std::string_view their_name = NameOfText(theirs.text, theirs.matched_name).text;
    const std::string_view own_name = NameOfText(own.text, own.matched_name).text;
    // The longer of the two names sets the number of passes, so that an item which just one of
    // them has is looked at too. The 1 gives empty texts their one comparison.
    const uint16_t items =
        std::max({SLGCountTextWords(their_name), SLGCountTextWords(own_name), uint16_t{1}});
    std::string common;
    bool differs = false, loses_name = false;
    for (uint16_t item = 0; item < items; ++item) {
      // The separator is added even where the item before it was dropped, so the items that remain
      // keep their places: Mill Lane against Hill Lane leaves an empty first item and "Lane" as
      // the second.
      if (item > 0) common += datafiles::kNextItem;
      if (SLGResultKeepMatchingValue(own, theirs, item, datafiles::SubItem(their_name, item))) {
        common += datafiles::SubItem(their_name, item);
        continue;
      }
      // The first difference ends the work for these elements, before any single item of them has
      // been forgotten.
      if (IsIndivisible(own.element.object) || own.is_member) return TakeOut(own.element);
      differs = true;
      loses_name |= own.element.object == datafiles::kStreet && item == NameItemOfStreet();
      // Just this item leaves the map and the flags here; the text of the record is replaced once,
      // after the loop.
      Forget({own.element.object, own.element.level, own.element.tag, item});
    }
    if (!differs) return;

    best_.result_flags |= ResultFlags::kAmbiguous;
    // This comes before the count of letters, because the "Lane" left of a street would pass that
    // test.
    if (loses_name) return RemoveStreet(own.element);
    // `common` can consist of separators alone, so its letters and digits are counted and not its
    // length.
    if (SLGCountAlnum(common) == 0) return Remove(own.element);
    LL2Tag& tag = *LL2FindTag(best_.data, own.element);
    tag.sTagData = common;
    // HeldElements reads this mark as name 0, so a further equal record is compared with the text
    // that is left here.
    tag.wMatchNum = datafiles::kUnmatched;
  }

  // Where streets have directions, item 0 is not the name and the name follows as item 1.
  uint16_t NameItemOfStreet() const { return instance_.options.habits->has_directions ? 1 : 0; }

  // What Mill Lane and Hill Lane have in common is no street, and a number without its street is no
  // line of an address.
  void RemoveStreet(const DDFElementCode& street) {
    Remove(street);
    // A street at another level may be left, and the number then still has a line to stand in.
    if (SLGElementObjectBits(best_.data) & ObjectBit(datafiles::kStreet)) return;
    for (const HeldElement& held : HeldElements(best_.data)) {
      const bool is_number = held.element.object == datafiles::kPremise &&
                             held.element.level == 0 && kernel::IsDigit(CharAt(held.text, 0));
      if (is_number) Remove(held.element);
    }
  }

  // A sure match holds all that was typed. "Pill Lane" may be Mill Lane or Hill Lane, and the
  // "Lane" that those have in common does not hold it.
  void Forget(const DDFElementCode& element) {
    // The map has to be asked before ForgetElement takes the entry out. An element that was not
    // typed costs no confidence, and the minimum keeps a lower confidence from being raised.
    if (SLGMapHasElement(best_.map, element)) {
      best_.match_flags |= MatchFlags::kFlaggedClose;
      best_.figures.confidence = std::min(best_.figures.confidence, kAverageConfidence);
    }
    ForgetElement(instance_, best_, element);
  }

  void Remove(const DDFElementCode& element) {
    Forget(element);
    LL2Range* range = LL2GetRangeOfData(best_.data);
    // With several runs in the record, just the one for this element is taken out and the others
    // stay.
    if (range != nullptr && range->items.size() > 1) {
      range->items.RemoveIf(
          [&](const LL2RangeItem& run) { return SameElement(datafiles::ElementOf(run), element); });
    }
    LL2RemoveElement(best_.data, element);
  }

  void TakeOut(const DDFElementCode& element) {
    Remove(element);
    // Places, streets and other elements that can be divided end here and set no result flags.
    if (!IsIndivisible(element.object)) return;

    // "Unit" alone is no line: below the house all elements of a level make up one name.
    if (element.object == datafiles::kPremise && element.level > 0) {
      // The list is made afresh, without the element just removed; its companions at the same
      // level now go as well.
      for (const HeldElement& held : HeldElements(best_.data)) {
        if (held.element.object == element.object && held.element.level == element.level)
          Remove(held.element);
      }
    }

    // The door to the left means nothing without its floor, nor a flat without its house.
    if (element.object == datafiles::kPremise && element.tag == 0) {
      for (const HeldElement& held : HeldElements(best_.data)) {
        if (held.element.object == element.object && held.element.level > element.level)
          Remove(held.element);
      }
    }
    uint32_t& flags = best_.result_flags;
    // Without its firm the house is still a whole address, so the match becomes ambiguous.
    // SLGTextSetMatchLevel gives a partial level to matches that are partial and not ambiguous, so
    // this choice decides whether there is one.
    flags |= element.object == datafiles::kOrganisation ? ResultFlags::kAmbiguous
                                                        : ResultFlags::kPartial;
    const bool is_plus_four = SameElement(element, "C21"_element);
    if (element.object == datafiles::kPostcode && !is_plus_four)
      flags |= ResultFlags::kPostcodeRemoved;
    // Several houses of a village may have the name that was typed.
    if (instance_.options.Country().villages_are_addresses && SameElement(element, "P11"_element))
      flags |= ResultFlags::kAmbiguous;
  }

  const SLGInstance& instance_;
  SLGMatch& best_;
};

// --- Interactive: where the two paths through the tree part.

class TreePath {
 public:
  explicit TreePath(const LL2Data& record) : plus_four_(SLHCollectPositions(record, positions_)) {}

  size_t size() const { return positions_.size(); }
  // Past the end of a path the position is 0, so that paths of different lengths can be compared
  // step by step.
  uint32_t At(size_t index) const { return index < size() ? positions_[index] : 0; }
  // A +4 code is no step of its own.
  uint32_t StepAt(size_t index) const {
    return At(index) == plus_four_ ? At(index + 1) : At(index);
  }

 private:
  // Must be declared before plus_four_: members are initialised in this order, and the call that
  // yields plus_four_ fills this vector.
  std::vector<uint32_t> positions_;
  uint32_t plus_four_;
};

std::string SLGResultJoinItemTexts(const LL2Data& record, uint32_t from) {
  std::string joined;
  for (const HeldElement& held : HeldElements(record)) {
    // A start of 0 means that the path ended at the fork, and gives an empty text.
    if (from != 0 && held.position >= from) joined += held.text;
  }
  return joined;
}

void SLGResultDropDeeperItems(const SLGInstance& instance, SLGMatch& match, uint32_t last_common) {
  // The elements are forgotten while the record still lists them; pruning first would leave their
  // map entries behind. With 20 as the last common position, an element at 45 goes and one at 20
  // stays.
  for (const HeldElement& held : HeldElements(match.data)) {
    if (held.position > last_common) ForgetElement(instance, match, held.element);
  }
  SLGScorePruneItemsAfter(match.data, last_common);
}

void OfferOrStepBack(SLGInstance& instance, SLGMatch& candidate, const LL2Data& record,
                     SLGMatch& best) {
  const TreePath own(record), stored(best.data);
  // Finds the first step in which the paths differ: 10, 20, 30 against 10, 20, 45 gives 2. If one
  // path is the beginning of the other, the fork lies right behind its end; equal paths leave
  // nothing to offer.
  size_t fork = 0;
  while (fork < own.size() && own.At(fork) == stored.At(fork)) ++fork;
  if (own.At(fork) == stored.At(fork)) return;
  // From position_limit on, equal positions cannot be expected for equal content, so the texts
  // below the fork are compared. If they agree, the candidate is a duplicate and is dropped.
  const bool is_additional = record.position_limit != 0 && own.At(fork) >= record.position_limit;
  if (is_additional && kernel::EqualNoCase(SLGResultJoinItemTexts(record, own.At(fork)),
                                           SLGResultJoinItemTexts(best.data, stored.At(fork))))
    return;

  const auto parts_below_input = [&](const TreePath& path, const LL2Data& data, MapView map) {
    // True when the path ends at the fork or goes on deeper than the deepest element that was
    // typed. A typed sub-premise rules it out.
    const DeepestItem typed = SLGMapDeepestItem(instance, data, map);
    return !typed.has_sub_premise && (path.StepAt(fork) == 0 || path.StepAt(fork) > typed.position);
  };
  if (fork > 0 && parts_below_input(own, record, candidate.map) &&
      parts_below_input(stored, best.data, best.map)) {
    // The best goes back to the last common step, 20 in the paths 10, 20, 30 and 10, 20, 45. The
    // condition fork > 0 guarantees that there is one.
    SLGResultDropDeeperItems(instance, best, own.At(fork - 1));
    best.result_flags |= ResultFlags::kPartial;
    return;
  }
  candidate.data = record;
  SLGResultAddMultipleMatch(instance, candidate);
}

}  // namespace

void AddEquivalent(SLGInstance& instance, SLGMatch& candidate, const LL2Data& record,
                   SLGMatch& best) {
  std::vector<SLGMatch>& alternatives = instance.search.alternatives;
  const size_t before = alternatives.size();
  // The confidence is set first, because the candidate may be copied into the alternatives by the
  // call below.
  candidate.figures.confidence = best.figures.confidence;
  if (!candidate.map.empty()) SLGResultHandleEquivalentBest(instance, candidate, record, best);
  SLGTextSetMatchLevel(instance, best);
  // The count tells whether an alternative was added. The level must go to the copy in the list,
  // as the candidate itself is no longer linked to it.
  if (alternatives.size() > before) SLGTextSetMatchLevel(instance, alternatives.back());
}

}  // namespace matching

void SLGResultHandleEquivalentBest(SLGInstance& instance, SLGMatch& candidate,
                                   const LL2Data& record, SLGMatch& best) {
  // Here the first match stays complete and is just marked; the candidate's record is not used.
  if (instance.options.Country().keeps_first_of_equals && !instance.options.verification) {
    instance.trace.Tell("\n[Equivalent best match found; marking as ambiguous]\n\n");
    best.frx.ambiguous = true;
    return;
  }
  instance.trace.Tell("\n[Partialising equivalent best matches to date]\n\n");
  if (instance.options.verification)
    return matching::OfferOrStepBack(instance, candidate, record, best);
  matching::CommonPart(instance, best).ReduceTo(record);
}

void SLGResultAddMultipleMatch(SLGInstance& instance, const SLGMatch& match) {
  KXAllocating what("SLG: Unable to allocate multiple match");
  instance.search.alternatives.push_back(match);
}
