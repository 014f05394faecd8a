/*
 * Tells whether something typed that the best match explains only loosely, or leaves over, is the
 * proper name of another street, place or postcode. The evidence comes from the steps that the
 * search has kept, whose maps show what else the same characters were taken for, and from the
 * dictionary and the typedown index for names that no step has met. A step counts only if it uses
 * at least the characters that the best match used, agrees on other typed parts, and its record
 * has the name exactly. Records of steps are loaded into one shared step_record, so each load
 * overwrites the last.
 */
#include "engine/verification/matching/core/driver/other_names.h"

#include <algorithm>

#include "engine/datafiles/search_instance.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/stages/dictionaries.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/rule_texts.h"
#include "kernel/text/scanning.h"

namespace matching {
namespace {

// Serves one question about one best match: the postcode flag is set on the way and never reset,
// so each call from outside makes a new object.
class OtherNames {
 public:
  explicit OtherNames(SLGInstance& instance)
      : instance_(instance), best_(instance.search.best), steps_(instance.search.steps) {}

  bool Exist() {
    // Remembers the latest exact element, so that its further sub-items are not compared again.
    const SLGMapEntry* exact = nullptr;
    return std::ranges::any_of(best_.map, [&](const SLGMapEntry& entry) {
      const uint16_t object = entry.element.object;
      const bool is_place = object == datafiles::kPlace;
      if (!is_place && object != datafiles::kStreet && object != datafiles::kPostcode) return false;
      // Each sub-item of an element has its entry.
      if (exact != nullptr && SameElement(exact->element, entry.element)) return false;
      // An exact name needs no other explanation, even if another address has it too.
      if (IsExact(best_.data, best_.map, entry)) {
        exact = &entry;
        return false;
      }
      if (is_place) return IsNameOfOtherPlace(entry);
      // The kept steps are asked first; the dictionary is searched only for a street that none of
      // them explains.
      return IsNameElsewhere(entry, object) ||
             (object == datafiles::kStreet && IsNameOfOtherStreet(entry));
    });
  }

  uint32_t MissedForNumberAlone() {
    const auto is_name = [&](const SLGMapEntry& entry) {
      const DDFElementCode& element = entry.element;
      return element.object == datafiles::kOrganisation || element.object == datafiles::kName ||
             (element.object == datafiles::kPremise && element.tag != 0);
    };
    // A matched firm, person or named building identifies the address by more than its number, so
    // the number is not what decided.
    if (std::ranges::any_of(best_.map, is_name)) return 0;
    if (IsInPartOf(datafiles::kStreet)) return ObjectBit(datafiles::kStreet);
    // One that both streets share says nothing, as a ZIP code does.
    speaks_by_postcode_ = HasRightPostcode(best_.data, best_.map);
    // Without a right postcode, words left over beside the place count as well, though the answer
    // still names the street.
    if (!speaks_by_postcode_ && (IsNumberOfStreetBelow() || IsInPartOf(datafiles::kPlace)))
      return ObjectBit(datafiles::kStreet);
    for (const SLGMapEntry& entry : best_.map) {
      // Exact streets were dealt with above by their leftover words; here only those that differ
      // from the record remain.
      const bool is_other_street =
          entry.element.object == datafiles::kStreet && !IsExact(best_.data, best_.map, entry);
      if (!is_other_street) continue;
      if (IsNameElsewhere(entry, datafiles::kStreet)) return ObjectBit(datafiles::kStreet);
      // What was taken for a misspelt street may be the exact name of a place, hence the other
      // bit.
      if (IsNameElsewhere(entry, datafiles::kPlace)) return ObjectBit(datafiles::kPlace);
    }
    return 0;
  }

 private:
  // For the element as a whole.
  RuleTerm TermOf(const LL2Data& record, MapView map, const SLGMapEntry& entry) const {
    DDFElementCode element = entry.element;
    element.item = kAnyElement;
    return {instance_, element, record, map, instance_.request.tokens, nullptr, nullptr};
  }
  // Either test is enough. The map must belong to the record, except where a hit of the dictionary
  // is tried against the words of the best match.
  bool IsExact(const LL2Data& record, MapView map, const SLGMapEntry& entry) const {
    const RuleTerm term = TermOf(record, map, entry);
    return SLGScriptTermExactText(term) || IsNameWithoutLinks(term);
  }

