#include "engine/verification/matching/core/stages/dictionary_stage.h"

#include <algorithm>

#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/stages/dictionary_terms.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/descent/steps.h"
#include "engine/verification/matching/scoring/descent/tree_points.h"
#include "engine/verification/matching/scoring/elements/element_score.h"

namespace matching {
namespace {

// With the option "i", looks below the steps that a hit has just added.
KXStatus LookBelowNewSteps(SLGInstance& instance) {
  SearchState& search = instance.search;
  if (!instance.CurrentStage().engine.immediate) return 0;
  while (search.first_pending_step < search.steps.size() && !search.stopped) {
    RETURN_IF_ERROR(SLGScoreStreetCandidate(instance, search.first_pending_step++));
    if (search.aus.no_result || SLGIsSearchComplete(instance)) return kSearchComplete;
    RETURN_IF_ERROR(SLGBrenvikDeadlinePassed(instance));
  }
  return 0;
}

bool HitCounts(SLGInstance& instance, const BKSMatchReport& hit, uint16_t missing_terms) {
  if (std::vector<AgreedPlace>& places = instance.search.agreed_places; !places.empty()) {
    if (!hit.terms.front().TookPart()) return false;
    for (AgreedPlace& place : places) {
      place.matched |= place.range.start == hit.terms.front().range_start;
    }
  }
  const auto found = std::ranges::count_if(hit.terms, &BKSTermMatch::TookPart);
  return hit.terms.size() - found <= missing_terms;
}

KXStatus SLGBrenvikStageHit(SLGInstance& instance, BKSMatchReport& hit, uint16_t missing_terms) {
  if (!HitCounts(instance, hit, missing_terms)) return 0;

  const SLGStageEngine& engine = instance.CurrentStage().engine;
  const PointScoring scoring{.street_exact_objects = kStreetObjects};
  if (instance.trace.On()) instance.trace.Print("\nBrenvik returned: %u\n", hit.position);
  RETURN_IF_ERROR(SLGScoreTreePoints(instance, hit.position, scoring));
  RETURN_IF_ERROR(LookBelowNewSteps(instance));

  if (engine.parents && !instance.search.stopped) {
    instance.trace.Tell("\n[Considering Brenvik match parents]\n");
    RETURN_IF_ERROR(SLGScoreParentPosition(instance, hit.position, scoring, false));
    RETURN_IF_ERROR(LookBelowNewSteps(instance));
  }
  hit.accepted = engine.consider_all ? 0 : 1;
  return instance.search.stopped ? kSearchComplete : 0;
}

// The agreed places of these tokens make one term, in the tokens' stead.
void AddAgreedPlacesTerm(const SearchState& search, uint32_t tokens, TermParts& term) {
  term.flags = dictionary::kOwnPositions;
  std::vector<dictionary::Interval>& list = term.lists.emplace_back();
  for (const AgreedPlace& place : search.agreed_places) {
    if (place.tokens == tokens) list.push_back({place.range.start, place.range.end});
  }
}

// One search of the dictionary. *enough_terms is false when there were too few to try.
KXStatus SearchWithTerms(SLGInstance& instance, std::optional<uint32_t> agreed_tokens,
                         bool* enough_terms) {
  Dictionaries& dictionaries = *instance.data.finders->dictionaries;
  dictionaries.term_parts.Clear();
  if (agreed_tokens) {
    AddAgreedPlacesTerm(instance.search, *agreed_tokens, dictionaries.term_parts.Add());
  }
  const TermCounts counts = AddTokenTerms(instance, agreed_tokens.value_or(0));
  *enough_terms = counts.all > 0 && counts.all >= instance.CurrentStage().MinTerms;
  if (counts.all == 0) return 0;

  if (instance.options.Country().villages_are_addresses) {
    dictionaries.term_parts.front().flags |= dictionary::kPlacesAlone;
  }
  SLGSetBrenvikDeadline(instance);
  AnnounceTerms(instance, dictionaries.term_parts);
  if (!*enough_terms && instance.trace.On()) {
    instance.trace.Write("Not enough terms for this search stage\n");
  }
  if (!*enough_terms || instance.search.stopped) return 0;
  return SearchWithTermParts(instance, AllowedMissingTerms(instance, counts));
}

KXStatus SearchInPasses(SLGInstance& instance) {
  const std::vector<AgreedPlace>& places = instance.search.agreed_places;
  bool enough_terms = true;
  if (places.empty()) return SearchWithTerms(instance, std::nullopt, &enough_terms);

  // A pass for each set of tokens that agree on some place.
  for (auto place = places.begin(); place != places.end() && enough_terms; ++place) {
    if (std::ranges::find(places, place->tokens, &AgreedPlace::tokens) != place) continue;
    RETURN_IF_ERROR(SearchWithTerms(instance, place->tokens, &enough_terms));
  }
  return 0;
}

}  // namespace

bool HasPlaceToken(const SLGInstance& instance) {
  const std::span<const SLGToken> tokens = instance.request.tokens;
  if (instance.options.Country().is_one_city || instance.options.Country().places_decide)
    return true;
  if (tokens.empty()) return false;
  // The first token is the street, unless something says otherwise.
  if (tokens.front().user.Has(datafiles::kPlace) || tokens.front().IsPostcode()) return true;
  return std::ranges::any_of(tokens.subspan(1), [](const SLGToken& token) {
    return token.MayBe(datafiles::kPlace) || token.MayBe(datafiles::kPostcode);
  });
}

KXStatus SearchWithTermParts(SLGInstance& instance, uint16_t missing_terms) {
  Dictionaries& dictionaries = *instance.data.finders->dictionaries;
  SLGClearRetainedScores(instance);
  dictionaries.terms.clear();
  for (const TermParts& term : dictionaries.term_parts) dictionaries.terms.push_back(term.View());
  return SearchDictionary(instance, *dictionaries.main, dictionaries.terms, missing_terms,
                          [&instance, missing_terms](BKSMatchReport& hit) {
                            return SLGBrenvikStageHit(instance, hit, missing_terms);
                          });
}

KXStatus LookBelowAllHits(SLGInstance& instance) {
  if (instance.search.stopped || instance.CurrentStage().engine.immediate) return 0;
  if (instance.trace.On()) {
    instance.trace.Write("\n\nBrenvik searching complete, processing step matches...\n\n");
  }
  SLGReduceStreetPermutations(instance, true);
  return SLGScoreStreetPermutations(instance);
}

}  // namespace matching

KXStatus SLGBrenvikSearch(SLGInstance& instance) {
  if (!matching::HasPlaceToken(instance)) return matching::kNoPlaceToken;
  matching::SearchState& search = instance.search;
  search.first_pending_step = search.steps.size();
  RETURN_IF_ERROR(matching::SearchInPasses(instance));
  return matching::LookBelowAllHits(instance);
}
