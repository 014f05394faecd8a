/*
 * Sums up how a search ended: one status for all matches together and a word score for each.
 * SLGResultMarkPlaceOnly changes the partial flags from which StatusOfMatches reads, so it has to
 * run before SLGResultSetMatchStatus for its marks to count. The word score is an average over the
 * units of the input, which CountUnits adds up token by token in the match itself. Other steps
 * call SLGResultWordScore again when they need a fresh score.
 */
#include "engine/verification/matching/rules/results/results.h"

#include <algorithm>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"

namespace matching {
namespace {

using protocol::ResultStatus;

bool HoldsOnlyPlaces(const SLGMatch& match) {
  constexpr uint32_t kBelowPlaces = ObjectBits(datafiles::kPremise, datafiles::kOrganisation,
                                               datafiles::kStreet, datafiles::kPoBox);
  // A record with nothing but a postcode passes as well, since only objects below the places are
  // ruled out.
  return match.HasRecord() && (SLGElementObjectBits(match.data) & kBelowPlaces) == 0;
}

ResultStatus StatusOfLevel(uint32_t match_flags) {
  // The lowest level wins: with both the premise and the street flag set, the status is
  // kPremisePartial.
  if ((match_flags & MatchFlags::kPremisePartial) != 0) return ResultStatus::kPremisePartial;
  if ((match_flags & MatchFlags::kStreetPartial) != 0) return ResultStatus::kStreetPartial;
  return (match_flags & MatchFlags::kPlacePartial) != 0 ? ResultStatus::kSeveral
                                                        : ResultStatus::kNone;
}

ResultStatus StatusOfMatches(const SLGInstance& instance) {
  static constexpr DDFElementCode kStreetAndTown[] = {"S11"_element, "L11"_element, "C11"_element};
  const SearchState& search = instance.search;
  const SLGMatch& best = search.best;
  const CountryTraits& country = instance.options.Country();
  if (!best.HasRecord()) return ResultStatus::kNone;

  if (!search.alternatives.empty()) {
    const auto agrees = [&](const SLGMatch& other) {
      return SLGCompareLevelsFor(best.data, other.data, kStreetAndTown);
    };
    // In such countries one alternative with another street or town is enough to leave the search
    // without a status.
    if (country.equals_share_a_street && !std::ranges::all_of(search.alternatives, agrees))
      return ResultStatus::kNone;
    // Several matches that are partial at the place only give kNone here, because that flag is
    // masked out.
    return StatusOfLevel(best.match_flags & ~MatchFlags::kPlacePartial);
  }
  bool is_range = false, has_member = false;
  // A run counts as an address only once one of its members has been chosen.
  const bool is_address =
      SLGIsPositionRangeMember(best.data, search.best_position, &is_range, &has_member) &&
      (!is_range || has_member);
  if (is_address)
    return country.buildings_are_addresses
               ? StatusOfLevel(best.match_flags & MatchFlags::kPremisePartial)
               : ResultStatus::kNone;
  // A caller who asks for flattening gets no status for a partial place.
  return StatusOfLevel(best.match_flags &
                       ~(instance.request.flatten ? MatchFlags::kPlacePartial : 0));
}

// Counts the units of one token from an offset on.
void CountUnits(const SLGToken& token, size_t number, size_t from, SLGMatch& match) {
  uint32_t unmatched = 0;  // units since the last one that matched
  bool says_something = false;
  // Closes a stretch of unmatched units. It counts only if some unit in it starts with a letter or
  // digit: a lone "-" adds nothing, while "-" followed by "Old" adds 2. Matched units end a
  // stretch, and so does the end of the token.
  const auto end_stretch = [&] {
    if (says_something) match.word_count += unmatched;
    unmatched = 0;
    says_something = false;
  };
  for (const InputUnit& unit : token.units.units) {
    const uint8_t start = unit.characters.first;
    if (start < from) continue;
    const auto entry = std::ranges::find_if(match.map, [&](const SLGMapEntry& mapped) {
      return mapped.token == number && mapped.characters.first <= start &&
             start <= mapped.characters.last;
    });
    if (entry == match.map.end()) {
      ++unmatched;
      says_something = says_something || IsAlnum(CharAt(token.text, start));
      continue;
    }
    end_stretch();
    ++match.word_count;
    // Each unit adds the full score of its entry, so an entry weighs as much as it has units.
    match.word_score_sum += entry->score;
  }
  end_stretch();
}

}  // namespace
}  // namespace matching

void SLGResultMarkPlaceOnly(SLGInstance& instance) {
  instance.search.ForEachMatch([](SLGMatch& match) {
    // Matches that are already partial keep their own level.
    if (!match.IsWhole() || !matching::HoldsOnlyPlaces(match)) return;
    match.result_flags |= ResultFlags::kPartial;
    match.match_flags |= MatchFlags::kPlacePartial;
  });
}

void SLGResultSetMatchStatus(SLGInstance& instance) {
  matching::SearchState& search = instance.search;
  search.result_status = static_cast<uint16_t>(matching::StatusOfMatches(instance));
  if (instance.options.AreCertifiedElsewhere()) return;
  search.ForEachMatch([&](SLGMatch& match) { SLGResultWordScore(instance, match); });
}

void SLGResultWordScore(const SLGInstance& instance, SLGMatch& match) {
  if (match.map.empty()) return;
  // Sorting makes front() the entry that was typed first, on which the starting point below
  // depends. A match without a map has returned before this and keeps the score it had.
  SLGSortMap(match.map);
  const bool from_first_entry =
      match.IsPartial() || instance.request.search_mode == matching::SearchMode::kEnhanced;
  const SLGMapEntry& first = match.map.front();
  const matching::Tokens& tokens = instance.request.tokens;

  match.word_score_sum = match.word_count = 0;
  // If a partial match has its first entry in token 1 from character 4 on, token 0 is skipped,
  // token 1 counts from character 4, and token 2 counts in full.
  for (size_t number = from_first_entry ? first.token : 0; number < tokens.size(); ++number) {
    matching::CountUnits(tokens[number], number,
                         from_first_entry && number == first.token ? first.characters.first : 0,
                         match);
  }
  // Whole-number division: "Old High Street" with "Old" unmatched and the two other units at 100
  // gives 200 / 3 = 66.
  match.word_score =
      match.word_count == 0 ? 0 : static_cast<uint16_t>(match.word_score_sum / match.word_count);
}