  bool HasRightPostcode(const LL2Data& record, MapView map) const {
    return std::ranges::any_of(map, [&](const SLGMapEntry& entry) {
      return entry.element.object == datafiles::kPostcode && IsExact(record, map, entry);
    });
  }

  // What went to the entry's element in its token.
  struct TypedText {
    Span span;
    // In all sub-items. "Tower Hill" counts alike as one of Tower Hill Terrace and as two.
    std::ptrdiff_t letters = 0;
  };
  // The entry must come from the given map: its letters are counted when the loop meets it, not
  // before. The span may enclose words of other elements, but the letters never include them.
  TypedText TypedFor(MapView map, const SLGMapEntry& entry) const {
    const std::string_view text = instance_.request.tokens[entry.token].text;
    TypedText typed{entry.characters};
    for (const SLGMapEntry& other : map) {
      if (other.token != entry.token || !SameElement(other.element, entry.element)) continue;
      typed.span.first = std::min(typed.span.first, other.characters.first);
      typed.span.last = std::max(typed.span.last, other.characters.last);
      // Spaces don't count: "Tower Hill" has 9 letters as one sub-item, and 5 + 4 as two.
      typed.letters += std::ranges::count_if(
          text.substr(other.characters.first, other.characters.Length()), kernel::IsAlnum);
    }
    return typed;
  }

  // "South Main St" is no slip for Main St, which is only a part of it, nor for South St.
  bool TakesAsMuch(const Step& step, const SLGMapEntry& entry, const SLGMapEntry& slip) const {
    // Places in the text can be compared only within one token, so callers first make sure that
    // both entries have the same one.
    const TypedText taken = TypedFor(step.map, entry), wanted = TypedFor(best_.map, slip);
    // For "South Main St" the wanted span is 0 to 12 with 11 letters. Main St starts only at 6 and
    // fails by its span; South St covers the span but has 7 letters and fails by those.
    return taken.span.first <= wanted.span.first && taken.span.last >= wanted.span.last &&
           taken.letters >= wanted.letters;
  }

  // Each place that was typed for the best match must be the step's too.
  bool SharesPlaces(const Step& step) const { return Shares(step, datafiles::kPlace); }
  bool Shares(const Step& step, uint16_t object) const {
    // True if nothing of this object was typed for the best match. Only the token and object are
    // compared, not the characters or the name.
    return std::ranges::all_of(best_.map, [&](const SLGMapEntry& typed) {
      return typed.element.object != object ||
             std::ranges::any_of(step.map, [&](const SLGMapEntry& entry) {
               return entry.token == typed.token && entry.element.object == object;
             });
    });
  }

  // Whether words are left over beside the street or place that belong to the name of another.
  bool IsInPartOf(uint16_t object) {
    const TokensView tokens = instance_.request.tokens;
    // The list lies in the instance's scratch space, so nothing called from the loop may list gaps
    // there again.
    const Gaps& gaps = ListGaps(tokens, best_.map, instance_.scratch.gaps);
    for (size_t i = 0; i < best_.map.size() && !gaps.empty(); ++i) {
      if (best_.map[i].element.object != object) continue;
      const auto has_words = [&](const Gap* gap) {
        return gap != nullptr && kernel::HasAlnum(TextOf(tokens, *gap));
      };
      const bool has_rest =
          has_words(GapLeftOf(gaps, best_.map, i)) || has_words(GapRightOf(gaps, best_.map, i));
      // The first exact name with words beside it decides; later entries are not looked at.
      if (has_rest && IsExact(best_.data, best_.map, best_.map[i]))
        return IsPartOfOther(best_.map[i]);
    }
    return false;
  }

