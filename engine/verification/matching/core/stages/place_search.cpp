/*
 * Looks up tokens one by one in the places dictionary and keeps what it finds on the tokens
 * themselves. SLGBuiltInBrenvikSearch picks the country's row, builds one filter from its elements
 * and walks the tokens from the last to the first. Each hit sets bits in the token's place_status
 * and adds its range to a group by object and level. When the walk is done, ChooseAgreeingPlaces
 * hands these groups to the comparing functions. Status and groups stay on the tokens between
 * searches, so a later search sees what an earlier one has chosen.
 */
#include "engine/verification/matching/core/stages/place_search.h"

#include <algorithm>

#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/stages/best_places.h"
#include "engine/verification/matching/core/stages/dictionaries.h"
#include "engine/verification/matching/core/text/term_texts.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "kernel/text/characters.h"

namespace matching {
namespace {

constexpr DDFElementCode kStateElement = "L11"_element, kStateNameElement = "L12"_element;

const PlaceSearchRow* SLGFindBuiltInVariant(DataSetKind kind, PlaceSearch search) {
  for (const PlaceSearchRow& row : RulesOfCountry(kind).PlaceSearches()) {
    if (row.search == search) return &row;
  }
  return nullptr;
}

// NSW is one letter from many things.
bool IsStateCode(const SLGToken& token) {
  // Two ways lead to a state code: the state is the one thing determined for the token, or the
  // user gave the token as a place and nothing else, with the state first. In the second case a
  // name such as "Victoria", with 8 letters, is too long to count as a code.
  constexpr size_t kLongestCode = 3;
  const auto starts_with_state = [](const TokenItems& own) {
    return !own.items.empty() && kernel::ElementsAgree(own.items.front(), kStateElement);
  };
  return (token.determined.items.size() == 1 && starts_with_state(token.determined)) ||
         (token.user.IsOnly(datafiles::kPlace) && starts_with_state(token.user) &&
          token.term_text.size() <= kLongestCode);
}

void SetPlaceDistance(const Options& options, const PlaceSearchRow& row, const SLGToken& token,
                      BKSSearchTerm& term) {
  // A code is so short that one changed letter makes another word, so it gets no tolerance at all.
  term.max_differences = row.states_have_codes && IsStateCode(token) ? 0 : row.place_distance;
  if (!options.PlacesDecide()) return;

  // French communes differ so little that the longer names get their near neighbours at once.
  const auto letters = std::ranges::count_if(token.filtered_text, kernel::IsAnyLetter);
  // These values replace the row's distance, also the 0 for a state code. With 5 letters,
  // max_differences is 1 and differences 0; with 7 letters they are 2 and 1, and from 8 letters
  // both are 2. Digits and spaces do not count towards the length.
  term.max_differences = letters <= 3 ? 0 : letters <= 5 ? 1 : 2;
  term.differences = letters <= 5 ? 0 : letters <= 7 ? 1 : 2;
}

void SLGBuiltInHit(const PlaceSearchRow& row, const BKSTermMatch& hit, SLGToken& token) {
  if (hit.object == datafiles::kPostcode) {
    // Bits are added and none is taken away, so a token that hits both a postcode and a place
    // carries both marks.
    token.place_status |= PlaceStatus::kPostcodeHit;
  } else if (hit.object == datafiles::kPlace) {
    token.place_status |= PlaceStatus::kPlaceHit;
    // Level 0 is the widest level, which is the state where states have codes.
    if (row.states_have_codes && hit.level == 0) {
      token.place_status |= PlaceStatus::kState;
    }
  }
  if (row.search == PlaceSearch::kLocalitiesNotNeeded)
    token.place_status |= PlaceStatus::kLocalityNotNeeded;
  if (row.search == PlaceSearch::kBordering) token.place_status |= PlaceStatus::kBordering;
  SLGAddDataInfo(token, hit.object, hit.level, {hit.range_start, hit.range_end});
}

bool TakesPartIn(const PlaceSearchRow& row, const SLGToken& token) {
  constexpr uint32_t kChosen = PlaceStatus::kPlaceChosen | PlaceStatus::kPostcodeChosen;
  // A token that an earlier search has chosen as place or postcode is left out, which keeps that
  // choice as it is.
  const bool may_be_element = std::ranges::any_of(
      row.elements, [&](const DDFElementCode& element) { return token.MayBe(element.object); });
  return may_be_element && (token.place_status & kChosen) == 0 &&
         (token.MayBe(datafiles::kPlace) || token.IsPostcode());
}

KXStatus SearchPlaceToken(SLGInstance& instance, const PlaceSearchRow& row, const TermParts& parts,
                          SLGToken& token) {
  const auto has_group = [&](const DDFElementCode& element) {
    return SLGFindDataGroup(token, element.object, element.level) != nullptr;
  };
  // Groups from an earlier search under the same elements would mix with the bordering finds. They
  // go before TakesPartIn is asked, so tokens that are then passed over lose theirs too.
  if (row.search == PlaceSearch::kBordering && std::ranges::any_of(row.elements, has_group)) {
    SLGClearDataGroups(token);
  }
  if (!TakesPartIn(row, token)) return 0;

  BKSSearchTerm term = parts.View();
  term.text = SLGTextStripLeadingNear(token.term_text);
  // A token that cannot be a place keeps the tolerance that the shared parts give.
  if (token.MayBe(datafiles::kPlace)) SetPlaceDistance(instance.options, row, token, term);
  const auto on_hit = [&](BKSMatchReport& hit) {
    hit.accepted = 1;
    // One term is searched at a time, so the front term of a hit is this token's.
    SLGBuiltInHit(row, hit.terms.front(), token);
    return 0;
  };
  RETURN_IF_ERROR(SearchDictionary(instance, *instance.data.finders->dictionaries->places,
                                   {&term, 1}, 0, std::ref(on_hit)));

  // One token with a state is enough: the elements are set aside for the whole search, not for
  // this token.
  if ((token.place_status & PlaceStatus::kState) != 0) {
    kernel::InsertElement(instance.search.set_aside, kStateElement);
    kernel::InsertElement(instance.search.set_aside, kStateNameElement);
  }
  return 0;
}

KXStatus ChooseBestPlaces(SLGInstance& instance) {
  SLGScoreFindBestPlacePositions(instance);
  for (const AgreedPlace& place : instance.search.agreed_places) {
    RETURN_IF_ERROR(
        SLGPartialAddPosition(instance, ObjectBit(datafiles::kPlace), place.range.start));
  }
  return 0;
}

KXStatus ChooseAgreeingPlaces(SLGInstance& instance, const PlaceSearchRow& row) {
  const bool is_bordering = row.search == PlaceSearch::kBordering;
  // The postcode is compared first, in ordinary and bordering searches alike. A bordering search
  // ends after that, as its finds are neighbours and not places within places.
  if (row.levels.beside_postcode && DDFElementInList(row.elements, {datafiles::kPostcode})) {
    const auto distance = is_bordering ? std::optional(row.place_distance) : std::nullopt;
    RETURN_IF_ERROR(SLGBuiltInPostcodePlace(instance, *row.levels.beside_postcode, distance));
  }
  if (is_bordering) return 0;
  if (instance.options.PlacesDecide()) return ChooseBestPlaces(instance);

  bool handled = false;
  RETURN_IF_ERROR(SLGBuiltInSinglePlace(instance, row.levels, &handled));
  return handled ? 0 : SLGBuiltInPlaceLevels(instance, row.levels);
}

}  // namespace
}  // namespace matching

