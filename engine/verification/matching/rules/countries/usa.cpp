// How sure a match in the United States is, and where the country's rules join the search.
#include "engine/verification/matching/rules/countries/usa.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/protocol/check_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/stages/place_search.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/countries/north_america.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "engine/verification/matching/scoring/position/element_match.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// The states, the District of Columbia, the territories and the armed forces.
constexpr std::string_view kStateCodes =
    "AK AL AR AZ CA CO CT DE FL GA HI IA ID IL IN KS KY LA MA MD ME MI MN MO MS MT NC ND NE NH NJ "
    "NM NV NY OH OK OR PA RI SC SD TN TX UT VA VT WA WI WV WY DC AS FM GU MH MP PR PW VI AA AE AP";

// --- The check flags.

// A number that has matched may still be part of something else: 12 was not meant by "123 12 St".
bool IsHouseNumberUnmatched(const SLGInstance& instance, const LL2Data& record, MapView map) {
  const ElementAnswer answer = SLGMatchDataElementPlain(instance, record, map, "P11"_element);
  // Without a match the answer depends on whether the record has a number at all.
  if (!answer.matched) return answer.found;

  std::string number;
  SLHGetElementText(record, "P11"_element, number);
  const Tokens& tokens = instance.request.tokens;
  bool is_another_typed = false;
  for (size_t i = 0; i + 1 < tokens.size(); ++i) {
    const std::string& text = tokens[i].text;
    if (!kernel::IsDigit(CharAt(text, 0))) continue;
    // A typed "12B" is house 12, but "123" merely begins with the same digits and counts as
    // another number.
    if (kernel::StartsWithNoCase(text, number) && !kernel::IsDigit(CharAt(text, number.size()))) {
      return false;
    }
    // Not yet an answer, since a later token may begin with the right number. If no token read
    // here begins with a digit, the number is not flagged.
    is_another_typed = true;
  }
  return is_another_typed;
}

bool IsStateUnmatched(const SLGInstance& instance, const LL2Data& record, MapView map) {
  // In Spanish names "de" is no Delaware.
  const bool is_puerto_rico =
      kernel::EqualNoCase(datafiles::ElementName(record, "L11"_element), "PR");
  const bool by_code =
      IsRegionCodeTyped(instance.request.tokens, kStateCodes, is_puerto_rico ? "DE" : "");
  // L11 is compared if a code was typed and L12 if not, so that a state written in one form is not
  // held against the other.
  return IsUnmatched(instance, record, map, by_code ? "L11"_element : "L12"_element);
}

// Any code of a run of +4 codes will do.
bool IsPlusFourUnmatched(const SLGInstance& instance, const LL2Data& record, MapView map) {
  constexpr DDFElementCode kPlusFour = "C21"_element;
  const LL2Range* range = LL2GetRangeOfData(record);
  // A record without a range skips the loop and gets the plain comparison at the end. Otherwise
  // the first numeric run of this element decides alone.
  for (size_t i = 0; range != nullptr && i < range->items.size(); ++i) {
    const LL2RangeItem& run = range->items[i];
    if (!run.bIsNumeric || !SameElement(datafiles::ElementOf(run), kPlusFour)) continue;
    std::string& typed = instance.scratch.input_text;
    if (CopyMappedText(instance.request.tokens, map, kPlusFour, typed) == nullptr) return true;
    const auto number = static_cast<uint32_t>(kernel::ToLong(SLGStripLeadingZeros(typed)));
    // A run from 1201 with step 1 and count 5 ends at 1201 + 1 * 4 = 1205, so 1203 passes and 1206
    // is flagged. With a larger step the numbers in between pass as well. The 64-bit factor keeps
    // the end of the run from wrapping in 32 bits.
    return number < run.dwNum || number > run.dwNum + int64_t{run.dwStep} * (range->dwCount - 1);
  }
  return IsUnmatched(instance, record, map, kPlusFour);
}