  // "11 Queen Street East" is not 11 Queen Street where there is a Queen Street East, though it has
  // no such number. The North of "1 High Road North Hero" is the town's. Nor is 11 Queen Street,
  // Newport, that of Newport Pagnell.
  bool IsPartOfOther(const SLGMapEntry& name) {
    // For "11 Queen Street East" the best match has 5 + 6 = 11 letters of the street, and a step
    // with Queen Street East has 15. More letters are required, so a step that reads the name just
    // as the best match does is no evidence.
    const std::ptrdiff_t letters = TypedFor(best_.map, name).letters;
    const bool is_street = name.element.object == datafiles::kStreet;
    LL2Data& record = instance_.data.finders->step_record;
    return std::ranges::any_of(steps_, [&](const Step& step) {
      const auto entry = std::ranges::find_if(step.map, [&](const SLGMapEntry& mapped) {
        return mapped.token == name.token && SameElement(mapped.element, name.element);
      });
      if (entry == step.map.end()) return false;
      const TypedText taken = TypedFor(step.map, *entry);
      // In "1 High Road North Hero" a step for High Road North reaches into the town of the best
      // match, and is refused here.
      const bool takes_other_words = std::ranges::any_of(best_.map, [&](const SLGMapEntry& other) {
        return other.token == name.token && !SameElement(other.element, name.element) &&
               other.characters.Overlaps(taken.span);
      });
      // The longer name must fit the rest of the address: a street needs the same places, a place
      // the same streets, and both the same postcode. The record is loaded last, once the cheaper
      // checks have passed, and IsExact reads what was loaded.
      return taken.letters > letters && !takes_other_words && TakesAsMuch(step, *entry, name) &&
             Shares(step, is_street ? datafiles::kPlace : datafiles::kStreet) &&
             Shares(step, datafiles::kPostcode) &&
             instance_.data.tree->GetDataAt(step.position, &record) == 0 &&
             IsExact(record, step.map, *entry);
    });
  }

  // Meant for entries that don't overlap, in either order. Punctuation and spaces between them
  // don't part them.
  bool StandBesideEachOther(const SLGMapEntry& a, const SLGMapEntry& b) const {
    const size_t end = std::min(a.characters.last, b.characters.last) + 1;
    // In "9 High Street Bell Court" the text between runs from 1 to 2 and is a space. In "9 Bell
    // Court, High Street" it runs from 1 to 14 and has letters, so 9 and High Street stand apart.
    const size_t start = std::max(a.characters.first, b.characters.first);
    const std::string_view text = instance_.request.tokens[a.token].text;
    return a.token == b.token && !kernel::HasAlnum(text.substr(end, start - end));
  }

  // "9 Bell Court, High Street" is not 9 High Street where that has a Bell Court, though this has
  // no such number. But "9 High Street Bell Court" is.
  bool IsNumberOfStreetBelow() {
    const SLGMapEntry* house = FindEntry(best_.map, "P11"_element);
    if (house == nullptr) return false;
    // A number right beside the street of the best match belongs to that street, whatever else
    // follows.
    const bool is_above = std::ranges::any_of(best_.map, [&](const SLGMapEntry& entry) {
      return entry.element.object == datafiles::kStreet && StandBesideEachOther(*house, entry);
    });
    if (is_above) return false;
    LL2Data& record = instance_.data.finders->step_record;
    return std::ranges::any_of(steps_, [&](const Step& step) {
      // The lower street must come from words in the number's token that the best match has not
      // used: Bell Court, where only 9 and High Street were taken.
      const auto below = std::ranges::find_if(step.map, [&](const SLGMapEntry& entry) {
        return entry.element.object == datafiles::kStreet && entry.element.level > 0 &&
               entry.token == house->token &&
               std::ranges::none_of(best_.map, [&](const SLGMapEntry& taken) {
                 return taken.token == entry.token && taken.characters.Overlaps(entry.characters);
               });
      });
      return below != step.map.end() && Shares(step, datafiles::kStreet) && SharesPlaces(step) &&
             instance_.data.tree->GetDataAt(step.position, &record) == 0 &&
             IsExact(record, step.map, *below);
    });
  }

