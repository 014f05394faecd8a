// The passes of a search. Each hands every cut to the dictionary, with more typing errors
// allowed than the one before, and the first that finds anything is the last. Before them all goes
// one without errors, which spares the others when it finds an address that has all that was typed.
// It takes little time, whereas the wrong cuts of a right address look like misspelt names.
// Another pass finds a street as it was typed though its town or postcode is another's. It comes
// behind the first ordinary one that knows the town, else at the end.
#include <algorithm>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/typing/sagora/engine/instance.h"
#include "kernel/error.h"

namespace tarquesh {
namespace {

constexpr auto kProgressInterval = std::chrono::milliseconds(200);
constexpr uint32_t kFewestEnough = 50, kMostEnough = 200;
constexpr size_t kFewestTermsOfFinalPass = 3, kShortestTermOfFinalPass = 2;
constexpr size_t kShortestLastTerm = 3;  // that the dictionary is asked for

// A lone beginning or mere numbers would fit half of the data.
bool TQESkipTermList(std::span<const TQETerm> terms) {
  if (terms.back().text.size() < kShortestLastTerm) terms = terms.first(terms.size() - 1);
  return std::ranges::all_of(terms, [](const TQETerm& term) {
    return Has(term, kOnlyPremise) && Has(term, kHasDigit | kLetterAndDigits);
  });
}

void TQESplitPartialTerm(Search& search, Block& block) {
  const TQETerm& last = block.terms.back();
  if (last.text.size() >= kShortestLastTerm || Has(last, kScanned | kComplete)) return;
  search.pass.partial_length = last.text.size();
  block.partial_term = last;
  block.terms.pop_back();
}

// How many of so many terms a hit may lack.
uint16_t TQEMinimumTerms(size_t count) { return static_cast<uint16_t>((count - 1) / 2); }

// Beside a street the building, town, state and postcode may all be wrong, else only the last
// three.
uint16_t CountDoubtful(const house_numbers::Habits& habits, const TQETermList& terms) {
  auto is_of_place = [](const DDFElementCode& code) {
    return code.object == datafiles::kPlace || code.object == datafiles::kPostcode;
  };
  auto is_street = [](const TQETerm& term) { return Has(term, kOnlyStreet); };
  // The north of "station road north" names no town.
  auto is_direction = [&](const TQETerm& term) {
    const std::string_view word = term.text;
    return !house_numbers::DirectionOf(habits, word.substr(0, word.find('*'))).empty();
  };
  const bool has_street = std::ranges::any_of(terms, is_street);
  return static_cast<uint16_t>(std::ranges::count_if(terms, [&](const TQETerm& term) {
    if (Has(term, kScanned) || is_direction(term)) return false;
    return has_street ? !is_street(term)
                      : !term.classifications.empty() &&
                            std::ranges::all_of(term.classifications, is_of_place);
  }));
}

struct DictionaryTerms {
  std::vector<std::vector<dictionary::FilterElement>> filters;
  std::vector<BKSSearchTerm> terms;
};

uint16_t TQEThresholdsForTerm(TQEPass pass, size_t length) {
  uint16_t most = 0;
  for (const Tolerance& tolerance : pass) {
    if (tolerance.length < length) most = tolerance.differences;
  }
  return most;
}

// The texts that may go on get a "*", in the block too.
DictionaryTerms TQEPrepareDictTerms(Block& block, TQEPass pass) {
  KXAllocating what("TQE: Failed to allocate Brenvik search terms");
  DictionaryTerms prepared;
  for (TQETerm& term : block.terms) {
    if (Has(term, kScanned)) continue;
    const uint16_t differences = TQEThresholdsForTerm(pass, term.text.size());
    const bool ends_input = &term == &block.terms.back() && !block.partial_term;
    const bool goes_on = ends_input ? !Has(term, kComplete) : Has(term, kPrefix);
    if (goes_on && term.text.size() < dictionary::kLongestTerm) term.text += '*';

    auto& filter = prepared.filters.emplace_back();
    for (const DDFElementCode& code : term.classifications) {
      filter.push_back({static_cast<uint8_t>(code.object), static_cast<uint8_t>(code.level),
                        static_cast<uint8_t>(code.tag)});
    }
    // A whole postcode may be wrong.
    const bool is_expected = goes_on || !Has(term, kOnlyPostcode);
    prepared.terms.push_back({.text = term.text,
                              .filter = filter,
                              .max_differences = differences,
                              .flags = is_expected ? dictionary::kAlwaysExpected : 0});
  }
  return prepared;
}

KXStatus SearchCut(Search& search, const TQETermList& terms, TQEPass pass) {
  KXAllocating what("TQE: Unable to allocate new searches");
  // Another cut may fit a place better than the one that came there first.
  search.pass.recorded.clear();
  search.pass.scans.clear();
  Block& block = search.blocks.emplace_back(Block{terms});
  const bool is_final = search.pass.kind == PassState::Kind::kFinal;
  if (!is_final) TQESplitPartialTerm(search, block);
  DictionaryTerms prepared = TQEPrepareDictTerms(block, pass);
  if (prepared.terms.size() < (is_final ? kFewestTermsOfFinalPass : 1)) return 0;

  // One slip is likelier than another type of street.
  if (search.pass.kind == PassState::Kind::kOrdinary) {
    prepared.terms.front().flags |= dictionary::kRelaxAfterReserve;
  }

  RETURN_IF_ERROR(CheckLimits(search));
  search.next_progress = dictionary::Clock::now() + kProgressInterval;
  uint16_t most_missing = 0;
  if (search.pass.kind == PassState::Kind::kElsewhere) {
    most_missing = CountDoubtful(*search.instance.habits, block.terms);
  } else if (search.pass.kind != PassState::Kind::kExact) {
    most_missing = TQEMinimumTerms(prepared.terms.size());
  }
  KXBKSSearch_t request{.instance = search.instance.dictionary.get(),
                        .terms = prepared.terms,
                        .max_terms_not_found = most_missing,
                        .deadline = &search.next_progress,
                        .work = &search.work};
  const KXStatus status = BKSDispatch(request);
  search.has_known_place |= request.last_names_place;
  return status == dictionary::kTooManyMatches ? CheckLimits(search) : status;
}

bool HasAllThatWasTyped(const TQEMatch& match) {
  return match.total_score >= kFullScore * match.term_count && match.variant_matches == 0;
}

KXStatus RunPass(Search& search, TQEPass pass, PassState::Kind kind) {
  search.pass = {.kind = kind};
  KXStatus status = 0;
  const size_t limit = search.request.match_limit;
  for (const TQETermList& terms : search.lists) {
    if (search.results.size() >= limit) TQEDropSamePosition(search.results);
    if (status != 0 || search.results.size() >= limit) break;
    if (terms.empty()) continue;
    if (TQESkipTermList(terms)) {
      search.pass.goes_on = false;
      break;
    }
    status = SearchCut(search, terms, pass);
  }
  if (status != 0 && status != kEnough && status != kTimedOut) return status;
  if (kind == PassState::Kind::kExact && status == 0 &&
      std::ranges::none_of(search.results, HasAllThatWasTyped)) {
    search.results.clear();
    search.blocks.clear();
    search.most_matched_items = 0;
    search.has_perfect_result = false;
    search.pass.goes_on = true;
    return 0;
  }
  if (search.pass.accepted_hits > 0) RETURN_IF_ERROR(TQECollectResults(search));
  if (status != 0 || search.pass.timed_out || !search.results.empty()) search.pass.goes_on = false;
  return search.pass.timed_out && search.results.empty() ? kTimedOut : 0;
}

// The dictionary's words last only until its next search; a hit may be needed after that.
void KeepWords(const Block& block, std::vector<BKSTermMatch>& matches) {
  auto match = matches.begin();
  for (const TQETerm& term : block.terms) {
    if (Has(term, kScanned)) continue;
    std::string_view& word = (match++)->non_indexed_word;
    if (word.ends_with('*')) word.remove_suffix(1);
    const size_t at = term.text.rfind(word);
    word = at != term.text.npos ? std::string_view(term.text).substr(at, word.size()) : "";
  }
}

KXStatus TQEAddDictHit(Search& search, uint32_t position, int32_t member,
                       std::span<const BKSTermMatch> matches) {
  KXAllocating what("TQE: Unable to allocate new Brenvik matches");
  // A place comes again when typing errors are allowed for, and then the misspelt town may fit too.
  const auto terms_found =
      static_cast<uint16_t>(std::ranges::count_if(matches, &BKSTermMatch::TookPart));
  uint16_t& terms_before = search.pass.recorded[{position, member}];
  if (terms_before >= terms_found) return 0;
  terms_before = terms_found;

  const Block& block = search.blocks.back();
  TQEDictHit hit{.position = position,
                 .member = member,
                 .block = search.blocks.size() - 1,
                 .matches = {matches.begin(), matches.end()},
                 .terms_found = terms_found};
  KeepWords(block, hit.matches);
  RETURN_IF_ERROR(search.instance.data->GetDataAt(position, &hit.data));

  // What an additional set says of an address makes a hit of that address too.
  const uint32_t base = DeepestWithFlag(hit.data, datafiles::kLevelBaseEnd);
  if (base != 0 && DeepestWithFlag(hit.data, datafiles::kLevelAdditional) != 0) {
    RETURN_IF_ERROR(TQEAddDictHit(search, base, -1, matches));
  }

  if (!TQEAcceptCandidate(search, hit)) return 0;
  ++search.pass.accepted_hits;
  hit.is_address = IsAddressAt(search.instance, hit.data, position);
  if (block.partial_term) {
    hit.partial_missed = !TQECheckPartialTerm(search, *block.partial_term, hit);
    search.pass.partial_matches += !hit.partial_missed;
  }
  if (!hit.partial_missed) RETURN_IF_ERROR(TQEScanCandidate(search, hit));
  search.pass.hits.push_back(std::move(hit));
  return 0;
}

}  // namespace

KXStatus TQERunPasses(Search& search) {
  using enum PassState::Kind;
  const TQEPass strict = search.profile.passes.front();
  RETURN_IF_ERROR(RunPass(search, {}, kExact));
  bool has_looked_elsewhere = false;
  for (const TQEPass pass : search.profile.passes) {
    if (search.pass.goes_on) RETURN_IF_ERROR(RunPass(search, pass, kOrdinary));
    // Where there is such a town, none of its streets need be like the typed one.
    if (!search.pass.goes_on || !search.has_known_place || has_looked_elsewhere) continue;
    RETURN_IF_ERROR(RunPass(search, strict, kElsewhere));
    has_looked_elsewhere = true;
  }
  // The short word at the end may have been all that there is to type of it.
  if (search.pass.goes_on && search.pass.partial_length >= kShortestTermOfFinalPass) {
    RETURN_IF_ERROR(RunPass(search, search.profile.passes.back(), kFinal));
  }
  const bool is_left = search.pass.goes_on && !has_looked_elsewhere;
  return is_left ? RunPass(search, strict, kElsewhere) : 0;
}

KXStatus CheckLimits(Search& search, uint64_t steps) {
  const std::chrono::milliseconds limit(search.request.time_limit);
  const bool has_time = limit.count() == 0 || search.clock.Now() - search.start < limit;
  if (search.work.Do(steps) && has_time) return 0;
  search.pass.timed_out = search.request.may_be_more = true;
  return kTimedOut;
}

KXStatus TQEProgressCallback(Search& search) {
  search.next_progress = dictionary::Clock::now() + kProgressInterval;
  RETURN_IF_ERROR(CheckLimits(search));
  const uint32_t limit = std::clamp(search.request.match_limit, kFewestEnough, kMostEnough);
  const size_t count = search.results.size();
  const bool may_improve = count > 0 && count <= limit && !search.has_perfect_result;
  if (search.pass.accepted_hits < limit || may_improve) return 0;
  search.pass.enough = true;
  return kEnough;
}

KXStatus TQEOnDictMatch(Search& search, BKSMatchReport& report) {
  RETURN_IF_ERROR(CheckLimits(search, indexes::SearchWork::kStepsOfAddress));
  const size_t before = search.results.size();
  const uint32_t position = report.position + search.instance.shifts[report.index];
  RETURN_IF_ERROR(TQEAddDictHit(search, position, report.member, report.terms));
  // Once an address has all the terms, more typing errors could only bring worse ones.
  if (std::ranges::all_of(report.terms, &BKSTermMatch::TookPart)) {
    report.accepted = static_cast<int32_t>(search.results.size() - before);
  }
  return 0;
}

}  // namespace tarquesh