void SLGCountryUSACheckMatch(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  uint32_t& flags = match.check_flags;
  if (IsHouseNumberUnmatched(instance, record, match.map)) flags |= CheckFlags::kNumber;
  FlagIfUnmatched(instance, record, match, "O11"_element, CheckFlags::kOrganisation);
  FlagIfUnmatched(instance, record, match, "L41"_element, CheckFlags::kUrbanization);
  CheckStreetAndCity(instance, record, match);
  // Must follow CheckStreetAndCity, which sets kCity. The new bit later keeps
  // SLGCountryUSADowngrade from counting street and city together.
  if ((flags & CheckFlags::kCity) != 0 &&
      SLGMatchDataElementPlain(instance, record, match.map, "L32"_element).matched) {
    flags |= CheckFlags::kOtherCityMatched;
  }
  if (IsStateUnmatched(instance, record, match.map)) flags |= CheckFlags::kState;
  FlagIfUnmatched(instance, record, match, "C11"_element, CheckFlags::kZip);
  if (IsPlusFourUnmatched(instance, record, match.map)) flags |= CheckFlags::kPlusFour;
}

constexpr uint16_t kAmericanRetainedLevels = 4;
// Levels 0 to 3 take the four bits directly above kRetained. The mask in SLGCountryUSADowngrade is
// built from the same two constants.
constexpr uint32_t kFirstAmericanRetainedBit = CheckFlags::kRetained << 1;

void SLGTextUSARetainedBits(SLGMatch& match) {
  NoteRetainedLevels(match.data, kAmericanRetainedLevels, kFirstAmericanRetainedBit,
                     match.check_flags);
}

// --- Confidence.

void SLGCountryUSADowngrade(SLGInstance& instance) {
  constexpr uint32_t kRetainedText =
      ((1u << kAmericanRetainedLevels) - 1) * kFirstAmericanRetainedBit;
  constexpr uint16_t kSureNumber = 100, kSureZip = 90, kSureCity = 80;
  const settings::ScoreThresholds::Table& exact = instance.Thresholds().exact;
  const uint16_t exact_street = exact[datafiles::kStreet].front().threshold,
                 exact_box = exact[datafiles::kPoBox].front().threshold;
  // Read once from the best match and used for its equals too, while the other scores below are
  // each match's own.
  const bool street_is_close = SLGScoreReachesThreshold(
      instance, "S11"_element, instance.search.best.figures.street.total, /*close=*/true);

  LowerEachMatch(instance.search, [&](SLGMatch& match) {
    const Figures& figures = match.figures;
    // Capped at average, and a lower confidence stays. The flag rules are skipped, as they could
    // not lower it further.
    if (match.usa.not_deliverable) {
      match.figures.confidence = std::min(figures.confidence, kAverageConfidence);
      return;
    }
    const auto has = [&](uint32_t flag) { return (match.check_flags & flag) != 0; };
    // An unmatched street alone is not enough here; it takes an unmatched number or ZIP, or
    // retained text, besides.
    if (has(CheckFlags::kStreet)) {
      SLGDowngradeByFlags(match, CheckFlags::kNumber | CheckFlags::kZip | kRetainedText, 1);
    }
    // Premise 100, ZIP 90, city 80 and a close street together make up for an unmatched +4 code;
    // with ZIP 89 they do not.
    const bool rest_is_sure = figures.premise.total >= kSureNumber &&
                              figures.postcode.total >= kSureZip &&
                              figures.place.Cell(2, 0) >= kSureCity && street_is_close;
    // An unmatched +4 code also does not count once street or box reaches its exact threshold.
    if (figures.street.total < exact_street && figures.box.total < exact_box && !rest_is_sure) {
      SLGDowngradeByFlags(match, CheckFlags::kPlusFour, 1);
    }
    if (!has(CheckFlags::kOtherCityMatched)) {
      // Both bits are needed: an unmatched city or street alone leaves the confidence as it is.
      SLGDowngradeByFlags(match, CheckFlags::kStreet | CheckFlags::kCity, 2);
    }
  });
}

// --- Buildings with flats.

bool IsHighriseDefault(const SLGInstance& instance, const SLGMatch& match) {
  return match.usa.highrise_default || SLGTextMatchesRetainedPositions(instance, match);
}

// Whether a match is the default address of a building, and none of its flats or firms has matched.
bool SLGCheckRetainedPartial(const SLGInstance& instance) {
  const SearchState& search = instance.search;
  const auto is_bare = [&](const SLGMatch& match) {
    return IsHighriseDefault(instance, match) && !match.usa.unit_matched &&
           !match.usa.organisation_matched;
  };
  return search.usa.highrise_default_seen &&
         (is_bare(search.best) || std::ranges::any_of(search.alternatives, is_bare));
}

