// The end of a pass: hits that gave nothing so far get their turn, and the results are freed of
// repeats, ordered, cut to the limit and told which typed words they leave over.
#include <algorithm>
#include <tuple>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/framework/base/address_questions.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "engine/typing/sagora/engine/instance.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

using namespace datafiles;

constexpr size_t kMostUnmatchedWords = 3;

// --- Hits that are left.

KXStatus TQEScanHits(Search& search) {
  const bool had_results = !search.results.empty();
  uint16_t best = had_results ? 0 : search.pass.hits.front().term_score;
  for (const TQEMatch& result : search.results) best = std::max(best, result.term_score);
  auto is_worse = [&](const TQEDictHit& hit) {
    if (had_results && search.profile.unmatched_info) return false;
    if (hit.term_score != best) return hit.term_score < best;
    return had_results && (hit.variant_count > 0 || search.most_matched_items > 0);
  };
  for (TQEDictHit& hit : search.pass.hits) {
    if (search.results.size() >= search.request.match_limit || is_worse(hit)) break;
    RETURN_IF_ERROR(TQESearchAtPosition(search, hit));
  }
  return 0;
}

KXStatus ScanRemainingHits(Search& search) {
  std::vector<TQEDictHit>& hits = search.pass.hits;
  if (search.pass.partial_matches == 0 && search.results.empty()) {
    for (TQEDictHit& hit : hits) {
      if (hit.partial_missed) RETURN_IF_ERROR(TQEScanCandidate(search, hit));
    }
  }
  std::erase_if(hits, [](const TQEDictHit& hit) { return !hit.to_check || !hit.deferred; });
  if (hits.empty()) return 0;
  std::ranges::stable_sort(hits, [](const TQEDictHit& a, const TQEDictHit& b) {
    return std::tie(b.term_score, a.variant_count) < std::tie(a.term_score, b.variant_count);
  });
  return TQEScanHits(search);
}

// --- Order and limit.

// Of the houses of a street the firm or building that was typed comes first.
bool RanksBefore(const TQEMatch& a, const TQEMatch& b) {
  return std::tuple(b.total_score, a.variant_matches, a.names_left_over) <
         std::tuple(a.total_score, b.variant_matches, b.names_left_over);
}

// How little the address has of a line's numbers, each as it was typed.
uint16_t DoubtsAbout(const Search& search, const house_numbers::TypedNumbers& line,
                     const LL2Data& address) {
  using namespace house_numbers;
  const bool names_unit = std::ranges::any_of(line.All(), &Number::IsWithinHouse);
  const bool is_whole = AnswerOfHouse(line, address).verdict == Verdict::kWhole &&
                        (names_unit || !HoldsRole(search.profile, address, kSubPremise));
  return (MayName(line, address) ? 0 : 2) + (is_whole ? 0 : 1);
}

// For "7A High Street" 7A comes before Flat A of number 7, and for "A/7", which may be either, both
// come before number 7 itself.
void LowerOtherNumbers(const Search& search, std::span<TQEMatch> results) {
  using namespace house_numbers;
  const Habits& habits = *search.instance.habits;
  const TypedNumbers line(habits, search.request.line);
  if (line.All().empty() || results.size() < 2) return;
  const std::string other = WithLetterAtHouse(line);
  for (TQEMatch& result : results) {
    if (!HoldsRole(search.profile, result.data, kHouseNumber)) continue;
    uint16_t doubts = DoubtsAbout(search, line, result.data);
    if (!other.empty()) {
      doubts = std::min(doubts, DoubtsAbout(search, {habits, other}, result.data));
    }
    result.average_score -= std::min(result.average_score, doubts);
  }
}

// The members of a run share its position but are different addresses.
auto PlaceOf(const TQEMatch& match) {
  const LL2Range* range = LL2GetRangeOfData(match.data);
  return std::tuple(match.range_position, match.resolved_position,
                    range != nullptr ? ChosenMember(*range) : kNoMember);
}

// Calls visit(element, name) for each name of the address, but not for its state.
template <typename Visit>
void ForEachDisplayedName(const LL2Data& data, Visit visit) {
  ForEachText(data, [&](const DDFElementCode& element, std::string_view text) {
    const bool is_region = element.object == kPlace && element.level == 0;
    AnyName(is_region ? std::string_view() : text, [&](std::string_view name) {
      if (!name.empty()) visit(element, framework::DisplayCopy(name));
      return false;
    });
  });
}

// Whether a text has another at its beginning, and no word goes on there.
bool StartsWithWords(std::string_view text, std::string_view words) {
  const char next = kernel::CharAt(text, words.size());
  return (next == 0 || next == ' ') && kernel::EqualFold(text.substr(0, words.size()), words);
}