  // Only the first level is compared, by its position in the data and not by name, so records that
  // differ in a street below it still count as on one street.
  bool IsOnStreetOfBest(const LL2Data& record) const {
    const LL2Object* own = best_.data.FindObject(datafiles::kStreet);
    const LL2Object* other = record.FindObject(datafiles::kStreet);
    return own != nullptr && other != nullptr && !own->levels.empty() && !other->levels.empty() &&
           own->levels.front().dwPos == other->levels.front().dwPos;
  }

  // "1 High Street" with the postcode of 1A there may mean either house.
  bool HasHouseWithLetter(uint32_t postcode) {
    // Without a typed number that can be read at this place there is nothing to compare, and the
    // answer is no.
    const SLGMapEntry* entry = FindEntry(best_.map, "P11"_element);
    if (entry == nullptr) return false;
    const house_numbers::TypedNumbers numbers(*instance_.options.habits,
                                              instance_.request.tokens[entry->token].text);
    const house_numbers::Number* house = numbers.At(entry->characters.first);
    if (house == nullptr) return false;
    LL2Data& record = instance_.data.finders->step_record;
    // Goes through the children of the postcode and stops at the first whose number goes further
    // than the typed one, as 1A does for 1. Each child is loaded over the step's record, so the
    // caller must be done with that.
    const auto stop_at_letter = [&](uint32_t child, uint16_t) {
      const bool has_letter =
          instance_.data.tree->GetDataAt(child, &record) == 0 &&
          Compare(numbers.ReadBy(), *house, datafiles::ElementName(record, "P11"_element)) ==
              house_numbers::Verdict::kMore;
      return has_letter ? kStopSearch : 0;
    };
    return ForEachChild(instance_.data.tree->Tree(), postcode, stop_at_letter) == kStopSearch;
  }

  bool IsNameElsewhere(const SLGMapEntry& slip, uint16_t object) {
    LL2Data& record = instance_.data.finders->step_record;
    bool is_elsewhere = false;
    for (const Step& step : steps_) {
      // The object may differ from that of the slip, as when words taken for a street are looked
      // for as a place.
      const auto entry = std::ranges::find_if(step.map, [&](const SLGMapEntry& mapped) {
        return mapped.token == slip.token && mapped.element.object == object;
      });
      // The order matters: the record is loaded before the two checks that read it. Places need
      // not agree for a postcode. Once the best match is known to have the right postcode, a step
      // without its own right one is no rival.
      if (entry == step.map.end() || !TakesAsMuch(step, *entry, slip) ||
          (object != datafiles::kPostcode && !SharesPlaces(step)) ||
          instance_.data.tree->GetDataAt(step.position, &record) != 0 ||
          (speaks_by_postcode_ && !HasRightPostcode(record, step.map)) ||
          !IsExact(record, step.map, *entry)) {
        continue;
      }
      // Another postcode on the same street is mostly a slip, so the houses there decide, and this
      // answer replaces what earlier steps said. The record is not needed after this, as the call
      // overwrites it.
      if (object == datafiles::kPostcode && IsOnStreetOfBest(record))
        return HasHouseWithLetter(step.position);
      // No early end here, since a later step on the street of the best match may still decide
      // otherwise for a postcode.
      is_elsewhere = true;
    }
    return is_elsewhere;
  }

