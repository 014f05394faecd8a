/*
 * Chooses which tokens of the input are offered to the dictionary, and searches with them at each
 * stage. SLGCountryAUSSelectTerms has to run first: it leaves term_stages and
 * has_street_descriptor on the tokens and the typed elements in search.set_aside.
 * SLGCountryAUSDictionarySearch then reads these at every stage and builds a fresh list of terms.
 * The choice of tokens stays the same throughout, while the distance and the filter of a term
 * depend on the running stage.
 */
#include "engine/verification/matching/rules/australia/australia.h"

#include <algorithm>

#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/stages/dictionary_stage.h"
#include "engine/verification/matching/core/stages/dictionary_terms.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "kernel/error.h"

namespace matching::australia {
namespace {

using datafiles::kOrganisation, datafiles::kPlace, datafiles::kPoBox, datafiles::kPostcode,
    datafiles::kPremise, datafiles::kStreet;

constexpr uint32_t kEveryStage = ~uint32_t{0};
// Bits 0 to 12 of request.box_types are read; a higher bit would go unnoticed.
constexpr uint16_t kBoxTypes = 13;

bool IsRecognisedPostcode(const SLGToken& token) {
  return token.postcode == PostcodeMark::kRecognised;
}

// A box must be the only finding for the token, whereas a recognised postcode may have other
// findings beside it.
bool IsKnownBoxOrPostcode(const SLGToken& token) {
  return token.determined.IsOnly(kPoBox) ||
         (IsRecognisedPostcode(token) && token.determined.Has(kPostcode));
}

// The dictionary has no house numbers.
bool HasWordToLookUp(const SLGToken& token) {
  // A token such as "2998" has digits and no letters, so only its mark as a recognised postcode
  // lets it in.
  return !SLHHasDigit(token.term_text) || SLGTextHasTwoLetters(token.term_text) ||
         (IsRecognisedPostcode(token) && token.MayBe(kPostcode)) || token.IsOnly(kPoBox);
}

// Null when no token passes. The result points into the span itself, so callers can tell the order
// of two tokens by comparing their addresses.
template <typename Test>
SLGToken* LastToken(std::span<SLGToken> tokens, Test test) {
  const auto found = std::find_if(tokens.rbegin(), tokens.rend(), test);
  return found != tokens.rend() ? &*found : nullptr;
}

// The last that the caller's layout calls a premise, or a firm behind it.
const SLGToken* LastPremiseOfLayout(std::span<SLGToken> tokens) {
  const auto is_premise = [](const SLGToken& token) { return token.user.Has(kPremise); };
  // A firm alone sets no boundary; the null then makes SLGCountryAUSSelectTerms go by the house
  // number instead.
  if (std::ranges::none_of(tokens, is_premise)) return nullptr;
  return LastToken(tokens, [&](const SLGToken& token) {
    return is_premise(token) || token.user.Has(kOrganisation);
  });
}

const SLGToken* SLGCountryAUSLastPremiseToken(const SLGInstance& instance,
                                              std::span<SLGToken> tokens) {
  // The last token is never taken for the premise. The span must not be empty, as size() - 1 would
  // wrap; SLGCountryAUSSelectTerms has returned by then if no token may be a place or postcode.
  return LastToken(tokens.first(tokens.size() - 1), [&](const SLGToken& token) {
    return !token.IsPostcode() && !token.IsOnly(kPoBox) &&
           SLGTextHasPremiseToken(instance, token.term_text);
  });
}

bool IsTermByLayout(const SLGToken& token, const SLGToken& premise) {
  if (&token > &premise) return true;
  // The boundary token itself counts only if the layout also gives it a kind other than premise or
  // firm.
  if (&token == &premise) return (token.user.mask & ~ObjectBits(kPremise, kOrganisation)) != 0;
  // Before the boundary, a label is enough unless it says premise, in which case the token must be
  // a recognised postcode.
  const bool is_named =
      token.user.Has(kPremise) ? IsRecognisedPostcode(token) : token.user.mask != 0;
  return is_named || IsKnownBoxOrPostcode(token);
}

bool IsTermByNumber(const SLGInstance& instance, const SLGToken& token, const SLGToken* number,
                    bool has_street) {
  // Without a house number there is no boundary, and every token with a word in it is taken.
  if (number == nullptr || &token > number) return HasWordToLookUp(token);
  const bool has_descriptor = SLGTextHasStreetDescriptor(instance, token.filtered_text);
  // "14 High Street" is number and street in one token, and is taken for its descriptor. If no
  // token has a descriptor, the one with the number is taken too, as it may hold the street.
  if (&token == number) return has_descriptor || !has_street;
  return token.user.mask != 0 || IsKnownBoxOrPostcode(token) ||
         (token.determined.mask != 0 && has_descriptor);
}

// The rule test V asks which kinds of element the input is known to hold.
void SetAsideTypedElements(SLGInstance& instance, bool has_street) {
  settings::ElementList& typed = instance.search.set_aside;
  if (has_street) kernel::InsertElement(typed, "S11"_element);
  for (uint16_t type = 0; type < kBoxTypes; ++type) {
    // With box_types 5, bits 0 and 2 are set, so two elements are added, ending in 0 and 2.
    if ((instance.request.box_types >> type & 1) != 0)
      kernel::InsertElement(typed, {kPoBox, 0, type});
  }
}

// A state's code is too short to forgive anything.
bool CanOnlyBeState(const SLGToken& token) {
  constexpr size_t kShortestName = 4;
  const auto is_state = [](const DDFElementCode& item) { return item.level == 0; };
  const auto& determined = token.determined.items;
  if (token.determined.IsOnly(kPlace) && determined.size() == 1 && is_state(determined[0])) {
    return true;
  }
  const auto& user = token.user.items;
  // "NSW" has three characters and passes by its length. "Victoria", labelled as either state name
  // or code, has two items and eight characters, and so keeps the tolerance of a place.
  return token.user.IsOnly(kPlace) && std::ranges::all_of(user, is_state) &&
         ((user.size() == 1 && user[0].tag == 0) || token.term_text.size() < kShortestName);
}

// The order of the tests matters. A place gets its distance of 2 at every stage, even the exact
// one, but a token with a street descriptor is judged as a street though it may be a place: 0
// before the tolerant stage, then 2, or 1 with Certification.
uint16_t SLGCountryAUSEditDistance(const SLGInstance& instance, const SLGToken& token) {
  constexpr uint16_t kOfPlace = 2;
  const bool is_tolerant = instance.search.stage == AusStage::kTolerant;
  if (token.IsPostcode()) return 0;
  if (token.IsOnly(kPoBox)) return is_tolerant ? 1 : 0;
  if (token.MayBe(kPlace) && !token.has_street_descriptor) {
    return CanOnlyBeState(token) ? 0 : kOfPlace;
  }
  if (!is_tolerant) return 0;
  return instance.options.Certification ? 1 : 2;
}

// The first source that applies decides alone: the caller's layout, then the postcode, then the
// box, and only then whatever else was determined.
void SLGCountryAUSTermFilter(const SLGInstance& instance, const SLGToken& token, TermParts& term) {
  const auto add_all = [&](std::span<const DDFElementCode> items) {
    for (const DDFElementCode& item : items) term.AddToFilter(item);
  };
  if (!token.user.items.empty()) return add_all(token.user.items);
  if (token.IsPostcode()) return add_all(instance.options.elements.postcode);
  if (token.determined.IsOnly(kPoBox)) return add_all(token.determined.items);

  if (token.determined.Has(kStreet)) term.AddToFilter("S11"_element);
  // Without a street, the words may be the name of a house or firm.
  const bool may_name_house = instance.search.stage == AusStage::kTolerant &&
                              instance.request.box_types == 0 && !SLHHasDigit(token.term_text) &&
                              !DDFElementInList(instance.search.set_aside, "S11"_element);
  // Street items are not copied, as S11 stands for them all; a postcode or box found beside other
  // kinds is left out.
  for (const DDFElementCode& item : token.determined.items) {
    const bool is_house = item.object == kPremise || item.object == kOrganisation;
    if (item.object == kPlace || (is_house && may_name_house)) term.AddToFilter(item);
  }
}

}  // namespace
}  // namespace matching::australia