// A firm may have been found as what it is, though it was typed like a building, and a town by the
// name of its neighbour; and people leave out the end of a name. The new of "main st new sample" is
// not that of New York.
bool BeginsName(std::string_view typed, const LL2Data& data, bool ends_line = false) {
  if (typed.ends_with('*')) typed.remove_suffix(1);
  bool begins = false;
  ForEachDisplayedName(data, [&](const DDFElementCode& element, const std::string& name) {
    // Of a postcode that is still being typed the first digits are right.
    const bool is_begun = ends_line && element.object == kPostcode && name.starts_with(typed);
    begins |= is_begun || StartsWithWords(name, typed);
  });
  return begins;
}

// What stands behind the name of the town: the rear entrance of "anytown rear entrance".
std::string_view WithoutTown(std::string_view typed, const LL2Data& data) {
  size_t length = 0;
  ForEachDisplayedName(data, [&](const DDFElementCode& element, const std::string& name) {
    const bool is_longer = element.object == kPlace && name.size() > length;
    if (is_longer && StartsWithWords(typed, name)) length = name.size();
  });
  return kernel::Trim(typed.substr(length));
}

// The street and the town, though not the postcode.
bool HasNamesAsTyped(const Search& search, const TQEMatch& match) {
  if (match.has_misspelt_name || !match.lacking.empty()) return false;
  const Block& block = search.blocks[match.block];
  auto is_missing = [&](size_t place, const TQETerm& term) {
    return match.missing_terms.Has(place) && !Has(term, kOnlyPostcode) &&
           !BeginsName(term.text, match.data,
                       place + 1 >= block.terms.size() + block.partial_term.has_value());
  };
  for (size_t i = 0; i < block.terms.size(); ++i) {
    if (is_missing(i, block.terms[i])) return false;
  }
  return !block.partial_term || !is_missing(block.terms.size(), *block.partial_term);
}

// For "18 Walker Court" a Walker Court without that number comes before 18 Walter Crescent.
void LowerOtherStreets(const Search& search, std::span<TQEMatch> results) {
  if (std::ranges::none_of(results, &TQEMatch::has_other_street)) return;
  uint16_t least_total = UINT16_MAX, least_average = UINT16_MAX;
  for (const TQEMatch& result : results) {
    if (!HasNamesAsTyped(search, result)) continue;
    least_total = std::min(least_total, result.total_score);
    least_average = std::min(least_average, result.average_score);
  }
  for (TQEMatch& result : results) {
    if (!result.has_other_street) continue;
    result.total_score = std::min<uint16_t>(result.total_score, least_total - 1);
    result.average_score = std::min<uint16_t>(result.average_score, least_average - 1);
  }
}

bool IsSameStreet(const LL2Data& a, const LL2Data& b) {
  return !AnyText(a, [&](const DDFElementCode& element, std::string_view text) {
    const bool is_name = element.object == kStreet || element.object == kPlace;
    return is_name && ElementName(b, element) != text;
  });
}

// A street may have several postcodes. The part that has the typed house comes before the one whose
// postcode was typed.
void LowerPartsWithoutHouse(const Search& search, std::span<TQEMatch> results) {
  auto has_house = [&](const TQEMatch& result) {
    return HoldsRole(search.profile, result.data, kHouseNumber);
  };
  for (TQEMatch& street : results) {
    if (has_house(street)) continue;
    for (const TQEMatch& other : results) {
      if (!has_house(other) || !IsSameStreet(street.data, other.data)) continue;
      street.total_score = std::min<uint16_t>(street.total_score, other.total_score - 1);
      street.average_score = std::min<uint16_t>(street.average_score, other.average_score - 1);
    }
  }
}

// --- Words that a result leaves over.

// The kinds of term for which the address has no room any more.
uint16_t TakenRoles(const Search& search, const LL2Data& data) {
  if (LL2HasTag(data, {kPoBox}) || HoldsRole(search.profile, data, kSubPremise)) {
    return kHouseNumber | kSubPremise;
  }
  return HoldsRole(search.profile, data, kHouseNumber) ? kHouseNumber : 0;
}