bool SLGKindHasBuiltIn(DataSetKind kind) {
  // Tells whether the country has a row for kPlaces. The dictionary may still be absent, and then
  // the search does nothing.
  return matching::SLGFindBuiltInVariant(kind, matching::PlaceSearch::kPlaces) != nullptr;
}

KXStatus SLGBuiltInBrenvikSearch(SLGInstance& instance, matching::PlaceSearch search) {
  const matching::PlaceSearchRow* row =
      matching::SLGFindBuiltInVariant(instance.options.kind, search);
  matching::Dictionaries& dictionaries = *instance.data.finders->dictionaries;
  if (row == nullptr || dictionaries.places == nullptr) return 0;

  // The parts belong to the dictionaries and outlast this call, so those of the previous search
  // must go before the new filter is added.
  dictionaries.term_parts.Clear();
  matching::TermParts& parts = dictionaries.term_parts.Add();
  for (const DDFElementCode& element : row->elements) parts.AddToFilter(element);
  SLGSetBrenvikDeadline(instance);

  matching::Tokens& tokens = instance.request.tokens;
  const bool first_is_street =
      row->first_of_two_is_street && tokens.size() == 2 && tokens.front().user.mask == 0;
  // With a street first, index 1 is searched and index 0 is not; otherwise the walk goes down to
  // 0. An empty list ends at once.
  for (size_t index = tokens.size(); index-- > (first_is_street ? 1 : 0);) {
    RETURN_IF_ERROR(matching::SearchPlaceToken(instance, *row, parts, tokens[index]));
  }
  return matching::ChooseAgreeingPlaces(instance, *row);
}