// --- The terms of a stage.

bool SLGTextStartsWithUnitNumber(std::string_view text) {
  // A single letter counts only if it is the whole text: "B" is a unit and "B Street" is not,
  // while "12B Rear" is one for the digit in its first word.
  return (text.size() == 1 && kernel::IsAnyLetter(text[0])) ||
         kernel::HasDigit(text.substr(0, kernel::WordEnd(text, 0)));
}

// "Main St " of "Main St Apt 5".
std::string_view SLGCountryUSACutAtSecondary(std::string_view text,
                                             const settings::Words& designators) {
  constexpr size_t kWordsOfStreet = 2;
  std::string_view rest = text;
  for (size_t words_before = 0; !rest.empty(); ++words_before) {
    const std::string_view word = TakeWord(rest);
    // Splits a designator from a number written onto it: "Apt5" gives 3 and "#5" gives 1. Without
    // digits npos makes substr keep the whole word.
    const size_t number = word.starts_with('#') ? 1 : SLGFindDigits(word, Digits::kFirst);
    if (!settings::HasWord(designators, word.substr(0, number))) continue;

    // A designator without a unit counts only as the last word behind at least two others: "Main
    // St Apt" is cut to "Main St ", but "Main Apt" is kept.
    const bool is_secondary = number != std::string_view::npos ||
                              SLGTextStartsWithUnitNumber(rest) ||
                              (rest.empty() && words_before >= kWordsOfStreet);
    // A designator at the very start is no place to cut, as nothing would be left. The offset
    // works because word is a view into text.
    if (is_secondary) return words_before == 0 ? text : text.substr(0, word.data() - text.data());
  }
  return text;
}

// --- The end of a search.

constexpr uint16_t kFullPoints = 100;
constexpr uint16_t kNearlyFullPoints = 90;

// Nothing but a street, and nothing to look for below it: further ZIP codes will not do better.
bool IsStreetAloneSettled(const SearchState& search) {
  // The confidence asked for is the best match's, but the points are those of the interim match.
  const Figures& step = search.interim.figures;
  return search.best.figures.confidence == kLowConfidence && search.results_scored < 2 &&
         search.premise_stack.empty() && step.score > 3 * kFullPoints &&
         step.premise.total >= kNearlyFullPoints && step.postcode.total == 0 &&
         step.place.total >= kNearlyFullPoints;
}

bool SLGIsCsmSearchComplete(SearchState& search) {
  constexpr uint16_t kCloseStreet = 75;
  const Figures& best = search.best.figures;
  if (best.confidence < kAverageConfidence) {
    if (!IsStreetAloneSettled(search)) return false;
    search.results_scored = 1;
    return true;
  }

  // ZIP points below 90 are accepted if premise and street have at least 100 and the place at
  // least 200.
  const bool makes_up_for_zip = best.premise.total >= kFullPoints &&
                                best.place.total >= 2 * kFullPoints &&
                                best.street.total >= kFullPoints;
  if (best.postcode.total < kNearlyFullPoints && !makes_up_for_zip) return false;
  if (best.is_box || best.box.total == kFullPoints) return true;
  // A street of 75 to 89 points is enough only with may_stop, a premise of exactly 100 and
  // premise_matched.
  return best.street.total >= kNearlyFullPoints ||
         (search.may_stop && best.premise.total == kFullPoints &&
          best.street.total >= kCloseStreet && search.best.usa.premise_matched);
}