  // The stages end at a sure address, and need not have met the street that was typed. "Burgstraße"
  // is no slip for Bergstraße even where only another town has one: the data may lack it here. But
  // a postcode that is the street's own leaves only those of its town.
  bool IsNameOfOtherStreet(const SLGMapEntry& slip) {
    const Dictionaries* dictionaries = instance_.data.finders->dictionaries.get();
    if (dictionaries == nullptr || dictionaries->main == nullptr) return false;
    constexpr dictionary::FilterElement kStreets[] = {{datafiles::kStreet}},
                                        kPlaces[] = {{datafiles::kPlace}};
    const std::string typed(TypedInFormsOfData(TermOf(best_.data, best_.map, slip)));
    const std::string_view town = SmallestPlace();
    const BKSSearchTerm terms[] = {{.text = typed, .filter = kStreets},
                                   {.text = town, .filter = kPlaces}};
    // The street stands first in the terms, so that the search can take it alone or together with
    // the town.
    const bool is_in_town = !town.empty() && instance_.options.Country().postcode_is_a_street &&
                            HasRightPostcode(best_.data, best_.map);

    LL2Data& record = instance_.data.finders->step_record;
    bool is_there = false;
    SLGSetBrenvikDeadline(instance_);
    const KXStatus status =
        SearchDictionary(instance_, *dictionaries->main, std::span(terms).first(is_in_town ? 2 : 1),
                         0, [&](const BKSMatchReport& hit) {
                           // The hit's record is tested against the typed words as the best match
                           // maps them. A hit that can't be loaded is passed over.
                           is_there = instance_.data.tree->GetDataAt(hit.position, &record) == 0 &&
                                      IsExact(record, best_.map, slip);
                           return is_there ? kSearchComplete : 0;
                         });
    // A search that fails counts as finding another street, so the doubt remains.
    return status != 0 || is_there;
  }

  // Takes the last level of the place as the smallest, and the first name of its first tag. Empty
  // if there is none, and the search then goes without a town.
  std::string_view SmallestPlace() const {
    const LL2Object* places = best_.data.FindObject(datafiles::kPlace);
    if (places == nullptr || places->levels.empty() || places->levels.back().tags.empty())
      return {};
    return datafiles::FirstName(places->levels.back().tags.front().sTagData);
  }

  bool IsNameOfOtherPlace(const SLGMapEntry& slip) {
    const std::string_view typed = TypedInFormsOfData(TermOf(best_.data, best_.map, slip));
    std::span<const TIXStageResult> places;
    // What can't be looked up may be another place.
    if (SLGTypedownIndexSearch(instance_, typed, &places) != 0) return true;

    // One exact place that belongs to the best match settles it with no, however many others share
    // the name. With no exact place at all the answer is no, too.
    bool is_elsewhere = false;
    for (const TIXStageResult& place : places) {
      if (!place.exact) continue;
      const auto is_own = [&](const TIXDataObject& object) { return IsOwnPlace(slip, object); };
      if (std::ranges::any_of(place.objects, is_own)) return false;
      is_elsewhere = true;
    }
    return is_elsewhere;
  }

  // The town Sligo lies in Co. Sligo, so who types it for the county means no other place.
  bool IsOwnPlace(const SLGMapEntry& slip, const TIXDataObject& place) const {
    // Moves the shared tree to the place, as the chain is read from where the tree stands. If
    // either step fails, the place counts as not the match's own.
    const LL2Object* own = best_.data.FindObject(datafiles::kPlace);
    std::span<const uint32_t> chain;
    if (own == nullptr || instance_.data.tree->SetPosition(place.position) != 0 ||
        instance_.data.tree->Chain(&chain) != 0) {
      return false;
    }
    // Either the place is one of the match's own, or it lies within the one at the level that was
    // typed: for Sligo typed as the county, the chain of the town holds the position of Co. Sligo.
    return std::ranges::any_of(own->levels, [&](const LL2Level& level) {
      return level.dwPos == place.position ||
             (level.number == slip.element.level && std::ranges::count(chain, level.dwPos) > 0);
    });
  }

  SLGInstance& instance_;
  // Refers to the instance's own match, as the steps do, so neither may change while the questions
  // are answered.
  const SLGMatch& best_;
  const datafiles::ReusedList<Step>& steps_;
  bool speaks_by_postcode_ = false;  // for the best match
};

}  // namespace

// Here the postcode flag stays false, so steps count whether or not their postcode is right.
bool SLGBestHasOtherName(SLGInstance& instance) { return OtherNames(instance).Exist(); }

// Gives the bit of the object whose name points elsewhere, street or place, or 0 if none does.
uint32_t SLGBestIsInOtherStreet(SLGInstance& instance) {
  return OtherNames(instance).MissedForNumberAlone();
}

}  // namespace matching
