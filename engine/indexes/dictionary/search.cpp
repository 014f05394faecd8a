// The course of a search: its terms are looked up, the words found are compared, and both again
// with more differences until something is accepted.
#include <algorithm>
#include <tuple>
#include <utility>

#include "engine/indexes/dictionary/instance.h"
#include "engine/indexes/dictionary/term_words.h"
#include "engine/indexes/dictionary/word_forms.h"
#include "engine/indexes/dictionary/word_search.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace dictionary {
namespace {

// A word that a term has found costs little until it is sorted or copied.
constexpr size_t kStepsOfMovedMatch = 12;

bool IsExpectedText(const Search& search, const BKSSearchTerm& term) {
  const settings::Habits* habits = search.instance.habits;
  if ((term.flags & kAlwaysExpected) != 0 || habits == nullptr) return true;
  // The E of "3 E Oak Ct" may have been cut off, and of "75011 p" the letter begins a town.
  const size_t last = kernel::WordStart(term.text, term.text.size());
  const bool has_letter = last > 0 && BKSIsLoneLetter(term.text.substr(last));
  const std::string_view number = has_letter ? kernel::Trim(term.text.substr(0, last)) : term.text;
  return !IsBareNumber(*habits, number) ||
         BKSMatchPostcodeTemplate(number, search.request.postcode_templates);
}

void MarkTerms(Search& search) {
  KXAllocating what("BKS: unable to allocate match information");
  const auto inputs = search.request.terms;
  search.terms.reserve(inputs.size());
  for (const BKSSearchTerm& input : inputs.first(std::min(inputs.size(), kMostTerms))) {
    Term& term = search.terms.emplace_back();
    term.input = &input;
    term.is_due = term.is_searched = (input.flags & (kOwnPositions | kSkipTerm)) == 0;
    term.is_expected =
        term.HasOwnPositions() || (term.is_searched && IsExpectedText(search, input));
    term.differences = std::min<unsigned>(input.differences, kMostDifferences);
    term.max_differences = std::min<unsigned>(input.max_differences, kMostDifferences);
    search.expected += term.is_expected;
    if (input.differences != 0) search.is_exact = false;
  }
  const int missing = search.request.max_terms_not_found;
  const int counted =
      search.expected >= missing ? search.expected : static_cast<int>(search.terms.size());
  search.threshold = std::max(counted - missing, 0);
}

// Without the "*" behind it.
size_t LengthOf(const BKSDictTerm& reading) {
  return reading.text.size() - reading.text.ends_with('*');
}
// Of the name, in front of its type.
size_t NameLengthOf(const BKSDictTerm& reading) {
  return std::min(reading.text.find(kSeparator), LengthOf(reading));
}

// Of a name two letters may be wrong, as in "Oka Avenue", or half of them: Queen Street is no
// misspelt Main Street. The matching engine judges whole addresses, and needs every such word.
uint8_t MostDifferences(const BKSDictTerm& reading) {
  constexpr size_t kAlways = 2;
  const size_t most = std::max(kAlways, (NameLengthOf(reading) + 1) / 2);
  return static_cast<uint8_t>(std::min<size_t>(reading.differences, most));
}

// `room` is the number of readings that this pass of the search may still look up.
KXStatus PrepareLookUps(Search& search, Term& term, size_t& room) {
  term.look_ups.clear();
  for (const BKSIndex& index : search.instance.indexes) {
    Term::LookUp& look_up = term.look_ups.emplace_back();
    look_up.dictionary = ChooseDictionary(*index.file, *term.input);
    if (look_up.dictionary == nullptr) continue;
    RecentWords* misspelt = term.differences > 0 ? &search.instance.recent_words : nullptr;
    const TermRules rules{.habits = search.instance.habits,
                          .index_flags = index.flags,
                          .differences = term.differences,
                          .most_readings = room,
                          .misspelt_qualifiers = misspelt};
    RETURN_IF_ERROR(BKSBuildTerms(*look_up.dictionary, *term.input, rules,
                                  search.request.matching_engine_search, &look_up.readings));
    for (BKSDictTerm& reading : look_up.readings) {
      if (!search.request.matching_engine_search) reading.differences = MostDifferences(reading);
      TraceReading(reading);
    }
    // Texts that begin alike are found sooner one after the other, if they may differ.
    if (term.differences == 0) continue;
    std::ranges::sort(look_up.readings, {}, [](const BKSDictTerm& reading) {
      return std::pair(reading.differences, std::string_view(reading.text));
    });
  }
  size_t most = 0;
  for (const Term::LookUp& look_up : term.look_ups) most = std::max(most, look_up.readings.size());
  room -= most;
  return 0;
}

// The share that a reading's name has in its differences, but one unless it is very short. All that
// "main street" may have would make Lawn Avenue of it. The matching engine judges whole addresses,
// and needs every such word.
unsigned NameDifferences(const Search& search, const BKSDictTerm& reading) {
  constexpr size_t kShortestMisspelt = 3;
  if (search.request.matching_engine_search) return reading.differences;
  const size_t length = LengthOf(reading), name_length = NameLengthOf(reading);
  if (name_length < kShortestMisspelt) return 0;
  const size_t share = (reading.differences * name_length + length / 2) / length;
  return static_cast<unsigned>(std::max<size_t>(share, 1));
}

KXStatus LookUpReading(Search& search, uint16_t index, const Dictionary& dictionary,
                       const BKSDictTerm& reading, Term& term) {
  const WordPattern pattern{reading.text, reading.differences, reading.with_reserve,
                            NameDifferences(search, reading)};
  std::span<const FoundWord> found;
  RETURN_IF_ERROR(
      search.instance.recent_words.Find(dictionary.words, pattern, search.pace, &found));
  RETURN_IF_ERROR(search.pace.Step(found.size()));
  if (term.matches.empty()) term.matches.reserve(found.size());
  const bool is_prefix = term.input->text.find('*', 1) != std::string_view::npos;
  for (const FoundWord& word : found) {
    BKSDictMatch match{word.data, index, word.differences, reading.non_indexed_word};
    // What lacks its type has been found without differences: Sample Falls is in no Maple Drive.
    if (match.IsReserve() && reading.differences > 0 && term.named_objects != 0) continue;
    match.type_leads = reading.type_leads && !search.request.matching_engine_search;
    match.goes_on = is_prefix && word.length > LengthOf(reading);
    if (!match.IsReserve()) {
      match.differences += reading.qualifier_errors;
      // The reading's text counts its "*" too.
      match.has_further_qualifiers = !is_prefix &&
                                     word.length >= reading.text.size() + word.differences &&
                                     reading.text.ends_with('*');
    }
    term.matches.push_back(match);
  }
  return 0;
}

// When no word is written like a name, two of its letters may have changed places.
KXStatus LookUpSwapped(Search& search, uint16_t index, const Dictionary& dictionary,
                       const BKSDictTerm& reading, Term& term) {
  constexpr size_t kShortest = 4;
  const size_t length = std::min(reading.text.find_first_of("*?"), NameLengthOf(reading));
  if (reading.differences != 1 || length < kShortest) return 0;
  BKSDictTerm other = reading;
  other.differences = 0;
  ++other.qualifier_errors;
  auto look_up = [&](const std::string& text) {
    other.text = text;
    return LookUpReading(search, index, dictionary, other, term);
  };
  return ForEachSwap(dictionary.words, reading.text, length, search.pace, look_up);
}

// Of the readings that found the same word the best one stays. Between equals that is one with a
// number set aside: "7 arine" lacks a letter of Marine, its 7 is no mistyped M.
KXStatus KeepBestReadings(std::vector<BKSDictMatch>& matches, Pace& pace) {
  auto rank = [](const BKSDictMatch& match) {
    return std::tuple(match.index, match.record, match.differences, match.has_further_qualifiers,
                      match.non_indexed_word.empty(), match.non_indexed_word);
  };
  auto same_word = [](const BKSDictMatch& a, const BKSDictMatch& b) {
    return a.index == b.index && a.record == b.record;
  };
  if (!std::ranges::is_sorted(matches, {}, rank)) {
    RETURN_IF_ERROR(pace.Step(matches.size() * kStepsOfMovedMatch));
    std::ranges::sort(matches, {}, rank);
  }
  matches.erase(std::unique(matches.begin(), matches.end(), same_word), matches.end());
  return 0;
}

KXStatus LookUpTerm(Search& search, Term& term) {
  KXAllocating what("BKS: unable to allocate dictionary matches");
  // Where the other terms have used up the readings that a pass may look up, this one keeps what it
  // has found with fewer differences.
  if (std::ranges::all_of(term.look_ups, &std::vector<BKSDictTerm>::empty, &Term::LookUp::readings))
    return 0;
  const bool may_have_aside = kernel::HasDigit(term.input->text);  // which is a part of that text
  for (const Term* twin = search.terms.data(); twin != &term && !may_have_aside; ++twin) {
    if (twin->look_ups == term.look_ups) {
      term.matches = twin->matches;
      return search.pace.Step(term.matches.size() * kStepsOfMovedMatch);
    }
  }
  for (uint16_t index = 0; index < term.look_ups.size(); ++index) {
    const Term::LookUp& look_up = term.look_ups[index];
    for (const BKSDictTerm& reading : look_up.readings) {
      RETURN_IF_ERROR(LookUpReading(search, index, *look_up.dictionary, reading, term));
    }
    const bool is_known = std::ranges::count(term.matches, 0, &BKSDictMatch::differences) > 0;
    if (is_known) continue;
    for (const BKSDictTerm& reading : look_up.readings) {
      RETURN_IF_ERROR(LookUpSwapped(search, index, *look_up.dictionary, reading, term));
    }
  }
  return KeepBestReadings(term.matches, search.pace);
}

// Those that may not differ come first, as without them the others need not be looked up.
KXStatus LookUpDueTerms(Search& search) {
  const bool may_any_differ = std::ranges::any_of(search.terms, &Term::CanRelax);
  size_t room = kMostTerms;
  for (const bool may_differ : {false, true}) {
    if (may_differ && search.IsInVain()) break;
    for (Term& term : search.terms) {
      const bool is_next = !may_any_differ || term.CanRelax() == may_differ;
      if (!is_next || !std::exchange(term.is_due, false)) continue;
      RETURN_IF_ERROR(PrepareLookUps(search, term, room));
      RETURN_IF_ERROR(LookUpTerm(search, term));
    }
  }
  return 0;
}

KXStatus LookUpAndCompare(Search& search, bool* relaxed) {
  RETURN_IF_ERROR(LookUpDueTerms(search));
  TraceSearch(search, "After dictionary search");
  RETURN_IF_ERROR(BKSMatchCompare(search, relaxed));
  TraceSearch(search, "After BKSMatchCompare()");
  return 0;
}

// There is an answer already, so this takes no work from whatever else may be tried.
KXStatus LookForHouse(Search& search) {
  constexpr uint64_t kMostSteps = 500'000;
  const KXBKSSearch_t& request = search.request;
  indexes::SearchWork aside =
      (request.work != nullptr ? *request.work : indexes::SearchWork()).Aside(kMostSteps);
  const Pace whole =
      std::exchange(search.pace, Pace(request.deadline, search.instance.progress, &aside));
  bool relaxed = false;
  const KXStatus status = LookUpAndCompare(search, &relaxed);
  search.pace = whole;
  return status == kTooManyMatches ? 0 : status;
}

KXStatus BKSDictSearch(Search& search) {
  TraceSearch(search, "Starting BKSDictSearch()");
  for (bool relaxed = true; relaxed && !search.needs_house;) {
    RETURN_IF_ERROR(LookUpAndCompare(search, &relaxed));
  }
  return search.needs_house ? LookForHouse(search) : 0;
}

// Of the last term. A search that has not come to compare its terms knows only their words.
bool NamesPlace(const Search& search) {
  const Term& last = search.terms.back();
  return last.differences_of_place == 0 ||
         std::ranges::any_of(last.matches, [&](const BKSDictMatch& match) {
           if (!match.IsNameOf(datafiles::kPlace)) return false;
           const BKSDataRecord record(*search.instance.indexes[match.index].file, match.record);
           return record.Ok() &&
                  std::ranges::count(record.Groups(), datafiles::kPlace, &Group::Object) > 0;
         });
}

}  // namespace

KXStatus BKSSearch(BKInstance_t& instance, KXBKSSearch_t& request) {
  Search search{instance, request, Pace(request.deadline, instance.progress, request.work)};
  TraceSearch(search, "Starting BKSSearch()");
  if (request.terms.empty() || instance.indexes.empty()) return 0;
  MarkTerms(search);
  const KXStatus status = BKSDictSearch(search);
  instance.recent_words.LetGo();
  for (uint16_t term = 0; term < search.terms.size(); ++term) {
    const bool is_unknown = search.terms[term].is_expected && !search.terms[term].IsFound();
    if (is_unknown) request.unknown_terms.push_back(term);
  }
  if (status == 0 && !request.matching_engine_search) request.last_names_place = NamesPlace(search);
  return status;
}

}  // namespace dictionary