void TQEAddUnmatchedTerms(const Search& search, TQEMatch& result) {
  KXAllocating what("TQE: Unable to allocate unmatched text");
  if (result.first_matched_term == TQEMatch::kNone) return;
  const Block& block = search.blocks[result.block];
  const TQETermList& terms = block.terms;
  const uint16_t taken = TakenRoles(search, result.data);
  size_t words = 0, words_left = 0;  // the second without the house number
  uint16_t group = 0;
  auto is_left = [&](const TQETerm& term) {
    return !TQEHasUnit(search, term, result.data).value_or(Has(term, taken));
  };
  auto collect = [&](const TQETerm& term, std::string_view text) {
    if (text.ends_with('*')) text.remove_suffix(1);
    if (text.empty() || ++words > kMostUnmatchedWords) return;
    if (!Has(term, kHouseNumber)) words_left += kernel::Split(text, ' ').size();
    if (words > 1 && term.group == group) {
      result.unmatched.back() += ' ' + std::string(text);
    } else {
      result.unmatched.emplace_back(text);
    }
    group = term.group;
  };
  for (const TQETerm& term : std::span(terms).first(result.first_matched_term)) {
    const bool is_number = Has(term, kHouseNumber | kSubPremise);
    if (is_number ? is_left(term) : !BeginsName(term.text, result.data)) collect(term, term.text);
  }
  result.names_left_over = std::ranges::count(result.unmatched, false, kernel::HasDigit);

  // "200 Main St Apt 99" has its unit behind the street, "High Street 12b" its house, and a town,
  // state or postcode may be wrong.
  const bool has_house =
      result.data.FindObject(kPremise) != nullptr || result.data.FindObject(kRange) != nullptr;
  auto is_unused = [&](size_t place, const TQETerm& term) {
    if (Has(term, kSubPremise)) return is_left(term);
    if (Has(term, kHouseNumber)) return !has_house;
    return result.missing_terms.Has(place) &&
           !BeginsName(term.text, result.data,
                       place + 1 >= terms.size() + block.partial_term.has_value());
  };
  for (size_t i = result.first_matched_term + 1U; i < terms.size(); ++i) {
    if (is_unused(i, terms[i])) collect(terms[i], WithoutTown(terms[i].text, result.data));
  }
  if (block.partial_term && is_unused(terms.size(), *block.partial_term)) {
    collect(*block.partial_term, block.partial_term->text);
  }
  // "Sampleton Central" may be a quarter, though it was found as Sampleton.
  std::erase_if(result.lacking,
                [&](const std::string& text) { return BeginsName(text, result.data); });
  result.unmatched.insert(result.unmatched.end(), result.lacking.begin(), result.lacking.end());
  // Behind its equals that account for more of the words.
  for (const std::string& text : result.lacking) words_left += kernel::Split(text, ' ').size();
  if (words_left < result.average_score) {
    result.average_score -= static_cast<uint16_t>(words_left);
  }
}

// --- The end.

// Results that tie are cut off together, since nothing says which of them to show; only those that
// tie with the best are cut in the order of the data.
void TQEFinishResults(Search& search) {
  std::vector<TQEMatch>& results = search.results;
  // A run without a chosen member is no address.
  std::erase_if(results, [](const TQEMatch& result) { return result.unresolved_range; });
  TQEDropSamePosition(results);
  LowerOtherStreets(search, results);
  for (TQEMatch& result : results) TQEAddUnmatchedTerms(search, result);
  LowerPartsWithoutHouse(search, results);
  house_numbers::LeaveOutHousesAround(
      house_numbers::TypedNumbers(*search.instance.habits, search.request.line), results,
      [](const TQEMatch& result) { return &result.data; });
  LowerOtherNumbers(search, results);
  std::ranges::stable_sort(results, RanksBefore);
  auto leaves_name = [&](const TQEMatch& result) {
    return results.front().names_left_over == 0 && result.names_left_over > 0 &&
           result.total_score == results.front().total_score;
  };
  std::erase_if(results, leaves_name);
  const uint32_t limit = search.request.match_limit;
  while (!search.pass.enough && results.size() > limit &&
         RanksBefore(results.front(), results.back())) {
    results.erase(std::ranges::lower_bound(results, results.back(), RanksBefore), results.end());
  }
  search.request.total = static_cast<uint32_t>(results.size());
  if (results.size() > limit) results.resize(limit);
}

}  // namespace

void TQEDropSamePosition(std::vector<TQEMatch>& results) {
  std::ranges::stable_sort(results, {}, PlaceOf);
  std::vector<TQEMatch> kept;
  for (TQEMatch& result : results) {
    if (kept.empty() || PlaceOf(kept.back()) != PlaceOf(result)) {
      kept.push_back(std::move(result));
    } else if (std::tie(result.total_score, result.average_score) >=
               std::tie(kept.back().total_score, kept.back().average_score)) {
      kept.back() = std::move(result);
    }
  }
  results = std::move(kept);
}

KXStatus TQECollectResults(Search& search) {
  search.pass.in_results_phase = true;
  if (const KXStatus status = ScanRemainingHits(search); status != 0 && status != kTimedOut) {
    return status;
  }
  TQEFinishResults(search);
  return 0;
}

}  // namespace tarquesh