// A house that is listed once by itself and once for its only firm is one address.
void MergeHouseAndItsFirm(std::vector<SLGMatch>& flat, uint32_t& match_flags) {
  static constexpr DDFElementCode kHouse[] = {"S11"_element, "L11"_element, "C11"_element,
                                              "L31"_element, "P11"_element};
  if (flat.size() != 2 || flat[0].figures.score != flat[1].figures.score) return;
  const auto ends_in_range = [](const SLGMatch& match) {
    return SLHDeepestObjectIs(match.data, datafiles::kRange);
  };
  const auto has_firm = [](const SLGMatch& match) {
    return match.data.FindObject(datafiles::kOrganisation) != nullptr;
  };
  // Neither match may end in a range, and exactly one may carry a firm. If any of the five
  // elements differs, both stay.
  if (std::ranges::any_of(flat, ends_in_range) || has_firm(flat[0]) == has_firm(flat[1]) ||
      !SLGCompareLevelsFor(flat[0].data, flat[1].data, kHouse))
    return;

  if (has_firm(flat[0])) {
    // The entry without the firm survives. Only its data and position move to the front, so the
    // figures and flags stay those of the first entry.
    flat[0].data = flat[1].data;
    flat[0].position = flat[1].position;
  } else {
    match_flags &= ~MatchFlags::kPremisePartial;
  }
  flat.pop_back();
}

// --- The places of the input.

constexpr DDFElementCode kUsaPlaces[] = {"L11"_element, "L12"_element, "L21"_element,
                                         "L31"_element, "L41"_element, "C11"_element};
// Has static storage, since PlaceSearches hands out a span over it.
constexpr PlaceSearchRow kUsaSearches[] = {
    {.search = PlaceSearch::kPlaces,
     .levels = {4, 4, 2},
     .place_distance = 1,
     .elements = kUsaPlaces,
     .first_of_two_is_street = true},
};

// The building is offered in place of its default address, so that a flat can be chosen.
uint32_t PartialLevelsOfBuilding(const SLGInstance& instance, uint32_t usual) {
  constexpr uint16_t kExactZip = 100;
  const SLGMatch& best = instance.search.best;
  // A default address that is itself the best match with a full ZIP score keeps the usual levels.
  // This is asked first because such a match could also pass the wider test below.
  if (IsHighriseDefault(instance, best) && best.figures.postcode.total == kExactZip) return usual;
  return SLGCheckRetainedPartial(instance) ? ObjectBit(datafiles::kPremise) : usual;
}

}  // namespace

// constinit has the table filled at compile time, so it is ready before any code that runs at
// program start.
constinit const CountryRules kRulesOfUnitedStates = {
    .CleanTerm =
        [](const SLGInstance& instance, std::string& term) {
          // The result is a view of the start of term itself, so the assignment can only shorten
          // it.
          term = SLGCountryUSACutAtSecondary(term, instance.Settings().CleanStreetResource);
        },
    .PlaceSearches = []() -> std::span<const PlaceSearchRow> { return kUsaSearches; },
    .IsSearchComplete = [](SLGInstance& instance) -> std::optional<bool> {
      SearchState& search = instance.search;
      // In the ZIP phase the answer is final either way; elsewhere only true is given, and an
      // empty optional leaves the question open.
      if (search.phase == Phase::kZip) return SLGIsCsmSearchComplete(search);
      const Figures& best = search.best.figures;
      const bool will_not_improve =
          best.confidence == kAverageConfidence && best.mismatches == 0 && search.may_stop;
      return will_not_improve ? std::optional(true) : std::nullopt;
    },
    .CheckScoredPosition = SLGCountryUSACheckScoredPosition,
    .Choose = SLGCompareUSA,
    .MayPrefer = MaybeBetterInUnitedStates,
    .NotePoorLeaf = SLGCountryUSAAddHighriseDefault,
    .CheckMatch = SLGCountryUSACheckMatch,
    .PartialLevels = PartialLevelsOfBuilding,
    .CompletePartial =
        [](SLGInstance& instance, LL2Data& record, uint32_t position, uint16_t level) {
          return level == datafiles::kPremise
                     ? SLGCountryUSAFillPlusFour(instance, record, position)
                     : 0;
        },
    .PostProcess = [](SLGInstance& instance) -> KXStatus {
      // Outside verification nothing is refined. An error in the first step returns before the
      // second begins.
      if (!instance.options.verification) return 0;
      RETURN_IF_ERROR(SLGCountryUSARefineBySubpremise(instance));
      return SLGCountryUSADescendToChild(instance);
    },
    .NoteRetainedText = SLGTextUSARetainedBits,
    .LowerConfidence = SLGCountryUSADowngrade,
    .MergeFlatMatches = MergeHouseAndItsFirm,
};

}  // namespace matching