bool SLGCountryAUSSelectTerms(SLGInstance& instance) {
  using namespace matching::australia;
  if (!matching::HasPlaceToken(instance)) return false;
  const std::span<SLGToken> tokens = instance.request.tokens;
  bool has_street = false;
  // This pass must be complete before the next one, since a descriptor in a late token changes how
  // IsTermByNumber treats an earlier one.
  for (SLGToken& token : tokens) {
    token.has_street_descriptor =
        token.MayBe(kStreet) && SLGTextHasStreetDescriptor(instance, token.filtered_text);
    has_street |= token.has_street_descriptor;
  }
  SetAsideTypedElements(instance, has_street);

  const SLGToken* premise = LastPremiseOfLayout(tokens);
  const SLGToken* number = SLGCountryAUSLastPremiseToken(instance, tokens);
  const SLGToken* postcode = LastToken(tokens, IsRecognisedPostcode);
  for (SLGToken& token : tokens) {
    const bool is_chosen = premise != nullptr ? IsTermByLayout(token, *premise)
                                              : IsTermByNumber(instance, token, number, has_street);
    const bool is_house =
        token.user.Has(kPremise) && SLGTextHasPremiseToken(instance, token.filtered_text);
    // The last recognised postcode is a term even when it stands before the premise. Being a house
    // overrides both reasons for taking a token.
    token.term_stages = (is_chosen || &token == postcode) && !is_house ? kEveryStage : 0;
  }
  return true;
}

KXStatus SLGCountryAUSDictionarySearch(SLGInstance& instance) {
  using namespace matching;
  constexpr uint32_t kChosen = PlaceStatus::kPlaceChosen | PlaceStatus::kPostcodeChosen;
  SearchState& search = instance.search;
  search.phase = Phase::kDictionary;

  // The list belongs to the dictionaries and is reused by each stage, so the terms of the stage
  // before must go first.
  auto& terms = instance.data.finders->dictionaries->term_parts;
  terms.Clear();
  for (const SLGToken& token : instance.request.tokens) {
    if (!token.IsTermOf(search.stage)) continue;
    KXAllocating what("SLG: Out of memory allocating Brenvik search terms");
    TermParts& term = terms.Add();
    term.text = token.term_text;
    term.distance = australia::SLGCountryAUSEditDistance(instance, token);
    australia::SLGCountryAUSTermFilter(instance, token, term);
    if ((token.place_status & kChosen) != 0) UsePlacePositions(token, term);
  }
  if (terms.empty()) return 0;

  SLGSetBrenvikDeadline(instance);
  AnnounceTerms(instance, terms);
  // One term alone is announced but not searched for; the stage then ends without hits and without
  // an error.
  if (terms.size() < 2 || search.stopped) return 0;
  // Must be noted before the search adds its steps: if 7 are there already, those of this stage
  // begin at index 7.
  search.first_pending_step = search.steps.size();
  RETURN_IF_ERROR(
      SearchWithTermParts(instance, AllowedMissingTerms(instance, {.all = terms.size()})));
  return LookBelowAllHits(instance);
}
