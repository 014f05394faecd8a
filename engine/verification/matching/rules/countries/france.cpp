// The rules of France. The data does not know every house, so left-over input that reads like a
// number, a street or a box joins the address (rules/leftovers/classification.h); with
// Certification each match then says whether the post may rely on it.
#include <algorithm>
#include <utility>

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/word_pool.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/driver/input_rules.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/countries/france_choice.h"
#include "engine/verification/matching/rules/leftovers/classification.h"
#include "engine/verification/matching/rules/leftovers/text_blocks.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "engine/verification/matching/scoring/position/rule_tests.h"
#include "engine/verification/matching/scoring/position/skipped_words.h"
#include "kernel/text/text.h"

namespace matching {
namespace {
namespace france {

using Flags = ElementFlags::Frx;

constexpr DDFElementCode kCedexTown = "L22"_element;

// --- After scoring.

void Unmap(const DDFElementCode& element, SLGMatch& match, SLGElementStateTable& states) {
  SLGMapRemoveElement(match.map, element);
  states.SetItem(element, ElementState::kNoMatch);
  match.figures.ClassOf(element.object)->Cell(element.level, element.tag) = 0;
}

// The 55 of "55 Villexemple" and "5 Rue Haute, 55", and not that of "#55, 5 Rue Haute,
// Villexemple".
bool StandsForPlace(MapView map, const SLGMapEntry& department) {
  const auto is_beside = [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPlace &&
           (&entry == &department + 1 || &entry + 1 == &department);
  };
  const bool ends_address =
      &department == &map.back() && FindEntryOfObject(map, datafiles::kPostcode) == nullptr;
  return ends_address || std::ranges::any_of(map, is_beside);
}

// A department among other words is part of something else: "Rue de la Meuse", "Bâtiment 55".
void WithdrawDoubtfulDepartment(const SLGInstance& instance, LL2Data& record, SLGMatch& match,
                                SLGElementStateTable& states) {
  constexpr DDFElementCode kDepartment = "L11"_element;
  Figures& figures = match.figures;
  const auto holds = [&](RuleTest test) {
    return TermHolds(instance, {states, record, match.map}, kDepartment, test, RuleEffects::kNone);
  };
  const SLGMapEntry* department = FindEntry(match.map, kDepartment);
  if (figures.place.Cell(0, 0) == 0 || department == nullptr ||
      (StandsForPlace(match.map, *department) && !holds(RuleTest::kTextBefore) &&
       !holds(RuleTest::kTextAfter)))
    return;

  // It has earned points only in the stead of a postcode, and none as a place.
  if (FindEntryOfObject(match.map, datafiles::kPostcode) == nullptr) {
    TakePoints(figures.score, figures.postcode.total);
    figures.postcode.total = 0;
  }
  Unmap(kDepartment, match, states);
  instance.trace.Tell("\nUnreliable department match - removing score and mapping\n\n");
}

// The BIS of "7 bis" says nothing for house 12 BIS.
void WithdrawSuffixWithoutNumber(const Trace& trace, SLGMatch& match,
                                 SLGElementStateTable& states) {
  Figures& figures = match.figures;
  const uint16_t suffix = figures.premise.Cell(kHouseSuffix.level, kHouseSuffix.tag);
  if (suffix == 0 || figures.premise.Cell(kHouseNumber.level, kHouseNumber.tag) != 0) return;

  if (figures.street_and_premise_added) TakePoints(figures.score, suffix);
  figures.premise.total = 0;
  Unmap(kHouseSuffix, match, states);
  trace.Tell("\nPremise suffix match without premise match - removing score and mapping\n\n");
}

// --- Retained items.

// "12,  rue" becomes "12 rue".
std::string SLGTextCompressSeparators(std::string_view text) {
  std::string kept;
  bool is_parted = false;
  for (const char c : text) {
    if (!IsAlnum(c) && c != datafiles::kNextItem) {
      is_parted = true;
      continue;
    }
    if (std::exchange(is_parted, false) && !kept.empty() && kept.back() != datafiles::kNextItem)
      kept += ' ';
    kept += c;
  }
  return kept;
}

struct Retained {
  bool street = false;
  bool number_beside_way = false;  // it was typed in one token with the street or hamlet
};

uint32_t FlagOfRetained(const DDFElementCode& element) {
  if (element.object == datafiles::kPremise && element.tag <= kHouseSuffix.tag)
    return element.tag == kHouseNumber.tag ? Flags::kNumberRetained : Flags::kSuffixRetained;
  if (IsStreetOrHamlet(element)) return Flags::kStreetRetained;
  if (element.object == datafiles::kPoBox) return Flags::kBoxRetained;
  return SameElement(element, "L31"_element) ? Flags::kDistrictRetained : 0;
}

// Puts the items that are elements into the record.
Retained SLGTextRetainedItemFlags(const SLGInstance& instance, SLGMatch& match) {
  // Only an address with a CEDEX names a district beside the town that delivers it.
  const bool has_cedex = instance.search.has_cedex || SLGHasElement(match.data, kCedexTown);
  Retained retained;
  for (const SLGRetainedItem& item : match.retained) {
    if (item.as_text || item.text.empty()) continue;
    const uint32_t flag = FlagOfRetained(item.element);
    if (flag == Flags::kDistrictRetained && !has_cedex) continue;

    match.element_flags |= flag;
    // The T of "12 T" is no longer left over.
    if (flag == Flags::kSuffixRetained) match.letters.clear();
    retained.street |= item.element.object == datafiles::kStreet;
    retained.number_beside_way |=
        flag == Flags::kNumberRetained &&
        (item.token == match.frx.street_token || item.token == match.frx.hamlet_token);
    SLHAddElementText(match.data, false, item.element, SLGTextCompressSeparators(item.text));
  }
  return retained;
}

void SLGResultEncodeRetainedInfo(const SLGInstance& instance, const SLGMatch& match,
                                 std::vector<protocol::UnusedItem>& sent) {
  constexpr uint16_t kLineValues[] = {0, 0x1000, 0x2000, 0x4000, 0x8000, 0x100, 0x100};
  constexpr uint16_t kFirstLineWithoutPunctuation = 3;
  const Trace& trace = instance.trace;
  trace.Tell("\nRetained information:\n");
  for (size_t i = 0; i < match.retained.size(); ++i) {
    const SLGRetainedItem& item = match.retained[i];
    const uint16_t token = instance.request.tokens[item.token].index;
    if (!item.as_text) {
      sent.push_back({.token = token,
                      .flags = static_cast<uint16_t>(item.flags | UnusedFlags::kConsumed),
                      .text = SLGTextCompressSeparators(item.text)});
      continue;
    }
    trace.Tell("    [Element %zu] %s (Line=%x)\n", i, item.text.c_str(), item.line);
    sent.push_back({.token = token,
                    .flags = static_cast<uint16_t>(item.flags | UnusedFlags::kOpen),
                    .line = kLineValues[item.line],
                    .text = item.line >= kFirstLineWithoutPunctuation
                                ? SLGTextCompressSeparators(item.text)
                                : item.text});
  }
}

// What reads like no part of an address is no retained item either, but it was typed.
void ListRest(const SLGInstance& instance, const SLGMatch& match,
              std::vector<protocol::UnusedItem>& sent) {
  const Tokens& tokens = instance.request.tokens;
  Gaps gaps;
  ListGaps(tokens, match.map, gaps);
  AddSkippedWords(instance, match.data, match.map, gaps);
  std::vector<support::WordPool> retained(tokens.size());
  for (const SLGRetainedItem& item : match.retained) retained[item.token].Add(item.text);
  for (const Gap& gap : gaps) {
    const LeftOver left_over{instance, match.data, match.map, gap, TextOf(tokens, gap)};
    if (retained[gap.token].TakeAll(left_over.text) || FindExcuse(left_over) != nullptr) continue;
    const bool is_whole = left_over.IsWholeToken();
    sent.push_back({.token = tokens[gap.token].index,
                    .flags = static_cast<uint16_t>(
                        UnusedFlags::kPartlySpent |
                        (is_whole ? UnusedFlags::kWholeToken : UnusedFlags::kPartOfToken) |
                        (gap.right > 0 ? UnusedFlags::kAfterMatch : UnusedFlags::kBeforeMatch)),
                    .text = is_whole ? std::string() : std::string(kernel::Trim(left_over.text))});
  }
}

// --- Reliability.

// Whether the data has all the streets of the town. It says so with a Y in the second place of the
// town's check, "NY 18400", and is also taken to for a town with many inhabitants.
bool IsTownChecked(const SLGInstance& instance, const LL2Data& record) {
  constexpr size_t kMark = 1, kInhabitants = 3;
  const std::optional<std::string_view> check = SLGFindElement(record, "L26"_element);
  if (!check) return false;
  return CharAt(*check, kMark) == 'Y' ||
         kernel::ToLong(check->substr(std::min(kInhabitants, check->size()))) >=
             instance.Settings().townChecked;
}

void MarkReliability(const SLGInstance& instance, SLGMatch& match, const Retained& retained) {
  const MatchValues::France& found = match.frx;
  const bool is_checked = IsTownChecked(instance, match.data);
  const bool has_stray_number =
      (match.element_flags & (Flags::kNumberRetained | Flags::kSuffixRetained)) != 0 &&
      !retained.number_beside_way && (is_checked || !retained.street);
  bool is_reliable = false, wants_confirming = false;
  if (found.ambiguous) {
    is_reliable = false;
  } else if (found.exempt_postcode) {
    is_reliable = found.reliable_special;
  } else if (!has_stray_number && !found.street_token && !retained.street) {
    is_reliable = wants_confirming = true;
  } else if (!has_stray_number) {
    is_reliable = is_checked ? found.reliable_town_checked : found.reliable;
  }

  match.element_flags |= is_reliable ? Flags::kReliable : Flags::kUnreliable;
  if (wants_confirming || (!found.exempt_postcode && is_checked && retained.street))
    match.figures.confidence = std::min(match.figures.confidence, kAverageConfidence);
}

void SLGCountryFRXPostProcess(const SLGInstance& instance, SLGMatch& match) {
  // A hamlet with its postcode is an address.
  if (match.data.FindObject(datafiles::kPostcode) != nullptr &&
      SLGHasElement(match.data, kLieuDit, {.non_empty = true}) && match.IsPartial()) {
    match.result_flags &= ~ResultFlags::kPartial;
    match.match_flags &= ~kPartialLevels;
  }
  const Retained retained = SLGTextRetainedItemFlags(instance, match);
  match.frx.needs_no_street = match.frx.exempt_postcode || SLGHasElement(match.data, kCedexTown) ||
                              SLGHasElement(match.data, "B00"_element, {.ranges = true});
  if (instance.options.Certification && match.figures.confidence != kLowConfidence &&
      (match.result_flags & ResultFlags::kAmbiguous) == 0) {
    MarkReliability(instance, match, retained);
  }
}

// --- The places of the input.

constexpr DDFElementCode kPlaces[] = {"L11"_element, "L21"_element, "L31"_element, "L22"_element,
                                      "L23"_element, "L24"_element, "C11"_element};
constexpr PlaceSearchRow kSearches[] = {
    {PlaceSearch::kPlaces, {4, 4}, 2, kPlaces},
};

// The department is the beginning of the postcode, and counts only in its place.
void AdjustFrenchPoints(Figures& figures, int& total) {
  const uint16_t department = figures.place.Cell(0, 0);
  TakePoints(figures.place.total, department);
  if (figures.postcode.total == 0) figures.postcode.total = department / 2;
  // The shares of three sub-items lose a point by rounding.
  if (figures.street.total == kFullScore - 1) {
    ++figures.street.total;
    ++total;
  }
}

std::optional<bool> BeatsBestStep(const SLGInstance& instance, const Figures& step) {
  if (!instance.options.Certification) return std::nullopt;
  const bool wins = step.score > 0 && SLGAccreditationBetterThanInterim(instance, step);
  if (wins)
    instance.trace.Tell("[Interim score is best so far, according to accreditation rules]\n\n");
  return wins;
}

}  // namespace france
}  // namespace

constinit const CountryRules kRulesOfFrance = {
    .CheckInput = SLGCheckFrenchInput,
    // "rue Haute" of "Palais Rose 3 rue Haute".
    .CleanTerm = [](const SLGInstance&,
                    std::string& term) { term = kernel::Trim(SLGTextRemoveNumberWord(term)); },
    .PlaceSearches = []() -> std::span<const PlaceSearchRow> { return france::kSearches; },
    .AdjustPoints = france::AdjustFrenchPoints,
    .CheckScoredPosition = [](SLGInstance& instance, LL2Data& record, SLGMatch& match,
                              SLGElementStateTable& states, const PositionScoring&) -> KXStatus {
      france::WithdrawDoubtfulDepartment(instance, record, match, states);
      france::WithdrawSuffixWithoutNumber(instance.trace, match, states);
      return 0;
    },
    .BeatsInterimBest = france::BeatsBestStep,
    .Choose = SLGCompareFRX,
    // To be no worse is not enough: a twin must come out as the equal of the best.
    .MayPrefer =
        [](Contest& contest) {
          return contest.instance.options.Certification &&
                 PrefersUnlessLower(contest, SLGCompareFRX);
        },
    .NoteStoredMatch = SLGTextEvaluateReliability,
    .PostProcess = [](SLGInstance& instance) -> KXStatus {
      instance.search.ForEachMatch(
          [&](SLGMatch& match) { france::SLGCountryFRXPostProcess(instance, match); });
      return 0;
    },
    .ListUnusedInput =
        [](const SLGInstance& instance, const SLGMatch& match,
           std::vector<protocol::UnusedItem>& items) {
          france::SLGResultEncodeRetainedInfo(instance, match, items);
          france::ListRest(instance, match, items);
          return true;
        },
};

// The data set FRP knows only postcodes.
constinit const CountryRules kRulesOfFrenchPostcodes = {.Choose = SLGCompareFRX};

}  // namespace matching
